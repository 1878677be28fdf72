import { comparedPath } from '#rules/project-paths'
import { codeBlocks } from '#rules/reply-files'
import { textOf } from '#rules/text'

export interface BuiltFile {
  content: string
  /** The reply broke off before the end of the file. */
  truncated: boolean
}

/** A shorter text is no file. */
export const LEAST_FILE = 10

const fence = /^`{3,}[^`]*$/

/**
 * The file in a model's reply: its longest block of code. Some models write other files of the project along with it, so
 * a block that stands under the file's own name goes first.
 */
export function extractBuiltFile(raw: unknown, path: string = ''): BuiltFile | null {
  const reply = textOf(raw)
  const blocks = codeBlocks(reply)
  const own = blocks.filter(({ heading }) => path && comparedPath(heading) === comparedPath(path))
  const [longest] = (own.length > 0 ? own : blocks).toSorted((one, other) => other.content.length - one.content.length)
  const rest = own.length > 0 ? null : openBlock(reply.slice(blocks.at(-1)?.end ?? 0))
  if (rest && rest.content.length > (longest?.content.length ?? 0)) return rest
  return longest ? { content: withoutLastBreaks(longest.content), truncated: false } : null
}

/** What stands behind a fence that is never closed. */
function openBlock(text: string): BuiltFile | null {
  const lines = text.split('\n')
  const start = lines.findIndex((line) => fence.test(line.trimEnd()))
  if (start < 0) return null
  const content = lines.slice(start + 1).join('\n')
  if (content.trim().length <= LEAST_FILE) return null
  // Some close it right behind the code.
  const [, closed] = /^(.*[^`\s])`{3,}\s*$/s.exec(content) ?? []
  return { content: withoutLastBreaks(closed ?? content), truncated: closed === undefined }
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
