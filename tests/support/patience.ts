import { vi } from 'vitest'

/** By default a wait has one second, and a busy machine may need ten of them for what a free one does in one. */
const timeout = 60_000
const { waitFor, waitUntil } = vi

vi.waitFor = (callback, options) => waitFor(callback, typeof options === 'number' ? options : { timeout, ...options })
vi.waitUntil = (callback, options) =>
  waitUntil(callback, typeof options === 'number' ? options : { timeout, ...options })
