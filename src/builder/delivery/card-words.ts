import { type CardReplies, english } from '#builder/delivery/card-replies'
import { FAIL_REASON20, failGroups20 } from '#builder/job'
import type { ActivityRow, BuildJob, FailCode } from '#builder/job-record'
import { waitsToBegin } from '#builder/lock'
import { isInFlightJobStatus1 } from '#rules/builds/jobs'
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

const phases: Readonly<Record<string, (words: CardReplies, current: string) => string>> = {
  compile: ({ compiles }, current) => compiles(current),
  repair: ({ fixes }, current) => fixes(current),
  references: ({ references }) => references,
  scope: ({ compares }) => compares,
  runtime: ({ triesPage }) => triesPage,
  code: ({ triesProgram }) => triesProgram,
}

/** What is being done at this moment. */
function stepOf(job: BuildJob, words: CardReplies): string {
  const { notice, status, current = '', verifyPhase75 = '' } = job
  if (notice) return notice
  if (status === 'planning') return words.plans
  if (status === 'building') return current && words.writes(current)
  if (status === 'verifying') return phases[verifyPhase75]?.(words, current) ?? words.checks(current)
  return status === 'done' ? words.finishes : words.starts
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

/** The card as one line. */
export function barOf(job: BuildJob, words: CardReplies = english): Bar {
  const { done, total } = countsOf(job)
  const time = elapsedOf(job)
  const files = total > 0 && words.files(done, total)
  if (isActive(job)) {
    const after = [job.status !== 'done' && files, stepOf(job, words)].filter(Boolean).join(' · ')
    return {
      mark: '',
      before: `${words[job.iterateRequest ? 'changes' : 'builds'](job.projectName ?? '')} · `,
      time,
      after: `${time && after ? ' · ' : ''}${after}`,
    }
  }
  const before = job.status === 'error' ? words.notPlanned : [words.stopped, files, time].filter(Boolean).join(' · ')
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

const rowsOf = ({ activity = [], jobId20 }: BuildJob): ActivityRow[] =>
  jobId20 ? activity.filter(({ job20 }) => job20 === jobId20) : activity

function fileIn(text: string): { verb: string; path: string } | null {
  const [, verb, path, wrote] = /^(?:(Created|Updated) (.+)|Wrote (.+) \(\d+\/\d+\))$/.exec(text) ?? []
  return verb ? { verb, path: path! } : wrote ? { verb: 'Created', path: wrote } : null
}

/** All that the build has noted. Files of one kind that come one after another share a line. */
export function activityRows(job: BuildJob): Row[] {
  const rows: Row[] = []
  let run: { verb: string; paths: string[]; row: Row } | null = null
  for (const { icon, text } of rowsOf(job)) {
    const file = fileIn(text)
    if (file && run?.verb === file.verb && !run.paths.includes(file.path)) {
      run.paths.push(file.path)
      run.row.text = `${run.verb} ${run.paths.length} files - ${run.paths.join(' - ')}`
      continue
    }
    const row: Row = { icon: icon || '·', text: file ? `${file.verb} ${file.path}` : text }
    run = file && { verb: file.verb, paths: [file.path], row }
    rows.push(row)
  }
  return rows
}

/** What was not written, and why. */
export function troubleRows(job: BuildJob): Row[] {
  const { groups, refused } = failGroups20(job)
  return [
    ...groups.flatMap(({ reason, paths }) => [
      { icon: '⚠', text: reason },
      { icon: '·', text: paths.join(', ') },
    ]),
    ...(refused.length > 0 ? [{ icon: '🚫', text: 'Files not generated' }] : []),
    ...refused.map(({ reason, paths }) => ({ icon: '·', text: `${reason} — ${paths.join(', ')}` })),
    ...(job.skipped20 ?? []).map(({ path, reason }) => ({
      icon: '⏭️',
      text: `Skipped ${path}: ${skipReason(reason)}`,
    })),
  ]
}
