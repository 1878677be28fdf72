import { turnState20 } from '#builder/conversation'
import { turnAlreadyReplied81 } from '#chats/messages/is-answered'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genEnd81, isAnswering } from '#core/running'
import { state } from '#core/state'
import { save, stored } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { sessionState20 } from '#kit/notices'
import { shouldQueue } from '#relay/connection'
import { shorten } from '#rules/text'
import { timingEnabled } from '#rules/wire/version-gate'
import { holdFlush } from '#talk/flush-lock'
import { unmarkPending } from '#talk/pending-mark'
import { hideTyping } from '#talk/progress'
import { isSentAnew, leaveQueue, setLabel, settleInStep } from '#talk/send-label'
import { setStatus } from '#talk/status'
import type { AnsweringTurn, Turn } from '#talk/turn-record'
import { isOfUser } from '#turn/of-user'
import { refreshComposer } from '#turn/sending/empty-composer'

/** Runs however a turn ended. It posts nothing. */
export function cleanUp(turn: Turn): void {
  const { generation, order, chatId, pending } = turn
  if (generation) genEnd81(generation)
  // Other tabs look for the answer as soon as this one gives no more signs of life.
  void Promise.resolve()
    .then(() => stored(chatId ? state.chats[chatId] : undefined))
    .finally(() => generation?.release?.())
  if (order.fromQueue) holdFlush(false)
  const chat = chatId ? state.chats[chatId] : undefined
  if (!pending || !chat) clearTimeout(turn.deadline)
  if (!chat) return
  if (!pending && !generation?.dropped && !isSentAnew(turn) && settleMessage(turn, chat)) save(chat)
  if (!isAnswering(chat.id) && state.currentChatId === chat.id) hideTyping()
  if (!turn.ending && state.currentChatId === chat.id) turnCleanup20(chat, generation)
  else noteTime(generation)
  if (order.fromQueue && turn.ending === 'landed')
    void guard('Noting a late answer', () => noteLate(turn, chat), undefined)
  refreshComposer()
  if (!pending) followUp(turn, chat)
  // A turn that waits for the connection would fail again at once. What was sent meanwhile waits for it too.
  if (pending) late.resumeSoon?.()
  if (pending && !shouldQueue()) return
  late.sendWaiting?.(chat.id)
  setTimeout(() => late.flushQueue?.())
}

/**
 * What belongs to the end of every turn, also of one that an order has ended before there was an answer. Nobody waits for it:
 * the next message must not be held up.
 */
function followUp(turn: Turn, chat: Chat): void {
  const { text, message, ending, done } = turn
  const { answer } = turn as Partial<AnsweringTurn>
  if (!ending && message && chat.regenTarget177)
    void guard('Replacing an answer', () => takePlace(chat, message), undefined)
  const isThrough = ending === 'landed' ? !answer?.failure : !ending && done !== undefined
  if (isThrough && text && message && isOfUser(message) && !isTemporary(chat)) {
    const learn = async () => {
      // An order alone tells nothing that would be worth a call.
      const tells = done !== undefined && (await tellsBeside(text, done))
      if (!done || tells) await late.extractFacts?.(text, chat, tells)
    }
    void guard('Learning from a turn', learn, undefined)
  }
  if (!ending || ending === 'landed') void late.writeSelfChat160?.(chat)
  setTimeout(() => void late.r6DrainInbox20?.(chat.id, 'input'))
}

async function tellsBeside(text: string, done: readonly string[]): Promise<boolean> {
  const [{ tellsDayBeside }, { isQuestion }, { toldBeside }, { kinNamed }, { folded, is, said }] = await Promise.all([
    import('#turn/orders/day-beside'),
    import('#wishes/answers'),
    import('#wishes/clauses'),
    import('#wishes/kin'),
    import('#wishes/said'),
  ])
  const known = folded(state.facts.join(' '))
  const name = kinNamed(text).toLowerCase()
  const isNew = name !== '' && !known.includes(folded(name))
  // "Pottery is on Wednesdays now", "lunch with Tom is on Tuesday" and "Tom has paid" change a reminder, and what is known of it is over.
  const things = said(text).pieces.filter((piece) => piece.marks.size === 0 || is(piece, 'meeting', 'calendar'))
  const isOther =
    done.some((one) => one.startsWith('```planned')) &&
    !isQuestion(text) &&
    things.some((thing) => thing.text.length > 3 && known.includes(folded(thing.text)))
  // "I've paid Tom" takes a line off the list of debts, and what is known of him is over as well.
  const names = state.facts.flatMap((fact) => fact.match(/(?<=\S\s)\p{Lu}\p{L}{2,}/gu) ?? []).map(folded)
  const isPaid =
    done.some((one) => /^```list\n[^|]*\| *remove/.test(one)) && things.some(({ text }) => names.includes(folded(text)))
  return isNew || isOther || isPaid || toldBeside(text, done) !== '' || tellsDayBeside(text, done)
}

/** An order that is done once more says so in the place of what it has said before, and not below it. */
async function takePlace(chat: Chat, message: Message): Promise<void> {
  const { at = 0 } = chat.regenTarget177 ?? {}
  const isNew = ({ role, ts, turnId177 }: Message) => role === 'assistant' && ts >= at && turnId177 === message.id20
  const [said, ...more] = chat.messages.filter(isNew)
  const { commitRegenCandidate177 } = await import('#chats/messages/answer-anew')
  if (!said || more.length > 0 || !commitRegenCandidate177(chat, { ...said }, message)) return
  chat.messages = chat.messages.filter((one) => one !== said)
  save(chat)
}

/** Whoever has sent it without a connection may have left since: the Status screen tells what came of it. */
async function noteLate({ text, answer }: Partial<Turn & AnsweringTurn>, { id, title }: Chat): Promise<void> {
  if (answer?.failure) return
  const { VexoraActivity102 } = await import('#core/done-by-itself')
  const sent = text?.trim() ? `: "${shorten(text.trim(), 40)}"` : ''
  VexoraActivity102.record(
    'offline-turn',
    `Finished the turn you sent while offline${sent} — the reply is in "${title || 'Chat'}"`,
    id,
  )
}

/** The turn is over and nobody will take it up, so nothing of its message may look as if it were still on its way. */
function settleMessage({ message, ending }: Turn, chat: Chat): boolean {
  if (!message) return false
  const isUnanswered = !turnAlreadyReplied81(chat, message.id20)
  const isLost = ending === 'broken' && isUnanswered
  // Its label went as soon as Stop was pressed.
  const isStopped = ending === 'stopped' && isUnanswered
  const wasQueued = Boolean(message.queueId20)
  const wasMarked = ending !== 'stopped' && unmarkPending({ chat, message })
  const wasSending = message.sendState20 === 'sending'
  leaveQueue(message)
  if (isStopped) setLabel(message, 'stopped')
  else if (wasSending) setLabel(message, isLost ? 'failed' : undefined)
  // An older turn that was cut off together with this one had no mark of its own.
  if (!isAnswering(chat.id)) void guard('Settling the labels of a chat', () => settleInStep(chat), undefined)
  return wasQueued || wasMarked || wasSending || isStopped
}

/** Ends what a turn showed. A browser task that is still at work keeps the line above the chat. */
export function turnCleanup20(chat: Chat, generation?: Turn['generation']): void {
  if (turnState20(chat) === 'browser') return
  setStatus('')
  noteTime(generation)
}

/** One line for whoever measures turns. */
function noteTime(generation: Turn['generation']): void {
  if (!generation?.turnStart83 || !timingEnabled()) return
  guard(
    'Timing a turn',
    () => {
      const { turnStart83: start, firstToken20: first } = generation
      const firstToken = first ? `first token ${first - start!}ms` : 'no token'
      console.info(`[vexora-timing] turn ${Date.now() - start!}ms, ${firstToken}`)
      sessionState20().set('closed')
    },
    undefined,
  )
}

declare module '#core/generation' {
  interface Generation {
    /** When the first word came back. */
    firstToken20?: number
  }
}
