import { cut, textOf } from '#rules/text'
import { within } from '#rules/whole-number'

/** In characters. */
export const OC2_MAX_OUTPUT_BYTES130 = 1_048_576
const previewLength = 6000
/** The longest that a server lets a single command run. */
const longestOnce = 15_000

export function oc2ClampTimeout130(timeout: unknown): number {
  return within(timeout, 30_000, 1000, 600_000)
}

export function oc2ServerTimeout130(timeout: unknown): number {
  return Math.min(oc2ClampTimeout130(timeout), longestOnce)
}

export function oc2TimeoutGuidance130(asked: unknown, effective: unknown): string {
  const exceeded = `Command exceeded timeout of ${oc2ClampTimeout130(effective)} ms. Retry with a larger timeout if the command is expected to take longer.`
  return oc2ClampTimeout130(asked) > longestOnce
    ? `${exceeded} The execution server caps one-shot runs at ${longestOnce} ms — for anything longer, run it in the open shell instead.`
    : exceeded
}

export interface CappedOutput {
  preview: string
  full: string
  truncated: boolean
  outputPath: string
}

export function oc2CapOutput130(output: string, runId = ''): CappedOutput {
  const whole = textOf(output)
  const full = whole.slice(0, OC2_MAX_OUTPUT_BYTES130)
  const truncated = whole.length > previewLength
  const note = truncated ? '\n[output capture truncated at the in-memory safety limit]' : ''
  return {
    preview: full.slice(0, previewLength) + note,
    full,
    truncated,
    outputPath: runId && `terminal-output/${runId}.txt`,
  }
}

/** Of a long output its beginning and, above all, its end, which says whether it went well. */
export function bothEnds(output: string, most: number): string {
  if (output.length <= most) return output
  const start = cut(output, Math.floor(most * 0.3))
  const rest = output.slice(start.length - most)
  // Half a line says something else. Where no line ends soon, there is only one.
  const end = rest.slice(rest.slice(0, 1000).indexOf('\n') + 1).replace(/^[\uDC00-\uDFFF]/, '')
  return `${start}\n[… ${output.length - start.length - end.length} characters left out …]\n${end}`
}

/** The commands of a line, in their order. What stands in parentheses stays with the command around it. */
export function oc2SplitCommands130(command: string): string[] {
  const text = textOf(command)
  const pieces: string[] = []
  let [piece, quote, depth] = ['', '', 0]
  const end = () => {
    if (piece.trim()) pieces.push(piece.trim())
    piece = ''
  }
  for (let place = 0; place < text.length; place += 1) {
    const sign = text[place]!
    if (sign === '\\' && quote !== "'") {
      piece += sign + (text[place + 1] ?? '')
      place += 1
    } else if (quote) {
      piece += sign
      if (sign === quote) quote = ''
    } else if (depth === 0 && (/[;\n|]/.test(sign) || text.startsWith('&&', place))) {
      end()
      if (sign === '&') place += 1
    } else {
      piece += sign
      if (sign === '"' || sign === "'") quote = sign
      if (sign === '(') depth += 1
      if (sign === ')') depth = Math.max(0, depth - 1)
    }
  }
  end()
  return pieces.length > 0 ? pieces : [text.trim()].filter(Boolean)
}

export function oc2ResolvePath130(base: string, path: string): string {
  const kept: string[] = []
  for (const segment of `${textOf(base)}/${textOf(path)}`.split('/')) {
    if (segment === '..') kept.pop()
    else if (segment && segment !== '.') kept.push(segment)
  }
  return `/${kept.join('/')}`
}

const token = /'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|\S+/g

/** Tells of places outside the chat's folder. They stop nothing. */
export function oc2ExternalDirWarnings130(commands: readonly string[] | string, folder: string): string[] {
  if (!textOf(folder).trim()) return []
  const base = oc2ResolvePath130('', folder.trim())
  const warnings = [commands].flat().flatMap((command) =>
    (textOf(command).match(token) ?? [])
      .slice(1)
      .map((word) => word.replace(/^["']/, '').replace(/["']$/, ''))
      .filter((word) => word && !word.startsWith('-') && !word.includes('://') && word.includes('/'))
      .filter((word) => {
        const place = oc2ResolvePath130(word.startsWith('/') ? '' : base, word)
        return place !== base && !place.startsWith(base === '/' ? base : `${base}/`)
      })
      .map(
        (word) =>
          `Command argument references external directory ${word}. This runs outside this chat's folder — advisory only.`,
      ),
  )
  return [...new Set(warnings)]
}

/** Lines that a program has written over stay as they were last: a progress bar is one line. */
export function settledLines(output: string): string {
  if (!/[\r\b]/.test(output)) return output
  return output
    .replaceAll('\r\n', '\n')
    .split('\n')
    .map((line) => {
      const last = line.replace(/\r+$/, '').split('\r').at(-1)!
      let settled = ''
      for (const sign of last) settled = sign === '\b' ? settled.slice(0, -1) : settled + sign
      return settled
    })
    .join('\n')
}
