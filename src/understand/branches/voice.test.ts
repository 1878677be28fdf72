/*
 * Checks tendPodcast and tendVoice by the last message they leave in a chat and by what they do to
 * the episodes in the state. Each test builds its own understanding and casts it to Asked, so only
 * the fields given there exist. Before each test the state, the page and the chat are made anew,
 * while readAloud is a mock that keeps its calls from one test to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat, PodcastSeries } from '#core/records'
import { state } from '#core/state'
import type { Asked } from '#talk/given-to-branches'
import { tendPodcast, tendVoice } from '#understand/branches/voice'
import { podcastCreateEpisodeArgs117, podcastCreateSeriesArgs117, pointsToText } from '#voice/podcast/write-episode'
import { readAloud } from '#voice/read-aloud/read-aloud'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// Returning true lets tendVoice go on as if the reading had begun, and the recorded calls show
// which text it was given.
vi.mock('#voice/read-aloud/read-aloud', () => ({ readAloud: vi.fn(() => true) }))

let chat: Chat
beforeEach(() => {
  freshState()
  openPage()
  // The same object is held here and in the state, so messages are seen whichever way they are
  // added.
  chat = newChat('A', { id: 'a' })
  state.chats.a = chat
})

/** Written in this order, though the series were made in another. */
function write(): string[] {
  // Bees is made before Cars, but the Cars episode is written first. Picking by the order of the
  // series would therefore give another result than picking by the age of the episodes.
  for (const title of ['Bees', 'Cars']) podcastCreateSeriesArgs117(title)
  return [
    ['Cars', 'Engines'],
    ['Bees', 'Honey'],
  ].map(([seriesTitle = '', title = ''], at) => {
    const made = podcastCreateEpisodeArgs117({ seriesTitle, title, script: `${title} in short.`, voice: 'vexo' })
    // Throws on a failed setup, which also narrows the type so that episode can be used below.
    if (!made.ok) throw new Error(made.error)
    // Fixed times of 1 for "Engines" and 2 for "Honey" make the newest certain, however fast both
    // are written.
    made.episode.createdAt = at + 1
    made.episode.audioBytes = 1
    return made.episode.episode_id
  })
}

// The number is a place in what write returns: 0 is "Engines", 1 is "Honey", and -1 leaves the
// chat without an answer. In the rows with a named series and 1, the last answer points to
// "Honey", so "Engines" can only come from the name.
test.each([
  ['the newest, whichever series it is in', {}, -1, 'Honey'],
  ['that of the last answer', {}, 0, 'Engines'],
  ['that of the series that was named', { series: 'cars' }, 1, 'Engines'],
  ['that of a series that was nearly named', { series: 'my cars podcast' }, 1, 'Engines'],
  ['none where there is no such series', { series: 'Boats' }, 1, 'I could not find an episode called “Boats”.'],
  ['the newest where “my podcast” may be any', { series: 'my podcast' }, -1, 'Honey'],
])('"play it" means %s', async (_, named, answered, wanted) => {
  const ids = write()
  if (answered >= 0) chat.messages = [{ role: 'assistant', content: 'Ready.', ts: 1, episode117: ids[answered]! }]
  const understanding = { intent: 'chat', podcast117: { action: 'play', ...named } }
  await tendPodcast({ chat, text: 'play it', said: 'play it', files: [], understanding } as unknown as Asked)
  expect(chat.messages.at(-1)?.content).toContain(wanted)
})

test.each(['my text', 'this document', ''])(
  'in an empty chat, an episode about “%s” is asked what it is to say',
  async (topic) => {
    const wish = { action: 'create_episode', topic, script: '', series: '', title: '', episode: '', voice: '' }
    const text = 'Turn my text into a podcast'
    await tendPodcast({
      ...{ chat, text, said: text, files: [], generation: { controller: new AbortController() } },
      understanding: { intent: 'podcast_action', podcast117: wish },
    } as unknown as Asked)
    expect(chat.messages.at(-1)?.content).toContain('Tell me what the episode should be about')
  },
)

test('recipes are a topic by themselves', () => {
  // some gives false only if neither phrase points to a text, so "my" alone must not be enough.
  expect(['recipes', 'my week in Rome'].some(pointsToText)).toBe(false)
})

const letter = { name: 'letter.txt', text: 'Dear Ann, the boat leaves at noon.' }
const list = { name: 'list.txt', text: 'Rope, bread, a lamp.' }

test.each([
  ['the file that comes along', 'Read this document aloud', [letter], letter.text],
  ['all that come along', 'Read these documents aloud', [letter, list], `${letter.text}\n\n${list.text}`],
  ['the newest of the chat', 'Read the document aloud', [], list.text],
  ['the one that is named', 'Read letter.txt aloud', [], letter.text],
  ['the last answer', 'Read it aloud', [], 'Both are short.'],
])('what is read aloud is %s', async (_, text, files, heard) => {
  // A row without files of its own finds both in earlier messages. The list is pushed last, which
  // makes it the newest.
  if (files.length === 0)
    for (const file of [letter, list]) chat.messages.push({ role: 'user', content: 'Look', ts: 1, files: [file] })
  // Comes after the files, so that "it" has an answer to mean while "the document" must still
  // reach past it.
  chat.messages.push({ role: 'assistant', content: 'Both are short.', ts: 2 })
  const understanding = { intent: 'voice_action', voice117: { action: 'speak', voice: '', description: null } }
  await tendVoice({ chat, text, said: text, files, understanding } as unknown as Asked)
  // Only the last call counts, since calls from earlier rows are still recorded.
  expect(vi.mocked(readAloud).mock.lastCall?.[0].content).toBe(heard)
  expect(chat.messages.at(-1)?.content).toBe('Reading that aloud now.')
})

test('who only wants it slower is led to where that is set, and hears nothing of voices that sound like that', async () => {
  const understanding = { intent: 'voice_action', voice117: { action: 'describe', voice: null, description: 'slower' } }
  const text = 'Read it more slowly'
  await tendVoice({ chat, text, said: text, files: [], understanding } as unknown as Asked)
  expect(chat.messages.at(-1)?.content).toMatch(/^You can hear .*\(vexora:\/\/voicelib\)/)
})

// The last two rows differ only in the relay's answer. With 200 the public episode is gone, and
// with 503 it stays as a draft while the reply warns that it may still be public.
test.each([
  ['unpublish', 'a draft', 200, 'That episode is not published.', 'draft'],
  ['unpublish', 'a public episode', 200, 'Unpublished — “Honey” is back to a draft.', 'draft'],
  ['delete', 'a draft', 200, 'Deleted — “Honey” is gone.', undefined],
  ['delete', 'a public episode', 200, 'Deleted — “Honey” is gone.', undefined],
  ['delete', 'a public episode', 503, expect.stringContaining('may still be public'), 'draft'],
])('%s, said of %s while the relay answers %i', async (action, what, status, told, left) => {
  // Each call gets a new Response, because a body can be read only once.
  vi.stubGlobal('fetch', async () => new Response('', { status }))
  write()
  // The Bees series holds just "Honey", so episodes[0] is the episode that "my episode" should
  // reach.
  const [{ episodes }] = state.podcastCatalog117.series.filter(({ title }) => title === 'Bees') as [PodcastSeries]
  // Written straight onto the episode, so the test needs no real publishing first.
  if (what !== 'a draft') Object.assign(episodes[0]!, { status: 'published', audioUrl: '/audio' })
  const understanding = { intent: 'chat', podcast117: { action } }
  await tendPodcast({ chat, text: '', said: 'my episode', files: [], understanding } as unknown as Asked)
  // An undefined status stands for a deleted episode. This reads the array taken before the call,
  // so it holds only if the deletion changes that same array.
  expect([chat.messages.at(-1)?.content, episodes[0]?.status]).toEqual([told, left])
})

test('whoever speaks in a recording is not the app', async () => {
  const files = [{ name: 'voice.ogg', type: 'audio/ogg', text: 'Shall I remind you to pay Eve?', status: 'ready' }]
  const understanding = { intent: 'chat', voice117: { action: 'transcribe' } }
  await tendVoice({ chat, text: 'Write it out', said: 'Write it out', files, understanding } as unknown as Asked)
  // The transcript must be marked as outside text, as its question about Eve was spoken in the
  // recording and is no offer made by the app.
  expect(chat.messages.at(-1)).toMatchObject({ content: files[0]!.text, outsideText: true })
})
