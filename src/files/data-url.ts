/*
 * Turns bytes into a base64 data URL, and such a URL back into a Blob.
 */
import { base64Of, bytesOf } from '#rules/media/base64'

export function dataUrlOf(bytes: Uint8Array, type: string): string {
  return `data:${type};base64,${base64Of(bytes)}`
}

/**
 * A URL that names no type, such as `data:;base64,eHg=`, gives an `image/png`.
 */
export function blobOf(dataUrl: string): Blob {
  const bytes = bytesOf(dataUrl.slice(dataUrl.indexOf(',') + 1))
  return new Blob([bytes], { type: /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'image/png' })
}
