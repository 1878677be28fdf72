/*
 * Checks how a file that a service sent in base64 gets its bytes, type and name, and when nothing
 * is saved. The setup catches the two browser steps of a download: the blob lands in `files` and
 * the name of the clicked link in `saved`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { routeGoogleNative128, saveAnswered, saveConnectorDownload128 } from '#connectors/downloads'

let saved: string[]
let files: Blob[]

beforeEach(() => {
  saved = []
  files = []
  // `push` returns the new length, so the addresses are `blob:1`, `blob:2` and so on.
  URL.createObjectURL = (file) => `blob:${files.push(file as Blob)}`
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download)
  })
})

// The ending is looked up by the exact type before the semicolon, so capitals find none.
// `constructor` finds none because only the table's own keys count.
test.each([
  ['report', 'application/pdf', 'report.pdf'],
  ['report', 'application/pdf; version=1', 'report.pdf'],
  ['report', 'APPLICATION/PDF', 'report'],
  ['report.final', 'application/pdf', 'report.final'],
  [' ', undefined, 'download'],
  ['', 'video/mp4', 'download'],
  ['', 'constructor', 'download'],
])('%j of the type %s is saved as %s', (name, type, expected) => {
  expect(saveConnectorDownload128('eHg=', type, name)).toBe(true)
  expect(saved).toEqual([expected])
  expect(files[0]!.type).toBe((type ?? 'application/octet-stream').toLowerCase())
})

test('lines within base64 do no harm, and what is none saves nothing', async () => {
  // `atob` skips line breaks. What remains, `w7w=`, is the bytes C3 BC, which is "ü" in UTF-8.
  expect(saveConnectorDownload128('w7\nw=\n')).toBe(true)
  expect(await files[0]!.text()).toBe('ü')
  expect(['', 'a-b_', 'é'].map((text) => saveConnectorDownload128(text))).toEqual([false, false, false])
  expect(saved).toHaveLength(1)
})

// A name in the result wins over the last step of the path, and `download` is the last resort.
// Only an `ok` that is false refuses; a missing one, as with the map, does not.
test.each([
  [{ ok: true, result: { base64: 'eHg=', name: ' a.txt ' } }, { path: '/x/y.txt' }, ['a.txt']],
  [{ ok: true, result: { base64: 'eHg=' } }, { path: '/x/y.txt' }, ['y.txt']],
  [{ result: { map: { base64: 'eHg=', mime: 'image/png' }, route: {} } }, {}, ['download.png']],
  [{ ok: false, result: { base64: 'eHg=' } }, {}, []],
  [{ ok: true, result: { base64: 7 } }, {}, []],
  [{ ok: true, result: { name: 'a' } }, {}, []],
  [null, {}, []],
])('of the answer %j to %j is saved: %j', (answer, parameters, expected) => {
  saveAnswered(answer, parameters)
  expect(saved).toEqual(expected)
})

test("what lives in one of Google's apps is known by its type", () => {
  const types = ['document', 'spreadsheet', 'presentation', 'folder'].map(
    (kind) => `application/vnd.google-apps.${kind}`,
  )
  const named = [...types, 'application/pdf', undefined].map((type) => routeGoogleNative128(type)?.name)
  expect(named).toEqual(['Google Docs', 'Google Sheets', 'Google Slides', undefined, undefined, undefined])
})
