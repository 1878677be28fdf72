/*
 * Builds one small Word package in memory and checks which marks its list paragraphs get when it
 * is read. The helpers write the XML of levels, list membership and paragraphs; `parts` puts them
 * together by path, and the zipped bytes become a File. The single test reads that File as it
 * would be printed, between header and footer, and then as running text.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readPrintedWord, readWord } from '#files/office/word'

const level = (place: number, format: string, text: string) =>
  `<w:lvl w:ilvl="${place}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`
const inList = (list: string, place: number) =>
  `<w:numPr><w:ilvl w:val="${place}"/><w:numId w:val="${list}"/></w:numPr>`
const line = (text: string, look = '') => `<w:p><w:pPr>${look}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`

/**
 * Lists 1 and 3 share definition 7 but count apart: "Later" gets "I." although list 1 has already
 * reached "II.". "No list" names list 0, which switches off the bullet that its style would give.
 * The two headers are equal, and the printed text holds their words once.
 */
const parts = {
  'word/document.xml': `<w:document><w:body>${[
    line('Scope', `<w:pStyle w:val="H1"/>`),
    line('Walls', inList('1', 1)),
    line('Floors', inList('1', 1)),
    line('Price', `<w:pStyle w:val="H1"/>`),
    line('VAT', inList('1', 1)),
    line('Paint', `<w:pStyle w:val="Dot"/>`),
    line('No list', `<w:pStyle w:val="Dot"/>${inList('0', 0)}`),
    line('Later', inList('3', 0)),
  ].join('')}</w:body></w:document>`,
  'word/footer1.xml': `<w:ftr>${line('Bank')}</w:ftr>`,
  'word/header1.xml': `<w:hdr>${line('Sonnleitner Ltd')}</w:hdr>`,
  'word/header2.xml': `<w:hdr>${line('Sonnleitner Ltd')}</w:hdr>`,
  'word/styles.xml': `<w:styles>
    <w:style w:styleId="H1"><w:name w:val="heading 1"/><w:pPr>${inList('1', 0)}</w:pPr></w:style>
    <w:style w:styleId="Dot"><w:name w:val="List Bullet"/><w:pPr>${inList('2', 0)}</w:pPr></w:style>
  </w:styles>`,
  'word/numbering.xml': `<w:numbering>
    <w:abstractNum w:abstractNumId="7">${level(0, 'upperRoman', '%1.')}${level(1, 'lowerLetter', '%1 %2)')}</w:abstractNum>
    <w:abstractNum w:abstractNumId="8">${level(0, 'bullet', '·')}</w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="7"/></w:num><w:num w:numId="2"><w:abstractNumId w:val="8"/></w:num>
    <w:num w:numId="3"><w:abstractNumId w:val="7"/></w:num>
  </w:numbering>`,
}
const bytes = zipSync(Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)])))
const file = new File([bytes as BlobPart], 'contract.docx')

test('a contract has its numbers, and stands on paper between the head and the foot of its pages', async () => {
  expect((await readPrintedWord(file)).text.split('\n')).toEqual([
    ...['Sonnleitner Ltd', '[Section: I. Scope]', 'I a) Walls', 'I b) Floors', '[Section: II. Price]', 'II a) VAT'],
    ...['• Paint', 'No list', 'I. Later', 'Bank'],
  ])
  // “What does II a) say?”
  expect((await readWord(file)).text).toContain('[Section: II. Price]\nII a) VAT\n• Paint\nNo list')
})
