/*
 * Pins down which messages lookUpAsks hands to a service, and which ones that mention the same
 * things it must not touch. Both tables go through told, which flattens the list of asks into a
 * string, so that an empty string means that nothing was asked. A last test tries openings that
 * the patterns could stumble over.
 */
import { expect, test } from 'vitest'
import { lookUpAsks } from '#rules/asks/look-up-asks'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * Joins the type and the values that are not empty, in the order in which the object holds them,
 * so lyrics read as title, then artist. "Songtext von Atemlos" has no artist and gives just
 * "lyrics: Atemlos".
 */
const told = (text: string) =>
  lookUpAsks(text)
    .map(({ type, ...rest }) => [type, ...Object.values(rest).filter(Boolean)].join(': '))
    .join(' | ')

test.each([
  ['Show me pictures of the Matterhorn', 'image_search: the Matterhorn'],
  ['Zeig mir bitte Bilder vom Matterhorn', 'image_search: Matterhorn'],
  ['Muéstrame fotos de Madrid', 'image_search: Madrid'],
  ['Photos of red pandas?', 'image_search: red pandas'],
  ['找一些熊猫的照片', 'image_search: 熊猫'],
  ['Find me a video about tying knots', 'youtube: tying knots'],
  ['Zeig mir ein Video über Knoten', 'youtube: Knoten'],
  ['Busca "Grey heron" en YouTube', 'youtube: Grey heron'],
  ['Bundesliga live scores', 'sports: Bundesliga live scores'],
  ['Tell me a joke!', 'joke'],
  ['Download https://youtu.be/abc as mp3', 'download: https://youtu.be/abc'],
  ['Wikipedia Grey heron', 'wiki: Grey heron'],
  ['Look up "Grey heron" on Wikipedia.', 'wiki: Grey heron'],
  ['What is the film The Lake about?', 'movie: The Lake'],
  ['When did the movie The Lake come out?', 'movie: The Lake'],
  ['Tell me about the movie Paris, Texas', 'movie: Paris, Texas'],
  ['Worum geht es in dem Film „Das Boot“?', 'movie: Das Boot'],
  ['Lyrics of Yellow Submarine by The Beatles', 'lyrics: Yellow Submarine: The Beatles'],
  ['Songtext von Atemlos', 'lyrics: Atemlos'],
  ['Is https://lakes.example up?', 'http_check: https://lakes.example'],
  ['Ist https://lakes.example gerade erreichbar?', 'http_check: https://lakes.example'],
  ['Is example.com down?', 'http_check: https://example.com'],
  ['Ist orf.at gerade erreichbar?', 'http_check: https://orf.at'],
  ['¿Está caído elpais.es?', 'http_check: https://elpais.es'],
  ['What does https://lakes.example/api/ice return?', 'fetch_json: https://lakes.example/api/ice'],
])('"%s" is %s', (text, expected) => {
  expect(told(text)).toBe(expected)
})

// Some of these get far before they fail. "Show me pictures of my trip" fits the picture pattern
// and is dropped for its "my"; "Is report.pdf up to date?" passes the tests for a check and its
// wording, so it rests on siteNamed finding no site there.
test.each([
  'Lyrics for my own song about rain',
  'Show me pictures of my trip',
  'Zeig mir die Bilder von unserer Reise',
  'I took some pictures of the Matterhorn yesterday',
  'Draw a picture of a red panda',
  'How do I get photos from my phone to the computer?',
  'We watched a movie yesterday',
  'Which movie should we watch tonight?',
  'I edit Wikipedia articles',
  'I started a YouTube channel',
  'Make a video about lakes',
  'Tell me a joke about lakes in German',
  'Download https://lakes.example/ice.pdf',
  'Is Wikipedia reliable?',
  'Write lyrics for a song about lakes',
  'What do the lyrics mean?',
  'Summarise https://lakes.example/frozen',
  'Open https://lakes.example',
  'Bring the book back up',
  'Is ann@example.com online?',
  'Is report.pdf up to date?',
  'Find the mistake in my text',
  'Suche ein Geschenk für meine Schwester',
])('"%s" is nothing of it', (text) => {
  expect(told(text)).toBe('')
})

test('takes no long time for any text', () => {
  // The pieces are beginnings that several patterns accept and then cannot finish. Beyond 160
  // characters lookUpAsks gives up before it tries a pattern.
  expectQuick(lookUpAsks, ['show me ', 'lyrics of a by ', 'pictures of ', 'https://a.b '])
})
