import type { asana as leg } from '#connectors/operations/asana'
import { recordOf } from '#rules/record'
import { type Api, at, type Path, type Query, type Service } from '../service'
import { asRecords, atMost, filled, rowsOf } from '../values'

const ofTask = { opt_fields: 'name,due_on,completed,modified_at,permalink_url' }

export const asana: Service<typeof leg> = {
  base: 'https://app.asana.com/api/1.0',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/users/me`),
  ops: {
    listWorkspaces: async (api) => asRecords(await read(api, at`/workspaces`), named),
    async listProjects(api, { workspace, limit }) {
      const query = { workspace: workspace || (await firstWorkspace(api)), archived: false, limit: atMost(limit) }
      return asRecords(await read(api, at`/projects`, query), named)
    },
    async listTasks(api, { projectId, workspace, limit }) {
      const whose = projectId
        ? { project: projectId }
        : { assignee: 'me', workspace: workspace || (await firstWorkspace(api)) }
      // Only those that are still to be done.
      const query = { ...whose, completed_since: 'now', limit: atMost(limit), ...ofTask }
      return asRecords(await read(api, at`/tasks`, query), task)
    },
    async searchTasks(api, { query, workspace, limit }) {
      const where = workspace || (await firstWorkspace(api))
      const wanted = { resource_type: 'task', query, count: atMost(limit), ...ofTask }
      return asRecords(await read(api, at`/workspaces/${where}/typeahead`, wanted), task)
    },
    async getTask(api, { taskId }) {
      const wanted = 'name,notes,due_on,completed,assignee.name,projects.name,permalink_url'
      const { gid, name, notes, due_on, completed, assignee, projects, permalink_url } = recordOf(
        await read(api, at`/tasks/${taskId}`, { opt_fields: wanted }),
      )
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
      })
    },
    async createTask(api, { title, notes, due, projectId, workspace }) {
      const where = projectId
        ? { projects: [projectId] }
        : { workspace: workspace || (await firstWorkspace(api)), assignee: 'me' }
      return write(api, 'post', at`/tasks`, { name: title, notes, due_on: due, ...where })
    },
    updateTask: (api, { taskId, title, notes, due }) =>
      write(api, 'put', at`/tasks/${taskId}`, { name: title, notes, due_on: due }),
    completeTask: (api, { taskId }) => write(api, 'put', at`/tasks/${taskId}`, { completed: true }),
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

async function firstWorkspace(api: Api): Promise<unknown> {
  return rowsOf(await read(api, at`/workspaces`))[0]?.gid
}

const named = ({ name, gid }: Record<string, unknown>) => ({ Name: name, ID: gid })
const task = ({ name, due_on, completed, gid, permalink_url }: Record<string, unknown>) => ({
  Title: name,
  ...(completed ? { Done: 'yes' } : { Due: due_on }),
  ID: gid,
  Link: permalink_url,
})

async function write(api: Api, method: 'post' | 'put', path: Path, fields: object): Promise<object> {
  const { data } = recordOf(await api[method](path, { data: filled({ ...fields }) }, ofTask))
  const { name, due_on, completed, gid, permalink_url } = recordOf(data)
  return filled({ title: name, due: due_on, completed, id: gid, url: permalink_url })
}
