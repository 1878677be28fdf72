import type { Page } from 'playwright-core'
import { cut } from '#rules/text'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { nextId } from '../gate/waiting-questions'

/**
 * Where an order leads on to a site that could tell who comes, merely coming may do something in the user's name. So they are asked, and their page
 * waits for that. After a no they are nobody there.
 */
export interface Entries {
  /**
   * False also once `from` is closed: it goes nowhere any more. Undefined where the user has it before they have answered. They hear the whole address,
   * since it is this very one that may do something. `isWayBack`: see `HeldSending`.
   */
  ask(url: string, label: string, from: Page, isWayBack?: boolean): Promise<boolean | undefined>
  /** Once there is another question. Whoever has let out what leads there doesn't wait for its answer. */
  next(): Promise<'out'>
  held(): HeldSending[]
  /** False where this is no question of these. */
  answer(id: number, isYes: boolean): boolean
  /** The user has the page, or it is closed. */
  drop(): void
}

const longestAddress = 300

export function openEntries(onNews: () => void): Entries {
  const waiting = new Map<number, { one: HeldSending; answer(isYes?: boolean): void }>()
  let tell: () => void = () => undefined
  let next = Promise.resolve<'out'>('out')
  const renew = () => {
    next = new Promise((done) => {
      tell = () => done('out')
    })
  }
  renew()
  const end = (id: number, isYes?: boolean) => {
    const question = waiting.get(id)
    waiting.delete(id)
    question?.answer(isYes)
    return question !== undefined
  }
  return {
    ask: (url, label, from, isWayBack = false) =>
      new Promise((answer) => {
        const [id, entry] = [nextId(), cut(url.replace(/^https?:\/\/|(?<=^https?:\/\/[^/]+)\/$/gi, ''), longestAddress)]
        const question = `“${label}” leads to ${entry}, where you are known. Shall I go in as you?`
        const one = { id, label, question, kind: `entry ${entry}`, isSure: true, entry } as const
        waiting.set(id, { one: { ...one, ...(isWayBack && { isWayBack }) }, answer })
        from.once('close', () => end(id, false))
        tell()
        renew()
        onNews()
      }),
    next: () => next,
    held: () => [...waiting.values()].map(({ one }) => one),
    answer: end,
    drop() {
      for (const id of [...waiting.keys()]) end(id)
    },
  }
}
