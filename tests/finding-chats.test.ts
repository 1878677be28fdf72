/*
 * Goes through the list of chats in two ways: by touch in the drawer of a phone, and on a desk by
 * keyboard, with a mouse for pinning and dragging at the end. Both tests start from saved chats
 * made by one helper, whose titles, times and texts tell which chat was found or opened. The steps
 * of each test share one page, so the focus, the order of the chats and an open drawer carry over
 * from one step to the next.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Chat } from '#core/records'
import { phone, test } from './support/app'
import { savedChat, startWith } from './support/saved-state'

const now = Date.now()
/**
 * Each chat is an hour older than the one before, which puts Plan 0 first when the newest leads.
 * Only place 7 speaks of a ferry, so that word finds a single chat. What more returns is spread
 * last and wins over the defaults.
 */
const chats = (count: number, more: (place: number) => Partial<Chat> = () => ({})): Chat[] =>
  Array.from({ length: count }, (_, place) =>
    savedChat(`c${place}`, [`What about plan ${place}?`, place === 7 ? 'Take the ferry.' : 'Take the train.'], {
      title: `Plan ${place}`,
      updated: now - place * 3_600_000,
      ...more(place),
    }),
  )

/**
 * The first user message names its plan, which tells the open chat apart from the others.
 */
const opened = (page: Page) => page.locator('#messages .message.user').first().innerText()
const active = (page: Page) => page.evaluate(() => document.activeElement?.textContent?.trim())

test('on a phone, chats are found, moved and brought back with a thumb', async ({ newDevice }) => {
  const page = await newDevice(phone)
  await startWith(page, chats(40))
  await page.goto('/')
  const drawer = page.locator('#sidebar')
  // Exact, since "Plan 3" would otherwise match "Plan 30" too.
  const inList = (title: string) => page.locator('#drawerChatsList176').getByText(title, { exact: true })

  await page.locator('#promptInput').fill('Remind me tomorrow at nine to call Ann')
  await page.getByRole('button', { name: 'Send', exact: true }).tap()
  const notice = page.getByText('“Call Ann” is planned')
  await notice.waitFor()
  await page.locator('#menuBtn').tap()
  // Asks the browser what lies on top 4 pixels inside the notice's corner. The drawer covers the
  // notice if that element is within the drawer. Where there is no element, contains(null) gives
  // false.
  const isCovered = () =>
    notice.evaluate((text) => {
      const { left, top } = text.getBoundingClientRect()
      return document.querySelector('#sidebar')!.contains(document.elementFromPoint(left + 4, top + 4))
    })
  await expect.poll(isCovered).toBe(true)
  await inList('Plan 3').tap()
  await expect.poll(() => opened(page)).toContain('plan 3?')
  // The drawer must have closed before the menu button is tapped again.
  await page.waitForFunction(() => !document.querySelector('#sidebar')!.classList.contains('open'))

  await page.locator('#menuBtn').tap()
  await page.locator('#chatSearchInput').fill('ferry')
  // A tap needs exactly one match, so a second hit would fail here.
  await page.locator('#chatSearchResults').getByRole('button').tap()
  await expect.poll(() => opened(page)).toContain('plan 7?')

  await page.locator('#menuBtn').tap()
  await drawer.getByRole('button', { name: 'New project' }).tap()
  await page.locator('#projectNameInput').fill('House')
  await page.locator('#confirmProjectBtn').tap()
  // Finds the row by its exact title first, then the dots within it, because every row may have
  // dots of its own.
  const menuOf = (title: string) =>
    drawer
      .locator('.cp-row175', { has: page.getByText(title, { exact: true }) })
      .locator('.cp-dots175')
      .tap()
  await menuOf('Plan 12')
  await page.getByRole('menuitem', { name: 'Move to Project' }).tap()
  await page.locator('#sheetBody132').getByText('House').tap()
  await drawer.locator('#projectsList').getByText('Plan 12').waitFor()

  await menuOf('Plan 20')
  await page.getByRole('menuitem', { name: 'Archive' }).tap()
  // Waiting until the row is gone makes sure that the later wait sees Undo bring it back, not the
  // row that was there before.
  await inList('Plan 20').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Undo' }).tap()
  await inList('Plan 20').waitFor()

  // Back closes the menu alone.
  await menuOf('Plan 20')
  // Calls the page's own handler for Back directly, as a desktop browser has no such button to
  // press.
  await page.evaluate(() => (window as unknown as { __vexoraHandleBack(): boolean }).__vexoraHandleBack())
  await page.locator('#ctxMenu').waitFor({ state: 'hidden' })
  // The same step must not have closed the drawer beneath the menu.
  await expect.poll(() => drawer.getAttribute('class')).toContain('open')
})

test('on a desk, everything can be reached and left with the keyboard alone, and a pinned chat is dragged to another place', async ({
  page,
}) => {
  await startWith(page, chats(5))
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // Presses the key until the focused element's label, or else its text, fits the pattern. It
  // looks before it presses, so nothing is pressed when the focus is already there. After 60 steps
  // without a match it throws, which is how a part that the keyboard can't reach shows up.
  const reach = async (name: RegExp, key = 'Tab') => {
    for (let steps = 0; steps < 60; steps++) {
      const label = await page.evaluate(() => {
        const element = document.activeElement as HTMLElement
        return element.ariaLabel ?? element.textContent
      })
      if (name.test(label)) return
      await page.keyboard.press(key)
    }
    throw new Error(`No way to ${name}`)
  }

  await reach(/^Search chats$/)
  // From the search field, four steps down and Enter open Plan 2, the third chat in the list.
  await press('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter')
  await expect.poll(() => opened(page)).toContain('plan 2?')
  // The next words are for the chat.
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('promptInput')

  // Backwards from the composer to the chat's row; the next Tab then goes on to the dots of that
  // row.
  await reach(/^Plan 2$/, 'Shift+Tab')
  await press('Tab')
  await press('Enter')
  // The menu must have taken the focus before the arrow is pressed, or the key would go elsewhere.
  await expect.poll(() => active(page)).toBe('Rename')
  await press('ArrowDown', 'Enter')
  // The second item of the menu has pinned the chat: it moves from third place to first.
  await page.locator('#chatsPanelList175 .cp-row175').first().getByText('Plan 2').waitFor()
  // The focus has to be back on the dots, since the next Enter opens the menu from there.
  await expect.poll(() => page.evaluate(() => document.activeElement?.className)).toBe('cp-dots175')

  // The first Enter opens the menu, the second takes Rename, which has the focus at once.
  await press('Enter', 'Enter')
  // With :focus the field is found only if it took the focus by itself.
  await page.locator('#promptInput176:focus').fill('Ferry')
  await press('Enter')
  await page.locator('#chatsPanelList175').getByText('Ferry').waitFor()

  await reach(/^Search chats$/, 'Shift+Tab')
  await page.keyboard.type('train')
  await press('ArrowDown')
  await expect.poll(() => active(page)).toContain('Take the train.')
  // Up leads from the hit back to the search field, where Escape ends the search.
  await press('ArrowUp', 'Escape')
  await page.locator('#chatsPanelHits').getByRole('button').first().waitFor({ state: 'detached' })

  await reach(/^Settings$/, 'Shift+Tab')
  await press('Enter')
  const settings = page.getByRole('dialog', { name: 'Settings' })
  await settings.waitFor()
  await press('Escape')
  await settings.waitFor({ state: 'hidden' })
  // Closing the dialog gives the focus back to the button that opened it.
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Settings')

  // With Plan 2, now named Ferry, already pinned, this makes three pinned chats.
  for (const title of ['Plan 0', 'Plan 1']) {
    const chat = page.locator('#chatsPanelList175 .cp-row175', { hasText: title })
    await chat.hover()
    await chat.locator('.cp-dots175').click()
    // Without exact, a name such as "Unpin" would match as well.
    await page.getByRole('menuitem', { name: 'Pin', exact: true }).click()
  }
  const grips = page.locator('#chatsPanelList175 .chat-drag164')
  // The third grip is Plan 1's: the pinned chats stand as Ferry, Plan 0, Plan 1.
  const from = (await grips.nth(2).boundingBox())!
  const to = (await grips.nth(0).boundingBox())!
  await page.mouse.move(from.x + 5, from.y + 5)
  await page.mouse.down()
  // Several moves in between, since a drag follows the pointer's path and not just its end.
  await page.mouse.move(to.x + 5, to.y + 5, { steps: 5 })
  await page.mouse.up()
  const titles = () => page.locator('#chatsPanelList175 .cp-title175').allInnerTexts()
  // Moving the third to the first place turns Ferry, Plan 0, Plan 1 into Plan 1, Ferry, Plan 0.
  // The chats that are not pinned keep their order.
  await expect.poll(() => titles()).toEqual(['Plan 1', 'Ferry', 'Plan 0', 'Plan 3', 'Plan 4'])
})
