/*
 * Checks which way a download takes by replacing what surrounds it: the relay's answer, the app's
 * bridge, `fetch` and the click on a link. `saved` notes each link that is clicked, so an empty
 * list shows that a file left by another way or not at all. State is made fresh before each test,
 * while the bridge and `fetch` are put back by the tests that replace them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { late } from '#core/late'
import { downloadBlob, downloadText, mimeForName } from '#files/downloads'
import { useDeployment } from '#relay/deployment'
import { freshState } from '../../tests/support/fresh-state'

let saved: { name: string; address: string }[]

beforeEach(() => {
  freshState()
  saved = []
  URL.createObjectURL = () => 'blob:here'
  // A `function` and not an arrow, since `this` has to be the link that was clicked.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push({ name: this.download, address: this.href })
  })
})

/** Two letters that say they are more, since reading real megabytes takes the test's page seconds. */
const file = (size: number) => Object.defineProperty(new Blob(['xx'], { type: 'text/plain' }), 'size', { value: size })

test('a file goes out under a web address where the site keeps it, else under one that holds it', async () => {
  useDeployment({ relay: '/relay', token: '', origin: 'https://vexora.example', liveView: '' })
  late.apiPost = async (path, body) => {
    // The two letters `xx` are `eHg=` in base64.
    expect([path, body]).toEqual(['api/dl', { name: 'a.txt', b64: 'eHg=' }])
    return { ok: true, url: '/api/dl?f=1' }
  }
  expect(await downloadBlob(file(2), 'a.txt')).toEqual({
    ok: true,
    route: 'https',
    url: 'https://vexora.example/api/dl?f=1',
    size: 2,
  })
  // Without an address from the relay, the size decides: 1,572,864 bytes, which is 1.5 × 1024 ×
  // 1024, still go into a data URL, and one byte more makes it a blob URL. The empty name is saved
  // as `download`.
  late.apiPost = async () => null
  expect(await downloadBlob(file(2), '')).toMatchObject({ route: 'data', url: 'data:text/plain;base64,eHg=' })
  expect(await downloadBlob(file(1_572_864), 'b')).toMatchObject({ route: 'data' })
  expect(await downloadBlob(file(1_572_865), 'c')).toMatchObject({ route: 'blob', size: 1_572_865 })
  expect(saved.map(({ name }) => name)).toEqual(['a.txt', 'download', 'b', 'c'])
})

test('the Android app saves files by itself', async () => {
  const taken: string[][] = []
  window.VexoraBlobSaver = { save: (...all) => taken.push(all) }
  // The window outlives the test; a bridge left there would take the files of later tests.
  onTestFinished(() => {
    delete window.VexoraBlobSaver
  })
  expect(await downloadBlob(file(2), 'a.txt')).toEqual({ ok: true, route: 'native-legacy', size: 2 })
  // Both methods are there now, and `saveNamed` is preferred, as it takes the name that `save` has
  // no place for.
  window.VexoraBlobSaver.saveNamed = (...all) => taken.push(all)
  expect(await downloadBlob(file(2), 'a.txt')).toEqual({ ok: true, route: 'native', size: 2 })
  expect(taken).toEqual([
    ['text/plain', 'eHg='],
    ['a.txt', 'text/plain', 'eHg='],
  ])
  expect(saved).toEqual([])
})

// The error page has 150 characters, so it is its type that rules it out and not its length. The
// refusal is empty as well, but its status is what gets reported.
test.each([
  ['an error page', new Response('<p>'.repeat(50), { headers: { 'Content-Type': 'text/html' } }), 'not a file'],
  ['49 bytes', new Response('x'.repeat(49)), 'empty file'],
  ['a refusal', new Response('', { status: 404 }), 'fetch 404'],
])('%s at an address is no file, and the address is opened instead', async (_, answer, error) => {
  vi.stubGlobal('fetch', async () => answer)
  onTestFinished(() => void vi.unstubAllGlobals())
  // With `noopener` a real `window.open` returns null too, so its result cannot tell whether a
  // window opened.
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  expect(await downloadBlob('https://files.example/a', 'a')).toEqual({ ok: false, error })
  expect(open).toHaveBeenCalledWith('https://files.example/a', '_blank', 'noopener,noreferrer')
  expect(saved).toEqual([])
})

test('names tell types', () => {
  // `csv` shows that a name without a dot is taken as an ending itself. `constructor` must not
  // find what every object inherits.
  expect(['a.SVG', 'a.b.pdf', 'csv', 'a.constructor', 'a'].map(mimeForName)).toEqual([
    'image/svg+xml',
    'application/pdf',
    'text/csv',
    'text/plain',
    'text/plain',
  ])
})

test('a text goes the same way there', async () => {
  const taken: string[][] = []
  window.VexoraBlobSaver = { saveNamed: (...all) => taken.push(all) }
  onTestFinished(() => {
    delete window.VexoraBlobSaver
  })
  // Nothing is returned to wait for, hence the polling below. `ü` is two bytes in UTF-8, C3 BC,
  // which gives `w7w=`; as a single byte, FC, it would be `/A==`.
  downloadText('ü', 'a.md', 'text/markdown')
  await expect.poll(() => taken).toEqual([['a.md', 'text/markdown', 'w7w=']])
})
