import { stretches } from '#rules/fences'
import { safely, textOf } from '#rules/text'

/** Stands in the place of a whole key. */
const KEY_HIDDEN = '[key hidden]'

/** Stands in the place of a value that its name gives away. */
const MASK = '***'

/**
 * Keys that the page itself carries. There are none, since the relay holds them; a deployment that fills a slot has its
 * value masked everywhere.
 */
export const keySlots: {
  POLLINATIONS_PK?: string
  TAVILY_KEY?: string
  SERPER_KEY?: string
  EXA_KEY?: string
  VISION_KEY_POOL?: { key?: string }[]
} = {}

export function bakedSecretValues(): string[] {
  const { POLLINATIONS_PK, TAVILY_KEY, SERPER_KEY, EXA_KEY, VISION_KEY_POOL = [] } = keySlots
  const values = [POLLINATIONS_PK, TAVILY_KEY, SERPER_KEY, EXA_KEY, ...VISION_KEY_POOL.map((entry) => entry?.key)]
  return values.filter((value) => typeof value === 'string').filter((value) => value.length >= 8)
}

const credentialWords = new Set('key token secret password passwd auth credential bearer apikey privatekey'.split(' '))

/** True when one of the words in a field name, such as "apiKey" or "x-api-key", names a credential. */
export function secretName129(name: unknown): boolean {
  const words = textOf(name)
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .split(/[-_.\s]+/)
  return words.some((word) => credentialWords.has(word.toLowerCase()))
}

/** The text without its secrets, for all that is shown, stored, logged or put into a prompt. Never throws. */
export function redactSecrets(value: unknown): string {
  return maskNamedValues(hideKeys(safely(() => textOf(value), '')))
}

/**
 * For replies, written, kept or shown. Inside code only whole keys go: `token = makeToken()` is a program there, and
 * files are written from it.
 */
export function redactReply(value: unknown): string {
  return stretches(hideKeys(safely(() => textOf(value), '')))
    .map(({ fenced, text }) => (fenced ? text : maskNamedValues(text)))
    .join('')
}

/** For what the user hands on or looks through: it masks more, and a text that cannot be masked is not shown at all. */
export function stripSecrets132(value: unknown): string {
  const steps = [hideKeys, ...namedValueSteps, hideBearers, hideSecretFields]
  return safely(() => steps.reduce((text, step) => step(text), textOf(value)), '[hidden]')
}

const keyShapes = new RegExp(
  `(?<!\\w)(?:${[
    '(?:sk[-_]|pk_)[\\w-]{18,}',
    'gsk_[A-Za-z0-9]{20,}',
    'AIza[\\w-]{20,}',
    'tvly-(?:dev-)?[A-Za-z0-9-]{15,}',
    'e2b_[0-9a-f]{30,}',
  ].join('|')})(?!\\w)`,
  'g',
)

function hideKeys(text: string): string {
  const known = bakedSecretValues().reduce((rest, value) => rest.replaceAll(value, KEY_HIDDEN), text)
  return known.replace(keyShapes, KEY_HIDDEN)
}

const namedValueSteps = [maskQuotedPairs, maskAssignments, maskUserParts]

/** A step that fails does not keep the others from their work. */
function maskNamedValues(text: string): string {
  return namedValueSteps.reduce((rest, step) => safely(() => step(rest), rest), text)
}

/** A quote inside a JSON value is escaped, and what follows it is still the secret. */
const quotedValue = /"[^"\\]*(?:\\.[^"\\]*)*"|"[^"]*"/sy

/** Other values are not passed over whole: logs write `"body": "{"api_key": "…"}"`. */
function maskQuotedPairs(text: string): string {
  let masked = ''
  let done = 0
  for (const { 0: head, 1: name, index } of text.matchAll(/"([^"]+)"\s*:\s*(?=")/g)) {
    quotedValue.lastIndex = index + head.length
    if (index < done || !secretName129(name) || !quotedValue.test(text)) continue
    masked += `${text.slice(done, index)}"${name}": "${MASK}"`
    done = quotedValue.lastIndex
  }
  return masked + text.slice(done)
}

/** Up to the next pair; a hidden key counts as one sign, though there is a blank in it. */
const assignedValue = /[ \t]*(?=[^\s;&,"'])[^\s;&,"'[]*(?:\[(?:key hidden\])?[^\s;&,"'[]*)*/y
const plainValue = /[ \t]*[^\s;&,"'=]*/y

/**
 * "name = value" becomes "name=***" where the name names a credential. Walked from sign to sign: a pattern would begin
 * anew at each letter of a long text.
 */
function maskAssignments(text: string): string {
  let masked = ''
  let done = 0
  /** The end of the last value, where the next name may begin. */
  let border = 0
  for (let sign = text.indexOf('='); sign >= 0; sign = text.indexOf('=', Math.max(sign + 1, border))) {
    let start = sign
    while (start > border && /[\w$. \t-]/.test(text[start - 1]!)) start -= 1
    const name = text.slice(start, sign).trim()
    const secret = secretName129(name)
    const value = secret ? assignedValue : plainValue
    value.lastIndex = sign + 1
    if (!name || !value.test(text)) continue
    if (secret) {
      masked += `${text.slice(done, start)}${name}=${MASK}`
      done = value.lastIndex
    }
    // The value may hold another pair, as in "url=https://example.org/?token=…".
    if (secret || text[value.lastIndex] !== '=') border = value.lastIndex
  }
  return masked + text.slice(done)
}

/** User name and password of an address. People write an "@" into a password without escaping it. */
function maskUserParts(text: string): string {
  return text.replace(/(?<=[a-z][a-z0-9+.-]*:\/\/)[^/@\s]+@(?:[^/@\s?#&,]*@)*/gi, `${MASK}@`)
}

function hideBearers(text: string): string {
  return text.replace(/Bearer\s+[\w.~+/=-]+/g, 'Bearer [hidden]')
}

const secretField = new RegExp(
  [
    /(?<![\w.-])(?=[\w.-]*?(?:key|token|secret|password))([\w.-]+\\?["']?\s*[:=]\s*)/,
    /(\[key hidden\]|"[^"\\]*(?:\\.[^"\\]*)*"|'[^'\\]*(?:\\.[^'\\]*)*'|[\\"']*[^\s"'<>]+)/,
  ]
    .map((part) => part.source)
    .join(''),
  'gis',
)

function hideSecretFields(text: string): string {
  return text.replace(secretField, (_, field: string, value: string) => {
    const quote = /^["']/.exec(value)?.[0] ?? ''
    return `${field}${quote}[hidden]${quote}`
  })
}

const dataSecret =
  /(?<![a-z0-9])(api[_-]?key|token|password|passwd|secret|private[_-]?key|access[_-]?key)(?!\w)["']?[ \t]*[:=][ \t]*["']?/

const secretInData = [
  new RegExp(`${dataSecret.source}[^\\s"'},;]{20}`, 'i'),
  // Where a reply's secret was hidden, a real one stood.
  new RegExp(`${dataSecret.source}\\[key hidden\\]`, 'i'),
]

/**
 * The name of the first secret in a data file, null without one. Short values are placeholders. An underscore before the
 * name is no part of it: in settings files most are called GITHUB_TOKEN or DB_PASSWORD.
 */
export function findSecretInData(text: string): string | null {
  const data = textOf(text)
  for (const pattern of secretInData) {
    const name = pattern.exec(data)?.[1]
    if (name) return name.toLowerCase()
  }
  return null
}
