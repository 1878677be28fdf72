/*
 * Sends small files of several kinds through fileToStoredItem and compares the fields of the item
 * that comes back. Content that can't be read is expected as a warning or a mark on the item, not
 * as a thrown error.
 */
import { expect, test } from 'vitest'
import { fileStore20 } from '#files/store'
import { fileToStoredItem } from '#files/stored-item'

const file = (name: string, content: BlobPart, type = '') => new File([content], name, { type })

test('a text is read and stored, and counts as material from outside', async () => {
  // The colon and the line break each become an underscore.
  const item = await fileToStoredItem(file('a:b\n.md', '# Hello'))
  expect(item).toMatchObject({ name: 'a_b_.md', text: '# Hello', untrusted20: { source: 'file:md' } })
  expect(item).toMatchObject({ storageStatus20: 'stored', contentLength20: 7 })
  expect(await fileStore20.get(item.attachmentId20!)).toMatchObject({ text: '# Hello', refs: 1 })
})

test.each([
  [
    'a broken JSON',
    file('a.json', '{'),
    { text: '{', parseError20: 'bad-json', warn: expect.stringMatching(/parse: ./) },
  ],
  ['an empty JSON', file('a.json', ''), { pdfFailed: true, parseError20: 'bad-json' }],
  ['a broken XML', file('a.xml', '<a>'), { warn: 'That XML file is not well-formed.' }],
  ['a sound XML', file('a.xml', '<a/>'), { text: '<a/>', untrusted20: { source: 'file:xml' } }],
  ['no text', file('a.txt', '\0'), { pdfFailed: true, warn: 'I could not read that text file just now.' }],
  ['an unknown kind', file('a.parquet', 'x'), { notRead65: true, storageStatus20: 'none' }],
])('%s says what it is', async (_, given, expected) => {
  // Only the fields named in a row are compared; others may be there too.
  expect(await fileToStoredItem(given)).toMatchObject(expected)
})

test('what is too large is refused unread', async () => {
  const large = file('a.mkv', '')
  // One byte over 100 × 1,048,576. The size is overridden, so no such file has to be made.
  Object.defineProperty(large, 'size', { value: 104_857_601 })
  expect((await fileToStoredItem(large)).error).toBe('a.mkv is larger than 100MB. Please use a smaller file.')
})
