import { focusComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { attachedFiles } from '#files/attachment'
import { notify20 } from '#kit/notices'

/** A file that stays on this device, as its store lists it. */
export interface StoredFile {
  id: string
  name: string
  size: number
  type: string
}

/** Puts a file that was sent or made before into the composer. False when it could not be had. */
export function attachStoredFile103(file: StoredFile): Promise<boolean> {
  return guard('Attaching a stored file', () => attach(file), false).then((attached) => {
    if (attached === false) notify20('action', 'That file could not be attached right now.')
    return attached === true
  })
}

async function attach({ id, name, size, type }: StoredFile): Promise<boolean | 'gone'> {
  const store = late.fileStore20
  if (!store) return false
  const record = await store.get(id)
  if (!record) {
    notify20('action', 'That file is no longer stored on this device.')
    return 'gone'
  }
  const whole = await store.fileOf?.(id)
  // Of a photo or an archive the text alone would be no more than a shadow.
  if (whole) {
    await late.handleFiles([new File([whole], name || id, { type })])
    return true
  }
  // Or the store would drop it with the last message that holds it.
  await guard('Holding a stored file', () => store.addRef?.(id), null)
  attachedFiles.push({
    name: name || id,
    size,
    type: type || 'application/octet-stream',
    status: 'ready',
    text: record.text,
    attachmentId20: id,
  })
  repaint()
  focusComposer()
  return true
}
