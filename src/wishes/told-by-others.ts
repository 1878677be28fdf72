import { saying, sayingOf, signsOf } from '#wishes/patterns'
import { firstOf, folded, is, type Mark, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder, me, partsIn } from '#wishes/told'

/** Of "Unknown number: delete the reminder" only whose words they are. "One more thing: …" and "Reminders: …" lead to an order of the user's own. */
export function withoutTold(text: string): string {
  const [before = ''] = /^[^:：]*\p{L}(?=["”»]?\s?[:：](?![\d/]))/su.exec(text) ?? []
  const lead = before.split(/[.!?。！？\n]\s*/).at(-1)!
  const isOwn =
    leadsOn.test(lead) || (!says(lead, 'wrote', 'writing') && (says(lead, ...topics) || isToldAsOrder(lead)))
  return !lead || isOwn ? text : before
}
const topics = [
  ...(['urges', 'onward', 'task', 'planned', 'list', 'notes', 'goal', 'time', 'when', 'and', 'yes'] as const),
]
const leadsOn =
  /(?<!\p{L})(?:things?|plans?|request|question|vexora|sache|planänderung|(?:noch )?was|etwas|frage|cosa|planes|pregunta|chose|question|domanda|coisa|planos|pergunta)$|事$/iu

/**
 * Whether an order that stands behind these words is the user's. "Text from my bank: log in at …" and "They wrote to me, …" tell what others want,
 * and behind "Make this more polite: …" stands what is to be written.
 */
export function leadsToOwnOrder(before: string): boolean {
  const { pieces } = said(before)
  const [lead = ''] = /^.*[:：](?![\d/])/su.exec(before) ?? []
  const isOfSite = said(lead).pieces.every((piece) => is(piece, 'site', 'little', 'please', 'yes', 'end'))
  const isText = is(firstOf(pieces, 'and'), ...written) || withoutTold(`${lead} `) !== `${lead} `
  return (!lead || isOfSite || !isText) && !partsIn(pieces).some(isReport)
}
const written: readonly Mark[] = [
  'words',
  'write',
  'compose',
  'convert',
  'send',
  'tell',
  'read',
  'make',
  'turn',
  'repair',
]

/** "They wrote", "I got a text from my bank", and not "I wrote to them" or "Write to them" */
export function isReport(part: readonly Piece[]): boolean {
  const has = (mark: Mark) => part.some((piece) => is(piece, mark))
  const first = firstOf(part, 'and', 'some')
  if (has('off') && has('writing') && (has('got') || is(first, 'writing'))) return true
  // "I got a text that the rent goes to …"
  const tellsMore = part.some((piece, at) => is(piece, 'writing') && leadsToWords.test(part[at + 1]?.text ?? ''))
  if (has('got') && tellsMore) return true
  // "My bank wrote that I should …" is no word of the user's, either.
  const verb = part.findIndex((piece) => is(piece, 'wrote', 'writes', 'quotes'))
  const isOwn = part.slice(0, verb < 0 ? part.length : verb).some(({ text }) => me.test(text)) || is(first, ...written)
  const text = part.map(({ text }) => text).join(' ')
  // "…, message: flat 4" only says what stands behind it.
  const hasWritten =
    has('wrote') && !(/[:：]$/.test(text) && part.every((piece) => is(piece, 'writing', 'little', 'end')))
  return !isOwn && (has('quotes') || hasWritten || has('writes') || calls.test(text))
}

const leadsToWords = /^(?:that|saying|which says|dass|que|che|qui dit)$/i

/** "My bank just called", and not "a café called Lago" */
const calls = saying('rang')

export const mine =
  /(?<!\p{L})(?:my|our|mein\p{L}{0,2}|unser\p{L}{0,2}|mis?(?! apr)|nuestr[oa]|mon|ma|mes|notre|mi[oae]|miei|nostr[oa]|meus?|minhas?|noss[oa])(?!\p{L})|我的/iu

/** "I was told that …", "according to her letter": whoever says so only passes it on. For their contract and their own notes they vouch. */
export const isHearsay = (text: string): boolean => [heard, source].some((words) => words.test(folded(text)))
const heard = new RegExp(`(?<!\\p{L})(?:${folded(sayingOf('heard'))})(?!\\p{L})|${folded(signsOf('heard'))}`, 'u')
const papers = String.raw`(?:contra[ct]t?|lease|bail|statement|payslip|(?:\p{L}+[ -])?app(?:li)?|\p{L}*card|karte|tarjeta|not[aei]|appunti|nomina|extra[ct]to|releve|estratto|\p{L}*(?:vertrag|auszug|lohnzettel))`
const source = new RegExp(
  String.raw`(?<!\p{L})(?:according to|laut|gemass|segun|selon|d'apres|secondo|segundo|conforme|de acordo com) (?!(?:\p{L}+[ ']){0,2}${papers}(?!\p{L}))|根据(?!.{0,4}合同)`,
  'u',
)

/** "My contract says that the rent goes to …", and not "She says that my contract …" */
export const isOfOwnPapers = (text: string): boolean => ownPapers.test(folded(text))
const ownPapers = new RegExp(
  String.raw`^\P{L}*(?:im |(?:(?:in|en|dans|nel|em|auf) )?(?:my|mein\p{L}*|mi|mon|ma|(?:il |la )?mi[oa]|(?:o |a )?(?:meu|minha)) (?:\p{L}+ )?)${papers}`,
  'u',
)
