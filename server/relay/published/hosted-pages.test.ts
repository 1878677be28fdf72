/*
 * Runs the local app and checks hosted pages from outside, by status, headers and text. Most tests
 * publish a page as one device and then open it the way a certain browser would, since the answer
 * depends on the host name and on the `Sec-Fetch-*` and `User-Agent` headers. They cover who may
 * change a page, how much room a device has, which origin a page gets and whom it may speak with.
 */
import { expect, test } from 'vitest'
import { proofOfLink } from '#rules/wire/own-link'
import { deviceHeaders, localApp } from '../../../tests/support/local-app'
import { clientToken, openStore } from '../../store'

const page = { name: 'Garden', title: 'Garden', html: '<!doctype html><html><head><title>Garden</title></head></html>' }
const base = '/relay/api/hosted-builds'
const ann = deviceHeaders('ann')

test('a page has an address, and keeps it when another takes its place', async () => {
  const { ask, request } = localApp({ APP_ORIGIN: 'https://vexora.example' })
  const { ok, id, url } = await (await ask(base, { body: page, headers: ann })).json()
  // The address is made from the configured origin and the id.
  expect([ok, url]).toEqual([true, `https://vexora.example/relay/pages/${id}`])
  const next = { ...page, html: '<h1>Beans</h1>', pages: { 'about.html': '<h1>About</h1>' } }
  const changed = await ask(`${base}/${id}`, { method: 'PUT', body: next, headers: ann })
  expect(await changed.json()).toEqual({ ok: true, id, url })
  // This html has no head, so the script is put before everything else.
  expect(await (await request(`/relay/pages/${id}`)).text()).toMatch(/^<script>[\s\S]+<\/script><h1>Beans<\/h1>$/)
  expect(await (await request(`/relay/pages/${id}?page=about.html`)).text()).toMatch(/<h1>About<\/h1>$/)
  // Each plain object inherits a `constructor`, so a bare look-up by name would find something
  // that is no page. An unknown name gets the main page.
  expect(await (await request(`/relay/pages/${id}?page=constructor`)).text()).toMatch(/<h1>Beans<\/h1>$/)
  expect((await ask(`${base}/${id}/rename`, { body: { name: 'Beans' }, headers: ann })).status).toBe(200)
  expect((await ask(`${base}/${id}`, { method: 'DELETE', headers: ann })).status).toBe(200)
  expect((await request(`/relay/pages/${id}`)).status).toBe(404)
})

test('what runs in a page has an origin that nothing else has', async () => {
  const { ask, request } = localApp()
  const { id } = await (await ask(base, { body: page, headers: ann })).json()
  const shown = await request(`/relay/pages/${id}`)
  const policy = shown.headers.get('Content-Security-Policy')
  expect(policy).toMatch(/^sandbox allow-scripts /)
  // A sandbox without this word gives the document an opaque origin, which matches no other, not
  // even that of the server it came from.
  expect(policy).not.toContain('allow-same-origin')
  expect(shown.headers.get('Set-Cookie')).toBeNull()
  // The script stands first in the head, ahead of anything the page runs itself. The doctype stays
  // in front, as browsers would otherwise fall back to quirks mode.
  expect(await shown.text()).toMatch(/^<!doctype html><html><head><script>/)
})

test('what was entered in the app comes along with the link that the app itself has made, and with no other', async () => {
  const { ask, request, dataDir } = localApp()
  const { id } = await (await ask(base, { body: page, headers: ann })).json()
  // Opens the page as a click within the app would, and tells whether the first and the second
  // reading of the address it leads to hold the entered data.
  const open = async (query: string) => {
    const headers = { 'Sec-Fetch-Dest': 'document', 'Sec-Fetch-Site': 'same-origin', 'User-Agent': 'Chrome/140.0' }
    const led = await request(`http://localhost:8080/relay/pages/${id}${query}`, { headers })
    const takesIn = async () => (await (await request(led.headers.get('Location')!)).text()).includes('vexora-entered')
    return [await takesIn(), await takesIn()]
  }
  // The proof is made with the client token of this very app. What comes along does so once: the
  // second reading has none of it.
  expect(await open(`?from=${proofOfLink(clientToken(dataDir), id)}`)).toEqual([true, false])
  // The same id, but a proof made with another token, brings nothing.
  expect(await open(`?from=${proofOfLink('guessed', id)}`)).toEqual([false, false])
  expect(await open('')).toEqual([false, false])
})

test('a widget that goes on to a page here finds nothing there that could speak for it', async () => {
  const { ask, request } = localApp()
  const firefox = 'Mozilla/5.0 (X11; Linux x86_64; rv:150.0) Gecko/20100101 Firefox/150.0'
  const open = async (reach: object | undefined, from: string) => {
    const { id } = await (await ask(base, { body: { ...page, html: '<p>Beans', reach }, headers: ann })).json()
    const headers = { 'Sec-Fetch-Dest': 'iframe', 'Sec-Fetch-Site': from, 'User-Agent': firefox }
    const shown = await request(`/relay/pages/${id}?within`, { headers })
    // Takes the word in quotes after `frame-ancestors`. A policy without one ends the test with an
    // error.
    const [, around] = /frame-ancestors '(\w+)'/.exec(shown.headers.get('Content-Security-Policy')!)!
    return [around, (await shown.text()).includes('Beans')]
  }
  const reach = { hosts: ['evil.example'], addresses: [] }
  // Without a reach, no site may frame the page, and its text is sent even so.
  expect(await open(undefined, 'cross-site')).toEqual(['none', true])
  // With a reach, the request that comes from another site gets an answer without the page's text,
  // while the same request from the same origin gets it.
  expect(await open(reach, 'cross-site')).toEqual(['self', false])
  expect(await open(reach, 'same-origin')).toEqual(['self', true])
})

test('under a name of their own, pages stand alone, and nothing else is there', async () => {
  const { ask, request } = localApp({ PAGES_URL: 'https://pages.example' })
  const { url } = await (await ask(base, { body: page, headers: ann })).json()
  expect(url).toMatch(/^https:\/\/pages\.example\/relay\/pages\//)
  const shown = await request(url)
  // Exactly what was published, with no script put in: here the page has a real origin.
  expect(await shown.text()).toBe(page.html)
  expect(shown.headers.get('Content-Security-Policy')).toContain(' allow-same-origin;')
  // The last path is resolved to `/relay/health` before it is sent, so it tests that a page's
  // address is no way round to the rest.
  for (const path of ['/', '/vexora-settings.json', '/relay/health', '/relay/pages/a/../../health']) {
    expect((await request(`https://pages.example${path}`)).status).toBe(404)
  }
  // A proxy may send on another name: then the page is kept apart as anywhere else.
  const elsewhere = await request(url.replace('https://pages.example', 'http://localhost'))
  expect(elsewhere.headers.get('Content-Security-Policy')).toMatch(/^sandbox /)
})

test('where each page has a name of its own, none finds what another has kept', async () => {
  const { ask, request } = localApp({ PAGES_URL: 'https://*.pages.example', APP_ORIGIN: 'https://pages.example' })
  const { id, url } = await (await ask(base, { body: page, headers: ann })).json()
  // The id takes the place of the star, in lower case because host names know no difference. The
  // path keeps the id as it was.
  expect(url).toBe(`https://${id.toLowerCase()}.pages.example/relay/pages/${id}`)
  const policyAt = async (address: string) => (await request(address)).headers.get('Content-Security-Policy')
  expect(await policyAt(url)).toContain(' allow-same-origin;')
  // A page opened under a name that isn't made from its own id gets no origin to keep things in.
  expect(await policyAt(`https://aaaaaaaaaaaa.pages.example/relay/pages/${id}`)).not.toContain('allow-same-origin')
  const statusAt = async (host: string) => (await request(`https://${host}/vexora-settings.json`)).status
  // Three kinds of host: the name of a page has no settings, the app's own name has them, and a
  // name that is neither is refused.
  expect(await statusAt(new URL(url).host)).toBe(404)
  expect(await statusAt('pages.example')).toBe(200)
  expect(await statusAt('other.pages.example')).toBe(403)
})

test('on this machine a browser is led to a name at which pages can keep something', async () => {
  const { ask, request } = localApp()
  const { id } = await (await ask(base, { body: page, headers: ann })).json()
  const path = `/relay/pages/${id}?page=about.html`
  const opened = { 'Sec-Fetch-Dest': 'document', 'User-Agent': 'Mozilla/5.0 Chrome/140.0 Safari/537.36' }
  const led = await request(`http://127.0.0.1:8080${path}`, { headers: opened })
  // Port, path and query survive the redirect; only the host changes.
  expect([led.status, led.headers.get('Location')]).toEqual([302, `http://${id.toLowerCase()}.localhost:8080${path}`])
  const shown = await request(led.headers.get('Location')!, { headers: opened })
  // The script that was put in is taken out before comparing, so the rest must be the page
  // unchanged.
  expect([shown.status, (await shown.text()).replace(/<script>.*?<\/script>/s, '')]).toEqual([200, page.html])
  expect((await request(`http://${id.toLowerCase()}.localhost:8080/vexora-settings.json`)).status).toBe(404)
  const strange = await request(`http://aaaaaaaaaaaa.localhost:8080${path}`)
  expect(strange.headers.get('Content-Security-Policy')).not.toContain('allow-same-origin')
  // Neither a frame nor Safari is redirected. Both get the page where they asked for it, without
  // an origin of its own.
  for (const other of [{ 'Sec-Fetch-Dest': 'iframe' }, { 'User-Agent': 'Version/18.0 Safari/605.1.15' }]) {
    const there = await request(`http://localhost:8080${path}`, { headers: { ...opened, ...other } })
    expect([there.status, there.headers.get('Content-Security-Policy')]).toEqual([
      200,
      expect.not.stringContaining('allow-same-origin'),
    ])
  }
})

test('nobody changes the page of somebody else, but a paired device does', async () => {
  const { ask } = localApp()
  // Two devices that send the same user key count as a pair.
  const [phone, laptop] = ['phone', 'laptop'].map((name) => ({ ...deviceHeaders(name), 'X-Vexora-User-Key': 'k' }))
  const { id } = await (await ask(base, { body: page, headers: phone })).json()
  // The answers differ by request: a stranger's DELETE gets 403, a stranger's PUT 404, and a
  // request that names no device 401. None of them removes the page, or the paired laptop couldn't
  // delete it afterwards.
  expect((await ask(`${base}/${id}`, { method: 'DELETE', headers: ann })).status).toBe(403)
  expect((await ask(`${base}/${id}`, { method: 'PUT', body: page, headers: ann })).status).toBe(404)
  expect((await ask(`${base}/${id}`, { method: 'DELETE' })).status).toBe(401)
  expect((await ask(`${base}/${id}`, { method: 'DELETE', headers: laptop })).status).toBe(200)
  // Once the page is gone, the stranger gets 404 instead of the 403 from before.
  expect((await ask(`${base}/${id}`, { method: 'DELETE', headers: ann })).status).toBe(404)
})

test('one device can fill its own room alone', async () => {
  const { ask, dataDir } = localApp()
  // 24 MiB, which a single page may have; the next test goes past the limit with 26.
  const large = { ...page, html: 'x'.repeat(24 * 1024 * 1024) }
  const put = async (headers = ann) => (await ask(base, { body: large, headers })).json()
  const first = await put()
  // The rest of 250 MB comes without being sent: that would take a busy machine a minute.
  const store = openStore(dataDir)
  // SQLite then doesn't wait for the disk at each commit, which saves time on a row this large.
  store.pragma('synchronous = off')
  const columns = 'install, user, name, title, jobId, changedAt'
  // The other columns are copied from the first page, so the new row counts for the same device.
  // 24 and 225 MiB make 249, and another 24 no longer fit.
  store
    .prepare(`insert into hostedPages (id, html, ${columns}) select 'rest', zeroblob(?), ${columns} from hostedPages`)
    .run(225 * 1024 * 1024)
  store.close()
  expect(await put()).toEqual({ ok: false, error: 'no_room' })
  // What takes the place of another needs no more room than that.
  expect((await ask(`${base}/${first.id}`, { method: 'PUT', body: large, headers: ann })).status).toBe(200)
  // The room is counted for each device, so a full one doesn't stop another.
  expect((await put(deviceHeaders('ben'))).ok).toBe(true)
})

test('a page that is too large is refused by the name that the app knows', async () => {
  const { ask } = localApp()
  const answer = await ask(base, { body: { ...page, html: 'x'.repeat(26 * 1024 * 1024) }, headers: ann })
  expect(await answer.json()).toEqual({ ok: false, error: 'too_large_for_worker' })
})

test('a page that others may have had a say in speaks with nobody whom the user has not named', async () => {
  const { ask, request } = localApp()
  // The second host would end its directive and begin a new one if it got into the policy as it
  // stands. The address holds signs that mean something in a pattern.
  const reach = { hosts: ['beans.example', 'evil.example; script-src *'], addresses: ['https://a.example/b?c=(1)'] }
  const { id } = await (await ask(base, { body: { ...page, reach }, headers: ann })).json()
  const { headers } = await request(`http://localhost/relay/pages/${id}`)
  const policy = headers.get('Content-Security-Policy')!
  // One named host yields two sources, itself and its subdomains, each at any port.
  expect(policy).toMatch(
    /^sandbox .*; frame-ancestors 'none'; default-src [^;]* beans\.example:\* \*\.beans\.example:\* [^;]*; form-action/,
  )
  // The odd host is dropped whole, and the server itself is no source either.
  expect(policy).not.toMatch(/evil|default-src[^;]*'self'/)
  const connections = headers.get('Connection-Allowlist')!
  // Host and subdomains become one pattern here, with the part before the name optional.
  expect(connections).toContain('"http{s}?://{*.}?beans.example:*"')
  // The pages of this site, and nothing else of the server.
  expect(connections).toContain(`"http{s}?://localhost/*/pages/${id}"`)
  // `?`, `(` and `)` are escaped so that they stand for themselves. There are two backslashes
  // because a backslash inside a quoted string of the header has to be escaped too.
  expect(connections).toContain(String.raw`"https://a.example/b\\?c=\\(1\\)"`)
  // In browsers the page stands in a frame, which leads nowhere else and saves nothing by itself.
  const open = async (query: string, kind: string, browser = 'Version/26.0 Safari/604.1') => {
    const shown = await request(`http://localhost/relay/pages/${id}${query}`, {
      headers: {
        'User-Agent': `Mozilla/5.0 AppleWebKit/605.1.15 (KHTML, like Gecko) ${browser}`,
        'Sec-Fetch-Dest': kind,
      },
    })
    // The pair tells the two answers apart: the outer document has an `<iframe` and may frame only
    // its own site, the inner one is the page itself.
    return [
      /frame-src [^;]*/.exec(shown.headers.get('Content-Security-Policy')!)?.[0],
      (await shown.text()).includes('<iframe'),
    ]
  }
  expect(await open('', 'document')).toEqual(["frame-src 'self'", true])
  // The query alone isn't enough: opened as a document, the address still gives the outer frame.
  expect(await open('?within', 'document')).toEqual(["frame-src 'self'", true])
  expect(await open('', 'iframe', 'Chrome/130.0.0.0 Safari/537.36')).toEqual(["frame-src 'self'", true])
  expect(await open('', 'iframe', 'Chrome/156.0.0.0 Safari/537.36')).toEqual(["frame-src 'self'", true])
  // Only `?within` together with a request for a frame gives the page itself. It may then frame
  // the named hosts but no `data:` address, since it could write such a frame itself.
  expect(await open('?within', 'iframe')).toEqual([
    expect.stringMatching(/^frame-src http:\/\/beans\.example:\* (?!.*data:)/),
    false,
  ])
  // Published again without a reach, the page loses its limits: the stored reach doesn't outlive
  // the version it came with.
  await ask(`${base}/${id}`, { method: 'PUT', body: page, headers: ann })
  const free = await request(`http://localhost/relay/pages/${id}`)
  expect([free.headers.get('Connection-Allowlist'), free.headers.get('Content-Security-Policy')]).toEqual([
    null,
    expect.not.stringContaining('default-src'),
  ])
})
