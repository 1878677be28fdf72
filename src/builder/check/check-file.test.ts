/*
 * Pins down what the file checks answer: an empty string lets a file through, anything else is the
 * exact complaint. Tables of small sources cover pages, styles, scripts, Python and data by file
 * name. Further tests hand over a map of the project's files, against which imports, exported
 * names and script tags are looked up. The rest holds the span finder, the cutting of long
 * scripts, a platform with a refusing or absent parser, and speed on text that is never closed.
 */
import { expect, test, vi } from 'vitest'
import { checkFile, cssBrace54, verifyFile54 } from '#builder/check/check-file'
import { pythonCheck54 } from '#builder/check/python-check'
import { resolveImport54, TOO_LARGE_TO_CHUNK, treeOf } from '#builder/check/script-check'
import { codeSpans54 } from '#builder/write/code-spans'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * It ends with app.js, so it fits only where that file is the one asked about.
 */
const missing = 'cannot be resolved (not a Node builtin and not in package.json dependencies) in app.js'

test.each([
  ['index.html', '# Title', 'contains no HTML tags (looks like markdown, not a page)'],
  ['index.html', '<!doctype html><p>Hi</p>', 'has a doctype with no </html>'],
  ['index.html', '<HTML lang="en"><p>Hi</p>', 'has <html> with no matching </html>'],
  ['part.htm', '<p>Hi<br>', 'has tags but no matched open/close pair (not a page or a fragment)'],
  [
    'index.html',
    '<!-- <script>let = = </script>\n-->\n<p>\n<script>\n let a = ;\n</script></p>',
    /^syntax error \(.*\(5:9\)\)$/,
  ],
  ['style.css', 'a { color: red } }', 'CSS has a closing brace with no opening brace'],
  ['style.css', '@media print { a { color: red', 'CSS has 2 unclosed braces'],
  ['data.xml', '<a><b></a>', /^XML parse failed \(/],
  ['data.json', '{"a": 1,}', /^invalid JSON \(/],
  ['README.md', ' \n', 'empty markdown file'],
  ['Main.java', 'class Main {}', 'no isolated syntax parser is configured for this source language'],
  ['app.js', 'let a = ;', /^syntax error \(.*\(1:8\)\)$/],
  ['app.ts', 'let a: = 1', /^syntax error/],
  ['app.js', 'let a: number = 1', /^syntax error/],
  ['app.py', 'print(1))', 'Python has an unmatched ) on line 1'],
  ['app.py', 'a = [\n  1,\n  (2,\n', 'Python has an unclosed ( opened on line 3'],
  ['app.py', 'if a\n  pass', 'Python line 1 starts a block but has no colon: if a'],
  ['app.py', 'if a:\n \tpass', 'Python line 2 mixes tabs and spaces in its indentation'],
])('%s with %j is refused', (path, content, message) => {
  expect(verifyFile54(path, content)).toEqual(typeof message === 'string' ? message : expect.stringMatching(message))
})

// Each row looks wrong to a stricter reader. `with` and `010` are legal only outside strict mode,
// so a plain script must not be parsed as a module, and `{{ a }}` is a placeholder and no
// JavaScript. In Python, indentation inside brackets is free, so a tab followed by spaces passes
// there.
test.each([
  ['index.html', '<!doctype html><html><body></body></html>'],
  ['part.html', '<li class="a">Milk</li>'],
  ['all.html', '<p><script>with (Math) a = 010</script><script type="application/json">{"a": 1}</script></p>'],
  ['flask.html', '<p><script type="module">import "a"; await 1</script><script>let a = {{ a }}</script></p>'],
  ['style.css', '/* } */ a::before { content: "}" } b { content: \'/*\' }'],
  ['icon.svg', '<svg xmlns="http://www.w3.org/2000/svg"/>'],
  ['notes.txt', ''],
  ['empty.js', '\n'],
  ['tool.js', '#!/usr/bin/env node\nimport fs from "node:fs/promises"\nawait fs.readdir(import.meta.dirname)\nreturn'],
  ['config.js', 'export default { a: 1, b() {} }'],
  ['load.js', 'export default async function () {}'],
  ['old.cjs', 'const a = require("a")\nmodule.exports = { a }'],
  ['App.jsx', 'export const App = () => <p>Don\'t import "this" from "that"</p>'],
  ['App.tsx', 'enum A { B }\nexport const App = <T,>(props: { a: T }) => <p>{props.a as string}</p>'],
  ['model.ts', '@Entity() export class User { constructor(@Inject() private readonly name: string) {} }'],
  ['app.py', 'a = [\n\t  x\n  for x in items]\nif (a and\n    b): pass\nelse: pass'],
  ['app.py', 'def f():\n  """He said: ( [\n  it\'s"""\n  return "#(" # (\nx = 1 if f() \\\n  else 2'],
  ['app.py', 'if a:\n\tpass\nif b:\n  pass'],
])('%s with %j passes', (path, content) => {
  // The file is the whole project here, with no package.json beside it, and `require("a")` in
  // old.cjs still passes.
  expect(verifyFile54(path, content, { [path]: content })).toBe('')
})

test('imports have to lead somewhere', () => {
  const files = {
    'util/index.mjs': '',
    'data.json': '{}',
    'web/x.js': '',
    'web/parts/type.ts': '',
    'server/package.json': '{"devDependencies": {"@a/b": "1"}}',
    'web/package.json': '{"dependencies": {"lodash": "4"}}',
  }
  const ask = (path: string, source: string) => verifyFile54(path, source, files)
  // A folder leads to its index file, an ending may be left out, and a query such as `?v=2` is
  // ignored.
  expect(ask('app.js', 'import u from "./util"\nimport "./data"; import("./web/x.js?v=2")')).toBe('')
  expect(
    ask('app.js', 'import a from "@a/b/c.js"\nimport "lodash"\nimport "node:test"\nimport "https://a.example/b.js"'),
  ).toBe('')
  // Two steps up from web/ go past the root, and data.json is found all the same.
  expect(ask('web/app.js', 'export { a } from "../web/x.js"\nexport * as b from "../../data.json"')).toBe('')
  expect(ask('web/app.ts', 'import type { T } from "./parts/type.js"')).toBe('')
  // The same type.ts that a TypeScript file reaches as type.js stays out of reach for a JavaScript
  // file.
  expect(ask('web/app.js', 'import "./parts/type"')).toBe('unresolved import ./parts/type in web/app.js')
  expect(ask('app.js', 'import left from "left"')).toBe(`bare import left ${missing}`)
  // The quote inside the pattern must not open a string, nor the division a pattern, or the import
  // behind them would go unseen.
  expect(ask('app.js', 'const quote = /[/"]/g\nconst b = 4 / 2\nimport("left")')).toBe(`bare import left ${missing}`)
  // Only words.
  expect(ask('app.js', `const a = "import b from 'left'" // import "left"\n\`\${"}"} \${\`import("left")\`}\``)).toBe(
    '',
  )
  // Without the project there is nothing to look them up in.
  expect(verifyFile54('app.js', 'import left from "left"')).toBe('')
})

// An empty third column means no complaint: either no single name is taken, or the exports can't
// be listed for certain, as with `Object.assign` or `fill(exports)`. The module that exports
// everything from itself must also come to an end.
test.each([
  [
    'import { add, sub } from "./m.js"',
    'export const add = 1\nexport function sum() {}',
    '"sub" from ./m.js, which gives add, sum',
  ],
  ['import m, { add as plus } from "./m"', 'const a = 1\nexport { a as add }', '"default" from ./m, which gives add'],
  ['const { add, sub } = require("./m")', 'module.exports = { add() {} }', '"sub" from ./m, which gives add'],
  ['import { sub } from "./m.js"', 'exports.add = 1', '"sub" from ./m.js, which gives add'],
  ['import * as m from "./m.js"\nimport "./m.js"', 'export const add = 1', ''],
  ['import { sub } from "./m.js"', 'export * from "./m.js"', ''],
  ['const { sub } = require("./m")', 'module.exports = Object.assign({}, a)', ''],
  ['const { sub } = require("./m")', 'exports.add = 1\nfill(exports)', ''],
  ['const { sub, ...rest } = require("node:fs")', '', ''],
])('%j beside %j lacks %j', (source, other, missing) => {
  const told = verifyFile54('a.js', source, { 'a.js': source, 'm.js': other })
  expect(told).toBe(missing && `it takes ${missing}`)
})

test('a page loads a module as one', () => {
  const ask = (tag: string, source: string) =>
    verifyFile54('web/a.html', `<p>${tag}</script></p>`, { 'web/a.js': source })
  const missing = 'a.js?v=1 uses import or export, so its tag needs type="module"'
  expect(ask('<script defer src="a.js?v=1">', 'import { b } from "./b.js"')).toBe(missing)
  expect(ask('<script type="module" src="a.js">', 'export const b = 1')).toBe('')
  // `important` merely begins like the keyword, and a call of `import()` is allowed in a plain
  // script.
  expect(ask('<script src="a.js">', 'const important = 1\nimport("./b.js")')).toBe('')
})

test('what stands in strings, templates, comments and patterns is no code', () => {
  const template = `\`d \${\`e \${{}}\`} f\``
  // The first slashes after the comment divide, because a closing bracket came before them; the
  // one after the plus sign opens a pattern, whose backtick starts no template.
  const source = `a("x\\"") /* b */ / c / ${template} + /[/\`]/u // g`
  const spans = codeSpans54(source).map(([start, end]) => source.slice(start, end))
  expect(spans).toEqual(['"x\\""', '/* b */', template, '/[/`]/u', '// g'])
  // A template that is never closed reaches to the end of the text, here from 2 to 8.
  expect(codeSpans54(`a \`b \${c`)).toEqual([[2, 8]])
})

test('a long script is checked in pieces', () => {
  // The brace in the string would upset a cutter that merely counted braces.
  const line = `const text${'x'.repeat(60)} = { a: [1, 2], b: "}" };\n`
  // The numbers keep the names apart, since declaring one `const` twice in a scope is itself a
  // syntax error.
  const statements = Array.from({ length: 4000 }, (_, place) => line.replace('text', `text${place}`))
  expect(verifyFile54('long.js', statements.join(''))).toBe('')
  expect(verifyFile54('long.js', [...statements, 'let a = ;'].join(''))).toMatch(/^chunk 4 of 4: syntax error/)
  // One function around everything is cut in its middle.
  expect(verifyFile54('bundle.js', `(() => {\n${statements.join('')}})()`)).toBe('')
  // This is a single statement of about 150,000 characters, with no end of a statement inside it
  // to cut at.
  const single = `const list = [\n${'1,\n'.repeat(50_000)}]`
  expect(verifyFile54('data.js', single)).toBe(TOO_LARGE_TO_CHUNK)
  // The same text is no failure here, but it is reported as unchecked, so a caller can tell it
  // from a file that passed.
  expect(checkFile('data.js', single)).toEqual({ message: '', unchecked: 'too large' })
})

test('what the style sheet parser refuses fails, and XML fails where nothing can read it', () => {
  vi.stubGlobal(
    'CSSStyleSheet',
    class {
      replaceSync() {
        throw new Error('no such rule')
      }
    },
  )
  // The braces balance, so this complaint can come only from the stubbed parser.
  expect(verifyFile54('a.css', 'a {}')).toBe('CSS parse failed (no such rule)')
  vi.stubGlobal('DOMParser', undefined)
  expect(verifyFile54('a.xml', '<a/>')).toMatch(/^XML cannot be checked on this platform \(/)
  // The tests below share these globals and would otherwise meet the refusing parser.
  vi.unstubAllGlobals()
})

// Every beginning opens something, such as a tag, comment, string or bracket, and leaves it open,
// which is where a search for the end may start over again and again.
test.each([
  [
    (text: string) => verifyFile54('a.html', text, {}),
    ['<a ', '<script src ', '<script src="', '<a></b>', '<a></a><script>', '<!--'],
  ],
  [cssBrace54, ['/*', '"\\']],
  [pythonCheck54, ['("""', 'if (\n']],
] as const)('no text holds up %o', (check, beginnings) => {
  expectQuick((text) => check(`<${text}`), beginnings)
})

test('imports are found at once in any text', () => {
  const tree = treeOf({})
  expectQuick((text) => resolveImport54('a.js', text, tree), ['import ', 'export {', 'import(', '`${', '/[', '/a'])
})
