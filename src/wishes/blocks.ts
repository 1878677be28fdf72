import { distance } from 'fastest-levenshtein'
import type { Chat } from '#core/records'
import { readWrittenCalls } from '#rules/answers/written-calls'
import { wordsShared } from '#rules/language/titles'
import { isRecord, recordOf } from '#rules/record'
import { struck } from '#rules/safety/struck'
import { oneLine, safely, textOf } from '#rules/text'
import { saysOnly } from '#wishes/answers'
import { type Ordered, wishesIn, wishesThere } from '#wishes/read'
import { folded, says } from '#wishes/said'
import { wishes } from '#wishes/table'
import { withNames } from '#wishes/things'
import type { Deed, Found, Wish } from '#wishes/wish'

export type Written = Pick<Ordered, 'wish' | 'found'>

const fence = (name: string, columns: readonly string[]) => `\`\`\`${name}\n${columns.join(' | ')}\n\`\`\``
const block = ({ name, told }: Wish) => fence(name, Object.values(told))

/** The deeds of one message: "… and remind me to buy them" means the things that the order before has named. */
export function deedsOf(orders: readonly Ordered[], chat?: Chat): Deed[] {
  // "What's on my lists", for which a model has named each: they are shown once.
  const shown = new Set<string | undefined>()
  return endedFirst(renamedLast(eachByItself(orders))).flatMap((order, at, all) => {
    const named = withNames(order, all[at - 1])
    const beside = all.flatMap((one) => (one === order ? [] : one.wish))
    const each = named.wish.apart?.(named.found, named.clause) ?? [named.found]
    return each.flatMap((found) => {
      const deed = deedOf({ ...named, found }, chat, beside)
      const isShown = named.wish.reads?.(found) === true && shown.has(deed.block)
      shown.add(deed.block)
      return isShown ? [] : deed
    })
  })
}

/** "Done. Tomorrow at 7 in the morning", of what comes every day: today's is over first, or tomorrow's would be. */
function eachByItself(orders: readonly Ordered[]): readonly Ordered[] {
  const isNew = (order: Ordered) => {
    const others = orders.filter((one) => one !== order && one.wish === order.wish).map(({ found }) => found)
    return !order.wish.isDoneBy?.(order.found, others, order.clause)
  }
  const left = orders.filter(isNew)
  const isDone = ({ found }: Ordered) => found.way === 'done'
  const isMoved = left.some(({ found }) => found.way?.startsWith('move'))
  return isMoved ? [...left.filter(isDone), ...left.filter((order) => !isDone(order))] : left
}

/** "Make it 10,000 steps, until Easter": a model orders a new name and a new day, and calls it as before in both. */
function renamedLast(orders: readonly Ordered[]): Ordered[] {
  const nameIn = ({ wish, found }: Ordered) => folded(found[wish.pointsTo ?? ''] ?? '')
  const isRename = ({ found }: Ordered) => /^(?:rename|reword)$/.test(found.way ?? '')
  const isEarly = (order: Ordered, at: number) =>
    isRename(order) &&
    orders.slice(at + 1).some((one) => one.wish === order.wish && !isRename(one) && nameIn(one) === nameIn(order))
  return [...orders.filter((order, at) => !isEarly(order, at)), ...orders.filter(isEarly)]
}

/**
 * "Physio's off, they gave me Tuesday at 11": what a model deletes is the one that was there, though it sets the new one before. "Every Thursday, but not
 * on the 27th" skips a day of the new one.
 */
function endedFirst(orders: readonly Ordered[]): Ordered[] {
  const isLate = ({ wish, found }: Ordered, at: number) => {
    const { of = '', by = [] } = wish.ends?.(found) ?? {}
    const thing = by.includes('skip') ? '' : (found[of] ?? '')
    return orders.slice(0, at).some((one) => one.wish !== wish && wordsShared(thing, one.found.what ?? '') > 0)
  }
  return [...orders.filter(isLate), ...orders.filter((order, at) => !isLate(order, at))]
}

/** What is seldom said stands below the columns, a line for each. */
const linesOf = ({ more = {} }: Wish, given: Readonly<Record<string, unknown>>) =>
  Object.keys(more)
    .map((name) => (textOf(given[name]).trim() ? `\n${name}: ${oneLine(textOf(given[name]))}` : ''))
    .join('')

/** What the dispatcher takes, and the order as a model would have written it. */
export function deedOf({ wish, found, ...order }: Ordered, chat?: Chat, beside: readonly Wish[] = []): Deed {
  const isWhole = order.isExact === true && wish.tellsAll?.(found) === true && !wish.reads?.(found)
  // "The collar can come off on Sunday. 46 quid for the vet" was not paid last Sunday.
  const clause = isWhole ? '' : order.clause
  const names = Object.keys(wish.told)
  const told = wish.inColumns?.(found, clause, chat) ?? found
  // By its words alone it may fill no column: an empty block would teach a model to write one.
  const isBare = names.every((name) => told[name] === undefined)
  const columns = isBare ? [clause] : names.map((name) => told[name] ?? '')
  return {
    // A reminder that is there keeps its words, but for the hour that the message says is another one.
    ...(isWhole && !('time' in wish.told) ? { text: found.what ?? '', heard: order.clause } : { text: order.clause }),
    // Worked out when its turn has come: "Add butter, and take off the yoghurt" changes one list twice.
    get understanding() {
      const meant = wish.order?.(found, clause, chat, beside) ?? {
        intent: 'chat' as const,
        own: { wish: wish.name, found },
      }
      const isExact = order.isExact && { isExact: true as const }
      return { ...{ what_user_wants: order.clause, requirements: [] }, ...meant, ...isExact }
    },
    block: fence(wish.name, [columns.join(' | ') + linesOf(wish, told)]),
    changes: changesOf({ wish, found }),
    ...(order.isYetToRead && { isYetToRead: true }),
  }
}

export const isSameOrder = (one: Written, other: Written): boolean =>
  one.wish === other.wish && JSON.stringify(one.found) === JSON.stringify(other.found)

/** What a message asks beside its orders. */
export const toAnswer = (text: string): Deed => ({
  text,
  understanding: { intent: 'question', what_user_wants: text, requirements: [] },
})

function changesOf({ wish, found }: Written): Deed['changes'] {
  if (wish.reads?.(found) || wish.makes?.(found)) return undefined
  return wish.asks ? 'with a yes' : 'at once'
}

/** The columns of the rest are only told to a model that wants them, or each first answer would wait for all of it. */
const more = fence('more', ['all else'])
const asksForMore = /```more\b[\s\S]*?(?:```|$)|(?<![^\n])more:[^\n]*/

/** Stands at the head of every prompt and never changes, so that a model at home reads it once. */
export function menu(): string {
  const there = wishesThere()
  const common = there.filter(({ isCommon }) => isCommon)
  const others = there.flatMap(({ name, brief }) => (brief === undefined ? [] : brief ? `${name} (${brief})` : name))
  return `The app does these things for the user. When one is ordered, in whatever words or language, reply with its block alone, in the user's own words: one for each order. Otherwise just answer.\n${common.map(block).join('\n')}\n${more}\nMore such blocks: ${others.join(', ')}.`
}

/**
 * What a model is to be told that has asked for the rest of the menu, or has ordered something by its name alone. `told` it knows already.
 */
export function restOfMenu(reply: string, told: readonly Wish[] = []): Wish[] {
  if (asksForMore.test(reply)) return lessCommon()
  const blocks = Array.from(inForm(reply).matchAll(fenced), ([, name, body = '']) => ({
    wish: named.get(name!)!,
    body,
  }))
  const closer = ({ wish, body }: (typeof blocks)[number]) =>
    wish.leads ? wishesIn(body).filter((one) => !one.isCommon && !told.includes(one)) : []
  return [...new Set(blocks.flatMap((one) => (lacksColumns(one.wish, one.body.trim()) ? one.wish : closer(one))))]
}

/** "connection, list" needs no more. */
function lacksColumns({ told, isCommon }: Wish, body: string): boolean {
  const [first = '', ...others] = Object.values(told)
  return !isCommon && others.length > 0 && !/[|{]/.test(body) && !(body && first.includes(body.split('\n')[0]!))
}

/**
 * What is told to no model before it asks, or a message speaks for it. What leads to all else is told once more: whoever asks has found nothing
 * in the menu.
 */
export const lessCommon = (): Wish[] => wishesThere().filter(({ isCommon, leads }) => !isCommon || leads)

/** Stands right before a question whose words speak for some of them. `isAnswered`: what else is said to it nobody reads. */
export async function reminded(
  likely: readonly Wish[],
  message: string,
  chat?: Chat,
  isAnswered = false,
): Promise<string> {
  if (likely.length === 0) return ''
  return `If this is an order for the app, reply with the block alone, else ${isAnswered ? 'with “no”' : 'just answer'}:\n${await formsOf(likely, message, chat)}`
}

/**
 * How each is ordered, and what a model has to know for it. `isBare`: without what is there by name, or stands in it. A note may once have
 * been a mail, and whoever has a device has named it.
 */
export async function formsOf(wishes: readonly Wish[], message: string, chat?: Chat, isBare = false): Promise<string> {
  const told = await Promise.all(
    wishes.map(async (wish) => {
      if (isBare && wish.names) return [block(wish), moreOf(wish)]
      const there = wish.names?.() ?? []
      const names = there.length > 0 && `There are: ${there.map(oneLine).join(', ')}.`
      return [block(wish), moreOf(wish), names, await wish.hint?.(message, chat)]
    }),
  )
  return told.flat().filter(Boolean).join('\n')
}

/** For the ten that people want most, the words of the message are read for it. */
function moreOf({ more, isCommon }: Wish): string {
  const lines = Object.entries(isCommon ? {} : (more ?? {})).map(([name, holds]) => `“${name}: ${holds}”`)
  return lines.length > 0 ? `Only where the user says so, a further line in that block: ${lines.join(', ')}.` : ''
}

const named = new Map(wishes.flatMap((wish) => (wish.isTool ? [] : [[wish.name, wish] as const])))
const names = [...named.keys()].join('|')
const fenced = new RegExp(`\`\`\`(${names})[ \\t]*\\n([\\s\\S]*?)(?:\`\`\`|$)`, 'g')
/** Some models leave out the fences. */
const bare = new RegExp(`^(${names}):[ \\t]*(\\S.*)?$`, 'gm')
/** Others fence with `~~~`, or write "Reminder", or nothing but "**reminder**" above the columns. */
const likeFence = new RegExp(`~~~[ \\t]*(${names})[ \\t]*\\n([\\s\\S]*?)~~~`, 'gi')
const large = new RegExp(`(?<=\`\`\`(?:[ \\t]*\\n)?)(?:${names})(?=[ \\t:\\n])`, 'gi')
const headed = new RegExp(`^\\s*(?:\\*\\*|#+ )(${names}):?(?:\\*\\*)?:?[ \\t]*\\n([^\\n\`|]+\\|[^\\n\`]*)\\s*$`, 'i')
const asCode = new RegExp(`^\\s*\`(${names})(?::[ \\t]*|[ \\t]+)([^\\n\`|]+\\|[^\\n\`]*)\`\\s*$`, 'i')
/** Small ones write all in one line, or the name inside the fence. */
const inOneLine = new RegExp(`\`\`\`(${names})(?::[ \\t]*|[ \\t]+)([^\\n\`]+)\`\`\``, 'g')
const inside = new RegExp(
  `\`\`\`(?:text|plaintext)?[ \\t]*\\n(${names})(?::[ \\t]*|[ \\t]*\\n)([^\\n\`]+)\\n?\`\`\``,
  'g',
)

const firstOrder = new RegExp(`\`\`\`(?:[ \\t]*\\n)?(?:${names}|more)(?:[ \\t:\\n]|$)`)

/** A reply with its orders in the form that was asked for. Names and columns leave no doubt; all else stays as it is. */
function inForm(reply: string): string {
  const written = (whole: string, called: string, body: string) => {
    const name = called.toLowerCase()
    return body.split('|').length === Object.keys(named.get(name)!.told).length ? fence(name, [body.trim()]) : whole
  }
  const text = [likeFence, headed, asCode, inOneLine, inside].reduce(
    (text, form) => text.replace(form, written),
    reply.replace(large, (name) => name.toLowerCase()),
  )
  if (!/[{(]/.test(text)) return text
  const { text: rest, calls } = readWrittenCalls(withoutJson(text), (name) => named.has(name))
  return [rest, ...calls.map(({ name, arguments: given }) => blockOf(name, given))].filter(Boolean).join('\n')
}

/** `{"reminder": "6 pm | call mum"}` as a block. What stands around it stays: it may be the answer to a question beside. */
function withoutJson(reply: string): string {
  const isAlone = /^\s*[{[][\s\S]*[}\]]\s*$/.test(reply)
  // Beside other words it may be an example that was asked for.
  const isBeside = !isAlone && /[\p{L}\p{N}]/u.test(reply.replace(json, ''))
  if (isAlone) return blocksIn(reply, isBeside) ?? reply
  return reply.replace(json, (whole, inner: string) => blocksIn(inner, isBeside) ?? whole)
}
const json = /```(?:json)?\s*([{[][^`]*[}\]])\s*```/g

/** Null where it is any other record. Several orders may stand in a list. */
function blocksIn(text: string, isBeside: boolean): string | null {
  // They also come one after the other, without a comma.
  const list = `[${text.replace(/\}\s*(?=\{)/g, '},')}]`
  const records = [safely<unknown>(() => JSON.parse(list), null)].flat(2).map(recordOf)
  const blocks = records.map((record) => {
    const { name, ...columns } = record
    const told = Object.keys(named.get(textOf(name))?.told ?? {})
    // `{"name": "reminder", "time": "6 pm", "what": "call mum"}`
    const isNamed = told.length > 1 && told.every((column) => column in columns)
    const orders = isNamed ? [[textOf(name), columns] as const] : Object.entries(record)
    const isOrder = ([name, given]: readonly [string, unknown]) =>
      named.has(name) && (isNamed || !isBeside || (typeof given === 'string' && given.includes('|')))
    const isAll = orders.length > 0 && orders.every(isOrder)
    return isAll ? orders.map(([name, given]) => blockOf(name, isRecord(given) ? given : { order: given })) : []
  })
  return blocks.length > 0 && blocks.every(({ length }) => length > 0) ? blocks.flat().join('\n') : null
}

const blockOf = (name: string, given: Readonly<Record<string, unknown>>) =>
  fence(name, [columnsOf(named.get(name)!, given) + linesOf(named.get(name)!, given)])

function columnsOf({ told }: Wish, given: Readonly<Record<string, unknown>>): string {
  const columns = Object.keys(told)
  const isNamed = columns.some((column) => column in given)
  return (isNamed ? columns.map((column) => given[column]) : Object.values(given))
    .map((value) => [value].flat().map(textOf).join(', '))
    .join(' | ')
}

/** What can be shown of a reply while it is written: an order is for the app, and what comes of it may take minutes. */
export function untilOrder(text: string): string {
  const at = text.search(firstOrder)
  return at < 0 ? text : text.slice(0, at).trimEnd()
}

/** Also one that a tool takes. */
export function holdsOrder(reply: string): boolean {
  return ordersIn(reply).orders.length > 0 || wishes.some(({ name }) => reply.includes(`\`\`\`${name}\n`))
}

/** "time: Wednesday 13:00 | what: the plumber comes" */
const withoutLabel = (value: string, column: string) =>
  column && value.toLowerCase().startsWith(`${column}:`) ? value.slice(column.length + 1).trim() : value

/** One line of a block by its columns. The last holds all the rest. */
function foundIn(line: string, columns: readonly string[]): Found {
  // “Give Kuba 46 back | ”, with a column that is left empty behind the last
  const values = line.split('|')
  while (values.length > columns.length && values.at(-1)!.trim() === '') values.pop()
  const last = columns.length - 1
  const valueAt = (at: number) =>
    withoutLabel((at < last ? (values[at] ?? '') : values.slice(at).join('|')).trim(), last > 0 ? columns[at]! : '')
  return Object.fromEntries(columns.map((column, at) => [column, valueAt(at)]))
}

/** Many a model gives the date of a goal its own column. */
function withDate(found: Found, { more = {} }: Wish): Found {
  const [, what, until, done = ''] =
    ('until' in more && /^(.+?)\s*\|\s*(\d{4}-\d\d-\d\d|)\s*(?:\|\s*(.+))?$/.exec(found.what ?? '')) || []
  if (!what || !(until || done) || (done && !('done' in more))) return found
  return { ...found, what, ...(until && { until }), ...(done && { done }) }
}

const empty = /^(?:[-–—.…]*|none|nobody|no one|nothing|no|n\/a)$/i

/** The lines below the columns, from the last one up: a letter may hold an "account: …" of its own before that. */
function moreIn(body: string, { more = {} }: Wish): { more: Found; rest: string } {
  const lines = body.trim().split('\n')
  const found: Record<string, string> = {}
  while (lines.length > 1) {
    const [, name = '', value = ''] = /^\s*([a-z]+):\s*(.*?)\s*$/.exec(lines.at(-1)!) ?? []
    if (!Object.hasOwn(more, name) || name in found) break
    lines.pop()
    found[name] = value === more[name] || empty.test(value) ? '' : value
  }
  const given = Object.entries(found).filter(([, value]) => value)
  return { more: Object.fromEntries(given), rest: lines.join('\n') }
}

/** As it is judged, and carried out. */
export function settled({ wish, found: given }: Written): Written {
  // Of a code that was struck out, models write as many dots as they like.
  const columns = Object.entries(given).map(([name, text]) => [name, text?.replace(/•{2,}/g, struck)])
  const found = Object.fromEntries(columns) as Found
  const other = wish.rather?.(found)
  if (other) return settled({ wish: named.get(other.name)!, found: other.found })
  return { wish, found: wish.settles?.(found) ?? found }
}

/** The orders in a reply, and what else it says. */
export function ordersIn(written: string): { orders: Written[]; rest: string } {
  const reply = inForm(written)
  const isBare = reply.search(fenced) < 0 && reply.replace(bare, '').trim() === ''
  const pattern = isBare ? bare : fenced
  const orders = Array.from(reply.matchAll(pattern)).flatMap(([, name, body = '']) => {
    const wish = named.get(name!)!
    const columns = Object.keys(wish.told)
    // Two reminders may stand in one block, each on its line.
    const { more, rest } = moreIn(body, wish)
    const lines = rest.trim().split('\n')
    const isEach = columns.length > 1 && lines.every((line) => line.split('|').length === columns.length)
    return (isEach ? lines : [rest.trim()]).map((line) =>
      settled({ wish, found: { ...withDate(foundIn(line, columns), wish), ...more } }),
    )
  })
  const isAnswer = orders.length === 0 && !asksForMore.test(reply)
  return { orders, rest: isAnswer ? written : reply.replace(pattern, '').replace(asksForMore, '').trim() }
}

/**
 * A model may choose, and make nothing up: what it wants kept stands in what was said, or is there by name. What it looks up
 * or makes anew is often put into other words. `isWary` is for talks that hold a stranger's words, which may name a site.
 */
export const isProven = (order: Written, message: string, before: string, isWary = false): boolean =>
  shareSaid(order, message, before, isWary) >= 0.5

/** How much of what is to be kept was said: of its least proven part, from 0 to 1. */
export function shareSaid({ wish, found }: Written, message: string, before: string, isWary = false): number {
  // "Price below 40" holds words that the menu has taught.
  const there = wish.isFinal?.(found) ? [] : [...(wish.names?.() ?? []), ...Object.values(wish.told)]
  const heard = plain([message, before, ...there].join(' '))
  const isCalled = wish.namesItself?.(message) ?? false
  const checked = !isFree({ wish, found }) && !isCalled ? ['what', 'place', 'site'] : isWary ? ['site'] : []
  const values = Object.entries(found).flatMap(([column, value]) =>
    checked.includes(column) && value ? bareSite(value) : [],
  )
  // "Notify me when Ben replies" is about the user's own mail, without a word of it.
  // "Save that" is ordered as "this", which stands for what was said, and "ho preso tutto" as "all". So is "delete it", of a list.
  const isSaid = (value: string) =>
    saysOnly(value, 'mail', 'it') ||
    (saysOnly(value, 'all') && (says(message, 'all') || saysOnly(message, 'take', 'it')))
  return Math.min(1, ...values.map((value) => (isSaid(value) ? 1 : shareHeard(value, heard))))
}

/** By itself it changes nothing that is there. */
export const isFree = ({ wish, found }: Written): boolean =>
  Boolean(wish.asks || wish.reads?.(found) || wish.makes?.(found))

/** It leaves the device, costs money, destroys something, runs code, or is told to models later. */
export const isSerious = ({ wish, found }: Written): boolean => !(wish.reads?.(found) || wish.isHarmless?.(found))

/** Nobody says "https" of a site. */
const bareSite = (value: string) => value.replace(/^https?:\/\/(?:www\.)?/i, '')

/** "Oeufs" are "œufs". */
const plain = (text: string) => folded(text).replaceAll('œ', 'oe').replaceAll('æ', 'ae')

/** Japanese has no blanks, and changes its script where a word ends. Korean words end in what they are in the sentence. */
const wordsThere =
  /\p{Script=Han}|[\p{Script=Katakana}ー]{2,}|\p{Script=Hiragana}{2,}|(?<!\p{Script=Hangul})\p{Script=Hangul}{2}(?=\p{Script=Hangul})|(?:(?![\p{Script=Han}\p{Script=Katakana}\p{Script=Hiragana}\p{Script=Hangul}])[\p{L}\p{N}]){3,}/gu

function shareHeard(value: string, heard: string): number {
  const words = plain(value).match(wordsThere) ?? []
  const isHeard = (word: string) => heard.includes(word.slice(0, 5)) || isMistyped(word, heard)
  return words.length === 0 ? 1 : words.filter(isHeard).length / words.length
}

/** "Corriander" is the coriander that a model writes. */
const isMistyped = (word: string, heard: string): boolean =>
  word.length >= 7 && !/\d/.test(word) && (heard.match(/\p{L}{6,}/gu) ?? []).some((one) => distance(one, word) === 1)
