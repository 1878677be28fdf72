/*
 * Runs the picture cache against a stubbed fetch that notes the address and headers of each
 * request, so a test can tell a picture that was kept from one that was asked for again. The
 * helpers set the answer, and the tests then check sharing, the way through the relay, what counts
 * as a picture, what is dropped and how pictures are named. The cache's map is not emptied between
 * tests, so the tests use addresses of their own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { probeImageFetch33 } from '#photos/check-made-picture'
import {
  canonicalImageSource76,
  getImageBlob76,
  getImageObjectUrl76,
  isRelayOrigin76,
  mintImageAttachmentId,
  releaseImageObjectUrl76,
} from '#photos/picture-cache'
import { useDeployment } from '#relay/deployment'

let asked: [address: string, headers: Record<string, string>][] = []
/**
 * Not reset between tests, so no two object addresses are alike.
 */
let made = 0

/**
 * Takes a function because the body of a Response can be read just once: each request needs a
 * fresh one.
 */
function answers(response: () => Response | Promise<Response>): void {
  vi.stubGlobal('fetch', async (address: string, { headers }: { headers: Record<string, string> }) => {
    asked.push([address, headers])
    return response()
  })
}

/**
 * Ten bytes are far below the 1024 that an untyped answer needs, so these pass by their type
 * alone.
 */
const picture =
  (size = 10, type = 'image/png') =>
  () =>
    new Response(new Uint8Array(size), { headers: { 'Content-Type': type } })

beforeEach(() => {
  asked = []
  useDeployment({ relay: 'https://relay.test/r', token: 'secret', origin: '', liveView: '' })
  URL.createObjectURL = () => {
    made += 1
    return `blob:${made}`
  }
  URL.revokeObjectURL = vi.fn()
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.unstubAllGlobals()
})

test('a picture is fetched once for all who ask, and shown under one address until it is let go of', async () => {
  answers(picture())
  const source = 'https://relay.test/image/prompt/cat?ct=old&seed=1'
  // Without "ct" both addresses are the same key, so the second call finds the first one's pending
  // promise and gets the very same Blob.
  const [one, other] = await Promise.all([getImageBlob76(source), getImageBlob76(source.replace('ct=old&', ''))])
  expect([one?.size, one === other]).toEqual([10, true])
  const address = await getImageObjectUrl76(source)
  expect([await getImageObjectUrl76(source), asked]).toEqual([
    address,
    [['https://relay.test/image/prompt/cat?seed=1', expect.objectContaining({ 'X-Vexora-Client': 'secret' })]],
  ])
  // The first call removes the entry, so the second finds nothing to let go of.
  expect([releaseImageObjectUrl76(source), releaseImageObjectUrl76(source)]).toEqual([true, false])
  expect(URL.revokeObjectURL).toHaveBeenCalledWith(address)
})

test('other hosts are asked by the relay, and never see the token', async () => {
  answers(() => new Response('{}', { status: 404 }))
  const source = 'https://lakes.example/a.png'
  expect(await getImageObjectUrl76(source)).toBeNull()
  expect(asked[0]?.[0]).toBe(`https://relay.test/r/picture?url=${encodeURIComponent(source)}`)
  expect(await getImageObjectUrl76('https://relay.test/gone.png')).toBeNull()
  // A data address has the origin "null", which never counts as the relay's.
  expect([isRelayOrigin76(source), isRelayOrigin76('data:,a')]).toEqual([false, false])
  // Whoever has sent a chat could have it asked there, and would learn that it is read.
  expect(isRelayOrigin76(`https://relay.test/r/picture?url=${encodeURIComponent(source)}`)).toBe(false)
})

test.each([
  ['text/html', 5000, false],
  ['', 500, false],
  ['', 2000, true],
  ['image/png', 500, true],
])('an answer of type "%s" with %i bytes is a picture: %s', async (type, size, isPicture) => {
  answers(() => new Response(new Uint8Array(size), type ? { headers: { 'Content-Type': type } } : {}))
  // Type and size make a new address for each row, or the cache would answer with an earlier row's
  // result.
  const source = `https://a.example/${type}${size}`
  expect([(await getImageBlob76(source)) !== null, await probeImageFetch33(source)]).toEqual([isPicture, isPicture])
})

test('of many pictures only those on the screen are kept', async () => {
  answers(picture())
  const address = (place: number) => `https://many.example/${place}`
  // An object address marks picture 0 as shown, so it stays although it is the oldest of the 26.
  await getImageObjectUrl76(address(0))
  for (let place = 1; place <= 25; place += 1) await getImageBlob76(address(place))
  asked = []
  for (const place of [0, 1, 25]) await getImageBlob76(address(place))
  // Twenty remain after the loop: 0 and 7 to 25. So 0 and 25 are at hand, and 1 alone is fetched
  // again.
  expect(asked).toHaveLength(1)
})

test('a picture is named after its own bytes alone', async () => {
  const whole = new TextEncoder().encode('xabcx')
  const abc = 'sha256:ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'
  // The view covers three bytes of a longer buffer; hashing the whole buffer would give another
  // name.
  expect(await mintImageAttachmentId(whole.subarray(1, 4))).toBe(abc)
  expect(await mintImageAttachmentId('abc')).toBeNull()
  expect(canonicalImageSource76('no address')).toBe('no address')
})
