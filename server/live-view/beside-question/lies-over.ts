import type { settableParts } from './what-can-be-set'

interface Apart {
  vexoraAimed?: Element | null
  vexoraCovers?: (readonly [HTMLElement, string])[]
}

/**
 * Runs apart: an offer to chat floats over the page, and often over what is set there. It is out of sight until `coverAgain`. Gives between which heights of the
 * window something has come up below it, or null.
 */
export function uncover(
  { from, to }: { from: number; to: number },
  { controls, findSettable }: typeof settableParts,
): { top: number; bottom: number } | null {
  const apart = globalThis as Apart
  const edge = 12
  const above = (one: Element) => one.parentElement ?? (one.getRootNode() as Partial<ShadowRoot>).host ?? null
  const covers = new Set<HTMLElement>()
  const isCovered = (one: Element, x: number, y: number) => {
    let cover = document.elementFromPoint(x, y)
    while (cover && getComputedStyle(cover).position !== 'fixed') cover = above(cover)
    const isOther = cover instanceof HTMLElement && !cover.contains(one) && !cover.contains(apart.vexoraAimed ?? null)
    if (isOther) covers.add(cover as HTMLElement)
    return isOther
  }
  const found = findSettable(controls).filter(
    ({ one, weight, left, right, top, bottom }) =>
      weight === 2 &&
      top >= from &&
      bottom <= to &&
      [left + 4, (left + right) / 2, right - 4].some((x) => isCovered(one, x, (top + bottom) / 2)),
  )
  if (found.length === 0) return null
  apart.vexoraCovers = Array.from(covers, (one) => [one, one.style.visibility])
  for (const { style } of covers) style.setProperty('visibility', 'hidden', 'important')
  return {
    top: Math.max(from, Math.min(...found.map(({ top }) => top)) - edge),
    bottom: Math.min(to, Math.max(...found.map(({ bottom }) => bottom)) + edge),
  }
}

/** Runs apart. */
export function coverAgain(): null {
  const apart = globalThis as Apart
  for (const [one, before] of apart.vexoraCovers ?? []) one.style.visibility = before
  apart.vexoraCovers = []
  return null
}
