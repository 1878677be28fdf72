/*
 * Connects picture servers of the tests to a local app through its routes, and checks what is
 * kept. The first test follows one server from connecting through a restart to its removal; the
 * second goes through the refusals, after which nothing may be connected.
 */
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { type PictureAnswer, pictureServer } from '../../tests/support/picture-server'

async function withServer(...answers: PictureAnswer[]) {
  const server = await pictureServer(...answers)
  onTestFinished(server.close)
  return server
}

test('a picture server that is connected on the page makes the next picture, also after a restart', async () => {
  const { url, asked } = await withServer()
  const app = localApp()
  const connected = { ok: true, from: 'page', url, name: '', hasKey: true, mayChange: true, isThere: true }
  expect(await (await app.ask('/relay/makers/image')).json()).toMatchObject({ from: 'nowhere', mayChange: true })
  const body = { url: url.replace(/^http:..|.v1$/g, ''), key: ' k1\n', name: '' }
  expect(await (await app.ask('/relay/makers/image', { body })).json()).toEqual(connected)
  // It was only asked whether it knows the interface.
  expect(asked).toEqual([{ path: '/v1/images/generations', body: '{}', key: 'Bearer k1' }])
  expect(await (await app.ask('/relay/makers/image/offered')).json()).toEqual({ ok: true, models: ['sdxl-turbo'] })
  // A second app on the same folder knows the server just from what the first one stored.
  const again = localApp({ DATA_DIR: app.dataDir })
  for (const one of [app, again]) {
    expect((await (await one.ask('/relay/api/generate')).json()).models.flux.by).toBe('Your picture server')
  }
  // What whoever runs the server has set comes first, and is never replaced from the page.
  const set = localApp({ DATA_DIR: app.dataDir, IMAGE_URL: 'http://127.0.0.1:10/v1' })
  expect(await (await set.ask('/relay/makers/image')).json()).toMatchObject({ from: 'environment', mayChange: false })
  expect((await set.ask('/relay/makers/image', { body })).status).toBe(403)
  // Asked of the first app, which has no `IMAGE_URL`: once the stored server is deleted, nothing
  // is left to fall back on.
  expect(await (await app.ask('/relay/makers/image', { method: 'DELETE' })).json()).toMatchObject({ from: 'nowhere' })
})

// A 400 is how a server that knows the interface may answer an empty order, so it counts as being
// there. In the rows with 400 it is therefore the typed value that leads to the refusal; in those
// with 404 and 401 it is the server's answer.
test.each<[typed: object, answer: PictureAnswer, code: string]>([
  [{ url: 'pictures.example?key=1' }, { status: 400, body: {} }, 'ADDRESS'],
  [{ url: 'http://127.0.0.1:10/v1' }, { status: 400, body: {} }, 'ADDRESS'],
  [{}, { status: 404, body: {} }, 'ADDRESS'],
  [{}, { status: 401, body: {} }, 'KEY'],
  [{ key: 'k–1' }, { status: 400, body: {} }, 'KEY'],
  [{ name: 'sdxl' }, { status: 400, body: {} }, 'NAME'],
])('%o at a server that answers %o is refused as %s, and nothing is kept', async (typed, answer, code) => {
  const { url } = await withServer(answer)
  const { ask } = localApp()
  // `typed` comes last, so that a row with its own `url` replaces that of the test server.
  const refused = await ask('/relay/makers/image', { body: { url, ...typed } })
  expect([refused.status, (await refused.json()).code]).toEqual([422, code])
  expect(await (await ask('/relay/makers/image')).json()).toMatchObject({ from: 'nowhere' })
})
