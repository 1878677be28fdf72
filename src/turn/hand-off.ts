import { isBuilding } from '#builder/lock'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { lastRealAnswer177 } from '#render/failure-answers'
import { listed } from '#rules/phrases'
import type { Dispatch, PreparedTurn, UnderstoodTurn } from '#talk/context'
import { markPending, unmarkPending } from '#talk/pending-mark'
import type { Reading } from '#talk/reading'
import { findMessage } from '#talk/send-label'
import { logDescribeFirstTrace35 } from '#talk/trace'
import { carryOut } from '#turn/deeds'
import { isFilesAlone } from '#turn/file-context'
import { isOfUser } from '#turn/of-user'
import { asWanted } from '#turn/sorted'
import { archivedFilesAsk, builtFilesAsk } from '#understand/built-files'
import { readAlone } from '#understand/by-words'
import { understandTurn20 } from '#understand/call'
import { applyUnderstanding20 } from '#understand/dispatch'
import type { Intent, Understanding } from '#wishes/intents'

/** The message is understood once and acted on once; what no feature takes is answered in the ordinary way. */
export async function handOff(turn: PreparedTurn): Promise<UnderstoodTurn | 'ended'> {
  if (await guard('Keeping a message for after a build', () => waitsForBuild(turn), false)) return 'ended'
  if (await tendBuiltFiles(turn)) return 'ended'
  const reading = await understand(turn)
  const understanding = reading?.understanding ?? null
  if (reading) turn.confirmed = true
  noteCorrected(turn, understanding)
  const done = await dispatch(turn, reading)
  const [later] = turn.afterwards ?? []
  if (later && !done.handled) {
    done.rest = `${done.rest ?? turn.text}\n\n[The app itself does this part: “${later.text}”. Only the file is for you.]`
  }
  const { handled, preDetectedTools, vaultToolCtx, findings } = done
  logDescribeFirstTrace35(turn.generation.trace35, 'H', { handled })
  if (handled) return 'ended'
  const plainChat = !preDetectedTools && !vaultToolCtx && !findings
  return Object.assign(turn, { reading, understanding, dispatch: done, plainChat })
}

/** The answer that a message puts right, where it does nothing else: the two are shown as one, and the message is hidden. */
function noteCorrected({ chat, message, readable, failed }: PreparedTurn, understanding: Understanding | null): void {
  // The message may have been sent before, in other words.
  delete message!.amendTarget71
  if (understanding?.intent !== 'amend_answer' || readable.length + failed.length > 0) return
  const answered = findMessage(chat, message!.replyTo)
  const corrected = answered?.role === 'assistant' ? answered : lastRealAnswer177(chat, message)
  message!.amendTarget71 = corrected?.id20
}

/**
 * The models are busy while the chat builds, so what needs one corrects the build or waits for its end. What is plain
 * from its words, as a reminder or a Stop, is done at once.
 */
async function waitsForBuild(turn: PreparedTurn): Promise<boolean> {
  const { chat, text, message, order, readable: files, generation } = turn
  if (!isBuilding(chat) || !order.fresh || chat.ephemeral) return false
  if (!message || !isOfUser(message) || generation.stopped || (await late.jobCommand20?.(text, chat))) return false
  const reading = readAlone({ text, chat, files, messageId: message.id20 ?? '' }, generation)
  const needsModel = !reading || asksForWords(reading.understanding, changes)
  return needsModel && ((await late.keepForBuild?.(chat, text, message)) ?? false)
}

const changes: readonly Intent[] = ['update_app', 'edit_project']

/** Before anything else, since a yes may be the answer to a question about one of them. */
async function tendBuiltFiles(turn: PreparedTurn): Promise<boolean> {
  const { text, chat, readable, generation, message } = turn
  if (message?.origin107 !== 'user' || generation.stopped) return false
  const work = await guard(
    'Looking for a wish about the files of a project',
    async () => (readable.length === 0 && builtFilesAsk(text, chat)) || (await archivedFilesAsk(text, chat, readable)),
    null,
  )
  if (!work) return false
  turn.confirmed = true
  if (unmarkPending(turn)) save()
  await work().catch(async (error: unknown) => {
    console.error('A wish about built files failed.', error)
    await postAssistant20(chat, 'That did not work just now. Please ask me once more.')
  })
  return true
}

async function understand(turn: PreparedTurn): Promise<Reading | null> {
  const { text, chat, readable, generation } = turn
  if (generation.stopped || isFilesAlone(turn)) return null
  const read = async () => asWanted(turn, await understandTurn20(text, chat, readable, generation))
  return guard('Understanding a message', read, null)
}

/** What a feature does must never repeat by itself, so the mark comes off before, and on again when nothing was done. */
async function dispatch(turn: PreparedTurn, reading: Reading | null): Promise<Dispatch> {
  const { text, chat, readable: files, generation, order, message } = turn
  if (!reading || generation.stopped) return { handled: false }
  const mayAct = !wantsWords(chat, reading)
  if (mayAct && unmarkPending(turn)) save()
  const background = Boolean(order.background) && state.currentChatId !== chat.id
  const fromUser = message?.origin107 === 'user'
  const done = reading.deeds
    ? await carryOut(turn, reading.deeds)
    : await applyUnderstanding20(text, chat, reading, { files, generation, background, fromUser })
  if (mayAct && !done.handled && !generation.stopped) markPending(turn)
  return done
}

const talk: readonly Intent[] = ['chat', 'question', 'general_task']
/** What an understanding may hold without asking for anything but an answer. */
const harmless = listed(
  `intent, what_user_wants, requirements, missing, conflicts, isEnoughSpec, continues_pending_ask, search, live, research, study91,
  refers_to_prior_image, image_reference_type, question, vaultDowngraded74`,
)

/** Nothing can be done twice for such a message, so it keeps its mark all the way. */
function wantsWords({ build }: Chat, { understanding }: Reading): boolean {
  return !build && asksForWords(understanding)
}

function asksForWords(understanding: Understanding, others: readonly Intent[] = []): boolean {
  if (![...talk, ...others].includes(understanding.intent)) return false
  return Object.entries(understanding).every(([name, value]) => !value || harmless.includes(name))
}
