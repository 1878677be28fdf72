import { html, type Markup } from '#kit/markup'

export function badge(text: string): Markup {
  return html`<span class="badge">${text}</span>`
}

export function count(number: number, word: string): string {
  return `${number} ${word}${number === 1 ? '' : 's'}`
}
