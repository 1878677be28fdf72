/*
 * Checks that two saves and a repaint lead to one painting, and that `paintNow` paints at once and
 * calls off the one still waiting.
 */
import { expect, test, vi } from 'vitest'
import { paintNow, repaint, shows } from '#core/shows'
import { save } from '#core/storage'

test('whatever has changed is shown with the next frame, once', async () => {
  const paint = vi.fn()
  shows(paint)
  save()
  save()
  repaint()
  expect(paint).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(paint).toHaveBeenCalledOnce())
  save()
  paintNow()
  expect(paint).toHaveBeenCalledTimes(2)
  await new Promise(requestAnimationFrame)
  expect(paint).toHaveBeenCalledTimes(2)
})
