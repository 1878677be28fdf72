import './records.late.css'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { type RequiredOptions, validateRequired177 } from '#kit/required-fields'
import type { Options } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { holdsWords, type SearchWord, searchForm, searchWords } from '#rules/language/words'

/** What all screens of records are drawn with: the search, as many rows as one reads, and a word where there are none. */

export interface Search {
  /** Empty while nothing is searched for. */
  query: string
  holds(text: string): boolean
}

/** What a screen of records is searched for. */
export interface ListSearch extends Search {
  /** The same for a text whose `searchForm` is known already. */
  finds(form: string): boolean
  /** Without a text, for nothing. */
  set(text?: string): void
}

export function listSearch(): ListSearch {
  let words: SearchWord[] = []
  const search: ListSearch = {
    query: '',
    holds: (text) => words.length === 0 || holdsWords(searchForm(text), words),
    finds: (form) => words.length === 0 || holdsWords(form, words),
    set(text = '') {
      search.query = text
      words = searchWords(text)
      startAnew()
    },
  }
  return search
}

export function listTop(field: { id: string; query: string; label: string; placeholder: string }): Markup {
  return html`<label class="search-field">${icon('search')}<input type="search" id="${field.id}" name="search" value="${field.query}" placeholder="${field.placeholder}" aria-label="${field.label}" autocomplete="off" dir="auto" /></label>`
}

const atOnce = 30
let shown = atOnce

/** A list may hold thousands: the next ones are drawn when they are asked for, so that the screen opens at once. */
export function firstOf<T extends object>(
  records: readonly T[],
  row: (record: T) => Markup,
  open?: string | null,
): Markup[] {
  // The one that was opened from elsewhere is there, however far down it stands.
  const opened = open ? records.findIndex((record) => 'id' in record && record.id === open) : -1
  const drawn = Math.max(shown, opened + 1)
  const rows = records.slice(0, drawn).map(row)
  const left = records.length - drawn
  if (left <= 0) return rows
  const next = Math.min(left, atOnce)
  return [
    ...rows,
    html`<button type="button" class="row more-records" data-key="more" data-press="more">Show ${next} more of ${left}</button>`,
  ]
}

export function showMore(): void {
  shown += atOnce
}

/** Whoever comes back, or searches for something else, begins at the top. */
export function startAnew(): void {
  shown = atOnce
}

export function emptyLine(text: string): Markup {
  return html`<p class="empty" data-key="empty">${text}</p>`
}

const dayForm = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })
const timeForm = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

/** In the form of the device; empty for a time that nobody knows. */
export function dayWord(at: number | null | undefined): string {
  return at && !Number.isNaN(new Date(at).getTime()) ? dayForm.format(at) : ''
}

export function timeWord(at: number | null | undefined): string {
  return at && !Number.isNaN(new Date(at).getTime()) ? timeForm.format(at) : ''
}

/** What is known of a record, as one small line. */
export function line(...parts: (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ')
}

export function recordButton(label: string, press: string, id: string, look = ''): Markup {
  return html`<button type="button" class="button ${look}" data-press="${press}" data-id="${id}">${label}</button>`
}

/** One line to write and what it is for: a short form that belongs to a record. */
export function lineForm(form: {
  submit: string
  id: string
  label: string
  button: string
  value?: string
  type?: 'text' | 'date'
  most?: number
  /** The id of the field. */
  field?: string
  /** A value that is there hides what the field is for. */
  showsLabel?: boolean
}): Markup {
  const { submit, id, label, button, value = '', type = 'text', most = 120, field, showsLabel } = form
  return html`<form class="key-field" data-key="${submit}" data-submit="${submit}" data-id="${id}">
    ${showsLabel && html`<label class="setting-note" for="${field ?? null}">${label}</label>`}
    <input class="input" id="${field ?? null}" name="text" type="${type}" value="${value}" maxlength="${most}" placeholder="${label}" aria-label="${label}" autocomplete="off" dir="auto" />
    <button class="button">${button}</button>
  </form>`
}

/** For a new record, which needs a name: what `takeName` says below the field stays there until one is given. */
export function nameForm(form: Parameters<typeof lineForm>[0] & { field: string }): Markup {
  return html`<div data-key="${form.submit} ${form.id}" data-own>${lineForm(form)}</div>`
}

/** What was written into such a form. Empty, the field says what it needs. */
export function takeName(form: HTMLElement, asked: RequiredOptions): string {
  const field = form.querySelector<HTMLInputElement>('[name="text"]')
  const typed = validateRequired177(field, { ...asked, notify: notify20 })
  return typed.ok ? typed.value : ''
}

/** One of several, in a form. */
export function selectField(name: string, label: string, options: Options, chosen: string, id?: string): Markup {
  const choices = options.map(
    ([value, text]) => html`<option value="${value}" ${value === chosen && html`selected`}>${text}</option>`,
  )
  return html`<select class="input" name="${name}" aria-label="${label}" data-id="${id ?? null}">${choices}</select>`
}

/** What was written into such a form. */
export function takeLine(form: HTMLElement, name = 'text'): string {
  return String(new FormData(form as HTMLFormElement).get(name) ?? '').trim()
}

/** The line that is being put right. */
let fixed: string | null = null

/** Once more, and it stays as it is. */
export function openLine(ids: string): void {
  fixed = fixed === ids ? null : ids
  setTimeout(() => document.querySelector<HTMLElement>('.record-log form input')?.focus())
}

/** Dated lines, the latest first, each with its own way out. A slip is put right where it stands. */
export function logOf(
  entries: readonly { id: string; at: number; text: string }[],
  { fix, remove }: { fix: string; remove: string },
  id: string,
): Markup | null {
  if (entries.length === 0) return null
  const lines = entries
    .slice(-10)
    .toReversed()
    .map((entry) => {
      const ids = `${id} ${entry.id}`
      const form = { submit: fix, id: ids, label: 'What it should say', button: 'Save', value: entry.text, most: 2000 }
      if (fixed === ids) return html`<li data-key="fix ${entry.id}">${lineForm(form)}</li>`
      return html`<li data-key="${entry.id}"><span dir="auto"><small>${dayWord(entry.at)}</small> ${entry.text}</span><button type="button" class="icon-button" data-press="openLine" data-id="${ids}" title="Correct" aria-label="Correct this line">${icon('edit')}</button><button type="button" class="icon-button" data-press="${remove}" data-id="${ids}" title="Delete" aria-label="Delete this line">✕</button></li>`
    })
  return html`<ul class="record-log">${lines}</ul>`
}

/** Puts right what such a form belongs to, and closes it. `fix` says whether there was anything to change. */
export const lineFixed =
  (list: Parameters<typeof change>[0], fix: (id: string, entryId: string, text: string) => boolean) =>
  (ids: string, form: HTMLElement): void => {
    const [id = '', entryId = ''] = ids.split(' ')
    let isFixed = false
    const tell = () => (isFixed ? 'Line corrected' : '')
    change(list, tell, () => {
      isFixed = fix(id, entryId, takeLine(form))
    })
    fixed = null
  }
