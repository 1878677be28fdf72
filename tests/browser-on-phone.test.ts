/*
 * Drives the app by touch on a phone-sized page, with a real browser behind the workspace and
 * small scripted sites for it to open. One test runs through it all in order: a form filled in by
 * hand, a login saved and used by a task, and a booking that a reload interrupts. The later parts
 * need the earlier ones, since they share the page, the log of requests in `world.asked` and the
 * scripted models. What the sites have received is checked as well as what the phone shows.
 */
import { expect, inject } from 'vitest'
import { phone } from './support/app'
import { testOutside } from './support/app-outside'
import { addAwkwardSites } from './support/awkward-sites'
import { planTask } from './support/browser-plans'
import { filesWith, keptInBrowser } from './support/kept'
import { savedChat, savedState, startWith } from './support/saved-state'

/** Here the pages lie in the whole browser, as for users. */
const test = testOutside.extend({
  // Only the path of the browser is replaced, and the other settings stay as the world gives them.
  // The path is provided by the setup of the test run.
  settings: ({ world }, use) => use({ ...world.settings, CHROME_PATH: inject('chromium') }),
})

test('a phone uses a page beside the chat, and has a site signed in to and a form sent there, also across a reload', async ({
  app,
  newDevice,
  world,
  models,
}) => {
  const page = await newDevice(phone)
  const workspace = page.getByRole('region', { name: 'Browser workspace' })
  const named = (title: string) => workspace.getByRole('img', { name: `Picture of the page: ${title}` }).waitFor()
  // Names can occur more than once in the page, with some of the buttons hidden, so only a visible
  // one is tapped.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).tap()
  const say = async (text: string) => {
    await page.locator('#promptInput').fill(text)
    await press('Send')
  }
  const openHistory = async () => {
    await workspace.getByRole('button', { name: 'More' }).tap()
    await page.getByRole('menuitem', { name: 'History' }).tap()
  }
  // Without a margin the form begins at the very top. Its input is 200 pixels wide and 80 high, so
  // the tap at 100, 40 further down lands in it.
  world.page(
    'http://shop.example/',
    `<title>Shop</title><style>body { margin: 0 } form, a { display: block; height: 100px } input { width: 200px; height: 80px }</style>
     <form action="/hello"><input name="name" autocomplete="off"></form><a href="/boats">Boats</a>`,
  )
  // The address is what the form makes of the typed text: `%C3%AB` is ë, `+` is the space, and
  // `%E8%88%B9` is 船. If one of these characters is lost on the way, another address is asked for
  // and this title never comes.
  world.page('http://shop.example/hello?name=Zo%C3%AB+%E8%88%B9', '<title>Hello Zoë</title>')
  const chat = savedChat('a', ['Open the shop', 'There it is.'])
  // The card belongs to the assistant's message and its session has ended, so the button for the
  // browser has to open the shop anew from the address that was kept.
  chat.messages[1]!.lvCard2 = { url: 'http://shop.example/', host: 'shop.example', state: 'ended' }
  await startWith(page, [chat])
  await page.goto('/')
  await press('Open browser')
  await named('Shop')
  await workspace.locator('#bwSnapshot').tap({ position: { x: 100, y: 40 } })
  // The keyboard of a phone rises once the page has said that something is to be written there.
  await workspace.locator('#bwKeys[inputmode="text"]:focus').waitFor({ state: 'attached' })
  await page.keyboard.type('Zoë ')
  // Unlike `type`, `insertText` sends no key events, only the input itself, much as the keyboard
  // of a phone does for such characters.
  await page.keyboard.insertText('船')
  await page.keyboard.press('Enter')
  await named('Hello Zoë')
  await workspace.getByRole('button', { name: 'Go back a page' }).tap()
  await named('Shop')
  await openHistory()
  await workspace.getByText('2 visits').waitFor()
  await workspace.getByRole('button', { name: 'Clear browser history' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Clear' }).tap()
  await workspace.getByText('No pages visited yet.').waitFor()
  await workspace.getByRole('button', { name: 'Back to the page' }).tap()
  await workspace.getByRole('button', { name: 'Back to the chat' }).tap()
  await page.getByRole('button', { name: 'Live preview' }).locator('img').waitFor()
  await expect.poll(() => workspace.isVisible()).toBe(false)

  world.page(
    'http://club.example/',
    `<title>Sign in</title><h1>Sign in</h1><form method="post" action="/in"><input name="user">
     <input name="word" type="password"><button>Log in</button></form>`,
  )
  world.page('http://club.example/in', '<title>Club</title><h1>Your account</h1><p>Balance: 41.50 euros</p>')
  const balance = [{ desc: 'See the balance', check: { type: 'text', pattern: 'Balance' } }]
  const proofs = [{ goal: 1, quote: 'Balance: 41.50 euros' }]
  // The task may end only with its goal proved, so the answer comes with words that stand on the
  // page behind the login. Goals are counted from 1 here.
  planTask(models, balance)('', { action: 'done', answer: 'You have 41.50 euros.', proofs })
  await say('Save my login for club.example')
  await page.getByPlaceholder('username or email').fill('ann')
  await page.getByPlaceholder('password', { exact: true }).fill('Lark-7-ferries')
  await press('Save login')
  await page.getByRole('button', { name: 'club.example ann' }).waitFor()
  await page
    .getByRole('button', { name: /^Back to/ })
    .filter({ visible: true })
    .tap()

  await say('Open http://club.example, sign in and tell me my balance')
  await press('Sign in with saved login')
  await press('Allow once')
  await page.getByText('You have 41.50 euros.').waitFor()
  // The site has to get the password in full, or the checks below would pass simply because it was
  // never used.
  expect(world.asked.find(({ path }) => path === '/in')!.body).toEqual({ user: 'ann', word: 'Lark-7-ferries' })
  const kept = await keptInBrowser(page)
  expect(kept).toContain('41.50')
  // The balance has to be found first: that shows that the store was really read and holds this
  // task. Only then does the absence of the password mean something. A part of the password is
  // looked for, so a cut one is noticed too.
  expect(kept + JSON.stringify(models.asked)).not.toContain('ferries')
  expect(filesWith('ferries', app)).toBe('')

  addAwkwardSites(world)
  const goals = [
    { desc: 'Reach the form', check: { type: 'url', host: 'form.example' } },
    { desc: 'Send the request', check: { type: 'submitted', pattern: 'Your request has the number' } },
  ]
  // The models forget the bank of answers for the club, which would otherwise mix with those for
  // the form.
  models.reset()
  const plan = planTask(models, goals)
  plan('', { action: 'done', answer: 'Your table is requested: number 4711.' })
  plan('Wishes', { action: 'click', element: 'Send request' })
  plan('Guests', { action: 'type', element: 'Day', text: '2026-12-24' }, { action: 'click', element: 'Next' })
  plan('E-mail', { action: 'ask', why: 'On which name?' })
  // Matches only once the user's answer is in the prompt and the page with the e-mail field comes
  // after it. The `s` flag lets the two stand on different lines.
  models.when(
    ({ system, question }) =>
      system.includes('You drive a browser') && /On which name\? — Ann Lee.*E-mail/s.test(question),
    {
      json: {
        steps: [
          { action: 'type', element: 'Name', text: 'Ann Lee' },
          { action: 'click', element: 'Next' },
        ],
      },
    },
  )
  await press('New chat')
  await say('Open http://form.example and book a table on 24 December')
  await page.getByPlaceholder('Your answer').waitFor()
  await say('Ann Lee')
  const yes = page.getByRole('button', { name: 'Yes, do it' })
  await yes.waitFor()
  // Behind a long chat, the one with the task is read only after the start.
  const talk = Array.from({ length: 8 }, () => ({ role: 'user', content: 'All of it. '.repeat(2000) }))
  // Eight messages of 22,000 characters each make 176,000 in all. The import also opens this chat,
  // so after the reload the booking is no longer the one on show.
  await page.locator('#importChatFile129').setInputFiles({
    name: 'long.json',
    mimeType: 'application/json',
    buffer: Buffer.from(JSON.stringify({ title: 'A long chat', messages: talk })),
  })
  await page.locator('#topTitle').getByText('A long chat').waitFor()
  await page.reload()
  await page.locator('#menuBtn').tap()
  await page.locator('#drawerChatsList176 .cp-title175').filter({ hasText: 'book a table' }).tap()
  // The old question is of no use any more, and a new one comes. That it goes on is said for a moment only.
  const lines = async () => JSON.stringify((await savedState(page)).chats)
  await expect.poll(lines).toContain('Going on after the page was loaded anew.')
  await yes.waitFor()
  // Neither the reload nor going on may send the form: that waits for the yes below.
  expect(world.asked.filter(({ path }) => path === '/send')).toEqual([])
  await yes.tap()
  await page.getByText(/It says: .+number 4711/).waitFor()
  expect(world.asked.find(({ path }) => path === '/send')!.body).toMatchObject({ name: 'Ann Lee', day: '2026-12-24' })

  await page.reload()
  // Marks the end of the requests so far, so that the slice below holds only those that opening
  // the browser causes.
  const loads = world.asked.length
  await press('Open browser')
  await workspace.locator('#bwSnapshot').waitFor()
  // The page has waited as it was.
  expect(world.asked.slice(loads).filter(({ who }) => who === 'form.example')).toEqual([])
  await openHistory()
  await workspace.getByRole('button', { name: 'Rename' }).first().tap()
  // Renaming is finished in the prompt: the new name is typed behind what the button has put
  // there, which is why the caret goes to the end first.
  await page.locator('#promptInput').press('End')
  await page.keyboard.type('Christmas')
  await press('Send')
  await page.getByText('Renamed that browser task to "Christmas".').waitFor()
})
