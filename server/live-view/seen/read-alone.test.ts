/*
 * Starts the whole app with a browser, gives it a made-up shop page and asks the watch route what
 * it reads there. Markup that a script only fills in after 700 ms has to give the same price as
 * complete markup.
 */
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { type BrowserApp, startBrowserApp } from '../../../tests/support/browser-app'

let app: BrowserApp

beforeAll(async () => {
  app = await startBrowserApp(inject('shell'))
})
afterAll(() => app.end())

const url = 'http://shop.example/kettle'
const about = 'It boils water for tea and for coffee. '.repeat(6)
/**
 * The first sum here is 50 €, so reading whatever sum comes first would fail.
 */
const kettle = `<p>Free delivery from 50 €</p><h1>Kettle</h1><p>289,00 €</p><p>${about}</p>`

test.each([
  [
    'fills in its price by script',
    `<div id=app></div><script>setTimeout(() => { app.innerHTML = '${kettle}' }, 700)</script>`,
  ],
  ['has its price from the start', kettle],
])('the price of a shop that %s is watched', async (_, page) => {
  app.world.page(url, `<title>Kettle | Shop</title>${page}`)
  const look = await app.ask('/../relay/watch/look', { url, wish: { kind: 'price', below: 200 } })
  expect(await look.json()).toMatchObject({ ok: true, title: 'Kettle | Shop', price: '289,00 €' })
})
