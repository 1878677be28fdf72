import { guard } from '#core/guard'
import { late } from '#core/late'

declare global {
  interface Window {
    __vexoraPasteImage?: typeof pasteImage
  }
}

/** The Android app watches the clipboard itself, since its web view gives the page no pasted images. */
export function takePastedImages(): void {
  window.__vexoraPasteImage = pasteImage
}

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
