/*
 * Turns the fields that reading has left on an attachment into short English phrases, and joins
 * them into one line. Whatever gives no phrase, such as a missing or zero page count, stays in the
 * list as a non-string until the last filter drops it.
 */
import type { Attachment } from '#files/attachment'

/** The same on every device: part of what a chat says for good. */
export const grouped = (count: number): string => count.toLocaleString('en-US')

const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`

/** What the reading of a file has really found, and nothing else. */
export function attachmentStats65(file: Attachment): string[] {
  const { csvStats65: csv, xlsxStats65: workbook, videoFrames = [], text, zipText } = file
  const noun: [count: number | undefined, noun: string][] = [
    [file.pageCount20, 'page'],
    [file.slideCount65, 'slide'],
    [file.pdfImagePages65, 'diagram page'],
    [file.docxMedia65?.length, 'embedded image'],
  ]
  // With textBegins set, only contentLength20 counts, and without that the length is 0, so no
  // characters are mentioned.
  const read = file.textBegins ? (file.contentLength20 ?? 0) : text ? text.length : (zipText?.length ?? 0)
  return [
    ...noun.map(([count, name]) => count && counted(count, name)),
    csv && `${csv.rows} rows, ${csv.cols} columns`,
    ...oddCells(csv),
    workbook && `${counted(workbook.sheets, 'sheet')}, ${workbook.rows} rows`,
    ...oddCells(workbook),
    videoFrames.length > 0 && `${videoFrames.length} frames`,
    file.videoTranscript65 && 'speech transcribed',
    read > 0 && `${grouped(read)} characters read`,
  ].filter((phrase) => typeof phrase === 'string')
}

/**
 * The default lets a file without a table pass undefined: both counts are then 0 and both entries
 * false.
 */
function oddCells({ blankCells = 0, errorCells = 0 } = {}): (string | false)[] {
  return [blankCells > 0 && `${blankCells} blank`, errorCells > 0 && counted(errorCells, 'error value')]
}

/** Such as "4 pages · 9,000 characters read". */
export function attachmentStatsLine65(file: Attachment): string {
  return attachmentStats65(file).join(' · ')
}
