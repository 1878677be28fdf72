import { firstOf, is, type Mark, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder, partsIn } from '#wishes/told'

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
  const isOwn = part.some(({ text }) => /^(?:i|ich|je|io|eu|我)$/i.test(text)) || is(first, ...written)
  const text = part.map(({ text }) => text).join(' ')
  // "…, message: flat 4" only says what stands behind it.
  const hasWritten =
    has('wrote') && !(/[:：]$/.test(text) && part.every((piece) => is(piece, 'writing', 'little', 'end')))
  return !isOwn && (has('quotes') || hasWritten || has('writes') || calls.test(text))
}

/** "My bank just called", and not "a café called Lago" */
const calls =
  /(?<!\p{L})(?:(?:called|rang)(?= (?:me|us|and|to)(?!\p{L})|$)|phoned|angerufen|rief|(?:han? llama|ha telefona|ha chiama)[dt]o|llamó|a (?:appel|téléphon)é|ligou)(?!\p{L})|打电话/iu
