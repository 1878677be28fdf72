/** Where something stands on a page, in points from its lower left corner. */
export type Box = readonly [left: number, bottom: number, right: number, top: number]

/** A PDF has it as a list of numbers. */
export const boxOf = ([left = 0, bottom = 0, right = 0, top = 0]: readonly number[]): Box => [left, bottom, right, top]

export interface Words {
  text: string
  box: Box
}

/** Between the words of one label, and between a label and what it names. */
const gap = { words: 12, field: 160, box: 30, line: 18 }
/** Whoever ticks a box agrees to the end of its sentence, too. */
const longest = 200

/**
 * What a form says of a field. Its own name is mostly "Text17", and only the words beside it tell what belongs there: those
 * on its left, above or below it, and behind a box that can be ticked. `others` are the fields around, over which no label
 * reaches.
 */
export function labelOf(field: Box, isTick: boolean, page: readonly Words[], others: readonly Box[]): string {
  const [left, bottom, right, top] = field
  const middle = (bottom + top) / 2
  const inLine = ({ box }: Words) =>
    box[1] < top && box[3] > bottom && Math.abs((box[1] + box[3]) / 2 - middle) < top - bottom
  const line = page.filter(inLine)
  const isFree = (from: number, to: number) =>
    !others.some((one) => one !== field && one[1] < middle && one[3] > middle && one[0] < to && one[2] > from)
  const behind = () => chain(line, right, gap.box, isFree)
  const before = () => chain(line.map(mirrored), -left, gap.field, (from, to) => isFree(-to, -from)).toReversed()
  const across = (from: number, to: number) =>
    page
      .filter(({ box }) => box[1] >= from && box[1] < to && box[0] < right && box[2] > left)
      .sort((one, other) => one.box[0] - other.box[0])
  const ways = isTick
    ? [behind, before]
    : [before, () => across(top - 2, top + gap.line), () => across(bottom - gap.line, bottom - 2)]
  for (const way of ways) {
    const words = way()
    const label = (way === behind ? [...words, ...goingOn(words, page, others)] : words)
      .map(({ text }) => text.trim())
      .join(' ')
      .replace(/[\s:_.…*]+$/, '')
      .trim()
    if (/\p{L}/u.test(label)) return label.slice(0, longest)
  }
  return ''
}

/** The lines below a sentence that is too long for its own. */
function goingOn(first: readonly Words[], page: readonly Words[], others: readonly Box[]): Words[] {
  const found: Words[] = []
  for (let line = first; line[0]; ) {
    const [left, bottom, , top] = line[0].box
    const height = top - bottom
    const isBelow = ({ box }: Words) => bottom - box[1] > height * 0.8 && bottom - box[1] < height * 1.9
    const start = page.find((one) => isBelow(one) && Math.abs(one.box[0] - left) < 3)
    const text = line.map((one) => one.text.trim()).join(' ')
    const isOpen = /[^.!?:;]$/.test(text) && (/^\s*\p{Ll}/u.test(start?.text ?? '') || text.length > longLine)
    const middle = start ? start.box[1] + height / 2 : 0
    if (!start || !isOpen || others.some((one) => one[1] < middle && one[3] > middle)) break
    line = chain(
      page.filter(({ box }) => Math.abs(box[1] - start.box[1]) < height / 2),
      left,
      gap.words,
      () => true,
    )
    found.push(...line)
  }
  return found
}
/** In letters. */
const longLine = 50

const mirrored = ({ text, box }: Words): Words => ({ text, box: [-box[2], box[1], -box[0], box[3]] })

/** The words that follow each other from a place on, with nothing between. */
function chain(
  line: readonly Words[],
  start: number,
  first: number,
  isFree: (from: number, to: number) => boolean,
): Words[] {
  const found: Words[] = []
  let [at, most] = [start, first]
  for (const one of line.filter(({ box }) => box[0] >= start - 3).sort((a, b) => a.box[0] - b.box[0])) {
    if (one.box[0] - at > most || !isFree(at, one.box[0])) break
    found.push(one)
    ;[at, most] = [one.box[2], gap.words]
  }
  return found
}
