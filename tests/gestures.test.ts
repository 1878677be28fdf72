/*
 * Tests what can be done with messages by mouse, keys and finger. One routine, useMessages,
 * reacts, replies, selects and forwards, and takes a Way that says how a menu is opened and a
 * button pressed, so all three have to reach the same results. The finger's moves are made by
 * touch, which sends raw touch events with times of its own. The other tests cover what belongs to
 * one kind of input: selecting text with a mouse, and swipes, double taps and scrolling with a
 * finger.
 */
import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone, test } from './support/app'
import type { ScriptedModels } from './support/model-server'
import { passes } from './support/passes'
import { savedChat, startWith } from './support/saved-state'

test.override({ moves: true })

/**
 * A message's id is its chat and its place from 0, so place 2 in chat "a" is "a-2".
 */
const row = (page: Page, place: number, chat = 'a'): Locator => page.locator(`[data-msg-id74="${chat}-${place}"]`)
/**
 * The texts alternate: places 0 and 2 are the user's, 1 and 3 the answers.
 */
const birds = (chat: string) => savedChat(chat, ['Name a bird', 'Robin', 'And a fish', 'Trout'])

/**
 * A finger on the screen: where it goes down, where it is moved to, and for how long it rests before it's lifted. The
 * screen says when each of it was, however long a busy machine takes.
 */
async function touch(target: Locator, { right = 0, down = 0, rest = 0, at = Date.now() } = {}): Promise<void> {
  const page = target.page()
  // A view that still scrolls to a message would take the target away from under the finger.
  await target.tap({ trial: true })
  const { x, y, width, height } = (await target.boundingBox())!
  // The finger goes down in the middle of the target.
  const from = { x: x + width / 2, y: y + height / 2 }
  const device = await page.context().newCDPSession(page)
  // This clock moves only by the amounts added below, so a rest of 700 ms is told to the browser
  // and not waited for.
  let now = at
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    device.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: now / 1000 })
  await send('touchStart', [from])
  // A move goes in five parts, 16 ms apart: 90 to the right passes 18, 36, 54, 72 and 90. Without
  // a distance no move is sent at all, and the touch stays a tap or a long press.
  for (const part of right || down ? [0.2, 0.4, 0.6, 0.8, 1] : []) {
    now += 16
    await send('touchMove', [{ x: from.x + right * part, y: from.y + down * part }])
  }
  // Even a short tap lasts 20 ms; with a rest of 700 the finger is lifted 720 ms after its last
  // event.
  now += rest + 20
  await send('touchEnd', [])
  await device.detach()
}

const tray = (page: Page) => page.getByRole('toolbar', { name: 'Reactions' })
const chips = (message: Locator) => message.locator('.react-chip105')

/** How somebody gets to all that can be done with a message, and presses a button. */
interface Way {
  openTray(row: Locator): Promise<void>
  press(button: Locator): Promise<void>
}

const byMouse: Way = {
  openTray: (row) => row.locator('.text').click({ button: 'right' }),
  press: (button) => button.click(),
}
const byFinger: Way = {
  // Held for 700 ms, the touch counts as a long press and opens the tray.
  openTray: (row) => touch(row.locator('.text'), { rest: 700 }),
  press: (button) => button.tap(),
}
const byKeys: Way = {
  async openTray(row) {
    // Shift+F10 is the keyboard's way to a context menu, and it acts on what has the focus, so a
    // button of the row is focused first.
    const last = row.locator('.actions button:visible').last()
    await last.focus()
    await last.press('Shift+F10')
  },
  async press(button) {
    await button.waitFor()
    // Walks to the button with the arrow keys, in at most nine steps. If the button lies more than
    // 20 pixels below the focused element, the step goes down, otherwise to the right.
    for (let step = 0; step < 9 && !(await button.evaluate((one) => one === document.activeElement)); step++) {
      const [from, to] = [await button.page().locator(':focus').boundingBox(), await button.boundingBox()]
      await button.page().keyboard.press(to!.y > from!.y + 20 ? 'ArrowDown' : 'ArrowRight')
    }
    await button.press('Enter')
  },
}

/** A message is reacted to, answered and selected. */
async function useMessages(page: Page, models: ScriptedModels, chat: string, way: Way): Promise<void> {
  // Leaves the page in an empty chat with the forwarded words in the composer, so whoever calls
  // this again has to open another chat first.
  const { openTray, press } = way
  const [first, robin, fish] = [row(page, 0, chat), row(page, 1, chat), row(page, 2, chat)]
  await openTray(robin)
  await press(page.getByRole('button', { name: 'React 😂' }))
  await expect.poll(() => chips(robin).allInnerTexts()).toEqual(['😂 1'])
  // The tray must be gone before the next one is opened, or its buttons could be found twice.
  await tray(page).waitFor({ state: 'detached' })

  await openTray(fish)
  await press(page.getByRole('button', { name: 'More reactions' }))
  const picker = page.getByRole('dialog', { name: 'Reactions' })
  // The space in front and the capitals must not keep the search from finding the rocket.
  await picker.getByRole('searchbox').fill(' ROCK')
  await press(picker.getByRole('button', { name: '🚀 rocket' }))
  await expect.poll(() => chips(fish).allInnerTexts()).toEqual(['🚀 1'])

  await openTray(robin)
  await press(page.getByRole('menuitem', { name: 'Reply' }))
  // Compares just the end, so whatever stands before the typed words makes no difference.
  models.when(({ question }) => question.endsWith('Why a robin?'), 'It came to mind first.')
  // Typed without a click into the composer: choosing Reply must have put the focus there.
  await page.keyboard.type('Why a robin?')
  await page.getByRole('button', { name: 'Send' }).click()
  await page.getByText('It came to mind').waitFor()
  expect(await page.locator('#replyChip105').count()).toBe(0)
  // After the reload the quote and the reaction can come only from what was saved.
  await page.reload()
  const quote = page
    .locator('.message.user', { hasText: 'Why a robin?' })
    .getByRole('button', { name: /^Vexora\s*Robin$/ })
  await quote.waitFor()
  // Starts to watch before the click, because the mark on the found message may soon be gone
  // again.
  const isFound = passes(page, '.message.found', 'Robin')
  await quote.click()
  await isFound
  await expect.poll(() => chips(robin).allInnerTexts()).toEqual(['😂 1'])

  await openTray(first)
  await press(page.getByRole('menuitem', { name: 'Select' }))
  const box = fish.getByRole('checkbox', { name: 'Select message' })
  // While messages are being selected, a tap on the text is enough; mouse and keys use the
  // checkbox.
  if (way === byFinger) await fish.locator('.text').tap()
  else await box.press('Space')
  await page.getByText('2 selected').waitFor()
  await press(page.getByRole('toolbar', { name: 'Selected messages' }).getByRole('button', { name: 'Forward' }))
  // The two selected messages are joined by an empty line, and the answer between them is left
  // out.
  await expect.poll(() => page.getByRole('textbox', { name: 'Message' }).inputValue()).toBe('Name a bird\n\nAnd a fish')
  await expect.poll(() => page.locator('.message').count()).toBe(0)
}

test('messages are reacted to, answered, selected and quoted by mouse and by keys, and what another app shares waits in the composer', async ({
  page,
  models,
}) => {
  await startWith(page, [birds('mouse'), birds('keys'), birds('a')])
  await page.goto('/')
  await useMessages(page, models, 'mouse', byMouse)
  const open = (chat: string) => page.locator(`#chatsPanelList175 [data-panel-chat175="${chat}"]`).click()
  await open('keys')
  await useMessages(page, models, 'keys', byKeys)

  // With Tab alone, the user reacts to what they have said.
  await open('a')
  await row(page, 0).getByRole('button', { name: 'Copy' }).focus()
  await page.keyboard.press('Tab')
  const button = row(page, 0).getByRole('button', { name: 'React' })
  // Having the focus is not enough: the button must also be wide enough to be seen.
  await expect
    .poll(() => button.evaluate((one) => [one === document.activeElement, one.clientWidth > 20]))
    .toEqual([true, true])
  // The first Enter opens the tray, Tab goes on within it, and the second Enter picks the heart.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect.poll(() => chips(row(page, 0)).allInnerTexts()).toEqual(['❤️ 1'])
  await expect.poll(() => button.evaluate((one) => one === document.activeElement)).toBe(true)

  // A mouse selects text in a message as anywhere, and what it selected is quoted.
  const { x, y, height } = (await row(page, 1).locator('p').boundingBox())!
  // Drags from just inside the left edge across the word, at half the height of its line.
  await page.mouse.move(x + 1, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + 90, y + height / 2, { steps: 3 })
  await page.mouse.up()
  const selected = () => page.evaluate(() => document.getSelection()?.toString().trim())
  await expect.poll(() => selected()).toBe('Robin')
  await row(page, 3)
    .locator('p')
    .dblclick({ position: { x: 10, y: 10 } })
  await expect.poll(() => selected()).toBe('Trout')
  // A drag to the right and a double click must neither reply nor react, as they would from a
  // finger.
  expect([await page.locator('#replyChip105').count(), await chips(row(page, 3)).count()]).toEqual([0, 0])

  // The selection goes with the row that is made anew.
  await row(page, 3).getByRole('button', { name: 'Good' }).click()
  await row(page, 3).getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Quote selection' }).click()
  const composer = page.getByRole('textbox', { name: 'Message' })
  await expect.poll(() => composer.inputValue()).toBe('> Trout\n')

  await composer.fill('')
  await page.goto('/?share101=1&title=Cats&url=https%3A%2F%2Fcats.example')
  await expect.poll(() => composer.inputValue()).toBe('Cats\nhttps://cats.example')
  await page.locator('#sendBtn.ready').waitFor()
  // The shared words leave the address, so a reload does not share them a second time.
  expect(new URL(page.url()).search).toBe('')
  // A second share is added on a line of its own and does not replace what waits in the composer.
  const shared = await page.evaluate(() => window.VexoraShare101.receiveShared('{"text":"Look"}'))
  expect([shared, await composer.inputValue()]).toEqual([
    { ok: true, text: true, files: 0, refused: 0 },
    'Cats\nhttps://cats.example\nLook',
  ])
})

test('a finger does so too', async ({ newDevice, models }) => {
  const page = await newDevice(phone)
  await startWith(page, [birds('a')])
  await page.goto('/')
  await useMessages(page, models, 'a', byFinger)
})

test('a finger answers by a swipe and loves by a double tap, and scrolls all the same', async ({ newDevice }) => {
  const page = await newDevice(phone)
  // Thirty paragraphs make the chat taller than the screen, and the code line of 450 characters is
  // wider than it, so there is something to scroll both ways.
  const long = Array.from({ length: 30 }, (_, place) => `Line ${place}`).join('\n\n')
  const wide = `\`\`\`\n${'wide '.repeat(90)}\n\`\`\``
  await startWith(page, [savedChat('b', ['Name a bird', wide, 'More', long])])
  await page.goto('/')
  const view = page.locator('#chatContainer')
  const scrolled = () => view.evaluate((one) => one.scrollTop)
  // A chat opens at its end: whoever scrolls up before is taken down again.
  await expect.poll(scrolled).toBeGreaterThan(0)
  await view.evaluate((one) => one.scrollTo(0, 0))
  const code = row(page, 1, 'b').locator('pre').first()
  // Over wide code a sideways finger scrolls the code. The move back to the right is the direction
  // of a reply, and the check further down makes sure that none was begun.
  await touch(code, { right: -150 })
  await expect.poll(() => code.evaluate((one) => one.scrollLeft)).toBeGreaterThan(50)
  await touch(code, { right: 100 })
  // A finger that is still on the move throws the page.
  await touch(row(page, 0, 'b').locator('.text'), { down: -150, rest: 200 })
  await expect.poll(scrolled).toBeGreaterThan(50)
  expect(await page.locator('#replyChip105').count()).toBe(0)

  await view.evaluate((one) => one.scrollTo(0, 0))
  // A swipe to the left does nothing; the same finger to the right starts a reply.
  await touch(row(page, 0, 'b').locator('.text'), { right: -100 })
  expect(await page.locator('#replyChip105').count()).toBe(0)
  await touch(row(page, 0, 'b').locator('.text'), { right: 90 })
  await page.getByText('Replying to yourself').waitFor()
  await page.getByRole('button', { name: 'Cancel reply' }).tap()
  // Both taps count from one moment: the first ends at 20 ms and the second begins at 150. With a
  // time of its own for each, a slow machine could pull them too far apart.
  const at = Date.now()
  await touch(row(page, 0, 'b').locator('.text'), { at })
  await touch(row(page, 0, 'b').locator('.text'), { at: at + 150 })
  await expect.poll(() => chips(row(page, 0, 'b')).allInnerTexts()).toEqual(['❤️ 1'])

  // The device's keyboard takes a part of the height, and must not take the menu along.
  await page.getByRole('textbox', { name: 'Message' }).tap()
  await touch(row(page, 0, 'b').locator('.text'), { rest: 700 })
  await page.setViewportSize({ width: 390, height: 500 })
  // The poll below would pass at once, so a menu that is about to close gets time to do so first.
  await page.waitForTimeout(200)
  await expect.poll(() => tray(page).isVisible()).toBe(true)
  // Here the width changes as well, as when a phone is turned, and then the menu has to go.
  await page.setViewportSize({ width: 500, height: 390 })
  await expect.poll(() => tray(page).count()).toBe(0)
})
