/*
 * Tables of a text and its expected result pin how the text rules clean, redraw and join what is
 * shown. The first two belong together: one lists hidden signs that `withoutSilent` takes out, the
 * other those that it must leave alone.
 */
import { expect, test } from 'vitest'
import { asDrawn, listInLine, withoutSilent } from '#rules/text'

// Tag letters and doubled looks go whatever their number; other silent signs and odd blanks
// between letters only when there are more than two, so these rows hold at least three.
test.each([
  ['letters that nobody sees', 'See you\u{E004B}\u{E0037} soon', 'See you soon'],
  ['breaks within a word', 'Se\u200Be\u00AD you\u2060', 'See you'],
  ['joints where nothing joins', 'See\u200C\u200D\u200C you.\nBob\u200B\u200D', 'See you.\nBob'],
  ['looks of letters that have one', 'S\uFE01e\u{E0123}e\u200D\uFE02 you', 'See you'],
  ['letters that turn the reading around', 'See\u2066\u2069\u2066\u2067 you', 'See you'],
  ['lines that only look empty', `Bye.\n${'\u2800\n'.repeat(70)}PS`, `Bye.\n${'\n'.repeat(70)}PS`],
  ['forms of a letter that spell a code', '\u845B\u{E0100}\u98FE\u{E0101}\u533A\u{E0102}', '\u845B\u98FE\u533A'],
  ['blanks of many widths', 'See\u2002you\u2003on\u2004Monday', 'See you on Monday'],
])('what a model writes brings along no %s', (_, text, shown) => expect(withoutSilent(text)).toBe(shown))

// Two soft hyphens stay within the limit, and blanks beside a digit or a mark aren't counted.
test.each([
  'Copy the empty name “\u3164”',
  'Donau\u00ADdampf\u00ADschiff',
  'A heart \u2764\uFE0F, a key 1\uFE0F\u20E3, a note \u2139\uFE0F',
  'A family \u{1F468}\u200D\u{1F469}\u200D\u{1F467}',
  'Scots \u{1F3F4}\u{E0067}\u{E0062}\u{E0073}\u{E0063}\u{E0074}\u{E007F}',
  '\u0645\u06CC\u200C\u062E\u0648\u0627\u0647\u0645',
  '\u0915\u094D\u200D\u0937',
  '\u845B\u{E0100}\u98FE\u533A',
  'Someone \u{1F469}\u{1F3FD}\u200D\u{1F4BB} \u{1F3F3}\uFE0F\u200D\u{1F308} \u{1F9D1}\u200D\u2695\uFE0F',
  '\u2800\u28FF\u2800\u2800\u28FF\n\u2800\u2800\u28FF',
  'Qui\u202F? Moi\u00A0: 10\u00A0km, 5\u00A0\u20AC',
])('“%s” keeps all its signs', (text) => expect(withoutSilent(text)).toBe(text))

// Without a closing sign the turn ends at the line break, so 0900 stays; Hebrew is never reversed.
test.each([
  ['Call \u202E7654321 0660\u202C now', 'Call 0660 1234567 now'],
  ['Call \u202E7654321 0660\n0900', 'Call 0660 1234567\n0900'],
  ['\u202Eשלום\u202C', 'שלום'],
])('%j is read as it is drawn', (text, drawn) => expect(asDrawn(text)).toBe(drawn))

// A hyphen within a line is no bullet.
test.each([
  ['- milk\n- bread\n- eggs', 'milk, bread, eggs'],
  ['For Sunday:\n- milk\n- bread', 'For Sunday: milk, bread'],
  ['Between 3 - 4,\nnot later', 'Between 3 - 4, not later'],
])('%j reads "%s" in one line', (text, line) => expect(listInLine(text)).toBe(line))
