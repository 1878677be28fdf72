import http, { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import https from 'node:https'
import type { LookupFunction, Socket } from 'node:net'
import { pipeline } from 'node:stream'
import { TLSSocket } from 'node:tls'
import { gatekeeper, type Passage } from '#rules/safety/gatekeeper'
import type { Reach } from '#rules/safety/reach'
import { type Authority, openAuthority } from './certificates'
import { noAnswer, refuse, type Way, wayTo } from './way-out'

/** One for all sandboxes of this server. */
let known: Authority | undefined
export const authority = (): Authority => (known ??= openAuthority())

/** What a program reads where it may not go. A model reads it too. */
const closed =
  'Not reached: in this chat, commands of the assistant go only to sites and pages that the user has named. The user can name this one, or run the command.'

/**
 * The way out for commands that a model gives once it has read the words of others. Each request is read, decided on, and
 * made anew: an encrypted connection could lead to another site than its name says, and carry anything there.
 */
export function narrowWay({ connections, reach, ...way }: Way & { connections: number; reach: () => Reach }): Server {
  const { passage, redirected } = gatekeeper(reach)
  /** Where a program believes to be connected to. */
  const places = new WeakMap<object, string>()

  async function pass(address: string, asked: IncomingMessage, answer: ServerResponse): Promise<void> {
    const url = URL.canParse(address) ? new URL(address) : null
    const isSecure = url?.protocol === 'https:'
    if (!url || !(isSecure || url.protocol === 'http:'))
      return refuse(answer, 400, 'This is a proxy for http and https.')
    const { method = 'GET' } = asked
    const how = passage(method, url)
    // Before the name is looked up, which whoever owns it would see.
    if (!how) return refuse(answer, 403, closed)
    const found = await wayTo(url.hostname, Number(url.port) || (isSecure ? 443 : 80), way)
    if ('refusal' in found) return refuse(answer, 403, found.refusal)
    const family = found.address.includes(':') ? 6 : 4
    const lookup: LookupFunction = (_, { all }, done) =>
      all ? done(null, [{ address: found.address, family }]) : done(null, found.address, family)
    const onwards = (isSecure ? https : http).request(url, {
      method,
      lookup,
      agent: false,
      headers: { ...headersFor(how, asked), host: url.host },
    })
    answer.on('close', () => onwards.destroy())
    const response = await new Promise<IncomingMessage>((come, fail) => {
      onwards.on('response', come).on('error', fail).on('close', fail)
      if (how === 'bare') onwards.end()
      else asked.pipe(onwards)
    })
    const { location } = response.headers
    if (location && URL.canParse(location, url)) redirected(url, new URL(location, url))
    answer.writeHead(response.statusCode ?? 502, response.headers)
    pipeline(response, answer, () => undefined)
  }

  const serve = (addressOf: (asked: IncomingMessage) => string) =>
    createServer((asked, answer) => {
      pass(addressOf(asked), asked, answer).catch(() => refuse(answer, 502, noAnswer))
    }).on('clientError', (_, socket) => socket.destroy())

  const inside = serve((asked) => `https://${places.get(asked.socket)}${asked.url}`)
  const proxy = serve((asked) => asked.url ?? '')
  proxy.maxConnections = connections
  proxy.on('connect', (asked: IncomingMessage, socket: Socket, head: Buffer) => {
    const place = asked.url ?? ''
    socket.on('error', () => socket.destroy())
    socket.write('HTTP/1.1 200 Connected\r\n\r\n')
    if (head.length > 0) socket.unshift(head)
    const name = place.replace(/:\d+$/, '').replace(/^\[(.*)\]$/, '$1')
    const opened = new TLSSocket(socket, { isServer: true, secureContext: authority().for(name) })
    opened.on('error', () => opened.destroy())
    places.set(opened, place)
    inside.emit('connection', opened)
  })
  return proxy
}

const signs = /^(?:authorization|cookie)$/
const ofConnection = /^(?:proxy-.*|host|connection|keep-alive|upgrade|te|trailer)$/

function headersFor(how: Passage, { headers }: IncomingMessage): Record<string, string | string[] | undefined> {
  if (how === 'bare') return { accept: '*/*', 'user-agent': 'Vexora' }
  const kept = Object.entries(headers).filter(
    ([name]) => !ofConnection.test(name) && !(how === 'unsigned' && signs.test(name)),
  )
  return { ...Object.fromEntries(kept), connection: 'close' }
}
