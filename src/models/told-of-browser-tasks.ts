import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { cut } from '#rules/text'

/**
 * What a browser task saw, as later turns are told it. It is read from the task's record each time, so nothing is kept
 * twice. Address and outcome come first: whoever cuts the text keeps them.
 */
export function lvObs29({ lvTask: task }: Message): string {
  if (!task) return ''
  const { url = '', found14, lines, finalSnapText21 = '' } = task
  const found = real(found14).slice(0, 3)
  const trail = real(lines).slice(-3)
  const seen = excerpt(finalSnapText21, found[0])
  const meeting = /\/mod\/bigbluebuttonbn\/view\.php\?(?:.*&)?id=(\d+)/.exec(url)?.[1]
  return [
    header,
    `URL: ${url || '(unknown)'}`,
    `Outcome: ${outcome(task)}`,
    meeting && `Page: the course's video meeting, activity ${meeting}`,
    found.length > 0 && `Found: ${joined(found)}`,
    seen && `Page text seen: ${seen}`,
    trail.length > 0 && `Trail: ${joined(trail)}`,
  ]
    .filter(Boolean)
    .join('\n')
}

const header =
  '[Browser observation - this browser task happened in this chat. Use it for follow-up questions about the page, and never claim that no browsing tool exists]'

const outcomes = new Map<BrowserTask['status'], string>([
  ['working', 'still running'],
  ['completed', 'completed'],
  ['partly', 'partly finished'],
  ['failed', 'could not be finished'],
])

const waiting = 'the task is waiting for the user to do a step in the page'
const interrupted = 'the extension step was stopped or is not connected; the task waits for the user'
const walls = new Map([
  ['passkey', 'the page asked for a passkey that only the user can give; the task waits for the user'],
  ['human verification', 'the page showed a human check that the browser cannot pass; the task waits for the user'],
  ['payment', 'the page needs a payment step that the browser will not take alone; the task waits for the user'],
  ['code', "the page asked for a code from the user's email or phone; the task waits for the user"],
  ['question', 'the task asked the user a question and waits for the answer'],
  ['unclear page', 'the page was not seen clearly enough; the task waits for the user to look'],
  ['user_declined', interrupted],
  ['paused', interrupted],
  ['not_connected', interrupted],
])

function outcome(task: BrowserTask): string {
  const { status, wallKind77 = '', wallWhy143 } = task
  if (status !== 'needs-you') return outcomes.get(status) ?? `status ${status ?? 'unknown'}`
  if (wallKind77 === 'sign-in') {
    // A flag alone is no proof: the page has to have shown it.
    return showsSignIn(task)
      ? 'the page needed a sign-in (a login wall) that was not passed, so its protected contents were never seen'
      : waiting
  }
  const wall = walls.get(wallKind77)
  if (wall) return wall
  return wallWhy143 ? `the task needs the user to do a step in the page: ${cut(wallWhy143, 200)}` : waiting
}

function showsSignIn({ finalSnapText21 = '', url = '' }: BrowserTask): boolean {
  return /sign[ -]in|log in|password/i.test(finalSnapText21) || /\/(?:login|sign-?in|auth)/i.test(url)
}

function real(lines: readonly string[] = []): string[] {
  return lines.filter((line) => line && line.trim().toLowerCase() !== 'response complete')
}

const joined = (lines: readonly string[]) => lines.map((line) => cut(line, 200)).join(' | ')

/** A few lines from where the answer was found, never the whole page. */
function excerpt(page: string, found?: string): string {
  const lines = page.split('\n').flatMap((line) => line.trim() || [])
  const start = found ? lines.findIndex((line) => line.includes(cut(found, 60))) : 0
  const text = lines.slice(Math.max(0, start), Math.max(0, start) + 6).join(' ')
  return cut(text.replace(/\s+/g, ' '), 600)
}

/** So many messages go to a model as they are. */
export const recentMessages = 14

/** The latest two observations from before the recent messages. */
export function olderObs31(earlier: readonly Message[]): string {
  const found: string[] = []
  for (let at = earlier.length - recentMessages - 1; at >= 0 && found.length < 2; at -= 1) {
    const text = lvObs29(earlier[at]!)
    if (text) found.unshift(cut(text, 800))
  }
  return found.join('\n---\n')
}
