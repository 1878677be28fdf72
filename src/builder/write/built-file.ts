import { comparedPath } from '#rules/builds/project-paths'
import { type CodeBlock, codeBlocks } from '#rules/builds/reply-files'
import { textOf } from '#rules/text'

export interface BuiltFile {
  content: string
  /** The reply broke off before the end of the file. */
  truncated: boolean
}

/** A shorter text is no file. */
export const LEAST_FILE = 10

const fence = /^`{3,}[^`]*$/

/** What models call the languages of files, by their endings. */
const languages: Readonly<Record<string, RegExp>> = {
  html: /^html?\b/i,
  css: /^css\b/i,
  js: /^(?:javascript|js|mjs)\b/i,
  ts: /^(?:typescript|ts)\b/i,
  py: /^py(?:thon)?\b/i,
  json: /^json\b/i,
  md: /^(?:markdown|md)\b/i,
}

/**
 * The file in a model's reply: its longest block of code. Some models write the whole project each time. Then a block
 * that stands under the file's own name goes first, or one in its language.
 */
export function extractBuiltFile(raw: unknown, path: string = ''): BuiltFile | null {
  const reply = textOf(raw)
  const blocks = blocksOf(reply).filter(({ content }) => mayBe(path, content))
  const language = languages[path.split('.').at(-1)!.toLowerCase()]
  const own = [
    blocks.filter((block, place) => path && isNamed(path, `${lastLine(reply, blocks[place - 1], block)} ${block.tag}`)),
    blocks.filter(({ tag }) => language?.test(tag)),
  ].find((some) => some.length > 0)
  const [longest] = (own ?? blocks).toSorted((one, other) => other.content.length - one.content.length)
  return longest ? { content: withoutLastBreaks(longest.content), truncated: longest.truncated } : null
}

type Block = Pick<CodeBlock, 'tag' | 'content' | 'start' | 'end'> & Pick<BuiltFile, 'truncated'>

function blocksOf(reply: string): Block[] {
  const closed = codeBlocks(reply).map((block) => ({ ...block, truncated: false }))
  const open = openBlock(reply, closed.at(-1)?.end ?? 0)
  return open ? [...closed, open] : closed
}

/** A whole page is no style sheet, whatever the model says. */
function mayBe(path: string, content: string): boolean {
  return !/\.(?:css|js|mjs|ts|json|py)$/i.test(path) || !/^\s*<(?:!doctype|html)\b/i.test(content)
}

/** Right above a block. */
function lastLine(reply: string, before: Block | undefined, { start }: Block): string {
  return reply
    .slice(before?.end ?? 0, start)
    .trimEnd()
    .split('\n')
    .at(-1)!
}

/** "**js/app.js**", "File: `app.js`" or "```js app.js" */
function isNamed(path: string, line: string): boolean {
  const name = `/${comparedPath(path)}`
  const words = (line.match(/[\w./-]+/g) ?? []).map((word) => `/${comparedPath(word.replace(/[./-]+$/, ''))}`)
  return words.some((word) => word.length > 1 && (word.endsWith(name) || name.endsWith(word)))
}

/** What stands behind a fence that is never closed. */
function openBlock(reply: string, from: number): Block | null {
  const found = /^`{3,}([^`\n]*)\n/m.exec(reply.slice(from))
  if (!found) return null
  const start = from + found.index
  const content = reply.slice(start + found[0].length)
  if (content.trim().length <= LEAST_FILE) return null
  // Some close it right behind the code.
  const [, closed] = /^(.*[^`\s])`{3,}\s*$/s.exec(content) ?? []
  const end = reply.length
  return { tag: found[1]!.trim(), content: closed ?? content, truncated: closed === undefined, start, end }
}

const withoutLastBreaks = (text: string) => text.replace(/[\r\n]+$/, '')

/** Some models say the last line once more before they go on. */
const leastSaidTwice = 20

/** Puts the end that was asked for behind a file that broke off: nothing comes between, not even in a word. */
export function withRest(start: string, raw: string): string {
  const lines = raw.split('\n')
  const fences = lines.flatMap((line, place) => (fence.test(line.trim()) ? [place] : []))
  const [first = lines.length, last = -1] = [fences[0], fences.at(-1)]
  const isAtStart = !lines.slice(0, first).join('').trim()
  const isAtEnd = !lines
    .slice(last + 1)
    .join('')
    .trim()
  // Marks that belong to the file come in pairs, as in a README. Others stand around what is said, or end the file.
  const isOdd = fences.length % 2 === 1
  const isAround = isAtStart && (isOdd ? first === last : isAtEnd)
  const isEnded = isAround ? first < last : isOdd
  const rest = lines.slice(isAround ? first + 1 : 0, isEnded ? last : undefined).join('\n')
  const tail = start.slice(-300)
  for (let length = Math.min(tail.length, rest.length); length >= leastSaidTwice; length -= 1) {
    if (rest.startsWith(tail.slice(-length))) return start + rest.slice(length)
  }
  return start + rest
}
