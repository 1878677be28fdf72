/*
 * Turns attachments into status lines, one for each of the first five. Each rule in the list gives
 * a line or something falsy, and the first line in the order of the list wins, so failures and
 * kinds of file stand before the plain reading. The last rule holds for whatever is left.
 */
import { zipPathBlocked20 } from '#files/archives/zip-text'
import type { Attachment } from '#files/attachment'
import { vxReadErrorText20 } from '#files/read-errors'
import { partialNote76 } from '#files/tell-what-came'
import { ZIP_TEXT_EXT } from '#files/text-endings'
import { nameSaid } from '#rules/language/literal'

/** What has become of each file, a line each. The first rule that holds says it. */
const rules: ((file: Attachment) => string | false | 0 | null | undefined)[] = [
  ({ status, name, readError20 }) =>
    status === 'unreadable' && `✕ ${name} — could not be read (${vxReadErrorText20(readError20)})`,
  ({ unsupportedType, name }) => unsupportedType && `✕ ${name} — ${unsupportedType}`,
  (file) => file.audio && heard(file),
  (file) => (file.zipManifest || file.zipText) && `✓ Read ${file.name}${unpacked(file)}${part(file)}`,
  ({ pdfFailed, pdfPassword65, name }) =>
    pdfFailed && (pdfPassword65 ? `✕ ${name} — needs a password` : `✕ Could not extract text from ${name}`),
  (file) => file.text && /\.pdf$/i.test(file.name) && `✓ Extracted text from ${file.name}${part(file)}`,
  (file) => file.videoFrames?.length && watched(file),
  ({ dataUrl, name }) => dataUrl && `✓ Read image ${name}`,
  (file) => file.text && `✓ Read ${file.name}${part(file)}`,
  ({ name }) => `✓ Received ${name}`,
]

const mostSteps = 5

export function stepsForFiles45(files: readonly Attachment[]): string[] {
  return files.slice(0, mostSteps).map((file) => {
    // All rules run, but only the first line counts: a PDF with text matches both the PDF rule and
    // the later plain one, and is told as extracted. The last rule's line is never empty, which
    // the cast relies on.
    const line = rules.map((rule) => rule(file)).find(Boolean) as string
    // Given as a function, the new name is put in as it stands; in a plain string, signs like "$&"
    // would be replaced.
    return line.replace(file.name, () => nameSaid(file.name))
  })
}

function part(file: Attachment): string {
  const note = partialNote76(file)
  return note && ` — ${note}`
}

function unpacked({ zipManifest = [] }: Attachment): string {
  // An archive without a manifest counts as an empty one, so nothing is added to its line.
  const count = zipManifest.filter(({ name }) => ZIP_TEXT_EXT.test(name) && !zipPathBlocked20(name)).length
  return count > 0 ? ` — extracted ${count} text files` : ''
}

function heard({ name, audioTranscribing117, audioFailed65, text }: Attachment): string {
  // Being under way goes before failure, and failure before any text that is there.
  if (audioTranscribing117) return `◷ Still transcribing ${name} — the transcript is not ready yet`
  if (audioFailed65) return `✕ Could not transcribe ${name} — no transcript was produced`
  return text ? `✓ Transcribed ${name}` : `✓ Received audio ${name}`
}

function watched({ name, videoTranscript65, audioFailed65 }: Attachment): string {
  const speech = videoTranscript65 ? ' + transcript' : ''
  return `✓ Read frames${speech} from ${name}${audioFailed65 ? ' — speech could not be transcribed' : ''}`
}
