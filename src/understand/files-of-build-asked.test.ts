/*
 * Checks fileAskOf on whole sentences, in several languages, with messages that want a file and
 * messages that merely mention one. The helper told flattens the returned record into a short
 * string, so a table row can hold the full expected outcome. The first table pins which wish is
 * recognised and which path it resolves to, and the second pins that a single word outside the
 * known lists turns the message away. The last two tests use projects of their own, for wishes
 * without a name and for files without an ending.
 */
import { expect, test } from 'vitest'
import type { BuildJob } from '#builder/job/job-record'
import { fileAskOf } from '#understand/files-of-build-asked'

/**
 * main.css and maps.css are close on purpose: "mabs.css" fits both, so that deletion comes back
 * with two candidates, while "indx.html" has one neighbour.
 */
const files = { 'index.html': '', 'main.css': '', 'maps.css': '', 'js/app.js': '' }
/**
 * readme.md is in the manifest but not among the files. That is why "write readme.md" is a wish
 * for a file, and "write style.css", which nobody planned, is none.
 */
const job: BuildJob = { files, manifest: [{ path: 'index.html' }, { path: 'readme.md' }] }
const told = (text: string, of: BuildJob = job) => {
  // The third argument says that the build is at hand, so wishes without a name aren't turned away
  // for that reason. The opposite case calls fileAskOf itself.
  const ask = fileAskOf(text, of, true)
  // Null passes through unchanged. Otherwise the first of candidates, path and want that is there
  // is shown, so "file other.css" stands for a null path with the typed name behind it, and
  // "inventory" is what trim leaves when want is empty.
  return (
    ask &&
    [
      ask.type,
      ask.candidates?.join(' ') ?? ask.path ?? ask.want,
      ...(ask.to ? ['to', ask.to] : []),
      ...(ask.others ?? []),
    ]
      .join(' ')
      .trim()
  )
}

// The two renamings of app.js show how the new path is made: "start" keeps folder and ending and
// becomes js/start.js, while "lib/app.js" brings its own folder and is taken as it is.
test.each([
  ['show me app.js', 'file js/app.js'],
  ['Can you send me INDEX.html as a file?', 'file index.html'],
  ['schick mir bitte main.css', 'file main.css'],
  ['给我看一下app.js', 'file js/app.js'],
  ['send me other.css', 'file other.css'],
  ['print main.css here', 'print main.css'],
  ['show me the code of app.js', 'print js/app.js'],
  ['copy here the code of app.js', 'print js/app.js'],
  ['show main.css, not in a file', 'print main.css'],
  ['no file, just show main.css', 'print main.css'],
  ['give me the code of app.js as a file', 'file js/app.js'],
  ['which files are there?', 'inventory'],
  ['waht fiels are in the project', 'inventory'],
  ['Welche Dateien gibt es?', 'inventory'],
  ['Welche Dateien sind drin?', 'inventory'],
  ['¿Qué archivos hay en el proyecto?', 'inventory'],
  ['项目里有哪些文件？', 'inventory'],
  ['does app.js exist', 'exists js/app.js'],
  ['is maps.css in the project?', 'exists maps.css'],
  ['delete main.css', 'delete main.css'],
  ['Please remove the file main.css from the project.', 'delete main.css'],
  ['Can you delete main.css?', 'delete main.css'],
  ['Lösche bitte main.css', 'delete main.css'],
  ['Kannst du main.css löschen?', 'delete main.css'],
  ['把main.css删掉', 'delete main.css'],
  ['quita main.css', 'delete main.css'],
  ['puoi togliere main.css?', 'delete main.css'],
  ['enlève main.css stp', 'delete main.css'],
  ['tira o main.css', 'delete main.css'],
  ['delte index.html', 'delete index.html'],
  ['delete mabs.css', 'delete-fuzzy100 maps.css main.css'],
  ['delete indx.html', 'delete-fuzzy100 index.html'],
  ['delete photos.css', 'delete photos.css'],
  ['delete main.css and app.js', 'delete main.css js/app.js'],
  ['rename main.css to style.css', 'rename main.css to style.css'],
  ['Benenne bitte app.js in start um', 'rename js/app.js to js/start.js'],
  ['Kannst du app.js in lib/app.js umbenennen?', 'rename js/app.js to lib/app.js'],
  ['把main.css重命名为style.css', 'rename main.css to style.css'],
  ['write the missing file', 'missing'],
  ['Schreib die fehlende Datei', 'missing'],
  ['write readme.md', 'file readme.md'],
])('"%s" wants %s', (text, wanted) => {
  expect(told(text)).toBe(wanted)
})

// Many of these differ from a row above by one detail. "delete main.css?" is a question about
// deleting, whereas "Can you delete main.css?" is a polite order. "send it" names no file, and
// with four files there is none it could mean.
test.each([
  'delete the comments in main.css',
  'remove it from main.css',
  'remove main.css from index.html',
  "don't delete main.css",
  'delete main.css?',
  'should I delete main.css?',
  'delete the header in index.html',
  'rename the title in index.html to Home',
  'rename main.css to style.css and make it dark',
  'um, main.css to style.css',
  'move app.js to the end of index.html',
  'delete main.css, but not app.js',
  'remove the link to main.css and app.js from index.html',
  'show the time in index.html',
  'make index.html show a clock',
  'in app.js, show the date and send a mail',
  'add a button to index.html that downloads the list',
  'what does app.js do?',
  'is app.js the one with the header?',
  'write a new main.css with more colours',
  'write style.css',
  'explain the code in app.js',
  'send the list to Anna',
  'list my files',
  'list the files in my Google Drive',
  'which files should I change for a dark mode?',
  'show me the weather in Graz',
  'what is in the news?',
  'send it',
  'delete my last note',
  'remove the missing image',
  'looks great, thank you',
  'make the header blue',
  'Welche Farbe hat der Titel?',
  'open example.com',
])('"%s" wants nothing of the kind', (text) => {
  expect(told(text)).toBeNull()
})

test('where there is one file, it needs no name, but only right behind the build', () => {
  const one: BuildJob = { files: { 'index.html': '' } }
  expect([told('send it over', one), told('show me the code', one)]).toEqual(['file index.html', 'print index.html'])
  // The same words and the same single file, but something else may have been said since the
  // build, so "it" could be anything.
  expect(fileAskOf('send it', one, false)).toBeNull()
  expect(told('send it to Anna', one)).toBeNull()
})

test('files without an ending are named like any other', () => {
  const project: BuildJob = { files: { LICENSE: '', 'README.md': '', Dockerfile: '', 'src/a.js': '' } }
  expect(told('lösche LICENSE', project)).toBe('delete LICENSE')
  // "readme" is matched without regard to case and then looked up once more as "readme.md", which
  // finds README.md.
  expect(told('show me the readme', project)).toBe('file README.md')
  expect(told('zeig mir das Dockerfile', project)).toBe('file Dockerfile')
  expect(told('add a license', project)).toBeNull()
  // README.md exists already, so it isn't a planned file that still has to be written, and
  // rewriting it is a change.
  expect(told('rewrite the readme', project)).toBeNull()
})
