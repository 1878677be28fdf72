import type { CDPSession, Frame, Page } from 'playwright-core'

const sessions = new WeakMap<Page | Frame, Promise<CDPSession>>()

/** One for all that is asked about a page. A frame has one only where it has a process of its own. */
export function sessionOf(of: Page | Frame): Promise<CDPSession> {
  const context = 'context' in of ? of.context() : of.page().context()
  const session = sessions.get(of) ?? context.newCDPSession(of)
  sessions.set(of, session)
  session.catch(() => sessions.delete(of))
  return session
}

/** Where it has failed: the page or frame may have another process by now. */
export function forgetSession(of: Page | Frame): void {
  sessions.delete(of)
}
