import type { ChangesSays } from '#connectors/changes/says'
import { findMeant, findNearOrAny } from '#memory/find-record'

/** What a service has, as people speak of it. */
export interface Thing {
  id: string
  name: string
  /** What else may tell which one it is: its calendar, who is there. */
  about?: string
}

/** Also by its id, which a model may have seen. */
export function isCalled({ id, name }: Thing, wanted: string): boolean {
  return [id, name].some((one) => one.trim().toLowerCase() === wanted.toLowerCase())
}

/** Those that may be meant, as people say it. All, where nothing is said of which. */
export function thingsNamed<One extends Thing>(all: readonly One[], wanted: string): One[] {
  const there = titled(all)
  return (wanted.trim() ? findMeant(there, wanted, aboutOf) : there).map(({ thing }) => thing)
}

/** Those to ask about where none is called like that. */
export const thingsNear = <One extends Thing>(all: readonly One[], wanted: string): One[] =>
  findNearOrAny(titled(all), wanted, aboutOf).map(({ thing }) => thing)

const titled = <One extends Thing>(all: readonly One[]) =>
  all.map((thing) => ({ id: thing.id, title: thing.name, thing }))
const aboutOf = ({ thing }: { thing: Thing }) => thing.about ?? ''

/** Whether an order speaks of a thing by any word of its name. */
export function speaksOf(said: string, name: string): boolean {
  const heard = said.toLowerCase()
  const words = name.toLowerCase().match(/\p{Script=Han}|[\p{L}\p{N}]{3,}/gu) ?? []
  return words.length === 0 || words.some((word) => heard.includes(word.slice(0, 5)))
}

/** What is asked when a name may mean several. */
export function whichOne(words: ChangesSays, what: string, wanted: string, found: readonly Thing[]): string {
  const either = new Intl.ListFormat(words.tongue, { type: 'disjunction' })
  const names = [...new Set(found.map(({ name }) => name))]
  const quoted = names.slice(0, 5).map((name) => words('write.quote', { name }))
  return names.length > 1
    ? words('write.which', { what, names: either.format(quoted) })
    : words('write.several', { what, name: wanted })
}
