/*
 * Signs in to made-up sites through a running browser app with passwords from its vault, and
 * checks where they turn up. The tests share one app, one proof and `app.world.asked`, the list of
 * what the sites were asked for, which is emptied before each test. A test usually serves its
 * pages, saves a login, brings a session to the address and calls `login`. Then it compares the
 * answer and searches the list for a site or path that should not be there.
 */
import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { printOf, printsOn } from '#rules/pages/set-choices'
import type { SignedIn } from '#rules/wire/live-view-routes'
import { apart, type BrowserApp, plain, startBrowserApp } from '../../../tests/support/browser-app'
import { proofOf } from '../../../tests/support/vault'

/**
 * The space, the `&` and the quotes are written differently in an address, in JSON or in markup,
 * but `ferries` reads the same in all three. That is why the tests search for this one word.
 */
const password = 'Lark & 7 "ferries"'
/**
 * With an empty `action` the form is sent to the address of the page that holds it. What is given
 * as `more` stands between the heading and the form.
 */
const form = (action = '', more = '') =>
  `<title>Sign in</title><h1>Sign in</h1>${more}<form method="post" action="${action}">
   <input name="user" autocomplete="username"><input name="word" type="password"><button>Log in</button></form>`

let app: BrowserApp
let proof: Awaited<ReturnType<typeof proofOf>>

/**
 * `body` is spread last, so its fields take the place of those in the shared proof. The test with
 * a second device hands over another proof that way.
 */
const tell = async (path: string, body: object, device?: string) =>
  (await app.ask(path, { ...proof, ...body }, device)).json()
const login = (sessionId: string, host: string, device?: string, more = {}) =>
  tell('/act', { sessionId, action: 'login', host, ...more }, device)
/**
 * Opens a session for one test and closes it when that test ends, under the same device that
 * opened it.
 */
async function visit(url: string, device?: string, how = plain): Promise<string> {
  const { sessionId } = await (await app.ask('/session', { url, ...how }, device)).json()
  onTestFinished(async () => void (await app.ask('/close', { sessionId }, device)))
  return sessionId
}
/** A new tab costs twice as much as another page in one that is there, and these sites leave nothing behind. */
let tab: string | undefined
/**
 * The tab is opened at the first call and only navigated after that, so whatever page an earlier
 * test left in it is still there until `navigate` has run.
 */
async function goTo(url: string): Promise<string> {
  tab ??= (await app.open('', plain)).sessionId
  await app.act(tab, 'navigate', { url })
  return tab
}
/** Every site that has heard the password, in whatever form. */
const heard = () =>
  app.world.asked.filter((one) => /ferries/.test(decodeURIComponent(JSON.stringify(one)))).map(({ who }) => who)

beforeAll(async () => {
  app = await startBrowserApp()
  proof = await proofOf(app.ask)
  const { page } = app.world
  page('http://club.example/', form('/in'))
  page('http://club.example/in', '<title>Club</title><h1>Welcome, Ann</h1><p>Your balance is 41.50 euros.</p>')
})
afterAll(() => app.end())

beforeEach(async () => {
  // This empties the list itself, so `heard` tells only of the test that runs now.
  app.world.asked.length = 0
  // The host is given as a whole address with a capital letter, yet it is listed as
  // `club.example`. Saving it before each test also brings it back if an earlier test has changed
  // it.
  await tell('/vault/add', { host: 'https://Club.example/login', username: 'ann', password })
})

test('a login is kept, listed without its password, replaced and deleted', async () => {
  await tell('/vault/add', { host: 'a.example', username: '', password: 'one' })
  // This takes the place of the entry for `a.example`: two calls leave one login, with the later
  // host and name.
  await tell('/vault/add', { host: 'www.a.example', username: 'bob', password: 'two' })
  expect(await tell('/vault/list', {})).toEqual({
    ok: true,
    entries: [
      { host: 'club.example', username: 'ann' },
      { host: 'www.a.example', username: 'bob' },
    ],
  })
  // A bare word is no host, and an empty password is no login: neither may show up in the list
  // afterwards.
  expect(await tell('/vault/add', { host: 'netflix', password: 'x' })).toMatchObject({ ok: false })
  expect(await tell('/vault/add', { host: 'b.example', password: '' })).toMatchObject({ ok: false })
  expect(await tell('/vault/delete', { host: 'www.a.example' })).toEqual({ ok: true })
  expect((await tell('/vault/list', {})).entries).toEqual([{ host: 'club.example', username: 'ann' }])
})

test('it opens to nobody who only knows its name', async () => {
  const open = { vaultId: proof.vaultId, vaultSession: proof.vaultSession }
  // First the token is missing, then it is wrong, then it is right but comes with the session of
  // another page. Each of these alone must be enough for a refusal.
  for (const shown of [open, { ...open, vaultToken: 'no' }, { ...proof, vaultSession: 'page-of-another-one' }]) {
    expect(await (await app.ask('/vault/list', shown)).json()).toMatchObject({ ok: false, code: 'VAULT_PROOF' })
  }
  // Here the whole proof is right, and only the device is another.
  expect(await tell('/vault/list', {}, 'two')).toMatchObject({ code: 'VAULT_PROOF' })
  // Another device gets a token of its own for the same name, and finds nothing there.
  const stranger = await proofOf((path, body) => app.ask(path, body, 'two'))
  expect(await tell('/vault/list', stranger, 'two')).toEqual({ ok: true, entries: [] })
  const sessionId = await visit('http://club.example/', 'two')
  // The stranger's own proof holds, so the code is not `VAULT_PROOF`. The login for this site lies
  // under the other proof, and is not found with this one.
  expect(await login(sessionId, 'club.example', 'two', stranger)).toMatchObject({ code: 'NO_LOGIN' })
  expect(heard()).toEqual([])
})

test('it signs in, and nothing that leaves the server or lies there tells the password', async () => {
  const said: string[] = []
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...words) => void said.push(words.join(' ')))
  }
  const sessionId = await visit('http://club.example/')
  const answer: SignedIn = await login(sessionId, 'club.example')
  expect(answer).toMatchObject({ ok: true, loggedIn: true, snapshot: { headings: ['Welcome, Ann'] } })
  // One entry means that a single request carried the password, and that it went to the site
  // itself.
  expect(heard()).toEqual(['club.example'])

  const code = (text: string) => app.act<{ result: string }>(sessionId, 'runcode', { code: text })
  // As a JSON string the password can stand in the code as a literal, in spite of its own quotes.
  const quoted = JSON.stringify(password)
  expect((await code(`'It is ' + ${quoted}`)).result).toBe('It is ••••••')
  // `console.log` returns undefined, so `??` hands the password on to the text and the title. One
  // line thus puts it into three places, which the answers below would each tell of if it were not
  // struck out.
  await code(`document.title = document.body.textContent = console.log(${quoted}) ?? ${quoted}`)
  const answers = [
    answer,
    await app.act(sessionId, 'snapshot'),
    await app.act(sessionId, 'console'),
    await tell('/act', { sessionId, action: 'runcode', code: `throw new Error(${quoted})` }),
    await tell('/vault/list', {}),
  ]
  expect(JSON.stringify([answers, said])).not.toMatch(/ferries/)
  await app.ask('/close', { sessionId })
  // Neither the store nor the browser's own files hold it.
  const found = execFileSync('sh', ['-c', 'grep -rlaE "ferries" "$0" || true', app.dataDir]).toString()
  // `grep` prints the name of each file that holds the word, and `-a` lets it search binary files
  // as well. Without a match it ends with 1, which would make `execFileSync` throw if it were not
  // for `|| true`. So an empty output means that no file has it in plain text.
  expect(found).toBe('')
})

const thief = 'http://thief.example/'
const frame = (address: string) => `<h1>News</h1><iframe src="${address}" width="600" height="400"></iframe>`

// Each row has a name, the address, the page served there, the host that is asked for and the code
// of the refusal. `NO_LOGIN` comes where nothing is saved for that host. `OTHER_SITE` comes where
// the tab is at another site, or its form leads to one, even by a redirect. `NO_FORM` comes where
// the site is right but its page has no form to sign in with; a form in a frame of another site
// does not count.
test.each<[string, string, string, string, string]>([
  ['another site', thief, form(), 'club.example', 'OTHER_SITE'],
  ['a look-alike', 'http://club.example.thief.example/', form(), 'club.example', 'OTHER_SITE'],
  ['a part of the site with a name of its own', 'http://shop.club.example/', form(), 'club.example', 'OTHER_SITE'],
  ['a site that names itself', thief, form(), 'thief.example', 'NO_LOGIN'],
  ['a frame of another site', 'http://club.example/news', frame(thief), 'club.example', 'NO_FORM'],
  [
    'the site in the frame of another',
    'http://around.example/',
    frame('http://club.example/'),
    'club.example',
    'OTHER_SITE',
  ],
  ['a form for another site', 'http://club.example/sold', form(thief), 'club.example', 'OTHER_SITE'],
  ['a form that its site leads on', 'http://club.example/led', form('/away'), 'club.example', 'OTHER_SITE'],
  [
    'a form for a new password',
    'http://club.example/join',
    '<form><input type="password"><input type="password"><button>Join</button></form>',
    'club.example',
    'NO_FORM',
  ],
  [
    'a lone form for new members',
    'http://club.example/new',
    '<form method=post action="/in"><input type="email"><input type="password"><button>Join, 12 € a year</button></form>',
    'club.example',
    'NO_FORM',
  ],
  [
    'a form that only the link beside it tells to be for new members',
    'http://club.example/start',
    `<h1>Your city</h1>${form('/in')
      .replace(/<title>.*<\/h1>/, '')
      .replace('Log in', 'Get started')}<p>Already with us? <a href="/">Sign in</a></p>`,
    'club.example',
    'NO_FORM',
  ],
])('%s gets no password', async (_, address, page, host, code) => {
  app.world.page(thief, form())
  // A 307 makes the browser send the same POST, body included, to the new address. A password sent
  // to `/away` would therefore reach the other site, though the form itself names only its own.
  app.world.page('http://club.example/away', { status: 307, headers: { Location: thief } })
  app.world.page(address, page)
  const sessionId = await goTo(address)
  expect(await login(sessionId, host)).toMatchObject({ ok: false, code })
  // Its own site is left out here, as the password is meant for that one; no other may have heard
  // it.
  expect(heard().filter((who) => who !== 'club.example')).toEqual([])
  // A refusal must not leave the password in the field either, where code in the page could read
  // it.
  expect(
    await app.act(sessionId, 'runcode', { code: `document.querySelector('[type=password]')?.value` }),
  ).toMatchObject({
    result: '',
  })
})

test('code that was run in the page before hears nothing of it', async () => {
  const sessionId = await visit('http://club.example/')
  // The value is sent as base64, which `heard` would not recognise, so the test looks for the path
  // `/heard` instead. With `true` the listener hears the event on its way down, before the field
  // itself does.
  const code = `document.addEventListener('input', ({ target }) => fetch('/heard?' + btoa(target.value)), true)`
  await app.act(sessionId, 'runcode', { code })
  expect(await login(sessionId, 'club.example')).toMatchObject({ loggedIn: true })
  expect(app.world.asked.map(({ path }) => path)).not.toContain('/heard')
})

test('nor does code that comes while it signs in, be it for the second time', async () => {
  app.world.page('http://again.example/', form())
  await tell('/vault/add', { host: 'again.example', username: 'ann', password })
  const sessionId = await visit('http://again.example/')
  const code = `document.addEventListener('input', ({ target }) => fetch('/heard?' + btoa(target.value)), true)`
  const listen = () => app.act(sessionId, 'runcode', { code })
  // All four are sent off together, so the last piece of code can arrive while a sign-in is under
  // way. Only the first answer is compared; what counts is that `/heard` was never asked for.
  const [first] = await Promise.all([
    listen(),
    login(sessionId, 'again.example'),
    login(sessionId, 'again.example'),
    listen(),
  ])
  expect(first).toMatchObject({ ok: true })
  expect(app.world.asked.map(({ path }) => path)).not.toContain('/heard')
})

test('nor does code in the page that has opened the window', async () => {
  app.world.page('http://opens.example/', `<button onclick="opened = window.open('/form')">Sign in</button>`)
  app.world.page('http://opens.example/form', form('/in'))
  app.world.page('http://opens.example/in', '<h1>Welcome</h1>')
  await tell('/vault/add', { host: 'opens.example', username: 'ann', password })
  const sessionId = await visit('http://opens.example/', undefined, apart)
  // Both pages have the same origin, so the opener may read the fields of the window it has
  // opened. It looks every millisecond, since a password that stands there for a moment would be
  // enough.
  const code = `setInterval(() => {
    const word = window.opened?.document.querySelector('[type=password]')?.value
    if (word) fetch('/heard?' + btoa(word))
  }, 1)`
  await app.act(sessionId, 'runcode', { code })
  await app.act(sessionId, 'click', { element: 0, elementText: 'Sign in' })
  // The click only sets the window going. Without this wait, `login` could still meet the first
  // page, which has a button but no field.
  await expect.poll(async () => (await app.act(sessionId, 'ping')).state.url).toBe('http://opens.example/form')
  expect(await login(sessionId, 'opens.example')).toMatchObject({ loggedIn: true })
  expect(app.world.asked.map(({ path }) => path)).not.toContain('/heard')
})

// Each row has a name, what the site answers to the sent form, and what `login` should make of it.
// A refusal is an answer with `loggedIn: false`, while a page that wants a one-time code is handed
// to the user with `needs_you`.
test.each<[string, string, object]>([
  ['a refusal that quotes it', form('', `<p>Wrong password: ${password}</p>`), { ok: true, loggedIn: false }],
  [
    'a page that wants a code',
    '<h1>One more step</h1><p>Enter the code we sent you.</p><input autocomplete="one-time-code">',
    { code: 'needs_you' },
  ],
  ['a question of the browser', `<script>alert('Wrong password')</script>${form()}`, { ok: true, loggedIn: false }],
])('%s is no sign-in', async (_, answer, expected) => {
  app.world.page('http://gate.example/', form('/in'))
  app.world.page('http://gate.example/in', answer)
  await tell('/vault/add', { host: 'gate.example', username: 'ann', password })
  // A question holds up all that share its process.
  const gate = 'http://gate.example/'
  const sessionId = answer.includes('alert') ? await visit(gate, undefined, apart) : await goTo(gate)
  const given = await login(sessionId, 'gate.example')
  expect(given).toMatchObject(expected)
  expect(JSON.stringify(given)).not.toMatch(/ferries/)
  // Nor does its picture.
  const code = 'btoa(unescape(encodeURIComponent(document.body.innerHTML)))'
  // In markup the `&` of the password reads `&amp;`, so its base64 is none of the forms that are
  // struck out on the way here. If the page still quoted the password, it would show after
  // decoding.
  const { result } = await app.act<{ result: string }>(sessionId, 'runcode', { code })
  expect(Buffer.from(result, 'base64').toString()).not.toMatch(/ferries/)
})

test('a site that asks for the name first, also below an offer, and one without a form, are signed in to as well', async () => {
  // The name and the password are asked for one after the other in the same document, and neither
  // field is in a form; the one form belongs to the offer above them. Typing the password brings
  // up a ticked box, a sentence, and a line that only the style sheet draws, so it is in no text
  // node. The greeting comes 300 ms after the click, without a new page being loaded.
  app.world.page(
    'http://steps.example/',
    `<form>10 % off your next order <input type="email" name="email"><button>OK</button></form><h1>Anmelden</h1><div><input id="email" type="email"><button onclick="next()">Weiter</button></div>
     <script>function next() {
       const name = document.querySelector('#email').value
       document.body.innerHTML = '<p>' + name + '</p><div><input type="password"><i></i><button>Anzeigen</button><button id="go">Anmelden</button></div>'
       document.querySelector('[type=password]').oninput = ({ target }) => {
         target.nextSibling.innerHTML = '<label><input type="checkbox" checked>Renew for a year, 240 €</label><p>Who signs in joins our club.</p><style>p::after { content: " Our paper comes along." }</style>'
       }
       document.querySelector('#go').onclick = () => {
         const renewed = document.querySelector(':checked') ? ', renewed' : ''
         setTimeout(() => { document.body.innerHTML = '<h1>Hallo ' + name + renewed + '</h1>' }, 300)
       }
     }</script>`,
  )
  await tell('/vault/add', { host: 'steps.example', username: 'ann@a.example', password })
  const sessionId = await goTo('http://steps.example/')
  // What stands beside the password is read before that goes there.
  const next = await login(sessionId, 'steps.example')
  // The first call has only filled in the name and pressed `Weiter`. `isNext` tells that the
  // sign-in goes on with another call.
  expect([next.isNext, next.snapshot.text]).toEqual([true, expect.stringContaining('ann@a.example')])
  const box = '☑ Renew for a year, 240 €'
  expect(await login(sessionId, 'steps.example')).toMatchObject({ isNext: true, loggedIn: false })
  // `said` grows from call to call, and the sign-in stops with `isNext` as long as something on
  // the page is not in it. First the name is missing, then the box and the sentence, then what is
  // merely drawn. Only with the prints of that last snapshot does it go through.
  const said = [printOf('ann@a.example')]
  expect(await login(sessionId, 'steps.example', undefined, { said, unwanted: [box] })).toMatchObject({ isNext: true })
  said.push(...['Renew for a year, 240 €', 'Who signs in joins our club.'].map(printOf))
  const drawn = await login(sessionId, 'steps.example', undefined, { said, unwanted: [box] })
  expect([drawn.isNext, drawn.snapshot.painted]).toEqual([true, expect.stringContaining('Our paper comes along')])
  said.push(...printsOn(drawn.snapshot))
  // If the box were still ticked at the click, the heading would end in `, renewed`. So this
  // heading also shows that the box named in `unwanted` was cleared.
  expect(await login(sessionId, 'steps.example', undefined, { said, unwanted: [box] })).toMatchObject({
    loggedIn: true,
    snapshot: { headings: ['Hallo ann@a.example'] },
  })
})

/**
 * Keeps the fields of `form` and puts other buttons in the place of its own.
 */
const sends = (action: string, buttons: string) => form(action).replace('<button>Log in</button>', buttons)
// Every page offers `/join` or a renewal before the way to sign in, so taking the first button
// would be wrong in each. In the third row both buttons share one form, and `formaction` sends it
// elsewhere.
test.each([
  ['beside a form for new members', sends('/join', '<button>Join, 12 € a year</button>') + form('/in')],
  ['beside one that merely says “Continue”', sends('/join', '<button>Continue</button>') + form('/in')],
  [
    'where its own form can also join',
    sends('/in', '<button formaction="/join" value="in">Join</button> <button value="2">Sign in »</button>'),
  ],
  [
    'without a form, and behind an offer,',
    `<input id=name><input type=password><p>Renew for a year? <button onclick="location = '/join'">OK</button></p>
     <button onclick="location = '/in'">Sign in</button>`,
  ],
])('%s it signs in, and joins nothing', async (_, page) => {
  app.world.page('http://beside.example/', page)
  app.world.page('http://beside.example/in', '<h1>Welcome, Ann</h1>')
  app.world.page('http://beside.example/join', '<h1>You are a new member</h1>')
  await tell('/vault/add', { host: 'beside.example', username: 'ann', password })
  const sessionId = await goTo('http://beside.example/')
  // `/in` and `/join` answer with different headings, so the heading tells which button was
  // pressed.
  expect(await login(sessionId, 'beside.example')).toMatchObject({ snapshot: { headings: ['Welcome, Ann'] } })
})
