/** Words in the colour of their paper. */
export interface Papers {
  isClear(colour: string): boolean
  isInPaper(element: Element, style: CSSStyleDeclaration): boolean
}

/** Runs in the page. */
export function openPapers(): Papers {
  const isClear = (colour: string) => /^rgba.*, 0\)$/.test(colour)
  /** The colour that an element lies on. Empty where nobody can tell: on a picture, or in a frame that lets something through. */
  const papers = new Map<Element, string>()
  const paperOf = (element: Element | null | undefined): string => {
    if (!element)
      return self !== top || getComputedStyle(document.documentElement).colorScheme.includes('dark') ? '' : white
    const known = papers.get(element)
    if (known !== undefined) return known
    const { backgroundColor, backgroundImage } = getComputedStyle(element)
    const around = element.assignedSlot ?? element.parentElement ?? (element.getRootNode() as ShadowRoot).host
    const paper = backgroundImage !== 'none' ? '' : isClear(backgroundColor) ? paperOf(around) : backgroundColor
    papers.set(element, paper)
    return paper
  }
  const white = 'rgb(255, 255, 255)'
  /** All that may lie below words without being around them. Its place is known far sooner than its looks. */
  let placed: { element: Element; box: DOMRect; looks?: { isPainted: boolean; isBeside: boolean } }[] | undefined
  const looksPainted = (element: Element) => {
    const isPainting = (part?: string) => {
      const { content, backgroundColor, backgroundImage } = getComputedStyle(element, part)
      return (!part || content !== 'none') && (!isClear(backgroundColor) || backgroundImage !== 'none')
    }
    const isPicture = element.matches('img,video,canvas,svg,iframe,object,embed') || element.shadowRoot !== null
    const isBeside = isPainting('::before') || isPainting('::after')
    return { isBeside, isPainted: isPicture || isBeside || isPainting() }
  }
  /**
   * White words on white paper are there for programs alone, and often mean to mislead them. Over a picture they are a title, and in a bar of their own
   * colour something that one may uncover.
   */
  const isInPaper = (element: Element, style: CSSStyleDeclaration) => {
    const { webkitTextFillColor: ink, webkitTextStrokeWidth: rim, backgroundClip, textShadow, backgroundColor } = style
    if (textShadow !== 'none' || rim !== '0px') return false
    // Some are filled with a picture instead.
    if (isClear(ink)) return !backgroundClip.includes('text')
    if (!isClear(backgroundColor) || ink !== paperOf(element)) return false
    if (element.getRootNode() !== document) return false
    placed ??= Array.from(document.querySelectorAll('body, body *'), (element) => {
      return { element, box: element.getBoundingClientRect() }
    })
    const { left, right, top, bottom } = element.getBoundingClientRect()
    return !placed.some((one) => {
      const { box } = one
      if (box.left >= right || box.right <= left || box.top >= bottom || box.bottom <= top) return false
      one.looks ??= looksPainted(one.element)
      return one.looks.isPainted && (one.looks.isBeside || !one.element.contains(element))
    })
  }
  return { isClear, isInPaper }
}
