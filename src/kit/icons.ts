import { html, type Markup } from '#kit/markup'
import type icons from './icons.json'

/** What an icon stands for; `icons.json` says how lucide calls its drawing. */
export type IconName = keyof typeof icons

/**
 * The drawings stand in the page once, so a row full of icons stays short. They are hidden from assistive technology:
 * a button without a text needs an `aria-label`.
 */
export function icon(name: IconName): Markup {
  return html`<svg class="icon" aria-hidden="true"><use href="#icon-${name}"></use></svg>`
}
