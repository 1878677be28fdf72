import { openBox } from '#core/device-database'
import { isTemporary } from '#core/temporary'
import type { Attachment } from '#files/attachment'

/**
 * A message holds but the names of its files until they are read. So long they stay here, so that neither a reload nor a lost connection costs
 * anything of them.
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

/** A recording takes minutes to be written down, so it is kept from the moment it is chosen. */
export async function keepRecording(named: Named, file: File): Promise<void> {
  if (!isTemporary() && isRecording(named)) await keep(named, file)
}

/** Those of a message that is taken up later if its turn breaks off now. */
export async function keepSent(files: readonly Attachment[]): Promise<void> {
  const others = files.filter((item) => !isRecording(item) && !item.isRefused)
  await Promise.all(others.map((item) => item.file && keep(item, item.file)))
}

async function keep(named: Named, file: File): Promise<void> {
  const now = Date.now()
  await box.put({ id: idOf(named), file, at: now })
  for (const one of await box.all()) if (now - one.at > tooOldMs) await box.remove(one.id)
}

/** Its words stand in the chat, or it was taken out of the message. */
export async function forgetUnread(files: readonly Named[]): Promise<void> {
  for (const one of files) await box.remove(idOf(one))
}

export async function unreadFile(named: Named): Promise<File | null> {
  return (await box.get(idOf(named)))?.file ?? null
}
