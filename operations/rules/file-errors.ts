import { cut, oneLine, textOf } from '#rules/text'

export interface BuildError {
  kind: 'none' | 'syntax_error' | 'import_error' | 'dependency_error' | 'runtime_error'
  file: string
  /** 0 when unknown. */
  line: number
  /** One line for the user. */
  label: string
}

const sources = 'py|js|ts|jsx|tsx|java|go|rs|rb|php'

const tracebackPlace = new RegExp(`File "([^"]+\\.(?:${sources}))", line (\\d+)`)

// Only the beginning of a path counts as one: from each of its letters, a long run would be read again.
const plainPlace = new RegExp(`(?<![\\w./-])([\\w./-]+\\.(?:${sources})):(\\d+)`)

const kinds = [
  ['syntax_error', /SyntaxError|Unexpected token|not valid JSON|JSON\.parse|IndentationError/i],
  ['import_error', /ModuleNotFoundError|Cannot find module|ImportError|No module named|Failed to resolve import/i],
  ['dependency_error', /not installed|No such package|Could not find a version|ERR!(?:(?!ERR!).)*404|dependency/i],
] as const

/** A class, a file and a line in place of raw output. A time-out and no output are no errors. */
export function classifyBuildError(output: string): BuildError {
  const text = textOf(output)
  if (!text.trim()) return { kind: 'none', file: '', line: 0, label: 'no output' }
  if (/timed?\s*out/i.test(text) && !/error/i.test(text))
    return { kind: 'none', file: '', line: 0, label: 'timed out (not an error)' }

  const [, file = '', digits] = text.match(tracebackPlace) ?? text.match(plainPlace) ?? []
  const line = Number(digits ?? 0)
  const kind = kinds.find(([, pattern]) => pattern.test(text))?.[0] ?? 'runtime_error'
  const place = file && ` — ${file}${line ? `:${line}` : ''}`
  const summary = cut(oneLine(text), 120)
  return { kind, file, line, label: `${kind.replace('_', ' ')}${place}: ${summary}` }
}
