import { hash76 } from '#rules/hash'
import { endOf } from '#rules/pages/browser-address'
import { bare } from '#rules/pages/deed-facts'
import { isMadeUp, kindOf, type Sending } from '#rules/pages/read-request'
import { isToken, named } from '#rules/pages/site-words'

/**
 * What a page sends by itself, again and again: that it is still open, how long somebody has been there, what is new. What was
 * pressed may ride in the next of these, so only what has nothing new in it is one of them.
 */
export interface Habits {
  note(it: Sending): void
  cover(it: Sending): boolean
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
}

const most = { kinds: 1000, values: 100 }

/** Many a page tells its site where it is, so a new word may be that of its address now. */
export function openHabits(addressNow = () => ''): Habits {
  const all = new Map<string, Said>()
  return {
    note(it) {
      const kind = kindOf(it)
      if (!all.has(kind) && all.size === most.kinds) return
      const said = all.get(kind) ?? { kind, times: 0, marks: {} }
      said.times += 1
      for (const [name, value] of it.values) {
        const known = marksIn(said, name)
        const mark = markOf(value)
        if (!known.includes(mark)) said.marks[name] = [...known, mark].slice(-most.values)
      }
      all.set(kind, said)
    },
    cover(it) {
      const said = all.get(kindOf(it))
      const address = addressNow()
      const { pathname, hash } = URL.canParse(address) ? new URL(address) : { pathname: '', hash: '' }
      // “#yes” may say what was pressed, and “#/seats” is a place.
      const places = [endOf(address), pathname, ...(/^#[/!]/.test(hash) ? [hash, hash.slice(1)] : [])]
      return said !== undefined && !it.values.some((pair) => !places.includes(pair[1]) && isNew(pair, said))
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

/** Its method and address. */
const wayOf = (kind: string) => kind.split(' ', 2).join(' ')
const marksIn = ({ marks }: Said, name: string) => (Object.hasOwn(marks, name) ? marks[name]! : [])

/** Of a number, or what looks made up, it begins with a sign. */
const markOf = (value: string) => {
  const sort = isNumber(value) ? '#' : isToken(value) ? '$' : ''
  return value && sort + hash76(value).slice(0, 5)
}
const isNumber = (value: string) => /^-?\d+(?:\.\d+)?$/.test(value)
const changes = (marks: readonly string[]) => marks.filter((mark) => /^[#$]/.test(mark)).length > 1

/**
 * Numbers count on, or tell a time: small ones may also say what is to be done, as words do, and the long names by which some
 * sites call their questions and orders.
 */
function isNew([name, value]: readonly [string, string], said: Said): boolean {
  const known = marksIn(said, name)
  if (value === '' || known.includes(markOf(value)) || isMadeUp(name, value)) return false
  if (name === '' || !isNumber(value)) return !(isToken(value) && named.place.test(bare(name)))
  const countsOn = steps.some((step) => known.includes(markOf(`${Number(value) - step}`)))
  return !countsOn && !(value.length > 3 && changes(known))
}
const steps = [1, 2, 3, 4, 5]
