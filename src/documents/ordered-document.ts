import type { PaperKind } from '#documents/office/of-answer'
import { isThere } from '#wishes/pointing'
import { firstOf, is, type Mark, type Piece, said } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

const marks = (names: string) => names.split(/\s+/) as Mark[]

/** What may be said of a text that is there without changing it. */
const ofForm = marks(`little please end it some several within onto off becomes part stored toMe yes same
  make convert turn move bring sets put fetch tell store keep backup aim`)
/** "Write this as a PDF" needs no writer, and "Translate this" does. */
const ofWriter = marks('compose words read about not and')
const followsForm = marks('little please end and it about off tells convert store')
const leadsToForm = marks('some more within onto please end make turn convert becomes')

/** Which kind of file a message wants: "… as a PDF", "Make a presentation about …". Null for "Write an Excel formula". */
export function paperIn(message: string): PaperKind | null {
  const { pieces, marks } = nameless(message)
  const asks = (piece: Piece, at: number) =>
    is(piece, 'asks') && !is(piece, 'own') && (piece === firstOf(pieces) || (at > 0 && !is(piece, 'little', 'within')))
  if (pieces.some(asks) || marks.has('not')) return null
  const piece = pieces.findLast((_, at) => isWanted(pieces, at))
  return piece ? kindOf(piece.text) : null
}

/** "A PDF", "a sales deck", "as PDF", "to Word", "pdf?", and neither "this PDF" nor "a PDF download". */
function isWanted(pieces: readonly Piece[], at: number): boolean {
  const [piece, next] = [pieces[at], pieces[at + 1]]
  // "A short sales deck"
  const before = pieces.slice(0, at).findLast((one) => is(one, 'little', 'it', 'several', ...leadsToForm))
  const isNew = !before || is(before, ...leadsToForm) || /^(?:as|to|in|into|als|en|em|a|como) /i.test(piece!.text)
  return is(piece, 'office') && isNew && (!next || is(next, ...followsForm))
}

/**
 * Whether a message wants a text that is there in another form, and nothing else: "PDF, please", "Can I have that as a PDF?",
 * "Gib mir die Liste als Excel".
 */
export function isOfThis(message: string): boolean {
  const { pieces } = nameless(message)
  // "A PDF called Summer in Rome" may have yet to be written.
  const isThere = !givenName.test(message) || pieces.some((piece) => is(piece, 'it', 'turn', 'convert', 'keep'))
  const wanted = pieces.filter((_, at) => isWanted(pieces, at))
  // "An invoice as a PDF" has yet to be written.
  const isNew = pieces.some((piece, at) => is(pieces[at - 1], 'some') && !is(piece, 'office', 'little'))
  return (
    wanted.length === 1 && !isTold(pieces) && isThere && !isNew && pieces.every(isOfForm) && paperIn(message) !== null
  )
}

/** "I need this as a PDF for the meeting": it begins like that, and who reads the rest may know better. */
export function beginsWithThis(message: string): boolean {
  const { pieces } = nameless(message)
  const at = pieces.findIndex((_, at) => isWanted(pieces, at))
  const before = pieces.slice(0, Math.max(0, at))
  // "As a PDF for the meeting, please"
  const opens = is(firstOf(before), 'within')
  const isThis = opens || before.some((piece) => is(piece, 'it', 'turn', 'several'))
  return isThis && !isTold(before) && before.every(isOfForm)
}

/** "I have it as a PDF" only tells that. "Can I have it as a PDF?" orders it. */
const isTold = (pieces: readonly Piece[]) =>
  !is(firstOf(pieces), 'asks', 'could') && pieces.some((piece) => is(piece, 'tells') && !is(piece, 'own', 'these'))

const isOfForm = (piece: Piece, at: number, pieces: readonly Piece[]) =>
  isThere(pieces, at) ||
  (is(piece, ...ofForm) && !isOfWriter(piece)) ||
  is(piece, 'office') ||
  (is(piece, 'asks') && is(piece, 'own')) ||
  // "The shopping list" is the user's own.
  /^list[ae]?s?$/i.test(piece.text)

/** "Make the invoice a Word file": what was said last may be no invoice, which a model can tell. */
export const namesContent = (message: string): boolean =>
  /(?<!\p{L})(?:invoice|contract|rechnung|vertrag|factura|contrato|facture|contrat|fattura|contratto|fatura)(?!\p{L})/iu.test(
    message,
  )

const isOfWriter = (piece: Piece) => is(piece, ...ofWriter) && !is(piece, 'make', 'tell', 'sets')

/** "Translate this into a Word file", "a PDF about this" */
export const writesAnew = (message: string): boolean =>
  said(message).pieces.some((piece) => isOfWriter(piece) && is(piece, 'compose', 'words', 'about'))

/** What the file is to be called says nothing of what is in it: "… as notes.pdf", "… a PDF called Summer in Rome". */
const nameless = (message: string) =>
  said(
    message
      .replace(/^\s*\/pdf(?!\w)/i, 'Make a PDF of')
      .replace(fileName, '$2')
      .replace(givenName, ''),
  )
/** "In holiday.zip" names the new one, and "in contract.pdf" one that is there. */
const fileName =
  /(?<=\s(?:as|als|como|comme|come|into)\s{1,3}|\s(?:in|en|dans|em)\s{1,3}(?=["“]?[\w-]{1,80}\.zip))["“]?([\w-]+)\.(pdf|docx|xlsx|pptx|zip)["”]?/i
const givenName =
  /\s(?:named|called|titled|namens|mit (?:dem )?namen|llamad[oa]|con el nombre(?: de)?|appelée?|nommée?|chiamat[oa]|chamad[oa]|(?:and |und )?(?:call|name|nenn|nenne) (?:it|es|das|sie|them))\s+["“]?((?<=["“])[^"”]+|[\p{L}\d_-]+(?:\s(?!from|of|and|with th(?:is|ese)(?!\p{L}))[\p{L}\d_-]+)*)["”]?(?:\.(?:pdf|docx|xlsx|pptx|zip)(?!\w))?/iu

const courtesy = /(?:[,\s]+(?:please|thanks|thank you|bitte|danke|por favor|gracias|merci|grazie|obrigad[oa]))+$/i

/** Without its ending. */
export const nameGiven = (message: string): string | null =>
  (fileName.exec(message) ?? givenName.exec(message))?.[1]?.replace(courtesy, '').trim() || null

const leads = marks('about sought onto own off')

/** "Make a presentation about …" leaves no doubt. Null for "Write a mail about my presentation". */
export function officeOrdered(text: string): PaperKind | null {
  const { pieces, marks, text: order } = nameless(text)
  const first = firstOf(pieces)
  const at = pieces.findIndex((piece) => is(piece, 'office'))
  const between = pieces.slice(pieces.indexOf(first!) + 1, at)
  const isIts = is(first, 'make') && between.length < 4 && !between.some((piece) => is(piece, ...leads))
  return isIts && !marks.has('app') && isToldAsOrder(order) ? paperIn(text) : null
}

const kinds: readonly [PaperKind, RegExp][] = [
  ['pdf', /pdf/i],
  ['slides', /slide|folie|diapo|deck|power|ppt|pr[äeé]s|幻灯|演示/i],
  ['sheet', /sheet|excel|xlsx|tab|work|hoja|feuille|表/i],
]
export const kindOf = (text: string): PaperKind => kinds.find(([, names]) => names.test(text))?.[0] ?? 'word'
