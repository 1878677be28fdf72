/*
 * Checks which offered model is taken for a picked one, at a provider and at home, and what a
 * provider is sent for a video. The last test runs `makeVideo` against a server with two prepared
 * answers and compares the two orders that reach it.
 */
import { expect, onTestFinished, test } from 'vitest'
import { pictureServer } from '../../tests/support/picture-server'
import { makeVideo } from './make-video'
import { makerAt, modelFor } from './maker'

/**
 * `isOwn` is set by hand and stays false when the last test puts in another address, so the
 * provider's interface is used there. The empty `model` matters too: a set one would be returned
 * without any comparison.
 */
const provider = { ...makerAt('video', { url: 'https://videos.example/v1', key: 'k', model: '' }), isOwn: false }
const offered = ['kwaivgi/kling-v3.0-pro', 'bytedance/seedance-2.0-fast', 'minimax/hailuo-2.3', 'alibaba/wan-2.7']

// Names are compared word by word, without the "v" before a digit and a final ".0":
// "kling-v3.0-pro" becomes kling, 3, pro. "seedance-2" finds nothing, because the offered name
// also says "fast".
test.each([
  ['kling-3-pro', 'kwaivgi/kling-v3.0-pro'],
  ['seedance-2-fast', 'bytedance/seedance-2.0-fast'],
  ['minimax-hailuo-2.3', 'minimax/hailuo-2.3'],
  ['wan-2.7', 'alibaba/wan-2.7'],
  // Each costs, so nothing stands in for it.
  ['seedance-2', null],
  ['kling-3-std', null],
])('a provider makes %s with %s', (picked, model) => {
  expect(modelFor(provider, offered, picked)).toBe(model)
})

test('a server at home makes everything with what it has', () => {
  const home = makerAt('video', { url: 'http://192.168.1.2:8000/v1', key: '', model: '' })
  // With an empty list the result is an empty name, not null, so an order can still go out.
  expect([modelFor(home, ['wan2.2-t2v'], 'kling-3-pro'), modelFor(home, [], 'kling-3-pro')]).toEqual(['wan2.2-t2v', ''])
})

test('a provider is given the first frame with the words, and without a setting that it doesn’t know', async () => {
  const server = await pictureServer(
    { status: 400, body: { error: { message: 'unknown field generate_audio' } } },
    { status: 200, body: { id: 'job-1', status: 'completed' } },
  )
  onTestFinished(server.close)
  const frame = { type: 'image/png', bytes: Buffer.from('frame') }
  // `sound` stands in for the missing `generateAudio`, which is why the first order says
  // `generate_audio: true`.
  const settings = { aspectRatio: '16:9', duration: 5, sound: true, cfgScale: 0.7, outputFormat: 'mov' }
  const wanted = { prompt: 'a boat', model: 'kling', settings, files: { start: [frame] } }
  const job = { address: '', note: () => undefined }
  const video = await makeVideo({ ...provider, url: server.url }, wanted, job, new AbortController().signal)
  expect(video.subarray(0, 4).toString('hex')).toBe('1a45dfa3')
  const [first, second] = server.asked.map(({ body }) => JSON.parse(body))
  expect(first).toMatchObject({ model: 'kling', prompt: 'a boat', aspect_ratio: '16:9', generate_audio: true })
  const url = `data:image/png;base64,${frame.bytes.toString('base64')}`
  expect(second.frame_images).toEqual([{ type: 'image_url', image_url: { url }, frame_type: 'first_frame' }])
  expect(first).toMatchObject({ cfg_scale: 0.7, output_format: 'mov' })
  expect(second.generate_audio).toBeUndefined()
})
