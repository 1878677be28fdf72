/*
 * Holds a voice call with scripted transcription and replies, then makes a podcast of the talk and
 * reads its published feed as a player would. The call goes from a refused microphone through a
 * first answer that is interrupted to a second one that is spoken to its end. The podcast's script
 * is answered only if the request contains the talk, so the later steps depend on the call's
 * messages having reached the chat. Feed and sound are fetched by the test process, without the
 * browser's session.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { speaker, speech } from './support/speech'
import { answer, ask, asksFor } from './support/talk'

test.override({
  settings: async ({ models }, use) =>
    use({ MODEL_URL: models.url, TRANSCRIBE_URL: models.url, SPEECH_URL: models.url }),
})

const more = 'It lies on a river, and many people live there. '

test('one presses once and talks, after a blocked microphone was allowed: the answer is heard, whoever speaks over it is heard too, and a podcast comes out of the talk, with a feed for players', async ({
  page,
  models,
}) => {
  const ofFrance = await speech(['What is the capital of France?'])
  // Whoever speaks at once goes on with the question, and doesn't speak over its answer.
  const ofSpain = await speech([1, 'And what is the capital of Spain?'])
  models.hears = () => 'What is the capital of France?'
  // Twelve repeats add 120 words, so the answer is still being spoken when the second question
  // comes.
  models.when(asksFor('of France?'), `Paris is the capital of France. ${more.repeat(12)}`)
  models.when(asksFor('of Spain?'), `It is Madrid. ${more}`)
  await page.goto('/')
  await page.evaluate(() => {
    // This is the error browsers give when the use of the microphone is denied.
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotAllowedError'))
  })
  await page.getByRole('button', { name: 'Call' }).click()
  const call = page.getByRole('dialog', { name: 'Voice call' })
  await call.getByText('The microphone is blocked').waitFor()
  await expect.poll(() => call.locator('.call-next button').allInnerTexts()).toEqual(['Try again'])
  // Nothing else stands between the refused microphone and the one that works, so it has to come
  // before "Try again".
  const say = await speaker(page)
  await call.getByRole('button', { name: 'Try again' }).click()
  await call.getByText('Listening…').waitFor()
  await say(ofFrance)
  await call.getByText('Speaking…').waitFor()
  // The first answer is already being spoken, so the first question has been transcribed and the
  // text for the next one can be set.
  models.hears = () => 'And what is the capital of Spain?'
  await say(ofSpain)
  await call.getByText('It is Madrid.').waitFor()
  await call.getByText('Speaking…').waitFor()
  // Back to listening without anybody speaking: the second answer came to its end by itself.
  await call.getByText('Listening…').waitFor()

  await call.getByRole('button', { name: 'End call' }).click()
  await answer(page, 'It is Madrid.')
  const questions = await page.locator('.message.user .text').allTextContents()
  // The exact list shows that the interruption neither lost a question, nor joined the two, nor
  // sent one twice.
  expect(questions).toEqual(['What is the capital of France?', 'And what is the capital of Spain?'])

  const said = 'Today we talk about capitals, and why they lie on rivers. '.repeat(4)
  models.when(asksFor('Make a podcast of this'), '```podcast\nmake |\n```')
  models.when(asksFor('Publish the podcast'), '```podcast\npublish |\n```')
  models.when(
    ({ question, system }) => system.includes('podcast') && question.includes('It is Madrid.'),
    `Two capitals\n\n${said}`,
  )
  await ask(page, 'Make a podcast of this')
  await page.getByRole('button', { name: 'Listen' }).click()
  const player = page.locator('.message audio').last()
  // A player can be there without playing; a time above 0 shows that the sound has begun.
  await expect.poll(() => player.evaluate((audio: HTMLAudioElement) => audio.currentTime)).toBeGreaterThan(0)
  await ask(page, 'Publish the podcast')
  await answer(page, 'Published')
  const link = await page.locator('.message.assistant a', { hasText: '/api/podcast/feed/' }).getAttribute('href')
  const feed = await (await fetch(link!)).text()
  expect(feed).toContain('<item><title>Two capitals</title>')
  const [, address = '', length = ''] = /<enclosure url="([^"]+)" length="(\d+)"/.exec(feed) ?? []
  // Both ends of a range are included, so 0-3 asks for four bytes, the "RIFF" a WAV file begins
  // with. The total in Content-Range has to agree with the length the feed gives.
  const start = await fetch(address, { headers: { Range: 'bytes=0-3' } })
  expect([start.status, await start.text(), start.headers.get('Content-Range')]).toEqual([
    206,
    'RIFF',
    `bytes 0-3/${length}`,
  ])
})
