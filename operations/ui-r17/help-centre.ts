/*
 * Searches, sorts and prepares help content for display, and passes on to the app what only the
 * app can do. Lists from the caller go through `publishedIn`, which bounds them and drops what
 * isn't published, and then have their fields cut to length. Those views are worked out at once
 * from the arguments. Feedback, link checks, deep links and failed searches are checked here first
 * and then sent through `passOn`, whose answer is the result. The embed and the tutorial wait for
 * the app's answer and test it before they use it.
 */
import { html } from '#kit/markup'
import type { Adapters } from '#operations/kit/adapters'
import type { Later } from '#operations/kit/connection'
import { type Given, numberWithin, textFrom } from '#operations/kit/read'
import { isConfirmed, isRefused, type Refusal, refuse, safeId, text } from '#operations/ui-r16/frame'
import { momentOf } from '#operations/ui-r16/lists'
import { ask, clean, inSteps, isLocale, passOn, plain, publicAddress } from '#operations/ui-r17/frame'
import { readSharedLocale, writeSharedLocale } from '#operations/ui-r17/locale'
import { isRecord, listOf, recordOf } from '#rules/record'

/** Help from whoever has written it: the articles come from the caller, and nothing is kept here. */

type Asked = Adapters | null | undefined
type Ready<Fields> = { ok: true; status: 'READY' } & Fields

/**
 * The bound is set before the filters, so broken and unpublished entries count towards it. Only
 * `published: false` hides an entry; one that doesn't say is shown.
 */
const publishedIn = (list: unknown, most: number): Record<string, unknown>[] =>
  listOf(list)
    .slice(0, most)
    .filter(isRecord)
    .filter(({ published }) => published !== false)

/**
 * The lower bound is a whole number, so rounding down can't lead below it: 2.7 becomes 2.
 */
const wholeWithin = (value: unknown, most: number, usual: number): number =>
  Math.floor(numberWithin(value, 1, most, usual))

const inOrder = new Intl.Collator()
/**
 * Compares runs of digits by their value, so "10" comes after "9". `inOrder` above goes by the
 * signs and is meant for titles and dates.
 */
const byNumber = new Intl.Collator(undefined, { numeric: true })

/**
 * The "v" goes only where a digit follows: "v9.1" gives "9" and "1", while a word that begins with
 * the letter keeps it.
 */
const partsOf = (version: string): string[] => version.replace(/^v(?=\d)/i, '').split('.')

/** "10.0" comes after "9.1" and "v9.1", and "9" is "9.0". */
function compareVersions(one: string, other: string): number {
  const [parts, others] = [partsOf(one), partsOf(other)]
  // As many places as the longer version has. For "9" and "9.0" the missing second place is read
  // as "0", so the two are equal.
  const places = Array.from({ length: Math.max(parts.length, others.length) }, (_, place) => place)
  const orders = places.map((place) => byNumber.compare(parts[place] || '0', others[place] || '0'))
  // The first place that differs decides. For "10.0" and "9.1" that is 10 against 9, and the
  // second place no longer matters.
  return orders.find((order) => order !== 0) ?? 0
}

export interface HelpResult {
  id: string
  title: string
  summary: string
  category: string
  version: string
  score: number
}

/** A word counts most in a title, and least in the text. */
export function searchInAppHelpR17(
  articles: unknown,
  query: unknown,
  options?: Given<'limit'>,
): { ok: true; status: 'READY' | 'FOUND' | 'NO_RESULTS'; query?: string; results: HelpResult[] } {
  const wanted = text(query, 300).toLowerCase()
  // An empty query is READY and not NO_RESULTS, so a search box nobody has typed in doesn't look
  // like a failed search.
  if (!wanted) return { ok: true, status: 'READY', results: [] }
  const words = wanted.split(/\s+/)
  const results = publishedIn(articles, 10_000)
    .map((article): HelpResult => {
      const [title, summary] = [text(article.title, 300), text(article.summary, 600)]
      const keywords = listOf(article.keywords).slice(0, 50).map(textFrom).join(' ')
      // Title and summary are part of this text too. A word in the title alone is therefore worth
      // 4 + 1 = 5, one in the summary alone 3, one in the body or keywords 1, and one in title and
      // summary 7.
      const all = [title, summary, plain(article.body, 20_000), keywords].join(' ')
      const places = [title, summary, all].map((place) => place.toLowerCase())
      // A word counts once for each place, however often it stands there, and also inside a longer
      // one: "log" is found in "catalogue". One matching word of several is enough for a result.
      const worth = (word: string) =>
        places.reduce((sum, place, index) => sum + (place.includes(word) ? [4, 2, 1][index]! : 0), 0)
      return {
        id: text(article.id, 128),
        ...{ title, summary, category: text(article.category, 100), version: text(article.version, 32) },
        score: words.reduce((sum, word) => sum + worth(word), 0),
      }
    })
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score || inOrder.compare(one.title, other.title))
    .slice(0, wholeWithin(recordOf(options).limit, 100, 20))
  return { ok: true, status: results.length > 0 ? 'FOUND' : 'NO_RESULTS', query: wanted, results }
}

export interface Release {
  version: string
  date: string
  title: string
  notes: string[]
}

/** The newest first. */
export function buildHelpChangelogViewR17(releases: unknown, options?: Given<'limit'>): Ready<{ releases: Release[] }> {
  // Sorted before the limit is applied, so the limit keeps the newest of those read. Dates are
  // compared as text, which follows time only where they are written with the year first. On equal
  // dates the higher version comes first.
  const shown = publishedIn(releases, 1000)
    .map(({ version, date, title, notes }) => ({
      ...{ version: text(version, 32), date: text(date, 32), title: text(title, 300) },
      notes: listOf(notes)
        .slice(0, 100)
        .map((note) => plain(note, 2000)),
    }))
    .filter(({ version, title }) => version || title)
    .sort((one, other) => inOrder.compare(other.date, one.date) || compareVersions(other.version, one.version))
  return { ok: true, status: 'READY', releases: shown.slice(0, wholeWithin(recordOf(options).limit, 200, 50)) }
}

/** Of exactly this version: a neighbour could tell of what isn't there. */
export function resolveVersionedHelpArticleR17(
  catalogue: unknown,
  articleId: unknown,
  appVersion: unknown,
): { ok: true; status: 'FOUND'; article: unknown } | Refusal {
  const [id, version] = [text(articleId, 128), text(appVersion, 32)]
  if (!id || !version) return refuse('INVALID', 'Choose an article and app version.')
  // Both have to be the same text, so "9" doesn't find an article for "9.0", although
  // `compareVersions` holds them equal.
  const isIt = (one: Record<string, unknown>) => textFrom(one.id) === id && textFrom(one.version) === version
  const article = publishedIn(catalogue, 10_000).find(isIt)
  return article
    ? { ok: true, status: 'FOUND', article: clean(article) }
    : refuse('MISSING', 'This article is not available for this app version.')
}

export interface HelpGroup {
  title: string
  articles: { id: string; title: string; active: boolean }[]
}

export function buildHelpSidebarNavigationR17(articles: unknown, currentId?: unknown): Ready<{ groups: HelpGroup[] }> {
  const current = text(currentId, 128)
  const groups = new Map<string, HelpGroup['articles']>()
  for (const { id: given, title, category } of publishedIn(articles, 10_000)) {
    const id = safeId(given)
    const name = text(category, 100, 'Help')
    const article = { id, title: text(title, 300, id), active: id === current }
    // Without an id an article can't be opened, so it is left out. That also keeps an empty
    // `currentId` from marking such an article as active.
    if (id)
      groups
        .set(name, groups.get(name) ?? [])
        .get(name)!
        .push(article)
  }
  // Here `inOrder` is the list of group titles and hides the collator of that name. The plain sort
  // puts capitals before small letters. Within a group the articles keep the order in which they
  // were given.
  const inOrder = [...groups.keys()].sort()
  return { ok: true, status: 'READY', groups: inOrder.map((title) => ({ title, articles: groups.get(title)! })) }
}

export function buildHelpArticleTableOfContentsR17(
  headings: unknown,
): Ready<{ headings: { id: string; text: string; level: number }[] }> | Refusal {
  // The order of the article is kept. A heading without an id has nothing to link to and is left
  // out; if none remains, the answer is a refusal and not an empty list.
  const shown = listOf(headings)
    .slice(0, 300)
    .map(recordOf)
    .map((heading) => ({
      ...{ id: safeId(heading.id), text: text(heading.text, 300) },
      level: numberWithin(heading.level, 1, 6, 2),
    }))
    .filter(({ id, text }) => id && text)
  return shown.length > 0
    ? { ok: true, status: 'READY', headings: shown }
    : refuse('MISSING', 'This article has no table of contents.')
}

export interface Embed {
  url: string
  title: string
  /** All that the frame may do. */
  sandbox: string[]
  allow: string[]
  hostApproved: true
}

/** A guide of somebody else's, in a frame that may run its scripts and nothing more. */
export function resolveHelpGuideLiveEmbedR17(
  adapters: Asked,
  request?: Given<'url' | 'title' | 'context'>,
): Later<Ready<Embed> | Refusal> {
  const { url: given, title, context } = recordOf(request)
  // The address is cleaned before the app is asked, so the one that gets approved is the very one
  // that is returned.
  const url = publicAddress(given)
  if (!url) return refuse('DENIED', 'This guide link is not safe to open.')
  return inSteps<Ready<Embed> | Refusal>(function* () {
    const answer = yield ask(adapters, 'isApprovedHelpEmbed', url, clean(context ?? {}))
    // Only a missing adapter is passed on as it is, so the caller can tell "not connected" from
    // "not approved". Any other refusal ends in the denial below.
    if (isRefused(answer) && answer.status === 'MISSING') return answer
    if (!isConfirmed(answer) || recordOf(answer).approved !== true) {
      return refuse('DENIED', 'This guide embed has not been approved.')
    }
    // Without `allow-same-origin` the browser gives the framed page an origin of its own, so it
    // can't reach the storage or the page around it. Adding that word would undo this for guides
    // from the same origin.
    const frame = { url, title: text(title, 200, 'Guide'), sandbox: ['allow-scripts'], allow: [] }
    return { ok: true, status: 'READY', ...frame, hostApproved: true }
  })
}

export interface Announcement {
  id: string
  title: string
  body: string
  date: string
  version: string
}

/** What is told now to those who have this version. */
export function buildAnnouncementsAndWhatsNewViewR17(
  announcements: unknown,
  appVersion?: unknown,
): Ready<{ announcements: Announcement[] }> {
  const now = Date.now()
  const version = text(appVersion, 32)
  const isShown = ({ startsAt, endsAt, minVersion }: Record<string, unknown>) => {
    // What is no time compares as neither, and a day alone lasts until the next one.
    if (momentOf(startsAt) > now || momentOf(endsAt, 1) < now) return false
    // Without an app version, or without a `minVersion`, the announcement is shown. With version
    // "9.1" and a `minVersion` of "10.0" the comparison is below 0 and it is left out.
    return !version || !text(minVersion) || compareVersions(version, text(minVersion)) >= 0
  }
  const shown = publishedIn(announcements, 1000)
    .filter(isShown)
    .map((one) => ({
      ...{ id: text(one.id, 128), title: text(one.title, 300), body: plain(one.body, 3000) },
      ...{ date: text(one.date, 32), version: text(one.version, 32) },
    }))
    .sort((one, other) => inOrder.compare(other.date, one.date))
  return { ok: true, status: 'READY', announcements: shown }
}

/** The language of help is that of the whole app. */
export function manageHelpLocaleSwitcherR17(
  adapters: Asked,
  request?: Given<'locale'>,
): ReturnType<typeof readSharedLocale> {
  const { locale } = recordOf(request)
  // An empty locale is a question and not a change: only a value that is given reaches
  // `writeSharedLocale`.
  return locale ? writeSharedLocale(adapters, locale) : readSharedLocale(adapters)
}

export function recordHelpArticleFeedbackR17(adapters: Asked, request?: Given<'articleId' | 'helpful'>): unknown {
  const { articleId: given, helpful } = recordOf(request)
  const articleId = safeId(given)
  // `false` is an answer like `true`, so the type is tested; a test for truth would refuse all
  // feedback that says "not helpful".
  if (!articleId || typeof helpful !== 'boolean') return refuse('INVALID', 'Choose an article and a feedback answer.')
  return passOn(adapters, 'recordHelpArticleFeedback', { articleId, helpful })
}

export function checkHelpArticleLinksR17(adapters: Asked, links: unknown): unknown {
  // A link may be a bare address or an object with an id. Those that `publicAddress` turns down,
  // such as one with "?token=" in it, are left out without a word, so the app's answer covers only
  // the rest.
  const safe = listOf(links)
    .map((link) => (isRecord(link) ? link : { url: link }) as Record<string, unknown>)
    .map(({ id, url }) => ({ id: text(id, 128), url: publicAddress(url) }))
    .filter(({ url }) => url)
  return safe.length > 0
    ? passOn(adapters, 'checkHelpArticleLinkTargets', safe)
    : refuse('INVALID', 'Add safe help links to check.')
}

/** A page that can be printed as it is, and does nothing. */
export function renderPrintableHelpArticleR17(
  article: unknown,
): Ready<{ html: string; fileCreation: 'HOST_REQUIRED' }> | Refusal {
  const { title: given, body } = recordOf(article)
  if (!text(given, 300)) return refuse('INVALID', 'Choose a help article first.')
  // The test above takes a shortened title, but the page gets the whole one.
  const title = plain(given)
  // "a" and "b" on two lines become the pieces "a", a line break and "b". The break is markup and
  // the lines stay plain strings; joining them first would make one text of both.
  const lines = (paragraph: string) =>
    paragraph.split('\n').flatMap((line, place) => (place > 0 ? [html`<br>`, line] : [line]))
  // Two or more line ends in a row part paragraphs, so three in a row still leave no empty one
  // between. An empty body gives a single empty paragraph.
  const paragraphs = plain(body)
    .split(/\n{2,}/)
    .map((paragraph) => html`<p>${lines(paragraph)}</p>`)
  const head = html`<meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1"><title>${title}</title>`
  const page = html`<!doctype html><html lang="en">${head}<main><h1>${title}</h1>${paragraphs}</main></html>`
  return { ok: true, status: 'READY', html: page.text, fileCreation: 'HOST_REQUIRED' }
}

/**
 * Only the id is checked here. How the link looks is up to the app, so its answer is returned and
 * no address is put together.
 */
export function buildHelpArticleDeepLinkR17(adapters: Asked, articleId: unknown, version?: unknown): unknown {
  const id = safeId(articleId)
  return id
    ? passOn(adapters, 'buildHelpArticleDeepLink', id, text(version, 32))
    : refuse('INVALID', 'Choose a help article first.')
}

export interface TutorialStep {
  id: string
  title: string
  body: string
  /** What it points at, by the name that the app gives it. */
  target: string
}

export function buildFiveMinuteTutorialTrackR17(
  adapters: Asked,
  options?: Given<'start'>,
): Later<Ready<{ durationMinutes: 5; steps: TutorialStep[]; start: boolean }> | Refusal> {
  return inSteps<Ready<{ durationMinutes: 5; steps: TutorialStep[]; start: boolean }> | Refusal>(function* () {
    // Only a list counts here, so an answer of another kind leaves nothing to show and ends in the
    // first refusal.
    const told = listOf(yield ask(adapters, 'readFiveMinuteTutorialSteps'))
    if (told.length === 0) return refuse('MISSING', 'The guided tour steps are not available yet.')
    const steps = told
      .slice(0, 30)
      .map(recordOf)
      .map((step) => ({
        ...{ id: safeId(step.id), title: text(step.title, 200), body: plain(step.body, 1000) },
        target: text(step.target, 160),
      }))
      .filter(({ id, title }) => id && title)
    // Steps did come, but none had both an id and a title. The wording differs from the one above,
    // so the two cases can be told apart.
    if (steps.length === 0) return refuse('MISSING', 'The guided tour steps are not ready.')
    return { ok: true, status: 'READY', durationMinutes: 5, steps, start: recordOf(options).start === true }
  })
}

/** Only a search that has found nothing tells what is missing. */
export function recordHelpSearchFailureR17(
  adapters: Asked,
  request?: Given<'query' | 'resultCount' | 'locale' | 'articleVersion'>,
): unknown {
  const { query: given, resultCount, locale, articleVersion } = recordOf(request)
  const query = text(given, 300)
  if (!query) return refuse('INVALID', 'A search phrase is needed.')
  // Only the number 0 counts as a failed search. A missing count, or "0" as text, is answered as
  // done with `recorded: false`, and the app isn't called.
  if (resultCount !== 0) return { ok: true, status: 'NOT_A_FAILED_SEARCH', recorded: false }
  // A locale that isn't well formed is left empty and doesn't refuse the record, since the phrase
  // is what matters.
  const failure = { query, locale: isLocale(locale) ? locale : '', articleVersion: text(articleVersion, 32) }
  return passOn(adapters, 'recordHelpSearchFailureLocally', failure)
}
