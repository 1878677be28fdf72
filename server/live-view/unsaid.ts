/** What a user has entrusted to one page of the browser. It is struck out of all that this page lets anybody know. */
export interface Unsaid {
  add(secret: string): void
  isIn(text: string): boolean
  /** A copy without it, however deep it lies. */
  strike<T>(value: T): T
}

export const struck = '••••••'

export function openUnsaid(): Unsaid {
  const known = new Set<string>()
  const patterns: RegExp[] = []

  const strikeText = (text: string) => patterns.reduce((rest, pattern) => rest.replace(pattern, struck), text)

  function strike(value: unknown): unknown {
    if (typeof value === 'string') return strikeText(value)
    if (Array.isArray(value)) return value.map(strike)
    if (!value || typeof value !== 'object') return value
    return Object.fromEntries(Object.entries(value).map(([name, inner]) => [strikeText(name), strike(inner)]))
  }

  return {
    add(secret) {
      if (known.has(secret)) return
      known.add(secret)
      // The longest first, or a part of it would stay.
      const forms = [...new Set(formsOf(secret))].sort((one, other) => other.length - one.length)
      patterns.push(new RegExp(forms.map((form) => alone(form, secret)).join('|'), 'gu'))
    },
    isIn: (text) => strikeText(text) !== text,
    strike: <T>(value: T) => (patterns.length > 0 ? (strike(value) as T) : value),
  }
}

/** As it stands in a page, an address, a form that is sent, JSON and markup. */
function formsOf(secret: string): string[] {
  const inAddress = encodeURIComponent(secret)
  const inForm = new URLSearchParams({ a: secret }).toString().slice(2)
  const inMarkup = secret.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')
  return [
    secret,
    secret.replace(/\s+/g, ' ').trim(),
    inAddress,
    inForm,
    JSON.stringify(secret).slice(1, -1),
    inMarkup,
    inMarkup.replace(/"/g, '&quot;'),
    Buffer.from(secret).toString('base64'),
  ].filter(Boolean)
}

/** A password that is a plain word or a short number would otherwise be struck out of the middle of other words. */
function alone(form: string, secret: string): string {
  const pattern = form.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&')
  const isStrong = secret.length >= 8 && /[^\p{L}]/u.test(secret) && /\D/.test(secret)
  return isStrong ? pattern : `(?<![\\p{L}\\p{N}])${pattern}(?![\\p{L}\\p{N}])`
}
