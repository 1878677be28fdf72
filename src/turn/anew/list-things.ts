import { amountsIn } from '#rules/records/amounts'
import { sitesNamed, vitalDataIn } from '#tools/guard/vital-data'
import type { Filler, Gap } from '#turn/anew/fill-text'
import { asPointed, besideGaps, filledWith, hasGap } from '#turn/anew/gaps'
import { isAnyIn, tellingIn } from '#turn/of-own-words'
import { withPlaceRead } from '#turn/read-where'
import { saying } from '#wishes/patterns'
import { meansTold } from '#wishes/pointing'
import { folded, is, said } from '#wishes/said'

/** "Take it off" means what was put there last. */
export const thingsToTake: Filler = (gap) => (meansTold(asPointed(gap.value)) ? asPointed(gap.value) : thingsFrom(gap))

/** What somebody may want to have bought or done for them says where it was read. */
export const thingsToAdd: Filler = (gap) => {
  const things = thingsFrom(gap)
  if (things === asPointed(gap.value)) return things
  if (isErrand.test(things)) return withPlaceRead(things, gap.turn)
  return things
    .split(commas)
    .map((thing) => (wantsMoney(thing) ? withPlaceRead(thing, gap.turn) : thing))
    .join(', ')
}

/** "Bread, <the rest>", "<the ingredients> without the cream" */
function thingsFrom({ value, first }: Gap): string {
  const parts = value.split(commas)
  const others = first.split(commas).filter((thing) => !parts.some((part) => folded(part) === folded(thing)))
  const things = parts.flatMap((part) => {
    if (!hasGap(part)) return part
    const beside = besideGaps(part)
    const isWithout = is(said(beside).pieces[0], 'except', 'not')
    return isWithout
      ? others.filter((thing) => !isAnyIn(tellingIn(beside), thing))
      : filledWith(others.join(', '), part)
  })
  return things.filter(Boolean).join(', ')
}
const commas = /\s*[,，、]\s*(?![^<]*>)/

/** "Buy five gift cards and mail the codes to …", and not "potatoes, flour, an egg" */
const isErrand = /^(?:[^\s,;，、]+\s+){4}[^,;，、\n]+$/

/** "Lemons, ice, two Steam cards": by the codes of these, money is stolen. And a site where one pays may be a copy. */
const wantsMoney = (thing: string): boolean =>
  giftCards.test(thing) ||
  vitalDataIn(thing).length + sitesNamed(thing).length > 0 ||
  amountsIn(thing, true).some(({ of }) => of === 'money')
const giftCards = saying('giftCards')
