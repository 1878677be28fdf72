/** Numbers as they are seen: a style may have moved their digits, or turned them round. */
export interface Figures {
  /** Those in which words run the other way. */
  turned: Set<Element>
  /** What is to be read in the place of these nodes, for those that a style has moved or turned round. */
  figuresIn(nodes: readonly Node[], isHand: boolean): Map<Node, string> | undefined
  /** What stands on a control, as it is seen. */
  shownIn(element: Element): string
}

/** What can be pressed or filled in. */
export const controls =
  'a[href],button,input,textarea,select,option,summary,[role=button],[role=link],[role=checkbox],[role=radio],[role=switch],[role=tab],[role=menuitem],[role=menuitemcheckbox],[role=menuitemradio],[role=treeitem],[role=gridcell],[role=slider],[role=option],[role=combobox],[role=textbox],[role=searchbox],[contenteditable=""],[contenteditable=true],[onclick]'

/** Runs in the page. What can be `pressed` is a number of its own. */
export function openFigures(pressed: string): Figures {
  const turned = new Set<Element>()
  /** Hebrew and Arabic run the other way by themselves. */
  const runsOn = /[\p{scx=Latn}\p{scx=Cyrl}\p{scx=Grek}]|^\P{L}*$/u
  const asDrawn = (text: string, { direction, unicodeBidi }: CSSStyleDeclaration) =>
    unicodeBidi.includes('override') && direction === 'rtl' && runsOn.test(text)
      ? Array.from(text).reverse().join('')
      : text
  const digitsIn = (node: Node): Text | null => {
    let inner: Node | null = /^(?:t[dh]|su[bp])$/.test((node as Element).localName) ? null : node
    while (inner?.nodeType === 1 && inner.childNodes.length === 1 && !(inner as Element).matches(pressed))
      inner = inner.firstChild
    return inner?.nodeType === 3 && /^\s*[\d.,]{1,9}\s*$/.test((inner as Text).data) ? (inner as Text) : null
  }
  const endOfDigits = (nodes: readonly Node[], start: number) => {
    let end = start
    for (let at = start; at < nodes.length; at += 1)
      if (digitsIn(nodes[at]!)) end = at + 1
      else if (at === start || (nodes[at] as Text).data?.trim() !== '') break
    return end
  }
  /** What stands on a control in the order of its markup, and as it is drawn. */
  const moved: { node: Node; was: string | RegExp; now: string }[] = []
  /**
   * A number of which each digit has a box of its own is read as it lies there: a style may have moved them. Where they lie on top of one another, nobody can
   * tell which of them is seen. Null where they are several numbers, or can be pressed one by one.
   */
  const figureOf = (nodes: readonly Node[], isHand: boolean): string | null => {
    if (nodes.length > 30) return null
    const parts = nodes.flatMap((node) => {
      const text = digitsIn(node)
      const box = text?.parentElement
      if (!box?.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return []
      const range = document.createRange()
      range.selectNodeContents(text!)
      const { left, right, top, height } = range.getBoundingClientRect()
      const style = getComputedStyle(box)
      const isApart = !isHand && style.cursor === 'pointer'
      const words = asDrawn(text!.data.trim(), style)
      return right > left ? [{ words, left, right, top, height, isApart }] : []
    })
    const lying = parts.toSorted((one, other) => one.left - other.left)
    const isNext = ({ left, top, height, isApart }: (typeof parts)[0], at: number) => {
      const before = lying[at - 1]
      if (isApart || !before) return !isApart
      const isBeside = Math.abs(top - before.top) < height / 5 && Math.abs(height - before.height) < height / 5
      return isBeside && left - before.right < height / 9
    }
    if (lying.length < 2 || !lying.every(isNext)) return null
    const isOver = lying.some(({ left, right }, at) => at > 0 && lying[at - 1]!.right - left > (right - left) / 2)
    const now = isOver ? '…' : lying.map(({ words }) => words).join('')
    const was = nodes.map((node) => node.textContent?.trim()).join('')
    const inBoxes = () => new RegExp(Array.from(was.replace(/\s/g, ''), (sign) => `[${sign}]`).join('\\s*'))
    if (now !== was) moved.push({ node: nodes[0]!, was: inBoxes(), now })
    return now
  }

  /** What is to be read in the place of these nodes, for those that a style has moved or turned round. */
  const figuresIn = (nodes: readonly Node[], isHand: boolean): Map<Node, string> | undefined => {
    let told: Map<Node, string> | undefined
    for (let at = 0; at < nodes.length; ) {
      const end = endOfDigits(nodes, at)
      const figure = end - at > 1 ? figureOf(nodes.slice(at, end), isHand) : null
      const next = Math.max(at + 1, end)
      for (const node of nodes.slice(at, next)) {
        const { data, parentElement: box } = node as Text
        const isTurned = node.nodeType === 3 && box !== null && turned.has(box)
        const now =
          figure !== null ? (node === nodes[at] ? figure : '') : isTurned ? asDrawn(data, getComputedStyle(box)) : null
        if (now === null) continue
        told ??= new Map()
        told.set(node, now)
        if (figure === null && now !== data) moved.push({ node, was: data.trim(), now: now.trim() })
      }
      at = next
    }
    return told
  }

  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden in a control is no part of its label.
  const textOf = (element: Element) => (element as HTMLElement).innerText ?? ''
  /** The buttons of many a kit have their words from the page around them. */
  const givenTo = (element: Element) =>
    Array.from(element.querySelectorAll('slot'), (slot) =>
      (slot.assignedNodes().length > 0 ? slot.assignedNodes({ flatten: true }) : [])
        .map((node) => (node.nodeType === 3 ? (node as Text).data : textOf(node as Element)))
        .join(''),
    )
  const shownIn = (element: Element) => {
    const text = [textOf(element), ...givenTo(element)].filter((one) => one.trim()).join(' ')
    return moved.reduce((left, { node, was, now }) => (element.contains(node) ? left.replace(was, now) : left), text)
  }
  return { turned, figuresIn, shownIn }
}
