/*
 * Keeps work that may hang within a time limit: one function polls a status, the other runs a list
 * of tasks. Both make a deadline from a limit and the caller's signal, wait for the work only as
 * long as it holds, and end it in a finally block. They tell failure differently: polling throws,
 * while the run of tools writes a row and goes on with the next task.
 */
import { isRecord } from '#core/readers'
import { type Deadline, deadline, pause, untilStopped } from '#relay/deadline'
import { messageOf, textOf } from '#rules/text'

export interface PollOptions<Status> {
  timeoutMs?: number
  intervalMs?: number
  maxIntervalMs?: number
  isReady?: (status: Status) => boolean
  isFailed?: (status: Status) => boolean
  signal?: AbortSignal | null
}

const readyWords = ['ready', 'completed', 'succeeded', 'done']
const failedWords = ['failed', 'cancelled', 'canceled', 'error']

/** Reads a status again and again, ever more slowly, until it is ready, has failed or the time is over. */
export async function pollReady<Status>(
  readStatus: (signal: AbortSignal) => Status | Promise<Status>,
  options: PollOptions<Status> = {},
): Promise<Status> {
  if (typeof readStatus !== 'function') throw new Error('A status reader is required.')
  const { isReady = says(readyWords), isFailed = says(failedWords), signal } = options
  let delay = within(options.intervalMs, 250, 10_000, 1000)
  // Can't be shorter than the first delay: with an interval of 8000 the usual 5000 becomes 8000.
  const longestDelay = within(options.maxIntervalMs, delay, 15_000, 5000)
  const limit = deadline(within(options.timeoutMs, 1000, 300_000, 60_000), signal)
  try {
    while (true) {
      limit.signal.throwIfAborted()
      // A reader that ignores its signal can't hold up the loop, as the wait itself ends with the
      // limit.
      const status = await untilStopped(Promise.resolve(readStatus(limit.signal)), limit.signal)
      // Ready is asked first, so a status that passes both tests counts as ready.
      if (isReady(status)) return status
      if (isFailed(status)) {
        throw Object.assign(new Error('The operation did not complete successfully.'), { result: status })
      }
      await pause(delay, limit.signal)
      // By default the delays are 1000, 1500, 2250, 3375 and then 5000 each time.
      delay = Math.min(Math.ceil(delay * 1.5), longestDelay)
    }
  } catch (error) {
    // Once the limit has stopped the loop, its own error replaces whatever was thrown on the way.
    throw limit.signal.aborted ? endOfPolling(limit) : error
  } finally {
    limit.met()
  }
}

function endOfPolling(limit: Deadline): Error {
  if (!limit.timedOut()) return new DOMException('The operation was cancelled.', 'AbortError')
  const error = new Error('The operation did not become ready before the timeout.')
  return Object.assign(error, { code: 'POLL_TIMEOUT' })
}

function says(words: string[]): (status: unknown) => boolean {
  return (status) => isRecord(status) && words.includes(textOf(status.status).toLowerCase())
}

export interface ToolRunOptions {
  maxTools?: number
  totalTimeoutMs?: number
  perToolTimeoutMs?: number
  signal?: AbortSignal | null
}

export type ToolRow =
  { index: number; ok: true; value: unknown } | { index: number; ok: false; error: string; code: string }

export interface ToolRun {
  results: ToolRow[]
  /** The rows, with the one that tells why the run stopped early. */
  completed: number
  /**
   * The tasks taken after the cut by maxTools, not all that were passed in.
   */
  total: number
  durationMs: number
}

/** Runs tasks one after another, each within its own time and all within the whole. */
export async function runToolsBounded<Task>(
  tasks: readonly Task[],
  run: (task: Task, context: { signal: AbortSignal; index: number }) => unknown,
  options: ToolRunOptions = {},
): Promise<ToolRun> {
  if (typeof run !== 'function') throw new Error('A tool executor is required.')
  const { signal } = options
  const taken = (Array.isArray(tasks) ? tasks : []).slice(0, within(options.maxTools, 1, 20, 12))
  const each = within(options.perToolTimeoutMs, 500, 60_000, 20_000)
  const whole = within(options.totalTimeoutMs, 1000, 180_000, 60_000)
  const start = Date.now()
  const results: ToolRow[] = []
  for (const [index, task] of taken.entries()) {
    // A task gets no more than what is left of the whole: after 50 of 60 seconds, a task allowed
    // 20 gets 10.
    const left = whole - (Date.now() - start)
    if (signal?.aborted || left <= 0) {
      // One row tells why the run ended; the tasks after it get none.
      results.push({ index, ok: false, error: signal?.aborted ? 'cancelled' : 'total-timeout', code: '' })
      break
    }
    const limit = deadline(Math.min(each, left), signal)
    try {
      // Called inside the try, so that a tool that throws at once also becomes a row.
      const work = Promise.resolve(run(task, { signal: limit.signal, index }))
      results.push({ index, ok: true, value: await untilStopped(work, limit.signal) })
    } catch (error) {
      results.push({ index, ok: false, ...(limit.timedOut() ? outOfTime : failureOf(error)) })
    } finally {
      limit.met()
    }
  }
  return { results, completed: results.length, total: taken.length, durationMs: Date.now() - start }
}

const outOfTime = { error: 'Tool timed out.', code: 'TOOL_TIMEOUT' }

function failureOf(error: unknown): { error: string; code: string } {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return { error: (messageOf(error) || 'Tool failed').slice(0, 300), code: textOf(code) }
}

/**
 * Anything but a finite number gives the default, so Infinity doesn't mean the maximum. The result
 * is then pulled into the range.
 */
function within(value: unknown, least: number, most: number, otherwise: number): number {
  return Math.min(Math.max(Number.isFinite(value) ? (value as number) : otherwise, least), most)
}
