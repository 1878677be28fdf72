import { lvSetStatus102 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { endSession, newSession, taskIn } from '#browser/live/session'
import { mayDo } from '#browser/run/ask-for-leave'
import { boundBy } from '#browser/run/bound-by-signing-in'
import type { Job } from '#browser/run/one-run'
import { addressNamed, beginAnew, goesAsUser, profileOf, useSession } from '#browser/run/page-for-task'
import { browserSays } from '#browser/says'
import { getSession } from '#browser/sessions'
import { lvRt5 } from '#browser/task/runs'
import { chatOf, type Snapshot } from '#browser/task/task-record'
import { openAs } from '#browser/workspace/tabs'
import type { Message } from '#core/records'
import { lvPost5 } from '#relay/live-view'
import { literal } from '#rules/language/literal'
import { lvHost102 } from '#rules/pages/browser-address'
import { isNobody, ownProfile } from '#rules/pages/browser-profiles'
import { accountKey } from '#tools/login-rules'
import { permsLoad6, setRule } from '#tools/permission-store'

/**
 * A task that only reads may come to where nobody gets any further, or the user may order something after all. Then it begins anew as they
 * themselves, and nothing of what a site has told nobody comes along.
 */
export async function goInWhereWanted(job: Job): Promise<void> {
  const { message, task, chat, run, wantsAccount: page } = job
  job.wantsAccount = undefined
  if (!isNobody(task.profile77)) return
  // Where the user has named no site, that is the one to which the assistant has found its way.
  const url = page && task.startPage143 ? new URL('/', page.url).href : addressNamed(task, chat)
  const isWanted = goesAsUser(task) || (page !== undefined && (await mayGoIn(job, page, url)))
  if (!isWanted || run.stopped) return
  const { sessionId } = task
  if (!(await openForUser(message, url)) || !sessionId) return
  beginAnew(task, chat, { sessionId, url: getSession(sessionId)?.url ?? '' })
}

async function mayGoIn(job: Job, page: Snapshot, url: string): Promise<boolean> {
  const { task, run, passed } = job
  const asked = { profile: ownProfile(profileOf(task)), urls: [url, page.url] }
  const isKnown = await lvPost5('/profile/known', asked).then(
    (found) => found.isKnown !== false,
    () => true,
  )
  // Where nothing could tell who comes, the usual help with a sign-in follows.
  if (!isKnown) return true
  const urls = task.startPage143 ? [url] : [url, ...(task.urls170 ?? [])]
  if (await hearUser(job, page, [...new Set(urls.map(lvHost102))])) return true
  if (run.stopped) return false
  for (const wall of ['sign-in', 'passkey']) passed.add(`${wall} ${page.url}`)
  job.note = 'Nobody is signed in here, and it stays so. Do what can be done without, or be stuck.'
  return false
}

/** Once for each site: the answer holds there until they take it back. */
async function hearUser(job: Job, page: Snapshot, hosts: readonly string[]): Promise<boolean> {
  const { message, task, run, answers } = job
  const { rules } = permsLoad6()
  const open = hosts.filter((host) => rules[accountKey(host)] !== 'always')
  if (open.length === 0) return true
  const isNever = open.some((host) => rules[accountKey(host)] === 'never')
  const words = browserSays(task.instruction)
  const host = open.join(', ')
  if (isNever || task.origin107 === 'scheduled') {
    job.asGuest = words(isNever ? 'account.refused' : 'account.unasked', { host })
    return false
  }
  const lines = await boundBy(job, page, task)
  const question = [words('account.ask', { host }), ...lines.map(literal)].join('\n- ')
  const may = run.stopped ? null : await mayDo(message, run, answers, { question, name: question })
  if (may === null || run.stopped) return false
  for (const one of open) setRule(accountKey(one), may ? 'always' : 'never')
  return may
}

/** False where it doesn't open, and all stays as it is. */
async function openForUser(message: Message, url: string): Promise<boolean> {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  const session = await newSession(url, ownProfile(profileOf(task)), chatOf(message)).catch(() => null)
  if (!session?.sessionId) return false
  if (task.ended || run?.stopped) {
    endSession(session.sessionId)
    return false
  }
  const { sessionId } = task
  // From there it would go on after a reload.
  delete task.finalSnapUrl21
  if (run) run.pageState = undefined
  if (sessionId) endSession(sessionId)
  useSession(message, session)
  return true
}

/** For who does something by hand: the page on screen opens anew, and what they sign in to is kept. */
export async function goOnAsYourself(): Promise<void> {
  const { sessionId, profile, url } = lv102
  if (!isNobody(profile)) return
  const message = taskIn(sessionId)
  if (!message) return openAs(ownProfile(profile))
  lvSetStatus102('Opening the page with other sign-ins…')
  await openForUser(message, url)
}
