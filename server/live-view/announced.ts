import type { Answer, Out } from './what-has-left'

/**
 * Before a page sends something to another host, the browser asks that one whether it may, by an address that may say all there is to say. As long as the user
 * can still say no, the page is told here that it may. Once that is let out, the page is led to the very same address again: then the browser asks the other
 * host in earnest, and sends nothing that this one doesn't take.
 */
export interface Announced {
  /** What the page hears in the place of the other host. */
  welcome(request: Request): Given
  /** For what is let out now, if it was told so. Whoever lets it out hears by `out` what its site answers. */
  lead(request: Request, id: string, out?: Out): Given | null
  /** This was let out before, as it comes once more with the same number, or is the question about it. */
  take(request: Request, id: string): { out: Out | undefined } | undefined
}

interface Request {
  method: string
  url: string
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
  return {
    welcome(request) {
      const { headers } = request
      welcomed.add(keyOf(request))
      for (const old of [...welcomed].slice(0, -most)) welcomed.delete(old)
      const more = { Methods: headers[`${asks}Method`], Headers: headers[`${asks}Headers`], 'Max-Age': '0' }
      return { responseCode: 204, responseHeaders: allowing(headers, more) }
    },
    lead(request, id, out) {
      const key = keyOf(request)
      if (!welcomed.delete(key)) return null
      led.set(id, { key, out })
      for (const old of [...led.keys()].slice(0, -most)) led.delete(old)
      const responseHeaders = [...allowing(request.headers), { name: 'Location', value: request.url }]
      return { responseCode: 307, responseHeaders }
    },
    take(request, id) {
      // What has no number may be another one.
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
 * Runs in each page and worker before its own scripts. A page that takes no redirect would never get to where it is led once more. What another host leads
 * elsewhere fails for it all the same.
 */
export function takeOwnRedirects(): void {
  const page = globalThis as unknown as { vexoraIsShut?: boolean; document?: Document; Request: typeof Request }
  const Asked = page.Request
  const { apply } = Reflect
  globalThis.fetch = new Proxy(fetch, {
    apply(own, self, given: Parameters<typeof fetch>) {
      const [input, init] = given
      const isWhole = input instanceof Asked
      const how = init?.redirect ?? (isWhole ? input.redirect : 'follow')
      const base = page.document?.baseURI ?? location.href
      const url = isWhole ? input.url : `${input}`
      const isAway = URL.canParse(url, base) && new URL(url, base).origin !== location.origin
      if (how === 'follow' || !isAway || page.vexoraIsShut === false) return apply(own, self, given)
      const { href } = new URL(url, base)
      return apply(own, self, [input, { ...init, redirect: 'follow' }]).then((answer: Response) => {
        if (how === 'error' && answer.url !== href.replace(/#.*/, '')) throw new TypeError('Failed to fetch')
        return answer
      })
    },
  })
}

export const isQuestion = ({ method, headers }: Request): boolean => method === 'OPTIONS' && `${asks}Method` in headers

const keyOf = ({ method, url, headers }: Request) => `${headers[`${asks}Method`] ?? method} ${url}`

function allowing({ Origin = '*' }: Request['headers'], more: Record<string, string | undefined> = {}) {
  const all = { Origin, Credentials: 'true', ...more }
  return Object.entries(all).flatMap(([name, value]) =>
    value === undefined ? [] : [{ name: `Access-Control-Allow-${name}`.replace('Allow-Max', 'Max'), value }],
  )
}

/** What the other host doesn't take never leaves, so that nothing is left open, however it says no. */
const refusalFor = (out: Out): Out => ({
  isDeed: out.isDeed,
  hear: (status) => status >= 400 && out.hear(403),
  fail: () => out.fail(),
  answer: ({ responseHeaders }) => {
    if (!responseHeaders.some(({ name }) => /^access-control-allow-origin$/i.test(name))) out.hear(403)
  },
})
