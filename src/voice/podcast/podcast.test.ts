/*
 * Checks the podcast rules that need no relay: what a script may hold, what a series remembers,
 * how a feed is written, how clips are joined, how long texts are cut, how a written answer is
 * read and how a description picks a voice. The cases hand plain values to the functions and
 * compare what comes back. Several cases call functions in a fixed order on one series or episode,
 * since each call changes the object that the next one looks at.
 */
import { expect, test } from 'vitest'
import { wavFile } from '#rules/media/wav'
import { concatWav117, splitEpisodeChunks117 } from '#voice/podcast/audio'
import {
  castRecord117,
  checkScript117,
  episodeCreate117,
  hostVoiceAllowed117,
  seriesCreate117,
  topicRecord117,
  topicsCheck117,
} from '#voice/podcast/catalogue'
import { buildRss117, publishCheck117, publishRecord117, unpublish117 } from '#voice/podcast/feed'
import { readScript } from '#voice/podcast/write-episode'
import { matchVoiceByDescription117 } from '#voice/speech/describe'
import { VOICE_LIBRARY76 } from '#voice/voices'

test.each([
  ['a'.repeat(30_000), ''],
  ['a'.repeat(30_001), '30001 characters — the limit is 30000.'],
  [' ', 'is empty'],
  ['See HTTPS://a.example <b>', 'contains a link'],
  ['```a``` <b>', 'code block'],
  ['a < b, 1 <2 and http://', ''],
  ['a<br>b', 'raw HTML'],
])('the script %.20s is checked', (script, error) => {
  const verdict = checkScript117(script)
  expect(verdict.ok).toBe(!error)
  // Each string contains the empty one, so for a script that passes this asks only that `error` is
  // a string.
  expect(verdict.error).toContain(error)
})

test('a series knows its topics and who has hosted it', () => {
  const series = seriesCreate117({ series: [] })
  topicRecord117(series, 'Growing tomatoes indoors')
  // Two shared words make a topic too close, whatever their order; the next line shares only
  // "Growing" and counts as fresh. `toBe` asks for the stored record itself, not a copy.
  expect(topicsCheck117(series, 'tomatoes growing fast').tooCloseTo).toBe(series.topics[0])
  expect(topicsCheck117(series, 'Growing apples, pears and plums')).toEqual({ fresh: true, tooCloseTo: null })
  expect(topicsCheck117(series, 'a b').error).toBe('Give the episode a topic first.')
  // The second call for the same voice returns the same record and changes its role, so the cast
  // still has one entry.
  expect(castRecord117(series, 'ara')).toBe(castRecord117(series, 'ara', 'guest'))
  expect(series.cast).toMatchObject([{ voice_id: 'ara', role: 'guest' }])
  expect(['', 'saved_1', 'custom-1', 'Ara'].map((id) => hostVoiceAllowed117(id).ok)).toEqual([
    false,
    false,
    false,
    true,
  ])
})

test('the feed names what is published, and nothing else', () => {
  // XML 1.0 does not allow the vertical tab even when escaped, so it has to be gone from the title
  // for the feed to be parsed.
  const series = seriesCreate117({ series: [] }, 'Tea & \u{B}"cake"')
  const episode = episodeCreate117(series, 'One <1>', 'Hello.')
  episodeCreate117(series, 'Two', 'Hello.')
  // 27,000,000 / 1,048,576 is about 25.7, told as 26 MB. The size on the next line is exactly 25 ×
  // 1,048,576 and still passes.
  expect(publishCheck117(episode, 27_000_000).error).toContain('the audio is 26 MB')
  expect(publishCheck117(episode, 26_214_400).ok).toBe(true)
  publishRecord117(episode, series)
  Object.assign(episode, { publishedAt: 0, createdAt: 0, audioBytes: 5 })
  const feed = new DOMParser().parseFromString(buildRss117(series, 'https://a.example/relay/'), 'text/xml')
  const texts = (name: string) => Array.from(feed.querySelectorAll(name), ({ textContent }) => textContent)
  expect(texts('title')).toEqual(['Tea & "cake"', 'One <1>'])
  expect(texts('pubDate')).toEqual(['Thu, 01 Jan 1970 00:00:00 GMT'])
  expect(feed.querySelector('enclosure')?.getAttribute('url')).toBe(
    `https://a.example/relay/api/podcast/audio/${episode.episode_id}`,
  )
  // The calls run from left to right on one episode: the first `unpublish117` changes it, so the
  // second is refused.
  expect([publishCheck117(episode).ok, unpublish117(episode).ok, unpublish117(episode).ok]).toEqual([
    false,
    true,
    false,
  ])
  expect(buildRss117(series, '')).not.toContain('<item>')
})

/**
 * Silence with `bytes` bytes of samples, two for each sample, not counting the header.
 */
function clip(bytes: number, rate = 24_000): ArrayBuffer {
  return wavFile(new Int16Array(bytes / 2), rate).buffer
}

test('clips of the same form become one', () => {
  const joined = concatWav117([clip(48_000), null, clip(0), clip(96_000)])
  if (!joined.ok) throw new Error(joined.error)
  const view = new DataView(joined.buffer)
  // 48,000 + 0 + 96,000 gives 144,000 bytes of samples. The header adds 44, and the size at offset
  // 4 leaves out the first 8 bytes: 144,036. The missing and the empty clip add nothing.
  expect([joined.bytes, view.getUint32(4, true), view.getUint32(40, true)]).toEqual([144_044, 144_036, 144_000])
  const errors = [[clip(0)], [new ArrayBuffer(50)], [clip(2), clip(2, 16_000)], [clip(2), new ArrayBuffer(50)]]
  expect(errors.map((clips) => concatWav117(clips)).map((answer) => !answer.ok && answer.error.slice(0, 24))).toEqual([
    'No audio came back, so t',
    'The audio came back in a',
    'The audio chunks came ba',
    'The audio chunks came ba',
  ])
})

// No chunk is longer than 3,900 characters. In the third row the line break wins over the earlier
// full stop: 300 + 2 + 2,698 + 3 for the break and its spaces is 3,003. In the last row the space
// after the full stop is in neither chunk.
test.each([
  ['a'.repeat(3900), [3900]],
  ['a'.repeat(5000), [3900, 1100]],
  [`${'a'.repeat(300)}. ${'b'.repeat(2698)} \n ${'c'.repeat(2000)}`, [3003, 2000]],
  [`${'a'.repeat(3899)}. ${'b'.repeat(10)}`, [3900, 10]],
])('%.10s… is cut where one takes breath', (text, lengths) => {
  expect(splitEpisodeChunks117(text).map(({ length }) => length)).toEqual(lengths)
})

const words = 'Today we talk about bread, and why it rises. '.repeat(4).trim()

test.each([
  ['bare', `Why bread rises\n\n${words}`, 'Why bread rises'],
  [
    'fenced and marked',
    `\`\`\`text\n# **Why bread rises**\n\n[Music]\nHost: ${words}\n\`\`\`\nAnything else?`,
    'Why bread rises',
  ],
  ['named', `Title: "Why bread rises"\n\n**Host:** ${words}`, 'Why bread rises'],
  ['without a title', words, words.slice(0, 60)],
])('a script that comes %s is read', (_, written, title) => {
  // Without a title the first 60 characters serve as one, and the script still keeps them.
  expect(readScript(written)).toEqual({ title, script: words })
})

test('what is no script is none, and a short one in Chinese says enough', () => {
  expect(['', 'I cannot write podcasts.', '我不能写播客。'].map(readScript)).toEqual([null, null, null])
  const script = '大家好！很多人觉得绿茶很苦，其实是因为水太烫，泡得太久。两分钟就好，水温八十度。谢谢收听。'
  expect(readScript(`绿茶怎么泡\n\n${script}`)).toEqual({ title: '绿茶怎么泡', script })
})

// A named sex outweighs the quality: "strong" alone gives leo, "a strong lady" gives ara. "Woman"
// must not be taken for the "man" inside it, and inflected or compound German words count too.
test.each([
  ['warm', 'ara'],
  ['strong', 'leo'],
  ['warm and dramatic', 'ara'],
  ['someone who sounds lazy', 'gork'],
  ['calm and soothing but powerful', 'carina'],
  ['a voice', undefined],
  ['deep voice', 'leo'],
  ['a female voice', 'ara'],
  ["a woman's voice", 'ara'],
  ['a soft man’s voice', 'leo'],
  ['una voz de mujer tranquila', 'carina'],
  ['eine ruhige Frauenstimme', 'carina'],
  ['a strong lady', 'ara'],
  ['eine ruhige, sanfte Stimme', 'carina'],
  ['Nimm eine tiefere Stimme', 'leo'],
  ['una voz alegre', 'eve'],
])('who sounds %s is %s', (text, id) => {
  expect(matchVoiceByDescription117(text, VOICE_LIBRARY76)?.id).toBe(id)
})
