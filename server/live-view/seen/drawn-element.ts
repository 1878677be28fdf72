import { type Box, shared } from './boxes'
import type { Look } from './drawn-looks'
import type { Block, Control, Line, Piece as Placed } from './page-rows'

/** An element of the page while all that lies in it is being told of. */
export interface Level extends Sight, Spot {
  name: string
  box: Box
  look: Look
  layer: number
  /** Its own, and those of all that it lies in. */
  filters: string
  isStruck: boolean
  isInColumns: boolean
  /** How its lines rise or fall, which holds for all that lies in it. */
  slope: number
  /** “rtl” or “ltr” where a style lets all letters run that way, also those of another script. Empty for most. */
  runs: string
  /** The nearest colour behind it, and how high that is. */
  ground: { colour: string; height: number; width: number }
  control: Control | undefined
  /** A style has put its words into a box of their own. */
  isSetApart: boolean
  /** Which picture it shows, with all that is drawn in it. */
  picture: string
  /** How many texts came before it: with our own notes (`start`), and without (`said`). */
  start: number
  said: number
  /** Where the text goes on behind it. */
  outer: { block: Part; line: Line<Piece>; isBlock: boolean } | undefined
}

/** Whether somebody sees what lies in it. */
interface Sight {
  opacity: number
  /** It is squeezed into a dot, and its lines can't be seen. */
  isGone: boolean
  /** Nor can what has a place of its own in it. */
  isShut: boolean
  isMoving: boolean
  isAltered: boolean
  isHidden: boolean
  /** It is hidden now, and comes up by itself. */
  isComing: boolean
  /** It is so pale that nobody sees it, with all that lies in it. */
  isFaded: boolean
  /** The number of the closed window or menu that it lies in. 0 for none. */
  shutIn: number
  /** Somebody may see something else there, such as a line through it. */
  isDoubtful: boolean
  /** Its back is to the front, as of a card that is turned over. */
  isTurned: boolean
}

/** Where it lies, and how much of that is shown. */
interface Spot {
  isFixed: boolean
  /** If it has a place of its own, the element by which that is measured. */
  putInto: Box | undefined
  /** One can read on to the side. */
  isRolling: boolean
  /** Only what lies in this box is shown. */
  clip: Box | undefined
  /** The same for what has a place of its own in it. */
  outerClip: Box | undefined
}

/** A text in one line. */
export interface Piece extends Placed {
  level: Level
  /** What comes later in the page has a higher number. */
  at: number
  isStruck: boolean
  /** Its box cuts it off. */
  isCut?: boolean
  /** It stands for a control that has no word. */
  isOurs?: boolean
  /** Its colour, where few words have that. */
  tone?: string
}
export type Part = Block<Piece>

export const noLook = { isStaying: false, isCell: false, colour: '', ink: '', edges: {} } as unknown as Look
/** What the outermost element lies in. */
export const outermost: Level = {
  ...{ name: '', box: [0, 0, 0, 0], look: noLook, layer: 0, opacity: 1, isGone: false, isHidden: false },
  ...{ isShut: false, isMoving: false, isAltered: false, isStruck: false, isDoubtful: false, isComing: false },
  ...{ isFaded: false, filters: '', shutIn: 0, isFixed: false, isInColumns: false, isRolling: false, isTurned: false },
  ...{ putInto: undefined, clip: undefined, outerClip: undefined, outer: undefined, control: undefined },
  ...{ slope: 0, runs: '', start: 0, said: 0, isSetApart: false, picture: '' },
  ground: { colour: '', height: 0, width: 0 },
}

/** Many copies of what is hardly to be seen make it plain, so only what is below `none` counts as clear. What is below `doubtful` is told as perhaps hidden. */
export const faint = { doubtful: 0.1, none: 0.0005 }

/** The elements that are a picture themselves. */
export const pictures = /^(?:img|video|canvas|iframe|svg|object|embed)$/

export function sightOf(above: Level, look: Look, [, , width, height]: Box, isPage: boolean, at: number): Sight {
  const isDot = look.mayHideInside && (width <= 1 || height <= 1) && !isPage
  const opacity = above.opacity * look.opacity
  // What moves may come into sight at any moment, so it counts as seen.
  const isMoving = above.isMoving || look.isMoving
  const isFaded = above.isFaded || (opacity < faint.doubtful && !isMoving)
  const isTurned = look.isTurned !== (above.look.keepsDepth && above.isTurned)
  return {
    ...{ isMoving, isFaded, isTurned, isHidden: look.isHidden },
    // Many a text can't be seen until one reads on as far as that, and fades in then. So it counts as seen.
    opacity: opacity < faint.none && above.opacity >= faint.none && look.isFading ? 1 : opacity,
    isGone: isDot || (look.isElsewhere ? !look.isFixed && above.isShut : above.isGone),
    isShut: (isDot && look.isPositioned) || (!look.isFixed && above.isShut),
    isAltered: above.isAltered || look.isAltered,
    isComing: look.isHidden && (above.isComing || (!above.isHidden && look.isMoving)),
    isDoubtful: above.isDoubtful || look.isDoubtful || (look.hidesBack && isTurned),
    shutIn: isFaded || (look.isHidden && !isMoving) ? above.shutIn || at : 0,
  }
}

export function spotOf(levels: readonly Level[], look: Look, box: Box, isPage: boolean, isElsewhere: boolean): Spot {
  const above = levels.at(-1) ?? outermost
  const outer = isElsewhere ? (look.isFixed ? undefined : above.outerClip) : above.clip
  const clip = look.isClipping && !isPage ? shared(outer, box) : outer
  return {
    isFixed: look.isFixed || above.isFixed,
    putInto: isElsewhere ? (levels.findLast((one) => one.look.isPositioned) ?? outermost).box : above.putInto,
    isRolling: above.isRolling || (look.mayHideInside && !look.isClipping && !isPage),
    clip,
    outerClip: look.isPositioned || isPage ? clip : above.outerClip,
  }
}
