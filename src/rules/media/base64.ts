/** In steps: a function takes only so many arguments. */
const step = 0x8000

/** A letter for each byte. */
export function lettersOf(bytes: Uint8Array): string {
  let letters = ''
  for (let at = 0; at < bytes.length; at += step) {
    letters += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + step))
  }
  return letters
}

export function bytesOfLetters(letters: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(letters.length)
  for (let at = 0; at < letters.length; at += 1) bytes[at] = letters.charCodeAt(at)
  return bytes
}

export function base64Of(bytes: Uint8Array): string {
  return btoa(lettersOf(bytes))
}

/** Throws for what isn't Base64. */
export function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  return bytesOfLetters(atob(base64))
}
