import { newId } from '#core/ids'
import { cut } from '#rules/text'

export type TaskEnd = 'completed' | 'partial' | 'failed' | 'cancelled'

/** A task of the assistant in some browser, as models are told of it. */
export interface StatusTask {
  readonly id: string
  goal: string
  status: 'pending' | 'running' | TaskEnd
  error: string | null
  finishedAt: number | null
}

const longestGoal = 2000

/** Read it as it stands; only the functions here, and the end of a task in `status`, change it. */
export const tasks = new Map<string, StatusTask>()

export function createTask(goal: string): string {
  const id = newId('task-')
  tasks.set(id, { id, goal: cut(goal, longestGoal), status: 'pending', error: null, finishedAt: null })
  return id
}

/** A finished one never starts again. */
export function startTask(id: string): boolean {
  const task = tasks.get(id)
  if (!task || task.finishedAt) return false
  task.status = 'running'
  return true
}

export function getTask(id: string | null): Readonly<StatusTask> | null {
  return tasks.get(id ?? '') ?? null
}

/** The oldest first. */
export function listActiveTasks(): Readonly<StatusTask>[] {
  return [...tasks.values()].filter(({ finishedAt }) => !finishedAt)
}
