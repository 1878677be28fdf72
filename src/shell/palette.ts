/*
 * Shows the palette and handles its keys, pointer and rows. `shown` is set only while it is open,
 * and the functions that may run late check it first. Opening, typing and late results all lead to
 * the same drawing step, which searches again, replaces the rows and marks the chosen one. A row's
 * number on the page is its index in `shown.rows`, so both must be built in the same order.
 * Listeners are attached once, to elements that stay while rows come and go.
 */
import { focusComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { allChats, areAllWhole } from '#core/whole-chats'
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { byId, isComposing, onPress } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'
import { inQuotes } from '#rules/text'
import { buildPaletteSections103, type Found, type PaletteMode } from '#shell/palette-finds'
import type { StoredFile } from '#shell/stored-files'
import { sendText } from '#turn/sending/send'

/** While the palette is open. */
interface Shown {
  mode: PaletteMode
  rows: Found[]
  /** The place of the chosen row, -1 for none. */
  selected: number
  /**
   * Comes from `raise` on opening, and closing calls it to take the layer down again.
   */
  lower(): void
}

let shown: Shown | null = null
/** As the store listed them when the palette was last opened. */
let files: StoredFile[] = []

const field = () => byId<HTMLInputElement>('paletteInput103')

export function wirePalette(): void {
  const overlay = byId('palette103')
  const results = byId('paletteResults103')
  byId('topSearchBtn103').addEventListener('click', () => openPalette103())
  byId('paletteClose').addEventListener('click', closePalette103)
  // Clicks inside the palette bubble up to here too; only one on the overlay itself closes it.
  overlay.addEventListener('click', ({ target }) => target === overlay && closePalette103())
  field().addEventListener('input', () => {
    // The rows are about to change, so the old place could point at something else.
    if (shown) shown.selected = -1
    renderPalette103()
  })
  field().addEventListener('keydown', onKey)
  // Listens on the container, since each drawing replaces the rows.
  onPress(results, { 'data-row103': (place) => paletteActivate103(Number(place)) })
  results.addEventListener('pointermove', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('[data-row103]')
    if (row) select(Number(row.dataset.row103))
  })
}

export function openPalette103(mode: PaletteMode = 'palette', query = ''): void {
  // If it is already open, its former layer is lowered before another is raised.
  closePalette103()
  byId('palette103').classList.remove('hidden')
  field().value = query
  // Set before drawing, which returns at once while `shown` is null.
  shown = { mode, rows: [], selected: -1, lower: raise(byId('palette103'), { close: closePalette103, focus: field() }) }
  renderPalette103()
  field().select()
  // The first drawing uses the files of the last opening; another follows when the new list
  // arrives.
  void guard('Listing stored files', listFiles, undefined)
  // What was said long ago is read from the disk first.
  if (!areAllWhole()) void allChats().then(renderPalette103)
}

export function closePalette103(): void {
  if (!shown) return
  const { lower } = shown
  // Cleared before `lower` runs, so a further call to close during it returns at once.
  shown = null
  byId('palette103').classList.add('hidden')
  lower()
  // On a phone that would bring up the keyboard over what has just been chosen.
  if (isDesktop19()) focusComposer()
}

async function listFiles(): Promise<void> {
  const listed = await late.fileStore20?.listAll?.()
  // Without a store or a list, the files known so far are kept.
  if (!listed) return
  files = listed
  renderPalette103()
}

function renderPalette103(): void {
  if (!shown) return
  const query = field().value.trim()
  // If the search fails there are simply no sections, and the row for sending the query remains.
  const sections = guard('Searching', () => buildPaletteSections103(query, shown!.mode, files), [])
  const message = query ? [asMessage(query)] : []
  shown.rows = [...sections.flatMap(({ found }) => found), ...message]
  // Counts on through all groups and the row for sending, in the order of `shown.rows`.
  let place = 0
  const groups = sections.map(
    ({ name, icon: drawing, found }) =>
      html`<div role="group" aria-label="${name}"><p class="section-head" aria-hidden="true">${name}</p>${found.map(
        (one) => rowOf(one, place++, icon(drawing)),
      )}</div>`,
  )
  const none = query ? `Nothing matches "${query}".` : 'Type to search chats, goals, builds, files and commands.'
  const rows = [...groups, ...message.map((one) => rowOf(one, place++, icon('send')))]
  paint(byId('paletteResults103'), [
    html`${groups.length === 0 && html`<p class="palette-none" role="status">${none}</p>`}`,
    html`${rows.length > 0 && html`<div id="paletteRows" role="listbox" aria-label="Results">${rows}</div>`}`,
  ])
  field().setAttribute('aria-expanded', String(rows.length > 0))
  // Keeps the selection when late results arrive, within the rows there are: place 4 becomes 2
  // when three remain, and -1 when none do.
  select(Math.min(shown.selected, shown.rows.length - 1))
}

/** A message of its own: what waits in the composer stays there. */
function asMessage(text: string): Found {
  return { title: `Send ${inQuotes(text)} as a message`, open: () => sendText(text), mustBeChosen: true }
}

function rowOf({ title, detail, mustBeChosen }: Found, place: number, drawing: Markup): Markup {
  return html`<button type="button" id="paletteRow${place}" class="row${mustBeChosen && ' palette-send'}" role="option" tabindex="-1" data-row103="${place}">${drawing}<span class="row-text" dir="auto">${title}</span>${detail && html`<span class="row-end">${detail}</span>`}</button>`
}

/** The focus stays in the field: this is where the arrow keys are, and what Enter opens. */
function select(place: number): void {
  // Callers must make sure that the palette is open.
  shown!.selected = place
  for (const row of byId('paletteResults103').querySelectorAll<HTMLElement>('[data-row103]')) {
    const isSelected = Number(row.dataset.row103) === place
    row.classList.toggle('selected', isSelected)
    row.setAttribute('aria-selected', String(isSelected))
  }
  if (place < 0) field().removeAttribute('aria-activedescendant')
  else field().setAttribute('aria-activedescendant', `paletteRow${place}`)
}

/** Round and round; from none, down leads to the first row and up to the last. */
export function moveSelection103(place: number, direction: 1 | -1, count: number): number {
  if (count === 0) return -1
  if (place < 0) return direction > 0 ? 0 : count - 1
  // Adding the count keeps the sum from going below zero: up from row 0 of 3 gives (0 - 1 + 3) % 3
  // = 2.
  return (place + direction + count) % count
}

const steps: Record<string, 1 | -1> = { ArrowDown: 1, ArrowUp: -1 }

/**
 * Enter with nothing chosen opens the first row, unless that is the one for sending, which must be
 * chosen on purpose.
 */
function onKey(event: KeyboardEvent): void {
  const step = steps[event.key]
  // While an input method is composing, Enter and the arrows belong to it.
  if (!shown || isComposing(event) || (!step && event.key !== 'Enter')) return
  event.preventDefault()
  if (step) {
    select(moveSelection103(shown.selected, step, shown.rows.length))
    byId('paletteResults103').querySelector('.selected')?.scrollIntoView({ block: 'nearest' })
  } else if (shown.selected >= 0 || !shown.rows[0]?.mustBeChosen) paletteActivate103(Math.max(0, shown.selected))
}

/** Closed first, so that whatever the row opens finds the page as it was. */
function paletteActivate103(place: number): void {
  // Taken before closing, which clears `shown` and the rows with it.
  const row = shown?.rows[place]
  if (!row) return
  closePalette103()
  // The async wrapper brings a thrown error and a rejected promise to `guard` alike.
  void guard('Opening what was found', async () => row.open(), undefined)
}
