import { EventEmitter } from 'node:events'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followAnswers } from './answers-to-come'

test('a line to a site is known as long as it is open, whatever else its page asks for', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const page = new EventEmitter()
  let held = 0
  let isForgotten = false
  const isOnLine = followAnswers(page as unknown as Page, (_, times) => !isForgotten && held < times)
  const ask = () => {
    const request = { url: () => 'https://a.example/clock', resourceType: () => 'fetch' }
    page.emit('request', request)
    return request
  }
  const first = ask()
  vi.advanceTimersByTime(2000)
  expect(isOnLine()).toBe(true)
  // The same once more is held, and the first one still waits for its answer.
  ask()
  held += 1
  expect(isOnLine()).toBe(true)
  // After a hundred pictures nobody knows any more what has left before them.
  isForgotten = true
  expect(isOnLine()).toBe(false)
  page.emit('response', { request: () => first })
  expect(isOnLine()).toBe(true)
  page.emit('requestfinished', first)
  expect(isOnLine()).toBe(false)
})
