import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { downscaleImageDataUrl76, drawSmaller } from '#photos/pictures'

/** What the page draws with. A picture's address says how large it is; "silent" never loads. */
class Picture {
  naturalWidth = 0
  naturalHeight = 0
  onload = () => {}
  onerror = () => {}
  set src(url: string) {
    const [width = 0, height = 0] = url.split('x').map(Number)
    Object.assign(this, { naturalWidth: width, naturalHeight: height })
    // Settles after the assignment has returned, as a real picture would. "broken" gives NaN for a
    // width and so ends in onerror.
    if (url !== 'silent') queueMicrotask(() => (width ? this.onload() : this.onerror()))
  }
}
const pen = { fillStyle: '', fillRect: vi.fn(), drawImage: vi.fn() }

beforeEach(() => {
  vi.stubGlobal('Image', Picture)
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockImplementation(function (this: HTMLCanvasElement, ...how) {
    return [`${this.width}x${this.height}`, ...how].join(' ')
  })
})
afterEach(() => vi.unstubAllGlobals())

// For 1x5000 the scale is 0.2048, which would round the width to 0; it is held at 1.
test.each([
  ['1024x1024', null],
  ['2048x1024', '1024x512 image/jpeg 0.7'],
  ['1025x10', '1024x10 image/jpeg 0.7'],
  ['1x5000', '1x1024 image/jpeg 0.7'],
  ['broken', null],
])('a picture of %s is kept as %s', async (size, kept) => {
  expect(await downscaleImageDataUrl76(size)).toBe(kept)
})

test('a picture that never loads holds nothing up', async () => {
  vi.useFakeTimers()
  const smaller = downscaleImageDataUrl76('silent')
  await vi.advanceTimersByTimeAsync(5000)
  expect(await smaller).toBeNull()
  vi.useRealTimers()
})

test('a browser that would leave out dots of a large picture makes it smaller by halves', () => {
  const drawn: string[] = []
  const penOf = (name: string) =>
    ({
      canvas: name,
      drawImage: (source: string, ...[, , width, height]: number[]) => drawn.push(`${source} → ${width} × ${height}`),
    }) as unknown as CanvasRenderingContext2D
  const from = { width: 4000, height: 3000 }
  // This pen has no imageSmoothingQuality, which is what starts the halving. 2000 is still at
  // least twice 900, but 1000 is not, so the last step goes straight to the target.
  drawSmaller(penOf(''), 'photo' as never, from, { width: 900, height: 675 }, ({ width }) => penOf(`${width}`))
  expect(drawn).toEqual(['photo → 2000 × 1500', '2000 → 1000 × 750', '1000 → 900 × 675'])
})
