import { isSame } from '#core/copy-and-compare'
import type { Project } from '#core/records'
import { fields, put, type State, state } from '#core/state'
import { save } from '#core/storage'
import { userZone } from '#core/zone'
import { categories } from '#memory/memory'
import { broughtToRead } from '#memory/records-for-question'
import { fullModel76 } from '#models/catalogue'
import { isRecord, listOf, recordOf } from '#rules/record'
import { emptyFeed } from '#rules/records/life-records'
import { textOf, withoutUnseen } from '#rules/text'

/**
 * Instructions, and what is known of the user, hold in every chat. Anybody may have written the file that they came in, so
 * what isn't in use here already waits until the user has read it and said that it is theirs. Until then it lies in none of
 * the places where a model is told of it.
 */
export type Held = Partial<State>

interface Kind<Value> {
  /** Above its texts, where the user reads them. */
  title: string
  /** What of a file may stand where it belongs, and what waits. */
  part(given: Value, here: Value): { kept: Value; held: Value }
  join(here: Value, held: Value): Value
  /** All that a model would read of it. */
  tell(held: Value): string[]
}

const personas = list<State['personas20'][number]>('Personas', ({ name, instruction }) =>
  textOf(instruction).trim() ? `${name}: ${instruction}` : '',
)
const hooks = list<State['hooks147']['list'][number]>('', ({ name, message }) => (message ? `${name}: ${message}` : ''))

type Category = (typeof categories)[number]
const between: Partial<Record<Category, string>> = { preferences: '; ' }

const kinds = {
  longTerm: {
    title: 'About you',
    part(given, here) {
      const isNew = (name: Category) => given[name].trim() !== '' && given[name].trim() !== here[name].trim()
      const only = (isWanted: (name: Category) => boolean) =>
        Object.fromEntries(categories.map((name) => [name, isWanted(name) ? given[name] : ''])) as Record<
          Category,
          string
        >
      // By another one, each reminder would be hours off.
      const zone = given.tz && given.tz !== userZone() ? { tz: given.tz } : {}
      const kept = { ...given, ...only((name) => !isNew(name)), ...(zone.tz && { tz: here.tz }) }
      return { kept, held: { ...only(isNew), ...zone } }
    },
    join: (here, held) => ({
      ...here,
      ...(held.tz && { tz: held.tz }),
      ...Object.fromEntries(categories.map((name) => [name, both(here[name], held[name], between[name])])),
    }),
    tell: (held) => [...categories.map((name) => held[name]), named('Your time zone', textOf(held.tz))],
  },
  facts: list('Facts', (fact) => fact),
  formerFacts85: list('What was true before', ({ t }) => t),
  pendingFacts87: list('Said, and still to be remembered', ({ t }) => t),
  assistantName76: word('What Vexora calls itself'),
  // Who gets to hear all that the user says.
  preferredModel76: {
    title: 'The model that answers',
    part: (given, here) => (given && given !== here ? { kept: here, held: given } : { kept: given, held: '' }),
    join: (here, held) => held || here,
    tell: (held) => [fullModel76(held)],
  },
  customModelName85: word('Your own model'),
  // The user types a key in beside this address, and one that is saved here belongs to the address that is here.
  customEndpoint85: { ...word('The address of your own model'), join: (here, held) => here || held },
  vaultModels87: list('Models with a key of yours', (model) => {
    const { displayName, modelId, serviceName } = model as Record<string, unknown>
    return [displayName, modelId, serviceName].map(textOf).filter(Boolean).join(' · ')
  }),
  personas20: {
    ...personas,
    part(given, here) {
      const { kept, held } = personas.part(given, here)
      // The usual one is always there to go back to.
      const usual = held.find(({ id }) => id === 'default')
      return { kept: usual ? [{ ...usual, instruction: '' }, ...kept] : kept, held }
    },
    join: (here, held) => [...here.filter(({ id }) => !held.some((one) => one.id === id)), ...held],
  },
  channels76: {
    title: 'Instructions for your chats',
    part(given, here) {
      const [kept, held] = [structuredClone(given), structuredClone(given)]
      for (const id of ['work', 'personal'] as const) {
        const isNew = toldIn(given[id]) !== toldIn(here[id])
        Object.assign((isNew ? kept : held)[id], nothingTold())
      }
      return { kept, held }
    },
    join(here, held) {
      const joined = structuredClone(here)
      for (const id of ['work', 'personal'] as const) Object.assign(joined[id], joinTold(here[id], held[id]))
      return joined
    },
    tell: ({ work, personal }) => [named('Work', toldIn(work)), named('Personal', toldIn(personal))],
  },
  projects: {
    title: 'Instructions for projects',
    part(given, here) {
      const held: State['projects'] = {}
      const kept = Object.entries(given).map(([id, project]): [string, Project] => {
        if (!toldIn(project) || toldIn(project) === toldIn(here[id])) return [id, project]
        const { name = '', instructions = '', projectNotes40 = '', routines = [], model76 = '' } = project
        held[id] = { name, instructions, projectNotes40, routines, model76 }
        return [id, { ...project, ...nothingTold(), projectNotes40: '' }]
      })
      return { kept: Object.fromEntries(kept), held }
    },
    // One that was deleted meanwhile needs none.
    join: (here, held) =>
      Object.fromEntries(
        Object.entries(here).map(([id, project]) => [
          id,
          Object.hasOwn(held, id) ? { ...project, ...joinTold(project, held[id]!) } : project,
        ]),
      ),
    tell: (held) => Object.values(held).map((project) => named(project.name, toldIn(project))),
  },
  teamAgents129: list('Agents', tellAgent),
  r6Agents20: list('Agents of Work and Personal', tellAgent),
  hooks147: {
    title: 'Messages that come by themselves',
    part(given, here) {
      const { kept, held } = hooks.part(given.list, here.list)
      return { kept: { ...given, list: kept }, held: { list: held, logs: [] } }
    },
    join: (here, held) => ({ ...here, list: hooks.join(here.list, held.list) }),
    tell: (held) => hooks.tell(held.list),
  },
  feed104: {
    title: 'What your feed is about',
    part: (given, here) =>
      given.brief.trim() === here.brief.trim()
        ? { kept: given, held: emptyFeed() }
        : { kept: { ...given, brief: '' }, held: { ...emptyFeed(), brief: given.brief } },
    join: (here, held) => ({ ...here, brief: both(here.brief, held.brief) }),
    tell: ({ brief }) => [brief],
  },
  translationGlossary76: list('Translation glossary', ({ source, translated }) => `${source} = ${translated}`),
} satisfies { readonly [Name in keyof State]?: Kind<State[Name]> }

/** What of the state tells models how to act. */
export type Instructing = keyof typeof kinds

function word(title: string): Kind<string> {
  return {
    title,
    part: (given, here) => (given === here ? { kept: given, held: '' } : { kept: '', held: given }),
    join: (here, held) => held || here,
    tell: (held) => [held],
  }
}

function list<Row>(title: string, tell: (row: Row) => string): Kind<Row[]> {
  const isIn = (rows: readonly Row[], row: Row) => rows.some((one) => isSame(one, row))
  return {
    title,
    part(given, here) {
      const waits = (row: Row) => tell(row).trim() !== '' && !isIn(here, row)
      return { kept: given.filter((row) => !waits(row)), held: given.filter(waits) }
    },
    join: (here, held) => [...here, ...held.filter((row) => !isIn(here, row))],
    tell: (held) => held.map(tell),
  }
}

type Space = Pick<Project, 'instructions' | 'projectNotes40' | 'routines' | 'model76'>

const nothingTold = () => ({ instructions: '', routines: [], model76: '' })

/** The names of its routines stand in the prompt, too, and its model hears all that is said there. */
const toldIn = ({ instructions, projectNotes40, routines, model76 }: Space = {}): string =>
  [
    instructions,
    projectNotes40,
    ...listOf(routines).map((one) => recordOf(one).name),
    model76 && fullModel76(textOf(model76)),
  ]
    .map(textOf)
    .filter((text) => text.trim())
    .join('\n')

const joinTold = (here: Space, held: Space): Space => ({
  instructions: both(textOf(here.instructions), textOf(held.instructions)),
  ...(held.projectNotes40 && { projectNotes40: both(textOf(here.projectNotes40), textOf(held.projectNotes40)) }),
  routines: [...(here.routines ?? []), ...(held.routines ?? [])],
  ...(held.model76 && { model76: here.model76 || held.model76 }),
})

const named = (name: unknown, text: string) => (text.trim() ? `${textOf(name)}: ${text}` : '')

function tellAgent(agent: object): string {
  const { name, description, systemPrompt, fileText, model } = agent as Record<string, unknown>
  const words = [description, systemPrompt || fileText, model && fullModel76(textOf(model))]
    .map(textOf)
    .filter((text) => text.trim())
  return words.length > 0 ? [textOf(name), ...words].join(': ') : ''
}

/** What the user has written here meanwhile stands. */
function both(here: string, held: string, sign = '\n'): string {
  return [here, ...(here.includes(held) ? [] : [held])].filter((text) => text.trim()).join(sign)
}

const names = Object.keys(kinds) as Instructing[]

/** Takes out of what a file brings, and gives, all that has to wait. What is in use here already has been read. */
export function holdBack(data: Record<string, unknown>, here: State = state): Held {
  const all: Held = {}
  for (const name of names) {
    const { stored = name, read } = fields[name]
    const text = JSON.stringify(data[stored])
    const given = text && read(JSON.parse(withoutUnseen(text)))
    if (given === undefined) continue
    const { kept, held } = kindOf(name).part(given as never, here[name] as never)
    if (textsOf(name, held).length === 0) continue
    put(all as State, name, held)
    data[stored] = kept
  }
  return all
}

const kindOf = (name: Instructing): Kind<unknown> => kinds[name]

const textsOf = (name: Instructing, held: unknown) =>
  kindOf(name)
    .tell(held)
    .filter((text) => text.trim())

/** In the user's words, to be read before any model does. */
export function textsIn(held: Held): { title: string; texts: string[] }[] {
  return names.flatMap((name) => {
    const texts = held[name] === undefined ? [] : textsOf(name, held[name])
    return texts.length > 0 ? [{ title: kindOf(name).title, texts }] : []
  })
}

/** As it was saved, or as a file has it. */
export function readHeld(stored: unknown): Held {
  const all: Held = {}
  for (const name of isRecord(stored) ? names : []) {
    const held = fields[name].read((stored as Record<string, unknown>)[name])
    if (held !== undefined) put(all as State, name, held)
  }
  return all
}

/** In the form of a file of its own. What waited where it was made has been read there by nobody. */
export function asFile(stored: unknown): Record<string, unknown> {
  const rows = Object.entries(readHeld(stored)) as [Instructing, unknown][]
  return Object.fromEntries(rows.map(([name, held]) => [fields[name].stored ?? name, held]))
}

/** With what waits already. */
export function joinHeld(one: Held, other: Held): Held {
  const joined: Held = { ...one, ...other }
  if (one.projects && other.projects) joined.projects = { ...one.projects, ...other.projects }
  for (const name of names) {
    if (name === 'projects' || one[name] === undefined || other[name] === undefined) continue
    put(joined as State, name, kindOf(name).join(one[name], other[name]))
  }
  return joined
}

/** The user has said that it is theirs. What they haven't read along with it goes on saying where it is from. */
export function takeHeld(isAllRead = false): void {
  const held = readHeld(state.heldBack)
  for (const name of names) if (held[name] !== undefined) put(state, name, kindOf(name).join(state[name], held[name]))
  state.hasFileOfOthers = !isAllRead && state.hasFileOfOthers && broughtToRead().length > 0
  dropHeld()
}

export function dropHeld(): void {
  state.heldBack = {}
  save()
}
