/*
 * Tests the browser workspace as a user has it on a desktop: pages opened and asked about in
 * words, tasks stopped, and orders that wait for a yes. The sites are scripted and note what
 * reaches them, so the test can tell what a site has learnt from what the chat says about it. It
 * is one long run whose parts build on each other: cookies, refusals and the open page carry over,
 * while `models.reset()` and emptying `books` mark where a new part begins counting.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import { planTask } from './support/browser-plans'
import { savedState } from './support/saved-state'
import { answer, ask } from './support/talk'

/**
 * Both buttons send the very same request, and the second fills most of the page, so that a click
 * far down hits it. If the request is held back, the empty handler swallows the error and the
 * paragraph stays blank. “What a pity!” therefore shows only once an answer has arrived.
 */
const invitation = `<!doctype html><title>Grandma</title><style>button + button { display: block; width: 100%; height: 90vh }</style>
  <h1>Grandma turns 80</h1><button onclick="say()">Can't come</button><button onclick="say()">Not this time</button><p></p>
  <script>
    const say = () => fetch('/rsvp', { method: 'POST', body: '{"come":"no"}' })
      .then(() => { document.querySelector('p').textContent = 'What a pity! See you soon.' }, () => {})
  </script>`

testOutside(
  'pages are opened, used and asked about in words, and “stop” ends a task there; a site learns who the user is, and what they have said no to, only when they go on by hand or order it',
  async ({ page, world, models, expectError }) => {
    // It is asked with encryption first, which the sites of the tests don't have.
    expectError(/502.*\/(?:session|act)/)
    // Shop and boats differ in the colour of their background, by which the cards' pictures are
    // told apart later.
    world.page(
      'http://boats.example/',
      '<title>Boats</title><body style="background:blue"><form action="/find"><input type="search" name="q"></form><h2><a href="/red">A red boat</a></h2><h2><a href="/blue">A blue boat</a></h2>',
    )
    world.page('http://boats.example/blue', '<title>Blue boat</title><p>It costs 70 euros.</p>')
    models.when(
      ({ question }) => question.includes('boats.example/blue') && question.includes('70 euros'),
      'It costs 70 euros.',
    )
    world.page('http://shop.example/', '<title>Shop</title><body style="background:red"><h1>Shop</h1>')
    /** What stands in the middle of a card's picture: the channel that is strongest there. */
    const colours = () =>
      page.locator('.browser-card img').evaluateAll((images) =>
        Promise.all(
          images.map(async (image) => {
            const picture = await createImageBitmap(image as HTMLImageElement)
            const canvas = new OffscreenCanvas(1, 1).getContext('2d')!
            // Shrinks the pixel in the middle to a canvas of one pixel, so there is a single
            // colour to read.
            canvas.drawImage(picture, picture.width / 2, picture.height / 2, 1, 1, 0, 0, 1, 1)
            // Opacity is cut off, as it is 255 in a solid picture and would be the strongest. The
            // blue page gives 0, 0, 255, whose highest value is at index 2, so “blue”.
            const channels = [...canvas.getImageData(0, 0, 1, 1).data].slice(0, 3)
            return ['red', 'green', 'blue'][channels.indexOf(Math.max(...channels))]
          }),
        ),
      )
    await page.goto('/')
    await ask(page, 'Open shop.example')
    await expect.poll(colours).toEqual(['red'])
    await ask(page, 'Öffne boats.example')
    const workspace = page.getByRole('region', { name: 'Browser workspace' })
    await workspace.getByRole('img', { name: 'Picture of the page: Boats' }).waitFor()
    await answer(page, 'boats.example ist im Browser geöffnet.')
    await expect.poll(colours).toContain('blue')
    const seen = () => workspace.locator('#bwSnapshot').getAttribute('src')
    // Kept to tell when the picture changes, as the answer in the chat can come before the new
    // picture.
    const boats = await seen()
    await ask(page, 'open the second result')
    await answer(page, 'Opened “Blue boat”')
    // There is hardly anything on it.
    await expect.poll(seen).not.toBe(boats)
    await ask(page, 'What is the title of this page?')
    await answer(page, 'The page open in the browser right now is titled "Blue boat".')
    // Opening pages, following a result and naming the title have all been done without a model.
    // Only the question about the price, which needs the page to be read, goes to one.
    expect(models.asked).toEqual([])
    await ask(page, 'und was kostet das?')
    await answer(page, 'It costs 70 euros.')

    // Its model never comes to an end.
    planTask(models, [{ desc: 'Find the price', check: { type: 'text', pattern: 'price' } }])
    // A model that is silent keeps the task running for as long as the test needs, so that it can
    // be spoken to in the middle of it.
    models.when(({ system }) => system.includes('You drive a browser'), { silent: 'before head' })
    world.page('http://lamps.example/', '<title>Lamps</title><h1>Lamps</h1>')
    await ask(page, 'Go to lamps.example and find out what the red lamp costs')
    // Only once the model has been asked is the task surely at work, and the next instruction
    // meets a busy page.
    await models.heard(({ system }) => system.includes('You drive a browser'))
    await ask(page, 'Open lamps.example again')
    await answer(page, 'The browser is still working on your last instruction on lamps.example')
    // Another site can be opened while the task on the lamps goes on. The order to stop must still
    // find that task, though its page is no longer the one opened last.
    world.page('http://news.example/', '<title>News</title><h1>News</h1>')
    await ask(page, 'Open news.example')
    await answer(page, 'Opened news.example in the browser.')
    await ask(page, "Stop what you're doing in the browser")
    await answer(page, 'Stopped the task in the browser on lamps.example.')
    // Where it has a question, that is no mere no to it.
    world.page(
      'http://doors.example/',
      `<title>Doors</title><h1>Doors</h1><button onclick="fetch('/doors', { method: 'POST', body: 'lock=2' })">Lock</button>`,
    )
    // The goal is marked as one that changes something, so the click on “Lock” has to wait for the
    // user's yes.
    planTask(models, [{ desc: 'Lock the door', changes: true }])('Doors', { action: 'click', element: 'Lock' })
    await ask(page, 'Go to doors.example and lock the back door')
    await page.getByRole('button', { name: 'Yes, do it' }).waitFor()
    await ask(page, 'Stop!')
    await answer(page, 'Stopped the task in the browser on doors.example.')
    const tasks = async () =>
      Object.values((await savedState(page)).chats).flatMap(({ messages }) =>
        messages.flatMap(({ lvTask }) => lvTask ?? []),
      )
    // The task that was thinking and the one that was asking end alike. The state is polled
    // because it is saved a little after the chat shows the answer.
    await expect.poll(async () => (await tasks()).map(({ status }) => status)).toEqual(['cancelled', 'cancelled'])

    // The page on the server outlasts this one.
    await page.reload()
    await ask(page, 'schließ die Seite')
    await answer(page, 'Der Browser ist zu.')
    await expect.poll(() => workspace.isVisible()).toBe(false)

    // Takes away the silent model, which would hold up the tasks to come as well.
    models.reset()
    // The second task closes the page of the first, which may just be asked for something.
    expectError(/404.*\/live-view\/act/)
    // What the site has learnt, one line for each request with its path and the name in the
    // cookie, such as `/order Ann`. The icon is left out, as browsers ask for it by themselves.
    const books: string[] = []
    world.says('lamps.example', ({ path, headers }) => {
      const who = /user=(\w+)/.exec(headers.cookie ?? '')?.[1] ?? 'nobody'
      if (path !== '/favicon.ico') books.push(`${path} ${who}`)
      // The cookie is set with the answer, so this first page is still for nobody, and only later
      // requests can come as Ann.
      const more = path === '/in' ? { 'Set-Cookie': 'user=Ann; Max-Age=9999' } : {}
      return {
        status: 200,
        text: `<title>Lamps for ${who}</title><p>The red lamp costs 39 euros.</p><a href="/red">Red lamp</a><p style="height: 1200px; background: #fee">It is red.</p><button onclick="fetch('/order', { method: 'POST', body: 'lamp=red' }).then(() => { this.textContent = 'Order 815 placed' })">Order it</button>`,
        headers: { 'Content-Type': 'text/html', ...more },
      }
    })
    const plan = planTask(models, [{ desc: 'Find out', check: { type: 'text', pattern: 'costs' } }])
    const price = 'The red lamp costs 39 euros.'
    plan('39 euros', { action: 'done', answer: price, proofs: [{ goal: 1, quote: price }] })

    await page.getByRole('button', { name: 'New chat' }).first().click()
    const shown = (title: string) => workspace.getByRole('img', { name: `Picture of the page: ${title}` }).waitFor()
    await ask(page, 'Open http://lamps.example/in')
    await shown('Lamps for nobody')
    // Forgets the visit that the user ordered, so that the check below sees only what the task
    // asks for.
    books.length = 0

    await ask(page, 'Open http://lamps.example/ and tell me what the red lamp costs')
    await answer(page, price)
    // The set allows for the page being loaded more than once, but not for a single load as Ann: a
    // task that only looks something up comes without the user's cookie.
    expect(new Set(books)).toEqual(new Set(['/ nobody']))
    const notice = workspace.getByText('You aren’t signed in here.')
    expect(await notice.isVisible()).toBe(false)
    await shown('Lamps for nobody')
    // A click by hand is what brings up the notice. It lies on the tall paragraph, so it triggers
    // nothing in the page itself.
    await workspace.locator('#bwSnapshot').click({ position: { x: 300, y: 300 } })
    await notice.waitFor()
    await workspace.getByRole('button', { name: 'Go on as yourself' }).click()
    await shown('Lamps for Ann')
    expect(await notice.isVisible()).toBe(false)

    await ask(page, 'Open http://lamps.example/ and tell me what the red lamp costs')
    await shown('Lamps for nobody')
    await page.getByText(price).nth(2).waitFor()
    // From here the order is watched, and it has to leave exactly two lines.
    books.length = 0
    // The same words were planned above to report the price. For the order to come about, this
    // later plan has to win over that one.
    plan('39 euros', { action: 'click', element: 'Order it' })
    plan('Order 815', { action: 'done', answer: 'Order 815 placed', proofs: [{ goal: 1, quote: 'Order 815 placed' }] })
    // As high as a phone on its side: the page that is shown with the question is much longer.
    await page.setViewportSize({ width: 1440, height: 480 })
    await ask(page, 'OK, order it')
    const isInView = (words: string) =>
      page
        .getByText(words)
        .last()
        .evaluate((one) => {
          const { top, bottom } = one.getBoundingClientRect()
          const view = document.getElementById('chatContainer')!.getBoundingClientRect()
          // Counts only if the whole element lies within the visible part of the chat, as
          // Playwright's own notion of visible also covers what is scrolled out of view.
          return top >= view.top && bottom <= view.bottom
        })
    await page.getByRole('img', { name: 'Picture of the part' }).waitFor()
    await expect
      .poll(async () => [await isInView('shall I go ahead?'), await isInView('Yes, do it')])
      .toEqual([true, true])
    await page.setViewportSize({ width: 1440, height: 900 })
    // Whatever the words leave out can be seen, for as long as it is asked.
    const part = page.getByRole('img', { name: 'Picture of the part of the page that this is about' })
    await part.click()
    await page.locator('#lbImg').waitFor()
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: 'Yes, do it' }).click()
    await answer(page, 'Order 815 placed')
    // The picture goes together with the question.
    expect(await part.count()).toBe(0)
    // The order of the lines matters: the page is first loaded anew as Ann, and then the order is
    // sent, once. Sent from the page for nobody, it would have reached the site without her name.
    expect(books).toEqual(['/ Ann', '/order Ann'])

    world.page('http://family.example/', invitation)
    world.page('http://family.example/rsvp', { text: 'ok' })
    const goals = [{ desc: 'Say no to the invitation', changes: true, check: { type: 'text', pattern: 'What a pity' } }]
    const invited = planTask(models, goals)
    invited('Grandma', { action: 'click', element: "Can't come" })
    invited('What a pity', { action: 'done', answer: 'Done.', proofs: [{ goal: 1, quote: 'What a pity!' }] })
    // Once the prompt tells of the refusal, the model gives up instead of trying the same click
    // again.
    models.when(
      ({ system, question }) => system.includes('You drive a browser') && question.includes('said no to this'),
      { json: { steps: [{ action: 'stuck', why: 'You said no.' }] } },
    )
    const arrived = () => world.asked.filter(({ path }) => path === '/rsvp').length
    await page.getByRole('button', { name: 'New chat' }).first().click()
    await ask(page, 'Open http://family.example and tell Grandma that I am away')
    await page.getByRole('button', { name: "No, don't" }).click()
    await answer(page, "You said no to “Can't come”")

    // This hits the big second button, “Not this time”, yet the notice speaks of “Can't come”. The
    // refusal holds for what would be sent, whichever button sends it.
    await workspace.locator('#bwSnapshot').click({ position: { x: 100, y: 300 } })
    await workspace.getByText("The page can’t send “Can't come” without your yes.").waitFor()
    expect(arrived()).toBe(0)
    await workspace.getByRole('button', { name: 'Leave it unsent' }).click()

    // A new order for the same thing is no yes by itself: the earlier no is recalled, and the
    // question comes again.
    await ask(page, 'Open http://family.example and tell Grandma after all that I am away')
    await page.getByText("You said no to “Can't come” before, and this sends it.").waitFor()
    await page.getByRole('button', { name: 'Yes, do it' }).click()
    await answer(page, 'What a pity! See you soon.')
    // One in all: neither the refused click nor the one by hand has got through, and the yes has
    // sent it just once.
    expect(arrived()).toBe(1)
  },
)
