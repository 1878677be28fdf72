import type { Figures } from './drawn-figures'
import type { Papers } from './white-on-white'

/** What somebody could see, line by line, and all that can be pressed or filled in there. */
export interface PageText {
  lines: string[]
  headings: string[]
  found: Element[]
  /** What stands before a field in its line, from the control before it on. */
  before: Map<Element, string>
  /** Once its lines stand together. */
  withSums(text: string): string
}

/** What holds for all that is in an element. */
interface Inside {
  /** Without colour or place. What is merely invisible may hold what isn't. */
  isGone: boolean
  isSeen: boolean
  /** Its lines end where they were written so. */
  isWritten: boolean
  /** With a hand for a mouse, all that is in it belongs to one control. */
  isHand: boolean
  isStruck: boolean
}

/** Runs in the page. */
export function readText(
  controls: string,
  { turned, figuresIn, shownIn }: Figures,
  { isClear, isInPaper }: Papers,
  short: (text: unknown, most: number) => string,
): PageText {
  const silent =
    /^(?:script|style|noscript|template|head|iframe|object|svg|canvas|video|audio|select|textarea|datalist)$/
  const buttons = '[type=checkbox],[type=radio],[type=submit],[type=button],[type=reset],[type=image],[type=file]'
  const roots = (globalThis as { vexoraRoots?: WeakMap<Element, ShadowRoot> }).vexoraRoots
  const found: Element[] = []
  const before = new Map<Element, string>()
  const headings: string[] = []
  const lines: string[] = []
  let line = ''
  let lineFrom = 0
  let left = 200_000

  /** Where struck-out words begin and end: blanks that no page has written. */
  const [from, to] = ['\v', '\f']
  /** Stands before cents that are written small, without a mark. */
  const cents = '\b'
  const isCents = (element: Element, { fontSize }: CSSStyleDeclaration) => {
    const { localName, childElementCount, previousSibling, previousElementSibling, parentElement } = element
    if (childElementCount > 0 || !/^\s*\d\d\s*$/.test(element.textContent ?? '')) return false
    if (!/\d$/.test(previousSibling?.textContent ?? '')) return false
    const whole = previousSibling === previousElementSibling ? previousElementSibling : parentElement
    return (
      localName === 'sup' || Number.parseFloat(fontSize) < Number.parseFloat(getComputedStyle(whole!).fontSize) * 0.8
    )
  }
  const withSums = (text: string) =>
    text
      .replace(/\s*[\b]/g, '.')
      // “19” and “,99” may have a box each, as “7,” and “49” have.
      .replace(/(\d)\n(?=[.,]\d\d(?!\d))|^(\p{Sc}?\s?\d+,)\n(?=\d\d(?:\s?\p{Sc}|$))/gmu, '$1$2')
  /** What no longer holds is marked as Markdown has it, or else it would be read as valid. */
  const withStruck = (text: string) =>
    text
      .replace(/\f([ .\b]?)\v/g, '$1')
      .replace(
        /\v( ?)([^\f]*?)( ?)\f/g,
        (_, before: string, words: string, after: string) => before + (words && `~~${words}~~`) + after,
      )
  const endLine = () => {
    const whole = withStruck(line.replace(/[ \t\r\n\u00a0]+/g, ' ')).trim()
    if (whole) lines.push(whole)
    line = ''
    lineFrom = 0
  }

  /** Drawn so small that nobody reads it. What is turned has its height for a width. */
  const isTiny = (element: HTMLElement) => {
    const { width, height } = element.getBoundingClientRect()
    return Math.max(width, height) < Math.max(element.offsetWidth, element.offsetHeight) * 0.2
  }

  /**
   * Many a page cuts away what is there for a voice that reads it, and leaves its box as it was: of two sides that meet nothing is left. Or it is drawn without
   * a size, or without colour.
   */
  const isCutAway = (
    element: HTMLElement,
    { position, clip, clipPath, maskImage, transform, scale, filter }: CSSStyleDeclaration,
  ) =>
    (/absolute|fixed/.test(position) && /^rect\((?:(\d\S*), \S+, \1,|\S+, (\d\S*), \S+, \2\))/.test(clip)) ||
    /^(?:inset\((?:[5-9]\d|\d{3,})[\d.]*%\)|circle\(0(?:px|%)|polygon\(([^,]+)(?:, \1)+\))/.test(clipPath) ||
    ((transform !== 'none' || scale !== 'none') && isTiny(element)) ||
    /opacity\(0(?:\.0\d*)?\)/.test(filter) ||
    /^[a-z-]+gradient\((?:[^()]|rgba\(\d+, \d+, \d+, 0\))*\)$/.test(maskImage)

  /** Moved out of the page, or squeezed into a dot. */
  const isAside = (element: Element, style: CSSStyleDeclaration) => {
    if (!/absolute|fixed/.test(style.position) && style.overflow === 'visible' && style.textIndent === '0px')
      return false
    const box = element.getBoundingClientRect()
    if (box.width === 0 && box.height === 0) return style.overflow !== 'visible'
    const isDot = box.width <= 1 || box.height <= 1
    const isOut = box.right + scrollX <= 0 || box.bottom + scrollY <= 0 || Number.parseInt(style.textIndent, 10) < -900
    return isOut || (isDot && style.overflow !== 'visible')
  }

  /** Many a page lets its words come in letter by letter, each in a box of its own that touches the next one. */
  const isLetter = (node: Node | null): boolean => {
    if (node?.nodeType !== 1) return false
    let inner: Node | null = node
    while (inner?.nodeType === 1) inner = inner.childNodes.length === 1 ? inner.firstChild : null
    if (!inner || !/^\p{L}\p{M}*[.,:;!?]?$/u.test((inner as Text).data ?? '')) return false
    const size = Number.parseFloat(getComputedStyle(node as Element).fontSize)
    return !(node as Element).matches(controls) && (node as Element).getBoundingClientRect().width < size * 1.3
  }

  /** Most calendars and many shops listen to plain text, and say so by the mouse alone or by the keys that reach it. */
  const isListening = (element: HTMLElement, isHand: boolean) => {
    const { control } = element as HTMLLabelElement
    // The box itself is often painted, and the real one hidden.
    if (control) return !control.matches('[type=file]') && !control.checkVisibility({ opacityProperty: true })
    return isHand || (element.hasAttribute('tabindex') && element.tabIndex >= 0 && shownIn(element).length < 80)
  }

  const writeText = (data: string, { isSeen, isWritten, isStruck }: Inside) => {
    if (!isSeen) return
    const [first = '', ...others] = (isWritten ? data.split('\n') : [data]).map((text) =>
      isStruck ? from + text + to : text,
    )
    line += first
    for (const part of others) {
      endLine()
      line = part
    }
  }

  /** In pixels. */
  const letterOf = (element: Element, { fontSize }: CSSStyleDeclaration) =>
    Number.parseFloat(fontSize) * (element.currentCSSZoom ?? 1)

  const insideOf = (element: HTMLElement, style: CSSStyleDeclaration, outer: Inside): Inside => {
    const isGone = outer.isGone || Number(style.opacity) < 0.05 || isCutAway(element, style) || isAside(element, style)
    // What is set apart has no part in the line through all that is around it, and some lines can't be seen.
    const isApart = /^inline-/.test(style.display) || style.float !== 'none' || /absolute|fixed/.test(style.position)
    const isLine = !isClear(style.textDecorationColor) && style.textDecorationThickness !== '0px'
    return {
      isGone,
      // What is in it may have letters of another size.
      isSeen: !isGone && style.visibility === 'visible' && letterOf(element, style) >= 3,
      isWritten: /^(?:pre|break)/.test(style.whiteSpace),
      isHand: style.cursor === 'pointer' && element !== document.body,
      isStruck: (outer.isStruck && !isApart) || (style.textDecorationLine.includes('line-through') && isLine),
    }
  }

  /** Before what is in it. “box”: it stands in a line, with blanks around it. */
  const beginIn = (element: HTMLElement, style: CSSStyleDeclaration): 'line' | 'box' | '' => {
    const isAfter = isLetter(element.previousSibling)
    const isInWord = isLetter(element) && (isAfter || isLetter(element.nextSibling))
    const isBlock = !isInWord && !/^(?:inline|contents|ruby|table-cell)/.test(style.display)
    if (isInWord) line += isAfter ? '' : ' '
    else if (isBlock) endLine()
    else if (style.display !== 'inline') line += ' '
    if (isCents(element, style)) line += cents
    return isBlock ? 'line' : /^(?:inline|contents)$/.test(style.display) ? '' : 'box'
  }

  /** It is told by what it says itself, and not by what is in it. */
  const saysItself = (element: HTMLElement, isSeen: boolean): boolean => {
    // In a closed part its words alone don't tell which of them is set, and goes along.
    const isChoice = element.matches('[type=checkbox], [type=radio]')
    if (isSeen && isChoice && !element.checkVisibility()) line += (element as HTMLInputElement).checked ? ' ◉ ' : ' ○ '
    // Whatever stands in a box that nobody can write in, such as terms, is a text of the page.
    if (isSeen && element.matches('textarea:read-only')) {
      endLine()
      lines.push(...(element as HTMLTextAreaElement).value.split('\n').filter((text) => text.trim()))
      return true
    }
    // A picture that is lost has its words stand there in its place.
    const { localName: tag, currentSrc, complete, naturalWidth, alt } = element as HTMLImageElement
    if (isSeen && tag === 'img' && currentSrc && complete && naturalWidth === 0) line += ` ${alt} `
    // So has a drawing that is put in as an object.
    const isLostObject = tag === 'object' && shownIn(element).trim() !== ''
    return silent.test(tag) && !isLostObject && !element.matches('select:open')
  }

  /** A plan of seats is often drawn, and each seat a button, or listens to the mouse and has a name. The parts of an icon belong to its control. */
  const pressedIn = (drawing: Element) =>
    drawing.closest(controls)
      ? []
      : Array.from(drawing.querySelectorAll(`${controls},[tabindex],:has(> title)`)).filter((one) => {
          const { width, height } = one.getBoundingClientRect()
          const isSeen =
            width > 2 && height > 2 && one.checkVisibility({ opacityProperty: true, visibilityProperty: true })
          return isSeen && (one.matches(`${controls},[tabindex]`) || getComputedStyle(one).cursor === 'pointer')
        })

  const walk = (node: Node, outer: Inside): void => {
    left -= 1
    if (left < 0) return
    if (node.nodeType === 3) writeText((node as Text).data, outer)
    if (node.nodeType !== 1) return
    const element = node as HTMLElement
    const tag = element.localName
    const isFile = tag === 'input' && (element as HTMLInputElement).type === 'file'
    // A page often shows a button of its own in place of the field.
    if (isFile) found.push(element)
    const style = getComputedStyle(element)
    if (style.display === 'none') return
    if (tag === 'br') {
      endLine()
      return
    }
    const own = insideOf(element, style, outer)
    const inner = { ...own, isSeen: own.isSeen && !isInPaper(element, style) }
    if (style.unicodeBidi.includes('override')) turned.add(element)
    const end = beginIn(element, style)
    if (inner.isSeen && /^h[1-6]$/.test(tag) && headings.length < 60) headings.push(short(shownIn(element), 200))
    const isControl = element.matches(controls) || isListening(element, own.isHand && !outer.isHand)
    // In a part that is folded up nothing can be pressed before that is opened.
    const isFolded = isControl && style.display !== 'contents' && !element.checkVisibility()
    if (own.isSeen && !isFile && isControl && !isFolded) found.push(element)
    if (isControl && /^(?:input|select|textarea)$/.test(tag)) {
      if (!element.matches(buttons)) before.set(element, line.slice(lineFrom))
      lineFrom = line.length
    }
    if (own.isSeen && tag === 'svg') found.push(...pressedIn(element))
    if (saysItself(element, own.isSeen)) return
    const above = lines.length
    walkIn(element, inner)
    if (isControl) lineFrom = line.length
    // What ends a cell of several lines, or a box in a row, is no beginning of the next one.
    if (end === 'line' || (end === 'box' && lines.length > above)) endLine()
    else if (end === 'box' && isControl) line += ' '
  }

  const walkIn = (element: Element, inner: Inside) => {
    const given = element.localName === 'slot' ? (element as HTMLSlotElement).assignedNodes() : []
    const whole = element.shadowRoot ?? roots?.get(element) ?? element
    const children = given.length > 0 ? given : Array.from(whole.childNodes)
    const figures = inner.isSeen ? figuresIn(children, inner.isHand) : undefined
    for (const child of children) {
      const figure = figures?.get(child)
      if (figure === undefined) walk(child, inner)
      else line += figure && inner.isStruck ? from + figure + to : figure
    }
  }

  const outside = { isGone: false, isSeen: true, isWritten: false, isHand: false, isStruck: false }
  if (document.body) walk(document.body, outside)
  endLine()
  return { lines, headings, found, before, withSums }
}
