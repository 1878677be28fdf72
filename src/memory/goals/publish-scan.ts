import type { Idea } from '#core/records'
import { redactSecrets } from '#rules/safety/redact'

/** What would be public with an idea, and should not be. It says what kind of thing it has found, never the thing itself. */

/** Their numbers look like those of telephones. */
const otherNumbers = [
  /(?<!\d)\d{4}-\d{1,2}-\d{1,2}(?:[ T]\d{1,2}:\d{2})?(?!\d)/g,
  /(?<!\d)\d{1,2}[./]\d{1,2}[./](?:19|20)?\d{2}(?:,? \d{1,2}:\d{2})?(?!\d)/g,
  /(?<![\d+(])(?:19|20)\d{2}(?:[ ,/–-]+(?:19|20)\d{2})+(?!\d)/g,
  /(?<![\d+.])[1-9]\d{0,2}(?:\.\d{3})+(?![\d.])/g,
]
const longNumber = /\+?\d[\d \t().-]{8,}\d/g
const fewestDigits = 9

function holdsPhone(text: string): boolean {
  const rest = otherNumbers.reduce((left, pattern) => left.replace(pattern, '#'), text)
  return (rest.match(longNumber) ?? []).some((found) => found.replace(/\D/g, '').length >= fewestDigits)
}

const keys = /(?<![a-z\d])(?:sk-[a-z\d]{8,}|xox[abprs]-[a-z\d-]{8,}|gh[opsu]_[a-z\d]{20,}|AKIA[A-Z\d]{16})/i
/** "The secret: patience" gives nothing away. */
const passwords =
  /(?:password|passwd|passwort|kennwort|contraseña|mot de passe|密码|api[_-]?key)\s*[:=：]\s*\S{6,}|secret\s*[:=]\s*(?=\S*\d)\S{6,}/i

const kinds: readonly [kind: string, holds: (text: string) => boolean][] = [
  ['a key or token', (text) => keys.test(text)],
  ['a password or key', (text) => passwords.test(text) || redactSecrets(text) !== text],
  ['an email address', (text) => /[a-z\d._%+-]+@[a-z\d.-]+\.[a-z]{2,}/i.test(text)],
  ['a phone number', holdsPhone],
  ['a long secret-looking string', (text) => /(?<!\w)[a-f\d]{32,}(?!\w)/i.test(text)],
]

/** The kind of thing that must not be public; empty without one. */
export function scanPublish105(text: string): string {
  return kinds.find(([, holds]) => holds(text))?.[0] ?? ''
}

/** Why an idea can't be published, in words for the user; empty when it can. */
export function publishCheck105({ title, body }: Pick<Idea, 'title' | 'body'>): string {
  const kind = scanPublish105(`${title}\n${body}`)
  return (
    kind &&
    `This idea cannot be published — it contains ${kind}. Remove that and try again, or save it as a new version.`
  )
}
