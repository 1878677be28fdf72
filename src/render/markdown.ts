import type { Message } from '#core/records'
import { soon } from '#core/soon'
import { html, Markup } from '#kit/markup'
import { Kept } from '#render/kept-markup'
import type { ParseOptions } from '#render/parser'
import { redactReply } from '#rules/safety/redact'
import { asSeen, textOf } from '#rules/text'

/** Each change of a chat repaints some fifty messages, so their markup is made once. */
const finished = new Kept(8_000_000)
const redacted = new Kept(4_000_000)

const renderer = soon(() => import('#render/markdown.soon'))

/**
 * The one way from a text to markup. Texts of models, pages, shared and imported chats are hostile: none of their markup
 * comes through, their links lead to the web, and pictures from unknown places wait for a press.
 */
export function fmt(text?: string | null, options: ParseOptions = {}): Markup {
  if (!text) return Markup.trusted('')
  if (!renderer.now) return asWritten(text)
  const key = `${optionsKey(options)}\n${text}`
  const known = finished.get(key)
  if (known !== undefined) return Markup.trusted(known)
  const { render, typesetLater } = renderer.now
  const markup = render(text, options, false)
  return Markup.trusted(typesetLater(markup) ? markup : finished.set(key, markup))
}

/** A text as others are given it: with all that was in view, and nothing besides. */
export function forOthers(text: string): string {
  return renderer.now?.writtenOut(text) ?? asSeen(text)
}

/** Before somebody else is given a text that may never have been on the screen. */
export const readyForOthers = (): Promise<unknown> => renderer.come()

/** After this, pictures that were chosen meanwhile are part of the markup. */
export function forgetMarkup(): void {
  finished.clear()
}

function optionsKey({ sources, pictures, outsideText, knownLinks, quotedLinks }: ParseOptions): string {
  if (!sources?.length && !pictures?.length && !knownLinks) return outsideText ? 'outside' : ''
  return JSON.stringify([
    outsideText,
    knownLinks,
    quotedLinks,
    sources?.map(({ url, title, date }) => [url, title, date]),
    pictures,
  ])
}

/** A block of an answer that is still being written. */
export function fmtPart(text: string, options: ParseOptions = {}): Markup {
  if (!renderer.now) return asWritten(text)
  const { render, typesetLater } = renderer.now
  const markup = render(text, options, true)
  typesetLater(markup)
  return Markup.trusted(markup)
}

const asWritten = (text: string) => html`<div class="plain-markup">${text}</div>`

/** What a user pastes beyond this is shown as it is: the whole way would hold up a phone for seconds. */
const longestFormatted = 12_000

export function fmtBig(message: Pick<Message, 'role' | 'content'> & Partial<Message>): Markup {
  const text = textOf(message.content)
  if (message.role === 'user' && text.length > longestFormatted) return html`<pre class="paste-view">${text}</pre>`
  const { sources, imageUrls95: pictures, outsideText, knownLinks, quotedLinks, brought } = message
  const safe = message.role === 'assistant' ? (redacted.get(text) ?? redacted.set(text, redactReply(text))) : text
  if (!brought) return fmt(safe, { sources, pictures, outsideText, knownLinks, quotedLinks })
  // Whoever has sent the chat says what was read for it, and what a link is called.
  return fmt(safe, { sources: sources?.map((one) => ({ ...one, isWritten: true })), outsideText, knownLinks: [] })
}

/** What a message shows beside its text, as a letter or its translation, hides no address either that stands in view there. */
export function fmtBeside({ outsideText, knownLinks, quotedLinks, brought }: Partial<Message>, text: string): Markup {
  return fmt(redactReply(text), { outsideText, quotedLinks, knownLinks: brought ? [] : knownLinks })
}
