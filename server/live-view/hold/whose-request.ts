import type { Page } from 'playwright-core'
import type { Sending } from '#rules/pages/read-request'
import { type Desk, originOf } from '../desks'
import type { RequestGate } from '../gate/request-gate'
import { speaksFor } from '../gate/speaks-for'
import type { Traffic } from './traffic'

/** In milliseconds: workers take their time. */
const patience = 5000

/** Where that is weighed which a frame, a worker or a window sends, or whatever is above it. `from` is the address that has sent something. */
export async function deskOf(traffic: Traffic, id: string, from = ''): Promise<Desk | undefined> {
  const { session, frames, desks } = traffic
  const known = frames.get(id)
  if (known) return atWork(known)
  const { targetInfos } = await session.send('Target.getTargets')
  const target = targetInfos.find(({ targetId }) => targetId === id)
  const above = target?.parentId ?? target?.openerId
  if (above) return deskOf(traffic, above, from)
  if (target?.type === 'page') return undefined
  // Some workers serve all pages of their site, and some go on when these are gone.
  const origin = originOf(target?.url ?? from)
  const part = target?.browserContextId
  const beside = [...desks].filter(
    ({ mainFrame }) => !part || [part, undefined].includes(partOf(mainFrame, targetInfos)),
  )
  const ofSite = beside.filter(({ page }) => page.frames().some((frame) => originOf(frame.url()) === origin))
  return usedLast(ofSite) ?? usedLast(beside.filter(({ isWatched }) => isWatched))
}

/** A window goes on with what the page has begun that has opened it, until somebody presses something there. */
const atWork = (desk: Desk): Desk => (desk.isWatched && !desk.page.isClosed() ? desk : (desk.opener ?? desk))

/** Where both the user and the assistant have pages of one site, what its worker sends is taken for the assistant's for longer. */
function usedLast(desks: readonly Desk[]): Desk | undefined {
  const timeOf = ({ usedAt, isWatched }: Desk) => usedAt + (isWatched ? patience : 0)
  return desks.toSorted((one, other) => timeOf(other) - timeOf(one))[0]
}

/** The profile, or a part of the browser that has none: neither shares its workers with the other. */
export const partOf = (
  id: string,
  all: readonly { targetId: string; browserContextId?: string }[],
): string | undefined => all.find(({ targetId }) => targetId === id)?.browserContextId

/** What a page sends may come of a press in another one of its site. What is only fetched is its own. */
export function gateFor({ desks, nobody }: Traffic, desk: Desk | undefined, it: Sending): RequestGate {
  if (!desk || it.method === 'GET') return desk?.gate ?? nobody
  const origin = originOf(desk.page.url())
  const isBeside = ({ page }: Desk) => page.context() === desk.page.context() && originOf(page.url()) === origin
  return speaksFor(desk, [...desks].filter(isBeside), Date.now()).gate
}

export const deskAt = ({ desks }: Traffic, page: Page | null): Desk | undefined =>
  [...desks].find((one) => one.page === page)

/** A window may have something to say before anybody knows who has opened it. */
export async function deskFor(traffic: Traffic, page: Page): Promise<Desk | undefined> {
  const desk = deskAt(traffic, page)
  const opener = desk?.isWatched ? undefined : (desk?.opener ?? deskAt(traffic, await page.opener()))
  return opener ?? desk
}
