import { isPrivateHost, rawHost } from '#rules/pages/addresses'

/** The address of a server as people type it: "localhost:11434" and "models.example/v1" mean one too. */
export function typedAddress(text: string): string {
  const typed = text.trim()
  if (!typed || /^[a-z][a-z\d+.-]*:\/\//i.test(typed)) return typed
  const host = rawHost(typed)
  return `${isPrivateHost(host) || !host.includes('.') ? 'http' : 'https'}://${typed}`
}

/** A key as it was meant: what is copied often brings a line break, or a sign that nobody sees. */
export function typedKey(text: string): string {
  return text.replace(/[\p{Cc}\p{Cf}]/gu, '').trim()
}

/** Keys travel in the head of a request, which takes no "–" that a word processor has made of "-". */
export function isKey(text: string): boolean {
  return /^[ -~]*$/.test(text)
}
