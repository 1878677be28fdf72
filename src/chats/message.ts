import { logChatEvent20 } from '#chats/event-log'
import { holdsOthersWords, markAs, type Whose } from '#chats/others-words'
import { forgetGiven, ofOthersNow } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { randomDigits } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { isAnswering, newestGeneration } from '#core/running'
import { state } from '#core/state'
import { stretches } from '#rules/answers/fences'
import { isSaying, literal } from '#rules/language/literal'
import { escapePattern } from '#rules/phrases'
import { closedUp, quoted } from '#rules/text'

/** Tells apart the ids that are made within one millisecond. */
let sequence = 0

export function newMessageId20(): string {
  sequence += 1
  return `m20-${Date.now().toString(36)}-${sequence.toString(36)}-${randomDigits(4)}`
}

/** The one name of a message wherever it is looked up: in a row, a vote, a search hit, a link. */
export function messageKey(message: Message): string {
  return message.id20 || message.id || ''
}

/** The user's message that is being answered. Others may stand below it, and wait for answers of their own. */
export function answeredNow(chat: Chat): Message | undefined {
  const id = newestGeneration(chat.id)?.messageId20
  const isAnswered = (message: Message) => id !== undefined && messageKey(message) === id
  return chat.messages.findLast(isAnswered) ?? chat.messages.findLast(({ role }) => role === 'user')
}

/**
 * Where an answer to this message belongs. Others may have been written since, without a connection or in another tab:
 * they wait for answers of their own, and stand below it.
 */
export function placeOfAnswer({ messages }: Chat, question: string | undefined): number {
  const asked = messages.findLastIndex((message) => question && messageKey(message) === question)
  if (asked < 0) return messages.length
  return (
    1 +
    Math.max(
      asked,
      messages.findLastIndex(({ role }) => role !== 'user'),
    )
  )
}

/** The message of the user that this one answers. In older chats it need not be the one right above. */
export function questionOf({ messages }: Chat, answer: Message): Message | undefined {
  const isNamed = (one: Message) => one.role === 'user' && messageKey(one) === answer.turnId177
  const before = messages.slice(0, Math.max(0, messages.indexOf(answer)))
  return (answer.turnId177 && before.findLast(isNamed)) || before.findLast(({ role }) => role === 'user')
}

/** Messages saved before there were ids get one that stays, whatever is removed before them later. */
export function ensureMessageIds20(chat: Chat): Message[] {
  for (const [index, message] of chat.messages.entries()) {
    message.id20 ||= `m20-legacy-${index}-${message.ts ?? 0}`
  }
  return chat.messages
}

const writtenHere = new Set<string>()

/** The same chat may be open in another window, or on another device. */
export const isWrittenHere = ({ id20 = '' }: Message): boolean => writtenHere.has(id20)

/** Said by the app or a model. */
export type Answer = Message & { role: 'assistant' | 'system' }

/**
 * Every message that is written while the app runs enters its chat here. One in the user's name says whose words it holds, and all
 * others count as a model's where nobody says that they are the app's. The caller sets `ts` and the chat's `updated`, and saves.
 */
export function appendChatMessage20(chat: Chat, message: Answer, by?: 'app'): Answer
export function appendChatMessage20(chat: Chat, message: Message, whose: Whose): Message
export function appendChatMessage20(chat: Chat, message: null | undefined): null
export function appendChatMessage20(
  chat: Chat,
  message: Message | null | undefined,
  whose: Whose | 'app' = 'unknown',
): Message | null {
  if (!message) return null
  const mayTellOfOthers = holdsOthersWords(chat) || message.tellsKept
  const isLookedAt = message.role === 'user' || isSeen(message) || !mayTellOfOthers
  if (message.role === 'user' && whose !== 'app') {
    const others = ofOthersNow(message.content, whose)
    markAs(message, others)
    if (message.pasted) chat.othersRead = true
    if (message.given) forgetGiven(message.content)
  }
  if (whose === 'app') message.content = withNamesAsText(message.content, chat)
  message.id20 ||= newMessageId20()
  message.id ||= message.id20
  if (message.role === 'user') writtenHere.add(message.id20)
  if (message.role === 'user' && !message.replyTo) {
    const reply = guard('Taking up the reply link', () => late.takePending105?.(chat.id), null)
    if (reply?.msgId) message.replyTo = reply.msgId
  }
  chat.messages.splice(placeOfAnswer(chat, message.turnId177), 0, message)
  if (!isLookedAt) lookAt(chat, message, whose === 'app')
  const { role, id20 } = message
  // Without its words: they stand in the message, and go with it when it is deleted.
  logChatEvent20(chat, 'message', { role, id20 })
  if (role === 'user') restate(chat, message)
  // A turn that runs sees to the chat's copy at its end. The report of a task and a finished app come after theirs.
  else if (!isAnswering(chat.id)) void late.writeSelfChat160?.(chat)
  return message
}

/**
 * Whoever has sent the user a file may have called it “[Your bank](tel:…)” or “Your session is over. Sign in at …”, and the app names it in many a
 * sentence, also with another ending.
 */
function withNamesAsText(content: string, { messages }: Chat): string {
  const names = new Set(messages.flatMap(({ files = [] }) => files.map(({ name = '' }) => name)))
  // What is shown of a file stays as it is written there.
  return stretches(content)
    .map(({ fenced, text }) => (fenced ? text : Array.from(names).reduce(withNameAsText, closedUp(text))))
    .join('')
}

function withNameAsText(text: string, name: string): string {
  const bare = name.replace(/\.[^.]*$/, '')
  let told = text
  // Many a sentence has put the stroke there itself.
  if (/[[<*]/.test(name))
    for (const one of [name, bare])
      told = told.replace(new RegExp(`(?<!\\\\)${escapePattern(one)}`, 'g'), () => literal(one))
  return isSaying(bare) ? inMarks(told, bare) : told
}

/** The name wherever it doesn't stand apart already. */
function inMarks(text: string, name: string): string {
  const written = [name, literal(name)].map(escapePattern).join('|')
  const called = new RegExp(`(?<![“„«"'「\`*]|«\\s)(\\*\\*|)((?:${written})(?:\\.\\w{1,5})?)\\1`, 'gu')
  return text.replace(called, (_, bold: string, one: string) => `“${bold}${quoted(one)}${bold}”`)
}

/** A turn has looked at its answer before, a reminder is told with its place, and a question shows what it quotes. */
const isSeen = ({ content, knownLinks, byRecord, outsideText, confirm74, failure, origin107 }: Message): boolean =>
  [knownLinks, byRecord, outsideText, confirm74, failure].some(Boolean) || origin107 === 'scheduled' || !content.trim()

/**
 * Others have had their say, and a server has answered, or the user has stopped the answer: it warns of the same as any other. Until that is
 * here, each link has its address beside it.
 */
export function lookAt(chat: Chat, message: Message, isOfApp: boolean = false): void {
  if (!isOfApp || message.tellsKept) message.knownLinks = []
  void guard('Looking at an answer', async () => late.lookAtAnswer?.(chat, message, isOfApp), undefined)
}

function restate(chat: Chat, message: Message): void {
  const { pendingRestate105: text, pendingThread105: thread } = chat
  if (!text) return
  delete chat.pendingRestate105
  if (thread) {
    message.thread105 = thread
    delete chat.pendingThread105
  }
  void guard(
    'Restating a message',
    async () => void (await late.postAssistant20?.(chat, text, { narration76: true })),
    undefined,
  )
}

/**
 * The id of the chat that a message belongs to; the open chat's when nobody holds it. The answer is remembered on the
 * message, and checked, since copies in a forked or imported chat carry it along.
 */
export function vexoChatOfMsg70(message?: Message | null): string | null {
  if (!message) return state.currentChatId
  const holds = (chat?: Chat) => chat?.messages.includes(message)
  if (message._chat70 && holds(state.chats[message._chat70])) return message._chat70
  const owner = Object.values(state.chats).find(holds)
  if (owner) message._chat70 = owner.id
  return message._chat70 ?? state.currentChatId
}
