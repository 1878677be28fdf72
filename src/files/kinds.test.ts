/*
 * Runs one table of files through both ways of telling a kind, the composer's and the one for a
 * message already sent, and then checks the types that names supply.
 */
import { expect, test } from 'vitest'
import { attachmentRoute65, kindOf, sniffFileKind65, withType } from '#files/kinds'

const png = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 0])

// The gzip row holds because the zip pattern refuses a "zip" that follows a "g", so the ending
// ".gz" decides. The two ".ts" rows share a type, and only the zero byte makes one a video.
test.each<[string, string, BlobPart, inComposer: string, inEdit: string]>([
  ['notes.md', '', 'Hi', 'text', 'text'],
  ['scan.txt', 'text/plain', '%PDF-1.7', 'text', 'pdf'],
  ['photo.bin', '', png, 'text', 'image'],
  ['clip.mov', '', 'x', 'text', 'video'],
  ['photo.HEIC', '', 'x', 'text', 'image'],
  ['app.ts', 'video/mp2t', 'const a = 1', 'text', 'text'],
  ['film.ts', 'video/mp2t', 'G\0', 'video', 'video'],
  ['bundle.tar.gz', '', 'x', 'archive-unsupported', 'archive-unsupported'],
  ['bundle.tar.gz', 'application/gzip', 'x', 'archive-unsupported', 'archive-unsupported'],
  ['bundle', 'application/x-zip-compressed', 'x', 'zip', 'zip'],
  ['a.csv', 'text/csv', 'a,b', 'csv', 'csv'],
  ['old.DOC', 'application/msword', 'x', 'legacy-unsupported', 'legacy-unsupported'],
  ['offer.eml', 'message/rfc822', 'From: Ann', 'text', 'text'],
  ['letter.rtf', 'application/rtf', '{\\rtf1 Hi}', 'text', 'text'],
  ['data.parquet', '', 'x', 'text', 'unsupported'],
])('%s of type "%s"', async (name, type, content, inComposer, inEdit) => {
  const file = new File([content], name, { type })
  expect(await kindOf(file)).toBe(inComposer)
  // The first bytes outrank name and type only here, hence "scan.txt" is text above and a PDF now.
  expect(await attachmentRoute65(file, await sniffFileKind65(file))).toBe(inEdit)
})

test('a name tells the type of a picture, a video or a recording where the browser doesn’t', () => {
  const typeOf = (name: string, type = '') => withType(new File([], name, { type })).type
  // Without a dot the whole name is looked up, finds no entry, and the type stays empty.
  expect([
    typeOf('IMG_2231.MOV'),
    typeOf('a.HEIC'),
    typeOf('a.mov', 'video/mp4'),
    typeOf('notes'),
    typeOf('a.ts'),
  ]).toEqual(['video/quicktime', 'image/heic', 'video/mp4', '', ''])
})
