/*
 * Runs two browser tasks in one chat, holds the first one back until the second has finished, then
 * types into both tabs and reloads. The world stub serves the two sites, and the answer of /now
 * decides when the first task can go on. Scripted plans are chosen by text that stands on the
 * page, so each task gets its own.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import { isPlanning, planTask } from './support/browser-plans'
import { answer, ask } from './support/talk'

testOutside(
  'two tasks of one chat run side by side, each with its card, and both tabs are back after a reload with what was typed',
  async ({ newDevice, world, models }) => {
    // The field fills the top left corner, 300 by 80 pixels, so a click at 100, 40 hits it. What
    // is typed goes into the title: "Ann" in the hotel's field gives "Room for Ann".
    const field = (name: string) =>
      `<style>body { margin: 0 } input { display: block; width: 300px; height: 80px }</style>
       <input aria-label="Name" oninput="document.title = '${name} for ' + value">`
    // The page asks /now every 200 ms and shows the departure once the answer contains "yes"; "not
    // yet" does not.
    world.page(
      'http://rail.example/',
      `<title>Trains</title>${field('Seat')}<p id="found">Looking for trains…</p>
       <script>
         const look = async () => {
           const now = await fetch('/now').then((it) => it.text(), () => '')
           if (now.includes('yes')) found.textContent = 'Leaves at 18:31 from platform 4.'
           else setTimeout(look, 200)
         }
         look()
       </script>`,
    )
    world.page('http://rail.example/now', 'not yet')
    world.page('http://hotel.example/', `<title>Hotel</title>${field('Room')}<p>A double room is 112 euros.</p>`)
    const plan = planTask(models, [{ desc: 'Find out', check: { type: 'none' } }])
    const tell = (quote: string) => ({ action: 'done', answer: quote, proofs: [{ goal: 1, quote }] })
    plan('Looking for trains', { action: 'waitFor', text: 'Leaves at', timeoutMs: 60_000 })
    plan('Leaves at', tell('Leaves at 18:31 from platform 4.'))
    plan('A double room', tell('A double room is 112 euros.'))

    const page = await newDevice()
    await page.goto('/')
    const workspace = page.getByRole('region', { name: 'Browser workspace' })
    const shown = (title: string) => workspace.getByRole('img', { name: `Picture of the page: ${title}` }).waitFor()
    await ask(page, 'Open http://rail.example and tell me when the next train to Vienna leaves')
    await shown('Trains')
    await models.heard(isPlanning)
    // Looks only at what follows the last "URL: " of the question. The first task must have seen
    // its page before the second is ordered.
    await models.heard(({ question }) => question.split('URL: ').at(-1)!.includes('Looking for trains'))
    await ask(page, 'and open http://hotel.example and look up what a double room costs')
    await answer(page, 'A double room is 112 euros.')
    // A Stop button is still there after the hotel's answer, so the train task is still running.
    await page.getByRole('button', { name: 'Stop', exact: true }).first().waitFor()
    world.page('http://rail.example/now', 'yes')
    await answer(page, 'Leaves at 18:31 from platform 4.')

    const tab = (title: string) => workspace.getByRole('button', { name: title, exact: false }).first()
    await shown('Hotel')
    const write = async (text: string, title: string) => {
      await workspace.locator('#bwSnapshot').click({ position: { x: 100, y: 40 } })
      // The keys go to an element of their own; typing before it has the focus would lose letters.
      await workspace.locator('#bwKeys:focus').waitFor({ state: 'attached' })
      await page.keyboard.type(text)
      // The new title proves that the text arrived in the page itself.
      await shown(title)
    }
    await write('Ann', 'Room for Ann')
    await tab('Trains').click()
    await shown('Trains')
    await write('Zoë', 'Seat for Zoë')

    await page.reload()
    // Marks the requests made so far. None for "/" may follow, so the tabs come back with their
    // typed text instead of being loaded anew.
    const loads = world.asked.length
    await page.getByRole('button', { name: 'Open browser', exact: true }).first().click()
    await tab('Room for Ann').waitFor()
    await tab('Seat for Zoë').waitFor()
    expect(world.asked.slice(loads).filter(({ path }) => path === '/')).toEqual([])
  },
)
