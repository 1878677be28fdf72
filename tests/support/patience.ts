import { vi } from 'vitest'

/** A busy machine takes several times as long as the second that a wait has by default. */
const timeout = 10_000
const { waitFor, waitUntil } = vi

vi.waitFor = (callback, options) => waitFor(callback, typeof options === 'number' ? options : { timeout, ...options })
vi.waitUntil = (callback, options) =>
  waitUntil(callback, typeof options === 'number' ? options : { timeout, ...options })
