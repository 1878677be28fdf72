/*
 * Checks speech in both directions of one chat: an answer is read aloud sentence by sentence, and
 * typed words become an audio file. The test hooks the play method of media elements, because a
 * player that was never put into the document can't be found by a locator. The requests for speech
 * are collected next to it, so both the sound and the text behind it are checked.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask } from './support/talk'

const asked = 'Wie lange braucht die Suppe noch?'
const soup = 'Die Suppe ist **fast** fertig. Sie braucht noch zehn Minuten, also rühre sie bitte um.'

test('an answer is read aloud on a device without a voice, in its own language, and what is written is spoken into a file that can be heard', async ({
  page,
  models,
}) => {
  models.when(({ question }) => question.endsWith(asked), soup)
  await page.goto('/')
  await ask(page, asked)
  await answer(page, 'fertig')
  const said: string[] = []
  page.on('request', (request) => {
    if (request.url().endsWith('/tts')) said.push(request.postDataJSON().text)
  })
  // Has to be in place before Read aloud is pressed, since it catches the element at the moment it
  // starts to play. The real method is still called, so the time moves on.
  await page.evaluate(() => {
    const play = HTMLMediaElement.prototype.play
    HTMLMediaElement.prototype.play = function () {
      Object.assign(window, { player: this })
      return play.call(this)
    }
  })
  const place = () => page.evaluate(() => (window as unknown as { player: HTMLAudioElement }).player.currentTime)
  await page.locator('.message.assistant').hover()
  await page.getByRole('button', { name: 'Read aloud' }).click()
  const bar = page.locator('#ttsPlayerBar20')
  await expect.poll(place).toBeGreaterThan(0.5)
  await bar.getByRole('button', { name: 'Pause' }).click()
  const paused = await place()
  await bar.getByRole('button', { name: 'Resume' }).click()
  await expect.poll(place).toBeGreaterThan(paused)
  await bar.waitFor({ state: 'hidden' })
  // One request for each sentence, in their order, and without the asterisks around fast.
  expect(said).toEqual(['Die Suppe ist fast fertig.', 'Sie braucht noch zehn Minuten, also rühre sie bitte um.'])

  await page.locator('#chatsPanelNew175').click()
  models.reply('I have heard it.')
  const box = page.getByRole('textbox', { name: 'Message' })
  await box.fill('The boat leaves at nine. See https://boats.example')
  await page.getByRole('button', { name: 'Make a voice note' }).click()
  await page.getByRole('button', { name: /^Listen to voice-note-.*the-boat-leaves-at-nine/ }).click()
  const player = page.locator('#fileSheetBody audio')
  const length = () => player.evaluate((audio: HTMLAudioElement) => audio.duration)
  await expect.poll(length).toBeGreaterThan(1)
  await page.keyboard.press('Escape')
  // A link can't be heard well, so the address stays behind as text in the box and goes out with
  // the recording.
  await expect.poll(() => box.inputValue()).toMatch(/\n\nLinks: https:\/\/boats\.example$/)
  await page.getByRole('button', { name: 'Send' }).click()
  await answer(page, 'I have heard it.')

  await page.reload()
  await page
    .locator('.message.user')
    .getByRole('button', { name: /^voice-note-/ })
    .click()
  // After the reload the sound comes from what was kept, and a length above one second shows that
  // it still decodes.
  await expect.poll(length).toBeGreaterThan(1)
})
