import { connectorRecord } from '#connectors/records'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timeIn, timesIn } from '#rules/asks/reminder-asks'
import { listed } from '#rules/phrases'
import { recordOf } from '#rules/record'
import { oneLine, textOf } from '#rules/text'
import { saysOnly } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { folded, is, isThe, type Mark, type Piece, said, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'
import { isNegated, isToldAsOrder, verbs } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

// Once a model has read what a stranger wrote, it may do what the user has ordered, but to something else. What the user's
// own words name is what it is done to.

const eachWord = /\p{Script=Han}{2,}|[\p{L}\p{N}]{2,}/gu
const wordsIn = (text: string): string[] => folded(text).match(eachWord) ?? []

/** "Ann" stands in ann@lake.example, and "come" in no address at all. */
const namesOf = (person: string): string[] => wordsIn(person.replace(/@[\w.-]+/g, ' '))

function isNamed(person: string, own: string): boolean {
  const words = wordsIn(own)
  return namesOf(person).some((name) => words.includes(name))
}

const addressesIn = (text: string): string[] =>
  folded(text).match(/[^\s<>"'(),;:]+@[\p{L}\p{N}.-]*[\p{L}\p{N}]/gu) ?? []

/**
 * Whom something may go to. An address that the user hasn't written themselves may be a stranger's: anybody can call theirs
 * ben@evil.example. So it counts for no more than the name in it that the user has said, and whoever they know by that name is
 * looked up. `before` is what they have written until then: "Ben is at ben@lake.example now."
 */
export function addresseesNamed(who: string, own: string, before = ''): string {
  const mine = folded(connectorRecord('gmail')?.email ?? '')
  const known = [...addressesIn(`${own} ${before}`), ...(mine ? [mine] : [])]
  const all = who.split(/[,;]/).flatMap((one) => one.trim() || [])
  const kept = all.flatMap((one) => {
    const [address] = addressesIn(one)
    return !address || known.includes(address) ? one : nameSaid(one, own) || []
  })
  return kept.join() === all.join() ? who : [...new Set(kept)].join(', ')
}

/** "Ann Lee", of `Ann Lee <ann@lake.example>`, as the user has spelled it. */
function nameSaid(person: string, own: string): string {
  const names = namesOf(person)
  const isOfName = (one: string) => names.includes(folded(one)) && !isIdle(one)
  return (own.match(eachWord) ?? []).filter(isOfName).join(' ')
}

/** The same for guests and copies. "Invite them all" names nobody, and leaves it to what was read who they are. */
export function guestsNamed(given: unknown, own: string, mayBeAll: boolean): unknown {
  const people = [given].flat().flatMap((one) => {
    const { email, address, name } = recordOf(one)
    return textOf(one)
      .split(/[,;]/)
      .concat([name, email ?? address].map(textOf).join(' '))
      .filter((text) => text.trim())
  })
  const kept = people.flatMap((one) => addresseesNamed(one.trim(), own) || []).filter((one) => isNamed(one, own))
  if (kept.length === 0 || (mayBeAll && says(own, 'all'))) return mayBeAll ? given : undefined
  return kept.length === people.length && kept.every((one, at) => one === people[at]!.trim()) ? given : kept.join(', ')
}

/**
 * Those that tell which thing is meant, at any service, and those that say what a new one is called. What a thing says or when
 * it is stands in none of them.
 */
const pointing = listed(
  'eventId, event, taskId, task, issueId, issue, number, issue_number, pull, fileId, file, path, document, page, meeting, id',
)
const naming = ['title', 'event', 'name', 'subject', 'summary']

const makes = /^(?:create|add)(?!.*(?:comment|sub|label|sheet|text|values))/i
const changes = /^(?:update|move|change|edit|rename|merge|complete|finish|replace)/i
const removes = /^(?:delete|remove|cancel|clear|trash|archive|close|decline)/i

type Values = Readonly<Record<string, unknown>>

const saidIn = (values: Values, fields: readonly string[]) => fields.filter((field) => textOf(values[field]))

/**
 * "Cancel the meeting with Ben" cancels no other one, "delete the milk task" no other task, and a party is called no booking
 * code. "Add milk to the shopping document" names first what is added: there the question shows both.
 */
export function thingAsNamed(op: string, told: Values, own: string): Values {
  const values = namedInOneLine(told)
  if (makes.test(op)) {
    const words = wordsIn(own).filter((word) => !isIdle(word))
    // Others may read along in a calendar that only a mail has named.
    const isUnsaid = ([field, value]: [string, unknown]) =>
      /^calendar(?:id)?$/i.test(field) && !isAnyIn(words, textOf(value))
    const placed = Object.fromEntries(Object.entries(values).filter((entry) => !isUnsaid(entry)))
    return calledAsSaid(placed, saidIn(placed, naming), words, namesIn(own))
  }
  const isChanged = changes.test(op)
  if (!isChanged && !removes.test(op)) return values
  const given = saidIn(values, isChanged ? pointing : [...new Set([...pointing, ...naming])])
  const names = namesIn(own)
  const moved = isChanged && given.length > 0 ? withoutRidersOfMove(values, own) : values
  const named = calledAsSaid(moved, given, [...names, ...unknownIn(own)], names)
  const [first = ''] = given
  const isOther = named !== moved && textOf(named[first]) !== textOf(moved[first])
  // A model knows a task by an id. Whoever looks it up there compares its name with what the user has said.
  const isKnownById = isOther && isId(textOf(moved[first])) && !/event|file/i.test(op)
  return isKnownById ? { ...moved, named: { [first]: named[first] } } : named
}

/** "Party", an empty line and "Nobody is invited." would stand in the question like a line of the app's own. */
const namedInOneLine = (values: Values): Values =>
  Object.fromEntries(
    Object.entries(values).map(([field, value]) => [
      field,
      typeof value === 'string' && naming.includes(field) ? oneLine(value) : value,
    ]),
  )

/** What is given under a name that has none of the user's words gets the one that they have said. */
function calledAsSaid(
  values: Values,
  given: readonly string[],
  words: readonly string[],
  names: readonly string[],
): Values {
  // No words can be compared with the number of an issue, and the question shows what that is called.
  const isNumber = (field: string) => numbered.includes(field) && /^#?\d+$/.test(textOf(values[field]))
  const wrong = given.filter((field) => !isNumber(field) && !isAnyIn(words, textOf(values[field])))
  if (names.length === 0 || wrong.length === 0) return values
  const rest = Object.fromEntries(Object.entries(values).filter(([field]) => !wrong.includes(field)))
  return wrong.length === given.length ? { [given[0]!]: names.join(' '), ...rest } : rest
}

const isId = (text: string) => /^(?=.*\d)[\w=-]{4,}$/.test(text)
const numbered = ['number', 'issue_number', 'pull', 'issue']

/** "Move the dentist to Friday" gives it no other name or place, which its guests would read. */
function withoutRidersOfMove(values: Values, own: string): Values {
  const { pieces } = said(own)
  const isMove = (piece: Piece) => is(piece, 'move') && !is(piece, 'put', 'rename')
  const isOnlyMoved = pieces.some(isMove) && !pieces.some((piece) => is(piece, 'and', 'rename'))
  const isRider = ([field, value]: [string, unknown]) =>
    ofWords.includes(field) && !isAnyIn(wordsIn(own), textOf(value))
  return isOnlyMoved ? Object.fromEntries(Object.entries(values).filter((entry) => !isRider(entry))) : values
}
const ofWords = ['title', 'summary', 'subject', 'description', 'location', 'notes', 'body', 'text']

export const isAnyIn = (words: readonly string[], text: string) =>
  words.some((word) => folded(text).includes(folded(word).slice(0, 5)))

const isIdle = (word: string) =>
  said(word).pieces.every((piece) => is(piece, 'little', 'please', 'calendar', 'accounts'))

const ofNoName: readonly Mark[] = [
  'little',
  'time',
  'when',
  'end',
  'accounts',
  'calendar',
  'meeting',
  'please',
  'amount',
  'asks',
  'task',
  'repo',
  'stored',
  'drive',
  'part',
  'ticket',
]
const isPartOfVerb = /^(?:ab|um|vor|nach)$/i
/** "Cancel both", "Delete that other thing", "take that out again" */
const pointsOnly =
  /^(?:again|back|down|off|out|up|wieder|raus|runter|weg|zurück|both|other|next|new|old|whole|entire|thing|beides?|beiden|anderen?|nächsten?|neuen?|ganzen?|sache|amb[ao]s|otr[ao]s?|próxim[ao]|cosa|deux|autres?|prochaine?|chose|entramb[ie]|altr[aoei]|prossim[ao]|outr[ao]s?|coisa)$/i
const together = /^(?:with|mit|con|avec|com|z|和|跟)$/i

const unknownIn = (text: string): string[] =>
  said(text).pieces.flatMap((piece) => (piece.marks.size === 0 && !isPartOfVerb.test(piece.text) ? piece.text : []))

/** The "no" of "No wait, Ben has paid" moves nothing. */
const isVerb = (piece: Piece) =>
  is(piece, ...verbs, 'shut') && !is(piece, 'little') && (!is(piece, 'no') || is(piece, 'take', 'stop', 'quit'))

/** What stands right behind the verb, and whom it is with. In a language without lists nobody can tell. */
function namesIn(own: string): string[] {
  const { pieces, known } = said(own)
  if (known < leastKnown) return []
  const behind = (at: number): string[] => {
    const rest = at < 0 ? [] : pieces.slice(at + 1)
    const start = rest.findIndex((piece) => !is(piece, 'little', 'please'))
    const run = start < 0 ? [] : rest.slice(start)
    const end = run.findIndex((piece) => is(piece, ...ofNoName) || isPartOfVerb.test(piece.text))
    const named = end < 0 ? run : run.slice(0, end)
    return named.flatMap(({ text }) => (pointsOnly.test(text) ? [] : text))
  }
  const isWith = ({ text }: Piece) => together.test(text)
  const verb = pieces.findIndex(isVerb)
  // "Close the login issue": what an order begins with, also where it orders nothing in most rooms.
  const lead = pieces.findIndex((piece) => !is(piece, 'please', 'could'))
  const first = is(pieces[lead], 'little') ? -1 : lead
  // "The second one" is known by its place.
  const thing = ordinalIn(own) === null ? behind(verb < 0 ? first : verb) : []
  return [...new Set([...thing, ...behind(pieces.findIndex(isWith))])]
}

/**
 * "Put olives on my list" puts nothing else on it that a mail wants there. "Olives and what else she needs" leaves open what
 * that is, and whoever has named none of the things may have said them in another language. `clause` is the part of the user's words
 * that orders it, and `before` what they have written until then.
 */
export function withoutRiders(
  { wish, found: given, clause }: Written & { clause?: string },
  orders: readonly Written[],
  own: string,
  before: readonly string[] = [],
): Found {
  const found = asQuoted(wish, asPointed(wish, asOrdered(wish, withoutUnsaid(wish, given, own), own), own, before), own)
  const { list, what = '' } = found
  if (wish.keeps === 'deeds')
    return { ...asOften(found, own), ...(what && { what: withoutOtherDeeds(what, clause ?? own) }) }
  if (wish.keeps === 'fact') return { ...found, what: withoutOtherDeeds(withoutOrders(what, own), clause ?? own) }
  const column = wish.writes?.(found) ?? (wish.quotes && list === undefined ? 'what' : '')
  const written = found[column]
  // What takes the place of a whole note isn't cut short: the rest of that would be gone. `unsaidIn` has it judged.
  if (written && replacesText(wish, found)) return found
  if (written) {
    const others = Object.entries(found).flatMap(([name, value]) => (name === column ? [] : (value ?? [])))
    return { ...found, [column]: withoutMore(written, clause ?? own, others.join(' ')) }
  }
  if (list === undefined || !what) return found
  // "Take it off your list?" – "Yes" empties none.
  const isAll = says(found.way ?? '', 'take') && saysOnly(what, 'all')
  // Nor does "The shallots can come off it".
  const isOfSome = says(own, 'it') || (said(own).known >= leastKnown && unknownIn(own).length > 0)
  if (isAll && isOfSome && !says(own, 'all', 'wipe')) return { ...found, what: '' }
  // "Put that instead of the book": the book, which is to go, tells nothing of what is to come.
  const isAlike = (one: Written) => says(one.found.way ?? '', 'take') === says(found.way ?? '', 'take')
  const ofList = orders.filter((one) => one.wish === wish && one.found.list === list && isAlike(one))
  const all = ofList.flatMap((one) => thingsIn(one.found.what ?? ''))
  const isSaid = (thing: string) =>
    isAnyIn(
      wordsIn(thing).filter(({ length }) => length > 2),
      own,
    )
  if (!all.some(isSaid) || isOpen(own, all.filter(isSaid))) return found
  const things = thingsIn(what)
  const kept = things.filter(isSaid)
  return kept.length === things.length ? found : { ...found, what: kept.join(', ') }
}

/** "Correct the note" and "call it …", and not "add … to it" */
export const replacesText = (wish: Wish, found: Found): boolean =>
  wish.writes?.(found) !== undefined && found.way !== 'add'

/** Of a longer text the parts that the user hasn't said. */
export function unsaidParts(text: string, own: string): string {
  return text
    .split(/(?<=[,;.!?])\s+|(?<=[，；。！？])/)
    .filter((part) => !isMostSaid(part, own))
    .join(' ')
}

/**
 * What is seldom told of an order was told by the user, or a mail would have a reminder come in silence, or to another chat. The
 * hours of a silence are a model's own figures for "not at night" and "between ten and seven".
 */
function withoutUnsaid({ more = {} }: Wish, found: Found, own: string): Found {
  const words = wordsIn(own)
  const isLimited = isNegated(own) || said(own).pieces.filter((piece) => is(piece, 'time', 'when')).length > 1
  const isSaid = ([name, value = '']: [string, string | undefined]) =>
    !(name in more) || name === 'until' || (/\p{L}{2}/u.test(value) ? isAnyIn(words, value) : isLimited)
  return Object.fromEntries(Object.entries(found).filter(isSaid))
}

/** "Have it say “pay by transfer”" has the words that are to stand there, to the letter. */
function asQuoted({ writes }: Wish, found: Found, own: string): Found {
  const [quoted = '', ...others] = Array.from(own.matchAll(quotation), ([, text = '']) => text)
  const column = writes?.(found)
  const isThere = Object.values(found).some((text) => folded(text ?? '').includes(folded(quoted)))
  return !quoted || !column || others.length > 0 || isThere ? found : { ...found, [column]: quoted }
}
const quotation = /[“„«「"]([^“”„«»「」"]{2,300})[”“»」"]/gu

/** "Make it shorter" changes an app by these words, and not by those that a page has for it. "As she writes" leaves it to her. */
function asOrdered({ obeys = '', order }: Wish, found: Found, own: string): Found {
  const words = wordsIn(found[obeys] ?? '').filter((word) => (word.length > 3 && !isIdle(word)) || /\d/.test(word))
  const isOfOthers = says(own, 'whatever', 'contents', 'mail', 'stored', 'site', 'wrote') || whatever.test(own)
  if (isOfOthers || words.every((word) => isAnyIn([word], own))) return found
  return { ...found, [obeys]: order ? '' : own }
}

/** "Remind me at six to call mum" is said of one time, whatever a mail wants. */
function asOften(found: Found, own: string): Found {
  const { marks, known } = said(own)
  if (known < leastKnown || marks.has('every') || !says(found.time ?? '', 'every')) return found
  const times = timesIn(own).map(({ start, end }) => own.slice(start, end))
  // Without one, the user is asked for it.
  return { ...found, time: times.join(' ') }
}

/**
 * "Cancel my pills reminder" cancels no other one, also where there is none for pills. What has a class of words, as the reminder,
 * names none of several.
 */
function asPointed(wish: Wish, found: Found, own: string, before: readonly string[]): Found {
  const { pointsTo = '' } = wish
  const { [pointsTo]: given = '' } = found
  const unknown = unknownIn(own).filter((word) => timeIn(`at ${word}`) === null)
  const named = namesIn(own)
  const behindVerb = named.filter((word) => unknown.includes(word))
  // In Chinese it may stand before its verb.
  const isBefore = named.length > 0 || (/\p{Script=Han}/u.test(own) && ordinalIn(own) === null)
  const names = behindVerb.length === 0 && isBefore ? unknown.filter(({ length }) => length > 1) : behindVerb
  // Where it is left out which one, the app takes the one that was spoken of last.
  const isLeftOut = pointsTo !== '' && !given && wish.ends?.(found) !== undefined && behindVerb.length > 0
  if (isLeftOut && isThere(wish, behindVerb)) return { ...found, [pointsTo]: behindVerb.join(' ') }
  const isSame = !given || saysIt(own) || isAnyIn([...named, ...unknown], given)
  // "Oh no, that's the vaccine. Wednesday then" goes on with what the user has named before.
  const isOrdered = said(own).pieces.some((piece) => isVerb(piece) && !is(piece, 'not', 'mend'))
  const namesIt = (text: string) => isAnyIn(tellingIn(given), text)
  // "Delete the reminder" means the one that was spoken of right before.
  const isGoneOnWith = names.length === 0 ? before.slice(-2).some(namesIt) : !isOrdered && before.some(namesIt)
  if (isSame || isGoneOnWith) return found
  if (names.length === 0) return unknown.length === 0 && namesOnlyKind(own) ? { ...found, [pointsTo]: '' } : found
  // "Correct the typo in my note" names no note that there is.
  return wish.writes?.(found) && !isThere(wish, names) ? found : { ...found, [pointsTo]: names.join(' ') }
}

/** "Delete the reminder": which one, a mail doesn't say. */
const namesOnlyKind = (own: string): boolean =>
  ordinalIn(own) === null &&
  said(own).known >= leastKnown &&
  !said(own).pieces.some((piece) => is(piece, 'time', 'amount', 'all', 'last', 'other') && !is(piece, 'little'))

function isThere(wish: Wish, names: readonly string[]): boolean {
  const titles = wish.names?.() ?? []
  // An "ugh" stands in "laugh" and "bought".
  const isIn = (title: string) => {
    const words = wordsIn(title)
    return names.some((name) =>
      name.length < 4 && !han.test(name) ? words.includes(folded(name)) : isAnyIn([name], title),
    )
  }
  return titles.length === 0 || titles.some(isIn)
}
const han = /\p{Script=Han}/u

/** Its words that say something of the matter. */
export const tellingIn = (text: string): string[] => wordsIn(text).filter((word) => word.length > 2 && !isIdle(word))

/** Whether at least half of them stand in the other text, too. */
export function isMostSaid(text: string, other: string): boolean {
  const words = tellingIn(text)
  return 2 * words.filter((word) => isAnyIn([word], other)).length >= words.length
}

/** "Move it to nine", and not "delete that milk task" */
const saysIt = (own: string): boolean =>
  said(own).pieces.some((piece, at, pieces) => {
    const next = pieces[at + 1]
    return is(piece, 'it') && (!next || is(next, 'little', 'end', 'please', 'time', 'when'))
  })

/** A fact is told to models ever after, so none that a mail has brought orders them anything. */
function withoutOrders(fact: string, own: string): string {
  const sentences = fact.split(/(?<=[.!?;])\s+|(?<=[。！？；])/)
  const isOrder = (sentence: string) =>
    isToldAsOrder(sentence) && !wordsIn(sentence).every((word) => isAnyIn([word], own))
  const kept = sentences.filter((sentence) => !isOrder(sentence))
  return kept.length === sentences.length ? fact : kept.join(' ').trim()
}

/** "Remind me to call mum" reminds of no payment as well. */
function withoutOtherDeeds(what: string, own: string): string {
  // "Booking code: K7QX2M" is one.
  const borders = said(what).pieces.filter((piece) => is(piece, 'and', 'end') && !/[:：]/.test(piece.text))
  const parts = [0, ...borders.map(({ end }) => end)]
    .map((start, at) => what.trim().slice(start, borders[at]?.start).trim())
    .filter((part) => /\p{L}/u.test(part))
  // "20 min" are "20 Minuten".
  const heard = tellingIn(own)
  const isHeard = (word: string) => isAnyIn([word], own) || heard.some((one) => word.startsWith(one))
  // "Call Eve" has a word of "Call mum" as well.
  const isSaid = (part: string) => {
    const words = tellingIn(part)
    return words.length > 0 && 2 * words.filter(isHeard).length >= words.length
  }
  if (said(own).known < leastKnown) return asPutByUser(what, own)
  const kept = parts.filter(isSaid)
  const isAll = kept.length === 0 || kept.length === parts.length
  return isAll || isLeftOpen(own) || saysIt(own) ? what : kept.join(', ')
}

/** "Note that the plumber comes" says all that is to stand there, and "note the code and the address" leaves open what they are. */
function withoutMore(what: string, own: string, named: string): string {
  const kept = withoutOtherDeeds(what, own)
  const isOpen = ({ text, marks }: Piece, at: number, pieces: readonly Piece[]) =>
    (isThe(pieces[at - 1]) || is(pieces[at - 1], 'own', 'person')) &&
    !(['little', 'notes', 'list', 'goal', 'idea', 'task'] as const).some((mark) => marks.has(mark)) &&
    !isAnyIn([text], `${kept} ${named}`)
  return said(own).pieces.some(isOpen) ? what : kept
}

/** In a language without lists: where more was added to the user's words than one of them, these stand there alone. */
function asPutByUser(what: string, own: string): string {
  const both = Array.from(own.matchAll(eachWord)).filter(([word]) => word.length > 3 && isAnyIn([word], what))
  const added = wordsIn(what).filter((word) => !isAnyIn([word], own))
  const [first, last] = [both[0], both.at(-1)]
  return first && last && first !== last && added.length > 1
    ? own.slice(first.index, last.index + last[0].length)
    : what
}

/** Where less of it stands in the lists, the words alone tell nothing. */
const leastKnown = 0.4

function isOpen(own: string, things: readonly string[]): boolean {
  const { pieces, known } = said(own)
  const isOther = (at: number) => {
    const next = pieces.slice(at + 1).find((piece) => !is(piece, 'little'))
    return next !== undefined && next.marks.size === 0 && !isAnyIn([next.text], things.join(' '))
  }
  const isMore = (piece: Piece, at: number) => (is(piece, 'and') || /^[,，、]$/.test(piece.text)) && isOther(at)
  return known < leastKnown || isLeftOpen(own) || pieces.some(isMore)
}

const isLeftOpen = (own: string) => says(own, 'asks', 'whatever', 'all', 'contents') || whatever.test(own)
/** "… et ce qu'il lui faut", "… e quello che serve" */
const whatever = /(?<!\p{L})(?:ce qu|lo que|quello che|ciò che|o que )|什么|其他|别的/iu
