import { codeOf } from '#browser/live/worker'
import { isRefused } from '#browser/logins/known'
import { maySignIn, nothingRead } from '#browser/run/bound-by-signing-in'
import { fillInLogin } from '#browser/run/fill-in-login'
import type { Job } from '#browser/run/one-run'
import { wallIn } from '#browser/run/only-the-user'
import { browserSays } from '#browser/says'
import { waitForCode } from '#browser/task/codes'
import { lvLine5 } from '#browser/task/narration'
import type { Snapshot } from '#browser/task/task-record'
import { lvRememberSnap21 } from '#browser/task/what-was-seen'
import { confidedTo } from '#chats/writing/strike-out-secrets'
import type { Chat, Message } from '#core/records'
import { lvBankHost13 } from '#rules/pages/browser-address'
import { browserPermValue107 } from '#rules/pages/browser-permissions'
import { isNobody } from '#rules/pages/browser-profiles'
import { userBeside } from '#rules/pages/said-login'
import { isOneOf, sitesIn } from '#rules/safety/reach'
import { signsIn } from '#rules/safety/secret-names'
import { has } from '#rules/safety/secret-shapes'
import { struck } from '#rules/safety/struck'
import { mayBeLogin } from '#rules/safety/told-secrets'
import { permsLoad6 } from '#tools/permission-store'

/** A wrong password that is tried again and again locks its user out. */
const tried = new WeakSet<Message>()

/**
 * "Log in at club.example as ann with …": the server fills in what the user has written for this very site, so no model
 * hears it. False where there is nothing to fill in, or the site has said no.
 */
export async function signInAsTold(job: Job, page: Snapshot): Promise<boolean> {
  const { message, task, run, chat } = job
  const isNone = `no sign-in ${page.url}`
  if (task.mcMode19 || isNobody(task.profile77) || wallIn(page) !== 'sign-in' || job.passed.has(isNone)) return false
  const { host, hostname } = new URL(page.url)
  const said = toldFor(chat, message, hostname)
  if (!said || lvBankHost13(hostname) || browserPermValue107(permsLoad6(), 'credentials', hostname) === 'deny')
    return false
  const read = nothingRead()
  if (!(await maySignIn(job, page, read))) return false
  tried.add(said)
  lvLine5(message, 'Signing in with what you have written…')
  const login = { username: userOf(chat, said, hostname), password: confidedTo(said.content).at(-1)! }
  try {
    const deed = () => ({ action: 'login', host, ...login }) as const
    const answer = await fillInLogin(task, run, page, deed, read, (next) => maySignIn(job, next, read))
    if (!answer) return false
    const { snapshot, loggedIn } = answer
    if (snapshot) lvRememberSnap21(task, snapshot, run)
    if (snapshot && loggedIn !== false && !isRefused(snapshot)) {
      delete job.asGuest
      lvLine5(message, 'Signed in — continuing.')
      return true
    }
  } catch (error) {
    if (run.stopped) return false
    if (codeOf(error) === 'needs_you') {
      waitForCode(message, hostname)
      return true
    }
    // It has said nothing: nobody could fill in its form. Where that is for new members alone, the sign-in may be a link further.
    if (codeOf(error) === 'NO_FORM' && page.walls.password) {
      tried.delete(said)
      job.passed.add(isNone).add(`sign-in ${page.url}`)
      job.asGuest = browserSays(task)('account.onlyNew', { host })
      lvLine5(message, 'This page has a form for new members and no sign-in, so I haven’t filled in your login.')
    }
    return false
  }
  lvLine5(message, 'The site did not let you in with that.')
  return false
}

/** The latest message with a password for this site: it names the site, has begun the task, or answers its question. */
function toldFor({ messages }: Chat, card: Message, host: string): Message | undefined {
  const place = messages.indexOf(card)
  const order = messages.slice(0, place).findLast(({ role }) => role === 'user')
  const isOwnSite = isOneOf(host, sitesIn(card.lvTask?.url ?? ''))
  return messages.findLast((message, at) => {
    const secret = confidedTo(message.content).at(-1)
    if (message.role !== 'user' || tried.has(message) || !secret || !mayBeLogin(message.content, secret)) return false
    const [site, other] = sitesBeside(message.content)
    return site ? !other && isOneOf(host, [site]) : isOwnSite && (message === order || at > place)
  })
}

/** "As ann", and then only the password: who it is has been said before. */
function userOf({ messages }: Chat, said: Message, host: string): string {
  const user = userBeside(said.content)
  if (user || sitesIn(said.content).length > 0) return user
  const isOrder = ({ role, content }: Message) =>
    role === 'user' && has(signsIn, content) && isOneOf(host, sitesIn(content))
  return userBeside(messages.slice(0, messages.indexOf(said)).findLast(isOrder)?.content ?? '')
}

/** Where a message names several sites, the password is for the one in its own sentence. */
function sitesBeside(text: string): string[] {
  // "j.miller" looks like one.
  const [user] = sitesIn(userBeside(text))
  const named = (part: string) => sitesIn(part).filter((site) => site !== user)
  const sentence = text.split(/[.!?;。！？；]\s|\n\n/).find((part) => part.includes(struck)) ?? ''
  const [sites, beside] = [named(text), named(sentence)]
  return sites.length > 1 && beside.length > 0 ? beside : sites
}
