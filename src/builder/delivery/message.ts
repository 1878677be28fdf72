import { type Changes, hasChanged, particulars, shortcomings } from '#builder/delivery/facts'
import { type HostedOutcome, hostedLines75 } from '#builder/delivery/hosted-page'
import { shown } from '#builder/delivery/shown'
import { hostedEntry75 } from '#builder/delivery/single-page'
import { startLines } from '#builder/delivery/start-lines'
import type { BuildJob } from '#builder/job-record'
import { isUsedAsPage } from '#builder/programs'
import { type Replies, repliesIn } from '#builder/replies'
import type { Chat } from '#core/records'
import { literal } from '#rules/language/literal'

/** All that the message of a finished build is written from. */
export interface Facts {
  chat: Chat
  job: BuildJob
  /** What has been done, where it was no run of the build. */
  said: string
  /** What an update was asked for, and has changed. */
  request: string
  changes: Changes | null
  hosted: HostedOutcome | null
}

const result = (page: string) => `[[ZIP]]${page && ` [Open online](${page})`}`

/** The same message when the page has moved, or is no longer there. */
export const ledTo = (content: string, page: string): string =>
  content.replace(/\[\[ZIP\]\](?: \[Open online\]\([^()\s]*\))?/, () => result(page))

/** What the user reads at the end of a build: that it is there, with its buttons, and only what they have to know. */
export function completionText({ chat, job, said, request, changes, hosted }: Facts): string {
  const replies = repliesIn(chat)
  const online = isUsedAsPage(job) && (hosted?.workerUrl ?? hosted?.nodeUrl)
  const isLeftBehind = hosted?.status === 'none' && Boolean(hosted.hostedId || hosted.nodeId)
  const told = [
    ...shortcomings(job, request, changes),
    ...(isLeftBehind ? ['The page online still shows the version before, since its server could not be reached.'] : []),
  ]
  return [
    said || headline(job, changes, replies),
    result(online || ''),
    ...startLines(job, replies),
    told.map((line) => `- ⚠️ ${line}`).join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
}

function headline(job: BuildJob, changes: Changes | null, { ready, updated, unchanged }: Replies): string {
  const name = literal(job.projectName ?? '')
  if (job.ready75?.approved) return `Here is your ${name || 'app'}, as it is.`
  if (!changes) return ready(name)
  if (hasChanged(changes)) return updated(name)
  return job.gutKept93?.length ? `Nothing has changed in your ${name || 'app'}.` : unchanged(name)
}

/** How it came about, which is folded. */
export function completionDetails({ job, changes, hosted }: Facts): string {
  const page = isUsedAsPage(job) && hostedEntry75(job)
  const keep = page ? [`To keep it on your computer, unzip the download and open **${shown(page)}**.`] : []
  return [...keep, ...particulars(job, changes), ...hostedLines75(hosted)].map((line) => `- ${line}`).join('\n')
}
