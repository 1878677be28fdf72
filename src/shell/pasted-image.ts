/*
 * Makes a file of an image given as a data address and hands it to the composer's file handler;
 * any other input, or a failure, gives false.
 */
import { guard } from '#core/guard'
import { late } from '#core/late'
import { fileFrom } from '#files/blobs'

/** True when the image was attached to the composer. */
export async function pasteImage(address: unknown, name?: string): Promise<boolean> {
  const { handleFiles } = late
  if (typeof address !== 'string' || !address.startsWith('data:image/') || !handleFiles) return false
  const attach = async () => {
    const file = fileFrom(address, name || 'pasted-image.png')
    if (file) await handleFiles([file])
    return file !== null
  }
  return guard('Taking a pasted image', attach, false)
}
