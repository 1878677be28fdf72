import { actOnScreen, lvSetStatus102 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { forgetSession, whileOnScreen } from '#browser/live/session'
import { codeOf, tabOnScreen, whyOf } from '#browser/live/worker'
import type { Deed } from '#browser/run/act'
import { guard } from '#core/guard'
import type { Pointed, Typed } from '#rules/wire/live-view-routes'

/** What the user does in the page. */
type HandDeed = Extract<Deed, { action: 'click' | 'pointer' | 'type' | 'key' | 'scroll' }>

interface Waiting {
  deed: HandDeed
  /** Whose page it was meant for. */
  left: AbortSignal
  done?: ((answer: Partial<Typed & Pointed>) => void) | undefined
}

const longestText = 4000
const waiting: Waiting[] = []
let isAtWork = false

/**
 * Everything reaches the page in the order in which the user did it. While one thing is under way, letters and steps of
 * the wheel gather, so that whoever types or scrolls quickly is not held up by the way there and back.
 */
export function doInPage(deed: HandDeed, done?: Waiting['done']): void {
  if (!lv102.sessionId) return
  const last = waiting.at(-1)
  if (!last || last.left.aborted || !joined(last.deed, deed))
    waiting.push({ deed: { ...deed }, left: whileOnScreen(), done })
  if (!isAtWork) void guard('Using the page', work, undefined)
}

function joined(last: HandDeed, next: HandDeed): boolean {
  if (last.action === 'type' && next.action === 'type' && next.x === undefined) {
    if (last.text.length + next.text.length > longestText) return false
    last.text += next.text
    return true
  }
  if (last.action === 'pointer' && next.action === 'pointer' && last.kind === 'move' && next.kind === 'move') {
    Object.assign(last, next)
    return true
  }
  if (last.action !== 'scroll' || next.action !== 'scroll') return false
  Object.assign(last, { ...next, dy: last.dy + next.dy, dx: (last.dx ?? 0) + (next.dx ?? 0) })
  return true
}

async function work(): Promise<void> {
  isAtWork = true
  try {
    for (let next = waiting.shift(); next; next = waiting.shift()) if (!next.left.aborted) await act(next)
  } finally {
    isAtWork = false
  }
}

const failures: Record<HandDeed['action'], (why: string) => string> = {
  pointer: (why) => `That tap did not land (${why}).`,
  click: (why) => `That tap did not land (${why}).`,
  scroll: (why) => `That scroll did not work (${why}).`,
  type: (why) => `Typing did not work (${why}).`,
  key: (why) => `Typing did not work (${why}).`,
}

async function act({ deed, left, done }: Waiting): Promise<void> {
  const { sessionId } = tabOnScreen()
  try {
    const answer = await actOnScreen(deed, { signal: left })
    done?.(answer)
  } catch (error) {
    if (left.aborted) return
    const why = whyOf(error).replace(/\.$/, '')
    const isGone = codeOf(error) === 'SESSION_GONE'
    // What was meant to follow would go astray.
    waiting.length = 0
    if (isGone) forgetSession(sessionId, why)
    lvSetStatus102(
      isGone && lv102.gone ? 'The page was closed meanwhile. Opening it again…' : failures[deed.action](why),
    )
  }
}
