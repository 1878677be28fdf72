/*
 * Turns a written message into a voice note, listens to it before sending and again after a
 * reload, and checks that a link in the text is kept as text.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { answer } from './support/talk'

test('what is written is spoken into a file, which can be heard before it is sent and after a reload', async ({
  page,
  models,
}) => {
  models.reply('I have heard it.')
  await page.goto('/')
  const box = page.getByRole('textbox', { name: 'Message' })
  await box.fill('The boat leaves at nine. See https://boats.example')
  await page.getByRole('button', { name: 'Make a voice note' }).click()
  await page.getByRole('button', { name: /^Listen to voice-note-.*the-boat-leaves-at-nine/ }).click()
  const player = page.locator('#fileSheetBody audio')
  // The duration is NaN until the browser has read the file, and NaN fails the comparison, so the
  // poll goes on. The locator searches anew at each call and therefore works after the reload too.
  const length = () => player.evaluate((audio: HTMLAudioElement) => audio.duration)
  await expect.poll(length).toBeGreaterThan(1)
  await page.keyboard.press('Escape')
  // Without the `m` flag, `$` is the very end, so nothing may follow the address.
  await expect.poll(() => box.inputValue()).toMatch(/\n\nLinks: https:\/\/boats\.example$/)
  await page.getByRole('button', { name: 'Send' }).click()
  await answer(page, 'I have heard it.')

  await page.reload()
  await page
    .locator('.message.user')
    .getByRole('button', { name: /^voice-note-/ })
    .click()
  await expect.poll(length).toBeGreaterThan(1)
})
