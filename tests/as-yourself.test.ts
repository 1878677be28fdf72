/*
 * Runs a lamp shop that knows its visitors by a cookie, and checks in whose name the app's browser
 * visits it. The shop writes each path with its visitor into books and puts the name into the
 * title, so the test can compare requests with the picture shown. The steps depend on their order:
 * the first visit sets the cookie that the later ones must leave out or send.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import { planTask } from './support/browser-plans'
import { answer, ask } from './support/talk'

testOutside(
  'who asks something is nobody to a site, who goes on by hand is themselves, and so is who orders then',
  async ({ newDevice, world, models }) => {
    const books: string[] = []
    world.says('lamps.example', ({ path, headers }) => {
      const who = /user=(\w+)/.exec(headers.cookie ?? '')?.[1] ?? 'nobody'
      // Browsers ask for the icon unbidden, which would blur the record of visits.
      if (path !== '/favicon.ico') books.push(`${path} ${who}`)
      // The visitor is read from the request before the cookie is set, so the first visit to /in
      // still shows “nobody”.
      const more = path === '/in' ? { 'Set-Cookie': 'user=Ann; Max-Age=9999' } : {}
      return {
        status: 200,
        text: `<title>Lamps for ${who}</title><p>The red lamp costs 39 euros.</p><a href="/red">Red lamp</a><button onclick="fetch('/order', { method: 'POST', body: 'lamp=red' }).then(() => { this.textContent = 'Order 815 placed' })">Order it</button>`,
        headers: { 'Content-Type': 'text/html', ...more },
      }
    })
    const plan = planTask(models, [{ desc: 'Find out', check: { type: 'text', pattern: 'costs' } }])
    const price = 'The red lamp costs 39 euros.'
    plan('39 euros', { action: 'done', answer: price, proofs: [{ goal: 1, quote: price }] })

    const page = await newDevice()
    await page.goto('/')
    const workspace = page.getByRole('region', { name: 'Browser workspace' })
    const shown = (title: string) => workspace.getByRole('img', { name: `Picture of the page: ${title}` }).waitFor()
    await ask(page, 'Open http://lamps.example/in')
    await shown('Lamps for nobody')
    // Emptied in place, because the shop's handler goes on writing into this same array.
    books.length = 0

    await ask(page, 'Open http://lamps.example/ and tell me what the red lamp costs')
    await answer(page, price)
    // As a set, since how often the page was fetched doesn't matter, only that nobody but “nobody”
    // came.
    expect(new Set(books)).toEqual(new Set(['/ nobody']))
    const notice = workspace.getByText('You aren’t signed in here.')
    expect(await notice.isVisible()).toBe(false)
    await shown('Lamps for nobody')
    await workspace.locator('#bwSnapshot').click({ position: { x: 300, y: 300 } })
    await notice.waitFor()
    await workspace.getByRole('button', { name: 'Go on as yourself' }).click()
    await shown('Lamps for Ann')
    expect(await notice.isVisible()).toBe(false)

    await ask(page, 'Open http://lamps.example/ and tell me what the red lamp costs')
    await shown('Lamps for nobody')
    await page.getByText(price).nth(2).waitFor()
    books.length = 0
    plan('39 euros', { action: 'click', element: 'Order it' })
    plan('Order 815', { action: 'done', answer: 'Order 815 placed', proofs: [{ goal: 1, quote: 'Order 815 placed' }] })
    await ask(page, 'OK, order it')
    await page.getByRole('button', { name: 'Yes, do it' }).click()
    await answer(page, 'Order 815 placed')
    // An exact list this time: the page is opened anew as Ann and the order goes out once.
    expect(books).toEqual(['/ Ann', '/order Ann'])
  },
)
