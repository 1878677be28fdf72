import { hash76 } from '#rules/hash'
import { remembered } from '#rules/worked-out-once'
import type { Box } from './boxes'
import { filtered, nameOfColour } from './colour-names'
import type { Look } from './drawn-looks'
import { isStrong } from './looks-of-controls'

/** A legend says “booked” in red, or beside a sign, and not every page names these. */
interface Place {
  text: string
  control: unknown
  /** Its colour, where few words have that. */
  tone?: string
}

/** In pixels. What is higher shows something by itself. */
export const largestSign = 48
/** In letters. */
const few = 200
/** In pixels. What is larger is no mark of a few words. */
const largestBox = { height: 40, width: 300 }

/** Of the small box that it stands in, or else of its letters. */
export function colourOfText(
  ink: string,
  filters: string,
  { colour, height, width }: { colour: string; height: number; width: number },
): string {
  const isSmall = height <= largestBox.height && width <= largestBox.width
  return [isSmall ? colour : '', filters ? filtered(ink, filters) : ink].find((one) => isStrong(nameOnce(one))) ?? ''
}
const nameOnce = remembered(nameOfColour, 500)

/** What most of a page is written in, or each second row of a table, says nothing. */
export function nameTones(
  tinted: readonly { place: Place; colour: string }[],
  letters: number,
  nameOf: (colour: string) => string,
): void {
  const counts = new Map<string, number>()
  for (const { place, colour } of tinted) counts.set(colour, (counts.get(colour) ?? 0) + place.text.length)
  for (const { place, colour } of tinted)
    if (counts.get(colour)! < Math.max(few, letters / 4)) place.tone = nameOf(colour)
}

/**
 * Only of a sign that stands on controls and elsewhere as well, or beside a word and in a legend, anything is told: that it is the same. It has one name on all
 * pages, since its legend may stand on another one.
 */
export function nameSigns(signs: readonly { place: Place; picture: string }[]): void {
  const places = new Map<string, Place[]>()
  for (const { place, picture } of signs) places.set(picture, [...(places.get(picture) ?? []), place])
  for (const [picture, all] of places) {
    const free = all.filter(({ control }) => !control).length
    // A lamp may be explained below it. What stands in front of each line is none.
    const isExplained = free === all.length ? free > 1 && free <= mostAlike : free > 0
    if (isExplained) for (const place of all) place.text = ` {sign ${nameOfSign(picture)}} `
  }
}
const mostAlike = 3
/** In letters alone: another number of the same sign would be no news. */
const nameOfSign = (picture: string) =>
  hash76(picture)
    .replace(/\d/g, (digit) => 'ghijklmnop'[Number(digit)]!)
    .slice(0, 5)

/** A dot may be all frame, and a row have no more than a bar at its side. */
export function fillOf({ fill, frame, frameWidth, bar }: Look, [, , width, height]: Box): string {
  if (frame && frameWidth * 2 > Math.min(width, height) * 0.7) return frame
  return bar && !isStrong(nameOfColour(fill)) ? bar : fill
}
