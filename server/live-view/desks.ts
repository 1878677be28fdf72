import type { Page } from 'playwright-core'
import type { RequestGate } from './gate/request-gate'
import type { Out } from './gate/what-has-left'

/** A page, and where its sendings are weighed. */
export interface Desk {
  page: Page
  gate: RequestGate
  /** As the browser calls it. Empty at first. */
  mainFrame: string
  /** The assistant works there. */
  isWatched: boolean
  /** When somebody did something there last. */
  usedAt: number
  /** When somebody pressed or typed anything there last. */
  pressedAt: number
  /** It hasn't got all that it says. A picture of a camera may go on coming all day long. */
  isLoading: boolean
  /** So many sockets it has open, with its workers. */
  sockets: number
  /** Its site still answers something, or hears it over a socket. */
  isOnLine(): boolean
  /** Where it leads matters, also while nobody is at work there. */
  isKept: boolean
  /** Takes over its next page, where the site of that is to learn nothing of who comes. */
  handOver(next: NextPage): Promise<boolean>
  /** What has stood in one of its pages, be it for a moment. */
  hearWords(url: string, words: string): void
  /** Of a window: until somebody presses something there, it does what the press has begun that has opened it. */
  opener?: Desk | undefined
}

/** What a page has asked for to come in its place. */
export interface NextPage {
  url: string
  method: string
  body: string
  headers: Record<string, string>
  out?: Out | undefined
  /** The address whose answer has led there. */
  by?: string | undefined
  /** It comes in a window that nobody knows yet, and not in the place of the page that has opened it. */
  isWindow?: boolean
}

export const originOf = (url: string): string => (URL.canParse(url) ? new URL(url).origin : '')
