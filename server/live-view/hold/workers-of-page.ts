import type { Page } from 'playwright-core'
import { type Desk, originOf } from '../desks'
import type { Traffic } from './traffic'
import { partOf } from './whose-request'

/** Those of its site that no other page has: they would go on when nobody listens any more. */
export async function stopWorkers({ session, desks }: Traffic, { page, mainFrame }: Desk): Promise<void> {
  const originsOf = (one: Page) => one.frames().map((frame) => originOf(frame.url()))
  const beside = [...desks].filter((one) => one.page !== page && one.page.context() === page.context())
  const others = new Set(beside.filter((one) => !one.page.isClosed()).flatMap(({ page }) => originsOf(page)))
  const own = originsOf(page).filter((origin) => origin && !others.has(origin))
  const { targetInfos } = await session.send('Target.getTargets')
  const part = partOf(mainFrame, targetInfos)
  // Some of those that pages share may outlive them, too.
  const isWorker = (type: string) => /^(?:service|shared)_worker$/.test(type)
  const workers = targetInfos.filter(
    ({ type, url, browserContextId }) =>
      isWorker(type) && own.includes(originOf(url)) && (!part || browserContextId === part),
  )
  await Promise.all(workers.map(({ targetId }) => session.send('Target.closeTarget', { targetId })))
}

/** The addresses of the workers that pages share. */
export async function sharedWorkers({ session }: Traffic): Promise<string[]> {
  const { targetInfos } = await session.send('Target.getTargets')
  return targetInfos.flatMap(({ type, url }) => (type === 'shared_worker' ? url : []))
}
