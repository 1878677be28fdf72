const docxErrors = new Map([
  [
    'jszip-missing',
    'I could not open the Word file just now — the file reader did not load. Please try again in a moment.',
  ],
  ['bad-zip', 'That file does not look like a Word document — its contents could not be opened as a .docx file.'],
  ['no-document', 'That Word file has no document text inside it to read.'],
  ['encrypted', 'That Word file is protected with a password, so I cannot read it.'],
  ['empty', 'That Word file is empty — there is no text in it to read.'],
  [
    'oversized',
    'That Word file is too large to read in one go — split it into smaller files and I will read each one.',
  ],
])

/** What a local file does wrong is never told as the failure of a service. */
export function docxError(kind: string): string {
  return docxErrors.get(kind) ?? 'I could not read that Word file just now — please try again in a moment.'
}
