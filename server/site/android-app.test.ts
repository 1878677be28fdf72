/*
 * Asks a whole local app for the Android package and checks the answers: ranges, headers, repeat
 * visits, checksum and absence. withPackage starts an app and then writes the package and its
 * checksum file into that app's data folder, so the route has to find them at request time. get
 * sends the request under the ending that older apps use.
 */
import { utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type LocalApp, localApp } from '../../tests/support/local-app'

/**
 * The pattern repeats after 251 bytes, which does not divide the 8192 of one read. A piece that
 * came twice or in the wrong order would therefore differ: the second starts with 8192 % 251 =
 * 160, not 0.
 */
const bytes = Uint8Array.from({ length: 20_000 }, (_, place) => place % 251)
const digest = 'AB12'.repeat(16)

function withPackage(size: number, checksum = `${digest}  Vexora.apk\n`): LocalApp {
  const app = localApp()
  const file = join(app.dataDir, 'Vexora.apk')
  writeFileSync(file, bytes.subarray(0, size))
  // The fraction shows that the tag and the date take whole seconds, rounded down: .7 must not
  // become the next second.
  utimesSync(file, 1_700_000_000, 1_700_000_000.7)
  writeFileSync(`${file}.sha256`, checksum)
  return app
}

function get(app: LocalApp, headers: Record<string, string> = {}, method = 'GET'): Response | Promise<Response> {
  return app.request('/api/getapk.js', { method, headers })
}

// The columns are size, Range, status, Content-Range, and the expected bytes from `first` up to
// but without `end`. Several ranges at once, an empty suffix and unknown units are ignored, so
// they get the whole file with 200 instead of 416.
test.each([
  [300, 'bytes=0-', 206, 'bytes 0-299/300', 0, 300],
  [300, 'bytes=100-199', 206, 'bytes 100-199/300', 100, 200],
  [300, 'bytes=290-999', 206, 'bytes 290-299/300', 290, 300],
  [300, 'bytes=-10', 206, 'bytes 290-299/300', 290, 300],
  [300, 'bytes=-500', 206, 'bytes 0-299/300', 0, 300],
  [20_000, 'bytes=8000-', 206, 'bytes 8000-19999/20000', 8000, 20_000],
  [300, 'bytes=300-', 416, 'bytes */300', 0, 0],
  [300, 'bytes=100-50', 416, 'bytes */300', 0, 0],
  [0, 'bytes=0-', 416, 'bytes */0', 0, 0],
  [300, 'bytes=0-99,200-299', 200, null, 0, 300],
  [300, 'bytes=-0', 200, null, 0, 300],
  [300, 'bytes=-', 200, null, 0, 300],
  [300, 'lines=1-2', 200, null, 0, 300],
])('of %i bytes, "%s" gets %i', async (size, range, status, contentRange, first, end) => {
  const response = await get(withPackage(size), { Range: range })
  expect([response.status, response.headers.get('Content-Range')]).toEqual([status, contentRange])
  expect(new Uint8Array(await response.arrayBuffer())).toEqual(bytes.slice(first, end))
  // The answer to an impossible range sets no length of its own.
  if (status !== 416) expect(response.headers.get('Content-Length')).toBe(String(end - first))
})

test('the package comes with its name, its date, its tag and its checksum', async () => {
  const app = withPackage(300)
  const response = await get(app)
  expect(Object.fromEntries(response.headers)).toMatchObject({
    'content-type': 'application/vnd.android.package-archive',
    'content-disposition': 'attachment; filename="Vexora.apk"',
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-cache',
    etag: '"300-1700000000"',
    'last-modified': 'Tue, 14 Nov 2023 22:13:20 GMT',
    'accept-ranges': 'bytes',
    'x-apk-sha256': digest.toLowerCase(),
  })
  const known = { 'If-None-Match': '"300-1700000000"' }
  expect((await get(app, known)).status).toBe(304)
  // A range goes before the known tag: a 304 here would leave the app without the part it asked
  // for.
  expect((await get(app, { ...known, Range: 'bytes=0-9' })).status).toBe(206)
  const head = await get(app, {}, 'HEAD')
  expect([head.headers.get('Content-Length'), await head.text()]).toEqual(['300', ''])
})

test('a wrong checksum is left out, and a missing package says so', async () => {
  // One digit less makes 63, which is no SHA-256 digest. The empty package is still served.
  expect((await get(withPackage(0, digest.slice(1)))).headers.has('X-APK-SHA256')).toBe(false)
  const response = await get(localApp())
  expect([response.status, response.headers.get('Content-Type'), await response.text()]).toEqual([
    404,
    'text/plain; charset=utf-8',
    'Vexora.apk is not on the server yet.',
  ])
})
