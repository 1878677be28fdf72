import { openBox } from '#core/device-database'
import { isTemporary } from '#core/temporary'
import type { Attachment } from '#files/attachment'

/**
 * A recording takes minutes to be written down: until then it stays here, so that a reload costs nothing of it. So do the files of a message that
 * waits for the connection, since what would read them may be missing too.
 */
interface Unread {
  /** Its name and size in the chat, by which its message knows it. */
  id: string
  file: File
  at: number
}

type Named = { name: string; size?: number | undefined; type?: string | undefined }
const idOf = ({ name, size = 0 }: Named) => `${name}|${size}`
const isRecording = ({ type }: Named) => type?.startsWith('audio/') === true

const box = openBox<Unread>('vexora-recordings', 'unread')
/** Nobody has come back for it. */
const tooOldMs = 24 * 60 * 60 * 1000

/** From the moment it is chosen: the page may end before anybody has begun to listen. */
export async function keepRecording(named: Named, file: File): Promise<void> {
  if (isTemporary() || !isRecording(named)) return
  const now = Date.now()
  await box.put({ id: idOf(named), file, at: now })
  for (const one of await box.all()) if (now - one.at > tooOldMs) await box.remove(one.id)
}

export async function keepSent(files: readonly Attachment[]): Promise<void> {
  for (const item of files) {
    if (!item.file || item.isRefused) continue
    // Whoever takes up the message reads it.
    item.removed20 = true
    await box.put({ id: idOf(item), file: item.file, at: Date.now() })
  }
}

/** Its words stand in the chat, or it was taken out of the message. */
export async function forgetUnread(files: readonly Named[]): Promise<void> {
  for (const one of files) await box.remove(idOf(one))
}

export async function unreadFile(named: Named): Promise<File | null> {
  return (await box.get(idOf(named)))?.file ?? null
}
