import type { Sending } from '#rules/pages/read-request'

/** What is about to leave. */
export interface Leaving {
  way: Sending['way']
  method: string
  url: string
  text: string
  headers?: Record<string, string>
  /** It is told to another site as by a beacon, unless that needs leave. */
  type?: string
}
/** It may leave, and somebody may want to know what its site answers. "no" when the user has refused it, null when it stays for now. */
export type Answer = Out | 'no' | null
interface Out {
  hear?(status: number, text?: string): void
  isMarked?: boolean | undefined
}

/**
 * By this Chrome tells what was let out here from what goes past us to the same address, which it may keep out (`keepOut` in `wall.ts`). No site hears of it.
 */
export const markOwn = (url: string): string => `${url.replace(/#.*/s, '')}#vexora`

export interface Asker {
  isFree(url: unknown): boolean
  ask(leaving: Leaving, signal?: AbortSignal | null): Promise<Answer>
  /** For what can't wait. A worker has nobody to ask so, and there Chrome itself stops it. */
  askNow?(leaving: Leaving): Answer
  home(): string
  formText(data: FormData): string
  /** What kind of answer tells whether its site has taken it. */
  data: RegExp
  markOwn(url: string): string
}

/**
 * Runs in each page and in its workers, so it brings along all that it needs. What the user has refused gets an answer, as from a site that doesn't take it:
 * whoever hears of a lost connection tries again, and keeps whatever comes next waiting behind it.
 */
export function holdRequests({ isFree, ask, askNow, home, formText, data, markOwn }: Asker): void {
  const refused = 400
  const textNow = (body: unknown): string => {
    if (body instanceof FormData) return formText(body)
    if (body instanceof ArrayBuffer || ArrayBuffer.isView(body)) return new TextDecoder().decode(body)
    return String(body ?? '')
  }
  const textOf = async (body: unknown) => (body instanceof Blob ? body.text() : textNow(body))
  const whole = (url: unknown) => new URL(String(url), home()).href

  const { fetch } = globalThis
  globalThis.fetch = async function (this: unknown, input: RequestInfo | URL, init?: RequestInit) {
    const asked = input instanceof Request ? input : null
    if (isFree(asked?.url ?? input)) return fetch.call(this as Window, input, init)
    const method = (init?.method ?? asked?.method ?? 'GET').toUpperCase()
    const signal = init?.signal ?? asked?.signal
    const isAsked = asked !== null && asked.method !== 'GET'
    const text = init?.body ? await textOf(init.body) : isAsked ? await asked.clone().text() : ''
    const headers = new Headers(init?.headers ?? asked?.headers)
    const type = headers.get('Content-Type') ?? (typeof init?.body === 'string' ? 'text/plain' : '')
    const isSilent = method === 'POST' && (init?.mode ?? asked?.mode) === 'no-cors'
    const leaving = { method, url: whole(asked?.url ?? input), text, headers: Object.fromEntries(headers), type }
    const out = await ask({ way: isSilent ? 'beacon' : 'request', ...leaving }, signal)
    if (out === 'no') return new Response('', { status: refused })
    if (!out) throw signal?.aborted ? signal.reason : new TypeError('Failed to fetch')
    const marked = () => (asked ? new Request(markOwn(asked.url), asked) : markOwn(whole(input)))
    const response = fetch.call(this as Window, out.isMarked ? marked() : input, init)
    const hear = async (one: Response) => {
      if (!out.hear) return
      out.hear(one.status, data.test(one.headers.get('content-type') ?? '') ? await one.clone().text() : '')
    }
    // Another site may have taken it all the same, and let nobody hear its answer.
    void response.then(hear).catch(() => out.hear?.(504))
    return response
  }

  type Order = { method: string; url: string | URL; more: [isPatient?: boolean]; headers: [string, string][] }
  const orders = new WeakMap<XMLHttpRequest, Order>()
  const { open, send, setRequestHeader } = XMLHttpRequest.prototype
  const told = { readyState: 4, status: refused, responseText: '', response: '' }
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...more: [boolean?]) {
    orders.set(this, { method, url, more, headers: [] })
    for (const name of Object.keys(told)) Reflect.deleteProperty(this, name)
    return open.call(this, method, url, ...(more as [boolean]))
  }
  XMLHttpRequest.prototype.setRequestHeader = function (name, value) {
    setRequestHeader.call(this, name, value)
    orders.get(this)?.headers.push([name, value])
  }
  const refuse = (request: XMLHttpRequest) => {
    for (const [name, value] of Object.entries(told))
      Object.defineProperty(request, name, { configurable: true, value })
    for (const type of ['readystatechange', 'load', 'loadend']) request.dispatchEvent(new ProgressEvent(type))
  }
  XMLHttpRequest.prototype.send = function (body) {
    const { method, url, more, headers } = orders.get(this) ?? { method: 'GET', url: '', more: [false], headers: [] }
    const isPatient = more[0] !== false
    if (isFree(url) || !(isPatient || askNow)) return send.call(this, body)
    const leaving = { way: 'request', method: method.toUpperCase(), url: whole(url) } as const
    const sendNow = (out: Out) => {
      if (out.isMarked) {
        open.call(this, method, markOwn(whole(url)), ...(more as [boolean]))
        for (const header of headers) setRequestHeader.call(this, ...header)
      }
      send.call(this, body)
    }
    const hearAnswer = (out: Answer) => {
      const isText = /^(?:text)?$/.test(this.responseType)
      if (out && out !== 'no') out.hear?.(this.status, isText ? this.responseText : JSON.stringify(this.response))
    }
    if (!isPatient) {
      // The whole page stands still for its answer. It fails, and after a yes the control is pressed once more.
      const out = askNow!({ ...leaving, text: textNow(body) })
      if (!out || out === 'no') throw new DOMException(`Failed to load ${url}`, 'NetworkError')
      sendNow(out)
      return hearAnswer(out)
    }
    const go = async () => {
      const out = await ask({ ...leaving, text: await textOf(body) })
      if (out === 'no') return refuse(this)
      if (!out) return void this.dispatchEvent(new ProgressEvent('error'))
      this.addEventListener('loadend', () => hearAnswer(out))
      sendNow(out)
    }
    void go()
  }

  const { sendBeacon } = navigator as Partial<Navigator>
  if (sendBeacon)
    navigator.sendBeacon = (url, body) => {
      if (isFree(url)) return sendBeacon.call(navigator, url, body)
      const go = async () => {
        const out = await ask({ way: 'beacon', method: 'POST', url: whole(url), text: await textOf(body) })
        if (!out || out === 'no') return
        sendBeacon.call(navigator, out.isMarked ? markOwn(whole(url)) : url, body)
        out.hear?.(0)
      }
      void go()
      return true
    }

  const page = globalThis as unknown as { vexoraSocket: unknown }
  page.vexoraSocket = async (url: string, message?: string, protocols?: string) => {
    const method = message === undefined ? 'GET' : 'SEND'
    const leaving = { way: 'socket', method, url: url.replace(/^ws/, 'http'), text: message ?? '' } as const
    const out = await ask({ ...leaving, ...(protocols && { headers: { protocols } }) })
    if (!out || out === 'no') return false
    out.hear?.(0)
    return true
  }
}
