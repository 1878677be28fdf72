/*
 * Sends a message while a script of the page is still held back, then lets the script come and
 * checks what became of the message. It must be there once, with its password masked on the page
 * and absent from what is saved and from what the model is asked. A second question then shows
 * that answers outlast a reload.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { ask, saved } from './support/talk'

test.override({ keepsCopy: true })

test('what is sent before the whole page has come is sent once, and without its password, and the answers are still there after a reload', async ({
  page,
  models,
}) => {
  let bring = () => {}
  // The promise runs this function at once, so bring can release the script before anything waits
  // for it.
  const held = new Promise<void>((goOn) => {
    bring = goOn
  })
  await page.route('**/sending-*.js', async (route) => {
    await held
    await route.continue()
  })
  await page.goto('/')
  await ask(page, 'My wifi password is Brook#519')
  // A second Enter while nothing can be sent yet must not make a second message.
  await page.keyboard.press('Enter')
  // Words typed after Enter still join the waiting message, as the masked text below shows.
  await page.keyboard.type(' and it is blue')
  expect(await page.locator('.message').count()).toBe(0)
  bring()
  await page.locator('.message.user', { hasText: 'My wifi password is •••••• and it is blue' }).waitFor()
  // Leaves out the placeholder that stands for an answer still being written.
  await page.locator('.message.assistant:not(#typing)').waitFor()
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('')
  await expect.poll(async () => (await saved(page)).filter((line) => line.startsWith('user'))).toHaveLength(1)
  expect(JSON.stringify([await saved(page), models.asked])).not.toContain('Brook')

  models.reply('Because air scatters **blue** light most.')
  await page.locator('#promptInput').fill('Why is the sky blue?')
  await page.keyboard.press('Enter')
  await page.locator('.message.user').getByText('Why is the sky blue?').waitFor()
  await page.locator('.message.assistant strong', { hasText: 'blue' }).waitFor()
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('')
  await page.reload()
  await page.locator('.message.assistant strong', { hasText: 'blue' }).waitFor()
  // Two questions with an answer each.
  await expect.poll(() => page.locator('.message').count()).toBe(4)
})
