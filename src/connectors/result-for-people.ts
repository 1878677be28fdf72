/*
 * Turns what a service answered into a few plain lines for people. Each `formatResult…` hands a
 * table of shapes to `resultText`, which tries them from the top and takes the first that returns
 * a text, so the order within a table decides what an answer is taken for. Undefined means "not my
 * shape", whereas a list that fits but has nothing to show gets a sentence of its own. 112, 113
 * and 114 first pass through `unpacked`, which sends failures to an error line and takes the
 * result out of its envelope. What fits no shape comes out as JSON, which `inWords` can retell
 * field by field afterwards. No state is kept between calls.
 */
import { wholeCommit } from '#connectors/commit-in-lines'
import { errLine112, errLine113, errLine114, inBrackets } from '#connectors/failure-in-words'
import { operationLabel } from '#connectors/parameter-labels'
import { userZone } from '#core/zone'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'
import { clockText } from '#rules/time/calendar'

/** What can be said of one shape of a result; nothing, when it is none of that shape. */
type Shape = (result: Readonly<Record<string, unknown>>) => string | undefined

/**
 * The limit for a single text or a piece of JSON, not for a whole answer: bullets have their own
 * limit of 200 characters each, and links behind them are not cut.
 */
const longest = 4000
const fewest = 10

/** Of a shared list of shapes: what its records are called, what is shown of each, and what it says when empty. */
function list(name: string, fields: readonly string[], otherwise?: string): Shape {
  // `name` is the key that is looked up, so one function serves all plain lists. Anything but an
  // array there leaves the answer to the next shape.
  return ({ [name]: items }) => {
    if (!Array.isArray(items)) return undefined
    // Without a sentence for the empty case the list is shown as JSON. An empty `data` thus
    // becomes "[]", which `inWords` knows and turns into "Nothing was found."
    return linesOf(items, fields) || (otherwise ?? compact(items))
  }
}

/**
 * Tells only kind and size; the encoded content stays out of the text.
 */
const download: Shape = ({ base64, mime, bytes }) => {
  return base64 ? `Download ready — ${mime || 'file'}, ${bytes || 0} bytes.` : undefined
}

/**
 * Stands last in its tables, so that a list or a count beside the account is told first.
 */
const account: Shape = ({ account }) => {
  if (!account) return undefined
  const { keyFingerprint, plan } = recordOf(account)
  return `Connected as ${keyFingerprint ? `key ••••${keyFingerprint}` : 'API key'} — ${plan || ''}.`
}

/** A mail names the hour of its sender's clock. */
function byOwnClock(mail: unknown): unknown {
  const { at } = recordOf(mail)
  // Works on a copy, so the answer itself keeps its date. A mail without a positive number in `at`
  // shows the date that it came with.
  return typeof at === 'number' && at > 0 ? { ...recordOf(mail), date: clockText(at, userZone()) } : mail
}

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
    if (!Array.isArray(records)) return undefined
    // A record without fields gives an empty bullet, which `joined` drops. If that leaves nothing,
    // the sentence steps in.
    return joined(first(records).map((record) => bullet(fieldsOf(record)))) || 'No records found.'
  },
  ({ count }) => (typeof count === 'number' ? `${count} unread in Primary.` : undefined),
  account,
]

/** What has a link or a file. */
const fetched: readonly Shape[] = [
  ({ fetched, reason }) => {
    // Only this one reason is explained here. A refusal for another reason goes on to the later
    // shapes.
    if (fetched !== false || reason !== 'host_not_allowed') return undefined
    return 'That link is not on the approved list, so it was not fetched. The link itself is above — open it in the browser to download the result.'
  },
  ({ fetched, url, mime, bytes }) => {
    if (fetched !== true || !url) return undefined
    // The size is told only together with the kind: `image/png` and 9 give "image/png, 9 bytes",
    // but 9 alone is left out.
    return `The result is ready: ${url}${inBrackets(mime && `${mime}${bytes ? `, ${bytes} bytes` : ''}`)}.`
  },
  download,
]

/**
 * A commit has to come first: on GitHub it also carries `files`, and the shape for those would
 * otherwise claim it. Likewise `count` stands behind the lists, so that an answer with both shows
 * its entries and not just their number.
 */
const general: readonly Shape[] = [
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
    // An event may be a record with a `text` or a bare string. `bullet` turns anything else into
    // nothing.
    return joined(first(events).map((event) => bullet(isRecord(event) ? event.text : event))) || 'No build output yet.'
  },
  ({ previews }) => {
    if (!Array.isArray(previews)) return undefined
    return joined(previews.filter(isRecord).map(previewLine)) || 'No previews.'
  },
  ({ updated, failed }) => (Array.isArray(updated) || Array.isArray(failed) ? changeLine(updated, failed) : undefined),
  ({ custom_collections: own, smart_collections: smart }) => {
    // One of the two lists is enough. If the own ones are missing they are reported as none, while
    // missing smart ones simply add no line.
    if (!Array.isArray(own) && !Array.isArray(smart)) return undefined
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
 * The shapes for a single file go from more fields to fewer. Were the one that needs only `name`
 * to come before the one with `webUrl`, the link would be lost.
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
 * An answer that is no record, such as a list or null, goes straight to `text`. With `ok: false`
 * only the error line is asked. The envelope is taken off only where `ok` is true and there is a
 * `result`; any other record is read whole, so a bare result works too.
 */
function unpacked(answer: unknown, errorLine: (answer: unknown) => string, text: (data: unknown) => string): string {
  if (!isRecord(answer)) return text(answer)
  if (answer.ok === false) return errorLine(answer)
  return text(answer.ok === true && 'result' in answer ? answer.result : answer)
}

/** The first shape that fits says it; what fits none is shown as it has come. */
function resultText(
  data: unknown,
  shapes: readonly Shape[],
  linesOfList: (items: readonly unknown[]) => string = (items) => linesOf(items, named),
): string {
  if (data == null) return 'Nothing came back.'
  // A bare list has no field names to match, so it passes by the shapes. If none of its entries
  // can be named, it is shown as JSON.
  if (Array.isArray(data)) return linesOfList(data) || compact(data)
  if (!isRecord(data)) return cut(String(data), longest)
  // Compared with undefined and not by truth, because a shape may rightly return an empty text,
  // and that too ends the search.
  for (const shape of shapes) {
    const text = shape(data)
    if (text !== undefined) return text
  }
  return cut(JSON.stringify(data, null, 2), longest)
}

/** A line for each of the first ten items, with those of the fields that it has, and where it can be looked at. */
function pickLines(items: readonly unknown[], fields: readonly string[]): string[] {
  // The list is cut to ten before entries with nothing to show are dropped, so an eleventh is not
  // moved up to fill a gap. `namesOf` does it the other way round.
  return first(items).flatMap((item) => {
    const parts = isRecord(item) ? fields.map((field) => partOf(item[field])).filter((part) => part !== '') : []
    const link = isRecord(item) && typeof item.link === 'string' ? item.link : ''
    // An address that is cut leads nowhere.
    return parts.length > 0 ? [[bullet(parts.join(' — ')), link].filter(Boolean).join(' — ')] : []
  })
}

const linesOf = (items: readonly unknown[], fields: readonly string[]): string => pickLines(items, fields).join('\n')

/**
 * Plain values are told as they are, 0 and false included. Of an object only a point in time can
 * be shown, with `dateTime` before `date`, as calendars write `{ date: '2024-05-02' }` for a whole
 * day; other objects and lists give an empty text, which `pickLines` leaves out.
 */
function partOf(value: unknown): string {
  if (value == null) return ''
  if (typeof value !== 'object') return String(value)
  const { dateTime, date } = recordOf(value)
  if (typeof dateTime === 'string' && dateTime) return minuteOf(dateTime)
  return typeof date === 'string' ? date : ''
}

/** 2024-05-01T09:30:00Z as 2024-05-01 09:30 */
const minuteOf = (time: unknown): string => cut(String(time), 16).replace('T', ' ')

const first = (items: readonly unknown[]): readonly unknown[] => items.slice(0, fewest)
/**
 * Dropping empty lines here lets callers map freely and put `|| 'No … found.'` behind the call,
 * since a list with nothing to show ends as an empty text.
 */
const joined = (lines: readonly string[]): string => lines.filter(Boolean).join('\n')
/**
 * The cut applies to the text alone, so a whole line may have 202 characters. Numbers get no
 * bullet unless the caller has made text of them.
 */
const bullet = (text: unknown): string => (typeof text === 'string' && text ? `• ${cut(text, 200)}` : '')
const compact = (value: unknown): string => cut(JSON.stringify(value), longest)

/** The first three of a record, which are all that people are shown. */
export function fieldsOf(record: unknown): string {
  // The order in which the service sent the fields decides which three are shown.
  // `result-for-models` uses the same row, for up to 30 records.
  const fields = Object.entries(recordOf(recordOf(record).fields)).slice(0, 3)
  const writer = textOf(recordOf(record).written_by)
  // Whatever somebody has called it stays one row of the list.
  const shown = fields.map(([name, value]) => `${name}: ${cut(oneLine(textOf(value)), 60)}`)
  // The writer comes on top of the three fields and is not cut here, but for people it shares the
  // 200 characters of the bullet.
  return [...shown, ...(writer ? [`By: ${writer}`] : [])].join(', ')
}

function previewLine({ format, ok, preview }: Record<string, unknown>): string {
  return `• ${format}: ${ok ? cut(String(preview || 'ready'), 120) : 'failed'}`
}

function changeLine(updated: unknown, failed: unknown): string {
  // Either list may be missing, as the shape asks for just one of them.
  const [count, failures] = [listOf(updated).length, listOf(failed)]
  // Three failures are named at most, while the number before them counts all: five failures read
  // "5 failed:" with three ids.
  const some = failures.filter(isRecord).slice(0, 3)
  const named = some.map(({ id, error }) => `${id} (${error || ''})`).join(', ')
  const trouble = failures.length > 0 ? ` — ${failures.length} failed: ${named}` : ''
  return `Updated ${count} ${count === 1 ? 'product' : 'products'}${trouble}.`
}

/** Lists of files at Microsoft go by one field alone, and go on until ten are found. */
function namesOf(items: readonly unknown[]): string {
  const names = items.map((item) => {
    if (!isRecord(item)) return typeof item === 'string' ? item : ''
    // A name of nothing but blanks does not count, so the title gets its turn.
    return String([item.name, item.title].find((value) => value && String(value).trim()) ?? '')
  })
  // Nameless entries go before the cut to ten, so ten of them do not hide an eleventh that has a
  // name.
  return joined(first(names.filter((name) => name.trim())).map(bullet))
}

function driveLine114(item: unknown): string {
  const { name, id, folder, size, lastModifiedDateTime } = recordOf(item)
  if (!name && !id) return ''
  const changed = lastModifiedDateTime && cut(String(lastModifiedDateTime), 10)
  // A folder is called one even if it has a size. The day is the first ten characters of the time:
  // 2024-04-30T10:00:00Z gives 2024-04-30.
  return [String(name || id), folder ? 'folder' : bytesOf(size), changed].filter(Boolean).join(' · ')
}

/**
 * Only a missing size is left out; an empty file has "0 bytes".
 */
const bytesOf = (size: unknown) => (size == null ? '' : `${size} bytes`)

/** Of services whose answers look like something else: a feed has events that are no output of a build. */
const ofServices: readonly Shape[] = [
  ({ resolved_url: url, post_id: post, login }) => {
    if (!url) return undefined
    const wall = login ? " — it lands on Facebook's sign-in page, so the post is not public." : ''
    return `That link opens: ${url}${post ? ` (post ${post})` : ''}${wall}`
  },
  ({ feed, events, stories }) => {
    // Both have to be lists. An answer with `events` alone passes on to `general`, where they are
    // lines of a build.
    if (!Array.isArray(feed) || !Array.isArray(events)) return undefined
    const due = linesOf(events, ['name', 'start_time'])
    // Beside a feed the stories are only counted. They are listed by the later shape for
    // `stories`, which is reached when feed or events are missing.
    const told = listOf(stories).length
    const parts = [
      linesOf(feed, ['message', 'created_time']),
      due && `Events:\n${due}`,
      told > 0 ? `${told} page ${told === 1 ? 'story' : 'stories'}.` : '',
    ]
    return joined(parts) || 'Nothing on the feed, no events, no stories.'
  },
  ({ posts }) => {
    if (!Array.isArray(posts)) return undefined
    return joined(records(posts).map(postLine)) || 'No posts found.'
  },
  ({ best_hour: hour, fans_online_at_best_hour: fans, recent_post_times: recent }) => {
    // Three cases differ here: undefined is another kind of answer, null means that Facebook
    // reported no hour, and 0 is midnight and a real hour. A test by truth would lose the last.
    if (hour === undefined) return undefined
    const best =
      hour === null
        ? 'Facebook did not report when fans are online.'
        : `The best time to post is around ${hour}:00 (${fans || 0} fans online).`
    const times = listOf(recent).slice(0, 5).join(', ')
    return joined([best, times && `Recent posts: ${times}`])
  },
  ({ stories }) => {
    if (!Array.isArray(stories)) return undefined
    return joined(records(stories).map(storyLine)) || 'No stories found.'
  },
  list('threads', ['text', 'timestamp'], 'No threads found.'),
  ({ post, replies }) => {
    if (!post || !Array.isArray(replies)) return undefined
    const said = linesOf(replies, ['text', 'timestamp'])
    const text = cut(String(recordOf(post).text || '(no text)'), 300)
    return `${text}\n${said ? `Replies:\n${said}` : 'No replies yet.'}`
  },
  ({ account }) => {
    const { data } = recordOf(account)
    // Without `data` the answer moves on to the `account` shape in `general`, which says
    // "Connected as …". With an empty list the account is shown as JSON.
    return data ? linesOf(listOf(data), ['name']) || compact(account) : undefined
  },
  ({ cancellation_fee: fee }) => {
    if (!fee) return undefined
    const { amount_owed: owed, currency } = recordOf(fee)
    return `Delivery cancelled.${owed ? ` Fee: ${owed} ${currency || ''}.` : ' No fee was charged.'}`
  },
  ({ map, route }) => {
    const { base64, mime, bytes } = recordOf(map)
    // The picture lies inside `map` here, where `download` does not look, as that reads `base64`
    // from the answer itself.
    if (!base64) return undefined
    return `Map ready — ${mime || 'image'}, ${bytes || 0} bytes.${recordOf(route).data ? ' Route ready.' : ''}`
  },
  ({ airport, delays, flights }) => {
    // Null counts as an answer without delays and is told as 0; only a missing field means that
    // this is something else.
    if (!airport || delays === undefined) return undefined
    const listed = counted(listOf(delays).length, 'delay')
    const board = counted(listOf(recordOf(flights).data).length, 'flight')
    return `${nameOf(airport) || 'Airport'} — ${listed} listed, ${board} on the board.`
  },
  ({ operator, flights }) => {
    if (!operator || flights === undefined) return undefined
    // The flights may come as a list or wrapped in `data`; both are counted alike.
    const known = Array.isArray(flights) ? flights : listOf(recordOf(flights).data)
    return `${nameOf(operator) || 'Operator'} — ${counted(known.length, 'scheduled flight')}.`
  },
  ({ devices, routes }) => {
    if (!Array.isArray(devices) || !Array.isArray(routes)) return undefined
    const ways = linesOf(routes, ['network', 'advertised'])
    return joined([linesOf(devices, ['name', 'hostname', 'os']) || 'No devices.', ways && `Routes:\n${ways}`])
  },
  ({ state, status }) => (state && status ? `${part(state)}\n${part(status)}` : undefined),
  ({ ok, vehicles }) => {
    if (ok !== true || typeof vehicles !== 'number') return undefined
    return `Connected — ${counted(vehicles, 'vehicle')} on the account.`
  },
]

/**
 * Comes after `ofServices` in the table, so a `status` with a `state` beside it has already been
 * taken there.
 */
const ifttt: Shape = ({ status, incidents }) => {
  const { description } = recordOf(status)
  if (typeof description !== 'string') return undefined
  const open = listOf(incidents)
    .filter(isRecord)
    .map(({ name }) => name)
    .join('; ')
  // Counts all incidents, while `open` names only those that are records, so an odd entry still
  // keeps the line from saying that there are none.
  const isQuiet = listOf(incidents).length === 0
  return `IFTTT status: ${description}${isQuiet ? ' No open incidents.' : ` Open incidents: ${cut(open, 500)}`}`
}

/**
 * The special shapes have to stand before `general`, which would take a feed's `events` for a
 * build and find no text in them.
 */
const shapes: readonly Shape[] = [...ofServices, ...fetched, ifttt, ...general]

/** The `result` of an answer in a few plain lines. */
export function formatResult115(_service: string, _op: string, result: unknown, _params?: unknown): string {
  // Unlike the other three this does not unpack anything: the caller passes the bare result, and
  // `ok` is an ordinary field, which the shape for `vehicles` reads.
  return resultText(result, shapes)
}

/** Some services can't search, so that words are looked for in what came last. */
export function searchedNote(result: unknown): string {
  const { searched } = recordOf(result)
  return searched ? `Only ${textOf(searched)} can be searched.` : ''
}

/** What no sentence fits is told to people field by field, and never as programs write it. */
export function inWords(result: unknown, lines: string): string {
  // A bracket at the start marks JSON, as the shapes begin their lines with words or bullets. A
  // result that is itself a string may start with one too and is left as it is.
  if (typeof result === 'string' || !/^[[{]/.test(lines)) return lines
  if (lines === '[]') return ['Nothing was found.', searchedNote(result)].filter(Boolean).join(' ')
  const fields = Object.entries(Array.isArray(result) ? {} : recordOf(result)).flatMap(([name, value]) => {
    // Wrapping and flattening treats one value and a list alike: `['ice', 'maps']` gives "ice,
    // maps". A field of which nothing can be told is dropped with its label.
    const told = [value].flat().map(calledIn).filter(Boolean).join(', ')
    return told ? `${operationLabel(name.replaceAll('_', ' '))}: ${told}` : []
  })
  // A list has no fields to tell, and a record may have none that can be told; then the JSON stays
  // after all.
  return cut(fields.join('\n'), longest) || lines
}

function calledIn(value: unknown): string {
  // Records are told by a single name, the login before the others, so an owner on GitHub reads
  // "ann" and not as a nested object.
  if (!isRecord(value)) return typeof value === 'boolean' ? (value ? 'yes' : 'no') : textOf(value)
  return textOf(value.login ?? value.name ?? value.title)
}

const records = (items: readonly unknown[]) => first(items).filter(isRecord)
/**
 * Fits only nouns with a plain "s"; "story" has its plural written out at the feed.
 */
const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`
/**
 * Half of `longest`, as the shape for `state` and `status` prints two of these.
 */
const part = (value: unknown) => cut(JSON.stringify(value, null, 2), 2000)

function nameOf(whom: unknown): string {
  const { name, id } = recordOf(whom)
  // An empty text where neither is known lets the caller put "Airport" or "Operator" instead.
  return String(name || id || '')
}

function postLine({ message, engaged_users: engaged, impressions }: Record<string, unknown>): string {
  return `• ${cut(String(message || '(no text)'), 120)} — ${engaged || 0} engaged, ${impressions || 0} seen`
}

function storyLine({ media_type: kind, impressions, created_time: time }: Record<string, unknown>): string {
  return `• ${kind || 'story'} — ${impressions || 0} seen${time ? ` (${minuteOf(time)})` : ''}`
}
