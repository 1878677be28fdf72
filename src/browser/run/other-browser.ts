import { endSession, forgetSession, newSession } from '#browser/live/session'
import { codeOf, isCutOff, whyOf } from '#browser/live/worker'
import { profileOf, useSession } from '#browser/run/page-for-task'
import { lvLine5 } from '#browser/task/narration'
import { chatOf, type Run } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { pause } from '#relay/deadline'
import { lvPost5 } from '#relay/live-view'
import { asNobody, isNobody } from '#rules/pages/browser-profiles'
import { messageOf } from '#rules/text'
import { deviceZone } from '#rules/time/calendar'

/** What keeps a task going when its browser fails under it. */

const most = { remints: 2 }
const patience = { failover: 90_000, connection: 180_000, betweenTries: 2000 }

/** Errors of a browser that won't come back by itself. One that was refused for another reason stays where it is. */
export function isOver(error: unknown): boolean {
  const isGone = ['SESSION_GONE', 'UNSUPPORTED'].includes(codeOf(error))
  return isGone || /quota|429|ran out|no browser engine|time.*spent/i.test(messageOf(error))
}

/**
 * Moves the task to another browser, once in each run. The address from which it goes on, or null where the error is none for it.
 */
export async function lvMaybeFailover5(
  message: Message,
  run: Run,
  error: unknown,
  lastUrl: string,
): Promise<string | null> {
  const task = message.lvTask
  if (!task || task.mcMode19 || run.failoverTried || !isOver(error)) return null
  run.failoverTried = true
  lvLine5(message, 'The browser stopped — continuing in a backup browser, same task.')
  const profile = asNobody(profileOf(task))
  const wasTheirs = comeBack(task, run, lastUrl)
  const body = {
    fromSessionId: task.sessionId ?? '',
    url: lastUrl,
    profile,
    tongue: task.tongue,
    zone: deviceZone(),
  }
  try {
    const opened = await lvPost5('/failover', body, patience.failover, run.stop.signal)
    const { sessionId, targetId = null, engine = '', url = '', title = '', liveViewUrl: viewUrl = '' } = opened
    if (!sessionId) throw new Error('The backup browser did not return a usable session.')
    if (run.stopped) return null
    forgetSession(task.sessionId ?? '', 'failover')
    const whose = opened.profile ?? profile
    useSession(message, { sessionId, targetId, engine, url, title, viewUrl, mintedAt: Date.now(), profile: whose })
    const carried = 'Your place (and sign-in, where the site allows it) was carried over.'
    const moved = 'Moved over — if the site asks you to sign in again there, that part needs you.'
    lvLine5(message, opened.stateRestored && !wasTheirs ? carried : moved)
    return lastUrl
  } catch (error) {
    if (!run.stopped) lvLine5(message, `The backup browser couldn't open either (${whyOf(error)}).`)
    return null
  }
}

/** Whatever has ended is opened again as nobody: “don't open this page a second time” holds for whoever does so as themselves. */
function comeBack(task: BrowserTask, run: Run, lastUrl: string): boolean {
  const wasTheirs = !isNobody(profileOf(task))
  run.seenAsNobody = lastUrl
  run.pageState = undefined
  if (wasTheirs) run.goesBackTo = lastUrl
  return wasTheirs
}

/** A fresh page in place of one that has ended, twice in each run. Where it is, or null. */
export async function lvRemintChatSession76(message: Message, run: Run, lastUrl: string): Promise<string | null> {
  const task = message.lvTask
  run.remints76 = (run.remints76 ?? 0) + 1
  if (!task || task.mcMode19 || run.remints76 > most.remints) return null
  comeBack(task, run, lastUrl)
  const open = () => newSession(lastUrl, asNobody(profileOf(task)), chatOf(message))
  const session = await open()
    .catch(open)
    .catch(() => null)
  if (!session?.sessionId) return null
  if (run.stopped) {
    endSession(session.sessionId)
    return null
  }
  // It may be there still, and not answer.
  if (task.sessionId) endSession(task.sessionId, 'session gone')
  useSession(message, session)
  lvLine5(message, 'The browser session ended, so I opened a fresh one on the same page — carrying on.')
  return session.url
}

/** Comes back with the connection. False when it stays away too long. */
export async function untilConnected(message: Message, run: Run): Promise<boolean> {
  lvLine5(message, 'The connection is gone. I go on as soon as it is back.')
  const end = Date.now() + patience.connection
  while (!run.stopped) {
    await pause(patience.betweenTries, run.stop.signal).catch(() => undefined)
    const isBack = await lvPost5('/limits', null, patience.betweenTries * 2).then(
      () => true,
      (error) => !isCutOff(error),
    )
    if (isBack) return true
    // Only after a look: a phone may have slept until now.
    if (Date.now() >= end) break
  }
  return false
}
