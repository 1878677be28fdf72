/*
 * Covers the way of a recording from the page to a speech-to-text server, and how such a server is
 * connected. The listener is a small HTTP server that keeps the body and key of what it is sent
 * and hands out prepared answers in order. The tests read both ends: what the page gets back, and
 * what the server was asked. They depend on the number of answers, as a retry or the trial made
 * while connecting uses one up too.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'

interface Answer {
  status?: number
  headers?: Record<string, string>
  body?: string
}

/** A speech-to-text server that gives these answers, one after another. */
async function listener(...answers: Answer[]): Promise<{ url: string; asked: { form: string; key: string }[] }> {
  const asked: { form: string; key: string }[] = []
  const server = createServer(async (request, response) => {
    // Latin-1 gives one sign per byte, so a multipart body with sound in it can still be searched
    // as text.
    asked.push({ form: (await buffer(request)).toString('latin1'), key: request.headers.authorization ?? '' })
    // An answer without a status counts as 200, and once the answers run out the server replies
    // 500.
    const { status = 200, headers = {}, body = '' } = answers.shift() ?? { status: 500 }
    // A request to another path gets 404, but it has been recorded and has used up an answer by
    // then.
    response.writeHead(request.url === '/v1/audio/transcriptions' ? status : 404, headers).end(body)
  })
  // Port 0 lets the system choose a free one, which is read from the server's address below.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  onTestFinished(() => void server.close())
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`, asked }
}

const sound = { audio: Buffer.from('RIFF sound').toString('base64'), mimeType: 'audio/wav', language: 'fr-ca' }

test('a piece of sound goes to the server that was named, which may want a pause', async () => {
  const busy = { status: 429, headers: { 'Retry-After': '1' } }
  const { url, asked } = await listener(busy, { body: '{"text":" Bonjour. "}' }, { body: '{"text":""}' })
  // The address is given here with the route at its end, while the listener knows only one such
  // path. The route must therefore not be added a second time.
  const { ask } = localApp({ TRANSCRIBE_URL: `${url}/audio/transcriptions`, TRANSCRIBE_KEY: 'k1' })
  const answer = await ask('/relay/groq/transcribe', { body: sound })
  expect(await answer.json()).toEqual({ text: 'Bonjour.' })
  // One question made two requests: the first was told to wait a second, the second brought the
  // text.
  expect(asked).toHaveLength(2)
  expect(asked[1]!.key).toBe('Bearer k1')
  // The blank line before "fr" and the line break after it pin the whole field, so "fr-ca" would
  // not pass.
  for (const part of ['filename="speech.wav"', 'RIFF sound', 'whisper-1', '\r\n\r\nfr\r\n']) {
    expect(asked[1]!.form).toContain(part)
  }
  // Silence gives an empty text, which is a proper answer and not a failure.
  expect(await (await ask('/relay/groq/transcribe', { body: sound })).json()).toEqual({ text: '' })
})

test.each<[string, Answer, number, string]>([
  ['a wrong key', { status: 401, body: 'k1 is wrong' }, 403, 'PROVIDER_AUTH'],
  ['a full day', { status: 429, headers: { 'Retry-After': '3000' } }, 429, 'RATE_LIMITED'],
  ['a breakdown', { status: 500 }, 503, 'PROVIDER_DOWN'],
  ['a page in place of an answer', { body: '<html>' }, 503, 'PROVIDER_DOWN'],
])('%s is told by its code, without the words of the server', async (_, said, status, code) => {
  const { url } = await listener(said)
  const { ask } = localApp({ GROQ_URL: url, GROQ_KEY: 'k1' })
  // The second row asks for a rest of 3000 seconds. That is to be reported at once, not waited
  // out.
  const answer = await ask('/relay/groq/transcribe', { body: sound })
  expect(answer.status).toBe(status)
  const text = await answer.text()
  expect(JSON.parse(text).code).toBe(code)
  // In the first row the server repeats the key in its reply, so this would catch a body that is
  // passed on.
  expect(text).not.toContain('k1')
})

test('without such a server the page is told so before it sends anything', async () => {
  const { ask } = localApp()
  expect((await (await ask('/relay/health')).json()).providers).toMatchObject({ transcribe: false })
  const answer = await ask('/relay/groq/transcribe', { body: sound })
  expect(await answer.json()).toMatchObject({ ok: false, code: 'NO_GROQ_KEY' })
})

test('a model that listens is given the recording, and not only the wish to have it written down', async () => {
  // No answer is prepared, so the call itself fails. Only what the server was asked matters here.
  const { url, asked } = await listener()
  const { ask } = localApp({ GEMINI_URL: url, GEMINI_KEY: 'k1' })
  const parts = [{ text: 'Transcribe' }, { inlineData: { mimeType: 'audio/wav', data: 'UklG' } }]
  await ask('/relay/gemini/v1beta/models/gemini-2.5-flash:generateContent', { body: { contents: [{ parts }] } })
  // Requests with an empty body are skipped, as only one with a body can hold the messages.
  const heard = JSON.parse(asked.find(({ form }) => form)!.form).messages[0].content
  expect(heard).toEqual([
    { type: 'text', text: 'Transcribe' },
    { type: 'input_audio', input_audio: { data: 'UklG', format: 'wav' } },
  ])
})

test('a server that is connected on the page hears from then on, also after a restart', async () => {
  // The first answer goes to the trial made while connecting, the other two to the recordings sent
  // afterwards. That is why three keys are expected at the end.
  const { url, asked } = await listener({ body: '{"text":""}' }, { body: '{"text":"Hi."}' }, { body: '{"text":"Ho."}' })
  const app = localApp()
  const providers = async () => (await (await app.ask('/relay/health')).json()).providers
  expect(await providers()).toMatchObject({ transcribe: false, ownTranscribe: false })
  // Typed as people paste it: without "/v1", and with blanks around the key. The reply must show
  // the full address, and the server must get the bare key.
  const body = { url: url.replace('/v1', ''), key: ' k1\n' }
  expect(await (await app.ask('/relay/listener', { body })).json()).toMatchObject({ from: 'page', url, hasKey: true })
  expect(await providers()).toMatchObject({ transcribe: true, ownTranscribe: true })
  // The second app starts on the data folder of the first, so it can know the server only from
  // what was stored there.
  for (const [one, text] of [
    [app, 'Hi.'],
    [localApp({ DATA_DIR: app.dataDir }), 'Ho.'],
  ] as const) {
    expect(await (await one.ask('/relay/groq/transcribe', { body: sound })).json()).toEqual({ text })
  }
  expect(asked.map(({ key }) => key)).toEqual(['Bearer k1', 'Bearer k1', 'Bearer k1'])
  expect(await (await app.ask('/relay/listener', { method: 'DELETE' })).json()).toMatchObject({ from: 'nowhere' })
})

test.each<[typed: object, said: Answer, code: string]>([
  [{ url: 'http://127.0.0.1:9/v1' }, {}, 'ADDRESS'],
  [{}, { status: 404 }, 'ADDRESS'],
  [{}, { status: 401 }, 'KEY'],
  [{ name: 'large' }, { status: 400 }, 'NAME'],
])('%o at a server that answers %o is refused as %s, and nothing is kept', async (typed, said, code) => {
  const { url } = await listener(said)
  const { ask } = localApp()
  // What a row types comes last, so its own address replaces that of the listener.
  const refused = await ask('/relay/listener', { body: { url, ...typed } })
  expect([refused.status, (await refused.json()).code]).toEqual([422, code])
  // Asked again after the refusal, the relay must still know of no server.
  expect(await (await ask('/relay/listener')).json()).toMatchObject({ from: 'nowhere' })
})
