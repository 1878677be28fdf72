/*
 * Puts sentences in several languages through `read` and checks which wishes it is sure of and
 * which it merely holds likely. The later tests take the podcast and aloud entries out of `wishes`
 * and call their functions directly, with values that a model could have filled in. Those
 * functions look up series in the shared `state`, so a test that needs a catalogue writes it there
 * first. The old one isn't put back, and a later test sees what an earlier one left.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { PodcastSeries } from '#core/records'
import { state } from '#core/state'
import { wishes } from '#voice/wishes'
import { read } from '#wishes/read'

/**
 * It ends in an answer, so “Read it to me” has something to read although no message holds a file.
 */
const chat = newChat('Soup', {
  messages: [
    { role: 'user', content: 'How long does it cook?', ts: 1 },
    { role: 'assistant', content: 'Ten minutes.', ts: 2 },
  ],
})

test.each([
  ['Read it to me', 'aloud'],
  ['read that out loud please', 'aloud'],
  ['Can you read it aloud?', 'aloud'],
  ['Lies es mir vor', 'aloud'],
  ['Kannst du mir das vorlesen?', 'aloud'],
  ['Léemelo en voz alta', 'aloud'],
  ['读给我听', 'aloud'],
  ['Read me a story about a fox', ''],
  ['Read the file and sum it up', ''],
  ['Lies mir meine Einkaufsliste vor', ''],
  ['What does reading aloud do for children?', ''],
  ['Translate it and read it aloud', ''],
])('%s', (text, wish) => {
  // An empty wish in a row expects an empty list, so that row also fails if some other wish is
  // sure.
  expect(read(text, chat).sure.map((order) => order.wish.name)).toEqual(wish ? [wish] : [])
})

test.each([
  ['Read this document aloud', true],
  ['Read me this document, please', true],
  ['Kannst du mir das Dokument vorlesen?', true],
  ['Lies mir das Dokument vor', true],
  ['Lee este documento en voz alta', true],
  ['Lis ce document à voix haute', true],
  ['Leggi il documento ad alta voce', true],
  ['Leia este documento em voz alta', true],
  ['把这个文件读给我听', true],
  ['Read it to me', true],
  ['Read this document and sum it up', false],
  ['What does this document say?', false],
  ['Read this document aloud and tell me what it costs', false],
])('“%s” with a file has it read aloud: %s', (text, isWished) => {
  const files = [{ name: 'letter.txt', type: 'text/plain' }]
  // No assistant has spoken here, so only the file can make the wish sure. “Read it to me” names
  // no file and still finds this one, as it hangs on the last message.
  const sent = newChat('Letter', { messages: [{ role: 'user', content: text, ts: 1, files }] })
  const { sure } = read(text, sent, ({ takesFiles }) => takesFiles === true)
  expect(sure.map(({ wish }) => wish.name)).toEqual(isWished ? ['aloud'] : [])
})

test.each([
  ['Make a podcast of this', 'podcast'],
  ['Mach aus unserem Gespräch einen Podcast', 'podcast'],
  ['把这个做成播客', 'podcast'],
  ['Make an audio summary of this document', 'podcast'],
  ['Fais un résumé audio de ce document', 'podcast'],
  ['I want a warmer voice', 'voice'],
  ['Ich hätte gern eine ruhigere Stimme', 'voice'],
])('a model is told what %s may want', (text, wish) => {
  expect(read(text, chat).likely.map(({ name }) => name)).toContain(wish)
})

test('a file that comes along may become a podcast', () => {
  const { likely } = read('Make a podcast of this report', chat, ({ takesFiles }) => takesFiles === true)
  expect(likely.map(({ name }) => name)).toContain('podcast')
})

test('“write this down” with a recording may want its words, and is no note', () => {
  const memo = { name: 'memo.m4a', type: 'audio/mp4' }
  const text = 'write this down word for word please'
  const sent = newChat('Memo', { messages: [{ role: 'user', content: text, ts: 1, files: [memo] }] })
  const { sure, likely } = read(text, sent, ({ takesFiles }) => takesFiles === true)
  // The empty first list is what rules out a note: no wish at all may be sure.
  expect([sure, likely.map(({ name }) => name)]).toEqual([[], expect.arrayContaining(['transcript'])])
})

test('a new series is looked for among no episodes, and one to be published is', () => {
  const podcast = wishes.find(({ name }) => name === 'podcast')!
  state.podcastCatalog117.series = [{ title: 'Bees', episodes: [{ title: 'Why bees dance' }] } as PodcastSeries]
  // “begin” and “make” map to actions that start with “create”, so `unmet` compares “Morning tea”
  // with an empty list. “publish” compares it with “Why bees dance”, which it doesn't fit.
  const isMissing = (way: string) => podcast.unmet!({ way, what: 'Morning tea' }, '') !== null
  expect(['begin', 'make', 'publish'].filter(isMissing)).toEqual(['publish'])
})

// Run in order, these still have the series “Bees” from the test before. In “The latest on bees”
// that name stands behind “on”, so `isLatest` doesn't cut it out and the words stay a title.
test.each([
  ['the newest episode', ''],
  ['the latest one', ''],
  ['die neueste Folge', ''],
  ['episode', ''],
  ['The latest on bees', 'The latest on bees'],
])('“Publish %s” looks for an episode called “%s”', (what, episode) => {
  const podcast = wishes.find(({ name }) => name === 'podcast')!
  expect(podcast.order!({ way: 'publish', what }, '')).toMatchObject({ podcast117: { episode } })
})

// “my bees podcast” yields the word “bees”, which fits one of the two titles. “my newest podcast”
// yields “newest”, which is no name, and “the podcast” has no word in between to yield.
test.each([
  ['Publish the newest episode of Morning Bees', 'the newest episode', 'Morning Bees'],
  ['Publish the latest Morning Bees episode', 'the latest Morning Bees episode', 'Morning Bees'],
  ['Publish the newest episode of my bees podcast', 'the newest episode', 'Morning Bees'],
  ['Stell die neueste Folge meines Cars-Podcasts online', 'die neueste Folge', 'Fast Cars'],
  ['Publica el último episodio de mi podcast de cars', 'el último', 'Fast Cars'],
  ['Publish my newest podcast', 'my newest podcast', ''],
  ['Publish the podcast', 'the podcast', ''],
])('“%s” is for the series that it speaks of', (text, what, series) => {
  const titles = ['Morning Bees', 'Fast Cars']
  state.podcastCatalog117.series = titles.map((title) => ({ title, episodes: [] }) as unknown as PodcastSeries)
  const podcast = wishes.find(({ name }) => name === 'podcast')!
  expect(podcast.order!({ way: 'publish', what }, text)).toMatchObject({ podcast117: { series, episode: '' } })
})

test('an episode about bees is made for the bees only where their series is meant', () => {
  state.podcastCatalog117.series = [{ title: 'Morning Bees', episodes: [] } as unknown as PodcastSeries]
  const podcast = wishes.find(({ name }) => name === 'podcast')!
  // The “a” of “a podcast about bees” is none of the words that `ownPodcast` wants before
  // “podcast”, so bees stay the topic.
  const seriesFor = (text: string) => podcast.order!({ way: 'make', what: 'bees' }, text).podcast117?.series
  expect(['Make a podcast about bees', 'Make an episode on wasps for my bees podcast'].map(seriesFor)).toEqual([
    '',
    'Morning Bees',
  ])
})

test.each([
  ['Unpublish my episode', 'unpublish', 'unpublish'],
  ['Nimm die Folge offline', 'remove', 'unpublish'],
  ['Take my episode off the web', 'delete', 'unpublish'],
  ['Delete my episode', 'remove', 'delete'],
  ['Lösch die Folge', 'delete', 'delete'],
  ['Render the episode', 'render its sound', 'render'],
])('“%s”, ordered as “%s”, is to %s the episode', (text, way, action) => {
  const podcast = wishes.find(({ name }) => name === 'podcast')!
  // `settles` cuts “render its sound” to “render”. “remove” means a deletion, until “offline” in
  // the text turns it into unpublishing.
  expect(podcast.order!(podcast.settles!({ way }), text)).toMatchObject({ podcast117: { action } })
})

test('a voice is one that the user has named, and not the text that a model wants read', () => {
  const { order } = wishes.find(({ name }) => name === 'aloud')!
  // Both sides are folded, so “nova” in the text confirms “Nova”, and the spelling of the model is
  // what comes back.
  const voiceFor = (voice: string, text: string) => order!({ voice }, text).voice117?.voice
  expect(voiceFor('The ferry leaves at nine.', 'send me that as a voice message')).toBe('')
  expect(voiceFor('Nova', 'read it aloud with nova')).toBe('Nova')
})
