import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text as textOfBody } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { onTestFinished } from 'vitest'
import { type OutsideName, outsideServices } from '#rules/wire/outside'
import { echoSockets } from './echo-sockets'
import { leadOutside } from './outside-names.mjs'
import { type Recorded, recorded } from './recorded'

/**
 * The whole web, as far as tests go: every service that answers are looked up with, and all sites whose names end in
 * ".example". Services answer as they really do, until a test says otherwise.
 *
 *     world.page('https://news.example/lakes', '<article>The lakes are frozen.</article>')
 *     world.says('coingecko', { bitcoin: { usd: 67890.5 } })
 *     world.says('wttr', { behaves: 'silent' })
 *     world.says('api.github.com', ({ path }) => (path === '/user' ? { login: 'ann' } : { status: 404 }))
 *     expect(world.asked.at(-1)?.query.q).toBe('lakes')
 */
export interface OutsideWorld {
  /** For the server: what is asked by default is asked here. */
  settings: Record<string, string>
  /** The settings for services that are off until somebody sets them, with their keys. */
  also(...services: OutsideName[]): Record<string, string>
  asked: AskedOutside[]
  /** Nothing: as usual again. Any other service goes by the name of its host, and answers there for every path. */
  says(service: OutsideName | `${string}.${string}`, answer?: Answer | ((asked: AskedOutside) => Answer)): void
  page(address: string, answer: string | Behaviour): void
  close(): Promise<void>
}

export interface AskedOutside {
  /** The name of the service, or the host of the page. */
  who: string
  method: string
  path: string
  query: Record<string, string>
  body: Record<string, unknown>
  /** The body as it came. */
  text: string
  headers: IncomingHttpHeaders
}

export interface Behaviour {
  status?: number
  headers?: Record<string, string>
  text?: string
  bytes?: Uint8Array
  /** Says nothing, never ends, unpacks to gigabytes, or hangs up in the middle. */
  behaves?: 'silent' | 'endless' | 'bomb' | 'breaks'
  /** Milliseconds before it answers. */
  after?: number
}

/** Anything else than a behaviour is its answer, as JSON. */
export type Answer = Behaviour | Recorded

const behaviours = ['status', 'headers', 'text', 'bytes', 'behaves', 'after']

const isBehaviour = (answer: Answer): answer is Behaviour => {
  const names = answer && typeof answer === 'object' ? Object.keys(answer) : []
  return names.length > 0 && names.every((name) => behaviours.includes(name))
}

export async function startOutsideWorld(): Promise<OutsideWorld> {
  const said = new Map<string, Answer | ((asked: AskedOutside) => Answer)>()
  const pages = new Map<string, string | Behaviour>()
  const asked: AskedOutside[] = []

  const server = createServer((request, response) => {
    answer(request, response).catch((error) => response.destroy(error))
  })

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const host = (request.headers.host ?? '').replace(/:\d+$/, '')
    const url = new URL(request.url!, 'http://outside')
    const [, service = '', path = '/'] = /^\/([a-z]+)(\/.*)?$/.exec(url.pathname) ?? []
    const isPage = host !== '127.0.0.1'
    const body = await textOfBody(request)
    const now: AskedOutside = {
      who: isPage ? host : service,
      method: request.method!,
      path: isPage ? url.pathname : path,
      query: Object.fromEntries(url.searchParams),
      body: readBody(body, request.headers['content-type']),
      text: body,
      headers: request.headers,
    }
    asked.push(now)
    if (isPage && !said.has(host)) {
      const page = pages.get(host + url.pathname + url.search) ?? { status: 404, text: '<h1>404 Not Found</h1>' }
      return perform(response, typeof page === 'string' ? { text: page } : page, 'text/html; charset=utf-8')
    }
    const own = said.get(now.who) ?? recorded[now.who as OutsideName] ?? { status: 404 }
    const chosen = typeof own === 'function' ? own(now) : own
    if (isBehaviour(chosen)) return perform(response, chosen, 'application/json')
    const text = typeof chosen === 'string' ? chosen : JSON.stringify(chosen)
    return perform(response, { text }, 'application/json')
  }

  // Whatever is said over a socket comes back.
  const endSockets = echoSockets(server, (host, method, text) =>
    asked.push({ who: host, method, path: text, query: {}, body: {}, text, headers: {} }),
  )
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const { port } = server.address() as AddressInfo
  const preload = new URL('./outside-names.mjs', import.meta.url).href
  const also = (...names: string[]) => {
    const settings = names.flatMap((name) => [
      [`${name.toUpperCase()}_URL`, `http://127.0.0.1:${port}/${name}`],
      ...(outsideServices[name as OutsideName].needsKey ? [[`${name.toUpperCase()}_KEY`, 'key-of-the-tests']] : []),
    ])
    return Object.fromEntries(settings)
  }
  const byDefault = Object.entries(outsideServices).filter(([, { url, needsKey }]) => url && !needsKey)
  return {
    settings: {
      ...also(...byDefault.map(([name]) => name)),
      NODE_OPTIONS: `--import ${preload}`,
      OUTSIDE_PORT: String(port),
    },
    also,
    asked,
    says(service, answer) {
      if (answer === undefined) said.delete(service)
      else said.set(service, answer)
    },
    page(address, answer) {
      const { host, pathname, search } = new URL(address)
      pages.set(host + pathname + search, answer)
    },
    close: () =>
      new Promise((closed) => {
        server.close(() => closed())
        server.closeAllConnections()
        endSockets()
      }),
  }
}

function readBody(body: string, type = ''): Record<string, unknown> {
  if (type.includes('x-www-form-urlencoded')) return Object.fromEntries(new URLSearchParams(body))
  return body.startsWith('{') ? JSON.parse(body) : {}
}

/** For a test whose server runs in its own process. Gone with the test. */
export async function outsideWorld(): Promise<OutsideWorld> {
  const world = await startOutsideWorld()
  const comeBack = leadOutside(Number(world.settings.OUTSIDE_PORT))
  onTestFinished(async () => {
    comeBack()
    await world.close()
  })
  return world
}

const much = 'All work and no play. '.repeat(3000)

async function perform(response: ServerResponse, behaviour: Behaviour, type: string): Promise<void> {
  const { status = 200, headers, text = '', bytes, behaves, after = 0 } = behaviour
  if (behaves === 'silent') return
  if (after) await new Promise((over) => setTimeout(over, after))
  response.writeHead(status, {
    'Content-Type': type,
    ...(behaves === 'bomb' && { 'Content-Encoding': 'gzip' }),
    ...headers,
  })
  if (behaves === 'endless') {
    const more = () => {
      while (!response.destroyed && response.write(much));
    }
    response.on('drain', more)
    return more()
  }
  if (behaves === 'breaks') {
    response.write(text.slice(0, text.length / 2) || ' ', () => response.destroy())
    return
  }
  response.end(behaves === 'bomb' ? gzipSync(Buffer.alloc(60_000_000, 32)) : (bytes ?? text))
}
