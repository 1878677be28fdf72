const credentialWords = new Set('key token secret password passwd auth credential bearer apikey privatekey'.split(' '))

/** True when one of the words in a field name, such as "apiKey" or "x-api-key", names a credential. */
export function secretName129(name: unknown): boolean {
  const words = String(name ?? '')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .split(/[-_.\s]+/)
  return words.some((word) => credentialWords.has(word.toLowerCase()))
}
