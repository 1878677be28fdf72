import { Blob as StoredBlob } from 'node:buffer'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sending } from '#studio/at-work'
import '#studio/offers'
import '#documents/offers'
import '#photos/offers'
import * as config from '#assistant/provider-settings'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import * as wholeChats from '#core/whole-chats'
import { nowDoes } from '#models/abilities'
import { DAY_MS } from '#rules/time/calendar'
import { orderInChat } from '#studio/chat-order'
import { genGalleryItems137 } from '#studio/gallery/slots'
import { genCancelRun136, genResumeRuns136, genSubmit133 } from '#studio/order'
import { describedPicture, orderedByCommand } from '#studio/ordered-by-command'
import { sampleRun } from '#studio/sample-runs.fixture'
import { fields } from '#studio/saved'
import type { RunRecord } from '#studio/types'
import * as uploads from '#studio/uploads'
import { genPromptSet139, genSettingsSet139 } from '#studio/what-is-chosen'
import { wishes } from '#studio/wishes'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type PictureAnswer, pictureFor, pictureServer } from '../../tests/support/picture-server'

const around = wholeTurns()
let server: Awaited<ReturnType<typeof pictureServer>>

beforeEach(async () => {
  server = await pictureServer()
  await around.connect({ IMAGE_URL: server.url })
})
afterEach(() => server.close())

const prompts = () => server.asked.map(({ body }) => JSON.parse(body).prompt)
const answer = () => openChat()!.messages.at(-1)!
const landed = () => vi.waitFor(() => expect(answer().imageUrl).toMatch(/\/relay\/gen-media\/[\w-]+\.png$/))

test('a picture that is asked for as soon as the page is there comes into the chat, and the same at night after it', async () => {
  await around.say('Draw me a red kite over the sea')
  await landed()
  const first = answer().imageUrl
  expect(answer()).toMatchObject({
    content: 'Image for: “a red kite over the sea”',
    imageName: expect.stringMatching(/\.png$/),
  })
  await around.say('The same at night', openChat()!.id)
  await landed()
  expect(answer().imageUrl).not.toBe(first)
  expect(prompts()).toEqual(['a red kite over the sea', 'a red kite over the sea, at night'])
  expect(JSON.stringify(state.chats).length).toBeLessThan(20_000)
})

test('what goes on from a picture keeps its shape, and what goes on from a video is one', async () => {
  await around.connect({ IMAGE_URL: server.url, VIDEO_URL: server.url })
  await around.say('Hello')
  const chat = openChat()!
  await orderInChat(chat, 'image', 'a red kite', [], 'A red kite, upright')
  await landed()
  await orderInChat(chat, 'image', 'a red kite at night', [], 'Now at night')
  await landed()
  await orderInChat(chat, 'image', 'an old boat', [], 'Now an old boat')
  await landed()
  const [first, second, third] = server.asked.map(({ body }) => JSON.parse(body).size)
  expect([second === first, third]).toEqual([true, '1024x1024'])
  await orderInChat(chat, 'video', 'waves', [])
  await vi.waitFor(() => expect(answer().videoUrl).toBeTruthy())
  await around.say('The same at night', chat.id)
  expect(state.genRuns136.list[0]).toMatchObject({ kind: 'video', prompt: 'waves, at night' })
})

test('“4 pictures” are four, each of them a whole one', async () => {
  await around.say('Hello')
  await orderInChat(openChat()!, 'image', '4 pictures of a fox', [], 'Make 4 pictures of a fox')
  await vi.waitFor(() => expect(openChat()!.messages.filter(({ imageUrl }) => imageUrl)).toHaveLength(4))
  expect(prompts()).toEqual(Array(4).fill('a fox'))
})

test('what is changed of a banner stays one', async () => {
  await around.say('Hello')
  const banner = await pictureFor({ body: '1024x576' })
  const files = [{ name: 'banner.png', dataUrl: `data:image/png;base64,${banner.toString('base64')}` }]
  await orderInChat(openChat()!, 'image', 'write Sale on it', files)
  expect(state.genRuns136.list[0]!.settings).toMatchObject({ aspectRatio: '16:9' })
  await orderInChat(openChat()!, 'image', 'make it square', files)
  expect(state.genRuns136.list[0]!.settings).toMatchObject({ aspectRatio: '1:1' })
})

test('a file that no picture can be made from is told of', async () => {
  await around.say('Hello')
  await orderInChat(openChat()!, 'image', 'a fox', [{ name: 'notes.txt', text: 'a fox' }])
  await landed()
  expect(answer().content).toBe('Image for: “a fox”\n\nMade from your words alone.')
})

test('what a server refuses is told where the picture would stand, and can be tried again', async () => {
  server.answers.push({ status: 500, body: { error: 'out of memory' } })
  await around.say('Draw me a lighthouse')
  const row = () => state.genRuns136.list[0]!.rows[0]!
  await vi.waitFor(() => expect(row().status).toBe('failed'))
  expect(row().error).toMatch(/^Your picture server could not make the picture: “out of memory” \(\d\d:\d\d\)$/)
  // The same server isn't asked again under the name of another model.
  expect(server.asked).toHaveLength(1)
})

async function press(prompt: string, count: string, ...answers: PictureAnswer[]) {
  server.answers.push(...answers)
  genPromptSet139('image', prompt)
  genSettingsSet139('flux', { numImages: count })
  return genSubmit133()
}

test('a press brings all its results, and what was typed meanwhile stays', async () => {
  await around.say('Draw me a boat')
  await landed()
  const pressed = press('two boats', '3', async () => ({ data: [] }))
  expect(state.genRuns136.list[0]).toMatchObject({ status: 'running', count: 3 })
  genPromptSet139('image', 'three boats')
  expect(await pressed).toEqual({ kind: 'info', text: '2 images ready.' })
  expect(state.genPrompt139.imagePrompt).toBe('three boats')
  expect(openChat()!.messages.filter(({ content }) => content === 'Image for: “two boats”')).toHaveLength(0)
  expect(state.genRuns136.list[0]!.rows.map(({ status }) => status).sort()).toEqual([
    'completed',
    'completed',
    'failed',
  ])
})

test('a file that could not be sent along is sent by the next press', async () => {
  state.genMedia135.image = [{ id: 'm', role: 'reference', recordId: 'r', name: 'a.png', kind: 'image' }]
  const file = vi.spyOn(uploads, 'uploadedFile').mockResolvedValue(undefined)
  expect(await press('a boat', '1')).toMatchObject({ kind: 'error' })
  const blob = new StoredBlob([await pictureFor({ body: 'a boat' })], { type: 'image/png' }) as Blob
  file.mockResolvedValue({ name: 'a.png', blob })
  expect(await press('a boat', '1')).toEqual({ kind: 'info', text: 'Image ready.' })
  expect(server.asked[0]?.path).toBe('/v1/images/edits')
})

test('of two orders with the same file, cancelling the one that sends it leaves the other', async () => {
  state.genMedia135.image = [{ id: 'm', role: 'reference', recordId: 'shared', name: 'a.png', kind: 'image' }]
  const blob = new StoredBlob([await pictureFor({ body: 'a boat' })], { type: 'image/png' }) as Blob
  vi.spyOn(uploads, 'uploadedFile').mockResolvedValue({ name: 'a.png', blob })
  const send = globalThis.fetch
  let sent = 0
  const fetch = vi.spyOn(globalThis, 'fetch').mockImplementation((address, request) => {
    if (request?.method !== 'PUT' || ++sent > 1) return send(address, request)
    return new Promise((_, fail) => {
      request.signal!.addEventListener('abort', () => fail(request.signal!.reason))
    })
  })
  const pressed = [press('a boat', '1'), press('a barn', '1')]
  await vi.waitFor(() => expect(sent).toBe(1))
  genCancelRun136(state.genRuns136.list.find(({ prompt }) => prompt === 'a boat')!.id)
  expect(await Promise.all(pressed)).toEqual([
    { kind: 'error', text: expect.stringContaining('the run was canceled') },
    { kind: 'info', text: 'Image ready.' },
  ])
  fetch.mockRestore()
})

test('an order whose answer is lost on the way is sent again, and made once', async () => {
  const send = globalThis.fetch
  let isLost = false
  const fetch = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const answer = await send(...request)
    if (isLost || request[1]?.method !== 'POST' || !String(request[0]).includes('/api/generate/')) return answer
    isLost = true
    throw new TypeError('Failed to fetch')
  })
  expect(await press('a boat', '1')).toEqual({ kind: 'info', text: 'Image ready.' })
  expect([isLost, server.asked.length]).toEqual([true, 1])
  fetch.mockRestore()
})

test('an order that an earlier page has sent is gone on with, and made once', async () => {
  await around.say('Draw me a barn')
  await landed()
  const [run] = state.genRuns136.list
  // As it was stored before the picture came, on the last day of the week.
  const media = [{ role: 'reference', recordId: 'deleted meanwhile' }]
  Object.assign(run!, { status: 'running', createdAt: Date.now() - 3 * DAY_MS, media })
  Object.assign(run!.rows[0]!, { status: 'running', url: '' })
  Object.assign(answer(), { making: run!.id, imageUrl: undefined })
  const chat = openChat()!
  const { messages } = chat
  chat.messages = []
  vi.spyOn(wholeChats, 'wholeChat').mockImplementation(async () => Object.assign(chat, { messages }))
  expect(genResumeRuns136()).toBe(true)
  await landed()
  expect(server.asked).toHaveLength(1)
})

test('one that hangs can be stopped, and holds up no other', async () => {
  const pressed = press('a hanging garden', '1', 'hang')
  await vi.waitFor(() => expect(server.asked).toHaveLength(1))
  genCancelRun136(state.genRuns136.list[0]!.id)
  expect(await pressed).toMatchObject({ kind: 'error', text: expect.stringContaining('the run was canceled') })
  expect(sending.size).toBe(0)
  expect(await press('a garden', '1')).toEqual({ kind: 'info', text: 'Image ready.' })
})

test('with a model beside it, the model says what is to be drawn', async () => {
  const order = '```picture\na red kite over the sea\n```'
  around.models.when(({ question }) => question.includes('```picture'), order)
  await around.say('Draw a red kite over the sea')
  await landed()
  expect(prompts()).toEqual(['a red kite over the sea'])
})

test.each([['Danke!'], ['Thank you so much!']])('“%s” orders no other picture', async (thanks) => {
  around.models.when(({ question }) => !question.includes('```picture'), 'My pleasure!')
  around.models.when(({ question }) => question.includes('```picture'), '```picture\na red kite\n```')
  await around.say('Draw a red kite')
  await landed()
  await around.say(thanks, openChat()!.id)
  expect([prompts(), answer().content]).toEqual([['a red kite'], 'My pleasure!'])
})

test.each([
  ['/image a fox in the snow', {}, ['a fox in the snow']],
  ['a fox in the snow', { mode: 'imagine' }, ['a fox in the snow']],
  ['How do I draw a fox?', { mode: 'imagine' }, []],
] as const)('“%s” in a chat of %o draws %o', async (text, kind, drawn) => {
  await around.say('Hello')
  Object.assign(openChat()!, kind)
  await around.say(text, openChat()!.id)
  if (drawn.length > 0) await landed()
  expect(prompts()).toEqual(drawn)
})

test('what was made for a temporary chat is neither stored nor in the gallery', async () => {
  await around.say('Hello')
  openChat()!.ephemeral = true
  await around.say('/image a secret', openChat()!.id)
  await landed()
  expect(answer().imageUrl).toContain('/sent-')
  expect(fields.genRuns136.write!(state.genRuns136)).toEqual({ list: [] })
  expect(genGalleryItems137()).toEqual([])

  const store = vi.spyOn(uploads, 'uploadMedia135')
  await orderInChat(openChat()!, 'image', 'like this', [{ name: 'me.png', dataUrl: 'data:image/png;base64,AAAA' }])
  const [sent] = state.genRuns136.list[0]!.media
  expect(await uploads.uploadedFile(sent!.recordId)).toMatchObject({ name: 'me.png' })
  expect(store).not.toHaveBeenCalled()
})

test.each([
  ['Ich hätte gern ein Bild von einem Hund', 'Ich hätte gern ein Bild von einem Hund'],
  ['now at night', 'a barn, now at night'],
  ['Nochmal', 'a barn'],
  ['a castle in the clouds', 'a castle in the clouds'],
  ['What can you do?', ''],
  ['Thanks!', ''],
])('without a language model, “%s” after a picture of a barn draws “%s”', (text, picture) => {
  nowDoes('pictures')
  vi.spyOn(config, 'lacksModel').mockReturnValue(true)
  const run = sampleRun(1, [{}], { prompt: 'a barn' })
  state.genRuns136.list = [run]
  expect(describedPicture(text, chatAbout(run), [])).toBe(picture)
})

function chatAbout({ id }: RunRecord): Chat {
  return { ...newChat('c'), messages: [{ role: 'assistant', content: 'Image', ts: 1, making: id }] }
}

test.each([
  ['/image the same at night', 'a barn, the same at night'],
  ['/image noch einmal', 'a barn'],
  ['/image again', 'a barn'],
  ['/video dasselbe im Regen', 'a barn, dasselbe im Regen'],
  ['/image and then there were none', 'and then there were none'],
  ['/image a fox', 'a fox'],
])('“%s” after a picture of a barn draws “%s”', (text, picture) => {
  const run = sampleRun(1, [{}], { prompt: 'a barn' })
  state.genRuns136.list = [run]
  expect(orderedByCommand(text, chatAbout(run))?.what_user_wants).toBe(picture)
})

test.each([
  ['make a short video of it', 'a barn'],
  ['Turn it into a video', 'a barn'],
  ['make a video of a fox', 'make a video of a fox'],
])('a model that only repeats “%s” after a picture of a barn has a video made of “%s”', (text, shown) => {
  const run = sampleRun(1, [{}], { prompt: 'a barn' })
  state.genRuns136.list = [run]
  const video = wishes.find(({ name }) => name === 'video')!
  expect(video.order!({ what: text }, text, chatAbout(run)).picture).toBe(shown)
})
