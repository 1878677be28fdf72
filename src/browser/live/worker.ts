import { lv102 } from '#browser/live/record'
import { markHealthy } from '#browser/status'
import { TIMED_OUT } from '#relay/deadline'
import { type LiveViewFailure, lvPost5 } from '#relay/live-view'
import { messageOf } from '#rules/text'
import type { ActAnswer, BrowserAct, BrowserRefusal, TabNamed } from '#rules/wire/live-view-routes'

export interface Patience {
  ms?: number
  signal?: AbortSignal
}

/** One thing done in a page of the worker. Its answer, also one that refuses, shows that the session is there. */
export async function lvAct<Action extends BrowserAct['action']>(
  body: BrowserAct & { action: Action },
  { ms, signal }: Patience = {},
): Promise<ActAnswer<Action>> {
  const answer = await lvPost5('/act', body, ms, signal)
  markHealthy()
  return answer as ActAnswer<Action>
}

/** How the worker knows the page on screen. */
export function tabOnScreen(): TabNamed {
  const { sessionId, targetId } = lv102
  return { sessionId: sessionId ?? '', ...(targetId && { targetId }) }
}

export const TOO_LONG = 'it took too long'

/** For people: the worker's own sentence, or what has come between. */
export function whyOf(error: unknown): string {
  if (error instanceof TypeError) return navigator.onLine ? "the server doesn't answer" : 'there is no connection'
  const why = messageOf(error)
  return why === TIMED_OUT ? TOO_LONG : why
}

export function codeOf(error: unknown): BrowserRefusal | '' {
  return ((error as LiveViewFailure).code ?? '') as BrowserRefusal | ''
}

/** The server can't be reached: nothing is wrong with the page, and nobody knows what has still arrived there. */
export function isCutOff(error: unknown): boolean {
  const { status = 0 } = error as Partial<LiveViewFailure>
  // A proxy answers for a server that isn't there.
  return error instanceof TypeError || (status >= 502 && status <= 504 && !codeOf(error))
}
