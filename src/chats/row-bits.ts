import { html, type Markup } from '#kit/markup'

export function badge(text: string): Markup {
  return html`<span class="badge">${text}</span>`
}

export function count(number: number, word: string): string {
  return `${number} ${word}${number === 1 ? '' : 's'}`
}

/** A button that says how it went, and then is itself again. */
export function sayFor(button: HTMLElement, words: string, time: number): void {
  const usual = button.dataset.usual ?? button.textContent ?? ''
  button.dataset.usual = usual
  button.textContent = words
  setTimeout(() => {
    if (button.textContent === words) button.textContent = usual
  }, time)
}
