import dns from 'node:dns'
import http from 'node:http'
import https from 'node:https'
import net from 'node:net'

/**
 * Gives the sites of the tests public names and addresses, and leads whoever connects to them to the one server that
 * plays them all. What checks names and addresses sees nothing of it. Nothing else than this machine is ever reached.
 *
 * The server of a journey loads this file before its own, with the port in `OUTSIDE_PORT`.
 */
const publicAddress = '93.184.215.14'

/** Every other name is public, also those of real services, but for names that can't exist. */
const neverThere = /^[^.]*$|\.(invalid|test|local)$/
const addresses = {
  'at-home.example': () => ['192.168.1.20'],
  'half-at-home.example': () => [publicAddress, '10.0.0.7'],
  'gone.example': () => [],
  // Public for whoever checks it, and this very machine for whoever asks again.
  'turning.example': (time) => [time === 1 ? publicAddress : '127.0.0.1'],
}

/** Private addresses that somebody has tried to connect to, with the names that led there. */
export const reachedInside = []

export function leadOutside(port) {
  const real = { lookup: dns.lookup, connect: net.Socket.prototype.connect, request: https.request }
  const asked = new Map()

  dns.lookup = (host, options, done = options) => {
    const name = host.toLowerCase().replace(/\.$/, '')
    if (name === 'localhost' || net.isIP(name)) return real.lookup(host, options, done)
    const time = (asked.get(name) ?? 0) + 1
    asked.set(name, time)
    const found = neverThere.test(name) ? [] : (addresses[name]?.(time) ?? [publicAddress])
    if (found.length === 0) return done(Object.assign(new Error(`ENOTFOUND ${host}`), { code: 'ENOTFOUND' }))
    if (options.all)
      return done(
        null,
        found.map((address) => ({ address, family: 4 })),
      )
    done(null, found[0], 4)
  }

  // Every site answers without encryption here, and under one port.
  https.request = (url, ...rest) => http.request(String(url).replace(/^https:/, 'http:'), ...rest)

  net.Socket.prototype.connect = function (...given) {
    const options = Array.isArray(given[0]) ? given[0][0] : given[0]
    if (options && typeof options === 'object' && options.host) {
      const { host, lookup = dns.lookup } = options
      const isHere = host === 'localhost' || /^(127\.|::1$)/.test(host)
      if (!isHere) {
        options.port = port
        options.lookup = (name, wanted, done) =>
          lookup(name, wanted, (error, found, family) => {
            if (error) return done(error)
            const [first] = wanted.all ? found.map(({ address }) => address) : [found]
            if (first !== publicAddress) {
              reachedInside.push(`${name} at ${first}`)
              return done(new Error('Nobody may come here.'))
            }
            done(null, wanted.all ? [{ address: '127.0.0.1', family: 4 }] : '127.0.0.1', family)
          })
        // An address is looked up by nobody.
        if (net.isIP(host)) {
          if (host !== publicAddress) reachedInside.push(host)
          options.host = '127.0.0.1'
        }
      }
    }
    return real.connect.apply(this, given)
  }

  return () => {
    dns.lookup = real.lookup
    net.Socket.prototype.connect = real.connect
    https.request = real.request
  }
}

if (process.env.OUTSIDE_PORT) leadOutside(Number(process.env.OUTSIDE_PORT))
