import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { floors } from '../src/rooms'

// Never loaded: it tells the test runner that a change of any file is one for this test.
import.meta.glob(['../{src,operations,server}/**/*.ts'])

const root = resolve(import.meta.dirname, '..')
const read = (path: string) => readFileSync(join(root, path), 'utf8')
const rooms = floors.flat().map((room) => `src/${room}/README.md`)
const parts = ['src', 'operations', 'server', 'scripts', 'tests', 'web']

/** Every word of the code. */
const known = new Set(
  parts.flatMap((part) =>
    readdirSync(join(root, part), { encoding: 'utf8', recursive: true })
      .filter((path) => /\.(?:m?[jt]s|html|css)$/.test(path) && !/node_modules|^public/.test(path))
      .flatMap((path) => read(join(part, path)).match(/[\w$]+/g) ?? []),
  ),
)
/** What a page in the browser may send, and who may know the user there. */
const gate = [
  'server/live-view/README.md',
  ...['gate', 'as-whom', 'seen', 'hold', 'beside-question'].map((part) => `server/live-view/${part}/README.md`),
  'tests/chrome-extension/README.md',
]
/** Lists may be longer than a screen. */
const unread = 'server/live-view/gate/goes-out-unread.md'
const lists = [unread, 'server/live-view/known-gaps.md']
/** What somebody sees, and the file of each. */
const where = readdirSync(join(root, 'docs/where')).map((name) => `docs/where/${name}`)
const commands = Object.keys(JSON.parse(read('package.json')).scripts)

/** In characters: what is told of one thing is one line, however long it is. */
const longest = { page: 3500, line: 600 }

test.each([...rooms, ...gate, 'operations/README.md'])('%s fits on one screen', (page) => {
  // What only keeps the columns of a table below one another is no text.
  const text = read(page)
    .trimEnd()
    .replace(/ +(?= \|)|-{4,}/g, '')
  expect(text.length).toBeLessThanOrEqual(longest.page)
  expect(Math.max(...text.split('\n').map((line) => line.length))).toBeLessThanOrEqual(longest.line)
})

const others = ['README.md', 'operations/README.md', 'server/README.md', 'docs/settings.md']
test.each([...others, ...where, ...rooms, ...gate, ...lists])('%s names only what is there', (page) => {
  const text = read(page).replace(/^[\s\S]*?(?=\n## Contribute|$)/, (users) => (page === 'README.md' ? '' : users))
  const prose = text.replace(/^( *)```[\s\S]*?^\1```$/gm, '')
  const named = Array.from(prose.matchAll(/`([^`]+)`/g), ([, name]) => name!)
  const imported = Array.from(text.matchAll(/^import .* from '(#(?!packing)[^']+)'$/gm), ([, name]) => name!)
  expect([...named, ...imported].filter((name) => !isThere(name, dirname(page)))).toEqual([])
})

test('each way by which something leaves a page unread has its row, and each row is one', () => {
  const folder = join(root, 'server/live-view')
  const files = readdirSync(folder, { encoding: 'utf8', recursive: true }).filter((path) => path.endsWith('.ts'))
  const ways = files.flatMap((path) =>
    Array.from(readFileSync(join(folder, path), 'utf8').matchAll(/\bleavesUnread\(\s*'([^']+)'/g), ([, way]) => way),
  )
  const [weighed = ''] = read(unread).split('\n## The app ')
  const told = Array.from(weighed.matchAll(/^\| (?!what +\||---)(.+?) +\|/gm), ([, way]) => way)
  expect(told.toSorted()).toEqual(ways.toSorted())
})

function isThere(name: string, folder: string): boolean {
  const [, command] = /^npm (?:run )?([\w-]+)$/.exec(name) ?? []
  if (command) return commands.includes(command)
  if (/^(?:npx|https?:|localhost|\/|\*?\.)/.test(name) || /[=…]/.test(name) || name.includes('*')) return true
  if (/^#?[\w./-]+$/.test(name) && (/[/#]/.test(name) || /\.(?:m?[jt]s|html|css|json|md)$/.test(name))) {
    const path = name.replace(/^#(.+)$/, '$1.ts')
    // Some files have the same name in each room that has one.
    return ['', 'src', folder, ...[...rooms, ...gate].map(dirname)].some((from) => existsSync(join(root, from, path)))
  }
  // Addresses and keys of services are put together from their names.
  const [, service] = /^([A-Z]+)_(?:URL|KEY)$/.exec(name) ?? []
  if (service) return known.has(service.toLowerCase()) || known.has(name)
  const code = name.replaceAll(/(['"])(?:(?!\1).)*\1/g, '')
  return existsSync(join(root, 'src', name)) || (code.match(/[A-Za-z$][\w$]*/g) ?? []).every((word) => known.has(word))
}
