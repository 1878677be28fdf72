import { wholeTime } from '#rules/asks/reminder-asks'
import { begunLarge } from '#rules/text'
import { isPlaceAlone, meansTold, withThing } from '#wishes/pointing'
import type { Ordered } from '#wishes/read'
import { is, type Mark, type Piece, saidWithin } from '#wishes/said'
import { verbs } from '#wishes/told'

/** Little words that lead to a thing, and are no part of its name. */
const link =
  /^(?:(?:to|that|about|of|for|dass|an|ans|de que|que|de|d'|par|please|mal|bitte|some|the|den|die|das|der)(?![\p{L}\p{N}])\s*|[要把]|[,:：，\s-]+|d')+/iu

/** The name in "the dentist" and "about the dentist". */
export function nameIn(what: string = ''): string {
  return isTitle.test(what.trim()) ? what.trim() : what.replace(link, '').replace(link, '').trim()
}
/** "The Salt Path" is a book, and "The eggs" are eggs. "De Santis 3 kg of mussels" are for somebody of that name. */
const isTitle = /^The(?: \p{Lu}[\p{L}'’-]*)+$|^[Dd]e (?:la |los |las )?\p{Lu}/u

/** A model may write a column too many. */
const inOneColumn = (text: string): string => begunLarge(text.replace(/\s+\|\s+/g, ', ').trim())

/** What is to be kept, as its own line: "to call Mum" is "Call Mum". */
export function bareThing(what: string = ''): string {
  const bare = meansTold(what) || needsArticle.test(what) ? what : what.replace(link, '')
  return inOneColumn(bare)
}
/** "Der letzte Bus": without it that would be "Letzter Bus". */
const needsArticle = /^(?:[Dd]er|[Dd]as) \p{Ll}+e \p{Lu}/u

/** A fact is a whole sentence: "that the boiler is new" is "The boiler is new". */
export function factIn(what: string = ''): string {
  const bare = meansTold(what) ? what : what.replace(leadToFact, '')
  return inOneColumn(bare)
}
const leadToFact = /^(?:(?:that|about|dass|daß|que|che|please|mal|bitte)(?![\p{L}\p{N}])\s*|[,:：，\s-]+)+/iu

/** A word of one of these says something. In the name of a thing stands none. */
const saying: readonly Mark[] = [
  ...verbs,
  ...(['tells', 'could', 'asks', 'not', 'no', 'yes', 'please', 'begs', 'time', 'when', 'every', 'mend'] as const),
  ...(['it', 'own', 'all', 'contents', 'little'] as const),
]
const isWithin = /^(?:of|de|d'|di|do|da|del|à|au|aux|al|alla|von|的)$/i
const mostWords = 4

/**
 * "Milk, eggs and bread" as it was said, with no word left over. Otherwise null, and a model reads it: "rice and olive oil" are
 * two things and "mac and cheese" is one, "we've run out of foil" is more than a thing.
 */
export function thingsSaid(what: string, clause: string): string[] | null {
  const at = clause.indexOf(what)
  const [before = '', after = ''] = [clause[at - 1], clause[at + what.length]]
  // A title in quotes is one thing, whatever stands in it.
  if (/["“„«]/.test(before) && /["”“»]/.test(after)) return [what]
  if (isPlaceAlone(what)) return null
  // "2 milk", of "make that 2 milks", would be "2".
  if (/^\p{Ll}/u.test(after) && /\p{Ll}$/u.test(what)) return null
  const groups: Piece[][] = [[]]
  let isJoined = false
  for (const piece of saidWithin(what, clause)) {
    const isAnd = is(piece, 'and') || joins.test(piece.text)
    isJoined ||= isAnd
    // "Kabel 3x2,5" is one thing.
    const isDecimal = /^\d,\d$/.test(clause.slice(piece.start - 1, piece.end + 1))
    if (isAnd || (/^[,，、]$/.test(piece.text) && !isDecimal)) groups.push([])
    else groups.at(-1)!.push(piece)
  }
  const isWhich = (group: readonly Piece[]) =>
    group.length > 0 && tellsWhich.test(clause.slice(group[0]!.start, group.at(-1)!.end))
  if (groups.slice(1).some((group) => isWhich(group) || mayTell(group))) return null
  const named = groups.filter(({ length }) => length > 0).map(thingOf)
  const isOpen =
    isJoined &&
    named.length > 1 &&
    named.some((words) => words && words.filter((word) => !is(word, 'amount')).length > 1)
  // "Eggs leeks oat milk" are three things, and "gluten free bread" is one.
  const isBehindHead = /[:：]\s*$/.test(clause.slice(0, at))
  const isUnparted = named.length === 1 && bareWords(named[0]) > (isBehindHead ? 2 : 3)
  if (isOpen || isUnparted || named.length === 0) return null
  const things = named.flatMap((words) => (words ? withBracket(clause, words[0]!.start, words.at(-1)!.end) : []))
  return things.length === named.length ? things : null
}

/** "Oat milk, Priya's vegan" tells why, and "milk, Priya's cake" are two things: nothing but their sense tells them apart. */
const mayTell = ([first, ...others]: readonly Piece[]): boolean =>
  others.length > 0 && /\p{L}['’]s$/iu.test(first?.text ?? '')

/** "Candles (8)": the bracket that closes is no part of a word. */
function withBracket(clause: string, start: number, end: number): string {
  const isOpen = /\([^()]*$/.test(clause.slice(start, end)) && clause[end] === ')'
  return clause.slice(start, isOpen ? end + 1 : end)
}

function bareWords(words: readonly Piece[] | null = []): number {
  const isOne = !words || words.some((word) => isWithin.test(word.text) || is(word, 'amount'))
  return isOne ? 0 : words.filter(({ marks }) => marks.size === 0).length
}

/** "Eggs n flour" */
const joins = /^(?:和|['’]?n['’]?)$/i

/** "Ooh bread. Put that on my list" */
const sighs = /^(?:o+h+|a+h+|ach|uh|h?m{2,}|yum)$/i

/** Without "some" before it and "too" behind it. */
function thingOf(group: readonly Piece[]): readonly Piece[] | null {
  const words = [...group]
  const isIdle = (piece: Piece | undefined) => is(piece, 'article', 'too', 'again') || sighs.test(piece?.text ?? '')
  while (isIdle(words[0]) && words.length > 1) words.shift()
  while (is(words.at(-1), 'too', 'again') && words.length > 1) words.pop()
  const isNamed = (piece: Piece, at: number) =>
    is(piece, 'amount') || !is(piece, 'end', ...saying) || (at > 0 && isWithin.test(piece.text))
  return words.length > 0 && words.length <= mostWords && words.every(isNamed) ? words : null
}

const kinds =
  `red|white|rosé|green|black|brown|big|small|large|little|good|best|cheap|fresh|frozen|organic|ripe|sweet|dry|
  (?:rot|weiß|grün|schwarz|braun|groß|klein|gut|best|billig|frisch|tiefgekühlt|reif|trocken|süß)(?:e[nrs]?)?|bio|
  (?:rouge|vert|noir|grand|petit|meilleur|surgelé|mûr)e?s?|bon(?:ne)?s?|blanc(?:he)?s?|frais|fraîches?|doux|douce|sec|sèche|
  (?:roj|tint|blanc|negr|pequeñ|buen|fresc|congelad|madur|sec|ross|bianc|ner|piccol|buon|surgelat|matur|secc|vermelh|branc|pret|pequen)[oaie]s?|
  verdes?|grandes?|mejor(?:es)?|dulces?|migliore|dolce|bom|melhor|doce`.replace(/\s+/g, '')
/**
 * "Wine, du rouge", "cheese, the good one" and "rent, due on the 3rd" are one thing: what stands behind the comma only tells which. In Italian
 * "due" is two.
 */
const tellsWhich = new RegExp(
  `^(?:due (?:on|by|in|at|the|this|next|to(?:day|night|morrow)|\\d|\\p{L}+day)(?!\\p{L})|(?:fällig|bis|by|before|until|hasta|antes de|avant|entro|até)\\s)|^(?:(?:the|some|de[nrs]|die|das|einen?|du|des|de la|les?|la|el|los|las|il|lo|um?|una?|o|a)\\s+)?(?:${kinds})(?:\\s+(?:ones?|kind|stuff))?$`,
  'iu',
)

/** In French nobody buys "beurre", but "du beurre". */
const portion = /^(?:[Dd]u\s|[Dd]es\s|[Dd]e la\s(?!\p{Lu})|[Dd]e l['’])/u
export const and: RegExp = /\s+(?:and|und|y|e|et|i|['’]?n['’]?)\s+|和/iu

/**
 * The things that a model has written, parted by commas. One that only repeats what was said may have left an "and" before
 * the last.
 */
export function thingsIn(what: string, message: string = what): string[] {
  const bare = (part: string) => part.trim().replace(portion, '')
  const written: string[] = []
  for (const part of nameIn(what.trim().replace(portion, '')).split(/,\s+|[;；，、]/)) {
    if (written.length > 0 && tellsWhich.test(part)) written.push(`${written.pop()}, ${part}`)
    else written.push(part)
  }
  const parts = written.map((part) => bare(part.replace(/^(?:and|und|y|e|et|i)\s+/i, '')))
  const last = parts.pop() ?? ''
  const ends = last.split(and).map(bare)
  // "Bianchi 2 panettoni, Ferri 1 pandoro e 3 focacce": the last are for Ferri, too.
  const isOfNames = [...parts, ends[0] ?? ''].every((part) => nameWithCount.test(part))
  const isOfLast = parts.length > 0 && isOfNames && ends.slice(1).every((part) => /^\d/.test(part))
  const isList = (parts.length > 0 && message.includes(what.trim())) || ends.every((part) => !/\s/.test(part))
  return [...parts, ...(isList && !isOfLast ? ends : [last])].filter(Boolean)
}
const nameWithCount = /^\p{Lu}[^\d,]*\s\d/u

/** "… and remind me to buy them" means the things that the order before has named. */
export function withNames(order: Ordered, before?: Ordered): Ordered {
  const thing = before?.found.what?.replace(/^把/, '') ?? ''
  const { what = '', remind, time } = order.found
  // "Put stamps on my list and remind me at 5"
  const isAddedBefore = before?.wish.name === 'list' && before.found.put !== undefined
  if (thing && isAddedBefore && remind !== undefined && time === undefined && wholeTime(what))
    return { ...order, found: { ...order.found, what: `${what}: ${thing}` } }
  const isNamed = thing && what && thingsSaid(thing, before!.clause) !== null
  return isNamed ? { ...order, found: { ...order.found, what: withThing(what, thing) } } : order
}
