import type { Parameters } from '#connectors/ask-service'
import { timeAsked } from '#connectors/changes/clock-asked'
import type { Changes, Proof, Write, WriteRow } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { isAsSent, isTickedOff, isWrittenThere, type Told } from '#connectors/changes/stands-as-sent'
import { type Thing, thingsNamed, whichOne } from '#connectors/changes/thing-meant'
import { isRepeated } from '#connectors/changes/times-asked'
import { moduleWith } from '#connectors/operation-tables'
import { userZone } from '#core/zone'
import { hourElsewhere } from '#rules/asks/hour-elsewhere'
import { listOf, recordOf } from '#rules/record'
import { inQuotes, textOf } from '#rules/text'

/** For one input. */
interface LookUp {
  what: string
  /** Where a name is looked up. */
  op: string
  by?(name: string): Parameters
  /** Else the list is read with these. */
  all?: Parameters
  /** What tells the name of one that is known by its id. */
  get?: string
  /** Where the service can do without it, and would take any. */
  isWanted?(write: Write): boolean
}

type Seen = Extract<Proof, { kind: 'seen' }>

/** Services whose lists tell the name and the id of each thing, so that people can call it by its name. */
interface Table {
  /** By operation: what it does, what then holds of the thing, and "ends" for what can't be got back. */
  rows: Readonly<Record<string, readonly [name: string, then: string, kind?: 'ends']>>
  named: Readonly<Record<string, LookUp>>
  /** Inputs that are times, by how much of one they take. Some services also read "every Friday" by themselves. */
  times?: Readonly<Record<string, 'day' | 'moment' | 'words'>>
  /** Where it is read again what was sent, by operation where it isn't the thing itself. */
  told: Told
  toldBy?: Readonly<Record<string, string>>
  also?: Changes['also']
}

function changes({ rows, named, times = {}, told, toldBy = {}, also }: Table): Changes {
  // By its id, a thing can be looked at by itself.
  const [input = '', { get: read = '' } = {}] = Object.entries(named).findLast(([, { get }]) => get) ?? []
  return {
    rows: Object.fromEntries(Object.entries(rows).map(([op, row]) => [op, rowOf(op, row, toldBy[op] ?? read, told)])),
    ...(also && { also }),
    ...(named.taskId && {
      things: async (read, name) =>
        thingsNamed(thingsIn((await read(named.taskId!.op, named.taskId!.by?.(name))).result), name),
    }),
    async prepare(write) {
      const { values } = write
      for (const [input, lookUp] of Object.entries(named)) {
        const trouble = await find(write, input, lookUp)
        if (trouble) return trouble
      }
      if (write.op.startsWith('complete')) write.before = textOf(values.dueNow)
      for (const [input, much] of Object.entries(times)) {
        if (!values[input]) continue
        const text = textOf(values[input])
        const isAgain = isRepeated(text)
        const time = await timeIn(write, input)
        // A service that reads "every Friday at 9" by itself takes it by the user's own clock.
        const isUnclear = much === 'words' ? hourElsewhere(text) && (isAgain || !time) : !time
        if (isUnclear) return `When is “${text}”? Tell me its date, and I will go ahead.`
        if (much === 'moment' && time.length < 16) return 'At what time is it to begin?'
        if (much === 'day') values[input] = time.slice(0, 10)
        if (much === 'moment')
          Object.assign(values, { [input]: time.replace(' ', 'T').replace(/^.{16}$/, '$&:00'), timezone: userZone() })
        if (much === 'words' && time && !isAgain) values[input] = time
      }
      return undefined
    },
    target: ({ values }) => [values.called, values.title, values.place].map(textOf).filter(Boolean).join(' · '),
    aside: ({ values }) => textOf(values.clock),
    unsaid: () => ['title', 'timezone', ...Object.keys(named)],
    place: () => ({}),
    itself: ({ op, values, answer }) => ({ [input]: op.startsWith('create') ? answer.id : values[input] }),
    linkTo: ({ answer }) => textOf(answer.url),
  }
}

/** Of a thing that has an hour, another day alone changes only the day. */
function timeIn(write: Write, input: string): Promise<string> {
  const now = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d/.exec(textOf(write.values.dueNow))?.[0].replace('T', ' ')
  return timeAsked(write, input, now)
}

function rowOf(op: string, [name, then, kind]: Table['rows'][string], read: string, told: Told): WriteRow {
  const isNew = op.startsWith('create')
  const isSo: Seen['isSo'] = /^(?:add|append)/.test(op)
    ? isWrittenThere
    : op.startsWith('complete')
      ? isTickedOff
      : (there, write) => isAsSent(there, write, told)
  return {
    name,
    proof: read ? { kind: 'seen', op: read, ...(kind ? { isGone: true } : { isSo }) } : { kind: 'said' },
    ...(op.startsWith('update') && { edits: true }),
    ...(kind && { warning: 'This cannot be undone.' }),
    ...(read && {
      done: ({ values }) =>
        `Done — ${inQuotes(textOf(isNew ? values.title : (values.called ?? values.title)))} ${then}.`,
    }),
  }
}

async function find(write: Write, input: string, { what, op, by, all: whole, get, isWanted }: LookUp) {
  const { values, read, service, op: change } = write
  const name = textOf(values[input]).trim()
  const { params = [] } = moduleWith(service, change)?.opSpec(service, change) ?? {}
  const isNeeded = isWanted?.(write) ?? params.some((one) => one.name === input && one.required)
  if (!isNeeded) return undefined
  // Of the only team there is nobody speaks.
  if (!name && by) return `Which ${what} do you mean?`
  const { ok, result, error, detail } = await read(op, by?.(name) ?? whole)
  if (!ok) return failureIn(write.words, error, detail)
  const all = thingsIn(result)
  const byId = all.filter(({ id }) => id === name)
  const found = byId.length > 0 ? byId : thingsNamed(all, name)
  const [one, ...others] = found
  // A model may know it by its id. Nobody should agree to what has no name.
  if (!one && /^[\w-]*\d[\w-]*$/.test(name)) {
    if (!get) return undefined
    const { ok, result, error, detail } = await read(get, { [input]: name })
    const { title, due } = recordOf(result)
    const called = textOf(title) || textOf(result).split('\n', 1)[0]
    Object.assign(values, { called, dueNow: due })
    // What is new may also stand in a list that is no page.
    if (called || change.startsWith('create')) return undefined
    return ok || error === 'not_found'
      ? write.words('write.none', { what, name })
      : failureIn(write.words, error, detail)
  }
  if (!one) return write.words('write.none', { what, name })
  if (others.length > 0) return whichOne(write.words, what, name, found)
  values[input] = one.id
  if (by) Object.assign(values, { called: one.name, dueNow: one.due })
  // Others may have given the user a place there as well.
  else if (all.length > 1) values.place = one.name
  return undefined
}

function thingsIn(result: unknown): (Thing & { due: string })[] {
  const { records, data } = recordOf(result)
  return listOf(records ?? data).map((one) => {
    const { title, id, fields = { Title: title, ID: id } } = recordOf(one)
    const { Title, Name, ID, Due } = recordOf(fields)
    return { name: textOf(Title ?? Name), id: textOf(ID), due: textOf(Due) }
  })
}

const byQuery = (name: string) => ({ query: name })

/** Others may have shared one with the user, so it goes by its name. */
const project: LookUp = {
  what: 'project',
  op: 'listProjects',
  all: { limit: 100 },
  isWanted: ({ values }) => textOf(values.projectId).trim() !== '',
}

export const todoist: Changes = changes({
  rows: {
    createTask: ['Add a task', 'is in Todoist'],
    updateTask: ['Change a task', 'is changed'],
    completeTask: ['Complete a task', 'is completed'],
    deleteTask: ['Delete a task', 'is deleted', 'ends'],
  },
  named: {
    taskId: { what: 'task', op: 'listTasks', by: (name) => ({ filter: `search: ${name}` }), get: 'getTask' },
    projectId: project,
  },
  times: { due: 'words' },
  told: { title: 'title', description: 'description', due: 'due' },
  also: { removetask: { op: 'deleteTask' }, closetask: { op: 'completeTask' }, finishtask: { op: 'completeTask' } },
})

export const asana: Changes = changes({
  rows: {
    createTask: ['Add a task', 'is in Asana'],
    updateTask: ['Change a task', 'is changed'],
    completeTask: ['Complete a task', 'is completed'],
    addComment: ['Comment on a task', 'has your comment'],
    deleteTask: ['Delete a task', 'is deleted', 'ends'],
  },
  named: {
    taskId: { what: 'task', op: 'searchTasks', by: byQuery, get: 'getTask' },
    projectId: project,
    workspace: {
      what: 'workspace',
      op: 'listWorkspaces',
      isWanted: ({ op, values }) => op === 'createTask' && !values.projectId,
    },
  },
  times: { due: 'day' },
  told: { title: 'title', notes: 'notes', due: 'due' },
  // What was said of a task can't be read there.
  toldBy: { addComment: '' },
  also: { removetask: { op: 'deleteTask' }, closetask: { op: 'completeTask' }, finishtask: { op: 'completeTask' } },
})

export const linear: Changes = changes({
  rows: {
    createIssue: ['Create an issue', 'is in Linear'],
    updateIssue: ['Change an issue', 'is changed'],
    addComment: ['Comment on an issue', 'has your comment'],
  },
  named: {
    team: { what: 'team', op: 'listTeams' },
    issueId: { what: 'issue', op: 'searchIssues', by: byQuery, get: 'getIssue' },
  },
  times: { due: 'day' },
  told: { title: 'title', description: 'description', state: 'status', due: 'due' },
  also: { closeissue: { op: 'updateIssue', values: { state: 'Done' } } },
})

export const notion: Changes = changes({
  rows: {
    createPage: ['Create a page', 'is in Notion'],
    appendText: ['Add text to a page', 'has your text'],
    addComment: ['Comment on a page', 'has your comment'],
  },
  named: {
    parent: { what: 'page', op: 'search', by: byQuery, get: 'getPage' },
    id: { what: 'page', op: 'search', by: byQuery, get: 'getPage' },
  },
  told: { title: 'title' },
  toldBy: { addComment: 'listComments' },
})

export const zoom: Changes = changes({
  rows: {
    createMeeting: ['Plan a meeting', 'is planned'],
    updateMeeting: ['Change a meeting', 'is changed'],
    deleteMeeting: ['Delete a meeting', 'is deleted', 'ends'],
  },
  named: { id: { what: 'meeting', op: 'listMeetings', by: () => ({}), get: 'getMeeting' } },
  times: { startTime: 'moment' },
  told: { title: 'title', startTime: 'start', duration: 'duration', text: 'agenda' },
  also: { cancelmeeting: { op: 'deleteMeeting' }, schedulemeeting: { op: 'createMeeting' } },
})
