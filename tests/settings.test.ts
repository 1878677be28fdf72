/*
 * Drives the settings as a user does: by keyboard and by resizing on a desk, by touch and Back on
 * a phone, and through the files that export and import hand over. The desk and the phone show
 * different elements for the same settings, so the tests name both sets. The helpers at the bottom
 * serve the backup test, in which one device's files are given to another device and, after a
 * reset, back to the first.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone, test } from './support/app'
import { obstacles } from './support/obstacles'
import { passes } from './support/passes'
import { savedChat } from './support/saved-state'
import { asksFor } from './support/talk'

async function start(page: Page): Promise<void> {
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'hidden' })
}

test('on a desk a setting is found, opened and changed with the keyboard, every row leads to a screen that everybody can use, and a narrower window has the list of a phone', async ({
  page,
  expectError,
}) => {
  // A relay may know nothing of its usage.
  expectError(/\/relay\/(usage|budgets)/)
  await start(page)
  await page.locator('[data-rail173="settings"]').press('Enter')
  await page.getByRole('heading', { name: 'General' }).waitFor()
  // Other rows speak of it too.
  await page.locator('#settingsDesktopFilter189').fill('memory')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Memory', exact: true }).waitFor()
  await page.locator('#settingsDesktopFilter189').fill('colour')
  // Only the row of Appearance is left, although its name does not contain "colour"; Enter then
  // opens it.
  await expect.poll(() => page.locator('.sd-row76:visible').allInnerTexts()).toEqual(['Appearance'])
  await page.keyboard.press('Enter')
  await page.locator('#appear').getByRole('button', { name: 'Light' }).press('Enter')
  await expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme)).toBe('light')
  await expect.poll(() => page.locator('#appear [aria-pressed="true"]').innerText()).toBe('Light')
  expect(await obstacles(page)).toEqual([])
  await page.keyboard.press('Escape')
  await page.locator('#settingsDesktop76').waitFor({ state: 'hidden' })
  // Closing must give the focus back to the button that opened the settings, or a keyboard user
  // loses the place.
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('data-rail173'))).toBe('settings')

  await page.locator('[data-rail173="settings"]').click()
  for (const row of await page.locator('.sd-row76:visible').all()) {
    const name = await row.innerText()
    await row.click()
    await page.locator('.sd-content76 .screen-body > *').first().waitFor()
    // Soft expectations let the loop go on, so one run reports every row that fails.
    expect.soft(await page.locator('#settingsDesktopTitle76').innerText()).toBe(name)
    expect.soft(await obstacles(page, '.sd-content76'), name).toEqual([])
  }
  await page.keyboard.press('Escape')

  await page.setViewportSize({ width: 700, height: 800 })
  await page.locator('#menuBtn').click()
  await page.locator('#drawerSettings176').click()
  await page.locator('#appearanceRow').click()
  // Widens the window in ten steps, as dragging its edge would. Somewhere on the way the phone's
  // list gives way to the desk's view, which starts at General even though Appearance was open.
  for (let width = 720; width <= 900; width += 20) await page.setViewportSize({ width, height: 800 })
  await page.locator('#settingsDesktop76').waitFor()
  await expect.poll(() => page.locator('#settingsDesktopTitle76').innerText()).toBe('General')
  await expect.poll(() => page.locator('#settings').isVisible()).toBe(false)
  await page.setViewportSize({ width: 700, height: 800 })
  await page.locator('#settings').waitFor()
  await expect.poll(() => page.locator('#settingsDesktop76').isVisible()).toBe(false)
})

test('on a phone Back leads from a screen to the list and to the chat, and Status shows and stops the answer that is being written', async ({
  newDevice,
  models,
}) => {
  const page = await newDevice(phone)
  await start(page)
  await page.locator('#menuBtn').tap()
  await page.locator('#drawerSettings176').tap()
  await page.locator('#appearanceRow').tap()
  await page.locator('#appear').getByText('Dark').tap()
  expect(await obstacles(page)).toEqual([])
  await expect.poll(() => page.locator('#appearBack').getAttribute('aria-label')).toBe('Back to settings')
  // Calls the page's own handler for Back. It answers true when it had something to close: first
  // the screen, then the list.
  const back = () => page.evaluate('__vexoraHandleBack()')
  expect(await back()).toBe(true)
  await page.locator('#appear').waitFor({ state: 'hidden' })
  await expect.poll(() => page.locator('#appearanceVal').innerText()).toBe('Dark')
  expect(await back()).toBe(true)
  await page.locator('#settings').waitFor({ state: 'hidden' })

  const isQuestion = asksFor('What should I pack?')
  // The model sends its head and then nothing, so the answer is still being written when Status is
  // opened.
  models.when(isQuestion, { silent: 'after head' })
  await page.locator('#promptInput').fill('What should I pack?')
  await page.locator('#sendBtn').tap()
  // Keeps the request as the model server saw it; its stopped flag is read at the end, to show
  // that Stop reached the model and not just the screen.
  const asked = await models.heard(isQuestion)
  await page.locator('#menuBtn').tap()
  await page.locator('#drawerSettings176').tap()
  await page.locator('#statusRow105').tap()
  await page.locator('#statusLive148').getByText('Answering in "What should I pack?" — ').waitFor()
  expect(await obstacles(page)).toEqual([])
  await page.locator('#statusLive148').getByRole('button', { name: 'Stop' }).tap()
  await page.locator('#statusLive148').getByText('Nothing running').waitFor()
  await expect.poll(() => asked.stopped).toBe(true)
})

/** What a row of General hands to the user. */
async function fileFrom(page: Page, row: string): Promise<string> {
  // The wait has to begin before the click, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await page.locator(`#settings-general [data-setting="${row}"]`).click()
  return readFile(await (await download).path(), 'utf8')
}

async function give(page: Page, row: string, text: string, answer: string): Promise<void> {
  // As with a download, the file chooser is awaited before the click that opens it.
  const picker = page.waitForEvent('filechooser')
  await page.locator(`#settings-general [data-setting="${row}"]`).click()
  await (await picker).setFiles({ name: 'vexora.json', mimeType: 'application/json', buffer: Buffer.from(text) })
  // The answer is looked up inside the confirm button, so this also checks what the button says.
  await page.locator('#confirmOk132').getByText(answer).click()
}

/** Two hundred chats keep a slow page busy for as long as the notice stands there. */
async function importChats(page: Page, text: string): Promise<void> {
  // Watching starts before the import, because the notice goes away by itself and might be gone by
  // the time give returns.
  const isTold = passes(page, '.notice', 'Imported 200 chat(s)')
  await give(page, 'importChatsRow76', text, 'Import')
  await isTold
}

async function openGeneral(page: Page): Promise<void> {
  await page.locator('#splash').waitFor({ state: 'hidden' })
  await page.locator('[data-rail173="settings"]').click()
  await page.locator('#settings-general .row').first().waitFor()
}

/** What a backup holds, without its times, what names its device, and that it may be somebody else’s on another one. */
function contentOf(backup: string): Record<string, unknown> {
  // The named keys are taken out only to be dropped; content is whatever remains, so a new key in
  // a backup is compared without any change here.
  const { writes, t, devices150, madeHere, keptOfOthers, hasFileOfOthers, ...content } = JSON.parse(backup)
  return content
}

test('a backup brings all that was saved to another device, and chats come back after a reset', async ({
  page,
  newDevice,
}) => {
  // The two named chats carry an emoji flag, umlauts, an ellipsis and a pin, which a careless
  // export could lose.
  const chats = [savedChat('a', ['Where to?', 'Lisbon 🇵🇹']), savedChat('b', ['Grüße', '…'], { pinned: true })]
  // Places 2 to 199 add 198 chats to the first two, which makes the 200 that importChats waits
  // for. One of their messages looks like a formula.
  for (let place = 2; place < 200; place += 1) chats.push(savedChat(`c${place}`, [`Plan ${place}?`, '=1+1', '谢谢']))
  await page.goto('/')
  await openGeneral(page)
  const first = { chats: Object.fromEntries(chats.map((chat) => [chat.id, chat])) }
  await importChats(page, JSON.stringify(first))
  // A setting changed by hand, so the backup has more to bring over than chats.
  await page.getByLabel('Translation language').selectOption('sw')
  // Two files are taken: the chats alone, for the import after the reset, and the whole backup,
  // for the other device.
  const transfer = await fileFrom(page, 'exportRow')
  const backup = await fileFrom(page, 'exportSettings131Row')

  const other = await newDevice()
  await other.goto('/')
  await openGeneral(other)
  // Restoring loads the page again. The load is awaited alongside the click, so that it is not
  // missed and the next step does not touch the old page.
  await Promise.all([other.waitForEvent('load'), give(other, 'importSettings131Row', backup, 'Restore')])
  await openGeneral(other)
  // Exporting again on the other device and comparing the two files covers everything a backup
  // holds, not just what a screen shows.
  expect(contentOf(await fileFrom(other, 'exportSettings131Row'))).toEqual(contentOf(backup))

  await page.locator('#settings-general [data-setting="resetRow"]').click()
  await Promise.all([page.waitForEvent('load'), page.locator('#confirmOk132').click()])
  await openGeneral(page)
  await expect.poll(() => page.getByLabel('Translation language').inputValue()).toBe('')
  // After a reset the backup may have no chats key at all, hence the empty object.
  expect(Object.keys(JSON.parse(await fileFrom(page, 'exportSettings131Row')).chats ?? {})).not.toContain('a')
  await importChats(page, transfer)
  const taken = JSON.parse(await fileFrom(page, 'exportRow')).chats
  // Compares the messages of the chat with umlauts and the pin, as they were exported before the
  // reset.
  expect(taken.b.messages).toEqual(JSON.parse(transfer).chats.b.messages)
})
