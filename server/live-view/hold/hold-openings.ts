import type { Signs } from './signed'

/**
 * What these say, or have the browser ask for, goes past whoever could hold it: between two browsers, to the site of a payment or of a sign-in.
 * Pages that know them do without in other browsers.
 */
export const unheldWays = [
  ...['WebSocketStream', 'WebTransport', 'RTCPeerConnection', 'webkitRTCPeerConnection'],
  ...['PaymentRequest', 'IdentityProvider'],
]

/**
 * Runs in each page and worker before its own scripts. Some sites do something as soon as a socket is opened. So a page gets one that is still
 * connecting until it may, and fails if it may not. Where whoever is asked sits outside of it, only they know whether it has to wait at all, since a
 * page could say anything, and what nobody could hold is gone for good. Else that is so only while the assistant works there.
 */
export function holdOpenings(name: string, unheld: readonly string[], signs?: Signs): void {
  const isOutside = signs !== undefined
  const page = globalThis as unknown as Record<string, unknown> & { vexoraIsShut?: boolean }
  const ask = page[name] as (url: string, message: undefined, protocols: string, mark?: string) => Promise<unknown>
  const Socket = WebSocket
  // The page may put others in their place, and hear of what is called by them.
  const { apply, construct } = Reflect
  const { prototype } = Socket
  const { close, send } = prototype
  type Early = Record<string, unknown> & { readyState: number; socket?: WebSocket }
  /** What the page reads and sets on a socket that has none behind it yet. */
  const early = new WeakMap<object, Early>()

  async function open(held: WebSocket, now: Early, url: string, protocols: string[]): Promise<void> {
    // They may say as much as an address.
    const mark = signs?.mark() ?? ''
    const all = protocols.join()
    const answer = await ask(url, undefined, all, mark).catch(() => false)
    const may = signs ? signs.isYes(answer, mark, url, '', all) : answer
    if (now.readyState !== Socket.CONNECTING) return
    if (!may) {
      now.readyState = Socket.CLOSED
      held.dispatchEvent(new Event('error'))
      held.dispatchEvent(new CloseEvent('close', { code: 1006 }))
      return
    }
    const socket = new Socket(url, protocols)
    socket.binaryType = now.binaryType as BinaryType
    now.socket = socket
    for (const type of ['open', 'message', 'error', 'close'])
      socket.addEventListener(type, (event) => {
        const Kind = event.constructor as typeof Event
        held.dispatchEvent(new Kind(type, event))
      })
  }

  const Held = new Proxy(Socket, {
    construct(_, [address, protocols = []]: [url: string | URL, protocols?: string | string[]], called) {
      // What is read twice may say two things.
      const all = typeof protocols === 'object' ? Array.from(protocols, (one) => `${one}`) : [`${protocols}`]
      const given = [`${address}`, all] as const
      const base = globalThis.document?.baseURI ?? globalThis.location.href
      const url = URL.canParse(given[0], base) ? new URL(given[0], base).href.replace(/^http/, 'ws') : ''
      // The browser itself complains of what is no address of a socket.
      const isFree = !isOutside && !page.vexoraIsShut
      if (isFree || !url.startsWith('ws')) return construct(Socket, given, called)
      const held = construct(EventTarget, [], called) as WebSocket
      const now = { url, readyState: 0, binaryType: 'blob', bufferedAmount: 0, protocol: '', extensions: '' }
      early.set(held, now)
      void open(held, now, url, all)
      return held
    },
  })

  for (const [key, { get, set }] of Object.entries(Object.getOwnPropertyDescriptors(prototype))) {
    if (!get) continue
    const type = /^on(.+)/.exec(key)?.[1]
    Object.defineProperty(prototype, key, {
      configurable: true,
      enumerable: true,
      get(this: WebSocket) {
        const now = early.get(this)
        if (!now || (now.socket && !type)) return get.call(now?.socket ?? this)
        return now[key] ?? null
      },
      set:
        set &&
        function (this: WebSocket, value: unknown) {
          const now = early.get(this)
          if (!now || (now.socket && !type)) return set.call(now?.socket ?? this, value)
          if (type) this.removeEventListener(type, now[key] as EventListener)
          if (type && typeof value === 'function') this.addEventListener(type, value as EventListener)
          now[key] = value
        },
    })
  }
  prototype.send = function (message) {
    const now = early.get(this)
    if (now && !now.socket && now.readyState === Socket.CONNECTING)
      throw new DOMException('Still in CONNECTING state.', 'InvalidStateError')
    if (!now || now.socket) apply(send, now?.socket ?? this, [message])
  }
  prototype.close = function (...why) {
    const now = early.get(this)
    // Why it ends may be an order as well.
    const isFree = !isOutside && !page.vexoraIsShut
    if (!now || now.socket) return apply(close, now?.socket ?? this, isFree ? why : [])
    if (now.readyState === Socket.CLOSED) return
    now.readyState = Socket.CLOSED
    setTimeout(() => this.dispatchEvent(new CloseEvent('close', { code: 1006 })))
  }
  prototype.constructor = Held
  globalThis.WebSocket = Held

  for (const way of unheld) {
    const Own = page[way]
    if (typeof Own !== 'function') continue
    if (isOutside) delete page[way]
    else
      page[way] = new Proxy(Own, {
        construct(_, given, called) {
          if (page.vexoraIsShut) throw new DOMException(`${way} is switched off.`, 'NotSupportedError')
          return construct(Own, given, called)
        },
      })
  }
  // For a sign-in, the browser asks whatever site a page names.
  const keys = (page.CredentialsContainer as { prototype: Record<string, (...given: unknown[]) => unknown> })?.prototype
  for (const how of keys ? ['get', 'create'] : []) {
    const own = keys[how]!
    keys[how] = async function (this: unknown, ...given) {
      if (isOutside || page.vexoraIsShut) throw new DOMException('Nobody is there to sign in.', 'NotAllowedError')
      return apply(own, this, given)
    }
  }
}
