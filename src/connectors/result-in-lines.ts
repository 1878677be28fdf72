/*
 * Turns the answer of a connected service into a few plain lines, going by the fields that the
 * answer has and not by the service that gave it. A shape gives undefined for an answer that lacks
 * its fields, which leaves it to another shape. formatResult115 hands resultText the whole list,
 * with the shapes of particular services ahead of the general ones. inWords works on lines that
 * have been made already: those that still look like JSON become one labelled line per field.
 * Nothing is kept between calls.
 */
import {
  compact,
  fetched,
  first,
  general,
  joined,
  linesOf,
  list,
  longest,
  minuteOf,
  resultText,
  type Shape,
} from '#connectors/lines'
import { operationLabel } from '#connectors/parameters'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

/** Of services whose answers look like something else: a feed has events that are no output of a build. */
const ofServices: readonly Shape[] = [
  ({ resolved_url: url, post_id: post, login }) => {
    // An empty or missing link means another kind of answer.
    if (!url) return undefined
    const wall = login ? " — it lands on Facebook's sign-in page, so the post is not public." : ''
    return `That link opens: ${url}${post ? ` (post ${post})` : ''}${wall}`
  },
  ({ feed, events, stories }) => {
    // Feed and events must both be lists, though they may be empty. An answer with a list of
    // stories besides also fits the shape for stories alone further down, so this one stands ahead
    // of it.
    if (!Array.isArray(feed) || !Array.isArray(events)) return undefined
    const due = linesOf(events, ['name', 'start_time'])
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
    // Undefined means that the answer is of another kind, null that there is no hour to tell. The
    // hour isn't tested for truth because midnight is 0, which has to read as “0:00”.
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
    return data ? linesOf(listOf(data), ['name']) || compact(account) : undefined
  },
  ({ cancellation_fee: fee }) => {
    if (!fee) return undefined
    // An amount of 0 counts as no fee: 5 with the currency EUR ends in “Fee: 5 EUR.”, while 0 ends
    // in “No fee was charged.”
    const { amount_owed: owed, currency } = recordOf(fee)
    return `Delivery cancelled.${owed ? ` Fee: ${owed} ${currency || ''}.` : ' No fee was charged.'}`
  },
  ({ map, route }) => {
    const { base64, mime, bytes } = recordOf(map)
    if (!base64) return undefined
    return `Map ready — ${mime || 'image'}, ${bytes || 0} bytes.${recordOf(route).data ? ' Route ready.' : ''}`
  },
  ({ airport, delays, flights }) => {
    if (!airport || delays === undefined) return undefined
    const listed = counted(listOf(delays).length, 'delay')
    const board = counted(listOf(recordOf(flights).data).length, 'flight')
    return `${nameOf(airport) || 'Airport'} — ${listed} listed, ${board} on the board.`
  },
  ({ operator, flights }) => {
    if (!operator || flights === undefined) return undefined
    // The flights come either as a plain list or as a list under data.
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
    // The type is tested and not the truth, so that an account without cars still gets its “0
    // vehicles”.
    if (ok !== true || typeof vehicles !== 'number') return undefined
    return `Connected — ${counted(vehicles, 'vehicle')} on the account.`
  },
]

const ifttt: Shape = ({ status, incidents }) => {
  const { description } = recordOf(status)
  if (typeof description !== 'string') return undefined
  const open = listOf(incidents)
    .filter(isRecord)
    .map(({ name }) => name)
    .join('; ')
  const isQuiet = listOf(incidents).length === 0
  return `IFTTT status: ${description}${isQuiet ? ' No open incidents.' : ` Open incidents: ${cut(open, 500)}`}`
}

const shapes: readonly Shape[] = [...ofServices, ...fetched, ifttt, ...general]

/** The `result` of an answer in a few plain lines. */
export function formatResult115(_service: string, _op: string, result: unknown, _params?: unknown): string {
  return resultText(result, shapes)
}

/** What no sentence fits is told to people field by field, and never as programs write it. */
export function inWords(result: unknown, lines: string): string {
  // Only lines that open with a bracket or a brace are rewritten. A result that was text from the
  // start stays as it is, even if it opens that way.
  if (typeof result === 'string' || !/^[[{]/.test(lines)) return lines
  if (lines === '[]') return 'Nothing was found.'
  const fields = Object.entries(Array.isArray(result) ? {} : recordOf(result)).flatMap(([name, value]) => {
    // Wrapping and flattening sends a single value and a list down the same path: [{ login: 'a1'
    // }, { title: 'b2' }] is told as “a1, b2”. A false has become “no” by now, so the filter drops
    // only what has no words.
    const told = [value].flat().map(calledIn).filter(Boolean).join(', ')
    return told ? `${operationLabel(name.replaceAll('_', ' '))}: ${told}` : []
  })
  // A list has no field names and yields no fields above, so its lines come back unchanged, as do
  // those of a record with nothing to tell.
  return cut(fields.join('\n'), longest) || lines
}

function calledIn(value: unknown): string {
  if (!isRecord(value)) return typeof value === 'boolean' ? (value ? 'yes' : 'no') : textOf(value)
  return textOf(value.login ?? value.name ?? value.title)
}

const records = (items: readonly unknown[]) => first(items).filter(isRecord)
const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`
/**
 * The caller tests both values for truth first, because JSON.stringify gives undefined and no text
 * for undefined.
 */
const part = (value: unknown) => cut(JSON.stringify(value, null, 2), 2000)

function nameOf(whom: unknown): string {
  // An empty name falls back to the id. With neither, the result is an empty string, which lets
  // the callers say “Airport” or “Operator” instead.
  const { name, id } = recordOf(whom)
  return String(name || id || '')
}

function postLine({ message, engaged_users: engaged, impressions }: Record<string, unknown>): string {
  return `• ${cut(String(message || '(no text)'), 120)} — ${engaged || 0} engaged, ${impressions || 0} seen`
}

function storyLine({ media_type: kind, impressions, created_time: time }: Record<string, unknown>): string {
  return `• ${kind || 'story'} — ${impressions || 0} seen${time ? ` (${minuteOf(time)})` : ''}`
}
