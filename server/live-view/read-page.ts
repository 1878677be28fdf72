/** What a page says of itself. It comes from the page, so whoever reads it checks it first. */
export interface Look {
  title: string
  text: string
  chars: number
  headings: string[]
  walls: { password: boolean; login: boolean; captcha: boolean; payment: boolean }
  elements: LookedElement[]
  total: number
  /** What the site has answered: 404 for a page that it doesn't have. */
  status: number
}

export interface LookedElement {
  tag: string
  type: string
  text: string
  role: string
  ariaLabel: string
  placeholder: string
  href: string
  value: string
  x: number
  y: number
  w: number
  h: number
  disabled: boolean
  /** Which one of the page it is sent with. */
  form: string
  /** Of two things to choose from, "set" or "left": by its looks, as nothing else tells it. */
  looks: string
  /** A number that lies beside it or over its corner. */
  count: string
}

export interface Order {
  chars: number
  elements: number
  /** Gives the element with this place in the list instead. */
  only?: number
}

/**
 * Runs inside the page, so it knows nothing but its order. It gives what somebody who looks at the page could see: text
 * that is there for programs alone is often meant to mislead them.
 */
export function look(order: Order): Look | Element | null {
  const controls =
    'a[href],button,input,textarea,select,option,summary,[role=button],[role=link],[role=checkbox],[role=radio],[role=switch],[role=tab],[role=menuitem],[role=menuitemcheckbox],[role=menuitemradio],[role=treeitem],[role=gridcell],[role=slider],[role=option],[role=combobox],[role=textbox],[role=searchbox],[contenteditable=""],[contenteditable=true],[onclick]'
  const silent =
    /^(?:script|style|noscript|template|head|iframe|object|svg|canvas|video|audio|select|textarea|datalist)$/
  const buttons = '[type=checkbox],[type=radio],[type=submit],[type=button],[type=reset],[type=image],[type=file]'
  const roots = (globalThis as { vexoraRoots?: WeakMap<Element, ShadowRoot> }).vexoraRoots
  const found: Element[] = []
  /** What stands before a field in its line, from the control before it on. */
  const before = new Map<Element, string>()
  const headings: string[] = []
  const lines: string[] = []
  let line = ''
  let lineFrom = 0
  let left = 200_000

  const short = (text: unknown, most: number) =>
    String(text ?? '')
      .replace(/\s+/g, ' ')
      .trim()
      .slice(0, most)
  /** What is added to a long text stands at its end. */
  const ends = (text: string) => (text.length > 500 ? `${text.slice(0, 250)} … ${text.slice(-247)}` : text)
  const shownIn = (element: Element) => {
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden in a control is no part of its label.
    const text = (element as HTMLElement).innerText ?? ''
    return moved.reduce((left, { node, was, now }) => (element.contains(node) ? left.replace(was, now) : left), text)
  }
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
  const isInPaper = (element: Element, { color, textShadow, backgroundColor }: CSSStyleDeclaration) => {
    if (textShadow !== 'none' || !isClear(backgroundColor) || color !== paperOf(element)) return false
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

  /** Many a page lets its words come in letter by letter, each in a box of its own that touches the next one. */
  const isLetter = (node: Node | null): boolean => {
    if (node?.nodeType !== 1) return false
    let inner: Node | null = node
    while (inner?.nodeType === 1) inner = inner.childNodes.length === 1 ? inner.firstChild : null
    if (!inner || !/^\p{L}\p{M}*[.,:;!?]?$/u.test((inner as Text).data ?? '')) return false
    const size = Number.parseFloat(getComputedStyle(node as Element).fontSize)
    return !(node as Element).matches(controls) && (node as Element).getBoundingClientRect().width < size * 1.3
  }

  /** A style may let words run the other way. Hebrew and Arabic do so without it. */
  const turned = new Set<Element>()
  const runsOn = /[\p{scx=Latn}\p{scx=Cyrl}\p{scx=Grek}]|^\P{L}*$/u
  const asDrawn = (text: string, { direction, unicodeBidi }: CSSStyleDeclaration) =>
    unicodeBidi.includes('override') && direction === 'rtl' && runsOn.test(text)
      ? Array.from(text).reverse().join('')
      : text
  const digitsIn = (node: Node): Text | null => {
    let inner: Node | null = /^t[dh]$/.test((node as Element).localName) ? null : node
    while (inner?.nodeType === 1 && inner.childNodes.length === 1 && !(inner as Element).matches(controls))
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

  /** Most calendars and many shops listen to plain text, and say so by the mouse alone or by the keys that reach it. */
  const isListening = (element: HTMLElement, isHand: boolean) => {
    const { control } = element as HTMLLabelElement
    // The box itself is often painted, and the real one hidden.
    if (control) return !control.matches('[type=file]') && !control.checkVisibility({ opacityProperty: true })
    return isHand || (element.hasAttribute('tabindex') && element.tabIndex >= 0 && shownIn(element).length < 80)
  }

  /**
   * All that is in an element without colour or place is gone with it. What is merely invisible may hold what isn't. With a
   * hand for a mouse, all that is in it belongs to one control.
   */
  const walk = (
    node: Node,
    isGone: boolean,
    isSeen: boolean,
    isWritten: boolean,
    isHand: boolean,
    isStruck: boolean,
  ) => {
    left -= 1
    if (left < 0) return
    if (node.nodeType === 3) {
      if (!isSeen) return
      const { data } = node as Text
      const [first = '', ...others] = (isWritten ? data.split('\n') : [data]).map((text) =>
        isStruck ? from + text + to : text,
      )
      line += first
      for (const part of others) {
        endLine()
        line = part
      }
      return
    }
    let [gone, seen, readable, written, isBlock, isBox, hand, isControl, struck] = [
      isGone,
      isSeen,
      isSeen,
      isWritten,
      false,
      false,
      isHand,
      false,
      isStruck,
    ]
    if (node.nodeType === 1) {
      const element = node as HTMLElement
      const tag = element.localName
      const isFile = tag === 'input' && (element as HTMLInputElement).type === 'file'
      // A page often shows a button of its own in place of the field.
      if (isFile) found.push(element)
      const style = getComputedStyle(element)
      if (style.display === 'none') return
      if (tag === 'br') return endLine()
      gone = isGone || Number(style.opacity) < 0.05 || isAside(element, style)
      // What is in it may have letters of another size.
      seen = !gone && style.visibility === 'visible' && style.fontSize !== '0px'
      readable = seen && !isInPaper(element, style)
      if (style.unicodeBidi.includes('override')) turned.add(element)
      written = /^(?:pre|break)/.test(style.whiteSpace)
      // What is set apart has no part in the line through all that is around it, and some lines can't be seen.
      const isApart = /^inline-/.test(style.display) || style.float !== 'none' || /absolute|fixed/.test(style.position)
      const isLine = !isClear(style.textDecorationColor) && style.textDecorationThickness !== '0px'
      struck = (isStruck && !isApart) || (style.textDecorationLine.includes('line-through') && isLine)
      const isInWord = isLetter(element) && (isLetter(element.previousSibling) || isLetter(element.nextSibling))
      isBlock = !isInWord && !/^(?:inline|contents|ruby|table-cell)/.test(style.display)
      isBox = !isBlock && !/^(?:inline|contents)$/.test(style.display)
      if (isInWord) line += isLetter(element.previousSibling) ? '' : ' '
      else if (isBlock) endLine()
      else if (style.display !== 'inline') line += ' '
      if (isCents(element, style)) line += cents
      if (readable && /^h[1-6]$/.test(tag) && headings.length < 60) headings.push(short(shownIn(element), 200))
      hand = style.cursor === 'pointer' && element !== document.body
      isControl = element.matches(controls) || isListening(element, hand && !isHand)
      if (seen && !isFile && isControl) found.push(element)
      if (isControl && /^(?:input|select|textarea)$/.test(tag)) {
        if (!element.matches(buttons)) before.set(element, line.slice(lineFrom))
        lineFrom = line.length
      }
      // Whatever stands in a box that nobody can write in, such as terms, is a text of the page.
      if (seen && element.matches('textarea:read-only')) {
        endLine()
        lines.push(...(element as HTMLTextAreaElement).value.split('\n').filter((text) => text.trim()))
        return
      }
      // A picture that is lost has its words stand there in its place.
      const { currentSrc, complete, naturalWidth, alt } = element as HTMLImageElement
      if (seen && tag === 'img' && currentSrc && complete && naturalWidth === 0) line += ` ${alt} `
      // So has a drawing that is put in as an object.
      const isLostObject = tag === 'object' && shownIn(element).trim() !== ''
      if (silent.test(tag) && !isLostObject && !element.matches('select:open')) return
    }
    const above = lines.length
    const inner = (node as Element).shadowRoot ?? roots?.get(node as Element) ?? node
    const given = (node as Element).localName === 'slot' ? (node as HTMLSlotElement).assignedNodes() : []
    const children = given.length > 0 ? given : Array.from(inner.childNodes)
    const figures = readable ? figuresIn(children, hand) : undefined
    for (const child of children) {
      const figure = figures?.get(child)
      if (figure === undefined) walk(child, gone, readable, written, hand, struck)
      else line += figure && struck ? from + figure + to : figure
    }
    if (isControl) lineFrom = line.length
    // What ends a cell of several lines, or a box in a row, is no beginning of the next one.
    if (isBlock || (isBox && lines.length > above)) endLine()
    else if (isBox && isControl) line += ' '
  }
  if (document.body) walk(document.body, false, true, false, false, false)
  endLine()
  // Whoever reads only a row reads its numbers alike.
  Object.assign(globalThis, { vexoraFigures: figuresIn })
  if (order.only !== undefined) return found[order.only] ?? null

  /** What can be chosen in a list is no part of the label around it. */
  const nameIn = (label: Element) =>
    Array.from(label.querySelectorAll('select')).reduce((text, list) => text.replace(shownIn(list), ''), shownIn(label))
  const labelOf = (element: Element) => {
    const field = element as HTMLInputElement
    if (element.localName === 'input' && /^(?:submit|button|reset)$/.test(field.type)) return field.value || field.type
    const own = /^(?:input|textarea|select)$/.test(element.localName)
      ? Array.from(field.labels ?? [], nameIn).join(' ')
      : shownIn(element)
    const picture = (element.matches('[alt]') ? element : element.querySelector('img[alt]'))?.getAttribute('alt')
    const given = own?.trim() || element.getAttribute('aria-label') || element.getAttribute('title') || picture
    return given || field.placeholder || nameBefore(element) || iconIn(element)
  }
  /** Many forms name their fields by plain text. What is longer is no name. */
  const nameBefore = (element: Element) => {
    const name = short(before.get(element), 200).replace(/\s*[:：*]+$/, '')
    return name.length <= 60 && /\p{L}/u.test(name) ? name : ''
  }
  /** A button without a word still has a picture with a name, for those who have made it. */
  const iconIn = (element: Element) => {
    const drawn = element.querySelector('svg title')?.textContent
    const parts = [element, ...Array.from(element.querySelectorAll('i, span, svg, use, img'))]
    const names = parts.map((part) =>
      [part.getAttribute('class'), part.getAttribute('href'), part.getAttribute('src'), part.id].join(' '),
    )
    const icon = /(?:^|[^a-z])(?:icon|fa|bi|mdi|ri|ti|lucide|glyphicon)s?[-_/#]+([a-z][a-z-]{2,30})/i.exec(
      names.join(' '),
    )
    return drawn || icon?.[1]?.replace(/[-_]+/g, ' ') || ''
  }
  const secrets = (globalThis as { vexoraSecrets?: Map<Element, string> }).vexoraSecrets
  // Whose letters nobody has followed may show a password.
  const isSecret = (field: HTMLInputElement) =>
    (field.getRootNode() as ShadowRoot).mode === 'closed' ||
    field.type === 'password' ||
    /(?:current|new)-password/.test(field.autocomplete) ||
    secrets?.has(field)
  /** "pack--selected" or "Pack_selected__x8f3", and no "on-sale", "current-price" or mere style for a mouse, as "active:pale". */
  const isState = (name: string) =>
    /^(?:is-)?on$|(?:^|[-_])(?<!(?:not?|non|un|in)[-_]|slide-)(?:active|selected|checked|chosen|current|picked)(?:$|_+(?=[a-z-]*\d)[a-z\d_-]+$)/.test(
      name.replace(/([a-z])(?=[A-Z])/g, '$1-').toLowerCase(),
    )
  const isSet = (one: Element | null): boolean =>
    one !== null &&
    (['aria-pressed', 'aria-selected'].some((name) => one.getAttribute(name) === 'true') ||
      (one.getAttribute('class') ?? '').split(/\s+/).some(isState))
  /** Of a few buttons beside one another the one that is set: many a shop shows that by its style alone. */
  const choiceOf = (element: Element) => {
    if (element.matches('a[href],option')) return ''
    const { own, all } = besideOf(element)
    const set =
      all.length > 1 && all.length <= 12 ? all.filter((one) => isSet(one) || isSet(one.firstElementChild)) : []
    return set.length !== 1 ? '' : set[0] === own ? 'checked' : 'unchecked'
  }
  /** With the boxes that hold nothing else. */
  const wholeOf = (element: Element): Element =>
    element.parentElement?.children.length === 1 ? wholeOf(element.parentElement) : element
  const besideOf = (element: Element) => {
    const own = wholeOf(element)
    const all = Array.from(own.parentElement?.children ?? []).filter((one) => one.localName === own.localName)
    return { own, all }
  }
  /** How much lies in a cart often stands in a box of its own, which touches its icon. */
  const countOf = (element: Element) => {
    if (!element.matches('a[href],button,[role=button]') || /\d/.test(element.textContent ?? '')) return ''
    const { left, right, top, bottom } = element.getBoundingClientRect()
    const isThere = (one: Element | null) => {
      if (!one || !/^\s*\d{1,3}\+?\s*$/.test(one.textContent ?? '') || one.matches(controls)) return false
      const box = one.getBoundingClientRect()
      const isNear = box.left < right + 8 && box.right > left - 8 && box.top < bottom && box.bottom > top
      return isNear && one.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    }
    const whole = wholeOf(element)
    return [whole.nextElementSibling, whole.previousElementSibling].find(isThere)?.textContent ?? ''
  }
  const colourOf = (element: Element | null): string => {
    const colour = element ? getComputedStyle(element).backgroundColor : 'rgb(255, 255, 255)'
    return isClear(colour) ? colourOf(element!.parentElement) : colour
  }
  const mereButtons = 'button,[role=button]'
  const pressed = new Set(found)
  /** Many a tab is plain text that can be pressed. A link leads on, and has nothing set. */
  const isButton = (element: Element) =>
    element.matches(mereButtons) ||
    (pressed.has(element) &&
      !element.matches('input,textarea,select,option,label,summary,a[href]:not([href^="#"],[href^="javascript:"])'))
  /** Of two, that is the one that is filled while the other has the colour behind both, or has the thicker border. What sends a form, or lies over the page, is no choice. */
  const looksOf = (element: Element) => {
    const { own, all } = besideOf(element)
    if (all.length !== 2 || !isButton(element) || choiceOf(element)) return ''
    // Each has to be the other one's neighbour, too.
    const [one, other] = all.map((each) => {
      const button = [each, ...Array.from(each.querySelectorAll('*'))].find(isButton)
      return button && besideOf(button).own === each ? button : null
    })
    const isAction = (each: Element) => each.matches('form [type=submit], form button:not([type])')
    if (!one || !other || isAction(one) || isAction(other)) return ''
    // Of rows that can be pressed each second one is often filled.
    const isRow = one.getBoundingClientRect().bottom <= other.getBoundingClientRect().top
    if (isRow && !one.matches(mereButtons)) return ''
    for (let box = own.parentElement; box; box = box.parentElement)
      if (box.matches('body > header,nav,footer,dialog,[role=dialog]') || getComputedStyle(box).position === 'fixed')
        return ''
    const behind = colourOf(own.parentElement)
    const isFilled = (each: Element) => Number(colourOf(each) !== behind)
    const border = (each: Element) => Number.parseFloat(getComputedStyle(each).borderBottomWidth)
    const by = isFilled(one) - isFilled(other) || border(one) - border(other)
    return by === 0 ? '' : by > 0 === (own === all[0]) ? 'set' : 'left'
  }
  const contentOf = (element: Element) => {
    const field = element as HTMLInputElement
    if (element.localName === 'select') return (element as HTMLSelectElement).selectedOptions[0]?.text
    const state = element.getAttribute('aria-checked')
    if (state) return state === 'true' ? 'checked' : 'unchecked'
    if (!/^(?:input|textarea)$/.test(element.localName)) return choiceOf(element)
    if (isSecret(field)) return ''
    // The browser puts a made-up folder before the name of a file.
    if (field.type === 'file') return field.value.replace(/^.*\\/, '')
    return /^(?:checkbox|radio)$/.test(field.type) ? (field.checked ? 'checked' : 'unchecked') : field.value
  }
  /** Many a box is hidden, and painted beside its label, which is pressed in its place. */
  const boxOf = (element: Element) => {
    const { control } = element as HTMLLabelElement
    return control?.matches('[type=checkbox],[type=radio]') ? control : element
  }
  const forms = Array.from(document.forms)
  const formOf = (element: Element) => {
    const place = forms.indexOf((element as HTMLInputElement).form ?? element.closest('form')!)
    return place < 0 ? '' : String(place + 1)
  }
  const elements = found.slice(0, order.elements).map((element): LookedElement => {
    const box = element.getBoundingClientRect()
    return {
      tag: element.localName,
      type: String((boxOf(element) as HTMLInputElement).type ?? ''),
      text: short(labelOf(element), 200),
      role: element.getAttribute('role') ?? '',
      ariaLabel: short(element.getAttribute('aria-label') || element.getAttribute('title'), 200),
      placeholder: short((element as HTMLInputElement).placeholder, 200),
      href: String((element as HTMLAnchorElement).href || '').slice(0, 2000),
      value: ends(short(contentOf(boxOf(element)), 100_000)),
      x: Math.round(box.x + box.width / 2),
      y: Math.round(box.y + box.height / 2),
      w: Math.round(box.width),
      h: Math.round(box.height),
      disabled: element.matches(':disabled,[aria-disabled=true]'),
      form: formOf(element),
      looks: looksOf(element),
      count: short(countOf(element), 10),
    }
  })
  const text = withSums(lines.join('\n'))
  const has = (selector: string) => found.some((element) => element.matches(selector))
  const isAsking = /\b(?:verify|confirm) (?:that )?you(?:'re| are) (?:a )?human|are you a robot|unusual traffic/i.test(
    text,
  )
  const challenge = 'iframe[src*="hcaptcha.com"],iframe[src*="/recaptcha/"],iframe[src*="challenges.cloudflare.com"]'
  const isChallenge = (frame: Element) => frame.getBoundingClientRect().height > 60
  const password = has('input[type=password]')
  const signs = `${document.title} ${headings.join(' ')} ${location.pathname}`
  return {
    title: document.title,
    text: text.slice(0, order.chars),
    chars: text.length,
    headings,
    walls: {
      password,
      login: password || (has('[autocomplete~=username],input[type=email]') && /\b(?:sign|log)[ -]?in\b/i.test(signs)),
      captcha: (isAsking && text.length < 3000) || [...document.querySelectorAll(challenge)].some(isChallenge),
      payment: has('[autocomplete^=cc-],[name*=cardnumber i],[name*=card_number i],[name=cvc i],[name=cvv i]'),
    },
    elements,
    total: found.length,
    status:
      (performance.getEntriesByType('navigation')[0] as PerformanceNavigationTiming | undefined)?.responseStatus ?? 0,
  }
}

/** Runs in each page before its own scripts. Some keep a part of theirs to themselves, which everybody sees all the same. */
export function keepRoots(): void {
  const { attachShadow } = Element.prototype
  const roots = new WeakMap<Element, ShadowRoot>()
  Object.assign(globalThis, { vexoraRoots: roots })
  Element.prototype.attachShadow = function (how) {
    const root = attachShadow.call(this, how)
    roots.set(this, root)
    return root
  }
}
