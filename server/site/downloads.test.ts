/*
 * Puts files on the shelf through a local app and takes them off again. Together the tests fix who
 * may upload, how often a file is given, which name it is saved under, and which error each bad
 * request gets. The content is mostly `aGk=`, which is "hi" in base64.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'

const forbidden = { ok: false, error: 'forbidden' }

test('a file is given once, and only our page can put one there', async () => {
  const app = localApp()
  const body = { name: '../../etc/passwd', b64: 'aGk=' }
  // The second path is one folder deeper and has a script's ending, and both must lead to the same
  // handler.
  for (const place of ['/api/dl', '/api/api/dl.php']) {
    const { ok, url } = await (await app.ask(place, { body })).json()
    expect([ok, url]).toEqual([true, expect.stringMatching(/^api\/dl\?f=[\da-f]{24}$/)])
    const get = (method = 'GET') => app.request(`http://localhost/${url}`, { method })
    // Asking for the headers alone must not use the file up: the GET after it still gets both
    // bytes.
    expect((await get('HEAD')).headers.get('Content-Length')).toBe('2')
    const first = await get()
    expect([first.status, await first.text(), first.headers.get('Content-Disposition')]).toEqual([
      200,
      'hi',
      'attachment; filename="passwd"',
    ])
    const second = await get()
    expect([second.status, await second.json()]).toEqual([404, { ok: false, error: 'not found or already downloaded' }])
  }
  // A POST has to show the token even when it carries `f`, since the token is checked first.
  const strange = await app.ask('/api/dl?f=1', { body, headers: { 'X-Vexora-Client': '0'.repeat(24) } })
  expect([strange.status, await strange.json()]).toEqual([403, forbidden])
})

// Two dots leave nothing once leading dots are gone, hence "download". Each Chinese sign becomes
// one underscore in the plain form and three encoded bytes in the other.
test.each([
  ['My Report (final).pdf', 'attachment; filename="My Report (final).pdf"'],
  ['C:\\docs\\a"b.txt', 'attachment; filename="ab.txt"'],
  ['..', 'attachment; filename="download"'],
  ['a\r\nb.txt', 'attachment; filename="ab.txt"'],
  ['报告.pdf', `attachment; filename="__.pdf"; filename*=UTF-8''%E6%8A%A5%E5%91%8A.pdf`],
  ['x'.repeat(200), `attachment; filename="${'x'.repeat(120)}"`],
])('%j is saved under a name that does no harm', async (name, expected) => {
  const app = localApp()
  const { url } = await (await app.ask('/api/dl', { body: { name, b64: 'aGk=' } })).json()
  expect((await app.request(`http://localhost/${url}`)).headers.get('Content-Disposition')).toBe(expected)
})

// Empty text passes as base64 and fails only for its length, so it has an error of its own.
test.each([
  [{ b64: '' }, 'empty file'],
  [{ b64: 'no base64' }, 'invalid file data'],
  ['text', 'bad request'],
])('%j is refused', async (body, error) => {
  const answer = await localApp().ask('/api/dl', { body })
  expect([answer.status, await answer.json()]).toEqual([400, { ok: false, error }])
})

test('nothing but a POST puts a file there', async () => {
  const app = localApp()
  const put = await app.ask('/api/dl', { method: 'PUT', body: { b64: 'aGk=' } })
  expect([put.status, (await app.ask('/api/dl')).status]).toEqual([400, 400])
  // The token is too short and in capitals, so it is refused by its form, before the shelf is
  // asked.
  expect(await (await app.ask('/api/dl?f=ABC')).json()).toEqual({ ok: false, error: 'bad token' })
})
