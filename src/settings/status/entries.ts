import './status.late.css'
import { html, type Markup } from '#kit/markup'

interface Entry {
  /** The same as long as it is there, so that what is pressed or selected stays. */
  key: string
  title: string
  /** Line by line; what is empty is left out. */
  lines?: readonly (string | undefined | false)[]
  buttons?: readonly Markup[]
  /** Pressing the text runs `presses[press]` with `id`. */
  press?: string
  id?: string
}

/** Something that was done, runs or waits, with what can be done about it below or beside its text. */
export function entryRow({ key, title, lines = [], buttons = [], press, id }: Entry): Markup {
  const small = lines.filter(Boolean).map((line) => html` <small dir="auto">${line}</small>`)
  const text = html`<span class="row-text" dir="auto">${title}${small}</span>`
  if (press) {
    return html`<button type="button" class="row" data-key="${key}" data-press="${press}" data-id="${id}">${text}</button>`
  }
  return html`<div class="row status-entry" data-key="${key}">${text} ${buttons.length > 0 && html`<span class="status-buttons">${buttons}</span>`}</div>`
}

export function entryButton(name: string, press: string, id: string, look = ''): Markup {
  return html`<button type="button" class="button ${look}" data-press="${press}" data-id="${id}">${name}</button>`
}

export function emptyLine(text: string): Markup {
  return html`<p class="setting-note">${text}</p>`
}

/** In the form of the device. */
export function dateAndTime(at: number): string {
  return Number.isNaN(new Date(at).getTime()) ? '' : dateForm.format(at)
}

const dateForm = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })
