import { askOnce74 } from '#chats/ask-once'
import type { Chat, Message } from '#core/records'
import { isTemporary } from '#core/temporary'
import { userZone } from '#core/zone'
import { change } from '#memory/change-with-undo'
import { findMeant, findNearOrAny } from '#memory/find-record'
import { memorySays } from '#memory/says'
import { thoseToldApart } from '#memory/told-apart'
import { createOptions104, type ReplyOption } from '#render/reply-options'
import { timesIn } from '#rules/asks/reminder-asks'
import { inQuotes } from '#rules/language/quotation-marks'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { numberWords } from '#rules/records/amounts'
import { allInFigures, inFigures } from '#rules/records/spoken-numbers'
import { isYear } from '#rules/safety/secret-shapes'
import { cut } from '#rules/text'
import { dayText, partsIn, twoDigits } from '#rules/time/calendar'
import { dayNamedIn, withoutDates } from '#rules/time/periods'
import { dayOfList } from '#schedule/day-asked-for'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { dayAheadIn } from '#understand/days-ahead'
import { askFor, offersToKeep } from '#understand/lacks'
import { saysOnly } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'
import { sayingOnly } from '#wishes/patterns'
import { is, type Mark, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Order } from '#wishes/wish'

/** What the branches share that keep records of the user: goals, tasks, notes, ideas and meetings. */

const mostNamed = 10

interface Titled {
  id: string
  title: string
}

type Kind = 'goal' | 'task' | 'note' | 'idea' | 'meeting'
/** An entry is one of the life log. */
type AnyKind = Kind | 'entry'

export const quoted = (records: readonly Titled[], { tongue }: { tongue: string }): string =>
  records
    .slice(0, mostNamed)
    .map(({ title }) => inQuotes(title || 'Untitled', tongue))
    .join(', ')

/**
 * The record that the message is about, of those that are given with the latest first. Where that isn't plain the user is
 * asked, and the answer is that question: a guess would change the wrong one.
 */
export async function theOne<T extends Titled>(
  { chat, text, said, understanding }: Asked,
  records: readonly T[],
  reference: string,
  kind: AnyKind,
): Promise<{ record: T } | { asked: Dispatch }> {
  const says = memorySays(said)
  const [first, ...others] = thoseToldApart(findMeant(records, reference), ({ title }) => title, reference, chat)
  // Whoever has given its id has looked for others.
  if (first?.id === reference) return { record: first }
  const found = first ? [first, ...others, ...(others.length > 0 ? [] : rivalsOf(first, records, text))] : []
  const titles = new Set(found.map(({ title }) => title))
  // Of two with one name, the one that was worked on last is meant: no answer could tell them apart.
  if (first && (titles.size === 1 || text.endsWith(` — I mean "${first.title}"`))) return { record: first }
  // "What did we decide?" can only be about the one that there is.
  if (isKindAlone(reference, kind) && records.length === 1) return { record: records[0]! }
  const like = found.length > 0 ? found : findNearOrAny(records, reference)
  const near = like.length > 0 ? like : records
  const missing = (then: string) =>
    reference && found.length === 0 ? says('missing', { name: reference, then }) : then
  if (records.length === 0) return { asked: await say(chat, missing(says('none', { kind }))) }
  const which = says('which', { kind })
  const question =
    found.length > 0
      ? `${which} ${quoted(near, says)}`
      : missing(`${which} ${says('are', { kind })} ${quoted(near, says)}.`)
  const names = [...new Set(near.map(({ title }) => title))]
  const ways = names.slice(0, 5).map((title) => {
    const order = withRecord(understanding, title)
    return { label: title, text: `${text.trim()} — I mean "${title}"`, ...(order && { order }) }
  })
  return { asked: await offer(chat, question, ways) }
}

/** The same order, for the record that is chosen. */
function withRecord(understanding: Understanding, title: string): Understanding | null {
  const { intent } = understanding
  const names = Object.hasOwn(naming, intent) ? naming[intent as keyof typeof naming] : null
  if (!names) return null
  const [record, field] = names
  return { ...understanding, [record]: { ...understanding[record], [field]: title } }
}

/** Which field of an understanding names the record. */
const naming = {
  goal_action: ['goal104', 'goal'],
  tracked_action: ['tracked104', 'item'],
  idea_action: ['idea105', 'idea'],
  note_action: ['note105', 'note'],
  meeting_action: ['meeting105', 'meeting'],
  log_action: ['life98', 'what'],
} as const

/** "The goal", "my note". Whoever deletes "the meeting" doesn't mean the only task that there is. */
const isKindAlone = (reference: string, kind: AnyKind): boolean =>
  said(reference).pieces.every((piece) => is(piece, 'little', 'article', 'own', 'end', ...(marksOf[kind] ?? [])))
const marksOf: Partial<Record<AnyKind, readonly Mark[]>> = {
  goal: ['goal'],
  task: ['task'],
  note: ['notes'],
  idea: ['idea'],
  meeting: ['meeting'],
}

/**
 * "I ran 10 km, log it" may be for the marathon or for the half-marathon, whichever a model has picked: the others that
 * are named alike, as long as no word of the message tells them apart.
 */
function rivalsOf<T extends Titled>(picked: T, records: readonly T[], message: string): T[] {
  if (message.toLowerCase().includes(picked.title.trim().toLowerCase())) return []
  const said = contentWords104(message)
  const own = contentWords104(picked.title)
  return records.filter((other) => {
    const words = contentWords104(other.title)
    const isAlike = [...words].some((word) => own.has(word))
    return other !== picked && isAlike && ![...own].some((word) => said.has(word) && !words.has(word))
  })
}

const numbersIn = (text: string): readonly string[] => text.match(/\d+/g) ?? []
/** "Two eggs" are 2. */
const numbersSaid = (text: string) =>
  (text.toLowerCase().match(/\p{L}+/gu) ?? []).flatMap((word) => {
    const number = numberWords.get(word)
    // "Half a dozen"
    return number ? String(number) : dozen.test(word) ? ['6', '12', '24'] : []
  })
const dozen = /^(?:dozens?|dutzend|docenas?|douzaines?|dozzin[ae]|dúzias?|dozijn)$/u

/** "Siebenundvierzig elf" may be 4711. */
const codeIn = (text: string) => allInFigures(text).replace(/(?<=\d) (?=\d)/g, '')

/** "At half past six" is 6:30, and 18:30. */
const clocksSaid = (text: string) =>
  timesIn(text).flatMap(({ said: { clock } }) =>
    clock ? [clock.h % 12, (clock.h % 12) + 12, clock.mi].flatMap((number) => [`${number}`, twoDigits(number)]) : [],
  )

/** "I do her Friday, she does my Sunday" are the 12th and the 14th of February. */
const datesSaid = (text: string) =>
  timesIn(text).flatMap(({ start, end }) => {
    const day = dayOfList(text.slice(start, end))
    return day ? numbersOfDay(day.from) : []
  })

function numbersOfDay(at: number): string[] {
  const { y, mo, d } = partsIn(at, userZone())
  return [y, mo, d].flatMap((number) => [`${number}`, twoDigits(number)])
}

/**
 * What a model proposes to write down, as long as each of its numbers was said: models mistake them, and nobody looks
 * again. Else it's the message itself.
 */
function trueTo({ chat, text, understanding }: Asked, proposed: string, read: string = ''): string {
  if (understanding.isExact) return proposed
  // "The 8 plates are still missing", right after they were taken off: only that order says how many there were.
  const heard = [text, read, ...chat.messages.slice(-8).flatMap(({ content = '', ordered = '' }) => [content, ordered])]
  const before = chat.messages.slice(-8).flatMap(({ role, content }) => (role === 'user' ? cut(content, longText) : []))
  // "Jot that down with the time", and "Bees, 5 April: …" of today
  const { y, mo, d, h, mi } = partsIn(Date.now(), userZone())
  const now = [h, h % 12, mi, d, mo, y].flatMap((number) => [`${number}`, twoDigits(number)])
  const said = new Set([
    ...heard.flatMap((one) => [one, inFigures(one), codeIn(one)].flatMap(numbersIn).concat(numbersSaid(one))),
    ...clocksSaid(text),
    // "16:00", for "16u", and "50.00", for "50"
    '00',
    // "We're going to the concert on Saturday." – "It's at 8, write that down": a note has its date.
    ...[text, ...before].flatMap(datesSaid),
    ...now,
  ])
  // A boiler "von neunundneunzig" is of 1999.
  const isSaidAs = (one: string) => said.has(one) || (isYear(one) && said.has(one.slice(2)))
  const unsaid = numbersIn(sameDay(text, proposed) ? withoutDates(proposed) : proposed).filter((one) => !isSaidAs(one))
  const isSaid = unsaid.length === 0 || isToldIn(chat, proposed, unsaid)
  return isSaid ? proposed : text.trim().replace(/ — I mean ".*"$/, '')
}

/**
 * "Keep that recipe", "put the nosebleed in as well", an hour after it was told: one message farther up has most of the words, and these numbers, be it as an
 * hour that was said otherwise, or as the day on which it was sent.
 */
function isToldIn({ messages }: Chat, proposed: string, numbers: readonly string[]): boolean {
  const text = withoutDates(proposed)
  const words = contentWords104(text).size
  const tellsIt = ({ content, ts }: Message) =>
    wordsShared(text, content) > words * mostOfIt &&
    areIn(numbers, [...numbersIn(content), ...clocksSaid(content), ...(ts ? numbersOfDay(ts) : [])])
  return words > fewWords && messages.some(tellsIt)
}
const areIn = (numbers: readonly string[], others: readonly string[]) => numbers.every((one) => others.includes(one))
const mostOfIt = 0.6
const fewWords = 2

/** "Planted Tuesday 6 June", for "planted tuesday" */
function sameDay(text: string, proposed: string): boolean {
  const today = partsIn(Date.now(), userZone())
  const daysIn = (text: string) => {
    const past = dayNamedIn(text, today)
    return [past ? dayText(past) : '', dayAheadIn(text).date].filter(Boolean)
  }
  const said = daysIn(text)
  return daysIn(proposed).some((day) => said.includes(day))
}

/** What stands behind an order: "Record the meeting Project sync: …". The colons of "10:30" and "https://" are none. */
export function behindOrder(message: string): string {
  return /^[^\n]{1,100}?(?:(?!(?<=\d):\d|:\/\/)[:：]|\n)\s*(\S[\s\S]*)$/.exec(message.trim())?.[1] ?? ''
}

/** "Make a note", "Record a meeting": what it is to say has yet to come. */
export const ordersNothing = (message: string): boolean =>
  yetToSay.test(message.trim()) ||
  (isToldAsOrder(message) &&
    saysOnly(
      message,
      'make',
      'keep',
      'store',
      'count',
      'sets',
      'could',
      'notes',
      'meeting',
      'newly',
      'some',
      'toMe',
      'little',
    ))
const yetToSay = sayingOnly('yetToSay')

/** "Write down the steps for changing a tyre": a model answers, and its answer is kept by the same order. */
export const writtenFirst = (keeps: Understanding): Dispatch => ({
  handled: false,
  keeps,
  note: '[The app keeps your answer for the user by itself. Write nothing but what is to be kept.]',
})

const longText = 200

/**
 * A model that repeats a long text leaves things out, so what stands behind the order is taken as it was written. "Save the
 * booking code" may have a code written down that has just been read in a mail, and none that a model has made up: then there is nothing to
 * keep, and the order itself says nothing.
 */
export function ownWords(asked: Asked, repeated: string): string {
  // "Yes" to "Shall I put lemons and ice on the list?" names nothing itself, and agrees to no number that stood nowhere.
  if (saysOnly(asked.text, 'yes', 'praise', 'please')) {
    const lines = repeated.split('\n')
    return lines.filter((line) => trueTo(asked, line, asked.read) === line).join('\n')
  }
  const behind = behindOrder(asked.text)
  // "Boiler: new pump fitted" says what the pump is of.
  const head = asked.text.trim().slice(0, behind ? -behind.length : undefined)
  const written = behind && (/\n\s*$/.test(head) || says(head, ...ofKeeping)) ? behind : ''
  const text = repeated && trueTo(asked, repeated, asked.read)
  if (written.length > longText || (written && text !== repeated)) return written
  const own = text || asked.text.trim()
  return repeated && own !== repeated && isOrderAlone(own, repeated) ? '' : own
}

const ofKeeping = ['keep', 'store', 'know', 'put', 'count', 'notes', 'idea', 'goal', 'meeting', 'turn', 'make'] as const

/** "Save what she wants as a note", and not "the boiler code is 4471, note it" */
function isOrderAlone(order: string, repeated: string): boolean {
  // "A note" is no number.
  const hasNumber = /\d/.test(order) || numbersSaid(order).some((number) => Number(number) > 1)
  const tellsIt = hasNumber && wordsShared(repeated, order) > 0
  return !tellsIt && isToldAsOrder(order, ['store'])
}

/** Says it with buttons, each of which sends its text. */
export function offer(chat: Chat, line: string, ways: readonly ReplyOption[]): Promise<Dispatch> {
  const { options104 } = createOptions104(ways)
  return say(chat, line, options104 && { options104 })
}

export function askWhatToLog(asked: Asked, title: string, part: string): Promise<Dispatch> {
  return askFor(asked, memorySays(asked.said)('whatToLog', { title }), part)
}

/** All that there are of one kind. */
export function listAll({ chat, said }: Asked, kind: Kind, lines: readonly string[]): Promise<Dispatch> {
  const says = memorySays(said)
  if (lines.length > 0) return say(chat, listing(said, kind, says(`list.${kind}`), lines))
  const { [kind]: told } = toldNext
  return say(chat, says(`nothing.${kind}`), told && offersToKeep(...told))
}

/** What is told right behind “No goals saved yet — tell me one” is one. */
const toldNext: Partial<Record<Kind, [order: Order, part: string]>> = {
  note: [{ intent: 'note_action', note105: { action: 'create' } }, 'note105.text'],
  goal: [{ intent: 'goal_action', goal104: { action: 'create' } }, 'goal104.goal'],
  idea: [{ intent: 'idea_action', idea105: { action: 'create' } }, 'idea105.text'],
  task: [{ intent: 'tracked_action', tracked104: { action: 'create' } }, 'tracked104.item'],
}

/** Ten lines, and how many more there are. */
export function listing(said: string, kind: AnyKind, head: string, lines: readonly string[]): string {
  const left = lines.length - mostNamed
  const more = left > 0 ? [memorySays(said)('more', { kind, left })] : []
  return [head, ...lines.slice(0, mostNamed).map((line) => `- ${line}`), ...more].join('\n')
}

/** Only a yes counts as one. */
export async function isSure(chat: Chat, kind: string, text: string, yes: string, no = 'Keep it'): Promise<boolean> {
  const buttons = [
    { id: 'yes', label: yes },
    { id: 'no', label: no },
  ]
  return (await askOnce74(chat, { kind, text, buttons })) === 'yes'
}

/** Asks first, and says what has become of it. */
export async function deleteOnYes(
  asked: Asked,
  question: string,
  names: Parameters<typeof change>[0],
  about: { kind: AnyKind; title: string; steps?: number },
  remove: () => unknown,
  also?: Parameters<typeof change>[3],
): Promise<Dispatch> {
  const { chat, said } = asked
  const says = memorySays(said)
  if (!(await isSure(chat, question, says('delete', about), says('yesDelete'), says('keepIt'))))
    return say(chat, says('isKept', about))
  return keep(asked, names, says('deleted', about), says('isDeleted', about), remove, also)
}

/** Nothing of a temporary chat is kept. What is there can be read all the same. */
export async function refuseInTemporary(
  { chat, said }: Asked,
  action: string,
  reading: readonly string[],
): Promise<Dispatch | null> {
  if (!isTemporary(chat) || reading.includes(action)) return null
  return say(chat, memorySays(said)('temporary'))
}

/** Carries out a change, and says so once it is stored. Beside it stands the way back. */
export function keep(
  { chat, said }: Asked,
  names: Parameters<typeof change>[0],
  notice: string,
  line: string,
  work: () => unknown,
  also?: Parameters<typeof change>[3],
): Promise<Dispatch> {
  if (change(names, notice, work, also, said)) return say(chat, line)
  return say(chat, memorySays(said)('notStored'))
}
