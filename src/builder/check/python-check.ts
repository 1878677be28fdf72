import { textOf } from '#rules/text'

interface Line {
  /** Without its strings and comments. */
  code: string
  number: number
  /** It goes on with the line before: inside brackets, or behind a backslash. */
  goesOn: boolean
  /** So many brackets are open at its end. */
  depth: number
}

const opening: Readonly<Record<string, string>> = { ')': '(', ']': '[', '}': '{' }
const header = /^(?:def|class|if|elif|else|for|while|try|except|finally|with)(?!\w)/

/** Nothing reads Python here. So this looks for what would be refused first: brackets, indentation, and missing colons. */
export function pythonCheck54(content: unknown): string {
  const lines: Line[] = []
  const open: { sign: string; number: number }[] = []
  let goesOn = false
  for (const [place, code] of codeOf(textOf(content)).entries()) {
    const number = place + 1
    for (const sign of code.match(/[()[\]{}]/g) ?? []) {
      if (!opening[sign]) open.push({ sign, number })
      else if (open.pop()?.sign !== opening[sign]) return `Python has an unmatched ${sign} on line ${number}`
    }
    lines.push({ code, number, goesOn, depth: open.length })
    goesOn = open.length > 0 || code.endsWith('\\')
  }
  const inner = open.at(-1)
  if (inner) return `Python has an unclosed ${inner.sign} opened on line ${inner.number}`

  const begun = lines.filter((line) => !line.goesOn && line.code.trim())
  const mixed = begun.find(({ code }) => /^(?: +\t|\t+ )/.test(code))
  if (mixed) return `Python line ${mixed.number} mixes tabs and spaces in its indentation`
  const bare = begun.find(
    ({ code, depth }) => header.test(code.trim()) && depth === 0 && !code.endsWith('\\') && !code.includes(':'),
  )
  return bare ? `Python line ${bare.number} starts a block but has no colon: ${bare.code.trim().slice(0, 40)}` : ''
}

const text = /"""|'''|"[^"\\]*(?:\\.[^"\\]*)*"?|'[^'\\]*(?:\\.[^'\\]*)*'?|#.*/g

/** Each line with `""` in place of its strings. A long string runs over lines, and leaves nothing. */
function codeOf(source: string): string[] {
  let closing = ''
  return source.split(/\r?\n/).map((line) => {
    let code = ''
    let at = 0
    while (at < line.length) {
      if (closing) {
        const end = line.indexOf(closing, at)
        if (end < 0) return code
        at = end + 3
        closing = ''
      }
      text.lastIndex = at
      const found = text.exec(line)
      if (!found) return code + line.slice(at)
      code += line.slice(at, found.index)
      at = found.index + found[0].length
      if (found[0].startsWith('#')) return code
      if (/^(?:"""|''')$/.test(found[0])) closing = found[0]
      else code += '""'
    }
    return code
  })
}
