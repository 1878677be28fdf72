import type { Goal } from '#core/records'
import { amountText } from '#memory/log/life-sums'
import { withHalves } from '#memory/log/log-words'
import { type Amount, amountsIn, convert } from '#rules/records/amounts'
import { metricNamed, rounded } from '#rules/records/measures'
import { saying } from '#wishes/patterns'
import { is, said as spoken } from '#wishes/said'

/** What adds up: of what somebody weighs, two entries make no sum. */
const summed: readonly Amount['of'][] = ['distance', 'time', 'volume', 'money', 'steps']

interface Done {
  /** "10.2 km", where several entries add up to it. Empty where one tells how much it is by now. */
  sum: string
  /** "89.8 km" */
  left: string
}

/** Of a goal to walk 100 km, for which 4.2 and 6 km were walked. Both are empty where the goal counts nothing. */
export function doneInAll({ title, entries }: Pick<Goal, 'title' | 'entries'>, said: string): Done {
  // "Save 600 for a bike" names no currency.
  const isSaving = metricNamed(title) === 'savings'
  const [aim, ...others] = amountsIn(title, true).filter(({ unit, of }) => (unit ? summed.includes(of) : isSaving))
  if (!aim || others.length > 0) return { sum: '', left: '' }
  const isAlike = ({ unit, of }: Amount) => of === aim.of && (of !== 'money' || unit === aim.unit)
  const done = entries.flatMap(({ text }) => {
    const told = withHalves(text)
    const all = amountsIn(told, aim.of === 'money' || isSaving)
    const [only, ...more] = all
    // "Already done 3 and a half yesterday", of a goal in hours, and not "day 3"
    const isBare =
      only &&
      more.length === 0 &&
      !only.unit &&
      spoken(told.slice(only.end)).pieces.every((piece) => is(piece, 'when', 'time', 'end')) &&
      (only.start === 0 || is(spoken(told.slice(0, only.start)).pieces.at(-1), 'done'))
    const amount = all.find(isAlike) ?? (isBare ? { ...only, unit: aim.unit } : undefined)
    return amount ? { ...amount, isByNow: byNow.test(text) } : []
  })
  const since = done.slice(
    Math.max(
      0,
      done.findLastIndex(({ isByNow }) => isByNow),
    ),
  )
  const sum = since.reduce((before, { value, unit }) => before + convert(value, unit, aim.unit), 0)
  const isOpen = sum > 0 && sum < aim.value
  return {
    sum:
      done.length > 1 && !entries.some(({ text }) => byNow.test(text)) ? amountText(rounded(sum), aim.unit, said) : '',
    left: isOpen ? amountText(rounded(aim.value - sum), aim.unit, said) : '',
  }
}
const byNow = saying('byNow')
