import { lvSetStatus102 } from '#browser/live/panel'
import { type LiveSession, lv102 } from '#browser/live/record'
import { endSession, idlePageOf, newSession, taskIn } from '#browser/live/session'
import { lvAct } from '#browser/live/worker'
import { mayBeKnownAt } from '#browser/permissions'
import { lvAct102 } from '#browser/run/act'
import { mayDo } from '#browser/run/ask-for-leave'
import { boundBy, noteBound, saidAt } from '#browser/run/bound-by-signing-in'
import { pastedBefore } from '#browser/run/notebook'
import { type Job, look } from '#browser/run/one-run'
import { isCalledSignIn } from '#browser/run/only-the-user'
import { addressNamed, beginAnew, profileOf, useSession } from '#browser/run/page-for-task'
import { isForThemselves } from '#browser/run/who-may-know'
import { browserSays } from '#browser/says'
import { getSession } from '#browser/sessions'
import { withoutCodes } from '#browser/task/code-fields'
import { lvRt5 } from '#browser/task/runs'
import { chatOf, type Snapshot } from '#browser/task/task-record'
import { openAs } from '#browser/workspace/tabs'
import { wordsOfUser } from '#chats/others-words'
import type { Message } from '#core/records'
import { lvPost5 } from '#relay/live-view'
import { literal } from '#rules/language/literal'
import { sumIn } from '#rules/money'
import { lvHost102, normalizeBrowserUrl20 } from '#rules/pages/browser-address'
import { isNobody, ownProfile } from '#rules/pages/browser-profiles'
import { normalizeVaultHost20, staysWithSite } from '#rules/pages/saved-logins'
import { plain, wants } from '#rules/pages/site-words'
import { counted } from '#rules/pages/what-changed'
import { plainAddress } from '#rules/safety/reach'
import { signsIn } from '#rules/safety/secret-names'
import { has } from '#rules/safety/secret-shapes'
import { accountKey } from '#tools/login-rules'
import { permsLoad6, setRule } from '#tools/permission-store'

/**
 * Each task begins as nobody. It goes in as the user where they have ordered something or have allowed it, and where nobody gets any further. Then
 * it begins anew, and nothing of what a site has told nobody comes along. No site that it leads to learns of that: `mayKnow`.
 */
export async function goInWhereWanted(job: Job): Promise<void> {
  const { message, task, chat, run, wantsAccount: wall } = job
  job.wantsAccount = undefined
  if (!isNobody(task.profile77)) return
  const here = run.pageState?.url || getSession(task.sessionId ?? '')?.url || ''
  // A site that knows them has led there.
  const ledTo = run.pageState?.ledTo
  const named = addressNamed(task, chat)
  // A start page is no site that anybody has named.
  const sites = task.startPage143 ? [] : [named, ...(task.urls170 ?? [])].map(lvHost102)
  const isOfThese = !wall || sites.some((site) => isCalledSignIn(wall.url) || staysWithSite(site, wall.url))
  const url = ledTo ?? (isOfThese ? named : new URL('/', wall.url).href)
  // A sign-in may lie elsewhere, and learns it, too. Any other site is the one to which the assistant has found its way.
  const first = ledTo ? [lvHost102(ledTo)] : isOfThese ? sites : []
  const hosts = [
    ...new Set([...first, ...(wall ? [lvHost102(wall.url)] : [])].map((host) => normalizeVaultHost20(host))),
  ]
  const isOrdered = isForThemselves(task)
  const isAllowed = !task.knownAt && mayBeKnownAt([...sites, here])
  if (!wall && (job.staysNobody || !(isOrdered || isAllowed))) return
  const own = ownProfile(profileOf(task))
  const isThere = (page: LiveSession) =>
    page.profile === own && normalizeBrowserUrl20(page.url) === normalizeBrowserUrl20(url)
  // From an earlier order their page may still be open there, and nothing comes of it that this goes on.
  const known = isOrdered ? idlePageOf(chat.id, message, isThere) : null
  if (!known && !(await mayGoIn(job, url, isOrdered ? [] : hosts, wall))) return
  const { sessionId } = task
  const knownAt = isOrdered ? undefined : [...(task.knownAt ?? []), ...hosts]
  if (run.stopped || !sessionId || !(await openForUser(message, url, knownAt, known))) return
  if (knownAt) task.knownAt = knownAt
  beginAnew(task, chat, sessionId)
}

async function mayGoIn(job: Job, url: string, hosts: readonly string[], wall?: Snapshot): Promise<boolean> {
  const { rules } = permsLoad6()
  const open = hosts.filter((host) => rules[accountKey(host)] !== 'always')
  // Where nothing could tell who comes, the usual help with a sign-in follows.
  const isSecret = open.length > 0 && (await isKnownAt(job, [url, ...(wall ? [wall.url, ...signInsOn(wall)] : [])]))
  if (await hearUser(job, url, isSecret ? open : [])) return true
  if (job.run.stopped) return false
  job.staysNobody = true
  if (wall) for (const kind of ['sign-in', 'passkey']) job.passed.add(`${kind} ${wall.url}`)
  job.note = 'Nobody is signed in here, and it stays so. Do what can be done without, or be stuck.'
  return false
}

const isKnownAt = ({ task }: Job, urls: readonly string[]): Promise<boolean> =>
  lvPost5('/profile/known', { profile: ownProfile(profileOf(task)), urls: [...new Set(urls)] }).then(
    (found) => found.isKnown !== false,
    () => true,
  )

/** A site without sign-ins of its own may ask another one who comes. */
const signInsOn = ({ elements }: Snapshot): string[] =>
  elements.flatMap(({ text, href = '' }) => (wants.toSignIn.test(plain(text)) || isCalledSignIn(href) ? href : []))

/** In milliseconds, and so often: some pages say ever new things. */
const most = { settling: 2000, readings: 3 }

/**
 * The one way in, whoever has allowed it and when. Whether a site may know them the user is asked once. But whoever merely opens a page as themselves
 * may have ordered something by that: wherever a line says so they are asked with these words each time. What the site says while somebody reads or
 * thinks is read, too.
 */
async function hearUser(job: Job, url: string, hosts: readonly string[]): Promise<boolean> {
  const { message, task, run, answers } = job
  const words = browserSays(task.instruction)
  const isNever = hosts.some((host) => permsLoad6().rules[accountKey(host)] === 'never')
  const read = new Set<string>()
  let open = hosts
  for (let readings = 0; ; readings += 1) {
    const said = isNever ? [] : saidAt(job, await pageNow(job), url)
    const isNew = readings < most.readings && said.some((line) => !read.has(counted(line)))
    if (!isNew && open.length === 0) return !run.stopped
    const lines = isNew ? await boundBy(job, said, speaksOfEntry) : []
    for (const line of said) read.add(counted(line))
    if (run.stopped) return false
    if (lines.length === 0 && open.length === 0) continue
    const host = (open.length > 0 ? open : [lvHost102(url)]).join(', ')
    if (isNever || task.origin107 === 'scheduled') {
      job.asGuest = words(isNever ? 'account.refused' : 'account.unasked', { host })
      return false
    }
    const asked = words(open.length > 0 ? 'account.ask' : 'account.binds', { host })
    const question = [asked, ...lines.map(literal)].join('\n- ')
    const may = await mayDo(message, run, answers, { question, name: question })
    if (may === null || run.stopped) return false
    for (const one of open) setRule(accountKey(one), may ? 'always' : 'never')
    if (!may) return false
    noteBound(job, lines)
    open = []
  }
}

/**
 * A link in a letter stands for whoever has got it, and they are known by it wherever it is opened. Where the letter says that this does more, they are
 * asked with its words.
 */
export async function mayFollow(job: Job): Promise<boolean> {
  const { message, chat, task, run, answers } = job
  const address = plainAddress(task.url ?? '')
  const isIn = (text: string) => text.includes(address)
  const letter = [...pastedBefore(job).keys()]
  if (!letter.some(isIn) || wordsOfUser(chat.messages).some(isIn)) return true
  const lines = await boundBy(job, letter, speaksOfEntry)
  if (lines.length === 0 || run.stopped) return true
  const host = lvHost102(task.url ?? '')
  const asked = browserSays(task.instruction)('account.binds', { host })
  const question = [asked, ...lines.map(literal)].join('\n- ')
  const may = await mayDo(message, run, answers, { question, name: question })
  if (!may) task.declined = [host]
  return may === true
}

/** Where no model can tell. */
const speaksOfEntry = (line: string) => sumIn(line) !== '' && has(signsIn, line)

/** Whatever a page of nobody's sends until then binds nobody. */
async function pageNow(job: Job): Promise<Snapshot | null> {
  const { task, run } = job
  const { signal } = run.stop
  const rest = { sessionId: task.sessionId ?? '', action: 'waitready', timeoutMs: most.settling } as const
  await lvAct(rest, { signal }).catch(() => undefined)
  const taken = await lvAct102(task, { action: 'snapshot' }, { signal }).catch(() => null)
  // What waits for an answer there may be what it wants to say.
  return taken?.state.held?.length ? look(job) : taken && withoutCodes(taken.snapshot, run.codes)
}

/** False where it doesn't open, and all stays as it is. */
async function openForUser(
  message: Message,
  url: string,
  knownAt?: readonly string[],
  known: LiveSession | null = null,
): Promise<boolean> {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  const own = ownProfile(profileOf(task))
  const session = known ?? (await newSession(url, own, chatOf(message), knownAt).catch(() => null))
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
  if (await openForUser(message, url)) message.lvTask!.knownAt = [lvHost102(url)]
}
