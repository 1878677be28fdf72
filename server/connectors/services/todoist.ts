import type { todoist as leg } from '#connectors/operations/todoist'
import { tongueOf } from '#rules/language/languages'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Api, afterChange, at, Refused, type Service } from '../service'
import { asRecords, atMost, filled, personIn, rowsOf } from '../values'

/** More than most people have, so that theirs are counted. */
const mostAtOnce = 200

export const todoist: Service<typeof leg> = {
  base: 'https://api.todoist.com/api/v1',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/projects`, { limit: 1 }),
  ops: {
    async listTasks(api, { projectId, filter, limit }) {
      // A filter alone picks the tasks when there is one; projectId is then not sent.
      const found = recordOf(
        filter
          ? await api.get(at`/tasks/filter`, { query: filter, limit: mostAtOnce })
          : await api.get(at`/tasks`, { project_id: projectId, limit: mostAtOnce }),
      )
      const all = listOf(found.results)
      // Cut after the count: of 120 tasks with a limit of 10, ten records return with a
      // total_count of 120. Without a limit up to 200 are shown.
      const shown = rowsOf(all.slice(0, atMost(limit, mostAtOnce, mostAtOnce)))
      const fieldsOf = ({ content, due, id }: Record<string, unknown>) => ({ Title: content, Due: dueOf(due), ID: id })
      // Only the shown rows are passed on, so collaborators are fetched for no project whose tasks
      // were cut off.
      const { records } = asRecords(shown, fieldsOf, await writersOf(api, shown))
      return { records, total_count: all.length, incomplete_results: Boolean(found.next_cursor) }
    },
    async getTask(api, { taskId }) {
      const found = recordOf(await api.get(at`/tasks/${taskId}`))
      const writerOf = await writersOf(api, [found])
      // For the user's own task the writer is an empty text, which filled drops, so written_by is
      // then absent.
      return { ...task(found), ...filled({ written_by: writerOf(found) }) }
    },
    async listProjects(api, { limit }) {
      const { results } = recordOf(await api.get(at`/projects`, { limit: atMost(limit, 50) }))
      return asRecords(results, ({ name, id }) => ({ Name: name, ID: id }))
    },
    createTask: async (api, { title, description, due, projectId }) =>
      task(await api.post(at`/tasks`, filled({ content: title, description, ...dueIn(due), project_id: projectId }))),
    updateTask: async (api, { taskId, title, description, due }) =>
      task(await api.post(at`/tasks/${taskId}`, filled({ content: title, description, ...dueIn(due) }))),
    async completeTask(api, { taskId }) {
      await api.post(at`/tasks/${taskId}/close`)
      return { completed: taskId }
    },
    async reopenTask(api, { taskId }) {
      await api.post(at`/tasks/${taskId}/reopen`)
      return task(await afterChange(api.get(at`/tasks/${taskId}`)))
    },
    async addComment(api, { taskId, text }) {
      const { id, content } = recordOf(await api.post(at`/comments`, { task_id: taskId, content: text }))
      return { id, text: content }
    },
    async deleteTask(api, { taskId }) {
      await api.delete(at`/tasks/${taskId}`)
      return { deleted: taskId }
    },
  },
}

/** Who has written each, and nobody where that is the user. Only those who share a project write there. */
async function writersOf(api: Api, tasks: readonly Record<string, unknown>[]) {
  // Where no task names who added it, neither the user nor any collaborators are asked for.
  const isTold = tasks.some(({ added_by_uid }) => added_by_uid)
  const { id: own } = isTold ? recordOf(await api.get(at`/user`)) : {}
  // Compared as texts, so that an id given as a number in one answer still matches the same id as
  // a string in another.
  const isOfOther = ({ added_by_uid: by }: Record<string, unknown>) => Boolean(by) && String(by) !== String(own)
  // Each project is asked once, however many of its tasks are listed: five tasks by others in two
  // projects make two requests.
  const projects = [...new Set(tasks.filter(isOfOther).map(({ project_id }) => textOf(project_id)))]
  const people = await Promise.all(
    projects.map(async (id) => {
      // Without their names they are others all the same.
      const found = await api.get(at`/projects/${id}/collaborators`).catch(() => ({}))
      return rowsOf(recordOf(found).results)
    }),
  )
  // All requests are done by now, so the returned function can be called for row after row without
  // waiting.
  return (task: Record<string, unknown>): string => {
    if (!isOfOther(task)) return ''
    const person = people.flat().find(({ id }) => String(id) === String(task.added_by_uid))
    // Whoever has left the project since is no longer named there.
    return personIn(person ?? {}) || 'Todoist'
  }
}

/** Without its language Todoist takes "jeden Freitag" for English, and sets nothing. */
function dueIn(due: unknown): object {
  const text = textOf(due)
  // "2026-05-01" is sent as a date. Anything else, even "2026-05-01 09:30", goes as words with
  // their language. An empty value adds no field at all, so an update without a date doesn't
  // mention it.
  if (/^\d{4}-\d\d-\d\d$/.test(text)) return { due_date: text }
  return text ? { due_string: text, due_lang: tongueOf(text) } : {}
}

/** The next day, and how people have said when it comes again. */
function dueOf(due: unknown): unknown {
  const { date, string, is_recurring } = recordOf(due)
  return is_recurring ? `${date} (${string})` : date
}

/**
 * An open task keeps "completed: false", since filled drops only null, undefined and empty texts.
 */
function task(value: unknown): object {
  const { id, content, description, due, checked, is_deleted } = recordOf(value)
  // It can be read for a while yet.
  if (is_deleted) throw new Refused('not_found')
  return filled({ title: content, description, due: dueOf(due), completed: checked, id })
}
