import { type Box, besideShare, bottomOf, endOf } from './boxes'
import { nameOfColour } from './colour-names'
import { type Level, type Piece, pictures } from './drawn-element'
import { isStrong } from './looks-of-controls'

/** What a slider is set to, as people read it: the mark at its knob with the name before it, such as “Tip: 5 €”. Its own value may be a mere “2”. */
export function markAt({ box: [, y, width, height], at }: Piece, knob: number, labels: readonly Piece[]): string {
  const far = ({ box }: Piece) => Math.abs(box[0] + box[2] / 2 - knob)
  const isNear = ({ box }: Piece) => bottomOf(box) > y - 24 && box[1] < y + height + 24
  const mark = labels.filter(isNear).sort((one, other) => far(one) - far(other))[0]
  if (!mark || far(mark) > Math.max(12, width * 0.06)) return ''
  const name = labels.findLast((one) => one.at < at && Math.abs(one.box[1] - mark.box[1]) > 4)?.text.trim() ?? ''
  return `${name && name.length <= longestSlider ? `${name}: ` : ''}${mark.text.trim()}`
}
const longestSlider = 60

/** The nearest words in its line. A switch may lie at the other end of that. */
export const nameOfBox = (box: Box, labels: readonly Piece[]): Piece | undefined =>
  labels
    .filter((one) => /\p{L}/u.test(one.text) && besideShare(one.box, box) > 0.5)
    .sort((one, other) => gapTo(one.box, box) - gapTo(other.box, box))[0]
const gapTo = (one: Box, other: Box) => Math.max(one[0] - endOf(other), other[0] - endOf(one))

/** It may be the knob of a slider. */
export const isDot = ([, , width, height]: Box): boolean =>
  height >= 8 && width >= 8 && width <= height * 2 && height <= width * 2

/** It may slide from one end of this switch to the other. */
export const isKnob = ([, , width, height]: Box, [, , whole, high]: Box): boolean =>
  height > high / 2 && width < whole * 0.7 && whole > high * 1.4 && whole < high * 3
/** A switch of this colour is on. One that is off is grey, or red, and that is never told: it might reassure somebody. */
export const isOn = (colour: string): boolean => isStrong(colour) && !/red/.test(colour)

/** A small square or dot of a colour, as in a legend. */
export function isSwatch({ name, box: [, , width, height], ground, isDoubtful }: Level): boolean {
  const isSmall = width >= 5 && height >= 5 && width <= 48 && height <= 48
  const colour = isSmall && !isDoubtful && !pictures.test(name) ? nameOfColour(ground.colour) : ''
  return colour !== '' && colour !== 'white' && !(name.startsWith('::') && /^(?:grey|black)$/.test(colour))
}
