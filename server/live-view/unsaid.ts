import { safely } from '#rules/text'

/** What a user has entrusted to one page of the browser. It is struck out of all that this page lets anybody know. */
export interface Unsaid {
  add(secret: string): void
  isIn(text: string): boolean
  /** A copy without it, however deep it lies. */
  strike<T>(value: T): T
}

export const struck = '••••••'

export function openUnsaid(): Unsaid {
  const known = new Map<string, string[]>()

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
      // The longest first, or a part of it would stay.
      known.set(
        secret,
        [...new Set(formsOf(secret))].sort((one, other) => other.length - one.length),
      )
    },
    isIn: (text) => strikeText(text) !== text,
    strike: <T>(value: T) => (known.size > 0 ? (strike(value) as T) : value),
  }
}

/** As it stands in a page, an address, a form that is sent, JSON and markup. */
function formsOf(secret: string): string[] {
  const inMarkup = secret.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')
  return [
    secret,
    secret.replace(/\s+/g, ' ').trim(),
    safely(() => encodeURIComponent(secret), ''),
    new URLSearchParams({ a: secret }).toString().slice(2),
    JSON.stringify(secret).slice(1, -1),
    inMarkup,
    inMarkup.replace(/"/g, '&quot;'),
    Buffer.from(secret).toString('base64'),
  ].filter(Boolean)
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
