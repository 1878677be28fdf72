import type { Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { fmtBeside } from '#render/markdown'
import { withoutStrokes } from '#rules/language/literal'

/** What the app itself says of an answer. */
export const cardBeside = (text: string, message: Partial<Message>): Markup =>
  html`<div class="card by-record" role="note">${icon('info')}<div class="reading" dir="auto">${fmtBeside(message, text)}</div></div>`

/** Whose words it tells, as quiet as the sources of an answer from the web. */
export const lineOfSource = (text: string): Markup =>
  html`<p class="card-note whence" dir="auto">${icon('quote')} ${withoutStrokes(text)}</p>`
