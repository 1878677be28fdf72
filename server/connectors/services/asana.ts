/*
 * Lists, searches, reads and changes Asana tasks, and lists workspaces and projects. Asana wraps
 * what it sends and takes in data: read unwraps it, and write wraps fields and unwraps the answer.
 * Searches, and listings without a project, go through inEach, which asks one workspace or all and
 * merges the results. Task lists also pass through writersOf, so that text written by somebody
 * else is marked with its writer.
 */
import type { asana as leg } from '#connectors/operations/asana'
import { recordOf } from '#rules/record'
import { idNamed } from '../named'
import { type Api, at, type Path, type Query, type Service } from '../service'
import { asRecords, atMost, filled, personIn, rowsOf, wanted } from '../values'

const ofTask = { opt_fields: 'name,due_on,completed,modified_at,permalink_url' }
const writer = 'created_by.name,created_by.email'
/**
 * For reading tasks that others may have written. The answers to changes go without the writer, as
 * write doesn't pass one on.
 */
const withWriter = { opt_fields: `${ofTask.opt_fields},${writer}` }

export const asana: Service<typeof leg> = {
  base: 'https://app.asana.com/api/1.0',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/users/me`),
  ops: {
    listWorkspaces: async (api) => asRecords(await read(api, at`/workspaces`), named),
    listProjects: async (api, { workspace, limit }) =>
      asRecords(
        await inEach(api, workspace, limit, (where) =>
          read(api, at`/projects`, { workspace: where, archived: false, limit: atMost(limit) }),
        ),
        named,
      ),
    async listTasks(api, { projectId, workspace, limit }) {
      // Only those that are still to be done.
      const open = { completed_since: 'now', limit: atMost(limit), ...withWriter }
      // A project already says where to look, so no workspace is resolved for it. Without one,
      // only the user's own tasks are listed, workspace by workspace.
      const found = projectId
        ? await read(api, at`/tasks`, { project: projectId, ...open })
        : await inEach(api, workspace, limit, (where) =>
            read(api, at`/tasks`, { assignee: 'me', workspace: where, ...open }),
          )
      return asRecords(found, task, await writersOf(api, rowsOf(found)))
    },
    async searchTasks(api, { query, workspace, limit }) {
      const asked = { resource_type: 'task', query, count: atMost(limit), ...withWriter }
      const search = (where: unknown) => read(api, at`/workspaces/${where}/typeahead`, asked)
      const found = await inEach(api, workspace, limit, search)
      return asRecords(found, task, await writersOf(api, rowsOf(found)))
    },
    async getTask(api, { taskId }) {
      const fields = `name,notes,due_on,completed,assignee.name,projects.name,permalink_url,${writer}`
      const found = recordOf(await read(api, at`/tasks/${taskId}`, { opt_fields: fields }))
      const { gid, name, notes, due_on, completed, assignee, projects, permalink_url } = found
      // writersOf takes a list, so the one task goes in as a list of one, and the function that
      // comes back is called with the same task below.
      const writerOf = await writersOf(api, [found])
      return filled({
        title: name,
        notes,
        due: due_on,
        completed,
        assignee: recordOf(assignee).name,
        projects: rowsOf(projects)
          .map((project) => project.name)
          .join(', '),
        id: gid,
        url: permalink_url,
        written_by: writerOf(found),
      })
    },
    async createTask(api, { title, notes, due, projectId, workspace }) {
      // A project settles where the task goes, and nobody is assigned. Otherwise the task goes to
      // the user, which is also what listTasks looks for when no project is given.
      const where = projectId
        ? { projects: [projectId] }
        : { workspace: await workspaceFor(api, workspace), assignee: 'me' }
      return write(api, 'post', at`/tasks`, { name: title, notes, due_on: due, ...where })
    },
    updateTask: (api, { taskId, title, notes, due }) =>
      write(api, 'put', at`/tasks/${taskId}`, { name: title, notes, due_on: due }),
    completeTask: (api, { taskId }) => write(api, 'put', at`/tasks/${taskId}`, { completed: true }),
    // Posts by itself and not through write, which would ask for the fields of a task: the answer
    // here is a comment, with a text.
    async addComment(api, { taskId, text }) {
      const { data } = recordOf(await api.post(at`/tasks/${taskId}/stories`, { data: { text } }))
      const { gid, text: said } = recordOf(data)
      return { id: gid, text: said }
    },
    deleteTask: async (api, { taskId }) => {
      await api.delete(at`/tasks/${taskId}`)
      return { deleted: taskId }
    },
  },
}

async function read(api: Api, path: Path, query?: Query): Promise<unknown> {
  return recordOf(await api.get(path, query)).data
}

const workspaces = async (api: Api) => rowsOf(await read(api, at`/workspaces`))

/** What lies in the workspace that is named, or in all: which of them comes first says nothing. */
async function inEach(api: Api, named: unknown, limit: unknown, find: (workspace: unknown) => Promise<unknown>) {
  // One named workspace gives a list of one, so both cases take the same way from here.
  const all = named ? [await workspaceFor(api, named)] : (await workspaces(api)).map(({ gid }) => gid)
  // All workspaces are asked at once, and the failure of one fails the whole search.
  const found = (await Promise.all(all.map(find))).map(rowsOf)
  // In turn: a full one would hide all others.
  const places = Array.from({ length: atMost(limit) }, (_, place) => place)
  // Takes the first row of each workspace, then the second of each, and so on; shorter lists add
  // nothing. With a limit of 3, rows a1, a2, a3 and b1 give a1, b1, a2. The final cut is needed
  // because each round can add one row per workspace.
  return places.flatMap((place) => found.flatMap((rows) => rows[place] ?? [])).slice(0, atMost(limit))
}

/** Whoever has invited the user to another workspace reads what is put there. */
async function workspaceFor(api: Api, named: unknown): Promise<unknown> {
  const list = async () => ({ items: (await workspaces(api)).map(({ gid: id, name: title }) => ({ id, title })) })
  if (named) return idNamed(named, /^\d+$/, list)
  // Without a name, one workspace is taken as it is, but several are a question for the user: the
  // error lists their titles. With none at all the result is undefined.
  const { items } = await list()
  if (items.length > 1) throw wanted(`workspace: one of ${items.map(({ title }) => title).join(', ')}`)
  return items[0]?.id
}

/** Who has written each, and nobody where that is the user. */
async function writersOf(api: Api, tasks: readonly Record<string, unknown>[]) {
  // The user is looked up once for the whole list, and not at all when no task tells who created
  // it.
  const isTold = tasks.some(({ created_by }) => created_by)
  const { gid: own } = isTold ? recordOf(await read(api, at`/users/me`)) : {}
  return ({ created_by }: Record<string, unknown>): string => {
    const person = recordOf(created_by)
    // People are compared by gid, since names can be alike.
    return person.gid === own ? '' : personIn(person)
  }
}

const named = ({ name, gid }: Record<string, unknown>) => ({ Name: name, ID: gid })
const task = ({ name, due_on, completed, gid, permalink_url }: Record<string, unknown>) => ({
  Title: name,
  ...(completed ? { Done: 'yes' } : { Due: due_on }),
  ID: gid,
  Link: permalink_url,
})

/**
 * The answer to each change is cut down to the same few fields, so creating, updating and
 * completing a task all report alike.
 */
async function write(api: Api, method: 'post' | 'put', path: Path, fields: object): Promise<object> {
  const { data } = recordOf(await api[method](path, { data: filled({ ...fields }) }, ofTask))
  const { name, due_on, completed, gid, permalink_url } = recordOf(data)
  return filled({ title: name, due: due_on, completed, id: gid, url: permalink_url })
}
