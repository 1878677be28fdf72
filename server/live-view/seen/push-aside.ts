/** In pixels of the window. */
export interface Aside {
  left: number
  right: number
  top: number
  bottom: number
  /** How far it has been pushed, and how far that can go on. */
  at: number
  most: number
}

/**
 * Runs apart: a row of things that one pushes aside, of which some are out of view. It is the first, second or third of those between `from` and `to`. Where
 * one chooses by pushing, the one in the middle is meant: that is left alone.
 */
export function pushAside(
  _control: unknown,
  [place, from, to, at]: readonly [place: number, from: number, to: number, at: number | null],
): Aside | null {
  const least = { beyond: 40, width: 120, height: 30 }
  const isRow = (one: Element) => {
    if (one.scrollWidth < one.clientWidth + least.beyond || one.clientWidth < least.width) return false
    const { top, height } = one.getBoundingClientRect()
    if (height < least.height || top < from || top + height > to) return false
    const first = one.firstElementChild
    return (
      /auto|scroll/.test(getComputedStyle(one).overflowX) &&
      first !== null &&
      !getComputedStyle(first).scrollSnapAlign.includes('center')
    )
  }
  const row = Array.from(document.body.querySelectorAll('*')).filter(isRow)[place]
  if (!row) return null
  if (at !== null) row.scrollTo({ left: at, behavior: 'instant' })
  const { left, right, top, bottom } = row.getBoundingClientRect()
  return { left, right, top, bottom, at: row.scrollLeft, most: row.scrollWidth - row.clientWidth }
}

/** Runs apart, in a frame that is scrolled by itself: what stands above the control there. Without `at`, that comes into view first. */
export function pushBack(control: unknown, at: number | null): Pick<Aside, 'at'> & { height: number } {
  if (control instanceof Element && at === null) control.scrollIntoView({ block: 'nearest', behavior: 'instant' })
  if (at !== null) scrollTo({ top: at, behavior: 'instant' })
  return { at: scrollY, height: innerHeight }
}
