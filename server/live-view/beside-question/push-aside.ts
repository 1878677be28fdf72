/** In pixels of the window. */
export interface Aside {
  left: number
  right: number
  top: number
  bottom: number
  /** How far it has been pushed, how far that can go on, and how much of it is in view at once. */
  at: number
  most: number
  seen: number
}

/**
 * Runs apart: what one scrolls by itself, so that something set there is out of view. That may be a row that one pushes aside, a list in a box, a page that
 * is wider than its window, or one in a frame. It is the first, second or third of those between `from` and `to`. Where one chooses by pushing, what is in
 * the middle is meant: that is left alone.
 */
export function pushAside(
  control: unknown,
  [place, from, to, at]: readonly [place: number, from: number, to: number, at: number | null],
): Aside | null {
  const least = { beyond: 40, width: 120, height: 30 }
  const page = document.documentElement
  const boxOf = (one: Element) =>
    one === page ? { left: 0, right: page.clientWidth, top: from, bottom: to } : one.getBoundingClientRect()
  const isPushed = (one: Element, isDown: boolean) => {
    const beyond = isDown ? one.scrollHeight - one.clientHeight : one.scrollWidth - one.clientWidth
    if (beyond < least.beyond || one.clientWidth < least.width) return false
    const { overflowX, overflowY } = getComputedStyle(one)
    if (one === page) return !/hidden|clip/.test(isDown ? overflowY : overflowX) && (!isDown || parent !== window)
    const { top, bottom } = one.getBoundingClientRect()
    if (bottom - top < least.height || top < from || bottom > to) return false
    // What is as high as that is the page's own text, and is read with it.
    if (isDown && (one.contains(control as Element) || bottom - top > innerHeight / 2)) return false
    const first = one.firstElementChild
    return (
      /auto|scroll/.test(isDown ? overflowY : overflowX) &&
      (!first || !getComputedStyle(first).scrollSnapAlign.includes('center'))
    )
  }
  const all = [page, ...document.querySelectorAll('body *')]
  const [one, isDown] =
    all.flatMap((one) => [false, true].flatMap((way) => (isPushed(one, way) ? [[one, way] as const] : [])))[place] ?? []
  if (!one) return null
  // From right to left it counts below zero.
  const sign = !isDown && getComputedStyle(one).direction === 'rtl' ? -1 : 1
  if (at !== null) one.scrollTo({ [isDown ? 'top' : 'left']: sign * at, behavior: 'instant' })
  const { left, right, top, bottom } = boxOf(one)
  const [now, whole, seen] = isDown
    ? [one.scrollTop, one.scrollHeight, one.clientHeight]
    : [one.scrollLeft, one.scrollWidth, one.clientWidth]
  return { left, right, top, bottom, at: sign * now, most: whole - seen, seen }
}

/** Runs apart, in a frame that may be scrolled by itself. */
export function bringIntoView(control: unknown): null {
  if (control instanceof Element) control.scrollIntoView({ block: 'nearest', behavior: 'instant' })
  return null
}
