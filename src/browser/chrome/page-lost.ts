import { mcExplain19 } from '#browser/chrome/explain'
import type { TaskWall } from '#chats/browser-cards'

/** What a task does when it can no longer see its page in the user's Chrome. */
interface Trouble {
  /** It waits there until the user has done what the line says. */
  wall?: TaskWall
  line: string
  /** It ends, for this reason. */
  ending?: string
  /** The page may only have been on its way to the next one. */
  isPassing?: boolean
}

const codeOf = (error: unknown): string => (error as { mcCode?: string } | undefined)?.mcCode ?? ''

const passing = /^(?:action_failed|no_content_reply|content_unreachable|content_timeout|tab_loading|page_busy)$/

/** Null when the page is merely gone, and may be opened again. */
export function mcTrouble(error: unknown): Trouble | null {
  const code = codeOf(error)
  const line = mcExplain19((error as Error | undefined)?.cause ?? error)
  if (code === 'paused' || code === 'not_connected')
    return { wall: code, line: `${line} Then press “I've done it — continue”.` }
  if (code === 'no_such_tab' || code === 'tab_disappeared') return null
  if (code === 'user_declined')
    return { line, ending: 'You have taken the tab in your Chrome back, so I stopped there.' }
  return { line, ending: `Couldn't finish: ${line}`, isPassing: passing.test(code) }
}
