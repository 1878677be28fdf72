import { openBox } from '#core/device-database'
import { isTemporary } from '#core/temporary'

/** A recording takes minutes to be written down: until then it stays here, so that a reload costs nothing of it. */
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

/** Its words stand in the chat, or it was taken out of the message. */
export async function forgetRecordings(files: readonly Named[]): Promise<void> {
  for (const one of files.filter(isRecording)) await box.remove(idOf(one))
}

export async function unreadRecording(named: Named): Promise<File | null> {
  return isRecording(named) ? ((await box.get(idOf(named)))?.file ?? null) : null
}
