/*
 * Tries out two helpers that work inside a page while time is under the test's control. The first
 * keeps looking at a tab, so that words which vanish quickly are still noticed, until it is told
 * to end. The second types and presses keys, and must do neither unless a field has the focus.
 * Time moves only when a test advances it, so waits of seconds pass at once.
 */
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
    // Shifts each line by another 100 ms, from 0 to 600, so that the 400 ms on show don't begin at
    // the same point between two looks each time.
    await vi.advanceTimersByTimeAsync(place * 100)
    await show(line, 400)
  }
  expect([...seen]).toEqual(expect.arrayContaining(lines))
  looking.end()
  // Stands five times as long as the lines that were seen, so missing it can't be down to bad
  // timing.
  await show('For their eyes', 2000)
  expect([...seen]).not.toContain('For their eyes')
})

test('what is typed waits for a field that has the keys, and is never a short cut or written into another one', async () => {
  vi.stubGlobal('chrome', {})
  // Its types are those of an extension.
  const script = '../../../tests/chrome-extension/page.ts'
  await import(script)
  const { type, key } = (globalThis as { vexoraDeeds?: Record<string, (given: object) => Promise<object>> })
    .vexoraDeeds!
  document.body.innerHTML = '<input placeholder="Write to all 40 singers"><input id=late>'
  const [toAll, late] = document.querySelectorAll('input')
  const heard: string[] = []
  // Keys pressed anywhere in the page bubble up to here. An empty list at the end means that no
  // short cut of the site could have fired.
  document.body.onkeydown = (event) => void heard.push(event.key)
  vi.useFakeTimers()
  const writing = async (deed: Promise<object>) => {
    // The deed is already under way and waits on timers, so time has to move before its promise is
    // awaited, or it would never settle.
    await vi.advanceTimersByTimeAsync(3000)
    return deed
  }
  const refused = { ok: false, error: 'not_fillable' }
  expect(await key!({ key: 'e' })).toMatchObject(refused)
  expect(await writing(type!({ text: 'emma' }))).toMatchObject(refused)
  // The focus comes 300 ms into the wait, so typing has to hold on for it. The text must then land
  // in the late field and not in the first one.
  setTimeout(() => late!.focus(), 300)
  expect(await writing(type!({ text: 'emma' }))).toMatchObject({ ok: true, value: 'emma' })
  expect([toAll!.value, late!.value, heard]).toEqual(['', 'emma', []])
})
