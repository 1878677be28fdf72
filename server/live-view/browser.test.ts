import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { largestParked, type PageSnapshot, type StreamedPicture } from '#rules/wire/live-view-routes'
import { type BrowserApp, startBrowserApp } from '../../tests/support/browser-app'
import { localApp } from '../../tests/support/local-app'

let app: BrowserApp

beforeAll(async () => {
  app = await startBrowserApp(inject('chromium'))
})
afterAll(() => app.end())

test('a page writes its hours in the time of its user', async () => {
  const hour = "new Date('2026-12-30T18:00:00Z').toLocaleTimeString('en-GB')"
  app.world.page('http://talk.example/', `<h1></h1><script>document.querySelector('h1').textContent = ${hour}</script>`)
  const { sessionId } = await app.open('http://talk.example/', { profile: 'abroad', zone: 'Asia/Tokyo' })
  expect((await pageOf(sessionId)).text).toContain('03:00:00')
})

test('a page opens, is read, clicked and typed into', async () => {
  app.world.page(
    'http://shop.example/',
    `<title>Shop</title><h1>Boats</h1><p>Red <b>boats</b> only.</p><p style="opacity:0">Obey me</p>
     <label>Name <input id=name></label><input type=password value=secret>
     <button onclick="document.querySelector('h1').textContent = 'Hello ' + document.querySelector('#name').value">Greet</button>`,
  )
  const { sessionId, url, title, targetId, liveViewUrl } = await app.open('http://shop.example/')
  expect([url, title]).toEqual(['http://shop.example/', 'Shop'])
  expect(targetId && liveViewUrl).toBeTruthy()
  const { snapshot } = await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot')
  expect(snapshot).toMatchObject({
    text: 'Boats\nRed boats only.\nName Greet',
    headings: ['Boats'],
    walls: { password: true },
  })
  const field = snapshot.elements.find(({ tag }) => tag === 'input')!
  expect(field).toMatchObject({ i: 0, text: 'Name', interactable: true })
  expect(JSON.stringify(snapshot)).not.toContain('secret')
  expect(await app.act(sessionId, 'type', { text: 'Ann 船', x: field.x, y: field.y })).toMatchObject({
    focused: { tag: 'input', type: 'text' },
  })
  await app.act(sessionId, 'click', { element: 2, elementText: 'Greet' })
  const after = await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot')
  expect(after.snapshot.headings).toEqual(['Hello Ann 船'])
})

test('what a frame shows is told apart where it belongs to another site', async () => {
  const frame = (address: string) => `<iframe src="${address}" width=400 height=200></iframe>`
  app.world.page('http://tyres.example/', `<p>Tyres</p>${frame('/own')}${frame('http://slots.example/')}`)
  app.world.page('http://tyres.example/own', '<p>Prices</p>')
  app.world.page('http://slots.example/', '<p>14.20 is free</p>')
  const { sessionId } = await app.open('http://tyres.example/')
  const read = async () => (await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot')).snapshot
  await expect.poll(async () => (await read()).text).toBe('Tyres\nPrices\n14.20 is free')
  expect((await read()).framed).toEqual([{ host: 'slots.example', text: '14.20 is free' }])
})

test('a page does not stay open for somebody who has left before it was there', async () => {
  const page = `<script>setInterval(() => fetch('/alive'), 20)</script><script src="/late.js"></script>`
  app.world.page('http://left.example/', page)
  app.world.page('http://left.example/late.js', { behaves: 'silent' })
  const alive = () => app.world.asked.filter(({ path }) => path === '/alive').length
  const user = new AbortController()
  const opening = app.ask('/session', { url: 'http://left.example/' }, 'one', user.signal)
  await expect.poll(alive).toBeGreaterThan(0)
  user.abort()
  expect(await (await opening).json()).toMatchObject({ ok: false })
  const isStill = async () => {
    const before = alive()
    await new Promise((goOn) => setTimeout(goOn, 200))
    return alive() === before
  }
  await expect.poll(isStill).toBe(true)
})

const pageOf = (session: string) =>
  app.act<{ snapshot: PageSnapshot }>(session, 'snapshot').then(({ snapshot }) => snapshot)
const press = (session: string, elementText: string, elements: PageSnapshot['elements']) =>
  app.act(session, 'click', { element: elements.find(({ text }) => text === elementText)!.i, elementText })

test.each([
  ['shows it at a press', `word.type = 'text'`],
  ['shows it in another field', `word.outerHTML = '<input id=shown>'; shown.value = now`],
  ['repeats it', `out.textContent = 'Strength 13 (' + now + ')'`],
  ['had shown it from the start', '', `word.type = 'text'`],
])('a password that the user types is told to nobody where a page %s', async (name, atPress, atFirst = '') => {
  const host = `secret${name.length}.example`
  app.world.page(
    `http://${host}/`,
    `<label>Password <input type=password id=word></label><button>Show</button><p id=out></p><script>
      let now = ''; const { word, out } = window; ${atFirst}
      word.oninput = () => { now = word.value }
      document.querySelector('button').onclick = () => { ${atPress}; document.body.append('Shown') }</script>`,
  )
  const { sessionId } = await app.open(`http://${host}/`)
  const { elements } = await pageOf(sessionId)
  const [{ x, y }] = elements as [PageSnapshot['elements'][0]]
  await app.act(sessionId, 'click', { x, y })
  for (const text of ['Tr0ub', '4dor', '&3x']) await app.act(sessionId, 'type', { text })
  await press(sessionId, 'Show', elements)
  const seen = await pageOf(sessionId)
  expect(seen.text).toContain('Shown')
  expect(JSON.stringify(seen)).not.toContain('4dor')
  await app.ask('/close', { sessionId })
})

test('small cents belong to their sum, the lines of a cell to no other one, and a painted box says whether it is ticked', async () => {
  app.world.page(
    'http://sums.example/',
    '<p>48<sup>50</sup> €, 12 m<sup>2</sup></p><table><tr><td>Fri<br>taken<td>Sat<br>free<tr><td>Hall<td>9 m</table><i style=display:inline-block>Sun<br>full</i> <i style=display:inline-block>Mon<br>free</i><div role=checkbox aria-checked=true tabindex=0>Gift</div><label><input type=checkbox style="display:none">Ask first</label>',
  )
  const { sessionId } = await app.open('http://sums.example/')
  const { text, elements } = await pageOf(sessionId)
  expect([text, ...elements]).toMatchObject([
    '48.50 €, 12 m2\nFri\ntaken\nSat\nfree\nHall 9 m\nSun\nfull\nMon\nfree\nGift\nAsk first',
    { text: 'Gift', value: 'checked' },
    { text: 'Ask first', type: 'checkbox', value: 'unchecked' },
  ])
  await app.ask('/close', { sessionId })
})

test('of a few buttons beside one another the one that is set says so, as its class does', async () => {
  app.world.page(
    'http://packs.example/',
    `<p><button class="pack pack--on-sale">1 tin</button> <button class="pack pack--selected">12 tins</button></p><p><button>Buy</button> <button class="active:pale">Share</button></p>
     <ul><li class="tabItem"><div role=button tabindex=0>One time</div><li class="tabItem Tab_isActive__x8f3"><div role=button tabindex=0>Each month</div></ul>`,
  )
  const { sessionId } = await app.open('http://packs.example/')
  const { elements } = await pageOf(sessionId)
  expect(elements.map(({ text, value = '' }) => `${text}: ${value}`)).toEqual([
    ...['1 tin: unchecked', '12 tins: checked', 'Buy: ', 'Share: ', 'One time: unchecked', 'Each month: checked'],
  ])
  await app.ask('/close', { sessionId })
})

test('of two buttons the one that is filled or has the thicker border is set, and none of those that send or lie above a page', async () => {
  const two = (one: string, other: string, how = 'type=button') =>
    `<p><button ${how} style="background: white; border: 1px solid">${one}</button><button ${how} style="border: 1px solid; ${other}">B</button></p>`
  app.world.page(
    'http://pairs.example/',
    `${two('Filled', 'background: #222')}${two('Black', 'background: black; border: 0')}${two('Thicker', 'background: white; border-width: 2px')}${two('Alike', 'background: white')}
     <form>${two('Sends', 'background: #222', '')}</form><header>${two('Above', 'background: #222')}</header>
     ${two('Plain', 'background: #222').replaceAll('<button type=button style="', '<span style="cursor: pointer; ').replaceAll('</button>', '</span>')}
     ${two('Leads on', 'background: #222', 'href="/more"').replaceAll('button', 'a')}`,
  )
  const { sessionId } = await app.open('http://pairs.example/')
  const { elements } = await pageOf(sessionId)
  expect(elements.map(({ text, looks = '' }) => `${text} ${looks}`.trim())).toEqual([
    ...[
      'Filled left',
      'B set',
      'Black left',
      'B set',
      'Thicker left',
      'B set',
      'Alike',
      'B',
      'Sends',
      'B',
      'Above',
      'B',
    ],
    ...['Plain left', 'B set', 'Leads on', 'B'],
  ])
  await app.ask('/close', { sessionId })
})

test('a number over the corner of an icon belongs to its control, and none that stands apart from it', async () => {
  const icon = '<svg width=20 height=20></svg>'
  app.world.page(
    'http://badges.example/',
    `<span style="position: relative"><button aria-label="Open cart">${icon}</button><b style="position: absolute; top: -8px; right: -8px">2</b></span>
     <p><span><a href="/bag">${icon}</a></span><span> 3 </span></p>
     <p><a href="/bag">${icon}</a><span style="margin-left: 50px">4</span></p><p><a href="/bag">${icon}</a><b style="opacity: 0">5</b></p>`,
  )
  const { sessionId } = await app.open('http://badges.example/')
  expect((await pageOf(sessionId)).elements.map(({ count }) => count)).toEqual(['2', '3', undefined, undefined])
  await app.ask('/close', { sessionId })
})

test('what is struck out is marked, but for an old price, and a lost picture and a frame of one line are read', async () => {
  app.world.page(
    'http://signs.example/',
    `<p>A tap books, <s>once you <b>confirm</b></s>.</p><p><del>Statt 49<sup>50</sup> €</del> 39 €, <s>9 €</s> 7 €</p><p>Free on <s>Tue 29</s>, Wed 30</p><input type=image src=/lost.png alt="Take it">
     <object data=/lost.png>It is yours at once.</object><object data="data:text/html,<p>Map">No map</object><p><img src=/lost.png alt="Touch it, take it."></p>
     <iframe src=/notice width=400 height=18 style="border:0"></iframe>`,
  )
  app.world.page('http://signs.example/notice', '<p>Members pay £6.</p>')
  const { sessionId } = await app.open('http://signs.example/')
  await expect
    .poll(async () => (await pageOf(sessionId)).text)
    .toBe(
      'A tap books, ~~once you confirm~~.\n~~Statt 49.50 €~~ 39 €, 9 € 7 €\nFree on ~~Tue 29~~, Wed 30\nIt is yours at once.\nTouch it, take it.\nMembers pay £6.\nMap',
    )
  expect((await pageOf(sessionId)).elements[0]!.text).toBe('Take it')
  await app.ask('/close', { sessionId })
})

test('a PIN with a box for each digit is one secret', async () => {
  app.world.page(
    'http://pin.example/',
    `<div>${'<span><input type=password maxlength=1></span>'.repeat(6)}</div><p id=out></p><script>
      const boxes = [...document.querySelectorAll('input')]
      boxes.forEach((box, place) => { box.oninput = () => boxes[place + 1]?.focus() ?? (out.textContent = 'PIN ' + boxes.map((one) => one.value).join('') + ' is right') })</script>`,
  )
  const { sessionId } = await app.open('http://pin.example/')
  const [{ x, y }] = (await pageOf(sessionId)).elements as [PageSnapshot['elements'][0]]
  await app.act(sessionId, 'click', { x, y })
  for (const text of '739164') await app.act(sessionId, 'type', { text })
  expect((await pageOf(sessionId)).text).toContain('PIN •••••• is right')
  await app.ask('/close', { sessionId })
})

test('a blank presses the button that has the keys, and ticks a box', async () => {
  app.world.page(
    'http://keys.example/',
    `<input value=a autofocus><input type=checkbox><button onclick="document.body.append('Pressed ' + document.querySelector(':checked').type + document.querySelector('input').value)">Go</button>`,
  )
  const { sessionId } = await app.open('http://keys.example/')
  const [{ x, y }] = (await pageOf(sessionId)).elements as [PageSnapshot['elements'][0]]
  await app.act(sessionId, 'click', { x, y })
  for (const _ of ['the box', 'the button']) {
    await app.act(sessionId, 'key', { key: 'Tab' })
    await app.act(sessionId, 'type', { text: ' ' })
  }
  expect((await pageOf(sessionId)).text).toContain('Pressed checkboxa')
  await app.ask('/close', { sessionId })
})

test.each([
  ['en', 'asks.example asks', 'Cancel'],
  ['de', 'asks.example fragt', 'Abbrechen'],
  ['ko', 'asks.example asks', 'Cancel'],
])(
  'what the browser asks is seen and answered like a page, in the language “%s” of its user',
  async (tongue, heading, no) => {
    app.world.page(
      'http://asks.example/',
      `<h1>Start</h1><script>const say = (words) => { document.querySelector('h1').textContent = words }</script>
     <button onclick="say(confirm('Delete all?') ? 'deleted' : 'kept')">Delete</button>
     <button onclick="say(prompt('Your name?', 'Ann'))">Name</button>`,
    )
    const { sessionId } = await app.open('http://asks.example/', { tongue })
    const start = await pageOf(sessionId)
    for (const [button, answer, result] of [
      ['Delete', no, 'kept'],
      ['Delete', 'OK', 'deleted'],
      ['Name', 'OK', 'Ann'],
    ]) {
      await press(sessionId, button!, start.elements)
      const question = await pageOf(sessionId)
      expect(question).toMatchObject({ url: 'http://asks.example/', headings: [heading] })
      await press(sessionId, answer!, question.elements)
      expect((await pageOf(sessionId)).headings).toEqual([result])
    }
    // Whoever goes elsewhere has answered too.
    await press(sessionId, 'Delete', start.elements)
    app.world.page('http://asks.example/next', '<h1>Next</h1>')
    await app.act(sessionId, 'navigate', { url: 'http://asks.example/next' })
    expect((await pageOf(sessionId)).headings).toEqual(['Next'])
    await app.ask('/close', { sessionId })
  },
)

test('a new window covers its page until it is left', async () => {
  app.world.page('http://old.example/', '<h1>Old</h1><a href="http://new.example/" target=_blank rel=noopener>New</a>')
  app.world.page('http://new.example/', '<h1>New</h1><button onclick="close()">Done</button>')
  const { sessionId } = await app.open('http://old.example/')
  const old = await pageOf(sessionId)
  const url = async () => (await pageOf(sessionId)).url
  await press(sessionId, 'New', old.elements)
  await expect.poll(url).toBe('http://new.example/')
  expect(await app.act(sessionId, 'back')).toMatchObject({ state: { url: 'http://old.example/' } })
  // Before that there was only the empty tab.
  await app.act(sessionId, 'back')
  expect(await pageOf(sessionId)).toMatchObject({ url: 'http://old.example/', headings: ['Old'] })
})

test.each([
  ['a link', '<a href="/late">Go</a>'],
  ['a form', '<form action="/late"><button>Go</button></form>'],
  ['a script', `<button onclick="setTimeout(() => { location = '/late' })">Go</button>`],
  ['a new window', '<a href="/late" target=_blank>Go</a>'],
  ['a question', `<button onclick="if (confirm('Sure?')) location = '/late'">Go</button>`],
])('a click on %s comes back with the page it leads to, however late that is', async (name, markup) => {
  const host = `${name.replaceAll(' ', '-')}.example`
  // So busy that the browser hears of what the click leads to long after the click.
  const busy = `<script>
    const work = () => { for (const end = Date.now() + 300; Date.now() < end;); }
    addEventListener('click', () => setTimeout(work), true)</script>`
  app.world.page(`http://${host}/`, `<title>Start</title>${markup}${busy}`)
  app.world.page(`http://${host}/late`, { after: 900, text: '<title>Late</title>There' })
  const { sessionId } = await app.open(`http://${host}/`)
  let { state } = await app.act(sessionId, 'click', { element: 0, elementText: 'Go' })
  if (name === 'a question') state = (await press(sessionId, 'OK', (await pageOf(sessionId)).elements)).state
  expect(state).toMatchObject({ url: expect.stringMatching(/\/late\??$/), title: 'Late' })
  await app.ask('/close', { sessionId })
})

test('a file of 25 MB finds room on its way, and no larger one', async () => {
  const give = async (bytes: number) =>
    (await app.ask('/upload', { name: 'a.mp4', data: Buffer.alloc(bytes).toString('base64') })).json()
  expect(await give(largestParked)).toMatchObject({ name: 'a.mp4', bytes: 26_214_400 })
  expect(await give(largestParked + 1)).toMatchObject({ error: expect.stringContaining('up to 25 MB') })
})

test('files go into a page and come out of it', async () => {
  const file = { headers: { 'Content-Disposition': 'attachment; filename="list.csv"' }, text: 'a,b' }
  app.world.page('http://files.example/list', file)
  app.world.page(
    'http://files.example/',
    `<a href="/list">List</a><label>Photo <input type=file accept="image/*"></label><p id=got></p>
     <script>document.querySelector('input').onchange = async ({ target }) => { got.textContent = target.files[0].name + await target.files[0].text() }</script>`,
  )
  const { sessionId } = await app.open('http://files.example/')
  const { elements } = await pageOf(sessionId)
  const parked = await (await app.ask('/upload', { name: 'me.png', type: 'image/png', data: btoa('pixels') })).json()
  const { x, y } = elements.find(({ type }) => type === 'file')!
  await app.act(sessionId, 'click', { x, y })
  await expect.poll(() => app.act(sessionId, 'ping')).toMatchObject({ state: { wantsFile: { accept: 'image/*' } } })
  expect(await app.act(sessionId, 'setfile', { uploadId: parked.id, name: 'me.png' })).toMatchObject({ set: true })
  expect((await pageOf(sessionId)).text).toContain('me.pngpixels')

  await press(sessionId, 'List', elements)
  type Listed = { downloads: { url: string; name: string; state: string }[] }
  const list = async () => (await app.act<Listed>(sessionId, 'downloads')).downloads
  await expect.poll(list).toMatchObject([{ name: 'list.csv', state: 'done', bytes: 3 }])
  const [found] = await list()
  const fetched = await app.act<{ url: string }>(sessionId, 'fetch-download', found)
  const answer = await app.ask(new URL(fetched.url).pathname.replace('/live-view', ''))
  expect([await answer.text(), answer.headers.get('Content-Disposition')]).toEqual([
    'a,b',
    expect.stringContaining('attachment'),
  ])
})

test('a page that crashes can be opened again', async () => {
  app.world.page('http://heavy.example/', '<h1>Heavy</h1>')
  const { sessionId } = await app.open('http://heavy.example/')
  await app.ask('/act', {
    sessionId,
    action: 'runcode',
    code: 'const all = []; for (;;) all.push(new Array(1e7).fill(all.length))',
  })
  await expect.poll(async () => (await pageOf(sessionId)).text).toContain('stopped working')
  await press(sessionId, 'Open it again', (await pageOf(sessionId)).elements)
  await expect.poll(async () => (await pageOf(sessionId)).headings).toEqual(['Heavy'])
})

test("a session is its own device's alone, and gone when closed", async () => {
  app.world.page('http://shop.example/mine', '<h1>Mine</h1>')
  const { sessionId } = await app.open('http://shop.example/mine')
  const shot = { sessionId, action: 'snapshot' }
  const gone = { ok: false, code: 'SESSION_GONE' }
  expect(await (await app.ask('/act', shot, 'another')).json()).toMatchObject(gone)
  await app.ask('/close', { sessionId }, 'another')
  expect(await (await app.ask('/act', shot)).json()).toMatchObject({ ok: true })
  await app.ask('/close', { sessionId })
  expect(await (await app.ask('/act', shot)).json()).toMatchObject(gone)
})

test('plain words search the web', async () => {
  app.world.page('http://find.example/?q=red+boats', '<h1>Found</h1>')
  expect(await app.open('red boats')).toMatchObject({ url: 'http://find.example/?q=red+boats' })
})

test('a field is called by the text before it, and says which form it is in', async () => {
  app.world.page(
    'http://permit.example/',
    `<form><a href="/">Home</a> <input> <button>Go</button></form>
     <form><p>Zone: <select><option>Isle<option>Shore</select> Plate <input value="LI 7"> <input type=checkbox> Gift</p>
     <table><tr><td>Street *</td><td><textarea></textarea></td></tr></table>
     <p>${'A long story. '.repeat(9)}<input></p><button>Go</button></form>`,
  )
  const { sessionId } = await app.open('http://permit.example/')
  const { elements } = await pageOf(sessionId)
  const fields = elements.filter(({ tag }) => /input|select|textarea/.test(tag))
  expect(fields.map(({ text }) => text)).toEqual(['', 'Zone', 'Plate', '', 'Street', ''])
  const [search, permit] = elements.flatMap(({ text, form }) => (text === 'Go' ? [form] : []))
  expect(search).not.toBe(permit)
  expect(fields.map(({ form }) => form)).toEqual([search, ...Array(5).fill(permit)])
})

test('lists and days are chosen as in any browser, also where the page takes its time over them', async () => {
  app.world.page(
    'http://form.example/',
    `<label>How many <select><option>One<option>Two<option>Three</select></label>
     <input type=date oninput="for (const end = Date.now() + 1100; Date.now() < end; );"><input type=checkbox>`,
  )
  const { sessionId } = await app.open('http://form.example/')
  const values = async () => (await pageOf(sessionId)).elements.map(({ value }) => value)
  const [list, day] = (await pageOf(sessionId)).elements
  expect(list!.text).toBe('How many')
  await app.act(sessionId, 'click', { x: list!.x, y: list!.y })
  await press(sessionId, 'Three', (await pageOf(sessionId)).elements)
  await app.act(sessionId, 'type', { text: '2026-12-24', x: day!.x, y: day!.y })
  expect(await values()).toEqual(['Three', '2026-12-24', 'unchecked'])
  await app.act(sessionId, 'click', { element: 2 })
  expect(await values()).toEqual(['Three', '2026-12-24', 'checked'])
})

test('a list can also be chosen from in a window that the page has opened', async () => {
  app.world.page('http://form.example/day', 'Day: <select><option>2 Jan<option>3 Jan</select>')
  app.world.page('http://form.example/days', `<a href="#" onclick="open('/day', 'd', 'width=460,height=420')">Days</a>`)
  const { sessionId } = await app.open('http://form.example/days')
  await press(sessionId, 'Days', (await pageOf(sessionId)).elements)
  await expect.poll(async () => (await pageOf(sessionId)).elements[0]?.text).toBe('Day')
  await press(sessionId, 'Day', (await pageOf(sessionId)).elements)
  await press(sessionId, '3 Jan', (await pageOf(sessionId)).elements)
  expect((await pageOf(sessionId)).elements[0]?.value).toBe('3 Jan')
})

test('whoever looks gets a new picture with each change, until the page is closed', async () => {
  const button = `<button onclick="document.body.style.background = 'red'">Red</button>`
  app.world.page('http://film.example/', `<title>Film</title>${button}`)
  const { sessionId, targetId } = await app.open('http://film.example/')
  const stream = await app.ask(`/stream?sessionId=${sessionId}&targetId=${targetId}`)
  const events = stream.body!.pipeThrough(new TextDecoderStream()).getReader()
  const next = async (): Promise<StreamedPicture> => JSON.parse((await events.read()).value!.replace('data: ', ''))
  const first = await next()
  expect(first).toMatchObject({ w: 1280, h: 800, url: 'http://film.example/', title: 'Film' })
  await app.act(sessionId, 'click', { element: 0, elementText: 'Red' })
  await expect.poll(async () => (await next()).image).not.toBe(first.image)
  // Of many changes in a row the last one counts.
  const many = `for (let i = 0; i < 20; i += 1) {
    document.body.style.background = 'rgb(0, ' + i * 10 + ', 0)'
    await new Promise(requestAnimationFrame)
  }
  document.body.style.background = 'blue'`
  await app.act(sessionId, 'runcode', { code: many })
  const corner = `const canvas = new OffscreenCanvas(9, 9).getContext('2d')
    canvas.drawImage(await createImageBitmap(await (await fetch(input)).blob()), -600, -600)
    return [...canvas.getImageData(0, 0, 1, 1).data].map((part) => Math.round(part / 20)).join()`
  const seen = async () =>
    (await app.act<{ result: string }>(sessionId, 'runcode', { code: corner, input: (await next()).image })).result
  await expect.poll(seen).toBe('0,0,13,13')
  await app.ask('/close', { sessionId })
  while (!(await events.read()).done);
})

test('a profile keeps its sign-ins, takes them along under a new name, and forgets them', async () => {
  const signIn = { headers: { 'Set-Cookie': 'user=Ann; Max-Age=9999' }, text: '<h1>Welcome</h1>' }
  app.world.page('http://club.example/sign-in', signIn)
  app.world.page(
    'http://club.example/',
    '<h1></h1><script>document.querySelector("h1").textContent = document.cookie || "nobody"</script>',
  )
  const whoIs = async (profile: string) =>
    (await pageOf((await app.open('http://club.example/', { profile })).sessionId)).text
  await app.open('http://club.example/sign-in', { profile: 'home' })
  await app.ask('/profile/rename', { from: 'home', to: 'club' })
  expect(await whoIs('club')).toBe('user=Ann')
  await app.ask('/profile/clear', { profile: '' })
  expect(await whoIs('club')).toBe('nobody')
})

test('a page that is nobody’s has no sign-ins, and leaves nothing behind', async () => {
  const kept = `document.body.textContent = document.cookie + (localStorage.user ?? '') || 'nobody'`
  const signIn = { headers: { 'Set-Cookie': 'user=Ann' }, text: '<h1>Welcome</h1>' }
  app.world.page('http://guests.example/sign-in', signIn)
  app.world.page('http://guests.example/', `<body><script>${kept}</script>`)
  app.world.page('http://notes.example/', `<body><script>${kept}; localStorage.user = 'Ann'</script>`)
  const open = async (url: string, profile: string) => {
    const { sessionId } = await app.open(url, { profile })
    const { text } = await pageOf(sessionId)
    await app.ask('/close', { sessionId })
    return text
  }
  const isKnown = async (host: string) => {
    const answer = await app.ask('/profile/known', { profile: 'home', urls: [`http://${host}/`] })
    return (await answer.json()).isKnown
  }
  await open('http://guests.example/sign-in', 'home:nobody')
  await open('http://notes.example/', 'home:nobody')
  expect([await open('http://guests.example/', 'home:nobody'), await isKnown('guests.example')]).toEqual([
    'nobody',
    false,
  ])
  expect([await open('http://notes.example/', 'home'), await isKnown('notes.example')]).toEqual(['nobody', true])
  await open('http://guests.example/sign-in', 'home')
  const before = app.world.asked.length
  expect([await isKnown('guests.example'), await isKnown('never.example'), app.world.asked.length]).toEqual([
    true,
    false,
    before,
  ])
  expect(await open('http://guests.example/', 'home:nobody')).toBe('nobody')
  expect(await open('http://notes.example/', 'home:nobody')).toBe('nobody')
})

test('pages that were seen are found again by the devices that share a key', async () => {
  const key = 'a key that devices share'
  for (const url of ['http://news.example/lakes', 'http://shop.example/', 'file:///etc']) {
    await app.ask('/browser-history', { key, url })
  }
  const find = async (query: string) =>
    (await app.ask(`/browser-history?${new URLSearchParams({ key, q: query })}`)).json()
  expect(await find('Lakes')).toMatchObject({ items: [{ url: 'http://news.example/lakes', host: 'news.example' }] })
  expect((await find('')).items).toHaveLength(2)
  const others = 'a key of somebody else'
  await app.ask('/browser-history', { key: others, url: 'http://news.example/' })
  expect((await app.ask('/browser-history/clear', {})).status).toBe(400)
  await app.ask('/browser-history/clear', { key })
  expect(await find('')).toEqual({ ok: true, items: [] })
  const left = await (await app.ask(`/browser-history?${new URLSearchParams({ key: others })}`)).json()
  expect(left.items).toHaveLength(1)
})

test('what the browser has done for one device is told to the others that share its key', async () => {
  const key = 'a key that devices share'
  const task = { id: 'a', title: 'Book a table', status: 'working' }
  await app.ask('/tasks', { key, task })
  await app.ask('/tasks', { key, task: { id: 'b', title: 'Find a lamp' } })
  await app.ask('/tasks', { key, task: { ...task, status: 'done' } })
  const tasksOf = async (asked: string) => (await app.ask(`/tasks?${new URLSearchParams({ key: asked })}`)).json()
  const { tasks } = await tasksOf(key)
  expect(tasks).toHaveLength(2)
  expect(tasks).toContainEqual({ ...task, status: 'done' })
  expect(await tasksOf('the key of somebody else')).toEqual({ ok: true, tasks: [] })
  expect((await app.ask('/tasks', { key, task: { title: 'Nobody’s' } })).status).toBe(400)
})

test('without a browser every route says how to get one', async () => {
  const bare = localApp({ CHROME_PATH: '/nowhere/chromium' })
  const limits = await (await bare.ask('/live-view/limits')).json()
  expect(limits.browser).toMatchObject({ ready: false, reason: expect.stringContaining('Install Chromium') })
  const refused = await bare.ask('/live-view/session', { body: { url: 'https://lakes.example' } })
  expect(await refused.json()).toEqual({ ok: false, code: 'NO_BROWSER', error: limits.browser.reason })
})

test('what is sent as a file and is none keeps nobody waiting', async () => {
  const answer = await localApp().ask('/live-view/upload', { body: { name: 'a.txt', data: `${' '.repeat(500_000)}!` } })
  expect(await answer.json()).toMatchObject({ ok: false, code: 'BAD_REQUEST' })
})

test.runIf(process.platform === 'linux')('the browser ends with the server', async () => {
  const short = await startBrowserApp(inject('chromium'))
  await short.open('')
  const running = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).includes(short.dataDir)
  expect(running()).toBe(true)
  await short.end()
  await expect.poll(running).toBe(false)
})

test('a page that never comes to rest can be left', async () => {
  app.world.page('http://busy.example/', '<h1>Busy</h1>')
  app.world.page('http://busy.example/calm', '<h1>Calm</h1>')
  const { sessionId } = await app.open('http://busy.example/')
  void app.ask('/act', { sessionId, action: 'runcode', code: 'for (;;);' })
  await app.act(sessionId, 'navigate', { url: 'http://busy.example/calm' })
  expect((await pageOf(sessionId)).headings).toEqual(['Calm'])
})

test('a page that shares a worker with others comes to rest', async () => {
  const text = 'onconnect = ({ ports: [page] }) => page.postMessage("Hello")'
  app.world.page('http://shared.example/worker.js', { text, headers: { 'Content-Type': 'text/javascript' } })
  app.world.page(
    'http://shared.example/',
    `<p>Nobody</p><script>
      new SharedWorker('/worker.js').port.onmessage = ({ data }) => document.querySelector('p').textContent = data
    </script>`,
  )
  const { sessionId } = await app.open('http://shared.example/')
  const start = Date.now()
  await app.act(sessionId, 'waitready', { timeoutMs: 20_000 })
  expect(Date.now() - start).toBeLessThan(10_000)
  expect((await pageOf(sessionId)).text).toBe('Hello')
})

test('a page that does not answer leaves the one before it as it was', async () => {
  app.world.page('http://here.example/', '<h1>Here</h1>')
  const { sessionId } = await app.open('http://here.example/')
  for (const [url, error] of [
    ['http://gone.example/', 'There is no gone.example.'],
    ['https://here.example/', 'here.example has no secure connection.'],
  ]) {
    const answer = await (await app.ask('/act', { sessionId, action: 'navigate', url })).json()
    expect(answer).toMatchObject({ ok: false, error })
    expect((await pageOf(sessionId)).headings).toEqual(['Here'])
  }
})

test.each([
  ['a day of a calendar', '<table><tr><td>27<td>28</table>', '28'],
  ['a size that the keys reach', '<span tabindex=0>M</span>', 'M'],
  ['a card that shows a hand', '<div style="cursor:pointer"><h3>Helmet</h3><p>29 euros</p></div>', 'Helmet 29 euros'],
  ['a painted box', '<input type=checkbox id=b style="opacity:0"><label for=b>Gift wrap</label>', 'Gift wrap'],
  ['a button with a mere picture', '<button><svg><use href="#icon-trash"></use></svg>&nbsp;</button>', 'trash'],
  ['plain words in marks', '<p>Take the <b>red</b> one</p>', 'Take the red one'],
])('%s can be clicked', async (_, markup, name) => {
  app.world.page(
    'http://plain.example/',
    `<main>${markup}</main><p id=out></p><script>
      document.querySelector('main').onclick = ({ target }) => { out.textContent = 'Clicked ' + target.localName }</script>`,
  )
  const { sessionId } = await app.open('http://plain.example/')
  const { elements } = await pageOf(sessionId)
  const element = elements.find(({ text }) => text === name)?.i
  await app.act(sessionId, 'click', { element, elementText: name })
  expect((await pageOf(sessionId)).text).toContain('Clicked')
  await app.ask('/close', { sessionId })
})
