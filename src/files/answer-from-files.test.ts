/*
 * Checks the text put around an answer from files: the file cards, the question, what was read,
 * the check of figures and the source. The parts are joined by blank lines, and empty ones drop
 * out. Several cases turn on whether a file counts as read, since that decides both its state and
 * whether it is named as a source.
 */
import { expect, test } from 'vitest'
import { asUnseen, composeFileAnswer65 } from '#files/answer-from-files'
import { attachmentStatsLine65 } from '#files/found-in-file'

/**
 * The size is 2.5 times 1,048,576 bytes. The page mark with its line break has 9 characters, which
 * with 991 letters makes the 1,000 reported below.
 */
const pdf = { name: 'lease_[1].pdf', size: 2_621_440, pageCount20: 1, text: `[Page 1]\n${'a'.repeat(991)}` }

test('an answer from files tells what was read, checks its figures and names its source', async () => {
  expect(await composeFileAnswer65('What is *due*?', [pdf], '3 + 4 = 8')).toBe(
    [
      '📎 **lease\\_\\[1].pdf** (2.5 MB) · 1 page · Ready',
      'You asked: What is \\*due\\*?',
      '**Document successfully processed**\n• lease\\_\\[1].pdf — 1 page · 1,000 characters read · Ready',
      '3 + 4 = 8',
      "Check against the file: 3 + 4 = 8 (the file's figures give 7) — please recheck.",
      'Source: lease\\_\\[1].pdf · Page references available',
    ].join('\n\n'),
  )
})

test('whoever asks in German reads no English around the answer', async () => {
  const paper = { name: 'a.pdf', size: 10, text: '[Page 1]\nx', pageCount20: 2, status: 'read' }
  // The block about processing is added in English only, so it is absent here.
  expect(await composeFileAnswer65('Was ist das?', [paper as never], 'Ein Brief.')).toBe(
    '📎 **a.pdf** (10 B) · 2 Seiten · gelesen\n\nDeine Frage: Was ist das?\n\nEin Brief.\n\nQuelle: a.pdf · mit Seitenangaben',
  )
})

// The sentence must match the constant in the code under test letter for letter. It is cut from
// the answer and put before the card, so it appears once. The empty question leaves no line.
test('that a document could not be read stays the first that is said', async () => {
  const disclosure = "I couldn't read the document just now — answering from what you sent:"
  const answer = await composeFileAnswer65('', [{ name: 'a.pdf', size: 10 }], `${disclosure} In May.`)
  expect(answer.split('\n\n')).toEqual([disclosure, '📎 **a.pdf** (10 B) · Not read', 'In May.'])
})

test.each([
  [{ csvStats65: { rows: 1, cols: 2, blankCells: 3, errorCells: 1 } }, '1 rows, 2 columns · 3 blank · 1 error value'],
  [{ xlsxStats65: { sheets: 1, rows: 9, blankCells: 0, errorCells: 2 } }, '1 sheet, 9 rows · 2 error values'],
  [{ videoFrames: ['a'], videoTranscript65: true, text: 'Hi' }, '1 frames · speech transcribed · 2 characters read'],
  [{}, ''],
])('of %j is told "%s"', (found, line) => {
  // Counts of zero are left out, as the blank cells of the second row show.
  expect(attachmentStatsLine65({ name: 'a', ...found })).toBe(line)
})

// There is no text on the file itself. The stored id and a length above zero together count as
// read.
test('a file whose text lies in the store was read, and is a source', async () => {
  const letter = { name: 'letter.txt', size: 36, attachmentId20: 'file_1', contentLength20: 36 }
  const answer = await composeFileAnswer65('When?', [letter], 'In May.')
  expect(answer).toMatch(/Ready[\s\S]*Source: letter\.txt$/)
})

test.each([
  ['', /Not read(?![\s\S]*Source:)/],
  ['TOP IS BLUE', /Partial[\s\S]*Source: wall\.jpg$/],
])('a picture with the words “%s” that no model could look at was not read beyond these', async (text, told) => {
  // `asUnseen` empties the picture's data and marks it as partly read. That mark shows only if
  // words were found; otherwise the file is unread and no source.
  const photo = { name: 'wall.jpg', size: 10, dataUrl: 'data:image/jpeg;base64,AA==', text }
  expect(await composeFileAnswer65('What is it?', [asUnseen(photo as never)], 'A wall.')).toMatch(told)
})
