/*
 * Checks that a raised digit right after a number, such as the mark of a footnote, isn't read as
 * part of that number. The same sentence is written for Word, Excel, slides, PDF and Rich Text,
 * and each reader must give the mark as a superscript sign.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readSheets } from '#files/office/sheets'
import { readSlides } from '#files/office/slides'
import { readWord } from '#files/office/word'
import { pdfPageText20 } from '#files/pdf/pages-to-text'
import { textOfRtf } from '#files/readers/rtf'

const file = (path: string, xml: string) => new File([zipSync({ [path]: strToU8(xml) }) as BlobPart], 'a')
/**
 * Simply joined, these would read 801 euros. The writers below raise the piece at index 1.
 */
const pieces = ['The fee is 80', '1', ' euros']

const wordRun = (text: string, at: number) =>
  `<w:r>${at === 1 ? '<w:rPr><w:vertAlign w:val="superscript"/></w:rPr>' : ''}<w:t xml:space="preserve">${text}</w:t></w:r>`
const cellRun = (text: string, at: number) =>
  `<r>${at === 1 ? '<rPr><vertAlign val="superscript"/></rPr>' : ''}<t>${text}</t></r>`
const slideRun = (text: string, at: number) =>
  `<a:r><a:rPr lang="en"${at === 1 ? ' baseline="30000"' : ''}/><a:t>${text}</a:t></a:r>`
/**
 * Here only place and height tell the mark: it stands 2.5 higher and is 7 high beside letters of
 * 12. The pieces touch, as 10 + 80 = 90 and 90 + 5 = 95.
 */
const printed = (text: string, at: number) => ({
  str: text,
  transform: [1, 0, 0, 1, [10, 90, 95][at]!, at === 1 ? 102.5 : 100],
  width: [80, 5, 40][at]!,
  height: at === 1 ? 7 : 12,
})

test.each([
  [
    'Word',
    async () =>
      (
        await readWord(
          file('word/document.xml', `<w:document xmlns:w="w"><w:p>${pieces.map(wordRun).join('')}</w:p></w:document>`),
        )
      ).text,
  ],
  [
    'Excel',
    async () =>
      (
        await readSheets(
          file(
            'xl/worksheets/sheet1.xml',
            `<worksheet><sheetData><row><c t="inlineStr"><is>${pieces.map(cellRun).join('')}</is></c></row></sheetData></worksheet>`,
          ),
        )
      ).text,
  ],
  [
    'slides',
    async () =>
      (
        await readSlides(
          file(
            'ppt/slides/slide1.xml',
            `<p:sld xmlns:p="p" xmlns:a="a"><a:p>${pieces.map(slideRun).join('')}</a:p></p:sld>`,
          ),
        )
      ).text,
  ],
  ['a PDF', async () => pdfPageText20({ items: pieces.map(printed) }).text],
  ['Rich Text', async () => textOfRtf('{\\rtf1 The fee is 80{\\super 1} euros}')],
])('the mark of a footnote makes no 801 euros of 80: %s', async (_, read) => {
  // Only the end is fixed, so a reader may put something before the sentence.
  expect(await read()).toMatch(/The fee is 80¹ euros$/)
})

test('a small number beside a large word of a PDF is a cell of its own, and no power', () => {
  // The number is raised and smaller here too, but the word ends at 10 + 60 = 70 and the number
  // starts at 90.
  const items = [
    { str: 'Seats', transform: [1, 0, 0, 1, 10, 100], width: 60, height: 18 },
    { str: '12', transform: [1, 0, 0, 1, 90, 103], width: 10, height: 10 },
  ]
  expect(pdfPageText20({ items }).text).toMatch(/Seats.* 12$/)
})
