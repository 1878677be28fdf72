import { bytesOf } from '#rules/media/base64'

/** The bytes of made files, by the address that the page gave them. Both end with the page. */
export const blobRegistry: Map<string, Blob> = new Map()

/** Keeps the bytes of a file under its address, so that it can be handed over, and a dead address be told from a live one. */
export function trackBlob(url: string, blob?: Blob | null): string {
  if (url && blob) blobRegistry.set(url, blob)
  return url
}

/** The file that the Android app hands over as a data address. Null for any other text. */
export function fileFrom(address: string, name: string, type = ''): File | null {
  const [, head, content] = /^data:([^,]*),(.*)$/s.exec(address) ?? []
  if (head === undefined || content === undefined) return null
  return new File([bytesOf(content)], name, { type: type || head.split(';')[0] || 'application/octet-stream' })
}
