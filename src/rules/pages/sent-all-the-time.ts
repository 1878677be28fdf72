import { sha256hex20 } from '#rules/hash'
import { keepLatest } from '#rules/keep-latest'
import { isMadeUp, isMoment, kindOf, type Sending } from '#rules/pages/read-request'
import { isKey } from '#rules/pages/site-words'

/** What a page sends by itself, again and again: that it is still open, how long somebody has been there, what is new. What was pressed may ride in the next of these. */
export interface Habits {
  note(it: Sending): void
  /** The user has said yes to this: the next one of its kind is an order as well, whatever the page has told before. */
  agree(it: Sending): void
  /**
   * What the user has said to this, which the page wants to send beside what was pressed. For that order it holds as well for the next one, where the page
   * had said the same before, and only counts on since: nobody is asked about each beat of a chat.
   */
  noteAnswer(it: Sending, say: BesideSay, order: string): void
  answerTo(it: Sending, order: string): BesideSay | undefined
  /** Such an answer would hold for its next numbers, too. */
  holdsForNext(it: Sending): boolean
  /**
   * Its site could have told beforehand what it hears by this, whatever was pressed: the very same has left the page twice already, or its numbers
   * go on as they did. All else may do something, however much it looks like what was said before: a lamp was on, and is to be on again.
   */
  foretell(it: Sending): boolean
  /** The very same has left pages of the site twice already, from whichever of them: all pages of a shop may ask for the cart. */
  isOfSite(it: Sending): boolean
  /** The page has said this before, but for its numbers. */
  hasSaid(it: Sending): boolean
  /** And these only count on. */
  hasBegun(it: Sending): boolean
  kinds(): readonly string[]
  /** It can be shown to anybody: of what was said there are only marks, and numbers. */
  all(): readonly Said[]
  learn(others: readonly Said[]): void
}

type BesideSay = 'yes' | 'no'

/** All that says the same to the letter, but for its numbers. */
export interface Said {
  form: string
  kind: string
  latest: readonly Counted[]
}
interface Counted {
  at: number
  heardAt: number
  numbers: readonly number[]
}

const most = { forms: 2000, latest: 10 }
/** In milliseconds. */
const atOnce = 250

export function openHabits(): Habits {
  const all = new Map<string, Said>()
  const answers = new Map<string, { say: BesideSay; order: string; since: readonly Counted[] }>()
  const latestOf = (form: string) => all.get(form)?.latest ?? []
  /** Those that an order may have come of say nothing any more. */
  const said = () => [...all.values()].filter(({ latest }) => latest.length > 0)
  const hasSaidTwice = ({ form, now }: { form: string; now: Counted }) =>
    latestOf(form).filter((one) => isSame(one, now)).length > 1
  return {
    note(it) {
      for (const { form, now } of [countedIn(it), countedIn(fromAnywhere(it))]) {
        const latest = latestOf(form)
        // One message may be heard twice: from the page, and from the net. Or it has waited, and is noted once more as it leaves.
        const isAgain = (one: Counted) => one.at === now.at || now.heardAt - one.heardAt <= atOnce
        if (latest.some((one) => isAgain(one) && isSame(one, now))) continue
        const inTurn = [...latest, now].toSorted((one, other) => one.at - other.at)
        all.set(form, { form, kind: kindOf(it), latest: inTurn.slice(-most.latest) })
      }
      keepLatest(all, most.forms)
    },
    agree(it) {
      const kind = kindOf(it)
      for (const one of all.values()) if (one.kind === kind) all.set(one.form, { ...one, latest: [] })
    },
    isOfSite: (it) => hasSaidTwice(countedIn(fromAnywhere(it))),
    noteAnswer(it, say, order) {
      const { form, now } = countedIn(it)
      const before = answers.get(form)
      const isSame = before?.say === say && before.order === order
      answers.set(form, { say, order, since: [...(isSame ? before.since : []), now].slice(-most.latest) })
    },
    answerTo(it, order) {
      const { form, now } = countedIn(it)
      const answer = answers.get(form)
      if (answer?.order !== order) return undefined
      const { since } = answer
      // What the page had never said before may be a second order, until it goes on as a beat does.
      const isOwn = all.has(form) && since.some((one) => isNext(one, now))
      if (!isOwn && !goOn([...latestOf(form), ...since], now)) return undefined
      if (!since.some((one) => isSame(one, now)))
        answers.set(form, { ...answer, since: [...since, now].slice(-most.latest) })
      return answer.say
    },
    holdsForNext(it) {
      const { form, now } = countedIn(it)
      return now.numbers.length > 0 && (all.has(form) || answers.has(form))
    },
    foretell(it) {
      if (!sentAt.has(it)) sentAt.set(it, Date.now())
      const counted = countedIn(it)
      return hasSaidTwice(counted) || goOn(latestOf(counted.form), counted.now)
    },
    hasSaid: (it) => latestOf(countedIn(it).form).length > 0,
    hasBegun(it) {
      const { form, now } = countedIn(it)
      return latestOf(form).some((one) => now.numbers.every((number, at) => [0, 1].includes(number - one.numbers[at]!)))
    },
    kinds: () => said().map(({ kind }) => kind),
    all: said,
    learn(others) {
      // Who listens from outside hears only when it has left, which may be long after it was sent.
      for (const said of others) if (said.latest.length > latestOf(said.form).length) all.set(said.form, said)
    },
  }
}

/** Without the page that it comes from: a site is only told of one that it was asked for. */
function fromAnywhere(it: Sending): Sending {
  const same = { ...it, besides: it.besides?.replace(/^referer: .*$/m, 'anywhere') }
  const at = sentAt.get(it)
  if (at !== undefined) sentAt.set(same, at)
  return same
}

/** All that is said to the letter, and its numbers by themselves. A moment is known without it, as is a key that is another one each time. */
function countedIn(it: Sending): { form: string; now: Counted } {
  const { method, url, values, besides, files } = it
  const address = url.replace(/[?#].*/s, '')
  // The next piece of a song, or of a list.
  const places = Array.from(address.matchAll(inAddress), ([place]) => Number(place))
  const told = values.flatMap(([, value]) => (isNumber(value) && !isMoment(value) ? Number(value) : []))
  const numbers = [...places, ...told]
  const said = values.map(([name, value]) => {
    const isMade = isMoment(value) || (isMadeUp(name, value) && isKey(value))
    return `${name}=${isMade ? '…' : isNumber(value) ? '#' : value}`
  })
  const form = sha256hex20([method, address.replace(inAddress, '#'), ...said, besides, files].join('\n'))
  return { form, now: { at: sentAt.get(it) ?? Date.now(), heardAt: Date.now(), numbers } }
}
/** A slow model may take a minute to read it, and its clock has stood still by then. */
const sentAt = new WeakMap<Sending, number>()
const inAddress = /(?<=\/)\d{1,9}(?=[/.]|$)/g
const isNumber = (value: string) => /^-?\d+(?:\.\d+)?$/.test(value)
const isSame = (one: Counted, other: Counted) => one.numbers.every((number, at) => number === other.numbers[at])

/** “1” behind “0” may switch something on. */
const isNext = (last: Counted, now: Counted) =>
  now.numbers.every((number, at) => number === last.numbers[at] || (number > 1 && number === last.numbers[at]! + 1))

/** Each number goes on by the same step as before, or as the clock does. */
function goOn(before: readonly Counted[], now: Counted): boolean {
  const [first] = before
  const latest = [...before.slice(-3), now]
  if (!first || latest.length < 3) return false
  const last = latest.at(-2)!
  const isRow = latest.length > 3
  if (countsAnew(before, now)) return true
  return now.numbers.every((_, place) => {
    const steps = latest.slice(1).map((one, at) => one.numbers[place]! - latest[at]!.numbers[place]!)
    const isClock = (unit: number) =>
      last.at - first.at >= leastClock &&
      [last, now].every((one) => {
        const away = (one.numbers[place]! - first.numbers[place]!) * unit - (one.at - first.at)
        return Math.abs(away) <= Math.max(unit, atOnce)
      })
    return isClock(1) || (isRow && (steps.every((step) => step === steps[0]) || isClock(1000)))
  })
}

/** Each page that is opened begins to count from the same start again: “0, 1, 2, 3, 0, 1, 0, 1”. */
function countsAnew(before: readonly Counted[], now: Counted): boolean {
  const all = [...before, now]
  const steps = all
    .slice(1)
    .map((one, at) => one.numbers.map((number, place) => number - all[at]!.numbers[place]!).join())
  const step = steps.at(-1) ?? ''
  const starts = steps.flatMap((one, at) => (one === step ? [] : [all[at + 1]!]))
  const isRow = (_: string, at: number) =>
    steps.slice(at, at + leastRow).join(';') === Array(leastRow).fill(step).join(';')
  // Whoever says the same all the time counts nothing.
  return /[1-9]/.test(step) && starts.every((one) => isSame(one, starts[0]!)) && steps.slice(0, -1).some(isRow)
}
const leastRow = 3

/** In milliseconds. In less time any small number looks like one. */
const leastClock = 2500
