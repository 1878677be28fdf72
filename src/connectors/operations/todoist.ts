import type { Leg } from './leg'

/** `filter` and `due` are written as in Todoist itself: "today | overdue", "every friday at 9". */
export const todoist = {
  auth: 'apikey',
  keyHint: 'Your API token from Todoist → Settings → Integrations → Developer.',
  destructive: ['deleteTask'],
  ops: {
    listTasks: ['r', 'View your tasks and projects', 'projectId', 'filter', 'limit'],
    getTask: ['r', 'View your tasks and projects', 'taskId*'],
    listProjects: ['r', 'View your tasks and projects', 'limit'],
    createTask: ['w', 'Create and edit tasks', 'title*', 'description', 'due', 'projectId'],
    updateTask: ['w', 'Create and edit tasks', 'taskId*', 'title', 'description', 'due'],
    completeTask: ['w', 'Create and edit tasks', 'taskId*'],
    reopenTask: ['w', 'Create and edit tasks', 'taskId*'],
    addComment: ['w', 'Create and edit tasks', 'taskId*', 'text*'],
    deleteTask: ['w', 'Delete tasks', 'taskId*'],
  },
} as const satisfies Leg
