import { expect, inject } from 'vitest'
import { phone } from './support/app'
import { testOutside } from './support/app-outside'
import { planTask } from './support/browser-plans'
import { savedChat, savedState, startWith } from './support/saved-state'
import { answer, ask } from './support/talk'

/** Pages beside the chat lie in the whole browser, as for users. */
const testWhole = testOutside.extend({
  settings: ({ world }, use) => use({ ...world.settings, CHROME_PATH: inject('chromium') }),
})

testWhole(
  'a page beside the chat is clicked, typed into and left again, also on a phone',
  async ({ newDevice, world }) => {
    world.page(
      'http://shop.example/',
      `<title>Shop</title><style>body { margin: 0 } form, a { display: block; height: 100px } input { width: 200px; height: 80px }</style>
     <form action="/hello"><input name="name" autocomplete="off"></form><a href="/boats">Boats</a>`,
    )
    world.page('http://shop.example/hello?name=Zo%C3%AB+%E8%88%B9', '<title>Hello Zoë</title>')
    const page = await newDevice(phone)
    const chat = savedChat('a', ['Open the shop', 'There it is.'])
    chat.messages[1]!.lvCard2 = { url: 'http://shop.example/', host: 'shop.example', state: 'ended' }
    await startWith(page, [chat])
    await page.goto('/')
    await page.getByRole('button', { name: 'Open browser', exact: true }).tap()

    const workspace = page.getByRole('region', { name: 'Browser workspace' })
    const named = (title: string) => workspace.getByRole('img', { name: `Picture of the page: ${title}` }).waitFor()
    await named('Shop')
    await workspace.locator('#bwSnapshot').tap({ position: { x: 100, y: 40 } })
    // The keyboard of a phone rises once the page has said that something is to be written there.
    await workspace.locator('#bwKeys[inputmode="text"]:focus').waitFor({ state: 'attached' })
    await page.keyboard.type('Zoë ')
    await page.keyboard.insertText('船')
    await page.keyboard.press('Enter')
    await named('Hello Zoë')
    await workspace.getByRole('button', { name: 'Go back a page' }).tap()
    await named('Shop')
    await workspace.getByRole('button', { name: 'More' }).tap()
    await page.getByRole('menuitem', { name: 'History' }).tap()
    await workspace.getByText('2 visits').waitFor()
    await workspace.getByRole('button', { name: 'Clear browser history' }).tap()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Clear' }).tap()
    await workspace.getByText('No pages visited yet.').waitFor()
    await workspace.getByRole('button', { name: 'Back to the page' }).tap()
    await workspace.getByRole('button', { name: 'Back to the chat' }).tap()
    await page.getByRole('button', { name: 'Live preview' }).locator('img').waitFor()
    await expect.poll(() => workspace.isVisible()).toBe(false)
  },
)

testOutside(
  'a site is opened, used and asked about in words, with no model but for answers',
  async ({ newDevice, world, models, expectError }) => {
    // It is asked with encryption first, which the sites of the tests don't have.
    expectError(/502.*\/session/)
    world.page(
      'http://boats.example/',
      '<title>Boats</title><form action="/find"><input type="search" name="q"></form><h2><a href="/red">A red boat</a></h2><h2><a href="/blue">A blue boat</a></h2>',
    )
    world.page('http://boats.example/blue', '<title>Blue boat</title><p>It costs 70 euros.</p>')
    models.when(
      ({ question }) => question.includes('boats.example/blue') && question.includes('70 euros'),
      'It costs 70 euros.',
    )
    const page = await newDevice()
    await page.goto('/')
    await ask(page, 'Öffne boats.example')
    const workspace = page.getByRole('region', { name: 'Browser workspace' })
    await workspace.getByRole('img', { name: 'Picture of the page: Boats' }).waitFor()
    await answer(page, 'boats.example ist im Browser geöffnet.')
    const seen = () => workspace.locator('#bwSnapshot').getAttribute('src')
    const boats = await seen()
    await ask(page, 'open the second result')
    await answer(page, 'Opened “Blue boat”')
    // There is hardly anything on it.
    await expect.poll(seen).not.toBe(boats)
    await ask(page, 'What is the title of this page?')
    await answer(page, 'The page open in the browser right now is titled "Blue boat".')
    expect(models.asked).toEqual([])
    await ask(page, 'und was kostet das?')
    await answer(page, 'It costs 70 euros.')
    // The page on the server outlasts this one.
    await page.reload()
    await ask(page, 'schließ die Seite')
    await answer(page, 'Der Browser ist zu.')
    await expect.poll(() => workspace.isVisible()).toBe(false)
  },
)

testOutside(
  'each card shows its own page, and “stop” ends a task beside which another page stands',
  async ({ newDevice, world, models, expectError }) => {
    expectError(/502.*\/(?:session|act)/)
    const site = (name: string, colour: string) =>
      world.page(`http://${name}.example/`, `<title>${name}</title><body style="background:${colour}"><h1>${name}</h1>`)
    site('shop', 'red')
    site('news', 'blue')
    site('lamps', 'green')
    const page = await newDevice()
    await page.goto('/')
    /** What stands in the middle of a card's picture: the channel that is strongest there. */
    const colours = () =>
      page.locator('.browser-card img').evaluateAll((images) =>
        Promise.all(
          images.map(async (image) => {
            const picture = await createImageBitmap(image as HTMLImageElement)
            const canvas = new OffscreenCanvas(1, 1).getContext('2d')!
            canvas.drawImage(picture, picture.width / 2, picture.height / 2, 1, 1, 0, 0, 1, 1)
            const channels = [...canvas.getImageData(0, 0, 1, 1).data].slice(0, 3)
            return ['red', 'green', 'blue'][channels.indexOf(Math.max(...channels))]
          }),
        ),
      )
    await ask(page, 'Open shop.example')
    await expect.poll(colours).toEqual(['red'])
    await ask(page, 'Open news.example')
    await expect.poll(colours).toContain('blue')

    // Its model never comes to an end.
    planTask(models, [{ desc: 'Find the price', check: { type: 'text', pattern: 'price' } }])
    models.when(({ system }) => system.includes('You drive a browser'), { silent: 'before head' })
    await ask(page, 'Go to lamps.example and find out what the red lamp costs')
    await models.heard(({ system }) => system.includes('You drive a browser'))
    await ask(page, 'Open lamps.example again')
    await answer(page, 'The browser is still working on your last instruction on lamps.example')
    await ask(page, 'Open shop.example')
    await answer(page, 'Opened shop.example in the browser.')
    await ask(page, "Stop what you're doing in the browser")
    await answer(page, 'Stopped the task in the browser on lamps.example.')
    // Where it has a question, that is no mere no to it.
    world.page(
      'http://doors.example/',
      `<title>Doors</title><h1>Doors</h1><button onclick="fetch('/doors', { method: 'POST', body: 'lock=2' })">Lock</button>`,
    )
    planTask(models, [{ desc: 'Lock the door', changes: true }])('Doors', { action: 'click', element: 'Lock' })
    await ask(page, 'Go to doors.example and lock the back door')
    await page.getByRole('button', { name: 'Yes, do it' }).waitFor()
    await ask(page, 'Stop!')
    await answer(page, 'Stopped the task in the browser on doors.example.')
    const tasks = async () =>
      Object.values((await savedState(page)).chats).flatMap(({ messages }) =>
        messages.flatMap(({ lvTask }) => lvTask ?? []),
      )
    await expect.poll(async () => (await tasks()).map(({ status }) => status)).toEqual(['cancelled', 'cancelled'])
  },
)
