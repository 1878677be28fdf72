import { type KeyedRow, paintRows } from '#kit/keyed-rows'
import { html } from '#kit/markup'

/** So few that they answer a key at once; what else the window has room for follows with the next frames. */
const atOnce = 12
const more = 24

/** Made only when it is built. */
export type LazyRow = () => KeyedRow

const lists = new WeakMap<Element, { rows: readonly LazyRow[]; count: number; of: string }>()
const end: KeyedRow = ['end of what is built', html`<div class="more-follows"></div>`]

/**
 * Like `paintRows`, for a list that may be hundreds of rows long: the others follow when the reader comes near them.
 * With something else to show, as for another search, it begins anew.
 */
export function paintLongList(list: Element, rows: readonly LazyRow[], of = ''): void {
  const before = lists.get(list)
  // So does a list that was short for a while.
  const count = Math.max(atOnce, before?.of === of ? Math.min(before.count, rows.length) : 0)
  lists.set(list, { rows, count, of })
  const isCut = rows.length > count && typeof IntersectionObserver !== 'undefined'
  const built = (isCut ? rows.slice(0, count) : rows).map((row) => row())
  paintRows(list, isCut ? [...built, end] : built)
  if (!isCut) return
  watch ??= new IntersectionObserver(showMore)
  watch.observe(list.lastElementChild!)
}

let watch: IntersectionObserver | undefined

function showMore(entries: IntersectionObserverEntry[]): void {
  for (const { isIntersecting, target } of entries) {
    const list = target.parentElement
    const shown = list && lists.get(list)
    if (!isIntersecting || !shown) continue
    shown.count += more
    // Where the end is still in view afterwards, only a new look tells so.
    watch?.unobserve(target)
    paintLongList(list, shown.rows, shown.of)
  }
}
