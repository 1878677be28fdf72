import type { BrowserContext } from 'playwright-core'
import { stayMark, takeOwnRedirects } from '../gate/announced'
import { holdOpenings, unheldWays } from './hold-openings'
import { holdSockets, socketName } from './hold-sockets'
import { opensWindow } from './hold-windows'
import { keepToWorker } from './keep-to-worker'
import { signsScript } from './signed'
import type { Said } from './weigh-message'

/** Whether this may be said over a socket of the worker with that number, or without a message, whether it may be opened. */
type Ask = (targetId: string, said: Said) => Promise<string>

/** For each page and worker, before its own scripts. Whoever is asked sits outside of it. */
export const socketScript: string = `((signs) => { (${holdOpenings})('${socketName}', ${JSON.stringify(unheldWays)}, signs); (${holdSockets})('${socketName}', signs, ${opensWindow}) })(${signsScript}); (${takeOwnRedirects})('${stayMark}'); (${keepToWorker})()`

/** A worker has no promise from outside, and makes one of its own. */
const script = `{
  const waiting = new Map()
  let last = 0
  globalThis.vexoraAnswer = (number, answer) => {
    waiting.get(number)(answer)
    waiting.delete(number)
  }
  globalThis.${socketName} = (...said) => new Promise((answer) => {
    last += 1
    waiting.set(last, answer)
    vexoraAsk(JSON.stringify([last, ...said]))
  });
  ${socketScript}
}`

/** How Playwright itself speaks to a page, a worker or the whole browser. It may change these names: `package.json` asks for one version alone. */
interface Line {
  createChildSession(id: string, ...more: unknown[]): Line
  detach(): Promise<unknown>
  send(method: string, params?: object): Promise<unknown>
  on(event: string, hear: (told: never) => unknown): void
  prependListener(event: string, hear: (told: never) => unknown): void
  _connection: { _sessions: Map<string, Line> }
}
interface Within {
  _connection: { toImpl(context: BrowserContext): { _browser: { _session: Line } } }
}
interface Attached {
  sessionId: string
  targetInfo: { type: string; targetId: string }
}

/**
 * Each worker gets the same script as pages do, each time it begins. The browser lets it wait until Playwright tells it to go on, and nothing else does. So
 * what has to be there first is said on that very line, before Playwright says anything: however slow the computer is, it comes first.
 */
export function holdWorkerSockets(context: BrowserContext, ask: Ask): void {
  const met = new Map<string, Attached['targetInfo']>()
  const root = (context as unknown as Within)._connection.toImpl(context)._browser._session

  function meet(worker: Line, targetId: string): void {
    // It may end at any moment.
    const tell = (method: string, params: object) => void worker.send(method, params).catch(() => undefined)
    const begin = () => {
      tell('Runtime.addBinding', { name: 'vexoraAsk' })
      tell('Runtime.evaluate', { expression: script })
    }
    const answer = async ({ payload }: { payload: string }) => {
      const [number, url, message, protocols, mark] = JSON.parse(payload)
      const answer = await ask(targetId, { url, message, protocols, mark })
      tell('Runtime.evaluate', { expression: `vexoraAnswer(${Number(number)}, '${answer}')` })
    }
    worker.on('Runtime.bindingCalled', (told) => answer(told).catch(() => undefined))
    // A service worker that has rested begins anew.
    worker.on('Inspector.targetReloadedAfterCrash', begin)
    begin()
  }

  function listen(line: Line): void {
    const { createChildSession } = line
    line.prependListener('Target.attachedToTarget', ({ sessionId, targetInfo }: Attached) => {
      // Pages tell of their service worker as well, after the browser.
      const isNew = targetInfo.type === 'worker' || (line === root && targetInfo.type.endsWith('worker'))
      if (isNew) met.set(sessionId, targetInfo)
    })
    line.createChildSession = (id, ...more) => {
      const child = createChildSession.call(line, id, ...more)
      listen(child)
      const worker = met.get(id)
      met.delete(id)
      if (worker) meet(child, worker.targetId)
      // Playwright has no use for workers that pages share, and would leave them.
      if (worker?.type === 'shared_worker')
        child.detach = () => child.send('Runtime.runIfWaitingForDebugger').catch(() => undefined)
      return child
    }
  }

  for (const line of root._connection._sessions.values()) listen(line)
}
