import { lvSetStatus102 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { endSession, newSession, taskIn } from '#browser/live/session'
import { mayBeKnownAt } from '#browser/permissions'
import { mayDo } from '#browser/run/ask-for-leave'
import { boundBy } from '#browser/run/bound-by-signing-in'
import type { Job } from '#browser/run/one-run'
import { isCalledSignIn } from '#browser/run/only-the-user'
import { addressNamed, beginAnew, isForThemselves, profileOf, useSession } from '#browser/run/page-for-task'
import { browserSays } from '#browser/says'
import { lvRt5 } from '#browser/task/runs'
import { type BrowserTask, chatOf, type Snapshot } from '#browser/task/task-record'
import { openAs } from '#browser/workspace/tabs'
import type { Message } from '#core/records'
import { lvPost5 } from '#relay/live-view'
import { literal } from '#rules/language/literal'
import { lvHost102 } from '#rules/pages/browser-address'
import { asNobody, isNobody, ownProfile } from '#rules/pages/browser-profiles'
import { staysWithSite } from '#rules/pages/saved-logins'
import { accountKey } from '#tools/login-rules'
import { permsLoad6, setRule } from '#tools/permission-store'

/**
 * A task that only reads may come to where nobody gets any further, or the user may order something after all. Then it begins anew as they
 * themselves, and nothing of what a site has told nobody comes along. Where such a site leads elsewhere, it is nobody again.
 */
export async function goInWhereWanted(job: Job): Promise<void> {
  const { message, task, chat, run, wantsAccount: page, leadsTo } = job
  Object.assign(job, { wantsAccount: undefined, leadsTo: undefined })
  const here = leadsTo ?? run.pageState?.url ?? ''
  if (isTooFar(task, here)) return void (await openWith(asNobody(profileOf(task)), message, here))
  if (!isNobody(task.profile77)) return
  const named = addressNamed(task, chat)
  const sites = [...new Set([named, ...(task.urls170 ?? [])].map(lvHost102))]
  // A sign-in may lie elsewhere. Any other site is the one to which the assistant has found its way.
  const isOfThese = !page || isCalledSignIn(page.url) || sites.some((site) => staysWithSite(site, page.url))
  const [url, hosts] = isOfThese ? [named, sites] : [new URL('/', page.url).href, [lvHost102(page.url)]]
  const isOrdered = isForThemselves(task)
  if (!isOrdered && !(page && (await mayGoIn(job, page, url, hosts)))) return
  const { sessionId } = task
  if (run.stopped || !sessionId || !(await openWith(ownProfile(profileOf(task)), message, url))) return
  if (!isOrdered) task.knownAt = [...(task.knownAt ?? []), ...hosts]
  beginAnew(task, chat, sessionId)
}

/** One site may know who the user is, and this is another one. */
export function isTooFar(task: BrowserTask, url: string): boolean {
  const { knownAt, profile77 } = task
  if (!knownAt || isNobody(profile77) || isForThemselves(task) || !/^https?:/.test(url)) return false
  return !isCalledSignIn(url) && !knownAt.some((site) => staysWithSite(site, url)) && !mayBeKnownAt([url])
}

async function mayGoIn(job: Job, page: Snapshot, url: string, hosts: readonly string[]): Promise<boolean> {
  const { task, run, passed } = job
  const asked = { profile: ownProfile(profileOf(task)), urls: [url, page.url] }
  const isKnown = await lvPost5('/profile/known', asked).then(
    (found) => found.isKnown !== false,
    () => true,
  )
  // Where nothing could tell who comes, the usual help with a sign-in follows.
  if (!isKnown || (await hearUser(job, page, hosts))) return true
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
async function openWith(profile: string, message: Message, url: string): Promise<boolean> {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  const session = await newSession(url, profile, chatOf(message)).catch(() => null)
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
  if (await openWith(ownProfile(profile), message, url)) delete message.lvTask!.knownAt
}
