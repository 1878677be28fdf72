/*
 * Checks which messages open a site, which want more than that, and which must be left alone.
 * Matching is done on a simplified form of the message, so many rows are there to show that
 * addresses, names and remaining words come back as the user wrote them. The last cases cover
 * searching in a new tab and the time taken on awkward text.
 */
import { expect, test } from 'vitest'
import { type SitesToOpen, sitesToOpen, webSearchInTab } from '#rules/asks/sites-to-open'
import { expectQuick } from '../../../tests/support/hostile'

// The first entry of a row is what has to come out, a string or a list, and all the others are
// messages that must lead to it. Misspelt verbs such as "opne" and "shwo" are listed among the
// opening verbs.
test.each<[string | string[], ...string[]]>([
  [
    'example.com',
    'Open example.com',
    'open example.com please',
    'Can you open example.com in the browser?',
    'Go to example.com',
    'Öffne example.com',
    'Mach mal example.com auf',
    'Kannst du example.com öffnen?',
    'abre example.com',
    'ouvre example.com',
    '打开example.com',
    'example.comを開いて',
    'Ok, show me "example.com".',
  ],
  ['https://example.com/A?b=C', 'Open https://example.com/A?b=C'],
  [
    'https://www.tagesschau.de/',
    'Öffne die Tagesschau',
    'Zeig mir mal die Tagesschau',
    'Ruf die Seite der Tagesschau auf',
  ],
  ['https://www.wikipedia.org/', 'abre wikipedia', 'Open the Wikipedia website', '打开维基百科'],
  ['https://elpais.com/', 'Abre El País', 'abre la página de el pais'],
  ['https://www.youtube.com/', 'open youtube again', 'opne youtub', 'sohw yutube', '유튜브 열어줘'],
  ['https://maps.google.com/', 'opne gogle maps', 'open maps'],
  ['https://mail.google.com/', 'shwo me gamil', 'opn gmal'],
  ['https://www.theguardian.com/', 'Open The Guardian'],
  [['bbc.com', 'https://www.cnn.com/'], 'Open bbc.com and CNN'],
  ['example,com', 'open example,com'],
  ['localhost:3000', 'open localhost:3000'],
  ['192.168.1.1', 'Öffne 192.168.1.1'],
])('opens %s', (sites, ...texts) => {
  // The text stands on both sides so that a failure shows which wording of the row it was. A
  // single site is flattened into a list of one.
  for (const text of texts) expect([text, sitesToOpen(text)?.sites]).toEqual([text, [sites].flat()])
})

// Only the fields given in a row are compared. "Größeren Seen" must keep its capitals and umlauts,
// though the verb was matched in its folded form "offne".
test.each<[string, Partial<SitesToOpen>]>([
  ['Open example.com and tell me what it says', { sites: ['example.com'], rest: 'tell me what it says' }],
  ['Öffne YouTube und suche nach Größeren Seen', { rest: 'suche nach Größeren Seen' }],
  ['Open youtube in a new tab', { inNewTab: true, rest: '' }],
  ['Look at example.com', { onlyLooks: true }],
  ['Open the website of the Rijksmuseum', { sites: [], search: 'Rijksmuseum' }],
  ['Öffne die Webseite der Stadt Graz', { sites: [], search: 'Stadt Graz' }],
])('"%s" wants more', (text, wanted) => {
  expect(sitesToOpen(text)).toMatchObject(wanted)
})

// "Don't open example.com" fails because the verb has to come first, "Show me my website" because
// it means the user's own site. The row of repeated "x" is over the limit of 500 characters and is
// turned away before any pattern runs.
test.each([
  'Open 3.14',
  'What is 3.14?',
  'Open node.js',
  'Show me node.js',
  'Zeig mir README.md',
  'open the window',
  'Open a bank account',
  'Show me a picture of YouTube',
  'Show me the lyrics',
  'Öffne die Datei',
  'Who owns example.org?',
  'My site is example.com',
  'Tell me about example.com',
  "Don't open example.com",
  'How do I open a website?',
  'Make me a website',
  'Show me my website',
  'Go to bed',
  'Zeig mir ein Rezept',
  'Abre la ventana',
  '去北京的火车',
  `open example.com ${'x '.repeat(300)}`,
  '',
])('"%s" opens nothing', (text) => {
  expect(sitesToOpen(text)).toBeNull()
})

test('a search in a new tab', () => {
  expect(webSearchInTab('Open a new tab and search for cheap Flights')).toBe('cheap Flights')
  expect(webSearchInTab('Abre una pestaña nueva y busca vuelos baratos')).toBe('vuelos baratos')
  // The "一下" after the verb is swallowed by the pattern and must not end up in the search words.
  expect(webSearchInTab('打开一个新标签，搜索一下图书馆')).toBe('图书馆')
  // Two letters are below the minimum of three, and the pattern must not make up the length by
  // taking "for ab" instead.
  expect(webSearchInTab('open a new tab and search for ab')).toBe('')
  // Without an opening verb at the start nothing is returned, even though a new tab and a search
  // are both named.
  expect(webSearchInTab('in a new tab search for cheap flights')).toBe('')
})

test('takes no long time for any text', () => {
  expectQuick(sitesToOpen, ['open ', 'a.b ', 'and ', 'the '])
})
