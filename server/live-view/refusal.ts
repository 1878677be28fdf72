import type { BrowserRefusal } from '#rules/wire/live-view-routes'

/** What can't be done, with a sentence for people. */
export class Refusal extends Error {
  constructor(
    readonly code: BrowserRefusal,
    message: string,
    readonly retryAfterMs?: number,
  ) {
    super(message)
  }
}

export const closed = () => new Refusal('SESSION_GONE', 'This page of the browser is closed.')
