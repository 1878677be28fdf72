import type { BrowserTask } from '#browser/task/task-record'
import { lvHost102 } from '#rules/pages/browser-address'

const bare = (address: string) => lvHost102(address).replace(/^www\./, '')

/** A task may go through several sites that the user has named: this one is reached. */
export function noteSite(task: BrowserTask, url: string): void {
  const { urls170 = [], completedUrls170: reached = [] } = task
  const here = urls170.find((address) => !reached.includes(address) && bare(address) === bare(url))
  if (here) task.completedUrls170 = [...reached, here]
}

export interface SiteOfTask {
  host: string
  state: 'opening' | 'opened' | 'failed'
}

/** Nothing where there is only one. */
export function sitesOf({ urls170 = [], completedUrls170 = [], failedUrls170 = [] }: BrowserTask): SiteOfTask[] {
  const all = [...new Set([...urls170, ...failedUrls170])]
  if (all.length < 2) return []
  return all.map((address) => ({
    host: bare(address) || address,
    state: failedUrls170.includes(address) ? 'failed' : completedUrls170.includes(address) ? 'opened' : 'opening',
  }))
}
