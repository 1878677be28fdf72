import type { Settable, settableParts } from './what-can-be-set'

/** In pixels of the window. */
export interface PartToSet {
  left: number
  right: number
  top: number
  bottom: number
  /** It had to be read on to. */
  isMoved: boolean
  /** Something in it may be scrolled by itself. */
  hasAside: boolean
}
interface Apart {
  vexoraAimed?: Element | null
  vexoraParts?: Settable[][]
}

/**
 * Runs apart: the parts of a long page between two heights of the window in which something is set, or can be, from top to bottom. What lies between them, such as long
 * text, is left out. Gives their places in the order in which they matter.
 */
export function findPartsToSet(
  { from, to, most }: { from: number; to: number; most: number },
  { controls, findSettable, othersLike }: typeof settableParts,
): number[] {
  const [near, longest] = [90, innerHeight * 0.6]
  const apart = globalThis as Apart
  const pressed = apart.vexoraAimed
  const chain: Element[] = []
  for (let one = pressed; one; one = one.parentElement ?? (one.getRootNode() as Partial<ShadowRoot>).host)
    chain.push(one)
  // Among rows that are all alike it is about one.
  const others = new Set(chain.flatMap((one) => othersLike(one, pressed!)))
  const isInOther = (one: Element | null): boolean => one !== null && (others.has(one) || isInOther(one.parentElement))
  const found = findSettable(controls)
  const set = found.flatMap(({ one, weight }) => (weight === 2 ? one : []))
  // Where something is set that the own row doesn't have, it is no row of a list, but another part of the page.
  for (const other of others) {
    const own = chain.find((one) => one.parentElement === other.parentElement)
    const kinds = new Set(set.flatMap((one) => (own?.contains(one) ? one.localName : [])))
    if (set.some((one) => other.contains(one) && !kinds.has(one.localName))) others.delete(other)
  }
  const parts: Settable[][] = []
  const all = found
    .filter((one) => one.top < to && one.bottom > from && !isInOther(one.one))
    .toSorted((one, other) => one.top - other.top)
  for (const one of all) {
    const part = parts.at(-1)
    const end = Math.max(...(part ?? []).map(({ bottom }) => bottom))
    const isNear = part && one.top - end < near && Math.max(end, one.bottom) - part[0]!.top < longest
    if (isNear) part.push(one)
    else parts.push([one])
  }
  const weightOf = (part: Settable[]) => Math.max(...part.map(({ weight }) => weight))
  const heightOf = (part: Settable[]) => Math.max(...part.map(({ bottom }) => bottom)) - part[0]!.top
  let height = 0
  const hasRoom = (part: Settable[]) => {
    // Of what is higher than the window no more is shown.
    const more = Math.min(innerHeight, heightOf(part))
    const isIn = height + more <= (weightOf(part) === 2 ? most : most / 2)
    if (isIn) height += more
    return isIn
  }
  // What is set comes first, and then what is nearest to the control.
  const chosen = parts
    .toReversed()
    .toSorted((one, other) => weightOf(other) - weightOf(one))
    .filter(hasRoom)
  apart.vexoraParts = parts
  return chosen.map((part) => parts.indexOf(part))
}

/** Runs apart: one of these, read on to where it isn't in view below `head`. */
export function showPartToSet({ place, head }: { place: number; head: number }): PartToSet | null {
  const edge = 12
  const part = ((globalThis as Apart).vexoraParts?.[place] ?? []).filter((one) => one.place.isConnected)
  if (part.length === 0) return null
  const sidesOf = () => {
    const boxes = part.map((one) => one.place.getBoundingClientRect())
    return {
      left: Math.max(0, Math.min(...boxes.map(({ left }) => left)) - edge),
      right: Math.min(innerWidth, Math.max(...boxes.map(({ right }) => right)) + edge),
      top: Math.min(...boxes.map(({ top }) => top)) - edge,
      bottom: Math.max(...boxes.map(({ bottom }) => bottom)) + edge,
    }
  }
  const { top, bottom } = sidesOf()
  const isMoved = top < head || bottom > innerHeight
  if (isMoved) part[Math.floor(part.length / 2)]!.place.scrollIntoView({ block: 'center', behavior: 'instant' })
  const now = sidesOf()
  const hasAside = part.some(({ one, place }) => one !== place || one.localName === 'iframe')
  return { ...now, top: Math.max(now.top, head), bottom: Math.min(now.bottom, innerHeight), isMoved, hasAside }
}
