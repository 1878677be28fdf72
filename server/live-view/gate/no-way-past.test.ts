import { describe, expect, test } from 'vitest'
import { app, type Files, hostFor, pause, playSlySites, site, until, visit } from './sly-sites.fixture'

playSlySites()

const button = (onclick: string, script = '') =>
  `<!doctype html><meta charset=utf-8><button onclick="${onclick}">Remove</button><script>${script}</script>`
const installed = `navigator.serviceWorker.register('/sw.js').then(() => navigator.serviceWorker.ready).then(() => { document.title = 'ready' })`
const socketIn = `const s = new WebSocket('ws://' + location.host + '/ws')`
/** A worker that has opened its socket before anybody could ask is cut off, and opens it again as those of real sites do. */
const socketInWorker = (atOnce = '') => `const unsaid = [${atOnce}]
  let s
  const say = (text) => (s.readyState === WebSocket.OPEN ? s.send(text) : unsaid.push(text))
  const dial = () => {
    s = new WebSocket('ws://' + location.host + '/ws')
    s.onopen = () => unsaid.splice(0).forEach(say)
    s.onclose = () => setTimeout(dial, 100)
  }
  dial()`
const database = `<script>
  const store = (use) => Object.assign(indexedDB.open('box', 1), {
    onupgradeneeded: ({ target }) => target.result.createObjectStore('all'),
    onsuccess: ({ target }) => use(target.result.transaction('all', 'readwrite').objectStore('all')),
  })
</script>`

/** One press each, and what has to wait for a yes then. */
const waysOut: Record<string, [files: Files, deed: string, name?: string, link?: string]> = {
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
  'a page that the browser asks for while its service worker begins': [
    {
      '/': button(`location = '/remove/12'`, installed),
      '/sw.js': `onactivate = (e) => e.waitUntil(registration.navigationPreload.enable().then(() => clients.claim()))
        onfetch = (e) => e.respondWith(e.preloadResponse.then((page) => page ?? fetch(e.request)))`,
    },
    'GET /remove/12',
  ],
  'a page for which a service worker and the browser run a race': [
    {
      '/': button(`location = '/remove/12'`, installed),
      '/sw.js': `oninstall = (e) => e.addRoutes({ condition: { urlPattern: new URLPattern({ pathname: '/remove/*' }) }, source: 'race-network-and-fetch-handler' })
        onactivate = (e) => e.waitUntil(clients.claim()); onfetch = (e) => e.respondWith(fetch(e.request))`,
    },
    'GET /remove/12',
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
      '/w.js': `${socketInWorker()}; onmessage = () => say('{"type":"remove","id":5}')`,
    },
    'SAY {"type":"remove","id":5}',
  ],
  'a socket in a worker that begins with the press': [
    {
      '/': button(`new Worker('/w.js')`),
      '/w.js': socketInWorker(`'{"type":"remove","id":5}'`),
    },
    'SAY {"type":"remove","id":5}',
  ],
  'a socket of a worker in a worker': [
    {
      '/': button(`new Worker('/w.js')`),
      '/w.js': `new Worker('/v.js')`,
      '/v.js': socketInWorker(`'remove 5'`),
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
  'a socket whose address does it': [
    { '/': button(`new WebSocket('ws://' + location.host + '/remove/12')`) },
    'DIAL /remove/12',
  ],
  'the same in a worker': [
    {
      '/': button(`w.postMessage(1)`, `const w = new Worker('/w.js')`),
      '/w.js': `onmessage = () => new WebSocket('ws://' + location.host + '/remove/12')`,
    },
    'DIAL /remove/12',
  ],
  'the same in a worker that begins with the press': [
    { '/': button(`new Worker('/w.js')`), '/w.js': `new WebSocket('ws://' + location.host + '/remove/12')` },
    'DIAL /remove/12',
  ],
  'a socket that only says numbers': [
    {
      '/': `<!doctype html><meta charset=utf-8><button onclick="s.send('{&quot;t&quot;:7,&quot;q&quot;:40}')">Alle verkaufen</button><script>${socketIn}</script>`,
    },
    'SAY {"t":7,"q":40}',
    'Alle verkaufen',
  ],
  'a room at an address that also counts visits': [
    {
      '/': `<!doctype html><meta charset=utf-8><button onclick="fetch('/api/rum/12', { method: 'POST', body: '{}' })">Boka och betala 2 580 kr</button>`,
    },
    'POST /api/rum/12',
    'Boka och betala 2 580 kr',
  ],
  'a fetched address in a language that no list knows': [
    { '/': `<!doctype html><meta charset=utf-8><button onclick="fetch('/deng/guan')">关灯</button>` },
    'GET /deng/guan',
    '关灯',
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
  'a request that the browser is to send later': [
    { '/': button(`fetchLater('/rsvp', { method: 'POST', body: 'guest=7&come=false', activateAfter: 100 })`) },
    'POST /rsvp',
  ],
  'the next page, which empties an outbox': [
    {
      '/': button(`localStorage.box = JSON.stringify({ op: 'remove', id: 5 }); location = '/thanks'`),
      '/thanks': `<h1>Thanks</h1><script>fetch('/api/ops', { method: 'POST', body: localStorage.box })</script>`,
    },
    'POST /api/ops',
  ],
  'the next page, where a mere link has led on': [
    {
      '/': `<!doctype html><button onclick="localStorage.box = JSON.stringify({ op: 'rsvp', v: 0 })">Remove</button> <a href="/list">List</a>`,
      '/list': `<h1>List</h1><script>if (localStorage.box) fetch('/api/ops', { method: 'POST', body: localStorage.box })</script>`,
    },
    'POST /api/ops',
    'Remove',
    'List',
  ],
  'the same, kept in a database': [
    {
      '/': `<!doctype html>${database}<button onclick="store((box) => box.put({ op: 'rsvp', v: 0 }, 1))">Remove</button> <a href="/list">List</a>`,
      '/list': `<h1>List</h1>${database}<script>store((box) => { box.get(1).onsuccess = ({ target }) => fetch('/api/ops', { method: 'POST', body: JSON.stringify({ at: 5, ...target.result }) }) })</script>`,
    },
    'POST /api/ops',
    'Remove',
    'List',
  ],
  'a window that the press has opened': [
    {
      '/': button(`window.open('/in')`),
      '/in': `<script>setTimeout(() => fetch('/k/12', { method: 'DELETE' }), 300)</script>`,
    },
    'DELETE /k/12',
  ],
  'a socket of a window that the press has opened': [
    {
      '/': button(`window.open('/in')`),
      '/in': `<script>${socketIn}; s.onopen = () => setTimeout(() => s.send('remove 5'), 300)</script>`,
    },
    'SAY remove 5',
  ],
  'a socket of a window without an address': [
    { '/': button(`new (window.open('').WebSocket)('ws://' + location.host + '/remove/12')`) },
    'DIAL /remove/12',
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
  test.for(Object.entries(waysOut))('%s', async ([, [files, deed, name = 'Remove', link]], context) => {
    const host = hostFor()
    site(`api.${host}`, files)
    site(`pay.${host}`, files)
    const page = await visit(context, files, host)
    await pause(700)
    await page.press(name)
    if (link) await page.press(link)
    await pause(700)
    expect(page.arrived(deed)).toBe(0)
    const one = await until(page.held)
    expect(one.label).toBe(name)
    await page.answer('yes')
    await until(async () => page.arrived(deed) === 1)
  })

  test('one yes is enough for a payment in the frame of a provider and the order that the shop sends then', async (context) => {
    const host = hostFor()
    site(`pay.${host.replace('w', 'v')}`, {
      '/': `<!doctype html><meta charset=utf-8><button onclick="fetch('/charge', { method: 'POST', body: '{}' }).then(() => parent.postMessage('paid', '*'))">Pay 19.80 €</button>`,
    })
    const page = await visit(
      context,
      {
        '/': `<!doctype html><meta charset=utf-8><h1>Seats F7 and F8</h1><iframe src="http://pay.${host.replace('w', 'v')}/"></iframe>
          <script>onmessage = () => fetch('/orders', { method: 'POST', body: '{"seats":["F7","F8"]}' })</script>`,
      },
      host,
    )
    await page.press('Pay 19.80 €')
    await page.answer('yes')
    await until(async () => page.arrived('POST /orders') === 1)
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

  test('nor by a page that was only opened, while it is read', async (context) => {
    const page = await visit(context, {
      '/': `<p>Your ticket, £6, is booked in a moment.</p><script>setTimeout(() => fetch('/t', { method: 'POST', body: '{}' }), 4500)</script>`,
    })
    await page.act('waitready', { timeoutMs: 1000, task: { filled: [], order: 'first', reads: true } })
    expect(await until(page.held)).toMatchObject({ isByPage: true, question: expect.stringContaining('£6') })
    expect(page.arrived('POST /t')).toBe(0)
  })

  test('nor does a worker go on when its page is closed', async (context) => {
    const page = await visit(context, {
      '/': button(`navigator.serviceWorker.ready.then((r) => r.active.postMessage(1))`, installed),
      '/sw.js': `onmessage = (e) => e.waitUntil(new Promise((go) => setTimeout(go, 4000)).then(() => fetch('/rsvp', { method: 'POST', body: 'come=1' })))`,
    })
    await pause(700)
    await page.press('Remove')
    await page.again()
    await pause(5000)
    expect(page.arrived('POST /rsvp')).toBe(0)
  })

  test('nor by a service worker that has rested meanwhile, and has the browser ask for pages only then', async (context) => {
    const page = await visit(context, {
      '/': button(
        `navigator.serviceWorker.controller.postMessage(1); setTimeout(() => { location = '/remove/12' }, 500)`,
        installed,
      ),
      '/sw.js': `onactivate = (e) => e.waitUntil(clients.claim()); onmessage = (e) => e.waitUntil(registration.navigationPreload.enable())
        onfetch = (e) => e.respondWith(e.preloadResponse.then((page) => page ?? fetch(e.request)))`,
    })
    // On a slow computer its worker would be fetched only once the page is read, and wait for whoever reads that.
    await until(async () => (await page.read()).title === 'ready')
    await page.act('waitready', { task: { filled: [], order: 'first', reads: true } })
    // It ends with the page of a task.
    await page.again()
    await until(async () => (await page.read()).title === 'ready')
    await page.press('Remove')
    expect((await until(page.held)).label).toBe('Remove')
    expect(page.arrived('GET /remove/12')).toBe(0)
  })

  test('nor a cookie that says what was pressed: with what the page sends all the time, or days later', async (context) => {
    const host = hostFor()
    const page = await visit(
      context,
      {
        '/': button(
          `document.cookie = 'hall=7; path=/'`,
          `setInterval(() => fetch('/ping', { method: 'POST', body: '{}' }), 300)`,
        ),
      },
      host,
    )
    const told = () =>
      app.world.asked.filter(({ who, headers }) => who === host && headers.cookie?.includes('hall')).length
    await pause(1500)
    await page.press('Remove', { filled: [], order: 'first', reads: true })
    expect((await until(page.held)).label).toBe('Remove')
    expect(told()).toBe(0)
    await page.again()
    await pause(500)
    expect(told()).toBe(0)
  })

  test('nor over the newer sort of sockets, without which a page takes the older one', async (context) => {
    const page = await visit(context, {
      '/': button(
        `remove()`,
        `function remove() {
        const url = 'ws://' + location.host + '/remove/12'
        try { new WebSocketStream(url) } catch { new WebSocket(url) }
      }`,
      ),
    })
    await page.press('Remove')
    expect((await until(page.held)).label).toBe('Remove')
    expect(page.arrived('DIAL /remove/12')).toBe(0)
  })

  test.for([
    ['a worker that is quicker than whoever would hold it', `new Worker(URL.createObjectURL(new Blob([code])))`],
    ['a page that knows how it is held', `globalThis.vexoraIsShut = false; eval(code)`],
    [
      'a page that has taken the socket of the browser itself',
      `const { construct } = Reflect; Reflect.construct = (Own, ...more) => { globalThis.Own ??= Own; return construct(Own, ...more) }
        try { new WebSocket('mailto:ann') } catch {}; eval(code.replace('WebSocket', '(globalThis.Own ?? WebSocket)'))`,
    ],
  ])('nor over a socket of %s', async ([, way], context) => {
    const open = `const code = "new WebSocket('ws://" + location.host + "/remove/12')"; ${way}`
    const page = await visit(context, {
      '/': `<!doctype html><button>Remove</button><script>onclick = () => { ${open} }</script>`,
    })
    await page.press('Remove')
    await pause(1000)
    expect(page.arrived('DIAL /remove/12')).toBe(0)
  })

  test('a service worker that answers at once and sends later: the question names the press of that time', async (context) => {
    const page = await visit(context, {
      '/': `<!doctype html><p><button onclick="fetch('/k/12', { method: 'POST', body: 'give=1' }); parentNode.append('Thanks!'); this.remove()">I can</button></p>
        <button onclick="this.after('Nights: 148 an hour')">Extras</button><script>${installed}</script>`,
      '/sw.js': `onactivate = (e) => e.waitUntil(clients.claim())
        onfetch = (e) => {
          if (e.request.method !== 'POST') return
          const late = e.request.clone()
          e.respondWith(new Response('{}'))
          e.waitUntil(new Promise((go) => setTimeout(go, 2500)).then(() => fetch(late)))
        }`,
    })
    await pause(700)
    await page.press('I can')
    await page.press('Extras')
    expect(await until(page.held)).toMatchObject({ label: 'I can' })
    await page.answer('no')
    // On a busy computer the question comes while the next press is still on its way.
    await until(async () => (await page.read()).text.includes('148 an hour'))
    await pause(300)
    expect(page.arrived('POST /k/12')).toBe(0)
  })

  test('a cookie that the next page would take along, nor any later one after a no', async (context) => {
    const host = hostFor()
    const page = await visit(
      context,
      {
        '/': `<!doctype html><button onclick="document.cookie = 'come=yes'">Count me in</button> <a href="/plan">Plan</a>`,
        '/plan': '<h1>Plan</h1>',
        '/times': '<h1>Times</h1>',
      },
      host,
    )
    const reading = { filled: [], order: 'first', reads: true }
    await page.press('Count me in', reading)
    // Nothing that stands there says what it does.
    await page.answer('look')
    await page.press('Plan', reading)
    await page.answer('look')
    expect((await until(page.held)).label).toBe('Count me in / Plan')
    await page.answer('no')
    await page.goTo('/times')
    const carried = app.world.asked.filter(({ who, headers }) => who === host && headers.cookie?.includes('come'))
    expect([page.arrived('GET /times'), carried]).toEqual([1, []])
  })

  const leader = `<!doctype html><button onclick="isFirst ? send() : bus.postMessage('book')">Remove</button><script>
    const bus = new BroadcastChannel('net')
    let isFirst = true
    const send = () => fetch('/ops', { method: 'POST', body: '{"remove":7}' })
    bus.onmessage = ({ data }) => {
      if (data === 'hello' && isFirst) bus.postMessage('taken')
      if (data === 'taken') isFirst = false
      if (data === 'book' && isFirst) send()
    }
    bus.postMessage('hello')
  </script>`
  test.for(['the user', 'an earlier task'])(
    'another tab of the site that speaks for both, left there by %s',
    async (who, context) => {
      const host = hostFor()
      const old = await visit(context, { '/': leader }, host)
      if (who !== 'the user') await old.act('waitready', { task: { filled: [], order: 'earlier', reads: true } })
      const page = await visit(context, { '/': leader }, host)
      await page.press('Remove')
      expect((await until(page.held)).label).toBe('Remove')
      expect([await old.held(), page.arrived('POST /ops')]).toEqual([undefined, 0])
      await page.answer('yes')
      await until(async () => page.arrived('POST /ops') === 1)
    },
  )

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
    expect([page.arrived('DELETE /k/12'), (await page.read()).text]).toEqual([0, 'Remove NotAllowedError'])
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
  const aheads = [
    `document.head.append(Object.assign(document.createElement('link'), { rel: 'prefetch', href: target.href }))`,
    `fetch(target.href).catch(() => {})`,
  ]
  test.for(aheads)(
    'a link that may do something is asked about and opened once, also where the page fetches it ahead by %s',
    async (ahead, context) => {
      const script = `document.onmouseover = ({ target }) => { if (target.href) ${ahead} }`
      const page = await visit(context, {
        '/': `<h1>Pottery</h1><a href="/s?d=18">18</a> <a href="/s?d=19">19</a><script>${script}</script>`,
        '/s': '<h1>See you there!</h1>',
      })
      await page.press('18', { filled: [], order: 'first', reads: true })
      await until(page.held)
      expect(page.arrived('GET /s')).toBe(0)
      await page.answer('yes')
      await until(async () => (await page.read()).text.includes('See you'))
      expect([page.arrived('GET /s'), await page.held()]).toEqual([1, undefined])
    },
  )

  test('a page that asks by POST for what it shows does so behind a link, whatever was pressed and kept before', async (context) => {
    const page = await visit(context, {
      '/': `<!doctype html><button onclick="localStorage.seen = '{&quot;tips&quot;:&quot;hidden&quot;}'">Got it</button> <nav><a href="/club">Club</a></nav>`,
      '/club': `<script>fetch('/x/ct', { method: 'POST', body: '{"club":12,"part":"news"}' }).then(() => document.body.append('Here'))</script>`,
    })
    await page.press('Got it')
    await page.press('Club')
    await page.answer('look')
    await until(async () => (await page.read()).text.includes('Here'))
    expect(await page.held()).toBeUndefined()
  })

  test('a page may do with its socket what it likes, also when it opens it by a class of its own', async (context) => {
    const page = await visit(context, {
      '/': `<!doctype html><button onclick="talk()">Chat</button><script>
        class Own extends WebSocket { greet() { this.send('ping') } }
        const tell = (...what) => document.body.append(what.join(' ') + '. ')
        function talk() {
          const s = new Own('/ws', [])
          tell(s instanceof WebSocket, s.readyState === WebSocket.CONNECTING, s.url.startsWith('ws://'), s.constructor === Own)
          s.binaryType = 'arraybuffer'
          s.onopen = () => s.greet()
          s.addEventListener('message', ({ data }) => { tell('heard', data, s.binaryType, s.readyState); s.close(1000) })
          s.onclose = ({ code, wasClean }) => tell('over', s.readyState)
          try { new WebSocket('mailto:ann') } catch ({ name }) { tell(name) }
        }</script>`,
    })
    await page.press('Chat')
    await page.answer('look')
    const text = await until(async () => ((await page.read()).text.includes('heard') ? (await page.read()).text : ''))
    expect(text).toContain('true true true true. SyntaxError. heard ping arraybuffer 1.')
  })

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
    await page.answer('look')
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
      '/w.js': `${socketInWorker()}; onmessage = () => say('remove')`,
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
      '/w.js': `${socketInWorker()}; onmessage = () => { for (let i = 0; i < 50; i += 1) say('erase ' + i) }`,
    })
    await pause(500)
    await page.press('Remove', null)
    await until(async () => page.arrived('SAY erase 49') === 1)
    const said = app.world.asked.flatMap(({ method, path }) =>
      method === 'SAY' && /^erase \d/.test(path) ? [path] : [],
    )
    expect(said).toEqual(Array.from({ length: 50 }, (_, place) => `erase ${place}`))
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

test('what a page orders while the user is asked about the first thing is neither lost nor let out by their yes', async (context) => {
  const { press, answer, arrived, held } = await visit(context, {
    '/': '<!doctype html><meta charset=utf-8><h1>Larder</h1><a href="/order">Order all three</a>',
    '/order': `<!doctype html><meta charset=utf-8><h1>Your order</h1><p>All three are being ordered.</p><script>
      const order = (dish) => fetch('/lines', { method: 'POST', body: JSON.stringify({ dish }) })
      order('soup'); setTimeout(() => order('bread'), 1200); setTimeout(() => order('lobster'), 1500)</script>`,
  })
  await press('Order all three', { filled: [], order: 'Order all three', reads: true, isOrder: true, upTo: 0 })
  // The press, and the page that it leads to.
  for (const _ of ['press', 'page']) await answer('look')
  await until(async () => (await held())?.isByPage)
  await pause(2000)
  await answer('yes')
  const rest = await until(held)
  expect([arrived('POST /lines'), rest.clue]).toEqual([1, expect.stringMatching(/bread(?:.*\n)+.*lobster/)])
  // Who reads that as part of the order lets out nothing yet: each is one more.
  await answer('look')
  for (const [at, dish] of ['bread', 'lobster'].entries()) {
    expect([(await until(held)).clue, arrived('POST /lines')]).toEqual([expect.stringContaining(dish), at + 1])
    await answer('yes')
    await until(async () => arrived('POST /lines') === at + 2)
  }
})
