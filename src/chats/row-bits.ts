/*
 * Small pieces for rows: a badge with an optional icon, and a number with its word, as "1 chat" or
 * "2 chats".
 */
import { type IconName, icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'

export function badge(text: string, drawing?: IconName): Markup {
  return html`<span class="badge">${drawing && icon(drawing)} ${text}</span>`
}

export function counted(number: number, word: string): string {
  return `${number} ${word}${number === 1 ? '' : 's'}`
}
