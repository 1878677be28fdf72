/*
 * Checks fetchLinkedVideo from the link to the finished file, with the outside services and the
 * relay played by local fakes. Taking pictures is replaced by a fixed answer of one frame, so the
 * lookup, the download and the refusals are what is tested.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fetchLinkedVideo } from '#tools/live/linked-video'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { outsideWorld } from '../../../tests/support/outside-world'

vi.mock('#files/video-frames', () => ({ extractVideoFrames: async () => ({ duration: 9, frames: ['data:,1'] }) }))
afterEach(() => void vi.unstubAllGlobals())

test('a linked video is had as a file and as pictures, and a page is no video', async () => {
  const world = await outsideWorld()
  reachLocalRelay({ ...world.settings, ...world.also('ostrel') })
  world.says('ostrel', { result: { video: 'https://media.example/ice.mp4' } })
  const bytes = Buffer.concat([Buffer.from('\0\0\0\u0018ftypmp42'), Buffer.alloc(20_000)])
  world.page('https://media.example/ice.mp4', { bytes, headers: { 'Content-Type': 'video/mp4' } })
  const video = await fetchLinkedVideo('https://www.tiktok.com/@ann/video/12')
  expect(video).toMatchObject({ frames: ['data:,1'], duration: 9 })
  expect([video?.file.name, video?.file.size]).toEqual(['tiktok-video.mp4', bytes.length])
  // At 27,007 bytes this page is well above the 10,000 below which a reply counts as a message, so
  // its size cannot be what gets it refused.
  world.page('https://media.example/ice.mp4', `<p>${'Sign in. '.repeat(3000)}</p>`)
  expect(await fetchLinkedVideo('https://www.tiktok.com/@ann/video/13')).toBeNull()
})
