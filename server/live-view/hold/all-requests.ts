import type { BrowserContext, Page } from 'playwright-core'
import type { Desk, NextPage } from '../desks'
import { coverPages } from '../gate/cover-pages'
import type { LinksDone } from '../gate/what-was-done'
import type { Refusals } from '../gate/what-was-refused'
import { joinPage } from '../join-page'
import { lookIntoJar } from './cookie-jar'
import type { SocketsOut } from './sockets-out'
import { openTraffic, order } from './traffic'
import { mayBeSaid } from './weigh-message'
import { takePaused } from './weigh-request'
import { whatToHold } from './what-to-hold'
import { besidesIt, deskOf } from './whose-request'
import { holdWorkerSockets } from './worker-sockets'
import { sharedWorkers, stopWorkers } from './workers-of-page'

/**
 * All that a browser sends, whoever in it does: pages, their frames and windows, and workers that outlive them. Each sending
 * is brought before the gate of the page that it comes from.
 */
export interface Net {
  refusals: Refusals
  done: LinksDone
  /** What is told from within a page: for the profile, and for each part of the browser that has none. */
  cover(part: BrowserContext): Promise<void>
  join(desk: Desk): Promise<void>
  /** To as much as is needed: after each change of who is at work in a page. */
  listen(): Promise<unknown>
  close(desk: Desk): Promise<unknown>
  /** What its page has put into its cookies by now comes of what was pressed there last. */
  lookIntoJar(desk: Desk): Promise<void>
  /** This page, or another one in which the assistant works beside it, has a line to its site that it could end at any moment. */
  isOnLine(desk: Desk): boolean
  /** Something was let out to that address just now. */
  hasLeft(address: string): boolean
  /** The next page that is asked for there goes out as this one. */
  goFor(desk: Desk, next: NextPage): void
  /** Those of its site that no other page has: they would go on when nobody listens any more. */
  stopWorkers(desk: Desk): Promise<unknown>
  /** Whether what comes from that address was asked for right after a press. Undefined for what a page has made itself. */
  wasPressedFor(address: string): boolean | undefined
  /** What has stood in a page when it wanted to lead on last. */
  lastWordsOf(page: Page): string
  /** The addresses of the workers that pages share. */
  sharedWorkers(): Promise<string[]>
}

const nets = new WeakMap<BrowserContext, Net>()
export const netOf = (context: BrowserContext): Net => nets.get(context)!

export async function watchNet(
  context: BrowserContext,
  refusals: Refusals,
  done: LinksDone,
  sockets: SocketsOut,
): Promise<void> {
  const session = await context.browser()!.newBrowserCDPSession()
  const traffic = openTraffic({ session, context, refusals, done, sockets })
  // Whatever goes wrong here, nothing leaves unread.
  session.on('Fetch.requestPaused', (paused) => {
    void takePaused(traffic, paused).catch(() => order(traffic, paused, 'failRequest', { errorReason: 'Failed' }))
  })
  const listen = () => {
    sockets.hold([...traffic.desks].some(({ isWatched }) => isWatched))
    return session.send('Fetch.enable', { patterns: whatToHold(traffic) })
  }
  const net: Net = {
    refusals,
    done,
    async cover(part) {
      await coverPages(traffic, part)
      nets.set(part, net)
    },
    join: (desk) => joinPage(traffic, desk, () => listen().catch(() => undefined)),
    listen,
    close: ({ mainFrame }) => session.send('Target.closeTarget', { targetId: mainFrame }),
    lookIntoJar: (desk) => lookIntoJar(traffic, desk),
    hasLeft: (address) => [...traffic.sentTo.values()].includes(address),
    isOnLine: (desk) => besidesIt(traffic, desk).some((one) => one.isOnLine()),
    goFor: ({ mainFrame }, next) => void traffic.handedOver.set(mainFrame, next),
    stopWorkers: (desk) => stopWorkers(traffic, desk),
    wasPressedFor: (address) => traffic.pressedFor.get(address),
    lastWordsOf: (page) => traffic.lastWords.get(page) ?? '',
    sharedWorkers: () => sharedWorkers(traffic),
  }
  await net.cover(context)
  holdWorkerSockets(context, async (worker, said) => mayBeSaid(traffic, await deskOf(traffic, worker), said))
  await listen()
}
