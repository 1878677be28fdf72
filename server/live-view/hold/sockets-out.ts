import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { type Way, wayOut } from '../../outside/way-out'

/**
 * The way out that sockets have for themselves. Nobody can hold one from outside, so its page asks before it opens one. A page that knows how
 * may pass by that, or a worker be quicker, and then finds this way closed.
 */
export interface SocketsOut {
  port: number
  /** One that is opened to this address was let out. It counts for `whose` as long as it is open. */
  expect(address: string, whose?: { sockets: number }): void
  /** Whether anybody is to be held at all. Whoever has passed by meanwhile is cut off. */
  hold(isHeld: boolean): void
  close(): void
}

const mostConnections = 300
/** In milliseconds. The browser opens several to one site only one after another. */
const patience = 60_000

export async function openSocketsOut(way: Way): Promise<SocketsOut> {
  let expected: { place: string; until: number; whose: { sockets: number } | undefined }[] = []
  const strangers = new Set<Duplex>()
  let isHeld = false
  const server = wayOut({
    ...way,
    connections: mostConnections,
    mayGo(host, port, inner) {
      const known = expected.find(({ place, until }) => place === `${host}:${port}` && until > Date.now())
      expected = expected.filter((one) => one !== known && one.until > Date.now())
      if (known?.whose) count(known.whose, inner)
      if (known || isHeld) return known !== undefined
      strangers.add(inner)
      inner.on('close', () => strangers.delete(inner))
      return true
    },
  })
  await new Promise<void>((ready, fail) => server.on('error', fail).listen(0, '127.0.0.1', ready))
  return {
    port: (server.address() as AddressInfo).port,
    expect(address, whose) {
      const { protocol, hostname, port } = new URL(address)
      const place = `${hostname.replace(/^\[|\]$/g, '')}:${port || (/^(?:https|wss):/.test(protocol) ? 443 : 80)}`
      expected.push({ place, until: Date.now() + patience, whose })
    },
    hold(now) {
      if (now && !isHeld) for (const inner of strangers) inner.destroy()
      isHeld = now
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

function count(whose: { sockets: number }, inner: Duplex): void {
  whose.sockets += 1
  inner.once('close', () => {
    whose.sockets -= 1
  })
}
