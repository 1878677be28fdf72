import { deviceList } from '#core/device-list'
import { shape } from '#core/readers'

/** Something that could not be spoken, and is tried again with the same text and voice. */
export interface SpeechRetry {
  id: string
  kind: 'tts' | 'podcast'
  text: string
  /** By its name at the service. */
  voice: string
  /** Empty: the service finds out. */
  language: string
  /** Where the outcome is told. */
  chatId: string
  episodeId: string
  traceId: string
  /** How many retries have failed before this one. */
  attempt: number
  nextAt: number
}

const MINUTE_MS = 60_000
export const RETRY_DELAYS117: readonly number[] = [5, 10, 30, 60].map((minutes) => minutes * MINUTE_MS)

const readFields = shape(
  (): SpeechRetry => ({
    ...{ id: '', kind: 'tts', text: '', voice: '', language: '' },
    ...{ chatId: '', episodeId: '', traceId: '', attempt: 0, nextAt: 0 },
  }),
)
const jobs = deviceList('vexora-speech-retry:', read, (one, other) => one.nextAt - other.nextAt)

function read(value: unknown): SpeechRetry | null {
  const job = readFields(value)
  return job?.id ? job : null
}

type Scheduled = { ok: true; job: SpeechRetry; delayMin: number } | { ok: false; done: true; error: string }

export function scheduleRetry117(given: Partial<SpeechRetry>): Scheduled {
  const { attempt = 0 } = given
  const delay = RETRY_DELAYS117[attempt]
  if (!delay) return { ok: false, done: true, error: 'The hour is up — no more retries.' }
  const id = given.id || `r117-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`
  const texts = { text: '', voice: 'Kore', language: '', chatId: '', episodeId: '', traceId: '' }
  const job: SpeechRetry = { kind: 'tts', ...texts, ...given, id, attempt, nextAt: Date.now() + delay }
  jobs.put(job)
  return { ok: true, job, delayMin: delay / MINUTE_MS }
}

export function isRetrying(id: string): boolean {
  return jobs.get(id) !== null
}

export function retryDue117(now: number = Date.now()): SpeechRetry[] {
  return jobs.all().filter(({ nextAt }) => nextAt <= now)
}

export function retryFinish117(id: string): void {
  jobs.remove(id)
}

export function retryOutcomeLine117({ kind }: SpeechRetry, succeeded: boolean): string {
  const what = kind === 'podcast' ? 'the episode render' : 'reading that aloud'
  return succeeded
    ? `It worked on retry — ${what} came through.`
    : `I tried ${what} four times over the hour and it still did not come through. It will not retry again on its own.`
}
