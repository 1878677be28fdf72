import { hostsForPage } from '#rules/safety/hosts-for-page'
import { type Reach, readReach } from '#rules/safety/reach'

const isHost = (name: string) => /^(?:\*\.)?[a-z\d.-]+$/i.test(name)

interface Rules {
  policy: string
  bounds?: {
    /** For browsers that know such a list. In the others the page stands in a frame, and has another policy there. */
    connections: string
    within: string
    /** These are opened from there without a question. */
    open: Reach
  }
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
  const rules = (hosts: readonly string[]) =>
    `; default-src 'unsafe-inline' 'unsafe-eval' data: blob: ${hosts.join(' ')}; form-action 'self'; base-uri 'none'`
  const named = hosts.filter((host) => !usual.includes(host))
  // What is loaded is one thing. By a link, a window or a call, a page could say as much, and few browsers know how to bar these.
  const parts = hosts.filter((host) => !host.startsWith('*'))
  const places = parts.map((host) => (hosts.includes(`*.${host}`) ? `{*.}?${host}` : host))
  const patterns = [...places.map((place) => `${place}:*`), ...own].map((place) => `http{s}?://${place}`)
  return {
    policy: rules(hosts.map((host) => `${host}:*`)),
    bounds: {
      connections: `(${[...patterns, ...reach.addresses.flatMap(exactly)].map((pattern) => `"${pattern}"`).join(' ')})`,
      within: `${rules([...hosts.map(asHttp), ...named.map((host) => `ws://${host}:*`)])}; frame-src ${[...named, ...ofVideos].map(asHttp).join(' ')}`,
      open: { hosts, addresses: reach.addresses },
    },
  }
}

const usual = hostsForPage([])
/** A frame out of "data:" or "blob:" could call somebody, and so these are few. */
const ofVideos = ['www.youtube-nocookie.com']
/** Safari takes a host without its scheme for none where a page has no origin. This one stands for "https" as well. */
const asHttp = (host: string) => `http://${host}:*`

/** As a pattern that fits this address alone, whatever signs of patterns it holds. */
function exactly(address: string): string[] {
  if (!URL.canParse(address)) return []
  const { origin, pathname, search } = new URL(address)
  const plain = `${pathname}${search || '?'}`.replace(/[\\*+?:(){}]/g, String.raw`\\$&`)
  return /^[\x21-\x7e]+$/.test(plain) && !plain.includes('"') ? [origin + plain] : []
}
