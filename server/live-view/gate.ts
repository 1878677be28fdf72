import type { BrowserContext, Page } from 'playwright-core'
import type { Press } from '#rules/pages/deeds'
import { isMerePicture, type Sending, unpack } from '#rules/pages/sending'
import { textOf } from '#rules/text'
import { holdSockets, shutPage } from './hold-sockets'
import type { Refusals } from './refusals'
import { type Answer, data, type Out, openScales, type Scales, type Waiting } from './scales'
import { inTime, takeSnapshot } from './snapshot'

/**
 * What a page wants to send while the assistant works in it goes over the scales. While the page is the user's, nothing
 * comes between it and the net, but for what they have refused.
 */
export interface Gate extends Pick<Scales, 'held' | 'sent' | 'answer'> {
  begin(press: Press): Promise<void>
  leave(): Promise<void>
  /** The user presses there himself. */
  allow(point: Point): Promise<void>
}

const ways: Record<string, Sending['way']> = { Document: 'page', Ping: 'beacon' }
/** A page that asks something in a window of the browser answers nobody meanwhile. */
const patience = 500

export type Point = readonly [x: number, y: number]

interface Desk {
  page: Page
  scales: Scales
  /** Of a window: until somebody presses something there, it does what the press has begun that has opened it. */
  opener?: Desk | undefined
}

/** All that a browser sends, whoever in it does: pages, their frames and windows, and workers that outlive them. */
interface Net {
  refusals: Refusals
  join(desk: Desk): Promise<void>
  /** From now on, or no longer, the assistant works there. */
  watch(desk: Desk, isWatched: boolean): Promise<unknown>
}

const nets = new WeakMap<BrowserContext, Net>()
const ears = new WeakMap<Page, Scales>()

/** Sockets can't be held from outside, so a page or worker that has one asks by this name. */
const socketName = 'vexoraSocket'
/** A worker has no promise from outside, and makes one of its own. */
const holdInWorker = `{
  const waiting = []
  globalThis.vexoraIsShut = true
  globalThis.vexoraAnswer = (number, may) => waiting[number](may)
  globalThis.${socketName} = (...said) => new Promise((answer) => vexoraAsk(JSON.stringify([waiting.push(answer) - 1, ...said])));
  (${holdSockets})('${socketName}')
}`

function mayBeSaid(scales: Scales, url: string, message: string): Promise<boolean> {
  const it = unpack('socket', 'SEND', url.replace(/^ws/, 'http'), message)
  return new Promise((answer) => {
    const letOut = async (one?: Out) => {
      one?.hear(0)
      answer(true)
      return true
    }
    scales.weigh(it, { letOut, drop: () => answer(false) })
  })
}

export async function watchNet(context: BrowserContext, refusals: Refusals): Promise<void> {
  /** For workers whose pages are gone. */
  const nobody = openScales(
    () => '',
    () => undefined,
    undefined,
    refusals,
  )
  const hear = async ({ page }: { page: Page }, url: unknown, message: unknown) =>
    mayBeSaid(ears.get(page) ?? nobody, textOf(url), textOf(message))
  await context.exposeBinding(socketName, hear)
  await context.addInitScript(holdSockets, socketName)

  const session = await context.browser()!.newBrowserCDPSession()
  const frames = new Map<string, Desk>()
  const watched = new Set<Desk>()
  /** What was let out, by the number that the browser has for it. */
  const out = new Map<string, Out>()
  // What is listened to from the start can be held later, wherever it runs.
  const listen = () => {
    const few = ['http://nobody.invalid/', ...refusals.addresses()]
    const patterns = (watched.size > 0 ? ['*'] : few).map((urlPattern) => ({ urlPattern }))
    return session.send('Fetch.enable', { patterns })
  }

  /** Of a frame, a worker or a window, that above it. Some workers serve all pages of their site. */
  async function deskOf(id: string): Promise<Desk | undefined> {
    const known = frames.get(id)
    if (known) return watched.has(known) ? known : (known.opener ?? known)
    const { targetInfos } = await session.send('Target.getTargets')
    const target = targetInfos.find(({ targetId }) => targetId === id)
    const above = target?.parentId ?? target?.openerId
    if (above) return deskOf(above)
    if (target?.type === 'page') return undefined
    const alike = [...frames.values()].filter(({ page }) => target && originOf(page.url()) === originOf(target.url))
    return alike.find((desk) => watched.has(desk)) ?? alike[0] ?? [...watched].at(-1)
  }

  const hold = async (paused: Paused) => {
    const { requestId, frameId, networkId = '' } = paused
    const sent = out.get(networkId)
    if (sent && (paused.responseErrorReason || paused.responseStatusCode !== undefined)) {
      out.delete(networkId)
      await hearAnswer(sent, paused)
      return void session.send('Fetch.continueRequest', { requestId })
    }
    const isNew = !frames.has(frameId)
    const desk = await deskOf(frameId)
    decide(desk?.scales ?? nobody, desk?.page.url() ?? '', paused, isNew)
  }
  session.on('Fetch.requestPaused', (paused) => void hold(paused).catch(() => undefined))

  async function hearAnswer(one: Out, paused: Paused): Promise<void> {
    const { requestId, responseHeaders: headers = [], responseStatusCode } = paused
    if (responseStatusCode === undefined) return one.fail()
    const type = headers.find(({ name }) => /^content-type$/i.test(name))?.value ?? ''
    // What comes bit by bit is shown so.
    const given = /json|xml|text\/(?!event)/.test(type)
      ? await session.send('Fetch.getResponseBody', { requestId }).catch(() => null)
      : null
    const body = Buffer.from(given?.body ?? '', given?.base64Encoded ? 'base64' : 'utf8')
    one.hear(responseStatusCode, data.test(type) ? body.toString() : '')
    // It is unpacked already.
    const responseHeaders = headers.filter(({ name }) => !/^content-(?:encoding|length)$/i.test(name))
    one.answer({ responseHeaders, body: body.toString('base64') })
  }

  function decide(scales: Scales, address: string, paused: Paused, isNew: boolean): void {
    const { requestId, frameId, networkId = '', request, resourceType, redirectedRequestId } = paused
    const { method, url, headers, postData = '' } = request
    const order = (name: 'continueRequest' | 'failRequest' | 'fulfillRequest', more: object = {}) =>
      session.send(`Fetch.${name}`, { requestId, ...more } as never).then(
        () => true,
        () => false,
      )
    // A service worker asks for pages as for anything else.
    const isPage = resourceType === 'Document' || 'Upgrade-Insecure-Requests' in headers
    const waiting: Waiting = {
      async letOut(one) {
        if (one) out.set(networkId, one)
        const isOut = await order('continueRequest', { interceptResponse: one !== undefined })
        if (!isOut) out.delete(networkId)
        return isOut
      },
      answerWith: (answer) => void order('fulfillRequest', answer),
      // The page stays as it is; any other reason, or a worker that fails, puts up a page about a failure.
      drop() {
        const isWorkers = isPage && resourceType !== 'Document'
        const done = isWorkers
          ? order('fulfillRequest', { responseCode: 204 })
          : order('failRequest', { errorReason: 'Aborted' })
        if (isNew && isPage) void done.then(() => closeWindow(frameId)).catch(() => undefined)
      },
    }
    if (method === 'OPTIONS' || (method === 'GET' && redirectedRequestId)) return void waiting.letOut()
    const isSaying = resourceType === 'Image' && !isMerePicture(url, address)
    const way = isPage ? 'page' : isSaying ? 'beacon' : (ways[resourceType] ?? 'request')
    scales.weigh(unpack(way, method, url, postData), waiting)
  }

  async function closeWindow(targetId: string): Promise<void> {
    const { targetInfo } = await session.send('Target.getTargetInfo', { targetId })
    if (targetInfo.type === 'page') await session.send('Target.closeTarget', { targetId })
  }

  const workers = new Map<string, string>()
  const tell = (sessionId: string, method: string, params: object) =>
    session.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify({ id: 1, method, params }) })
  // A worker that has just begun has no socket yet.
  const meet = async (targetId: string) => {
    const { sessionId } = await session.send('Target.attachToTarget', { targetId })
    workers.set(sessionId, targetId)
    await tell(sessionId, 'Runtime.addBinding', { name: 'vexoraAsk' })
    await tell(sessionId, 'Runtime.evaluate', { expression: holdInWorker })
  }
  const answer = async (sessionId: string, message: string) => {
    const { method, params } = JSON.parse(message)
    if (method !== 'Runtime.bindingCalled') return
    const [number, url, text] = JSON.parse(params.payload)
    const desk = await deskOf(workers.get(sessionId) ?? '')
    const may = await mayBeSaid(desk?.scales ?? nobody, textOf(url), textOf(text))
    await tell(sessionId, 'Runtime.evaluate', { expression: `vexoraAnswer(${Number(number)}, ${may})` })
  }
  session.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
    if (type.endsWith('worker')) void meet(targetId).catch(() => undefined)
  })
  session.on('Target.detachedFromTarget', ({ sessionId }) => workers.delete(sessionId))
  session.on('Target.receivedMessageFromTarget', ({ sessionId, message }) => {
    void answer(sessionId, message).catch(() => undefined)
  })
  await Promise.all([listen(), session.send('Target.setDiscoverTargets', { discover: true })])

  nets.set(context, {
    refusals,
    async join(desk) {
      const own = await context.newCDPSession(desk.page)
      const add = ({ frame, childFrames = [] }: Tree) => {
        frames.set(frame.id, desk)
        childFrames.forEach(add)
      }
      own.on('Page.frameAttached', ({ frameId }) => frames.set(frameId, desk))
      own.on('Page.frameNavigated', ({ frame }) => !frame.parentId && watched.has(desk) && desk.scales.arrive())
      desk.page.on('close', () => {
        for (const [id, one] of frames) if (one === desk) frames.delete(id)
        void (watched.delete(desk) && listen().catch(() => undefined))
      })
      await own.send('Page.enable')
      const opener = await desk.page.opener()
      desk.opener = [...frames.values()].find(({ page }) => page === opener)
      add((await own.send('Page.getFrameTree')).frameTree)
    },
    watch(desk, isWatched) {
      if (isWatched) watched.add(desk)
      else watched.delete(desk)
      return listen()
    },
  })
}

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : '')

export function openGate(page: Page, onHeld: () => void): Gate {
  const net = nets.get(page.context())!
  const { refusals } = net
  const scales = openScales(() => page.url(), onHeld, undefined, refusals)
  const desk = { page, scales }
  const joined = net.join(desk).catch(() => undefined)
  let isShut = false

  ears.set(page, scales)
  page.on('request', (request) => {
    if (isShut) return
    if (request.isNavigationRequest() && request.frame() === page.mainFrame()) scales.arrive()
    if (request.method() === 'GET') return
    const it = unpack('request', request.method(), request.url(), request.postData() ?? '')
    scales.weigh(it, { letOut: async () => true, drop: () => undefined })
  })
  const isAsking = () => isShut || refusals.addresses().length > 0
  const tellFrames = (frames = page.frames()) =>
    Promise.all(frames.map((frame) => inTime(frame.evaluate(shutPage, isAsking()), patience)))
  page.on('framenavigated', (frame) => void (isAsking() && tellFrames([frame])))

  return {
    ...scales,
    async allow([x, y]) {
      if (refusals.addresses().length === 0) return
      const { snapshot } = await takeSnapshot(page)
      for (const { text, ariaLabel = '', ...at } of snapshot.elements)
        if (Math.abs(at.x - x) <= at.w / 2 && Math.abs(at.y - y) <= at.h / 2)
          refusals.lift([text, ariaLabel], originOf(page.url()))
    },
    async begin(press) {
      await joined
      isShut = true
      await Promise.all([net.watch(desk, true), tellFrames()])
      scales.begin(press)
    },
    async leave() {
      scales.leave()
      if (!isShut) return
      isShut = false
      await Promise.all([net.watch(desk, false).catch(() => undefined), tellFrames()])
    },
  }
}

interface Tree {
  frame: { id: string }
  childFrames?: Tree[]
}

interface Paused {
  requestId: string
  frameId: string
  networkId?: string
  redirectedRequestId?: string
  resourceType: string
  request: { method: string; url: string; headers: Record<string, string>; postData?: string }
  responseStatusCode?: number
  responseErrorReason?: string
  responseHeaders?: Answer['responseHeaders']
}
