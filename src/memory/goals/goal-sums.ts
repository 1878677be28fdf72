import type { Goal } from '#core/records'
import { amountText } from '#memory/log/life-sums'
import { withHalves } from '#memory/log/log-words'
import { type Amount, amountsIn, convert } from '#rules/records/amounts'
import { rounded } from '#rules/records/measures'
import { saying } from '#wishes/patterns'
import { is, said as spoken } from '#wishes/said'

/** What adds up: of what somebody weighs, two entries make no sum. */
const summed: readonly Amount['of'][] = ['distance', 'time', 'volume', 'money', 'steps']

/**
 * "10.2 km", of a goal to walk 100 km for which 4.2 and 6 km were walked. Empty where the goal counts nothing, or where an entry tells how much it
 * is by now.
 */
export function doneInAll({ title, entries }: Pick<Goal, 'title' | 'entries'>, said: string): string {
  const [aim, ...others] = amountsIn(title, true).filter(({ unit, of }) => unit && summed.includes(of))
  if (!aim || others.length > 0) return ''
  const isAlike = ({ unit, of }: Amount) => of === aim.of && (of !== 'money' || unit === aim.unit)
  const done = entries.flatMap(({ text }) => {
    const told = withHalves(text)
    const all = amountsIn(told, aim.of === 'money')
    const [only, ...more] = all
    // "Already done 3 and a half yesterday", of a goal in hours, and not "day 3"
    const isBare =
      only &&
      more.length === 0 &&
      !only.unit &&
      spoken(told.slice(only.end)).pieces.every((piece) => is(piece, 'when', 'time', 'end')) &&
      is(spoken(told.slice(0, only.start)).pieces.at(-1), 'done')
    return all.find(isAlike) ?? (isBare ? { ...only, unit: aim.unit } : [])
  })
  if (done.length < 2 || entries.some(({ text }) => byNow.test(text))) return ''
  const sum = done.reduce((before, { value, unit }) => before + convert(value, unit, aim.unit), 0)
  return amountText(rounded(sum), aim.unit, said)
}
const byNow = saying('byNow')
