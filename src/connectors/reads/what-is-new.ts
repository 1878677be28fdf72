import type { Parameters } from '#connectors/ask-service'

/** The read that lists what is new at a service, for whoever has it watched. */
interface NewsRead {
  /** Where its name stands for several. */
  service?: string
  op: string
  params?: Parameters
  /** The folders there have to be looked into one by one. */
  isTopAlone?: true
}

const most = { limit: 100 }

/** By what it is called. A new service that lists what comes in is a row here. */
const reads: Readonly<Record<string, NewsRead | (() => NewsRead)>> = {
  gcal: { op: 'listEvents' },
  'outlook-calendar': { op: 'listEvents' },
  outlook: { service: 'outlook-mail', op: 'searchMessages' },
  'outlook-mail': { op: 'searchMessages' },
  gdrive: () => ({ op: 'searchFiles', params: { q: `modifiedTime > '${new Date().toISOString()}'` } }),
  onedrive: { op: 'listRecent' },
  dropbox: { op: 'listFolder', isTopAlone: true },
  box: { op: 'listFolder', isTopAlone: true },
  gtasks: { op: 'listTasks' },
  todoist: { op: 'listTasks', params: most },
  asana: { op: 'listTasks', params: most },
  linear: { op: 'listIssues', params: most },
  notion: { op: 'search', params: most },
  granola: { op: 'listNotes', params: { limit: 30 } },
  readwise: { op: 'listHighlights', params: { pageSize: 100 } },
  calendly: { op: 'listEvents', params: most },
  zoom: { op: 'listMeetings' },
  canva: { op: 'listDesigns' },
  github: { op: 'searchIssues', params: { q: 'involves:@me', sort: 'updated', per_page: 50 } },
  vercel: { op: 'listDeployments' },
  facebook: { op: 'listMessages' },
  instagram: { op: 'listConversations' },
  ghl: { op: 'listConversations', params: { pageSize: 100 } },
  shopify: { op: 'listOrders', params: { pageSize: 100 } },
  gumroad: { op: 'listSales' },
  printify: { op: 'listOrders' },
}

export const tellNews: readonly string[] = Object.keys(reads)

export function newsRead(id: string): NewsRead {
  const row = reads[id]!
  return typeof row === 'function' ? row() : row
}
