import type { Page } from 'playwright-core'
import type { Sending } from '#rules/pages/read-request'
import { type Desk, originOf } from '../desks'
import type { RequestGate } from '../gate/request-gate'
import { speaksFor } from '../gate/speaks-for'
import type { Traffic } from './traffic'

/** In milliseconds: workers take their time. */
const patience = 5000

/** The page by which a request is weighed. `id` is that of the frame, the window or the worker that sends it, and `from` the address that it sends it from. */
export async function deskOf(traffic: Traffic, id: string, from = ''): Promise<Desk | undefined> {
  const { session, frames, desks } = traffic
  const known = frames.get(id)
  if (known) return atWork(known)
  const { targetInfos } = await session.send('Target.getTargets')
  const target = targetInfos.find(({ targetId }) => targetId === id)
  const above = target?.parentId ?? target?.openerId
  if (above) return deskOf(traffic, above, from)
  if (target?.type === 'page') return undefined
  // A worker may serve all pages of its site, or go on when these are gone. So the page is taken that was used last.
  const origin = originOf(target?.url ?? from)
  const part = target?.browserContextId
  const beside = [...desks].filter(
    ({ mainFrame }) => !part || [part, undefined].includes(partOf(mainFrame, targetInfos)),
  )
  const ofSite = beside.filter(({ page }) => page.frames().some((frame) => originOf(frame.url()) === origin))
  return usedLast(ofSite) ?? usedLast(beside.filter(({ isWatched }) => isWatched))
}

/** Until somebody presses something in a window, what it sends comes of the press that has opened it. */
const atWork = (desk: Desk): Desk => (desk.isWatched && !desk.page.isClosed() ? desk : (desk.opener ?? desk))

/**
 * Both the user and the assistant may have pages of one site. Then what its worker sends counts as the assistant's for some seconds longer, since only that is
 * weighed.
 */
function usedLast(desks: readonly Desk[]): Desk | undefined {
  const timeOf = ({ usedAt, isWatched }: Desk) => usedAt + (isWatched ? patience : 0)
  return desks.toSorted((one, other) => timeOf(other) - timeOf(one))[0]
}

/** Pages share their workers only within one part of the browser, such as a profile. */
export const partOf = (
  id: string,
  all: readonly { targetId: string; browserContextId?: string }[],
): string | undefined => all.find(({ targetId }) => targetId === id)?.browserContextId

/** What a page sends may come of a press in another page of its site. What it only fetches is its own. */
export function gateFor({ desks, nobody }: Traffic, desk: Desk | undefined, it: Sending): RequestGate {
  if (!desk || it.method === 'GET') return desk?.gate ?? nobody
  return speaksFor(desk, besidesIt({ desks }, desk), Date.now()).gate
}

/** All pages of its site that can speak with it, itself among them. */
export function besidesIt({ desks }: Pick<Traffic, 'desks'>, { page }: Desk): Desk[] {
  const origin = originOf(page.url())
  return [...desks].filter((one) => one.page.context() === page.context() && originOf(one.page.url()) === origin)
}

export const deskAt = ({ desks }: Traffic, page: Page | null): Desk | undefined =>
  [...desks].find((one) => one.page === page)

/** A window may have something to say before anybody knows who has opened it. */
export async function deskFor(traffic: Traffic, page: Page): Promise<Desk | undefined> {
  const desk = deskAt(traffic, page)
  const opener = desk?.isWatched ? undefined : (desk?.opener ?? deskAt(traffic, await page.opener()))
  return opener ?? desk
}
