import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'

const page = `<!doctype html><html><head><script>start()</script><script type="module" src="/built/main.js"></script></head></html>`

function built(): string {
  const home = mkdtempSync(join(tmpdir(), 'vexora-page-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  const folder = join(home, 'page')
  mkdirSync(join(folder, 'built'), { recursive: true })
  writeFileSync(join(folder, 'index.html'), page)
  writeFileSync(join(folder, 'built/main.js'), 'main()')
  writeFileSync(join(folder, 'built/main.js.br'), 'packed')
  writeFileSync(join(folder, 'manifest.json'), '{}')
  writeFileSync(join(home, 'secret.txt'), 'secret')
  return folder
}

test('the settings, nodes and version that the page reads', async () => {
  const read = async (settings: Record<string, string>, path: string) => (await localApp(settings).request(path)).json()
  expect(await read({}, '/vexora-settings.json')).toMatchObject({ relay: '/relay', liveView: '/live-view', origin: '' })
  const elsewhere = {
    RELAY_URL: 'https://relay.example/',
    APP_ORIGIN: 'https://vexora.example/x',
    CURIOUS_URL: 'https://curious.example',
  }
  expect(await read(elsewhere, '/vexora-settings.json')).toMatchObject({
    relay: 'https://relay.example',
    origin: 'https://vexora.example',
    services: { curious: 'https://curious.example' },
  })
  // A server on its own keeps the backup itself.
  const alone = { nodes: ['http://localhost/relay'], exec: false, historySync: true }
  expect(await read({}, '/vexora-nodes.json')).toEqual(alone)
  expect(await read({ NODES_HISTORY: 'off' }, '/vexora-nodes.json')).toMatchObject({ nodes: [], historySync: false })
  const nodes = { NODES: 'https://a.example/, https://b.example', NODES_HISTORY: 'yes' }
  expect(await read(nodes, '/vexora-nodes.json')).toEqual({
    nodes: ['https://a.example', 'https://b.example'],
    exec: false,
    historySync: true,
  })
  expect((await read({}, '/vexora-version.json')).webVersion).toBeGreaterThan(0)
})

test.each([
  ['a proxy that sends a name of its own', 'https://vexora.example', {}, 'https://vexora.example'],
  ['a page that says where it is', 'https://vexora.example', { Referer: 'http://localhost/?a' }, 'http://localhost'],
  ['a proxy that encrypts', '', { Referer: 'https://localhost/' }, 'https://localhost'],
  ["somebody else's page", '', { Referer: 'https://evil.example/' }, 'http://localhost'],
])('the backup is kept where the page can reach it: %s', async (_, APP_ORIGIN, headers, origin) => {
  const nodes = await (await localApp({ APP_ORIGIN }).request('/vexora-nodes.json', { headers })).json()
  expect(nodes.nodes).toEqual([`${origin}/relay`])
})

test('the policy lets run what the build has written and nothing else', async () => {
  const response = await localApp({ RELAY_URL: 'https://relay.example/path' }, built()).request('/')
  const policy = response.headers.get('Content-Security-Policy') ?? ''
  // The hash of "start()", worked out apart from this code.
  expect(policy).toContain(`script-src 'self' 'sha256-DIm7WJS6ZKDYe5qFLPy+h4JFI9Bol5QmYC57mt3Fb00=';`)
  expect(policy).toMatch(/connect-src [^;]*https:\/\/relay\.example(;| )/)
  expect(policy).toContain("object-src 'none'")
  expect(response.headers.get('X-DNS-Prefetch-Control')).toBe('off')
  // An address that a picture has is a message to whoever is asked for it.
  expect(policy).toMatch(/img-src 'self' data: blob: https:\/\/relay\.example;/)
  expect(policy).not.toMatch(/ https:[ ;]/)
})

test('a page is checked for news, a hashed file lasts, and both come packed', async () => {
  const { request } = localApp({}, built())
  const first = await request('/', { headers: { 'Accept-Encoding': 'gzip, br' } })
  expect(brotliDecompressSync(Buffer.from(await first.arrayBuffer())).toString()).toBe(page)
  expect(first.headers.get('Cache-Control')).toBe('no-cache')
  const headers = { 'Accept-Encoding': 'gzip, br', 'If-None-Match': first.headers.get('ETag')! }
  expect((await request('/', { headers })).status).toBe(304)

  const script = await request('/built/main.js', { headers: { 'Accept-Encoding': 'br' } })
  expect(await script.text()).toBe('packed')
  expect(Object.fromEntries(script.headers)).toMatchObject({
    'content-encoding': 'br',
    'content-type': 'text/javascript; charset=utf-8',
    'cache-control': 'public, max-age=31536000, immutable',
  })
  const plain = await request('/built/main.js', { headers: { 'Accept-Encoding': 'br;q=0' } })
  expect(await plain.text()).toBe('main()')
  expect((await request('/manifest.json')).headers.get('Cache-Control')).toBe('no-cache')
})

test('whoever shares the page shares the public address and its picture', async () => {
  const folder = built()
  writeFileSync(join(folder, 'index.html'), '<meta property="og:image" content="/assets/og.png" />')
  const read = async (settings: Record<string, string>) => (await localApp(settings, folder).request('/')).text()
  expect(await read({ APP_ORIGIN: 'https://vexora.example' })).toContain('"https://vexora.example/assets/og.png"')
  expect(await read({})).toContain('"/assets/og.png"')
})

test('sign-in ends on the same page, which begins from the root', async () => {
  const response = await localApp({}, built()).request('/mobile-auth/callback?state=1')
  expect(await response.text()).toBe(page.replace('<head>', '<head><base href="/">'))
})

test('a page that was open during an update still gets the parts of its own build, and no old page', async () => {
  const former = built()
  writeFileSync(join(former, 'built/settings-1.js'), 'former settings')
  writeFileSync(join(former, 'built/main.js'), 'former main')
  writeFileSync(join(former, 'old.json'), '{}')
  const { request } = localApp({}, built(), [former])
  expect(await (await request('/built/settings-1.js')).text()).toBe('former settings')
  expect(await (await request('/built/main.js')).text()).toBe('main()')
  expect((await request('/old.json')).status).toBe(404)
})

test.each(['/../secret.txt', '/%2e%2e/secret.txt', '/built/..%2f..%2fsecret.txt', '/built', '/nothing'])(
  '%s is not served',
  async (path) => {
    expect((await localApp({}, built()).request(path)).status).toBe(404)
  },
)
