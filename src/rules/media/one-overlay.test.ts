/*
 * Leads one display state through a fixed series of calls, each depending on the surface left by
 * the one before. Refused openings, whether repeated or unknown, must leave the browser in place,
 * so the first close still names it.
 */
import { expect, test } from 'vitest'
import { createDisplayState } from '#rules/media/one-overlay'

test('one overlay is open at a time', () => {
  const display = createDisplayState()
  expect(display.open('image')).toEqual({ opened: true, closed: 'none' })
  expect(display.open('browser')).toEqual({ opened: true, closed: 'image' })
  expect(display.open('browser')).toEqual({ opened: false, closed: 'none' })
  expect(display.open('none')).toEqual({ opened: false, closed: 'none' })
  expect(display.open('video')).toEqual({ opened: false, closed: 'none' })
  expect(display.surface).toBe('browser')
  expect(display.close()).toEqual({ closed: 'browser' })
  expect(display.close()).toEqual({ closed: 'none' })
  expect(display.surface).toBe('none')
})
