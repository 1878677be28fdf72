/*
 * Reads one picture through a mocked recognizer that answers by the angle it is given, to see
 * which text is kept and after how many looks.
 */
import { createWorker } from 'tesseract.js'
import { expect, test, vi } from 'vitest'
import { ocrImage } from '#photos/text-in-pictures'

vi.mock('tesseract.js', () => ({ createWorker: vi.fn() }))
vi.stubGlobal('__RECOGNITION__', '')

/**
 * Its 50 characters at confidence 38 stay below 55 but reach the 40 that earn a second look upside
 * down; the 5 of "~ l i" don't.
 */
const nonsense = 'win a34amipeis spiebal pur 1udY JO 3S BY3 UO 0668Y'
test.each([
  ['a page that stands on its head', [nonsense, 38], ['Electricity bill', 95], 'Electricity bill', 2],
  ['a page that stands upright', ['Electricity bill', 95], ['', 0], 'Electricity bill', 1],
  ['leaves', ['~ l i', 20], ['', 0], null, 1],
  ['many leaves', [nonsense, 38], [nonsense, 30], null, 2],
] as const)('%s', async (_, upright, turned, text, looks) => {
  const recognize = vi.fn(async (_: Blob, { rotateRadians }: { rotateRadians: number }) => {
    const [text, confidence] = rotateRadians === 0 ? upright : turned
    return { data: { text, confidence } }
  })
  const reader = { recognize, setParameters: async () => {}, terminate: async () => {} }
  vi.mocked(createWorker).mockResolvedValue(reader as never)
  expect(await ocrImage('data:image/png;base64,AA')).toBe(text)
  expect(recognize).toHaveBeenCalledTimes(looks)
})
