import { FAIL_REASON20, failGroups20, waitsToBegin } from '#builder/job'
import type { ActivityRow, BuildJob, FailCode } from '#builder/job-record'
import { isInFlightJobStatus1 } from '#rules/builds/jobs'
import { classifyBuildError } from '#rules/media/file-errors'
import { fmtDur } from '#rules/time/durations'

// What the card of a build says, as texts. Nothing here touches the page.

export const isRunning = ({ status }: BuildJob): boolean => isInFlightJobStatus1(status)

/** How many of the planned files are there. A path that is planned twice counts once. */
export function countsOf({ manifest = [], files = {}, written20 }: BuildJob): { done: number; total: number } {
  const paths = [...new Set(manifest.map(({ path }) => path))]
  const there = paths.filter((path) => files[path] != null && (!written20 || written20[path]))
  return { done: there.length, total: paths.length }
}

export function elapsedOf({ startedAt, finishedAt }: BuildJob): string {
  return startedAt ? fmtDur((finishedAt || Date.now()) - startedAt) : ''
}

/** "Building your to-do list" */
function doing({ projectName: name, iterateRequest: request }: BuildJob): string {
  return `${request ? 'Changing' : 'Building'} your ${name || 'app'}`
}

const words: Readonly<Record<string, string>> = {
  planning: 'Building',
  building: 'Building',
  verifying: 'Building',
  done: 'Ready',
  error: 'Needs you',
  incomplete: 'Needs you',
  partial: 'Needs you',
  'gate-blocked': 'Needs you',
  paused: 'Needs you',
}

export const stateWord = (status = ''): string => words[status] ?? ''

const phases: Readonly<Record<string, (current: string) => string>> = {
  compile: (current) => `Compiling ${current || 'documents'}…`,
  repair: (current) => `Fixing ${current || 'files'}…`,
  references: () => 'Checking references…',
  scope: () => 'Checking the build against what you asked for…',
  runtime: () => 'Testing the finished page…',
  code: () => 'Starting the finished program in a sandbox…',
}
const syntax = (current: string) => `Checking syntax in ${current || 'files'}…`

export function verifyState75({ verifyPhase75 = '', current = '' }: BuildJob): string {
  return (phases[verifyPhase75] ?? syntax)(current)
}

const goesOn = 'Say continue to pick it up.'

/** Where the build stands, in a sentence. */
export function stateLine(job: BuildJob | null | undefined): string {
  if (!job) return 'Describe the project in this chat — the build starts by itself.'
  const { notice, status, current, planError } = job
  if (notice) return notice
  const { done, total } = countsOf(job)
  switch (status) {
    case 'planning':
      return 'Planning the files…'
    case 'building':
      return `Writing ${current || 'files'}…`
    case 'verifying':
      return verifyState75(job)
    case 'done':
      return 'Putting it together…'
    case 'error': {
      const reason = planError
        ? classifyBuildError(planError).label || planError
        : 'the model returned an unreadable reply'
      return `It could not be planned: ${reason.replace(/\.$/, '')}. Say retry and I will try again.`
    }
    case 'gate-blocked':
      return 'A check has failed. All files are kept.'
    case 'incomplete':
    case 'partial':
      return `${counted(failedPaths(job).length, 'file')} could not be written.`
    case 'abandoned':
      return `You chose not to go on. ${done} of ${total} files are written.`
    default:
      if (waitsToBegin(job)) return 'Starting…'
      return total === 0
        ? `Stopped before any file was written. ${goesOn}`
        : `Stopped — ${done} of ${total} files written. ${goesOn}`
  }
}

const failedPaths = (job: BuildJob) => [...new Set(failGroups20(job).failPaths)]

export interface Bar {
  mark: string
  /** The time may stand in it, which goes on by itself while the build runs. */
  before: string
  time: string
  after: string
  /** For the styles. */
  kind: 'running' | 'done' | 'bad' | ''
}

/** The card as one line. */
export function barOf(job: BuildJob): Bar {
  const { status = '', current } = job
  const { done, total } = countsOf(job)
  const time = elapsedOf(job)
  const files = `${done}/${total} files`
  if (isRunning(job) || status === 'done' || waitsToBegin(job)) {
    const now = status === 'building' ? current && `Writing ${current}…` : stateLine(job)
    const after = [total > 0 && status !== 'done' && files, now].filter(Boolean).join(' · ')
    const before = `${doing(job)} · `
    return { mark: '⏳', kind: 'running', before, time, after: `${time && after ? ' · ' : ''}${after}` }
  }
  if (status === 'error') return { mark: '✕', kind: 'bad', before: 'It could not be planned', time: '', after: '' }
  const isBad = ['incomplete', 'partial', 'gate-blocked'].includes(status)
  const how = isBad ? 'Not finished' : 'Stopped'
  const before = [how, total > 0 && files, time].filter(Boolean).join(' · ')
  return { mark: isBad ? '⚠' : '■', kind: isBad ? 'bad' : '', before, time: '', after: '' }
}

const counted = (count: number, what: string) => `${count} ${what}${count === 1 ? '' : 's'}`

/** What the bar has no room for. Empty where there is nothing to add. */
export function subLine(job: BuildJob, tasks: string): string {
  const isRunningNow = isRunning(job)
  // Whoever has stopped a build, or finds it so, reads how it goes on.
  if (job.status === 'paused') return job.notice || goesOn
  if (job.status === 'error') return stateLine(job)
  if (!isRunningNow && !['incomplete', 'gate-blocked', 'partial'].includes(job.status ?? '')) return ''
  const { groups } = failGroups20(job)
  const others = groups.length - 1
  const failed = groups[0] && [
    `${counted(failedPaths(job).length, 'file')} could not be written`,
    groups[0].reason,
    others > 0 && counted(others, 'other reason'),
  ]
  const skipped = new Map<string, string[]>()
  for (const { path, reason } of job.skipped20 ?? []) {
    const why = skipReason(reason).short
    skipped.set(why, [...(skipped.get(why) ?? []), path])
  }
  const groupsSkipped = Array.from(skipped, ([why, paths]) => `${paths.join(', ')} (${why})`)
  const parts = [
    ...(failed ?? []),
    groupsSkipped.length > 0 && `${job.skipped20!.length} skipped — ${groupsSkipped.join('; ')}`,
    isRunningNow && tasks && `Tasks: ${tasks}`,
  ]
  return parts.filter(Boolean).join(' · ')
}

function skipReason(code: string): { long: string; short: string } {
  if (code === 'POLICY_SETTINGS_FILE') {
    return {
      long: 'Settings files are not generated — copy yours over.',
      short: 'settings files are not generated',
    }
  }
  const text = Object.hasOwn(FAIL_REASON20, code) ? FAIL_REASON20[code as FailCode] : 'Held back by policy.'
  return { long: text, short: text }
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
      text: `Skipped ${path} — ${skipReason(reason).long}`,
    })),
  ]
}
