/*
 * Runs small files through vxReadTextAttachment20 to fix what passes as text and which reason a
 * refused file gets, then checks how reasons are worded.
 */
import { expect, test } from 'vitest'
import { vxReadErrorText20 } from '#files/read-errors'
import { vxReadTextAttachment20 } from '#files/read-text'

const file = (name: string, ...parts: BlobPart[]) => new File(parts, name)

// The ü takes two bytes in UTF-8, the 8192nd and 8193rd, so a look at the first 8192 ends in its
// middle and must not call it broken. The lone byte 0xe4 is no valid UTF-8: under .csv it is read
// as ä, but without a known ending it is refused.
test.each<[string, File, string | { reason: string }]>([
  ['an ending with a number', file('app.py2', 'print(1)'), 'print(1)'],
  ['no known ending, yet text', file('LICENSE', 'Free'), 'Free'],
  ['a letter split by the first look', file('long.txt', `${'a'.repeat(8191)}ü`), `${'a'.repeat(8191)}ü`],
  ['a mark before the text', file('a.txt', '\uFEFFHello'), 'Hello'],
  ['a table of an older Windows program', file('a.csv', new Uint8Array([0x4b, 0xe4, 0x73, 0x65])), 'Käse'],
  ['two bytes a letter', file('a.txt', new Uint8Array([0xff, 0xfe, 0x48, 0, 0x69, 0])), 'Hi'],
  ['text that calls itself a PDF', file('notes.pdf', 'Hello'), { reason: 'binary-file' }],
  ['a zero byte', file('a.txt', 'a\0b'), { reason: 'binary-content' }],
  ['a zero byte far behind', file('a.txt', `${'a'.repeat(9000)}\0`), { reason: 'binary-content' }],
  ['a form feed', file('a.txt', 'a\fb'), { reason: 'binary-content' }],
  [
    'broken letters under no known name',
    file('data', new Uint8Array([0x4b, 0xe4, 0x73])),
    { reason: 'binary-content' },
  ],
  ['nothing, without a known name', file('data'), { reason: 'empty-unknown-file' }],
  ['nothing', file('a.txt'), { reason: 'empty-file' }],
  ['blanks alone', file('a.txt', ' \n '), { reason: 'empty-file' }],
])('reads %s', async (_, given, expected) => {
  // A plain string stands for success, and a refusal must also come with empty text.
  const found = typeof expected === 'string' ? { ok: true, text: expected } : { ok: false, text: '', ...expected }
  expect(await vxReadTextAttachment20(given)).toMatchObject(found)
})

test('a reason is told in words', () => {
  expect(vxReadErrorText20('empty-file')).toBe('the file is empty')
  // Every plain object inherits this name, so it must not count as a known reason.
  expect(vxReadErrorText20('constructor')).toBe('contents could not be read')
})
