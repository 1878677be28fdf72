/*
 * Sends a query to web search services and brings their differing answers into one list of
 * results. The `legs` table turns a query into sources, each pairing a request with a reader for
 * its reply. `search` tries them in the order that `inOrder` gives and settles for the first find,
 * while `searchAll` goes through them one by one and merges what they bring. Both wait for
 * `mayShare` before a request goes out, and a refusal comes back as `declined` with no results.
 */
import { late } from '#core/late'
import { state } from '#core/state'
import type { SearchResult } from '#models/routes/listing'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { within } from '#rules/whole-number'
import type { OutsideName } from '#rules/wire/outside'
import { askSource, firstAnswer, type Looked, outside, type Source } from '#tools/outside/sources'
import { cappedResults, type Query, readQuery, withHostFirst } from '#tools/search/results'
import { saying } from '#wishes/patterns'

export type { SearchResult } from '#models/routes/listing'

export interface SearchWishes {
  /** For the services that are quick, or for all of them. */
  type?: unknown
  /**
   * 'preferred' puts Firecrawl ahead of the usual services and 'off' leaves it out. Anything else
   * counts as 'fallback', which keeps it after Tavily.
   */
  livecrawl?: unknown
  contextMaxCharacters?: unknown
  /** Results of this site come first. */
  host?: string
}

/**
 * Signal and chat go along with the question for consent too, not just with the requests.
 */
export interface SearchOptions extends SearchWishes {
  signal?: AbortSignal
  /** The chat that asks. */
  chatId?: string
}

/** What a search has found, and why not more. */
export interface Searched extends Pick<Looked<SearchResult[]>, 'from' | 'misses'> {
  /**
   * Empty after a refusal as well as after a vain search, so `declined` has to be read to tell the
   * two apart.
   */
  results: SearchResult[]
  /** The words were not to leave the device. */
  declined: boolean
}

/**
 * Binds the query, so that a source needs no more than a signal when it is asked.
 */
type Leg = (query: string) => Source<SearchResult[]>

/** Each gets as many results as one request gives for the same price. */
const count = 8

/**
 * `satisfies` checks the entries but keeps their exact keys, from which `LegName` is derived. A
 * new entry is not asked until `inOrder` names it too.
 */
const legs = {
  search: (query) => ({
    name: 'SearXNG',
    ask: outside('search', '/search', { query: { q: query, format: 'json' } }),
    read: (answer) => {
      const { results, unresponsive_engines: silent } = recordOf(answer)
      // This request carries no count, so the cut to 8 is made here.
      const found = resultsIn(results, 'content').slice(0, count)
      // Engines that have shut it out have not looked: that is something else than nothing.
      if (found.length === 0 && listOf(silent).length > 0) throw new Error('No search engine has answered.')
      return found
    },
  }),
  // `ask` is null while `late` has no such function, and `searchAll` skips a source without one.
  // The plain value is wrapped in a Response so that it can take the same way as a fetched answer.
  deepseek: (query) => ({
    name: 'DeepSeek',
    ask: late.deepseekSearch ? async (signal) => Response.json(await late.deepseekSearch(query, { signal })) : null,
    ms: 20_000,
    read: (answer) => resultsIn(answer, 'snippet'),
  }),
  serper: (query) => ({
    name: 'Serper',
    ask: outside('serper', '/search', { body: { q: query, num: count } }),
    // The address lies under `link` here, hence the third argument.
    read: (answer) => resultsIn(recordOf(answer).organic, 'snippet', 'link'),
  }),
  exa: (query) => ({
    name: 'Exa',
    ask: outside('exa', '/search', {
      body: { query, numResults: count, contents: { text: { maxCharacters: 400 } } },
    }),
    read: (answer) => resultsIn(recordOf(answer).results, 'text'),
  }),
  // The spread brings name, request and time limit, so just the reader is added. Words that match
  // `aboutNews` switch the topic to news.
  tavily: (query) => ({
    ...tavily(readQuery(query), aboutNews.test(query) ? { topic: 'news' } : {}),
    read: (answer) => {
      const { results } = recordOf(answer)
      // The day goes in front of the snippet: 'Monday' and 'Rain' become '(Monday) Rain'. Without
      // a day the empty part is filtered out and 'Rain' stays without a leading space.
      const dated = listOf(results).map((result) => {
        const { published_date: date, content } = recordOf(result)
        return {
          ...recordOf(result),
          content: [date && `(${textOf(date)})`, textOf(content)].filter(Boolean).join(' '),
        }
      })
      return resultsIn(dated, 'content')
    },
  }),
  firecrawl: (query) => ({
    name: 'Firecrawl',
    ask: outside('firecrawl', '/v2/search', { body: { query, limit: count } }),
    ms: 15_000,
    // The list lies two levels down, and `recordOf` is applied at both before `web` is read.
    read: (answer) => resultsIn(recordOf(recordOf(answer).data).web, 'description'),
  }),
  duckduckgo: (query) => ({
    name: 'DuckDuckGo',
    ask: outside('duckduckgo', '/', { query: { q: query, format: 'json', no_html: 1, skip_disambig: 1 } }),
    ms: 10_000,
    // The reader gets the query as well, because it stands in as the title when the answer has no
    // heading.
    read: (answer) => instantAnswers(recordOf(answer), query),
  }),
  wikipedia: (query) => ({
    name: 'Wikipedia',
    ask: outside('wikipedia', '/w/api.php', {
      query: { action: 'query', list: 'search', srsearch: query, srlimit: 5, format: 'json' },
    }),
    ms: 10_000,
    read: (answer) => articles(recordOf(recordOf(answer).query).search),
  }),
} satisfies Record<string, Leg> & Partial<Record<OutsideName, Leg>>

type LegName = keyof typeof legs

/** Of these the newest come first, each with its day. */
const aboutNews = saying('aboutNews')

/** What Tavily is asked, for pages as well as for pictures. */
export function tavily({ words, domains }: Query, more: object = {}): Pick<Source<unknown>, 'name' | 'ask' | 'ms'> {
  // Later spreads win, so `more` can replace the fixed fields. Without named domains `false` is
  // spread, which adds nothing, and the field stays out of the body.
  const body = {
    ...{ query: words, search_depth: 'basic', max_results: count, include_answer: false, include_raw_content: false },
    ...(domains.length > 0 && { include_domains: domains }),
    ...more,
  }
  return { name: 'Tavily', ask: outside('tavily', '/search', { body }), ms: 15_000 }
}

/** Asks one service after another until one has found something. It never throws. */
export async function search(query: string, options: SearchOptions = {}): Promise<Searched> {
  if (!(await mayShare(query, options))) return { results: [], from: '', misses: [], declined: true }
  // From here on the wishes have one of the known values, whatever came in as `unknown`.
  const { type, livecrawl, contextMaxCharacters } = oc2SearchOpts130(options)
  const order = inOrder(type, livecrawl)
  const { found, from, misses } = await firstAnswer(
    order.map((name) => legs[name](query)),
    options.signal,
  )
  // The order by host is set before the cap, so the cap works on the list as it will be shown.
  const results = cappedResults(withHostFirst(found ?? [], options.host), contextMaxCharacters)
  return { results, from, misses, declined: false }
}

/** Asks every service, for questions that need more than one answer. */
export async function searchAll(query: string, options: SearchOptions = {}): Promise<Searched> {
  // Filled in place by the loop. `from` stays empty, since the results may come from several
  // services.
  const searched: Searched = { results: [], from: '', misses: [], declined: false }
  if (!(await mayShare(query, options))) return { ...searched, declined: true }
  const known = new Set<string>()
  // With these two values the order holds the complete usual list, Tavily and Firecrawl included.
  for (const name of inOrder('auto', 'fallback')) {
    const source = legs[name](query)
    // After an abort the remaining services are passed over, and what was gathered before is still
    // returned.
    if (!source.ask || options.signal?.aborted) continue
    const answer = await askSource(source, options.signal)
    if ('miss' in answer) searched.misses.push(answer.miss)
    for (const result of 'found' in answer ? answer.found : []) {
      // The first service to bring an address keeps its title and snippet; a later one with the
      // same address is dropped. The comparison is exact, so a differing slash makes a second
      // result.
      if (!known.has(result.url)) searched.results.push(result)
      known.add(result.url)
    }
  }
  return searched
}

/**
 * Gives the bare list, from which a refusal and a vain search look the same. The signal and host
 * given here take precedence over those in `options`.
 */
export async function searchWeb(
  query: string,
  signal?: AbortSignal,
  host?: string,
  options?: SearchOptions,
): Promise<SearchResult[]> {
  return (await search(query, { ...options, signal, host })).results
}

/** The encyclopedia alone. */
export async function wikiSearch(query: string, signal?: AbortSignal): Promise<SearchResult[]> {
  return (await firstAnswer([legs.wikipedia(query)], signal)).found ?? []
}

/**
 * For 'fast' with 'fallback' this gives search, serper, exa, duckduckgo, wikipedia. For 'auto'
 * with 'preferred' it gives search, firecrawl, serper, exa, tavily, duckduckgo, wikipedia. 'deep'
 * is ordered like 'auto'.
 */
function inOrder(type: string, livecrawl: string): LegName[] {
  const all: LegName[] = ['serper', 'exa', 'tavily', 'firecrawl', 'duckduckgo', 'wikipedia']
  // Firecrawl is taken out here so that 'preferred', which puts it in front, does not list it
  // twice.
  const others = all.filter((name) => name !== 'firecrawl')
  const quick = others.filter((name) => name !== 'tavily')
  const usual = type === 'fast' ? quick : livecrawl === 'fallback' ? all : others
  // Whoever has named a service, or chosen one, wants that one.
  return [
    ...(prefersDeepseek() ? (['deepseek'] as const) : []),
    'search',
    ...(livecrawl === 'preferred' ? (['firecrawl'] as const) : []),
    ...usual,
  ]
}

function prefersDeepseek(): boolean {
  return state.providersConfig20?.webSearch.provider === 'deepseek'
}

async function mayShare(query: string, { signal, chatId }: SearchOptions): Promise<boolean> {
  const services = `Serper, Exa, Tavily, Firecrawl, DuckDuckGo, Wikipedia${prefersDeepseek() ? ', DeepSeek' : ''}`
  const detail = `Vexora sends these words out to search services (${services}) to look this up: “${query}”`
  const title = 'Share your search with the web search services?'
  // Where nothing is in place to ask the user, the answer counts as no.
  return (await late.permAsk6?.('websearch', title, detail, undefined, { shared: query, signal, chatId })) ?? false
}

function resultsIn(list: unknown, snippet: string, address = 'url'): SearchResult[] {
  return listOf(list)
    .filter(isRecord)
    .flatMap((item) => {
      // An item whose address does not start with http or https is dropped, as an empty list adds
      // nothing in `flatMap`. One without a title is shown by its address.
      const url = textOf(item[address])
      return /^https?:\/\//i.test(url) ? { title: textOf(item.title) || url, url, snippet: textOf(item[snippet]) } : []
    })
}

function instantAnswers(answer: Record<string, unknown>, query: string): SearchResult[] {
  const [url, snippet] = [textOf(answer.AbstractURL), textOf(answer.AbstractText)]
  const first = url && snippet ? [{ title: textOf(answer.Heading) || query, url, snippet }] : []
  // At most one abstract and seven topics, which makes 8 and so fits `count`.
  return [...first, ...topicsIn(answer.RelatedTopics).slice(0, 7)].slice(0, count)
}

function topicsIn(list: unknown): SearchResult[] {
  return listOf(list).flatMap((entry) => {
    const { Topics: inner, FirstURL: url, Text: text } = recordOf(entry)
    // An entry may be a group with topics of its own; these are flattened into the same list,
    // however deep they lie.
    if (inner) return topicsIn(inner)
    return url && text ? { title: textOf(text).slice(0, 90), url: textOf(url), snippet: textOf(text) } : []
  })
}

function articles(list: unknown): SearchResult[] {
  return listOf(list).flatMap((entry) => {
    const title = textOf(recordOf(entry).title)
    const snippet = plain(textOf(recordOf(entry).snippet))
    // 'New York' becomes 'New_York' before encoding, so the underscore stays, and 'C++' becomes
    // 'C%2B%2B'.
    const name = encodeURIComponent(title.replaceAll(' ', '_'))
    return title ? { title, url: `https://en.wikipedia.org/wiki/${name}`, snippet } : []
  })
}

const signs: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', '#039': "'", nbsp: ' ' }

/**
 * Tags go first, so an escaped '&lt;b&gt;' survives as the visible text '<b>'. Entities are
 * replaced in a single pass: '&amp;lt;' ends as '&lt;' and is not decoded again. The pattern has
 * to list the same names as `signs`, or the lookup gives undefined.
 */
function plain(markup: string): string {
  return markup.replace(/<[^<>]*>/g, '').replace(/&(amp|lt|gt|quot|#039|nbsp);/g, (_, name) => signs[name]!)
}

export function oc2SearchOpts130(
  options: {
    type?: unknown
    livecrawl?: unknown
    contextMaxCharacters?: unknown
    context_max_characters?: unknown
  } = {},
): { type: 'auto' | 'fast' | 'deep'; livecrawl: 'fallback' | 'preferred' | 'off'; contextMaxCharacters: number } {
  // Both spellings are accepted, and the camel-case one wins unless it is null or undefined.
  const { type, livecrawl, contextMaxCharacters, context_max_characters: alsoMost } = options
  return {
    type: type === 'fast' || type === 'deep' ? type : 'auto',
    livecrawl: livecrawl === 'preferred' || livecrawl === 'off' ? livecrawl : 'fallback',
    contextMaxCharacters: within(contextMaxCharacters ?? alsoMost, 10_000, 1000, 100_000),
  }
}
