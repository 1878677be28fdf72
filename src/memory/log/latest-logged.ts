import { type LifeEntry, lifeLog98List } from '#memory/log/life-log'
import { speaksOf } from '#memory/log/life-sums'
import { LIFE98_METRICS } from '#rules/records/measures'
import { folded } from '#wishes/said'

export function latestLogged(): LifeEntry | null {
  return lifeLog98List().reduce<LifeEntry | null>((one, next) => (one && one.ts > next.ts ? one : next), null)
}

export const isJustNow = ({ ts }: LifeEntry): boolean => Date.now() - ts < 3_600_000

/** What was counted last, where that was just now: coffees, and no kilometres */
export function countedNow(): string | null {
  const last = latestLogged()
  return last?.kind === 'health' && !last.unit && isJustNow(last) ? last.metric : null
}

/** Something was logged under that very name. */
export const isCounted = (name: string): boolean =>
  lifeLog98List().some((one) => one.kind === 'health' && folded(one.metric) === folded(name))

/** “Blodtryck”, as 138/84 was called, and “wzrost Tymka”, which was 121 cm: it has a figure each time. */
export const isMeasured = (name: string): boolean =>
  lifeLog98List().some((one) => {
    if (one.kind !== 'health') return false
    if (LIFE98_METRICS.has(one.metric)) return folded(one.note.replace(figures, ' ').trim()) === folded(name)
    const called = folded(one.metric)
    const isSo = called === folded(name) && Boolean(one.unit)
    // “Wzrost Tymka cm”
    return isSo || (called.startsWith(`${folded(name)} `) && /^ \p{L}{1,3}$/u.test(called.slice(folded(name).length)))
  })
const figures = /\d+(?:[/.:]\d+)*,?/g

/** A text speaks of what is counted under a name of its own: "Biscuit's insulin", and no kilometres. */
export const isCountedIn = (text: string): boolean =>
  lifeLog98List().some((one) => one.kind === 'health' && !LIFE98_METRICS.has(one.metric) && speaksOf(text, one.metric))
