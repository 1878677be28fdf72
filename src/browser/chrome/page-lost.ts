import { mcExplain19 } from '#browser/chrome/explain'
import type { TaskWall } from '#chats/browser-cards'

/** What a task does when it can no longer see its page in the user's Chrome. */
interface Trouble {
  /** It waits there until the user has done what the line says. */
  wall?: TaskWall
  line: string
  /** It ends, for this reason. */
  ending?: string
  /** In seconds, how long that may only be passing. */
  lasts?: number
}

const codeOf = (error: unknown): string => (error as { mcCode?: string } | undefined)?.mcCode ?? ''

/** The page may be on its way to the next one. */
const passing = /^(?:action_failed|no_content_reply|content_unreachable|content_timeout|tab_loading|page_busy)$/

/** An extension forgets then what the user has allowed. */
const givenBack =
  'The Vexora extension was renewed or disconnected, so your Chrome is yours alone again. Go to the page of this task there, press the Vexora button in Chrome’s toolbar, then “Connect” and “Let Vexora use this tab”.'
const waits = (wall: TaskWall, line: string) => ({ wall, line: `${line} Then press “I've done it — continue”.` })

/** Null when the page is merely gone, and may be opened again. `isGivenBack`: that was told already, and the tab is still the user's alone. */
export function mcTrouble(error: unknown, isGivenBack = false): Trouble | null {
  const code = codeOf(error)
  const line = mcExplain19((error as Error | undefined)?.cause ?? error)
  if (code === 'paused') return waits(code, line)
  if (code === 'not_connected' || (code === 'user_declined' && isGivenBack)) return waits('not_connected', givenBack)
  // It is just being renewed, or switched off.
  if (code === 'extension_unreachable') return { ...waits('not_connected', line), lasts: 10 }
  if (code === 'no_such_tab' || code === 'tab_disappeared') return null
  if (code === 'user_declined')
    return { line, ending: 'You have taken the tab in your Chrome back, so I stopped there.' }
  return { line, ending: `Couldn't finish: ${line}`, ...(passing.test(code) && { lasts: 3 }) }
}
