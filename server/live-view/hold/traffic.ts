import type { BrowserContext, CDPSession, Page } from 'playwright-core'
import { keepLatest } from '#rules/keep-latest'
import type { Desk, NextPage } from '../desks'
import { type AddressesHeard, openAddressesHeard } from '../gate/addresses-heard'
import { type Announced, openAnnounced } from '../gate/announced'
import { openRequestGate } from '../gate/may-be-sent'
import type { RequestGate } from '../gate/request-gate'
import type { Out } from '../gate/what-has-left'
import type { LinksDone } from '../gate/what-was-done'
import type { Refusals } from '../gate/what-was-refused'
import type { Paused } from './paused-request'
import type { SocketsOut } from './sockets-out'
import { noteFree } from './stuck-pages'

/** What is known of all requests of one browser. Each step on their way gets this. */
export interface Traffic {
  session: CDPSession
  /** The profile that knows the user. */
  context: BrowserContext
  refusals: Refusals
  done: LinksDone
  sockets: SocketsOut
  /** The gate for requests that come from no known page. */
  nobody: RequestGate
  desks: Set<Desk>
  /** Pages in which the assistant has worked, and that were closed just now. */
  leaving: Set<Desk>
  /** By the id of each frame, the page that it belongs to. */
  frames: Map<string, Desk>
  /** What was let out, by the number that the browser has for it. */
  out: Map<string, Out>
  announced: Announced
  /** By the same number, the address that each went to. */
  sentTo: Map<string, string>
  /** By frame, what it is to ask for in place of another page. */
  handedOver: Map<string, NextPage>
  /**
   * Whether a page or a file was asked for by a press. By its address, and also by the number of its request, since an answer may lead that to another address.
   */
  pressedFor: Map<string, boolean>
  /** The addresses that pages have asked for, by the number of the request. */
  addresses: Map<string, string>
  heard: AddressesHeard
  /** What has stood in each page when it wanted to lead on. */
  lastWords: WeakMap<Page, string>
}

type Given = Pick<Traffic, 'session' | 'context' | 'refusals' | 'done' | 'sockets'>

export const openTraffic = (given: Given): Traffic => ({
  ...given,
  nobody: openRequestGate({ refusals: given.refusals }),
  desks: new Set(),
  leaving: new Set(),
  frames: new Map(),
  out: new Map(),
  announced: openAnnounced(),
  sentTo: new Map(),
  handedOver: new Map(),
  pressedFor: new Map(),
  addresses: new Map(),
  heard: openAddressesHeard(),
  lastWords: new WeakMap(),
})

const mostPages = 100

export function remember<Value>(known: Map<string, Value>, key: string, value: Value): void {
  known.set(key, value)
  keepLatest(known, mostPages)
}

/** Tells the browser what to do with something that it has stopped. False where the page has given up meanwhile. */
export function order(
  { session }: Traffic,
  paused: Paused,
  name: 'continueRequest' | 'failRequest' | 'fulfillRequest',
  more: object = {},
): Promise<boolean> {
  if (paused.leaves) noteFree(paused.leaves, paused)
  return session.send(`Fetch.${name}`, { requestId: paused.requestId, ...more } as never).then(
    () => true,
    () => false,
  )
}

/** An answer has led this request on: the address that it was sent to before. Undefined for any other, and for what is only fetched. */
export const sentBefore = ({ sentTo }: Traffic, { networkId = '', request }: Paused): string | undefined =>
  request.method === 'GET' ? undefined : sentTo.get(networkId)

export const isTheirs = ({ context }: Traffic, desk: Desk | undefined): boolean => desk?.page.context() === context
