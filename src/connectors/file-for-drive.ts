import { base64Of } from '#rules/media/base64'

/** In bytes: a file goes to Drive as one JSON message, which may not be larger. */
const largest = 10_000_000

/** As Drive is sent it. Null for one that is too large. */
export async function fileForDrive(
  file: File,
): Promise<{ content: string; encoding: 'base64'; mimeType: string } | null> {
  if (file.size > largest) return null
  const content = base64Of(new Uint8Array(await file.arrayBuffer()))
  return { content, encoding: 'base64', mimeType: file.type || 'application/octet-stream' }
}
