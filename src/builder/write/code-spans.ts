/** From its first sign to the one behind its last. */
export type Span = readonly [start: number, end: number]

const blanks = /\s+/y
const comment = /\/\/[^\n]*|\/\*(?:.*?\*\/|.*)/sy
// A string ends with its line, so that an apostrophe in a page's text opens nothing.
const string = /"[^"\\\n]*(?:\\.[^"\\\n]*)*"?|'[^'\\\n]*(?:\\.[^'\\\n]*)*'?/sy
const templateText = /[^`\\$]*(?:(?:\\.|\$(?!\{))[^`\\$]*)*/sy
const pattern = /\/(?![*/])(?:[^\\/[\n]|\\.|\[(?:[^\]\\\n]|\\.)*\])+\/[a-z]*/y
const word = /[\w$]+/y

/** Behind these a "/" begins a pattern; behind a name or a closing bracket it divides. */
const beforePattern =
  /^(?:[=([,!&|?:{};+\-*%<>^~]|return|typeof|case|delete|void|in|of|instanceof|new|do|else|yield|await)?$/

/** Where the strings, templates, comments and patterns of a script stand. What stands between them is code. */
export function codeSpans54(source: string): Span[] {
  const spans: Span[] = []
  /** How many braces are open in each template's `${…}` that the scan is in. */
  const templates: number[] = []
  let templateStart = 0
  let last = ''
  let at = 0
  /** Up to here no pattern ends, so none is looked for again. */
  let dividesUntil = 0
  const take = (kind: RegExp): string => {
    kind.lastIndex = at
    const found = kind.exec(source)?.[0] ?? ''
    at += found.length
    return found
  }
  const takePattern = (): boolean => {
    if (source[at] !== '/' || at < dividesUntil || !beforePattern.test(last)) return false
    if (take(pattern)) return true
    const end = source.indexOf('\n', at)
    dividesUntil = end < 0 ? source.length : end
    return false
  }
  const note = (start: number) => {
    if (templates.length === 0) spans.push([start, at])
  }
  const readTemplate = () => {
    take(templateText)
    if (source.startsWith('${', at)) {
      at += 2
      templates.push(0)
      last = '{'
    } else {
      at = Math.min(at + 1, source.length)
      note(templateStart)
      last = '`'
    }
  }
  while (at < source.length) {
    const start = at
    if (take(blanks)) continue
    if (take(comment)) note(start)
    else if (take(string)) {
      note(start)
      last = '"'
    } else if (takePattern()) {
      note(start)
      last = '/'
    } else if (source[at] === '`') {
      if (templates.length === 0) templateStart = at
      at += 1
      readTemplate()
    } else if (source[at] === '}' && templates.at(-1) === 0) {
      at += 1
      templates.pop()
      readTemplate()
    } else {
      last = take(word) || source[at++]!
      if (templates.length > 0 && (last === '{' || last === '}'))
        templates[templates.length - 1]! += last === '{' ? 1 : -1
    }
  }
  if (templates.length > 0) spans.push([templateStart, source.length])
  return spans
}

/** The same text, as long and with the same lines, in which only code is left. */
export function onlyCode(source: string): string {
  let done = 0
  let code = ''
  for (const [start, end] of codeSpans54(source)) {
    code += source.slice(done, start) + source.slice(start, end).replace(/[^\n]/g, ' ')
    done = end
  }
  return code + source.slice(done)
}
