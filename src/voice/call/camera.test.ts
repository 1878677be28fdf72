/*
 * Checks how the camera of a call starts, fails and stops, against a stubbed getUserMedia whose
 * answer each test gives by hand. device() puts the call into a live state and hands out the ends
 * of that promise, so a test can look at what holds while the user is still being asked. The
 * camera and call objects are shared by all tests, so afterEach puts them back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { camera, startCamera43, stopCamera43, toggleCamera43 } from '#voice/call/camera'
import { call } from '#voice/call/state'

/** A camera that answers once the test says so. */
function device() {
  const track = Object.assign(new EventTarget(), { stop: vi.fn() })
  let [resolve, reject]: ((answer: unknown) => void)[] = []
  const answer = new Promise((...ends) => {
    ;[resolve, reject] = ends
  })
  const getUserMedia = vi.fn(() => answer)
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { mediaDevices: { getUserMedia } }))
  call.state43 = 'listening'
  return { resolve: resolve!, reject: reject!, getUserMedia, track, stream: { getTracks: () => [track] } }
}

afterEach(() => {
  vi.unstubAllGlobals()
  stopCamera43()
  // stopCamera43 leaves isDenied alone, so a refusal would otherwise reach into the next test.
  Object.assign(camera, { isDenied: false })
  call.state43 = 'idle'
})

test.each([
  ['NotAllowedError', true, 'Camera is blocked — allow it in this site’s settings, then tap Camera again.'],
  ['NotFoundError', false, 'No camera was found on this device'],
  ['NotReadableError', false, 'The camera is in use by another app'],
  ['AbortError', false, 'Camera permission was not granted'],
])('a camera that fails by %s', async (name, isDenied, line) => {
  const { reject, getUserMedia } = device()
  const tell = vi.fn()
  // It runs up to its first await before it returns, so isStarting is already true on the next
  // line, with no answer given.
  const start = startCamera43(tell)
  // A second press asks for no second camera.
  expect([camera.isStarting, await startCamera43(tell)]).toEqual([true, false])
  reject(new DOMException('', name))
  expect(await start).toBe(false)
  expect([camera.isStarting, camera.isDenied, call.cameraOn43]).toEqual([false, isDenied, false])
  expect(tell.mock.lastCall![0]).toContain(line)
  expect(getUserMedia).toHaveBeenCalledTimes(1)
})

test('a camera that comes after the call has ended is let go at once', async () => {
  const { resolve, stream, track } = device()
  const start = startCamera43()
  // The call ends while the answer is still open, which is the moment that isLive43 is asked about
  // after the await.
  call.state43 = 'idle'
  resolve(stream)
  expect([await start, camera.stream]).toEqual([false, null])
  expect(track.stop).toHaveBeenCalledOnce()
})

test('a second press turns it off', async () => {
  const { resolve, stream, track } = device()
  resolve(stream)
  await toggleCamera43()
  expect(camera.stream).toBe(stream)
  await toggleCamera43()
  expect([camera.stream, track.stop.mock.calls.length, call.cameraOn43]).toEqual([null, 1, false])
})
