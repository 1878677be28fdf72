import type { Chat } from '#core/records'
import { type LifeEntry, lifeLog98List } from '#memory/life-log'
import { numberIn } from '#memory/life-sums'
import { amountsIn, namesUnit } from '#rules/records/amounts'
import { withoutDates } from '#rules/time/periods'
import { isQuestion } from '#wishes/answers'
import { folded, is, type Piece, said } from '#wishes/said'

/** What was logged right before. */
function latestLogged(chat?: Chat): LifeEntry | undefined {
  const { intent, life98 } = chat?.conv20?.lastUnderstanding20 ?? {}
  const isOfIt = intent === 'log_action' && ['log', 'change', undefined].includes(life98?.action)
  return isOfIt ? lifeLog98List().toSorted((one, other) => other.ts - one.ts)[0] : undefined
}

/**
 * "The coffee was 3.40", "der Kaffee hat 3,40 gekostet" and "it was 12 km, sorry", right after a coffee or a run was logged,
 * put that one right. "A coffee for 3.40" is another one, and so is whatever says more than its number.
 */
export function entryAtHand(clause: string, chat?: Chat): LifeEntry | null {
  const entry = latestLogged(chat)
  if (!entry || isQuestion(clause)) return null
  const [amount, ...others] = amountsIn(withoutDates(clause), entry.kind === 'budget')
  if (!amount || others.length > 0 || amount.value === numberIn(entry)) return null
  const name = folded(`${entry.note} ${entry.kind === 'budget' ? '' : entry.metric}`).split(/\s+/)
  const isName = ({ text }: Piece) => name.includes(folded(text))
  const { pieces } = said(clause)
  const isAside = (piece: Piece) => is(piece, 'mend', 'no', 'please', 'end') || /\d/.test(piece.text)
  const [first, ...rest] = pieces.filter((piece) => !isAside(piece))
  // "No, 3.50"
  if (!first) return pieces.some((piece) => is(piece, 'mend', 'no')) ? entry : null
  const isThatOne = is(first, 'it') || (is(first, 'article') && !is(first, 'some') && rest.some(isName))
  const isOver = rest.some((piece) => is(piece, 'been', 'price'))
  const isAll = rest.every((piece) => isName(piece) || is(piece, 'little', 'been', 'price') || namesUnit(piece.text))
  return isThatOne && isOver && isAll ? entry : null
}
