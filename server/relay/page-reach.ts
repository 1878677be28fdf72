import { hostsForPage } from '#rules/safety/hosts-for-page'
import { type Reach, readReach } from '#rules/safety/reach'

const isHost = (name: string) => /^(?:\*\.)?[a-z\d.-]+$/i.test(name)

interface Rules {
  policy: string
  /** For browsers that know such a list. In the others the page stands in a frame, from which only these are opened without a question. */
  bounds?: { connections: string; open: Reach; frames: string }
}

/**
 * What a page may do that others may have had a say in, as its browser is told. Nothing for one that may go anywhere. `own` is
 * where it stands itself: anything else of this server might carry a message on.
 */
export function rulesOfReach(stored: string, own: readonly string[]): Rules {
  const reach: Reach | null = stored ? readReach(JSON.parse(stored)) : null
  if (!reach) return { policy: '' }
  const hosts = hostsForPage(reach.hosts).filter(isHost)
  // What the user has at home often answers at a port of its own.
  const sources = ["'unsafe-inline'", "'unsafe-eval'", 'data:', 'blob:', ...hosts.map((host) => `${host}:*`)]
  // What is loaded is one thing. By a link, a window or a call, a page could say as much, and few browsers know how to bar these.
  const parts = hosts.filter((host) => !host.startsWith('*'))
  const places = parts.map((host) => (hosts.includes(`*.${host}`) ? `{*.}?${host}` : host))
  const patterns = [...places.map((place) => `${place}:*`), ...own].map((place) => `http{s}?://${place}`)
  return {
    policy: `; default-src ${sources.join(' ')}; form-action 'self'; base-uri 'none'`,
    bounds: {
      connections: `(${[...patterns, ...reach.addresses.flatMap(exactly)].map((pattern) => `"${pattern}"`).join(' ')})`,
      open: { hosts, addresses: reach.addresses },
      // What the page writes into a frame itself could call somebody.
      frames: `; frame-src ${hosts.map((host) => `${host}:*`).join(' ')}`,
    },
  }
}

/** As a pattern that fits this address alone, whatever signs of patterns it holds. */
function exactly(address: string): string[] {
  if (!URL.canParse(address)) return []
  const { origin, pathname, search } = new URL(address)
  const plain = `${pathname}${search || '?'}`.replace(/[\\*+?:(){}]/g, String.raw`\\$&`)
  return /^[\x21-\x7e]+$/.test(plain) && !plain.includes('"') ? [origin + plain] : []
}
