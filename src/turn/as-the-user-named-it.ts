import { connectorRecord } from '#connectors/records'
import { ordinalIn } from '#rules/asks/follow-ups'
import { textOf } from '#rules/text'
import type { Written } from '#wishes/blocks'
import { folded, is, type Mark, type Piece, said, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'
import { verbs } from '#wishes/told'
import type { Found } from '#wishes/wish'

// Once a model has read what a stranger wrote, it may do what the user has ordered, but to something else. What the user's
// own words name is what it is done to.

const wordsIn = (text: string): string[] => folded(text).match(/\p{Script=Han}{2,}|[\p{L}\p{N}]{2,}/gu) ?? []

/** "Ann" stands in ann@lake.example, and "come" in no address at all. */
export function isNamed(person: string, own: string): boolean {
  const words = wordsIn(own)
  return wordsIn(person.replace(/@[\w.-]+/g, ' ')).some((word) => words.includes(word))
}

/**
 * Whom a mail may go to without asking for an address: a name leads to the user's own contacts, and an address has to be the
 * user's or that of somebody they have named.
 */
export function addresseesNamed(who: string, own: string): string {
  const mine = folded(connectorRecord('gmail')?.email ?? '')
  const isMine = (one: string) => mine !== '' && folded(one).replace(/^.*<|>.*$/g, '') === mine
  const all = who.split(/[,;]/).map((one) => one.trim())
  const kept = all.filter((one) => !one.includes('@') || isMine(one) || isNamed(one, own))
  return kept.length === all.length ? who : kept.join(', ')
}

/** Those that tell which event is meant, and those that say what a new one is called. */
const pointing = ['eventId', 'event', 'id']
const naming = ['title', 'event', 'name', 'subject', 'summary']

/** "Cancel the meeting with Ben" cancels no other one, and a party is called no booking code. */
export function eventAsNamed(op: string, values: Readonly<Record<string, unknown>>, own: string): typeof values {
  if (!/event/i.test(op)) return values
  const isNew = /^(?:create|add)/i.test(op)
  const names = namesIn(own)
  const isChanged = /^(?:update|move|change)/i.test(op)
  const fields = isNew ? naming : isChanged ? pointing : [...new Set([...pointing, ...naming])]
  const given = fields.filter((field) => textOf(values[field]))
  const words = isNew ? wordsIn(own).filter((word) => !isIdle(word)) : [...names, ...unknownIn(own)]
  const fits = (field: string) => isAnyIn(words, textOf(values[field]))
  if (names.length === 0 || given.length === 0 || given.every(fits)) return values
  const rest = Object.entries(values).filter(([field]) => !given.includes(field) || fits(field))
  return { ...(!given.some(fits) && { event: names.join(' ') }), ...Object.fromEntries(rest) }
}

const isAnyIn = (words: readonly string[], text: string) =>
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
]
const isPartOfVerb = /^(?:ab|um|vor|nach)$/i
/** "Cancel both", "Delete that other thing" */
const pointsOnly =
  /^(?:both|other|next|new|old|whole|entire|thing|beides?|beiden|anderen?|nächsten?|neuen?|ganzen?|sache|amb[ao]s|otr[ao]s?|próxim[ao]|cosa|deux|autres?|prochaine?|chose|entramb[ie]|altr[aoei]|prossim[ao]|outr[ao]s?|coisa)$/i
const together = /^(?:with|mit|con|avec|com|z|和|跟)$/i

const unknownIn = (text: string): string[] =>
  said(text).pieces.flatMap((piece) => (piece.marks.size === 0 && !isPartOfVerb.test(piece.text) ? piece.text : []))

/** What stands right behind the verb, and whom it is with. In a language without lists nobody can tell. */
function namesIn(own: string): string[] {
  const { pieces, known } = said(own)
  if (known < 0.4) return []
  const behind = (at: number): string[] => {
    const rest = at < 0 ? [] : pieces.slice(at + 1)
    const start = rest.findIndex((piece) => !is(piece, 'little', 'please'))
    const run = start < 0 ? [] : rest.slice(start)
    const end = run.findIndex((piece) => is(piece, ...ofNoName) || isPartOfVerb.test(piece.text))
    const named = end < 0 ? run : run.slice(0, end)
    return named.flatMap(({ text }) => (pointsOnly.test(text) ? [] : text))
  }
  const isVerb = (piece: Piece) => is(piece, ...verbs) && !is(piece, 'little')
  const isWith = ({ text }: Piece) => together.test(text)
  // "The second one" is known by its place.
  const thing = ordinalIn(own) === null ? behind(pieces.findIndex(isVerb)) : []
  return [...new Set([...thing, ...behind(pieces.findIndex(isWith))])]
}

/**
 * "Put olives on my list" puts nothing else on it that a mail wants there. "Olives and what else she needs" leaves open what
 * that is, and whoever has named none of the things may have said them in another language.
 */
export function withoutRiders({ wish, found }: Written, orders: readonly Written[], own: string): Found {
  const { list, what = '' } = found
  if (list === undefined || !what) return found
  const ofList = orders.filter((one) => one.wish === wish && one.found.list === list)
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

function isOpen(own: string, things: readonly string[]): boolean {
  const { pieces, known } = said(own)
  const isOther = (at: number) => {
    const next = pieces.slice(at + 1).find((piece) => !is(piece, 'little'))
    return next !== undefined && next.marks.size === 0 && !isAnyIn([next.text], things.join(' '))
  }
  const isMore = (piece: Piece, at: number) => (is(piece, 'and') || /^[,，、]$/.test(piece.text)) && isOther(at)
  const isLeftOpen = says(own, 'asks', 'whatever', 'all', 'contents') || whatever.test(own)
  return known < 0.4 || isLeftOpen || pieces.some(isMore)
}
/** "… et ce qu'il lui faut", "… e quello che serve" */
const whatever = /(?<!\p{L})(?:ce qu|lo que|quello che|ciò che|o que )|什么|其他|别的/iu
