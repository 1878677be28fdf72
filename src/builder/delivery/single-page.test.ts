/*
 * These tests check how a project's files become one page that carries its styles, scripts and
 * pictures inside, and how several pages are linked when they are kept together. Each case builds
 * a small record of paths and texts, passes it to the builder and compares the text that comes
 * back. The cases share no state, so their order doesn't matter. Expected values are mostly exact
 * strings, so a changed space or escape in the output breaks them.
 */
import { expect, test } from 'vitest'
import { hostedAssetUri83 } from '#builder/delivery/assets'
import { hostedEntry75, hostedHtml75, hostedPages } from '#builder/delivery/single-page'
import { expectLittleWork } from '../../../tests/support/hostile'

/**
 * A missing or blank page gives null, which the `!` hides from the type checker, so callers here
 * must supply an index.html with text.
 */
const pageOf = (files: Record<string, string>) => hostedHtml75({ files })!

// An index at the top wins, then the first top-level page as listed, then an index in the sorted
// rest, then the first sorted path. So start.htm beats docs/index.html, which lies in a folder,
// and about.html, which is listed later.
test.each([
  [['site/home.html', 'a.css'], 'site/home.html'],
  [['about.html', 'index.html'], 'index.html'],
  [['docs/index.html', 'start.htm', 'about.html'], 'start.htm'],
  [['site/about.html', 'site/INDEX.HTM'], 'site/INDEX.HTM'],
  [['a.css'], null],
])('of %j, %s is the first page', (paths, entry) => {
  expect(hostedEntry75({ files: Object.fromEntries(paths.map((path) => [path, 'x'])) })).toBe(entry)
})

test('styles, scripts and pictures of the project stand in the page, and everything else stays', () => {
  // References that can be filled stand beside some that must survive untouched: the CDN sheet,
  // the absent img/none.png, ../../out.png outside the project, and img/b.bmp, which exists but
  // keeps its address.
  const html = pageOf({
    'index.html': `<!DOCTYPE html><html><head><link rel="stylesheet" href="./css/a.css?v=2" media="print">
      <link rel="stylesheet" href="https://cdn.example/x.css"><script src="js/late.js" defer></script></head>
      <body><img src="img/p.png" srcset="img/p.png 1x,img/none.png 2x"><img src="img/b.bmp"><a href="../x">x</a>
      <script src="/app.js"></script></body></html>`,
    'css/a.css': '@import "b.css"; body { background: url(../img/p.png), url("../../out.png") } /* </style> */',
    'css/b.css': 'p { background: url(../img/p.png) }',
    'js/late.js': 'late()',
    'app.js': 'const end = "</script>"; fetch("data/d.json"); fetch("/api")',
    'data/d.json': '{"a":1}',
    'img/p.png': 'iVBO\nRw==',
    'img/b.bmp': 'Qk0=',
  })
  // The line break within the stored base64 is dropped on the way into the address.
  const picture = 'data:image/png;base64,iVBORw=='
  const sheet = encodeURIComponent(`p { background: url("${picture}") }`)
  expect(html).toMatch(/^<!DOCTYPE html><html>/)
  expect(html).toContain(`<style media="print">\n@import url("data:text/css;charset=utf-8,${sheet}");`)
  expect(html).toContain(`background: url("${picture}"), url("../../out.png") } /* <\\/style> */\n</style>`)
  expect(html).toContain('<link rel="stylesheet" href="https://cdn.example/x.css">')
  expect(html).toContain(`<img src="${picture}" srcset="${picture} 1x, img/none.png 2x"><img src="img/b.bmp">`)
  // The backslash keeps the string's value in JavaScript, while the browser no longer sees the end
  // of the script there.
  expect(html).toContain(
    `<script>\nconst end = "<\\/script>"; fetch("data:application/json;charset=utf-8,%7B%22a%22%3A1%7D"); fetch("/api")\n</script>`,
  )
  // It waited for the page, so it comes after everything.
  expect(html).toMatch(/<script>\nlate\(\)\n<\/script>\n<\/body><\/html>$/)
})

test('modules of the project find each other, also in a circle', () => {
  // The page's own map comes after the module and must still be merged. The import inside the
  // string in main.js only looks like one and has to stay.
  const html = pageOf({
    'index.html': `<script type="module" src="js/main.js"></script><script type="importmap">{"imports":{"three":"https://cdn.example/three.js"}}</script>`,
    'js/main.js': `import { a } from './a.js'\nimport * as three from 'three'\nconst said = "from './a.js'"\nawait import("../b.js")`,
    'js/a.js': `export { b } from '../b.js'\nexport const a = 1`,
    'b.js': `import './js/a.js'`,
  })
  const map = JSON.parse(/<script type="importmap">(.*?)<\/script>/.exec(html)![1]!)
  const texts = Object.entries(map.imports).map(([name, address]) => [
    name,
    decodeURIComponent(String(address).replace(/^data:text\/javascript;charset=utf-8,/, '')),
  ])
  // Names counted from the project's root replace relative ones, because a data address has no
  // folder, and two modules that import each other couldn't be nested.
  expect(Object.fromEntries(texts)).toEqual({
    three: 'https://cdn.example/three.js',
    'project/js/main.js': `import { a } from "project/js/a.js"\nimport * as three from 'three'\nconst said = "from './a.js'"\nawait import("project/b.js")`,
    'project/js/a.js': `export { b } from "project/b.js"\nexport const a = 1`,
    'project/b.js': `import "project/js/a.js"`,
  })
  expect(html).toContain('<script type="module">\nimport "project/js/main.js"\n</script>')
  expect(html.match(/importmap/g)).toHaveLength(1)
})

test('a project without a page gives none, and one with a server names it', () => {
  expect(hostedHtml75({ files: { 'a.py': 'x' } })).toBeNull()
  expect(hostedHtml75({ files: { 'index.html': ' ' } })).toBeNull()
  expect(
    hostedHtml75({ files: { 'index.html': '<p>a' }, server116: { entry: 'server.js', files: [], note: '' } }),
  ).toBe('<p>a\n<!-- Vexora server entry: server.js — server code runs on a fleet node, not in the Worker. -->')
})

test.each(['<!--', '<script>', '<style ', '<a "', "<a b='", '</body>'])(
  'a page of nothing but %s takes no time',
  (mark) => {
    // The deferred script makes the search for the end of the body run too, over 100,000 repeated
    // marks.
    const files = { 'index.html': `<script src="a.js" defer></script>${mark.repeat(100_000)}`, 'a.js': 'one' }
    expectLittleWork(() => expect(pageOf(files)).toContain(mark))
  },
)

test.each([
  ['a.svg', '<svg/>', 'data:image/svg+xml;charset=utf-8,%3Csvg%2F%3E'],
  ['a.PNG', 'data:image/png;base64,xx', 'data:image/png;base64,xx'],
  ['a.woff2', ' ab cd ', 'data:font/woff2;base64,abcd'],
  ['a.txt', 'x', null],
  ['a.png', '', null],
])('%s as an address', (path, content, address) => {
  expect(hostedAssetUri83({ files: { [path]: content } }, path)).toBe(address)
})

test('the pages of a site lead to each other where they are kept together', () => {
  const files = {
    'index.html': '<a href="pages/about.html#us">About</a><a href="https://x.example/a.html">x</a>',
    'pages/about.html': `<a href="../index.html">Home</a><button onclick="location.href='../index.html'">Back</button>`,
  }
  // The first page has no name, so links to it become a bare "?", while the fragment #us stays
  // behind the query.
  expect(hostedPages({ files })).toEqual({
    html: '<a href="?page=pages%2Fabout.html#us">About</a><a href="https://x.example/a.html">x</a>',
    pages: { 'pages/about.html': `<a href="?">Home</a><button onclick="location.href='?'">Back</button>` },
  })
  expect(hostedHtml75({ files })).toBe(files['index.html'])
})
