/*
 * Tries the readers of file names on replies and requests of many shapes. `parseBuildManifest`
 * takes JSON where it finds some and falls back to names in the sentences, which it marks with
 * `fromProse`. That mark then decides how strict `cleanManifest35` is, while `explicitFilesOf96`
 * reads the user's own words.
 */
import { expect, test } from 'vitest'
import { cleanManifest35, explicitFilesOf96, type Manifest, parseBuildManifest } from '#builder/plan/files-in-plan'
import { expectLittleWork } from '../../../tests/support/hostile'

const page = { path: 'index.html', desc: 'page' }
const look = { path: 'style.css', desc: 'look' }
/**
 * The lone brace sits between escaped quotes, so a record outside a block is found whole only if
 * the search for its end skips both.
 */
const code = { path: 'src/app.js', desc: 'a "{" in it' }
const shop = { project: 'Shop', files: [page, look, code] }
const bare = (...paths: string[]) => paths.map((path) => ({ path, desc: '' }))

const many = (count: number) => Array.from({ length: count }, (_, number) => `f${number}.js`)

// The cut-off list is closed with "]}" after its last whole entry, which leaves two files. In the
// sentences 404.html drops out for want of a letter before its ending, and among the odd paths the
// long one has 123 characters where 120 are allowed.
test.each<[string, string, Manifest | null]>([
  ['a fenced block', `Here it is:\n\`\`\`json\n${JSON.stringify(shop, null, 2)}\n\`\`\`\nBye {`, shop],
  ['a fenced list', `\`\`\`\n${JSON.stringify(shop.files)}\n\`\`\``, { ...shop, project: '' }],
  ['a record before code', `Sure! ${JSON.stringify(shop)}\n\`\`\`js\nif (a) { b() }\n\`\`\``, shop],
  ['a record after code', `\`\`\`js\nfunction a() { "x }\n\`\`\`\n${JSON.stringify(shop)}`, shop],
  [
    'a list cut off in its third entry',
    '{"project":"Shop","files":[{"path":"index.html","desc":"page"},{"path":"style.css","desc":"look"},{"path":"app.j',
    { project: 'Shop', files: [page, look] },
  ],
  ['a list outside a block', JSON.stringify([page]), { project: '', files: bare('index.html'), fromProse: true }],
  [
    'sentences',
    'I will write index.html, /css/style.css, app.js (with app.js last), v2.0 and 404.html.',
    { project: '', files: bare('index.html', 'css/style.css', 'app.js'), fromProse: true },
  ],
  [
    'odd paths',
    JSON.stringify({ files: ['/src/../app.js', 'notes', `${'x'.repeat(120)}.js`, { path: ' a.md ' }] }),
    { project: '', files: bare('src/./app.js', 'a.md') },
  ],
  ['more than a build takes', JSON.stringify({ files: many(300) }), { project: '', files: bare(...many(60)) }],
  ['nothing of the kind', 'I cannot do that. { }', null],
  ['nothing', ' ', null],
])('a file list is found in %s', (_, reply, manifest) => {
  expect(parseBuildManifest(reply)).toEqual(manifest)
})

test('a reply full of braces and one long word take no time', () => {
  expectLittleWork(() => {
    // No record here ever closes, so each try reads to the end of the text. The search gives up
    // after 200 tries instead of making 100,000.
    expect(parseBuildManifest('{"a'.repeat(100_000))).toBeNull()
    expect(parseBuildManifest('a/'.repeat(100_000))).toBeNull()
    // A single word of 200,000 characters is dropped before the costly pattern sees it, as the
    // limit is 240.
    expect(explicitFilesOf96('a/'.repeat(100_000))).toEqual([])
  })
})

test('what only looks like a file is taken out', () => {
  const told = parseBuildManifest('With Node.js: package.js, package.json and lib/node.js')
  // package.js goes because package.json is there too, and Node.js because it names a runtime.
  // lib/node.js stays, since the whole path is compared.
  expect(cleanManifest35(told)?.files).toEqual(bare('package.json', 'lib/node.js'))
  expect(cleanManifest35({ project: '', files: bare('Node.js') })).toBeNull()
  // Without `fromProse` such a pair is taken as meant, and both stay.
  expect(cleanManifest35({ project: '', files: bare('a.js', 'a.json') })?.files).toHaveLength(2)
  expect(cleanManifest35(null)).toBeNull()
})

// Spellings that differ only in case count once, and the first is kept. In process.env a letter
// stands before the dot, so it is no dotfile.
test.each([
  ['Fix app.js and ./lib/util.ts for version 2.0 of shop.com, not node.js', ['app.js', 'lib/util.ts']],
  ['App.js, app.js, .env.local, config/.env and process.env', ['App.js', '.env.local', 'config/.env']],
  ['Make a shop for $5.0', []],
])('"%s" names %j', (request, files) => {
  expect(explicitFilesOf96(request)).toEqual(files)
})
