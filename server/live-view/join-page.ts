import type { Desk } from './desks'
import type { Traffic } from './hold/traffic'
import { deskAt } from './hold/whose-request'

interface Tree {
  frame: { id: string; url: string }
  childFrames?: Tree[]
}

/** In milliseconds: pages and frames that are gone still have something to say, and on a busy computer that comes late. */
const patience = { page: 3000, last: 20_000 }

/** From now on what any frame of that page sends is weighed at its desk. `onLeft` once nobody is at work there any more. */
export async function joinPage(traffic: Traffic, desk: Desk, onLeft: () => unknown): Promise<void> {
  const { desks, frames, heard, leaving } = traffic
  desks.add(desk)
  const { page, gate } = desk
  const forget = (which: (id: string) => boolean, more = () => undefined as unknown) =>
    setTimeout(() => {
      for (const [id, one] of frames) if (one === desk && which(id)) frames.delete(id)
      more()
    }, patience.last).unref()
  page.on('close', () => {
    if (desk.isWatched) leaving.add(desk)
    setTimeout(() => desks.delete(desk), patience.page).unref()
    forget(
      () => true,
      () => leaving.delete(desk) && onLeft(),
    )
  })
  const own = await page.context().newCDPSession(page)
  const add = ({ frame, childFrames = [] }: Tree) => {
    frames.set(frame.id, desk)
    heard.load(frame.id, frame.url)
    childFrames.forEach(add)
  }
  own.on('Page.frameAttached', ({ frameId }) => frames.set(frameId, desk))
  own.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && forget((id) => id === frameId))
  own.on('Page.frameNavigated', ({ frame, type }) => {
    if (type === 'Navigation') heard.load(frame.id, frame.url)
    if (!frame.parentId && desk.isWatched) gate.arrive()
  })
  const keep = ({ newValue }: { newValue: string }) => desk.isWatched && gate.keep(newValue)
  own.on('DOMStorage.domStorageItemAdded', keep)
  own.on('DOMStorage.domStorageItemUpdated', keep)
  await Promise.all([own.send('Page.enable'), own.send('DOMStorage.enable')])
  desk.opener = deskAt(traffic, await page.opener())
  gate.comeOf(desk.opener?.gate.latest())
  const { frameTree } = await own.send('Page.getFrameTree')
  desk.mainFrame = frameTree.frame.id
  add(frameTree)
}
