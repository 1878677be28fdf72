/** In steps: a function takes only so many arguments. */
const step = 0x8000

export function dataUrlOf(bytes: Uint8Array, type: string): string {
  let letters = ''
  for (let at = 0; at < bytes.length; at += step) letters += String.fromCharCode(...bytes.subarray(at, at + step))
  return `data:${type};base64,${btoa(letters)}`
}
