import { type KeyedRow, paintRows } from '#kit/keyed-rows'
import { html } from '#kit/markup'

/** So few that they answer a key at once; what else the window has room for follows with the next frames. */
const atOnce = 8
const more = 24

/** Gone through no further than they are built. */
export type LongRows = () => Iterable<KeyedRow>

const lists = new WeakMap<Element, { rows: LongRows; count: number; of: string }>()
const end: KeyedRow = ['end of what is built', html`<div class="more-follows"></div>`]

/**
 * Like `paintRows`, for a list that may be hundreds of rows long: the others follow when the reader comes near them.
 * With something else to show, as for another search, it begins anew.
 */
export function paintLongList(list: Element, rows: LongRows, of = ''): void {
  const before = lists.get(list)
  const isCutting = typeof IntersectionObserver !== 'undefined'
  const most = isCutting ? Math.max(atOnce, before?.of === of ? before.count : 0) : Number.POSITIVE_INFINITY
  const built: KeyedRow[] = []
  for (const row of rows()) if (built.push(row) > most) break
  const isCut = built.length > most
  if (isCut) built[most] = end
  // So a list that was short for a while begins anew too.
  lists.set(list, { rows, count: isCut ? most : built.length, of })
  paintRows(list, built)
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
