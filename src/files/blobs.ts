/** The bytes of made files, by the address that the page gave them. Both end with the page. */
export const blobRegistry: Map<string, Blob> = new Map()

/** Keeps the bytes of a file under its address, so that it can be handed over, and a dead address be told from a live one. */
export function trackBlob(url: string, blob?: Blob | null): string {
  if (url && blob) blobRegistry.set(url, blob)
  return url
}
