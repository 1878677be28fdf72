import type { Leg } from './leg'

/** An issue goes by what people call it, such as ENG-12, and a team by its key, such as ENG. */
export const linear = {
  auth: 'apikey',
  keyHint: 'A personal API key from Linear → Settings → Security & access.',
  ops: {
    listIssues: ['r', 'View issues and projects', 'team', 'state', 'limit'],
    listMyIssues: ['r', 'View issues and projects', 'limit'],
    searchIssues: ['r', 'View issues and projects', 'query*', 'limit'],
    getIssue: ['r', 'View issues and projects', 'issueId*'],
    listTeams: ['r', 'View issues and projects'],
    listProjects: ['r', 'View issues and projects', 'limit'],
    createIssue: ['w', 'Create and edit issues', 'team*', 'title*', 'description', 'due'],
    updateIssue: ['w', 'Create and edit issues', 'issueId*', 'title', 'description', 'state', 'due'],
    addComment: ['w', 'Comment on issues', 'issueId*', 'text*'],
  },
} as const satisfies Leg
