import { failureLog, isStop } from '#core/guard'
import { repaint } from '#core/shows'
import { type Attachment, attachedFiles, type Found, reading, seeking } from '#files/attachment'
import { storeAttachmentText20 } from '#files/keep-text'
import { kindOf } from '#files/kinds'
import { onceConnected } from '#files/once-connected'
import { passwordFor } from '#files/pdf-password'
import { couldNotRead } from '#files/read-errors'
import { readAs } from '#files/readers/read-as'
import { fileStore20 } from '#files/store'
import { unreadFile } from '#files/unread-files'

/** Goes on with what nobody had read when the page or the connection ended. */
export async function readLeft(items: readonly Attachment[]): Promise<void> {
  for (const item of items) {
    const file = await unreadFile(item)
    if (!file) continue
    Object.assign(item, { file, status: 'loading', stage: 'Reading…' })
    void read(item)
  }
}

/** Somebody listens from now on, also to what nobody could hear before. */
export function hearAgain(): void {
  for (const item of attachedFiles.filter(({ needsEars, file }) => needsEars && file)) {
    for (const former of ['needsEars', 'audioFailed65', 'audioError117', 'warn'] as const) delete item[former]
    Object.assign(item, { status: 'loading', stage: 'Listening…' })
    void read(item).finally(repaint)
  }
  repaint()
}

export async function read(item: Attachment, known?: Found): Promise<void> {
  if (item.removed20) return
  const stopping = new AbortController()
  const { signal } = stopping
  reading.set(item, stopping)
  const tell = (stage: string) => {
    if (item.status !== 'loading') return
    item.stage = stage
    repaint()
  }
  let found: Found
  try {
    const file = item.file!
    const askPassword = async (wasWrong: boolean) => (item.removed20 ? null : passwordFor(item.name, wasWrong))
    const seek = (unseen: Promise<string>) =>
      void seeking.set(
        item,
        unseen.then((unseenWords) => Object.assign(item, { unseenWords })),
      )
    const all = { file, name: item.name, signal, tell, askPassword, seek }
    found =
      known ?? (await heardBefore(item)) ?? (await onceConnected(item, async () => readAs(await kindOf(file), all)))
  } catch (error) {
    if (!isStop(error)) failureLog.report(`Reading a file of type "${item.type}"`, error)
    found = couldNotRead
  }
  reading.delete(item)
  // The turn may have gone on without it meanwhile, and told the user so.
  if (item.removed20 || item.status !== 'loading') return
  const { status = 'ready', ...rest } = found
  Object.assign(item, rest)
  await storeAttachmentText20(item)
  if (item.status === 'loading') item.status = status
}

/** What a recording says was known before the page was loaded again. To listen once more takes long, and fails where no server does it. */
async function heardBefore({ storedBefore, type = '' }: Attachment): Promise<Found | null> {
  if (!storedBefore || !type.startsWith('audio/')) return null
  const stored = await fileStore20.ensure(storedBefore)
  if (!stored?.text || stored.partial) return null
  const isOnlyCopy = (await fileStore20.fileOf(storedBefore)) !== null
  return { text: stored.text, audio: true, ...(isOnlyCopy && { isOnlyCopy }) }
}
