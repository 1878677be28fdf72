import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask } from './support/talk'

const asked = 'Wie lange braucht die Suppe noch?'
const soup = 'Die Suppe ist **fast** fertig. Sie braucht noch zehn Minuten, also rühre sie bitte um.'

test('an answer is read aloud on a device without a voice, in its own language, and waits where one paused', async ({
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
  expect(said).toEqual(['Die Suppe ist fast fertig.', 'Sie braucht noch zehn Minuten, also rühre sie bitte um.'])
})
