import { openBox } from '#core/box'
import { session } from '#core/state'

/** A recording takes minutes to be written down: until then it stays here, so that a reload costs nothing of it. */
interface Unread {
  /** Its name and size in the chat, by which its message knows it. */
  id: string
  file: File
  at: number
}

type Named = { name: string; size?: number | undefined }
const idOf = ({ name, size = 0 }: Named) => `${name}|${size}`

const box = openBox<Unread>('vexora-recordings', 'unread')
/** Nobody has come back for it. */
const tooOldMs = 24 * 60 * 60 * 1000

export async function whileKept<T>(name: string, file: File, work: () => Promise<T>): Promise<T> {
  if (session.isTemporary) return work()
  const id = idOf({ name, size: file.size })
  const now = Date.now()
  for (const one of await box.all()) if (now - one.at > tooOldMs) await box.remove(one.id)
  await box.put({ id, file, at: now })
  try {
    return await work()
  } finally {
    await box.remove(id)
  }
}

export async function unreadRecording(named: Named): Promise<File | null> {
  return (await box.get(idOf(named)))?.file ?? null
}
