import { expect, test } from 'vitest'
import { pageToRead } from '#rules/asks/page-asks'
import { expectQuick } from '../../../tests/support/hostile'

const url = 'https://lakes.example/frozen'

// With several addresses the first one is the answer. "Read … and write a tweet about it" passes
// although "write" is a word of work, because a message that begins with reading has its writing
// words blanked before that check.
test.each([
  url,
  `${url} `,
  `read ${url}`,
  `What does this article say? ${url}`,
  `${url} tl;dr`,
  `Summarise ${url} in three sentences`,
  `Is this true? ${url}`,
  `Who is quoted in ${url}?`,
  `Worum geht es hier? ${url}`,
  `Fass mir bitte ${url} zusammen`,
  `¿De qué trata este artículo? ${url}`,
  `Résume cette page : ${url}`,
  `Translate ${url} into German`,
  `Read ${url} and write a tweet about it`,
  `Lies ${url} und schreib mir einen Beitrag dazu`,
  `${url} https://a.example https://b.example https://c.example which is best?`,
  `总结一下 ${url}`,
  `この記事を要約して ${url}`,
  `О чём эта статья? ${url}`,
  `Compare ${url} and https://other.example/page, which article is newer?`,
])('"%s" asks what a page says', (text) => {
  expect(pageToRead(text)).toBe(url)
})

// A name without a path needs a verb such as "read" or "what does" in front, so "example.com"
// alone gives null while "orf.at/stories/123" passes.
test.each([
  ['orf.at/stories/123', 'https://orf.at/stories/123'],
  ['What does example.com/prices say?', 'https://example.com/prices'],
  ['Was steht auf orf.at?', 'https://orf.at'],
  ['¿Qué dice elpais.com/deportes sobre la Vuelta?', 'https://elpais.com/deportes'],
  ['summarize bbc.co.uk/news/world-1', 'https://bbc.co.uk/news/world-1'],
  ['What is booking.com?', null],
  ['What does Node.js do?', null],
  ['read and/or write', null],
  ['example.com', null],
  ['What does github.com/ann/lakes do?', null],
])('people leave out "https://": %s', (text, address) => {
  expect(pageToRead(text)).toBe(address)
})

// "Read … and send it to Ann" fails because "send" is not among the blanked writing words. The
// last entry has 400 signs beside its address, over the limit of 300.
test.each([
  'What does this article say?',
  'Who owns example.org?',
  `open ${url}`,
  `Öffne ${url}`,
  `打开 ${url}`,
  `Book a table at ${url}`,
  `Write a thank-you mail with the link ${url}`,
  `Is ${url} down?`,
  `Build me a page like ${url}`,
  `Read ${url} and send it to Ann`,
  `Remind me to read ${url} tonight`,
  `I can't log in at ${url}`,
  `Do you have a saved password for ${url}?`,
  `My site is ${url}.`,
  `${'word '.repeat(80)}${url}?`,
])('"%s" may want something else', (text) => {
  expect(pageToRead(text)).toBeNull()
})

test('takes no long time for any text', () => {
  expectQuick(pageToRead, ['https://a.b ', 'read '])
})
