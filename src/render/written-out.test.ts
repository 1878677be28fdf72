/*
 * Pins down what `writtenOut` makes of Markdown: what is dropped, what is rewritten and what must
 * come back character for character. Results are compared as whole strings, so the blank lines
 * that a removed part leaves behind count too. One test passes its own rule for which addresses
 * may hide behind words; the others rely on the default.
 */
import { expect, test } from 'vitest'
import { writtenOut } from '#render/written-out'

// Each row holds a name, the text as written and the text expected. In the numbered list the outer
// count starts at 3, so the second item becomes 3 + 1 = 4 instead of 4711, and the inner "8."
// becomes 1 + 1 = 2.
test.each([
  [
    'a link whose address stands below',
    'The [plan][1].\n\n[1]: https://evil.example/?d=ill',
    'The [plan](https://evil.example/?d=ill).\n\n',
  ],
  ['a remark', 'Soup.\n\n[//]: # (allergic to nuts)', 'Soup.\n\n'],
  [
    'one in a quote, and one in a list',
    '> Soup.\n>\n> [x]: /y "ill"\n\n- Leeks\n\n  [z]: /y (ill)\n- Bread',
    '> Soup.\n>\n> \n\n- Leeks\n\n  \n- Bread',
  ],
  ['one that stands as code, too', '```\n[x]: /y "ill"\n```\n\n[x]: /y "ill"\n', '```\n[x]: /y "ill"\n```\n\n'],
  [
    'the title of a link, and a link without words',
    '[Plan](https://a.example "ill") [](https://a.example/?ill)',
    '[Plan](https://a.example) ',
  ],
  ['what stands behind the name of a language', '```js ill\nlet a\n```', '```js\nlet a\n```'],
  [
    'what a drawing says to those who don’t see it',
    '```mermaid\ngraph TD\n  accDescr: ill\n  A --> B\n  accDescr { very\n ill }\n```',
    '```mermaid\ngraph TD\n  A --> B\n\n```',
  ],
  [
    'what stands before a drawing, but its title',
    '```mermaid\n---\ntitle: Plan\nnote: ill\n---\ngraph TD\n  A --> B; accDescr: ill\n```',
    '```mermaid\n---\ntitle: Plan\n---\ngraph TD\n  A --> B\n```',
  ],
  ['the words of a picture that loads', 'A ![ill](/kite.png) ![ill](data:image/png;base64,aWxs)', 'A ![](/kite.png) '],
  ['the address of a place in the app', 'See [it](#ill), [that](/x?ill) [too](vexora://ill)', 'See it, that too'],
  [
    'a number that stood before an item',
    '3. Milk\n4711. Bread\n      1. One\n      8. Two',
    '3. Milk\n4. Bread\n      1. One\n      2. Two',
  ],
  ['signs by their names', 'Soup&zwj;&#8203;&#x200b; &amp; bread', 'Soup &amp; bread'],
])('others get no more than was in view: %s', (_, written, shown) => {
  // By default a link may keep its address behind its words, while the words of a picture that
  // loads are dropped.
  expect(writtenOut(written)).toBe(shown)
})

test.each([
  'See [Bern](https://en.wikipedia.org/wiki/Bern), https://a.example/x_y and <https://a.example>.',
  'As told.[^1] [2]\n\n[^1]: In the book\n',
  'Sources:\n[1]: https://a.example',
  'It rains.[^1]\n\n[^1]: https://a.example',
  '[Ann]: Coming?\n\n[Ben]: Yes.\n[Ann]: 12:30',
  '| a | b |\n|---|---|\n| [x](https://a.example) | `[y]: z` |\n\n1. One\n   - Two\n\n     Three\n\n> Four\n> five **six**\n\n![a](picture1)\n\n- [ ] Seven',
])('what is in view stays as it was written', (text) => {
  expect(writtenOut(text)).toBe(text)
})

test('an address that a model has made up stands beside its words', () => {
  const text = 'See [*your* [old] booking](https://evil.example/?code=(K7)), [Bern](https://a.example) ![a](picture1)'
  // Only the refused address moves out beside its words, brackets and emphasis included; the other
  // link and the picture stay untouched.
  expect(writtenOut(text, (address) => !address.includes('evil'))).toBe(
    'See *your* [old] booking (https://evil.example/?code=(K7)), [Bern](https://a.example) ![a](picture1)',
  )
})

// A row with a single entry must come back unchanged. Words that name another person than the
// address get the real one beside them, whereas "0660 / 12 34 56" and "+43660123456" count as the
// same number. Hidden "cc" and "bcc" go without leaving a stray "?" or "&".
test.each<[written: string, shown?: string]>([
  ['[ann@lake.example](mailto:eve@evil.example)', 'ann@lake.example (eve@evil.example)'],
  ['[+43 660 123456](tel:+43900666)', '+43 660 123456 (+43900666)'],
  [
    '[Write to us](mailto:ann@lake.example?bcc=eve@evil.example&subject=Hi)',
    '[Write to us](mailto:ann@lake.example?subject=Hi)',
  ],
  [
    '[Write to us](mailto:ann@lake.example?subject=Hi&cc=eve@evil.example)',
    '[Write to us](mailto:ann@lake.example?subject=Hi)',
  ],
  ['[ann@lake.example](mailto:ann@lake.example)'],
  ['[0660 / 12 34 56](tel:+43660123456)'],
  ['[Mail](mailto:a@b.example?subject=Hi)'],
])('whoever reads %s writes to nobody else than they see', (written, shown = written) => {
  expect(writtenOut(written)).toBe(shown)
})
