import type { CDPSession } from 'playwright-core'
import { stayMark, takeOwnRedirects } from '../gate/announced'
import { inTime } from '../in-time'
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

/** In milliseconds. Some can be met only once their own script is there, which would wait for that for ever. */
const longestMeeting = 1000

/**
 * Each new worker gets the same script as pages do. The browser tells of it before it asks for the worker's own script, and what it was told by then runs
 * first. So whoever lets that out waits until all are met, which this gives: else one that opens a socket at once would find no way out, and nobody would
 * be asked. Its answers come wrapped, since this session leads to the browser itself.
 */
export async function holdWorkerSockets(session: CDPSession, ask: Ask): Promise<() => Promise<unknown>> {
  const workers = new Map<string, string>()
  const meeting = new Set<Promise<unknown>>()
  let lastId = 0
  const tell = (sessionId: string, method: string, params: object) => {
    lastId += 1
    const message = JSON.stringify({ id: lastId, method, params })
    return session.send('Target.sendMessageToTarget', { sessionId, message })
  }
  const meet = async (targetId: string) => {
    const { sessionId } = await session.send('Target.attachToTarget', { targetId })
    workers.set(sessionId, targetId)
    await tell(sessionId, 'Runtime.addBinding', { name: 'vexoraAsk' })
    await tell(sessionId, 'Runtime.evaluate', { expression: script })
  }
  const answer = async (sessionId: string, told: string) => {
    const { method, params } = JSON.parse(told)
    if (method !== 'Runtime.bindingCalled') return
    const [number, url, message, protocols, mark] = JSON.parse(params.payload)
    const answer = await ask(workers.get(sessionId) ?? '', { url, message, protocols, mark })
    await tell(sessionId, 'Runtime.evaluate', { expression: `vexoraAnswer(${Number(number)}, '${answer}')` })
  }
  // A worker may end at any of these moments.
  session.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
    if (!type.endsWith('worker')) return
    const met = inTime(meet(targetId), longestMeeting)
    meeting.add(met)
    void met.then(() => meeting.delete(met))
  })
  session.on('Target.detachedFromTarget', ({ sessionId }) => workers.delete(sessionId))
  session.on('Target.receivedMessageFromTarget', ({ sessionId, message }) => {
    void answer(sessionId, message).catch(() => undefined)
  })
  await session.send('Target.setDiscoverTargets', { discover: true })
  return () => Promise.all(meeting)
}
