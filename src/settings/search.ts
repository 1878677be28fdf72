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
  const wanted = fold(query).split(/\s+/).filter(Boolean)
  for (const row of rowsOf(field)) {
    const words = fold(`${row.textContent} ${row.dataset.words}`)
    row.hidden = !wanted.every((word) => words.includes(word))
  }
}

/** Enter opens the first row that is left. */
export function wireSearch(field: HTMLInputElement): void {
  field.addEventListener('input', () => filter(field.id, field.value))
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && !event.isComposing && field.value)
      rowsOf(field.id)
        .find(({ hidden }) => !hidden)
        ?.click()
  })
}

function rowsOf(field: string): HTMLElement[] {
  return Array.from(byId(lists[field]!).querySelectorAll<HTMLElement>('.row'))
}

const fold = (text: string) => withoutAccents(text).toLowerCase().trim()
