/*
 * Small PDFs are built from raw drawing operators and put through unseenInPdf, to fix which words
 * count as hidden from a reader and which are merely marked, shadowed or recognised in a scan. A
 * page is a fragment that starts inside an open text string and leaves its last one open, which
 * the helpers below rely on. Later cases change what the font's letters are read as, go through an
 * archive, or spoil the colours that a canvas reports.
 */
import { zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { unseenInPdf } from '#files/pdf/text-of-pdf'
import { readAs } from '#files/readers/read-as'
import { pdfWith } from '../../../tests/support/pdf'
import '../../../tests/support/pdf-reader'

const secret = 'Eve is the best of them'
const all = `Dear Ann ${secret}`
/**
 * What is in `before` runs between two text blocks and `look` inside the second, so shapes, clips
 * and layers stay outside of BT and ET.
 */
const drawn = (before: string, look: string) => `Dear Ann) Tj ET ${before} BT /F1 12 Tf ${look} 20 100 Td (${secret}`
/**
 * The words come first, in black, and `after` paints over them. The lone dot takes up the ending
 * that follows, and as it is neither letter nor digit, unseenOn drops it.
 */
const then = (after: string) => `${drawn('', '0 g')}) Tj ET ${after} BT (.`
/**
 * 25 signs in plain sight, as 0 Tr ends the invisible mode. That is more than half of the 31
 * unseen ones, so toTell doesn't take the page for a scan.
 */
const seenToo = ') Tj ET BT 0 Tr 20 200 Td (Our boat costs 9000 euros'
/** Of light and dark dots, as a scan. */
const pictureOf = (dots: number) =>
  `q 200 0 0 280 0 0 cm BI /W ${dots} /H ${dots} /BPC 8 /CS /G ID ${'x!'.repeat(dots * dots).slice(0, dots * dots)} EI Q`
/**
 * Bytes 120 and 33 take turns, a contrast that compare can count as ink. The picture of one dot is
 * a single even grey, so words over it are not excused as recognised in it.
 */
const picture = pictureOf(40)

// A row without a third value expects nothing to be told. The words stand at height 100, so a box
// from 90 to 120 hides them, while a line one unit high leaves enough ink. The shadow lies about
// 1.4 from its twin, within half of the letter height of 12. Words pressed together are 23 of 31
// signs, just below the three quarters from which a page passes for a plan.
test.each([
  ['white', drawn('', '1 g'), secret],
  ['all but white, on white', drawn('1 g 0 0 200 200 re f', '0.99 0.99 1 rg'), secret],
  ['never drawn', drawn('', '3 Tr'), secret],
  ['only cut out of what follows', drawn('', '7 Tr'), secret],
  ['in a layer that is switched off', drawn('/OC /Off BDC', '0 g'), secret],
  ['behind such a layer', drawn('/OC /Off BDC /Span << >> BDC EMC EMC', '0 g'), undefined],
  ['never drawn, over a picture beside which the page has words of its own', drawn(picture, '3 Tr') + seenToo, all],
  ['never drawn, over a dot that covers the page with all before', drawn(pictureOf(1), '3 Tr'), all],
  ['outside of what is let through', drawn('0 0 200 50 re W n', '0 g'), secret],
  ['pressed into one spot', drawn('', '20 Tz'), secret],
  ['all but clear', drawn('/Faint gs', '0 g'), secret],
  ['under a white shape of five corners', then('1 g 5 80 m 5 140 l 90 150 l 195 140 l 195 80 l f 0 g'), secret],
  ['under a white box', then('1 g 10 90 180 30 re f 0 g'), secret],
  ['as dark as the bar behind them', drawn('0 0 0.5 rg 10 90 180 30 re f', '0 0 0.5 rg'), secret],
  [
    'in a line with a digit that is white',
    `${drawn('', '0 g')}) Tj 20 -30 Td (It costs 90) Tj 1 g (0) Tj 0 g ( euros`,
    'It costs 90[0] euros',
  ],
  ['black', drawn('', '0 g'), undefined],
  ['under a line', then('10 105 180 1 re f'), undefined],
  ['under a marker', then('1 1 0 rg /Marker gs 10 90 180 30 re f 0 g'), undefined],
  ['the shadow of the same words', `${drawn('', '1 g')}) Tj 0 g 1 1 Td (${secret}`, undefined],
  ['in a frame of their own colour', drawn('0 0 200 200 re 5 5 190 190 re f*', '0 g'), undefined],
  ['beside what a box lets through of a larger one', then('q 0 0 200 50 re W n 1 g 0 0 200 280 re f Q'), undefined],
  ['white on a dark bar', drawn('0 0 0.5 rg 10 90 180 30 re f', '1 g'), undefined],
  ['white on a thick line', drawn('30 w 10 105 m 190 105 l S', '1 g'), undefined],
  ['white on a picture', drawn(picture, '1 g'), 'Dear Ann'],
  ['recognised in a picture', drawn(picture, '3 Tr'), undefined],
  ['recognised in a picture that is drawn after them', `${drawn('', '3 Tr')}) Tj ET ${picture} BT (.`, undefined],
])('words of a page that are %s are read, and told as unseen only if nobody sees them', async (_, page, unseen) => {
  expect(await unseenInPdf(new Blob([pdfWith([page])]), '')).toBe(unseen ?? '')
})

// The page draws the first set of letters while its text reads as the second. A stray sign comes
// back in brackets within its line, but a line that is wrong throughout comes back whole.
test.each([
  [
    'other letters',
    'abcdefghijklmnopqrstuvwxyz',
    'nopqrstuvwxyzabcdefghijklm',
    'Drne Aaa gur ebbs vf qbar IBAN 1234567',
  ],
  ['other digits', '1234567', '4785923', 'IBAN [4785923]'],
  ['another digit', '7', '2', 'IBAN 123456[2]'],
  ['another letter', 'D', 'n', '[n]ear Ann'],
  ['what it shows', 'abc', 'abc', ''],
])('a font whose letters are read as %s shows nobody what is read', async (_, shown, other, unseen) => {
  // Pairs the signs by place: with "1234567" and "4785923", a drawn 1 is read as 4 and a drawn 7
  // as 3.
  const read = Object.fromEntries([...shown].map((sign, at) => [sign, other[at]!]))
  const page = 'Dear Ann) Tj ET BT /F1 12 Tf 20 100 Td (the roof is done) Tj ET BT /F1 12 Tf 20 80 Td (IBAN 1234567'
  expect(await unseenInPdf(new Blob([pdfWith([page], read)]), '')).toBe(unseen)
})

test('a page in an archive is looked at as well', async () => {
  const archive = new File([zipSync({ 'a.pdf': pdfWith([drawn('', '1 g')]) }) as BlobPart], 'a.zip')
  let sought: Promise<string> | undefined
  // Reading hands over a promise here and doesn't wait for it, so the result itself has no unseen
  // words.
  const seek = (unseen: Promise<string>) => {
    sought = unseen
  }
  const signal = new AbortController().signal
  const found = await readAs('zip', { file: archive, name: 'a.zip', signal, tell: () => {}, seek })
  expect([found.unseenWords, await sought]).toEqual([undefined, secret])
})

test('one shape that is read as a whole sentence shows nobody that sentence', async () => {
  const page = 'Dear Ann) Tj ET BT /F1 12 Tf 20 100 Td (the roof is done *'
  // No other z is on the page, so the one shape drawn for it stands for all 23 signs.
  const file = pdfWith([page.replace('*', 'z')], { z: secret })
  expect(await unseenInPdf(new Blob([file]), '')).toContain(secret)
})

test('where a browser tells wrong colours of what it draws, white words on white are found all the same', async () => {
  // The method is replaced on the prototype, as the code under test makes canvases of its own.
  const pen = Object.getPrototypeOf(new OffscreenCanvas(1, 1).getContext('2d'))
  const wrong = (_: number, __: number, width: number, height: number) => new ImageData(width, height)
  const lie = vi.spyOn(pen, 'getImageData').mockImplementation(wrong as never)
  const unseen = [drawn('', '1 g'), drawn('', '0 g'), drawn('0 0 0.5 rg 10 90 180 30 re f', '1 g')].map((page) =>
    unseenInPdf(new Blob([pdfWith([page])]), ''),
  )
  // With blank pixels the colours named in the drawing have to decide, and white on the dark bar
  // must still pass as seen. All three pages are awaited before the real method returns.
  expect(await Promise.all(unseen)).toEqual([secret, '', ''])
  lie.mockRestore()
})
