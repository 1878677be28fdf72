/*
 * Checks the translation calls with both of their partners replaced: fetch, which stands for the
 * relay, and the model that reviews. Each test fills the queue of replies, runs a translation and
 * then looks at what was sent, what came back and which terms the shared state holds. The queue is
 * used up in order, so the number of requests decides which reply a later call meets.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { session, state } from '#core/state'
import { chatWithFallbacksFor } from '#models/ask'
import { translateLong74, translateText } from '#models/translate'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#models/ask', () => ({ chatWithFallbacksFor: vi.fn() }))
const model = vi.mocked(chatWithFallbacksFor)

/** What the relay was sent, and what it answers: a record, a status, or a failure of the way. */
let sent: { text: string; [more: string]: unknown }[]
/**
 * An empty queue is no failure: the stub then answers with the length of the text it got, such as
 * <5> for Hello.
 */
let replies: (object | number | Error)[]

beforeEach(() => {
  freshState()
  sent = []
  replies = []
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    // The request is noted before its reply is chosen, so one that fails is counted as well.
    sent.push(JSON.parse(body))
    const reply = replies.shift() ?? { translation: `<${sent.at(-1)?.text.length}>`, check: { ok: true, masked: 1 } }
    if (reply instanceof Error) throw reply
    return typeof reply === 'number' ? new Response('', { status: reply }) : Response.json(reply)
  })
  // The reset also drops replies that an earlier test queued but did not use. "No idea." holds no
  // review, so by default the first translation stands.
  model.mockReset().mockResolvedValue({ text: 'No idea.' })
})
afterEach(() => vi.unstubAllGlobals())

const lengths = () => sent.map(({ text }) => text.length)

test.each([
  ['x'.repeat(4001), 'bing', undefined, 'Translate at most 4000 characters at a time.'],
  ['Hi', 'deepseek', undefined, 'Paid translation needs a live DeepSeek session.'],
  ['Hi', 'deepseek', 's1', 'Paid translation is not live yet.'],
  ['Hi', 'other', undefined, 'Unknown translation provider: other. The providers are bing and google.'],
])('nothing is sent of %.10s… to %s', async (text, provider, sessionId, message) => {
  await expect(translateText(text, 'fr', provider, { sessionId })).rejects.toThrow(message)
  // A blank text gives '' without a request, and the empty list shows that the refused text above
  // was not sent either.
  expect([await translateText(' '), sent]).toEqual(['', []])
})

test('a request that took too long is made once more', async () => {
  const slow = Object.assign(new Error('signal timed out'), { name: 'TimeoutError' })
  // Seven replies for five calls: the first two calls use two each, since a timeout is tried
  // again. The call with its own signal, the network failure and the 503 use one each.
  replies = [slow, { translation: 'Salut' }, slow, slow, slow, new TypeError('Failed to fetch'), 503]
  expect(await translateText('x'.repeat(4000), 'fr')).toBe('Salut')
  await expect(translateText('Hi')).rejects.toThrow('timed out')
  await expect(translateText('Hi', 'fr', 'bing', { signal: new AbortController().signal })).rejects.toThrow('timed out')
  await expect(translateText('Hi')).rejects.toThrow('Failed to fetch')
  await expect(translateText('Hi')).rejects.toMatchObject({
    code: 'TRANSLATION_UNAVAILABLE',
    message: 'Translation is unavailable right now.',
  })
  expect(sent).toHaveLength(7)
})

// The words make 8999 characters with a blank at 3799, where the cut falls; that blank is dropped.
// In the last row the blank at 1000 lies below the shortest piece of 1800, so the cut is made at
// 3800 and leaves 701.
test.each([
  ['words', 'word '.repeat(1800).trim(), [3799, 3799, 1399]],
  ['no blank', 'x'.repeat(5000), [3800, 1200]],
  ['one early blank', `${'x'.repeat(1000)} ${'x'.repeat(3500)}`, [3800, 701]],
])('a long text with %s is cut where it hurts least', async (_, text, expected) => {
  const { text: translated, check } = await translateLong74(text, 'fr-CA', 'google', { from: 'latin', review: false })
  expect(lengths()).toEqual(expected)
  expect(translated).toBe(expected.map((length) => `<${length}>`).join('\n\n'))
  expect(check.masked).toBe(expected.length)
  expect(sent[0]).toMatchObject({ targetLanguage: 'fr', provider: 'google', purpose: 'translate' })
  // The value latin is not passed on as a language, and JSON leaves out the undefined field.
  expect(sent[0]).not.toHaveProperty('sourceLanguage')
})

const says = (text: string, ...terms: [string, string][]) => {
  const glossary = terms.map(([source, translated]) => ({ source, translated }))
  return { text: `Sure: ${JSON.stringify({ text, glossary })}` }
}
const lumen = { source: 'Lumen', translated: 'Lumière' }

test('a review corrects each piece, and its terms go along with the next and stay', async () => {
  state.translationGlossary76 = [lumen, { source: '', translated: '' }]
  // The term lumen differs from the known Lumen only in case, so its other translation is not
  // taken in.
  model.mockResolvedValueOnce(says('Un', ['Orbit', 'Orbite'], ['lumen', 'Lampe'])).mockResolvedValueOnce(says('Deux'))
  replies = [{ translation: 'Uno' }, { translation: 'Dos', check: { ok: false } }]
  const orbit = { source: 'Orbit', translated: 'Orbite' }
  // The count of entries is taken before the first piece, so it stays 1 although Orbit is learnt
  // on the way.
  expect(await translateLong74('x'.repeat(5000), 'fr', 'bing', { from: 'en', isOwn: true })).toEqual({
    text: 'Un\n\nDeux',
    glossary: [lumen, orbit],
    reviewed: true,
    check: { ok: false, entries: 1, masked: 0 },
  })
  expect(sent.map(({ glossary }) => glossary)).toEqual([[lumen], [lumen, orbit]])
  expect(model.mock.calls[0]?.[1]).toContain('Uno')
  expect(state.translationGlossary76).toEqual([lumen, { source: '', translated: '' }, orbit])
})

test('without a review the first translation stands; an empty one is none', async () => {
  expect(await translateLong74('Hello', 'fr')).toMatchObject({ text: '<5>', reviewed: false })
  replies = [{ translation: ' ' }]
  await expect(translateLong74('Hello', 'fr')).rejects.toThrow('Translation came back empty.')
  expect(await translateLong74(' ')).toMatchObject({ text: '', check: { ok: true } })
})

// Two terms are offered each time. With 19 held only one finds room, which puts the limit at 20.
test.each([
  ['a full glossary', 20, false, 20, true],
  ['a glossary with one place left', 19, false, 20, true],
  ['a temporary chat', 0, true, 0, true],
  ['beside a letter of others, a glossary', 0, false, 0, false],
])('%s takes in what fits', async (_, held, isTemporary, after, isOwn) => {
  session.isTemporary = isTemporary
  state.translationGlossary76 = Array.from({ length: held }, (_, n) => ({ source: `s${n}`, translated: 't' }))
  model.mockResolvedValue(says('Salut', ['One', 'Un'], ['Two', 'Deux']))
  await translateLong74('Hello', 'fr', 'bing', { isOwn })
  expect(state.translationGlossary76).toHaveLength(after)
})
