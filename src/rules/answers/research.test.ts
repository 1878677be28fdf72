/*
 * Covers the path of a web source: its page becomes plain text, a quote is looked up in it, a
 * model's finding is checked, and citations in the answer are compared with the known sources. The
 * functions are called directly with literal input, so nothing is fetched.
 */
import { expect, test } from 'vitest'
import { findingReplyForState, fixCitations, htmlToText, quoteSupport, validateFinding } from '#rules/answers/research'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * 259 characters, above the 200 below which `htmlToText` also weighs the whole page against the
 * chosen part.
 */
const prose = 'The harbour of Kisumu was rebuilt and opened again. '.repeat(5).trim()

// Spaces in the expected texts are exact: an unmarked tag becomes a space, and runs of them are
// squeezed only in the chosen part. That is why the teaser case keeps two. Its `<body>` left open
// makes the escaped-tag case fall back to the page.
test.each([
  [
    'the article, without menus, scripts and comments',
    `<html><head><TITLE>A <b>port</b> &amp; more</TITLE></head><body><nav>Menu</nav><p>Advert</p>
     <Article class="x"><script>if (a < b) run()</script><!-- <p>old</p> --><p>${prose}</p></Article><footer>Foot</footer>`,
    { title: 'A port & more', text: prose },
  ],
  [
    'headings and lists on lines of their own',
    `<main><h2 id="a">Ships</h2><ul><li>one</li><li><a href="/">two</a></li></ul><p>${prose}</p></main>`,
    { title: '', text: `## Ships\n \n- one\n- two ${prose}` },
  ],
  [
    'an escaped tag as text',
    `<body>&amp;lt;b&amp;gt;&nbsp;&quot;${prose}&quot;`,
    { title: '', text: `&lt;b&gt; "${prose}"` },
  ],
  [
    'the whole page where the chosen part is a teaser',
    `<article>Tom &amp; Jerry</article><div>${prose}</div>`,
    { title: '', text: `Tom & Jerry  ${prose}` },
  ],
  ['an element that only begins like a menu', `<navigator>${prose}</navigator>`, { title: '', text: prose }],
  ['nothing', null, { title: '', text: '' }],
])('a page gives %s', (_, html, text) => {
  expect(htmlToText(html as string)).toEqual(text)
})

const source = 'When the river rose, the old town’s people moved — slowly — to the hills above it for good.'

// Under eight words there is no "partial", so the seven-word quote is missing. Longer ones are
// tried in windows of six words, three apart, and need 0.6 of them: the cats and dogs reach 1 of
// 3, the ship 2 of 3.
test.each([
  ['“the old town\'s people MOVED - slowly"', 'exact'],
  ['the old people moved to the hills', 'missing'],
  ['the river rose the old town s cats and dogs ran far', 'missing'],
  ['river rose the old town s people moved slowly to a ship', 'partial'],
  ['…', 'no-quote'],
])('the quote %s is %s', (quote, verdict) => {
  expect(quoteSupport(quote, source)).toBe(verdict)
  // An empty phrase is answered before the source is looked at, so it stays `no-quote`.
  if (verdict !== 'no-quote') expect(quoteSupport(quote, '')).toBe('missing')
})

const refused = { ok: false, error: 'needs the claim and the http(s) source_url it came from' }

// "a b" and 697 more letters make the limit of 700. The scheme is matched in any case, but the
// address is returned as it came.
test.each([
  [{ claim: 'a', source_url: 'ftp://a.org' }, refused],
  [{ claim: ' ', source_url: 'https://a.org' }, refused],
  [null, refused],
  [
    { claim: ` a\n b${'c'.repeat(1000)}`, source_url: 'HTTPS://a.org', stance: 'x'.repeat(20) },
    {
      ok: true,
      claim: `a b${'c'.repeat(697)}`,
      quote: '',
      stance: 'x'.repeat(12),
      date: '',
      source_url: 'HTTPS://a.org',
    },
  ],
])('the finding %j', (finding, result) => {
  expect(validateFinding(finding)).toEqual(result)
})

test('a failed finding gets its reply, an unknown state the general one', () => {
  expect(findingReplyForState('unread')).toBe('The page could not be read, so this finding counts as unverified')
  // A plain object would find an inherited `constructor` here; the `Map` doesn't.
  expect(findingReplyForState('constructor')).toBe('This finding counts as unverified')
})

test('citations without a source are marked, code is left alone', () => {
  expect(fixCitations('see [1], [4] and `b[3]` ```a[0]```', [1, 2])).toBe('see [1], [?] and `b[3]` ```a[0]```')
  // Without a list no number is known, so each citation is marked.
  expect(fixCitations('[1]', null as never)).toBe('[?]')
})

test('hostile text takes no time', () => {
  // Unclosed tags are the costly case: `withoutFurniture` remembers a name whose end it didn't
  // find and doesn't search for it again.
  expectQuick(
    (text) => [htmlToText(text), quoteSupport(`${text.slice(0, 500)} end`, text), fixCitations(text, [])],
    ['<script>', '<script', '<nav><script>', '</nav', '<!--', '<article>', '<title', '<h1>', '&amp', '[1'],
  )
})
