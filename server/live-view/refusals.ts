import { hash76 } from '#rules/hash'
import { isToken } from '#rules/pages/site-words'

/**
 * What the user has refused stays so, over new pages, new tasks and restarts, until they say yes to it or press that very
 * control. The same holds for what they were asked about when browser or server ended.
 */
export interface Refusals {
  /**
   * The one that is in there, alone or with something else. Pages that try again by themselves give it another number each
   * time: `isByItself` leaves numbers out of account.
   */
  find(content: string, isByItself?: boolean): Refused | undefined
  /** The user is asked about it. */
  ask(one: Refused): void
  refuse(one: Refused): void
  /** It wasn't asked about after all. */
  drop(content: string): void
  /** After a yes: all that was in there. */
  allow(content: string): void
  lift(which: (one: Refused) => boolean): void
  all(): readonly Refused[]
}

export interface Refused {
  /** Its method and address, and a short mark for each value: a password may be among them. */
  content: string
  label: string
  /** The origin of the page where it was pressed. */
  site: string
  /** When that was. */
  at: number
  /** For what order of the user, where they have said no: the next one may mean it after all. */
  order?: string
}

const most = 200

export function openRefusals(
  refused: readonly Refused[] = [],
  keep: (all: readonly Refused[]) => void = () => undefined,
): Refusals {
  let asked: readonly Refused[] = []
  const change = (nowRefused: readonly Refused[], nowAsked = asked) => {
    refused = nowRefused.slice(-most)
    asked = nowAsked
    keep([...refused, ...asked])
  }
  const without = (all: readonly Refused[], content: string) => all.filter((one) => one.content !== content)
  const marked = (one: Refused): Refused => ({ ...one, content: marksOf(one.content).join('\n') })
  return {
    find(content, isByItself = false) {
      if (refused.length === 0) return undefined
      const isIn = lookIn(content, isByItself)
      return refused.findLast(isIn)
    },
    ask(one) {
      const own = marked(one)
      change(refused, [...without(asked, own.content), own])
    },
    refuse(one) {
      const own = marked(one)
      change([...without(refused, own.content), own], without(asked, own.content))
    },
    drop(content) {
      change(refused, without(asked, marksOf(content).join('\n')))
    },
    allow(content) {
      const isIn = lookIn(content)
      change(
        refused.filter((one) => !isIn(one)),
        without(asked, marksOf(content).join('\n')),
      )
    },
    lift(which) {
      if (refused.some(which)) change(refused.filter((one) => !which(one)))
    },
    all: () => refused,
  }
}

/** Method and address stay readable. A value that may be made up anew each time has a second mark, for its name alone. */
function marksOf(content: string): string[] {
  const [method = '', address = '', ...values] = content.split('\n')
  const mark = (text: string) => hash76(text).slice(0, 5)
  const marks = values.filter(saysSomething).map((pair) => {
    const [name = ''] = pair.split('=', 1)
    return isToken(pair.slice(name.length + 1)) ? `${mark(pair)} ${mark(name)}` : mark(pair)
  })
  return [method, address, ...marks]
}

const saysSomething = (pair: string) => !pair.endsWith('=')

function lookIn(content: string, isByItself = false): (one: Refused) => boolean {
  const [method, address, ...marks] = marksOf(content)
  const known = new Set(marks)
  const names = new Set(isByItself ? marks.flatMap((mark) => mark.split(' ')[1] ?? []) : [])
  return (one) => {
    const [itsMethod, itsAddress, ...its] = one.content.split('\n')
    if (itsMethod !== method || itsAddress !== address) return false
    // What has no values isn't in all else that goes to the same address.
    if (its.length === 0) return marks.length === 0 || !/^(?:GET|POST)$/.test(itsMethod!)
    return its.every((mark) => known.has(mark) || names.has(mark.split(' ')[1] ?? '-'))
  }
}
