import type { Amount } from '#rules/records/amounts'
import {
  anyTip,
  bills,
  earning,
  eitherWay,
  givesAway,
  kindsOfIncome,
  ofUser,
  otherIncome,
  payOfOther,
  paysBack,
  spending,
  tip,
  tongues,
  tookIn,
} from '#rules/records/money-words'
import { namesMonth, withoutDates } from '#rules/time/periods'

/** Whether money came in or was paid, by the user's own words. */

/** Whether an amount of money came in. "Coffee 3 euros, and I sold the bike for 80" tells it of the 80 alone. */
export function isReceived(text: string, amount: Pick<Amount, 'start' | 'end'>): boolean {
  const { clause, before, behind } = clauseOf(text, amount)
  if (isGot(clause)) return true
  if (spending.test(clause) || ofUser.test(clause)) return false
  const isTaken = tookIn.test(before) && !/^\s*(?:out|off|from|with|to)(?!\p{L})/iu.test(behind)
  return isTaken || isEarned(clause)
}

/** "Paid the lads wages 300" */
export function isPaidOut(text: string, amount: Pick<Amount, 'start' | 'end'>): boolean {
  const { clause } = clauseOf(text, amount)
  return (spending.test(clause) || payOfOther.test(clause)) && !earning.test(clause) && !isGot(clause)
}

/** Sure enough to stand against a model that calls it spent: "wages 300" may be those of the cleaner, and “my salary 2100” is not. */
export function isSurelyReceived(text: string, amount: Pick<Amount, 'start' | 'end'>): boolean {
  const { clause } = clauseOf(text, amount)
  const pay = payNames.find((words) => words.test(clause))?.exec(clause)
  const isPay = pay && !spending.test(clause) && (namesMonth(clause) || !isOfOther(clause, pay))
  return isGot(clause) || earning.test(clause) || isPay === true
}

const payNames = [kindsOfIncome, otherIncome, eitherWay]

/** "The nanny's salary", "wages for Ann", "el sueldo de la chica", and not "incasso di oggi" */
const isOfOther = (clause: string, { 0: name, index }: RegExpExecArray): boolean =>
  /['’]s\s$|[给発払]/u.test(clause.slice(0, index)) || givenTo.test(withoutDates(clause.slice(index + name.length)))

const givenTo = /^\s(?:for|of|to|für|an|der|de|del|des|du|pour|per|di|da|do|voor|van|dla|till|til|för|pro)\s\p{L}/iu

const isGot = (clause: string): boolean =>
  paysBack.test(clause) || (!ofUser.test(clause) && !bills.test(clause) && incoming.some((words) => words.test(clause)))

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
  eitherWay.test(clause) && !payOfOther.test(clause) && (!givesAway.test(clause) || namesMonth(clause))

/** "30 Trinkgeld" alone. In English it's "tips" that are kept, or the "40 tip" that came with other money. */
export const isTipKept = (part: string, isWithOther: boolean): boolean =>
  (isWithOther ? anyTip : tip).test(part) && !givesAway.test(part) && !spending.test(part)

/** Without blanks between the words, none has a border. */
const unspaced = ['ja', 'ko', 'zh']

const within = '[^,;.!?，。；！？、]{0,40}'

/** "The tenant has paid", "room 3 paid", and not the "client lunch" that was paid */
const justThen = '\\s(?:(?:\\d\\S*|\\p{L}{1,3}|have|just|heeft|finally|already)\\s){0,3}'

/** Both of a pair may come first: "deposit came in", "arrivata la caparra". */
const incoming: readonly RegExp[] = Object.entries(tongues).map(([tongue, { got, money, came, payer, paid }]) => {
  const isSpaced = !unspaced.includes(tongue)
  const word = (words: string) => {
    const any = `(?:${words.replace(/\|\s+/g, '|')})`
    return isSpaced ? `(?<!\\p{L})${any}(?!\\p{L})` : any
  }
  const pays = `${word(payer)}${isSpaced ? justThen : within}${word(paid)}`
  return new RegExp(
    `${word(got)}|${word(money)}${within}${word(came)}|${word(came)}${within}${word(money)}|${pays}`,
    'iu',
  )
})
