import { expect } from 'vitest'
import { phone } from './support/app'
import { testOutside } from './support/app-outside'
import { savedChat, startWith } from './support/saved-state'

testOutside(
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
    await workspace.getByRole('button', { name: 'Back to the chat' }).tap()
    await page.getByRole('button', { name: 'Live preview' }).locator('img').waitFor()
    expect(await workspace.isVisible()).toBe(false)
  },
)
