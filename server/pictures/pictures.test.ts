/*
 * Runs the picture and video routes of a local app against a scripted server, over real HTTP. A
 * test queues the server's answers, places an order through the app and polls the order's status
 * address until the state is final. It then checks both what the client was told and what the
 * server recorded in `asked`. Where no answers are queued, the tests count on the server making
 * something by itself. Each test opens its own app and server, so no state passes between tests.
 */
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { deviceHeaders, type LocalApp, localApp } from '../../tests/support/local-app'
import { type PictureAnswer, pictureFor, pictureServer } from '../../tests/support/picture-server'
import { makerAt, modelsOf, tryKey } from './maker'

/**
 * Answers are used up in the order given, one for each request to make something. The app gets the
 * server's address and the key `k1`, which a later test looks for in error texts.
 */
async function withServer(...answers: PictureAnswer[]) {
  const server = await pictureServer(...answers)
  // Registered before the test goes on, so the server is closed even when an expectation fails.
  onTestFinished(server.close)
  return { ...server, app: localApp({ IMAGE_URL: server.url, IMAGE_KEY: 'k1' }) }
}

const plane = { prompt: { text: 'a red kite' }, media: {}, settings: { aspectRatio: '16:9' } }
/**
 * The padding matters: the route takes a key as the order's id only from 16 characters on. `one`
 * becomes 20 characters with its dashes; unpadded it would be swapped for a random id, and
 * ordering `one` twice would give two orders.
 */
const key = (name: string) => ({ ...deviceHeaders('one'), 'Idempotency-Key': name.padEnd(20, '-') })

async function order(app: LocalApp, name: string, body: object = plane) {
  return (await app.ask('/relay/api/generate/flux', { body, headers: key(name) })).json()
}

/** How it stands in the end. */
async function outcome(app: LocalApp, { statusUrl }: { statusUrl: string }) {
  // `waitFor` runs this again as long as the expectation throws, so `queued` and `processing` lead
  // to another look. What it returns is a final state: completed, failed, nsfw or canceled.
  return vi.waitFor(async () => {
    const state = await (await app.ask(new URL(statusUrl).pathname)).json()
    expect(state.status).not.toMatch(/queued|processing/)
    return state
  })
}

test('a picture is made once, kept as a file, and shown without a token', async () => {
  const { app, asked } = await withServer()
  const first = await order(app, 'one')
  expect(first.status).toBe('queued')
  const { images } = await outcome(app, first)
  // The same key once more finds the finished order with its images. The next line proves that the
  // server was not asked a second time.
  expect((await order(app, 'one')).images).toEqual(images)
  expect(asked).toHaveLength(1)
  // The ratio 16:9 reaches the server in pixels: 1024 / 16 * 9 = 576.
  expect(JSON.parse(asked[0]!.body)).toEqual({ model: 'sdxl-turbo', prompt: 'a red kite', n: 1, size: '1024x576' })
  const { pathname } = new URL(images[0].url)
  // `app.request` is given no token here, unlike in `sent`, where it has to be added by hand for
  // the upload.
  const [whole, small, part, none] = await Promise.all([
    app.request(`http://localhost${pathname}`),
    app.request(`http://localhost${pathname}?small`),
    app.request(`http://localhost${pathname}`, { headers: { Range: 'bytes=0-3' } }),
    app.request(`http://localhost${pathname}`, { headers: { Range: 'bytes=3-0' } }),
  ])
  expect(await sharp(Buffer.from(await whole.arrayBuffer())).metadata()).toMatchObject({ width: 1024, height: 576 })
  expect(await sharp(Buffer.from(await small.arrayBuffer())).metadata()).toMatchObject({ format: 'webp', width: 384 })
  // Both ends of a byte range count, so 0-3 is four bytes, the start of the PNG signature. Reading
  // them as latin1 keeps 0x89 as one character, which UTF-8 would replace.
  expect([part.status, Buffer.from(await part.arrayBuffer()).toString('latin1')]).toEqual([206, '\x89PNG'])
  // This range ends before it starts, so it yields 416 with an empty body and not the whole file.
  expect([none.status, await none.text()]).toEqual([416, ''])
})

// Each row holds the words for the title, the one answer of the server and the part of the final
// state that is expected. The row with `k1` shows that a message quoting the key is dropped whole
// for a general sentence.
test.each<[string, PictureAnswer, object]>([
  [
    'words of its own',
    { status: 500, body: { error: { message: 'out of memory' } } },
    { error: expect.stringContaining('out of memory') },
  ],
  [
    'its key in them',
    { status: 500, body: { error: 'k1 is odd' } },
    { error: 'Your picture server could not make the picture.' },
  ],
  ['a page', { status: 200, body: '<html>' }, { error: 'Your picture server has answered without a picture.' }],
  [
    'something else',
    async () => ({ data: [{ b64_json: 'PHN2Zz4=' }] }),
    { error: expect.stringContaining('no picture') },
  ],
  ['a refusal', { status: 400, body: { error: { code: 'moderation_blocked' } } }, { status: 'nsfw' }],
])('a server that answers with %s', async (_, answer, expected) => {
  const { app } = await withServer(answer)
  // `expected` is spread last, so the row about a refusal can replace `failed` with `nsfw`.
  expect(await outcome(app, await order(app, 'two'))).toMatchObject({ status: 'failed', ...expected })
})

test('a size or field that the server does not know is no reason to give up', async () => {
  const refusing = (param: string) => ({ status: 400, body: { error: { param, message: 'no' } } })
  const { app, asked } = await withServer(refusing('size'), refusing('n'))
  expect((await outcome(app, await order(app, 'three'))).status).toBe('completed')
  // Every refusal changes one field and keeps the rest. 1024x576 is refused, so the wide standard
  // size 1536x1024 is tried; then `n` is refused and left out, and the third request succeeds.
  expect(asked.map(({ body }) => JSON.parse(body)).map(({ size, n }) => [size, n])).toEqual([
    ['1024x576', 1],
    ['1536x1024', 1],
    ['1536x1024', undefined],
  ])
})

test('one that hangs holds up nothing once the order is taken back', async () => {
  const { app, asked } = await withServer('hang')
  const [hanging, next] = [await order(app, 'four'), await order(app, 'five')]
  // Waits until the first request has reached the server, so that the cancellation meets an order
  // being made and not one still in the queue.
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  await app.ask(new URL(hanging.statusUrl).pathname, { method: 'DELETE' })
  expect((await outcome(app, hanging)).status).toBe('canceled')
  // The second order can complete because taking back the first ends its request and lets the
  // queue move on.
  expect((await outcome(app, next)).status).toBe('completed')
})

/** The address of a file that goes along with an order. */
async function sent(app: LocalApp): Promise<string> {
  // An upload takes two steps: ask for an address, then PUT the bytes there. The answer to the
  // second holds the URL that an order names in its media.
  const { uploadUrl } = await (await app.ask('/relay/api/blob', { body: {} })).json()
  const bytes = await pictureFor({ body: '8x8' })
  const { token } = await (await app.request('http://localhost/vexora-settings.json')).json()
  const headers = { 'X-Vexora-Client': token }
  const put = await app.request(uploadUrl, { method: 'PUT', body: new Uint8Array(bytes), headers })
  return (await put.json()).url
}

test('pictures to work from go along as bytes', async () => {
  const { app, asked } = await withServer()
  const media = { reference: [{ recordId: 'r', url: await sent(app) }] }
  const state = await outcome(app, await order(app, 'six', { ...plane, media }))
  expect(state.status).toBe('completed')
  // With a reference the request goes to the edits path as a form. Files are named by their place,
  // starting at 0.
  expect(asked[0]).toMatchObject({
    path: '/v1/images/edits',
    body: expect.stringContaining('name="image[]"; filename="0.png"'),
  })
})

test('who makes pictures and videos is told before anyone orders one', async () => {
  const { app, url } = await withServer()
  const told = async (one: LocalApp) => (await one.ask('/relay/api/generate')).json()
  const { models, servers } = await told(app)
  // `turbo` is the id in the catalogue and `sdxl-turbo` the server's name for it. `model` is
  // filled in because the two differ.
  expect(models.turbo).toEqual({ by: 'Your picture server', model: 'sdxl-turbo', isOwn: true })
  expect(models['kling-2.5']).toBeUndefined()
  expect(servers).toMatchObject({
    image: { missing: '', hasKey: true, address: new URL(url).host },
    video: { missing: expect.stringMatching(/^Nothing/), hasKey: false, address: '' },
  })
  expect((await told(localApp({ VIDEO_URL: url }))).models['wan-3'].by).toBe('Your video server')
  // A model that is named makes nothing either while its server is off.
  const off = localApp({ IMAGE_URL: 'http://127.0.0.1:10/v1', IMAGE_MODEL: 'sdxl' })
  // With a model named there is no need for a list to choose from, yet the server still has to
  // answer before anything is offered.
  expect(await told(off)).toMatchObject({
    models: {},
    servers: { image: { missing: expect.stringMatching(/Start it/) } },
  })
  const none = localApp()
  expect((await told(none)).models).toEqual({})
  // Without a provider the order is refused at once with 401, before an id is given out.
  const refused = await none.ask('/relay/api/generate/kling-2.5', { body: plane })
  expect([refused.status, await refused.json()]).toEqual([
    401,
    { error: { code: 'MISSING_CREDENTIAL', reason: 'The video provider is not set up yet.' } },
  ])
})

test('a server that answers nothing while it makes a picture is still there', async () => {
  let isBusy = false
  // While `isBusy` is true the handler returns without ending the response, so the request stays
  // open until the caller's time runs out.
  const server = createServer((_, response) => isBusy || response.end('{"data": [{"id": "sdxl-turbo"}]}'))
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const maker = makerAt('image', {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    key: '',
    model: '',
  })
  // The short limit of 200 ms keeps the silent case from slowing the test.
  const models = () => modelsOf(maker, { milliseconds: 200 })
  expect(await models()).toEqual(['sdxl-turbo'])
  isBusy = true
  // The list from the first call stands in when the server accepts the request but stays silent.
  expect(await models()).toEqual(['sdxl-turbo'])
  // The unanswered request still holds a connection, and `close` would wait for it. With the
  // server gone, connecting fails outright, and that is reported where silence was not.
  server.closeAllConnections()
  await new Promise((done) => server.close(done))
  await expect(models()).rejects.toThrow('doesn’t answer')
})

test('a key is tried before anything is ordered, and once it was taken, no more', async () => {
  const { url, asked } = await withServer({ status: 401, body: {} })
  // A local address counts as the user's own server, so `isOwn` is overridden to have the key
  // treated like that of an outside provider.
  const provider = { ...makerAt('image', { url, key: 'k2', model: '' }), isOwn: false }
  await expect(tryKey(provider)).rejects.toMatchObject({ because: 'refused' })
  await tryKey(provider)
  await tryKey(provider)
  // Three tries make two requests: the refusal is not remembered, but the success is. The empty
  // object as body names no prompt, so nothing is ordered.
  expect(asked.map(({ body }) => body)).toEqual(['{}', '{}'])
})

const film = { ...plane, settings: { aspectRatio: '9:16', resolution: '720p', duration: 4 } }

test('a video is followed to its end, also by the server that comes after this one', async () => {
  const server = await pictureServer()
  onTestFinished(server.close)
  // Both apps are opened on this directory, which is how the second one finds the order of the
  // first.
  const settings = { VIDEO_URL: server.url, DATA_DIR: mkdtempSync(join(tmpdir(), 'vexora-')) }
  const first = localApp(settings)
  server.jobs.push(...Array.from({ length: 9 }, () => ({ status: 'in_progress' })))
  const ordered = await (await first.ask('/relay/api/generate/wan-3', { body: film, headers: key('film') })).json()
  // Fewer than nine states left means that the job has been asked after at least once, so it
  // exists at the server before the first app closes.
  await vi.waitFor(() => expect(server.jobs.length).toBeLessThan(9))
  await first.close()
  // Dropping the remaining `in_progress` states lets the next look find the video done.
  server.jobs.length = 0
  const { status, video } = await outcome(localApp(settings), ordered)
  // One recorded request means that the second app followed the running job and did not order the
  // video again.
  expect([status, server.asked.length]).toEqual(['completed', 1])
  expect(video).toMatch(/\.webm$/)
  // 9:16 at 720p becomes 720x1280. The `s` flag lets the dot run across the line breaks between
  // the form's fields.
  expect(server.asked[0]!.body).toMatch(/name="size"\r\n\r\n720x1280\r\n.*name="seconds"\r\n\r\n4\r\n/s)
})

test('what a video server can’t work from is told, and nothing is made without it', async () => {
  const server = await pictureServer({ status: 404, body: {} }, { status: 404, body: {} }, { status: 404, body: {} })
  onTestFinished(server.close)
  const app = localApp({ VIDEO_URL: server.url })
  // The model must be one that takes audio: a role it lacks is cut to no files at all, and the
  // order would then go out without the error.
  const body = { ...film, media: { audio: [{ recordId: 'r', url: await sent(app) }] } }
  const ordered = await (await app.ask('/relay/api/generate/seedance-2', { body, headers: key('sound') })).json()
  expect(await outcome(app, ordered)).toMatchObject({ status: 'failed', error: expect.stringContaining('“Audio”') })
  expect(server.asked).toEqual([])
})

test('a deleted file is gone, and comes back while somebody may want it', async () => {
  const { app } = await withServer()
  const { images } = await outcome(app, await order(app, 'nine'))
  const { pathname } = new URL(images[0].url)
  const status = async () => (await app.request(`http://localhost${pathname}`)).status
  // Files are dropped and brought back by name, which is the last part of their URL.
  const body = { names: [pathname.split('/').at(-1)] }
  await app.ask('/relay/gen-media/drop', { body })
  expect(await status()).toBe(404)
  await app.ask('/relay/gen-media/back', { body })
  expect(await status()).toBe(200)
})
