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

/** What is known of all that leaves one browser. Each step on the way out is given it. */
export interface Traffic {
  session: CDPSession
  /** The profile that knows the user. */
  context: BrowserContext
  refusals: Refusals
  done: LinksDone
  sockets: SocketsOut
  /** For what comes from no page. */
  nobody: RequestGate
  desks: Set<Desk>
  /** Pages in which the assistant has worked, and that were closed just now. */
  leaving: Set<Desk>
  /** By the frames that their pages show. */
  frames: Map<string, Desk>
  /** What was let out, by the number that the browser has for it. */
  out: Map<string, Out>
  announced: Announced
  /** By the same number, where each of them went. */
  sentTo: Map<string, string>
  /** By the frame that asks in the place of another page. */
  handedOver: Map<string, NextPage>
  /** By the address of a page or a file, and by the number of its request, which an answer may lead elsewhere. */
  pressedFor: Map<string, boolean>
  /** Of pages, by the same number. */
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

/** What becomes of something that the browser has stopped. False where its page has given up meanwhile. */
export const order = (
  { session }: Traffic,
  { requestId }: Paused,
  name: 'continueRequest' | 'failRequest' | 'fulfillRequest',
  more: object = {},
): Promise<boolean> =>
  session.send(`Fetch.${name}`, { requestId, ...more } as never).then(
    () => true,
    () => false,
  )

/** Of what isn't only fetched, where it was sent before, if an answer has led it on. */
export const sentBefore = ({ sentTo }: Traffic, { networkId = '', request }: Paused): string | undefined =>
  request.method === 'GET' ? undefined : sentTo.get(networkId)

export const isTheirs = ({ context }: Traffic, desk: Desk | undefined): boolean => desk?.page.context() === context
