import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

interface Shown {
  label: string
  names: readonly string[]
  /** One of a few words, and nobody's own. */
  isFixed?: true
}

/** In this order. Whatever else is sent follows by its own name: nobody agrees to what they haven't seen. */
const shown: readonly Shown[] = [
  { label: 'Title', names: ['title'] },
  // It goes to people, who read all of it.
  { label: 'Text', names: ['body', 'text'] },
  { label: 'File', names: ['path', 'file'] },
  { label: 'Branch', names: ['branch'] },
  { label: 'From', names: ['from'] },
  { label: 'Commit message', names: ['message'] },
  { label: 'State', names: ['state', 'status'], isFixed: true },
  { label: 'Labels', names: ['labels'] },
  { label: 'Assignees', names: ['assignees'] },
  { label: 'Merge as', names: ['merge_method'] },
  { label: 'Replace with', names: ['replaceText'] },
  { label: 'Contents', names: ['content'] },
  { label: 'Notes', names: ['notes'] },
  { label: 'Due', names: ['due'] },
  { label: 'Review', names: ['action'] },
  { label: 'Files', names: ['files'] },
  { label: 'Rows', names: ['values'] },
  { label: 'Head', names: ['head'] },
  { label: 'Base', names: ['base'] },
]

/** A chat keeps each of its questions. */
const longest = 50_000

/** What is sent, line by line. `hidden` says how much of a text is not shown. */
export function valueLines(
  values: Readonly<Record<string, unknown>>,
  inTarget: readonly string[],
  labelOf: (name: string) => string,
  phrase: (english: string) => string = (english) => english,
  hidden: (count: number) => string = String,
): string[] {
  const left = new Map(
    Object.entries(values)
      .filter(([name]) => !inTarget.includes(name))
      .map(([name, value]) => [name, typeof value === 'boolean' ? phrase(value ? 'yes' : 'no') : inWords(value)]),
  )
  // To people it is what they read.
  const isCommit = 'path' in values || 'files' in values
  const whole = (text: string) =>
    text.length > longest ? `${cut(text, longest)} ${hidden(text.length - longest)}` : text
  const known = shown.flatMap(({ label, names, isFixed }) =>
    names.flatMap((name) => {
      const given = left.get(name)
      const text = given && isFixed ? phrase(given) : given
      left.delete(name)
      const called = name === 'message' && !isCommit ? 'Text' : label
      return text ? `${phrase(called)}: ${whole(text)}` : []
    }),
  )
  const others = [...left].flatMap(([name, text]) => (text ? `${phrase(labelOf(name))}: ${whole(text)}` : []))
  return [...known, ...others]
}

function inWords(value: unknown): string {
  if (!Array.isArray(value)) return textOf(value)
  const isTable = value.some(Array.isArray)
  const isOfFiles = value.some((one) => recordOf(one).content !== undefined)
  return value
    .map((one) =>
      Array.isArray(one) ? one.map(textOf).join(' | ') : isOfFiles ? fileIn(one) : textOf(one?.path ?? one),
    )
    .join(isTable || isOfFiles ? '\n' : ', ')
}

/** Its name alone would say nothing of what is published in it. */
function fileIn(file: unknown): string {
  const { path, content } = recordOf(file)
  return `${textOf(path)}\n${textOf(content)}\n`
}
