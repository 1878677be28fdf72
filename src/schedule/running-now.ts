import type { RunningWork } from '#core/running-work'
import { state } from '#core/state'
import { cut, quoted } from '#rules/text'
import { giveUp } from '#schedule/background-jobs'
import { type PendingJob, pendingJobs } from '#schedule/pending-jobs'

/** What the relay does for the user, or will do as soon as it can be reached. A turn is shown by its chat. */
export function runningNow(): RunningWork[] {
  return pendingJobs
    .all()
    .filter(({ type, anchor }) => type !== 'turn' && !anchor)
    .map(shown)
}

function shown(job: PendingJob): RunningWork {
  const { id, jobId, chatId, prompt = '', createdAt = 0 } = job
  const title = state.chats[chatId]?.title || 'Chat'
  return {
    id: `job:${id}`,
    kind: jobId ? 'job' : 'waiting',
    title: jobId
      ? `Working in the background for "${quoted(title)}"`
      : `Waiting for a connection in "${quoted(title)}"`,
    said: state.chats[chatId],
    about: cut(prompt, 120),
    startedAt: createdAt,
    stop: () => giveUp(job),
  }
}
