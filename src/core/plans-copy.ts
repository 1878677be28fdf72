import { newId } from '#core/ids'
import { revisionOf } from '#core/kept'
import { isRecord } from '#core/readers'
import { isOpen } from '#core/record-store'
import { fieldNames, fields, type State, state } from '#core/state'
import { storedValue } from '#core/stored-text'
import { recordOf } from '#rules/record'

/**
 * What the user plans and writes down goes into the copy beside the chats, and comes back with them. Whoever has lost all
 * of it, or not taken it back yet, writes to a new place there: nothing is overwritten that isn't here.
 */
const places = '__plans:'

export const isPlans = (id: string): boolean => id.startsWith(places)
export const newPlace = (): string => newId(places)

const names = fieldNames.filter((name) => fields[name].rows)
const texts = ['identity', 'preferences', 'relationships', 'notes'] as const

/** Another one as soon as any of it has changed since the page was loaded. Without a store of records nobody counts. */
export function revisionOfPlans(): string {
  return isOpen() ? [...names, 'longTerm', 'projects'].map(revisionOf).join() : newId('')
}

export function hasPlans(): boolean {
  const isWritten = names.some((name) => rowsOf(name, state[name]).length > 0)
  return isWritten || namedProjects().length > 0 || texts.some((name) => state.longTerm[name])
}

export function plansToCopy(): string {
  const stored = Object.fromEntries(names.map((name) => [name, storedValue(name)]))
  return JSON.stringify({ v: 1, longTerm: state.longTerm, projects: Object.fromEntries(namedProjects()), ...stored })
}

/** Others among them are only the workspaces of builds. */
const namedProjects = () => Object.entries(state.projects).filter(([, project]) => project?.id && project.name)

/** Adds what is missing here, and replaces nothing. True when there was anything. */
export function takePlans(copy: unknown): boolean {
  const missing = missingIn(copy)
  for (const add of missing) add()
  return missing.length > 0
}

export function hasMorePlans(copy: unknown): boolean {
  return missingIn(copy).length > 0
}

/** Each adds one thing. */
function missingIn(copy: unknown): (() => void)[] {
  const given = recordOf(copy)
  const rows = names.flatMap((name) => {
    const theirs = fields[name].read(given[name])
    const here = rowsOf(name, state[name])
    const ids = new Set(here.map(({ id }) => id))
    const missing = theirs ? rowsOf(name, theirs).filter(({ id }) => id && !ids.has(id)) : []
    return missing.map((row) => () => void here.push(row))
  })
  const longTerm = recordOf(given.longTerm)
  const written = texts.flatMap((name) => {
    const text = longTerm[name]
    const isMissing = typeof text === 'string' && text.trim() && !state.longTerm[name].trim()
    return isMissing ? [() => void Object.assign(state.longTerm, { [name]: text })] : []
  })
  const projects = Object.entries(recordOf(given.projects)).flatMap(([id, project]) => {
    const isMissing = isRecord(project) && !Object.hasOwn(state.projects, id) && id !== '__proto__'
    return isMissing ? [() => void Object.assign(state.projects, { [id]: project })] : []
  })
  return [...rows, ...written, ...projects]
}

/** The rows themselves: what is added to them is added to the state. */
function rowsOf<Name extends keyof State>(name: Name, value: State[Name]): { id: string }[] {
  return fields[name].rows?.(value) ?? []
}
