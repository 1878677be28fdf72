import { sha256hex20 } from '#rules/hash'
import { keepLatest } from '#rules/keep-latest'
import { endOf } from '#rules/pages/browser-address'
import { bare } from '#rules/pages/deed-facts'
import { isMadeUp, isMoment, kindOf, type Sending, type Value } from '#rules/pages/read-request'
import { isKey, isToken, named, readsAsWords } from '#rules/pages/site-words'

/**
 * What a page sends by itself, again and again: that it is still open, how long somebody has been there, what is new. What was
 * pressed may ride in the next of these, so only what has nothing new in it is one of them.
 */
export interface Habits {
  note(it: Sending): void
  /** The user has said yes to this. Some pages tell all the time how everything is to be, and go on with what is new in it. */
  agree(it: Sending): void
  /** Something else was pressed since, and may order the same once more. */
  forgetAgreed(): void
  cover(it: Sending): boolean
  /**
   * Its site could have told beforehand what it hears by this, whatever was pressed: the very same has left the page twice already, or its numbers
   * go on as they did. All else may do something, however much it looks like what was said before: a lamp was on, and is to be on again.
   */
  foretell(it: Sending): boolean
  /** A value that is another one each time, such as a counter: it tells no two messages to that address apart. */
  vary(it: Sending, name: string): boolean
  kinds(): readonly string[]
  /** It can be shown to anybody: of what was said there are only marks. */
  all(): readonly Said[]
  learn(others: readonly Said[]): void
}

/** Of one kind of message. */
export interface Said {
  kind: string
  times: number
  /** By the name of the value. */
  marks: Record<string, string[]>
  /** The latest messages, each with the marks of all that was in it. */
  wholes: string[][]
}

const most = { kinds: 1000, values: 100, wholes: 20, alike: 10 }
/** A page may be slow, and say nothing for a while. */
const mostSteps = 5
type GoesOn = (number: Value) => boolean
/** In milliseconds. */
const atOnce = 250

/** Many a page tells its site where it is, so a new word may be that of its address now. */
export function openHabits(addressNow = () => ''): Habits {
  const all = new Map<string, Said>()
  /** By its kind, what was agreed to last, until something else is said. */
  const agreed = new Map<string, Sending>()
  /** By all that isn't a number, the latest with their numbers. */
  const alike = new Map<string, readonly Counted[]>()
  /** By the kind of a message and the name of a number: the latest, and how far it has gone on at once. */
  const numbers = new Map<string, { latest: number; step: number }>()
  /** “paid for: 0” may have been said all the time, and “paid for: 480” now. */
  const goesOnIn =
    (kind: string): GoesOn =>
    ([name, value]) => {
      const { latest, step } = numbers.get(`${kind} ${name}`) ?? { latest: 0, step: Number.POSITIVE_INFINITY }
      return Math.abs(Number(value) - latest) <= step * mostSteps
    }
  const placesNow = () => {
    const address = addressNow()
    const { pathname, hash } = URL.canParse(address) ? new URL(address) : { pathname: '', hash: '' }
    // “#yes” may say what was pressed, and “#/seats” is a place.
    return [address, endOf(address), pathname, ...(/^#[/!]/.test(hash) ? [hash, hash.slice(1)] : [])]
  }
  const isRepeated = (it: Sending, said: Said) => {
    const own = agreed.get(said.kind)?.values
    return (
      own?.length === it.values.length &&
      it.values.every((pair, place) => isAsBefore(pair, own[place]?.[1] ?? '', said))
    )
  }

  return {
    agree(it) {
      // It was an order, whatever the page has told before: the next one waits as well.
      alike.delete(countedIn(it).form)
      const said = all.get(kindOf(it))
      if (said && said.times > 1) agreed.set(said.kind, it)
    },
    forgetAgreed: () => agreed.clear(),
    note(it) {
      const { form, now } = countedIn(it)
      const others = alike.get(form) ?? []
      // One message may be heard twice: from the page, and from the net.
      const isHeard = others.some((one) => now.at - one.at <= atOnce && isSame(one, now))
      if (!isHeard) alike.set(form, [...others, now].slice(-most.alike))
      keepLatest(alike, most.kinds)
      const kind = kindOf(it)
      for (const [name, value] of it.values) {
        const latest = Number(value)
        const last = numbers.get(`${kind} ${name}`) ?? { latest, step: 0 }
        if (isNumber(value))
          numbers.set(`${kind} ${name}`, { latest, step: Math.max(last.step, Math.abs(latest - last.latest)) })
      }
      const before = all.get(kind)
      const isState = before !== undefined && isRepeated(it, before)
      // How it was before is no longer what the page says all the time.
      if (isState)
        for (const [name, value] of it.values) {
          const known = marksIn(before, name)
          if (!changes(known) && !known.includes(markOf(value))) before.marks[name] = []
        }
      if (!isState) agreed.delete(kind)
      if (!before && all.size === most.kinds) return
      const said = before ?? { kind, times: 0, marks: {}, wholes: [] }
      said.times += 1
      const marks = allIn(it).map(markIn)
      const isOther = (whole: readonly string[]) => whole.join('\n') !== marks.join('\n')
      if (marks.length <= most.values) said.wholes = [...said.wholes.filter(isOther), marks].slice(-most.wholes)
      for (const [name, value] of allIn(it)) {
        const known = marksIn(said, name)
        const mark = markOf(value)
        if (!known.includes(mark)) said.marks[name] = [...known, mark].slice(-most.values)
      }
      all.set(kind, said)
    },
    cover(it) {
      const said = all.get(kindOf(it))
      if (!said) return false
      if (isRepeated(it, said)) return true
      const places = placesNow()
      const parts = allIn(it)
      const news = parts.filter((pair) => !places.includes(pair[1]) && isNew(pair, said, goesOnIn(said.kind)))
      // “Ann reads” and “nobody leaves” have all the words of “Ann leaves”.
      const isLoose = ([name, value]: Value) =>
        places.includes(value) || isMadeUp(name, value) || !marksIn(said, name).includes(markOf(value))
      const isWhole = (whole: readonly string[]) =>
        whole.length === parts.length && parts.every((pair, at) => whole[at] === markIn(pair) || isLoose(pair))
      if (news.length === 0) return said.wholes.some(isWhole)
      // Of what was said only once, nobody knows yet which number counts on.
      return said.times === 1 && news.length === 1 && countsOn(news[0]!, said)
    },
    foretell(it) {
      const { form, now } = countedIn(it)
      const others = alike.get(form) ?? []
      return others.filter((one) => isSame(one, now)).length > 1 || goOn(others, now)
    },
    vary(it, name) {
      const way = wayOf(kindOf(it))
      return [...all.values()].some((said) => wayOf(said.kind) === way && changes(marksIn(said, name)))
    },
    kinds: () => [...all.keys()],
    all: () => [...all.values()],
    learn(others) {
      for (const said of others) all.set(said.kind, said)
    },
  }
}

/** With what its page has put into the headers. Long signs there only know the visitor again, and the address of the page may be told. */
const allIn = ({ url, values, besides = '', files = '' }: Sending): Value[] => [
  ...values,
  ...[new URL(url)].flatMap(({ username, password }) => (username ? [['@', `${username}:${password}`] as const] : [])),
  // “17” may be a room, or how many are ordered, and “end-lease-17” is what is done there.
  ...new URL(url).pathname
    .split('/')
    .flatMap((part, at): Value[] =>
      /\d/.test(part) && (isNumber(part) || !isToken(part) || readsAsWords(part)) ? [[`/${at}`, part]] : [],
    ),
  ...(files ? [['file:', files] as const] : []),
  ...besides.split('\n').flatMap((line): Value[] => {
    const [, name = '', value = ''] = /^(?!referer:)([^:]+): (.*)$/.exec(line) ?? []
    return name ? [[`${name}:`, value.replace(/[\w+/=.-]{16,}/g, (part) => (readsAsWords(part) ? part : ''))]] : []
  }),
]

interface Counted {
  at: number
  numbers: readonly number[]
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

/** Its method and address. */
const wayOf = (kind: string) => kind.split(' ', 2).join(' ')
const marksIn = ({ marks }: Said, name: string) => (Object.hasOwn(marks, name) ? marks[name]! : [])

/** Of a number, or what looks made up, it begins with a sign, and a number has its length. No page can find another word with the same. */
const markOf = (value: string) => {
  const sort = isNumber(value) ? `#${value.length}:` : isToken(value) ? '$' : ''
  return value && sort + sha256hex20(value).slice(0, 20)
}
const markIn = ([name, value]: Value) => `${name}=${markOf(value)}`
const isNumber = (value: string) => /^-?\d+(?:\.\d+)?$/.test(value)
const changes = (marks: readonly string[]) => marks.filter((mark) => /^[#$]/.test(mark)).length > 1

/**
 * Numbers count on, or tell a time: small ones may also say what is to be done, as words do, and the long names by which some
 * sites call their questions and orders.
 */
function isNew([name, value]: Value, said: Said, goesOn: GoesOn): boolean {
  const known = marksIn(said, name)
  if (known.includes(markOf(value))) return false
  // “left at: never” may have been said all the time.
  if (isMadeUp(name, value))
    return isMoment(value) && known.length > 0 && !known.some((mark) => mark.startsWith(`#${value.length}:`))
  // A name that was empty all the time is as good as none, and one that is emptied now may delete what stood there.
  if (name === '' || !isNumber(value)) return !(isToken(value) && !readsAsWords(value) && named.place.test(bare(name)))
  // One that has always been the same tells how something is: a lamp that is on, the degrees of a room.
  // So does a switch that was only on and off so far, and is told 7200 now.
  const isAsLong = value.length > 3 && known.some((mark) => Number(/^#(\d+)/.exec(mark)?.[1]) >= value.length - 1)
  return !changes(known) || !((isAsLong && goesOn([name, value])) || countsOn([name, value], said))
}
/** But for a number that goes up all the time, however long the user has taken for an answer. */
const isAsBefore = ([name, value]: Value, before: string, said: Said) =>
  value === before ||
  isMadeUp(name, value) ||
  (isNumber(value) && Number(value) > Number(before) && changes(marksIn(said, name)))

const countsOn = ([name, value]: Value, said: Said) =>
  isNumber(value) && steps.some((step) => marksIn(said, name).includes(markOf(`${Number(value) - step}`)))
const steps = [1, 2, 3, 4, 5]
