import { setTimeout as rest } from 'node:timers/promises'
import type { Page } from 'playwright-core'

/** In milliseconds: most such requests are let go on at once. */
const patience = { between: 50, stuck: 1000 }

/** Each wants to be left, and that request waits for an answer. Until then it tells nobody anything, however long one waits. */
const stuck = new WeakMap<Page, { by: object; at: number }>()

export const noteStuck = (page: Page, by: object): unknown => stuck.set(page, { by, at: Date.now() })
export function noteFree(page: Page, by: object): void {
  if (stuck.get(page)?.by === by) stuck.delete(page)
}

/** What is asked of such a page would hold up the very answer that it waits for. Then this gives null. */
export async function unlessStuck<Told>(page: Page, told: Promise<Told>): Promise<Told | null> {
  let isOver = false
  const untilStuck = async () => {
    const isStuck = () => Date.now() - (stuck.get(page)?.at ?? Infinity) > patience.stuck
    while (!isOver && !isStuck()) await rest(patience.between, undefined, { ref: false })
    return null
  }
  try {
    return await Promise.race([told, untilStuck()])
  } finally {
    isOver = true
  }
}
