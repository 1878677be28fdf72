/*
 * Checks on a phone that an app outlives the chat it was made in. Two apps are saved whose chat
 * does not exist: one is found by search and run, the other is listed, renamed and opened by
 * German sentences in the chat. The steps build on each other, since the last one uses the name
 * given just before.
 */
import { expect } from 'vitest'
import { phone, test } from './support/app'
import { savedChat, startWith } from './support/saved-state'
import { answer } from './support/talk'

/**
 * `chatId` points to a chat that is not among the saved ones. The words "… runs" stand in the
 * heading alone, so finding them in the frame shows that the app's page was drawn.
 */
const build = (id: string, name: string) => ({
  ...{ id, name, at: Date.now(), files: ['index.html'], zipName: `${id}.zip`, chatId: 'gone', pinned: false },
  ...{ fileBodies: { 'index.html': `<!doctype html><title>${name}</title><h1>${name} runs</h1>` } },
  ...{ binaryFiles116: null, workerUrl: null, nodeUrl: null, hostedId: null, nodeId: null, nodeBase75: null },
})
const saved = { jobShelf20: [build('tip', 'Tip calculator'), build('quiz', 'Capital quiz')] } as never

test('an app whose chat is long gone is found on a phone, runs again, and gets another name by talking', async ({
  newDevice,
}) => {
  const page = await newDevice(phone)
  await startWith(page, [savedChat('a', ['Hi', 'Hello'])], saved)
  await page.goto('/')
  await page.locator('[data-phone-nav175="library"]').click()
  await page.getByRole('searchbox').last().fill('tip')
  const found = page.locator('.library-entry')
  // "tip" is in "Tip calculator" but not in "Capital quiz", so one entry has to be left.
  await expect.poll(() => found.count()).toBe(1)
  await found.locator('.library-open').click()
  await page.frameLocator('iframe').getByText('Tip calculator runs').waitFor()

  await page.goto('/')
  const say = async (words: string) => {
    await page.locator('#promptInput').fill(words)
    // Two quick taps count as one, and nobody types as fast as this.
    await page.locator('#sendBtn').press('Enter')
  }
  await say('Zeig mir meine Apps')
  await answer(page, 'Capital quiz')
  await say('benenne Capital quiz in Hauptstädte um')
  await answer(page, '„Capital quiz“ heißt jetzt „Hauptstädte“.')
  await say('öffne Hauptstädte')
  await answer(page, '„Hauptstädte“ ist wieder da')
})
