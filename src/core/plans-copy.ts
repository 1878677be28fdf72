import { newId } from '#core/ids'
import { revisionOf } from '#core/kept'
import { isRecord } from '#core/readers'
import { isOpen } from '#core/record-store'
import { fields, type State, state } from '#core/state'
import { storedValue } from '#core/stored-text'
import { listOf, recordOf } from '#rules/record'

/**
 * What the user plans and writes down goes into the copy beside the chats, and comes back with them. Whoever has lost all
 * of it, or not taken it back yet, writes to a new place there: nothing is overwritten that isn't here.
 */
const places = '__plans:'

export const isPlans = (id: string): boolean => id.startsWith(places)
export const newPlace = (): string => newId(places)

/** Where the list stands in each of these fields. */
const lists = {
  notes74: (notes: State['notes74']) => notes,
  goals104: ({ list }: State['goals104']) => list,
  tracked104: ({ list }: State['tracked104']) => list,
  ideas105: ({ list }: State['ideas105']) => list,
  meetings105: ({ list }: State['meetings105']) => list,
  studyShelf91: ({ courses }: State['studyShelf91']) => courses,
}
type Listed = keyof typeof lists
const names = Object.keys(lists) as Listed[]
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

/** What was taken from these lies in the own place from the next time on, so that they can go. */
export const takenPlaces: Set<string> = new Set()

/** Adds what is missing here, and replaces nothing. True when there was anything. */
export function takePlans(copy: unknown): boolean {
  const given = recordOf(copy)
  let isNew = false
  for (const name of names) {
    const theirs = fields[name].read(given[name])
    const here = rowsOf(name, state[name])
    const ids = new Set(here.map(({ id }) => id))
    const missing = theirs ? rowsOf(name, theirs).filter(({ id }) => id && !ids.has(id)) : []
    here.push(...missing)
    isNew ||= missing.length > 0
  }
  const longTerm = recordOf(given.longTerm)
  for (const name of texts) {
    const text = longTerm[name]
    if (typeof text !== 'string' || !text.trim() || state.longTerm[name].trim()) continue
    state.longTerm[name] = text
    isNew = true
  }
  for (const [id, project] of Object.entries(recordOf(given.projects))) {
    if (!isRecord(project) || Object.hasOwn(state.projects, id) || id === '__proto__') continue
    state.projects[id] = project
    isNew = true
  }
  return isNew
}

/** The rows themselves: what is added to them is added to the state. */
function rowsOf(name: Listed, value: State[Listed]): { id: string }[] {
  return listOf(lists[name](value as never)) as { id: string }[]
}
