import { ordinalIn } from '#rules/asks/follow-ups'
import { numberWords } from '#rules/records/amounts'
import { namesSecret } from '#rules/safety/told-secrets'
import { eachSayingOf, saying, sayingFirst, sayingOf, sayingOnly, signsOf } from '#wishes/patterns'
import { is, isThe, type Mark, type Piece, said, says } from '#wishes/said'

/** What an order means that names nothing of its own: "that", "this recipe", "the steps for changing a tyre". */

const pointing = sayingOnly('justThat')

/** "Remind me of that tomorrow": only who knows what was said before can tell what. */
export function pointsBack(thing: string): boolean {
  return pointing.test(thing.trim())
}

/**
 * "It", "this recipe", "your last answer", "cette recette de crêpes": what was told before is meant, and not these words. "This
 * house leaks" and "this recipe needs salt" tell something themselves.
 */
export function meansTold(thing: string): boolean {
  if (pointsBack(thing)) return true
  const [first, ...rest] = wordsOf(thing).filter((piece, at) => at === 0 || !above.test(piece.text))
  if (is(first, 'talk') && rest.length === 0) return true
  if (!first || /[:：\d]/.test(thing)) return false
  if (rest.length === 0) return is(first, 'it') || above.test(thing)
  // "That one for my brother"
  if (is(first, 'it') && leadsOn(rest)) return true
  const isThese = is(first, 'these')
  // "This workout" can be nothing else, whatever a workout is. "This Friday" is a day.
  if (isThese && rest.length === 1) return !is(rest[0], 'when', 'time', 'tells', 'not')
  const kind = writingIn(rest)
  return (isThese || isThe(first)) && kind !== null && (kind.rest.length === 0 || (isThese && names(kind.rest, first)))
}

/** "The second one", "la troisième", "the first two": of what was told before. */
export const isPlaceAlone = (thing: string): boolean =>
  ordinalIn(thing) !== null &&
  said(thing).pieces.every(
    (piece) =>
      is(piece, 'article', 'it', 'little', 'end', 'several') ||
      numberWords.has(piece.text) ||
      ordinalIn(piece.text) !== null,
  )

/** "Her", "ihnen": whoever was spoken of. */
export const meansSomebody = (who: string): boolean => isOneOfThem.test(who.trim()) || isSeveral.test(who.trim())
export const meansOne = (who: string): boolean => isOneOfThem.test(who.trim())
const isOneOfThem = sayingOnly('oneOfThem')
const isSeveral = sayingOnly('allOfThese')

/** "His number", "o telefone dele": whose it is was said before. */
export const ofSomebody = (thing: string): boolean => whoseItIs.test(thing)
const whoseItIs = saying('whoseItIs')

const above = new RegExp(`(?:^|\\s)(?:${eachSayingOf('above')})$`, 'iu')

/** "Save this conversation": all of it, and not the last answer. */
export function meansTalk(thing: string, order: string): boolean {
  const at = order.search(thisOrThe)
  return says(thing, 'talk') || says(order.slice(Math.max(0, at)), 'talk')
}

const thisOrThe = saying('thisOrThe')

/** "3 ideas for a party", "the lyrics of Imagine": somebody has to write them first. */
export function isYetToWrite(thing: string): boolean {
  const words = wordsOf(thing)
  const [first] = words
  if (!first || /[:：]/.test(thing) || is(first, 'these', 'own')) return false
  // "Code du portail 5521B" is no program to be written.
  if (namesSecret(thing) && endsInCode.test(thing)) return false
  // "Le numéro du plombier 06 12 34 56 78" is there, as is "l'adresse du garage 12 rue des Lilas".
  if (endsInNumber.test(thing.slice(-40)) || (says(thing, 'contact') && !isCountedIn(first) && /\d/.test(thing)))
    return false
  const isCounted = isCountedIn(first)
  const kind = writingIn(isCounted || isThe(first) ? words.slice(1) : words)
  if (meansTold(thing)) return false
  return kind !== null && (kind.rest.length > 0 ? leadsOn(kind.rest) : isCounted)
}

const isCountedIn = (first: Piece): boolean => is(first, 'some', 'amount') || /^\d+$/.test(first.text)
const endsInNumber = /(?:\d[\s./-]?){6,}[\s!]*$/
const endsInCode = /\s(?:•+|\S*\d\S*\d\S*)[\s.!]*$/

/** "Save this for later, please", "Record that as a meeting called Garden": the order names nothing that could be kept. */
export function keepsOnlyThis(order: string, title: string = ''): boolean {
  const words = wordsOf(title ? order.replace(title, '') : order)
  const isKnown = (piece: Piece) =>
    (is(piece, ...ofKeeping) && !is(piece, 'asks', 'not')) || (title !== '' && called.test(piece.text))
  const isOpen = (piece: Piece, at: number) =>
    isThis(words[at - 1]) &&
    // "Note la sortie" names it: the article is an "it" elsewhere.
    !is(words[at - 1], 'article') &&
    !standsAlone.test(words[at - 1]!.text) &&
    !is(piece, 'when', 'time', 'tells', 'asks', 'not')
  return (
    !/[:：]/.test(order) &&
    words.some((piece) => isThis(piece) || is(piece, 'writing') || (is(piece, 'count') && endsInIt.test(piece.text))) &&
    words.every((piece, at) => isKnown(piece) || isOpen(piece, at))
  )
}

/** Whether a thing is only what "this" is to be called: "save that as soil mechanics week 6". */
export function isNameForThis(order: string, thing: string): boolean {
  const at = thing ? order.toLowerCase().lastIndexOf(thing.toLowerCase()) : -1
  const before = order.slice(0, Math.max(0, at)).replace(/["“”„«'‘]\s*$/, '')
  // "Save that as a note" names nothing.
  if (is(wordsOf(thing)[0], 'article', 'notes')) return false
  const behind = order.slice(at + thing.length).replace(/^["“”»'’]/, '')
  return beforeName.test(before) && keepsOnlyThis(before.replace(beforeName, ' ') + behind)
}

/** "Cabin", of "Save that as a note called Cabin": many a model writes only "that". */
export function nameForThis(order: string): string {
  const names = Array.from(order.matchAll(leadsToName), ({ 0: lead, index }) =>
    order
      .slice(index + lead.length)
      .replace(/^["“”„«'‘\s]+|["“”»'’\s.!。！]+$/g, '')
      .trim(),
  )
  return names.findLast((name) => name !== '' && !ofSomebody(name) && isNameForThis(order, name)) ?? ''
}

const nameLead = `(?:(?<!\\p{L})(?:${sayingOf('called', 'asName')})(?!\\p{L})|${signsOf('asName')})\\s*`
const leadsToName = new RegExp(nameLead, 'giu')
const beforeName = new RegExp(`${nameLead}$`, 'iu')

/** "Save this recipe", and not "keep it short" */
const standsAlone = /(?:^|\s)(?:it|es)$/i

/** "Note-le", "anótalo", "annotalo" */
export const endsInIt = /\p{L}(?:-l[aeo]s?|[aei]l[aeo]s?)$|^(?:pon|haz)l[aeo]s?$/iu

/** "This", also as the end of a phrase such as "save this". */
const isThis = (piece: Piece | undefined) => is(piece, 'it', 'these') || endsInThis.test(piece?.text ?? '')
export const endsInThis: RegExp = new RegExp(`\\s(?:${sayingOf('endsInThat')})(?=\\s|$)`, 'iu')

/** The "answer" of "Save this answer as a PDF" is there, and that of "Write an answer" isn't. */
export const isThere = (pieces: readonly Piece[], at: number): boolean =>
  is(pieces[at], 'talk') || (is(pieces[at], 'writing') && at > 0 && (isThis(pieces[at - 1]) || isThe(pieces[at - 1])))

const ofKeeping: readonly Mark[] = [
  ...([
    'store',
    'keep',
    'know',
    'put',
    'count',
    'turn',
    'make',
    'it',
    'these',
    'writing',
    'little',
    'article',
  ] as const),
  ...(['notes', 'idea', 'goal', 'meeting', 'onto', 'within', 'own', 'later', 'too', 'last', 'begs', 'could'] as const),
]
const called = sayingFirst('called')

/** Phrases such as "lyrics of" word by word. */
const wordsOf = (thing: string): Piece[] =>
  said(thing).pieces.flatMap((piece) =>
    is(piece, 'end', 'begs')
      ? []
      : is(piece, 'media')
        ? piece.text.split(' ').flatMap((word) => said(word).pieces)
        : piece,
  )

/** "Great tips for packing" is about tips, and ends with what they are for. */
function writingIn(words: readonly Piece[]): { rest: readonly Piece[] } | null {
  const at = words.slice(0, mostBefore + 1).findLastIndex((piece) => is(piece, 'writing'))
  const before = words.slice(0, Math.max(0, at))
  return at < 0 || before.some((piece) => is(piece, 'tells', 'not')) ? null : { rest: words.slice(at + 1) }
}
const mostBefore = 2

/** "… for pancakes", "… about the fair". In Spanish or French what it is like may stand behind it: "esta receta vegana". */
const names = (rest: readonly Piece[], first: Piece) =>
  leadsOn(rest) || (rest.length === 1 && /^(?:est|es[ae]|ce|quest|quel|ess)/i.test(first.text))

const leadsOn = ([first, ...rest]: readonly Piece[]): boolean =>
  leading.test(first!.text) && rest.length <= mostBehind && !rest.some((piece) => is(piece, 'tells', 'not'))
const leading = sayingOnly('leadsToTopic')
const mostBehind = 7

/** "Buy them", "sie zu kaufen", "comprarlas": in each language, how a thing that was just named is said behind or before a verb. */
const asObject: readonly [RegExp, (thing: string, ...parts: string[]) => string][] = [
  [
    /((?:^|to )(?!that |if |how |what )\p{L}+(?: up| out| off| in)?) (?:it|them|these|those)(?![\p{L}'’])/iu,
    (thing, verb) => `${verb} ${thing}`,
  ],
  [/(?<!\p{L})(?:sie|ihn|es)(?= (?:zu )?\p{Ll}+e[lr]?n(?!\p{L}))/u, (thing) => thing],
  [
    // Behind "de la" stands a thing as well: "de la facture".
    /(?<!\p{L})de (?:les? |(?:la |l['’])(?=faire|\p{L}*(?:[^i]er|ir|ndre|mettre)(?!\p{L})))(\p{L}{3,}(?:er|ir|re))(?!\p{L})/iu,
    (thing, verb) => `${/^[aeiouéèêh]/i.test(verb) ? "d'" : 'de '}${verb} ${thing}`,
  ],
  [/(?<!\p{L})di (\p{L}{2,}[aei]r)l[aeio](?!\p{L})/iu, (thing, verb) => `di ${verb}e ${thing}`],
  [/(?<!\p{L})(?!charla)(\p{L}{2,}[aei]r)l[ao]s?(?!\p{L})/iu, (thing, verb) => `${verb} ${thing}`],
  [/(?<!\p{L})(\p{L}{2,}[aei]r) el[ae]s?(?!\p{L})/iu, (thing, verb) => `${verb} ${thing}`],
  [/([áêí])-l[ao]s?(?!\p{L})/iu, (thing, end) => `${{ á: 'ar', ê: 'er', í: 'ir' }[end.toLowerCase()]} ${thing}`],
  [/它们?/, (thing) => thing],
  // "明天提醒我买"
  [/(?<=(?:^|\s)\p{Script=Han})$/u, (thing) => thing],
]

/** "To buy them tomorrow" with the name of what was said right before it: "to buy candles tomorrow". */
export function withThing(text: string, thing: string): string {
  const [form, say] = asObject.find(([form]) => form.test(text)) ?? []
  return form ? text.replace(form, (_, ...parts: string[]) => say!(thing, ...parts)) : text
}
