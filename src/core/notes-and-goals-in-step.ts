import { isSame } from '#core/copy-and-compare'
import { newId } from '#core/ids'
import { join } from '#core/join'
import { formerParts, printsOfParts } from '#core/join-parts'
import { isRecord } from '#core/readers'
import { isOpen } from '#core/record-store'
import type { FactSource } from '#core/records'
import { fieldNames, fields, type State, state } from '#core/state'
import { revisionOf } from '#core/state-as-records'
import { readFactSources } from '#core/stored-forms'
import { storedValue } from '#core/stored-text'
import { withItsMarks } from '#core/whose-words'
import { hash76 } from '#rules/hash'
import { finderIn, textsIn } from '#rules/language/words-in-a-row'
import { listOf, recordOf } from '#rules/record'
import { joinLines } from '#rules/records/join-lines'

/**
 * What the user plans and writes down, and what is remembered, goes into the copy beside the chats, and comes back with
 * them. Whoever has lost all of it, or not taken it back yet, writes to a new place there: nothing is overwritten that isn't
 * here.
 */
const places = '__plans:'

/** Paired devices write to one place, each what it has changed itself. */
export const sharedPlace = `${places}paired`

export const isPlans = (id: string): boolean => id.startsWith(places)
export const newPlace = (): string => newId(places)

const names = fieldNames.filter((name) => fields[name].rows)
/** What lies there besides, in forms of its own. */
const others = ['longTerm', 'projects', 'facts', 'factMeta72', 'formerFacts85', 'channels76', 'keptOfOthers'] as const
const texts = ['identity', 'relationships', 'notes'] as const

/** Another one as soon as any of it has changed since the page was loaded. Without a store of records nobody counts. */
export function revisionOfPlans(): string {
  return isOpen() ? [...names, ...others].map(revisionOf).join() : newId('')
}

export const hasPlans = (): boolean => Array.from(thingsHere().values()).some(isPlan)

export function plansToCopy(): string {
  const stored = Object.fromEntries([...others, ...names].map((name) => [name, storedValue(name)]))
  return JSON.stringify({ v: 1, ...stored, projects: Object.fromEntries(namedProjects()) })
}

/** Others among them are only the workspaces of builds. */
const namedProjects = () => Object.entries(state.projects).filter(([, project]) => project?.id && project.name)

/** Adds what is missing here, and replaces nothing. True when there was anything. */
export function takePlans(copy: unknown): boolean {
  const missing = missingIn(copy)
  withItsMarks(() => missing.forEach(({ put }) => void put()))
  return missing.some(isPlan)
}

export function hasMorePlans(copy: unknown): boolean {
  return missingIn(copy).some(isPlan)
}

const isPlan = ({ isMark }: Thing) => !isMark

const missingIn = (copy: unknown) => {
  const here = thingsHere()
  return Array.from(thingsIn(copy)).flatMap(([name, thing]) => (here.has(name) ? [] : [thing]))
}

/**
 * Each thing in a copy, by its name, with a quick print of what it says. Behind it those of the lines of a text, and of all
 * that the thing holds, so that whoever changes it can tell later what another device has changed.
 */
export type Prints = Record<string, string>

export function printsOf(things: ReadonlyMap<string, Thing>): Prints {
  return Object.fromEntries(
    Array.from(things, ([name, { value }]) => {
      const lines = textOfThing(name, value)?.split('\n') ?? []
      const prints = [JSON.stringify(value), ...lines].map(hash76).join(' ')
      return [name, isRecord(value) ? `${prints}/${printsOfParts(value).join(' ')}` : prints]
    }),
  )
}

/** Where a thing of this kind has a text that may hold many things by itself. */
const longTexts = new Map([
  ['notes74', 'text'],
  ['personas20', 'instruction'],
])
const longTextOf = (name: string) => longTexts.get(name.split(' ', 1)[0]!)

function textOfThing(name: string, value: unknown): string | undefined {
  const member = longTextOf(name)
  const text = member ? recordOf(value)[member] : value
  return typeof text === 'string' ? text : undefined
}

const isAsIn = (one: string | undefined, other: string | undefined) => wholeIn(one) === wholeIn(other)
const wholeIn = (print = '') => print.split(/[ /]/, 1)[0]

/**
 * Brings in what has been added, changed and deleted in the copy that paired devices share since this one last saw it.
 * Where both have changed the same thing, what each has changed in it stands, and of a text, such as a shopping list, each
 * line; what both have changed in another way stays as it is here. True when anything is another here.
 */
export function followPlans(copy: unknown, known: Prints): boolean {
  return withItsMarks(() => follow(copy, known))
}

function follow(copy: unknown, known: Prints): boolean {
  const [here, there] = [thingsHere(), thingsIn(copy)]
  dropVouchedFor(here, there)
  const [mine, theirs] = [printsOf(here), printsOf(there)]
  // A copy that is new, or from an earlier version of the app, tells of some kinds nothing at all.
  const isTold = (name: string) => Object.hasOwn(recordOf(copy), name.split(' ')[0]!)
  const changed = Object.keys({ ...known, ...theirs }).filter((name) => {
    const isAsKnown = isAsIn(theirs[name], known[name]) || isAsIn(theirs[name], mine[name])
    return !isAsKnown && isTold(name)
  })
  const isNews = changed.map((name) => {
    const isChangedHere = mine[name] !== undefined && !isAsIn(mine[name], known[name])
    if (isChangedHere) return joinThings(name, here.get(name)!, there.get(name), known[name])
    ;(there.get(name)?.put ?? here.get(name)?.remove)?.()
    return true
  })
  const isUnited = names.map((name) => unite(name, state[name]))
  return [...isNews, ...isUnited].includes(true)
}

/** How the names of what a file has brought begin, as long as it may be anybody's. */
export const ofFile = '*'

/** What the user has restored on a new phone is their own again, once another device turns out to hold the same. */
function dropVouchedFor(here: Map<string, Thing>, there: Map<string, Thing>): void {
  const all = [...here, ...there]
  const marks = all.filter(
    ([name, { value, isMark }]) => isMark && String(value).startsWith(ofFile) && !(here.has(name) && there.has(name)),
  )
  if (marks.length === 0) return
  const things = all.filter(([, { isMark }]) => !isMark)
  const isOnBoth = ([name]: [string, Thing]) => isSame(here.get(name)?.value, there.get(name)?.value)
  const [isOwn, isNew] = [true, false].map((both) =>
    finderIn(textsIn(things.filter((thing) => isOnBoth(thing) === both).map(([, { value }]) => value)).join('\n')),
  )
  for (const [name, { value }] of marks) {
    // "Note Boat" is how a note is told of.
    const called = String(value).slice(ofFile.length).replace(/^\S+ /, '')
    if (!isOwn!(called) || isNew!(called)) continue
    for (const side of [here, there]) side.delete(name)
    state.keptOfOthers = state.keptOfOthers.filter((mark) => mark !== value)
  }
}

const unite = <Name extends keyof State>(name: Name, value: State[Name]) => fields[name].unite?.(value) ?? false

function joinThings(name: string, here: Thing, there?: Thing, known = ''): boolean {
  const [mine, theirs] = [here.value, there?.value]
  const [lines = '', parts = ''] = known.split('/')
  const [own, other] = [textOfThing(name, mine), textOfThing(name, theirs)]
  const text = own !== undefined && other !== undefined && joinLines(own, other, lines.split(' ').slice(1))
  if (typeof mine === 'string' && text && text !== mine) {
    here.put(text)
    return true
  }
  if (!isRecord(mine) || !isRecord(theirs)) return false
  const joined = structuredClone(mine)
  join(joined, formerParts(mine, theirs, parts.split(' ')), theirs)
  if (text) joined[longTextOf(name)!] = text
  if (isSame(mine, joined)) return false
  here.put(joined)
  return true
}

interface Thing {
  value: unknown
  /** Puts it among those that are here, in the place of the one with its name; or another state of it. */
  put(joined?: unknown): void
  remove(): void
  /** It tells of the others whose words they are, and is nothing by itself. */
  isMark?: true
}

/** As a copy of them says it, so that the same thing has the same print wherever it lies. */
export const thingsHere = () => thingsIn(JSON.parse(plansToCopy()))

export function thingsIn(copy: unknown): Map<string, Thing> {
  const given = recordOf(copy)
  const rows = names.flatMap((name) => {
    const found = fields[name].read(given[name])
    // What is under way belongs to the device that works on it.
    const isOwn = (row: { id: string }) =>
      row.id && recordOf(row).status !== 'running' && !isSame(row, firstRow(name, row))
    const own = found ? rowsOf(name, found).filter(isOwn) : []
    return own.map((row): [string, Thing] => [`${name} ${row.id}`, rowIn(name, row)])
  })
  const longTerm = recordOf(given.longTerm)
  const written = texts.flatMap((name) =>
    textIn(`longTerm ${name}`, longTerm[name], (value) => Object.assign(state.longTerm, { [name]: value })),
  )
  const instructions = Object.entries(state.channels76).flatMap(([id, channel]) =>
    textIn(`channels76 ${id}`, recordOf(recordOf(given.channels76)[id]).instructions, (value) =>
      Object.assign(channel, { instructions: value }),
    ),
  )
  const preferences = preferencesIn(longTerm.preferences).map((preference): [string, Thing] => {
    const others = () => preferencesIn(state.longTerm.preferences).filter((one) => one !== preference)
    const write = (all: string[]) => void Object.assign(state.longTerm, { preferences: all.join('; ') })
    const [put, remove] = [() => write([...others(), preference]), () => write(others())]
    return [`longTerm ${hash76(preference)}`, { value: preference, put, remove }]
  })
  const projects = Object.entries(recordOf(given.projects)).flatMap(([id, project]): [string, Thing][] => {
    if (!isRecord(project) || id === '__proto__') return []
    const put = (joined = project) => void Object.assign(state.projects, { [id]: joined })
    return [[`projects ${id}`, { value: project, put, remove: () => void delete state.projects[id] }]]
  })
  return new Map([
    ...rows,
    ...written,
    ...instructions,
    ...preferences,
    ...projects,
    ...factsIn(given),
    ...marksIn(given),
  ])
}

/** What was kept of a mail is known as that wherever it comes to. Without a name, a mark means all that this device has. */
function marksIn({ keptOfOthers }: Record<string, unknown>): [string, Thing][] {
  const marks = listOf(keptOfOthers).filter((mark) => typeof mark === 'string' && /\p{L}|\p{N}/u.test(mark))
  return (marks as string[]).map((mark) => {
    const others = () => state.keptOfOthers.filter((one) => one !== mark)
    const put = () => void Object.assign(state, { keptOfOthers: [...others(), mark] })
    // The other device may only have had no room for it, and what it is known by may still lie here.
    return [`keptOfOthers ${hash76(mark)}`, { value: mark, put, remove() {}, isMark: true }]
  })
}

function textIn(name: string, text: unknown, write: (text: string) => unknown): [string, Thing][] {
  if (typeof text !== 'string' || !text.trim()) return []
  const put = (joined: unknown = text) => void write(String(joined))
  return [[name, { value: text, put, remove: () => void write('') }]]
}

/** All preferences are kept in one text, with semicolons between them. */
const preferencesIn = (text: unknown) => (typeof text === 'string' && text ? text.split('; ') : [])

/** They have no ids, so what each says is its name. One that was replaced is still known as a former one. */
function factsIn({ facts, factMeta72, formerFacts85 }: Record<string, unknown>): [string, Thing][] {
  const sources = readFactSources(factMeta72)
  const now = listOf(facts).filter((fact) => typeof fact === 'string')
  const former = fields.formerFacts85.read(formerFacts85) ?? []
  return [
    ...now.map((fact): [string, Thing] => {
      const source = sources[fact]
      const put = () => {
        if (source && isOver(fact, source)) return
        if (!state.facts.includes(fact)) state.facts.push(fact)
        if (source) state.factMeta72[fact] = source
      }
      const remove = () => removeFact(fact)
      return [`facts ${hash76(fact)}`, { value: [fact, source?.s], put, remove }]
    }),
    ...former.map((fact): [string, Thing] => {
      const remove = () => {
        state.formerFacts85 = state.formerFacts85.filter(({ t }) => t !== fact.t)
      }
      const put = () => {
        remove()
        state.formerFacts85.push(fact)
        const source = state.factMeta72[fact.t]
        if (source && isOver(fact.t, source)) removeFact(fact.t)
      }
      return [`formerFacts85 ${hash76(fact.t)}`, { value: fact, put, remove }]
    }),
  ]
}

function removeFact(fact: string): void {
  state.facts = state.facts.filter((one) => one !== fact)
  delete state.factMeta72[fact]
}

/** What was replaced after it was last said isn't true once more because another copy still has it. */
const isOver = (fact: string, { t, last = t }: FactSource): boolean =>
  state.formerFacts85.some((former) => former.t === fact && former.at > Math.max(t, last))

function rowIn(name: keyof State, row: { id: string }): Thing {
  const here = () => rowsOf(name, state[name])
  const own = () => here().find(({ id }) => id === row.id)
  const put = (joined: object = row) => {
    const former = own()
    if (!former) return void here().push(row)
    // Whoever shows it or works on it holds on to the same record.
    for (const member of Object.keys(former)) if (!Object.hasOwn(joined, member)) Reflect.deleteProperty(former, member)
    Object.assign(former, joined)
  }
  const remove = () => {
    const [former, first] = [own(), firstRow(name, row)]
    if (first) put(first)
    else if (former) here().splice(here().indexOf(former), 1)
  }
  return { value: row, put, remove }
}

/** Some are there from the beginning. As long as nobody has changed them, they tell nothing, and they never go. */
const firstRow = (name: keyof State, { id }: { id: string }) =>
  rowsOf(name, fields[name].first()).find((row) => row.id === id)

/** The rows themselves: what is added to them is added to the state. */
function rowsOf<Name extends keyof State>(name: Name, value: State[Name]): { id: string }[] {
  return fields[name].rows?.(value) ?? []
}
