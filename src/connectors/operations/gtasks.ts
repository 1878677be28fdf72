import type { Leg } from './leg'

/** Without a list, the user's usual one. `due` is a day, since Google Tasks keeps no time; `status` is "completed" or "needsAction". */
export const gtasks = {
  auth: 'google',
  ops: {
    listTaskLists: ['r', 'View your tasks'],
    listTasks: ['r', 'View your tasks', 'listId'],
    createTask: ['w', 'Create and edit tasks', 'title*', 'notes', 'due', 'listId'],
    updateTask: ['w', 'Create and edit tasks', 'listId*', 'taskId*', 'title', 'notes', 'due', 'status'],
    /** After the task `previous`, or to the top. */
    moveTask: ['w', 'Create and edit tasks', 'listId*', 'taskId*', 'previous'],
    deleteTask: ['w', 'Delete tasks', 'listId*', 'taskId*'],
    clearCompleted: ['w', 'Delete tasks', 'listId*'],
  },
  destructive: ['deleteTask'],
} as const satisfies Leg
