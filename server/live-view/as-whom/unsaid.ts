import { keepLatest } from '#rules/keep-latest'
import { safely } from '#rules/text'

/** What a user has entrusted to one page of the browser. It is struck out of all that this page lets anybody know. */
export interface Unsaid {
  add(secret: string): void
  /** The same for a field that is still being filled in: what stands there now makes room for what stood there before. */
  follow(field: string, secret: string): void
  isIn(text: string): boolean
  /** A copy without it, however deep it lies. */
  strike<T>(value: T): T
}

export const struck = '••••••'

/** The first letters of a password are no secret yet. */
const shortest = 3
const mostTyped = 200

export function openUnsaid(): Unsaid {
  const given = new Set<string>()
  const typed = new Set<string>()
  const fields = new Map<string, string>()
  /** The longest first, or a part of it would stay. */
  let known: (readonly [secret: string, forms: string[]])[] = []
  const learn = () => {
    const all = [...new Set([...given, ...typed])].sort((one, other) => other.length - one.length)
    known = all.map((secret) => [secret, formsOf(secret)])
  }

  // No pattern is made of a secret: an error about it would quote it.
  const strikeText = (text: string) => {
    let rest = text
    for (const [secret, forms] of known)
      for (const form of forms) rest = isStrong(secret) ? rest.replaceAll(form, struck) : strikeAlone(rest, form)
    return rest
  }

  function strike(value: unknown): unknown {
    if (typeof value === 'string') return strikeText(value)
    if (Array.isArray(value)) return value.map(strike)
    if (!value || typeof value !== 'object') return value
    return Object.fromEntries(Object.entries(value).map(([name, inner]) => [strikeText(name), strike(inner)]))
  }

  return {
    add(secret) {
      given.add(secret)
      learn()
    },
    follow(field, secret) {
      const before = fields.get(field) ?? ''
      if (secret === before) return
      fields.set(field, secret)
      // With one letter more it is the same password. Else it may have been sent as it was.
      if (secret.startsWith(before)) typed.delete(before)
      if (secret.length >= shortest) typed.add(secret)
      // The oldest gives way.
      keepLatest(typed, mostTyped)
      keepLatest(fields, mostTyped)
      learn()
    },
    isIn: (text) => strikeText(text) !== text,
    strike: <T>(value: T) => (known.length > 0 ? (strike(value) as T) : value),
  }
}

/** As it stands in a page, an address, a form that is sent, JSON and markup. */
function formsOf(secret: string): string[] {
  const inMarkup = secret.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')
  const forms = [
    secret,
    secret.replace(/\s+/g, ' ').trim(),
    safely(() => encodeURIComponent(secret), ''),
    new URLSearchParams({ a: secret }).toString().slice(2),
    JSON.stringify(secret).slice(1, -1),
    inMarkup,
    inMarkup.replace(/"/g, '&quot;'),
    btoa(String.fromCharCode(...new TextEncoder().encode(secret))),
  ]
  return [...new Set(forms.filter(Boolean))].sort((one, other) => other.length - one.length)
}

const isStrong = (secret: string) => secret.length >= 8 && /[^\p{L}]/u.test(secret) && /\D/.test(secret)

/** A password that is a plain word or a short number would otherwise be struck out of the middle of other words. */
function strikeAlone(text: string, form: string): string {
  const [first = '', ...others] = text.split(form)
  return others.reduce((before, after) => {
    const isPart = /[\p{L}\p{N}]$/u.test(before) || /^[\p{L}\p{N}]/u.test(after)
    return before + (isPart ? form : struck) + after
  }, first)
}
