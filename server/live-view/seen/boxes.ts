/** In the page's own pixels, from its upper left corner. */
export type Box = readonly [x: number, y: number, width: number, height: number]
/** The browser tells it as a list of numbers. */
export const boxOf = ([x = 0, y = 0, width = 0, height = 0]: readonly number[]): Box => [x, y, width, height]

export const endOf = ([x, , width]: Box): number => x + width
export const bottomOf = ([, y, , height]: Box): number => y + height
export const middleOf = ([, y, , height]: Box): number => y + height / 2
export const centreOf = ([x, , width]: Box): number => x + width / 2

export function boxAround(boxes: readonly Box[]): Box {
  let [left, top, right, bottom] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, -1e9, -1e9]
  for (const box of boxes) {
    left = Math.min(left, box[0])
    top = Math.min(top, box[1])
    right = Math.max(right, endOf(box))
    bottom = Math.max(bottom, bottomOf(box))
  }
  return [left, top, right - left, bottom - top]
}

export function shared(one: Box | undefined, other: Box): Box {
  if (!one) return other
  const [x, y] = [Math.max(one[0], other[0]), Math.max(one[1], other[1])]
  return [x, y, Math.min(endOf(one), endOf(other)) - x, Math.min(bottomOf(one), bottomOf(other)) - y]
}

/** How much of the smaller one stands beside the other. Below 0 there is a gap. */
export const besideShare = (one: Box, other: Box): number =>
  (Math.min(bottomOf(one), bottomOf(other)) - Math.max(one[1], other[1])) / Math.max(1, Math.min(one[3], other[3]))

/** The same for what stands above or below. */
export const aboveShare = (one: Box, other: Box): number =>
  (Math.min(endOf(one), endOf(other)) - Math.max(one[0], other[0])) / Math.max(1, Math.min(one[2], other[2]))

export const covers = (one: Box, text: Box): boolean => {
  const [x, y] = [centreOf(text), middleOf(text)]
  return one[0] <= x && endOf(one) >= x && one[1] <= y && bottomOf(one) >= y
}

/** As letters of one word do. */
export const touches = (one: Box, next: Box): boolean =>
  Math.abs(middleOf(one) - middleOf(next)) < next[3] / 3 && Math.abs(next[0] - endOf(one)) < next[3] * 0.12

/** What lay there a moment ago, and may be moving. */
export function nearest<One extends { box: Box }>(all: readonly One[], box: Box): One | undefined {
  const far = (one: One) => one.box.reduce((sum, side, at) => sum + Math.abs(side - box[at]!), 0)
  const [found] = all.toSorted((one, other) => far(one) - far(other))
  return found && far(found) < Math.max(6, (box[2] + box[3]) / 2) ? found : undefined
}

export const isSamePlace = (one: Box, other: Box): boolean => one.every((side, at) => Math.abs(side - other[at]!) < 1.5)
