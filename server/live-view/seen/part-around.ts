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
}

/**
 * Runs apart in the page: what somebody looks at who decides about a control. That is all of the page where it is short, or else its form, or about a
 * screen from a heading on, since what has been chosen mostly stands above. First it is read back by so much. Without a control it is what is in view.
 */
export function partAround(pressed: unknown, back: number = 0): Part {
  const control = pressed instanceof Element ? pressed : null
  const edge = 12
  const page = document.documentElement
  const above = (one: Element) => one.parentElement ?? (one.getRootNode() as Partial<ShadowRoot>).host ?? null
  const around: Element[] = []
  for (let one = control && above(control); one; one = above(one)) around.push(one)
  const scrolled = around.find(({ scrollTop }) => scrollTop > 0) ?? page
  if (back) scrolled.scrollBy({ top: -back, behavior: 'instant' })
  // As whoever presses it does.
  else control?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })

  const [usual, most] = [innerHeight * 1.2, innerHeight * 3]
  let { top, bottom } = control?.getBoundingClientRect() ?? { top: 0, bottom: innerHeight }
  const whole = around.find((one) => {
    const box = one.getBoundingClientRect()
    const [first, last] = [Math.min(top, box.top), Math.max(bottom, box.bottom)]
    if (last - first > (one.matches('form, dialog, [role=dialog]') ? most : usual)) return true
    if (box.height > 0) [top, bottom] = [first, last]
    return false
  })
  const spare = usual - (bottom - top)
  if (whole && spare > 0) {
    const box = whole.getBoundingClientRect()
    const first = Math.max(box.top, top - spare * 0.85)
    const headings = Array.from(whole.querySelectorAll('h1, h2, h3, h4, legend'), (one) => one.getBoundingClientRect())
    const starts = headings.filter((one) => one.height > 0 && one.top >= first && one.top <= top)
    top = Math.min(...(starts.length > 0 ? starts.map((one) => one.top) : [first]))
    bottom = Math.min(box.bottom, bottom + spare * 0.15)
  }

  // What is empty beside it would only make the rest smaller. For how many it is may be drawn in a column of its own.
  const sides: DOMRect[] = []
  const words = document.createRange()
  const isBeyond = (box: DOMRect) => box.bottom <= Math.max(top, 0) || box.top >= bottom
  const isLeft = (one: Element) => {
    const box = one.getBoundingClientRect()
    return (box.height > 0 && isBeyond(box)) || (getComputedStyle(one).position === 'fixed' && !around.includes(one))
  }
  const nodes = document.createTreeWalker(page, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof Element && isLeft(node) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  )
  const isDrawn = (one: Element) => {
    const { backgroundColor, borderRightWidth, boxShadow } = getComputedStyle(one)
    return !/, 0\)$/.test(backgroundColor) || borderRightWidth !== '0px' || boxShadow !== 'none'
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

  const view = scrolled === page ? { top: 0, bottom: innerHeight } : scrolled.getBoundingClientRect()
  let head = Math.max(0, view.top)
  for (let one = document.elementFromPoint((left + right) / 2, head + 2); one; one = above(one)) {
    const box = one.getBoundingClientRect()
    const isHead = /fixed|sticky/.test(getComputedStyle(one).position) && box.height < innerHeight / 3
    if (isHead && !around.includes(one)) head = Math.max(head, box.bottom)
  }
  // At the start of a page it is a part of that.
  const isInIt = back === 0 && top < head && scrolled.scrollTop <= 0
  const from = isInIt ? 0 : Math.max(top - edge, head)
  const to = Math.min(bottom + edge, innerHeight)
  return { left, right, top, bottom, from, to, head: isInIt ? 0 : head }
}
