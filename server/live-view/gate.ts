import type { BrowserContext, CDPSession, Frame, Page } from 'playwright-core'
import type { Press } from '#rules/pages/deeds'
import { isMerePicture, type Sending, unpack } from '#rules/pages/sending'
import { textOf } from '#rules/text'
import { holdSockets, shutPage } from './hold-sockets'
import { type Answer, data, type Out, openScales, type Scales, type Waiting } from './scales'
import { inTime } from './snapshot'

/**
 * What a page wants to send while the assistant works in it goes over the scales. While the page is the user's, nothing
 * comes between it and the net.
 */
export interface Gate extends Pick<Scales, 'held' | 'sent' | 'answer'> {
  begin(press: Press): Promise<void>
  leave(): Promise<void>
}

/** Pictures, styles and scripts never wait, so that pages stay as fast as they are. */
const kinds = ['Document', 'XHR', 'Fetch', 'Ping', 'Other'] as const
/** But for those that say something. */
const pictures = { urlPattern: '*\\?*', resourceType: 'Image' } as const
const ways: Record<string, Sending['way']> = { Document: 'page', Ping: 'beacon', Image: 'beacon' }
/** A page that asks something in a window of the browser answers nobody meanwhile. */
const patience = 500

const bytesOf = (asked: Promise<{ body: string; base64Encoded: boolean }>) =>
  asked.then(
    ({ body, base64Encoded }) => Buffer.from(body, base64Encoded ? 'base64' : 'utf8'),
    () => Buffer.from(''),
  )

type Ear = (url: string, message: string) => Promise<boolean>
const ears = new WeakMap<Page, Ear>()

/** Sockets can't be held from outside of a page, so it has to ask itself. */
export async function watchSockets(context: BrowserContext): Promise<void> {
  const name = 'vexoraSocket'
  const hear = async ({ page }: { page: Page }, url: unknown, message: unknown) =>
    (await ears.get(page)?.(textOf(url), textOf(message))) ?? true
  await context.exposeBinding(name, hear)
  await context.addInitScript(holdSockets, name)
}

type Decide = (session: CDPSession, paused: Paused, whenDropped?: () => void) => Promise<void>

/** For pages in which the assistant works, by the numbers that the browser has for them. */
interface Windows {
  hear(page: string, decide: Decide): Promise<unknown>
  forget(page: string): void
}

const windows = new WeakMap<BrowserContext, Windows>()

/**
 * A new window begins to load before anybody could listen there. So the whole browser is listened to as long as the
 * assistant works in a page, which then decides for what it has opened.
 */
export async function watchWindows(context: BrowserContext): Promise<void> {
  const session = await context.browser()!.newBrowserCDPSession()
  const openers = new Map<string, Decide>()
  const decideFor = async (frameId: string) => {
    if (openers.has(frameId)) return undefined
    const { targetInfos } = await session.send('Target.getTargets')
    return openers.get(targetInfos.find(({ targetId }) => targetId === frameId)?.openerId ?? '')
  }
  session.on('Fetch.requestPaused', async (paused) => {
    const { requestId, frameId } = paused
    const close = () => void session.send('Target.closeTarget', { targetId: frameId }).catch(() => undefined)
    const decide = await decideFor(frameId).catch(() => undefined)
    if (decide) await decide(session, paused, close).catch(() => undefined)
    else await session.send('Fetch.continueRequest', { requestId }).catch(() => undefined)
  })
  windows.set(context, {
    async hear(page, decide) {
      openers.set(page, decide)
      if (openers.size === 1) await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
    },
    forget(page) {
      if (openers.delete(page) && openers.size === 0) void session.send('Fetch.disable').catch(() => undefined)
    },
  })
}

export function openGate(page: Page, onHeld: () => void): Gate {
  const scales = openScales(() => page.url(), onHeld)
  const sessions = new Map<Frame, CDPSession | null>()
  /** What was let out, by the number that the browser has for it. */
  const out = new Map<string, { one: Out; headers: Answer['responseHeaders'] }>()
  const drops = new Set<Promise<unknown>>()
  let isShut = false
  /** The browser's number for this page. */
  let target = ''
  const forgetWindows = () => windows.get(page.context())?.forget(target)
  page.on('close', forgetWindows)

  ears.set(page, (url, message) => {
    const it = unpack('socket', 'SEND', url.replace(/^ws/, 'http'), message)
    return new Promise((answer) => {
      const letOut = async (one?: Out) => {
        one?.hear(0)
        answer(true)
        return true
      }
      scales.weigh(it, { letOut, drop: () => answer(false) })
    })
  })
  page.on('request', (request) => {
    if (isShut) return
    if (request.isNavigationRequest() && request.frame() === page.mainFrame()) scales.arrive()
    if (request.method() === 'GET') return
    const it = unpack('request', request.method(), request.url(), request.postData() ?? '')
    scales.weigh(it, { letOut: async () => true, drop: () => undefined })
  })
  page.on('framenavigated', (frame) => frame !== page.mainFrame() && forget(frame))
  page.on('framedetached', forget)

  /** Another site may have come in its place, which runs by itself. */
  function forget(frame: Frame): void {
    sessions
      .get(frame)
      ?.detach()
      .catch(() => undefined)
    sessions.delete(frame)
  }

  async function shut(frame: Frame): Promise<void> {
    if (sessions.has(frame)) return
    const isMain = frame === page.mainFrame()
    // A frame of the same site is watched with its page.
    const session = await page
      .context()
      .newCDPSession(isMain ? page : frame)
      .catch(() => null)
    sessions.set(frame, session)
    if (!session) return
    session.on('Fetch.requestPaused', (paused) => void decide(session, paused).catch(() => undefined))
    session.on('Network.loadingFinished', ({ requestId }) => void readAnswer(session, requestId))
    session.on('Network.loadingFailed', ({ requestId }) => {
      out.get(requestId)?.one.fail()
      out.delete(requestId)
    })
    if (isMain) {
      session.on('Page.frameNavigated', ({ frame }) => {
        if (!frame.parentId) scales.arrive()
      })
    }
    if (isMain) target = (await session.send('Target.getTargetInfo')).targetInfo.targetId
    const patterns = [pictures, ...kinds.map((resourceType) => ({ urlPattern: '*', resourceType }))]
    await Promise.all([
      session.send('Fetch.enable', { patterns }),
      session.send('Network.enable'),
      // What a service worker sends in place of the page would go past it.
      session.send('Network.setBypassServiceWorker', { bypass: true }),
      isMain && session.send('Page.enable'),
      isMain && windows.get(page.context())?.hear(target, decide),
    ])
  }

  async function readAnswer(session: CDPSession, requestId: string): Promise<void> {
    const sent = out.get(requestId)
    if (!sent) return
    out.delete(requestId)
    const bytes = await bytesOf(session.send('Network.getResponseBody', { requestId }))
    // It is unpacked already.
    const responseHeaders = sent.headers.filter(({ name }) => !/^content-(?:encoding|length)$/i.test(name))
    sent.one.answer({ responseHeaders, body: bytes.toString('base64') })
  }

  async function decide(session: CDPSession, paused: Paused, whenDropped?: () => void): Promise<void> {
    const { requestId, networkId = '', request, resourceType, redirectedRequestId, responseStatusCode } = paused
    const sent = out.get(networkId)
    if (sent && paused.responseErrorReason) {
      sent.one.fail()
      return void session.send('Fetch.continueRequest', { requestId }).catch(() => undefined)
    }
    if (sent && responseStatusCode !== undefined) {
      sent.headers = paused.responseHeaders ?? []
      const isData = sent.headers.some(({ name, value }) => /^content-type$/i.test(name) && data.test(value))
      const text = isData && (await bytesOf(session.send('Fetch.getResponseBody', { requestId }))).toString()
      sent.one.hear(responseStatusCode, text || '')
      return void session.send('Fetch.continueResponse', { requestId }).catch(() => undefined)
    }
    const waiting: Waiting = {
      async letOut(one) {
        if (one) out.set(networkId, { one, headers: [] })
        const order = { requestId, interceptResponse: one !== undefined }
        const isOut = await session.send('Fetch.continueRequest', order).then(
          () => true,
          () => false,
        )
        if (!isOut) out.delete(networkId)
        return isOut
      },
      answerWith: (answer) =>
        void session.send('Fetch.fulfillRequest', { requestId, ...answer }).catch(() => undefined),
      // The page stays as it is; any other reason puts up a page about a failure.
      drop() {
        const done = session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => undefined)
        void done.then(whenDropped)
        drops.add(done)
        void done.then(() => drops.delete(done))
      },
    }
    const isLedOn = request.method === 'GET' && redirectedRequestId
    const isShown = resourceType === 'Image' && isMerePicture(request.url, page.url())
    if (request.method === 'OPTIONS' || isLedOn || isShown) return void waiting.letOut()
    const { postData = '' } =
      request.hasPostData && !request.postData
        ? await session.send('Network.getRequestPostData', { requestId: networkId }).catch(() => request)
        : request
    scales.weigh(unpack(ways[resourceType] ?? 'request', request.method, request.url, postData), waiting)
  }

  const tellFrames = (isNow: boolean) =>
    Promise.all(page.frames().map((frame) => inTime(frame.evaluate(shutPage, isNow), patience)))

  return {
    ...scales,
    async begin(press) {
      isShut = true
      await Promise.all(page.frames().map((frame) => inTime(shut(frame), patience)))
      await tellFrames(true)
      scales.begin(press)
    },
    async leave() {
      scales.leave()
      // What still waits when nobody listens any more would go out after all.
      await Promise.all(drops)
      if (!isShut) return
      isShut = false
      forgetWindows()
      await tellFrames(false)
      for (const frame of [...sessions.keys()]) forget(frame)
    },
  }
}

interface Paused {
  requestId: string
  networkId?: string
  redirectedRequestId?: string
  resourceType: string
  request: { method: string; url: string; postData?: string; hasPostData?: boolean }
  responseStatusCode?: number
  responseErrorReason?: string
  responseHeaders?: Answer['responseHeaders']
}
