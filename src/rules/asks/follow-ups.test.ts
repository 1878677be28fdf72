import { expect, test } from 'vitest'
import { itemMeant, searchOn, sourceMeant, sourceOfItem } from '#rules/asks/follow-ups'
import type { LiveAsk } from '#rules/asks/live-asks'
import { expectQuick } from '../../../tests/support/hostile'

const final: LiveAsk = { type: 'web_search', q: 'Who won the Champions League final?' }

test.each<[string, LiveAsk, string]>([
  ['And the year before?', final, 'Who won the Champions League final: And the year before?'],
  ['Who scored in it?', final, 'Who won the Champions League final: Who scored in it?'],
  ['Und im Jahr davor?', final, 'Who won the Champions League final: Und im Jahr davor?'],
  ['Who scored the goals?', final, 'Who won the Champions League final: Who scored the goals?'],
  ['Wann ist das nächste Spiel?', final, 'Who won the Champions League final: Wann ist das nächste Spiel?'],
  ['谁得分最高？', final, 'Who won the Champions League final: 谁得分最高？'],
  ['Which should I buy?', { type: 'web_search', q: 'Compare A and B' }, 'Compare A and B: Which should I buy?'],
  ['前年呢？', final, 'Who won the Champions League final: 前年呢？'],
  ['Is that up or down this week?', { type: 'share', q: 'Tesla' }, 'Tesla share price: Is that up or down this week?'],
  ['Is that normal?', { type: 'weather', city: 'Graz' }, 'weather in Graz: Is that normal?'],
])('"%s" goes on', (text, before, query) => expect(searchOn(text, before)?.q).toBe(query))

test('what is asked next goes on from the first question, and not from all of them', () => {
  const next = searchOn('And the year before?', final)!
  expect(searchOn('And in Madrid?', next)?.q).toBe('Who won the Champions League final: And in Madrid?')
})

test.each([
  'Thanks!',
  'source?',
  'Why is that?',
  'What does that mean?',
  'Translate it into German',
  'Who won the World Cup in 2014?',
  'Is it raining in Vienna?',
  'Can you help me with this?',
  'I like it',
  'Wie schreibt man das?',
  '¿Qué opinas de eso?',
  '你觉得呢？',
  'Is it safe to eat raw eggs?',
  'Ist das richtig geschrieben?',
  'Can that be shorter?',
  'Geht das auch kürzer?',
  '苹果和梨哪个更甜？',
])('"%s" does not', (text) => expect(searchOn(text, final)).toBeNull())

test.each<[string, LiveAsk]>([
  ['Who won the match?', { type: 'weather', city: 'Linz' }],
  ['Who won the match yesterday?', final],
])('"%s" is a question of its own', (text, before) => expect(searchOn(text, before)).toBeNull())

test.each([
  ['Tell me more about the second', 2],
  ['more about the first one', 1],
  ['Read [3]', 3],
  ['Mehr zum ersten Artikel', 1],
  ['Erzähl mir mehr über die letzte Meldung', -1],
  ['Cuéntame más sobre la segunda noticia', 2],
  ['第二条呢？', 2],
  ['Tell me more about the second world war', null],
  ['Tell me more', null],
  ['Read the first chapter', null],
])('"%s" means source %s', (text, place) => expect(sourceMeant(text)).toBe(place))

test.each([
  ['And the second one?', 2],
  ['Was steht im zweiten?', 2],
  ['Open the last link', -1],
  ['¿Y el segundo?', 2],
  ['2', null],
  ['The second world war', null],
  ['First, I need milk', null],
])('"%s" means item %s of a list', (text, place) => expect(itemMeant(text)).toBe(place))

test('an item of an answer has the source that stands behind it, wherever the search has put that', () => {
  const answer = 'The news:\n1. Snow in Graz [3]\n2. The lakes are frozen [1], as in 2020 [2]\n3. More to come'
  expect([1, 2, 3, -1, 4].map((place) => sourceOfItem(answer, place))).toEqual([3, 1, null, null, null])
  expect(sourceOfItem('The lakes are frozen [1].', 1)).toBeNull()
})

test('takes no long time for any text', () => {
  expectQuick((text) => [searchOn(text, final), sourceMeant(text), itemMeant(text)], ['and ', 'it? ', 'more '])
})
