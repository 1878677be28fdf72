import { messageKey } from '#chats/message'
import { lastSaid } from '#chats/messages/latest-answer'
import { postAssistant20 } from '#chats/post'
import { isSame } from '#core/copy-and-compare'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { mayHoldOthers } from '#memory/of-others'
import { holdsOthers, holdsWordsOfOthers } from '#memory/records-for-question'
import { memorySays } from '#memory/says'
import { noteWhatCame, recordsNow, takeBackWhatCame } from '#memory/undo-of-message'
import { toldTongue } from '#rules/language/languages'
import { holdBack } from '#schedule/task-changes'
import { hideTyping, showTyping } from '#talk/progress'
import type { AnsweringTurn, Dispatch, PreparedTurn } from '#talk/turn-record'
import { untilSought } from '#turn/keep-sent-files'
import { tellOnce } from '#turn/orders/tell-once'
import { isSteered } from '#turn/others/of-own-words'
import { shownFirst } from '#turn/others/shown-first'
import { keptNow, tellAltered } from '#turn/others/tell-altered'
import { tellUnseenBeside } from '#turn/others/unseen-in-files'
import { mayChange } from '#understand/branches/own-wish'
import { applyUnderstanding20 } from '#understand/carry-out'
import type { Intent, Understanding } from '#wishes/intents'
import { keepsOnlyThis, nameForThis } from '#wishes/pointing'
import { partsOf } from '#wishes/read'
import { says } from '#wishes/said'
import type { Deed } from '#wishes/wish'

declare module '#core/records' {
  interface Message {
    /** The order that this line answers, as a model writes it. Without it, a model would learn to write the line alone. */
    ordered?: string
  }
}

/** Does one thing after another. What a model still has to answer is left over. */
export async function carryOut(turn: PreparedTurn, deeds: readonly Deed[]): Promise<Dispatch> {
  const { chat, generation, readable: files, order, message } = turn
  const background = Boolean(order.background) && state.currentChatId !== chat.id
  const fromUser = message?.origin107 === 'user'
  const { toolContext, fileContext, results }: Partial<AnsweringTurn> = turn
  const read = [toolContext, fileContext, results].filter(Boolean).join('\n')
  const context = { files, generation, background, fromUser, ...(read && { read }) }
  const left: { text: string; dispatch: Dispatch }[] = []
  let done: Dispatch = { handled: true }
  const all = eachOnce(paperFirst(deeds))
  const toRead = all.filter((deed) => deed.isYetToRead && !isAfterAnswer(deed, deeds, turn.text))
  const others = all.filter((one) => !toRead.includes(one))
  for await (const { deed, shown } of asAnswered(turn, others, toRead)) {
    // What has its yes is kept, also when the rest is stopped.
    if (generation.stopped && !shown) break
    // The model that writes the file is at work first.
    const isAfterFile = isApp(deed) && left.some(({ dispatch }) => dispatch.makes)
    if (isAfterFile || isAfterAnswer(deed, deeds, turn.text)) {
      turn.afterwards = [...(turn.afterwards ?? []), deed]
      continue
    }
    if (!shown && !(await mayDo(turn, deed))) continue
    const { text, heard, block } = deed
    const before = lastSaid(chat)
    const records = guard('Looking at the records', recordsNow, null)
    const kept = isSteered(turn) ? guard('Reading what is kept', () => keptNow(turn.text), null) : null
    await deed.makesRoom?.()
    const cleared = deed.makesRoom && guard('Looking at the records', recordsNow, null)
    // Read only now: what it says to do depends on what is there.
    const understanding = shown ?? deed.understanding
    const { body = '' } = understanding.mail ?? {}
    const tongue = toldTongue(body)
    const beware = tongue && tongue !== toldTongue(turn.text) ? await readFirst(turn, body) : ''
    const unread = (text: string, beside = '') => strangeIn(turn, text, beside)
    const wanted = {
      ...context,
      unread,
      isWanted: block !== undefined,
      ...(heard && { heard }),
      ...(beware && { beware }),
    }
    const dispatch = await applyUnderstanding20(text, chat, { understanding }, wanted)
    const id = message && messageKey(message)
    if (records && id) guard('Noting what came of a message', () => noteWhatCame(id, records), undefined)
    // After a Stop in between, both would be gone.
    if (cleared && id && isSame(cleared, recordsNow())) await takeBackWhatCame(id)
    const line = lastSaid(chat)
    if (line && line !== before) {
      if (kept) guard('Telling what was altered', () => tellAltered(line, kept, turn.text), undefined)
      await noteOn(line, deed, turn)
    }
    if (dispatch.handled) {
      done = { ...done, ...dispatch }
      turn.done = [...(turn.done ?? []), block ?? text]
    } else left.push({ text, dispatch })
  }
  return left.length === 0 ? done : merged(left, deeds.length)
}

/**
 * Nothing waits until the user has read what else is to be kept. Of that each thing has its card at once, and comes as soon as it has its yes, whichever
 * is answered first.
 */
async function* asAnswered(
  turn: PreparedTurn,
  others: readonly Deed[],
  toRead: readonly Deed[],
): AsyncGenerator<{ deed: Deed; shown?: Understanding }> {
  for (const deed of others) yield { deed }
  const allowed: Deed[] = []
  for (const deed of toRead) if (!turn.generation.stopped && (await mayDo(turn, deed))) allowed.push(deed)
  const ask = async (deed: Deed) => ({ deed, shown: await shownFirst(turn, deed.understanding, deed.text) })
  const cards = new Map(allowed.map((deed) => [deed, ask(deed)]))
  while (cards.size > 0) {
    const { deed, shown } = await Promise.race(cards.values())
    cards.delete(deed)
    if (shown) yield { deed, shown }
  }
}

async function mayDo(turn: PreparedTurn, deed: Deed): Promise<boolean> {
  const { chat, message } = turn
  if (message && (await guard('Asking for the rule of a task', () => holdBack(deed, message, chat), true))) return false
  if (await mayChange(turn, deed)) return true
  await postAssistant20(chat, memorySays(chat)('kept'))
  return false
}

/** What the line that has answered an order has to say besides, and what later turns have to know of it. */
async function noteOn(line: Message, { understanding, changes, block }: Deed, turn: PreparedTurn): Promise<void> {
  if (block) line.ordered = block
  if (changes) {
    await untilSought(turn)
    tellUnseenBeside(line, line.content, turn)
  } else if (tellsOthers(understanding, line.content)) line.tellsKept = true
  // A note may have been a letter, whose “Your bank” leads anywhere.
  if (showsRecord(understanding) && mayHoldOthers(line.content)) line.knownLinks ??= []
  tellOnce(turn.chat, line)
}

const readFirst = async (turn: PreparedTurn, body: string) =>
  (await import('#turn/others/told-in-other-tongue')).readBeforeSent(turn, body)

const strangeIn = async (turn: PreparedTurn, text: string, beside: string) =>
  (await import('#turn/others/data-unread')).unreadIn(text, beside, turn)

/** What the user keeps, where an order only shows it. */
const ofRecords: readonly Intent[] = ['note_action', 'meeting_action', 'goal_action', 'idea_action', 'tracked_action']

/** What another order of the message does as well. */
function eachOnce(deeds: readonly Deed[]): readonly Deed[] {
  const all: Deed[] = []
  for (const deed of deeds) {
    const { schedule, goal104: goal } = deed.understanding
    // "Make it 5 kilos instead of 6": with the goal that was first, all that has been done for it would go.
    const isRenamed = ({ understanding: { goal104: other } }: Deed) =>
      other?.action === 'rename' && other.goal === goal?.goal
    if (goal?.action === 'delete' && deeds.some(isRenamed)) continue
    // Of an appointment and the time to be told of it, both come to one reminder.
    if (schedule && all.some((one) => isSame(one.understanding.schedule, schedule))) continue
    all.push(deed)
  }
  return all
}

/** "Note: the key is at Ann's" only says that this is kept. */
function showsRecord({ intent, note105, idea105, goal104, tracked104, meeting105 }: Understanding): boolean {
  const { action } = note105 ?? idea105 ?? goal104 ?? tracked104 ?? meeting105 ?? {}
  return (
    ofRecords.includes(intent) && !['create', 'record', 'log', 'complete', 'delete', 'trash'].includes(action ?? '')
  )
}

/** A list of reminders, too, may end in a question that a mail has asked. */
const tellsOthers = (understanding: Understanding, line: string): boolean =>
  showsRecord(understanding) ? understanding.intent === 'meeting_action' || holdsOthers(line) : holdsWordsOfOthers(line)

const isQuestion = ({ understanding, changes }: Deed) => !changes && understanding.intent === 'question'

/** A question that is asked in place of an answer might never be read. */
const isAfterAnswer = (deed: Deed, deeds: readonly Deed[], message: string): boolean =>
  deeds.filter(isQuestion).some(({ text }) => deed.changes === 'with a yes' || keepsAnswerTo(text, deed, message))

/** "What's his number? Save it as Tom": what is kept nobody has told yet. "Save that, and what's his number?" means what was told before. */
export const keepsAnswerTo = (question: string, { text, understanding }: Deed, message: string): boolean =>
  understanding.note105?.action === 'create' &&
  keepsOnlyThis(text, nameForThis(text)) &&
  question !== '' &&
  message.indexOf(question) < message.indexOf(text)

const isApp = ({ understanding }: Deed) => understanding.intent === 'build_request'

/** An app that is ordered together with a file comes after that, and holds nothing of it. */
function paperFirst(deeds: readonly Deed[]): readonly Deed[] {
  if (deeds.length < 2 || !deeds.some(({ understanding }) => understanding.intent === 'office_file')) return deeds
  return [...deeds.filter((deed) => !isApp(deed)), ...deeds.filter(isApp).map(withoutPaper)]
}

function withoutPaper({ text, understanding }: Deed): Deed {
  const isOfPaper = (text: string) => says(text, 'office')
  const requirements = understanding.requirements.flatMap((one) => {
    const parts = isOfPaper(one.claim) ? partsOf(one.claim).filter((part) => !isOfPaper(part)) : [one.claim]
    return parts.length > 0 ? { ...one, claim: parts.join(', ') } : []
  })
  return { text, understanding: { ...understanding, requirements } }
}

function merged(left: readonly { text: string; dispatch: Dispatch }[], count: number): Dispatch {
  const [only] = left
  if (count === 1) return only!.dispatch
  const tools = left.flatMap(({ dispatch }) => dispatch.preDetectedTools ?? [])
  return {
    ...Object.assign({}, ...left.map(({ dispatch }) => dispatch)),
    ...(tools.length > 0 && { preDetectedTools: tools }),
    rest: left.map(({ text }) => text).join('\n'),
  }
}

/** Once the answer or its file is there. An app is only planned, and waits for a yes. */
export async function doPutOff(turn: AnsweringTurn): Promise<void> {
  const { chat, text, answer, dispatch, afterwards = [] } = turn
  // "What's his number? Save it": by now the user has read it.
  for (const deed of afterwards) delete deed.isYetToRead
  const { keeps } = answer.failure || answer.stopped ? {} : dispatch
  const deeds = keeps ? [...afterwards, { text, understanding: keeps }] : afterwards
  if (deeds.length > 0) await workOn(chat, (generation) => carryOut({ ...turn, generation }, deeds))
}

/** Work in a chat that no message has just asked for: it can be stopped as a turn can, and what is sent meanwhile waits. */
export async function workOn(chat: Chat, work: (generation: Generation) => Promise<unknown>): Promise<void> {
  const generation = genStart(chat.id)
  const isOpen = () => state.currentChatId === chat.id
  if (isOpen()) showTyping()
  try {
    await work(generation)
  } finally {
    genEnd81(generation)
    late.sendWaiting?.(chat.id)
    if (isOpen()) hideTyping()
  }
}
