/*
 * Lists and changes Google Tasks, where a list or a task may be given by its id or by its name.
 * listFor and taskFor settle which one is meant before a path is built, fetching the candidates
 * through the same functions that serve the listings. What is written goes through changed, and
 * tasks that are listed, created or updated come back through shown, so that due dates are plain
 * days on both sides.
 */
import type { gtasks as leg } from '#connectors/operations/gtasks'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { itemsWithin } from '../all-calendars-and-lists'
import { allPages } from '../google'
import { asSignedIn, idNamed } from '../named'
import { type Api, at, type Parameters, type Path, type Service } from '../service'
import { filled } from '../values'

/**
 * Tells ids from names. "Groceries" is too short and anything with a space fails, but a single
 * word of 16 letters or more passes for an id.
 */
const isId = /^@default$|^[\w-]{16,}$/

async function lists(api: Api) {
  const { items } = await allPages(api, at`/users/@me/lists`, { maxResults: 100 }, 'items')
  return { items: listOf(items).map((list) => ({ summary: recordOf(list).title, ...recordOf(list) })) }
}

const listFor = ({ listId }: Parameters, api: Api) => idNamed(listId || '@default', isId, () => lists(api))

async function tasksIn(api: Api, list: string) {
  const { items, ...more } = await allPages(api, at`/lists/${list}/tasks`, { maxResults: 100 }, 'items')
  return { items: listOf(items).map(shown), ...more }
}

/** Of one list, or of all. What is still to be done comes first. */
async function tasks(api: Api, asked: Parameters) {
  // The lists are fetched only when none was asked for, and then all of them are gone through.
  const all = asked.listId ? [] : (await lists(api)).items.map(recordOf)
  const holders = all.map(({ id, title }, place) => ({ id: textOf(id), name: textOf(title), isOwn: place === 0 }))
  const found = asked.listId
    ? await tasksIn(api, await listFor(asked, api))
    : await itemsWithin(holders, (id) => tasksIn(api, id))
  const isDone = (task: unknown) => recordOf(task).status === 'completed'
  // Two passes instead of a sort: within both halves the tasks keep the order they came in.
  return { ...found, items: [...found.items.filter((task) => !isDone(task)), ...found.items.filter(isDone)] }
}

async function taskFor({ listId, taskId }: Parameters, api: Api): Promise<Path> {
  const list = await listFor({ listId }, api)
  // The list is settled first, and a task's name is then sought in that list alone. Without a
  // listId this means the default list, not all of them.
  return at`/lists/${list}/tasks/${await idNamed(taskId, isId, () => tasks(api, { listId: list }))}`
}

export const gtasks: Service<typeof leg> = {
  base: 'https://tasks.googleapis.com/tasks/v1',
  headers: asSignedIn,
  ops: {
    listTaskLists: lists,
    listTasks: tasks,
    createTask: async (api, asked) =>
      shown(await api.post(at`/lists/${await listFor(asked, api)}/tasks`, changed(asked))),
    updateTask: async (api, asked) => shown(await api.patch(await taskFor(asked, api), changed(asked))),
    // The task goes behind the sibling named by `previous`, or to the top without one. Joining the
    // texts loses the Path type, hence the cast.
    moveTask: async (api, asked) =>
      api.post(`${await taskFor(asked, api)}/move` as Path, undefined, { previous: asked.previous }),
    deleteTask: async (api, asked) => api.delete(await taskFor(asked, api)),
    clearCompleted: async (api, asked) => api.post(at`/lists/${await listFor(asked, api)}/clear`),
  },
}

function changed({ title, notes, due, status }: Parameters) {
  // "Done", "complete" and "closed" all mean completed. Any other status that is given reopens the
  // task.
  const isDone = /^(?:completed?|done|closed)$/i.test(textOf(status))
  // Google keeps just the day of a due date but wants a full timestamp: "2026-05-01T18:30" is sent
  // as "2026-05-01T00:00:00.000Z".
  return filled({
    title,
    notes,
    due: due && `${textOf(due).slice(0, 10)}T00:00:00.000Z`,
    status: status && (isDone ? 'completed' : 'needsAction'),
  })
}

/** Google writes a day as its midnight in UTC, which in half of the world is still the day before. */
function shown(value: unknown): Record<string, unknown> {
  const task = recordOf(value)
  // Cutting the text, rather than parsing a date, keeps the day from shifting with the time zone.
  const due = textOf(task.due).slice(0, 10)
  const summary = `${textOf(task.title)}${task.status === 'completed' ? ' ✓' : ''}`
  // The order matters: the short `due` has to come after the task's own fields to replace the long
  // one. A task without a due date gets no `start` either.
  return { summary, ...task, ...(due && { due, start: { date: due } }) }
}
