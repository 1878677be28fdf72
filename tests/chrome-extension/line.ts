import type { Sending } from '#rules/pages/read-request'

/** What the page's own scripts tell, as far as `hold.ts` hears of it. */
export type OfPage =
  /** It waits for an answer. `isFetch` may only be what is fetched ahead of a link, and what `isAtOnce` goes now or later. */
  | { is: 'leaving'; id: number; sending: Sent; canWait: boolean; isFetch: boolean; isAtOnce: boolean }
  | { is: 'given up'; id: number }
  | { is: 'answered'; id: number; status: number; text: string }
  | { is: 'kept'; text: string; isCookie: boolean }
  /** Nobody holds the page just now. */
  | { is: 'gone'; url: string }
  | { is: 'drawn'; lines: string[] }
  | { is: 'cleared' | 'here' }
export type Sent = [
  way: Sending['way'],
  method: string,
  url: string,
  text: string,
  headers?: Readonly<Record<string, string>>,
]

/** What `page-gate.ts` tells them: never more than whether something may leave. */
export type OfGate =
  /** The user may have the page back a moment before Chrome lets all of it out. With `isWary` it has tried again by itself what they have refused. */
  | { is: 'shut'; isShut: boolean; isUsers: boolean; isWary: boolean }
  | { is: 'let out'; id: number; isToldOf: boolean; isMarked: boolean }
  | { is: 'stays'; id: number; isRefused: boolean }
  | { is: 'wants drawn' }

/** Whoever has taken it up says so by `preventDefault`. */
export const pressWithin = 'vexora-press-within'

const [offer, wish] = ['vexora-line', 'vexora-line-wanted']

/**
 * The page's own scripts may hear all that is said among them, and a part of another site hears what its page is told. So whatever weighs what they send stands apart,
 * and speaks with them through an element that is in no document: a page that is written anew takes it away from nobody.
 */
export function lineFromPage(hear: (told: OfGate) => void): (told: OfPage) => void {
  const line = document.createElement('i')
  const hand = () => document.dispatchEvent(new MouseEvent(offer, { relatedTarget: line }))
  line.addEventListener('gate', (event) => hear((event as CustomEvent<OfGate>).detail))
  document.addEventListener(wish, hand, { once: true })
  hand()
  return (detail) => void line.dispatchEvent(new CustomEvent('page', { detail }))
}

export function lineToPage(hear: (told: OfPage) => void): (told: OfGate) => void {
  let line: EventTarget | null = null
  document.addEventListener(offer, (event) => {
    if (line) return
    line = (event as MouseEvent).relatedTarget
    line?.addEventListener('page', (event) => hear((event as CustomEvent<OfPage>).detail))
    // It may come later than the gate, which has been shut or opened by then.
    queueMicrotask(() => hear({ is: 'here' }))
  })
  document.dispatchEvent(new Event(wish))
  return (detail) => void line?.dispatchEvent(new CustomEvent('gate', { detail }))
}
