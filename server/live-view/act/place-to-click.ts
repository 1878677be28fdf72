/** What stands between a click and its control, as the page tells. */
export interface Place {
  /** From the corner of the control's box to where it can be hit. */
  x: number
  y: number
  /** Which of several it is. */
  spot: number
  trouble: '' | 'covered' | 'gone' | 'off'
}

/** Runs in the page: what stands on another control that lies at that place, be it in this one. */
export function otherThere(element: HTMLElement, { x, y }: Place): string {
  const whole = element.getBoundingClientRect()
  const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(whole.x + x, whole.y + y)
  const other = hit?.closest<HTMLElement>('a, button, [role=button], [onclick]')
  if (!other || other.contains(element) || hit!.contains(element)) return ''
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
  const name = other.innerText.trim() || (element.contains(other) && (other.ariaLabel || other.title)) || ''
  return name.replace(/\s+/g, ' ').slice(0, 200)
}

/**
 * Runs in the page: its middle, or else where its words stand, as somebody presses who has read them. In the middle of a card there may be another
 * control, or a picture that does something of its own.
 */
export function placeToClick(element: HTMLElement): Place {
  const controls =
    'a[href], button, input, select, textarea, summary, [role=button], [role=link], [role=switch], [role=menuitem], [onclick]'
  const root = element.getRootNode() as Document | ShadowRoot
  const middleOf = ({ x, y, width, height }: DOMRect) => [x + width / 2, y + height / 2] as const
  /** The words on a button of many a kit belong to the page around that. */
  const isGiven = (hit: Element) =>
    Array.from(element.querySelectorAll('slot')).some((slot) =>
      slot.assignedNodes({ flatten: true }).some((node) => node.contains(hit) || node.parentElement === hit),
    )
  const isReached = (hit: Element | null) => {
    const label = hit?.closest('label') as HTMLLabelElement | null | undefined
    // Many pages paint a box of their own over the one that is ticked.
    return (
      hit !== null && (element.contains(hit) || hit.contains(element) || label?.control === element || isGiven(hit))
    )
  }
  const isFree = (hit: Element | null) => {
    const inner = hit?.closest(controls)
    const isOwn = !inner || inner === element || !element.contains(inner)
    return isReached(hit) && (isOwn || (element as HTMLLabelElement).control === inner)
  }
  function wordsIn(): (readonly [x: number, y: number])[] {
    const found: (readonly [x: number, y: number])[] = []
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    const range = document.createRange()
    while (texts.nextNode() && found.length < 20) {
      if (!/[\p{L}\p{N}]/u.test((texts.currentNode as Text).data)) continue
      range.selectNodeContents(texts.currentNode)
      const box = [...range.getClientRects()].find(({ width, height }) => width > 2 && height > 2)
      if (box) found.push(middleOf(box))
    }
    return found
  }
  const placeAt = (block: ScrollLogicalPosition): Place => {
    element.scrollIntoView({ block, inline: 'nearest', behavior: 'instant' })
    const whole = element.getBoundingClientRect()
    const part = [...element.getClientRects()].find(({ width, height }) => width > 0 && height > 0)
    if (!part) return { x: 0, y: 0, spot: 0, trouble: 'gone' }
    const middle = middleOf(part)
    const hit = root.elementFromPoint(...middle)
    const isWordless = hit !== null && hit !== element && element.contains(hit) && !hit.textContent?.trim()
    const edges = [0.9, 0.1].flatMap((down) =>
      [0.5, 0.1, 0.9].map((along) => [part.x + part.width * along, part.y + part.height * down] as const),
    )
    // Where somebody writes, the middle is as good as any other place.
    const words = isReached(hit) && (isWordless || !isFree(hit)) && !element.isContentEditable ? wordsIn() : []
    const places = isFree(hit) ? [...words, middle] : isReached(hit) ? [...words, ...edges] : []
    const free = places.findIndex(([x, y]) => isFree(root.elementFromPoint(x, y)))
    const [x, y] = places[free] ?? middle
    const trouble = element.matches(':disabled') ? 'off' : isReached(hit) ? '' : 'covered'
    return { x: x - whole.x, y: y - whole.y, spot: places[free] === middle ? -1 : free, trouble }
  }
  const place = placeAt('nearest')
  // A bar that stays at the edge of the window covers what is only just scrolled to.
  return place.trouble === 'covered' ? placeAt('center') : place
}
