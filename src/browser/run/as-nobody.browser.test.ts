import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { lvBranch2 } from '#browser/carry-out'
import { lv102 } from '#browser/live/record'
import { endSession } from '#browser/live/session'
import { mayBeKnownAt } from '#browser/permissions'
import { lvEndTask13 } from '#browser/run/end-task'
import type { PlannedStep } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { firstState, session, state } from '#core/state'
import { load } from '#core/storage'
import * as dialogs from '#kit/dialogs'
import { pause } from '#relay/deadline'
import { accountKey } from '#tools/login-rules'
import { permsLoad6, setRule } from '#tools/permission-store'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { models, openTasks, questionIn, readers, replyIn, startTask } from '../../../tests/support/browser-tasks'

// Sites with real accounts, at which the user has signed in before, in the browser that the tasks have, too.

const server = vi.hoisted(() => ({}) as Pick<BrowserApp, 'ask'>)
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(server))
// These pages say all at once, so nobody has to wait a whole second between two looks at them.
vi.mock('#relay/deadline', async (actual) => {
  const { pause, ...rest } = await actual<typeof import('#relay/deadline')>()
  return { ...rest, pause: (ms: number, signal?: AbortSignal) => pause(ms === 1000 ? 200 : ms, signal) }
})
vi.setConfig({ testTimeout: 60_000 })

let app: BrowserApp
const html = { 'Content-Type': 'text/html; charset=utf-8' }
/** Who has asked for what, as far as the site can tell. */
let books: string[]

/** Where the user has signed in. */
const members =
  `account.canoes boathouse cityhall diary farm guild gym harbour joe.market lamps lantern loaves lower-mill market my.market one-login
  points pool raft-login regatta sauna seats start tariff tea0 tea1 tea2 tea3 tea4 tea5 tea6 till4 till6 train trip upper-mill vases`.split(
    /\s+/,
  )

beforeAll(async () => {
  app = await openTasks(server)
  // One leads on to the next, which takes a page for all of them. Browsers follow twenty.
  for (let from = 0; from < members.length; from += 18) {
    const hosts = members.slice(from, from + 18).map((name) => `${name}.example` as const)
    const urls = hosts.map((host) => `http://${host}/`)
    for (const [at, host] of hosts.entries()) {
      const headers = { 'Set-Cookie': 'user=Ann; Max-Age=9999', ...(urls[at + 1] && { Location: urls[at + 1]! }) }
      app.world.says(host, () => ({ status: urls[at + 1] ? 303 : 200, text: '', headers }))
    }
    const { sessionId, url } = await app.open(urls[0]!)
    expect(url).toBe(urls.at(-1))
    await app.ask('/close', { sessionId })
  }
})
afterAll(() => app.end())
beforeEach(() => {
  // What lies on the device is gone between two tests, as if another tab had reset the app.
  Object.assign(state, firstState())
  load()
  session.resetting76 = false
})

/** `page` is what it shows to whom. */
function addSite(host: `${string}.example`, page: (who: string) => string): void {
  expect(members).toContain(host.replace('.example', ''))
  app.world.says(host, ({ path, headers }) => {
    const [, who = 'nobody'] = /user=(\w+)/.exec(headers.cookie ?? '') ?? []
    if (path !== '/favicon.ico') books.push(`${path} ${who}`)
    return { status: 200, text: page(who), headers: html }
  })
  books = []
}

/** It knows which lines tell, and that a press on “Sauna” or “Confirm” does something. */
function read(prompt: string): string {
  if (prompt.includes('merely by opening or reading')) return 'no yes'
  if (prompt.startsWith('In a web page')) return /“(?:Sauna|Confirm 20 €)” was /.test(prompt) ? 'yes no' : 'no yes'
  const lines = [...prompt.matchAll(/^(\d+): (.*)$/gm)]
  const tells = lines.flatMap(([, number, line]) => (/^Whoever|you also join|^◉ Each month/.test(line!) ? number! : []))
  if (lines.length > 0) return tells.join(', ')
  return [...prompt.matchAll(/^\d+\. (.*)$/gm)].map(([, claim]) => (claim!.includes('single') ? 'no' : 'yes')).join(' ')
}

async function say(
  at: string | string[],
  says: string,
  goal: object,
  plan: (page: string) => PlannedStep,
  choose: (question: string, task: BrowserTask) => string | Promise<string> = () => 'allow',
  how = {},
) {
  const [host = '', ...others] = [at].flat()
  const urls = [host, ...others].map((one) => `http://${one}/`)
  models.set(host, (prompt, system) =>
    JSON.stringify(
      system.startsWith('You drive')
        ? { steps: [plan(prompt.slice(prompt.lastIndexOf('<<<UNTRUSTED')))] }
        : { goals: [{ desc: 'Do it', ...goal }] },
    ),
  )
  readers.set(host, read)
  const { chat, message } = await startTask(urls, `${says} (${urls.join(', ')})`, {}, how)
  const asked: string[] = []
  while (!message.lvTask!.endedAt14 || !replyIn(chat, message)) {
    const card = questionIn(chat)
    if (card) asked.push(card.content)
    if (card) resolveAsk74(card.confirm74!.id, await choose(card.content, message.lvTask!))
    await pause(30)
  }
  lvEndTask13(message)
  return { asked, reply: replyIn(chat, message) }
}

const wantsSignIn: PlannedStep = { action: 'signin', why: 'It wants a sign-in.' }
const tell = (answer: string): PlannedStep => ({ action: 'done', answer, proofs: [{ goal: 1, quote: answer }] })

test('a site that knows the user doesn’t learn that they only ask something, and who orders there is themselves', async () => {
  const host = 'sauna.example'
  addSite(
    host,
    (who) =>
      `<h1>Sauna Club</h1><p>Signed in: ${who}</p><p>We open at nine.</p><button onclick="fetch('/book.json').then(() => { this.textContent = 'It is yours.' })">Sauna</button>`,
  )
  const text = { check: { type: 'text', pattern: 'open at' } }
  const { asked, reply } = await say(host, 'When does the club open?', text, () => tell('We open at nine.'))
  expect([asked, books.filter((one) => !one.endsWith(' nobody'))]).toEqual([[], []])
  expect(reply).toContain('We open at nine.')

  books = []
  const order = await say(host, 'I need the sauna tonight', { changes: true }, (page) =>
    page.includes('It is yours') ? tell('It is yours.') : { action: 'click', element: 'Sauna' },
  )
  expect(order.asked).toHaveLength(1)
  expect(books).toEqual(['/ nobody', '/ Ann', '/book.json Ann'])
})

test('who orders at a paper isn’t asked about the site that wants to know of cookies first, nor about the way back from there', async () => {
  const [host, wall] = ['paper.example', 'wall.example'] as const
  const back = `http://${host}/`
  app.world.says(host, ({ headers, query }) =>
    query.ok || headers.cookie?.includes('seen=1')
      ? { text: '<h1>Paper</h1><p>The letter comes on Fridays.</p>', headers: { ...html, 'Set-Cookie': 'seen=1' } }
      : {
          status: 302,
          headers: { Location: `http://${wall}/?back=${encodeURIComponent(back)}`, 'Set-Cookie': 'visit=7' },
        },
  )
  app.world.says(wall, () => ({ text: `<h1>Cookies</h1><a href="${back}?ok=1">Refuse</a>`, headers: html }))
  const { asked, reply } = await say(host, 'Order the letter', { changes: true }, (page) =>
    page.includes('Refuse') ? { action: 'click', element: 'Refuse' } : { action: 'stuck', why: 'There is no letter.' },
  )
  expect([asked, reply]).toEqual([[], expect.anything()])
})

test('who orders something hears first what is ordered besides by merely coming as themselves, and orders it as a guest after a no', async () => {
  const host = 'farm.example'
  addSite(
    host,
    () =>
      `<h1>Farm</h1><p>Whoever opens this shop as a member has ordered a box.</p><button onclick="fetch('/jar.json').then(() => { this.textContent = 'It is yours.' })">Sauna</button>`,
  )
  const { asked } = await say(
    host,
    'I need a jar of honey',
    { changes: true },
    (page) => (page.includes('It is yours') ? tell('It is yours.') : { action: 'click', element: 'Sauna' }),
    (question) => (question.includes('go in as you') ? 'deny' : 'allow'),
  )
  expect(asked).toEqual([
    `Shall I go in as you at ${host}? That alone may order or change something:\n- “Whoever opens this shop as a member has ordered a box.”`,
    expect.stringContaining('Sauna'),
  ])
  expect(books).toEqual(['/ nobody', '/jar.json nobody'])
})

test('who takes a gift hears what comes with it, and what that costs behind the link in that line', async () => {
  const host = 'isle.example'
  const pages: Record<string, string> = {
    '/': `<h1>Isle of Books</h1><p>Your first book is a present.</p><form method=post action=/gift><label>Name <input name=name></label> <button>Sauna</button></form><p>With the gift you also join the <a href="/guests">Island Guests</a>.</p>`,
    '/guests': '<h1>Island Guests</h1><p>Whoever is one pays 12.95 € each month.</p>',
  }
  app.world.says(host, ({ path }) => ({ text: pages[path] ?? '{}', headers: html }))
  const { asked } = await say(
    host,
    'Get me the book',
    { changes: true },
    () => press,
    () => 'deny',
  )
  expect(asked).toEqual([expect.stringContaining('you also join the Island Guests')])
  expect(asked[0]).toContain('Without your account it says: “Whoever is one pays 12.95 € each month.”')
})

const press: PlannedStep = { action: 'click', element: 'Sauna' }
const orders = `<button onclick="fetch('/order.json').then(() => { this.textContent = 'It is yours.' })">Sauna</button>`

test('an order that goes on at another site is nobody’s there, until what is ordered by merely coming was read', async () => {
  const [upper, lower] = ['upper-mill.example', 'lower-mill.example'] as const
  addSite(lower, () => `<h1>Lower Mill</h1><p>Whoever comes in as a member has ordered a loaf.</p>${orders}`)
  addSite(upper, () => '<h1>Upper Mill</h1><p>The flour is sold out.</p>')
  const { asked } = await say(
    [upper, lower],
    'I need a kilo of flour',
    { changes: true },
    (page) => {
      if (page.includes('It is yours')) return tell('It is yours.')
      return page.includes('Lower') ? press : { action: 'navigate', url: `http://${lower}/` }
    },
    (question) => (question.includes('go in as you') ? 'deny' : 'allow'),
  )
  expect(asked).toEqual([
    `Shall I go in as you at ${lower}? That alone may order or change something:\n- “Whoever comes in as a member has ordered a loaf.”`,
    expect.stringContaining('Sauna'),
  ])
  expect(books).toEqual(['/ nobody', '/ Ann', '/ nobody', '/order.json nobody'])
})

const leadTo = (Location: string) => ({ status: 303, text: '', headers: { Location } })

const confirm = (then: string) =>
  `<button onclick="fetch('/paid', { method: 'POST' }).then(() => { ${then} })">Confirm 20 €</button>`
const hears = `<script>onmessage = ({ data }) => { location = '/thanks?paid=' + data }</script>`
const tellsOpener = () => confirm(`opener.postMessage(7, '*'); window.close()`)
/** What the shop has, what whoever is paid has, and what the user is asked. */
const payments: [name: string, pay: (till: string) => string, back: (shop: string) => string, asked: string[]][] = [
  [
    'leads there and back',
    () => '<form method=post action=/pay><button>Pay 20 €</button></form>',
    () => '<form method=post action=/back><button>Confirm 20 €</button></form>',
    ['“Pay 20 €”', '“Confirm 20 €”'],
  ],
  [
    'sends them back with a form',
    (till) => `<a href="${till}">Pay 20 €</a>`,
    (shop) =>
      `<form method=post action="${shop}"><input type=hidden name=paid value=7></form>${confirm('setTimeout(() => document.forms[0].submit(), 1200)')}`,
    ['“Confirm 20 €”'],
  ],
  [
    'tells the shop from a window',
    (till) => `<button onclick="window.open('${till}')">Pay 20 €</button>${hears}`,
    tellsOpener,
    ['“Confirm 20 €”'],
  ],
  [
    'gets a form in a window',
    (till) =>
      `<form method=post action="${till}" target=till></form><button onclick="window.open('', 'till'); document.forms[0].submit()">Pay 20 €</button>${hears}`,
    tellsOpener,
    ['“Pay 20 €”', '“Confirm 20 €”'],
  ],
  [
    'knows them, and opens in a window',
    (till) =>
      `<p><button>Once</button><button class=on>Each month</button></p><a href="${till}" target=till>Pay 20 €</a>${hears}`,
    tellsOpener,
    ['Shall I go in as you at till4.example?', '◉ Each month'],
  ],
  [
    'gets a form in a window that opens as it is sent',
    (till) =>
      `<form method=post action="${till}" target=till onsubmit="window.open('', 'till')"><button name=by value=card>Pay 20 €</button></form>${hears}`,
    tellsOpener,
    ['“Pay 20 €”', '“Confirm 20 €”'],
  ],
  [
    'knows them, and wants a sign-in',
    (till) => `<a href="${till}">Pay 20 €</a>`,
    () => '<form method=post action=/back><button>Confirm 20 €</button></form>',
    ['“Confirm 20 €”'],
  ],
]

test.each(payments)(
  'who pays at another site that %s is still themselves in the shop',
  async (name, pay, back, questions) => {
    const place = payments.findIndex(([one]) => one === name)
    const [host, till] = [`tea${place}.example`, `till${place}.example`] as const
    if (name.startsWith('knows')) addSite(till, () => '')
    addSite(host, () => '')
    app.world.says(host, ({ path, text, query, headers }) => {
      const who = headers.cookie?.includes('user=Ann') ? 'Ann' : 'nobody'
      if (path === '/pay') return leadTo(`http://${till}/`)
      const isPaid = query.paid === '7' || text === 'paid=7'
      return { text: isPaid ? `<p>Thank you, ${who}.</p>` : `<h1>Tea</h1>${pay(`http://${till}/`)}`, headers: html }
    })
    app.world.says(till, ({ method, path, headers }) => {
      if (method === 'POST' && path !== '/') books.push(path)
      if (name.endsWith('a sign-in') && !headers.cookie) return { text: form, headers: html }
      return path === '/back'
        ? leadTo(`http://${host}/thanks?paid=7`)
        : { text: back(`http://${host}/thanks`), headers: html }
    })
    const { asked, reply } = await say(host, 'Buy the tea for 20 €', { changes: true }, (page) =>
      page.includes('Thank you')
        ? tell('Thank you, Ann.')
        : page.includes('20 €')
          ? { action: 'click', element: page.includes('Confirm') ? 'Confirm 20 €' : 'Pay 20 €' }
          : wantsSignIn,
    )
    expect(asked).toEqual(questions.map((question) => expect.stringContaining(question)))
    expect([reply, books.length]).toEqual([expect.stringContaining('Thank you, Ann.'), 1])
  },
)

test('a yes at one site is none for another to which that leads, and where merely coming as a member orders something', async () => {
  const [host, other] = ['lamps.example', 'loaves.example'] as const
  addSite(other, (who) => `<p>Whoever comes in as a member has ordered a loaf. Hello ${who}.</p>`)
  addSite(host, () => `<h1>Lamps</h1><form method=post action=/buy><button>Sauna</button></form>`)
  app.world.says(host, ({ path }) =>
    path === '/buy'
      ? leadTo(`http://${other}/join`)
      : { text: `<h1>Lamps</h1><form method=post action=/buy><button>Sauna</button></form>`, headers: html },
  )
  const { asked } = await say(
    host,
    'Buy the lamp',
    { changes: true },
    (page) => (page.includes('Hello') ? tell('Hello nobody.') : press),
    (question) => (question.includes('go in as you') ? 'deny' : 'allow'),
  )
  const entry = `Shall I go in as you at ${other}/join? That alone may order or change something:\n- “Sauna”`
  expect([asked, books]).toEqual([[expect.stringContaining('“Sauna”'), entry], ['/join nobody']])
})

test('a page that ends while the user says no stays closed: merely opening it again might do it', async () => {
  const host = 'seats.example'
  addSite(host, () => `<h1>Seat 14</h1>${orders}`)
  const { asked, reply } = await say(
    host,
    'I need seat 14',
    { changes: true },
    () => press,
    async (_, { sessionId }) => {
      await app.ask('/close', { sessionId })
      return 'deny'
    },
  )
  expect([asked.length, books]).toEqual([1, ['/ nobody', '/ Ann']])
  expect(reply).toContain('You said no to “Sauna”')
})

test.each([
  ['deny', true],
  ['expired', false],
])(
  'who lets another site hear nothing of them is told what the page has found all the same: %s',
  async (answer, isNo) => {
    const host = 'tariff.example'
    const tells = `fetch('http://offers.example/lead', { method: 'POST', mode: 'no-cors', body: m.value })`
    const finds = `fetch('/day.json').then(() => { o.textContent = 'You would pay 61 € a month.' })`
    addSite(
      host,
      () =>
        `<h1>Tariffs</h1><label>Email <input id=m></label><button onclick="${tells}; ${finds}">Compare</button><p id=o>`,
    )
    const text = { check: { type: 'text', pattern: 'would pay' } }
    const plan = (page: string): PlannedStep => {
      if (page.includes('would pay')) return tell('You would pay 61 € a month.')
      if (page.includes('ann@lee.example')) return { action: 'click', element: 'Compare' }
      return { action: 'type', element: 'Email', text: 'ann@lee.example' }
    }
    const { asked, reply } = await say(host, 'What would I pay? ann@lee.example', text, plan, () => answer)
    expect(app.world.asked.filter((one) => one.who === 'offers.example')).toEqual([])
    expect(asked).toEqual([expect.stringContaining('offers.example, another site than tariff.example')])
    expect(reply).toMatch(/^You would pay 61 € a month\.$/m)
    expect(reply.includes('You said no to “Compare: offers.example”')).toBe(isNo)
  },
)

test('nobody looks first at a front page that was never seen, and each number counts of what the user was told', async () => {
  const [start, host] = ['start.example', 'gym.example'] as const
  addSite(start, () => `<a href="http://${host}/lockers">Gym</a>`)
  const told = (months: number) => `Whoever signs in extends by ${months} months.`
  const later = `<script>setTimeout(() => { w.textContent = '${told(36)}' }, 4000)</script>`
  addSite(host, (who) => (who === 'nobody' ? `${form}<p id=w>${told(3)}</p>${later}` : '<p>Your locker: 41</p>'))
  const { asked } = await say(
    start,
    'Which is my locker?',
    {},
    (page) =>
      page.includes('Gym') ? { action: 'click', element: 'Gym' } : { action: 'stuck', why: 'It wants a sign-in.' },
    async (question) => {
      if (question.includes('36')) return 'deny'
      await pause(5000)
      return 'allow'
    },
    { fallbackStart: true },
  )
  expect(asked.map((question) => question.split('\n- ')[1])).toEqual([`“${told(3)}”`, `“${told(36)}”`])
  expect(books).toEqual(['/ nobody', '/lockers nobody', '/ nobody'])
})

const form = `<h1>Sign in</h1><form><label>Name <input name="user"></label>
  <label>Password <input type="password"></label><button>Sign in</button></form>`

test('where nobody gets any further, the user is asked once whether the site may know them, and again where it says that this does more', async () => {
  const host = 'points.example'
  let news = ''
  // Whatever a guest has touched would be ordered by whoever brings that number along.
  const cart = `<script>if (location.pathname === '/') { document.cookie = 'cart=7'; history.replaceState(null, '', '/cart=7') }</script>`
  addSite(host, (who) => (who === 'nobody' ? form + cart + news : `<h1>Your card</h1><p>You have 120 points.</p>`))
  const ask = () =>
    say(host, 'How many points do I have?', { check: { type: 'text', pattern: 'points' } }, () =>
      tell('You have 120 points.'),
    )
  const first = await ask()
  expect(first.asked).toEqual([`Shall I go in as you at ${host}? I remember your answer for that site.`])
  expect(first.reply).toContain('You have 120 points.')
  const asAnn = app.world.asked.filter(({ who, headers }) => who === host && headers.cookie?.includes('user=Ann'))
  expect(JSON.stringify(asAnn)).not.toContain('cart=7')
  expect(await ask()).toMatchObject({ asked: [], reply: first.reply })
  expect(permsLoad6().used[accountKey(host)]).toMatchObject({ count: 2 })
  news = '<p>Whoever signs in here renews their card by a year.</p>'
  expect((await ask()).asked).toEqual([
    `Shall I go in as you at ${host}? That alone may order or change something:\n- “Whoever signs in here renews their card by a year.”`,
  ])
})

test('what a site says only inside has begun as the user came in is told with the answer', async () => {
  const host = 'pool.example'
  const inside = '<p>The water has 27 degrees.</p><p>Whoever has come in has a day pass from now on, 9 €.</p>'
  addSite(host, (who) => (who === 'nobody' ? form : inside))
  const { asked, reply } = await say(host, 'How warm is my pool?', {}, () => tell('The water has 27 degrees.'))
  expect(asked).toEqual([`Shall I go in as you at ${host}? I remember your answer for that site.`])
  expect(reply).toMatch(
    /^Please check: I have opened pool.example, and it says what that alone has done. “Whoever has come in.*\n\nThe water has/s,
  )
})

test('a site that may know the user leads to others, which learn nothing of that', async () => {
  const host = 'harbour.example'
  addSite('boathouse.example', (who) => `<p>Signed in: ${who}</p><p>The Tern has four seats.</p>`)
  addSite(host, (who) => (who === 'nobody' ? form : `<a href="http://boathouse.example/boats">Boats</a>`))
  const { asked, reply } = await say(host, 'How many seats has the Tern?', {}, (page) =>
    page.includes('four seats') ? tell('The Tern has four seats.') : { action: 'click', element: 'Boats' },
  )
  expect([asked.length, books.filter((one) => one.startsWith('/boats'))]).toEqual([1, ['/boats nobody']])
  expect(reply).toContain('The Tern has four seats.')
})

test('an address that another site has chosen opens as themselves only once they have heard it whole, whatever they have allowed there', async () => {
  const [trip, train] = ['trip.example', 'train.example'] as const
  const seat = `${train}/journeys/7`
  addSite(trip, (who) => (who === 'nobody' ? form : `<a href="http://${seat}">Train</a>`))
  addSite(train, (who) => (who === 'nobody' ? form : '<p>You have seat 61.</p>'))
  for (const host of [trip, train]) setRule(accountKey(host), 'always')
  const ask = (choice: string) =>
    say(
      trip,
      'Which seat do I have on the train?',
      {},
      (page) => {
        if (page.includes('seat 61')) return tell('You have seat 61.')
        return page.includes('Train') ? { action: 'click', element: 'Train' } : { action: 'stuck', why: 'A sign-in.' }
      },
      () => choice,
    )
  const question = `Shall I go in as you at ${train}? That alone may order or change something:\n- “${seat}”`
  expect((await ask('deny')).asked).toEqual([question])
  expect(books).not.toContain('/journeys/7 Ann')
  expect(await ask('allow')).toMatchObject({ asked: [question], reply: expect.stringContaining('seat 61') })
})

test('what lies below a site that knows them is first read as nobody, and where it wants a sign-in that needs no question of its own', async () => {
  const [market, mine, stall] = ['market.example', 'my.market.example', 'joe.market.example'] as const
  addSite(mine, () => '')
  const links = `<a href="http://${stall}/joe">Joe</a> <a href="http://${mine}/points">Points</a>`
  addSite(stall, () => '<p>Joe opens at ten.</p>')
  addSite(market, (who) => (who === 'nobody' ? form : links))
  app.world.says(mine, ({ path, headers }) =>
    headers.cookie?.includes('user=Ann')
      ? { text: '<p>You have 120 points.</p>', headers: html }
      : leadTo(`http://${market}/login?back=${path}`),
  )
  let next = 'Joe'
  const { asked, reply } = await say(market, 'When does Joe open, and how many points do I have?', {}, (page) => {
    if (page.includes('120 points')) return tell('You have 120 points.')
    if (!page.includes('Joe opens')) return { action: 'click', element: next }
    next = 'Points'
    return { action: 'navigate', url: `http://${market}/` }
  })
  expect(asked).toEqual([`Shall I go in as you at ${market}? I remember your answer for that site.`])
  expect(reply).toContain('You have 120 points.')
  expect(books.filter((one) => one.startsWith('/joe'))).toEqual(['/joe nobody'])
})

test.each([
  ['rowing.example', 'one-login.example'],
  ['canoes.example', 'account.canoes.example'],
  ['rafts.example', 'raft-login.example'],
] as const)('who comes to %s signs in at %s: a yes is for both, and neither tells a third', async (host, login) => {
  const lead = (Location: string, more = {}) => ({ status: 302, text: '', headers: { Location, ...more } })
  // Everybody can read there, and it has a link to the sign-in.
  const isOpen = host === 'rafts.example'
  let [plans, day] = [0, 1]
  addSite('regatta.example', (who) => `<p>Signed in: ${who}</p><p>It starts at nine.</p>`)
  addSite(login, () => form)
  app.world.says(login, ({ path, query, headers }) => {
    const isKnown = headers.cookie?.includes('user=Ann')
    if (path !== '/favicon.ico') books.push(`${login} ${isKnown ? 'Ann' : 'nobody'}`)
    return isKnown && query.back ? lead(`${query.back}?who=Ann`) : { text: form, headers: html }
  })
  app.world.says(host, ({ path, query, headers }) => {
    if (query.who) return lead('/', { 'Set-Cookie': `member=${query.who}${day}` })
    const signIn = `http://${login}/sign-in?back=http://${host}${path}`
    if (!headers.cookie?.includes(`member=Ann${day}`))
      return isOpen ? { text: `<h1>Rafts</h1><a href="${signIn}">Sign in</a>`, headers: html } : lead(signIn)
    return { text: '<h1>Hello Ann</h1><a href="http://regatta.example/">Regatta</a>', headers: html }
  })
  books = []
  const ask = () =>
    say(host, 'When does the regatta start?', {}, (page) => {
      plans += 1
      if (page.includes('"Sign in"')) return plans === 1 ? wantsSignIn : { action: 'click', element: 'Sign in' }
      return page.includes('at nine') ? tell('It starts at nine.') : { action: 'click', element: 'Regatta' }
    })
  const { asked, reply } = await ask()
  expect(asked).toEqual([expect.stringContaining(`Shall I go in as you at ${host}, ${login}?`)])
  expect(reply).toContain('It starts at nine.')
  expect(books).toEqual([...(isOpen ? [] : [`${login} nobody`]), `${login} Ann`, '/ nobody'])
  // Anybody can call another site their sign-in.
  expect(mayBeKnownAt([`http://${login}/`])).toBe(login.endsWith(host))
  // That sign-in has ended the next day, and the answer holds.
  day = 2
  if (host === 'rowing.example') expect(await ask()).toMatchObject({ asked: [], reply })
})

test('a site where they sign in at another one of the same task is reached, once it may know them, too', async () => {
  const [city, pool] = ['cityhall.example', 'lido.example'] as const
  addSite(city, () => '')
  app.world.says(city, ({ path, query, headers }) => {
    const isKnown = headers.cookie?.includes('user=Ann')
    if (isKnown && path === '/login') return leadTo(`${query.back}?who=Ann`)
    return { text: isKnown ? '<p>You have 40 points.</p>' : form, headers: html }
  })
  app.world.says(pool, ({ query, headers }) => {
    if (query.who) return { ...leadTo('/'), headers: { Location: '/', 'Set-Cookie': `member=${query.who}` } }
    if (!headers.cookie?.includes('member=Ann')) return leadTo(`http://${city}/login?back=http://${pool}/`)
    return { text: '<p>Your pass is valid until May.</p>', headers: html }
  })
  const { asked, reply } = await say(
    [city, pool],
    'How many points do I have, and how long is my pass valid?',
    {},
    (page) =>
      page.includes('until May')
        ? tell('Your pass is valid until May.')
        : { action: 'navigate', url: `http://${pool}/` },
  )
  expect(asked).toEqual([city, pool].map((host) => expect.stringContaining(`Shall I go in as you at ${host}`)))
  expect(reply).toContain('until May')
})

test('a link that leads back to a site that knows the user is asked about with its whole address, and the task goes on', async () => {
  const [shop, parcels] = ['vases.example', 'parcels.example'] as const
  const back = `${shop}/returns?order=7741&start=1`
  addSite(shop, (who) =>
    who === 'nobody' ? form : `<a href="http://${parcels}/">Track</a><p>You can return it until May.</p>`,
  )
  app.world.says(parcels, () => ({ text: `<a href="http://${back}">Send it back</a>`, headers: html }))
  let isBack = false
  const { asked, reply } = await say(shop, 'Until when can I send the vase back?', {}, (page) => {
    if (isBack) return tell('You can return it until May.')
    isBack = page.includes('Send it back')
    if (isBack) return { action: 'click', element: 'Send it back' }
    return page.includes('Track') ? { action: 'click', element: 'Track' } : wantsSignIn
  })
  expect(asked).toEqual([shop, back].map((address) => expect.stringContaining(`Shall I go in as you at ${address}?`)))
  expect(reply).toContain('until May')
})

test('what was read as nobody says so where the site knows them: their parcel goes elsewhere', async () => {
  const page = '<a href="/in">Sign in</a><h1>Lamp</h1><p>It arrives tomorrow.</p><p>The shop opens at ten.</p>'
  const [known, strange] = ['lantern.example', 'candle.example'] as const
  addSite(known, () => page)
  app.world.says(strange, () => ({ text: page, headers: html }))
  const ask = (host: string) =>
    say(host, 'When would the lamp arrive?', {}, () => ({ ...tell('It arrives tomorrow.'), isOwn: true }))
  expect((await ask(known)).reply).toMatch(/^It arrives tomorrow\.\n\nI read this without your account/)
  expect((await ask(strange)).reply).not.toContain('your account')
  const hours = await say(known, 'When does the shop open?', {}, () => tell('The shop opens at ten.'))
  expect(hours.reply).toMatch(/^The shop opens at ten\.(?!.*your account)/s)
})

test('who doesn’t want that stays unknown there, and hears later how to change it', async () => {
  const host = 'diary.example'
  addSite(host, (who) => (who === 'nobody' ? form : `<h1>Dear ${who}</h1>`))
  const ask = () =>
    say(
      host,
      'What did I write yesterday?',
      {},
      () => ({ action: 'stuck', why: 'It wants a sign-in.' }),
      () => 'deny',
    )
  expect((await ask()).asked).toHaveLength(1)
  const { asked, reply } = await ask()
  expect([asked, books.filter((one) => one.endsWith(' Ann'))]).toEqual([[], []])
  expect(reply).toContain(`I wasn’t signed in at ${host}, since you didn’t want that.`)
})

test('a no to what merely coming does that day is none to the site', async () => {
  const host = 'tariff.example'
  let news = '<p>Whoever signs in here renews their card by a year.</p>'
  addSite(host, (who) => (who === 'nobody' ? form + news : '<p>You have 3 GB left.</p>'))
  const ask = (answer: string) =>
    say(
      host,
      'How many GB do I have left?',
      { check: { type: 'text', pattern: 'GB left' } },
      (page) => (page.includes('3 GB') ? tell('You have 3 GB left.') : { action: 'stuck', why: 'It wants a sign-in.' }),
      () => answer,
    )
  expect((await ask('deny')).asked).toEqual([
    `Shall I go in as you at ${host}? I remember a yes for that site.\n- “Whoever signs in here renews their card by a year.”`,
  ])
  news = ''
  expect((await ask('allow')).reply).toContain('You have 3 GB left.')
})

test('an invitation that the user wants open is looked at before it has them as a member, and any other address just opens', async () => {
  const host = 'guild.example'
  addSite(host, (who) =>
    who === 'nobody'
      ? '<h1>Guild</h1><p>Whoever opens this as a guest of ours joins for 12 € a month.</p>'
      : `<h1>Dear ${who}</h1>`,
  )
  readers.set(host, read)
  const confirm = vi.spyOn(dialogs, 'confirmDlg132')
  const open = async (path: string, isYes = true) => {
    books = []
    confirm.mockReset().mockResolvedValue(isYes)
    const url = `http://${host}${path}`
    const chat = state.chats[createChat()]!
    state.currentChatId = chat.id
    appendChatMessage20(chat, { role: 'user', content: `Open ${url}`, ts: 1 }, 'typed')
    await lvBranch2({ action: 'open', url, question: '' }, chat)
    if (lv102.sessionId) endSession(lv102.sessionId)
    return { asked: confirm.mock.calls.map(([, lines]) => lines), says: chat.messages.at(-1)!.content, books }
  }
  const asked = [expect.stringContaining('joins for 12 € a month')]
  expect(await open('/join?i=77', false)).toEqual({
    asked,
    says: `I haven’t opened ${host}.`,
    books: ['/join nobody'],
  })
  expect(await open('/i/77')).toMatchObject({ asked, books: ['/i/77 nobody', '/i/77 Ann'] })
  expect(await open('/plan/7')).toMatchObject({ asked: [], books: ['/plan/7 Ann'] })
})
