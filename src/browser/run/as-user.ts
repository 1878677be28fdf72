import { lvHistoryLoad13 } from '#browser/history'
import { afterReading } from '#browser/live/leave'
import { lvProfile77 } from '#browser/live/open-page'
import { lvPaintStatus13, lvSetStatus102, lvShow102 } from '#browser/live/panel'
import { type LiveSession, lv102 } from '#browser/live/record'
import { endSession, idlePageOf, newSession, taskIn } from '#browser/live/session'
import { lvAct } from '#browser/live/worker'
import { mayBeKnownAt, noteKnownAt } from '#browser/permissions'
import { lvAct102 } from '#browser/run/act'
import { isSentence, namesOn, saysMoreThan } from '#browser/run/also-agreed'
import { mayDo } from '#browser/run/ask-for-leave'
import { begunBy, boundBy, noteBound, saidAt } from '#browser/run/bound-by-signing-in'
import { isNamedElsewhere, pastedBefore } from '#browser/run/notebook'
import { type Job, look } from '#browser/run/one-run'
import { wallIn } from '#browser/run/only-the-user'
import { addressNamed, beginAnew, profileOf, useSession } from '#browser/run/page-for-task'
import { isForThemselves } from '#browser/run/who-may-know'
import { browserSays, quotes } from '#browser/says'
import { getSession } from '#browser/sessions'
import { withoutCodes } from '#browser/task/code-fields'
import { quoted } from '#browser/task/reply'
import { lvRt5 } from '#browser/task/runs'
import { chatOf, newRun, type PlannedStep, type Snapshot } from '#browser/task/task-record'
import { addressAgain } from '#browser/task/what-was-seen'
import { lastTaken } from '#browser/task/what-was-sent'
import { openAs } from '#browser/workspace/tabs'
import { wordsOfUser } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { openChat } from '#core/state'
import { confirmDlg132 } from '#kit/dialogs'
import { lvPost5 } from '#relay/live-view'
import { withoutStrokes } from '#rules/language/literal'
import { sumIn } from '#rules/money'
import { isSamePage, lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { asNobody, isNobody, ownProfile } from '#rules/pages/browser-profiles'
import { asSignIn, isCalledSignIn, normalizeVaultHost20, staysWithSite } from '#rules/pages/saved-logins'
import { isKnownWith, isReadWith, isSignInAt } from '#rules/pages/site-of'
import { plain, wants } from '#rules/pages/site-words'
import { counted, exactly } from '#rules/pages/what-changed'
import { isOnTheWay, mayActAtOnce, signsInFor, tellsWhoComes } from '#rules/pages/whose-address'
import { plainAddress } from '#rules/safety/reach'
import { signsIn } from '#rules/safety/secret-names'
import { has } from '#rules/safety/secret-shapes'
import { deviceZone } from '#rules/time/calendar'
import { accountKey } from '#tools/login-rules'
import { permsLoad6, type Rule, setRule } from '#tools/permission-store'

/**
 * Each task begins as nobody. It goes in as the user where they have ordered something or have allowed it, and where nobody gets any further. Then
 * it begins anew, and nothing of what a site has told nobody comes along. Each further site, and each page that has ended, begins as nobody's again.
 */
export async function goInWhereWanted(job: Job): Promise<void> {
  const { message, task, chat, run, wantsAccount: wall } = job
  job.wantsAccount = undefined
  if (!isNobody(task.profile77)) return
  const way = wayIn(job, wall)
  run.goesBackTo = undefined
  if (!way) return
  const { url, hosts, isOrdered, isFirst, isBack } = way
  // Some sign-ins lead away from the user each time.
  const times = (job.entries?.get(ownHost(url)) ?? 0) + 1
  job.entries = new Map([...(job.entries ?? []), [ownHost(url), times]])
  if (times > most.entries) return stayNobody(job, url, wall)
  const own = ownProfile(profileOf(task))
  const isThere = (page: LiveSession) => page.profile === own && isSamePage(page.url, url)
  // From an earlier order their page may still be open there, and nothing comes of it that this goes on.
  const known = isOrdered && isFirst ? idlePageOf(chat.id, message, isThere) : null
  if (!known && !(await mayGoIn(job, way, wall))) return stayNobody(job, url, wall)
  const { sessionId } = task
  const knownAt = [...new Set([...(task.knownAt ?? []), ...hosts])]
  if (run.stopped || !sessionId || !(await openForUser(message, url, knownAt, known))) return stayNobody(job, url, wall)
  noteKnownAt(hosts)
  // What they have done there before says more by now.
  if (isBack) job.readOutside = undefined
  if (isFirst) beginAnew(task, chat, sessionId)
}

/**
 * Some sites say only inside what has begun as one came in. Nobody could know that before, so the user hears it in the end. A model reads the first page
 * while the task goes on there.
 */
export function readInside(job: Job, page: Snapshot): void {
  const { task, readOutside } = job
  // A telephone provider knows them without any sign-in, and a price alone begins nothing. Any site does by the key in a link.
  const isKnown = tellsWhoComes(task.url ?? '')
  const isNobodys = isNobody(task.profile77)
  if ((isNobodys ? job.readingInside : !readOutside) || wallIn(page) === 'sign-in') return
  // “Cut · 28 €” and “Colour · 55 €” beside each other are a list of what one could press.
  const isMore = saysMoreThan(namesOn(page).filter((name) => !isSentence.test(name)))
  const isNew = isNobodys
    ? (line: string) => (isKnown || sumIn(line) !== '') && isSentence.test(line) && isMore(line)
    : (line: string) => !readOutside?.has(counted(line)) && !job.boundTo?.has(line)
  const news = (isNobodys ? page.text.split('\n') : saidAt(job, page)).filter(isNew)
  if (!isNobodys) job.readOutside = undefined
  const read = begunBy(job, news).then((says) => {
    if (says.length > 0) task.begun = [...(task.begun ?? []), { to: lvHost102(page.url), says }]
  })
  job.readingInside = Promise.all([job.readingInside, read])
}

interface Way {
  url: string
  /** Which sites learn by that who comes. */
  hosts: string[]
  isOrdered: boolean
  isFirst: boolean
  /** Their own page has ended there. */
  isBack: boolean
  /** Another site has chosen the address, so they are asked about this very one. */
  isAnothers: boolean
  /** Its site has taken the order. Who begins that anew gives it twice. */
  isDone: boolean
}

/**
 * Null where it goes on as nobody. It goes in as the user
 * - where a sign-in stops nobody (`wall`): that has to be answered, be it with a no;
 * - where their own page has ended;
 * - where they want to be known, by their order or for good. At a further site they must have meant that one, too.
 *
 * Without a wall it never does so where it was to stay nobody's, nor does it begin an order anew that a site has taken.
 */
function wayIn(job: Job, wall: Snapshot | undefined): Way | null {
  const { task, run, staysNobody } = job
  const { goesBackTo } = run
  const place = whereTo(job, wall)
  const { url, ledTo, isOrdered } = place
  const chooser = chosenBy(task, place)
  const mayBeKnown = (urls: readonly string[]) => isOrdered || mayBeKnownAt(urls)
  const isWanted = ledTo
    ? chooser === 'user' && mayBeKnown([ledTo])
    : !task.knownAt && mayBeKnown([...place.addresses, place.here])
  const taken = isOrdered ? lastTaken(task) : undefined
  const isDone = taken !== undefined && !goesBackTo && (!ledTo || isKnownWith(taken.to, ledTo))
  if (!wall && (isDone || staysNobody?.has(ownHost(url)) || !(goesBackTo || isWanted))) return null
  const [isFirst, isBack] = [!(goesBackTo ?? ledTo), goesBackTo !== undefined]
  const hosts = hostsOnWay(place, wall)
  return { url, hosts, isOrdered, isDone, isFirst, isBack, isAnothers: chooser === 'another site' }
}

type Place = ReturnType<typeof whereTo>
/** Back to their own page, on to where a site has led, or to what they have named. */
function whereTo({ task, chat, run }: Job, wall: Snapshot | undefined) {
  const here = pageAt({ task, run })
  const named = addressNamed(task, chat)
  // A start page is no site that anybody has named, and neither is where nobody has got to.
  const addresses = task.startPage143 ? [] : [named, ...(task.isHere ? [] : (task.urls170 ?? []))]
  const { ledTo, isPart } = ledFrom(here, task.knownAt, run.pageState?.ledTo)
  const url = run.goesBackTo ?? ledTo ?? (wall ? siteOfWall(wall, addresses) : named)
  const isNamed = addresses.some((one) => isKnownWith(lvHost102(one), url))
  const isOrdered = isForThemselves(task, isNamed ? url : '')
  // Whoever signs them in for other sites does so for this one, too.
  const isLetIn = url === ledTo && ruleAt(asSignIn(ownHost(url))) === 'always' && signsInFor(sitesOf(task), url, true)
  return { url, here, addresses, ledTo, isPart, isNamed, isOrdered, isLetIn }
}

/** A sign-in at another site may be that of any, so it is taken for that of the first. A site that nobody has named begins at its front page. */
const siteOfWall = ({ url }: Snapshot, addresses: readonly string[]): string =>
  addresses.find((one) => staysWithSite(lvHost102(one), url)) ??
  (isCalledSignIn(url) ? addresses[0] : undefined) ??
  new URL('/', url).href

/** Who has chosen the address to which a site has led. */
function chosenBy(task: Job['task'], place: Place): 'user' | 'another site' | null {
  const { url, ledTo, isPart, isNamed, isOrdered, isLetIn } = place
  if (isPart) return null
  // The first that was found from a start page is the one that they mean.
  const isFirstFound = task.knownAt?.every((host) => isKnownWith(host, task.url ?? ''))
  if (task.startPage143 && isOrdered && isFirstFound) return 'user'
  if (url === ledTo && !isLetIn && isNamedElsewhere(task, url, sitesOf(task))) return 'another site'
  return isNamed ? 'user' : null
}

/** Where a site that knows them has led, be it to a part of its own. */
function ledFrom(
  here: string,
  knownAt: Job['task']['knownAt'],
  led = '',
): { ledTo: string | undefined; isPart: boolean } {
  const isPart = isIn(knownAt, led) && !isIn(knownAt, led, isReadWith)
  // Another site may have people sign in at one that knows them.
  const isForAnother = isCalledSignIn(here) && !isKnownWith(lvHost102(led), here)
  return { ledTo: isIn(knownAt, here) && !isPart && !isForAnother ? undefined : led || undefined, isPart }
}

/** A sign-in may lie elsewhere, and learns it, too. Who only leads on to that site doesn't. */
function hostsOnWay({ url, here, isOrdered, isLetIn }: Place, wall: Snapshot | undefined): string[] {
  if (isLetIn && ruleAt(ownHost(url)) !== 'always') return [asSignIn(ownHost(url))]
  const isPassing = !isCalledSignIn(here) && isOnTheWay(here, url)
  const end = wall ? (isOrdered ? wall.url : signInFor(wall)) : isPassing ? url : here
  const isOthers = (wall || isCalledSignIn(end)) && !isKnownWith(lvHost102(url), end)
  const both = [ownHost(url), isOthers ? asSignIn(ownHost(end)) : ownHost(end)].filter(Boolean)
  return [...new Set(both)]
}

/** The sites that know them */
const sitesOf = ({ knownAt = [] }: Job['task']) => knownAt.map((host) => `https://${host}`)

const isIn = (hosts: readonly string[] | undefined, url: string, how = isKnownWith) =>
  hosts?.some((host) => how(host, url)) === true
const ownHost = (url: string) => normalizeVaultHost20(lvHost102(url))
/** Nowhere yet, while a page is only coming. */
const pageAt = ({ task, run }: Pick<Job, 'task' | 'run'>) =>
  run.pageState?.url ?? getSession(task.sessionId ?? '')?.url ?? ''

async function mayGoIn(job: Job, way: Way, wall?: Snapshot): Promise<boolean> {
  const { url, hosts, isOrdered, isBack, isDone, isAnothers } = way
  const isRefused = isDone || job.staysNobody?.has(ownHost(url))
  // What lies below a site that knows them needs no yes of its own.
  const ruleFor = (host: string) => ruleAt(host) ?? (isIn(job.task.knownAt, `https://${host}`) ? 'always' : undefined)
  const open = isOrdered || isBack ? [] : hosts.filter((host) => ruleFor(host) !== 'always')
  const page = wall ?? job.run.seen?.page
  // Where nothing could tell who comes, the usual help with a sign-in follows.
  const isKnown = !isRefused && (await isKnownAt(job, [url, ...(page ? [page.url, ...signInsOn(page)] : [])]))
  return !isRefused && hearUser(job, url, isKnown ? open : [], { isKnown, isAnothers: isKnown && isAnothers })
}

/** What holds for a site does so for its sign-in. */
function ruleAt(host: string): Rule | undefined {
  const { rules } = permsLoad6()
  return rules[accountKey(host)] ?? rules[accountKey(normalizeVaultHost20(host))]
}

/** Otherwise the same page would ask for them again and again. */
function stayNobody(job: Job, url: string, wall?: Snapshot): void {
  job.staysNobody = new Set([...(job.staysNobody ?? []), ownHost(url)])
  const walls = wall ? [wall.url, pageAt(job)] : []
  for (const kind of ['sign-in', 'passkey']) for (const at of walls) job.passed.add(`${kind} ${at}`)
  job.note = 'Nobody is signed in here, and it stays so. Do what can be done without, or be stuck.'
}

const isKnownAt = ({ task }: Pick<Job, 'task'>, urls: readonly string[]): Promise<boolean> =>
  lvPost5('/profile/known', {
    profile: ownProfile(profileOf(task)),
    urls: [...new Set(urls)],
    zone: deviceZone(),
  }).then(
    (found) => found.isKnown !== false,
    () => true,
  )

/** A site without sign-ins of its own may ask another one who comes. */
const signInsOn = ({ elements }: Snapshot): string[] =>
  elements.flatMap(({ text, href = '' }) => (wants.toSignIn.test(plain(text)) || isCalledSignIn(href) ? href : []))

/** A page for everybody may have its sign-in at another site. Of several nobody knows which one is theirs. */
function signInFor(wall: Snapshot): string {
  const [first = '', ...others] = signInsOn(wall)
  const isOne = isSignInAt(first) && others.every((other) => ownHost(other) === ownHost(first))
  return isOne && !wall.walls.login ? first : wall.url
}

/** “It arrives tomorrow” may be so for nobody alone: their own page knows where they live. Whoever has answered says whether that matters. */
export const isGuestAt = async ({ task }: Job, page: Snapshot, { isOwn }: PlannedStep): Promise<boolean> =>
  isOwn === true && isNobody(task.profile77) && signInsOn(page).length > 0 && (await isKnownAt({ task }, [page.url]))

/** In milliseconds, and so often: some pages say ever new things. */
const most = { loading: 75_000, settling: 2000, readings: 3, entries: 5 }

/**
 * The one way in, whoever has allowed it and when. Whether a site may know them the user is asked once. But whoever merely opens a page as themselves
 * may have ordered something by that: so nobody looks there first, and wherever a line says so they are asked with these words each time. What the
 * site says while somebody reads or thinks is read, too. Where that never ends, they read the rest themselves.
 */
async function hearUser(
  job: Job,
  url: string,
  hosts: readonly string[],
  { isKnown, isAnothers }: { isKnown: boolean; isAnothers: boolean },
): Promise<boolean> {
  const { task, run } = job
  const words = browserSays(task)
  const isNever = hosts.some((host) => ruleAt(host) === 'never')
  if (!isNever && !(await seeAsNobody(job, url))) return false
  const read = new Set<string>()
  job.readOutside = read
  // Of what they were told each number counts: three months are no thirty-six.
  const formOf = (line: string) => {
    const form = counted(line)
    return [...(job.boundTo ?? [])].some((told) => form.includes(counted(told))) ? exactly(line) : form
  }
  let open = hosts
  // What that does stands nowhere, and a yes to it says nothing of the rest of its site.
  let address = isAnothers ? [plainAddress(url)] : []
  for (let readings = 0; ; readings += 1) {
    const said = isNever ? [] : saidAt(job, await pageNow(job), url)
    const news = said.filter((line) => !read.has(formOf(line)))
    if (news.length === 0 && open.length === 0 && address.length === 0) return !run.stopped
    // They have read once what no model could, and it says ever more.
    if (readings > most.readings && news.length > 0) return false
    // Who can't be told from nobody agrees to nothing by coming in.
    const isBinding = isKnown && news.length > 0
    const binding = readings === most.readings ? news : isBinding ? await boundBy(job, said, speaksOfEntry) : []
    const lines = [...address, ...binding]
    for (const line of said) read.add(counted(line)).add(exactly(line))
    if (run.stopped) return false
    if (lines.length === 0 && open.length === 0) continue
    const host = open.map(normalizeVaultHost20).join(', ') || lvHost102(url)
    if (isNever || task.origin107 === 'scheduled') {
      job.asGuest = words(isNever ? 'account.refused' : 'account.unasked', { host })
      return false
    }
    const asksForSite = open.length > 0 && !isAnothers
    const ofSite = lines.length > 0 ? 'account.askWith' : 'account.ask'
    const may = await askToGoIn(job, host, lines, asksForSite ? ofSite : 'account.binds')
    if (may === null || run.stopped) return false
    // A no may be meant for what stands there today.
    if (asksForSite && (may || lines.length === 0))
      for (const one of open) setRule(accountKey(one), may ? 'always' : 'never')
    if (!may) return false
    noteBound(job, lines)
    open = []
    address = []
  }
}

/** What a page says knows only who has been there. A look of nobody's needs no yes. False where it doesn't open for them. */
async function seeAsNobody({ task, run }: Job, url: string): Promise<boolean> {
  const seen = [pageAt({ task, run }), run.pageState?.ledTo, run.seenAsNobody]
  if (seen.some((one) => isSamePage(one, url))) return true
  const deed = { sessionId: task.sessionId ?? '', action: 'navigate', url } as const
  const going = lvAct(deed, { ms: most.loading, signal: run.stop.signal })
  return going.then(
    () => true,
    () => false,
  )
}

/**
 * A link in a letter stands for whoever has got it, and they are known by it wherever it is opened. Where the letter says that this does more, they are
 * asked with its words.
 */
export async function mayFollow(job: Job): Promise<boolean> {
  const { chat, task, run } = job
  const address = plainAddress(task.url ?? '')
  const isIn = (text: string) => text.includes(address)
  const letter = [...pastedBefore(job, task.url ?? '').keys()]
  if (!letter.some(isIn) || wordsOfUser(chat.messages).some(isIn)) return true
  const lines = await boundBy(job, letter, speaksOfEntry)
  if (lines.length === 0 || run.stopped) return true
  const host = lvHost102(task.url ?? '')
  const may = await askToGoIn(job, host, lines)
  if (!may) task.declined = [host]
  return may === true
}

function askToGoIn(
  { message, task, run, answers }: Job,
  host: string,
  lines: readonly string[],
  how: 'account.ask' | 'account.askWith' | 'account.binds' = 'account.binds',
): Promise<boolean | null> {
  const words = browserSays(task)
  const question = [words(how, { host }), ...quotes(lines, words)].join('\n- ')
  return mayDo(message, run, answers, { question, name: question })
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
  knownAt: readonly string[],
  known: LiveSession | null = null,
): Promise<boolean> {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  const { sessionId } = task
  const leave = afterReading(ownProfile(profileOf(task)), knownAt, sessionId)
  const session = known ?? (await newSession(url, leave, chatOf(message)).catch(() => null))
  if (!session?.sessionId) return false
  if (task.ended || run?.stopped) {
    endSession(session.sessionId)
    return false
  }
  // From there it would go on after a reload.
  delete task.finalSnapUrl21
  delete task.comesBackTo
  task.knownAt = [...knownAt]
  if (run) run.pageState = undefined
  if (sessionId) endSession(sessionId)
  useSession(message, session)
  return true
}

/** For who does something by hand: the page on screen opens anew with these sign-ins, and what they sign in to is kept. */
export async function goOnAs(profile: string): Promise<void> {
  const { sessionId, profile: before, url } = lv102
  const message = taskIn(sessionId)
  const isTheirs = profile === ownProfile(before)
  if (!isNobody(before) || (message && !isTheirs)) return openAs(profile)
  lvSetStatus102('Opening the page with other sign-ins…')
  const may = await mayComeByHand(url, sessionId)
  if (lv102.sessionId !== sessionId) return
  if (!may) return lvPaintStatus13()
  if (message) await openForUser(message, url, [...(message.lvTask!.knownAt ?? []), lvHost102(url)])
  else await openAs(profile)
}

/** Whether a page that has ended may open again for who wants it back. Where a site has led a task, they haven't chosen to be. */
export async function mayComeBack(url: string, profile = ''): Promise<boolean> {
  const chat = openChat()
  const led = chat?.messages.findLast(({ lvTask }) => lvTask && isSamePage(addressAgain(lvTask), url))?.lvTask
  if (!chat || !led || isNobody(profile) || isSamePage(addressNamed(led, chat), url)) return true
  await lvShow102()
  return mayComeByHand(url)
}

/**
 * Whoever writes an address wants it open at once, and as themselves. But “join?i=77” may bind them by that alone, so nobody looks there first. Without a
 * `profile` they are known wherever they have signed in, as in their own Chrome.
 */
export async function mayOpenNamed(chat: Chat, address: string, profile?: string): Promise<boolean> {
  const url = lvNormUrl102(address)
  const isKnownThere = async () => profile === undefined || isKnownAt({ task: { profile77: profile } }, [url])
  const hasBeenThere = () => lvHistoryLoad13().some((visit) => isSamePage(visit.url, url))
  if (!url || !mayActAtOnce(url) || tellsWhoComes(url) || hasBeenThere() || !(await isKnownThere())) return true
  return (await hearFirst(chat, url)) !== false
}

/** Who goes somewhere by hand is themselves there. What comes of that alone they hear first, where a site has led. */
async function mayComeByHand(url: string, sessionId: string | null = null): Promise<boolean> {
  const chat = openChat()
  return !chat || (await hearFirst(chat, url, sessionId)) === true
}

/** Whether they want what binds them there. Null where it doesn't open for nobody. */
async function hearFirst(chat: Chat, url: string, sessionId: string | null = null): Promise<boolean | null> {
  const there = sessionId ?? (await newSession(url, asNobody(lvProfile77()), chat).catch(() => null))?.sessionId
  if (!there) return null
  const isNew = there !== sessionId
  if (isNew) await lvAct({ sessionId: there, action: 'waitready', timeoutMs: most.settling }).catch(() => undefined)
  const page = (await lvAct({ sessionId: there, action: 'snapshot' }).catch(() => null))?.snapshot ?? null
  if (isNew) endSession(there)
  const run = newRun()
  const lines = await boundBy({ chat, run }, saidAt({ chat, task: {} }, page, url), speaksOfEntry)
  const words = browserSays(chat)
  const asked = words('account.binds', { host: lvHost102(url) })
  return (
    lines.length === 0 || confirmDlg132(asked, withoutStrokes(quoted(lines, words)), words('question.yes'), 'primary')
  )
}
