import type { Amount } from '#rules/records/amounts'
import {
  anyTip,
  comesIn,
  earning,
  eitherWay,
  getsSum,
  givesAway,
  ofUser,
  paysBack,
  spending,
  sumGot,
  tip,
  tookIn,
} from '#rules/records/money-words'
import { namesMonth } from '#rules/time/periods'

/**
 * Whether money came in or was paid, where whoever wrote it down says neither “spent” nor “earned”. A model that has read the message is asked to say it,
 * so that nobody has to know here how that is told in each language.
 */

/** "Coffee 3 euros, and I sold the bike for 80" tells it of the 80 alone. */
export function isReceived(text: string, amount: Pick<Amount, 'start' | 'end'>): boolean {
  const { clause, before, behind } = clauseOf(text, amount)
  if (paysBack.test(clause)) return true
  if (spending.test(clause) || ofUser.test(clause)) return false
  const isTaken = tookIn.test(before) && !/^\s*(?:out|off|from|with|to)(?!\p{L})/iu.test(behind)
  return comesIn.test(clause) || getsSum.test(before) || sumGot.test(behind) || isTaken || isEarned(clause)
}

/** "Paid the cleaner's salary 300" */
export function isPaidOut(text: string, amount: Pick<Amount, 'start' | 'end'>): boolean {
  const { clause } = clauseOf(text, amount)
  return spending.test(clause) && !earning.test(clause) && !paysBack.test(clause)
}

/** "The invoice got settled, 640": a bare number belongs to what stands before it. */
function clauseOf(text: string, { start, end }: Pick<Amount, 'start' | 'end'>) {
  const border = /[,;!?]\s|\.\s|[，。；！？、]|\s(?:and|und|y|et|e|so)\s/g
  const parts = text.slice(0, start).split(border)
  const behind = text.slice(end).split(border)[0]!
  const last = parts.at(-1)!
  const isBare = !/\p{L}/u.test(last) && !/\p{L}{4}/u.test(behind)
  const before = isBare && parts.length > 1 ? `${parts.at(-2) ?? ''} ${last}` : last
  return { clause: before + text.slice(start, end) + behind, before, behind }
}

/** "Tips tonight 34", and neither "pocket money for the kids" nor "the wages for Ann" */
export const isEarned = (clause: string): boolean =>
  eitherWay.test(clause) && (!givesAway.test(clause) || namesMonth(clause))

/** "30 Trinkgeld" alone. In English it's "tips" that are kept, or the "40 tip" that came with other money. */
export const isTipKept = (part: string, isWithOther: boolean): boolean =>
  (isWithOther ? anyTip : tip).test(part) && !givesAway.test(part) && !spending.test(part)
