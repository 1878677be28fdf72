import { codeAndProse } from '#rules/answers/fences'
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
  return codeAndProse(hideKeys(safely(() => textOf(value), '')))
    .map(({ isCode, text }) => (isCode ? text : maskNamedValues(text, spokenOf)))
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
function maskNamedValues(text: string, spared?: RegExp): string {
  return namedValueSteps.reduce((rest, step) => safely(() => step(rest, spared), rest), text)
}

/**
 * Other values are not passed over whole: logs write `"body": "{"api_key": "…"}"`, and JSON inside of JSON has a
 * backslash before each quote.
 */
function maskQuotedPairs(text: string): string {
  const endOfValue = closingQuotes(text)
  let masked = ''
  let done = 0
  for (const { 0: head, 1: written = '', index } of text.matchAll(/"([^"]+)"\s*:\s*(?=\\*")/g)) {
    if (index < done) continue
    const depth = slashesBefore(written, written.length)
    const name = written.slice(0, written.length - depth)
    const end = secretName129(name) ? endOfValue(text.indexOf('"', index + head.length) + 1, depth) : -1
    if (end < 0) continue
    const quote = `${'\\'.repeat(depth)}"`
    masked += `${text.slice(done, index)}"${name}${quote}: ${quote}${MASK}${quote}`
    done = end + 1
  }
  return masked + text.slice(done)
}

/** Finds the quote that ends a value. Inside the value it has more backslashes than `depth`, the number at its ends. */
function closingQuotes(text: string): (start: number, depth: number) => number {
  /** What was never closed once is not looked for again from each later place. */
  const neverClosed = new Set<number>()
  return (start, depth) => {
    const next = text.indexOf('"', start)
    if (neverClosed.has(depth)) return next
    for (let end = next; end >= 0; end = text.indexOf('"', end + 1)) {
      if (slashesBefore(text, end) % (2 * depth + 2) === depth) return end
    }
    neverClosed.add(depth)
    return next
  }
}

function slashesBefore(text: string, end: number): number {
  let start = end
  while (text[start - 1] === '\\') start -= 1
  return end - start
}

/**
 * Up to the next pair or the end of the code; a hidden key counts as one sign, though there is a blank in it. Programs
 * that are spoken of stay: "token == null", "key => key.id" and "key={item.id}" assign nothing.
 */
const assignedValue = /(?!={1,2}\s|>|\{)[ \t]*(?=[^\s;&,"'`])[^\s;&,"'`[]*(?:\[(?:key hidden\])?[^\s;&,"'`[]*)*/y
const plainValue = /[ \t]*[^\s;&,"'=]*/y

/**
 * "The primary key = the column that names a row", "1 token = 4 characters": in an answer, a word or a small number with
 * a sentence behind it explains a key or a token. Passwords may well be words.
 */
const spokenOf =
  /(?<!(?:password|passwd|secret)[ \t]*=)(?:[ \t]+(?:\p{L}[\p{L}'’]*|\d{1,3}(?:\.\d+)?)[,;]?[ \t]+[\p{L}(]|[ \t]*(?!\p{sc=Latin})\p{L})/iuy

/**
 * "name = value" becomes "name=***" where the name names a credential. Walked from sign to sign: a pattern would begin
 * anew at each letter of a long text.
 */
function maskAssignments(text: string, spared?: RegExp): string {
  let masked = ''
  let done = 0
  /** The end of the last value, where the next name may begin. */
  let border = 0
  for (let sign = text.indexOf('='); sign >= 0; sign = text.indexOf('=', Math.max(sign + 1, border))) {
    let start = sign
    while (start > border && /[\w$. \t-]/.test(text[start - 1]!)) start -= 1
    const name = text.slice(start, sign).trim()
    const secret = secretName129(name) && !startsAt(spared, text, sign + 1)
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

function startsAt(pattern: RegExp | undefined, text: string, place: number): boolean {
  if (!pattern) return false
  pattern.lastIndex = place
  return pattern.test(text)
}

/**
 * User name and password of an address. People write an "@" into a password without escaping it. Where no blank parts an
 * address from a mail address, as in Chinese or in a table, what stands between them is no user.
 */
const userPart =
  /(?<=[a-z][a-z0-9+.-]*:\/\/)(?![@/])[\w.~%!$*+=\p{sc=Latin}-]*(?::[!$-&(-+.0-;=A-_a-{}~\p{sc=Latin}-]*)?@(?:[!$-&(-+.0-;=A-_a-{}~\p{sc=Latin}-]*@)*/giu

function maskUserParts(text: string): string {
  return text.replace(userPart, `${MASK}@`)
}

/** "Bearer" as headers write it; in small letters it may be a word of a sentence, unless something long follows. */
function hideBearers(text: string): string {
  return text.replace(/\b(bearer)\s+([\w.~+/=-]+)/gi, (found, word: string, token: string) =>
    word === 'Bearer' || token.length >= 16 ? `${word} [hidden]` : found,
  )
}

/** Also in `'key' => 'abc'`, `**Key:** abc`, `config["key"] = "abc"` and `let key: string = "abc"`. */
const secretName = /(?<![\w.-])(?=[\w.-]*?(?:key|token|secret|password))[\w.-]+[\\"'`*”’»\]]{0,9}/
const equals = /\s*(?:(?<=["']\s?)=>|:=|:\s*\w{1,30}\s*=|[:=：＝](?!={1,2}\s)|%3[AD])\s*(?:\*{1,3}\s+)?/
const secretValues = [
  /\[key hidden\]/,
  /\[[^[\]]*\]/,
  // Lines that YAML sets off.
  /[|>][+-]?[ \t]*(?:\n[ \t]+[^\n]*)+/,
  /"[^"\\]*(?:\\.[^"\\]*)*"/,
  /'[^'\\]*(?:\\.[^'\\]*)*'/,
  /`[^`]*`/,
  /“[^”]*”/,
  // Of a record the fields have names of their own.
  /(?!\{\s*["'}])[\\"']*[^\s"'<>`]+/,
]
const secretField = new RegExp(
  `(${secretName.source}${equals.source})(${secretValues.map(({ source }) => source).join('|')})`,
  'gis',
)

function hideSecretFields(text: string): string {
  return text.replace(secretField, (_, field: string, value: string) => {
    const quote = /^["'`]/.exec(value)?.[0] ?? ''
    return `${field}${quote}[hidden]${quote}`
  })
}

const dataSecret =
  /(?<![a-z0-9])(api[_-]?key|token|password|passwd|secret|private[_-]?key|access[_-]?key)(?!\w)\\*["']?[ \t]*[:=][ \t]*\\*["']?/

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
