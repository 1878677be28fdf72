import { hash76 } from '#rules/hash'

type Parts = Record<string, unknown>

/** A quick print of each member of a record, and of each entry in its lists. */
export function printsOfParts(record: Parts): string[] {
  return Object.entries(record).flatMap(([name, member]) => entriesOf(member).map((part) => printOf(name, part)))
}

/**
 * What two states of a record began with, as far as the prints that were taken of it then tell. What is in neither of them
 * any more has been changed or removed in both.
 */
export function formerParts(mine: Parts, theirs: Parts, prints: readonly string[]): Parts {
  const known = new Set(prints)
  const names = Object.keys({ ...mine, ...theirs })
  return Object.fromEntries(
    names.flatMap((name): [string, unknown][] => {
      const found = new Map<string, unknown>()
      for (const part of [mine[name], theirs[name]].flatMap(entriesOf)) {
        const print = printOf(name, part)
        if (known.has(print) && !found.has(print)) found.set(print, part)
      }
      const parts = [...found.values()]
      if (Array.isArray(mine[name] ?? theirs[name])) return [[name, parts]]
      return parts.length > 0 ? [[name, parts[0]]] : []
    }),
  )
}

const entriesOf = (member: unknown): readonly unknown[] =>
  Array.isArray(member) ? member : member === undefined ? [] : [member]

const printOf = (name: string, part: unknown) => hash76(`${name} ${JSON.stringify(part)}`)
