import { addressSaid } from '#rules/asks/address-said'
import { isForeign } from '#rules/language/languages'
import { bindingOf } from '#rules/pages/binding-labels'
import { numberWords } from '#rules/records/amounts'
import { signsIn } from '#rules/safety/secret-names'
import { has } from '#rules/safety/secret-shapes'
import { isQuestion } from '#wishes/answers'
import { saying, sayingOf } from '#wishes/patterns'
import { firstOf, is, type Mark, type Piece, said, says } from '#wishes/said'
import { asksService, isOfDomain } from '#wishes/services'
import { isToldAsOrder } from '#wishes/told'
import { leadsToOwnOrder } from '#wishes/told-by-others'

/** What is to be done on a site, and not merely read there. */

/** With one of these goes on what is done. "Book recommendations" is no order, and "Book a table" is one. */
const things: readonly Mark[] = ['some', 'it', 'own', 'little', 'site', 'time', 'amount', 'end', 'please']

/** The words behind the first order of this kind: it begins the message or a part of it. */
function behind(text: string, mark: Mark, isMeant: (text: string) => boolean = () => true): readonly Piece[] | null {
  const { pieces, marks } = said(text)
  const isAsked = isQuestion(text) || (/\p{Script=Han}/u.test(text) && marks.has('asks'))
  const at = pieces.findIndex((piece, place) => {
    const before = pieces.slice(0, place).findLast((one) => !is(one, 'please'))
    return is(piece, mark) && isMeant(piece.text) && (!before || is(before, 'and', 'end', 'site'))
  })
  const rest = pieces.slice(at + 1)
  const hasThing =
    !rest[0] || is(rest[0], ...things) || /^\d/.test(rest[0].text) || numberWords.has(rest[0].text.toLowerCase())
  const isOwn = at < 1 || leadsToOwnOrder(text.trim().slice(0, pieces[at]!.start))
  return at >= 0 && !isAsked && hasThing && isOwn ? rest : null
}

/** "Fill in the form" is done on any site, "Download the list" only where one is named. */
export const isErrand = (text: string): boolean =>
  behind(text, 'errand') !== null || isForSite(text) || (placeOf(text) !== '' && givesContact(text))

/**
 * "Log me in there and …", "OK, order it": what only the user can do, and words say for certain. Who is to "check out the menu" or "order them by
 * price" only reads, so of all else a model tells.
 */
export function isForUser(text: string): boolean {
  const rest = behind(text, 'errand', (word) => !is(said(word).pieces[0], 'press'))
  const isIdle = (piece: Piece) => is(piece, 'it', 'end', 'please', 'time', 'when')
  return behind(text, 'errand', (word) => has(signsIn, word)) !== null || rest?.every(isIdle) === true
}

/**
 * "Can you get me a table at trattoria.example? Ann Lee, 079 555 12 34": who says how they can be reached wants that
 * entered there. In a search of the web it would go to strangers.
 */
function givesContact(text: string): boolean {
  const isAsked = is(
    said(text).pieces.find((piece) => !is(piece, 'please')),
    'asks',
  )
  return !isAsked && contact.test(text)
}
const contact = /(?<![\p{L}\d.-])(?:\+|0)\d[\d ()/-]{6,}\d(?!\d)|\S+@\S+\.\p{L}{2,}/u

/**
 * “Book a cut for Ann Lee, 0770 900 321” is one order and nothing else, so nobody has to ask what is to be different afterwards. Its first word orders, and a
 * second sign says so too: “order them by price” only sorts, and “fill in the form” may leave it unsent.
 */
export function isSingleOrder(text: string): boolean {
  const own = text.replace(/\(?https?:\S+/g, ' ').trim()
  const { pieces } = said(own)
  const first = firstOf(pieces)
  const comma = pieces.findIndex((piece) => is(piece, 'end'))
  const isMore = (piece: Piece, at: number) =>
    piece !== first &&
    (is(piece, 'and', 'beyond', ...deeds, ...ofOthers) ||
      (is(piece, 'asks') && !is(piece, 'tells')) ||
      (comma >= 0 && at > comma && is(piece, 'some', 'more')))
  // “At 17:00. Ann Lee, 0770 900 321”
  const order = own.replace(whoItIsFor, '').replace(/(?<=\d):(?=\d)/g, '.')
  const isOneSentence = /^[^?？!\n;:]+[.!]?$/u.test(order) && !/(?<!\d)\.\s/.test(order)
  if (!first || !isOneSentence || has(signsIn, first.text) || pieces.some(isMore)) return false
  // “Cancel my appointment”, “Delete the old list”
  if (is(first, 'onsite') && is(first, 'take')) return behind(own, 'onsite') !== null
  const isOrder = is(first, 'errand') && !is(first, 'press') && behind(own, 'errand') !== null
  return isOrder && (bindingOf(first.text) === 'buy' || contact.test(own))
}

/** Names, numbers and addresses, in a sentence of their own. */
const whoItIsFor = /(?<=[.!])\s+(?:(?:\p{Lu}|[\d+(]|\S+@)\S*\s*)+$/u

/** A file that comes with the message is for the site, and not to be read here. */
export const isForSite = (text: string): boolean => placeOf(text) !== '' && behind(text, 'onsite') !== null

/** Said of the page that is open: "Log me in", "Buy it". */
export function isErrandHere(text: string): boolean {
  const first = said(text).pieces.find((piece) => !is(piece, 'please'))
  const rest = behind(text, 'errand')
  return is(first, 'errand') && rest !== null && isIt(rest[0])
}
const isIt = (piece: Piece | undefined) => !piece || is(piece, 'it', 'own', 'end', 'please')

/**
 * "How much is the entry at museum.example?": the site that a question is to be answered from. A model that merely answers
 * would make it up. "What is museum.example?" and "Is it safe to pay at shop.example?" are about the site itself.
 */
export function siteAsked(text: string): string {
  const site = placeOf(text)
  const rest = text.replace(site, ' ')
  const first = firstOf(said(rest).pieces, 'and')
  // "Opening hours museum.example", in a hurry
  const isShort = tellsPlace(rest) && said(rest).pieces.length <= 5 && !isToldAsOrder(rest) && !/[.!]\s*$/.test(text)
  // "Rate the lamp" gives stars, and asks for none.
  const isRated = /^rate$/i.test(first?.text ?? '')
  // "Was steht auf" asks, and "show me" may only want it open.
  const isLookedAt = is(first, 'show') && !is(first, 'open')
  const isFirst = site !== '' && beginsWith(site, text)
  const isAsked =
    isFirst ||
    /[?？]/.test(rest) ||
    (!isRated && (isShort || isLookedAt || is(first, 'asks', 'tell', 'check', 'price')))
  // A whole address is read first, and leads on from there.
  if (!site || site.includes('/') || !isAsked || is(first, 'compose') || isForOthers(rest)) return ''
  if (isOfDomain(text) || asksService(rest)) return ''
  // "On Sundays" is asked, and "every morning" wants it to come again.
  if (ofTrust.test(rest) || didOneself.test(rest) || (says(rest, 'every') && !isQuestion(text))) return ''
  const beside = questionBeside(text, site)
  if (beside !== null) return isQuestion(beside) && !isToldAsOrder(beside) ? site : ''
  return isFirst || leadsTo(site, text) || tellsPlace(rest) || (says(rest, 'open') && !is(first, 'open')) ? site : ''
}

/**
 * "What's on tonight? It's cinema.example, thanks": whoever names a site for nothing else wants to know it from there. Empty
 * where its sentence tells more, as in "I work at cafe.example. How do I carry three plates?", and null where that asks itself.
 */
function questionBeside(text: string, site: string): string | null {
  const sentences = text.split(/(?<=[.!?]["”»]?)\s+|(?<=[。！？])|\s*\n\s*/).filter(Boolean)
  const own = sentences.find((sentence) => sentence.includes(site)) ?? ''
  const asked = sentences.filter((sentence) => sentence !== own && /[?？]/.test(sentence))
  if (/[?？]/.test(own.replace(site, ' ')) || asked.length === 0) return null
  const isAlone = said(own).pieces.every((piece) => is(piece, ...besideSite) && !is(piece, 'own'))
  return isAlone ? asked.join(' ') : ''
}
const besideSite: readonly Mark[] = ['site', 'little', 'it', 'please', 'end', 'sheet', 'check', 'show']

/** "Is there a cloakroom at theatre.example?", and not "Ann works at theatre.example, what could I give her?" */
function leadsTo(site: string, text: string): boolean {
  const [before = '', after = ''] = text.split(site)
  const first = firstOf(said(before).pieces, 'and')
  const isTold = (is(first, 'own') && !is(first, 'asks')) || (/^,/.test(after) && !says(before, 'asks'))
  return !isTold && !isForeign(text) && leadsToSite.test(before)
}

/** "cinema.example: what's on tonight?", "on cinema.example what starts at eight" */
function beginsWith(site: string, text: string): boolean {
  const [before = '', after = ''] = text.split(site)
  const isBefore = /^[,，:：;–—-]/.test(after.trim()) || is(said(after).pieces[0], 'asks')
  const leads = !/\S\s+\S/.test(before) && leadsToSite.test(before)
  return (!before.trim() || leads) && isBefore && isQuestion(after) && !isToldAsOrder(after)
}

/** What a place tells of itself. */
const ofPlace: readonly Mark[] = ['price', 'fresh', 'venue', 'ticket', 'contact']
/** A price may stand behind "at", and so does a town. */
const tellsPlace = (text: string) => said(text).pieces.some((piece) => is(piece, ...ofPlace) && !is(piece, 'little'))
const leadsToSite = new RegExp(`(?<!\\p{L})(?:${sayingOf('onSite')})\\s+$`, 'iu')
/** What is done with the answer, or elsewhere. */
const ofOthers: readonly Mark[] = [
  ...(['remind', 'alarm', 'put', 'keep', 'know', 'watch', 'mail', 'share'] as const),
  ...(['before', 'past', 'offline', 'up', 'errand', 'onsite'] as const),
]
/** "What does the note on board.example say?" asks for one that is there. */
function isForOthers(text: string): boolean {
  const isThere = isQuestion(text) && !isToldAsOrder(text)
  return said(text).pieces.some((piece) => is(piece, ...ofOthers) && !(isThere && is(piece, 'notes')))
}
/** “Is it safe?”: nobody is asked that about themselves. */
export const ofTrust: RegExp = saying('ofTrust')
const didOneself = saying('didOneself')

/** Whether something else is to be done behind it: "lamps and tell me what they cost", but not "salt and pepper". */
export function goesOn(text: string): boolean {
  const { pieces } = said(text)
  return pieces.some((piece, at) => is(pieces[at - 1], 'and', 'end') && is(piece, ...deeds))
}
const deeds: readonly Mark[] = ['tell', 'show', 'words', 'search', 'open', 'put', 'write', 'errand', 'onsite']

/** The one site that is named. */
export function placeOf(text: string): string {
  const places = text
    .split(/[\s\p{Script=Han}，。、；：？！]+/u)
    .flatMap((word) => (word.includes('@') ? [] : addressSaid(word) || []))
  return places.length === 1 ? places[0]! : ''
}
