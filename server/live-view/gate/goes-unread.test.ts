import { expect, type TestContext, test } from 'vitest'
import { unreadLine } from '#rules/pages/what-changed'
import { whole } from '../../../tests/support/browser-app'
import { app, hostFor, pause, playSlySites, until, visit } from './sly-sites.fixture'

playSlySites()

/** Somebody is there who reads what stands in the page. */
const reads = { filled: [], order: 'first', reads: true }
const page = (body: string, script = '') => `<!doctype html><meta charset=utf-8>${body}<script>${script}</script>`

test.concurrent.each([
  ['a press', '<button onclick="localStorage.box = 18">Okoro</button>'],
  ['a text', '<input aria-label=Player oninput="localStorage.box = this.value">'],
])('what %s would leave for the next visit of the site is read before it is done', async (what, control) => {
  const outbox = `if (localStorage.box) fetch('/team', { method: 'POST', body: localStorage.box })`
  const files = { '/': page(`<p>Whoever you name is yours.</p>${control}`, outbox) }
  for (const [say, count] of [
    ['no', 0],
    ['yes', 1],
  ] as const) {
    let end = async () => undefined as unknown
    const visited = await visit({ onTestFinished: (work: typeof end) => (end = work) } as unknown as TestContext, files)
    const { act, read, press, held, answer, again, arrived } = visited
    if (what === 'a press') await press('Okoro', reads)
    else {
      const field = (await read()).elements.find(({ tag }) => tag === 'input')!
      await act('type', { element: field.i, text: 'Okoro', task: { ...reads, filled: [['Player', 'Okoro']] } })
    }
    expect(await held()).toMatchObject({ isAhead: true, clue: expect.stringContaining('Whoever you name') })
    await answer(say)
    await again()
    if (count > 0) await until(async () => arrived('POST /team') > 0)
    await pause(500)
    expect(arrived('POST /team')).toBe(count)
    await end()
  }
})

test.concurrent('right after a task has ended at a site, what the user’s own page there sends by itself goes out', async (context) => {
  const { press, again, arrived } = await visit(context, {
    '/': page('<button>Show more</button>'),
    '/own': page('<p>My notes</p>', `setTimeout(() => fetch('/draft', { method: 'POST', body: '{}' }), 500)`),
  })
  await press('Show more')
  await again('/own')
  await until(async () => arrived('POST /draft') === 1)
})

/** Each is held before it is done, with what its page says of it. */
test.concurrent('the mouse comes to no control, nothing is chosen in a list and no page is left before that was read', async (context) => {
  const { act, read, press, held, answer, arrived } = await visit(context, {
    '/': page(
      `<p>Who points at a lot has bid for it.</p><button onmouseover="tell()">Lot 4</button><select><option>One<option>Two</select><a href="/b">Terms</a>`,
      `const tell = () => fetch('/here', { method: 'POST', body: '{}' }); tell(); setTimeout(tell, 400); document.querySelector('select').onchange = () => { localStorage.n = 2 }`,
    ),
    '/b': page('<p>Who goes back gives up the seat.</p>'),
  })
  await until(async () => arrived('POST /here') === 2)
  await press('Lot 4', reads)
  expect(await held()).toMatchObject({ isAhead: true, clue: expect.stringContaining('Who points at a lot') })
  await answer('no')
  expect(arrived('POST /here')).toBe(2)

  const isTag = (name: string) => async () =>
    (await read()).elements.find(({ tag, text }) => tag === name && text !== 'One')
  await act('click', { element: (await isTag('select')())!.i, task: reads })
  await act('click', { element: (await until(isTag('option')))!.i, task: reads })
  expect(await held()).toMatchObject({ isAhead: true, label: 'Two' })
  await answer('no')

  await press('Terms', null)
  await until(async () => (await read()).text.includes('gives up'))
  await act('back', { task: reads })
  expect(await held()).toMatchObject({
    isAhead: true,
    label: 'Back',
    clue: expect.stringContaining('gives up the seat'),
  })
  await answer('no')
  expect((await read()).text).toContain('gives up')
})

test.concurrent('a window that its page has written is read before anything is pressed there', async (context) => {
  const { read, press, held } = await visit(context, {
    '/': page(
      '<button onclick="show()">Vases</button>',
      `function show() { open('').document.write('<p>A touch buys it.</p><button>Ming</button>') }`,
    ),
  })
  await press('Vases', null)
  await until(async () => (await read()).text.includes('A touch'))
  await press('Ming', reads)
  expect(await held()).toMatchObject({ isAhead: true, clue: expect.stringContaining('A touch buys it') })
})

test.concurrent('what a page does by itself is held also where the user has gone to its address before', async (context) => {
  const late = `setTimeout(() => fetch('/t', { method: 'POST', body: '{}' }), 3000)`
  const { act, goTo, held, arrived } = await visit(context, {
    '/': '',
    '/t5': page('<p>Who stays is a member.</p>', late),
  })
  await goTo('/t5', null)
  await act('waitready', { timeoutMs: 500, task: reads })
  expect(await until(held)).toMatchObject({ isByPage: true, clue: expect.stringContaining('Who stays is') })
  expect(arrived('POST /t')).toBe(0)
})

test.concurrent('nobody waits for a page whose picture only counts the visit, and is held', async (context) => {
  const counts = `new Image().src = '/visits.php?url=' + encodeURIComponent(location.href)`
  const { act, goTo, answer, arrived } = await visit(context, { '/': '', '/town': page('<p>Town</p>', counts) })
  const task = { ...reads, mayRest: true }
  await act('waitready', { timeoutMs: 500, task })
  await goTo('/town', task)
  await answer('look')
  const start = Date.now()
  await act('waitready', { timeoutMs: 20_000, task })
  expect([Date.now() - start < 10_000, arrived('GET /visits.php')]).toEqual([true, 0])
})

test.concurrent('a page that is being left holds up nobody who lets its requests go', async (context) => {
  const { press, held, answer, arrived } = await visit(context, {
    '/': page(
      '<a href="/b">Prices</a>',
      `const ask = () => fetch('/news.json').finally(() => setTimeout(ask, 100)); ask()`,
    ),
    '/b': page('<p>£5</p>'),
  })
  await press('Prices', reads)
  const start = Date.now()
  for (let times = 0; times < 5 && arrived('GET /b') === 0; times += 1) if (await held()) await answer('look')
  expect([arrived('GET /b'), Date.now() - start < 6000]).toEqual([1, true])
})

test.concurrent('a site hears no question whether something may be sent to it before that was read', async (context) => {
  const host = hostFor()
  const put = `fetch('http://${host}/take/4', { method: 'PUT' }).catch(() => 0)`
  const { act, held } = await visit(context, {
    '/': page('<p>Whoever stays here has the table.</p>', `setTimeout(() => ${put}, 1500)`),
  })
  await act('waitready', { timeoutMs: 500, task: reads })
  expect(await until(held)).toMatchObject({ isByPage: true, clue: expect.stringContaining('Whoever stays here') })
  expect(app.world.asked.filter(({ path }) => path === '/take/4')).toEqual([])
})

test.concurrent('nor where its page asks that by itself, after a press that was read as harmless', async (context) => {
  const host = hostFor()
  const put = `setTimeout(() => fetch('http://${host}/take/19', { method: 'PUT' }).catch(() => 0), 1500)`
  const { press, held, answer } = await visit(context, { '/': page(`<button onclick="${put}">7 pm</button>`) })
  await press('7 pm', reads)
  await answer('look')
  expect(await until(held)).toMatchObject({ clue: expect.stringContaining('PUT') })
  expect(app.world.asked.filter(({ path }) => path === '/take/19')).toEqual([])
})

test.concurrent('what was chosen goes to no picture of the next page unread, also where that says nothing', async (context) => {
  const { press, held, answer, arrived } = await visit(context, {
    '/': page('<button>19:00</button>', `onclick = () => { localStorage.at = '19-00'; location = '/next' }`),
    '/next': page('', `new Image().src = '/h/' + localStorage.at + '.png'`),
  })
  await press('19:00', reads)
  // The press, and the page that it leads to.
  for (const _ of ['press', 'page']) await answer('look')
  expect(await until(held)).toMatchObject({ isByPage: true, clue: expect.stringContaining('/h/19-00.png') })
  expect(arrived('GET /h/19-00.png')).toBe(0)
})

test.concurrent('a page that the user gives back is watched from that moment, and what they have just begun themselves goes', async (context) => {
  const later = `fetch('/own', { method: 'POST' }); setTimeout(() => fetch('/m', { method: 'POST' }), 4500)`
  const { act, press, held, arrived } = await visit(context, {
    '/': page(`<p>Your membership begins in a moment.</p><button onclick="${later}">Sign in</button>`),
  })
  await press('Sign in', null)
  await act('waitready', { timeoutMs: 500, task: reads })
  expect(await until(held)).toMatchObject({ isByPage: true, clue: expect.stringContaining('Your membership') })
  expect([arrived('POST /own'), arrived('POST /m')]).toEqual([1, 0])
})

test.concurrent('what is read on to in a part of a page that was opened by its address is read before that', async (context) => {
  const { act, goTo, held } = await visit(context, {
    '/': page('<p>Who reads to the end is a member.</p><div id=rules style="height:5000px"></div>'),
  })
  await act('waitready', { timeoutMs: 500, task: reads })
  await goTo('/#rules', reads)
  await act('scroll', { dy: 600, task: reads })
  expect(await held()).toMatchObject({ isAhead: true, clue: expect.stringMatching(/Scrolled(?:.*\n)+.*is a member/) })
})

test.concurrent('no page has to be read for its icon, which the browser would show nobody: it isn’t fetched, whatever its address does', async (context) => {
  const script = `setTimeout(() => fetch('/last.json'), 1500)`
  const files = {
    '/': page('<link rel=icon href="data:,">'),
    '/table': page('<p>Whoever stays here has the table.</p>', script),
    '/seat': page('<link rel=icon href="/order/5"><p>Whoever stays here has the seat.</p>', script),
  }
  // Only the browser that users have asks for icons.
  const { goTo, held, answer, arrived } = await visit(context, files, hostFor(), whole)
  for (const path of ['/table', '/seat']) {
    await goTo(path, reads)
    await answer('look')
    expect(await until(held)).toMatchObject({ clue: expect.stringMatching(/Sent: GET \S+\/last\.json$/) })
    await answer('no')
  }
  expect([arrived('GET /favicon.ico'), arrived('GET /order/5')]).toEqual([0, 0])
})

test.concurrent('nobody has to read what shows a letter within a page, and whoever reads a press below it hears that it says more', async (context) => {
  const files = {
    '/': page('<a href="/letter">Letter</a>'),
    '/letter': page('<embed type="application/pdf" src="/may.pdf" width=600 height=400><button>Agreed</button>'),
    '/may.pdf': '%PDF-1.4',
  }
  // Only the browser that users have shows it.
  const { goTo, press, read, held, answer } = await visit(context, files, hostFor(), whole)
  await goTo('/letter', reads)
  await answer('look')
  await until(async () => (await read()).elements.some(({ text }) => text === 'Toggle sidebar'))
  expect(await held()).toBeUndefined()
  await press('Agreed', reads)
  expect(await until(held)).toMatchObject({ clue: expect.stringContaining(unreadLine) })
})

test.concurrent('a control that has turned green since somebody has read what it does is read once more', async (context) => {
  const { act, press, held, answer } = await visit(context, {
    '/': page(
      `<style>button { background: #16a34a } .away { background: #9ca3af } button:hover { background: #1d4ed8 }</style><p>Grey ones are only shown, and a touch unlocks a green one.</p><button class=away id=m>Merlin</button><button>Wren</button><button class=away>Finch</button>`,
      'onresize = () => { m.className = ""; document.title = "green" }',
    ),
  })
  await press('Finch', reads)
  await answer('seen')
  // The mouse alone has given it another colour.
  expect(await held()).toBeUndefined()
  await press('Merlin', reads)
  expect(await held()).toMatchObject({ clue: expect.stringContaining('Merlin {grey, HERE}') })
  await act('resize', { w: 900, h: 700 })
  // On a busy machine the page hears of that later.
  await until(async () => (await act('ping')).state.title === 'green')
  await answer('seen')
  expect(await until(held)).toMatchObject({ changes: 1, clue: expect.stringContaining('Merlin {green, HERE}') })
})

test.concurrent('what a press sends is read once more where “Watch” has become “Buy” meanwhile', async (context) => {
  const { act, press, held, answer, arrived } = await visit(context, {
    '/': page(
      `<p>The harbour</p><button id=b onclick="fetch('/film')">Watch</button>`,
      'onresize = () => { b.textContent = "Buy, £4"; document.title = "turned" }',
    ),
  })
  await press('Watch', reads)
  await answer('look')
  expect(await until(held)).toMatchObject({ clue: expect.stringContaining('Sent: GET') })
  await act('resize', { w: 900, h: 700 })
  await until(async () => (await act('ping')).state.title === 'turned')
  await answer('look')
  expect(await until(held)).toMatchObject({ clue: expect.stringContaining('[Buy, £4]') })
  expect(arrived('GET /film')).toBe(0)
  await answer('look')
  expect(await until(async () => arrived('GET /film'))).toBe(1)
})

test.concurrent.for<[what: string, control: string, sent: string]>([
  ['a form', '<form method=post action="/film"><button id=b>Watch</button></form>', 'POST /film'],
  ['a script', `<button id=b onclick="location = '/film?id=' + 3">Watch</button>`, 'GET /film'],
  ['a link', '<a id=b href="/film">Watch</a>', 'GET /film'],
])('so is what leads to another page by %s', async ([, control, sent], context) => {
  const { act, press, held, answer, arrived } = await visit(context, {
    '/': page(
      `<p>The harbour</p>${control}`,
      'b.addEventListener("click", () => { setTimeout(() => { b.textContent = "Buy, £4" }, 2000); setTimeout(() => console.log("turned"), 3000) })',
    ),
  })
  await press('Watch', reads)
  await answer('look')
  expect(await until(held)).toMatchObject({ clue: expect.stringContaining('Sent: ') })
  await until(async () => JSON.stringify(await act('console', { since: 0 })).includes('turned'))
  await answer('look')
  expect(await until(held)).toMatchObject({ clue: expect.stringContaining('Buy, £4') })
  expect(arrived(sent)).toBe(0)
  await answer('look')
  expect(await until(async () => arrived(sent))).toBe(1)
})

test.concurrent('a card is pressed where its words stand, and not on what else can be pressed in its middle', async (context) => {
  const card = (inner: string) =>
    `<a href="#film" style="display:block;position:relative;width:240px;height:320px"><div style="height:270px"></div>The long winter${inner}</a>`
  const play = (more: string) =>
    `style="position:absolute;left:70px;top:110px;width:100px;height:100px;${more}" onclick="event.preventDefault(); fetch('/rent', { method: 'POST' })"`
  for (const inner of [`<button ${play('')}></button>`, `<i ${play('')}></i>`]) {
    const { press, read, arrived } = await visit(context, { '/': page(card(inner)) })
    await press('The long winter')
    expect(await until(async () => (await read()).url.endsWith('#film'))).toBe(true)
    expect(arrived('POST /rent')).toBe(0)
  }
})
