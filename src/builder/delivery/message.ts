import { type Changes, hasChanged, particulars, shortcomings } from '#builder/delivery/facts'
import { type HostedOutcome, hostedLines75 } from '#builder/delivery/hosted-page'
import { isOnlyHere } from '#builder/delivery/only-here'
import { shown } from '#builder/delivery/shown'
import { hostedEntry75 } from '#builder/delivery/single-page'
import { startLines } from '#builder/delivery/start-lines'
import { type DeliveryWords, deliveryWordsIn } from '#builder/delivery/words'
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

/** Its buttons, and where it can be opened. */
function result(page: string, words: DeliveryWords): string {
  const label = isOnlyHere(page) ? words.ownTab : words.online
  return page ? `[[ZIP]] [${label}](${page})` : '[[ZIP]]'
}

/** The same message when the page has moved, or is no longer there. */
export const ledTo = (chat: Pick<Chat, 'messages'>, content: string, page: string): string =>
  content.replace(/\[\[ZIP\]\](?: \[[^\]]+\]\([^()\s]*\))?/, () => result(page, deliveryWordsIn(chat)))

/** What the user reads at the end of a build: that it is there, with its buttons, and only what they have to know. */
export function completionText({ chat, job, said, request, changes, hosted }: Facts): string {
  const replies = repliesIn(chat)
  const words = deliveryWordsIn(chat)
  const online = isUsedAsPage(job) && (hosted?.workerUrl ?? hosted?.nodeUrl)
  const isLeftBehind = hosted?.status === 'none' && Boolean(hosted.hostedId || hosted.nodeId)
  const told = [...shortcomings(job, request, changes, words), ...(isLeftBehind ? [words.oldOnline] : [])]
  return [
    said || headline(job, changes, replies, words),
    result(online || '', words),
    ...startLines(job, replies),
    told.map((line) => `- ⚠️ ${line}`).join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
}

function headline(
  job: BuildJob,
  changes: Changes | null,
  { ready, updated, unchanged }: Replies,
  words: DeliveryWords,
): string {
  const name = literal(job.projectName ?? '')
  if (job.ready75?.approved) return words.asItIs(name)
  if (!changes) return ready(name)
  if (hasChanged(changes)) return updated(name)
  return job.gutKept93?.length ? words.stayed(name) : unchanged(name)
}

/** How it came about, which is folded. */
export function completionDetails({ chat, job, changes, hosted }: Facts): string {
  const words = deliveryWordsIn(chat)
  const page = isUsedAsPage(job) && hostedEntry75(job)
  const keep = page ? [words.keep(shown(page))] : []
  return [...particulars(job, changes, words), ...keep, ...hostedLines75(hosted, words)]
    .map((line) => `- ${line}`)
    .join('\n')
}
