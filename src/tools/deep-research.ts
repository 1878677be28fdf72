import type { Source } from '#chats/messages/message-fields'
import { passagesFor } from '#files/for-model'
import { termsOf } from '#files/passages'
import { untilStopped } from '#relay/deadline'
import { type ResearchAsk, researchAsk85, sourceTier85 } from '#rules/answers/research-reports'
import type { Step } from '#rules/asks/research-asks'
import { cut, oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'
import type { Miss } from '#tools/outside/sources'
import { researchTopic } from '#tools/research-topic'
import { fetchPageRich88, selectPagePassages20 } from '#tools/search/read-page'
import { type Searched, type SearchResult, search } from '#tools/search/web'

/** A page that was read, and the question of the plan that it was read for. */
export interface ReadPage extends SearchResult {
  text: string
  asks: string
}

/** What has been found on a topic. Its sources have all been read, and are numbered as the report cites them. */
export interface Deep {
  sources: Source[]
  /** What the sources say. */
  pack: string
  readCount: number
  /** Pages that were worth reading. */
  foundCount: number
  ask85: ResearchAsk
  /** Only official sources were wanted, and there was none. */
  officialShort85: boolean
  /** Questions of the plan for which nothing could be read. */
  gaps: string[]
  /** The words were not to leave the device. */
  declined: boolean
  misses: Miss[]
}

export interface Way {
  steps?: readonly Step[]
  signal?: AbortSignal
  chatId?: string
  /** For what all sources say together, in characters. */
  room?: number
  /** Pages that were read before the work was cut off. */
  before?: readonly Omit<ReadPage, 'text'>[]
  /** Hears of each question of the plan as it begins and ends, with the pages that were read for it. */
  onStep?(step: Step, pages?: readonly ReadPage[]): void
}

const mostPages = 6
const leastText = 200
const usualRoom = 24_000
/** For less, single paragraphs are picked. */
const leastPassages = 4000
/** Searches that find nothing are no reason to go on searching. */
const mostEmpty = 2
const pageMs = 20_000

/** Searches the web for each question of a plan, reads the best pages in full, and gives what they say. It never throws. */
export async function runDeepResearch(topic: string, way: Way = {}): Promise<Deep> {
  const { signal, chatId, before = [], onStep, room = usualRoom } = way
  const subject = researchTopic(topic) ?? topic
  const steps = way.steps?.length ? way.steps : [{ asks: subject, query: cut(subject, 120) }]
  const ask85 = researchAsk85(topic)
  const deep: Deep = {
    ...{ sources: [], pack: '', readCount: 0, foundCount: 0, ask85 },
    ...{ officialShort85: false, gaps: [], declined: false, misses: [] },
  }
  const known = new Set<string>()
  const pages: ReadPage[] = await readAll(before, known, signal)
  deep.foundCount = pages.length
  const covered = new Set<string>()
  // Of a few pages a small model learns more than of a line from each of many.
  const isSmall = room < usualRoom / 2
  let empty = 0
  for (const step of steps) {
    const earlier = pages.filter(({ asks }) => asks === step.asks)
    if (earlier.length > 0) {
      covered.add(step.asks)
      onStep?.(step, earlier)
      continue
    }
    if (signal?.aborted || deep.declined || empty >= mostEmpty) break
    onStep?.(step)
    const searched = await search(step.query, { signal, chatId })
    deep.declined = searched.declined
    deep.misses.push(...searched.misses)
    const { found, isShort } = choose(searched, step, ask85, known)
    deep.officialShort85 ||= isShort
    empty = found.length === 0 ? empty + 1 : 0
    const many = Math.max(isSmall ? 1 : 2, Math.ceil((isSmall ? mostPages / 2 : mostPages) / steps.length))
    const read = await readBest(found, many, step, known, signal)
    deep.foundCount += Math.min(found.length, many)
    // What was read for an earlier question may answer this one too.
    const again = pages.filter(({ url }) => searched.results.some((result) => result.url === url))
    pages.push(...read)
    if (read.length + again.length > 0) covered.add(step.asks)
    if (!signal?.aborted) onStep?.(step, [...again, ...read])
  }
  deep.gaps = steps.flatMap(({ asks }) => (covered.has(asks) ? [] : asks))
  return { ...deep, ...(await packOf(pages, subject, room)) }
}

/** The nearer to where facts come from, the earlier; what has no word of the question comes last. */
function choose({ results }: Searched, { asks, query }: Step, { officialOnly }: ResearchAsk, known: Set<string>) {
  const fresh = results.filter(({ url }, at) => {
    return !known.has(url) && results.findIndex((other) => other.url === url) === at
  })
  const ranked = [...fresh].sort((one, other) => sourceTier85(one.url) - sourceTier85(other.url))
  const official = ranked.filter(({ url }) => sourceTier85(url) === 1)
  const kept = officialOnly && official.length > 0 ? official : ranked
  const words = termsOf(`${query} ${asks}`, 1000).filter((word) => {
    return !little.has(word) && (word.length > 3 || /[^\p{Script=Latin}\d]/u.test(word))
  })
  const isAbout = ({ title, snippet }: SearchResult) => {
    const text = `${title} ${snippet}`.toLowerCase()
    return words.length === 0 || words.some((word) => text.includes(word))
  }
  const found = [...kept.filter(isAbout), ...kept.filter((result) => !isAbout(result))]
  return { found, isShort: officialOnly && official.length === 0 && results.length > 0 }
}

const little = new Set(
  `what when where which current latest official about this that with from have does will should news today
  welche welcher welches wann eine einen nicht oder sind wird werden cuál qué para como sobre`.split(/\s+/),
)

/** Where the first pages can't be read, the next ones are tried, once. */
async function readBest(
  found: readonly SearchResult[],
  many: number,
  { asks }: Step,
  known: Set<string>,
  signal?: AbortSignal,
): Promise<ReadPage[]> {
  const told = found.map((result) => ({ ...result, asks }))
  const pages = await readAll(told.slice(0, many), known, signal)
  const isEnough = pages.length * 2 >= Math.min(many, found.length)
  return isEnough || signal?.aborted ? pages : [...pages, ...(await readAll(told.slice(many, 2 * many), known, signal))]
}

async function readAll(
  results: readonly Omit<ReadPage, 'text'>[],
  known: Set<string>,
  signal?: AbortSignal,
): Promise<ReadPage[]> {
  for (const { url } of results) known.add(url)
  const reads = results.map(async (result): Promise<ReadPage | null> => {
    const reading = fetchPageRich88(result.url, { signal, timeoutMs: pageMs, allowBrowseDeep: false })
    // What the others say is kept when the user stops it.
    const { fullText = '', pageUrl, title = '' } = (await untilStopped(reading, signal).catch(() => null)) ?? {}
    const text = fullText.trim()
    if (text.length <= leastText) return null
    return { ...result, url: pageUrl ?? result.url, title: oneLine(result.title || title), text }
  })
  const read = (await Promise.all(reads)).filter((page) => page !== null)
  // Two addresses may lead to one page.
  return read.filter((page, at) => read.findIndex(({ text }) => text === page.text) === at)
}

async function packOf(pages: readonly ReadPage[], subject: string, room: number) {
  const each = Math.floor(room / Math.max(1, pages.length))
  const blocks = pages.map(async ({ title, url, text, asks }, at) => {
    const question = `${asks} ${subject}`
    const isShort = each < leastPassages
    const said = isShort ? selectPagePassages20(text, question, each) : await passagesFor(text, question, each)
    return `\n[SOURCE ${at + 1}] ${url}\n${untrusted(`${title}\n\n${said}`, 'page')}\n`
  })
  const sources = pages.map(({ title, url, snippet, text }, at): Source => {
    const words = oneLine((snippet || text.slice(0, 1000)).replace(/[#>*`-]+/g, ' '))
    return { n: at + 1, title, url, snippet: cut(words, 170) }
  })
  return { sources, pack: (await Promise.all(blocks)).join(''), readCount: pages.length }
}
