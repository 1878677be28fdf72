import { expect, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { outsideWorld } from '../../tests/support/outside-world'

const lakes = 'https://lakes.example/'

async function helpers(settings: Record<string, string> = {}) {
  const world = await outsideWorld()
  const app = localApp({ ...world.settings, ...settings })
  const ask = async (path: string, body: object) => (await app.ask(path, { body })).json()
  return { world, app, ask }
}

test('only the page is let in, and pages elsewhere learn what they may send', async () => {
  const { app } = await helpers({ APP_ORIGIN: 'https://vexora.example' })
  const asked = await app.request('http://localhost/api/check', { method: 'POST', body: '{}' })
  expect([asked.status, await asked.json()]).toEqual([403, { ok: false, error: 'forbidden' }])
  for (const [origin, allowed] of [
    ['https://vexora.example', 'https://vexora.example'],
    ['https://evil.example', null],
  ] as const) {
    const preflight = await app.request('http://localhost/api/check', {
      method: 'OPTIONS',
      headers: { Origin: origin },
    })
    expect(preflight.status).toBe(204)
    expect(preflight.headers.get('Access-Control-Allow-Origin')).toBe(allowed)
    expect(preflight.headers.get('Access-Control-Allow-Headers')).toBe('Content-Type, X-Vexora-Client')
  }
})

test('tells whether an address answers, on the site and on the relay', async () => {
  const { world, ask } = await helpers()
  world.page(lakes, `${'é'.repeat(249)}xé`)
  for (const path of ['/api/check', '/relay/check']) {
    expect(await ask(path, { url: 'https://ann:secret@lakes.example/#ice' })).toMatchObject({
      ...{ ok: true, url: lakes, status: 200, content_type: 'text/html; charset=utf-8', truncated: false },
      snippet: `${'é'.repeat(249)}x`,
      error: null,
    })
  }
  expect(await ask('/api/check', { url: lakes, method: 'head' })).toMatchObject({ ok: true, snippet: '' })
  expect(world.asked.at(-1)?.method).toBe('HEAD')
})

test.each([
  [{}, { ok: false, status: 0, ms: 0, content_type: '', snippet: '', error: 'missing url' }],
  [{ url: 'lakes' }, { ok: false, status: 0, ms: 0, error: 'invalid url' }],
  [{ url: 'ftp://lakes.example/' }, { ok: false, error: 'only http/https allowed' }],
  [{ url: 'http://gone.example/' }, { ok: false, status: 0, error: 'dns resolution failed' }],
  [{ url: 'http://localhost./' }, { ok: false, ms: 0, error: 'blocked: private or reserved address' }],
  [{ url: 'http://half-at-home.example/' }, { ok: false, error: 'blocked: private or reserved address' }],
  [{ url: 'http://lakes.example/none' }, { ok: false, status: 404, snippet: '', error: 'upstream status 404' }],
])('a check of %j fails plainly', async (asked, answer) => {
  const { ask } = await helpers()
  expect(await ask('/api/check', asked)).toMatchObject(answer)
})

test.each([
  ['{"ice":true}', { ok: true, json: { ice: true }, error: null }],
  [`["${'x'.repeat(80_000)}"]`, { ok: true, json: null, error: 'JSON too large to return whole - snippet only' }],
  [`["${'x'.repeat(300_000)}"]`, { ok: false, error: 'response is JSON but exceeds the 200 KB fetch cap (truncated)' }],
  ['<p>Ice</p>', { ok: false, status: 200, snippet: '<p>Ice</p>', error: 'response is not JSON' }],
])('as JSON, a body that begins %.12s', async (text, answer) => {
  const { world, ask } = await helpers()
  world.page(lakes, text)
  expect(await ask('/api/fetch_json', { url: lakes })).toMatchObject(answer)
})

test('reads a page itself, as text in plain signs', async () => {
  const { world, ask } = await helpers()
  world.page(
    lakes,
    `<title>Lakes</title><nav>Menu</nav><article><h1>Caf&eacute;</h1> It&#8217;s &lt;b&gt; ${'long '.repeat(9000)}</article>`,
  )
  const page = await ask('/api/fetch_text', { url: lakes })
  expect(page).toMatchObject({ ok: true, url: lakes, title: 'Lakes', via: 'direct', truncated: false })
  expect(page.text).toMatch(/^## Café\s+It’s <b> long/)
  expect(page.text.length).toBe(15_000 - 3)
  expect((await ask('/api/fetch_text', { url: lakes, whole: true })).text.length).toBeGreaterThan(40_000)
  world.page('https://lakes.example/a.pdf', { headers: { 'Content-Type': 'application/pdf' }, text: '%PDF-1.7 …' })
  expect(await ask('/api/fetch_text', { url: 'https://lakes.example/a.pdf' })).toMatchObject({ ok: false, status: 200 })
})

test('through a service that reads pages, if one is named, and never for a private address', async () => {
  const world = await outsideWorld()
  const { ask } = localApp({ ...world.settings, READER_URL: `${world.also('reader').READER_URL}/` })
  const read = async (body: object) => (await ask('/api/fetch_text', { body })).json()
  world.says('reader', ({ path }) => ({ text: `# Read ${path}` }))
  expect(await read({ url: 'https://lakes.example/a?b' })).toMatchObject({
    ...{ ok: true, via: 'reader', text: '# Read /https://lakes.example/a' },
  })
  expect(world.asked.at(-1)?.query).toEqual({ b: '' })
  const asked = world.asked.length
  expect(await read({ url: 'http://at-home.example/' })).toMatchObject({ ok: false, status: 0 })
  expect(world.asked).toHaveLength(asked)
  world.page(lakes, '<p>Ice</p>')
  expect(await read({ url: lakes, direct: true })).toMatchObject({ via: 'direct', text: 'Ice' })
})
