import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { writeErrorLine127 } from '#vault/writes/lines'
import type { Changes, Write } from '#vault/writes/row'

/** The task that is meant, by its name. */
async function find({ values, read }: Write): Promise<string | undefined> {
  // `taskId` holds the name as it was said, until the id found replaces it below.
  const name = textOf(values.taskId).trim()
  if (!name) return undefined
  const { ok, result, error, detail } = await read('listTasks', { filter: `search: ${name}` })
  if (!ok) return writeErrorLine127(error, detail)
  const found = listOf(recordOf(result).records).map((one) => recordOf(recordOf(one).fields))
  const exact = found.filter(({ Title }) => textOf(Title).toLowerCase() === name.toLowerCase())
  // An exact title, whatever its case, wins over partial hits: "milk" picks "Milk" although "Buy
  // milk" was found too. Without an exact one, a partial hit counts only if it is the sole one.
  const [task, ...others] = exact.length > 0 ? exact : found
  if (!task) return `I found no task called "${name}" in Todoist.`
  if (others.length > 0) return `There is more than one task called "${name}" — tell me its whole name.`
  Object.assign(values, { taskId: task.ID, called: task.Title })
  return undefined
}

export const todoist: Changes = {
  rows: {
    createTask: {
      name: 'Add a task',
      proof: { kind: 'match', op: 'getTask', field: 'title', value: 'title' },
      done: ({ values }) => `Done — “${values.title}” is in Todoist.`,
    },
    completeTask: {
      name: 'Complete a task',
      proof: { kind: 'hasField', field: 'completed' },
      done: ({ values }) => `Done — “${values.called}” is completed.`,
    },
    deleteTask: {
      name: 'Delete a task',
      warning: 'This cannot be undone.',
      proof: { kind: 'hasField', field: 'deleted' },
      done: ({ values }) => `Done — “${values.called}” is deleted.`,
    },
  },
  also: { removetask: { op: 'deleteTask' }, closetask: { op: 'completeTask' }, finishtask: { op: 'completeTask' } },
  prepare: (write) => (write.op === 'createTask' ? undefined : find(write)),
  target: ({ values }) => textOf(values.called ?? values.title),
  unsaid: ({ op }) => (op === 'createTask' ? ['title'] : []),
  place: ({ values, answer }) => ({ taskId: answer.id ?? values.taskId }),
}
