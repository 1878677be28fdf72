import { type Box, centreOf, covers, isSamePlace } from './boxes'
import { nameOfColour } from './colour-names'
import type { Place } from './drawn-looks'
import type { Control } from './page-rows'

/** What is small and drawn: a box, a ring or a switch that a page makes by itself, or the tick, the dot or the knob in it. */
export interface Small {
  box: Box
  /** It may be one of those that can be on. */
  mayBeOn: boolean
  /** What is drawn in it, part by part. */
  picture: string
  /** A ring that is set may be nothing but thick. */
  frameWidth: number
}

/** A plan of seats has more. */
const mostAlike = 40

/**
 * Those that are on: something lies in them, and nothing in others of their size, or their knob is at the far end. Of none it is ever told that it is off, which might
 * reassure somebody.
 */
export function onAmong<One extends Small>(small: readonly One[], isRightToLeft: boolean): One[] {
  const isIn = ({ box }: Small, { box: whole }: Small) => covers(whole, box) && box[2] * box[3] < whole[2] * whole[3]
  const sizes = new Map<string, One[]>()
  for (const one of small.filter(({ mayBeOn }) => mayBeOn)) {
    const size = one.box
      .slice(2)
      .map((side) => Math.round(side / 2))
      .join()
    sizes.set(size, [...(sizes.get(size) ?? []), one])
  }
  return [...sizes.values()].flatMap((alike) => {
    if (alike.length > mostAlike) return []
    const told = alike.map((one) => ({ one, inside: small.filter((other) => isIn(other, one)) }))
    const isFar = ({ one, inside }: (typeof told)[number]) =>
      inside.some(({ box }) => box[3] > one.box[3] / 2 && centreOf(box) > centreOf(one.box) !== isRightToLeft)
    // Beside other signs, such as those of a menu, a drawing with one part more says nothing.
    const isPair = new Set(alike.map(({ picture }) => picture)).size === 2
    const hasMore = ({ picture }: One) =>
      isPair && alike.some((other) => picture !== other.picture && picture.startsWith(other.picture))
    const thinnest = Math.min(...alike.map(({ frameWidth }) => frameWidth))
    const isFull = ({ one, inside }: (typeof told)[number]) =>
      inside.length > 0 || hasMore(one) || one.frameWidth > Math.max(2, thinnest * 2)
    const on = told.filter(isSwitch(alike[0]!.box) ? isFar : isFull)
    return on.length < told.length || isSwitch(alike[0]!.box) ? on.map(({ one }) => one) : []
  })
}

const isSwitch = ([, , width, height]: Box): boolean => width > height * 1.4

export const isSizeOfBox = ([, , width, height]: Box): boolean =>
  height >= 12 && height <= 36 && width > height * 0.8 && width < height * 2.6

/** Where something was done in a page so far, or was about to be, the latest last. */
export function withPlace(done: readonly Place[] = [], here?: Place): readonly Place[] {
  return here ? [...done.filter((one) => !isAt(one, here)), here].slice(-mostAlike) : done
}
const isAt = (one: Place, other: Place) => one.name === other.name && isSamePlace(one.box, other.box)

/** In letters and in controls. */
const few = { letters: 3, alike: 12 }

/**
 * Of tiles that lie in one row or column, the one whose frame is heavier than that of all others is set. But where another one was pressed last (`done`), and the
 * frame hasn't gone there, it only praises what is new.
 */
export function setAmong(controls: readonly Control[], done: readonly Place[] = []): Control[] {
  const doneAt = (control: Control) => done.findLastIndex((one) => isAt(one, control))
  const isTile = ({ name, state, look, letters, holdsOthers }: Control) =>
    !/^(?:a|input|textarea|select)$/.test(name) && !state && look.frame !== '' && letters > few.letters && !holdsOthers
  const lines = new Map<string, Control[]>()
  for (const one of controls.filter(isTile)) {
    const [x, y, width, height] = one.box.map(Math.round)
    for (const line of [`${one.name} | ${x} ${width}`, `${one.name} - ${y} ${height}`])
      lines.set(line, [...(lines.get(line) ?? []), one])
  }
  const weightOf = ({ look }: Control) =>
    look.frameWidth * 2 + Number(!/^(?:white|grey)?$/.test(nameOfColour(look.frame)))
  return [...lines.values()].flatMap((alike) => {
    const [heaviest, next, ...others] = alike.toSorted((one, other) => weightOf(other) - weightOf(one))
    // Of “Save” and “Cancel” neither is.
    const isChoice = next && alike.length <= few.alike && (others.length > 0 || heaviest!.name !== 'button')
    const isAlone = isChoice && [next, ...others].every((one) => weightOf(one) === weightOf(next))
    const isLatest = [next, ...others].every((one) => !one || doneAt(one) <= doneAt(heaviest!))
    const isSet = isAlone && isLatest && weightOf(heaviest!) > weightOf(next)
    return isSet && !alike.some(({ isHere }) => isHere) ? [heaviest!] : []
  })
}
