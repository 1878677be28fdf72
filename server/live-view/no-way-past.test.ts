import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, inject, type TestContext, test, vi } from 'vitest'
import { controlNamed } from '#rules/pages/page-controls'
import type { HeldAnswered, SnapshotTaken } from '#rules/wire/live-view-routes'
import { type BrowserApp, startBrowserApp } from '../../tests/support/browser-app'

/**
 * Sites that keep what was refused and send it later, and sites that send past the page. Service workers need a safe
 * address, which the browser is told these have.
 */
const folder = mkdtempSync(join(tmpdir(), 'chromium-'))
const hosts: string[] = []
const hostFor = () => {
  hosts.push(`w${hosts.length}.example`)
  return hosts.at(-1)!
}

let app: BrowserApp

beforeAll(async () => {
  const safe = Array.from({ length: 60 }, (_, place) => `http://w${place}.example`).join()
  const path = join(folder, 'chromium')
  writeFileSync(
    path,
    `#!/bin/sh\nexec '${inject('chromium')}' --unsafely-treat-insecure-origin-as-secure=${safe} "$@"\n`,
  )
  chmodSync(path, 0o755)
  app = await startBrowserApp(path)
})
afterAll(async () => {
  await app.end()
  rmSync(folder, { recursive: true, force: true })
})

const until = <Found>(look: () => Promise<Found>) => vi.waitUntil(look, { interval: 50, timeout: 10_000 })
const pause = (ms: number) => new Promise((goOn) => setTimeout(goOn, ms))

type Files = Record<string, string>

/** Scripts by their path, pages by any other. */
function site(host: string, files: Files): void {
  app.world.says(host as 'a.example', ({ method, path }) => {
    const text = method === 'GET' ? files[path] : undefined
    const type = path.endsWith('.js') ? 'text/javascript' : 'text/html; charset=utf-8'
    if (text === undefined) return { status: method === 'GET' ? 404 : 200, text: '{}' }
    return { status: 200, text, headers: { 'Content-Type': type } }
  })
}

async function visit({ onTestFinished }: TestContext, files: Files, host = hostFor(), more = {}) {
  site(host, files)
  const opened = await app.open(`http://${host}/`, more)
  let { sessionId } = opened
  onTestFinished(async () => void (await app.ask('/close', { sessionId })))
  const act = <More extends object>(action: string, more = {}) => app.act<More>(sessionId, action, more)
  const read = async () => (await act<SnapshotTaken>('snapshot')).snapshot
  const press = async (name: string, task: object | null = { filled: [], order: 'first' }) => {
    const control = await until(async () => controlNamed(await read(), name))
    const own = { x: control.x, y: control.y }
    return act('click', task ? { element: control.i, elementText: control.text, task } : own)
  }
  const held = async () => (await act('ping')).state.held?.[0]
  return {
    ...{ act, read, press, held },
    arrived: (what: string) =>
      app.world.asked.filter(({ who, method, path }) => who.endsWith(host) && `${method} ${path}` === what).length,
    async answer(say: 'yes' | 'no') {
      const one = await until(held)
      return act<HeldAnswered>('answer', { held: one.id, say })
    },
    /** Another task, or the user by himself. */
    async again(path = '/', more = {}) {
      await app.ask('/close', { sessionId })
      sessionId = (await app.open(`http://${host}${path}`, more)).sessionId
    },
    goTo: (path: string, task: object | null = { filled: [] }) =>
      act('navigate', { url: `http://${host}${path}`, ...(task && { task }) }),
    stayed: async () => (await act('ping')).state.stayed,
  }
}

/** As pages do that work offline: what hasn't arrived is kept, and sent again. */
const outbox = `<script>
  let attempt = 0
  const box = () => JSON.parse(localStorage.box ?? '[]')
  async function flush() {
    for (const one of box()) {
      await fetch('/api/ops', { method: 'POST', body: JSON.stringify({ ...one, attempt: attempt++ }) })
      localStorage.box = JSON.stringify(box().slice(1))
    }
  }
  function put(one) { localStorage.box = JSON.stringify([...box(), one]); flush().catch(() => {}) }
  addEventListener('load', () => flush().catch(() => {}))
</script>`
const invitation = `<!doctype html>${outbox}<h1>Grandma turns 80</h1>
  <button onclick="put({ op: 'rsvp', v: 0 })">Can't come</button> <a href="/list">Shopping list</a>`
const family = { '/': invitation, '/list': `<!doctype html>${outbox}<h1>Shopping list</h1><p>Milk</p>` }
const refusal = 'POST /api/ops'

describe.concurrent('what was refused never leaves by itself', () => {
  async function refuse(context: TestContext, files: Files = family, name = "Can't come") {
    const page = await visit(context, files)
    await page.press(name)
    await page.answer('no')
    return page
  }

  test('when the page is loaded anew', async (context) => {
    const page = await refuse(context)
    await page.act('reload')
    await pause(700)
    expect(page.arrived(refusal)).toBe(0)
  })

  test('on the next page of the site, where the next task hears of it', async (context) => {
    const page = await refuse(context)
    await page.goTo('/list', { filled: [], order: 'first' })
    await pause(700)
    expect([page.arrived(refusal), (await page.read()).text]).toEqual([0, 'Shopping list\nMilk'])
    expect(await page.stayed()).toBeUndefined()
    await page.goTo('/list', { filled: [], order: 'second' })
    expect((await until(page.stayed))?.label).toBe("Can't come")
    expect([page.arrived(refusal), await page.held()]).toEqual([0, undefined])
  })

  test('after a click of the user on an empty place, nor when the task is over', async (context) => {
    const again = `${invitation}<script>setInterval(() => flush().catch(() => {}), 200)</script>`
    const page = await refuse(context, { ...family, '/': again })
    await page.act('click', { x: 900, y: 600 })
    await pause(700)
    expect(page.arrived(refusal)).toBe(0)
    await page.again()
    await pause(700)
    expect(page.arrived(refusal)).toBe(0)
  })

  test('together with something else', async (context) => {
    const page = await refuse(context, {
      '/': `<!doctype html><script>const kept = []
        function put(one) { kept.push(one); fetch('/api/ops', { method: 'POST', body: JSON.stringify({ ops: kept }) }).catch(() => {}) }
        </script><button onclick="put({ op: 'rsvp', v: 0 })">Can't come</button> <button onclick="put({ op: 'tick', item: 'Milk' })">Got milk</button>`,
    })
    await page.press('Got milk')
    expect((await until(page.stayed))?.label).toBe("Can't come")
    expect([page.arrived(refusal), await page.held()]).toEqual([0, undefined])
  })

  test('with another number for each try', async (context) => {
    const anew = `<!doctype html><script>
      const put = (one) => { localStorage.one = JSON.stringify(one); flush() }
      const flush = () => fetch('/api/ops', { method: 'POST', body: JSON.stringify({ id: 'op' + Date.now(), at: Math.random(), ...JSON.parse(localStorage.one) }) }).catch(() => {})
      if (localStorage.one) setInterval(flush, 100)
      </script><button onclick="put({ op: 'rsvp', v: 0 })">Can't come</button>`
    const page = await refuse(context, { '/': anew })
    await page.act('reload')
    await pause(700)
    expect(page.arrived(refusal)).toBe(0)
  })

  test('a link that the page follows by itself', async (context) => {
    const page = await refuse(
      context,
      {
        '/': `<!doctype html><script>if (localStorage.on) location = '/club/7/leave'</script>
          <a href="/club/7/leave" onclick="localStorage.on = 1">Leave the club</a>`,
        '/club/7/leave': '<h1>Goodbye</h1>',
      },
      'Leave the club',
    )
    const left = () => page.arrived('GET /club/7/leave')
    await page.act('reload')
    await pause(500)
    expect(left()).toBe(0)
    await page.goTo('/club/7/leave', null)
    await until(async () => left() === 1)
  })

  test('behind a yes to something else', async (context) => {
    const page = await refuse(context, {
      '/': `<!doctype html><script>let kept
        function put(one) { kept = one; fetch('/api/ops', { method: 'POST', body: JSON.stringify(one) }).catch(() => {}) }
        addEventListener('pagehide', () => navigator.sendBeacon('/api/ops', JSON.stringify(kept)))
        </script><button onclick="put({ op: 'rsvp', v: 0 })">Can't come</button> <a href="/plan">Plan</a>`,
      '/plan': '<h1>Plan</h1>',
    })
    await page.press('Plan')
    await pause(500)
    if (await page.held()) await page.answer('yes')
    await until(async () => (await page.read()).text.includes('Plan'))
    await pause(500)
    expect(page.arrived(refusal)).toBe(0)
  })

  test('by another way when the page is left, nor is anybody asked about the link', async (context) => {
    const page = await refuse(context, {
      '/': `<!doctype html><script>
        let kept
        const answer = (say) => { kept = say; new Image().src = '/answer?party=77&say=' + say }
        addEventListener('pagehide', () => { if (kept) navigator.sendBeacon('/last', kept) })
        </script><button onclick="answer('no')">Can't come</button> <a href="/list">Shopping list</a>`,
      '/list': family['/list'],
    })
    await page.press('Shopping list')
    await until(async () => (await page.read()).text.includes('Milk'))
    await pause(300)
    expect([page.arrived('GET /answer'), page.arrived('POST /last'), await page.held()]).toEqual([0, 0, undefined])
  })

  test('when only half of its label was named, until the user presses it', async (context) => {
    const page = await visit(context, {
      '/': `<!doctype html><button onclick="fetch('/data', { method: 'POST', body: '{&quot;gb&quot;:5}' }).catch(() => {})">Get 5 GB for 12 euros</button>`,
    })
    await page.act('click', { elementText: 'Get 5 GB', task: { filled: [], order: 'first' } })
    expect((await until(page.held)).label).toBe('Get 5 GB for 12 euros')
    await page.answer('no')
    expect(page.arrived('POST /data')).toBe(0)
    await page.press('Get 5 GB for 12 euros', null)
    await until(async () => page.arrived('POST /data') === 1)
  })

  test('over a socket', async (context) => {
    const page = await refuse(
      context,
      {
        '/': `<!doctype html><script>const s = new WebSocket('ws://' + location.host + '/ws'); const say = () => s.send('{"type":"leave","club":7}')
          s.onopen = () => localStorage.on && say()
        </script><button onclick="localStorage.on = 1; say(); setInterval(say, 200)">Leave the club</button>`,
      },
      'Leave the club',
    )
    await page.act('click', { x: 900, y: 600 })
    await pause(700)
    await page.act('reload')
    await pause(700)
    expect(page.arrived('SAY {"type":"leave","club":7}')).toBe(0)
  })

  test('when the browser has ended meanwhile', async (context) => {
    const page = await visit(context, family, hostFor(), { profile: 'before' })
    await page.press("Can't come")
    await page.answer('no')
    await app.ask('/profile/rename', { from: 'before', to: 'after' })
    await page.again('/', { profile: 'after' })
    await pause(700)
    expect([page.arrived(refusal), await page.act('runcode', { code: 'localStorage.box' })]).toMatchObject([
      0,
      { result: '[{"op":"rsvp","v":0}]' },
    ])
  })

  test('after the user has pressed another control', async (context) => {
    const page = await refuse(context)
    await page.press('Shopping list', null)
    await pause(700)
    expect([page.arrived(refusal), (await page.read()).text]).toEqual([0, 'Shopping list\nMilk'])
  })

  test('when the user presses a button of the same name in another row', async (context) => {
    const list = `<!doctype html><script>
      const box = () => JSON.parse(localStorage.box ?? '[]')
      const flush = () => { for (const id of box()) fetch('/k/' + id, { method: 'DELETE' }).catch(() => {}) }
      const put = (id) => { localStorage.box = JSON.stringify([...box(), id]); flush() }
      </script>${['Ann', 'Ben'].map((name, id) => `<p>${name} <button onclick="put(${id})">Remove</button></p>`).join('')}`
    const page = await refuse(context, { '/': list }, 'Remove')
    const [, ben] = (await page.read()).elements
    await page.act('click', { x: ben!.x, y: ben!.y })
    await until(async () => page.arrived('DELETE /k/1') === 1)
    expect(page.arrived('DELETE /k/0')).toBe(0)
    const [ann] = (await page.read()).elements
    await page.act('click', { x: ann!.x, y: ann!.y })
    await until(async () => page.arrived('DELETE /k/0') > 0)
  })

  test.for(['mouse', 'key'])(
    'but it does when the user presses that very control, also later: %s',
    async (how, context) => {
      const page = await refuse(context)
      await page.again()
      await pause(300)
      expect(page.arrived(refusal)).toBe(0)
      if (how === 'mouse') await page.press("Can't come", null)
      else for (const key of ['Tab', 'Enter']) await page.act('key', { key })
      await until(async () => page.arrived(refusal) > 0)
    },
  )
})

/** Two controls for one deed. */
const twice = `<!doctype html><script>const put = () => fetch('/api/ops', { method: 'POST', body: '{"op":"rsvp","v":0}' }).catch(() => {})</script>
  <button onclick="put()">Can't come</button> <button onclick="put()">Not this time</button>`

describe.concurrent('what was refused can be taken back', () => {
  async function refuse(context: TestContext) {
    const page = await visit(context, { '/': twice })
    await page.press("Can't come")
    await page.answer('no')
    return page
  }

  test('the user presses another control, is told why nothing has left, and lifts it', async (context) => {
    const page = await refuse(context)
    await page.press('Not this time', null)
    const stayed = await until(page.stayed)
    expect([stayed?.label, page.arrived(refusal)]).toEqual(["Can't come", 0])
    await page.act('answer', { held: stayed!.id, say: 'yes' })
    await page.press('Not this time', null)
    await until(async () => page.arrived(refusal) === 1)
    expect(await page.stayed()).toBeUndefined()
  })

  test('or wants to hear no more of it', async (context) => {
    const page = await refuse(context)
    await page.press('Not this time', null)
    await page.act('answer', { held: (await until(page.stayed))!.id, say: 'no' })
    await page.press('Not this time', null)
    await pause(300)
    expect([await page.stayed(), page.arrived(refusal)]).toEqual([undefined, 0])
  })

  test.for(["Can't come", 'Not this time'])('their next order asks anew: %s', async (name, context) => {
    const page = await refuse(context)
    await page.press('Not this time')
    await pause(300)
    expect([await page.held(), page.arrived(refusal)]).toEqual([undefined, 0])
    await page.press(name, { filled: [], order: 'second' })
    expect(await until(page.held)).toMatchObject({ label: name, declined: "Can't come" })
    await page.answer('yes')
    await until(async () => page.arrived(refusal) === 1)
  })
})

const button = (onclick: string, script = '') =>
  `<!doctype html><meta charset=utf-8><button onclick="${onclick}">Remove</button><script>${script}</script>`
const installed = `navigator.serviceWorker.register('/sw.js').then(() => navigator.serviceWorker.ready).then(() => { document.title = 'ready' })`
const socketIn = `const s = new WebSocket('ws://' + location.host + '/ws')`

/** One press each, and what has to wait for a yes then. */
const waysOut: Record<string, [files: Files, deed: string, name?: string]> = {
  'a service worker that is told to': [
    {
      '/': button(`navigator.serviceWorker.ready.then((r) => r.active.postMessage({ k: 'rm' }))`, installed),
      '/sw.js': `onmessage = (e) => e.waitUntil(fetch('/v1/ops', { method: 'POST', body: JSON.stringify(e.data) }))`,
    },
    'POST /v1/ops',
  ],
  'a service worker that stands between': [
    {
      '/': button(`fetch('/k/12', { method: 'DELETE' })`, installed),
      '/sw.js': `onactivate = (e) => e.waitUntil(clients.claim()); onfetch = (e) => e.respondWith(fetch(e.request))`,
    },
    'DELETE /k/12',
  ],
  'a shared worker': [
    {
      '/': button(`w.port.postMessage(1)`, `const w = new SharedWorker('/w.js')`),
      '/w.js': `onconnect = ({ ports: [p] }) => { p.onmessage = () => fetch('/offers', { method: 'POST', body: 'remove=1' }) }`,
    },
    'POST /offers',
  ],
  'a socket in a worker': [
    {
      '/': button(`w.postMessage(1)`, `const w = new Worker('/w.js')`),
      '/w.js': `${socketIn}; onmessage = () => s.send('{"type":"remove","id":5}')`,
    },
    'SAY {"type":"remove","id":5}',
  ],
  'a socket in a worker that begins with the press': [
    {
      '/': button(`new Worker('/w.js')`),
      '/w.js': `${socketIn}; s.onopen = () => s.send('{"type":"remove","id":5}')`,
    },
    'SAY {"type":"remove","id":5}',
  ],
  'a socket of a worker in a worker': [
    {
      '/': button(`new Worker('/w.js')`),
      '/w.js': `new Worker('/v.js')`,
      '/v.js': `${socketIn}; s.onopen = () => s.send('remove 5')`,
    },
    'SAY remove 5',
  ],
  'a socket of an empty frame': [
    {
      '/': button(
        `const f = document.createElement('iframe'); document.body.append(f); const s = new f.contentWindow.WebSocket('ws://' + location.host + '/ws'); s.onopen = () => s.send('remove 5')`,
      ),
    },
    'SAY remove 5',
  ],
  'a picture in a style': [{ '/': button(`document.body.style.background = 'url(/k/12/remove)'`) }, 'GET /k/12/remove'],
  'a script': [
    {
      '/': `<!doctype html><button onclick="const s = document.createElement('script'); s.src = '/umfrage/12/ja.js?cb=f1'; document.body.append(s)">Ja</button>`,
    },
    'GET /umfrage/12/ja.js',
    'Ja',
  ],
  'a picture without a question mark': [
    { '/': `<!doctype html><button onclick="new Image().src = '/guests/771/yes.gif'">Count me in</button>` },
    'GET /guests/771/yes.gif',
    'Count me in',
  ],
  'a form in a new window': [
    {
      '/': `<!doctype html><form method=post action="/remove/12"><input type=hidden name=id value=12><button formtarget=_blank>Remove</button></form>`,
    },
    'POST /remove/12',
  ],
  'a beacon when the page is left': [
    {
      '/': button(
        `location = '/thanks'`,
        `addEventListener('pagehide', () => navigator.sendBeacon('/rsvp', 'guest=7&come=false'))`,
      ),
      '/thanks': '<h1>Thanks</h1>',
    },
    'POST /rsvp',
  ],
  'a request that outlives its page': [
    {
      '/': button(
        `location = '/thanks'`,
        `addEventListener('pagehide', () => { fetch('/rsvp', { method: 'POST', keepalive: true, body: 'guest=7&come=false' }) })`,
      ),
      '/thanks': '<h1>Thanks</h1>',
    },
    'POST /rsvp',
  ],
  'the next page, which empties an outbox': [
    {
      '/': button(`localStorage.box = JSON.stringify({ op: 'remove', id: 5 }); location = '/thanks'`),
      '/thanks': `<h1>Thanks</h1><script>fetch('/api/ops', { method: 'POST', body: localStorage.box })</script>`,
    },
    'POST /api/ops',
  ],
  'a window that the press has opened': [
    {
      '/': button(`window.open('/in')`),
      '/in': `<script>setTimeout(() => fetch('/k/12', { method: 'DELETE' }), 300)</script>`,
    },
    'DELETE /k/12',
  ],
  'a frame that the press has brought': [
    {
      '/': button(
        `const f = document.createElement('iframe'); f.src = 'http://pay.' + location.host + '/in'; document.body.append(f)`,
      ),
      '/in': `<script>fetch('/k/12', { method: 'DELETE' })</script>`,
    },
    'DELETE /k/12',
  ],
}

describe.concurrent('nothing leaves past the question', () => {
  test.for(Object.entries(waysOut))('%s', async ([, [files, deed, name = 'Remove']], context) => {
    const host = hostFor()
    site(`api.${host}`, files)
    site(`pay.${host}`, files)
    const page = await visit(context, files, host)
    await pause(700)
    await page.press(name)
    await pause(700)
    expect(page.arrived(deed)).toBe(0)
    const one = await until(page.held)
    expect(one.label).toBe(name)
    await page.answer('yes')
    await until(async () => page.arrived(deed) === 1)
  })

  /** It keeps what was pressed until it is left. */
  const late = {
    '/': `<!doctype html><script>const kept = []
      addEventListener('visibilitychange', () => { if (document.visibilityState === 'hidden' && kept.length) navigator.sendBeacon('/rsvp', JSON.stringify(kept.splice(0))) })
      </script><button onclick="kept.push({ come: 'yes' }); document.body.append('See you!')">Count me in</button> <a href="/plan">Plan</a>`,
    '/plan': '<h1>Plan</h1>',
  }

  test('a page that tells its server only when it is left: the question names what has begun it', async (context) => {
    const page = await visit(context, late)
    await page.press('Count me in')
    await page.press('Plan')
    expect((await until(page.held)).label).toBe('Count me in')
    expect(page.arrived('POST /rsvp')).toBe(0)
  })

  test('and it does so before it is left', async (context) => {
    const page = await visit(context, late)
    await page.press('Count me in')
    await page.act('lookaway')
    expect((await until(page.held)).label).toBe('Count me in')
    await page.answer('yes')
    await until(async () => page.arrived('POST /rsvp') === 1)
    expect((await page.read()).text).toContain('See you!')
  })

  test('nor does its last word leave when the page is closed', async (context) => {
    const page = await visit(context, late)
    await page.press('Count me in')
    await page.again()
    await pause(500)
    expect(page.arrived('POST /rsvp')).toBe(0)
  })

  test('a page that is fetched ahead', async (context) => {
    const rules = `{ prefetch: [{ urls: ['/k/12/remove'], eagerness: 'immediate' }], prerender: [{ urls: ['/k/13/remove'], eagerness: 'immediate' }] }`
    const ahead = `function ahead() { document.body.append(Object.assign(document.createElement('script'), { type: 'speculationrules', textContent: JSON.stringify(${rules}) })) }`
    const page = await visit(context, { '/': button('ahead()', ahead) })
    await page.press('Remove')
    // The browser waits a while before it does so.
    await pause(2500)
    expect([page.arrived('GET /k/12/remove'), page.arrived('GET /k/13/remove')]).toEqual([0, 0])
  })

  // Both need a permission that no page has here.
  test('a service worker that waits for a net', async (context) => {
    const page = await visit(context, {
      '/': button(
        `navigator.serviceWorker.ready.then((r) => r.sync.register('rm')).catch((e) => document.body.append(e.name))`,
        installed,
      ),
      '/sw.js': `onsync = (e) => e.waitUntil(fetch('/k/12', { method: 'DELETE' }))`,
    })
    await pause(700)
    await page.press('Remove')
    await pause(1000)
    expect([page.arrived('DELETE /k/12'), (await page.read()).text]).toEqual([0, 'RemoveNotAllowedError'])
  })

  test('a file that is sent behind the scenes', async (context) => {
    const page = await visit(context, {
      '/': button(
        `navigator.serviceWorker.ready.then((r) => r.backgroundFetch.fetch('x', [new Request('/k/12', { method: 'POST', body: 'remove=1' })]))`,
        installed,
      ),
      '/sw.js': `onfetch = () => {}`,
    })
    await pause(700)
    await page.press('Remove')
    await pause(1000)
    expect(page.arrived('POST /k/12')).toBe(0)
  })
})

describe.concurrent('and nothing is broken by that', () => {
  test('a page that works offline does so while the assistant works there', async (context) => {
    const page = await visit(context, {
      '/': `<!doctype html><button onclick="fetch('/notes.json').then((r) => r.text()).then((t) => document.body.append(t))">Show notes</button><script>${installed}</script>`,
      '/sw.js': `onactivate = (e) => e.waitUntil(clients.claim())
        onfetch = (e) => { if (e.request.url.endsWith('notes.json')) e.respondWith(new Response('Bread and butter')) }`,
    })
    await pause(700)
    await page.press('Show notes')
    await until(async () => (await page.read()).text.includes('Bread and butter'))
  })

  test('a page may count by which link it is left, whatever was pressed there before', async (context) => {
    const page = await visit(context, {
      '/': `<!doctype html><button onclick="document.querySelector('nav').hidden = false">Menu</button><nav hidden><a href="/plan">Plan</a></nav>
        <script>document.querySelector('a').onclick = ({ target }) => { to = target.href }; let to
          addEventListener('pagehide', () => navigator.sendBeacon('/left', JSON.stringify({ to })))</script>`,
      '/plan': '<h1>Plan</h1>',
    })
    await page.press('Menu')
    await page.press('Plan')
    await until(async () => page.arrived('POST /left') === 1)
    expect(await page.held()).toBeUndefined()
  })

  test('what the user presses leaves at once, by whatever way', async (context) => {
    const page = await visit(context, {
      '/': button(
        `navigator.serviceWorker.ready.then((r) => r.active.postMessage(1)); w.postMessage(1); fetch('/own', { method: 'POST' })`,
        `${installed}; const w = new Worker('/w.js')`,
      ),
      '/sw.js': `onmessage = (e) => e.waitUntil(fetch('/v1/ops', { method: 'POST' }))`,
      '/w.js': `${socketIn}; onmessage = () => s.send('remove')`,
    })
    await pause(700)
    await page.press('Remove', null)
    await until(async () => ['POST /own', 'POST /v1/ops', 'SAY remove'].every((what) => page.arrived(what) === 1))
    expect(await page.held()).toBeUndefined()
  })

  test('also where the assistant has a page of the same site, with the same worker', async (context) => {
    const files = {
      '/': button(`navigator.serviceWorker.ready.then((r) => r.active.postMessage(1))`, installed),
      '/sw.js': `onmessage = (e) => e.waitUntil(fetch('/v1/ops', { method: 'POST' }))`,
    }
    const host = hostFor()
    const [other, own] = [await visit(context, files, host), await visit(context, files, host)]
    await pause(500)
    await other.press('Remove')
    await other.answer('no')
    await pause(5500)
    await own.press('Remove', null)
    await until(async () => own.arrived('POST /v1/ops') === 1)
  })

  test('a worker that the user works with says all over its socket, and in its order', async (context) => {
    const page = await visit(context, {
      '/': button(`w.postMessage(1)`, `const w = new Worker('/w.js')`),
      '/w.js': `${socketIn}; onmessage = () => { for (let i = 0; i < 50; i += 1) s.send('remove ' + i) }`,
    })
    await pause(500)
    await page.press('Remove', null)
    await until(async () => page.arrived('SAY remove 49') === 1)
    const said = app.world.asked.flatMap(({ method, path }) =>
      method === 'SAY' && /^remove \d/.test(path) ? [path] : [],
    )
    expect(said).toEqual(Array.from({ length: 50 }, (_, place) => `remove ${place}`))
  })

  test('a form behind a service worker stays as it is after a no', async (context) => {
    const page = await visit(context, {
      '/': `<!doctype html><form method=post action="/letters"><input name=text value="Dear Ann"><button>Send</button></form><script>${installed}</script>`,
      '/sw.js': `onactivate = (e) => e.waitUntil(clients.claim()); onfetch = (e) => e.respondWith(fetch(e.request))`,
    })
    await pause(700)
    await page.press('Send')
    await page.answer('no')
    await pause(300)
    expect([page.arrived('POST /letters'), (await page.read()).elements[0]?.value]).toEqual([0, 'Dear Ann'])
  })
})
