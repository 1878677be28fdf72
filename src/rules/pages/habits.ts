import { hash76 } from '#rules/hash'
import { isMadeUp, kindOf, type Sending } from '#rules/pages/sending'
import { isToken } from '#rules/pages/site-words'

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

export function openHabits(): Habits {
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
        if (known.length < most.values && !known.includes(mark)) said.marks[name] = [...known, mark]
      }
      all.set(kind, said)
    },
    cover(it) {
      const said = all.get(kindOf(it))
      return said !== undefined && !it.values.some((pair) => isNew(pair, said))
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

/** What may count up has a sign before its mark. */
const markOf = (value: string) => {
  const sort = isNumber(value) ? '#' : isToken(value) ? '$' : ''
  return value && sort + hash76(value).slice(0, 5)
}
const isNumber = (value: string) => /^-?\d+(?:\.\d+)?$/.test(value)
const countsUp = (mark: string) => /^[#$]/.test(mark)
const changes = (marks: readonly string[]) => marks.filter(countsUp).length > 1

/** A list that has always been empty, a word that was never said there, or another number where it was the same each time. */
function isNew([name, value]: readonly [string, string], said: Said): boolean {
  const known = marksIn(said, name)
  const mark = markOf(value)
  if (value === '' || known.includes(mark) || isMadeUp(name, value)) return false
  if (!countsUp(mark) || !known.some(countsUp)) return true
  return !changes(known) && (said.times > 1 || !isNumber(value))
}
