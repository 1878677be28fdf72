import { type RequestOptions, request } from 'node:http'
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { wayOut, wayTo } from './way-out'

const ownAddress = '93.184.215.200'

vi.mock('node:os', async (original) => ({
  ...(await original<typeof import('node:os')>()),
  networkInterfaces: () => ({
    eth0: [
      { address: ownAddress, family: 'IPv4' },
      { address: '2a00:1450::5', family: 'IPv6' },
    ],
  }),
}))

/** A site that answers with whatever its test has put here. */
let answer = (_: Socket): void => undefined
const site = createServer((socket) => {
  socket.on('error', () => undefined).once('data', () => answer(socket))
})
const outside = {
  find: async (host: string) => [host === 'site.example' ? '93.184.215.14' : host],
  // A port that there isn't throws here as it does outside.
  connect: (_: string, port: number) =>
    connect(port > 65_535 ? port : (site.address() as AddressInfo).port, '127.0.0.1'),
}
const way = { who: 'Pages', closedHosts: [], outside }
const proxy = wayOut({ ...way, connections: 10 })
const listen = (server: Server) => new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))

beforeAll(async () => {
  await Promise.all([listen(site), listen(proxy)])
})
afterAll(() => {
  proxy.closeAllConnections()
  proxy.close()
  site.close()
})

/** The status and the text, or that the answer broke off. */
function ask(options: RequestOptions): Promise<string> {
  const { port } = proxy.address() as AddressInfo
  return new Promise((done) => {
    const asked = request({ host: '127.0.0.1', port, agent: false, ...options })
    asked.on('error', () => done('broken off'))
    asked.on('connect', (response) => done(String(response.statusCode)))
    asked.on('response', (response) => {
      let text = ''
      response
        .on('data', (part) => (text += part))
        .on('error', () => done('broken off'))
        .on('end', () => done(`${response.statusCode} ${text}`))
    })
    asked.end()
  })
}
const get = () => ask({ path: 'http://site.example/' })

test('a site that answers nonsense, or stops in the middle, harms nobody else', async () => {
  answer = (socket) => socket.end('HTTP/1.1 000 What\r\nContent-Length: 0\r\n\r\n')
  expect(await get()).toBe('502 That server did not answer.\n')
  answer = (socket) => socket.end('HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf')
  expect(await get()).toBe('broken off')
  expect(await ask({ method: 'CONNECT', path: 'site.example:99999' })).toBe('broken off')
  answer = (socket) => socket.end('HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nfine')
  expect(await get()).toBe('200 fine')
})

test('this machine is closed under every spelling of its public addresses', async () => {
  for (const address of [ownAddress, `::ffff:${ownAddress}`, '2a00:1450::5', '2a00:1450:0:0::5']) {
    expect(await wayTo(address, 80, way)).toEqual({ refusal: expect.stringContaining('public addresses only') })
  }
  expect(await wayTo('site.example', 80, way)).toEqual({ address: '93.184.215.14' })
})
