/*
 * Takes a podcast from a conversation to a published feed. Fixed replies stand in for the model:
 * two of them carry a fenced `podcast` block with an order to make or publish, and a third
 * supplies the script. The test then plays the recording in the chat and fetches the feed and its
 * audio as a player would.
 */
import { expect } from 'vitest'
import { PATIENCE } from '#rules/wire/patience'
import { test } from './support/app'
import { answer, ask, asksFor } from './support/talk'

const said = 'Today we talk about bread, and why it rises. Yeast eats the sugar in it, and makes gas. '.repeat(3)

test('a podcast comes out of a talk, is heard in the chat, and players find it in a feed', async ({ page, models }) => {
  models.when(asksFor('Why does bread rise?'), 'Yeast makes gas, and the dough holds it.')
  models.when(asksFor('Make a podcast of this'), '```podcast\nmake |\n```')
  models.when(asksFor('Publish the podcast'), '```podcast\npublish |\n```')
  // Answers only a request that carries the earlier reply about yeast, so the script comes out
  // only if the talk was handed over. Its first line turns up as the title in the feed.
  models.when(
    ({ question, system }) => system.includes('podcast') && question.includes('Yeast makes gas'),
    `Why bread rises\n\n${said}`,
  )
  await page.goto('/')
  await ask(page, 'Why does bread rise?')
  await answer(page, 'Yeast makes gas')
  await ask(page, 'Make a podcast of this')
  // The voice that comes along may take this long.
  await page.getByRole('button', { name: 'Listen' }).click({ timeout: PATIENCE.page.recording })
  const player = page.locator('.message audio')
  // A position beyond zero shows that the sound is really playing, not merely that a player is
  // there.
  await expect.poll(() => player.evaluate((audio: HTMLAudioElement) => audio.currentTime)).toBeGreaterThan(0)

  await ask(page, 'Publish the podcast')
  await answer(page, 'Published')
  const link = await page.locator('.message.assistant a', { hasText: '/api/podcast/feed/' }).getAttribute('href')
  const feed = await (await fetch(link!)).text()
  expect(feed).toContain('<item><title>Why bread rises</title>')
  const [, address = '', length = ''] = /<enclosure url="([^"]+)" length="(\d+)"/.exec(feed) ?? []
  // Both ends of a range count, so 0-3 asks for four bytes, the `RIFF` that opens a WAV file. The
  // total in `Content-Range` must equal the length stated in the feed.
  const start = await fetch(address, { headers: { Range: 'bytes=0-3' } })
  expect([start.status, await start.text(), start.headers.get('Content-Range')]).toEqual([
    206,
    'RIFF',
    `bytes 0-3/${length}`,
  ])
})
