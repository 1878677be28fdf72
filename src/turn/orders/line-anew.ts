import type { latestWork } from '#chats/messages/take-back'
import type { Chat } from '#core/records'
import { oneMore } from '#memory/goals/goal-progress'
import { doneOnce } from '#memory/log/done-once'
import { withHalves } from '#memory/log/log-words'
import { amountsIn, numberWords } from '#rules/records/amounts'
import { sharesWord } from '#turn/orders/asked-first'
import { leavesOut, refuses } from '#turn/orders/said-behind-order'
import { laterDay } from '#understand/later-day'
import { shareSaid, type Written } from '#wishes/blocks'
import { type Ordered, read } from '#wishes/read'
import { thingsIn } from '#wishes/things'

/** What the app has done last in a chat, where one tap takes it back. */
export interface Before extends Ordered {
  /** The column that says what was kept, or was changed to. Without it, it stands in the user's sentence. */
  column?: string
  /** What it says, as a model is shown it. */
  line: string
  /** Nothing else was said since. */
  isLast: boolean
  /** Its way back. */
  work: ReturnType<typeof latestWork>
}

/** What a model has written, where it holds nothing but what was said, all numbers that were said now, and something new. */
export function lineIn(reply: string, before: Before, said: string, chat: Chat, isBeside = false): Ordered | null {
  const text = withHalves(said)
  const { wish, found, clause, line, column } = before
  const bare = reply
    .replace(/```\w*/g, '')
    .trim()
    .replace(/^["“„«]|["”“»]$/g, '')
  // "Noch eins" is the same once more.
  const isOnce = isCounted(before) && doneOnce(bare, text) !== null
  if (!bare || bare.includes('\n') || (bare === line && !isOnce)) return null
  const mended = numbersIn(bare).filter((number) => endsMended(number, line, text))
  // "Und nen Tee", "and some toast": where no number is said, it is one.
  const isOne = isCounted(before) && numbersIn(text).length === 0
  const known = [...mended, ...numbersSaid(`${line} ${text}`), ...(isOne ? ['1'] : [])]
  const isSaid = numbersIn(bare).every((one) => known.includes(one))
  const isWhole = numbersMeant(text).every((one) => [...numbersIn(bare), ...mended.map(lastOf(one))].includes(one))
  // "Drank a glass", without a number, would only look up how many there were.
  if (!isOnce && wish.reads?.({ ...found, ...(column && { [column]: bare }) })) return null
  const heard = [clause, line, ...mended].join(' ')
  if (!isSaid || !isWhole || shareSaid({ wish, found: { what: bare } }, text, heard) < 1) return null
  // "Rather by August" leaves the goal as it is called.
  const until = found.until && laterDay(text, '', found.until)
  const isOther = !sharesWord(line, bare)
  if (until && until !== found.until && !isOther) return { wish, found: { ...found, until }, clause: text }
  // Some write the user's whole sentence.
  const ordered = orderIn(bare, before, chat)
  if (!column) return ordered
  // "And renew the licence by June", behind the rent, has a day of its own, or none.
  const about = isOther && found.until ? { ...found, until: until ?? '' } : found
  const order = ordered ?? { wish, found: { ...about, [column]: bare }, clause: clause.replace(found[column]!, bare) }
  // "Oh, and eggs", right after the cheese went: what doesn't stand there is to come.
  if (isRemoval(before)) {
    const isNew = wish.unmet?.(order.found, text, chat)
    return isNew ? { ...order, found: { ...order.found, way: 'add' }, clause: text } : order
  }
  // "Tom wants crisps" adds these alone, and "no mushrooms", right behind it, is said of what was there before.
  const whole = wish.holdsThings && !isBeside ? withRest(lineOf(order, before), line, text) : ''
  if (whole === line) return null
  return whole ? { ...order, found: { ...order.found, [column]: whole } } : order
}

/** What the words alone order, where it's the same kind of thing. */
function orderIn(text: string, { wish }: Written, chat: Chat): Ordered | null {
  const [order, ...others] = read(text, chat).sure
  return order?.wish === wish && others.length === 0 ? order : null
}

/** "6,5" is "6.5". */
const numbersIn = (text: string): string[] =>
  (text.match(/\d+(?:[.,:]\d+)*/g) ?? []).map((number) => number.replace(',', '.'))
/** "Another one" may be written as "1". */
const numbersSaid = (text: string): string[] => [
  ...numbersIn(text),
  ...(oneMore.test(text) ? ['1'] : []),
  ...(text.toLowerCase().match(/\p{L}+/gu) ?? []).map((word) => String(numberWords.get(word))),
]

/** 55521, for 55512 and "521 at the end" */
const endsMended = (number: string, line: string, text: string): boolean =>
  numbersIn(text).some(
    (end) =>
      end.length > 1 &&
      number.length > end.length &&
      number.endsWith(end) &&
      numbersIn(line).some((old) => old.length === number.length && old.startsWith(number.slice(0, -end.length))),
  )
const lastOf = (end: string) => (number: string) => number.slice(-end.length)

/** Those that a line can't do without: "sat down for 10 min, now it's 126/82" has ten minutes beside what was measured. */
function numbersMeant(text: string): string[] {
  const spans = amountsIn(text).filter(({ of }) => of === 'time')
  const others = spans.reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, text)
  return numbersIn(/\d/.test(others) ? others : text)
}

/** Where red wine was meant, many a model forgets the crisps. */
function withRest(now: string, line: string, text: string): string {
  const things = thingsIn(now)
  const isIn = (thing: string) => things.some((one) => one === thing || sharesWord(thing, one))
  const left = thingsIn(line).filter((thing) => !leavesOut(text) && !sharesWord(thing, text) && !isIn(thing))
  return [...things, ...left].join(', ')
}

/** A line of the log, which has a number. */
export const isCounted = ({ wish }: Pick<Before, 'wish'>): boolean => wish.keeps === 'figures'

export const isRemoval = ({ found }: Pick<Before, 'found'>): boolean => found.way === 'remove'

/** "4 for coffee" is no parking that was put right: where nothing of it stays, and no word says that it changes, it comes beside it. */
export const isSameThing = ({ found, clause }: Ordered, { line, column }: Before, text: string): boolean =>
  refuses(text, line) || sharesWord(line, column ? found[column]! : clause)

export const lineOf = ({ found, clause }: Ordered, { column }: Before): string => (column && found[column]) || clause

/** "Let's say 12" is another number of the same, "taxi back 12" may be another taxi, and "call the bank" another call. */
export function losesNothing(order: Ordered, before: Before, text: string): boolean {
  const [now, line] = [lineOf(order, before), before.line].map((one) => one.toLowerCase()) as [string, string]
  if (refuses(text, before.line)) return true
  if (order.wish.holdsThings) return line.split(/[\s,]+/).every((word) => now.includes(word))
  const isSame = now.replace(/[\d.,:]+/g, '#') === line.replace(/[\d.,:]+/g, '#')
  return isSame && !sharesWord(before.line, text)
}
