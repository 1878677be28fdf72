import { bindingOf } from '#rules/pages/binding-labels'
import { isConsent } from '#rules/pages/cookie-walls'
import { isChoice } from '#rules/pages/deed-facts'
import { onlyGoesOn } from '#rules/pages/question-before-sending'
import { isWord, plain, wants } from '#rules/pages/site-words'
import type { StepNoted, Stood } from './steps-out-of-sight'

interface Left {
  label: string
  noted: StepNoted
  isUsed: boolean
}

/**
 * Of what is out of sight by now, what somebody has to see who is asked. Where the page was only read, that is what is set there for all of it: above a list of
 * things may stand that each comes every month. By the menu of its site one leaves such a page for another thing, unless that leads straight to the order
 * (`isLatest`).
 */
export function tellingIn(
  step: Left,
  later: readonly Stood[],
  out: readonly number[],
  isLatest: boolean,
): readonly number[] {
  const { seen, isInMenu } = step.noted
  if (!wasOnlyRead(step, later)) return out
  const isElse = isOnCookies(step.noted) || (isInMenu && !isLatest)
  return isElse ? [] : out.filter((place) => seen[place]?.isForAll)
}

/**
 * Whether nothing was set in a page, or a part of one, by the press that has led on from there: it was read on the way, such as a list of things of which one
 * has a page of its own. `later`: what has stood in those after it.
 */
export function wasOnlyRead({ label, noted, isUsed }: Left, later: readonly Stood[]): boolean {
  const { seen, row, isWay, isInMenu, isSearch, isTicked } = noted
  if (isSearch || isOnCookies(noted)) return true
  if (onlyGoesOn(label)) return false
  if (row !== '' && !isTicked && !isStillThere(label, later) && later.some((one) => isNamedBy(one, lettersOf(row))))
    return true
  if (!isWay || isUsed || (row !== '' && isChoice(plain(label)))) return false
  const weight = Math.max(0, ...seen.map((one) => one.weight))
  // “To the till” leads on from a basket, and “Book a lesson” from a page that only tells of them.
  return isInMenu || weight < (bindingOf(label) ? 1 : 2)
}

/** A notice about cookies, in which nothing else is set: it may offer a letter for 3 € as well. */
const isOnCookies = ({ over, setOver }: StepNoted) => wants.cookies.test(plain(over)) && setOver.every(isConsent)

export const isStillThere = (label: string, seen: readonly Stood[]): boolean =>
  seen.some((one) => one.weight > 0 && wordsOf(one) === lettersOf(label))

const lettersOf = (text: string) =>
  plain(text)
    .replace(/\P{L}+/gu, ' ')
    .trim()
const wordsOf = ({ says }: Stood) => lettersOf(says.replace(/^\S+/, ''))

function isNamedBy(one: Stood, row: string): boolean {
  const heading = one.weight === 0 ? wordsOf(one) : ''
  return isWord.test(heading) && row.includes(heading)
}
