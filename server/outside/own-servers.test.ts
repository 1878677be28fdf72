/*
 * Runs `askOwnServer` against real servers on this machine, so that redirects and streams go
 * through the true `fetch`. Handlers note what reaches them, and the tests compare that record
 * with the answer the caller gets.
 */
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { askOwnServer } from './own-servers'

async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer)
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('it leads to other places of its own, with what was asked, and to no other server', async () => {
  const heard: string[] = []
  const router = await serve(({ url = '' }, answer) => {
    heard.push(`router ${url}`)
    answer.end('secret')
  })
  const own = await serve((asked, answer) => {
    heard.push(`${asked.method} ${asked.url} ${asked.headers.authorization}`)
    // `/old` stays on the host and is followed. `/away` has another port, so its 307 comes back
    // unfollowed. `/round` leads to itself: one request and three followed redirects make the four
    // entries below.
    const place = { '/away': `${router}/reboot`, '/old': '/new', '/round': '/round' }[asked.url!]
    if (place) answer.writeHead(307, { Location: place }).end()
    else answer.end('Hi')
  })
  const ask = (path: string) =>
    askOwnServer(own + path, { method: 'POST', body: '{}', headers: { Authorization: 'Bearer k' } })
  expect(await (await ask('/old')).text()).toBe('Hi')
  expect([(await ask('/away')).status, (await ask('/round')).status]).toEqual([307, 307])
  expect(heard).toEqual([
    'POST /old Bearer k',
    'POST /new Bearer k',
    'POST /away Bearer k',
    ...Array<string>(4).fill('POST /round Bearer k'),
  ])
})

test('an answer that never ends is broken off', async () => {
  const piece = ' '.repeat(1_000_000)
  const url = await serve((_, answer) => {
    // The next piece waits until the last is written out, and a connection that was broken off
    // ends the chain. The limit of 64,000,000 bytes is passed with the 65th piece.
    const more = () => answer.destroyed || answer.write(piece, () => more())
    more()
  })
  const answer = await askOwnServer(url, {})
  await expect(answer.text()).rejects.toThrow('An answer has no end.')
})
