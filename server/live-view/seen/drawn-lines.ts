import { asHidden } from '#rules/pages/what-changed'
import { hasSign } from '../gate/said-lines'
import { notesOn } from './beside-control'
import { type Box, covers, middleOf, touches } from './boxes'
import { filtered, isClear, nameOfColour, namesAmong } from './colour-names'
import { isSizeOfBox, onAmong, type Small, setAmong } from './drawn-boxes'
import { faint, type Level, noLook, outermost, type Part, type Piece, pictures, sightOf, spotOf } from './drawn-element'
import type { Look, Place, Role } from './drawn-looks'
import { type Ground, type InSight, openInSight, paper, rowAt, type Window } from './in-sight'
import { coloursOf, isStrong, marksAmong, noteText } from './looks-of-controls'
import { colourOfText, fillOf, largestSign, nameSigns, nameTones } from './looks-of-text'
import { linesOf } from './page-map'
import { type Cell, type Control, type Line, rowsIn } from './page-rows'
import { isDot, isKnob, isOn, isSwatch, markAt, nameOfBox } from './switches-and-sliders'
import { asDrawn, cutBy, footOf, wordsOf } from './words-as-drawn'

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
  /** What stands beside the control that is to be pressed: “{right of HERE: 5 €}”. */
  notes: string[]
  lines: string[]
  /** Those that lie wholly below something else. A bar or a window that stays over the page doesn't count: one can read on. */
  covered: string[]
}

export interface DrawnLines {
  enter(shape: Shape): void
  write(runs: readonly Run[]): void
  /** What a frame says has its place there. */
  embed(lines: readonly string[]): void
  leave(): void
  all(): Drawn
}

/** In pixels, of boxes and switches that can be on or off. */
const largestBox = 90
/** In pixels. A line through a word is no higher. */
const highestBar = 4
/** What is nested deeper has no place of its own. */
const deepest = 300

/**
 * Writes down a page as somebody sees it, and not as its markup has it. The page is told element by element, by the browser itself (`drawn-page.ts`) or by a
 * walk through it (`walk-page.ts`):
 *
 * 1. `enter` and `leave` begin and end an element, and `write` tells its texts. Here each is noted with its place and its colours.
 * 2. `all` decides what of that somebody sees (`in-sight.ts`), names colours and switches, and puts all into rows (`page-rows.ts`).
 *
 * What certainly nobody sees is left out. Where somebody may not see a part of a line, it is told without that part, and once more as a whole with “{hidden?}”,
 * since a “not” may be all that matters. Whatever stands in braces is our own note.
 */
export function openDrawnLines(window?: Window, done: readonly Place[] = []): DrawnLines {
  /** The element that is being told, and those that it lies in. */
  const levels: Level[] = []
  const root: Part = { name: 'html', box: [0, 0, 0, 0], look: noLook, items: [] }
  /** Where the next text goes. */
  let block = root
  let line: Line<Piece> = []
  root.items.push(line)
  const grounds: Ground[] = []
  const controls: Control[] = []
  const frames: { frame: Part; place: Piece }[] = []
  const swatches: { place: Piece; colour: string }[] = []
  const signs: { place: Piece; picture: string }[] = []
  /** `knob`: where the middle of its knob is, from the left. */
  const sliders: { place: Piece; knob: number }[] = []
  /** What may be a box or a switch that the page has drawn itself, or a part of one. */
  const small: (Small & { control: Control | undefined })[] = []
  /** Texts that belong to no control, and may be the name of one. */
  const labels: Piece[] = []
  /** What a page says in colours: “booked” in red. */
  const tinted: { place: Piece; colour: string }[] = []
  /** What may be drawn through a word, by `rowAt`. */
  const bars = new Map<number, Box[]>()
  /** How many elements and texts there were so far. */
  let at = 0
  /** How many texts, with our own notes and without. */
  let written = 0
  let said = 0
  let letters = 0
  /** The next text is a word of its own, though no blank stands before it. */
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
    const above = levels.at(-1) ?? outermost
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

  /** Begins a part of the page, if the element has a place of its own. Then this gives where the text goes on behind it. */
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
    if (box[3] <= 0 || box[3] > highestBar || box[2] < 6) return
    const place = rowAt(middleOf(box))
    bars.set(place, [...(bars.get(place) ?? []), box])
  }

  /** Many a button has its colour from what lies in it. */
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

  /** A sign without a word gets its name at the end: where the same sign stands elsewhere, a word may stand beside it. */
  function putSign(level: Level): void {
    put(level, { text: '' }, true)
    signs.push({ place: line.at(-1) as Piece, picture: level.picture })
  }

  /** The name of its colour comes at the end, since it depends on what other colours the page has. */
  function putSwatch(level: Level): void {
    put(level, { text: '{}' }, true)
    swatches.push({ place: line.at(-1) as Piece, colour: level.ground.colour })
  }

  /** A box or a switch that the page draws itself doesn't say whether it is on. That shows only by what lies in it (`onAmong`). */
  function noteSmall({ name, box, look, picture, ground, opacity, isHidden, control, said: before }: Level): void {
    const { isAbove, isBelow, isBeside } = look.edges
    const isPainted = ground !== (levels.at(-1) ?? outermost).ground
    const isDrawing = name === 'svg'
    const hasInk = picture || isDrawing || isPainted || isAbove || isBelow || isBeside
    const isDrawn = !isHidden && opacity > faint.doubtful && hasInk
    if (!isDrawn || box[2] < 3 || box[3] < 3 || box[2] > largestBox || box[3] > largestBox) return
    const isBox = isDrawing || (!pictures.test(name) && (isPainted || look.frame !== ''))
    const isFree = look.isPressed && !control?.state && control?.box !== box && control?.name !== 'a'
    const mayBeOn = isBox && isFree && said === before && isSizeOfBox(box)
    small.push({ box, control, picture, frameWidth: look.frameWidth, mayBeOn })
  }

  /** An element without any text, such as a switch whose name stands beside it. Only its state, its knob or its colour tells anything. */
  function tellWordless(level: Level): void {
    const { box, control, ground } = level
    const isFilled = ground !== (levels.at(-1) ?? outermost).ground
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
      // A coloured dot in a button says the same as a coloured button.
      if (isPainted && !isStrong(nameOfColour(control.colour))) control.colour = ground.colour
    } else if (control.knob) {
      putOurs(level, control.isHere ? '…' : '')
      sliders.push({ place: line.at(-1) as Piece, knob: control.knob[0] + control.knob[2] / 2 })
    } else if (control.isHere || isSwitch) {
      putOurs(level, control.state || '…')
      control.state = ''
    }
  }

  /** A note of ours, which stands for a control without a word. */
  function putOurs(level: Level, text: string): void {
    put(level, { text }, true)
    Object.assign(line.at(-1)!, { isOurs: true })
  }

  /** What could only be told once all of the page was there: which boxes are on, where sliders stand, and how colours are called. */
  function nameStates({ isSeen, isSure, above }: InSight): (colour: string) => string {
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
    return nameOf
  }

  function tellRows({ isSeen, isSure, coverOf }: InSight, nameOf: (colour: string) => string): Drawn {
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
  }

  return {
    enter,
    write(runs) {
      const level = levels.at(-1) ?? outermost
      // The dots of a list, and the arrow of a part that can be opened, say nothing.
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
      const { box } = levels.at(-1) ?? outermost
      line = []
      const frame = { name: 'iframe', box, look: noLook, items: [], told }
      block.items.push(frame, line)
      const own = levels.at(-1) ?? outermost
      const level = { ...own, look: { ...own.look, ink: '' } }
      frames.push({ frame, place: { level, at, text: 'frame', box, control: undefined, isStruck: false } })
      written += told.length
    },
    leave() {
      const level = levels.pop() ?? outermost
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
      if (name === '::marker') put(outermost, { text: ' ', box })
    },
    all() {
      const sight = openInSight({ grounds, bars, window, end, isRightToLeft, isDark })
      for (const { frame, place } of frames)
        if (!sight.isSeen(place)) frame.told = []
        else if (!sight.isSure(place)) frame.told = frame.told?.map(asHidden) ?? []
      return tellRows(sight, nameStates(sight))
    },
  }
}
