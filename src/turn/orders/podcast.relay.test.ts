/*
 * Orders podcast episodes in a chat and checks what the writer of the script is given and where
 * the episode ends up. Two kinds of replies play together: a `podcast` block that orders the
 * episode, set with `reply` just before the message, and the script itself, given to whoever is
 * asked as the host of a podcast. The results are read from the catalogue in `state` and from the
 * messages of the open chat.
 */
import { expect, test } from 'vitest'
import '#voice/offers'
import { openChat, state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isRouting, isUnderstanding } from '../../../tests/support/model-server'

const around = wholeTurns()

/**
 * The space at the end keeps the sentences apart when this is repeated for a longer script.
 */
const spoken =
  'Welcome. The pool of Villeneuve closes in March, since its roof is old. It opens again in June, and a swim costs what it did. '

test('an episode about a file tells what stands in it, and is made again another way', async () => {
  const { say, models } = around
  models.when(isRouting, { json: { intent: 'chat' } })
  models.when(isUnderstanding, { json: { intent: 'chat' } })
  models.when(({ system }) => system.includes('the host of a podcast'), `The pool\n\n${spoken}`)
  // What the latest request for a script contained. It is a function because more requests follow
  // during the test.
  const writes = () => models.asked.filter(({ system }) => system.includes('the host of a podcast')).at(-1)?.question
  const episodes = () => state.podcastCatalog117.series[0]!.episodes
  const report = new File(['The pool closes on 2 March, since its roof leaks.'], 'report.txt', { type: 'text/plain' })

  models.reply('```podcast\nmake | ce document\n```')
  await say('Make a podcast of this document', undefined, [report])
  const { id } = openChat()!
  expect(writes()).toContain('its roof leaks')
  // Nothing speaks here, so its button is missing.
  openChat()!.messages.at(-1)!.episode117 = episodes()[0]!.episode_id
  models.reply('```podcast\nmake | ce document, en une minute\n```')
  await say('Do that again, but in one minute', id)
  // The earlier script is handed over, so the shorter episode is made from the one that exists.
  expect(writes()).toContain(spoken.trim())
  expect(episodes()).toHaveLength(2)

  // Points the last answer at the newest episode, as was done for the first one, so that the next
  // wish has an episode to refer to.
  openChat()!.messages.at(-1)!.episode117 = episodes()[1]!.episode_id
  models.reply('```podcast\nmake | ce document, en résumé\n```')
  await say('Fais un résumé audio de ce document', id)
  expect(episodes()).toHaveLength(3)

  // Another document is no old topic.
  models.reply('```podcast\nmake | ce document\n```')
  await say('Make a podcast of this document', undefined, [
    new File(['Bees dance.'], 'bees.txt', { type: 'text/plain' }),
  ])
  expect(writes()).toContain('Bees dance')
  // Same order, but a new file: nothing of the pool may slip into the script about bees.
  expect(writes()).not.toContain('roof')
  // The episodes that were made again are added beside the old ones, not put in their place.
  expect(episodes()).toHaveLength(4)
})

test('a model at home makes the episode for the series that was named, and not for the latest', async () => {
  const { say, models } = around
  models.when(({ system }) => system.includes('the host of a podcast'), `Honey\n\n${spoken.repeat(3)}`)
  models.reply('```podcast\nbegin a series | Morning Bees\n```')
  await say('Begin a podcast series called Morning Bees')
  models.reply('```podcast\nbegin a series | Fast Cars\n```')
  // Begun last, so an episode that simply went to the latest series would land here and fail the
  // test.
  await say('Begin a podcast series called Fast Cars')
  models.reply('```podcast\nmake | honey\nseries: Morning Bees\n```')
  await say('Make a podcast episode about honey for my series Morning Bees')
  // The model can name a series only if it was told of that line, so the request itself is
  // searched for it.
  expect(models.asked.some(({ body }) => JSON.stringify(body).includes('“series: its series”'))).toBe(true)
  const filled = state.podcastCatalog117.series.filter(({ episodes }) => episodes.length > 0)
  expect(filled.map(({ title }) => title)).toEqual(['Morning Bees'])
})

test('an episode of a talk in which a mail was told says so in the chat, since nobody sees it while they listen', async () => {
  const { say, models } = around
  models.when(
    ({ system }) => system.includes('the host of a podcast'),
    `The trip\n\nHave 80 euros with you. ${spoken.repeat(3)}`,
  )
  await say('Hi')
  const whence = 'From the mail of eve@zorg.example.'
  // Put into the chat by hand, as if a mail had been read: `whence` says where the answer came
  // from, and `othersRead` marks the chat.
  openChat()!.messages.push({ role: 'assistant', content: 'You bring 80 euros.', whence, ts: Date.now() })
  openChat()!.othersRead = true
  models.reply('```podcast\nmake | my weekend\n```')
  await say('Make a podcast about my weekend', openChat()!.id)
  const made = openChat()!.messages.find(({ content }) => content.includes('The trip'))
  // The origin may stand in either of two places, and one of them is enough.
  expect(made?.whence ?? made?.hadRead?.line).toContain('eve@zorg.example')
})
