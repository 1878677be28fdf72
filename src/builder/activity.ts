import type { ActivityRow, BuildJob } from '#builder/job-record'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { progressLine } from '#rules/builds/tasks'
import { fmtDur } from '#rules/time/durations'

/** The newest lines that a build keeps. */
const mostRows = 60

/** Notes what a build does, in a line for its user. The caller saves. */
export function buildLog(job: BuildJob | null | undefined, icon: string, line: string): void {
  if (!job) return
  const text = progressLine(line)
  if (job.activity?.at(-1)?.text === text) return
  const row: ActivityRow = { icon, text, t: Date.now(), job20: job.jobId20 ?? '' }
  job.activity = [...(job.activity ?? []), row].slice(-mostRows)
}

let ticker: ReturnType<typeof setInterval> | undefined

/** Keeps the time on the card of a running build. It stops when the card is gone. */
export function startBuildTicker(chatId: string): void {
  stopBuildTicker()
  ticker = setInterval(() => {
    const shown = document.querySelector('#buildPanel .build-elapsed')
    const startedAt = state.chats[chatId]?.buildJob?.startedAt
    if (shown && startedAt) shown.textContent = fmtDur(Date.now() - startedAt)
    else stopBuildTicker()
  }, 1000)
}

export function stopBuildTicker(): void {
  clearInterval(ticker)
  ticker = undefined
}

/** After a build has changed its state. */
export function buildRefresh(chatId: string): void {
  late.refreshCanvas?.(chatId)
  repaint()
}
