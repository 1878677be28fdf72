import { openChat } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { asNameSeen } from '#rules/text'

const endings: Readonly<Record<string, string>> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/webp': '.webp',
  'image/gif': '.gif',
  'image/heic': '.heic',
  'image/heif': '.heif',
  'application/pdf': '.pdf',
}

/** They would hide what a file really is, as in "gpj.exe" read backwards. */
const hiding = /[\p{Cc}\u2028\u2029\u202A-\u202E\u2066-\u2069]+/gu

/** The name that a file has in the composer. One from another app may come without any. */
export function safeAttachmentName76({ name, type }: { name?: string; type?: string }): string {
  return (
    asNameSeen(name?.replace(hiding, ' ') ?? '').trim() ||
    `attachment-${Date.now()}${endings[type?.toLowerCase() ?? ''] ?? ''}`
  )
}

/** How many files the open chat holds, with those that are about to be sent. */
export function chatFileCount160(): number {
  const sent = (openChat()?.messages ?? []).map(
    // What was refused takes no place.
    ({ files, fileManifest20 }) => files?.length || fileManifest20?.filter(({ error20 }) => !error20).length || 0,
  )
  const waiting = attachedFiles.filter(({ status }) => status !== 'error' && status !== 'unreadable').length
  return sent.reduce((sum, count) => sum + count, waiting)
}
