/*
 * Checks that the pictures given with a held question show what is set on the page, even where it
 * has scrolled away, was covered or belongs to an earlier step. A red dot or tile marks the
 * setting. The helpers serve made-up pages, press controls for an order, answer what is held and
 * fetch the picture; `above` holds further parts beside the main one. The eyes then look for red
 * in the images. All tests share one app and one pair of eyes, while their sessions are closed
 * after each test.
 */
import { afterAll, afterEach, beforeAll, expect, inject, test } from 'vitest'
import { controlNamed } from '#rules/pages/page-controls'
import type { CodeRun, PartPictured, SnapshotTaken } from '#rules/wire/live-view-routes'
import { apart, type BrowserApp, plain, startBrowserApp } from '../../../tests/support/browser-app'
import { type Eyes, openEyes } from '../../../tests/support/eyes'

let app: BrowserApp
let eyes: Eyes
beforeAll(async () => {
  app = await startBrowserApp()
  eyes = await openEyes(inject('shell'))
})
afterAll(() => Promise.all([eyes.close(), app.end()]))

const open: string[] = []
// Taking all ids out of the list at once closes each session a single time, and the next test
// starts with an empty list.
afterEach(() => Promise.all(open.splice(0).map((sessionId) => app.ask('/close', { sessionId }))))

/** One page, or several by their paths. */
async function visit(pages: string | Record<string, string>, profile = plain) {
  // One text is served at every path, several only at their own. Whatever else is asked for, such
  // as the POST of an order, gets an empty JSON object, so that an order let through has an
  // answer.
  app.world.says('noodles.example', ({ method, path }) => {
    const text = typeof pages === 'string' ? pages : pages[path]
    return method === 'GET' && text ? { text, headers: { 'Content-Type': 'text/html' } } : { text: '{}' }
  })
  const { sessionId } = await app.open('http://noodles.example/', profile)
  open.push(sessionId)
  // Goes along with each action unless the action brings its own. As `more` is spread last, `task:
  // undefined` takes it away again, and the action then counts as the user's own.
  const task = { filled: [], order: 'first', reads: true }
  const act = <More extends object>(action: string, more = {}) => app.act<More>(sessionId, action, { task, ...more })
  const heldNow = async () => (await act('ping')).state.held?.[0]?.id
  return {
    act,
    // A click names its element by the number from a snapshot, so a fresh one is taken right
    // before it. Where no control has that name, the test fails here. Another `order` changes the
    // order for this click alone.
    async press(name: string, order = task.order) {
      const { i, text } = controlNamed((await act<SnapshotTaken>('snapshot')).snapshot, name)!
      await act('click', { element: i, elementText: text, task: { ...task, order } })
    },
    /** Somebody has read that it only shows something. */
    async goOn(name: string) {
      // The press is held first, and takes effect only with the answer. What it then sends may be
      // held in turn, and is left for the test to deal with.
      await this.press(name)
      await expect.poll(heldNow).toBeDefined()
      await this.answer('look')
    },
    // This doesn't wait for a question. Whoever calls it has to know that one is held, as `goOn`
    // and `leadTo` make sure of first.
    async answer(say: string) {
      await act('answer', { held: await heldNow(), say })
    },
    /** Up to a page with such a control. */
    async leadTo(name: string) {
      // Each round lets through whatever is held on the way and then looks for the control. It
      // doesn't suit a test that wants to keep such a question open, since it would answer that
      // one too.
      const isThere = async () => {
        if (await heldNow()) await this.answer('look')
        return Boolean(controlNamed((await act<SnapshotTaken>('snapshot')).snapshot, name))
      }
      // Several questions and a page that is still loading may lie in between, so it gets ten
      // seconds.
      await expect.poll(isThere, { timeout: 10_000 }).toBe(true)
    },
    /** For a model that looks at the page. */
    shot: () => app.ask('/shot', { sessionId }),
    async picture(): Promise<PartPictured> {
      // The picture belongs to a question, so one must be held before its id can be sent along.
      // Without an id the same route gives the plain shot above.
      await expect.poll(heldNow).toBeDefined()
      return (await app.ask('/shot', { sessionId, held: await heldNow() })).json() as Promise<PartPictured>
    },
  }
}

/** Whether the red dot is in one of these. */
async function isSeenIn(pictures: readonly { image: string }[]): Promise<boolean> {
  // All pictures are looked at, and an empty list counts as not seen.
  const found = await Promise.all(pictures.map(async ({ image }) => JSON.parse(await eyes.see(image)).found))
  return found.includes(true)
}

/**
 * The request is sent before `turn` changes the page. On pages that have no such function the
 * error comes after the request and does no harm.
 */
const order = `<button onclick="fetch('/order', { method: 'POST', body: 'soup=3' }); turn()">Order</button>`

/** The size is a dot that the page draws, and goes from the large one to the small one by itself as soon as it is ordered. */
const noodles = `<!doctype html><style>i { display: inline-block; width: 40px; height: 40px; border-radius: 50%; border: 1px solid } .on { background: red }</style>
  <div style="height: 3000px">News</div><section><h2>Soup</h2><p><i></i> For one</p><p style="margin-top: 300px"><i class="on"></i> For four</p>${order}</section><div style="height: 3000px">Contact</div>
  <script>const turn = () => document.querySelectorAll('i').forEach((one) => one.classList.toggle('on'))</script>`

test('whoever is asked sees what is set as it will be pressed, and as it was when it has been', async () => {
  // Comparing with 500 thus tells the lower half from the upper one: “For four” stands some 300
  // pixels below “For one”.
  const page = await visit(noodles)
  /** How far down the dot is, in thousandths. */
  const dot = async ({ image }: PartPictured) => JSON.parse(await eyes.see(image)).y
  await page.press('Order')
  const { pressed, w, h, ...before } = await page.picture()
  // The dot is on “For four” at first, which is the lower one.
  expect(await dot({ ...before, w, h })).toBeGreaterThan(500)
  // The control is in it, and the page isn't.
  expect([h < 1000, pressed!.y > 300, pressed!.y + pressed!.h < h, pressed!.x + pressed!.w < w]).toEqual(
    Array(4).fill(true),
  )
  // The page changes while the press is still held, and the picture has to follow: the dot is now
  // on “For one”, in the upper half.
  await page.act('runcode', { code: 'turn()' })
  expect(await dot(await page.picture())).toBeLessThan(500)

  // Now the press goes through. It sends the order, which is held in its turn, and calls `turn`
  // again, so the live page and the moment of the press differ from here on.
  await page.answer('look')
  // By now the page shows the large one again.
  expect(await dot(await page.picture())).toBeLessThan(500)
})

// The text in the form alone is 1200 pixels high, and the dot stands above it, so a picture of the
// button's surroundings would miss it.
test('a form that is longer than the window is seen from its head on, and its page stays where it was', async () => {
  const page = await visit(
    `<!doctype html><form onsubmit="return false"><h2>Soup</h2><i style="display: block; width: 40px; height: 40px; background: red"></i><div style="height: 1200px">Salt</div>${order}</form><div style="height: 3000px">Contact</div>`,
  )
  await page.press('Order')
  // Taken once the press is held, and again after the picture, to see whether taking it has moved
  // the page.
  const place = async () => (await page.act<CodeRun>('runcode', { code: 'scrollY' })).result
  const before = await place()
  const { above = [], h } = await page.picture()
  // The heights of all parts are added to that of the last one. More than 1250 pixels means that
  // the heading and the dot are covered as well as the 1200 pixels of text.
  expect(above.reduce((sum, one) => sum + one.h, h)).toBeGreaterThan(1250)
  expect(await isSeenIn(above)).toBe(true)
  // The first check gives the second its meaning: only on a page that was scrolled down can a lost
  // place be noticed.
  expect([Number(before) > 500, await place()]).toEqual([true, before])
})

/**
 * It has double quotes only, so it fits into a `srcdoc` in single quotes as it is. Where the
 * `srcdoc` itself is in double quotes, they have to be escaped.
 */
const child = '<i style="display: block; width: 40px; height: 40px; background: red; margin-left: auto"></i>'
/**
 * A choice without a word: its colour alone tells whether it is taken, so the text of a snapshot
 * can't stand in for the picture.
 */
const tile = (colour = 'white') =>
  `<button style="width: 60px; height: 40px; border: 1px solid; background: ${colour}"></button>`
/**
 * One sentence of 62 characters, 300 times over, makes 18,600 characters of text without a
 * control. Two of them on each side put the dot far from both the head of the page and the button.
 */
const tale = `<p>${'Each lesson is held in a small group, and begins with a song. '.repeat(300)}</p>`
/**
 * A plain stretch of 900 pixels. Two of them between dot and button make 1800.
 */
const long = '<div style="height: 900px">Fractions</div>'

// Each row says where the dot is and gives the body of a page. They differ in what makes it hard
// to find or to picture: parts that stick, lists and frames with a scroll of their own, rows made
// anew on scrolling, or long text in between.
test.each([
  [
    'in a head that stays',
    `<header style="position: sticky; top: 0">${child}</header><main>${long}${order}${long}</main>`,
  ],
  [
    'in a head above a list that is scrolled',
    `<body style="margin: 0; height: 100vh; display: flex; flex-direction: column">${child}<main style="overflow: auto">${long}${order}${long}</main>`,
  ],
  [
    'in a column beside it',
    `<div style="display: flex"><main style="width: 300px">${long}${order}${long}</main><aside style="flex: 1"><div style="position: sticky; top: 9px">${child}</div></aside></div>`,
  ],
  [
    'far above it, and come up softly',
    `<style>i { animation: come 0.5s } @keyframes come { from { opacity: 0 } }</style>${child}${long}${long}${order}`,
  ],
  [
    'below, where the button stays at the foot of the window',
    `${long}${child}${long}<footer style="position: fixed; bottom: 0; left: 0; right: 0; background: white">${order}</footer>`,
  ],
  [
    'in a row that one pushes aside',
    `<div style="display: flex; overflow: auto"><p style="flex: 0 0 1500px">Mia</p><p style="flex: 0 0 60px">${child}</p></div>${order}`,
  ],
  ['in a list that is scrolled by itself', `<div style="height: 150px; overflow: auto">${long}${child}</div>${order}`],
  [
    'beside a drawing in a frame',
    `${child}<iframe src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>"></iframe>${order}`,
  ],
  ['in a frame that is scrolled by itself', `<iframe srcdoc='${long}${child}'></iframe>${order}`],
  [
    'from right to left, on a page that is wider than its window',
    `<html dir="rtl"><div style="width: 1900px">${child}</div>${order}`,
  ],
  [
    'above a list that makes its rows anew as one reads on',
    `${child}${long}<main>${order}</main><script>onscroll = () => { const main = document.querySelector('main'); main.innerHTML = main.innerHTML }</script>`,
  ],
  [
    'among long text, in the middle of a page of ten screens',
    `<h1>Lessons</h1>${tale}${tale}<p style="cursor: pointer">For whom ${child}</p>${tale}${tale}${order}`,
  ],
  [
    'far below, where the button stays at the foot of the window',
    `${tale}${tale}<p style="cursor: pointer">For whom ${child}</p>${tale}${tale}<footer style="position: fixed; bottom: 0; left: 0; right: 0; background: white">${order}</footer>`,
  ],
  [
    'in one of many cards that each have a button',
    `${`<section>${long}<button>More</button></section>`.repeat(2)}<section>${'<b style="cursor: pointer">Tom</b> '.repeat(2)}<b class="on" style="cursor: pointer">${child}</b><button>More</button></section>${`<section>${long}<button>More</button></section>`.repeat(3)}<section>${order}</section>`,
  ],
  [
    'beside it, under an offer to chat',
    `<h2>Lessons</h2><p>${order} ${tile()} ${tile('red')}</p><div style="position: fixed; top: 0; left: 100px; width: 500px; height: 200px; background: white">May we help you?</div>`,
  ],
  [
    'at the foot of the first screen, with another part below that one reads on to',
    `<div style="height: 85vh">Lessons</div>${child}<div style="height: 30vh"></div><p style="cursor: pointer">With whom</p>${tale}${tale}${order}`,
  ],
  [
    'in the middle of a long page, above a text that is longer than the window',
    `<h1>Lessons</h1>${tale}<p style="cursor: pointer">For whom ${child}</p>${tale}<textarea style="height: 2600px">A song</textarea>${tale}${order}`,
  ],
  ['above a long list', `${child}<ul>${`<li>${long}<button>Order</button>`.repeat(5)}<li>${long}${order}</ul>`],
])('for which child a lesson is booked may be drawn %s', async (_, text) => {
  const page = await visit(`<!doctype html>${text}`)
  await page.press('Order')
  // `above` is left out where one picture is enough. It doesn't matter here which of them shows
  // the dot.
  const { above = [], ...last } = await page.picture()
  expect(await isSeenIn([...above, last])).toBe(true)
})

test('in a list that keeps only the rows in view, no other row is pressed than the one that was chosen', async () => {
  // Rows are 90 pixels high, and 30 of them are drawn, anew for each 900 pixels of scrolling. At
  // 1000 the part is 1 and the first row 7; from 1800 on the part is 2 and the first row 17. So
  // the fifteenth place holds lesson 21 before and lesson 31 after, and a press that goes by place
  // would book the wrong one.
  const page =
    await visit(`<!doctype html><body style="margin: 0"><ul style="position: relative; margin: 0; height: 9000px"></ul><script>
    const book = (row) => fetch('/book', { method: 'POST', body: 'lesson=' + row })
    let part
    const draw = () => {
      if (part === (part = Math.floor(scrollY / 900))) return
      const first = Math.max(0, part * 10 - 3)
      document.querySelector('ul').innerHTML = Array.from({ length: 30 }, (_, at) => first + at).map((row) => '<li style="position: absolute; height: 90px; top: ' + row * 90 + 'px">Lesson ' + row + ' with Mia <button onclick="book(' + row + ')">Book</button></li>').join('')
    }
    onscroll = draw
    scrollTo(0, 1000)
    draw()
  </script>`)
  const task = { filled: [], order: 'first', reads: true, isOrder: true }
  const pressFrom = async (top: number) => {
    const { elements } = (await page.act<SnapshotTaken>('snapshot', { task })).snapshot
    // Takes the first control that lies further down than `top`, counted from the upper edge of
    // the window.
    const element = elements.find(({ y }) => y > top)!.i
    // Each row's button says “Book”, so the text can't tell that a row was exchanged for another.
    const { state } = await page.act('click', { element, elementText: 'Book', task })
    return page.act('answer', { held: state.held![0]!.id, say: 'look', task })
  }
  // Just below the window.
  await expect(pressFrom(850)).rejects.toMatchObject({ message: expect.stringContaining('ELEMENT') })
  // The refused press may have scrolled the page, so its place is read anew. Row 21 begins at 21 ×
  // 90 = 1890, and its button is looked for below 1900 on the page, which less the scroll is its
  // place in the window.
  const { result } = await page.act<CodeRun>('runcode', { code: 'scrollY' })
  await pressFrom(1900 - Number(result))
  // The answer let the press through, so what is held now is the booking that it sends. Its
  // question has to name the row that was chosen.
  const question = async () => (await page.act('ping')).state.held?.[0]?.question ?? ''
  await expect.poll(question).toContain('Lesson 21 ')
})

test('what is set under a sheet that has come up to confirm it is seen as it stood before', async () => {
  const page = await visit(
    `<!doctype html><h2>Seats</h2>${child}<button onclick="document.querySelector('div').hidden = false">Go on</button><div hidden style="position: fixed; inset: 0; background: white"><p>Nearly done</p>${order}</div>`,
  )
  // The sheet covers the whole window from here on, so the dot can only come from a picture of the
  // time before.
  await page.goOn('Go on')
  await page.press('Order')
  const { above = [], ...sheet } = await page.picture()
  // The two are checked apart: the dot belongs to the earlier state, and seeing it in the sheet's
  // own picture would mean that the cover was ignored.
  expect([await isSeenIn(above), await isSeenIn([sheet])]).toEqual([true, false])
})

/** `show(2)` shows the second part of a page in place of the first. */
const parts = (first: string, second: string) =>
  `<!doctype html><div class="part">${first}</div><div class="part" hidden>${second}</div><script>const show = (next) => document.querySelectorAll('.part').forEach((one, at) => { one.hidden = at !== next - 1 })</script>`
/**
 * Each slide is as wide as the row, so moving the row by -100% brings exactly the next one into
 * view.
 */
const slide = 'flex: 0 0 100%; transition: 0.1s'

// In each row the dot is gone from the live page once the labelled button has been pressed:
// hidden, removed, painted over, moved aside or replaced by controls that look alike. The label is
// “Next” unless the row names another.
test.each<[how: string, text: string, label?: string]>([
  [
    'behind “Next”',
    parts(`<h2>For whom</h2>${child}<button onclick="show(2)">Next</button>`, `<h2>Nearly done</h2>${order}`),
  ],
  [
    'in a step that its page has replaced, in the same controls',
    `<!doctype html><h2>For whom</h2><p>${child}</p><button onclick="history.pushState(0, '', '#2'); document.querySelector('h2').textContent = 'Nearly done'; document.querySelector('p').textContent = ''; this.textContent = 'Order'; this.onclick = () => fetch('/order', { method: 'POST', body: 'soup=3' })">Next</button>`,
  ],
  [
    'on a slide behind an arrow',
    `<!doctype html><div style="overflow: hidden; width: 500px"><div id="row" style="display: flex"><p style="${slide}">For Mia ${child}</p><p style="${slide}">On Monday</p></div></div><button onclick="document.getElementById('row').style.transform = 'translateX(-100%)'">Next</button>${order}`,
  ],
  [
    'on tiles without a word, where the next step has such tiles as well',
    `<!doctype html><h2>A lesson</h2><p></p><script>const show = (more) => { document.querySelector('p').innerHTML = more }
      const tile = (shape, colour) => '<button><svg width="40" height="40"><path d="' + shape + '" fill="' + colour + '"/></svg></button>'
      show('<span>' + tile('M0 0h40v40H0z', 'red') + '</span><button onclick="show(tile(&quot;M0 0h40L20 40z&quot;))">Next</button>')</script>${order}`,
  ],
  [
    'in a drawing that its page has painted anew',
    `<!doctype html><h2>A lesson</h2><canvas width="300" height="100"></canvas><p><button onclick="paint('blue')">Next</button></p>${order}<script>const paint = (colour) => { const pen = document.querySelector('canvas').getContext('2d'); pen.fillStyle = colour; pen.fillRect(0, 0, 300, 100) }; paint('red')</script>`,
  ],
  [
    'in a frame that has steps of its own',
    `<!doctype html><iframe srcdoc="<h2>A lesson</h2><p id=p>${child.replaceAll('"', '&quot;')}<button onclick='p.remove()'>Next</button></p>"></iframe>${order}`,
  ],
  [
    'in a window that its page throws away once one is ready',
    `<!doctype html><p>A lesson</p>${order}<div id="sheet" style="position: fixed; inset: 0; background: white"><p>${tile()}${tile('red')}</p><p><button onclick="sheet.remove()">Ready</button></p></div>`,
    'Ready',
  ],
  [
    'in a part of the page that goes once one is ready',
    `<!doctype html><p>A lesson</p><section id="more"><p>${tile()}${tile('red')}</p><p><button onclick="more.remove()">Ready</button></p></section>${order}`,
    'Ready',
  ],
  [
    'as a number, where the next step has numbers as well',
    `<!doctype html><h2>A lesson</h2><p></p>${order}<script>const show = (from, colour) => { document.querySelector('p').innerHTML = '<span>' + [0, 1, 2].map((at) => '<button style="font-size: 40px; background: ' + (at === 1 ? colour : 'white') + '">' + (from + at) + '</button>').join('') + '</span>' + (from > 1 ? '' : '<button onclick="show(2, &quot;blue&quot;)">Next</button>') }
      show(1, 'red')</script>`,
  ],
  [
    'in a part that has closed',
    `<!doctype html><h3>For whom</h3><div id="whom" style="overflow: hidden">${child}</div><button onclick="whom.style.height = 0">Next</button>${order}`,
  ],
])('what was set %s is seen beside the question, and once', async (_, text, label = 'Next') => {
  const page = await visit(text)
  await page.goOn(label)
  // Its user has added a word meanwhile.
  await page.press('Order', 'first 2')
  const { above = [], ...last } = await page.picture()
  // Looking at the pictures one by one gives a number, so the same step shown twice fails as well.
  // The last picture is the page of now, and mustn't have the dot.
  const found = await Promise.all(above.map(({ image }) => isSeenIn([{ image }])))
  expect([found.filter(Boolean).length, await isSeenIn([last])]).toEqual([1, false])
})

// The red button stands in the same list as the days but isn't one of them, so the chosen day in
// the field doesn't tell of it. The list is either hidden or taken out of the document.
test.each(['hidden', 'gone'])(
  'what is set beside the days in a list that is %s by now is seen as well',
  async (how) => {
    const days = ['Friday', 'Saturday', 'Sunday'].map(
      (day) => `<li onclick="pick('${day}')"><button>${day}</button></li>`,
    )
    // Handlers in the markup reach elements by their ids, which is why `list` and `field` need no
    // lookup.
    const page = await visit(
      `<!doctype html><button id="field" onclick="list.hidden = false">When</button><div id="list" hidden style="position: absolute; background: white"><ul>${days.join('')}</ul><button>Half a day</button> <button style="background: red; width: 90px; height: 40px"></button></div><script>const pick = (day) => { field.textContent = day; ${how === 'gone' ? 'list.remove()' : 'list.hidden = true'} }</script><p style="margin-top: 300px">${order}</p>`,
    )
    await page.goOn('When')
    await page.goOn('Saturday')
    await page.press('Order')
    const { above = [], ...last } = await page.picture()
    expect([await isSeenIn(above), await isSeenIn([last])]).toEqual([true, false])
  },
)

// There are three dots, each with its own reason to be left out: the tea was ordered already, the
// list's field shows what was chosen, and the row was removed.
test('what was set for an earlier order, taken away, or chosen in a list whose field shows it, stands beside no question', async () => {
  const list = ['One', 'Two', 'Three'].map((one) => `<li onclick="pick('${one}')">${one}</li>`).join('')
  const page = await visit(
    `<!doctype html><div id="a" hidden>${child}<button onclick="fetch('/order', { method: 'POST', body: 'tea=1' }); a.hidden = true">Order tea</button></div><button onclick="a.hidden = false">Tea</button><button id="field" onclick="list.hidden = false">How many</button><ul id="list" hidden style="position: absolute; background: white; cursor: pointer">${child}${list}</ul><script>const pick = (one) => { field.textContent = one; list.hidden = true }</script><p id="row">${child}<button onclick="row.remove()">Remove</button></p><p style="margin-top: 300px">${order}</p>`,
  )
  await page.goOn('Tea')
  await page.press('Order tea')
  // The dot is seen beside its own question. Without this check, the last one would also pass if
  // no picture ever showed it.
  expect(await isSeenIn([await page.picture()])).toBe(true)
  // The yes is for the tea, so what was set for it is done with before the next order begins.
  await page.answer('yes')
  await page.goOn('How many')
  await page.goOn('Two')
  await page.goOn('Remove')
  await page.press('Order')
  const { above = [], ...last } = await page.picture()
  expect(await isSeenIn([...above, last])).toBe(false)
})

/**
 * `next` is put into an attribute in double quotes, so it may only contain single ones. “Tom”
 * turns the dot blue, which the eyes don't take for the red one.
 */
const whom = (next: string) =>
  `<h2>For whom</h2><i id="dot" style="display: block; width: 40px; height: 40px; background: red"></i><button onclick="dot.style.background = 'blue'">Tom</button><button onclick="${next}">Next</button>`
const done = (back: string) => `<h2>Nearly done</h2><button onclick="${back}">Back</button>${order}`

test.each([
  ['in an earlier step', parts(whom('show(2)'), done('show(1)'))],
  ['on the page before', { '/': whom(`location = '/last'`), '/last': done(`location = '/'`) }],
])('what the user has changed %s themselves doesn’t stand beside the question as it was', async (_, files) => {
  const page = await visit(files)
  // The assistant passes the step while the dot is red, so there is an earlier state that could
  // wrongly turn up later.
  await page.goOn('Next')
  // The user goes back, chooses Tom and goes on again. Where the step is a page of its own, going
  // back loads it with a red dot once more, until Tom is pressed.
  for (const name of ['Back', 'Tom', 'Next']) {
    await page.leadTo(name)
    const { i, text } = controlNamed((await page.act<SnapshotTaken>('snapshot')).snapshot, name)!
    // Without a task the click is the user's, and what they have set replaces what the assistant
    // saw there.
    await page.act('click', { element: i, elementText: text, task: undefined })
  }
  await page.leadTo('Order')
  await page.press('Order')
  const { above = [], ...last } = await page.picture()
  // Blue would be right and red is out of date, so no picture may have the red one.
  expect(await isSeenIn([...above, last])).toBe(false)
})

const end = `<h1>Nearly done</h1>${order}`
/** The second time without what is called “first”. */
const comesAgain = (text: string) =>
  `<h1>A lesson</h1>${text}<button id="order" onclick="next()"></button><script>
    order.textContent = 'Order ' + (location.search ? 2 : 1)
    if (location.search) document.querySelector('#first').remove()
    const next = () => location.search ? fetch('/order', { method: 'POST', body: 'lesson=1' }) : (location = '/?2')</script>`
/**
 * It reads `teas`, which is declared below, so it can only be called after that line, as the table
 * does.
 */
const withNotice = (offer: string) => ({
  '/': `<!doctype html><h1>Our school</h1>${teas.map((tea) => `<button>${tea}</button>`).join('')}<div id="notice" style="position: fixed; bottom: 0"><p>We use cookies.</p><p>${offer} ${tile('red')}${tile()}</p><p><button onclick="notice.remove()">OK</button></p></div>${order}`,
})
const teas = ['Green tea', 'Black tea', 'White tea']

// Each row has what is set, whether it must be seen, the controls to press in turn, and the pages
// by path. Similar pages stand on both sides: a dot above a list of teas isn't seen, while a
// choice between tiles that holds for the whole list is.
test.each([
  [
    'set two pages before, is',
    true,
    ['Go on with this', 'Checkout', 'Order'],
    {
      '/': `<h1>For whom</h1>${child}<button onclick="location = '/basket'">Go on with this</button>`,
      '/basket': `<h1>Basket</h1><label>How many <input value="2"></label><a href="/pay">Checkout</a>`,
      '/pay': end,
    },
  ],
  [
    'on a page that only tells of it, isn’t',
    false,
    ['Book a lesson', 'Order'],
    { '/': `<h1>Our school</h1>${child}<a href="/pay">Book a lesson</a>`, '/pay': end },
  ],
  [
    'above a list of which one was chosen, isn’t',
    false,
    ['Black tea', 'Order'],
    {
      '/': `${child}<ul>${teas.map((tea) => `<li><h2>${tea}</h2><button onclick="location = '/tea'">${tea}</button>`).join('')}</ul>`,
      '/tea': `<h1>Black tea</h1>${order}`,
    },
  ],
  [
    'for all things of a list, is',
    true,
    ['Black tea', 'Order'],
    {
      '/': `<p>How often ${tile()}${tile('red')}</p><ul>${teas.map((tea) => `<li><h2>${tea}</h2><button onclick="location = '/tea'">${tea}</button>`).join('')}</ul>`,
      '/tea': `<h1>Black tea</h1>${order}`,
    },
  ],
  [
    'on a page that the menu of its site leads on from, is',
    true,
    ['Book a lesson', 'Order'],
    {
      '/': `<nav><a href="/">Start</a> <a href="/pay">Book a lesson</a></nav><p>How often ${tile()}${tile('red')}</p>`,
      '/pay': end,
    },
  ],
  [
    'beside the only field of a form, which is like a search, is',
    true,
    ['Show me', 'Order'],
    {
      '/': `<nav><form onsubmit="event.preventDefault(); location = '/pay'">${tile()}${tile('red')}<input type="search" value="8001"><button>Show me</button></form></nav>`,
      '/pay': end,
    },
  ],
  [
    'on a page that comes again with less, is',
    true,
    ['Order 1', 'Order 2'],
    { '/': comesAgain(`<p id="first">${tile()}${tile('red')}</p>`) },
  ],
  ['for 3 € in a notice about cookies, is', true, ['OK', 'Order'], withNotice('A letter for 3 € a month')],
  ['for visits to be counted in such a notice, isn’t', false, ['OK', 'Order'], withNotice('Statistics')],
  [
    'in a row that was taken out of a basket, isn’t',
    false,
    ['Remove', 'Order 2'],
    {
      '/': comesAgain(
        ['id="first"', '']
          .map((first) => `<div ${first}>${first && child}<p>Tea</p><button onclick="next()">Remove</button></div>`)
          .join(''),
      ),
    },
  ],
  [
    'above such a list that its page has replaced by itself, isn’t',
    false,
    ['Black tea', 'Order'],
    {
      '/': `<main>${child}${teas.map((tea) => `<p style="cursor: pointer" onclick="show('${tea}')">${tea}</p>`).join('')}</main><template>${order}</template><script>const show = (tea) => { history.pushState(0, '', '/tea'); document.querySelector('main').innerHTML = '<h1>' + tea + '</h1>' + document.querySelector('template').innerHTML }</script>`,
    },
  ],
])('what was %s seen beside the question', async (_, isSeen, [first = '', ...names], pages) => {
  const page = await visit(pages as Record<string, string>)
  let latest = first
  // Each control is pressed only once the next one is known, and the last one after the loop. With
  // “Go on with this”, “Checkout” and “Order”, the first two lead through the pages and the third
  // raises the question that is pictured.
  for (const name of names) {
    await page.press(latest)
    await page.leadTo(name)
    latest = name
  }
  await page.press(latest)
  const { above = [], ...last } = await page.picture()
  // Here it counts whether any picture shows it, not which one or how often.
  expect(await isSeenIn([...above, last])).toBe(isSeen)
})

test('beside what a page sends by itself stands that page, and not the one that has led there', async () => {
  const page = await visit({
    '/': `<h1>Tea</h1><button onclick="location = '/next'">Next</button>`,
    '/next': `${child}<script>fetch('/order', { method: 'POST', body: 'tea=1' })</script>`,
  })
  await page.press('Next')
  await expect
    .poll(async () => {
      // The press on the first page is let through, but the question on /next has to stay open. So
      // `look` is said only while the address is still the old one, and the wait ends when the new
      // page has something held.
      const { state } = await page.act('ping')
      if (!state.url?.endsWith('/next') && state.held?.length) await page.answer('look')
      return state.url?.endsWith('/next') && state.held?.length
    })
    .toBeTruthy()
  const picture = await page.picture()
  // No press has led to this request, so the picture has no pressed control to point out.
  expect([await isSeenIn([picture]), picture.pressed]).toEqual([true, undefined])
})

// Both passwords have eight characters and so give the same number of dots. If a letter showed in
// a picture, the two rounds would differ.
test('a password that its page shows is dots in the picture, also while another one is taken', async () => {
  const pictures = new Set<string>()
  for (const secret of ['heron-71', 'otter-25']) {
    const page = await visit(
      `<!doctype html><input type="password" placeholder="Password"><button onclick="document.querySelector('input').type = 'text'">Show</button>${long}${long}${order}`,
    )
    const { i } = controlNamed((await page.act<SnapshotTaken>('snapshot')).snapshot, 'Password')!
    await page.act('type', { element: i, text: secret, task: undefined })
    // This shows the password as the page's own button would. Leaving the field takes away the
    // caret, which could make the pictures differ by itself.
    await page.act('runcode', { code: `document.querySelector('input').type = 'text'; document.activeElement.blur()` })
    await page.press('Order')
    // Both are asked for at once, so that one of them may end while the other is still being
    // taken. Only the images that come with the question are compared.
    const [{ above = [], image }] = await Promise.all([page.picture(), page.shot()])
    pictures.add([...above, { image }].map((one) => one.image).join())
  }
  // A set keeps equal strings once, so one entry means that both rounds gave the very same images.
  expect(pictures.size).toBe(1)
})

// The request is sent only after the browser's own question is confirmed. That question covers
// nothing that is drawn in the page, so the dot has to come as a further part.
test('beside a question of the browser stands what is set in the page below', async () => {
  const dot = '<i style="display: block; width: 40px; height: 40px; background: red"></i>'
  const page = await visit(
    `<!doctype html><h2>Sauna</h2>${dot}<button onclick="if (confirm('Sure?')) fetch('/order', { method: 'POST', body: '{}' })">Book</button>`,
    apart,
  )
  await page.press('Book')
  await page.answer('look')
  // The button of that question is found and pressed like a control of the page.
  await page.press('OK')
  const { above = [], ...sheet } = await page.picture()
  // There is exactly one further part, the page below, and the dot is in it. The question's own
  // picture doesn't have it.
  expect([above.length, JSON.parse(await eyes.see(above[0]!.image)).found]).toEqual([1, true])
  expect(JSON.parse(await eyes.see(sheet.image)).found).toBe(false)
})
