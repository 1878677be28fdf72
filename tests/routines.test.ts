/*
 * Sets a daily weather task and a price watch in the chat, closes the page, makes both tasks due
 * through the database and checks that a new page catches up without telling anything twice. The
 * world stub serves the shop page, so changing it between the two visits plays the falling price.
 * The same page then goes on to the Feed: a brief is saved, a scripted model reply becomes a note,
 * and a chat message stops it again.
 */
import { expect } from 'vitest'
import { openStore } from '../server/store'
import { testOutside } from './support/app-outside'
import { answer, ask, isConnected, saved } from './support/talk'

testOutside(
  'what is to be done each morning is done once from live data, also after the app was closed, and the Feed brings notes until it is stopped',
  async ({ page, app, models, world }) => {
    const shop = 'https://shop.example/kettle'
    world.page(shop, '<title>Kettle | Shop</title><h1>Kettle</h1><p>349,00 €</p>')
    await page.goto('/')
    await isConnected(page)
    await ask(page, 'Sag mir jeden Morgen um 7 das Wetter in Graz')
    await answer(page, 'jeden Tag um 7:00')
    await ask(page, `Tell me when the price of ${shop} falls below 300`)
    await answer(page, 'The price is 349,00 € now.')
    // Both orders were understood without a model; the scripted replies come later, for the Feed.
    expect(models.asked).toEqual([])
    const context = page.context()
    await page.close()
    world.page(shop, '<title>Kettle | Shop</title><h1>Kettle</h1><p>289,00 €</p>')
    const store = openStore(app.dataDir)
    // Moves both tasks one second into the past, so they are due when a page opens next, without
    // waiting for 7 o'clock.
    store.prepare('update tasks set nextFire = ?').run(Date.now() - 1000)
    const found = () => store.prepare("select lastResult from tasks where kind = 'watch'").pluck().get()
    // The first page that is about to tell the news is loaded again before it can.
    const opened = await context.newPage()
    const isAboutToTell = new Promise<void>((settle) => {
      const watch = store.prepare("select id from tasks where kind = 'watch'").pluck().get()
      // The claim reaches the server through route.fetch, but its response is not handed to the
      // page, which therefore cannot tell the news. With times: 1 a later claim passes untouched.
      void opened.route(`**/${watch}/claim*`, (route) => route.fetch().then(() => settle()), { times: 1 })
    })
    await opened.goto('/')
    await answer(opened, /Graz, Österreich: .*Regen/)
    await expect.poll(found).toContain('289,00 €')
    store.close()
    await opened.reload()
    await isAboutToTell
    await opened.reload()
    await answer(opened, 'The price at Shop has fallen below 300 €')
    // The page has been loaded three times by now, so a second run of the order would show here as
    // a second line. The saved line no longer holds the time of day.
    const orders = async () => (await saved(opened)).filter((line) => line === 'user: Sag mir das Wetter in Graz')
    await expect.poll(orders).toHaveLength(1)

    models.when(({ system }) => system.includes('You write web searches'), 'frozen lakes')
    // Two notes come back: the first names source 1 and must carry its link, the second names no
    // source and must not be shown.
    models.when(
      ({ system }) => system.includes('You write short Feed posts'),
      'TITLE: Skating\nBODY: All twelve lakes are frozen.\nSOURCE: 1\nTITLE: Boats\nBODY: They cost 900 € now.',
    )
    await opened.locator('[data-rail173="feed"]').click()
    await opened.locator('.feed-note', { hasText: 'Welcome to your Feed' }).waitFor()
    await opened.getByLabel('Feed brief').fill('Skating')
    await opened.getByRole('button', { name: 'Save' }).click()
    const note = opened.locator('.feed-note', { hasText: 'All twelve lakes' })
    // Waiting for the good note first gives the count below a meaning, since count() does not
    // wait.
    await expect.poll(() => note.getByRole('link').getAttribute('href')).toBe('https://lakes.example/frozen')
    // Nobody has given that price.
    expect(await opened.getByText('900 €').count()).toBe(0)
    await opened.locator('[data-rail173="chat"]').click()
    await ask(opened, 'Stop the Feed')
    await answer(opened, 'Stopped')
    await opened.locator('[data-rail173="feed"]').click()
    await expect.poll(() => opened.getByRole('switch').isChecked()).toBe(false)
  },
)
