import type { ActivityRow, BuildJob, WorkKind } from '#builder/job/job-record'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { progressLine } from '#rules/notices'
import { fmtDur } from '#rules/time/durations'

/** The newest lines that a build keeps. */
const mostRows = 60

/** What a line tells of, by its sign. Others tell of no work. */
const kinds: Readonly<Record<string, WorkKind>> = {
  ...{ '🔁': 'thinking', '🌳': 'thinking', '📥': 'thinking' },
  ...{ '📄': 'editing', '✏️': 'editing', '✎': 'editing', '↩️': 'editing' },
  ...{ '⚠️': 'analyzing', '🔧': 'analyzing', '⛔': 'analyzing' },
  ...{ '❔': 'verifying', '✅': 'verifying' },
}

/** Notes what a build does, in a line for its user. The caller saves. */
export function buildLog(job: BuildJob | null | undefined, icon: string, line: string): void {
  if (!job) return
  const text = progressLine(line)
  if (job.activity?.at(-1)?.text === text) return
  const row: ActivityRow = { icon, text, t: Date.now(), job20: job.jobId20 ?? '' }
  job.activity = [...(job.activity ?? []), row].slice(-mostRows)
  const kind = kinds[icon]
  if (kind) noteWork(job, kind, pathsIn(job, line))
}

function pathsIn({ files = {}, manifest = [] }: BuildJob, line: string): string[] {
  const words = line.split(/[\s,]+/).map((word) => word.replace(/[.:]+$/, ''))
  return words.filter((word) => Object.hasOwn(files, word) || manifest.some(({ path }) => path === word))
}

/** For the account of how a build went, in which each kind of work is one line. */
export function noteWork(job: BuildJob, kind: WorkKind, on: readonly string[] = []): void {
  const works = job.works ?? []
  const before = works.find((work) => work.kind === kind)
  const now = { kind, on: [...new Set([...(before?.on ?? []), ...on])], at: Date.now() }
  job.works = before ? works.map((work) => (work === before ? now : work)) : [...works, now]
}

/** One build at a time runs on a device, so each call that files are written with is its own. */
let paying: BuildJob | null = null

export function countCallsFor(job: BuildJob | null): void {
  paying = job
}

/** The chat whose files are being written. */
export const buildingFor = (): Chat | null =>
  (paying && Object.values(state.chats).find(({ buildJob }) => buildJob === paying)) ?? null

export function countCall(): void {
  if (paying) paying.modelCalls = (paying.modelCalls ?? 0) + 1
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
