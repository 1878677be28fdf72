import type { BuildJob } from '#builder/job/job-record'
import { readDevice, writeDevice } from '#core/device-store'
import { rowsLike } from '#core/readers'
import type { Chat } from '#core/records'
import { isTemporary } from '#core/temporary'
import { cut } from '#rules/text'
import { announceResult150 } from '#schedule/announce'

export const BUILD_FAILURES_KEY75 = 'vexora_build_failures75_v1'

/** A build that has not come to its end, until it has or is given up. */
interface BuildFailure {
  jobId: string
  chatId: string
  projectName: string
  status: 'partial' | 'gate-blocked'
  reason: string
  at: number
  /** The user has been told, also where the app was closed. */
  notified: boolean
}

const mostFailures = 10

const readList = rowsLike((): BuildFailure => {
  return { jobId: '', chatId: '', projectName: '', status: 'partial', reason: '', at: 0, notified: false }
})

export function readBuildFailures75(): BuildFailure[] {
  return readDevice(BUILD_FAILURES_KEY75, (stored) => readList(stored) ?? [])
}

const without = (jobId: string) => readBuildFailures75().filter((one) => one.jobId !== jobId)

/** The user hears of it once nothing is being mended by itself any more. */
export function recordBuildFailure75(chat: Chat, job: BuildJob, status: BuildFailure['status'], reason: string): void {
  const jobId = job.jobId20 ?? ''
  const notified = !job.autoRepairPending81
  const failure = { jobId, chatId: chat.id, projectName: job.projectName ?? '', status, at: Date.now(), notified }
  const list = [{ ...failure, reason: cut(reason, 300) }, ...without(jobId)].slice(0, mostFailures)
  if (!isTemporary(chat)) writeDevice(BUILD_FAILURES_KEY75, list)
  if (notified) announceResult150(chat.id, 'failure')
}

export function clearBuildFailure75({ jobId20 }: BuildJob): void {
  if (jobId20 && readBuildFailures75().some(({ jobId }) => jobId === jobId20)) {
    writeDevice(BUILD_FAILURES_KEY75, without(jobId20))
  }
}
