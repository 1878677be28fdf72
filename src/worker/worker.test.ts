/*
 * Checks the plain functions behind the service worker with strings and simple objects, so no
 * worker, cache or network is needed. The address rules are all judged against one shared `scope`,
 * and no test depends on another having run.
 */
import { expect, test } from 'vitest'
import { filesNamedBy, isAppFile, isShellDocument } from '#worker/app-files'
import { readNotification } from '#worker/notification'

const scope = 'https://app.example/'

// `.mjs` is no known ending, so only the `built/` folder lets that file in; `/Api/logo.png` fails
// despite its ending, since service paths are ruled out first, in either case.
test.each([
  ['navigate', '/', true],
  ['navigate', '/?share=1', true],
  ['navigate', '/index.html#chat=a', true],
  ['no-cors', '/built/main.JS?v=2', true],
  ['no-cors', '/built/pdf.worker.mjs', true],
  ['no-cors', '/else/pdf.worker.mjs', false],
  ['cors', '/relay/share/abc?format=json', false],
  ['cors', '/Api/logo.png', false],
  ['cors', '/page', false],
  ['no-cors', 'https://other.example/a.js', false],
])('%s %s belongs to the app: %s', (mode, path, isOurs) => {
  const url = new URL(path, scope).href
  expect(isAppFile({ method: 'GET', mode, url }, scope)).toBe(isOurs)
  expect(isAppFile({ method: 'POST', mode, url }, scope)).toBe(false)
})

test('pages are always asked for anew, scripts are not', () => {
  // Without a `mode`, the path alone decides.
  expect(isShellDocument({ method: 'GET', url: `${scope}privacy.html` }, scope)).toBe(true)
  expect(isShellDocument({ method: 'GET', url: `${scope}built/a.js` }, scope)).toBe(false)
})

test('a page names its own files', () => {
  // `#top` resolves to the scope itself, whose path `/` has no file ending, and the repeated
  // stylesheet counts once.
  const page = `<link href="/built/a.css"><script src='built/b.js'></script><a href="https://x.example/c.js">
    <img src="assets/icon.png"><a href="#top"><link href="/built/a.css">`
  expect(filesNamedBy(page, scope)).toEqual(
    ['built/a.css', 'built/b.js', 'assets/icon.png'].map((name) => scope + name),
  )
})

test('a notification shows two buttons at most, and nothing that is no text', () => {
  // The first has no title and is dropped before the cut to two, so A and B remain; cutting first
  // would leave only A.
  const actions = [
    { action: 'allow' },
    { action: 'a', title: 'A' },
    { action: 'b', title: 'B' },
    { action: 'c', title: 'C' },
  ]
  expect(readNotification({ title: 7, body: 'x', actions, approvalId: 'p1', kind: '' }, 'page')).toEqual({
    title: 'Vexora',
    options: { body: 'x', tag: 'vexora', data: { url: 'page', approvalId: 'p1' }, actions: actions.slice(1, 3) },
  })
})
