import { codesMeant } from '#chats/writing/mended-secret'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { codeAskedOf, secretOrder } from '#memory/notes/secret-notes'
import { wordsShared } from '#rules/language/titles'
import { holdsWords, searchForm, searchWords } from '#rules/language/words'
import { struck } from '#rules/safety/struck'
import { secretsIn } from '#rules/safety/told-secrets'
import { spokenOf } from '#schedule/correct-last-reminder'
import { type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import type { Asked } from '#talk/given-to-branches'
import { toAnswer } from '#wishes/blocks'
import type { Deed, Order } from '#wishes/wish'

/**
 * "Keep that with the appointment", after "Tuesday at ten, door code 4821": whoever writes the reminder has only seen dots, and at the door
 * the user needs the code. What is kept for their own eyes has it again. No model reads it there: see `forModels`.
 */
export function withCodesTold<Order>({ chat, text }: Pick<Asked, 'chat' | 'text'>, order: Order): Order {
  const told = toldBefore(chat.messages, text)
  const whole = (value: unknown, name = ''): unknown => {
    // What is there is found by its other words.
    if (typeof value === 'string') return namesOne.has(name) ? value.replaceAll(struck, '') : withCodes(value, told)
    if (Array.isArray(value)) return value.map((one) => whole(one))
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, whole(one, name)]))
  }
  return whole(order) as Order
}

/**
 * "What's her code again?", where it stands in a reminder, also in one that has come: a model reads dots there, and the user is at the door. Where
 * nothing says of what, it is the one that was spoken of.
 */
export function remindersWithCode(text: string, chat: Chat): Reminder[] {
  const things = codeAskedOf(text)
  // "Show me the code", of a program
  const isOfProgram = () => Boolean(chat.build) || chat.messages.some(({ content }) => content.includes('```'))
  if (!things || (things.length === 0 && isOfProgram())) return []
  const there = schedulerMirrorRead20().filter((one) => secretsIn(one.text ?? '').length > 0)
  const isOf = ({ text = '' }: Reminder) => {
    const form = searchForm(text)
    return things.every((thing) => [thing, thing.replace(/s$/, '')].some((one) => holdsWords(form, searchWords(one))))
  }
  const last = things.length === 0 && there.find(({ localId }) => localId === spokenOf(chat)?.localId)
  const found = last ? [last] : there.filter(isOf)
  // What comes every day is there once for each time.
  return found.filter((one, at) => found.findIndex((other) => other.text === one.text) === at)
}

/** "Done. What's the alarm code?": no model has seen it, so the app shows it beside what else is done. Null where none that is kept is asked for. */
export function codeAskedBeside(question: string, chat: Chat): Deed | null {
  const order = question ? (secretOrder(question, chat) ?? codeOfReminder(question, chat)) : null
  const { understanding } = toAnswer(question)
  return order && { text: question, understanding: { ...understanding, ...order } }
}

export const codeOfReminder = (text: string, chat: Chat): Order | null =>
  remindersWithCode(text, chat).length > 0 ? { intent: 'schedule_action', reminderOrder: { wants: 'code' } } : null

const namesOne = new Set(['task', 'item'])

interface Told {
  words: string
  code: string
}

/** Where codes were told, in this message, or else in what is kept and in those before it, the latest first. */
function toldBefore(messages: Asked['chat']['messages'], text: string): Told[] {
  const own = messages.flatMap(({ role, content }) => (role === 'user' ? content : [])).reverse()
  const now = [text, ...own.slice(0, 1)].flatMap(eachConfided)
  if (now.length > 0) return now
  const kept = [
    ...schedulerMirrorRead20().map((one) => one.text ?? ''),
    ...state.tracked104.list.map(({ title }) => title),
  ]
  const notes = liveNotes(state.notes74).filter((note) => isSecretNote(note) && !note.text.includes('\n'))
  // Some models strike out by themselves what they were told.
  const plain = own.flatMap((words) => (words.match(likeCode) ?? []).map((code) => ({ words, code })))
  return [
    // Of one that has changed, they hold the latest.
    ...kept.flatMap((text) => secretsIn(text).map((code) => ({ words: text.slice(0, text.indexOf(code)), code }))),
    ...own.flatMap(eachConfided),
    ...notes.map(({ title, text: code }) => ({ words: title, code })),
    ...plain,
  ]
}

const likeCode = /(?<!\S)(?=\S*\d)[\p{L}\d]{4,}(?!\S)/gu

/** "Mrs Hall at 10, door code ••••••, and Mr Webb at 12, gate code ••••••" */
function eachConfided(message: string): Told[] {
  const parts = message.split(struck)
  return codesMeant(message).map((code, at) => ({ words: parts[at] ?? '', code }))
}

/** Of several, the one is meant that was told with the same words. */
function withCodes(text: string, told: readonly Told[]): string {
  const left = [...told]
  return text.replace(new RegExp(`([^•]*)${struck}`, 'g'), (whole, before: string) => {
    const shared = left.map(
      ({ words }) => wordsShared(words, before) + 2 * wordsShared(besideCode(words), besideCode(before)),
    )
    const [one] = left.splice(shared.indexOf(Math.max(...shared)), 1)
    return one ? before + one.code : whole
  })
}

/** "Alarm code", of "the cabin: alarm code ••••••": two codes of one house are told apart by it. */
const besideCode = (before: string): string =>
  before
    .trim()
    .split(/[,;:.]\s/)
    .at(-1)!
