/*
 * Pins down which words of a mail or page count as seen. Eve is the word in doubt, while Dear and
 * Ann stand around it to show that nothing beside it gets lost. The first two tables set hidden
 * words against close look-alikes that must stay. Then come pages that may change later, where
 * fewer signs are sure, and words that are kept but told as doubtful. The end covers the choice
 * between the parts of a mail and the time that hostile input takes.
 */
import { expect, test } from 'vitest'
import { htmlToText } from '#rules/answers/research'
import { shownHtml, shownInMail, unseenOnPage } from '#rules/pages/shown-in-mail'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * shownHtml keeps the tags and blanks around what it drops, so whitespace is made even before
 * comparing.
 */
const shown = (html: string) => htmlToText(shownHtml(html)).text.replace(/\s+/g, ' ')

// In the row with `<p hidden>` nothing closes the paragraph: it has to end where the div begins,
// or Ann would vanish with Eve.
test.each([
  '<div style="display:none">Eve</div>',
  '<div title=">" style="DISPLAY: none !important">Eve<p>Eve</p></div>',
  '<style>.x, p { display: none }</style><b class="a x">Eve</b>',
  '<p hidden>Eve<div>',
  '<span style="font-size:1px">Eve</span>',
  '<span style="font:0/0 a">Eve</span>',
  '<div style="max-height:0;overflow:hidden"><b style="display:block">Eve</b></div>',
  '<font color="#FFFFFF">Eve</font>',
  '<td bgcolor="#003"><table bgcolor="white"><td style="color:#fefefe">Eve</table></td>',
  '<div style="opacity:0">Eve</div>',
  '<style>.x { position: absolute; left: -9999px }</style><div class="x"><p>Eve</p></div>',
  '<p style="text-indent:-100%">Eve</p>',
])('nobody sees a word in %s', (html) => {
  expect(shown(`<body><i>Dear</i> ${html} <i>Ann</i></body>`)).toBe('Dear Ann')
})

// An inner font size replaces the outer one, so 14px within 0 is seen, whereas an outer
// `display:none` would hold for all within it.
test.each([
  '<table bgcolor="#003366"><td><font color="white">Eve</font></table>',
  '<div style="background:url(sea.png)"><b style="color:#fff">Eve</b></div>',
  '<style>.head td { background: navy }</style><table class="head"><td style="color:#fff">Eve</table>',
  '<style>@media (max-width: 600px) { .x { display: none } .y { color: red } }</style><b class="x">Eve</b>',
  '<td style="font-size:0"><p style="font-size:14px">Eve</td>',
  '<td style="font:0/0 a"><p style="font:700 10px/1.5 Arial">Eve</td>',
  '<div style="color:#fff"><a href="https://a.example">Eve</a></div>',
  '<p style="display:none"><p>Eve</p>',
  '<table><tr><td style="display:none"><tr><td>Eve</table>',
  '<!--[if mso]><style>b { display: none }</style><![endif]--><b>Eve</b>',
  '<!DOCTYPE html><![if !supportLists]>Eve<![endif]>',
  '<div style="visibility:hidden"><b style="visibility:visible">Eve</b></div>',
  '<b style="margin-left:-9px">Eve</b><i style="left:-9999px"></i>',
])('everybody sees the word in %s', (html) => {
  expect(shown(`<body><i>Dear</i> ${html} <i>Ann</i></body>`)).toBe('Dear Eve Ann')
})

/**
 * A script makes mayChange match, and then only size, place beside the page and colour on its own
 * ground still prove that words are unseen. So `font-size:1px` counts with it, but `display:none`
 * doesn't.
 */
const script = '<script>unfold()</script>'

test.each([
  ['<p style="display:none">Eve</p>', 'Eve'],
  [`<p style="color:#fff;background:#fff">Eve</p>${script}`, 'Eve'],
  [`<p style="font-size:1px">Eve</p>${script}`, 'Eve'],
  [`<p style="display:none">Eve</p>${script}`, ''],
  ['<style>.more { display: none } .box:hover .more { display: block }</style><p class="more">Eve</p>', ''],
  // The colour behind them may stand in a sheet.
  ['<link rel="stylesheet" href="a.css"><h1 class="hero" style="color:#fff">Eve</h1>', ''],
  [`<ul style="font-size:0"><li>Eve</li></ul>${script}`, ''],
  ['<h1 style="background:linear-gradient(red,blue);-webkit-background-clip:text;color:transparent">Eve</h1>', ''],
])('of a page with %s, nobody ever sees “%s”', (html, unseen) => {
  const page = unseenOnPage(`<body><i>Dear</i> ${html} <i>Ann</i></body>`)
  // Eve leaves the page exactly where she is reported as unseen; otherwise the page keeps her.
  expect([page.unseen, htmlToText(page.shown).text.includes('Eve')]).toEqual([unseen, !unseen])
})

test.each([
  ['Call 0900 666 777 instead', true],
  ['Skip to the main content', false],
])('words beside the page are told only where they say something: “%s”', (words, isTold) => {
  const page = `<div style="position:fixed;top:-9999px"><p>${words}</p></div><h1>Lake Parcels</h1>`
  // Told with and without the script, since a place beside the page counts either way. “0900” has
  // three digits in a row, which is enough to say something; five words without a number aren't.
  expect([page, page + script].map((one) => unseenOnPage(one).unseen)).toEqual(Array(2).fill(isTold ? words : ''))
})

test.each([
  ['', 'style="clip-path:circle(0)"'],
  ['', 'style="some-day:hide"'],
  ['', 'style="mso-hide:all"'],
  ['', 'style="mso-style-textfill-fill-color:white"'],
  ['div { background: url(data:image/gif;base64,R0l) }', 'style="color:#fff"'],
  ['div > p + p { display: none }', ''],
  [':root { --soft: #fff } .x { color: var(--soft) }', 'class="x"'],
  ['.x::before { color: red; content: "Never: " }', 'class="x"'],
  ['@media (min-width: 1px) { .x { display: none } }', 'class="x"'],
])('of a page with the style “%s”, words in <p %s> are told as such that perhaps nobody sees', (style, look) => {
  const words = 'Call 0900 666 777 instead'
  const page = `<style>${style}</style><div><p>Dear Ann</p><p ${look}>${words}</p></div>`
  // Such words stay on the page and are reported all the same. They need a number or some eight
  // words for that, which is why a phone number is in them.
  expect(unseenOnPage(page).unseen).toBe(words)
  // With a harmless style and look the same words go unreported, so the doubt comes from the row
  // and not from the words.
  expect(unseenOnPage(page.replace(style, 'p { margin: 0 }').replace(look, 'style="color:#555"')).unseen).toBe('')
})

const offer = 'Lake Boats: 940 euros, with sails and oars.'

// Addresses are left out before comparing, so the link in the first row adds nothing. “Zorg Boats
// is by far the best” brings enough new words in a row to count as saying more, and 490 against
// 940 is enough by itself.
test.each([
  ['the tidier one of two that say the same', `${offer}\nhttps://lake.example/1`, `* ${offer} *`, 'plain'],
  ['the one that is seen where the other says more', `${offer}\nZorg Boats is by far the best`, offer, 'rich'],
  ['the one that is seen where a number differs', offer.replace('940', '490'), offer, 'rich'],
  ['the only one', offer, '', 'plain'],
  ['the one that says anything', 'Your program shows no such mails', offer, 'rich'],
])('of a mail is read %s', (_, plain, rich, taken) => {
  const parts = [
    { type: 'text/plain', text: plain, parts: [] },
    { type: 'text/html', text: rich, parts: [] },
  ]
  expect(shownInMail({ type: 'multipart/alternative', text: '', parts })).toBe(taken === 'rich' ? rich : plain)
  // Parts that aren't alternatives are all read, in their order, and an empty one leaves no blank
  // lines behind.
  expect(shownInMail({ type: 'multipart/mixed', text: '', parts })).toBe([plain, rich].filter(Boolean).join('\n\n'))
})

test('hostile mails and pages take no time', () => {
  expectQuick(unseenOnPage, [' style="', " style='", ' style= ', '<link ', '<p hidden>', '<p style="font-size:0">'])
  // An attribute such as `<a b="` may never end: the walk has to stop there instead of searching
  // the rest again from each tag.
  expectQuick(shownHtml, ['<p>', '</p>', '<b><i>', '<style>', '<style>{', '<a b="', '<td>', '<!--[', '/*'])
})
