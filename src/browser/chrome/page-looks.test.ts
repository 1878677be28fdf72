import { afterEach, expect, test, vi } from 'vitest'
import { openLooking } from '../../../tests/chrome-extension/looking'

afterEach(() => vi.useRealTimers())

test('what has stood in a tab for a moment only is known to whoever works there, and nobody looks once the user has it back', async () => {
  vi.useFakeTimers()
  const seen = new Set<string | null>()
  const looking = openLooking(() => seen.add(document.body.textContent))
  looking.goOn()
  const show = async (text: string, ms: number) => {
    document.body.textContent = text
    await vi.advanceTimersByTimeAsync(ms)
    document.body.textContent = ''
    await vi.advanceTimersByTimeAsync(5000)
  }
  // They come at any moment between two looks.
  const lines = Array.from({ length: 7 }, (_, place) => `Plot ${place}`)
  for (const [place, line] of lines.entries()) {
    await vi.advanceTimersByTimeAsync(place * 100)
    await show(line, 400)
  }
  expect([...seen]).toEqual(expect.arrayContaining(lines))
  looking.end()
  await show('For their eyes', 2000)
  expect([...seen]).not.toContain('For their eyes')
})
