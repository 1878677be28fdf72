import { hasSign, isOldPrice } from './said-lines'

/** In the page's own pixels, from its upper left corner. */
export type Box = readonly [x: number, y: number, width: number, height: number]

export const styles = [
  ...['display', 'visibility', 'opacity', 'position', 'float', 'overflow-x', 'clip-path', 'mask-image'],
  ...['-webkit-text-fill-color', '-webkit-background-clip', 'background-color', 'background-image', 'color-scheme'],
  ...['text-decoration-line', 'text-decoration-color', 'text-decoration-thickness', 'text-underline-offset'],
  ...['white-space-collapse', 'unicode-bidi', 'direction', 'transition-duration', 'animation-name'],
  ...['-webkit-text-security', '-webkit-text-stroke-width', 'text-shadow', 'filter', 'mix-blend-mode'],
]

/** Of these fields nobody reads the value. */
export const unreadFields = /^(?:password|hidden|checkbox|radio|file|range|color|image)$/i

/** What those styles mean for whoever reads there. Most elements of a page look like many others. */
export interface Look {
  isInline: boolean
  isBox: boolean
  isElsewhere: boolean
  isFixed: boolean
  isPositioned: boolean
  /** It has no part in the line through all that is around it. */
  isApart: boolean
  isClipping: boolean
  mayHideInside: boolean
  isMoving: boolean
  isFading: boolean
  isHidden: boolean
  opacity: number
  hasImage: boolean
  colour: string
  isStruck: boolean
  /** Somebody may see something else there, such as a line through it. */
  isDoubtful: boolean
  isWritten: boolean
  bidi: string
  direction: string
  /** Empty for one that is no plain colour. */
  ink: string
  /** What is drawn may lie elsewhere than its letters, or have another colour. */
  isAltered: boolean
  isDark: boolean
}

/** Given the values of `styles`, in their order. */
export function lookOf(values: readonly string[]): Look {
  const style = (name: string) => values[styles.indexOf(name)] ?? ''
  const display = style('display')
  const isInline = /^(?:inline|contents|ruby|table-cell)/.test(display)
  const position = style('position')
  const isElsewhere = /absolute|fixed/.test(position)
  const isMoving = !/^(?:none)?$/.test(style('animation-name'))
  const decoration = style('text-decoration-line')
  const isLine = !isClear(style('text-decoration-color')) && style('text-decoration-thickness') !== '0px'
  const isCut = [style('clip-path'), style('mask-image')].some((one) => one !== 'none' && one !== '')
  const image = style('background-image')
  const isFilled = style('-webkit-background-clip') === 'text'
  return {
    ...{ isInline, isElsewhere, isMoving, isFixed: position === 'fixed', isPositioned: position !== 'static' },
    isBox: isInline && !/^(?:inline|contents)$/.test(display),
    isApart: isElsewhere || /^inline-/.test(display) || style('float') !== 'none',
    isClipping: /hidden|clip/.test(style('overflow-x')),
    mayHideInside: /hidden|auto|scroll/.test(style('overflow-x')),
    isFading: isMoving || /[1-9]/.test(style('transition-duration')),
    isHidden: /hidden|collapse/.test(style('visibility')),
    opacity: Number(style('opacity') || 1),
    hasImage: image.includes('('),
    colour: style('background-color'),
    isStruck: decoration.includes('line-through') && isLine,
    isDoubtful:
      isCut ||
      display === 'ruby-text' ||
      (display === 'inline' && image.includes('gradient') && !isFilled) ||
      (decoration.includes('underline') && Number.parseFloat(style('text-underline-offset')) < -2),
    isWritten: /preserve|break/.test(style('white-space-collapse')),
    ...{ bidi: style('unicode-bidi'), direction: style('direction') },
    ink: isFilled ? '' : style('-webkit-text-security') === 'none' ? style('-webkit-text-fill-color') : 'transparent',
    isAltered:
      [style('text-shadow'), style('filter')].some((one) => one !== 'none' && one !== '') ||
      Number.parseFloat(style('-webkit-text-stroke-width')) > 0 ||
      !/^(?:normal)?$/.test(style('mix-blend-mode')),
    isDark: style('color-scheme').includes('dark'),
  }
}

/** An element, or what a style puts there. */
export interface Shape {
  /** "p", "::before" */
  name: string
  box: Box
  /** What lies above others has a higher one. */
  layer: number
  look: Look
}

/** Of a text what stands in one line. */
export interface Run {
  text: string
  /** Not known of a text without a place, and of one whose lines aren't told apart. */
  box?: Box | undefined
}

export interface DrawnLines {
  enter(shape: Shape): void
  write(runs: readonly Run[]): void
  /** What stands in a field is no part of the line around it. */
  writeAside(text: string): void
  leave(): void
  all(): string[]
}

interface Level {
  name: string
  layer: number
  opacity: number
  /** Squeezed into a dot. */
  isGone: boolean
  /** So is what lies apart from its lines. */
  isShut: boolean
  isMoving: boolean
  isAltered: boolean
  isHidden: boolean
  /** It comes to light by itself. */
  isComing: boolean
  isStruck: boolean
  /** Somebody may see something else there, such as a line through it. */
  isDoubtful: boolean
  isWritten: boolean
  isPressed: boolean
  /** Which way its letters run, whatever letters these are. */
  runs: string
  ink: string
  clip: Box | undefined
  isBlock: boolean
  isBox: boolean
  /** The line that goes on behind what lies somewhere else. */
  outer?: Piece[]
}

interface Piece extends Run {
  level: Level
  line: readonly Piece[]
  at: number
  isCut?: boolean
}

interface Ground {
  box: Box
  layer: number
  at: number
  /** Empty for a picture, and for what lets something through. */
  colour: string
}

const page: Level = {
  ...{ name: '', layer: 0, opacity: 1, isGone: false, isHidden: false, isComing: false, isStruck: false },
  ...{ isShut: false, isMoving: false, isAltered: false },
  ...{
    isDoubtful: false,
    isWritten: false,
    isPressed: false,
    runs: '',
    ink: '',
    clip: undefined,
    isBlock: true,
    isBox: false,
  },
}
/** Many copies of what is hardly to be seen make it plain. */
const faint = { doubtful: 0.1, none: 0.0005 }
const paper = 'rgb(255, 255, 255)'
/** In pixels. Nobody reads smaller letters, and a line through a word is no higher. */
const least = { letter: 4, bar: 4 }
const pictures = /^(?:img|video|canvas|iframe|svg|object|embed)$/

/**
 * All that a page shows, line by line, as whoever looks at it reads it, and not as its markup has it: what a style writes stands among its words,
 * what nobody can see for certain is left out, and words are read in the order in which they lie there. Where a part of a line may not be seen, the
 * line is told with it and without: a "not" may be all that matters. It is told of by the browser itself (`drawn-page.ts`), or by a walk
 * through the page (`walk-page.ts`).
 */
export function openDrawnLines(): DrawnLines {
  const levels: Level[] = []
  const lines: Piece[][] = [[]]
  let line = lines[0]!
  const aside: string[] = []
  const grounds: Ground[] = []
  /** What may be drawn through a word, by where it lies. */
  const bars = new Map<number, Box[]>()
  let at = 0
  let needsBlank = false
  /** A sign before has turned round all that stands in this line. */
  let isTurned = false
  let isDark = false
  /** Then one can read on to the left. */
  let isRightToLeft = false

  const beginLine = () => {
    line = []
    lines.push(line)
  }
  const endLine = () => {
    if (line.length > 0) beginLine()
    needsBlank = false
    isTurned = false
  }

  function enter({ name, box, layer, look }: Shape): void {
    const above = levels.at(-1) ?? page
    const isPage = name === 'html' || name === 'body'
    // What a style writes belongs to the words of its element, however it is put there.
    const isWords = name.startsWith('::')
    const isInline = isWords || (look.isInline && name !== 'text')
    const isBox = look.isBox || (isWords && !look.isInline)
    const isElsewhere = look.isElsewhere && !isWords
    const outer = isElsewhere ? { outer: line } : {}
    if (isElsewhere) beginLine()
    else if (!isInline || name === 'br') endLine()
    else if (isBox) needsBlank = true
    const opacity = above.opacity * look.opacity
    const [, y, width, height] = box
    at += 1
    const isPicture = look.hasImage || pictures.test(name)
    if (isPicture || !isClear(look.colour))
      grounds.push({ box, layer, at, colour: isPicture || /[,/] 0?\.\d+\)$/.test(look.colour) ? '' : look.colour })
    if (height > 0 && height <= least.bar && width >= 6) {
      const place = Math.floor((y + height / 2) / 20)
      bars.set(place, [...(bars.get(place) ?? []), box])
    }
    isDark ||= isPage && look.isDark
    const isDot = look.mayHideInside && (width <= 1 || height <= 1) && !isPage
    isRightToLeft ||= look.direction === 'rtl'
    const isOverridden = look.bidi.includes('override')
    levels.push({
      ...{ name, layer, isHidden: look.isHidden, isBlock: !isInline, isBox, ...outer },
      // Many a text fades in only as one reads on.
      opacity: opacity < faint.none && above.opacity >= faint.none && look.isFading ? 1 : opacity,
      isGone: isDot || (look.isElsewhere ? !look.isFixed && above.isShut : above.isGone),
      isShut: (isDot && look.isPositioned) || (!look.isFixed && above.isShut),
      isMoving: above.isMoving || look.isMoving,
      isAltered: above.isAltered || look.isAltered,
      isComing: look.isHidden && (above.isComing || (!above.isHidden && look.isMoving)),
      isStruck: (above.isStruck && !look.isApart) || look.isStruck,
      isDoubtful: above.isDoubtful || look.isDoubtful,
      isWritten: look.isWritten,
      isPressed: above.isPressed || /^(?:a|button)$/.test(name),
      runs: isOverridden ? look.direction : isInline && !/isolate|plain/.test(look.bidi) ? above.runs : '',
      ink: look.ink,
      clip: look.isClipping && !isPage ? shared(above.clip, box) : above.clip,
    })
  }

  function put(level: Level, { text, box }: Run): void {
    const before = line.findLast((one) => one.text.trim() !== '')
    const isCents = level.name === 'sup' && /^\d\d$/.test(text.trim()) && /\d$/.test(before?.text ?? '')
    const isNext = needsBlank && text.trim() !== '' && !(box && before?.box && touches(before.box, box))
    if (text.trim()) needsBlank = false
    const words = `${isCents ? '.' : isNext ? ' ' : ''}${asDrawn(isTurned ? `\u202e${text}` : text, level.runs)}`
    isTurned = text.lastIndexOf('\u202e') > text.lastIndexOf('\u202c') || (isTurned && !text.includes('\u202c'))
    const piece = { level, line, at, text: words, box }
    at += 1
    const seen = box && level.clip ? (endOf(level.clip) - box[0]) / box[2] : 1
    const most = Math.floor(words.length * seen)
    if (seen >= 0.98 || most <= 0) line.push(piece)
    else line.push({ ...piece, text: words.slice(0, most) }, { ...piece, text: words.slice(most), isCut: true })
  }

  return {
    enter,
    write(runs) {
      const level = levels.at(-1) ?? page
      // Dots and numbers of a list.
      const isMark = level.name === '::marker' && !runs.some(({ text }) => /\p{L}/u.test(text) || hasSign(text))
      // Nor are those of a list that can be opened.
      if (isMark || /^::(?:picker-icon|checkmark)$/.test(level.name)) return
      for (const run of runs) {
        const [first = '', ...others] = level.isWritten ? run.text.split('\n') : [run.text]
        put(level, { ...run, text: first })
        for (const text of others) {
          endLine()
          put(level, { ...run, text })
        }
      }
    },
    writeAside(text) {
      aside.push(...text.split('\n').map((one) => one.replace(/\s+/g, ' ').trim()))
    },
    leave() {
      const { name, isBlock, isBox, outer } = levels.pop() ?? page
      if (outer) line = outer
      else if (isBlock) endLine()
      else if (isBox) needsBlank = true
      if (name === '::marker') put(page, { text: ' ' })
    },
    all() {
      const colours = new Set(['', paper, ...grounds.map(({ colour }) => colour)])
      const isAlike = new Map<string, boolean>()
      const mayBeLost = (ink: string) => {
        if (!isAlike.has(ink))
          isAlike.set(
            ink,
            [...colours].some((colour) => colour && isNear(ink, colour)),
          )
        return isAlike.get(ink)!
      }
      const above = grounds.toSorted((one, other) => other.layer - one.layer || other.at - one.at)
      const groundOf = ({ box, level, at }: Piece) => {
        const found = above.find(
          (one) => (one.layer < level.layer || (one.layer === level.layer && one.at < at)) && covers(one.box, box!),
        )
        return found ? found.colour : isDark ? '' : paper
      }
      const isSeen = ({ box, text, level }: Piece): boolean => {
        if (!text.trim()) return true
        if (level.isHidden) return level.isComing
        if (level.isMoving || level.isAltered) return true
        if (level.opacity < faint.none || level.isGone) return false
        return !box || (box[1] + box[3] > 0 && (isRightToLeft || endOf(box) > 0))
      }
      const isFaint = (piece: Piece): boolean => {
        const { box, level } = piece
        if (level.opacity < faint.doubtful || (level.ink && isClear(level.ink))) return true
        if (!box) return false
        return box[3] < least.letter || (level.ink !== '' && mayBeLost(level.ink) && isNear(level.ink, groundOf(piece)))
      }
      const isCovered = ({ box, level }: Piece) => {
        for (const one of above) {
          if (one.layer <= level.layer) return false
          if (covers(one.box, box!)) return true
        }
        return false
      }
      const isCrossed = ({ box }: Piece) => {
        const [x, y, width, height] = box!
        const place = Math.floor((y + height / 2) / 20)
        return [place - 1, place, place + 1].some((near) =>
          bars.get(near)?.some((bar) => {
            const middle = (bar[1] + bar[3] / 2 - y) / height
            return middle > 0.3 && middle < 0.75 && Math.min(endOf(bar), x + width) - Math.max(bar[0], x) > width / 2
          }),
        )
      }
      const isSure = (piece: Piece) =>
        !piece.text.trim() ||
        !(
          piece.isCut ||
          piece.level.isDoubtful ||
          isFaint(piece) ||
          (piece.box && (isCovered(piece) || isCrossed(piece)))
        )

      const shown = lines.map((line) => line.filter(isSeen)).filter((line) => line.some(({ text }) => text.trim()))
      const signs = signsBeside(shown)
      const told = shown.flatMap((line) => {
        const sure = line.filter(isSure)
        const words = sure.length === line.length ? [wordsOf(line)] : [wordsOf(line), wordsOf(sure)]
        const own = signs.get(line)
        return own ? words.map((text) => `${own} ${text}`) : words
      })
      const known = told
        .filter((line) => isSaying.test(line))
        .map(lettersOf)
        .join('\n')
      const otherwise = [...rowsIn(shown.flat()), ...stacksIn(shown), ...columnsIn(told)]
      const news = otherwise.filter((line) => isSentence.test(line) && !known.includes(lettersOf(line)))
      return [...new Set([...told, ...news, ...aside])].filter(Boolean)
    },
  }
}

const isSaying = /\p{L}\P{L}+\p{L}|\p{Lo}{4}/u
const isSentence = /\p{L}{2}\P{L}+\p{L}{2}|\p{Lo}{4}/u
const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '')

const endOf = ([x, , width]: Box) => x + width
const middleOf = ([, y, , height]: Box) => y + height / 2
const shared = (one: Box | undefined, other: Box): Box => {
  if (!one) return other
  const [x, y] = [Math.max(one[0], other[0]), Math.max(one[1], other[1])]
  return [x, y, Math.min(endOf(one), endOf(other)) - x, Math.min(one[1] + one[3], other[1] + other[3]) - y]
}
const covers = (one: Box, text: Box) => {
  const [x, y] = [text[0] + text[2] / 2, middleOf(text)]
  return one[0] <= x && endOf(one) >= x && one[1] <= y && one[1] + one[3] >= y
}
/** As letters of one word do. */
const touches = (one: Box, next: Box) =>
  Math.abs(middleOf(one) - middleOf(next)) < next[3] / 3 && Math.abs(next[0] - endOf(one)) < next[3] * 0.12

const isClear = (colour: string) => /^(?:transparent)?$|^rgba.*, 0(?:\.0\d*)?\)$|\/ 0(?:\.0\d*)?\)$/.test(colour)
const isNear = (one: string, other: string): boolean => {
  const [a, b] = [one, other].map((colour) => (/^rgb/.test(colour) ? colour.match(/[\d.]+/g)!.map(Number) : []))
  return a!.length > 2 && b!.length > 2 && [0, 1, 2].every((part) => Math.abs(a![part]! - b![part]!) < 12)
}

/** Some signs draw a line through the letter before them, and others turn a text round. */
function asDrawn(text: string, runs: string): string {
  const isTurned =
    runs === 'rtl' ? /[\p{scx=Latn}\p{scx=Cyrl}\p{scx=Grek}]/u : runs === 'ltr' ? /[\p{scx=Hebr}\p{scx=Arab}]/u : null
  const straight = isTurned?.test(text) ? turned(text) : text
  if (!/[\u0335-\u0338\u20d2-\u20e5\u202a-\u202e]/.test(straight)) return straight
  return straight
    .replace(/\u202e([^\u202c]*)\u202c?/g, (_, inner: string) => turned(inner))
    .replace(/[\u202a-\u202e]/g, '')
    .replace(/(?:[\p{L}\p{N}'’]\p{M}*[\u0335-\u0338\u20d2\u20d3\u20e5]\p{M}*\s?)+/gu, (struck) => {
      const words = struck.replace(/[\u0335-\u0338\u20d2\u20d3\u20e5]/g, '')
      return words.replace(/\S(?:.*\S)?/s, '~~$&~~')
    })
}
const turned = (text: string) => [...text].reverse().join('')

/** What no longer holds is marked as in the text of the page. */
function wordsOf(line: readonly Piece[]): string {
  const groups: { isStruck: boolean; text: string }[] = []
  for (const { text, level } of line) {
    const last = groups.at(-1)
    if (last && (last.isStruck === level.isStruck || !text.trim())) last.text += text
    else groups.push({ isStruck: level.isStruck, text })
  }
  const marked = groups.map(({ isStruck, text }) =>
    isStruck && !isOldPrice(text) ? text.replace(/\S(?:.*\S)?/s, '~~$&~~') : text,
  )
  return marked.join('').replace(/\s+/g, ' ').trim()
}

/** Words that lie beside one another, in whatever order they stand in the markup. */
function rowsIn(pieces: readonly Piece[]): string[] {
  const placed = pieces.filter(
    (one): one is Piece & { box: Box } => one.box !== undefined && /[\p{L}\p{N}]/u.test(one.text),
  )
  const rows: (typeof placed)[] = []
  for (const piece of placed.toSorted((one, other) => middleOf(one.box) - middleOf(other.box))) {
    const [first] = rows.at(-1) ?? []
    if (first && middleOf(piece.box) - middleOf(first.box) < first.box[3] / 3) rows.at(-1)!.push(piece)
    else rows.push([piece])
  }
  return rows.flatMap((row) => {
    const parts: (typeof placed)[] = []
    for (const piece of row.toSorted((one, other) => one.box[0] - other.box[0])) {
      const before = parts.at(-1)?.at(-1)
      if (before && piece.box[0] - endOf(before.box) < piece.box[3] * 0.8) parts.at(-1)!.push(piece)
      else parts.push([piece])
    }
    return parts.flatMap((part) => {
      const [first, ...others] = part
      if (others.every(({ line, at }, place) => line === first!.line && at > part[place]!.at)) return []
      const isRightToLeft = /[\p{scx=Hebr}\p{scx=Arab}]/u.test(first!.text)
      const isApart = (one: Box, next: Box) => next[0] - endOf(one) > next[3] * 0.12
      const words = part.map(({ text, box }, place) =>
        place > 0 && isApart(part[place - 1]!.box, box) ? [' ', text] : [text],
      )
      return (isRightToLeft ? words.reverse() : words).flat().join('').replace(/\s+/g, ' ').trim()
    })
  })
}

/** A sign that has a place of its own is about what lies beside it. That of a button only says what it does. */
function signsBeside(lines: readonly (readonly Piece[])[]): ReadonlyMap<readonly Piece[], string> {
  const placed = lines.flatMap((line) => {
    const boxes = line.flatMap(({ box, text }) => (box && text.trim() ? [box] : []))
    if (boxes.length === 0) return []
    const [left, top] = [0, 1].map((side) => Math.min(...boxes.map((box) => box[side]!))) as [number, number]
    const [right, bottom] = [Math.max(...boxes.map(endOf)), Math.max(...boxes.map(([, y, , height]) => y + height))]
    return [
      { line, text: wordsOf(line), isPressed: line.some(({ level }) => level.isPressed), left, top, right, bottom },
    ]
  })
  // Between − and + stands how many there are.
  const isAlone = (text: string) => hasSign(text) && !/[\p{L}\p{N}\p{Sc}]|^[+−]$/u.test(text)
  const signs = placed.filter(({ text, isPressed }) => !isPressed && isAlone(text)).slice(0, mostSigns)
  const worded = signs.length > 0 ? placed.filter(({ text }) => /\p{L}{2}|\p{Lo}/u.test(text)) : []
  const about = new Map<readonly Piece[], string>()
  for (const sign of signs) {
    const middle = (sign.top + sign.bottom) / 2
    const distance = (one: (typeof placed)[number]) => Math.max(one.left - sign.right, sign.left - one.right)
    const beside = worded.filter(({ top, bottom }) => top < middle && middle < bottom)
    const [nearest] = beside.toSorted((one, other) => distance(one) - distance(other))
    if (nearest) about.set(nearest.line, [about.get(nearest.line), sign.text].filter(Boolean).join(' '))
  }
  return about
}
const mostSigns = 300

/** Lines that lie above those that stand before them in the markup. */
function stacksIn(lines: readonly (readonly Piece[])[]): string[] {
  const ends = lines.map((line) => {
    const placed = line.flatMap(({ box }) => (box ? [box] : []))
    return [placed[0], placed.at(-1)] as const
  })
  const next = new Map<number, number>()
  for (const [at, [first]] of ends.entries())
    for (let later = at + 1; first && later <= at + 8 && later < ends.length; later += 1) {
      const over = ends[later]![1]
      const gap = over ? first[1] - over[1] - over[3] : -1
      if (over && gap > -2 && gap < first[3] * 0.8 && Math.max(over[0], first[0]) < Math.min(endOf(over), endOf(first)))
        next.set(later, at)
    }
  const below = new Set(next.values())
  return [...next.keys()].flatMap((start) => {
    if (below.has(start)) return []
    const stack = [start]
    while (next.has(stack.at(-1)!)) stack.push(next.get(stack.at(-1)!)!)
    return stack.map((at) => wordsOf(lines[at]!)).join(' ')
  })
}

/** Words that have a line each. */
function columnsIn(lines: readonly string[]): string[] {
  const columns: string[][] = [[]]
  for (const line of lines) {
    if (/^\P{L}*\p{L}+(?:\P{L}+\p{L}+)?\P{L}*$/u.test(line)) columns.at(-1)!.push(line)
    else columns.push([])
  }
  return columns.flatMap((words) => (words.length > 2 ? words.join(' ') : []))
}
