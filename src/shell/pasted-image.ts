import { guard } from '#core/guard'
import { late } from '#core/late'

/** True when the image was attached to the composer. */
export async function pasteImage(dataUrl: unknown, name?: string): Promise<boolean> {
  const { handleFiles } = late
  if (typeof dataUrl !== 'string' || !dataUrl.startsWith('data:image/') || !handleFiles) return false
  const attach = async () => {
    const [head = '', data = ''] = dataUrl.slice('data:'.length).split(',', 2)
    const bytes = Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0))
    await handleFiles([new File([bytes], name || 'pasted-image.png', { type: head.split(';')[0] || 'image/png' })])
    return true
  }
  return guard('Taking a pasted image', attach, false)
}
