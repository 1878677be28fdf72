import { guard } from '#core/guard'
import type { Attachment, Found } from '#files/attachment'
import { storeAttachmentText20 } from '#files/keep-text'
import { attachmentRoute65, limitFor, sniffFileKind65, withType } from '#files/kinds'
import type { Kind } from '#files/readers/by-kind'
import { readAs } from '#files/readers/read-as'
import { nameSaid } from '#rules/language/literal'
import { wavInfo } from '#rules/media/audio'
import { fileUntrustedTag, validateJsonText } from '#rules/media/model-sees'
import { endingOf, safeFilename } from '#rules/safety/paths'

declare module '#files/attachment' {
  interface Found {
    /** Of a file that was added to a sent message: it is kept by name alone. */
    notRead65?: boolean
    parseError20?: 'bad-json' | 'bad-xml'
    audioFormat20?: ReturnType<typeof wavInfo>
    audioFormatError20?: string
    untrusted20?: ReturnType<typeof fileUntrustedTag>
  }
}

/**
 * Reads a file that is added to a message which was sent before. It has no tile, so all there is to say stands on the item.
 * What was made here has no limit: it is kept, or the next change would begin with the file before.
 */
export async function fileToStoredItem(given: File, { isMade = false } = {}): Promise<Attachment> {
  const { bytes, label } = limitFor(given, true)
  const item: Attachment = { name: given.name, size: given.size, type: given.type || 'application/octet-stream' }
  if (given.size > bytes && !isMade) {
    const error = `${nameSaid(given.name)} is larger than ${label}. Please use a smaller file.`
    return Object.assign(item, { status: 'error', error })
  }
  const file = withType(given)
  Object.assign(item, { name: safeFilename(file.name), type: file.type || item.type })
  const kind = await attachmentRoute65(file, await sniffFileKind65(file))
  const read = () => readAs(kind, { file, name: item.name, signal: new AbortController().signal, tell: () => {} })
  const found = await guard<Found>('Reading a file that was added to a message', read, {})
  Object.assign(item, kind === 'text' || kind === 'csv' ? withoutState(found) : found, await more(kind, file, found))
  if (item.text) item.untrusted20 = fileUntrustedTag(endingOf(item.name))
  if (item.status === 'error') return item
  item.file = file
  await storeAttachmentText20(item)
  // What stands on a message is saved with it.
  delete item.file
  return item
}

/** A text that can't be read goes along with a warning, as a PDF without text does. */
function withoutState({ status, readError20, ...found }: Found): Found {
  return status === 'unreadable'
    ? { ...found, readError20, pdfFailed: true, warn: 'I could not read that text file just now.' }
    : found
}

async function more(kind: Kind, file: File, { text = '', textBegins }: Found): Promise<Found> {
  const ending = endingOf(file.name)
  if (kind === 'unsupported') return { notRead65: true }
  if (kind === 'audio' && ending === 'wav') {
    const info = wavInfo(new Uint8Array(await file.slice(0, 4096).arrayBuffer()))
    return info.ok ? { audioFormat20: info } : { audioFormatError20: info.reason }
  }
  if (kind !== 'text' || textBegins) return {}
  const json = ending === 'json' ? validateJsonText(text) : { ok: true as const }
  if (!json.ok) return { warn: `That JSON file does not parse: ${json.error}`, parseError20: 'bad-json' }
  const isBroken = ending === 'xml' && new DOMParser().parseFromString(text, 'text/xml').querySelector('parsererror')
  return isBroken ? { warn: 'That XML file is not well-formed.', parseError20: 'bad-xml' } : {}
}
