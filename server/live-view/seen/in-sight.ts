import { type Box, bottomOf, covers, endOf } from './boxes'
import { isClear, isLost } from './colour-names'
import { faint, type Level, type Piece } from './drawn-element'

/** Whether somebody who looks at the page sees a text there. */
export interface InSight {
  /** False where certainly nobody sees it. */
  isSeen(piece: Piece): boolean
  /** True where certainly everybody sees it. What is neither is told as “{hidden?}”. */
  isSure(piece: Piece): boolean
  /** What lies over it. */
  coverOf(piece: Piece): Ground | undefined
  /** All that lies behind others or over them, the uppermost first. */
  above: readonly Ground[]
}

/** Something that is filled. It lies behind others, or over them. */
export interface Ground {
  box: Box
  layer: number
  at: number
  isFixed: boolean
  /** If it has a place of its own, the element by which that is measured: an open list lies over what is next to its field. */
  putInto: Box | undefined
  /** Empty for a picture, and for what lets something through. */
  colour: string
  /** One sees through it. */
  isThin: boolean
  /** It only colours what lies behind it, in this colour. */
  tint: string
  /** The number of the closed window that it lies in. Such a window covers nothing, and only what lies in it lies on it. */
  shutIn: number
}

/** What of a page is in its window, in pixels. */
export interface Window {
  height: number
  /** So far it is read on, of that length. */
  from: number
  length: number
}

interface Surroundings {
  grounds: readonly Ground[]
  /** Thin boxes, which may be drawn through a word, by `rowAt`. */
  bars: ReadonlyMap<number, readonly Box[]>
  window: Window | undefined
  /** Nobody can read on to what lies further at the right. */
  end: number
  /** Then one can read on to the left. */
  isRightToLeft: boolean
  isDark: boolean
}

/** The colour of a page that sets none. */
export const paper = 'rgb(255, 255, 255)'
/** In pixels. Nobody reads smaller letters, or a text that has no more room for each of them. */
const least = { letter: 4, ofText: 30 }

/** The page is cut into rows of 20 pixels, so that a line through a word is looked for only near that word. */
export const rowAt = (y: number): number => Math.floor(y / 20)

export function openInSight({ grounds, bars, window, end, isRightToLeft, isDark }: Surroundings): InSight {
  const colours = new Set(['', paper, ...grounds.map(({ colour }) => colour)])
  /** Remembered for each colour of letters, since most texts have the same. */
  const isAlike = new Map<string, boolean>()
  const mayBeLost = (ink: string) => {
    if (!isAlike.has(ink))
      isAlike.set(
        ink,
        [...colours].some((colour) => isLost(ink, colour)),
      )
    return isAlike.get(ink)!
  }
  /** The uppermost first. */
  const above = grounds.toSorted((one, other) => other.layer - one.layer || other.at - one.at)
  const isThere = ({ shutIn }: Ground, level: Level) => shutIn === 0 || shutIn === level.shutIn
  /** The colour behind a text. Empty where that can't be told, as of a picture. */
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

  /** It may be too pale, too small, too far at the side, or as good as its background, for anybody to read it. */
  const isFaint = (piece: Piece): boolean => {
    const { box, level, text, isWrapped } = piece
    const [, , width, height] = box
    const { ink } = level.look
    if (level.opacity < faint.doubtful || (ink && isClear(ink))) return true
    if (box[0] >= end && !level.isRolling && !level.isMoving) return true
    // More letters than the box has room for may lie on top of one another. Blanks of the markup take no room.
    const letters = text.replace(/\s+/g, ' ').trim().length
    const isSqueezed =
      letters > 10 &&
      !text.includes('{') &&
      !level.name.startsWith('::') &&
      (isWrapped ? width * height < letters * least.ofText : Math.max(width, height) < letters * 1.5)
    return height < least.letter || isSqueezed || (mayBeLost(ink) && isLost(ink, groundOf(piece)))
  }

  /** A bar that stays in its place covers this only until one reads on. But what lies at an end of the page can't be moved out from under it. */
  const comesOut = ([, y, , height]: Box, bar: Box) => {
    if (!window) return true
    const [top, bottom, further] = [bar[1] - window.from, bottomOf(bar) - window.from, window.length - window.height]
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

  /** Something thin is drawn through the middle of it, as through a word that no longer holds. */
  const isCrossed = ({ box }: Piece) => {
    const [x, y, width, height] = box
    const place = rowAt(y + height / 2)
    return [place - 1, place, place + 1].some((near) =>
      bars.get(near)?.some((bar) => {
        const middle = (bar[1] + bar[3] / 2 - y) / height
        return middle > 0.3 && middle < 0.75 && Math.min(endOf(bar), x + width) - Math.max(bar[0], x) > width / 2
      }),
    )
  }

  const isSure = (piece: Piece) =>
    !piece.text.trim() ||
    // Our own note on a switch, which is itself drawn there and would count as its cover.
    piece.isOurs ||
    !(piece.isCut || piece.level.isDoubtful || isFaint(piece) || coverOf(piece) || isCrossed(piece))

  return { isSeen, isSure, coverOf, above }
}
