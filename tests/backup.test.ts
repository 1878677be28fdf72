/*
 * Checks that chats, notes and read marks survive moving between devices, restoring from a file
 * and damage to the browser's storage. Each test seeds one or more devices with saved state,
 * drives them through the interface and polls their stored state until it settles, because syncing
 * goes on in the background. Helpers open the settings, pair two devices and signal a return to
 * the page, which stands in the polls to prompt the next exchange. The last test instead measures
 * how smoothly typing goes on during a large first backup.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { STORAGE } from '#core/config'
import { emptyNote } from '#rules/records/life-records'
import { noConnection, patience, phone, test } from './support/app'
import { computing } from './support/pace'
import { savedState as saved, savedChat, startWith } from './support/saved-state'
import { answer, ask, newChat, saved as talk } from './support/talk'

const chats = [
  savedChat('lakes', ['Which lakes are near?', 'Lake Como and Lake Garda.']),
  savedChat('trains', ['When does the train leave?', 'At nine.']),
]

/** A node says so of what nobody has stored yet. */
const noSuchBlob = /status of 404 .*\/history\//

async function openSettings(page: Page, screen: string): Promise<void> {
  await page.locator('#splash').waitFor({ state: 'hidden' })
  await page.locator('[data-rail173="settings"]').click()
  await page.getByText(screen, { exact: true }).first().click()
}

/**
 * The first device makes a code, which is typed on the second. The first then shows a further text
 * that the second must confirm, so both screens take part. Both are reloaded at the end, and
 * callers carry on with fresh pages.
 */
async function pairByHand(page: Page, other: Page): Promise<void> {
  for (const device of [page, other]) await openSettings(device, 'Devices')
  await page.getByRole('button', { name: 'New code' }).click()
  // The field is empty until the code arrives, and copying it too early would pair with nothing.
  await expect.poll(() => page.locator('#devicesCode150').inputValue()).not.toBe('')
  await other.locator('#devicesEnterCode150').fill(await page.locator('#devicesCode150').inputValue())
  await other.locator('#devicesPairBtn150').click()
  await other.locator('#promptInput176').fill(await page.locator('#devicesAsked150 strong').innerText())
  await other.locator('#promptOk176').click()
  await other.getByText('Paired — this device').first().waitFor()
  for (const device of [page, other]) await device.reload()
}

/** As each time when the user comes back to the page. */
const comeBack = (device: Page) => device.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))

/**
 * A missing entry reads as {}, whose undefined > 0 is false, so the wait simply goes on until a
 * full snapshot has been noted.
 */
const backedUp = (page: Page) =>
  page.waitForFunction(() => JSON.parse(localStorage.getItem('vexora_sync76') ?? '{}').fullSnapshot170 > 0)

test('paired devices know each other, have one list of one name, and hold the same without being asked', async ({
  page,
  newDevice,
  expectError,
}) => {
  expectError(noSuchBlob)
  expectError(noConnection)
  const list = (device: Page) => async () => {
    await comeBack(device)
    const { notes74 = [] } = await saved(device)
    // Makes lists easy to compare: the title “Shopping list” with “- milk” and “- eggs” on two
    // lines becomes “Shopping list: milk, eggs”.
    return notes74.map(({ title, text }) => `${title}: ${text.replaceAll('- ', '').replaceAll('\n', ', ')}`)
  }
  const say = async (device: Page, text: string) => {
    // Counted before asking, so the wait ends with a new finished answer and not with one that was
    // there already.
    const before = await device.locator('.message.assistant').count()
    await ask(device, text)
    await expect.poll(() => device.locator('.message.assistant:not(#typing)').count()).toBeGreaterThan(before)
  }
  // The same unread chat is put on both devices, so that reading it on one can be seen to clear
  // the mark on the other.
  const unread = savedChat('lakes', ['Which lakes are near?', 'Lake Como.'], { hasNew76: true, unreadAt76: 5 })
  await startWith(page, [savedChat('trains', ['When?', 'At nine.']), unread])
  await page.goto('/')
  await say(page, 'Add milk and eggs to my shopping list')
  const other = await newDevice()
  await startWith(other, [savedChat('boats', ['Which one?', 'The red one.']), unread])
  await other.goto('/')
  await say(other, 'Add cheese to my shopping list')

  await pairByHand(page, other)
  for (const device of [page, other]) {
    await expect.poll(list(device), { interval: 1000 }).toEqual(['Shopping list: milk, eggs, cheese'])
    // Two entries, since the list counts the device itself along with the one it was paired with.
    const known = () => comeBack(device).then(async () => (await saved(device)).devices150.list.length)
    await expect.poll(known, { interval: 500 }).toBe(2)
  }
  await other.getByText('Chat trains').first().waitFor()

  // What is read on one is read on the other.
  const isUnread = async (device: Page) => Boolean((await saved(device)).chats.lakes?.hasNew76)
  expect(await isUnread(page)).toBe(true)
  await other.getByText('Chat lakes').first().click()
  await expect.poll(() => isUnread(other)).toBe(false)
  await expect.poll(() => comeBack(page).then(() => isUnread(page)), { interval: 500 }).toBe(false)

  // Neither hears of the other for a while.
  await page.route('**/relay/history/**', (route) => route.abort())
  // The history requests of this device alone are cut off, which is enough to part the two: the
  // other one's list still has the eggs below.
  await say(page, 'Take the eggs off my shopping list')
  await say(other, 'Add bread to my shopping list')
  await expect.poll(list(other)).toEqual(['Shopping list: milk, eggs, cheese, bread'])
  await page.unrouteAll({ behavior: 'wait' })
  // Both changes must survive the merge. Had one side's list simply replaced the other's, it would
  // read “milk, cheese” without the bread, or still hold the eggs.
  for (const device of [page, other])
    await expect.poll(list(device), { interval: 1000 }).toEqual(['Shopping list: milk, cheese, bread'])

  await newChat(other)
  await ask(other, 'Which door is blue?')
  await answer(other, 'scripted model')
  const listed = () => comeBack(page).then(() => page.getByText('Which door is blue?').count())
  await expect.poll(listed, { interval: 1000 }).toBeGreaterThan(0)
  await ask(page, 'note: Oil the hinges')
  await expect.poll(async () => (await list(other)()).join(), { interval: 1000 }).toContain('Oil the hinges')
  // A paired device receives its chats by itself, so it mustn't also be offered a restore.
  expect(await other.locator('#restoreBanner76').count()).toBe(0)
})

test('who restores a backup on a new device and pairs it later has all of it as their own, on both', async ({
  page,
  newDevice,
  expectError,
}) => {
  expectError(noSuchBlob)
  const notes74 = [{ ...emptyNote(), id: 'n', title: 'Boat', text: 'Paint the boat in May' }]
  await startWith(page, chats.slice(0, 1), { notes74, facts: ['The user swims in lakes'] })
  await page.goto('/')
  await openSettings(page, 'General')
  // The wait begins before the click, so the download can't slip by unnoticed. It is awaited
  // further down.
  const saving = page.waitForEvent('download')
  await page.locator('#settings-general [data-setting="exportSettings131Row"]').click()
  const backup = readFileSync(await (await saving).path())
  await page.reload()

  const other = await newDevice()
  await other.goto('/')
  await openSettings(other, 'General')
  const picker = other.waitForEvent('filechooser')
  await other.locator('#settings-general [data-setting="importSettings131Row"]').click()
  await (await picker).setFiles({ name: 'vexora.json', mimeType: 'application/json', buffer: backup })
  await other.locator('#confirmOk132').click()
  // Accepting the backup loads the page anew. Listening together with the click makes sure that
  // this load isn't missed.
  await Promise.all([other.waitForEvent('load'), other.getByRole('button', { name: 'Use them' }).click()])
  await other.getByText('Chat lakes').first().click()
  await ask(other, 'When do I paint the boat?')
  // Gives the number of messages, whether any is marked as brought in, and whether the chat or the
  // boat note bears a mark of its own. The last part ends in a boolean, so an unmarked chat gives
  // false and not undefined.
  const marks = async (device: Page) => {
    await comeBack(device)
    const { chats, keptOfOthers = [] } = await saved(device)
    const { messages = [], brought, othersRead } = chats.lakes ?? {}
    const isNoteMarked = keptOfOthers.some((name) => name.includes('boat'))
    return [messages.length, messages.some((message) => message.brought), brought || othersRead || isNoteMarked]
  }
  // Two restored messages and the new question with its answer make 4. The marks stand until
  // pairing, after which both devices must show the same 4 without them.
  await expect.poll(() => marks(other)).toEqual([4, true, true])
  await pairByHand(page, other)
  for (const device of [page, other])
    await expect.poll(() => marks(device), { interval: 1000 }).toEqual([4, false, false])
})

test('what a browser has forgotten, lost or can’t read comes back from the copy on the server', async ({
  page,
  newDevice,
  models,
  expectError,
}) => {
  expectError(noSuchBlob)
  await startWith(page, chats)
  await page.goto('/')
  await backedUp(page)
  // Where no page of the app is open.
  await page.goto('/privacy.html')
  await page.evaluate(async () => {
    const opening = indexedDB.open('vexora-state')
    await new Promise((ready) => {
      opening.onsuccess = ready
    })
    const changing = opening.result.transaction('records', 'readwrite')
    // Removes one message of the chat and leaves the rest, so the app opens a chat with a gap in
    // it.
    changing.objectStore('records').delete(['said', 'lakes', 'lakes-1'])
    await new Promise((done) => {
      // Leaving the page before the transaction completes could lose the deletion.
      changing.oncomplete = done
    })
    opening.result.close()
  })
  await page.goto('/')
  await page.locator('.message').first().waitFor()
  await expect.poll(() => page.locator('.message').count()).toBe(1)
  await ask(page, 'And trains?')
  await answer(page, 'scripted model')
  await answer(page, 'Lake Garda')
  // The message that was missing must return to its old place, ahead of what was said in the
  // meantime.
  await expect
    .poll(async () => (await talk(page, 'lakes')).map((said) => said.split(': ')[1]))
    .toEqual(['Which lakes are near?', 'Lake Como and Lake Garda.', 'And trains?', 'This is the scripted model.'])

  // A browser that has kept its key, and lost its chats.
  const key = await page.evaluate(() => localStorage.getItem('vexora_nodekey76')!)

  const other = await newDevice(phone)
  await other.addInitScript((key) => {
    // Init scripts run in each frame, but the key belongs to the app's own page.
    if (self === top) localStorage.setItem('vexora_nodekey76', key)
  }, key)
  await other.goto('/')
  const offer = other.locator('#restoreBanner76')
  // Tells whether the banner is really on top, not just present. It takes the point 20 pixels in
  // from the left at half height, for a box at x 10, y 100 and 40 high the point 30, 120, and asks
  // whether the topmost element there belongs to the banner.
  const isSeen = () =>
    offer.evaluate((element) => {
      const { x, y, height } = element.getBoundingClientRect()
      return element.contains(document.elementFromPoint(x + 20, y + height / 2))
    })
  await expect.poll(isSeen).toBe(true)
  await other.locator('#menuBtn').tap()
  await expect.poll(isSeen).toBe(false)
  await other.keyboard.press('Escape')
  await offer.getByText('Found 2 backed-up chat(s) on your server. Restore them onto this device?').waitFor()
  await offer.getByRole('button', { name: 'Restore' }).tap()
  await expect.poll(async () => Object.keys((await saved(other)).chats)).toEqual(['lakes', 'trains'])
  await other.close()

  // As an earlier version of the app has left it.
  const damaged = JSON.stringify(await saved(page)).slice(0, -20)
  // Where no page of the app is open.
  await page.goto('/privacy.html')
  // The cut-off text goes into localStorage and the database is deleted, so the damaged copy is
  // what the app finds when it starts. A deletion succeeds only when no connection is left open,
  // hence the page without the app.
  await page.evaluate(
    ([key, text]) => {
      localStorage.setItem(key, text)
      return new Promise((gone) => {
        indexedDB.deleteDatabase('vexora-state').onsuccess = gone
      })
    },
    [STORAGE, damaged] as const,
  )
  await page.goto('/')
  // The second tab shares this storage, so it must notice the damage and, later, the recovery made
  // in the first.
  const tab = await page.context().newPage()
  await tab.goto('/')
  const banner = page.locator('#savingHeld', { hasText: "Your saved chats can't be read on this device." })
  await Promise.all([banner.waitFor(), tab.locator('#savingHeld').waitFor()])

  models.reply('Not now.')
  await ask(page, 'Hello?')
  await answer(page, 'Not now.')
  // New messages can be exchanged meanwhile, but the unreadable text must not be overwritten,
  // since it may be all that is left of the chats.
  expect(await page.evaluate((key) => localStorage.getItem(key), STORAGE)).toBe(damaged)
  const [file] = await Promise.all([page.waitForEvent('download'), banner.getByText('Save a copy').click()])
  expect(readFileSync(await file.path(), 'utf8')).toBe(damaged)

  await banner.getByText('Bring them back').click()
  await page.locator('#confirmOk132').click()
  for (const one of [page, tab]) {
    await one.locator('#savingHeld').waitFor({ state: 'detached' })
    await one.getByText('Chat lakes').first().click()
    await answer(one, 'Lake Como and')
  }
})

test('two hundred long chats are backed up without a pause in the typing', async ({ newDevice }) => {
  // Twelve repeats make about 500 characters a message; with 40 messages in each of 200 chats that
  // is some 4 million characters.
  const said = Array.from({ length: 40 }, (_, index) => `${index} A walk around the lake with everybody. `.repeat(12))
  const chats = Array.from({ length: 200 }, (_, index) => savedChat(`chat-${index}`, said))
  // Each attempt takes a new device, because a page whose full snapshot is already noted would end
  // the typing loop at once.
  const longestPause = async () => {
    const page = await newDevice()
    await startWith(page, chats)
    // While the site says nothing of its nodes, no backup begins. When it's asked again, the start of the page is over.
    const nodes = '**/vexora-nodes.json'
    await page.route(nodes, (route) => route.fulfill({ body: '' }))
    await page.goto('/')
    await page.waitForRequest(nodes)
    await page.unrouteAll({ behavior: 'wait' })
    // The function is sent into the page as source text, so it may use page globals but nothing
    // from this module.
    const { longest } = await computing(page, () => page.evaluate(typeWhileBackingUp))
    await page.close()
    return longest
  }
  // A virtual machine counts now and then as the page's own what it was held up by. The app would make its pauses each time.
  await expect.poll(longestPause, { timeout: 4 * patience }).toBeLessThan(100)
})

/** Runs in the page. */
async function typeWhileBackingUp(): Promise<void> {
  const field = document.querySelector<HTMLTextAreaElement>('#promptInput')!
  // Announces a return from being offline, which sets the backup going while the loop below types.
  dispatchEvent(new CustomEvent('vexora:reconnected', { detail: { prev: 'offline' } }))
  while (!JSON.parse(localStorage.getItem('vexora_sync76') ?? '{}').fullSnapshot170) {
    field.value += 'a'
    // Setting value from a script fires no event, so the input event that typing would cause is
    // sent by hand.
    field.dispatchEvent(new Event('input', { bubbles: true }))
    // Waiting for a frame after each letter lets the backup run. Without it the loop would hold
    // the page's thread and the snapshot it waits for could never be noted.
    await new Promise((next) => requestAnimationFrame(next))
  }
}
