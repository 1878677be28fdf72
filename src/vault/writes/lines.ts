/*
 * Puts changes and their failures into words. `writeErrorLine127` turns an error code and an
 * optional detail into one sentence. `valueLines` lists the values of a change as labelled lines:
 * first those in the `shown` table in its order, then the rest in the order they were given. Both
 * work on text alone and change nothing they are handed.
 */
import { cut, textOf } from '#rules/text'

const lines: Readonly<Record<string, string>> = {
  not_connected: 'That service is not connected yet. Connect it in its Settings row first, then ask me again.',
  token_invalid: 'The sign-in for that service has expired. Reconnect it in its Settings row, then ask me again.',
  scope_missing:
    'That needs a permission the service has not granted yet. Open its Settings row and add the permission, then ask me again.',
  invalid_request: 'Something is missing from that request<d>. Tell me the missing part and I will try again.',
  not_found: 'That item was not found on the service<d>. Check the name or number and ask me again.',
  provider_rate_limited: 'The service is busy — try again in a moment. Nothing was changed.',
  uncertain_write:
    'I cannot tell whether that change landed<d>. Check it on the service before trying again — I will not retry a write blindly.',
  unknown_op: 'That action is not available for this service.',
  key_storage_unavailable: 'API-key storage is not set up on the Worker yet.',
  account_mismatch: 'That is signed in as a different account. Check which account you are using, then try again.',
  blocked_host: 'That link is not on the approved list, so it was not fetched.',
}

/** What is said of a change, or of a look before it, that has failed. */
export function writeErrorLine127(code?: string, detail?: string): string {
  // Looks at own keys only, so a code such as "constructor" gets the general sentence and not
  // something inherited from Object. A missing code gets it too.
  const line =
    code && Object.hasOwn(lines, code)
      ? lines[code]!
      : 'The service did not answer that just now<d>. Nothing was changed — try again in a moment.'
  const said = textOf(detail).trim()
  // The detail goes in where "<d>" stands: not_found with "plan.md" begins "That item was not
  // found on the service (plan.md)." Without a detail the mark simply disappears, and a line
  // without the mark ignores the detail. The replacement is a function so that a "$&" inside the
  // detail stays plain text.
  return line.replace('<d>', () => (said ? ` (${cut(said, 200)})` : ''))
}

/**
 * One label and the value names it stands for. If several of those names are present, each gets a
 * line of its own under the same label.
 */
interface Shown {
  label: string
  names: readonly string[]
  /**
   * The longest text shown before it is cut, in characters. Left out, there is no limit.
   */
  most?: number
}

/** In this order. Whatever else is sent follows by its own name: nobody agrees to what they haven't seen. */
const shown: readonly Shown[] = [
  { label: 'Title', names: ['title'], most: 120 },
  // It goes to people, who read all of it.
  { label: 'Text', names: ['body', 'text'] },
  { label: 'File', names: ['path', 'file'] },
  { label: 'Branch', names: ['branch'] },
  { label: 'From', names: ['from'] },
  { label: 'Commit message', names: ['message'] },
  { label: 'State', names: ['state', 'status'] },
  { label: 'Labels', names: ['labels'] },
  { label: 'Assignees', names: ['assignees'] },
  { label: 'Merge as', names: ['merge_method'] },
  { label: 'Replace with', names: ['replaceText'], most: 200 },
  { label: 'Contents', names: ['content'], most: 200 },
  { label: 'Notes', names: ['notes'], most: 200 },
  { label: 'Due', names: ['due'] },
  { label: 'Review', names: ['action'] },
  { label: 'Files', names: ['files'] },
  { label: 'Rows', names: ['values'], most: 300 },
  { label: 'Head', names: ['head'] },
  { label: 'Base', names: ['base'] },
]

/** What is sent, line by line. */
export function valueLines(
  values: Readonly<Record<string, unknown>>,
  inTarget: readonly string[],
  labelOf: (name: string) => string,
): string[] {
  // Holds what has not been shown yet, already in words. Names that the target tells are dropped
  // at the start, so they don't appear twice.
  const left = new Map(
    Object.entries(values)
      .filter(([name]) => !inTarget.includes(name))
      .map(([name, value]) => [name, inWords(value)]),
  )
  // To people it is what they read.
  const isCommit = 'path' in values || 'files' in values
  // Goes by the table and not by the values, which gives the lines the same order however the
  // values were sent.
  const known = shown.flatMap(({ label, names, most = Number.POSITIVE_INFINITY }) =>
    names.flatMap((name) => {
      const text = left.get(name)
      // Taken out even if its text is empty, so that whatever remains afterwards is exactly what
      // the table doesn't know.
      left.delete(name)
      // `message` is a commit message only if a path or files are sent along. Otherwise it is
      // labelled "Text".
      const called = name === 'message' && !isCommit ? 'Text' : label
      // An empty text gets no line. With a limit of 200, a text of 200 characters is shown whole,
      // and one of 201 is cut and ends in "…".
      return text ? `${called}: ${text.length > most ? `${cut(text, most)}…` : text}` : []
    }),
  )
  // These are never cut, since no limit is known for them. `labelOf` supplies the label.
  const others = [...left].flatMap(([name, text]) => (text ? `${labelOf(name)}: ${text}` : []))
  return [...known, ...others]
}

/**
 * False becomes an empty text and so gets no line. In a list, an entry with a `path` is shown by
 * that path. If any entry is itself a list, the whole is treated as a table: [["Ann", "Rome"],
 * ["Ben", "Oslo"]] becomes "Ann | Rome" and, indented on a new line, "Ben | Oslo".
 */
function inWords(value: unknown): string {
  if (value === true) return 'yes'
  if (value === false) return ''
  if (!Array.isArray(value)) return textOf(value)
  const isTable = value.some(Array.isArray)
  return value
    .map((one) => (Array.isArray(one) ? one.map(textOf).join(' | ') : textOf(one?.path ?? one)))
    .join(isTable ? '\n  ' : ', ')
}
