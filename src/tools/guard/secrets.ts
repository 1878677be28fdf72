import { isPlainRecord } from '#rules/record'

/** Stands in the place of a secret in whatever is handed on. */
export const hidden = '[redacted]'

const secretName =
  /api.?key|(?:access|refresh|session).?token|(?:private|session|install).?key|authorization|password|passwd|secret(?!ar[iy]|.?handle)|credential|cookie/i

/** Whether a field is called after a secret. "token" alone may as well count words, and a handle tells only where one lies. */
export function isSecretName(name: string): boolean {
  return secretName.test(name)
}

/** A credential as headers write it, and the keys and tokens that services hand out. */
const shapes =
  /\bbearer\s+[\w.~+/-]+=*|\b(?:[rs]k|gh[pousr]?)_\w{12,}|(?<![\w-])(?:(?:sk-|pk_|tvly-)[\w-]{18,}|(?:gsk_|e2b_|AIza)[\w-]{20,}|AKIA[A-Z\d]{16}(?!\w))/gi

/** "sk_stream_wait_memory" is a name in a program, and "sk-xxxxxxxx" stands for a key that somebody else has. */
const madeOfWords = /^[A-Za-z\d]+(?:[_-]+(?:[a-z]{1,11}\d{0,2}|[A-Z]{1,11}\d{0,2}|\d{1,4})){2,}$/
const placeholder = /(?<!x)x{8,}$|(?:^|[_-])your[_-]/i

/** "The bearer of bad news" carries no token: a real one mixes letters with digits, or small with large ones. */
function isOrdinary(found: string): boolean {
  const [, token] = /^bearer\s+(.*)$/is.exec(found) ?? []
  if (!token) return madeOfWords.test(found) || placeholder.test(found)
  const isMixed = /[a-z]/i.test(token) && /\d/.test(token) && token.length >= 8
  return placeholder.test(token) || !(isMixed || (token.length >= 20 && /[a-z][A-Z]/.test(token)))
}

export function holdsSecret(text: string): boolean {
  for (const [found] of text.matchAll(shapes)) if (!isOrdinary(found)) return true
  return false
}

export function hideSecrets(text: string, mask: string = hidden): string {
  return text.replace(shapes, (found) => (isOrdinary(found) ? found : mask))
}

export interface Finding {
  path: string
  kind: 'sensitive-key' | 'secret-like-text' | 'not-examined'
}

const mostLevels = 18
const mostValues = 100_000
const mostFindings = 200

/**
 * Where a value holds secrets, in the order in which it is written. What is too deep or too much to be read counts as a
 * finding, since nobody knows what stands there. `isSpared` tells which values of a secret-named field are no secrets.
 */
export function findSecrets(value: unknown, isSpared: (value: unknown) => boolean = () => false): Finding[] {
  const findings: Finding[] = []
  let left = mostValues
  const notExamined = (path: string) => {
    if (findings.at(-1)?.kind !== 'not-examined') findings.push({ path, kind: 'not-examined' })
  }
  const walk = (node: unknown, path: string, level: number): void => {
    if (findings.length >= mostFindings) return
    if (typeof node === 'string') {
      if (holdsSecret(node)) findings.push({ path, kind: 'secret-like-text' })
      return
    }
    if (typeof node !== 'object' || node === null) return
    if (level > mostLevels) {
      notExamined(path)
      return
    }
    const entries = Array.isArray(node) ? node.entries() : Object.entries(node)
    for (const [key, member] of entries) {
      left -= 1
      if (left < 0) {
        notExamined(path)
        return
      }
      const place = typeof key === 'number' ? `${path}[${key}]` : path ? `${path}.${key}` : key
      if (typeof key === 'number' || !isSecretName(key)) walk(member, place, level + 1)
      else if (!isSpared(member)) findings.push({ path: place, kind: 'sensitive-key' })
    }
  }
  walk(value, '', 0)
  return findings
}

/** "credentialsIncluded: false" says that there is no secret. */
export function isFlag(value: unknown): boolean {
  return value === null || value === undefined || typeof value === 'boolean'
}

/**
 * The whole value with its secrets masked; the value itself when there are none. Only plain records and lists are copied,
 * so functions, files and elements of the page stay what they are.
 */
export function withoutSecrets<Value>(value: Value): Value {
  const copies = new Map<unknown, unknown>()
  const copy = (node: unknown): unknown => {
    if (typeof node === 'string') return hideSecrets(node)
    if (!Array.isArray(node) && !isPlainRecord(node)) return node
    if (copies.has(node)) return copies.get(node)
    const made: unknown = Array.isArray(node) ? [] : {}
    copies.set(node, made)
    for (const [key, member] of Object.entries(node)) {
      const isSecret = !Array.isArray(node) && isSecretName(key) && !isFlag(member)
      // Defined, not set: "__proto__" is a name like any other here.
      const field = { value: isSecret ? hidden : copy(member), enumerable: true, writable: true, configurable: true }
      Object.defineProperty(made, key, field)
    }
    return made
  }
  return findSecrets(value, isFlag).length > 0 ? (copy(value) as Value) : value
}
