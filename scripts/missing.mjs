// Lists the calls between rooms that nobody answers yet. A room that is built states its offers by its own functions,
// so whatever is written out in an `interface Wishes { … }` is a wish.
import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const source = resolve(import.meta.dirname, '../src')

/** The names written out in a file's `interface Wishes`. */
export function wishesIn(text) {
  const code = text.replace(/\/\*[\s\S]*?\*\/|\/\/.*|\breadonly\b/g, '')
  const names = []
  for (const { 0: opening, index } of code.matchAll(/interface Wishes\b[^{]*\{/g)) {
    let depth = 1
    let isStart = true
    for (const [token] of code.slice(index + opening.length).matchAll(/[\w$]+|=>|[^\s\w$]|\n/g)) {
      if ('{(<['.includes(token)) depth += 1
      else if ('})>]'.includes(token)) depth -= 1
      else if (depth === 1 && isStart && /^[\w$]/.test(token)) names.push(token)
      if (depth === 0) break
      if (depth === 1) isStart = token === '\n' || token === ';'
    }
  }
  return names
}

if (process.argv[1] === import.meta.filename) {
  const rooms = readdirSync(source, { withFileTypes: true }).filter((entry) => entry.isDirectory())
  let count = 0
  for (const { name: room } of rooms) {
    let text = ''
    try {
      text = readFileSync(join(source, room, 'offers.ts'), 'utf8')
    } catch {
      continue
    }
    const names = wishesIn(text)
    count += names.length
    if (names.length > 0) console.log(`${room}\n${names.map((name) => `  ${name}`).join('\n')}`)
  }
  console.log(count === 0 ? 'Every offer is filled.' : `\n${count} offers that nobody fills yet`)
}
