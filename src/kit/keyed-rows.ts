import { type Markup, paint } from '#kit/markup'

/** A row's name in its list, and what it shows: markup with exactly one outer element. */
export type KeyedRow = readonly [key: string, markup: Markup]

interface Shown {
  markup: Markup
  element: Element
}

const lists = new WeakMap<Element, Map<string, Shown>>()

interface ListOptions {
  /** What others have put behind the rows, or between them. It isn't touched, unless `takeOver` makes it the new row. */
  isGuest?: (child: Element) => boolean
  takeOver?: (row: Element) => Element
  /** The caller brings the focus back itself, when all its work on the list is done. */
  findsFocus?: boolean
}

/**
 * Brings a list up to date. Only rows that changed are made anew: a long list can be painted at every change of one of
 * its records, and the focus, the scrolling and whatever is about to be pressed stay where they are.
 */
export function paintRows(
  list: Element,
  rows: readonly KeyedRow[],
  { isGuest = () => false, takeOver = (row) => row, findsFocus = false }: ListOptions = {},
): void {
  const before = lists.get(list) ?? new Map<string, Shown>()
  const putFocusBack = findsFocus ? () => undefined : keepFocus(list, before)
  const changed = rows.filter(([key, markup]) => before.get(key)?.markup.text !== markup.text)
  const holder = document.createElement('template')
  paint(
    holder,
    changed.map(([, markup]) => markup),
  )
  const made = new Map(changed.map(([key], place) => [key, takeOver(holder.content.children[place]!)]))
  const now = new Map(
    rows.map(([key, markup]) => [key, { markup, element: made.get(key) ?? before.get(key)!.element }] as const),
  )
  const staying = new Set(Array.from(now.values(), ({ element }) => element))
  for (const child of Array.from(list.children)) if (!staying.has(child) && !isGuest(child)) child.remove()
  const children = Array.from(list.children)
  const last = children.findLastIndex((child) => staying.has(child))
  // What stands between two rows stays there, and new rows come before what stands behind them all.
  const between = new Set(children.slice(0, last + 1).filter((child) => !staying.has(child)))
  const after = (child: Element | null) => {
    let next = child
    while (next && between.has(next)) next = next.nextElementSibling
    return next
  }
  let next = after(list.firstElementChild)
  for (const element of staying) {
    if (element === next) next = after(next.nextElementSibling)
    else list.insertBefore(element, next)
  }
  lists.set(list, now)
  putFocusBack(now)
}

/** The same control of the same row; when the row is gone, of the one that has taken its place. */
function keepFocus(list: Element, before: ReadonlyMap<string, Shown>): (now: ReadonlyMap<string, Shown>) => void {
  const active = document.activeElement
  const rows = active && list.contains(active) ? Array.from(before) : []
  const place = rows.findIndex(([, { element }]) => element.contains(active))
  return (now) => {
    if (place < 0 || document.activeElement === active) return
    const row = now.get(rows[place]![0]) ?? Array.from(now.values())[Math.min(place, now.size - 1)]
    const controls = Array.from(row?.element.querySelectorAll('button') ?? [])
    const same = controls.find(({ className }) => className === active?.className) ?? controls[0]
    same?.focus({ preventScroll: true })
  }
}
