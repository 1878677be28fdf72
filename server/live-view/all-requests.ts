import type { BrowserContext, Page } from 'playwright-core'
import { keepLatest } from '#rules/keep-latest'
import { type Sending, unpack } from '#rules/pages/read-request'
import { textOf } from '#rules/text'
import { openAddressesHeard } from './addresses-heard'
import { isQuestion, openAnnounced, stays } from './announced'
import { type Desk, type NextPage, originOf } from './desks'
import { keepDrawn } from './drawn-words'
import { inBytes, socketName } from './hold-sockets'
import { holdWindows, opensWindow } from './hold-windows'
import { openRequestGate, type RequestGate } from './may-be-sent'
import { asSent, headersOf, isForPage, isIcon, isLedOnAtHome, type Paused, wayFor } from './paused-request'
import { keepRoots } from './read-page'
import type { SocketsOut } from './sockets-out'
import { speaksFor } from './speaks-for'
import { keptName, tellKept, tellWords, wordsName } from './tell-kept'
import { unpackedBody } from './unpacked-body'
import { data, type Out, type Waiting } from './what-has-left'
import type { LinksDone } from './what-was-done'
import { type Refusals, wayOf } from './what-was-refused'
import { holdWorkerSockets, socketScript } from './worker-sockets'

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
const mute = /^(?:Image|Ping|Stylesheet|Font|Media|TextTrack|Prefetch|CSPViolationReport)$/
/** In milliseconds: pages that are gone still have something to say, and workers take their time. */
const patience = { lastWords: 3000, workers: 5000 }

const mostPages = 100
/** In letters. */
const mostWords = 20_000

const nets = new WeakMap<BrowserContext, Net>()
export const netOf = (context: BrowserContext): Net => nets.get(context)!

export async function watchNet(
  context: BrowserContext,
  refusals: Refusals,
  done: LinksDone,
  sockets: SocketsOut,
): Promise<void> {
  /** For what comes from no page. */
  const nobody = openRequestGate({ refusals })
  const session = await context.browser()!.newBrowserCDPSession()
  const desks = new Set<Desk>()
  const frames = new Map<string, Desk>()
  /** What was let out, by the number that the browser has for it. */
  const out = new Map<string, Out>()
  const announced = openAnnounced()
  /** By the same number, where each of them went. */
  const sentTo = new Map<string, string>()
  /** By the frame that asks in the place of another page. */
  const handedOver = new Map<string, NextPage>()
  /** By the address of a page or a file, and by the number of its request, which an answer may lead elsewhere. */
  const pressedFor = new Map<string, boolean>()
  /** Of pages, by the same number. */
  const addresses = new Map<string, string>()
  const heard = openAddressesHeard()
  /** The script of a worker waits for that. */
  let areWorkersMet = async (): Promise<unknown> => undefined

  const listen = () => {
    const isWatching = [...desks].some(({ isWatched }) => isWatched)
    sockets.hold(isWatching)
    // What is listened to from the start can be held later, wherever it runs.
    const few = ['http://nobody.invalid/', ...refusals.all().map(({ content }) => startOf(content.split('\n')[1]!))]
    const patterns = (isWatching ? ['*'] : [...new Set(few)]).map((urlPattern) => ({ urlPattern }))
    const sites = new Set(
      refusals.all().flatMap(({ isKept, content }) => (isKept ? originOf(content.split('\n')[1]!) : [])),
    )
    const sent = ['XHR', 'Fetch', 'Ping'] as const
    const kept = [...sites].flatMap((site) => sent.map((resourceType) => ({ urlPattern: `${site}/*`, resourceType })))
    const isKept = [...desks].some((desk) => desk.isKept)
    const pages = isKept ? [{ urlPattern: '*', resourceType: 'Document' as const }] : []
    return session.send('Fetch.enable', { patterns: [...patterns, ...kept, ...pages] })
  }

  /** Of a frame, a worker or a window, that above it. `from` is the address that has sent something. */
  async function deskOf(id: string, from = ''): Promise<Desk | undefined> {
    const known = frames.get(id)
    if (known) return atWork(known)
    const { targetInfos } = await session.send('Target.getTargets')
    const target = targetInfos.find(({ targetId }) => targetId === id)
    const above = target?.parentId ?? target?.openerId
    if (above) return deskOf(above, from)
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

  function gateFor(desk: Desk | undefined, it: Sending): RequestGate {
    if (!desk || it.method === 'GET') return desk?.gate ?? nobody
    const origin = originOf(desk.page.url())
    const isBeside = ({ page }: Desk) => page.context() === desk.page.context() && originOf(page.url()) === origin
    return speaksFor(desk, [...desks].filter(isBeside), Date.now()).gate
  }

  const order = (requestId: string, name: 'continueRequest' | 'failRequest' | 'fulfillRequest', more: object = {}) =>
    session.send(`Fetch.${name}`, { requestId, ...more } as never).then(
      () => true,
      () => false,
    )

  async function hold(paused: Paused): Promise<void> {
    const { requestId, frameId, networkId = '', request } = paused
    const sent = out.get(networkId)
    if (paused.responseErrorReason || paused.responseStatusCode !== undefined) {
      const isOver = announced.isLedNowhere(paused)
      if (sent && (isOver || !isLedOnAtHome(paused))) {
        out.delete(networkId)
        await hearAnswer(sent, paused)
      }
      return void order(requestId, 'continueRequest')
    }
    await areWorkersMet()
    const isPage = frames.has(frameId)
    const desk = await deskOf(frameId, request.headers.Referer)
    if (desk?.isWatched) paused.told = heard.withKnownPage(request.headers, frameId)
    if (paused.told) request.headers = paused.told
    const shown = isPage ? undefined : await shownIn(frameId)
    decide(desk, paused, isPage ? 'page' : shown === undefined ? 'worker' : 'window', shown)
  }
  session.on('Fetch.requestPaused', (paused) => {
    void hold(paused).catch(() => order(paused.requestId, 'failRequest', { errorReason: 'Failed' }))
  })

  async function hearAnswer(one: Out, paused: Paused): Promise<void> {
    const { requestId, responseHeaders: headers = [], responseStatusCode } = paused
    if (responseStatusCode === undefined) return one.fail()
    const type = headers.find(({ name }) => /^content-type$/i.test(name))?.value ?? ''
    // What comes bit by bit is shown so.
    const given = /json|xml|^image\/|pdf|text\/(?!event)/.test(type)
      ? await session.send('Fetch.getResponseBody', { requestId }).catch(() => null)
      : null
    const body = Buffer.from(given?.body ?? '', given?.base64Encoded ? 'base64' : 'utf8')
    one.hear(responseStatusCode, data.test(type) ? body.toString() : '')
    // It is unpacked already.
    const responseHeaders = headers.filter(({ name }) => !/^content-(?:encoding|length)$/i.test(name))
    one.answer({ responseHeaders, body: body.toString('base64') })
  }

  /** With the address whose answer has led there, if any. */
  type Asker = { desk: Desk | undefined; from: 'page' | 'window' | 'worker'; by: string | undefined }

  function decide(desk: Desk | undefined, paused: Paused, from: Asker['from'], shown = ''): void {
    const { requestId, request, resourceType, redirectedRequestId } = paused
    const { method, url, headers } = request
    const by = addresses.get(redirectedRequestId ?? '')
    if (by && isTheirs(desk)) done.forget(by)
    if (resourceType === 'Document') remember(addresses, requestId, url)
    if (isDecided(paused)) return
    if (isForPage(paused)) notePressedFor(paused, desk?.gate ?? nobody, shown)
    const waiting = waitingFor(paused, { desk, from, by })
    // Where an answer has led: its site could have done that itself.
    if (method === 'GET' && redirectedRequestId) return void waiting.letOut()
    const it = unpack(wayFor(paused, desk?.page.url() ?? ''), method, url, unpackedBody(request), headers)
    const own = gateFor(desk, it)
    if (isQuestion(request) && own.isOpen(it))
      return void order(requestId, 'fulfillRequest', announced.welcome(request))
    const letOut: Waiting['letOut'] = (one) => {
      heard.tell(it)
      return waiting.letOut(one)
    }
    // A cookie may be told of a moment after what takes it along.
    const whole = Object.defineProperties(
      { ...it, ...sourceOf(paused, desk, from) },
      {
        news: { get: () => heard.newIn(it) },
        cookies: { get: () => heard.cookiesFor(url) },
      },
    )
    own.weigh(whole, { ...waiting, letOut })
  }

  const isTheirs = (desk: Desk | undefined) => desk?.page.context() === context
  /** Of what isn't only fetched, where it was sent before, if an answer has led it on. */
  const sentBefore = ({ networkId = '', request }: Paused) =>
    request.method === 'GET' ? undefined : sentTo.get(networkId)

  /** It was weighed before, or isn't needed. Then it has gone on from here, or ended. */
  function isDecided(paused: Paused): boolean {
    const { requestId, frameId, networkId = '', request, resourceType } = paused
    const taken = resourceType === 'Document' ? handedOver.get(frameId) : undefined
    if (taken) {
      handedOver.delete(frameId)
      if (taken.out) out.set(networkId, taken.out)
      const form = taken.method === 'GET' ? headersOf(paused) : asSent(taken, request.headers)
      heard.note(request.url)
      void order(requestId, 'continueRequest', { interceptResponse: taken.out !== undefined, ...form })
      return true
    }
    const end = announced.endOfWay(paused)
    if (end) {
      void order(requestId, 'fulfillRequest', end)
      return true
    }
    const led = announced.take(request, networkId)
    if (led) {
      void goOn(paused, led.out)
      return true
    }
    if (isIcon(paused)) {
      void order(requestId, 'failRequest', { errorReason: 'Aborted' })
      return true
    }
    // The same once more, at an address with a stroke behind it: its site could have done that itself.
    const before = sentBefore(paused)
    const isSame = before !== undefined && resourceType !== 'Document' && originOf(before) === originOf(request.url)
    if (isSame)
      void order(requestId, 'continueRequest', { interceptResponse: out.has(networkId), ...headersOf(paused) })
    return isSame
  }

  /** It leaves, and `one` hears what its site answers. */
  function goOn(paused: Paused, one: Out | undefined): Promise<boolean> {
    const { requestId, networkId = '', request } = paused
    if (one) out.set(networkId, one)
    if (networkId) remember(sentTo, networkId, request.url)
    if (request.method === 'GET') heard.note(request.url)
    const interceptResponse = one !== undefined || stays(request)
    return order(requestId, 'continueRequest', { interceptResponse, ...headersOf(paused) })
  }

  /** A window that is more than the way to a file has been pressed in by nobody yet. On a busy machine it may not even be known. */
  function notePressedFor(paused: Paused, gate: RequestGate, shown: string): void {
    const { requestId, frameId, request, redirectedRequestId = '' } = paused
    const asks = frames.get(frameId)?.gate ?? gate
    const isPressed = pressedFor.get(redirectedRequestId) ?? (!/^https?:/.test(shown) && asks.bringsFile())
    pressedFor.delete(request.url)
    for (const key of [requestId, request.url]) remember(pressedFor, key, isPressed)
  }

  function waitingFor(paused: Paused, { desk, from, by }: Asker): Waiting {
    const { requestId, frameId, networkId = '', request, resourceType } = paused
    const { method, url, headers, postData = '' } = request
    const { gate, address = '' } = desk ? { gate: desk.gate, address: desk.page.url() } : { gate: nobody }
    const asker = frames.get(frameId)
    const isNext = resourceType === 'Document' && (asker ? asker.mainFrame === frameId : from === 'window')
    const isPage = isForPage(paused)
    const waiting: Waiting = {
      async letOut(one) {
        const next = { url, method, body: postData, headers, out: one, by, isWindow: !asker }
        if (isNext && (await (asker ?? desk)?.handOver(next))) {
          waiting.drop()
          return true
        }
        if (isNext && isTheirs(desk) && method === 'GET' && (one?.isDeed || gate.isAgreedTo())) done.note(url, address)
        const again = announced.lead(request, networkId, one)
        if (again) return order(requestId, 'fulfillRequest', again)
        const isOut = await goOn(paused, one)
        if (!isOut) out.delete(networkId)
        else if (resourceType === 'Document' && frameId === desk?.mainFrame) gate.part()
        return isOut
      },
      answerWith: (answer) => void order(requestId, 'fulfillRequest', answer),
      // The page stays as it is; any other reason, or a worker that fails, puts up a page about a failure.
      drop() {
        const done =
          isPage && resourceType !== 'Document'
            ? order(requestId, 'fulfillRequest', { responseCode: 204 })
            : order(requestId, 'failRequest', { errorReason: 'Aborted' })
        if (from === 'window' && isPage)
          void done.then(() => session.send('Target.closeTarget', { targetId: frameId })).catch(() => undefined)
      },
    }
    return waiting
  }

  /** Whence it comes, and whether its page hears an answer. */
  function sourceOf(paused: Paused, desk: Desk | undefined, from: Asker['from']): Partial<Sending> {
    const { frameId, request, resourceType } = paused
    const { method, headers, urlFragment: mark } = request
    const isPage = isForPage(paused)
    const isFrame = from === 'page' && resourceType === 'Document' && frameId !== desk?.mainFrame
    // Whoever may read the answer of another site has to say who they are.
    const isMute =
      mute.test(resourceType) || (/^(?:XHR|Fetch)$/.test(resourceType) && method === 'GET' && !headers.Origin)
    return {
      ...(isPage && !isFrame && mark && { mark }),
      ...(sentBefore(paused) && { isLedOn: true }),
      ...(isMute && { isMute }),
      ...(from === 'window' && isPage && { isWindow: true }),
      ...(isFrame && { isFrame }),
      ...(from === 'worker' && { isByWorker: true }),
    }
  }

  /** The address of what a window shows so far. Undefined for what is none: a frame has no target of its own, or is none. */
  const shownIn = (targetId: string) =>
    session.send('Target.getTargetInfo', { targetId }).then(
      ({ targetInfo }) => (targetInfo.type === 'page' ? targetInfo.url : undefined),
      () => undefined,
    )

  const deskAt = (page: Page | null) => [...desks].find((one) => one.page === page)
  /** A window may have something to say before anybody knows who has opened it. */
  async function deskFor(page: Page): Promise<Desk | undefined> {
    const desk = deskAt(page)
    const opener = desk?.isWatched ? undefined : (desk?.opener ?? deskAt(await page.opener()))
    return opener ?? desk
  }
  /** Without a message: whether the socket may be opened, which is as good as fetching its address. */
  async function mayBeSaid(
    desk: Desk | undefined,
    url: unknown,
    message: unknown,
    protocols: unknown,
  ): Promise<boolean> {
    const isOpening = typeof message !== 'string'
    const address = textOf(url).replace(/^ws/, 'http')
    const besides: Record<string, string> = protocols ? { protocols: textOf(protocols) } : {}
    const sent = unpack('socket', isOpening ? 'GET' : 'SEND', address, textIn(textOf(message)), besides)
    const it = { ...sent, news: heard.newIn(sent), ...(isOpening && { cookies: heard.cookiesFor(address) }) }
    const may = await new Promise<boolean>((answer) => {
      const letOut = async (one?: Out) => {
        one?.hear(0)
        answer(true)
        return true
      }
      gateFor(desk, it).weigh(it, { letOut, drop: () => answer(false) })
    })
    if (may && isOpening) sockets.expect(address)
    return may
  }
  const lastWords = new WeakMap<Page, string>()
  // A page that has just come asks, until it is told that it needn't.
  const scripts = [
    `(${keepRoots})()`,
    `(${keepDrawn})()`,
    socketScript,
    `(${holdWindows})(${opensWindow})`,
    `(${tellKept})('${keptName}')`,
    `(${tellWords})('${wordsName}')`,
  ]

  const net: Net = {
    refusals,
    done,
    async cover(part) {
      await part.exposeBinding(socketName, async ({ page }, url, message, protocols) =>
        mayBeSaid(await deskFor(page), url, message, protocols),
      )
      await part.exposeBinding(
        wordsName,
        ({ page }, text) => void lastWords.set(page, textOf(text).slice(0, mostWords)),
      )
      await part.exposeBinding(keptName, async ({ page }, text, isCookie) => {
        const desk = await deskFor(page)
        if (isCookie === true) heard.set(page.url(), textOf(text), Boolean(desk?.pressedAt))
        ;(desk?.gate ?? nobody).keep(textOf(text), isCookie === true)
      })
      await part.addInitScript(`globalThis.vexoraIsShut = true; ${scripts.join('; ')}`)
      nets.set(part, net)
    },
    listen,
    close: ({ mainFrame }) => session.send('Target.closeTarget', { targetId: mainFrame }),
    goFor: ({ mainFrame }, next) => void handedOver.set(mainFrame, next),
    async stopWorkers({ page, mainFrame }) {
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
    },
    lastWordsOf: (page) => lastWords.get(page) ?? '',
    wasPressedFor: (address) => pressedFor.get(address),
    async sharedWorkers() {
      const { targetInfos } = await session.send('Target.getTargets')
      return targetInfos.flatMap(({ type, url }) => (type === 'shared_worker' ? url : []))
    },
    async join(desk) {
      desks.add(desk)
      const { page, gate } = desk
      const forget = (which: (id: string) => boolean, more = () => undefined as unknown) =>
        setTimeout(() => {
          for (const [id, one] of frames) if (one === desk && which(id)) frames.delete(id)
          more()
        }, patience.lastWords).unref()
      page.on('close', () => {
        forget(
          () => true,
          () => desks.delete(desk) && desk.isWatched && listen().catch(() => undefined),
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
      own.on('Page.frameStoppedLoading', ({ frameId }) => {
        if (frameId === desk.mainFrame) desk.isLoading = false
      })
      const keep = ({ newValue }: { newValue: string }) => desk.isWatched && gate.keep(newValue)
      own.on('DOMStorage.domStorageItemAdded', keep)
      own.on('DOMStorage.domStorageItemUpdated', keep)
      await Promise.all([own.send('Page.enable'), own.send('DOMStorage.enable')])
      desk.opener = deskAt(await page.opener())
      gate.comeOf(desk.opener?.gate.latest())
      const { frameTree } = await own.send('Page.getFrameTree')
      desk.mainFrame = frameTree.frame.id
      add(frameTree)
    },
  }
  await net.cover(context)
  areWorkersMet = await holdWorkerSockets(session, async (worker, url, message, protocols) =>
    mayBeSaid(await deskOf(worker), url, message, protocols),
  )
  await listen()
}

/** What is said over a socket may be packed, too. */
function textIn(message: string): string {
  if (!message.startsWith(inBytes)) return message
  const bytes = message.slice(inBytes.length)
  return unpackedBody({ postData: Buffer.from(bytes, 'base64').toString(), postDataEntries: [{ bytes }] })
}

function remember<Value>(known: Map<string, Value>, key: string, value: Value): void {
  known.set(key, value)
  keepLatest(known, mostPages)
}

/** The profile, or a part of the browser that has none: neither shares its workers with the other. */
const partOf = (id: string, all: readonly { targetId: string; browserContextId?: string }[]) =>
  all.find(({ targetId }) => targetId === id)?.browserContextId

/** A window goes on with what the page has begun that has opened it, until somebody presses something there. */
const atWork = (desk: Desk): Desk => (desk.isWatched && !desk.page.isClosed() ? desk : (desk.opener ?? desk))

/** Where both the user and the assistant have pages of one site, what its worker sends is taken for the assistant's for longer. */
function usedLast(desks: readonly Desk[]): Desk | undefined {
  const timeOf = ({ usedAt, isWatched }: Desk) => usedAt + (isWatched ? patience.workers : 0)
  return desks.toSorted((one, other) => timeOf(other) - timeOf(one))[0]
}

/** As the browser takes it, with all that may follow. Numbers may be made up anew. */
const startOf = (address: string) => `${wayOf(address.replace(/[*?\\]/g, '\\$&'))}*`

interface Tree {
  frame: { id: string; url: string }
  childFrames?: Tree[]
}
