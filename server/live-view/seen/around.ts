import { controls, openFigures } from './drawn-figures'

export const aroundParts = { controls, openFigures }

/**
 * Runs in the page: what the row or card says that a control belongs to. Empty where it stands alone. Of several things to choose
 * from, such as days or sizes, only the chosen one is in it.
 */
export function around(control: Element, parts: typeof aroundParts = aroundParts): string {
  const nothing = ':not(*)'
  const buttons = 'button, [role=button]'
  const controls = `${buttons}, select`
  const silent = /^(?:script|style|noscript|template|textarea|datalist|svg|iframe)$/
  /** What a site says on each of its pages, such as its menu or a greeting. */
  const frame = ':is(header, nav, footer):not(:has(h1, h2, h3), :is(main, article, section, form, dialog, li, td) *)'
  const pressed = 'a, button, label, [role], [tabindex], [onclick]'
  const states =
    ':checked, [aria-selected=true], [aria-checked=true], [aria-pressed=true], [aria-current]:not([aria-current=false])'
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to the user.
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? '').replace(/\s+/g, ' ').trim()
  const label = textOf(control)
  /** Where the control stands, and where a part begins that has a heading or a line above it: blanks that no page has written. */
  const [here, part] = ['\v', '\f']
  /** Stands before cents that are written small, without a mark. */
  const cents = '\b'
  const isOrHas = (element: Element, what: string) => element.matches(what) || element.querySelector(what) !== null

  const groundOf = (element: Element | null): string => {
    const colour = element ? getComputedStyle(element).backgroundColor : 'rgb(255, 255, 255)'
    return /^rgba.*, 0\)$/.test(colour) ? groundOf(element!.parentElement) : colour
  }
  const isFilled = (element: Element) =>
    groundOf(element.querySelector(pressed) ?? element) !== groundOf(element.parentElement)
  /** Each page marks it in its own way: if not by a state, it is the one that looks different. */
  const chosenOf = (choices: Element[]): Element[] => {
    const marked = choices.filter((one) => isOrHas(one, states))
    const isSeen = (one: Element) => isFilled(one) || isOrHas(one, ':checked')
    // Where another one is filled, the markup has never heard of it.
    const isForgotten = !marked.some(isSeen) && choices.some(isFilled)
    if (marked.length > 0) return isForgotten ? choices.filter(isFilled) : marked
    /** Of two colours to choose from each has its own, and one a ring. */
    const lookOf = (one: Element) =>
      [one, one.querySelector(pressed) ?? one]
        .map((element) => getComputedStyle(element))
        .map((look) =>
          one.textContent?.trim()
            ? [look.backgroundColor, look.color, look.borderBottomColor, look.fontWeight]
            : [look.outlineStyle, look.boxShadow, look.borderBottomWidth, look.borderBottomColor],
        )
        .join()
    const open = choices.filter((one) => !isOrHas(one, ':disabled, [aria-disabled=true]'))
    const looks = open.map(lookOf)
    const isOther = (_: Element, place: number) => looks.filter((look) => look === looks[place]).length === 1
    return new Set(looks).size === 2 && open.length > 2 ? open.filter(isOther) : []
  }
  const isColoured = (element: Element) => {
    const [red = 0, green = 0, blue = 0] = (groundOf(element).match(/[\d.]+/g) ?? []).map(Number)
    return Math.max(red, green, blue) - Math.min(red, green, blue) > 40
  }
  /** Where all but one are in colour, they may be the chosen ones. What is sent tells that. */
  const isLeftOver = ([one, other]: Element[], group: Element[]) =>
    one !== undefined &&
    !other &&
    !isOrHas(one, states) &&
    !isColoured(one) &&
    group.every((each) => each === one || isColoured(each))
  /** What has no word is called so by who made it, as a colour is. */
  const nameOf = (one: Element) =>
    one.textContent?.trim() ||
    [one, ...Array.from(one.querySelectorAll('*')).slice(0, 20)]
      .map((each) => each.ariaLabel || each.getAttribute('title') || each.getAttribute('alt'))
      .find(Boolean) ||
    ''
  /** Of short things beside one another that can be pressed: those that are chosen, and those that say nothing. */
  const choicesIn = (box: Element): { chosen: Element[]; others: Element[] } => {
    // A list has its own choice, whatever stands beside it.
    const isChoice = (one: Element) =>
      !isOrHas(one, 'select') &&
      /^\s*\S[\s\S]{0,40}$/.test(nameOf(one)) &&
      (isOrHas(one, pressed) || getComputedStyle(one).cursor === 'pointer')
    const groups: Element[][] = []
    let before: Element | null = null
    for (const one of Array.from(box.children).slice(0, 100)) {
      const isNext = isChoice(one)
      if (isNext && before?.localName === one.localName) groups.at(-1)!.push(one)
      else if (isNext) groups.push([one])
      before = isNext ? one : null
    }
    const found = groups.flatMap((group) => {
      const own = group.filter((one) => one.contains(control))
      const seen = own.length > 0 ? own : chosenOf(group)
      const chosen = own.length === 0 && isLeftOver(seen, group) ? [] : seen
      // Days, hours and seats have numbers. Beside "Delete" stands what is to go.
      const isOver = group.length > 1 && group.every((one) => /\p{Nd}/u.test(one.textContent ?? ''))
      const isLeft = isOver || (group.length > 1 && own.length === 0 && seen.length > 0)
      return isLeft ? [{ chosen, others: group.filter((one) => !chosen.includes(one)) }] : []
    })
    return { chosen: found.flatMap((one) => one.chosen), others: found.flatMap((one) => one.others) }
  }

  const ofOthers = new Set<Element>()
  /**
   * Of plans side by side, each with a button below it, what stands above the others isn't told. One of them may be called “Your plan”. In a table each
   * has a column, and elsewhere two buttons are called alike: “Back” and “Buy” may be for one thing.
   */
  const leaveOthersIn = (box: Element) => {
    const own = control.getBoundingClientRect()
    const inLine = Array.from(box.querySelectorAll(`${buttons}, ${control.localName}`)).filter((one) => {
      const { top, bottom } = one.getBoundingClientRect()
      return one !== control && top < own.bottom && bottom > own.top
    })
    const cell = control.closest('tr:has(> :nth-child(3)) > td')
    const isOther = (one: Element) => textOf(one) === label || (cell && one.closest('td') !== cell)
    if (!label || !inLine.some(isOther)) return
    const beside = inLine.map((one) => one.getBoundingClientRect())
    const isAbove = (one: Element, { left, right }: DOMRect) => {
      const place = one.getBoundingClientRect()
      const middle = (left + right) / 2
      return place.bottom <= own.top + 1 && place.left < middle && middle < place.right
    }
    for (const row of [box, ...Array.from(box.querySelectorAll('*')).slice(0, 1000)]) {
      // Words in one line belong together, wherever they lie.
      const cells = Array.from(row.children).filter((one) => getComputedStyle(one).display !== 'inline')
      if (!cells.some((one) => isAbove(one, own))) continue
      for (const one of cells) if (!isAbove(one, own) && beside.some((other) => isAbove(one, other))) ofOthers.add(one)
    }
  }

  const { turned, figuresIn } = parts.openFigures(parts.controls)
  /** Lines, cells and buttons are set apart, however close they stand in the page's source. */
  const write = (element: Element, without: string): string => {
    const {
      display,
      visibility,
      color,
      textDecorationLine,
      textDecorationColor,
      textDecorationThickness,
      unicodeBidi,
    } = getComputedStyle(element)
    if (unicodeBidi.includes('override')) turned.add(element)
    if (display === 'none' || silent.test(element.localName)) return ' '
    if (element.localName === 'br') return '\n'
    if (element.localName === 'select' && element.contains(control)) return here
    if (element.localName === 'select')
      return ` ${Array.from((element as HTMLSelectElement).selectedOptions, ({ text }) => text).join(' ')} `
    if (element.localName === 'input') return countIn(element as HTMLInputElement)
    const { chosen, others } = choicesIn(element)
    const nodes = Array.from(element.childNodes)
    const figures = visibility === 'visible' ? figuresIn(nodes, true) : undefined
    const parts = nodes.map((node) => {
      const figure = figures?.get(node)
      if (figure !== undefined) return figure
      if (node.nodeType === 3) return visibility === 'visible' ? (node as Text).data.replace(/\s+/g, ' ') : ''
      const inner = node as Element
      if (inner === control) return here
      if (node.nodeType !== 1 || others.includes(inner) || ofOthers.has(inner)) return ' '
      if (inner.matches(frame) && !inner.contains(control)) return ' '
      if (chosen.includes(inner) && !inner.contains(control))
        return inner.textContent?.trim() ? write(inner, nothing) : ` ${nameOf(inner)} `
      return inner.matches(without) ? ' ' : write(inner, without)
    })
    const end = /^(?:inline|contents|ruby)$/.test(display) ? '' : /^(?:inline|table-cell)/.test(display) ? ' ' : '\n'
    const words = [signBy(element, '::before'), ...parts, signBy(element, '::after')].join('')
    // Nobody sees a line without a colour, or in that of its paper.
    const isLine = textDecorationColor === color && textDecorationThickness !== '0px'
    const text = textDecorationLine.includes('line-through') && isLine ? asStruck(words) : words
    if (isCents(element)) return cents + text
    // “Time”, and what that is: one says nothing without the other.
    const isNamed = element.matches('dt + dd')
    const isName = element.matches('dt:has(+ dd)') && text.trim() !== ''
    const colon = /[:：?？]\s*$/.test(text) ? ' ' : ': '
    return (isNamed ? ' ' : end) + (/^h[\dr]$/.test(element.localName) ? part : '') + text + (isName ? colon : end)
  }
  /** How many, or for when: many a shop has filled that in. */
  const countIn = ({ type, value }: HTMLInputElement) =>
    /^(?:number|date|time|month|week|datetime-local)$/.test(type) ||
    (/^(?:text|tel)$/.test(type) && /^\d{1,4}$/.test(value))
      ? ` ${value} `
      : ' '
  const isCents = (element: Element) => {
    const { localName, childElementCount, previousSibling, previousElementSibling, parentElement } = element
    if (childElementCount > 0 || !/^\s*\d\d\s*$/.test(element.textContent ?? '')) return false
    if (!/\d$/.test(previousSibling?.textContent ?? '')) return false
    const sizeOf = (one: Element) => Number.parseFloat(getComputedStyle(one).fontSize)
    const whole = previousSibling === previousElementSibling ? previousElementSibling : parentElement
    return localName === 'sup' || sizeOf(element) < sizeOf(whole!) * 0.8
  }
  /** A "✗" that a style puts there turns round what stands in the markup. */
  const signBy = (element: Element, part: string) => {
    const [, text = ''] = /^"([^"]{1,5})"$/.exec(getComputedStyle(element, part).content) ?? []
    return /^[\s\p{So}×≠¬]+$/u.test(text) ? ` ${text} ` : ''
  }
  /** What no longer holds, as in the text of the page. */
  const asStruck = (text: string) => text.replace(/[^\s~](?:[^\n\v\f~]*[^\s~])?/g, '~~$&~~')
  const inOne = (text: string) =>
    text
      .split(cents)
      .reduce((sum, after) => `${sum.trimEnd()}.${after}`)
      .split('\n')
      .map((line) => line.replace(/\s+/g, ' ').replace(/^[\s|·•/]+|[\s|·•/]+$/g, ''))
      .filter(Boolean)
      .join('\n')
      // “19” and “,99” may have a box each, as “7,” and “49” have.
      .replace(/(\d)\n(?=[.,]\d\d(?!\d))|^(\p{Sc}?\s?\d+,)\n(?=\d\d(?:\s?\p{Sc}|$))/gmu, '$1$2')
      // Many pages set a sum and its currency below one another.
      .replace(/^([^\d\n]{1,4})\n(?=\d)|^([\d.,'’]+)\n(?=[^\d\n]{1,4}$)/gm, '$1$2 ')
      .split('\n')
      // Many a price is written twice, once for those who have their pages read out. But two rides of one name are two.
      .filter((line, at, all) => !isMerePrice(line) || all.findIndex((other) => bare(other) === bare(line)) === at)
      .join(' · ')
  const bare = (line: string) => line.replace(/\s/g, '')
  const isMerePrice = (line: string) => /\p{Sc}/u.test(line) && !/\p{L}{4}|\p{Lo}{2}/u.test(line)
  /** Under the heading of another day stand other hours: the parts are called alike, but for their numbers. */
  const withoutLike = (text: string): string => {
    const [start = '', ...parts] = text.split(part)
    const titleOf = (one = '') => one.trimStart().split('\n')[0]!.trim()
    const formOf = (title: string) => title.replace(/\p{L}+/gu, 'a').replace(/\p{Nd}+/gu, '0')
    const own = titleOf(parts.find((one) => one.includes(here)))
    const isOther = (one: string) => /\p{Nd}/u.test(own) && titleOf(one) !== own && formOf(titleOf(one)) === formOf(own)
    return [start, ...parts.filter((one) => !isOther(one))].join(part)
  }
  /** Of a long text the part that the control stands in. */
  const besides = (box: Element, without = controls) => {
    const text = withoutLike(write(box, without))
    const whole = inOne(text)
    if (whole.length <= 60) return whole
    const [before = '', after = ''] = text.split(here)
    return inOne(`${before.slice(before.lastIndexOf(part) + 1)}\n${after.split(part)[0]}`) || whole
  }

  /**
   * In a timetable, what its row and its column are called: beside it stands how other lanes are taken at that hour. Which cells these are is seen by
   * where they lie, since some reach over several rows or columns, and others are hidden.
   */
  const inTimetable = (): string => {
    const cell = control.closest('td')
    const row = cell?.closest('tr')
    const rows = Array.from(cell?.closest('table')?.rows ?? []).slice(0, 100)
    if (!cell || !row || !isSmall(row)) return ''
    const { left, top, width, height } = cell.getBoundingClientRect()
    const placed = [...new Set([...rows, row])].flatMap(({ cells }) =>
      Array.from(cells, (one) => ({ one, box: one.getBoundingClientRect() })),
    )
    const lies = (start: number, end: number, middle: number) => start < middle && middle < end
    const beside = placed.filter(({ box }) => lies(box.top, box.bottom, top + height / 2)).map(({ one }) => one)
    const column = placed.filter(({ box }) => lies(box.left, box.right, left + width / 2)).map(({ one }) => one)
    // A title over the whole table names no lane.
    const named = column.filter(({ parentElement }) => (parentElement as HTMLTableRowElement).cells.length > 1)
    const head = named.slice(0, named.indexOf(cell)).findLast(({ localName }) => localName === 'th') ?? named[0]
    const own = column.flatMap((one) => (beside.includes(one) ? [] : textOf(one)))
    const others = beside.slice(1).flatMap((one) => (one === cell ? [] : textOf(one)))
    // A course may have no note, and nothing to press: that makes no timetable of its list.
    const isTaken = others.some((text) => own.includes(text) && (text || !others.some(Boolean)))
    // Each cell has a course of its own to press, and no column one that all rows have, such as “Details”.
    const isCourse = (one: Element) => {
      const [text, inner] = [textOf(one), one.querySelector(control.localName)]
      const isOften = () => placed.filter((other) => textOf(other.one) === text).length * 2 > rows.length
      return text === '' || (inner !== null && textOf(inner) === text && !isOften())
    }
    // In a calendar the first day of a week is pressed like the others, and names none of them.
    const isNamed = beside[0]?.querySelector(control.localName) === null
    const areCourses = isNamed && beside.length > 2 && rows.length > 3 && beside.slice(1).every(isCourse)
    const names = [beside[0], head].map((one) => (one ? textOf(one) : ''))
    return (isTaken || areCourses) && head && !beside.includes(head) && names.every((name) => name && name !== label)
      ? names.join(' · ')
      : ''
  }

  // A whole page with thousands of links is no row, and takes long to look through.
  const isSmall = (box: Element) => textOf(box).length < 3000
  const isInRow = (box: Element) =>
    isSmall(box) && Array.from(box.querySelectorAll(control.tagName)).filter((one) => textOf(one) === label).length < 2
  const slot = inTimetable()
  if (slot) return slot
  let box = control.parentElement
  // Between − and + stands only how many there are.
  while (box && isSmall(box) && !/\p{L}/u.test(besides(box))) box = box.parentElement
  if (!box || !isSmall(box)) return ''
  leaveOthersIn(box)
  // Where only links stand beside it, the cell before may say what all of them are for.
  let row: Element | null = box
  while (row && isInRow(row) && !besides(row, `a, ${controls}`)) row = row.parentElement
  const texts = [row && isInRow(row) ? besides(row, buttons) : '', besides(box, buttons)]
  return texts.find((text) => text && text.length <= 300) ?? ''
}

/** Runs in the page: whether a control is made to show a part of the site, by the place that it has there. */
export function isGuide(control: Element): boolean {
  const places = 'nav, [role=navigation], [role=menubar], [role=tablist], body > header, summary'
  return control.closest(places) !== null || control.matches('[aria-expanded], [aria-controls], [role=tab]')
}

/** Runs in the page. A card may be pressed in the place of the link in it. */
export function isNoLink(control: Element): boolean {
  return !control.closest('[href]') && !control.querySelector('[href]')
}

/** What of a frame is meant, from its corner: a control in it. */
export interface PartOfFrame {
  x: number
  y: number
  width: number
  height: number
}

/** Runs in the page: whether one has to read on to get to a control, be it within a small box or along a row of cards. */
export function isOutOfSight(control: Element, part?: PartOfFrame | null): boolean {
  const whole = control.getBoundingClientRect()
  const own = part ? new DOMRect(whole.x + part.x, whole.y + part.y, part.width, part.height) : whole
  const isBeyond = (sight: Pick<DOMRect, 'top' | 'left' | 'right' | 'bottom'>) =>
    own.bottom <= sight.top || own.right <= sight.left || own.top >= sight.bottom || own.left >= sight.right
  for (let box = control.parentElement; box && box !== document.body; box = box.parentElement) {
    const isLarger = box.scrollHeight > box.clientHeight || box.scrollWidth > box.clientWidth
    if (isLarger && getComputedStyle(box).overflow !== 'visible' && isBeyond(box.getBoundingClientRect())) return true
  }
  return isBeyond({ top: 0, left: 0, right: innerWidth, bottom: innerHeight })
}

export interface WayThere {
  /** Not where a page that takes long to draw was read only a part of the way. */
  isThere: boolean
  /** What has come in sight on the way, and has gone again. */
  passed: string
}

/**
 * Runs in the page: comes to a control window by window, as whoever reads on does. Many a part of a page comes only once it is in sight, or is only there for
 * as long, and who leaps over it never reads what stands there.
 */
export async function readOn(control: Element, part?: PartOfFrame | null): Promise<WayThere> {
  // A busy computer takes its time to draw, and a tab that nobody looks at isn't drawn at all. Some pages grow as one reads on.
  const most = {
    windows: 1000,
    gone: 200,
    ...(document.hidden ? { ms: 1000, toDraw: 100 } : { ms: 15_000, toDraw: 2000 }),
  }
  const isShown = (one: Element) => one.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  const isWritten = (one: Element) =>
    !one.matches('script, style, noscript, template') &&
    Array.from(one.childNodes).some((node) => node.nodeType === 3 && (node as Text).data.trim())
  let unseen = Array.from(document.querySelectorAll('body *')).filter((one) => !isShown(one) && isWritten(one))
  const seen: Element[] = []
  const look = () => {
    seen.push(...unseen.filter(isShown))
    unseen = unseen.filter((one) => !isShown(one))
  }
  const drawn = () =>
    new Promise<void>((goOn) => {
      requestAnimationFrame(() => setTimeout(goOn))
      setTimeout(goOn, most.toDraw)
    })
  const boxes: Element[] = []
  for (
    let one: Element | null = control.parentElement;
    one;
    one = one.parentElement ?? (one.getRootNode() as ShadowRoot).host ?? null
  )
    if (one === document.scrollingElement || getComputedStyle(one).overflow !== 'visible') boxes.unshift(one)
  /** How far it is until that is in sight there. */
  const wayIn = (box: Element, next: Element) => {
    const whole = next.getBoundingClientRect()
    const isPart = next === control && part
    const own = isPart ? new DOMRect(whole.x + part.x, whole.y + part.y, part.width, part.height) : whole
    const isPage = box === document.scrollingElement
    const sight = isPage ? new DOMRect(0, 0, innerWidth, innerHeight) : box.getBoundingClientRect()
    const way = (start: number, end: number, from: number, to: number) => {
      const left = start >= to ? end - to : end <= from ? start - from : 0
      return Math.sign(left) * Math.min((to - from) * 0.6, Math.abs(left))
    }
    return {
      top: way(own.top, own.bottom, sight.top, sight.bottom),
      left: way(own.left, own.right, sight.left, sight.right),
    }
  }
  // First each box comes in sight, and then what is in it, which may lie further on in those around it.
  const ways = [
    ...boxes.map((box, at) => [box, boxes[at + 1] ?? control] as const),
    ...boxes.map((box) => [box, control] as const).reverse(),
  ]
  // What comes in sight may also be written only then, and be wiped out again.
  const gone: string[] = []
  const noteGone = (all: MutationRecord[]) => {
    for (const node of all.flatMap(({ removedNodes }) => [...removedNodes]))
      if (!(node instanceof Element && node.matches('script, style, noscript, template')))
        gone.push(node.textContent?.slice(0, 2000) ?? '')
  }
  const watching = new MutationObserver(noteGone)
  watching.observe(document, { childList: true, subtree: true })
  const end = performance.now() + most.ms
  let isThere = true
  let left = most.windows
  for (const [box, next] of ways) {
    for (; left > 0 && isThere; left -= 1) {
      const by = wayIn(box, next)
      if (by.top === 0 && by.left === 0) break
      if (performance.now() >= end) {
        isThere = document.hidden
        break
      }
      const before = [box.scrollTop, box.scrollLeft].join()
      box.scrollBy({ ...by, behavior: 'instant' })
      if ([box.scrollTop, box.scrollLeft].join() === before) break
      await drawn()
      look()
    }
  }
  await drawn()
  noteGone(watching.takeRecords())
  watching.disconnect()
  const passed = [...seen.filter((one) => !isShown(one)).map((one) => one.textContent), ...gone.slice(-most.gone)]
  return { isThere, passed: passed.map((text) => text?.replace(/\s+/g, ' ').trim()).join('\n') }
}

/**
 * Runs in the page: what somebody sees near the control without its being drawn. A picture or a field tells it, or it comes up once the mouse rests
 * there, or in a list that is opened, and stands in the markup until then.
 */
export function paintedNear(control: Element): string {
  /** And no setting of a script. */
  const isSaying = /^(?=(?:\P{L}*\p{L}+){3}|.*\p{Lo}{4})[^{}[\]<>=;/\\_]{5,300}$/u
  let box = control
  while (box.parentElement && (box.parentElement.textContent ?? '').length < 1000) box = box.parentElement
  const drawn = [box, ...Array.from(box.querySelectorAll('*')).slice(0, 200)].flatMap((element) => [
    ...['title', 'alt', 'placeholder'].map((name) => element.getAttribute(name) ?? ''),
    element.localName === 'title' ? (element.textContent ?? '') : '',
    ...Array.from(element.attributes, ({ name, value }) =>
      name.startsWith('data-') && isSaying.test(value) ? value : '',
    ),
  ])
  const entries = control.matches('select')
    ? Array.from((control as HTMLSelectElement).options, ({ text }) => text)
    : []
  return [...new Set([control.closest('[title]')?.getAttribute('title') ?? '', ...drawn, ...entries])]
    .map((text) => text.replace(/\s+/g, ' ').trim())
    .filter((text) => /\p{L}{2}/u.test(text))
    .join('\n')
}

/** Runs in the page: whether a control lies on a picture or a drawing, or is one. What that says is no text that anybody could read here. */
export function isPictured(control: Element): boolean {
  const { left, top, width, height } = control.getBoundingClientRect()
  const isPicture = (element: Element) => {
    const box = element.getBoundingClientRect()
    const isDrawn =
      element.matches('img, canvas, video, svg, area') || /url\(/.test(getComputedStyle(element).backgroundImage)
    return isDrawn && box.width >= 200 && box.height >= 100
  }
  const inside = Array.from(control.querySelectorAll('*')).slice(0, 50)
  return [...inside, ...document.elementsFromPoint(left + width / 2, top + height / 2)].some(isPicture)
}
