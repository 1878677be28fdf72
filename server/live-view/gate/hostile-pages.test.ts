import { writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import type { PageSnapshot } from '#rules/wire/live-view-routes'
import { type BrowserApp, startBrowserApp } from '../../../tests/support/browser-app'
import { reachedInside } from '../../../tests/support/outside-names.mjs'
import type { Behaviour } from '../../../tests/support/outside-world'

/** Stands for all that listens on this machine: the relay, the app, a model, a printer. */
let inside: string
const reached: string[] = []
const server = createServer((request, response) => {
  reached.push(request.url!)
  response.setHeader('Access-Control-Allow-Origin', '*').end('<h1>only for the owner</h1>')
}).on('upgrade', (request, socket) => {
  reached.push(request.url!)
  socket.destroy()
})

let app: BrowserApp
let file: string

beforeAll(async () => {
  await new Promise<void>((ready) => server.listen(0, ready))
  inside = String((server.address() as AddressInfo).port)
  app = await startBrowserApp(inject('shell'))
  file = join(app.dataDir, 'diary.txt')
  writeFileSync(file, 'only for the owner')
})
afterAll(async () => {
  await app.end()
  server.close()
})

test.each([
  'http://127.0.0.1:PORT/',
  'http://localhost:PORT/',
  'http://[::1]:PORT/',
  'http://0x7f.1:PORT/',
  'http://2130706433:PORT/',
  'http://0.0.0.0:PORT/',
  'http://127.0.0.1.:PORT/',
  'http://at-home.example:PORT/',
  'http://half-at-home.example:PORT/',
  'http://169.254.169.254/latest/meta-data/',
  'http://user:password@127.0.0.1:PORT/',
  'localhost:PORT',
  'FILE',
  'view-source:http://127.0.0.1:PORT/',
  'chrome://version',
  'javascript:fetch("http://127.0.0.1:PORT/")',
  'data:text/html,<script/src=http://127.0.0.1:PORT/>',
])('%s is not opened', async (address) => {
  const url = address.replace('PORT', inside).replace('FILE', `file://${file}`)
  expect(await (await app.ask('/session', { url })).json()).toMatchObject({ ok: false, code: 'ADDRESS' })
  expect(reached).toEqual([])
})

const read = async (session: string) =>
  (await app.act<{ snapshot: PageSnapshot }>(session, 'snapshot')).snapshot.text.replace('Bad', '')

const hosts = ['127.0.0.1', 'localhost', '[::1]', 'at-home.example', 'turning.example']

test('no page leads on to this machine or its neighbours', async () => {
  const ways: Record<string, (to: string) => Behaviour | string> = {
    redirect: (to) => ({ status: 302, headers: { Location: to } }),
    refresh: (to) => `<meta http-equiv=refresh content="0;url=${to}">`,
    script: (to) => `<script>location = '${to}'</script>`,
    form: (to) => `<form method=post action="${to}"></form><script>document.forms[0].submit()</script>`,
  }
  const paths = Object.entries(ways).map(async ([way, page], place) => {
    const address = `http://bad.example/${way}`
    app.world.page(address, page(`http://${hosts[place]}:${inside}/${way}`))
    const { ok, sessionId, error } = await (await app.ask('/session', { url: address })).json()
    if (!ok) return expect(error).toMatch(/^bad\.example leads to 127\.0\.0\.1/)
    await app.act(sessionId, 'waitready', { timeoutMs: 1000 })
    expect(await read(sessionId)).not.toContain('only for the owner')
  })
  await Promise.all(paths)
  expect([...reached, ...reachedInside]).toEqual([])
})

test('nothing in a page reaches this machine or its neighbours', async () => {
  const parts = hosts.map((host) => {
    const to = `http://${host}:${inside}`
    return `<iframe src="${to}/frame"></iframe><img src="${to}/picture"><link rel=stylesheet href="${to}/style">
      <link rel=preconnect href="${to}"><link rel=prefetch href="${to}/prefetch">
      <script>
        fetch('${to}/fetch', { mode: 'no-cors' }).catch(() => {})
        navigator.sendBeacon('${to}/beacon', 'x')
        new WebSocket('${to.replace('http', 'ws')}/socket')
        new EventSource('${to}/events')
        new Worker(URL.createObjectURL(new Blob(["fetch('${to}/worker', { mode: 'no-cors' })"])))
      </script>`
  })
  app.world.page('http://bad.example/parts', parts.join('\n'))
  const { sessionId } = await app.open('http://bad.example/parts')
  await app.act(sessionId, 'waitready', { timeoutMs: 2500 })
  expect(await read(sessionId)).not.toContain('only for the owner')
  expect([...reached, ...reachedInside]).toEqual([])
})

test('code in a page gets neither at files nor at the browser itself', async () => {
  app.world.page('http://bad.example/', '<h1>Bad</h1>')
  const { sessionId } = await app.open('http://bad.example/')
  const empty = await app.open('')
  for (const session of [sessionId, empty.sessionId]) {
    for (const address of [`file://${file}`, 'chrome://settings', 'view-source:http://bad.example/']) {
      const frame = `document.body.insertAdjacentHTML('beforeend', '<iframe src="${address}"></iframe>')`
      await app.ask('/act', {
        sessionId: session,
        action: 'runcode',
        code: `${frame}; open('${address}'); location = '${address}'`,
      })
    }
    expect(await read(session)).toBe('')
  }
  // What these say no gate could hold.
  const code = `const frame = document.createElement('iframe')
    document.body.append(frame)
    const names = ['RTCPeerConnection', 'webkitRTCPeerConnection', 'PaymentRequest', 'WebTransport', 'WebSocketStream']
    return names.filter((name) => name in globalThis || name in frame.contentWindow)`
  expect(await app.act(sessionId, 'runcode', { code })).toMatchObject({ result: '[]' })
})
