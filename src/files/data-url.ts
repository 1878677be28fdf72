/** In steps: a function takes only so many arguments. */
const step = 0x8000

export function dataUrlOf(bytes: Uint8Array, type: string): string {
  let letters = ''
  for (let at = 0; at < bytes.length; at += step) letters += String.fromCharCode(...bytes.subarray(at, at + step))
  return `data:${type};base64,${btoa(letters)}`
}

export function blobOf(dataUrl: string): Blob {
  const letters = atob(dataUrl.slice(dataUrl.indexOf(',') + 1))
  const bytes = new Uint8Array(letters.length)
  for (let at = 0; at < letters.length; at += 1) bytes[at] = letters.charCodeAt(at)
  return new Blob([bytes], { type: /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'image/png' })
}
