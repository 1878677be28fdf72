/*
 * Draws a site's coloured letter, hidden from screen readers because it is only a decoration.
 */
import type { Site } from '#browser/workspace/state'
import { html, type Markup } from '#kit/markup'

/** The sign of a site. */
export function tile({ favLetter, favColor }: Pick<Site, 'favLetter' | 'favColor'>): Markup {
  return html`<span class="fav" style="background: ${favColor}" aria-hidden="true">${favLetter}</span>`
}
