/** In pixels of the window. */
export interface Part {
  left: number
  right: number
  top: number
  bottom: number
  /** What is in view of it. */
  from: number
  to: number
  /** Where a head ends that stays above it while one reads on, such as with the child for whom one books. */
  head: number
  /** The control stays in view while one reads on, as in a bar at the foot of the window. What it orders is all that is scrolled there. */
  stays: boolean
  /** How much of it one would still read on to. */
  further: number
  /** Where the page begins, or what is scrolled in its place. */
  start: number
  /** The control stays in view, and its page is too long to be shown as a whole. */
  isForAll: boolean
}

/**
 * Runs apart in the page: what somebody looks at who decides about a control. That is all of the page where it is short, or else a few screens from a
 * heading on, since what has been chosen mostly stands above. Among rows that are all alike it is about one. First it is read back by so much, or on.
 * Without a control it is what is in view.
 */
export function partAround(pressed: unknown, back: number | null = null): Part {
  const control = pressed instanceof Element ? pressed : null
  const edge = 12
  const page = document.documentElement
  const above = (one: Element) => one.parentElement ?? (one.getRootNode() as Partial<ShadowRoot>).host ?? null
  const chainOf = (first: Element | null) => {
    const chain: Element[] = []
    for (let one = first; one; one = above(one)) chain.push(one)
    return chain
  }
  const [, ...around] = chainOf(control)
  // As whoever presses it does.
  if (back === null) control?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })
  const places = globalThis as { vexoraPlaces?: (readonly [Element, number])[]; vexoraAimed?: Element | null }
  places.vexoraAimed = control
  const isMain = (one: Element) =>
    one.clientHeight > innerHeight / 2 &&
    one.scrollHeight > one.clientHeight + edge &&
    /auto|scroll/.test(getComputedStyle(one).overflowY)
  const middle = chainOf(document.elementFromPoint(innerWidth / 2, innerHeight / 2))
  const main = middle.find((one) => one !== page && isMain(one)) ?? page
  const isKept = (one: Element) => {
    const { position, top, bottom } = getComputedStyle(one)
    return (
      (position === 'fixed' || (position === 'sticky' && `${top}${bottom}` !== 'autoauto')) && !middle.includes(one)
    )
  }
  const stays = control !== null && (!around.includes(main) || [control, ...around].some(isKept))
  const scrolled = stays ? main : (around.find(({ scrollTop }) => scrollTop > 0) ?? page)
  if (back === null) places.vexoraPlaces = [main, page, ...around].map((one) => [one, one.scrollTop])
  if (back) scrolled.scrollBy({ top: -back, behavior: 'instant' })

  const [usual, most] = [innerHeight * 1.2, innerHeight * 3]
  const own = control?.getBoundingClientRect() ?? { top: 0, bottom: innerHeight }
  let { top, bottom } = own
  const kindOf = (one: Element) => `${one.localName} ${one.className}`
  const hasAlike = (one: Element) =>
    Array.from(one.parentElement?.children ?? []).some(
      (other) =>
        other !== one &&
        kindOf(other) === kindOf(one) &&
        Array.from(other.getElementsByTagName(control!.localName)).some((alike) => kindOf(alike) === kindOf(control!)),
    )
  const longest = around.some(hasAlike) ? usual : most
  const whole = around.find((one) => {
    const box = one.getBoundingClientRect()
    const [first, last] = [Math.min(top, box.top), Math.max(bottom, box.bottom)]
    if (last - first > (one.matches('form, dialog, [role=dialog]') ? most : longest)) return true
    if (box.height > 0) [top, bottom] = [first, last]
    return false
  })
  const spare = longest - (bottom - top)
  if (stays) {
    top = (scrolled === page ? 0 : scrolled.getBoundingClientRect().top) - scrolled.scrollTop
    bottom = top + Math.min(scrolled.scrollHeight, most)
  } else if (whole && spare > 0) {
    const box = whole.getBoundingClientRect()
    const first = Math.max(box.top, top - spare * 0.85)
    const headings = Array.from(whole.querySelectorAll('h1, h2, h3, h4, legend'), (one) => one.getBoundingClientRect())
    const starts = headings.filter((one) => one.height > 0 && one.top >= first && one.top <= top)
    top = Math.min(...(starts.length > 0 ? starts.map((one) => one.top) : [first]))
    bottom = Math.min(box.bottom, bottom + Math.min(spare, usual) * 0.15)
  }

  // What is empty beside it would only make the rest smaller. For how many it is may be drawn in a column of its own.
  const sides: DOMRect[] = []
  const words = document.createRange()
  const isBeyond = (box: DOMRect) => box.bottom <= top || box.top >= bottom
  const isLeft = (one: Element) => {
    const box = one.getBoundingClientRect()
    return (box.height > 0 && isBeyond(box)) || (getComputedStyle(one).position === 'fixed' && !around.includes(one))
  }
  const nodes = document.createTreeWalker(page, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof Element && isLeft(node) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  )
  const isDrawn = (one: Element) => {
    const { backgroundColor, borderRightWidth, boxShadow } = getComputedStyle(one)
    return !/^rgba.*, 0\)$/.test(backgroundColor) || borderRightWidth !== '0px' || boxShadow !== 'none'
  }
  for (let node = nodes.nextNode(), left = 4000; node && left > 0; node = nodes.nextNode(), left -= 1) {
    const element = node instanceof Element ? node : null
    if (!element) words.selectNode(node)
    const box = (element ?? words).getBoundingClientRect()
    if (box.width === 0 || box.height === 0 || isBeyond(box)) continue
    const isSeen = element
      ? !element.firstChild || (box.width < innerWidth * 0.9 && isDrawn(element))
      : (node as Text).data.trim() !== ''
    if (isSeen) sides.push(box)
  }
  const left = Math.max(0, Math.min(page.clientWidth, ...sides.map((one) => one.left)) - edge)
  const right = Math.min(page.clientWidth, Math.max(left + 320, ...sides.map((one) => one.right + edge)))

  const isForAll = stays && scrolled.scrollHeight > most
  const view = scrolled === page ? { top: 0, bottom: innerHeight } : scrolled.getBoundingClientRect()
  let head = Math.max(0, view.top)
  for (const one of chainOf(document.elementFromPoint((left + right) / 2, head + 2))) {
    const box = one.getBoundingClientRect()
    const isHead = /fixed|sticky/.test(getComputedStyle(one).position) && box.height < innerHeight / 3
    if (isHead && !around.includes(one)) head = Math.max(head, box.bottom)
  }
  // At the start of a page it is a part of that.
  const isInIt = (back ?? 0) <= 0 && top < head && scrolled.scrollTop <= 0
  const from = isInIt ? 0 : Math.max(top - edge, head)
  const to = Math.min(Math.max(bottom, stays ? own.bottom : 0) + edge, innerHeight)
  return {
    left,
    right,
    top,
    bottom,
    from,
    to,
    head: isInIt ? 0 : head,
    stays,
    further: isForAll ? 0 : bottom - Math.min(view.bottom, innerHeight),
    start: view.top - scrolled.scrollTop,
    isForAll,
  }
}

/** Runs apart, in a frame: this is about to be pressed. */
export function aimAt(control: unknown): null {
  Object.assign(globalThis, { vexoraAimed: control })
  return null
}

/** Runs apart: whether a control lies over the page, as on a sheet to confirm what is set below. */
export function isOverPage(control: unknown): boolean {
  const chainOf = (first: Element | null) => {
    const chain: Element[] = []
    for (let one = first; one; one = one.parentElement ?? (one.getRootNode() as Partial<ShadowRoot>).host ?? null)
      chain.push(one)
    return chain
  }
  const meets = (one: Element, other: Element) => {
    const [box, area] = [one.getBoundingClientRect(), other.getBoundingClientRect()]
    return box.height > 0 && box.top < Math.min(area.bottom, innerHeight) && box.bottom > Math.max(area.top, 0)
  }
  const isBeside = (one: Element, part: Element) =>
    Array.from(part.parentElement?.children ?? []).some((other) => other !== part && meets(other, one))
  const liesOver = (one: Element) =>
    (/fixed|absolute/.test(getComputedStyle(one).position) || one.matches('dialog')) &&
    one.getBoundingClientRect().height > innerHeight / 3 &&
    chainOf(one).some((part) => isBeside(one, part))
  return control instanceof Element && chainOf(control).some(liesOver)
}

/** Runs apart: whether something there is still moving or coming up. */
export function isDrawing(): boolean {
  const isLeft = ({ playState, effect }: Animation) =>
    playState === 'running' && Number(effect?.getComputedTiming().endTime) < 3000
  return document.getAnimations().some(isLeft)
}

/** Runs apart: all that was read back, or on, stands again where it stood. */
export function backToPlace(): null {
  const { vexoraPlaces = [] } = globalThis as { vexoraPlaces?: (readonly [Element, number])[] }
  for (const [one, top] of vexoraPlaces) if (one.scrollTop !== top) one.scrollTo({ top, behavior: 'instant' })
  return null
}
