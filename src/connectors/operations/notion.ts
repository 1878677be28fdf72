import type { Leg } from './leg'

/** Pages and databases are named by their link or their id. */
export const notion = {
  auth: 'apikey',
  keyHint:
    'The secret of an internal integration from notion.so/profile/integrations. It sees the pages that you share with it: open a page, then ••• → Connections.',
  ops: {
    search: ['r', 'View your pages and databases', 'query', 'limit'],
    getPage: ['r', 'View your pages and databases', 'id*'],
    queryDatabase: ['r', 'View your pages and databases', 'id*', 'limit'],
    listComments: ['r', 'View your pages and databases', 'id*'],
    createPage: ['w', 'Create and edit pages', 'parent*', 'title*', 'text'],
    appendText: ['w', 'Create and edit pages', 'id*', 'text*'],
    renamePage: ['w', 'Create and edit pages', 'id*', 'title*'],
    addComment: ['w', 'Comment on pages', 'id*', 'text*'],
  },
} as const satisfies Leg
