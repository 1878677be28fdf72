import { rowsLike } from '#core/readers'
import { hash76 } from '#rules/hash'
import { isToken } from '#rules/pages/site-words'

/**
 * What the user has refused stays refused, over new pages, new tasks and restarts, until they say yes to it or that very control is pressed. What they are just
 * being asked about is kept here too. Else another page of the site could send it meanwhile, or the same one after a restart.
 */
export interface Refusals {
  /**
   * The refusal whose values are all in this content, alone or with others. Many a page gives a request a new key each time it tries: the values whose name
   * `mayDiffer` needn't be the same.
   */
  find(content: string, mayDiffer?: MayDiffer): Refused | undefined
  /** The latest with the same method and address, whatever its values are. Not if its page has sent this `kind` all the time. */
  findAlike(content: string, kind: string): Refused | undefined
  /** One that a page has stored to send it later, if this content has it, at whatever address of its site. */
  findKept(content: string): Refused | undefined
  /** A page has put this into the storage of its site. It may hold something refused, to be sent once there is a connection again. */
  noteKept(content: string): void
  add(one: Refused): void
  /** After a yes: lifts each refusal that this content falls under. */
  allow(content: string): void
  lift(which: (one: Refused) => boolean): void
  all(): readonly Refused[]
}

export interface Refused {
  /** Its method and address, and a short mark for each value: a password may be among them. */
  content: string
  label: string
  /** One of these controls has begun it, or each where the user has said no to several. */
  either?: readonly string[]
  /** A mark for what stands beside the control. */
  row: string
  /** The origin of the page where it was pressed. */
  site: string
  /** When that was. */
  at: number
  /** Marks for the kinds that its page sends the same way by itself. */
  own: readonly string[]
  /** It may well be a mere look-up, and only waits. */
  isOpen?: true
  /** Its page has stored it to send it later: to a page, a no looks like a lost connection. */
  isKept?: true
  /** The order of the user for which they have said no. Missing where they haven't answered. With their next order they may mean it after all. */
  order?: string
}

/** It has only had to wait, and the page was left before anybody said yes or no. */
export const isUnanswered = ({ order }: Refused): boolean => order === undefined

type MayDiffer = (name: string) => boolean

const most = 200
const markOf = (text: string) => hash76(text).slice(0, 5)

const rowsOf = rowsLike<Refused>(() => ({ content: '', label: '', row: '', site: '', at: 0, own: [] }))

/** From the file in which they were kept. A damaged row is left out, so that the browser starts all the same. */
const readKept = (kept: unknown): readonly Refused[] =>
  (rowsOf(kept) ?? []).filter(({ content }) => URL.canParse(content.split('\n')[1] ?? ''))

export function openRefusals(kept: unknown = [], keep: (all: readonly Refused[]) => void = () => undefined): Refusals {
  let all = readKept(kept)
  const change = (now: readonly Refused[]) => {
    all = now.slice(-most)
    keep(all)
  }
  const lift: Refusals['lift'] = (which) => {
    if (all.some(which)) change(all.filter((one) => !which(one)))
  }
  return {
    find: (content, mayDiffer) => (all.length > 0 ? all.findLast(lookIn(content, mayDiffer)) : undefined),
    findAlike(content, kind) {
      const way = wayOf(content)
      return all.findLast((one) => wayOf(one.content) === way && !one.own.includes(markOf(kind)))
    },
    findKept: (content) => all.findLast((one) => one.isKept && isWithin(one, content)),
    noteKept(content) {
      const isNew = (one: Refused) => !one.isKept && isWithin(one, content)
      if (all.some(isNew)) change(all.map((one) => (isNew(one) ? { ...one, isKept: true } : one)))
    },
    add(one) {
      const content = marksOf(one.content).join('\n')
      const marked = { ...one, content, row: markOf(one.row), own: one.own.map(markOf) }
      change([...all.filter((other) => other.content !== content), marked])
    },
    allow: (content) => lift(lookIn(content)),
    lift,
    all: () => all,
  }
}

/** The control that the refusal was about. Each row of a list may have a button of that name, so there the row has to be the same. */
export function isThatControl(
  no: Refused,
  { label, around = '' }: { label: string; around?: string },
  elements?: readonly { text: string; ariaLabel?: string }[],
): boolean {
  return (no.either ?? [no.label]).includes(label) && (countOf(label, elements) < 2 || markOf(around) === no.row)
}

/** The name of the control, or the address where none was pressed. */
export const nameOf = ({ label, content }: Refused): string =>
  label || content.split('\n')[1]!.replace(/^https?:\/\//, '')

/** So many controls are called so. */
export const countOf = (label: string, elements: readonly { text: string; ariaLabel?: string }[] = []): number =>
  elements.filter(({ text, ariaLabel }) => text === label || ariaLabel === label).length

/** Method and address stay readable. A value that may be made up anew each time has a second mark, for its name alone. */
function marksOf(content: string): string[] {
  const [method = '', address = '', ...values] = content.split('\n')
  const marks = values.filter(saysSomething).map((pair) => {
    const name = numbered(pair)
    return name === null ? markOf(pair) : `${markOf(pair)} ${markOf(name)}`
  })
  return [method, address, ...marks]
}

/** The name of a value that may be made up anew each time. Null for any other. */
function numbered(pair: string): string | null {
  const [name = ''] = pair.split('=', 1)
  return isMadeUp(pair.slice(name.length + 1)) ? name : null
}

/** Method and address, with a star for each part that has a number. */
export const wayOf = (content: string) =>
  content
    .split('\n', 2)
    .join(' ')
    .replace(/(?<=[^:/]\/)[^/\n]*\d[^/\n]*/g, '*')

const isMadeUp = (value: string) => isToken(value) || /^0\.\d{6,}$/.test(value)
const saysSomething = (pair: string) => !pair.endsWith('=')

/** All that was refused stands in this content, at whatever address of the same host. */
function isWithin({ content: refused }: Refused, content: string): boolean {
  const [method = '', itsAddress, ...its] = refused.split('\n')
  const [, address, ...marks] = marksOf(content)
  const { host, pathname } = new URL(itsAddress!)
  if (host !== new URL(address!).host) return false
  const known = new Set(marks)
  if (its.length > 0) return its.every((mark) => known.has(mark))
  // "POST /courses/7/book" has no values, and is kept as that address, or as "book" and "7".
  const parts = pathname.split('/').filter(Boolean)
  const deed = [
    ...parts.filter(isToken),
    parts.findLast((part) => !isToken(part)) ?? '',
    method === 'POST' ? '' : method,
  ]
  const said = new Set(content.toLowerCase().split(/[\n=/]/))
  return parts.length > 0 && deed.every((part) => part === '' || said.has(part.toLowerCase()))
}

function lookIn(content: string, mayDiffer: MayDiffer = () => false): (one: Refused) => boolean {
  const [method, address, ...marks] = marksOf(content)
  const known = new Set(marks)
  const others = content.split('\n').slice(2).map(numbered)
  const names = new Set(others.flatMap((name) => (name !== null && mayDiffer(name) ? markOf(name) : [])))
  return (one) => {
    const [itsMethod, itsAddress, ...its] = one.content.split('\n')
    if (itsMethod !== method || itsAddress !== address) return false
    // A refusal without values would fit anything at its address. So it only fits what has none either.
    if (its.length === 0) return marks.length === 0 || !/^(?:GET|POST)$/.test(itsMethod!)
    return its.every((mark) => known.has(mark) || names.has(mark.split(' ')[1] ?? '-'))
  }
}
