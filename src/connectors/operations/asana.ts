import type { Leg } from './leg'

/** Without a workspace all are looked through. Of several, a new task says to which it goes. */
export const asana = {
  auth: 'apikey',
  keyHint: 'A personal access token from app.asana.com/0/my-apps.',
  destructive: ['deleteTask'],
  ops: {
    listWorkspaces: ['r', 'View your projects and tasks'],
    listProjects: ['r', 'View your projects and tasks', 'workspace', 'limit'],
    listTasks: ['r', 'View your projects and tasks', 'projectId', 'workspace', 'limit'],
    searchTasks: ['r', 'View your projects and tasks', 'query*', 'workspace', 'limit'],
    getTask: ['r', 'View your projects and tasks', 'taskId*'],
    createTask: ['w', 'Create and edit tasks', 'title*', 'notes', 'due', 'projectId', 'workspace'],
    updateTask: ['w', 'Create and edit tasks', 'taskId*', 'title', 'notes', 'due'],
    completeTask: ['w', 'Create and edit tasks', 'taskId*'],
    addComment: ['w', 'Comment on tasks', 'taskId*', 'text*'],
    deleteTask: ['w', 'Delete tasks', 'taskId*'],
  },
} as const satisfies Leg
