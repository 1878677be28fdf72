import type { Source } from '#chats/messages/message-fields'
import { html, Markup } from '#kit/markup'
import { inTextOnly } from '#render/outside-code'

// What a row puts into a finished text. The text comes from `fmt` and the pieces from `html`, so the whole stays safe.

/** Formulas are made of spans. */
const outside = ['pre', 'code', 'a', 'button', 'span']

/** Each "[n]" that names a source becomes a button, which keeps the full stop behind it on its line. */
export function withCitations(body: Markup, sources: readonly Source[]): Markup {
  const marked = inTextOnly(
    body.text,
    (text) =>
      text.replace(/(\[(\d{1,2})\])([.,;:!?)。，]*)/g, (whole, mark: string, digits: string, behind: string) => {
        const source = sources[Number(digits) - 1]
        if (!source) return whole
        const label = `Source ${Number(digits)}: ${source.title || source.url}`
        const button = html`<button type="button" class="citation" data-cite="${Number(digits)}" aria-label="${label}">${mark}</button>`
        return behind ? html`<span class="held">${button}${behind}</span>`.text : button.text
      }),
    outside,
  )
  return Markup.trusted(marked)
}

/** Puts the card of an archive where the text names it. Null when it doesn't. */
export function withArchive(body: Markup, card: Markup): Markup | null {
  const whole = body.text.replace(/<p>\s*\[\[ZIP\]\]\s*<\/p>/g, () => card.text)
  const placed = inTextOnly(whole, (text) => text.replaceAll('[[ZIP]]', () => card.text), outside)
  return placed === body.text ? null : Markup.trusted(placed)
}
