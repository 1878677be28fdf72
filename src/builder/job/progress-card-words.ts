import { workLine } from '#builder/delivery/story'
import type { ActivityRow, BuildJob, FailCode } from '#builder/job/job-record'
import { FAIL_REASON20, failGroups20 } from '#builder/job/job-status'
import { waitsToBegin } from '#builder/job/lock'
import { type BuilderSays, builderSays } from '#builder/says'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { fmtDur } from '#rules/time/durations'

// What the card of a build says, as texts. Nothing here touches the page.

export const isRunning = ({ status }: BuildJob): boolean => isInFlightJobStatus1(status)

/** How many of the planned files are there. A path that is planned twice counts once. */
export function countsOf({ manifest = [], files = {}, written20 }: BuildJob): { done: number; total: number } {
  const paths = [...new Set(manifest.map(({ path }) => path))]
  const there = paths.filter((path) => files[path] != null && (!written20 || written20[path]))
  return { done: there.length, total: paths.length }
}

function elapsedOf({ startedAt, finishedAt }: BuildJob): string {
  return startedAt ? fmtDur((finishedAt || Date.now()) - startedAt) : ''
}

const phases: Readonly<Record<string, (words: BuilderSays, current: string) => string>> = {
  compile: (words, current) => words('card.compiles', { path: current }),
  repair: (words, current) => words('card.fixes', { path: current }),
  references: (words) => words('card.references'),
  scope: (words) => words('card.compares'),
  runtime: (words) => words('card.triesPage'),
  code: (words) => words('card.triesProgram'),
}

/** What is being done at this moment. */
function stepOf(job: BuildJob, words: BuilderSays): string {
  const { notice, status, current = '', verifyPhase75 = '' } = job
  if (notice) return notice
  if (status === 'planning') return words('card.plans')
  if (status === 'building') return current && words('card.writes', { path: current })
  if (status === 'verifying') return phases[verifyPhase75]?.(words, current) ?? words('card.checks', { path: current })
  return status === 'done' ? words('card.finishes') : words('card.starts')
}

export interface Bar {
  mark: string
  /** The time may stand in it, which goes on by itself while the build runs. */
  before: string
  time: string
  after: string
}

/** Something is being done, or is about to be. */
export const isActive = (job: BuildJob): boolean =>
  isRunning(job) || job.status === 'done' || waitsToBegin(job) || job.autoRepairPending81 === true

/** While a build is made, or waits for its user. What came of it is told by a message. */
export function hasCard(job: BuildJob): boolean {
  const { status = 'idle', manifest = [], notice } = job
  if (job.hiddenFromChat20) return false
  if (isActive(job)) return status !== 'done' || !job.completionPosted
  const waits = status === 'paused' || (status === 'error' && manifest.length === 0) || Boolean(notice)
  return waits && !job.panelDismissed
}

/** The card as one line. */
export function barOf(job: BuildJob, words: BuilderSays = builderSays(null)): Bar {
  const { done, total } = countsOf(job)
  const time = elapsedOf(job)
  const files = total > 0 && words('card.files', { done, total })
  if (isActive(job)) {
    const after = [job.status !== 'done' && files, stepOf(job, words)].filter(Boolean).join(' · ')
    return {
      mark: '',
      before: `${words(job.iterateRequest ? 'card.changes' : 'card.builds', { name: job.projectName })} · `,
      time,
      after: `${time && after ? ' · ' : ''}${after}`,
    }
  }
  const before =
    job.status === 'error' ? words('card.notPlanned') : [words('card.stopped'), files, time].filter(Boolean).join(' · ')
  return { mark: job.status === 'error' ? '✕' : '■', before, time: '', after: '' }
}

/** Why a build doesn't go on by itself. */
export const waitReason = ({ status, planError, notice }: BuildJob): string =>
  (status === 'error' && planError) || notice || ''

function skipReason(code: string): string {
  if (code === 'POLICY_SETTINGS_FILE') return 'settings files are not generated, copy yours over'
  return Object.hasOwn(FAIL_REASON20, code) ? FAIL_REASON20[code as FailCode] : 'held back by policy'
}

type Row = Pick<ActivityRow, 'icon' | 'text'>

/** What has been done, and is being done, with what it has taken of a model. */
export function workRows(job: BuildJob, words: BuilderSays): Row[] {
  const { works = [], modelCalls = 0 } = job
  const latest = isRunning(job) ? Math.max(...works.map(({ at }) => at)) : 0
  const rows = works.map((work) => ({ icon: work.at === latest ? '⟳' : '✓', text: workLine(work, words) }))
  return modelCalls > 0 ? [...rows, { icon: '·', text: words('card.calls', { count: modelCalls }) }] : rows
}

/** What was not written, and why. */
export function troubleRows(job: BuildJob, words: BuilderSays): Row[] {
  const { groups, refused } = failGroups20(job)
  const row = (icon: string, { code, paths }: (typeof refused)[number]) => ({
    icon,
    text: `${paths.join(', ')}: ${words(`cause.${code}`)}`,
  })
  return [
    ...groups.map((group) => row('⚠', group)),
    ...refused.map((group) => row('🚫', group)),
    ...(job.skipped20 ?? []).map(({ path, reason }) => ({
      icon: '⏭️',
      text: `${path}: ${words('heldBack', { why: skipReason(reason) })}`,
    })),
  ]
}
