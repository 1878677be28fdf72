const ways: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** The arrow keys lead to the nearest button in their direction, as one sees it. */
export function walkByArrows(root: HTMLElement): void {
  root.addEventListener('keydown', (event) => {
    const way = ways[event.key]
    const from = event.target as HTMLElement
    // In a line of text, left and right belong to the text.
    if (!way || (from.matches('input') && way[0] !== 0)) return
    event.preventDefault()
    const [x, y] = middleOf(from)
    let nearest: { button: HTMLElement; far: number } | undefined
    for (const button of root.querySelectorAll('button')) {
      const [right, down] = [middleOf(button)[0] - x, middleOf(button)[1] - y]
      const ahead = right * way[0] + down * way[1]
      // What lies aside is further away than it measures.
      const far = ahead + 3 * Math.abs(right * way[1] + down * way[0])
      if (button !== from && ahead > 1 && far < (nearest?.far ?? Number.POSITIVE_INFINITY)) nearest = { button, far }
    }
    nearest?.button.focus()
  })
}

/** The next place in a ring of so many; from nowhere, to its first or its last one. */
export function stepInRing(place: number, count: number, isForward: boolean): number {
  if (isForward) return place >= count - 1 ? 0 : place + 1
  return place <= 0 ? count - 1 : place - 1
}

/**
 * The arrow keys lead from one item to the next, in the order in which they are read, and from the last to the first. Tab
 * leads to one of them only. The answer gives the keys back.
 */
export function walkInRing(root: HTMLElement, itemsNow: () => readonly HTMLElement[]): () => void {
  const onKey = (event: KeyboardEvent) => {
    // In a field they belong to what is written or chosen there.
    const way = (event.target as Element).matches('input, textarea, select') ? undefined : ways[event.key]
    const items = way ? itemsNow() : []
    if (!way || items.length === 0) return
    event.preventDefault()
    const isMirrored = way[0] !== 0 && getComputedStyle(root).direction === 'rtl'
    const place = items.indexOf(document.activeElement as HTMLElement)
    const next = items[stepInRing(place, items.length, way[0] + way[1] > 0 !== isMirrored)]!
    for (const item of items) item.tabIndex = item === next ? 0 : -1
    next.focus()
  }
  root.addEventListener('keydown', onKey)
  return () => root.removeEventListener('keydown', onKey)
}

function middleOf(element: Element): [x: number, y: number] {
  const { left, top, width, height } = element.getBoundingClientRect()
  return [left + width / 2, top + height / 2]
}
