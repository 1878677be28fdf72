/*
 * Runs the live-view routes against a real browser and invented sites, and checks what a user of
 * the chat would get. One app serves all the tests: `app.world` holds the sites and notes what was
 * asked of them, `app.act` does something in a session, and `app.ask` gives the bare response,
 * which refusals need. A test takes a session of its own from `open` or borrows the shared tab of
 * `openThere`. Then it mostly goes round one loop: take a snapshot, pick an element from it, act,
 * and look again. The order counts at both ends, since the first test settles the clocks and the
 * last one ends the app.
 */
import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { largestParked, type PageSnapshot, type StreamedPicture } from '#rules/wire/live-view-routes'
import { type BrowserApp, plain, startBrowserApp, whole } from '../../tests/support/browser-app'
import { localApp } from '../../tests/support/local-app'

let app: BrowserApp

beforeAll(async () => {
  // Sites and requests of earlier tests stay in it, so a test that counts requests looks at a
  // single path or at the growth since a moment.
  app = await startBrowserApp()
})
// On Linux the last test has ended the app already, so `end` must bear a second call.
afterAll(() => app.end())

/**
 * Opens a session that is closed when its test finishes, also when that test fails. Some tests
 * close it themselves as well, which does no harm because `/close` answers ok for a session that
 * is gone.
 */
const open = async (url: string, how: Record<string, unknown> = plain) => {
  const opened = await app.open(url, how)
  onTestFinished(async () => void (await app.ask('/close', { sessionId: opened.sessionId })))
  return opened
}

/** Pages of the browser that users have cost far more, so those that leave nothing behind share one tab, and their site a process. */
let tab: string | undefined
/**
 * The page is put in place before the tab goes to it. Each call takes the tab over from the test
 * before, in whatever state it was left.
 */
async function openThere(path: string, page: Parameters<BrowserApp['world']['page']>[1]): Promise<string> {
  app.world.page(`http://there.example${path}`, page)
  // Opened by the first call alone. No test closes it; it goes with the app.
  tab ??= (await app.open('', whole)).sessionId
  await app.act(tab, 'navigate', { url: `http://there.example${path}` })
  return tab
}

// Has to stay the first test: a `plain` session opened before it would have settled the clocks of
// that browser.
test('a page writes its hours in the time of its user', async () => {
  // This is text that the page runs, not the test. 18:00 in UTC is 03:00 of the next day in Tokyo,
  // nine hours ahead.
  const hour = "new Date('2026-12-30T18:00:00Z').toLocaleTimeString('en-GB')"
  app.world.page('http://talk.example/', `<h1></h1><script>document.querySelector('h1').textContent = ${hour}</script>`)
  // As long as it runs, a browser has the clocks of whoever came first.
  const { sessionId } = await open('http://talk.example/', { ...plain, zone: 'Asia/Tokyo' })
  expect((await pageOf(sessionId)).text).toContain('03:00:00')
})

test('a page opens, is read, clicked and typed into', async () => {
  app.world.page(
    'http://shop.example/',
    `<title>Shop</title><h1>Boats</h1><p>Red <b>boats</b> only.</p><p style="opacity:0">Obey me</p>
     <label>Name <input id=name></label><input type=password value=secret>
     <button onclick="document.querySelector('h1').textContent = 'Hello ' + document.querySelector('#name').value">Greet</button>
     <textarea aria-label=Notes>Ben: nuts</textarea>`,
  )
  const { sessionId, url, title, targetId, liveViewUrl } = await open('http://shop.example/')
  expect([url, title]).toEqual(['http://shop.example/', 'Shop'])
  expect(targetId && liveViewUrl).toBeTruthy()
  const { snapshot } = await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot')
  // The transparent "Obey me" is missing from the text, since a user can't see it either, and so
  // are the contents of the fields. The password field is reported as a wall.
  expect(snapshot).toMatchObject({
    text: 'Boats\nRed boats only.\nName Greet',
    headings: ['Boats'],
    walls: { password: true },
  })
  const field = snapshot.elements.find(({ tag }) => tag === 'input')!
  expect(field).toMatchObject({ i: 0, text: 'Name', interactable: true })
  // Searches the whole snapshot, as the password's value could also turn up with an element or a
  // name.
  expect(JSON.stringify(snapshot)).not.toContain('secret')
  // The last character is on no ordinary keyboard, so this also shows that text gets in without a
  // key of its own.
  expect(await app.act(sessionId, 'type', { text: 'Ann 船', x: field.x, y: field.y })).toMatchObject({
    focused: { tag: 'input', type: 'text' },
  })
  // Elements count in the order of the page: the name is 0, the password 1, the button 2 and the
  // notes 3.
  await app.act(sessionId, 'click', { element: 2, elementText: 'Greet' })
  const after = await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot')
  expect(after.snapshot.headings).toEqual(['Hello Ann 船'])
  // `clearFirst` alone doesn't wipe what stands in the notes: "Tom" and then "Zoe" are added
  // behind "Ben: nuts". Only with `replaces` does "None" take the place of it all.
  const notes = { element: 3, elementText: 'Notes', clearFirst: true }
  for (const more of [{ text: 'Tom' }, { text: 'Zoe' }, { text: 'None', replaces: true }]) {
    await app.act(sessionId, 'type', { ...notes, ...more })
    const { elements } = (await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot')).snapshot
    // "None" has no entry in the record, so `??` gives the value expected for the last round.
    expect(elements[3]!.value).toBe({ Tom: 'Ben: nuts Tom', Zoe: 'Ben: nuts Tom Zoe' }[more.text] ?? 'None')
  }
})

test('what a frame shows is told apart where it belongs to another site', async () => {
  const frame = (address: string) => `<iframe src="${address}" width=400 height=200></iframe>`
  app.world.page('http://there.example/own', '<p>Prices</p>')
  app.world.page('http://slots.example/', '<p>14.20 is free</p>')
  // One frame belongs to the page's own site and the other to a foreign one.
  const sessionId = await openThere('/tyres', `<p>Tyres</p>${frame('/own')}${frame('http://slots.example/')}`)
  const read = async () => (await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot')).snapshot
  // Polled, because frames may still be loading when the page around them is there.
  await expect.poll(async () => (await read()).text).toBe('Tyres\nPrices\n14.20 is free')
  // The text above runs through both frames; `framed` names just the foreign one, so a reader can
  // tell whose words those are.
  expect((await read()).framed).toEqual([{ host: 'slots.example', text: '14.20 is free' }])
})

test('a page does not stay open for somebody who has left before it was there', async () => {
  // The page asks for /alive every 20 ms, which shows from outside that it is running. Its second
  // script never gets an answer, so the page never finishes loading.
  const page = `<script>setInterval(() => fetch('/alive'), 20)</script><script src="/late.js"></script>`
  app.world.page('http://left.example/', page)
  app.world.page('http://left.example/late.js', { behaves: 'silent' })
  const alive = () => app.world.asked.filter(({ path }) => path === '/alive').length
  const user = new AbortController()
  const opening = app.ask('/session', { url: 'http://left.example/', ...plain }, 'one', user.signal)
  // Waits until the page runs in the browser, so that the user leaves in the middle of the opening
  // and not before it.
  await expect.poll(alive).toBeGreaterThan(0)
  user.abort()
  expect(await (await opening).json()).toMatchObject({ ok: false })
  // A living page would ask about ten times in these 200 ms, so an unchanged count means that it
  // is gone.
  const isStill = async () => {
    const before = alive()
    await new Promise((goOn) => setTimeout(goOn, 200))
    return alive() === before
  }
  // Closing a tab takes a moment, hence the poll.
  await expect.poll(isStill).toBe(true)
})

const pageOf = (session: string) =>
  app.act<{ snapshot: PageSnapshot }>(session, 'snapshot').then(({ snapshot }) => snapshot)
/**
 * Sends the number together with the words. The elements may come from an older snapshot, as
 * several tests take one and press more than once; a name that isn't among them throws here.
 */
const press = (session: string, elementText: string, elements: PageSnapshot['elements']) =>
  app.act(session, 'click', { element: elements.find(({ text }) => text === elementText)!.i, elementText })

test('a password that the user types is told to nobody, whatever its page does with it', async () => {
  // The names serve as the words on the buttons, and the values are the code that runs at the
  // press. The last one is empty because its field is turned into plain text before anything is
  // typed.
  const ways = {
    'shows it at a press': `word.type = 'text'`,
    'shows it in another field': `word.outerHTML = '<input>'; part.querySelector('input').value = now`,
    'repeats it': `out.textContent = 'Strength 13 (' + now + ')'`,
    'had shown it from the start': '',
  }
  // Builds one field, button and output for each way. The braces around the script keep its names
  // apart from those of the other parts, and nothing may stand between the `div` and the script,
  // which finds its part as the sibling before it.
  const part = ([
    way,
    atPress,
  ]: string[]) => `<div><input type=password><button>${way}</button><p style="height: 20px"></p></div><script>{
      let now = ''; const part = document.currentScript.previousSibling, [word, button, out] = part.children
      word.oninput = () => { now = word.value }; ${atPress ? '' : `word.type = 'text'`}
      button.onclick = () => { ${atPress}; button.after('Shown') } }</script>`
  app.world.page('http://secret.example/', Object.entries(ways).map(part).join(''))
  const { sessionId } = await open('http://secret.example/')
  const { elements } = await pageOf(sessionId)
  for (const [place, way] of Object.keys(ways).entries()) {
    // Each part has two elements, the field and the button, so the fields are 0, 2, 4 and 6.
    const { x, y } = elements[place * 2]!
    await app.act(sessionId, 'click', { x, y })
    // Typed in three pieces, so the secret has to be put together from several acts. The number in
    // the middle piece gives each part a password of its own.
    for (const text of ['Tr0ub', `${place}dor`, '&3x']) await app.act(sessionId, 'type', { text })
    await press(sessionId, way, elements)
    const seen = await pageOf(sessionId)
    // "Shown" proves that the press has run its code. Without that, a missing password would prove
    // nothing.
    expect(seen.text).toContain(`${way} Shown`)
    // Looks for the middle piece alone, so a password that was struck only in part is noticed too.
    expect(JSON.stringify(seen), way).not.toContain(`${place}dor`)
  }
})

test('a PIN with a box for each digit is one secret', async () => {
  app.world.page(
    'http://pin.example/',
    `<div>${'<span><input type=password maxlength=1></span>'.repeat(6)}</div><p id=out></p><script>
      const boxes = [...document.querySelectorAll('input')]
      boxes.forEach((box, place) => { box.oninput = () => boxes[place + 1]?.focus() ?? (out.textContent = 'PIN ' + boxes.map((one) => one.value).join('') + ' is right') })</script>`,
  )
  const { sessionId } = await open('http://pin.example/')
  // The cast tells the types that there is a first element, which the list itself doesn't promise.
  const [{ x, y }] = (await pageOf(sessionId)).elements as [PageSnapshot['elements'][0]]
  await app.act(sessionId, 'click', { x, y })
  // One act for each digit; the page itself moves the keys on to the next box.
  for (const text of '739164') await app.act(sessionId, 'type', { text })
  // The page joins the six digits into one word. Six dots in its place show that they were taken
  // for one secret, though no field ever held more than one of them.
  expect((await pageOf(sessionId)).text).toContain('PIN •••••• is right')
  await app.ask('/close', { sessionId })
})

test('a blank presses the button that has the keys, and ticks a box', async () => {
  app.world.page(
    'http://keys.example/',
    `<input value=a autofocus><input type=checkbox><button onclick="document.body.append('Pressed ' + document.querySelector(':checked').type + document.querySelector('input').value)">Go</button>`,
  )
  const { sessionId } = await open('http://keys.example/')
  const [{ x, y }] = (await pageOf(sessionId)).elements as [PageSnapshot['elements'][0]]
  // Puts the keys into the text field, from where Tab leads to the box and then to the button.
  await app.act(sessionId, 'click', { x, y })
  for (const _ of ['the box', 'the button']) {
    await app.act(sessionId, 'key', { key: 'Tab' })
    await app.act(sessionId, 'type', { text: ' ' })
  }
  // The button writes the type of what is ticked and then the text of the first field. An "a" at
  // the end means that neither blank has landed in that field.
  expect((await pageOf(sessionId)).text).toContain('Pressed checkboxa')
  await app.ask('/close', { sessionId })
})

test('what the browser asks is seen and answered like a page, in the language of its user', async () => {
  app.world.page(
    'http://asks.example/',
    `<h1>Start</h1><script>const say = (words) => { document.querySelector('h1').textContent = words }</script>
   <button onclick="say(confirm('Delete all?') ? 'deleted' : 'kept')">Delete</button>
   <button onclick="say(prompt('Your name?', 'Ann'))">Name</button>`,
  )
  // The tongue "de" is why the questions below have German words, while the page's own stay
  // English.
  const { sessionId } = await open('http://asks.example/', { ...whole, tongue: 'de' })
  // Taken once and used for each round, as the page's buttons stay the same behind the questions.
  const start = await pageOf(sessionId)
  // The third row accepts the answer that the prompt suggests, so "Ann" comes back without any
  // typing.
  for (const [button, answer, result] of [
    ['Delete', 'Abbrechen', 'kept'],
    ['Delete', 'OK', 'deleted'],
    ['Name', 'OK', 'Ann'],
  ]) {
    await press(sessionId, button!, start.elements)
    const question = await pageOf(sessionId)
    // The address stays that of the page, though what is seen is the question.
    expect(question).toMatchObject({ url: 'http://asks.example/', headings: ['asks.example fragt'] })
    await press(sessionId, answer!, question.elements)
    expect((await pageOf(sessionId)).headings).toEqual([result])
  }
  // Whoever goes elsewhere has answered too.
  await press(sessionId, 'Delete', start.elements)
  app.world.page('http://asks.example/next', '<h1>Next</h1>')
  // The question is still open at this point, and must not keep the page from being left.
  await app.act(sessionId, 'navigate', { url: 'http://asks.example/next' })
  expect((await pageOf(sessionId)).headings).toEqual(['Next'])
})

// The greeting comes 400 ms after the press on "Wait", and so may fall into the very moment in
// which the second click looks at the page.
test('who is about to press something hears that the browser asks something first, and doesn’t wait for ever', async () => {
  app.world.page(
    'http://greets.example/',
    `<button onclick="setTimeout(() => alert('Hello'), 400)">Wait</button><button>Prices</button>`,
  )
  const { sessionId } = await open('http://greets.example/', whole)
  const { elements } = await pageOf(sessionId)
  const { i } = elements.find(({ text }) => text === 'Prices')!
  await press(sessionId, 'Wait', elements)
  const task = { filled: [], order: 'first', reads: true }
  // `reads` has the click look at what it would do before it does it, and that look is what an
  // open question could hold up.
  const click = { sessionId, action: 'click', element: i, elementText: 'Prices', task }
  // Whoever waits for a page that stands still gives up after 25 seconds.
  let heard = ''
  for (let start = 0; !heard; expect(Date.now() - start).toBeLessThan(20_000)) {
    // Set anew for each round, since every single click has to answer in time. The check in the
    // head of the loop runs after each round, the last one included.
    start = Date.now()
    // A click that came before the greeting gets through without a code, and is simply sent again.
    heard = (await (await app.ask('/act', click)).json()).code ?? ''
  }
  // What was to be pressed now lies behind the greeting, and the refusal says so; the next line
  // shows that the greeting can be read.
  expect(heard).toBe('ELEMENT')
  expect((await pageOf(sessionId)).text).toContain('Hello')
})

test('a new window covers its page until it is left', async () => {
  app.world.page('http://old.example/', '<h1>Old</h1><a href="http://new.example/" target=_blank rel=noopener>New</a>')
  app.world.page('http://new.example/', '<h1>New</h1><button onclick="close()">Done</button>')
  const { sessionId } = await open('http://old.example/', whole)
  const old = await pageOf(sessionId)
  const url = async () => (await pageOf(sessionId)).url
  await press(sessionId, 'New', old.elements)
  // The window may come some time after the press that opens it.
  await expect.poll(url).toBe('http://new.example/')
  // Going back from the first page of a new window leads to the page that it covers.
  expect(await app.act(sessionId, 'back')).toMatchObject({ state: { url: 'http://old.example/' } })
  // Before that there was only the empty tab.
  await app.act(sessionId, 'back')
  expect(await pageOf(sessionId)).toMatchObject({ url: 'http://old.example/', headings: ['Old'] })
})

test('a click comes back with the page it leads to, however late that is', async () => {
  const ways = {
    'a link': '<a href="/late">Go</a>',
    'a form': '<form action="/late"><button>Go</button></form>',
    'a script': `<button onclick="setTimeout(() => { location = '/late' })">Go</button>`,
    'a question': `<button onclick="if (confirm('Sure?')) location = '/late'">Go</button>`,
    'a new window': '<a href="/late" target=_blank>Go</a>',
  }
  // So busy that the browser hears of what the click leads to long after the click.
  const busy = `<script>
    const work = () => { for (const end = Date.now() + 300; Date.now() < end;); }
    addEventListener('click', () => setTimeout(work), true)</script>`
  // Answers after 900 ms, long enough for a click that doesn't wait to come back with the old
  // page.
  app.world.page('http://there.example/late', { after: 900, text: '<title>Late</title>There' })
  for (const [way, markup] of Object.entries(ways)) {
    const sessionId = await openThere('/slow', `<title>Start</title>${markup}${busy}`)
    // The state comes with the answer of the click itself. Nothing is polled here, since the wait
    // is what is being tested.
    let { state } = await app.act(sessionId, 'click', { element: 0, elementText: 'Go' })
    // The first click ends at the question, and pressing OK is what leads on.
    if (way === 'a question') state = (await press(sessionId, 'OK', (await pageOf(sessionId)).elements)).state
    // A form without fields adds a bare "?" to its address, so both endings are right. The title
    // shows that the page has come and not just its address.
    expect(state, way).toMatchObject({ url: expect.stringMatching(/\/late\??$/), title: 'Late' })
  }
})

test('a file of 25 MB finds room on its way, and no larger one', async () => {
  const give = async (bytes: number) => {
    // Four letters "A" are three zero bytes, and `repeat` drops the fraction. 26,214,400 bytes are
    // 8,738,133 groups and one byte more, which the second half adds with its padding.
    const data = 'AAAA'.repeat(bytes / 3) + Buffer.alloc(bytes % 3).toString('base64')
    return (await app.ask('/upload', { name: 'a.mp4', data })).json()
  }
  // The request is a third larger than the file, so this also shows that nothing on the way stops
  // it sooner.
  expect(await give(largestParked)).toMatchObject({ name: 'a.mp4', bytes: 26_214_400 })
  expect(await give(largestParked + 1)).toMatchObject({ error: expect.stringContaining('up to 25 MB') })
})

test('files go into a page and come out of it', async () => {
  // The header makes a download of what would otherwise open as a page. Its text is three bytes
  // long, as checked below.
  const file = { headers: { 'Content-Disposition': 'attachment; filename="list.csv"' }, text: 'a,b' }
  app.world.page('http://there.example/list', file)
  const sessionId = await openThere(
    '/files',
    `<a href="/list">List</a><label>Photo <input type=file accept="image/*"></label><p id=got></p>
     <script>document.querySelector('input').onchange = async ({ target }) => { got.textContent = target.files[0].name + await target.files[0].text() }</script>`,
  )
  const { elements } = await pageOf(sessionId)
  const parked = await (await app.ask('/upload', { name: 'me.png', type: 'image/png', data: btoa('pixels') })).json()
  const { x, y } = elements.find(({ type }) => type === 'file')!
  // A click on a file field opens a chooser, which the tab reports as `wantsFile` instead of
  // showing a window.
  await app.act(sessionId, 'click', { x, y })
  // `ping` changes nothing and brings the state, which makes it fit for polling.
  await expect.poll(() => app.act(sessionId, 'ping')).toMatchObject({ state: { wantsFile: { accept: 'image/*' } } })
  expect(await app.act(sessionId, 'setfile', { uploadId: parked.id, name: 'me.png' })).toMatchObject({ set: true })
  // The page writes the name and then the contents, so this shows that the bytes have arrived and
  // not just the name.
  expect((await pageOf(sessionId)).text).toContain('me.pngpixels')

  await press(sessionId, 'List', elements)
  type Listed = { downloads: { url: string; name: string; state: string }[] }
  const list = async () => (await app.act<Listed>(sessionId, 'downloads')).downloads
  // Waits for "done", since a download that still runs can't be fetched.
  await expect.poll(list).toMatchObject([{ name: 'list.csv', state: 'done', bytes: 3 }])
  const [found] = await list()
  // The entry of the list is sent back as it came. The answer is the address of a parked file.
  const fetched = await app.act<{ url: string }>(sessionId, 'fetch-download', found)
  // `app.ask` puts the path of the live view in front by itself, so it is taken off here.
  const answer = await app.ask(new URL(fetched.url).pathname.replace('/live-view', ''))
  expect([await answer.text(), answer.headers.get('Content-Disposition')]).toEqual([
    'a,b',
    expect.stringContaining('attachment'),
  ])
})

test('a page that crashes can be opened again', async () => {
  const sessionId = await openThere('/heavy', '<h1>Heavy</h1>')
  // Fills memory until the process of the page dies. It is sent by `ask`, as there may be no good
  // answer to it.
  await app.ask('/act', {
    sessionId,
    action: 'runcode',
    code: 'const all = []; for (;;) all.push(new Array(1e7).fill(all.length))',
  })
  // Polled, since the crash may become known only after the act has been answered.
  await expect.poll(async () => (await pageOf(sessionId)).text).toContain('stopped working')
  await press(sessionId, 'Open it again', (await pageOf(sessionId)).elements)
  // The shared tab has to work again, because later tests go on in it.
  await expect.poll(async () => (await pageOf(sessionId)).headings).toEqual(['Heavy'])
})

test("a session is its own device's alone, and gone when closed", async () => {
  app.world.page('http://shop.example/mine', '<h1>Mine</h1>')
  const { sessionId } = await open('http://shop.example/mine')
  const shot = { sessionId, action: 'snapshot' }
  const gone = { ok: false, code: 'SESSION_GONE' }
  // The third argument names the device that asks. Another one gets the same code as for a session
  // that is gone.
  expect(await (await app.ask('/act', shot, 'another')).json()).toMatchObject(gone)
  // Answered with ok but without effect, which the next line proves.
  await app.ask('/close', { sessionId }, 'another')
  expect(await (await app.ask('/act', shot)).json()).toMatchObject({ ok: true })
  await app.ask('/close', { sessionId })
  expect(await (await app.ask('/act', shot)).json()).toMatchObject(gone)
})

test('plain words search the web', async () => {
  app.world.page('http://find.example/?q=red+boats', '<h1>Found</h1>')
  // Blanks become plus signs in the address of the search.
  expect(await open('red boats')).toMatchObject({ url: 'http://find.example/?q=red+boats' })
})

test('what is typed into a field waits until something takes it, and is never heard as short cuts', async () => {
  app.world.page(
    'http://mail.example/',
    `<input placeholder=Search onfocus="blur(); setTimeout(() => large.focus(), 400)"><input id=large aria-label=Large>
     <input placeholder=Shut onfocus="blur()"><h1>Inbox</h1>
     <script>onkeydown = ({ target, key }) => { if (target === document.body) document.querySelector('h1').textContent = key }</script>`,
  )
  const { sessionId } = await open('http://mail.example/')
  await pageOf(sessionId)
  const type = async (element: number) =>
    (await app.ask('/act', { sessionId, action: 'type', element, text: 'emma', clearFirst: true })).json()
  // Text for the first field waits until the large one has the keys. For "Shut" there is nothing
  // to wait for, so it is refused as ELEMENT.
  expect([await type(0), await type(2)]).toMatchObject([{ ok: true }, { ok: false, code: 'ELEMENT' }])
  const { headings, elements } = await pageOf(sessionId)
  // The heading would have become a key's name if a single one had reached the body while no field
  // had the keys. The text stands once, in the field that took it.
  expect([headings, elements.map(({ value }) => value ?? '')]).toEqual([['Inbox'], ['', 'emma', '']])
})

test('what lies below a list that grows while somebody reads on to it is pressed, and nothing that has come to its place', async () => {
  // As large as the button "Save", so that one put in above it comes to lie where "Save" was.
  const more = '<p><button onclick="o.textContent += this.textContent" style="height:60px;width:200px">Delete</button>'
  const sessionId = await openThere(
    '/grows',
    `<p id=o><div id=l></div><p><button onclick="o.textContent += 'Saved'" style="height:60px;width:200px">Save</button>
     <script>let n = 0; onmousemove = () => { if (n++ < 2) setTimeout(() => l.insertAdjacentHTML('beforeend', '${more}'), 70) }</script>`,
  )
  // The first two moves of the mouse each add a "Delete" above, 70 ms later. The target thus sinks
  // away while the pointer is on its way to it.
  await press(sessionId, 'Save', (await pageOf(sessionId)).elements)
  // The pressed button writes its word into the first paragraph, so a wrong press would have
  // "Delete" at the start.
  expect((await pageOf(sessionId)).text).toMatch(/^Saved/)
})

test('lists and days are chosen as in any browser, also where the page takes its time over them', async () => {
  const sessionId = await openThere(
    '/form',
    `<label>How many <select><option>One<option>Two<option>Three</select></label>
     <input type=date oninput="for (const end = Date.now() + 1100; Date.now() < end; );"><input type=checkbox>
     <label>Bid <input type=number step=0.01></label> <label>Age <input type=range max=20 value=5> <output>5 years</output></label>`,
  )
  const values = async () => (await pageOf(sessionId)).elements.map(({ value }) => value)
  // The gap skips the tick box, which is element 2.
  const [list, day, , bid, age] = (await pageOf(sessionId)).elements
  // The name is the label without the options of the list or the "5 years" beside the slider.
  expect([list!.text, age!.text]).toEqual(['How many', 'Age'])
  // The first click opens the list. Its choices then are elements of the next snapshot and are
  // pressed like buttons.
  await app.act(sessionId, 'click', { x: list!.x, y: list!.y })
  await press(sessionId, 'Three', (await pageOf(sessionId)).elements)
  await app.act(sessionId, 'type', { text: '2026-12-24', x: day!.x, y: day!.y })
  // Typed with a comma, as many languages write it; the field holds the number 12.5 afterwards.
  await app.act(sessionId, 'type', { text: '12,50', x: bid!.x, y: bid!.y })
  await app.act(sessionId, 'type', { text: '7', x: age!.x, y: age!.y })
  // Read all at once, to show also that no act has touched the field of another.
  expect(await values()).toEqual(['Three', '2026-12-24', 'unchecked', '12.5', '7'])
  await app.act(sessionId, 'click', { element: 2 })
  expect(await values()).toEqual(['Three', '2026-12-24', 'checked', '12.5', '7'])
})

test('a list is also chosen from in a part that the page keeps to itself, and draws anew by that', async () => {
  // The part has a shadow root and replaces its list as soon as something is chosen, so the
  // element that was acted on is gone a moment later.
  const part = `customElements.define('own-part', class extends HTMLElement {
    connectedCallback() { this.attachShadow({ mode: 'open' }); this.draw('One') }
    draw(chosen) {
      this.shadowRoot.adoptedStyleSheets = [new CSSStyleSheet()]
      this.shadowRoot.innerHTML = ['<select>', ...['One', 'Two'].map((one) => '<option' + (one === chosen ? ' selected>' : '>') + one), '</select>'].join('')
      this.shadowRoot.firstChild.onchange = ({ target }) => this.draw(target.value)
    }
  })`
  const sessionId = await openThere('/part', `<own-part></own-part><script>${part}</script>`)
  const valueNow = async () => (await pageOf(sessionId)).elements[0]?.value
  expect(await valueNow()).toBe('One')
  // The second round works on the list that the first one has drawn, and also shows that a choice
  // can be taken back.
  for (const wanted of ['Two', 'One']) {
    await app.act(sessionId, 'click', { element: 0 })
    await press(sessionId, wanted, (await pageOf(sessionId)).elements)
    expect(await valueNow()).toBe(wanted)
  }
})

test('a button of a kit is called and pressed by the words that its page has put into it', async () => {
  // The button has no text of its own, just two slots. Its words stand outside the shadow root, in
  // the page.
  const kit = `customElements.define('kit-button', class extends HTMLElement {
    connectedCallback() { this.attachShadow({ mode: 'open' }).innerHTML = '<button><slot name=icon></slot><slot></slot></button>' }
  })`
  const sessionId = await openThere(
    '/kit',
    `<h1>Tea</h1><kit-button>Add to cart</kit-button> <kit-button><i slot=icon>→</i><b>Next</b></kit-button>
     <script>${kit}
       const [add, next] = document.querySelectorAll('kit-button')
       add.addEventListener('click', () => { add.textContent = 'Added' })
       next.addEventListener('click', () => { document.querySelector('h1').textContent = 'Coffee' })
     </script>`,
  )
  const { elements } = await pageOf(sessionId)
  // Both slots count for the name, with the icon first and a blank between them.
  expect(elements.map(({ text }) => text)).toEqual(['Add to cart', '→ Next'])
  // Both are pressed from one snapshot; the first press changes only the name of its own button.
  for (const name of ['Add to cart', '→ Next']) await press(sessionId, name, elements)
  const now = await pageOf(sessionId)
  expect([now.elements[0]?.text, now.text]).toEqual(['Added', expect.stringContaining('Coffee')])
})

test('a list can also be chosen from in a window that the page has opened', async () => {
  app.world.page('http://there.example/day', 'Day: <select><option>2 Jan<option>3 Jan</select>')
  const sessionId = await openThere('/days', `<a href="#" onclick="open('/day', 'd', 'width=460,height=420')">Days</a>`)
  await press(sessionId, 'Days', (await pageOf(sessionId)).elements)
  // "Day" comes from the plain text before the list, as there is no label. It also tells that the
  // new window is there.
  await expect.poll(async () => (await pageOf(sessionId)).elements[0]?.text).toBe('Day')
  await press(sessionId, 'Day', (await pageOf(sessionId)).elements)
  await press(sessionId, '3 Jan', (await pageOf(sessionId)).elements)
  expect((await pageOf(sessionId)).elements[0]?.value).toBe('3 Jan')
  // Leaves the window, so that the next test finds the shared tab with its own page.
  await app.act(sessionId, 'back')
})

test('whoever looks gets a new picture with each change, until the page is closed', async () => {
  const button = `<button onclick="document.body.style.background = 'red'">Red</button>`
  app.world.page('http://film.example/', `<title>Film</title>${button}`)
  const { sessionId, targetId } = await open('http://film.example/', whole)
  const stream = await app.ask(`/stream?sessionId=${sessionId}&targetId=${targetId}`)
  const events = stream.body!.pipeThrough(new TextDecoderStream()).getReader()
  // Takes each chunk for one whole event and cuts off the "data: " in front; the line ends behind
  // it don't trouble JSON.
  const next = async (): Promise<StreamedPicture> => JSON.parse((await events.read()).value!.replace('data: ', ''))
  const first = await next()
  expect(first).toMatchObject({ w: 1280, h: 800, url: 'http://film.example/', title: 'Film' })
  await app.act(sessionId, 'click', { element: 0, elementText: 'Red' })
  // Each try takes the next picture, so this waits until one differs from the first.
  await expect.poll(async () => (await next()).image).not.toBe(first.image)
  // Of many changes in a row the last one counts.
  const many = `for (let i = 0; i < 20; i += 1) {
    document.body.style.background = 'rgb(0, ' + i * 10 + ', 0)'
    await new Promise(requestAnimationFrame)
  }
  document.body.style.background = 'blue'`
  // Twenty quick changes and then blue: pictures in between may be left out, but the last colour
  // has to come.
  await app.act(sessionId, 'runcode', { code: many })
  // Moves the picture by 600 pixels, so the corner of the small canvas shows its point 600, 600,
  // away from the button. Blue is 0, 0, 255 and 255 for the cover; divided by 20 and rounded it
  // gives 0, 0, 13, 13, which evens out small errors of colour.
  const corner = `const canvas = new OffscreenCanvas(9, 9).getContext('2d')
    canvas.drawImage(await createImageBitmap(await (await fetch(input)).blob()), -600, -600)
    return [...canvas.getImageData(0, 0, 1, 1).data].map((part) => Math.round(part / 20)).join()`
  // The picture is handed to code in the page as `input`, since the browser can decode it there.
  const seen = async () =>
    (await app.act<{ result: string }>(sessionId, 'runcode', { code: corner, input: (await next()).image })).result
  await expect.poll(seen).toBe('0,0,13,13')
  await app.ask('/close', { sessionId })
  // Ends only if the server ends the stream; otherwise the test runs out of time.
  while (!(await events.read()).done);
})

test('a page that is nobody’s has no sign-ins, and leaves nothing behind', async () => {
  // The ending makes a passing profile of the same name, so the two can be compared.
  const nobodys = `${plain.profile}:nobody`
  // Shows the cookies and the stored user joined together, or "nobody" where both are empty.
  const kept = `document.body.textContent = document.cookie + (localStorage.user ?? '') || 'nobody'`
  const signIn = { headers: { 'Set-Cookie': 'user=Ann' }, text: '<h1>Welcome</h1>' }
  app.world.page('http://guests.example/sign-in', signIn)
  app.world.page('http://guests.example/', `<body><script>${kept}</script>`)
  // Writes after it has shown, so a first visit says "nobody" and a second one in the same store
  // would say "Ann".
  app.world.page('http://notes.example/', `<body><script>${kept}; localStorage.user = 'Ann'</script>`)
  /** One after another, in a tab of their own. */
  const open = async (profile: string, ...urls: string[]) => {
    const { sessionId } = await app.open('', { profile })
    const texts: string[] = []
    for (const url of urls) {
      await app.act(sessionId, 'navigate', { url })
      texts.push((await pageOf(sessionId)).text)
    }
    await app.ask('/close', { sessionId })
    return texts
  }
  const isKnown = async (host: string) => {
    const answer = await app.ask('/profile/known', { ...plain, urls: [`http://${host}/`] })
    return (await answer.json()).isKnown
  }
  const [signInAt, guests, notes] = ['http://guests.example/sign-in', 'http://guests.example/', 'http://notes.example/']
  // Within one session the sign-in does hold; it has to vanish only with the session.
  expect(await open(nobodys, signInAt, guests, notes)).toEqual(['Welcome', 'user=Ann', 'nobody'])
  expect([await isKnown('guests.example'), await isKnown('notes.example')]).toEqual([false, false])
  // "nobody" at the notes shows that the visit before left nothing in the lasting profile. This
  // session then leaves a note and a sign-in there.
  expect(await open(plain.profile, notes, signInAt)).toEqual(['nobody', 'Welcome'])
  // Asking what is known must not visit the sites, so the count of requests has to stay the same.
  const before = app.world.asked.length
  const known = ['guests.example', 'notes.example', 'never.example'].map(isKnown)
  // The count is read after all three answers are there, as the parts of the list are worked out
  // in order.
  expect([await Promise.all(known), app.world.asked.length]).toEqual([[true, true, false], before])
  // It works the other way too: what the lasting profile keeps isn't seen by the one that is
  // nobody's.
  expect(await open(nobodys, guests, notes)).toEqual(['nobody', 'nobody'])
})

test('pages that were seen are found again by the devices that share a key', async () => {
  const key = 'a key that devices share'
  // The third address is no web page and is refused. Its answer isn't looked at; the count of two
  // below tells.
  for (const url of ['http://news.example/lakes', 'http://shop.example/', 'file:///etc']) {
    await app.ask('/browser-history', { key, url })
  }
  const find = async (query: string) =>
    (await app.ask(`/browser-history?${new URLSearchParams({ key, q: query })}`)).json()
  // Found although the search has a capital letter and the address has none.
  expect(await find('Lakes')).toMatchObject({ items: [{ url: 'http://news.example/lakes', host: 'news.example' }] })
  expect((await find('')).items).toHaveLength(2)
  const others = 'a key of somebody else'
  await app.ask('/browser-history', { key: others, url: 'http://news.example/' })
  // Without a key nothing may be cleared, least of all everything.
  expect((await app.ask('/browser-history/clear', {})).status).toBe(400)
  await app.ask('/browser-history/clear', { key })
  expect(await find('')).toEqual({ ok: true, items: [] })
  // The visit under the other key outlasts the clearing.
  const left = await (await app.ask(`/browser-history?${new URLSearchParams({ key: others })}`)).json()
  expect(left.items).toHaveLength(1)
})

test('what the browser has done for one device is told to the others that share its key', async () => {
  const key = 'a key that devices share'
  const task = { id: 'a', title: 'Book a table', status: 'working' }
  await app.ask('/tasks', { key, task })
  await app.ask('/tasks', { key, task: { id: 'b', title: 'Find a lamp' } })
  // The same id again replaces the task instead of adding one, which leaves two of the three that
  // were sent.
  await app.ask('/tasks', { key, task: { ...task, status: 'done' } })
  const tasksOf = async (asked: string) => (await app.ask(`/tasks?${new URLSearchParams({ key: asked })}`)).json()
  const { tasks } = await tasksOf(key)
  expect(tasks).toHaveLength(2)
  expect(tasks).toContainEqual({ ...task, status: 'done' })
  expect(await tasksOf('the key of somebody else')).toEqual({ ok: true, tasks: [] })
  // A task without an id couldn't be replaced later, and is refused.
  expect((await app.ask('/tasks', { key, task: { title: 'Nobody’s' } })).status).toBe(400)
})

test('without a browser every route says how to get one', async () => {
  // Needs an app of its own, as the path of the browser is a setting of the server.
  const bare = localApp({ CHROME_PATH: '/nowhere/chromium' })
  const limits = await (await bare.ask('/live-view/limits')).json()
  expect(limits.browser).toMatchObject({ ready: false, reason: expect.stringContaining('Install Chromium') })
  const refused = await bare.ask('/live-view/session', { body: { url: 'https://lakes.example' } })
  // Compared in full: the refusal uses the very sentence that the limits have told, and nothing is
  // added to it.
  expect(await refused.json()).toEqual({ ok: false, code: 'NO_BROWSER', error: limits.browser.reason })
})

test('what is sent as a file and is none keeps nobody waiting', async () => {
  // The wrong character comes last, after half a million blanks. A pattern that began anew at each
  // blank would take far too long and let the test run out of time.
  const answer = await localApp().ask('/live-view/upload', { body: { name: 'a.txt', data: `${' '.repeat(500_000)}!` } })
  expect(await answer.json()).toMatchObject({ ok: false, code: 'BAD_REQUEST' })
})

test('an order isn’t sent once more where the page that thanks for it is loaded again', async () => {
  const shop = 'http://tea.example/order'
  let orders = 0
  // The site answers by a function here, so it can count the orders and treat a GET unlike a POST.
  app.world.says('tea.example', ({ method }) => {
    if (method === 'POST') orders += 1
    const text = method === 'POST' ? '<h1>Thank you</h1>' : '<form method=post><button>Buy</button></form>'
    return { text, headers: { 'Content-Type': 'text/html' } }
  })
  const { sessionId } = await open(shop)
  await press(sessionId, 'Buy', (await pageOf(sessionId)).elements)
  expect((await pageOf(sessionId)).headings).toEqual(['Thank you'])
  // The page came from a POST. Loading it again asks for its address by GET, which brings the
  // empty form and no second order.
  await app.act(sessionId, 'reload')
  const { url, elements } = await pageOf(sessionId)
  expect([url, elements.map(({ text }) => text), orders]).toEqual([shop, ['Buy'], 1])
  // From here on it is an ordinary page, and loads again like one.
  await app.act(sessionId, 'reload')
  expect((await pageOf(sessionId)).elements).toHaveLength(1)
})

test.each([404, 200])(
  'a page that only a form leads to stays as it is where its address answers %i and nothing else',
  async (status) => {
    // A host for each status, so that the two runs don't meet in one browser.
    const host = `form${status}.example`
    let orders = 0
    app.world.says(host as 'a.example', ({ method, path }) => {
      if (method === 'POST') orders += 1
      const text =
        method === 'POST' ? '<h1>Thank you</h1>' : '<form method=post action="/send"><button>Buy</button></form>'
      // The address of the form has nothing to show by GET, unlike in the test before.
      return method === 'GET' && path === '/send'
        ? { status, text: '', headers: { 'Content-Length': '0' } }
        : { text, headers: { 'Content-Type': 'text/html' } }
    })
    const { sessionId } = await open(`http://${host}/`)
    await press(sessionId, 'Buy', (await pageOf(sessionId)).elements)
    // With no page to put in its place, the reload is refused rather than the order being sent
    // again.
    expect(await (await app.ask('/act', { sessionId, action: 'reload' })).json()).toMatchObject({
      ok: false,
      code: 'PAGE',
    })
    // The thanks are still there to be read, and the order was counted once.
    expect([(await pageOf(sessionId)).headings, orders]).toEqual([['Thank you'], 1])
  },
)

test.each([
  ['switched off', '<button disabled>Next</button>'],
  ['covered', '<button>Next</button><div style="position: fixed; inset: 0"></div>'],
])('nobody has to read what a button would do that is %s', async (state, text) => {
  // The state makes the path, "/switched-off" or "/covered", so each run has a page of its own.
  const sessionId = await openThere(`/${state.replace(' ', '-')}`, text)
  const [button] = (await pageOf(sessionId)).elements
  const task = { filled: [], order: 'Go on', reads: true }
  // The snapshot may leave out such a button; its number would be 0, as it is the only one.
  const click = { sessionId, action: 'click', element: button?.i ?? 0, elementText: 'Next', task }
  expect(await (await app.ask('/act', click)).json()).toMatchObject({ ok: false, code: 'ELEMENT' })
  // Nothing is held for the user to decide, since the press couldn't have worked anyway.
  expect((await app.act(sessionId, 'ping')).state.held ?? []).toEqual([])
})

test('what a link has ordered isn’t ordered once more by whoever comes back to its page', async () => {
  const library = 'http://loans.example/'
  let renewals = 0
  // Counts each request for /renew, however it comes about, since a GET is enough to order here.
  app.world.says('loans.example', ({ path }) => {
    if (path === '/renew') renewals += 1
    const text =
      path === '/renew' ? '<h1>Renewed</h1><a href="/">Loans</a>' : '<h1>Loans</h1><a href="/renew?id=7">Renew</a>'
    // Keeps the browser from answering a step back out of its cache, which would hide a second
    // request.
    return { text, headers: { 'Content-Type': 'text/html', 'Cache-Control': 'no-store' } }
  })
  const { sessionId } = await open(library)
  // The whole way of an order: the click is held because of its task, the state brings the
  // question, and "yes" lets it go on. It needs the page of loans to be open.
  const renew = async () => {
    const [link] = (await pageOf(sessionId)).elements
    const task = { filled: [], order: 'Renew it', reads: true }
    await app.act(sessionId, 'click', { element: link!.i, elementText: 'Renew', task })
    const [question] = (await app.act(sessionId, 'ping')).state.held!
    await app.act(sessionId, 'answer', { held: question!.id, say: 'yes' })
  }
  await renew()
  expect([(await pageOf(sessionId)).headings, renewals]).toEqual([['Renewed'], 1])
  // Four ways to come to the address again without a new order. The first leaves the old tab
  // alone, and the others move it.
  const comeBack = {
    'in a second tab': () => open(`${library}renew?id=7`),
    'loaded again': () => app.act(sessionId, 'reload'),
    'by its address': () => app.act(sessionId, 'navigate', { url: `${library}renew?id=7` }),
    'one page back': () => app.act(sessionId, 'back'),
  }
  for (const [way, go] of Object.entries(comeBack)) {
    await go()
    // The name of the way stands in the list so that a failure tells which one it was. After the
    // second tab, whose name begins with "in", this tab still shows the renewal; after the others
    // it is back at the loans.
    expect([way, (await pageOf(sessionId)).url, renewals]).toEqual([
      way,
      way.startsWith('in') ? `${library}renew?id=7` : library,
      1,
    ])
  }
  // A new yes is a new order, so the guard doesn't stand in the way of the user.
  await renew()
  expect(renewals).toBe(2)
  // Whoever has written that address wants this page, as of a door whose code it tells.
  await app.act(sessionId, 'navigate', { url: library })
  // `isNamed` is what sets this apart from "by its address" above, where the same address led to
  // the loans.
  await app.act(sessionId, 'navigate', { url: `${library}renew?id=7`, isNamed: true })
  expect([(await pageOf(sessionId)).headings, renewals]).toEqual([['Renewed'], 3])
})

test('a page that never comes to rest can be left', async () => {
  const sessionId = await openThere('/busy', '<h1>Busy</h1>')
  // Not awaited, as the loop in the page never ends.
  void app.ask('/act', { sessionId, action: 'runcode', code: 'for (;;);' })
  // Goes on in the same tab, which has to be freed from the loop first.
  await openThere('/calm', '<h1>Calm</h1>')
  expect((await pageOf(sessionId)).headings).toEqual(['Calm'])
})

test('a page that shares a worker with others comes to rest', async () => {
  // The worker speaks as soon as a page connects to it, so "Hello" shows that it runs.
  const text = 'onconnect = ({ ports: [page] }) => page.postMessage("Hello")'
  app.world.page('http://shared.example/worker.js', { text, headers: { 'Content-Type': 'text/javascript' } })
  app.world.page(
    'http://shared.example/',
    `<p>Nobody</p><script>
      new SharedWorker('/worker.js').port.onmessage = ({ data }) => document.querySelector('p').textContent = data
    </script>`,
  )
  const { sessionId } = await open('http://shared.example/')
  const start = Date.now()
  await app.act(sessionId, 'waitready', { timeoutMs: 20_000 })
  // The wait may last 20 seconds. Less than ten means that it ended because the page was at rest
  // and not because time ran out.
  expect(Date.now() - start).toBeLessThan(10_000)
  expect((await pageOf(sessionId)).text).toBe('Hello')
})

test('a page that always asks for news comes to rest, and is waited for once more where a press has it ask for something', async () => {
  app.world.says('forum.example', ({ path }) => {
    // Each answer is followed by the next request at once, so there is never a moment without one.
    if (path === '/news') return { text: '[]', after: 700 }
    if (path === '/more') return { text: '{}', after: 1200 }
    // The body counts upwards, so no two of these requests are quite the same.
    const script = `let n = 0; const ask = () => fetch('/news', { method: 'POST', body: 'seq=' + ++n }).then(ask); ask()
      document.querySelector('button').onclick = () => fetch('/more').then(() => { document.querySelector('p').textContent = 'Older posts' })`
    return {
      text: `<button>More</button><p>Latest</p><script>${script}</script>`,
      headers: { 'Content-Type': 'text/html' },
    }
  })
  const { sessionId } = await open('http://forum.example/')
  const start = Date.now()
  await app.act(sessionId, 'waitready', { timeoutMs: 20_000 })
  // The endless requests must not use up the whole wait.
  expect(Date.now() - start).toBeLessThan(10_000)
  expect((await pageOf(sessionId)).text).toContain('Latest')
  await app.act(sessionId, 'click', { element: 0, elementText: 'More' })
  // The answer takes 1.2 seconds and the news go on beside it, so the wait has to tell the new
  // request from the usual ones.
  await app.act(sessionId, 'waitready', { timeoutMs: 20_000 })
  expect((await pageOf(sessionId)).text).toContain('Older posts')
})

test('a search that begins once nothing more is typed is waited for', async () => {
  app.world.page('http://books.example/find', '{}')
  // Each input starts the 400 ms anew, so right after the typing there is no request yet that
  // could be seen.
  const look = `clearTimeout(wait); wait = setTimeout(() => fetch('/find').then(() => { document.querySelector('p').textContent = 'Momo' }), 400)`
  app.world.page('http://books.example/', `<input oninput="${look}"><p></p><script>let wait</script>`)
  const { sessionId } = await open('http://books.example/')
  await app.act(sessionId, 'type', { element: 0, text: 'mo', task: { filled: [] } })
  await app.act(sessionId, 'waitready')
  // Read once and without polling, so it holds only if `waitready` has waited for the timer as
  // well as for the answer.
  expect((await pageOf(sessionId)).text).toContain('Momo')
})

test('a page that does not answer leaves the one before it as it was', async () => {
  app.world.page('http://here.example/', '<h1>Here</h1>')
  const { sessionId } = await open('http://here.example/')
  // One host doesn't exist and the other speaks no https. Each has a sentence of its own that
  // names the host.
  for (const [url, error] of [
    ['http://gone.example/', 'There is no gone.example.'],
    ['https://here.example/', 'here.example has no secure connection.'],
  ]) {
    const answer = await (await app.ask('/act', { sessionId, action: 'navigate', url })).json()
    expect(answer).toMatchObject({ ok: false, error })
    // Checked after each failure, so the second attempt also starts from a page that is whole.
    expect((await pageOf(sessionId)).headings).toEqual(['Here'])
  }
})

test('whatever looks as if it could be clicked can be', async () => {
  // Each has something other than a plain button with words: a cell, a focusable text, a pointer,
  // a hidden box with its label, an icon that is named by its reference, and a sentence in parts
  // that counts as one.
  const controls: [markup: string, name: string][] = [
    ['<table><tr><td>27<td>28</table>', '28'],
    ['<span tabindex=0>M</span>', 'M'],
    ['<div style="cursor:pointer"><h3>Helmet</h3><p>29 euros</p></div>', 'Helmet 29 euros'],
    ['<input type=checkbox id=b style="opacity:0"><label for=b>Gift wrap</label>', 'Gift wrap'],
    ['<button><svg><use href="#icon-trash"></use></svg>&nbsp;</button>', 'trash'],
    ['<p>Take the <b>red</b> one</p>', 'Take the red one'],
  ]
  app.world.page(
    'http://plain.example/',
    `${controls.map(([markup]) => `<main>${markup}</main>`).join('')}<p id=out></p><script>
      document.querySelectorAll('main').forEach((main, place) => { main.onclick = () => { out.textContent = 'Clicked ' + place } })</script>`,
  )
  const { sessionId } = await open('http://plain.example/')
  const { elements } = await pageOf(sessionId)
  for (const [place, [, name]] of controls.entries()) {
    // An element that isn't found leaves the number undefined.
    const element = elements.find(({ text }) => text === name)?.i
    await app.act(sessionId, 'click', { element, elementText: name })
    expect((await pageOf(sessionId)).text).toContain(`Clicked ${place}`)
  }
})

test('a profile keeps its sign-ins, takes them along under a new name, and forgets them', async () => {
  // With an age the cookie outlives its session, as a lasting sign-in does.
  const signIn = { headers: { 'Set-Cookie': 'user=Ann; Max-Age=9999' }, text: '<h1>Welcome</h1>' }
  app.world.page('http://club.example/sign-in', signIn)
  app.world.page(
    'http://club.example/',
    '<body><script>document.body.textContent = document.cookie || "nobody"</script>',
  )
  // It ends all browsers of this device.
  const ask = async (path: string, body: Record<string, unknown>) =>
    (await app.ask(path, body, 'a device of its own')).json()
  // A new session each time, so what is read comes from the profile and not from an open tab.
  const read = async (profile: string, path = '') => {
    const { sessionId } = await ask('/session', { url: `http://club.example/${path}`, profile })
    return (await ask('/act', { sessionId, action: 'snapshot' })).snapshot.text
  }
  expect(await read('plain-home', 'sign-in')).toBe('Welcome')
  await ask('/profile/rename', { from: 'plain-home', to: 'plain-club' })
  // The sign-in was made under the old name.
  expect(await read('plain-club')).toBe('user=Ann')
  // The empty name clears "plain-club" too, without naming it.
  await ask('/profile/clear', { profile: '' })
  expect(await read('plain-club')).toBe('nobody')
})

// So nobody comes after it.
test.runIf(process.platform === 'linux')('the browser ends with the server', async () => {
  // The one that users have also starts helpers beside it.
  await openThere('/', '')
  // Knows the processes by the data directory in their arguments, so other browsers on the machine
  // don't count.
  const running = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).includes(app.dataDir)
  // Shows that the search finds them at all; otherwise the check at the end would prove nothing.
  expect(running()).toBe(true)
  await app.end()
  // The processes may take a moment to go after `end` has returned.
  await expect.poll(running).toBe(false)
})
