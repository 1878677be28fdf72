import { sha256hex20 } from '#rules/hash'
import { keepLatest } from '#rules/keep-latest'
import { isMadeUp, isMoment, kindOf, type Sending } from '#rules/pages/read-request'
import { isKey } from '#rules/pages/site-words'

/** What a page sends by itself, again and again: that it is still open, how long somebody has been there, what is new. What was pressed may ride in the next of these. */
export interface Habits {
  note(it: Sending): void
  /** The user has said yes to this: the next one like it is an order as well, whatever the page has told before. */
  agree(it: Sending): void
  /**
   * Its site could have told beforehand what it hears by this, whatever was pressed: the very same has left the page twice already, or its numbers
   * go on as they did. All else may do something, however much it looks like what was said before: a lamp was on, and is to be on again.
   */
  foretell(it: Sending): boolean
  kinds(): readonly string[]
  /** It can be shown to anybody: of what was said there are only marks, and numbers. */
  all(): readonly Said[]
  learn(others: readonly Said[]): void
}

/** All that says the same to the letter, but for its numbers. */
export interface Said {
  form: string
  kind: string
  latest: readonly Counted[]
}
interface Counted {
  at: number
  numbers: readonly number[]
}

const most = { forms: 1000, latest: 10 }
/** In milliseconds. */
const atOnce = 250

export function openHabits(): Habits {
  const all = new Map<string, Said>()
  const latestOf = (form: string) => all.get(form)?.latest ?? []
  return {
    note(it) {
      const { form, now } = countedIn(it)
      const latest = latestOf(form)
      // One message may be heard twice: from the page, and from the net.
      if (latest.some((one) => now.at - one.at <= atOnce && isSame(one, now))) return
      all.set(form, { form, kind: kindOf(it), latest: [...latest, now].slice(-most.latest) })
      keepLatest(all, most.forms)
    },
    agree: (it) => void all.delete(countedIn(it).form),
    foretell(it) {
      const { form, now } = countedIn(it)
      const latest = latestOf(form)
      return latest.filter((one) => isSame(one, now)).length > 1 || goOn(latest, now)
    },
    kinds: () => Array.from(all.values(), ({ kind }) => kind),
    all: () => [...all.values()],
    learn(others) {
      for (const said of others) all.set(said.form, said)
    },
  }
}

/** All that is said to the letter, and its numbers by themselves. A moment is known without it, as is a key that is another one each time. */
function countedIn({ method, url, values, besides, files }: Sending): { form: string; now: Counted } {
  const numbers = values.flatMap(([, value]) => (isNumber(value) && !isMoment(value) ? Number(value) : []))
  const said = values.map(([name, value]) => {
    const isMade = isMoment(value) || (isMadeUp(name, value) && isKey(value))
    return `${name}=${isMade ? '…' : isNumber(value) ? '#' : value}`
  })
  const form = sha256hex20([method, url.replace(/[?#].*/s, ''), ...said, besides, files].join('\n'))
  return { form, now: { at: Date.now(), numbers } }
}
const isNumber = (value: string) => /^-?\d+(?:\.\d+)?$/.test(value)
const isSame = (one: Counted, other: Counted) => one.numbers.every((number, at) => number === other.numbers[at])

/** Each number goes on by the same step as before, or as the clock does. */
function goOn(before: readonly Counted[], now: Counted): boolean {
  const [first] = before
  const latest = [...before.slice(-3), now]
  if (!first || latest.length < 4) return false
  const last = latest[2]!
  return now.numbers.every((_, place) => {
    const steps = latest.slice(1).map((one, at) => one.numbers[place]! - latest[at]!.numbers[place]!)
    const isClock = (unit: number) =>
      last.at - first.at >= leastClock &&
      [last, now].every((one) => {
        const away = (one.numbers[place]! - first.numbers[place]!) * unit - (one.at - first.at)
        return Math.abs(away) <= Math.max(unit, atOnce)
      })
    return steps.every((step) => step === steps[0]) || isClock(1) || isClock(1000)
  })
}
/** In milliseconds. In less time any small number looks like one. */
const leastClock = 2500
