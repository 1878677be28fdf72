/*
 * Tests the provider routes over real HTTP. Each test starts a small server that plays the
 * provider, points a local app at it and asks the app's relay paths. The checks then compare two
 * sides: what the provider heard, with paths, headers and bodies, and what the page gets back.
 * Provider servers are closed when their test finishes.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type LocalApp, localApp } from '../../../tests/support/local-app'

interface Heard {
  path: string | undefined
  headers: IncomingMessage['headers']
  body: string
}

/** A provider that answers everything the same way, and a server of ours that knows it under all its names. */
async function provider(answer: (response: ServerResponse) => unknown) {
  // A request is noted once its whole body is read and before the answer is made, so an answer may
  // look at heard.at(-1) to see what it replies to.
  const heard: Heard[] = []
  const server = createServer(async (request, response) => {
    heard.push({ path: request.url, headers: request.headers, body: await text(request) })
    answer(response)
  })
  // Port 0 lets the system pick a free one, which is read back from the address below.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  onTestFinished(() => {
    // close() alone waits for open connections, and the stream that never ends would hold it up.
    server.closeAllConnections()
    server.close()
  })
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
  // Gives DEEPSEEK_URL, DEEPSEEK_KEY and so on, all with the same address and key; only the path
  // and headers tell the providers apart in what is heard.
  const settings = Object.fromEntries(
    ['DEEPSEEK', 'OPENAI', 'ANTHROPIC'].flatMap((name) => [
      [`${name}_URL`, url],
      [`${name}_KEY`, 'sk-hidden'],
    ]),
  )
  return { heard, ...localApp({ ...settings, DEEPSEEK_FILES: 'on' }) }
}

const json = (body: object) => (response: ServerResponse) =>
  response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))

test.each([
  ['/deepseek/messages', '/v1/messages', { 'x-api-key': 'sk-hidden' }],
  ['/anthropic/v1/messages', '/v1/messages', { 'x-api-key': 'sk-hidden' }],
  ['/openai/chat/completions', '/v1/chat/completions', { authorization: 'Bearer sk-hidden' }],
  ['/deepseek/tools/search', '/v1/tools/search', { authorization: 'Bearer sk-hidden' }],
  ['/deepseek/tools/fetch', '/v1/tools/fetch', { authorization: 'Bearer sk-hidden' }],
])('%s goes on with the key, and its answer comes back as it is', async (path, to, headers) => {
  // A comment line and a ping carry no content, yet must arrive unchanged: the relay reads along
  // but doesn't rewrite.
  const events = ': wait\n\ndata: {"type":"ping"}\n\n'
  const { ask, heard } = await provider((response) =>
    response.writeHead(200, { 'Content-Type': 'text/event-stream' }).end(events),
  )
  const response = await ask(`/relay${path}`, { body: { purpose: 'chat', route: 'mine', model: 'm', stream: true } })
  expect([response.headers.get('Content-Type'), await response.text()]).toEqual(['text/event-stream', events])
  // The body is compared as text: purpose and route are gone, the other fields keep their order.
  // The list has one entry, so nothing was asked twice.
  expect(heard).toEqual([{ path: to, headers: expect.objectContaining(headers), body: '{"model":"m","stream":true}' }])
})

test('a refusal keeps its status, its reason and the time to wait, but no key', async () => {
  const { ask } = await provider((response) =>
    response.writeHead(429, { 'Retry-After': '3', 'request-id': 'r1' }).end('Slow down, sk-hidden'),
  )
  const response = await ask('/relay/deepseek/messages', { body: {} })
  // The provider quotes the key, and the relay puts "…" in its place.
  expect([response.status, await response.text()]).toEqual([429, 'Slow down, …'])
  expect(Object.fromEntries(response.headers)).toMatchObject({ 'retry-after': '3', 'request-id': 'r1' })
  // Here only the start of the key is quoted, which a search for the whole key can't find. That is
  // why a 401 comes back without any reason.
  const wrongKey = await provider((response) => response.writeHead(401).end('Wrong key: sk-hid…'))
  expect(await (await wrongKey.ask('/relay/openai/chat/completions', { body: {} })).text()).toBe('')
})

test('a model that refuses a setting is asked without it', async () => {
  const { ask, heard } = await provider((response) => {
    // The request being answered is the last one heard, so the first try gets 400 and the second,
    // without max_tokens, gets 200.
    const isRefused = heard.at(-1)!.body.includes('max_tokens')
    response.writeHead(isRefused ? 400 : 200).end(isRefused ? 'Unsupported parameter' : 'data: [DONE]\n\n')
  })
  const send = (body: object) => ask('/relay/openai/chat/completions', { body })
  expect((await send({ model: 'm', max_tokens: 9 })).status).toBe(200)
  expect(heard.map(({ body }) => body)).toEqual(['{"model":"m","max_tokens":9}', '{"model":"m"}'])
})

test('a stream that breaks off says so, and one that nobody reads is ended', async () => {
  const broken = await provider((response) => {
    // Breaking off waits for the write and another 20 ms, so that the first piece gets through
    // before the connection goes.
    response.writeHead(200).write('data: {}\n\n', () => setTimeout(() => response.destroy(), 20))
  })
  const answer = await broken.ask('/relay/openai/chat/completions', { body: {} })
  // The status 200 has already been sent by then, so the failure can only be told inside the
  // stream.
  expect(await answer.text()).toBe('data: {}\n\ndata: {"vexora_stream_error":true}\n\n')

  const closed = vi.fn()
  const endless = await provider((response) => {
    response.on('close', closed)
    response.writeHead(200).write('data: {}\n\n')
  })
  // Cancelling the page's side must reach the provider's connection. That takes a moment over the
  // network, hence the waiting below.
  await (await endless.ask('/relay/deepseek/messages', { body: {} })).body?.cancel()
  await vi.waitFor(() => expect(closed).toHaveBeenCalled())
})

test('files and models come in the form that the page reads', async () => {
  const files = await provider(json({ id: 'file-1' }))
  // The data is base64 for "hi", which the provider must find decoded in the form.
  const file = { filename: 'a.png', mime: 'image/png', data: 'aGk=', purpose: 'chat' }
  expect(await (await files.ask('/relay/deepseek/files', { body: file })).json()).toEqual({
    ok: true,
    file_id: 'file-1',
  })
  expect(files.heard[0]?.body).toMatch(/filename="a\.png"\r\nContent-Type: image\/png\r\n\r\nhi\r\n/)

  // The first has no name and gets its id instead, the second has no length and so no ctx, and the
  // third has no id and is left out.
  const models = await provider(json({ data: [{ id: 'a', context_length: 9 }, { id: 'b', display_name: 'B' }, {}] }))
  for (const name of ['deepseek', 'openai', 'anthropic']) {
    expect(await (await models.ask(`/relay/${name}/models`)).json()).toEqual({
      ok: true,
      models: [
        { id: 'a', name: 'a', ctx: 9 },
        { id: 'b', name: 'B' },
      ],
    })
  }
})

test('what is not set up says so, and the health tells it before', async () => {
  const { ask } = localApp()
  for (const path of ['/deepseek/messages', '/anthropic/v1/messages', '/openai/chat/completions', '/deepseek/files']) {
    const response = await ask(`/relay${path}`, { body: {} })
    expect([response.status, (await response.json()).code]).toEqual([401, 'MISSING_CREDENTIAL'])
  }
  // Reads the health of whichever app is handed in, so that an app without settings and one with
  // all of them can be compared.
  const providers = async ({ ask }: Pick<LocalApp, 'ask'>) => (await (await ask('/relay/health')).json()).providers
  const none = { deepseek: false, deepseekFiles: false, openai: false, anthropic: false }
  expect(await providers({ ask })).toMatchObject(none)
  expect(await providers(await provider(json({})))).toMatchObject({ deepseek: true, deepseekFiles: true, openai: true })
})

// In the first case the provider counts for itself: 9 tokens read, and the later 4 written
// replaces the early 1. The second reports no usage, so its numbers come from the text, with 40
// characters expected as 10 tokens.
test.each([
  [
    '/deepseek/messages',
    'deepseek',
    [
      { type: 'message_start', message: { usage: { input_tokens: 9, output_tokens: 1 } } },
      { type: 'content_block_delta', delta: { type: 'text_delta', text: 'Grüße' } },
      { type: 'message_delta', usage: { output_tokens: 4 } },
    ],
    [9, 4],
  ],
  ['/openai/chat/completions', 'openai', [{ choices: [{ delta: { content: 'x'.repeat(40) } }] }], [8, 10]],
])('what a model has written through %s is counted', async (path, leg, events, [prompt, completion]) => {
  const { ask } = await provider((response) => {
    response.writeHead(200)
    // Cut in the middle of a line, as networks do.
    const lines = events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join('')
    response.write(lines.slice(0, 30), () => setTimeout(() => response.end(lines.slice(30)), 5))
  })
  const messages = [{ role: 'user', content: 'Hi' }]
  // The answer is read to its end before the usage is asked for, because a call is noted only when
  // its stream is over.
  await (await ask(`/relay${path}`, { body: { model: 'm', messages } })).text()
  const { byModel } = await (await ask('/relay/usage')).json()
  const total_tokens = prompt! + completion!
  expect(byModel).toEqual({
    [leg]: { m: { calls: 1, total_tokens, prompt_tokens: prompt, completion_tokens: completion } },
  })
})
