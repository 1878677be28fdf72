/*
 * Turns what a connected service has answered into a few plain lines, or into one sentence when it
 * failed. The answer is unwrapped first: a failure is looked up in a table of sentences, and a
 * success hands on its `result`. A list is then written by the fields it is known to have, while a
 * record is tried against a row of shapes, of which the first that returns a text wins. The order
 * within those rows therefore decides what is said. Texts are cut and lists shortened on the way,
 * so the outcome is for reading and can't be parsed back.
 */
import type { ConnectorAnswer } from '#connectors/ask-service'
import { wholeCommit } from '#connectors/commit-in-lines'
import { userZone } from '#core/zone'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { clockText } from '#rules/time/calendar'

/** What can be said of one shape of a result; nothing, when it is none of that shape. */
export type Shape = (result: Readonly<Record<string, unknown>>) => string | undefined

/**
 * Sentences by error code. A function stands where the sentence takes in something from the
 * answer, and it must cope with an answer that lacks that field.
 */
type Words = Readonly<Record<string, string | ((answer: Partial<ConnectorAnswer>) => string)>>

/**
 * In characters: the limit for a long text, for JSON on one line and for the indented JSON that is
 * the last resort.
 */
export const longest = 4000
const fewest = 10

/**
 * For a code that the table in use doesn't know, and for something thrown that carries no code. An
 * answer that is empty altogether gets a sentence of its own in `errorLine`.
 */
const noAnswer = 'The service did not answer that just now.'

const errors: Words = {
  not_connected: 'That service is not connected yet — connect it in its Settings row first.',
  token_invalid: 'The sign-in for that service has expired — reconnect it in its Settings row.',
  scope_missing: 'That needs a permission the service has not granted — open its Settings row and add the permission.',
  key_storage_unavailable: 'API-key storage is not set up on the Worker yet.',
  unknown_service: 'That service can’t be connected yet.',
  unknown_op: 'That action is not available for this service.',
  // With `missing` set to "date" it ends in "request (date)."; without it the brackets go too, and
  // the sentence still closes properly.
  invalid_request: ({ missing }) => `Something is missing from that request${inBrackets(missing)}.`,
  not_found: 'That item was not found on the service.',
  provider_refused: ({ detail }) => `The service refused that${inBrackets(detail)}.`,
  provider_rate_limited: 'The service is busy — try again in a moment.',
  blocked_host: 'That service is not on the approved list.',
}

/**
 * The shared sentences are spread first, so that a code written below them replaces the shared
 * one. A code that is only in another table, such as `not_configured`, ends as `noAnswer` here.
 */
const mailErrors: Words = {
  ...errors,
  unknown_alias: 'That send-as address is not on the Gmail account.',
  // The trim takes away the space that is left at the end when there is no `detail`.
  google_native: ({ detail }) =>
    `That file lives in Google Docs, Sheets or Slides — open it in its own app instead. ${detail ?? ''}`.trim(),
  sheet_guard: ({ detail }) =>
    `That is a Google Sheet — a whole-file upload would discard its other tabs. ${detail || 'Add rows or update a range instead.'}`,
  request_too_large: ({ detail }) => `${detail || 'That file is over the cap'}.`,
  unsubscribe_mailto: ({ address }) => `That sender only offers unsubscribe by email${inBrackets(address)}.`,
}

const uploadErrors: Words = {
  ...errors,
  not_configured: 'That service is not set up on the Worker yet — the app owner needs to register it first.',
  use_upload: 'That action uploads a file — use the upload button in its detail screen.',
  host_not_allowed: 'That link is not on the approved list, so it was not fetched — the link itself is shown above.',
  request_too_large: 'That file is over the 25 MB cap.',
}

/**
 * Differs from the uploads in one sentence: the size limit is told by the server's `detail`, where
 * the other table names a fixed 25 MB.
 */
const driveErrors: Words = {
  ...uploadErrors,
  request_too_large: ({ detail }) => `${detail || 'That file is over the cap'}.`,
}

export const errLine112 = (answer: unknown): string => errorLine(mailErrors, answer)
export const errLine113 = (answer: unknown): string => errorLine(uploadErrors, answer)
export const errLine114 = (answer: unknown): string => errorLine(driveErrors, answer)

/** One sentence for an answer that is a failure, or for what was thrown in its place. */
function errorLine(words: Words, answer: unknown): string {
  // Has to come before the check of `ok`: null, undefined or an empty text has no code to look up.
  if (!answer) return 'The service did not answer.'
  const { ok, error } = recordOf(answer)
  if (ok === true) return ''
  // The code comes from outside, so only the table's own keys count. With a plain lookup, a code
  // like "toString" would find the function that each object inherits, and that would be called as
  // if it wrote a sentence.
  const line = typeof error === 'string' && Object.hasOwn(words, error) ? words[error]! : noAnswer
  return typeof line === 'string' ? line : line(recordOf(answer))
}

const inBrackets = (text: unknown) => (text ? ` (${text})` : '')

/** Of a shared list of shapes: what its records are called, what is shown of each, and what it says when empty. */
export function list(name: string, fields: readonly string[], otherwise?: string): Shape {
  // The field is picked by the name given, and anything but an array there means that the shape
  // doesn't fit. An empty array does fit: it gives the sentence for empty lists or, where none was
  // given, the bare JSON "[]".
  return ({ [name]: items }) => {
    if (!Array.isArray(items)) return undefined
    return linesOf(items, fields) || (otherwise ?? compact(items))
  }
}

/**
 * Tells the type and the size only; the content itself is never written out.
 */
const download: Shape = ({ base64, mime, bytes }) => {
  return base64 ? `Download ready — ${mime || 'file'}, ${bytes || 0} bytes.` : undefined
}

const account: Shape = ({ account }) => {
  if (!account) return undefined
  const { keyFingerprint, plan } = recordOf(account)
  return `Connected as ${keyFingerprint ? `key ••••${keyFingerprint}` : 'API key'} — ${plan || ''}.`
}

/** A mail names the hour of its sender's clock. */
function byOwnClock(mail: unknown): unknown {
  // Only a positive number in `at` replaces `date`, with the time in the user's zone. Any other
  // mail passes unchanged and keeps the date it came with. The mail is copied, not altered.
  const { at } = recordOf(mail)
  return typeof at === 'number' && at > 0 ? { ...recordOf(mail), date: clockText(at, userZone()) } : mail
}

/**
 * Tried from the top. The lists stand before `count`, so a result that has both messages and a
 * count is shown as messages.
 */
const shapes112: readonly Shape[] = [
  download,
  ({ messages }) =>
    Array.isArray(messages)
      ? linesOf(messages.map(byOwnClock), ['subject', 'from', 'date']) || 'No messages found.'
      : undefined,
  list('items', ['summary', 'start'], 'No events found.'),
  list('files', ['name', 'mimeType'], 'No files found.'),
  list('notes', ['title', 'created_at'], 'No notes found.'),
  ({ records }) => {
    // `list` won't do here, because the values lie one level deeper, under `fields` of each
    // record.
    if (!Array.isArray(records)) return undefined
    return joined(first(records).map((record) => bullet(fieldsOf(record)))) || 'No records found.'
  },
  ({ count }) => (typeof count === 'number' ? `${count} unread in Primary.` : undefined),
  account,
]

/** What has a link or a file. */
export const fetched: readonly Shape[] = [
  ({ fetched, reason }) => {
    // Another reason for `fetched: false` isn't explained here, and the result goes on to the
    // shapes that follow.
    if (fetched !== false || reason !== 'host_not_allowed') return undefined
    return 'That link is not on the approved list, so it was not fetched. The link itself is above — open it in the browser to download the result.'
  },
  ({ fetched, url, mime, bytes }) => {
    if (fetched !== true || !url) return undefined
    // Gives for example "(application/pdf, 1200 bytes)". Without a type the brackets are left out,
    // and the size with them.
    return `The result is ready: ${url}${inBrackets(mime && `${mime}${bytes ? `, ${bytes} bytes` : ''}`)}.`
  },
  download,
]

/**
 * The commit stands first, ahead of the lists, and the loose shapes such as `count` stand last, so
 * that they speak only for results in which nothing above was recognised.
 */
export const general: readonly Shape[] = [
  (result) => (isRecord(result.commit) && 'message' in result.commit ? wholeCommit(result) : undefined),
  list('data', ['title', 'name', 'subject', 'summary', 'body']),
  list('results', ['title', 'name', 'label', 'subject', 'summary'], 'No results found.'),
  list('entries', ['name', 'title'], 'No files found.'),
  list('items', ['summary', 'title', 'name', 'start'], 'No items found.'),
  list('files', ['name', 'mimeType'], 'No files found.'),
  list('highlights', ['text', 'title'], 'No highlights found.'),
  list('books', ['title', 'author'], 'No books found.'),
  list('products', ['title', 'name'], 'No products found.'),
  list('orders', ['name', 'id'], 'No orders found.'),
  list('deployments', ['name', 'url', 'state'], 'No deployments found.'),
  list('projects', ['name', 'title'], 'No projects found.'),
  list('designs', ['title', 'name'], 'No designs found.'),
  list('issues', ['title', 'number'], 'No issues found.'),
  list('pulls', ['title', 'number'], 'No pull requests found.'),
  list('commits', ['message', 'sha'], 'No commits found.'),
  ({ events }) => {
    if (!Array.isArray(events)) return undefined
    return joined(first(events).map((event) => bullet(isRecord(event) ? event.text : event))) || 'No build output yet.'
  },
  ({ previews }) => {
    // Unlike the lists, these aren't held to ten; only the text of each is cut.
    if (!Array.isArray(previews)) return undefined
    return joined(previews.filter(isRecord).map(previewLine)) || 'No previews.'
  },
  ({ updated, failed }) => (Array.isArray(updated) || Array.isArray(failed) ? changeLine(updated, failed) : undefined),
  ({ custom_collections: own, smart_collections: smart }) => {
    if (!Array.isArray(own) && !Array.isArray(smart)) return undefined
    // Only the first kind says that it is empty. An empty second kind gives an empty text, which
    // `joined` drops.
    return joined([linesOf(listOf(own), ['title']) || 'No custom collections.', linesOf(listOf(smart), ['title'])])
  },
  list('components', ['name'], 'No components found.'),
  ({ valid }) => (valid === true ? 'The service is connected and answering.' : undefined),
  ({ count }) => (typeof count === 'number' ? `${count} found.` : undefined),
  account,
]

const shapes113: readonly Shape[] = [
  ...fetched,
  ({ state, text }) => (state === 'success' && typeof text === 'string' ? cut(text, longest) : undefined),
  ...general,
]

/**
 * From the most to the least particular: a name with an address must be tried before a name alone,
 * which would fit as well and lose the address.
 */
const shapes114: readonly Shape[] = [
  ({ value }) => {
    if (!Array.isArray(value)) return undefined
    return joined(first(value).map((item) => bullet(driveLine114(item)))) || 'No files found.'
  },
  ({ link }) => (recordOf(link).webUrl ? `Shared link: ${recordOf(link).webUrl}` : undefined),
  ({ name, size, webUrl }) => (name && webUrl ? `${name}${inBrackets(bytesOf(size))} — ${webUrl}` : undefined),
  ({ name, size }) => (name ? `${name}${inBrackets(bytesOf(size))}.` : undefined),
  ({ id, displayName }) => (id && displayName ? `${displayName}.` : undefined),
]

const named = ['title', 'name', 'subject', 'summary']

/** A result in a few plain lines. Both the answer of the server and the `result` in it will do. */
export function formatResult112(_service: string, _op: string, result: unknown): string {
  return unpacked(result, errLine112, (data) => resultText(data, shapes112, (items) => linesOf(items, named)))
}

export function formatResult113(_service: string, _op: string, result: unknown, _params?: unknown): string {
  return unpacked(result, errLine113, (data) => resultText(data, shapes113, (items) => linesOf(items, named)))
}

export function formatResult114(_service: string, _op: string, result: unknown, _params?: unknown): string {
  return unpacked(result, errLine114, (data) => resultText(data, shapes114, namesOf))
}

/**
 * Three kinds of input meet here: a bare value, the server's envelope, and a `result` already
 * taken out of it. A success without `result` is itself treated as the data.
 */
function unpacked(answer: unknown, errorLine: (answer: unknown) => string, text: (data: unknown) => string): string {
  if (!isRecord(answer)) return text(answer)
  if (answer.ok === false) return errorLine(answer)
  return text(answer.ok === true && 'result' in answer ? answer.result : answer)
}

/** The first shape that fits says it; what fits none is shown as it has come. */
export function resultText(
  data: unknown,
  shapes: readonly Shape[],
  linesOfList: (items: readonly unknown[]) => string = (items) => linesOf(items, named),
): string {
  // Null and arrays are dealt with before the shapes, which take a record apart and would fail on
  // null.
  if (data == null) return 'Nothing came back.'
  if (Array.isArray(data)) return linesOfList(data) || compact(data)
  if (!isRecord(data)) return cut(String(data), longest)
  for (const shape of shapes) {
    const text = shape(data)
    // Compared with undefined, since that alone means "not my shape"; an empty text would count as
    // an answer.
    if (text !== undefined) return text
  }
  return cut(JSON.stringify(data, null, 2), longest)
}

/** A line for each of the first ten items, with those of the fields that it has, and where it can be looked at. */
function pickLines(items: readonly unknown[], fields: readonly string[]): string[] {
  // The ten are taken before those without a known field drop out, so fewer lines than ten can
  // come of a longer list.
  return first(items).flatMap((item) => {
    const parts = isRecord(item) ? fields.map((field) => partOf(item[field])).filter((part) => part !== '') : []
    const link = isRecord(item) && typeof item.link === 'string' ? item.link : ''
    // An address that is cut leads nowhere.
    return parts.length > 0 ? [[bullet(parts.join(' — ')), link].filter(Boolean).join(' — ')] : []
  })
}

export const linesOf = (items: readonly unknown[], fields: readonly string[]): string =>
  pickLines(items, fields).join('\n')

/**
 * Makes one field readable. Zero and false stay, as "0" and "false"; an object speaks only if it
 * is a point in time, as the start of an event is: `dateTime` first, then `date`, which a whole
 * day has. Other objects and arrays give nothing.
 */
function partOf(value: unknown): string {
  if (value == null) return ''
  if (typeof value !== 'object') return String(value)
  const { dateTime, date } = recordOf(value)
  if (typeof dateTime === 'string' && dateTime) return minuteOf(dateTime)
  return typeof date === 'string' ? date : ''
}

/** 2024-05-01T09:30:00Z as 2024-05-01 09:30 */
export const minuteOf = (time: unknown): string => cut(String(time), 16).replace('T', ' ')

/**
 * Ten items at most, without a word about the rest.
 */
export const first = (items: readonly unknown[]): readonly unknown[] => items.slice(0, fewest)
export const joined = (lines: readonly string[]): string => lines.filter(Boolean).join('\n')
/**
 * Only text gets a bullet. Anything else gives an empty line, which `joined` removes, so callers
 * can fall back on their sentence for empty lists.
 */
export const bullet = (text: unknown): string => (typeof text === 'string' && text ? `• ${cut(text, 200)}` : '')
export const compact = (value: unknown): string => cut(JSON.stringify(value), longest)

/** The first three of a record, which are all that people are shown. */
export function fieldsOf(record: unknown): string {
  // In the order in which the record holds them. `{ Title: 'Skate' }` becomes "Title: Skate", and
  // a record without fields an empty text.
  const fields = Object.entries(recordOf(recordOf(record).fields)).slice(0, 3)
  return fields.map(([name, value]) => `${name}: ${cut(textOf(value), 60)}`).join(', ')
}

function previewLine({ format, ok, preview }: Record<string, unknown>): string {
  return `• ${format}: ${ok ? cut(String(preview || 'ready'), 120) : 'failed'}`
}

function changeLine(updated: unknown, failed: unknown): string {
  // Failures are counted in full but named only up to three. Two updated and one failed with id 7
  // and error "gone" read "Updated 2 products — 1 failed: 7 (gone)."
  const [count, failures] = [listOf(updated).length, listOf(failed)]
  const some = failures.filter(isRecord).slice(0, 3)
  const named = some.map(({ id, error }) => `${id} (${error || ''})`).join(', ')
  const trouble = failures.length > 0 ? ` — ${failures.length} failed: ${named}` : ''
  return `Updated ${count} ${count === 1 ? 'product' : 'products'}${trouble}.`
}

/** Lists of files at Microsoft go by one field alone, and go on until ten are found. */
function namesOf(items: readonly unknown[]): string {
  const names = items.map((item) => {
    if (!isRecord(item)) return typeof item === 'string' ? item : ''
    return String([item.name, item.title].find((value) => value && String(value).trim()) ?? '')
  })
  // Blank names are sorted out before ten are taken, the other way round than in `pickLines`.
  return joined(first(names.filter((name) => name.trim())).map(bullet))
}

export function driveLine114(item: unknown): string {
  const { name, id, folder, size, lastModifiedDateTime } = recordOf(item)
  if (!name && !id) return ''
  const changed = lastModifiedDateTime && cut(String(lastModifiedDateTime), 10)
  // Reads like "Plan.docx · 2048 bytes · 2024-05-01". A folder says so in place of its size, and
  // parts that are missing leave no separator behind.
  return [String(name || id), folder ? 'folder' : bytesOf(size), changed].filter(Boolean).join(' · ')
}

/**
 * Only a missing size is left out; an empty file still says "0 bytes".
 */
const bytesOf = (size: unknown) => (size == null ? '' : `${size} bytes`)
