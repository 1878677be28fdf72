import { keepLatest } from '#rules/keep-latest'
import type { Answer, Out } from './what-has-left'

/**
 * Before a page sends something to another host, the browser asks that host whether it may (a CORS preflight). The address of this question may already say
 * what is ordered. So it doesn't leave while the user can still say no:
 *
 * 1. The page is told here that it may send (`welcome`), and its request is weighed.
 * 2. Once that is let out, the page is led to the very same address again (`lead`). Now the browser asks the other host itself, and sends nothing that it
 *    doesn't take.
 */
export interface Announced {
  /** What the page hears in the place of the other host. */
  welcome(request: Sent): Given
  /** The redirect to the same address, for a request that is let out now. Null where its page wasn't told here that it may. */
  lead(request: Sent, id: string, out?: Out): Given | null
  /** This was let out before, and comes here again after that redirect. Or it is the browser's question about it. */
  take(request: Sent, id: string): { out: Out | undefined } | undefined
  /** The other host answers with a redirect, which this request may not follow. */
  isLedNowhere(answered: Paused): boolean
  /** The answer that ends such a request, where it would go on. */
  endOfWay(paused: Paused): Given | null
}

interface Paused {
  networkId?: string
  request: Sent
  responseStatusCode?: number
  responseHeaders?: Answer['responseHeaders']
}

interface Sent {
  method: string
  url: string
  urlFragment?: string
  headers: Readonly<Record<string, string>>
}
type Given = Omit<Answer, 'body'>

const most = 100
const asks = 'Access-Control-Request-'

export function openAnnounced(): Announced {
  /** Their methods and addresses. */
  const welcomed = new Set<string>()
  /** By the number that the browser has for each. */
  const led = new Map<string, { key: string; out: Out | undefined; isAsked?: true }>()
  /** The numbers of those that go no further, and the addresses to which they were led. */
  const nowhere = new Set<string>()
  const note = (known: Set<string>, ...keys: string[]) => {
    for (const key of keys) known.add(key)
    keepLatest(known, most)
  }
  function welcome(request: Sent): Given {
    const { headers } = request
    note(welcomed, keyOf(request))
    const more = { Methods: headers[`${asks}Method`], Headers: headers[`${asks}Headers`], 'Max-Age': '0' }
    return { responseCode: 204, responseHeaders: allowing(headers, more) }
  }
  return {
    welcome,
    lead(request, id, out) {
      const key = keyOf(request)
      if (!welcomed.delete(key)) return null
      led.set(id, { key, out })
      keepLatest(led, most)
      const responseHeaders = [...allowing(request.headers), { name: 'Location', value: request.url }]
      return { responseCode: 307, responseHeaders }
    },
    isLedNowhere({ networkId = '', request, responseStatusCode = 0, responseHeaders = [] }) {
      const { value = '' } = responseHeaders.find(({ name }) => /^location$/i.test(name)) ?? {}
      const isLed =
        stays(request) && networkId !== '' && leading.includes(responseStatusCode) && URL.canParse(value, request.url)
      if (isLed) note(nowhere, networkId, new URL(value, request.url).href.replace(/#.*/, ''))
      return isLed
    },
    endOfWay({ networkId = '', request }) {
      if (isQuestion(request) && nowhere.has(request.url)) return welcome(request)
      // Without an address it leads nowhere.
      return nowhere.has(networkId) ? { responseCode: 307, responseHeaders: allowing(request.headers) } : null
    },
    take(request, id) {
      // Without a number it can't be told from another request to the same address.
      const one = id ? led.get(id) : undefined
      if (one) {
        led.delete(id)
        return one
      }
      const key = keyOf(request)
      const asked = isQuestion(request) && [...led.values()].find((other) => other.key === key && !other.isAsked)
      if (!asked) return undefined
      asked.isAsked = true
      return { out: asked.out && refusalFor(asked.out) }
    },
  }
}

/**
 * Runs in each page and worker before its own scripts. A page may ask for something so that no redirect is followed, and then ours to the same address would
 * end it. So the request is changed to follow redirects, and a mark behind “#” in its address, which no site gets, says that it may follow only ours.
 */
export function takeOwnRedirects(mark: string): void {
  const page = globalThis as unknown as { vexoraIsShut?: boolean; document?: Document; Request: typeof Request }
  const Asked = page.Request
  const { apply } = Reflect
  /** What goes along can be read only once, so the same for another address is made anew. */
  async function copyOf(asked: Request): Promise<RequestInit> {
    const { method, headers, mode, credentials, cache, referrer, referrerPolicy, integrity, keepalive, signal } = asked
    const body = asked.body && (await asked.blob())
    return { method, headers, mode, credentials, cache, referrer, referrerPolicy, integrity, keepalive, signal, body }
  }
  globalThis.fetch = new Proxy(fetch, {
    apply(own, self, given: Parameters<typeof fetch>) {
      const [input, init] = given
      const asked = input instanceof Asked ? input : undefined
      const how = init?.redirect ?? asked?.redirect ?? 'follow'
      const base = page.document?.baseURI ?? location.href
      const address = asked?.url ?? `${input}`
      const isAway = URL.canParse(address, base) && new URL(address, base).origin !== location.origin
      if (!isAway || page.vexoraIsShut === false) return apply(own, self, given)
      const url = new URL(address, base).href.replace(/#.*/, '')
      // Many pages go on to wherever an answer has led, and this one has led to itself.
      const unled = (answer: Response) =>
        answer.redirected && answer.url === url ? Object.defineProperty(answer, 'redirected', { value: false }) : answer
      if (how === 'follow') return apply(own, self, given).then(unled)
      const ask = (all?: RequestInit) => apply(own, self, [url + mark, { ...all, ...init, redirect: 'follow' }])
      return (asked ? copyOf(asked).then(ask) : ask()).then((answer: Response) => {
        // So it ends where the other host would have led on.
        if (answer.status !== 307) return unled(answer)
        if (how === 'error') throw new TypeError('Failed to fetch')
        return Object.defineProperties(Response.error(), { type: { value: 'opaqueredirect' }, url: { value: url } })
      })
    },
  })
}

/** The mark behind the address of a request that may follow no redirect but ours. */
export const stayMark = '#vexora-stays'
export const stays = ({ urlFragment = '' }: { urlFragment?: string }): boolean => urlFragment === stayMark

export const isQuestion = ({ method, headers }: Sent): boolean => method === 'OPTIONS' && `${asks}Method` in headers

const leading: readonly number[] = [301, 302, 303, 307, 308]

const keyOf = ({ method, url, headers }: Sent) => `${headers[`${asks}Method`] ?? method} ${url}`

function allowing({ Origin = '*' }: Sent['headers'], more: Record<string, string | undefined> = {}) {
  const all = { Origin, Credentials: 'true', ...more }
  return Object.entries(all).flatMap(([name, value]) =>
    value === undefined ? [] : [{ name: `Access-Control-Allow-${name}`.replace('Allow-Max', 'Max'), value }],
  )
}

/** If the other host refuses the question, the request itself never leaves. So it counts as refused, and not as an order that may have arrived. */
const refusalFor = (out: Out): Out => ({
  isDeed: out.isDeed,
  hear: (status) => status >= 400 && out.hear(403),
  fail: () => out.fail(),
  answer: ({ responseHeaders }) => {
    if (!responseHeaders.some(({ name }) => /^access-control-allow-origin$/i.test(name))) out.hear(403)
  },
})
