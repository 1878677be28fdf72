import { controls } from '../seen/drawn-figures'

/** Something that can be set in a page, or a heading or a drawing beside it, which may tell what is. In pixels of the window. */
export interface Settable {
  one: Element
  /** What one scrolls by itself, such as a list, counts as a whole. */
  place: Element
  /**
   * The heading that it stands under, and its own words or, without any, what is drawn on it. Figures are left out of both: they change with what is set. What a
   * page paints has its look in both, since the next step may be painted in the same place.
   */
  under: string
  says: string
  /** 0 can't be set, 1 can be, 2 is. */
  weight: number
  left: number
  right: number
  top: number
  bottom: number
  /** It comes up only as one reads on to it, or lies behind another. */
  isFaded: boolean
}

export const settableParts = { controls, findSettable, othersLike }

/** Runs apart: of rows or cards that are all alike, those beside this one. Each has such a control. */
export function othersLike(row: Element, control: Element): Element[] {
  const kindOf = ({ localName, className }: Element) => `${localName} ${className}`
  return Array.from(row.parentElement?.children ?? []).filter(
    (other) =>
      other !== row &&
      kindOf(other) === kindOf(row) &&
      Array.from(other.getElementsByTagName(control.localName)).some((alike) => kindOf(alike) === kindOf(control)),
  )
}

/** Runs apart: all of the page, as far as it isn't closed or cut off. */
export function findSettable(controls: string): Settable[] {
  type Sides = Pick<Settable, 'left' | 'right' | 'top' | 'bottom'>
  interface Around {
    clip: Sides
    list: Element | null
    cursor: string
    /** It is a part of something that can be pressed. */
    isIn: boolean
    isFaded: boolean
  }
  const { vexoraRoots: roots } = globalThis as { vexoraRoots?: WeakMap<Element, ShadowRoot> }
  const allIn = (root: ParentNode): Element[] =>
    Array.from(root.querySelectorAll('*')).flatMap((one) => {
      const inner = one.shadowRoot ?? roots?.get(one)
      return inner ? [one, ...allIn(inner)] : [one]
    })
  const lettersOf = (text: string | null) =>
    (text ?? '')
      .slice(0, 300)
      .replace(/\P{L}+/gu, ' ')
      .trim()
      .slice(0, 60)
  const everywhere = { left: -1e6, right: 1e6, top: -1e6, bottom: 1e6 }
  const common = (one: Sides, other: Sides) => ({
    left: Math.max(one.left, other.left),
    right: Math.min(one.right, other.right),
    top: Math.max(one.top, other.top),
    bottom: Math.min(one.bottom, other.bottom),
  })
  const isScrolled = (one: Element, { overflowX, overflowY }: CSSStyleDeclaration) => {
    const first = one.firstElementChild
    // Where one chooses by pushing, the others are out of sight.
    const isChosen = first !== null && getComputedStyle(first).scrollSnapAlign.includes('center')
    return /auto|scroll/.test(`${overflowX}${overflowY}`) && !isChosen
  }
  const sidesOf = (one: Element): Sides => {
    const { left, right, top, bottom } = one.getBoundingClientRect()
    return { left, right, top, bottom }
  }
  const innerClip = ({ overflowX, overflowY }: CSSStyleDeclaration, box: Sides, clip: Sides): Sides => {
    if (`${overflowX}${overflowY}` === 'visiblevisible') return clip
    const own = common(box, clip)
    return {
      ...(overflowX === 'visible' ? { left: clip.left, right: clip.right } : { left: own.left, right: own.right }),
      ...(overflowY === 'visible' ? { top: clip.top, bottom: clip.bottom } : { top: own.top, bottom: own.bottom }),
    }
  }
  const usual = Number.parseFloat(getComputedStyle(document.body).fontSize)
  const isHeading = (one: Element, { fontSize, fontWeight }: CSSStyleDeclaration) => {
    const own = Array.from(one.childNodes, (node) => (node instanceof Text ? node.data : '')).join('')
    const looksSo = Number.parseFloat(fontSize) >= usual * 1.2 || Number(fontWeight) >= 600
    return (looksSo || one.matches('h1, h2, h3, h4, h5, h6, legend')) && /\p{L}{2}/u.test(own) && own.length < 80
  }
  const isDrawing = (one: Element, style: CSSStyleDeclaration, { width, height }: DOMRect) =>
    Math.min(width, height) >= 16 &&
    (/^(?:canvas|iframe)$/.test(one.localName) ||
      (Math.max(width, height) <= 240 &&
        (/^(?:img|svg)$/.test(one.localName) ||
          (one.childNodes.length === 0 &&
            (!/^rgba.*, 0\)$/.test(style.backgroundColor) || style.backgroundImage !== 'none')))))
  /** It leads to another page. */
  const isWay = (one: Element) =>
    one instanceof HTMLAnchorElement && /^http/.test(one.href) && one.href.split('#')[0] !== location.href.split('#')[0]
  const alike = new Map<Element, Map<string, number>>()
  const lookOf = (one: Element) => `${one.localName} ${one.className} ${one.getAttribute('style')}`
  const looksIn = (parent: Element) => {
    const looks = alike.get(parent) ?? new Map<string, number>()
    if (!alike.has(parent))
      for (const one of parent.children)
        for (const look of [one.localName, lookOf(one)]) looks.set(look, (looks.get(look) ?? 0) + 1)
    alike.set(parent, looks)
    return looks
  }
  const coloursOf = (one: Element) => {
    const { backgroundColor, borderColor } = getComputedStyle(one)
    return `${backgroundColor} ${borderColor}`
  }
  /** It is the only one among others that looks so. Of two, either may be the one that is set. */
  const looksOther = (one: Element) => {
    const parent = one.parentElement
    const looks = parent && looksIn(parent)
    if (looks?.get(lookOf(one)) !== 1) return false
    const alike = Array.from(parent?.children ?? []).filter(({ localName }) => localName === one.localName)
    return alike.length > 2 || new Set(alike.map(coloursOf)).size > 1
  }
  const inShort = (text: string) =>
    `${Array.from(text).reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) % 1e9, 7)}`
  const drawnOn = (one: Element) => {
    const parts = [one, ...Array.from(one.querySelectorAll('img, svg *, i')).slice(0, 30)]
    // Many a picture stands in its own address, and all of them begin alike. Letters that are pictures go by their class.
    const shapes = parts.flatMap((part) =>
      ['src', 'd', 'points', 'href', part.localName === 'i' ? 'class' : ''].map((name) => {
        const told = part.getAttribute(name) ?? ''
        return told.length + told.slice(0, 1000) + told.slice(-1000)
      }),
    )
    return inShort([...shapes, /url\(.*/.exec(getComputedStyle(one).backgroundImage)?.[0].slice(-1000)].join(' '))
  }
  /** A rough look is enough. Of a picture from elsewhere the browser gives none. */
  const paintedOn = (one: HTMLCanvasElement) => {
    const [width, height] = [8, 6]
    const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
    try {
      pen?.drawImage(one, 0, 0, width, height)
      return inShort(Array.from(pen?.getImageData(0, 0, width, height).data ?? [], (light) => light >> 6).join(''))
    } catch {
      return ''
    }
  }
  /** A mere number says by those beside it what it is for: one of 2 to 12 people, or of all the days of a month. */
  const numbersAround = (one: Element) => {
    const textOf = (box: Element | null) => box?.textContent?.trim() ?? ''
    let box: Element | null = /^\P{L}*\d\P{L}*$/u.test(textOf(one)) ? one : null
    while (box?.parentElement && !/\p{L}/u.test(textOf(box.parentElement))) box = box.parentElement
    const alike = box && box !== one ? Array.from(box.querySelectorAll(one.localName), textOf) : []
    const numbers = alike.flatMap((text) => text.match(/\d+/) ?? [])
    return numbers.length > 27 ? 'days' : numbers.length > 1 ? numbers.join(' ').slice(0, 60) : ''
  }
  const isSet = (one: Element) =>
    one.matches(
      ':checked, [aria-checked=true], [aria-pressed=true], [aria-selected=true], [aria-current]:not([aria-current=false])',
    ) ||
    one.querySelector(':checked') !== null ||
    (one.matches('input:not([type=checkbox], [type=radio]), textarea') && (one as HTMLInputElement).value !== '') ||
    looksOther(one) ||
    (one.parentElement?.matches('li, td, label') === true && looksOther(one.parentElement))

  const start: Around = { clip: everywhere, list: null, cursor: '', isIn: false, isFaded: false }
  const around = new Map<Element, Around>([[document.body, start]])
  const found: Settable[] = []
  const heads: { part: Element | null; says: string }[] = []
  for (const one of allIn(document.body)) {
    const outer = around.get(one.parentElement ?? (one.getRootNode() as ShadowRoot).host)
    const style = outer && getComputedStyle(one)
    if (!outer || style!.display === 'none') continue
    const box = one.getBoundingClientRect()
    const clip = style!.position === 'fixed' ? everywhere : outer.clip
    const { left, right, top, bottom } = common(box, clip)
    const isSeen = right - left >= 8 && bottom - top >= 8 && style!.visibility === 'visible'
    const isFaded = outer.isFaded || style!.opacity === '0'
    const mayPress = one.matches(controls) || (style!.cursor === 'pointer' && outer.cursor !== 'pointer')
    const isPart = mayPress && !isWay(one)
    const isList = isScrolled(one, style!)
    around.set(one, {
      clip: isList ? everywhere : innerClip(style!, box, clip),
      list: outer.list ?? (isList && box.height < innerHeight / 2 ? one : null),
      cursor: style!.cursor,
      isIn: outer.isIn || (mayPress && isSeen),
      isFaded,
    })
    if (!isSeen || outer.isIn) continue
    const isHead = !mayPress && isHeading(one, style!)
    if (isHead && !isFaded)
      heads.push({ part: one.parentElement?.parentElement ?? null, says: lettersOf(one.textContent) })
    if (!isPart && !isHead && (mayPress || !isDrawing(one, style!, box))) continue
    const painted = one instanceof HTMLCanvasElement ? paintedOn(one) : ''
    const words = lettersOf(one.getAttribute('aria-label') ?? one.getAttribute('name') ?? one.textContent)
    const says = words + painted || (isPart ? numbersAround(one) || drawnOn(one) : '')
    const under = (heads.findLast(({ part }) => part?.contains(one) !== false)?.says ?? '') + painted
    const weight = isPart ? 1 + Number(isSet(one)) : 0
    const place = outer.list ?? one
    const sides = outer.list ? sidesOf(outer.list) : { left, right, top, bottom }
    found.push({ ...{ one, place, under, says: `${one.localName} ${says}`, weight, isFaded }, ...sides })
  }
  return found
}
