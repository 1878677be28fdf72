import { late } from '#core/late'
import { fileFrom } from '#files/blobs'
import { fileStore20 } from '#files/store'
import { notify20 } from '#kit/notices'

/**
 * The file as it was given, where it is still held; else what was read of it, which is a text and is named as one: it
 * would be a broken document under its old name.
 */
export async function fileInStore(id: string): Promise<File | null> {
  const record = await fileStore20.get(id)
  if (!record) return null
  const name = record.name || 'file'
  const whole = await fileStore20.fileOf(id)
  if (whole) return new File([whole], name, { type: record.type })
  const made = record.text.startsWith('data:') ? fileFrom(record.text, name) : null
  if (made) return made
  const isText = /\.(?:txt|md|csv|json|html?|xml|ya?ml|log|[cm]?[jt]sx?|css|py|sh)$/i.test(name)
  return new File([record.text], isText ? name : `${name}.txt`, { type: 'text/plain' })
}

export async function showStoredFile(id: string): Promise<void> {
  const file = await fileInStore(id)
  if (!file) return void notify20('action', 'That file is no longer stored on this device.')
  const address = URL.createObjectURL(file)
  await late.openFilePreview?.(file.name, address, null, null)
  URL.revokeObjectURL(address)
}
