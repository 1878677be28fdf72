import { deviceList } from '#core/device-list'
import { isRecord, shape, text } from '#core/readers'

/** A fixed list of steps in a page, which goes on after a reload where it was. */
export interface LongJob {
  id: string
  goal: string
  steps: LongStep[]
  /** The place of the step that runs next. */
  currentStep: number
  errors: JobError[]
  /** Of the whole job. */
  attempts: number
  /** Where it runs. Not yet said when the user has still to be asked. */
  mode?: 'mychrome' | 'cloud'
  /** The first of its pages. */
  sessionId: string | null
  /** The second one is opened as soon as a step wants it. */
  sessionIds: (string | null)[]
  /** The user knows that their Chrome has gone. */
  isAway?: boolean
  /** The place of the check that failed, while it is being mended. */
  gaveWay?: number
  /** The place of a step that is done once at most, and of which nobody knows yet whether it went through: also after a reload. */
  clicking?: number
  url: string
  chatId: string | null
  status: 'running' | 'budget_paused' | 'done' | 'failed'
  createdAt: number
  lastNavAt?: number
}

export interface LongStep {
  /** Also what it does, where `action` says nothing. "fix" runs only when a check has failed. */
  id: string
  action?: string
  url?: string
  text?: string
  element?: number
  x?: number
  y?: number
  /** The page in which it is done: 1 is the second. */
  session?: 0 | 1
  timeoutMs?: number
  name?: string
  type?: string
  /** In Base64. */
  data?: string
  /** For a codespace: the repository's number at GitHub, and what is to be checked out there. */
  repository_id?: number
  branch?: string
  done?: boolean
  /** What came of it last, such as the address of a file or the name of a codespace. */
  result?: StepResult
}

export interface StepResult {
  ok: boolean
  summary?: string
  error?: string
  /** The browser's word for it. */
  code?: string
  /** Where to go on after a failure. */
  nextStep?: string
}

interface JobError {
  step: string
  error: string
  at: number
  /** It may have had its effect. */
  effect?: 'unknown-effect'
}

const mostOver = 20

export const longJobs = deviceList('vexora-browser-job:', readJob, (one, other) => one.createdAt - other.createdAt)

export function saveLongJob(job: LongJob): void {
  longJobs.put(job)
  const over = longJobs.all().filter(({ status }) => status === 'done' || status === 'failed')
  for (const { id } of over.slice(0, -mostOver)) longJobs.remove(id)
}

const withAll = shape<LongJob>(
  () => ({
    ...{ id: '', goal: '', steps: [], currentStep: 0, errors: [], attempts: 0, sessionId: null, sessionIds: [] },
    ...{ url: '', chatId: null, status: 'failed', createdAt: 0 },
  }),
  ['steps', 'errors'],
)

function readJob(value: unknown): LongJob | null {
  if (!isRecord(value) || !text(value.id) || !Array.isArray(value.steps)) return null
  const job = withAll(value)!
  return {
    ...job,
    sessionIds: job.sessionIds.length > 0 ? job.sessionIds : [job.sessionId],
    // Older ones knew no other browser.
    mode: job.mode ?? (job.sessionId ? 'cloud' : undefined),
  }
}
