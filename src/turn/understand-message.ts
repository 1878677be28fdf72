import { ensureConversationState20 } from '#builder/conversation'
import { isAtWork } from '#builder/job/lock'
import { lastRealAnswer177, lastSaid } from '#chats/messages/latest-answer'
import { postAssistant20 } from '#chats/post'
import { restoreChat103 } from '#chats/writing/stored-drafts'
import { guard } from '#core/guard'
import { late, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { clearStaleHold, createRequest } from '#rules/asks/latest-request'
import type { Reading } from '#talk/latest-understanding'
import { markPending, unmarkPending } from '#talk/pending-mark'
import { findMessage } from '#talk/send-label'
import { logDescribeFirstTrace35 } from '#talk/trace'
import type { Dispatch, DispatchedTurn, PreparedTurn, UnderstoodTurn } from '#talk/turn-record'
import { runDecisionTurn158 } from '#turn/decision-turn'
import { isOfUser } from '#turn/of-user'
import { isPassedBy } from '#turn/orders/asked-first'
import { carryOut } from '#turn/orders/carry-out-orders'
import { asksForWords, asWanted } from '#turn/orders/wanted-of-sorted'
import { isSteered } from '#turn/others/of-own-words'
import { turnSays } from '#turn/says'
import { isFilesAlone } from '#turn/what-files-say'
import { archivedFilesAsk, builtFilesAsk } from '#understand/built-files'
import { readAlone } from '#understand/by-words'
import { isOfPaste } from '#understand/place-read'
import { understandTurn20 } from '#understand/understand'
import { saysBye } from '#wishes/answers'
import type { Intent } from '#wishes/intents'

/** The stages between a message and its answer, in the order of `stages.ts`. Each may have dealt with it by itself. */

/** A chat that sorts messages answers none. */
export async function sortMessage(turn: PreparedTurn): Promise<PreparedTurn | 'ended'> {
  const { chat, text, generation } = turn
  if (!chat.tree158 || generation.stopped) return turn
  await guard('Sorting a message', () => runDecisionTurn158(chat, text, generation), undefined)
  return 'ended'
}

/** "In the background: …" is done by the relay, also while the app is closed. */
export async function giveToBackground(turn: PreparedTurn): Promise<PreparedTurn | 'ended'> {
  const { chat, text, generation } = turn
  const mayBeMeant = !generation.stopped && (namesBackground.test(text) || hasFailed(chat))
  return mayBeMeant && (await runBackgroundGesture(turn)) ? 'ended' : turn
}

const { runBackgroundGesture } = onFirstCall(() => import('#turn/sending/answer-in-background'), 'runBackgroundGesture')
/** In the languages whose orders are known. Whatever else has one of these words is looked at and left alone. */
const namesBackground = /background|in the cloud|hintergrund|segundo plano|arrière-plan|sottofondo|[后後][台臺]/i

/** What was to be done in the background may be asked for once more. */
const hasFailed = (chat: Chat) => lastSaid(chat)?.failedJob !== undefined

/** What held an earlier request back has no say in this one. */
export function openRequest(turn: PreparedTurn): PreparedTurn {
  const { chat, text, message, generation } = turn
  if (generation.stopped) return turn
  // Who writes on in an archived chat wants to find it again. Thanks go on with nothing.
  if (chat.archived && message && isOfUser(message) && !saysBye(text)) {
    restoreChat103(chat)
    save(chat)
  }
  const conversation = ensureConversationState20(chat)
  conversation.currentRequest20 = createRequest(Date.now(), Math.random)
  clearStaleHold(conversation)
  return turn
}

/**
 * The models are busy while the chat builds, so what needs one corrects the build or waits for its end. What is plain
 * from its words, as a reminder or a Stop, is done at once.
 */
export async function waitForBuild(turn: PreparedTurn): Promise<PreparedTurn | 'ended'> {
  const { chat, text, message, order, readable: files, generation } = turn
  if (!isAtWork(chat) || !order.fresh || isTemporary(chat) || generation.stopped) return turn
  if (!message || !isOfUser(message)) return turn
  const keep = async () => {
    const reading = readAlone({ text, chat, files, messageId: message.id20 ?? '' }, generation)
    if (!reading || asksForWords(reading.understanding, changes)) return late.keepForBuild?.(chat, text, message)
    turn.reading = reading
    return false
  }
  return (await guard('Keeping a message for after a build', keep, false)) ? 'ended' : turn
}

const changes: readonly Intent[] = ['update_app', 'edit_project']

/** Before its meaning is looked for, since a yes may be the answer to a question about one of them. */
export async function tendProjectFiles(turn: PreparedTurn): Promise<PreparedTurn | 'ended'> {
  const { text, chat, readable, generation, message } = turn
  if (message?.origin107 !== 'user' || generation.stopped) return turn
  const work = await guard(
    'Looking for a wish about the files of a project',
    async () => (readable.length === 0 && builtFilesAsk(text, chat)) || (await archivedFilesAsk(text, chat, readable)),
    null,
  )
  if (!work) return turn
  turn.confirmed = true
  if (unmarkPending(turn)) save()
  await work().catch(async (error: unknown) => {
    console.error('A wish about built files failed.', error)
    await postAssistant20(chat, turnSays(chat)('broke'))
  })
  return 'ended'
}

/** Once in a turn, by its words or by a quick model. */
export async function understand(turn: PreparedTurn): Promise<UnderstoodTurn> {
  const { text, chat, readable, generation } = turn
  const read = async () =>
    turn.reading ?? (await asWanted(turn, await understandTurn20(text, chat, readable, generation)))
  const isOpen = !generation.stopped && !isFilesAlone(turn)
  const reading = isOpen ? await guard('Understanding a message', read, null) : null
  if (reading) turn.confirmed = true
  return Object.assign(turn, { reading, understanding: reading?.understanding ?? null })
}

/** The answer that a message puts right, where it does nothing else: the two are shown as one, and the message is hidden. */
export function noteCorrected(turn: UnderstoodTurn): UnderstoodTurn {
  const { chat, message, readable, failed, understanding } = turn
  // The message may have been sent before, in other words.
  delete message!.amendTarget71
  if (understanding?.intent !== 'amend_answer' || readable.length + failed.length > 0) return turn
  const answered = findMessage(chat, message!.replyTo)
  const corrected = answered?.role === 'assistant' ? answered : lastRealAnswer177(chat, message)
  // What the app has said itself, as "Not sent", no model puts otherwise. After a mail, none takes away what stands there, and nor does a pasted text.
  if (corrected?.runId83 && !isSteered(turn) && !isOfPaste(turn)) message!.amendTarget71 = corrected.id20
  return turn
}

/** What the message orders is done, once. What no feature takes is answered in the ordinary way. */
export async function doOrdered(turn: UnderstoodTurn): Promise<DispatchedTurn | 'ended'> {
  if (!turn.reading?.deeds && isPassedBy(turn.chat, turn.message)) return 'ended'
  const dispatch = await carryOutOnce(turn)
  const { handled, preDetectedTools, vaultToolCtx, findings } = dispatch
  logDescribeFirstTrace35(turn.generation.trace35, 'H', { handled })
  if (handled) return 'ended'
  return Object.assign(turn, { dispatch, plainChat: !preDetectedTools && !vaultToolCtx && !findings })
}

/** What a feature does must never repeat by itself, so the mark comes off before, and on again when nothing was done. */
async function carryOutOnce(turn: UnderstoodTurn): Promise<Dispatch> {
  const { text, chat, generation, reading } = turn
  if (!reading || generation.stopped) return { handled: false }
  const mayAct = !wantsWords(chat, reading)
  if (mayAct && unmarkPending(turn)) save()
  const done = await carryOut(turn, reading.deeds ?? [{ text, understanding: reading.understanding }])
  if (mayAct && !done.handled && !generation.stopped) markPending(turn)
  return done
}

/** Nothing can be done twice for such a message, so it keeps its mark all the way. */
function wantsWords({ build }: Chat, { understanding }: Reading): boolean {
  return !build && asksForWords(understanding)
}
