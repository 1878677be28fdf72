/*
 * Offers places to go under the address field and turns a row or the typed text into one navigate
 * command. Focus and typing both rebuild the list from the history and from what the text could
 * mean. Each row carries its target in data-lv-url, which Enter and a press read alike. The
 * highlighted place is a plain index into the rows, so it has to start over whenever they are
 * painted anew.
 */
import { historySearch107, lvHistoryLoad13 } from '#browser/history'
import { limitsNow, searchName } from '#browser/live/budget'
import { lv102 } from '#browser/live/record'
import { command } from '#browser/workspace/send'
import { type IconName, icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { isComposing } from '#kit/page'
import { lvNormUrl102 } from '#rules/pages/browser-address'

const most = { recent: 5, found: 4 }

/** The address field: what was visited and what is meant, to be chosen with the arrows or a press. */
export function wireAddress(field: HTMLInputElement, list: HTMLElement): void {
  // Minus one means that no row is chosen: Enter then takes what was typed.
  let chosen = -1
  const rows = () => Array.from(list.querySelectorAll<HTMLElement>('.bw-sug-row'))
  const hide = () => {
    list.classList.add('hidden')
    field.setAttribute('aria-expanded', 'false')
    field.removeAttribute('aria-activedescendant')
  }
  const suggest = () => {
    chosen = -1
    const content = lvSuggestions13(field.value.trim())
    paint(list, content)
    list.classList.toggle('hidden', content.length === 0)
    field.setAttribute('aria-expanded', String(content.length > 0))
    field.removeAttribute('aria-activedescendant')
  }
  const go = (url: string) => {
    hide()
    command('navigate', { url })
  }

  // Null leaves the general placeholder as it is, while an empty name means that no search is
  // offered.
  const nameSearch = () => {
    const name = searchName()
    if (name !== null) field.placeholder = name ? `Search ${name} or type a URL` : 'Type a URL'
  }
  void limitsNow().then(nameSearch)

  field.addEventListener('focus', () => {
    field.select()
    suggest()
  })
  field.addEventListener('input', suggest)
  field.addEventListener('blur', () => {
    hide()
    // Only an emptied field gets the page's address back; half-typed text stays.
    field.value ||= lv102.url
  })
  field.addEventListener('keydown', (event) => {
    if (isComposing(event)) return
    const { key } = event
    if (key === 'Enter') {
      event.preventDefault()
      const url = rows()[chosen]?.dataset.lvUrl ?? field.value.trim()
      if (url) go(url)
    } else if (key === 'Escape') {
      event.stopPropagation()
      // First the list goes, then what was typed.
      if (!list.classList.contains('hidden')) return hide()
      field.value = lv102.url
      field.select()
    } else if (key === 'ArrowDown' || key === 'ArrowUp') {
      const all = rows()
      if (all.length === 0) return
      event.preventDefault()
      // The length keeps the sum from going below zero. With three rows and none chosen, Down
      // gives (-1 + 1 + 3) % 3 = 0 and Up gives (-1 - 1 + 3 + 1) % 3 = 2, the last one. The extra
      // 1 is for that first Up alone: without it the row before the last would be chosen.
      chosen =
        (chosen + (key === 'ArrowDown' ? 1 : -1) + all.length + Number(chosen < 0 && key === 'ArrowUp')) % all.length
      for (const [place, row] of all.entries()) row.setAttribute('aria-selected', String(place === chosen))
      field.setAttribute('aria-activedescendant', all[chosen]!.id)
      all[chosen]!.scrollIntoView({ block: 'nearest' })
    }
  })
  // The field keeps the focus until the row is chosen: without it the list would be gone.
  list.addEventListener('pointerdown', (event) => event.preventDefault())
  list.addEventListener('mousedown', (event) => event.preventDefault())
  list.addEventListener('click', (event) => {
    const row = (event.target as Element).closest<HTMLElement>('.bw-sug-row')
    if (row) go(row.dataset.lvUrl!)
  })
}

function lvSuggestions13(typed: string): Markup[] {
  const visits = lvHistoryLoad13()
  // On focus the field still holds the page's own address. That counts as nothing typed, so the
  // recent sites show.
  const query = typed === lv102.url ? '' : typed
  if (!query) {
    const recent = visits.filter(({ url }) => url !== lv102.url).slice(0, most.recent)
    const rows = recent.map(({ url, host }, place) =>
      row(place, 'reminder', host, url.replace(/^https?:\/\//, '').slice(0, 40), url),
    )
    return rows.length > 0 ? [html`<div class="bw-sug-head" role="presentation">Recent</div>`, ...rows] : []
  }
  const address = lvNormUrl102(query)
  const search = searchName()
  // A search engine without a known name (null) still gets its row. An empty name gives none, and
  // the list then holds only what the history has.
  const own = address
    ? row(0, 'web', address, 'Go to this address', address)
    : search !== '' && row(0, 'search', `Search for "${query}"`, search ?? '', query)
  const found = historySearch107(visits, query).slice(0, most.found)
  return [
    ...(own ? [own] : []),
    ...found.map(({ url, host }, place) =>
      row(place + 1, 'reminder', host, url.replace(/^https?:\/\//, '').slice(0, 40), url),
    ),
  ]
}

/**
 * The id is what aria-activedescendant points to, so a place may occur once in a list.
 */
function row(place: number, name: IconName, text: string, about: string, url: string): Markup {
  return html`<div id="bwSug${place}" class="row bw-sug-row" role="option" aria-selected="false" data-lv-url="${url}">${icon(name)}<span class="row-text">${text}${about && html`<small class="bw-sug-sub">${about}</small>`}</span></div>`
}
