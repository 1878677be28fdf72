import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { deviceHeaders, type LocalApp, localApp } from '../../tests/support/local-app'
import { type PictureAnswer, pictureServer } from '../../tests/support/picture-server'

async function withServer(...answers: PictureAnswer[]) {
  const server = await pictureServer(...answers)
  onTestFinished(server.close)
  return { ...server, app: localApp({ IMAGE_URL: server.url, IMAGE_KEY: 'k1' }) }
}

const plane = { prompt: { text: 'a red kite' }, media: {}, settings: { aspectRatio: '16:9' } }
const key = (name: string) => ({ ...deviceHeaders('one'), 'Idempotency-Key': name.padEnd(20, '-') })

async function order(app: LocalApp, name: string, body: object = plane) {
  return (await app.ask('/relay/api/generate/flux', { body, headers: key(name) })).json()
}

/** How it stands in the end. */
async function outcome(app: LocalApp, { statusUrl }: { statusUrl: string }) {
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
  expect((await order(app, 'one')).images).toEqual(images)
  expect(asked).toHaveLength(1)
  expect(JSON.parse(asked[0]!.body)).toEqual({ model: 'sdxl-turbo', prompt: 'a red kite', n: 1, size: '1024x576' })
  const { pathname } = new URL(images[0].url)
  const [whole, small, part, none] = await Promise.all([
    app.request(`http://localhost${pathname}`),
    app.request(`http://localhost${pathname}?small`),
    app.request(`http://localhost${pathname}`, { headers: { Range: 'bytes=0-3' } }),
    app.request(`http://localhost${pathname}`, { headers: { Range: 'bytes=3-0' } }),
  ])
  expect(await sharp(Buffer.from(await whole.arrayBuffer())).metadata()).toMatchObject({ width: 1024, height: 576 })
  expect(await sharp(Buffer.from(await small.arrayBuffer())).metadata()).toMatchObject({ format: 'webp', width: 384 })
  expect([part.status, Buffer.from(await part.arrayBuffer()).toString('latin1')]).toEqual([206, '\x89PNG'])
  expect([none.status, await none.text()]).toEqual([416, ''])
})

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
  expect(await outcome(app, await order(app, 'two'))).toMatchObject({ status: 'failed', ...expected })
})

test('a size or field that the server does not know is no reason to give up', async () => {
  const refusing = (param: string) => ({ status: 400, body: { error: { param, message: 'no' } } })
  const { app, asked } = await withServer(refusing('size'), refusing('n'))
  expect((await outcome(app, await order(app, 'three'))).status).toBe('completed')
  expect(asked.map(({ body }) => JSON.parse(body)).map(({ size, n }) => [size, n])).toEqual([
    ['1024x576', 1],
    ['1536x1024', 1],
    ['1536x1024', undefined],
  ])
})

test('one that hangs holds up nothing once the order is taken back', async () => {
  const { app, asked } = await withServer('hang')
  const [hanging, next] = [await order(app, 'four'), await order(app, 'five')]
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  await app.ask(new URL(hanging.statusUrl).pathname, { method: 'DELETE' })
  expect((await outcome(app, hanging)).status).toBe('canceled')
  expect((await outcome(app, next)).status).toBe('completed')
})

test('pictures to work from go along as bytes', async () => {
  const { app, asked } = await withServer()
  const { uploadUrl } = await (await app.ask('/relay/api/blob', { body: {} })).json()
  const bytes = await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const headers = {
    'X-Vexora-Client': (await (await app.request('http://localhost/vexora-settings.json')).json()).token,
  }
  const put = await app.request(uploadUrl, { method: 'PUT', body: new Uint8Array(bytes), headers })
  const { url } = await put.json()
  const state = await outcome(
    app,
    await order(app, 'six', { ...plane, media: { reference: [{ recordId: 'r', url }] } }),
  )
  expect(state.status).toBe('completed')
  expect(asked[0]).toMatchObject({
    path: '/v1/images/edits',
    body: expect.stringContaining('name="image[]"; filename="0.png"'),
  })
})

test('who makes pictures is told before anyone orders one', async () => {
  const { app } = await withServer()
  const { models } = await (await app.ask('/relay/api/generate')).json()
  expect(models.turbo).toEqual({ by: 'Your picture server · sdxl-turbo' })
  expect(models['kling-2.5']).toBeUndefined()
  const none = localApp()
  expect((await (await none.ask('/relay/api/generate')).json()).models).toEqual({})
  const refused = await none.ask('/relay/api/generate/kling-2.5', { body: plane })
  expect([refused.status, await refused.json()]).toEqual([
    401,
    { error: { code: 'MISSING_CREDENTIAL', reason: 'The video provider is not set up yet.' } },
  ])
})
