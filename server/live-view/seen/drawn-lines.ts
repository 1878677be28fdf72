import { asHidden } from '#rules/pages/what-changed'
import { hasSign, isOldPrice } from '../gate/said-lines'
import { notesOn } from './beside-control'
import { type Box, besideShare, bottomOf, covers, endOf, middleOf, shared, touches } from './boxes'
import { filtered, isClear, isLost, nameOfColour, namesAmong } from './colour-names'
import { isSizeOfBox, onAmong, type Small, setAmong } from './drawn-boxes'
import type { Look, Place, Role } from './drawn-looks'
import { coloursOf, isStrong, marksAmong, noteText } from './looks-of-controls'
import { colourOfText, fillOf, largestSign, nameSigns, nameTones } from './looks-of-text'
import { linesOf } from './page-map'
import { type Block, type Cell, type Control, type Line, type Piece as Placed, rowsIn } from './page-rows'

/** An element, or what a style puts there. */
export interface Shape {
  /** "p", "::before" */
  name: string
  box: Box
  /** What lies above others has a higher one. */
  layer: number
  look: Look
  role?: Role
  /** Which picture it is, or what is drawn in it. */
  picture?: string
}

/** Of a text what stands in one line. */
export interface Run {
  text: string
  /** Not known of a text without a place. */
  box?: Box | undefined
  /** Its lines aren't told apart. */
  isWrapped?: boolean
  /** It is the value of a slider, whose knob stands so far along it, from 0 to 1. */
  slid?: number | undefined
}

export interface Drawn {
  /** On what stands beside the control where something is done. */
  notes: string[]
  lines: string[]
  /** Of those, what lies wholly below something else of its page, and not of a bar or window that stays over it. */
  covered: string[]
}

/** What of a page is in its window, in pixels. A bar that stays there covers only what can't be moved out from under it. */
export interface Window {
  height: number
  /** So far it is read on, of that length. */
  from: number
  length: number
}

export interface DrawnLines {
  enter(shape: Shape): void
  write(runs: readonly Run[]): void
  /** What a frame says has its place there. */
  embed(lines: readonly string[]): void
  leave(): void
  all(): Drawn
}

interface Level extends Sight, Spot {
  name: string
  box: Box
  look: Look
  layer: number
  /** Its own, and those of all that it lies in. */
  filters: string
  isStruck: boolean
  isInColumns: boolean
  /** So is all that lies in it. */
  slope: number
  /** Which way its letters run, whatever letters these are. */
  runs: string
  /** The nearest colour behind it, and how high that is. */
  ground: { colour: string; height: number; width: number }
  control: Control | undefined
  /** A style has put its words into a box of their own. */
  isSetApart: boolean
  /** Which picture it shows, with all that is drawn in it. */
  picture: string
  /** So much was written before it, also by us, and so much by the page alone. */
  start: number
  said: number
  /** Where the text goes on behind it. */
  outer: { block: Part; line: Line<Piece>; isBlock: boolean } | undefined
}

/** Whether somebody sees what lies in it. */
interface Sight {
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
  /** So is all that lies in it. */
  isFaded: boolean
  /** Which window that isn't open it lies in, if any. */
  shutIn: number
  /** Somebody may see something else there, such as a line through it. */
  isDoubtful: boolean
  /** With what it lies on. */
  isTurned: boolean
}

/** Where it lies, and how much of that is shown. */
interface Spot {
  isFixed: boolean
  putInto: Box | undefined
  /** One can read on to the side. */
  isRolling: boolean
  clip: Box | undefined
  /** For what lies apart from its lines. */
  outerClip: Box | undefined
}

interface Piece extends Placed {
  level: Level
  at: number
  isStruck: boolean
  isCut?: boolean
  /** It stands for a control that has no word. */
  isOurs?: boolean
  /** Its colour, where few words have that. */
  tone?: string
}
type Part = Block<Piece>

interface Ground {
  box: Box
  layer: number
  at: number
  isFixed: boolean
  /** What it was put into, if it lies apart from its lines. A list that is open lies over what is next to that. */
  putInto: Box | undefined
  /** Empty for a picture, and for what lets something through. */
  colour: string
  isThin: boolean
  /** All that lies behind it has this colour. */
  tint: string
  /** A window that isn't open covers nothing, and only what lies in it lies on it. */
  shutIn: number
}

const noLook = { isStaying: false, isCell: false, colour: '', ink: '', edges: {} } as unknown as Look
const page: Level = {
  ...{ name: '', box: [0, 0, 0, 0], look: noLook, layer: 0, opacity: 1, isGone: false, isHidden: false },
  ...{ isShut: false, isMoving: false, isAltered: false, isStruck: false, isDoubtful: false, isComing: false },
  ...{ isFaded: false, filters: '', shutIn: 0, isFixed: false, isInColumns: false, isRolling: false, isTurned: false },
  ...{ putInto: undefined, clip: undefined, outerClip: undefined, outer: undefined, control: undefined },
  ...{ slope: 0, runs: '', start: 0, said: 0, isSetApart: false, picture: '' },
  ground: { colour: '', height: 0, width: 0 },
}
/** Many copies of what is hardly to be seen make it plain. */
const faint = { doubtful: 0.1, none: 0.0005 }
const paper = 'rgb(255, 255, 255)'
/** In pixels, of those that can be on or off. */
const largestBox = 90
/** In pixels. Nobody reads smaller letters, or a text that has no more room for each, and a line through a word is no higher. */
const least = { letter: 4, ofText: 30, bar: 4 }
const pictures = /^(?:img|video|canvas|iframe|svg|object|embed)$/
/** What is nested deeper has no place of its own. */
const deepest = 300
/** In letters. A card that is one link reads like any text. */
const longestName = 200

/**
 * All that a page shows, as whoever looks at it reads it, and not as its markup has it: what a style writes stands among its words, what nobody can
 * see for certain is left out, and all is told where it lies. A line of which somebody may not see a part is told without that, and once more as a
 * whole, with "{hidden?}": a "not" may be all that matters. Whatever stands in braces is ours. It is told of by the browser itself
 * (`drawn-page.ts`), or by a walk through the page (`walk-page.ts`).
 */
export function openDrawnLines(window?: Window, done: readonly Place[] = []): DrawnLines {
  const levels: Level[] = []
  const root: Part = { name: 'html', box: [0, 0, 0, 0], look: noLook, items: [] }
  let block = root
  let line: Line<Piece> = []
  root.items.push(line)
  const grounds: Ground[] = []
  const controls: Control[] = []
  const frames: { frame: Part; place: Piece }[] = []
  const swatches: { place: Piece; colour: string }[] = []
  const signs: { place: Piece; picture: string }[] = []
  /** With where the middle of its knob is, from the left. */
  const sliders: { place: Piece; knob: number }[] = []
  const small: (Small & { control: Control | undefined })[] = []
  const labels: Piece[] = []
  /** What a page says in colours: “booked” in red. */
  const tinted: { place: Piece; colour: string }[] = []
  /** What may be drawn through a word, by where it lies. */
  const bars = new Map<number, Box[]>()
  let at = 0
  let written = 0
  let said = 0
  let letters = 0
  let needsBlank = false
  /** A sign before has turned round all that stands in this line. */
  let isTurned = false
  let isDark = false
  /** Then one can read on to the left. */
  let isRightToLeft = false
  /** Nobody can read on to what lies further at the right. */
  let end = Number.POSITIVE_INFINITY

  const endLine = () => {
    if (line.length > 0) {
      line = []
      block.items.push(line)
    }
    needsBlank = false
    isTurned = false
  }

  function enter({ name, box, layer, look: own, role, picture = own.picture }: Shape): void {
    const above = levels.at(-1) ?? page
    const drawing = picture && levels.findLast((one) => one.name === 'svg')
    if (drawing) drawing.picture += picture
    const filters = [own.filter, above.filters].filter(Boolean).join(' ')
    const fill = filtered(fillOf(own, box), filters)
    const look = fill === own.fill && !filters ? own : { ...own, fill, frame: filtered(own.frame, filters) }
    const isPage = name === 'html' || name === 'body'
    // What a style writes belongs to the words of its element, however it is put there.
    const isWords = name.startsWith('::')
    const isInline = isWords || (look.isInline && name !== 'text')
    const isElsewhere = look.isElsewhere && !isWords
    const isInColumns = above.isInColumns || look.isInColumns
    const outer = openPart({ name, box, look, items: [], isInColumns }, isInline, isElsewhere)
    at += 1
    isDark ||= isPage && look.isDark
    if (isPage && look.isClipping) end = Math.min(end, levels[0]?.box[2] || box[2])
    isRightToLeft ||= look.direction === 'rtl'
    const runsOn = isInline && !/isolate|plain/.test(look.bidi)
    const level: Level = {
      ...{ name, box, look, layer, filters, isInColumns, outer, start: written, said, control: above.control },
      ...sightOf(above, look, box, isPage, at),
      ...spotOf(levels, look, box, isPage, isElsewhere),
      picture: drawing ? '' : picture,
      isSetApart: isWords && !look.isInline,
      isStruck: (above.isStruck && !look.isApart) || look.isStruck,
      slope: look.slope || above.slope,
      runs: look.bidi.includes('override') ? look.direction : runsOn ? above.runs : '',
      ground: isClear(look.fill) || isPage ? above.ground : { colour: look.fill, height: box[3], width: box[2] },
    }
    noteGround(level)
    noteBar(box)
    if (above.control) paintControl(above.control, level)
    if (role && (role.isControl || role.isHere || role.state)) level.control = openControl(role, level, above)
    levels.push(level)
  }

  /** Gives where the text goes on behind it, if it has a place of its own there. */
  function openPart(part: Part, isInline: boolean, isElsewhere: boolean): Level['outer'] {
    const { name, look } = part
    const isWords = name.startsWith('::')
    const isOwn = (!isInline || look.isBox || isElsewhere) && !isWords && levels.length < deepest
    if ((isWords && !look.isInline) || name === 'tspan') needsBlank = true
    if (name === 'br' || (!isOwn && !isInline)) endLine()
    if (!isOwn) return undefined
    const outer = { block, line, isBlock: !isInline && !isElsewhere }
    if (outer.isBlock) endLine()
    if (isElsewhere || !isInline) block.items.push(part)
    else line.push(part)
    block = part
    line = []
    part.items.push(line)
    needsBlank = false
    return outer
  }

  /** What lies behind others, or over them. */
  function noteGround({ name, box, layer, look, isFixed, putInto, shutIn }: Level): void {
    const isPicture = look.hasImage || look.isFrosted || pictures.test(name)
    if (!isPicture && isClear(look.colour)) return
    const letsThrough = Number(/[,/] (0?\.\d+)\)$/.exec(look.colour)?.[1] ?? 1) < 0.8
    grounds.push({
      ...{ box, layer, at, isFixed, putInto, shutIn, tint: look.isTint ? look.colour : '' },
      colour: isPicture || letsThrough ? '' : look.colour,
      isThin: (letsThrough && !isPicture) || look.isTint,
    })
  }

  function noteBar(box: Box): void {
    if (box[3] <= 0 || box[3] > least.bar || box[2] < 6) return
    const place = Math.floor(middleOf(box) / 20)
    bars.set(place, [...(bars.get(place) ?? []), box])
  }

  /** Many a button is painted by what lies in it. */
  function paintControl(control: Control, { look, box }: Level): void {
    const isFilling = !isClear(look.fill) && box[2] * box[3] > (control.box[2] * control.box[3]) / 2
    if (isFilling && !control.holdsOthers && isStrong(nameOfColour(look.fill))) control.colour = look.fill
  }

  function openControl(role: Role, { name, box, layer, look, filters }: Level, above: Level): Control {
    if (above.control) above.control.holdsOthers = true
    const control = {
      ...{ ...role, ...coloursOf(look, above.ground.height <= 160 ? above.ground.colour : ''), name, box, layer },
      ...{ look: { ...look, ink: filtered(look.ink, filters) }, letters: 0, longest: 0 },
      lies: nameOfColour(above.ground.colour || paper),
    }
    controls.push(control)
    return control
  }

  function put(level: Level, { text, box: whole = level.box, isWrapped, slid }: Run, isOurs = false): void {
    const box = footOf(whole, level.slope)
    const isBlank = text.trim() === ''
    const before = isBlank ? undefined : line.findLast((one): one is Piece => 'text' in one && one.text.trim() !== '')
    const isCents = level.name === 'sup' && /^\d\d$/.test(text.trim()) && /\d$/.test(before?.text ?? '')
    const isNext = needsBlank && !isBlank && !(before && touches(before.box, box) && /[\p{L}\p{N}]$/u.test(before.text))
    if (!isBlank) {
      needsBlank = false
      written += 1
      if (!isOurs) said += 1
      letters += text.length
      if (level.control) noteText(level.control, text, level.look, level.filters)
    }
    const raised =
      level.name === 'sup' && !isCents ? text.replace(/\d/g, (digit) => '⁰¹²³⁴⁵⁶⁷⁸⁹'[Number(digit)]!) : text
    const plain = isOurs ? raised : raised.replaceAll('{', '(').replaceAll('}', ')')
    const words = `${isCents ? '.' : isNext ? ' ' : ''}${asDrawn(isTurned ? `\u202e${plain}` : plain, level.runs)}`
    isTurned = text.lastIndexOf('\u202e') > text.lastIndexOf('\u202c') || (isTurned && !text.includes('\u202c'))
    const { control, isStruck, clip } = level
    const isUpright = box[3] > box[2] * 1.5 && words.trim().length > 2
    const piece: Piece = { level, at, text: words, box, control, isStruck, isWrapped: isWrapped || isUpright }
    at += 1
    const colour =
      isBlank || isOurs || control || /^h\d$/.test(block.name)
        ? ''
        : colourOfText(level.look.ink, level.filters, level.ground)
    if (colour) tinted.push({ place: piece, colour })
    if (slid !== undefined) sliders.push({ place: piece, knob: box[0] + box[3] / 2 + slid * (box[2] - box[3]) })
    else if (!isBlank && !control) labels.push(piece)
    line.push(...(isBlank || !clip ? [piece] : cutBy(clip, piece)))
  }

  /** What stands beside the same sign elsewhere may tell what this one does. */
  function putSign(level: Level): void {
    put(level, { text: '' }, true)
    signs.push({ place: line.at(-1) as Piece, picture: level.picture })
  }

  /** Its name depends on what other colours there are. */
  function putSwatch(level: Level): void {
    put(level, { text: '{}' }, true)
    swatches.push({ place: line.at(-1) as Piece, colour: level.ground.colour })
  }

  /** A box or a switch that the page draws itself has no state, and is seen by what lies in it. */
  function noteSmall({ name, box, look, picture, ground, opacity, isHidden, control, said: before }: Level): void {
    const { isAbove, isBelow, isBeside } = look.edges
    const isPainted = ground !== (levels.at(-1) ?? page).ground
    const isDrawing = name === 'svg'
    const hasInk = picture || isDrawing || isPainted || isAbove || isBelow || isBeside
    const isDrawn = !isHidden && opacity > faint.doubtful && hasInk
    if (!isDrawn || box[2] < 3 || box[3] < 3 || box[2] > largestBox || box[3] > largestBox) return
    const isBox = isDrawing || (!pictures.test(name) && (isPainted || look.frame !== ''))
    const isFree = look.isPressed && !control?.state && control?.box !== box && control?.name !== 'a'
    const mayBeOn = isBox && isFree && said === before && isSizeOfBox(box)
    small.push({ box, control, picture, frameWidth: look.frameWidth, mayBeOn })
  }

  /** A switch may have no word, and its name stand beside it. Then only its state, its knob or its colour tells anything. */
  function tellWordless(level: Level): void {
    const { box, control, ground } = level
    const isFilled = ground !== (levels.at(-1) ?? page).ground
    const isPainted = isFilled && isSwatch(level)
    if (!control) {
      if (isPainted) putSwatch(level)
      return
    }
    const isSwitch = control.state || (isPainted && box[2] > box[3] * 1.4)
    if (isFilled && isKnob(box, control.box)) control.hasKnob = true
    if (isPainted && control.hasKnob && !control.state && isOn(nameOfColour(control.colour))) control.state = '☑'
    if (control.isSlider && isDot(box)) control.knob ??= box
    if (control.box !== box) {
      // A dot in a button tells the same as its colour.
      if (isPainted && !isStrong(nameOfColour(control.colour))) control.colour = ground.colour
    } else if (control.knob) {
      putOurs(level, control.isHere ? '…' : '')
      sliders.push({ place: line.at(-1) as Piece, knob: control.knob[0] + control.knob[2] / 2 })
    } else if (control.isHere || isSwitch) {
      putOurs(level, control.state || '…')
      control.state = ''
    }
  }

  function putOurs(level: Level, text: string): void {
    put(level, { text }, true)
    Object.assign(line.at(-1)!, { isOurs: true })
  }

  return {
    enter,
    write(runs) {
      const level = levels.at(-1) ?? page
      // Dots of a list, and the signs of one that can be opened.
      const isSaying = (text: string) => /[\p{L}\p{N}]/u.test(text) || (level.name === '::marker' && hasSign(text))
      const isMark = /^::(?:marker|picker-icon|checkmark)$/.test(level.name)
      if (isMark && !runs.some(({ text }) => isSaying(text))) return
      for (const run of runs) {
        const [first = '', ...others] = level.look.isWritten ? run.text.split('\n') : [run.text]
        put(level, { ...run, text: first })
        for (const text of others) {
          endLine()
          put(level, { ...run, text })
        }
      }
    },
    embed(told) {
      if (told.length === 0) return
      const { box } = levels.at(-1) ?? page
      line = []
      const frame = { name: 'iframe', box, look: noLook, items: [], told }
      block.items.push(frame, line)
      const own = levels.at(-1) ?? page
      const level = { ...own, look: { ...own.look, ink: '' } }
      frames.push({ frame, place: { level, at, text: 'frame', box, control: undefined, isStruck: false } })
      written += told.length
    },
    leave() {
      const level = levels.pop() ?? page
      const { name, box, outer } = level
      if (level.picture && box[3] <= largestSign) putSign(level)
      noteSmall(level)
      if (written === level.start) tellWordless(level)
      if (outer) {
        block = outer.block
        line = outer.line
        if (outer.isBlock) {
          line = []
          block.items.push(line)
        }
      }
      if (level.isSetApart) needsBlank = true
      if (name === '::marker') put(page, { text: ' ', box })
    },
    all() {
      const colours = new Set(['', paper, ...grounds.map(({ colour }) => colour)])
      const isAlike = new Map<string, boolean>()
      const mayBeLost = (ink: string) => {
        if (!isAlike.has(ink))
          isAlike.set(
            ink,
            [...colours].some((colour) => isLost(ink, colour)),
          )
        return isAlike.get(ink)!
      }
      const above = grounds.toSorted((one, other) => other.layer - one.layer || other.at - one.at)
      const isThere = ({ shutIn }: Ground, level: Level) => shutIn === 0 || shutIn === level.shutIn
      const groundOf = ({ box, level, at }: Piece) => {
        const found = above.find(
          (one) =>
            (one.layer < level.layer || (one.layer === level.layer && one.at <= at)) &&
            isThere(one, level) &&
            covers(one.box, box),
        )
        return found ? found.colour : isDark ? '' : paper
      }
      const isSeen = ({ box, text, level }: Piece): boolean => {
        if (!text.trim()) return true
        if (level.isHidden) return level.isComing
        if (level.isMoving || level.isAltered) return true
        if (level.opacity < faint.none || level.isGone) return false
        return bottomOf(box) > 0 && (isRightToLeft || endOf(box) > 0)
      }
      const isFaint = (piece: Piece): boolean => {
        const { box, level, text, isWrapped } = piece
        const [, , width, height] = box
        const { ink } = level.look
        if (level.opacity < faint.doubtful || (ink && isClear(ink))) return true
        if (box[0] >= end && !level.isRolling && !level.isMoving) return true
        // Letters may lie on top of one another. Blanks of the markup aren't drawn.
        const letters = text.replace(/\s+/g, ' ').trim().length
        const isSqueezed =
          letters > 10 &&
          !text.includes('{') &&
          !level.name.startsWith('::') &&
          (isWrapped ? width * height < letters * least.ofText : Math.max(width, height) < letters * 1.5)
        return height < least.letter || isSqueezed || (mayBeLost(ink) && isLost(ink, groundOf(piece)))
      }
      /** Who reads on sees what was below a bar that stays. */
      const comesOut = ([, y, , height]: Box, bar: Box) => {
        if (!window) return true
        const [top, bottom, further] = [
          bar[1] - window.from,
          bottomOf(bar) - window.from,
          window.length - window.height,
        ]
        return (y >= bottom && bottom + height <= window.height) || (top >= height && y + height - top <= further)
      }
      const coverOf = ({ box, level }: Piece): Ground | undefined => {
        for (const one of above) {
          if (one.layer <= level.layer) return undefined
          const isOver = !one.isThin && isThere(one, level) && covers(one.box, box)
          if (isOver && (!one.isFixed || level.isFixed || !comesOut(box, one.box))) return one
        }
        return undefined
      }
      const isCrossed = ({ box }: Piece) => {
        const [x, y, width, height] = box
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
        // What is painted for it lies on it.
        piece.isOurs ||
        !(piece.isCut || piece.level.isDoubtful || isFaint(piece) || coverOf(piece) || isCrossed(piece))

      for (const { frame, place } of frames)
        if (!isSeen(place)) frame.told = []
        else if (!isSure(place)) frame.told = frame.told?.map(asHidden) ?? []

      const tints = above.filter(({ tint }) => tint)
      for (const one of controls) {
        const found = tints.find(({ box, layer }) => layer > one.layer && covers(box, one.box))
        if (found) one.colour = found.tint
      }
      const nameOf = namesAmong([
        ...controls.flatMap(({ colour, row, look }) => [colour, row, look.ink]),
        ...[...swatches, ...tinted].map(({ colour }) => colour),
      ])
      nameSigns(signs)
      for (const one of setAmong(controls, done)) one.state = '☑'
      for (const { box, control } of onAmong(small, isRightToLeft)) {
        const named = control ? undefined : nameOfBox(box, labels)
        if (control) control.state ||= '☑'
        else if (named) named.text = `☑ ${named.text.trimStart()}`
      }
      const marks = sliders.length > 0 ? labels.filter((one) => isSeen(one) && isSure(one)) : []
      for (const { place, knob } of sliders) place.text = markAt(place, knob, marks) || place.text
      nameTones(tinted, letters, nameOf)
      for (const { place, colour } of swatches) place.text = place.text.replace('{}', `{${nameOf(colour)}}`)
      const marksOf = marksAmong(controls, nameOf)
      const covered: string[] = []
      const isBelow = (part: Piece | string) => {
        if (typeof part === 'string') return false
        const cover = part.text.trim() ? coverOf(part) : undefined
        return !part.text.trim() || (cover?.isFixed === false && (!cover.putInto || covers(cover.putInto, part.box)))
      }
      const tell = (cell: Cell<Piece>) => {
        const sure = cell.parts.filter((part) => typeof part === 'string' || isSure(part))
        const text = wordsOf(sure, marksOf)
        if (!text && cell.parts.every(isBelow)) covered.push(wordsOf(cell.parts, marksOf))
        return { text, hidden: sure.length === cell.parts.length ? '' : wordsOf(cell.parts, marksOf) }
      }
      const rows = rowsIn(root, isSeen)
      const lines = linesOf(rows, tell)
      const notes = notesOn(rows, controls, nameOf, (parts) =>
        wordsOf(
          parts.filter((part) => typeof part === 'string' || isSure(part)),
          () => '',
        ),
      )
      return { notes, lines: lines.filter((one) => one.trim()), covered }
    },
  }
}

function sightOf(above: Level, look: Look, [, , width, height]: Box, isPage: boolean, at: number): Sight {
  const isDot = look.mayHideInside && (width <= 1 || height <= 1) && !isPage
  const opacity = above.opacity * look.opacity
  // What moves may be there at any moment.
  const isMoving = above.isMoving || look.isMoving
  const isFaded = above.isFaded || (opacity < faint.doubtful && !isMoving)
  const isTurned = look.isTurned !== (above.look.keepsDepth && above.isTurned)
  return {
    ...{ isMoving, isFaded, isTurned, isHidden: look.isHidden },
    // Many a text fades in only as one reads on.
    opacity: opacity < faint.none && above.opacity >= faint.none && look.isFading ? 1 : opacity,
    isGone: isDot || (look.isElsewhere ? !look.isFixed && above.isShut : above.isGone),
    isShut: (isDot && look.isPositioned) || (!look.isFixed && above.isShut),
    isAltered: above.isAltered || look.isAltered,
    isComing: look.isHidden && (above.isComing || (!above.isHidden && look.isMoving)),
    isDoubtful: above.isDoubtful || look.isDoubtful || (look.hidesBack && isTurned),
    shutIn: isFaded || (look.isHidden && !isMoving) ? above.shutIn || at : 0,
  }
}

function spotOf(levels: readonly Level[], look: Look, box: Box, isPage: boolean, isElsewhere: boolean): Spot {
  const above = levels.at(-1) ?? page
  const outer = isElsewhere ? (look.isFixed ? undefined : above.outerClip) : above.clip
  const clip = look.isClipping && !isPage ? shared(outer, box) : outer
  return {
    isFixed: look.isFixed || above.isFixed,
    putInto: isElsewhere ? (levels.findLast((one) => one.look.isPositioned) ?? page).box : above.putInto,
    isRolling: above.isRolling || (look.mayHideInside && !look.isClipping && !isPage),
    clip,
    outerClip: look.isPositioned || isPage ? clip : above.outerClip,
  }
}

/** Of a slider, what stands at its knob, above or below it, with its name: its value may be a mere “2” where people see “Tip” and “5 €”. */
function markAt({ box: [, y, width, height], at }: Piece, knob: number, labels: readonly Piece[]): string {
  const far = ({ box }: Piece) => Math.abs(box[0] + box[2] / 2 - knob)
  const isNear = ({ box }: Piece) => bottomOf(box) > y - 24 && box[1] < y + height + 24
  const mark = labels.filter(isNear).sort((one, other) => far(one) - far(other))[0]
  if (!mark || far(mark) > Math.max(12, width * 0.06)) return ''
  const name = labels.findLast((one) => one.at < at && Math.abs(one.box[1] - mark.box[1]) > 4)?.text.trim() ?? ''
  return `${name && name.length <= longestSlider ? `${name}: ` : ''}${mark.text.trim()}`
}
const longestSlider = 60

/** The words beside it in its line: a switch may lie at the other end of that. */
const nameOfBox = (box: Box, labels: readonly Piece[]): Piece | undefined =>
  labels
    .filter((one) => /\p{L}/u.test(one.text) && besideShare(one.box, box) > 0.5)
    .sort((one, other) => gapTo(one.box, box) - gapTo(other.box, box))[0]
const gapTo = (one: Box, other: Box) => Math.max(one[0] - endOf(other), other[0] - endOf(one))

/** Of a text what somebody sees, and apart from that what its box hides. */
function cutBy(clip: Box, piece: Piece): Piece[] {
  const { box, text } = piece
  const isBeyond = middleOf(box) < clip[1] || middleOf(box) > bottomOf(clip) || endOf(box) <= clip[0]
  const seen = isBeyond ? 0 : (endOf(clip) - box[0]) / Math.max(1, box[2])
  const most = Math.max(0, Math.floor(text.length * seen))
  if (seen >= 0.98) return [piece]
  if (most === 0) return [{ ...piece, isCut: true }]
  return [
    { ...piece, text: text.slice(0, most) },
    { ...piece, text: text.slice(most), isCut: true },
  ]
}

/** In a narrow column many a heading leans over the next ones, and belongs to what lies at its lower end. */
function footOf([x, y, width, height]: Box, slope: number): Box {
  const line = Math.min(width, 24)
  return slope === 0 ? [x, y, width, height] : [slope < 0 ? x : x + width - line, y, line, height]
}

const isDot = ([, , width, height]: Box): boolean =>
  height >= 8 && width >= 8 && width <= height * 2 && height <= width * 2

/** It slides from one end of its switch to the other. */
const isKnob = ([, , width, height]: Box, [, , whole, high]: Box): boolean =>
  height > high / 2 && width < whole * 0.7 && whole > high * 1.4 && whole < high * 3
/** One that is off is grey, or red beside a green one. That is never said of any: it might reassure somebody. */
const isOn = (colour: string) => isStrong(colour) && !/red/.test(colour)

/** A small square or dot of a colour, as in a legend. */
function isSwatch({ name, box: [, , width, height], ground, isDoubtful }: Level): boolean {
  const isSmall = width >= 5 && height >= 5 && width <= 48 && height <= 48
  const colour = isSmall && !isDoubtful && !pictures.test(name) ? nameOfColour(ground.colour) : ''
  return colour !== '' && colour !== 'white' && !(name.startsWith('::') && /^(?:grey|black)$/.test(colour))
}

/** Some signs draw a line through the letter before them, and others turn a text round. */
function asDrawn(text: string, runs: string): string {
  const isTurned =
    runs === 'rtl'
      ? /[\p{scx=Latn}\p{scx=Cyrl}\p{scx=Grek}]|^\P{L}*$/u
      : runs === 'ltr'
        ? /[\p{scx=Hebr}\p{scx=Arab}]/u
        : null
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

/** What no longer holds is marked as in the text of the page, and what can be pressed stands in brackets, but for links in a text. */
function wordsOf(parts: readonly (Piece | string)[], marksOf: (control: Control) => string): string {
  interface Group {
    control: Control | undefined
    isStruck: boolean
    tone: string
    text: string
  }
  const groups: Group[] = []
  for (const part of parts) {
    const {
      text,
      control,
      isStruck,
      tone = '',
    } = typeof part === 'string' ? { text: part, control: undefined, isStruck: false } : part
    const last = groups.at(-1)
    const isSame = last && last.control === control && last.isStruck === isStruck && last.tone === tone
    if (last && (!text.trim() || isSame)) last.text += text
    else groups.push({ text, control, isStruck, tone })
  }
  const plain = groups.filter(({ control }) => !control || control.holdsOthers).map(({ text }) => text)
  const isText = (plain.join(' ').match(/\p{L}{2,}|\p{Lo}/gu) ?? []).length > 3
  const isNamed = ({ isHere, holdsOthers, letters, name }: Control) =>
    isHere || (!holdsOthers && letters <= longestName && !(name === 'a' && isText))
  let told = ''
  for (const [at, { control, isStruck, tone, text: said }] of groups.entries()) {
    const text = tone ? said.replace(/\s*$/, (end) => ` {${tone}}${end}`) : said
    const words = isStruck && !isOldPrice(said) ? text.replace(/\S(?:.*\S)?/s, '~~$&~~') : text
    const [begins, ends] = [groups[at - 1]?.control !== control, groups[at + 1]?.control !== control]
    if (!control || !isNamed(control)) told += words
    else {
      const state = begins && control.state ? `${control.state} ` : ''
      const end = /\s*$/.exec(words)![0]
      const start = begins ? `${/^\s*/.exec(words)![0]}[${state}` : ''
      told += `${start}${begins ? words.trimStart() : words}`.slice(0, ends && end ? -end.length : undefined)
      if (ends) told += `${marksOf(control)}]${end}`
    }
  }
  return told.replace(/\s+/g, ' ').trim()
}
