import { asHidden } from '#rules/pages/what-changed'
import { oneLine } from '#rules/text'

/** What somebody sees, though neither the markup nor the browser's own record of what it has drawn tells it. */
export interface SeenOtherwise {
  /** As it stands there. */
  words: string[]
  /** It stands in the markup alone. */
  unseen: string[]
  /** What is painted there, whoever has painted it: each is its own address. */
  pictures: string[]
}

/** Runs in the page, apart from its scripts. To look at each part of it takes as long as all else, so that is only done where somebody decides by it (`isAll`). */
export function seenOtherwise(isAll: boolean): SeenOtherwise {
  const most = { pictures: 10, pixels: 2_000_000, letters: 300_000, marked: 200 }
  const least = { width: 70, height: 10, drawing: 200 }
  const styleOf = (one: Element, part?: string) =>
    getComputedStyle(one, part) as CSSStyleDeclaration & { scrollMarkerGroup?: string }
  const canvases = isAll ? Array.from(document.querySelectorAll('canvas')) : []
  const pictures = canvases
    .filter(({ width, height }) => width > least.width && height > least.height && width * height < most.pixels)
    .filter((one) => one.checkVisibility())
    .slice(0, most.pictures)
    .flatMap((one) => {
      try {
        return one.toDataURL()
      } catch {
        // Nobody may read what it has from other sites.
        return []
      }
    })

  /** Letters may be mere outlines. Signs and small marks have none. */
  const drawn = isAll ? Array.from(document.querySelectorAll('svg')) : []
  const drawings = drawn
    .filter((one) => one.querySelectorAll('path, polygon, use').length > 0 && one.checkVisibility())
    .flatMap((one) => {
      const { width, height } = one.getBoundingClientRect()
      if (width < least.drawing || height < least.height || one.parentElement?.closest('svg')) return []
      const copy = one.cloneNode(true) as SVGElement
      for (const [name, value] of Object.entries({ width, height })) copy.setAttribute(name, `${value}`)
      const bytes = new TextEncoder().encode(new XMLSerializer().serializeToString(copy))
      const isLong = bytes.length > most.letters
      return isLong
        ? []
        : `data:image/svg+xml;base64,${btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))}`
    })
    .slice(0, most.pictures)

  const written = (one: Element, part: string) => /^"(.*)"/s.exec(styleOf(one, part).content)?.[1] ?? ''
  /** On the marks and buttons by which one scrolls. */
  const marksOn = (one: Element): string => {
    if (one.clientWidth === 0) return ''
    const { overflowX, overflowY, scrollMarkerGroup = 'none' } = styleOf(one)
    if (!/auto|scroll/.test(overflowX + overflowY)) return ''
    const inside = scrollMarkerGroup === 'none' ? [] : Array.from(one.querySelectorAll('*'))
    return [
      ...['left', 'right', 'up', 'down'].map((side) => written(one, `::scroll-button(${side})`)),
      ...inside.map((inner) => written(inner, '::scroll-marker')),
    ].join(' ')
  }

  const isClear = (colour: string) => /^rgba.*, 0(?:\.[01]\d*)?\)$/.test(colour)
  const groundOf = (one: Element | null): string => {
    const colour = one ? styleOf(one).backgroundColor : 'rgb(255, 255, 255)'
    return one && isClear(colour) ? groundOf(one.parentElement) : colour
  }
  /** A style may take its colour from what is marked in a text. */
  const isLost = (one: Element, part: string) => {
    const { color, backgroundColor } = styleOf(one, part)
    if (color === styleOf(one).color) return false
    return isClear(color) || color === (isClear(backgroundColor) ? groundOf(one) : backgroundColor)
  }
  const all = isAll ? Array.from(document.querySelectorAll('body *')) : []
  const isWriting = (one: Element) =>
    Array.from(one.childNodes).some((node) => node instanceof Text && node.data.trim())
  const writing = all.filter(isWriting)
  const beginning = writing.filter((one) => isLost(one, '::first-line'))
  /** Where a word is broken, a style may put more than a stroke. */
  const broken = writing.flatMap((one) => {
    const [, sign = ''] = /^"(.{2,})"$/s.exec(styleOf(one).hyphenateCharacter) ?? []
    return sign ? (one.textContent ?? '').replace(/\u00ad|$/g, sign) : []
  })
  const chosen = getSelection()
  const marked = [
    ...Array.from(CSS.highlights, ([name, ranges]) =>
      Array.from(ranges, (range) => [`::highlight(${name})`, range] as const),
    ).flat(),
    ...(chosen?.rangeCount ? [['::selection', chosen.getRangeAt(0)] as const] : []),
  ]
  const unseen = marked.slice(0, most.marked).flatMap(([part, one]) => {
    const { startContainer: start, startOffset, endContainer, endOffset } = one
    const around = start instanceof Element ? start : start.parentElement
    if (!around || !isLost(around, part)) return []
    const range = new Range()
    range.setStart(start, startOffset)
    range.setEnd(endContainer, endOffset)
    return range.toString()
  })
  return {
    pictures: [...pictures, ...drawings],
    unseen: [...unseen, ...beginning.map((one) => one.textContent ?? '')],
    words: [...all.map(marksOn).filter(Boolean), ...broken],
  }
}

/** A line is told without what nobody sees of it, and the whole of it only warns. */
export function withoutUnseen(lines: readonly string[], unseen: readonly string[]): string[] {
  const parts = unseen.flatMap((text) => text.split('\n').map(oneLine)).filter((text) => /[\p{L}\p{N}]/u.test(text))
  return lines.flatMap((line) => {
    const seen = parts.reduce((left, part) => left.replace(part, ' '), line)
    return seen === line ? line : [oneLine(seen), asHidden(line)].filter(Boolean)
  })
}
