import dns, { type LookupAddress } from 'node:dns'
import { createServer, type IncomingMessage, request, type Server, type ServerResponse } from 'node:http'
import { BlockList, connect, isIPv6, type Socket } from 'node:net'
import { networkInterfaces } from 'node:os'
import { type Duplex, pipeline } from 'node:stream'
import { isPrivateHost } from '#rules/pages/addresses'

/** Tests give a public address to a server of their own. */
export interface Outside {
  /** All addresses of a name. */
  find(host: string): Promise<string[]>
  connect(address: string, port: number): Socket
}

const usual: Outside = {
  find: (host) =>
    new Promise((found, fail) => {
      const tell = (error: Error | null, all: LookupAddress[]) =>
        error ? fail(error) : found(all.map(({ address }) => address))
      dns.lookup(host, { all: true }, tell)
    }),
  connect: (address, port) => connect(port, address),
}

export interface Way {
  /** Who goes this way, as the first word of a refusal. */
  who: string
  /** Our own servers by their names. */
  closedHosts: readonly string[]
  outside?: Outside
  /** Is told of each way that was found. */
  passes?(): void
  /** Of what isn't asked for as a page is: false where nothing may go there. */
  mayGo?(host: string, port: number, inner: Duplex): boolean
}

const patience = 15_000
/** Nobody sends mail from here. */
const closedPorts = [25, 465, 587]

/**
 * The only way out for programs and pages that others have written: a proxy, for the caller to let listen. This machine,
 * its neighbours and our own servers are reached under no name, since what is connected to is the very address that was
 * checked.
 */
export function wayOut({ connections, ...way }: Way & { connections: number }): Server {
  const { outside = usual } = way
  const server = createServer((asked, answer) => void pass(asked, answer).catch(() => refuse(answer, 502, noAnswer)))
  server.maxConnections = connections
  server.on('clientError', (_, socket) => socket.destroy())
  server.on('connect', (asked: IncomingMessage, inner: Duplex, head: Buffer) => {
    void tunnel(asked, inner, head).catch(() => inner.destroy())
  })

  /** For http. A program sends the whole address, and we the rest of it. */
  async function pass(asked: IncomingMessage, answer: ServerResponse): Promise<void> {
    const url = URL.canParse(asked.url ?? '') ? new URL(asked.url!) : null
    if (url?.protocol !== 'http:') return refuse(answer, 400, 'This is a proxy for http and https.')
    const port = Number(url.port) || 80
    const found = await wayTo(url.hostname, port, way)
    if ('refusal' in found) return refuse(answer, 403, found.refusal)
    const headers = Object.entries(asked.headers).filter(([name]) => !name.startsWith('proxy-'))
    const onwards = request({
      createConnection: () => outside.connect(found.address, port),
      method: asked.method,
      path: url.pathname + url.search,
      headers: { ...Object.fromEntries(headers), connection: 'close' },
    })
    answer.on('close', () => onwards.destroy())
    const response = await new Promise<IncomingMessage>((come, fail) => {
      onwards.on('response', come).on('error', fail).on('close', fail)
      asked.pipe(onwards)
    })
    // A site may send a status that there isn't, which throws here.
    answer.writeHead(response.statusCode ?? 502, response.headers)
    pipeline(response, answer, () => undefined)
  }

  /** For everything else: what goes through is encrypted, and none of our business. */
  async function tunnel(asked: IncomingMessage, inner: Duplex, head: Buffer): Promise<void> {
    inner.on('error', () => inner.destroy())
    const [, host = '', port = ''] = /^\[?([^\]]+?)\]?:(\d{1,5})$/.exec(asked.url ?? '') ?? []
    if (way.mayGo?.(host, Number(port), inner) === false) return void inner.end('HTTP/1.1 403 Not asked for\r\n\r\n')
    const found = await wayTo(host, Number(port), way)
    if ('refusal' in found) return void inner.end(`HTTP/1.1 403 ${found.refusal}\r\n\r\n`)
    const outer = outside.connect(found.address, Number(port))
    const time = setTimeout(() => outer.destroy(), patience)
    let isThrough = false
    outer.on('error', () => isThrough || inner.end('HTTP/1.1 502 No answer\r\n\r\n')).on('close', () => inner.destroy())
    inner.on('close', () => outer.destroy())
    outer.on('connect', () => {
      clearTimeout(time)
      isThrough = true
      inner.write('HTTP/1.1 200 Connected\r\n\r\n')
      if (head.length > 0) outer.write(head)
      inner.pipe(outer).pipe(inner)
    })
  }

  return server
}

/** The address behind a name, if it is one that may be gone to; else a sentence that says why not. */
export async function wayTo(
  host: string,
  port: number,
  { who, closedHosts, outside = usual, passes }: Way,
): Promise<{ address: string } | { refusal: string }> {
  const name = host
    .toLowerCase()
    .replace(/^\[(.*)\]$/, '$1')
    .replace(/\.$/, '')
  const shown = name.replace(/[^\w.:-]/g, '')
  const refusal = `${who} reach public addresses only, and ${shown || 'this'} is none`
  if (!name || isPrivateHost(name) || closedHosts.includes(name) || closedPorts.includes(port)) return { refusal }
  const found = await outside.find(name).catch(() => [])
  if (found.length === 0) return { refusal: `There is no ${shown}` }
  if (found.some((address) => isPrivateHost(address) || isOurs(address))) return { refusal }
  passes?.()
  // Many machines have no way to IPv6.
  return { address: found.find((address) => !address.includes(':')) ?? found[0]! }
}

export const noAnswer = 'That server did not answer.'
/** Tells a refusal of ours from the answer of a site. */
export const closedWay = 'x-way-closed'

export function refuse(answer: ServerResponse, status: number, why: string): void {
  if (answer.headersSent) return void answer.destroy()
  answer.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8', [closedWay]: 'yes' }).end(`${why}\n`)
}

/** A machine may have a public address, and the relay behind it. One address can be written in many ways. */
function isOurs(address: string): boolean {
  const own = new BlockList()
  for (const found of Object.values(networkInterfaces()))
    for (const { address, family } of found ?? []) own.addAddress(address, family === 'IPv6' ? 'ipv6' : 'ipv4')
  return own.check(address, isIPv6(address) ? 'ipv6' : 'ipv4')
}
