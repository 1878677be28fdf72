/*
 * Keeps a list of speech and podcast episodes that failed, and tries them again after growing
 * waits. `scheduleRetry117` stores a job with the time it is due, and `processTtsRetries117` takes
 * those that are due and either stores them anew with a higher `attempt` or removes them and tells
 * the chat. The number of tries follows from the length of `RETRY_DELAYS117`.
 */
import { postAssistant20 } from '#chats/post'
import { deviceList } from '#core/device-list'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { shape } from '#core/readers'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { openChat } from '#core/state'
import { wholeChat } from '#core/whole-chats'
import { neverTwice } from '#rules/never-twice'
import { cut } from '#rules/text'
import { scheduleSays } from '#schedule/says'
import { isLive43 } from '#voice/call/state'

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
  /**
   * In milliseconds since the epoch; the job is due from this very moment on.
   */
  nextAt: number
}

const MINUTE_MS = 60_000
/**
 * Indexed by `attempt`, each wait counting from the failure before: a job stored at minute 0 is
 * tried at 5, 15, 45 and 105 if the runs are punctual. The line that tells of giving up says "four
 * times", so it has to change along with this list.
 */
export const RETRY_DELAYS117: readonly number[] = [5, 10, 30, 60].map((minutes) => minutes * MINUTE_MS)

const readFields = shape(
  (): SpeechRetry => ({
    ...{ id: '', kind: 'tts', text: '', voice: '', language: '' },
    ...{ chatId: '', episodeId: '', traceId: '', attempt: 0, nextAt: 0 },
  }),
)
const jobs = deviceList('vexora-speech-retry:', read, (one, other) => one.nextAt - other.nextAt)

/**
 * What has no id is dropped, since a job is looked up and removed by it.
 */
function read(value: unknown): SpeechRetry | null {
  const job = readFields(value)
  return job?.id ? job : null
}

type Scheduled = { ok: true; job: SpeechRetry; delayMin: number } | { ok: false; done: true; error: string }

export function scheduleRetry117(given: Partial<SpeechRetry>): Scheduled {
  const { attempt = 0 } = given
  const delay = RETRY_DELAYS117[attempt]
  // Past the last index there is no delay, so nothing is stored: `attempt` 4 ends here.
  if (!delay) return { ok: false, done: true, error: 'The hour is up — no more retries.' }
  const id = given.id || `r117-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`
  const texts = { text: '', voice: 'Kore', language: '', chatId: '', episodeId: '', traceId: '' }
  // The order matters: `given` replaces the defaults, and the fields behind it replace what it
  // brings, so a job passed in again gets a fresh `nextAt` but keeps its id.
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

/** Tries again what could not be spoken. The chat hears of it once: when it has worked, or won't be tried again. */
export const processTtsRetries117: () => Promise<void> = neverTwice(async () => {
  // During a call the jobs stay stored, and those that are due wait for a later run.
  if (isLive43()) return
  for (const job of retryDue117()) await guard('Trying again to speak', () => retry(job), undefined)
})

async function retry(job: SpeechRetry): Promise<void> {
  const isDone = await attempt(job)
  // `attempt` counts earlier failures, so 3 means that this was the fourth and last try.
  const isLast = job.attempt + 1 >= RETRY_DELAYS117.length
  if (!isDone && !isLast) return void scheduleRetry117({ ...job, attempt: job.attempt + 1 })
  // Removed before anything is posted, so the job is finished even where no chat is found to tell
  // it in.
  retryFinish117(job.id)
  const what = job.kind === 'podcast' ? 'The episode is ready.' : `“${cut(job.text, 120)}”`
  const chat: Chat | null = (await wholeChat(job.chatId)) ?? openChat()
  const heard = isDone && job.episodeId ? { episode117: job.episodeId } : {}
  const line = `${retryOutcomeLine117(job, isDone)}${isDone ? ` ${what}` : ''}`
  if (!chat) return
  await readyToSay(chat)
  await postAssistant20(chat, scheduleSays(chat).retell('aloud', line), heard)
}

async function attempt({ kind, episodeId, text, voice, language }: SpeechRetry): Promise<boolean> {
  // An episode is only rendered here, not played: the chat message carries its id instead.
  if (kind === 'podcast') return (await late.podcastRenderEpisode117(episodeId, true)).ok
  const url = await late.ttsServer20(text, voice, language)
  if (url) void playClip(url)
  return Boolean(url)
}

/** Browsers keep quiet until the user has touched the page. */
export function playClip(url: string): Promise<void> {
  // A refused `play()` is swallowed, so a clip counts as spoken once the server has given its URL,
  // whether or not it was heard.
  return new Audio(url).play().catch(() => undefined)
}

export function retryOutcomeLine117({ kind }: SpeechRetry, succeeded: boolean): string {
  const what = kind === 'podcast' ? 'the episode render' : 'reading that aloud'
  return succeeded
    ? `It worked on retry — ${what} came through.`
    : `I tried ${what} four times over the hour and it still did not come through. It will not retry again on its own.`
}
