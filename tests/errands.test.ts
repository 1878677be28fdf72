/*
 * Books a table on a scripted site through the app's browser, as a user on a phone would. The
 * model's plans are set up first; then the chat asks for a name, the page is loaded anew while a
 * confirmation is open, and the request goes out after a fresh yes. The log of the sites,
 * `world.asked`, shows what was really sent and when. A second reload checks that the finished
 * page can be looked at again and its task renamed.
 */
import { expect } from 'vitest'
import { phone } from './support/app'
import { testOutside } from './support/app-outside'
import { addAwkwardSites } from './support/awkward-sites'
import { planTask } from './support/browser-plans'
import { savedState } from './support/saved-state'

testOutside(
  'what takes several steps is done in the browser, with an answer from the chat, also across a reload',
  async ({ newDevice, world, models }) => {
    addAwkwardSites(world)
    const goals = [
      { desc: 'Reach the form', check: { type: 'url', host: 'form.example' } },
      { desc: 'Send the request', check: { type: 'submitted', pattern: 'Your request has the number' } },
    ]
    const plan = planTask(models, goals)
    plan('', { action: 'done', answer: 'Your table is requested: number 4711.' })
    plan('Wishes', { action: 'click', element: 'Send request' })
    plan('Guests', { action: 'type', element: 'Day', text: '2026-12-24' }, { action: 'click', element: 'Next' })
    plan('E-mail', { action: 'ask', why: 'On which name?' })
    // Matches only when the user's answer stands next to the question and the form with "E-mail"
    // follows it. The `s` flag lets the pattern run across lines. Until the answer has come, the
    // model can't type the name.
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

    const page = await newDevice(phone)
    await page.goto('/')
    // Answers to the task's questions go through the same field as any message. The exact name
    // keeps other buttons that merely contain "Send" out of it.
    const say = async (text: string) => {
      await page.locator('#promptInput').fill(text)
      await page.getByRole('button', { name: 'Send', exact: true }).tap()
    }
    await say('Open http://form.example and book a table on 24 December')
    await page.getByPlaceholder('Your answer').waitFor()
    await say('Ann Lee')
    const yes = page.getByRole('button', { name: 'Yes, do it' })
    await yes.waitFor()
    // Behind a long chat, the one with the task is read only after the start.
    const talk = Array.from({ length: 8 }, () => ({ role: 'user', content: 'All of it. '.repeat(2000) }))
    await page.locator('#importChatFile129').setInputFiles({
      name: 'long.json',
      mimeType: 'application/json',
      buffer: Buffer.from(JSON.stringify({ title: 'A long chat', messages: talk })),
    })
    await page.locator('#topTitle').getByText('A long chat').waitFor()
    await page.reload()
    await page.locator('#menuBtn').tap()
    // There are two chats by now. The one that isn't the long one holds the task.
    await page.locator('#drawerChatsList176 .cp-title175').filter({ hasNotText: 'A long chat' }).tap()
    // The old question is of no use any more, and a new one comes. That it goes on is said for a moment only.
    const lines = async () => JSON.stringify((await savedState(page)).chats)
    await expect.poll(lines).toContain('Going on after the page was loaded anew.')
    await yes.waitFor()
    // The press on "Send request" is planned, but nothing may reach the site before the user
    // agrees, not even through the reload.
    expect(world.asked.filter(({ path }) => path === '/send')).toEqual([])
    await yes.tap()
    await page.getByText(/It says: .+number 4711/).waitFor()
    expect(world.asked.find(({ path }) => path === '/send')!.body).toMatchObject({ name: 'Ann Lee', day: '2026-12-24' })

    await page.reload()
    // Marks where the log stands, so that the slice below holds only requests made after the
    // browser was opened.
    const loads = world.asked.length
    await page.getByRole('button', { name: 'Open browser', exact: true }).tap()
    const workspace = page.getByRole('region', { name: 'Browser workspace' })
    await workspace.locator('#bwSnapshot').waitFor()
    // The page has waited as it was.
    expect(world.asked.slice(loads).filter(({ who }) => who === 'form.example')).toEqual([])
    await workspace.getByRole('button', { name: 'More' }).tap()
    await page.getByRole('menuitem', { name: 'History' }).tap()
    await workspace.getByRole('button', { name: 'Rename' }).tap()
    // Puts the caret at the end, so that the new name goes behind whatever the field holds after
    // "Rename".
    await page.locator('#promptInput').press('End')
    await page.keyboard.type('Christmas')
    await page.getByRole('button', { name: 'Send', exact: true }).tap()
    await page.getByText('Renamed that browser task to "Christmas".').waitFor()
  },
)
