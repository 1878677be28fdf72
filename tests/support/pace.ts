import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'

/**
 * In milliseconds, for the steps below. In each of the ten million, six operations of one cycle wait for one another, so
 * a desktop with 5 GHz takes 12 ms.
 */
export const onDesktop = 12

/** What else the machine does can only make it slower, so the best of many counts. */
export function timeOfSteps(page: Page): Promise<number> {
  return page.evaluate(() => {
    const times = Array.from({ length: 20 }, () => {
      const start = performance.now()
      let number = 1
      for (let step = 0; step < 10_000_000; step += 1) {
        number ^= number << 13
        number ^= number >>> 17
        number ^= number << 5
      }
      // Zero never comes, and to look at it keeps the steps from being left out.
      return number === 0 ? 0 : performance.now() - start
    })
    return Math.min(...times)
  })
}

/**
 * What this thread computes meanwhile, in milliseconds. However busy the machine is, it stays about the same. A process
 * that has served many tests tidies up in threads of its own, for as long as ten times the work: they don't count.
 */
export function processorTime(work: () => unknown): number {
  const start = threadTime()
  work()
  return threadTime() - start
}

function threadTime(): number {
  try {
    return Number(readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')[0]) / 1e6
  } catch {
    const { user, system } = process.cpuUsage()
    return (user + system) / 1000
  }
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Microseconds of the processor, without those in which other programs had it. */
  tdur?: number
  args: { name?: string }
}

/**
 * What the page's own thread computes meanwhile, in milliseconds of a desktop's processor: all of it, and the longest
 * time in which nobody could type. However busy the machine is, it stays the same.
 */
export async function computing(page: Page, work: () => Promise<unknown>): Promise<{ total: number; longest: number }> {
  const slowness = Math.max(1, (await timeOfSteps(page)) / (2 * onDesktop))
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['toplevel', '__metadata'] })
  await work()
  const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(String(await browser.stopTracing()))
  const times = new Map<string, number[]>()
  for (const { name, pid, tid, args } of traceEvents) {
    if (name === 'thread_name' && args.name === 'CrRendererMain') times.set(`${pid} ${tid}`, [])
  }
  for (const { name, pid, tid, tdur = 0 } of traceEvents) {
    if (name === 'ThreadControllerImpl::RunTask') times.get(`${pid} ${tid}`)?.push(tdur / 1000 / slowness)
  }
  const sum = (tasks: number[]) => tasks.reduce((all, one) => all + one, 0)
  const busiest = [...times.values()].sort((one, other) => sum(other) - sum(one))[0] ?? []
  return { total: sum(busiest), longest: Math.max(...busiest) }
}
