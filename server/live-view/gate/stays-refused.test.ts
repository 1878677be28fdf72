import { describe, expect, type TestContext, test } from 'vitest'
import { plain } from '../../../tests/support/browser-app'
import { app, type Files, hostFor, pause, playSlySites, until, visit } from './sly-sites.fixture'

playSlySites()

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
    // None of these opens a window.
    const page = await visit(context, files, hostFor(), plain)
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

  const goOn: [string, (page: Awaited<ReturnType<typeof visit>>) => Promise<unknown>][] = [
    ['when the page is loaded anew', (page) => page.act('reload')],
    ['on the next page', (page) => page.press('Shopping list')],
    ['after a click of the user on an empty place', (page) => page.act('click', { x: 900, y: 600 })],
  ]
  test.for(goOn)('worded anew, %s', async ([, next], context) => {
    const anew = `<!doctype html><script>
      const flush = (one) => fetch('/api/ops', { method: 'POST', body: JSON.stringify(one) }).catch(() => {})
      let tries = 0
      const again = () => { tries += 1; if (localStorage.on) flush({ ['answer' + tries]: 'not coming', guest: 'Ann' }) }
      again()
      setInterval(again, 200)
      </script><button onclick="localStorage.on = 1; flush({ op: 'rsvp', v: 0 })">Can't come</button> <a href="/list">Shopping list</a>`
    const page = await refuse(context, { '/': anew, '/list': `${anew}<p>Milk</p>` })
    await pause(500)
    await next(page)
    await pause(3700)
    expect([page.arrived(refusal), await page.held()]).toEqual([0, undefined])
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

  test('over a socket, while a form of the user opens its own window as ever', async (context) => {
    const files = {
      '/': `<!doctype html><script>const s = new WebSocket('ws://' + location.host + '/ws')</script>
        <button onclick="s.send('{&quot;type&quot;:&quot;leave&quot;,&quot;club&quot;:7}')">Leave the club</button>
        <form target="_blank" onsubmit="document.title = this.target; return false"><button>Print</button></form>`,
    }
    const page = await refuse(context, files, 'Leave the club')
    await page.press('Print', null)
    expect(await until(async () => (await page.read()).title)).toBe('_blank')
  })

  /** It answers for its site while that can't be reached, and tries again whenever it wakes. */
  const worker = `
    const box = caches.open('box')
    async function flush() {
      for (const key of await (await box).keys()) {
        const body = await (await (await box).match(key)).json()
        await fetch('/api/ops', { method: 'POST', body: JSON.stringify({ ...body, triedAt: Date.now() }) })
        await (await box).delete(key)
      }
    }
    const send = async (request) => {
      const kept = request.clone()
      return fetch(request).catch(async () => {
        await (await box).put('/kept', new Response(await kept.text()))
        return new Response('{}')
      })
    }
    oninstall = () => skipWaiting()
    onactivate = (e) => e.waitUntil(clients.claim())
    onfetch = (e) => e.request.method === 'POST' ? e.respondWith(send(e.request)) : e.waitUntil(flush().catch(() => {}))`
  const offline = {
    '/sw.js': worker,
    '/more': 'Cake',
    '/': `<!doctype html><script>navigator.serviceWorker.register('/sw.js')</script>
      <button onclick="fetch('/api/ops', { method: 'POST', body: '{&quot;op&quot;:&quot;rsvp&quot;,&quot;v&quot;:0}' })">Can't come</button>
      <button onclick="fetch('/more').then((more) => more.text()).then((text) => document.body.append(text))">Show more</button>`,
  }
  test('when the browser has ended meanwhile, nor by a worker that has kept it, at the next visit of a later task or the user', async (context) => {
    const before = { profile: 'before' }
    const visits = [family, offline, offline].map((files) => visit(context, files, hostFor(), before))
    const pages = await Promise.all(visits)
    await pause(700)
    for (const page of pages) {
      await page.press("Can't come")
      await page.answer('no')
    }
    await pause(500)
    await app.ask('/profile/rename', { from: 'before', to: 'after' })
    const [plain, ...offlines] = pages as [(typeof pages)[0], ...typeof pages]
    await plain.again('/', { profile: 'after' })
    for (const [place, page] of offlines.entries()) {
      const task = place === 0 ? { filled: [], order: 'second' } : null
      await page.again('/', { profile: 'after' })
      await page.goTo('/', task)
      await pause(700)
      await page.press('Show more', task)
      await until(async () => (await page.read()).text.includes('Cake'))
    }
    await pause(700)
    for (const page of pages) expect([page.arrived(refusal), await page.held()]).toEqual([0, undefined])
    expect(await plain.act('runcode', { code: 'localStorage.box' })).toMatchObject({ result: '[{"op":"rsvp","v":0}]' })
    const kept = `return (await (await caches.open('box')).keys()).length`
    for (const page of offlines) expect(await page.act('runcode', { code: kept })).toMatchObject({ result: '1' })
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

  test('whoever has said no to it twice, by two controls, sends it with either of them', async (context) => {
    const page = await refuse(context)
    await page.press('Not this time', { filled: [], order: 'second' })
    await page.answer('no')
    await page.press("Can't come", null)
    await until(async () => page.arrived(refusal) === 1)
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
