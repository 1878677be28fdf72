import { byId } from '#kit/page'
import { withoutAccents } from '#rules/text'

/** Each narrows its list to the rows that have the words. */
export function filterSettingsHome189(query: string): void {
  filter('settingsHomeFilter189', query)
}

export function filterSettingsDesktop189(query: string): void {
  filter('settingsDesktopFilter189', query)
}

const lists: Record<string, string> = { settingsHomeFilter189: 'settingsList', settingsDesktopFilter189: 'settingsNav' }

function filter(field: string, query: string): void {
  byId<HTMLInputElement>(field).value = query
  const isAll = !query.trim()
  // What stands elsewhere is only here to be found.
  for (const row of rowsOf(byId(lists[field]!))) {
    row.hidden = isAll ? row.dataset.away !== undefined : !has(row, query)
  }
}

/** On a desk the search leads to "General", which then shows which of its rows was meant. */
export function markFound(screen: HTMLElement): void {
  const query = byId<HTMLInputElement>('settingsDesktopFilter189').value
  const found = query.trim() ? rowsOf(screen).filter((row) => has(row, query)) : []
  for (const row of rowsOf(screen)) row.classList.toggle('found', found.includes(row))
  found[0]?.scrollIntoView({ block: 'center' })
}

/** For Escape: true when there was a search, which is then over. */
export function endSearch(): boolean {
  const field = document.activeElement as HTMLInputElement | null
  if (!field?.value || !Object.hasOwn(lists, field.id)) return false
  filter(field.id, '')
  return true
}

function has(row: HTMLElement, query: string): boolean {
  const words = fold(`${row.textContent} ${row.dataset.words ?? ''}`)
  return fold(query)
    .split(/\s+/)
    .every((word) => words.includes(word))
}

/** Enter opens the row of that name, or else the first that is left. */
export function wireSearch(field: HTMLInputElement): void {
  field.addEventListener('input', () => filter(field.id, field.value))
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing || !field.value) return
    const left = rowsOf(byId(lists[field.id]!)).filter(({ hidden }) => !hidden)
    const isCalledSo = (row: HTMLElement) => fold(row.textContent).startsWith(fold(field.value))
    const row = left.find(isCalledSo) ?? left[0]
    row?.click()
  })
}

function rowsOf(list: HTMLElement): HTMLElement[] {
  return Array.from(list.querySelectorAll<HTMLElement>('.row'))
}

const fold = (text: string) => withoutAccents(text).toLowerCase().trim()
