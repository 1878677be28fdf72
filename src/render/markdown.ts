import type { Message } from '#core/records'
import { html, Markup } from '#kit/markup'
import { callouts68, extractFootnotes68, footnoteRefs68, linkCards68, underline68 } from '#render/finish'
import { Kept } from '#render/kept'
import { extractMath68, prettyMath, restoreMath68 } from '#render/maths'
import { typesetLater } from '#render/maths-later'
import { type ParseOptions, parseLine, parseMarkdown } from '#render/parser'
import { plainMarkup } from '#render/plain'
import { sanitiseMarkup } from '#render/sanitise'
import { boldGuard63, csvToTable68, normalizeBr63, repairTables63 } from '#render/text-repairs'
import { redactReply } from '#rules/safety/redact'
import { textOf } from '#rules/text'

/** Each change of a chat repaints some fifty messages, so their markup is made once. */
const finished = new Kept(8_000_000)
const redacted = new Kept(4_000_000)

/**
 * The one way from a text to markup. Texts of models, pages, shared and imported chats are hostile: none of their markup
 * comes through, their links lead to the web, and pictures from unknown places wait for a press.
 */
export function fmt(text?: string | null, options: ParseOptions = {}): Markup {
  if (!text) return Markup.trusted('')
  const key = `${optionsKey(options)}\n${text}`
  const known = finished.get(key)
  if (known !== undefined) return Markup.trusted(known)
  const markup = render(text, options)
  return Markup.trusted(typesetLater(markup) ? markup : finished.set(key, markup))
}

/** After this, pictures that were chosen meanwhile are part of the markup. */
export function forgetMarkup(): void {
  finished.clear()
}

function optionsKey({ sources, pictures, outsideText }: ParseOptions): string {
  if (!sources?.length && !pictures?.length) return outsideText ? 'outside' : ''
  return JSON.stringify([outsideText, sources?.map(({ url, title, date }) => [url, title, date]), pictures])
}

/** A block of an answer that is still being written. How much of the whole is bold can't be said yet. */
export function fmtPart(text: string): Markup {
  const steps = repairs.filter((repair) => repair !== boldGuard63)
  const markup = render(text, {}, steps)
  typesetLater(markup)
  return Markup.trusted(markup)
}

const repairs = [normalizeBr63, repairTables63, boldGuard63, csvToTable68]

function render(written: string, options: ParseOptions, steps: typeof repairs = repairs): string {
  const repaired = steps.reduce((text, repair) => repair(text), written.replace(/[\uFDD0-\uFDD2]/g, ''))
  const { text: body, notes } = extractFootnotes68(repaired)
  const { text, spans } = extractMath68(body)
  const finish = (markup: string, showNote?: (note: string) => string) => {
    const safe = sanitiseMarkup(footnoteRefs68(underline68(callouts68(markup)), notes, showNote))
    return linkCards68(restoreMath68(safe, spans), options.sources).trimEnd()
  }
  try {
    return finish(parseMarkdown(prettyMath(text), options), (note) => parseLine(note, options))
  } catch {
    // Nested deeper than the parser can go. The user still sees the text.
    return `<div class="plain-markup">${finish(plainMarkup(text))}</div>`
  }
}

/** What a user pastes beyond this is shown as it is: the whole way would hold up a phone for seconds. */
const longestFormatted = 12_000

export function fmtBig(message: Pick<Message, 'role' | 'content'> & Partial<Message>): Markup {
  const text = textOf(message.content)
  if (message.role === 'user' && text.length > longestFormatted) return html`<pre class="paste-view">${text}</pre>`
  const { sources, imageUrls95: pictures, outsideText } = message
  const safe = message.role === 'assistant' ? (redacted.get(text) ?? redacted.set(text, redactReply(text))) : text
  return fmt(safe, { sources, pictures, outsideText })
}
