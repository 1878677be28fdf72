import type { Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { fmtBeside } from '#render/markdown'
import { withoutStrokes } from '#rules/language/literal'

/** What the app itself says of an answer. */
export const cardBeside = (text: string, message: Partial<Message>): Markup =>
  html`<div class="card by-record" role="note">${icon('info')}<div class="reading" dir="auto">${fmtBeside(message, text)}</div></div>`

/** Whose words it tells, as quiet as the sources of an answer from the web. Who else had a say before it is told more quietly yet. */
export function lineOfSource({ whence, hadRead }: Pick<Message, 'whence' | 'hadRead'>): Markup | null {
  if (whence) return html`<p class="card-note whence" dir="auto">${icon('quote')} ${withoutStrokes(whence)}</p>`
  const line = withoutStrokes(hadRead?.line ?? '')
  // Whoever taps a long or folded one sees all of it.
  const named = `card-note had-read${hadRead?.isAsBefore ? ' as-before' : ''}`
  return line ? html`<p class="${named}" dir="auto" tabindex="0">${icon('people')} ${line}</p>` : null
}
