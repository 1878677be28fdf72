/*
 * Lets a model search the web, read a page, ask one kind of live source or use Firecrawl. Each
 * call first asks the run whether the web may be used and whether the words or the address may go
 * out, and a refusal comes back as text that the model can act on. Searches go through one helper
 * that runs a single look-up, while pages and Firecrawl have their own ways. Source numbers go on
 * from those the turn already has, so that the model's references stay unique. What comes from
 * outside is wrapped as untrusted before the model gets it.
 */
import { block } from '#chats/chat-tools'
import { formatDateTimeAnswer20 } from '#models/date-and-rules'
import { hostOf } from '#render/links'
import { pageStateLabel } from '#rules/pages/page-state'
import { listOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'
import { lookUpsFor } from '#tools/look-up-requests'
import type { ToolInputs, ToolStatus } from '#tools/look-ups'
import type { NativeTool, ToolCallRun, ToolOutcome } from '#tools/native'
import { hasService } from '#tools/outside/sources'
import { runTools, type ToolsRun } from '#tools/run'
import { VERTICALS106, type VerticalSources, verticalSearch106 } from '#tools/search/live-by-kind'
import { cardOf, fetchPageRich88, gateRefused88, selectPagePassages20 } from '#tools/search/read-page'

const text = (description: string) => ({ type: 'string', description })

/**
 * Holds for the passages of a fetched page and for what Firecrawl brings, so neither can fill the
 * model's context.
 */
const longestPage = 6000

/** Looking something up by the rows of `tools/look-ups.ts`, and reading pages. */
export const lookUpTools: Readonly<Record<string, NativeTool>> = {
  search_web: {
    description:
      'Search the web for current facts — news, prices, versions, events — and get real results with titles, URLs and snippets. Use whenever the answer depends on anything recent or uncertain. Also use it when the user wants to play or find a song, find a place or restaurant, or find and compare a product: those answers depend on real results, not on what you already know — search for the song, place or product by name. Finding it is the job; playing audio and booking are not available here. When the user named a store, pass its host as prefer_host so that store’s own pages come first.',
    parameters: {
      query: text('The search query'),
      prefer_host: text('The host of a store the user named, such as shop.example: its results come first'),
      type: text('"fast" (quick providers only) or "deep" (the full cascade); leave out for automatic'),
      livecrawl: text(
        '"preferred" (live-crawl pages first), "off" (skip live crawling) or "fallback" (the default: crawl only when search results are thin)',
      ),
      contextMaxCharacters: {
        type: 'number',
        description: 'Maximum characters of search context to return (default 10000)',
      },
    },
    required: ['query'],
    label: 'Searching the web…',
    run: searchWeb,
  },
  fetch_url: {
    description: 'Fetch a web page by URL and read its real text content.',
    parameters: { url: text('The page URL') },
    required: ['url'],
    label: 'Reading the page…',
    run: fetchUrl,
  },
  search_vertical: {
    description:
      'Search one vertical — news, sports, weather, finance or datetime — and get real results. Use it when the user asks for news, live scores or schedules, the weather, a stock or currency price, or the date and time. For finance pass the ticker symbol (AAPL, MSFT) or a currency pair as EUR/USD; if the user gave a company name, search the web for its ticker first, then call this with the symbol. The finance answer states the quote time and comes from Yahoo Finance; datetime is answered from this device’s clock.',
    parameters: {
      vertical: text(VERTICALS106.map((name) => `"${name}"`).join(' or ')),
      query: text(
        'The search query — a topic for news/weather, a team or league for sports, a ticker symbol or currency pair for finance',
      ),
    },
    required: ['vertical', 'query'],
    label: 'Looking it up…',
    run: searchVertical,
  },
  firecrawl: {
    description:
      'Use Firecrawl directly — scrape a page to clean markdown, crawl a site (returns the pages found, or that the crawl started), extract structured data from pages, or check how many Firecrawl credits are left. Use it when the browser task needs a page read, a site crawled, or data pulled out of pages. A crawl that has not finished says so plainly.',
    parameters: {
      action: text('"scrape", "crawl", "extract" or "credits"'),
      url: text('The page or site URL for scrape, crawl or extract'),
      urls: { type: 'array', items: { type: 'string' }, description: 'The page URLs for extract' },
      prompt: text('What to pull out, for extract'),
    },
    required: ['action'],
    label: 'Reading pages…',
    isThere: () => hasService('firecrawl'),
    run: crawl,
  },
}

/**
 * Takes off the heading at the very start, up to its first closing bracket, with the space after
 * it. The callers put the body into a block with a header of their own. Text without that heading
 * stays as it is.
 */
const bodyOf = (section: string) => section.replace(/^\[TOOL RESULTS[^\]]*\]\s*/, '')

/**
 * Runs one look-up and adds its status and bare body to the whole run. Callers need both: the body
 * goes to the model, and the text with its headers is kept as results.
 */
async function look(
  type: string,
  inputs: ToolInputs,
  { controller, chatId, sourceCount }: ToolCallRun,
): Promise<ToolsRun & { found: boolean; status: ToolStatus; body: string }> {
  const run = await runTools([{ type, ...inputs }], { signal: controller.signal, chatId, after: sourceCount })
  // A run that brings no section at all counts as "unavailable" with an empty body, so the callers
  // need no case for it.
  const [{ status, content } = { status: 'unavailable' as const, content: '' }] = run.sections
  return { ...run, found: status === 'success', status, body: bodyOf(content) }
}

/** How a search that has found nothing has ended. */
const misses = {
  success: 'no results',
  empty: 'no results',
  unavailable: 'nobody answered',
  blocked: 'not allowed',
} satisfies Record<ToolStatus, string>

/** Where the search itself had nothing to say. */
const searchMissed = {
  success: 'No web results found.',
  empty: 'No web results found.',
  unavailable: 'The search did not answer.',
  blocked: 'Not run: the request held a secret.',
} satisfies Record<ToolStatus, string>

async function searchWeb(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  const query = textOf(given.query).trim()
  const header = `search "${query}"`
  if (run.noWeb) return { step: '', output: block('search', run.noWeb) }
  // Asked before the look-up starts, as the words would otherwise already have left the device.
  if (!run.maySearch(query)) {
    const output =
      'Not run: these words hold something of the user that is not to go to a search service. Search for the thing itself, in a few words.'
    return { step: '✕ Did not search the web', output: block(header, output) }
  }
  const { prefer_host: host, type, livecrawl, contextMaxCharacters } = given
  const search = { host: textOf(host) || undefined, type, livecrawl, contextMaxCharacters }
  const { found, status, body, text: results, sources } = await look('web_search', { q: query, search }, run)
  // A used-up allowance can be told only from the text of the body, so it is looked for there
  // before the status speaks. This counts only where nothing was found.
  const missed = body.includes('free allowance') ? 'its free allowance is used up for now' : misses[status]
  const outcome = found ? `${sources.length} ${sources.length === 1 ? 'result' : 'results'}` : missed
  // An empty result is still a search that worked, so it gets the tick. "unavailable" and
  // "blocked" get the cross.
  const done = found || status === 'empty' ? '✓ Searched the web' : '✕ Could not search the web'
  // Only found text is wrapped as web content. Otherwise the body goes out as it is, or a fixed
  // sentence by status if it is empty, so the model never gets a blank block. Sources and results
  // are added only where something was found.
  return {
    step: `${done}: ${cut(query, 60)} — ${outcome}`,
    output: block(header, found ? untrusted(body, 'web') : body || searchMissed[status]),
    row: { input: cut(query, 60), outcome },
    // "Phone number?" goes on from it.
    ...(found && { results, sources, shows: { lookedUp: { type: 'web_search', q: query } } }),
  }
}

async function fetchUrl(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  const [url = ''] = textOf(given.url).trim().split(/\s/)
  // Where no host can be read from it, the text itself stands in the step, so the user still sees
  // what was meant.
  const host = hostOf(url) || url
  const header = `fetch ${url}`
  if (run.noWeb) return { step: '', output: block(header, run.noWeb) }
  // What has been read may want to be told about the user, in an address of its own.
  if (!run.mayRead(url)) {
    const output =
      'Not run: from here on, only pages that the user has named or that were found are opened. Show the user the whole address: as soon as they send it, it is read.'
    return { step: `✕ Did not open ${host}`, output: block(header, output), shows: run.offerToRead(url) }
  }
  const read = await fetchPageRich88(url, { signal: run.controller.signal })
  const { text: page, fullText, state, title, pageUrl = url } = read
  const row = { input: host, outcome: page ? 'fetched' : 'could not fetch' }
  // Without text there is no source and no number is used up. The state of the page is put into
  // words for both the user and the model.
  if (!page) {
    const why = `it ${pageStateLabel(state)}`
    return {
      step: `✕ Could not fetch ${host}: ${why}`,
      output: block(header, `The page could not be fetched: ${why}.`),
      row,
    }
  }
  // With four sources known, this page becomes number 5, both in the output and in the source, so
  // a reference in the reply leads to the right page.
  const n = run.sourceCount + 1
  // The passages are chosen by the user's question from the full text where there is one, else
  // from the shorter page text.
  const passages = selectPagePassages20(fullText ?? page, run.question, longestPage)
  return {
    step: `✓ Fetched ${host}`,
    output: block(header, `${n}. ${pageUrl}\n${untrusted(passages, 'page')}`),
    row,
    sources: [{ n, url: pageUrl, title: title || host }],
    // The next question may be about it as well.
    shows: { ...(n === 1 && { pagesRead: 1 }), ...(read.via === 'browser' && { browse91: cardOf(read) }) },
  }
}

/**
 * Hands a set of functions to the vertical search, which calls what it needs. They return plain
 * text, so whatever they find is also gathered on the side in `found`, from which sources, results
 * and facts are taken afterwards.
 */
async function searchVertical(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  const vertical = textOf(given.vertical)
  const query = textOf(given.query)
  if (run.noWeb) return { step: '', output: block('search_vertical', run.noWeb) }
  if (!run.maySearch(query)) return { step: '', output: block('search_vertical', 'Not run: name the thing alone.') }
  const found: ToolsRun[] = []
  // Numbers go on across several look-ups: with 2 sources known and 3 found by the first, the next
  // one starts after 5. The count is taken when a look-up begins, so this holds only if they run
  // one after another.
  const by = async (type: string, inputs: ToolInputs) => {
    const looked = await look(type, inputs, {
      ...run,
      sourceCount: run.sourceCount + found.flatMap(({ sources }) => sources).length,
    })
    // Misses are not kept, so `found` stays empty where nothing came from the web. The wrapping
    // and the sources below depend on that.
    if (looked.found) found.push(looked)
    return looked
  }
  const sources: VerticalSources = {
    news: async (topic) => (await by('news', { cat: topic })).body,
    sports: async () => (await by('sports', { q: `${query} results` })).body,
    weather: async (asked) => {
      // "Graz tomorrow" and "weather in Graz" name more than the town.
      const read = [asked, `weather in ${asked}`].flatMap((words) => lookUpsFor(words))
      // The first reading that names a city wins, and its type and other fields are passed on with
      // it. If neither names one, the words are taken as the city as they stand.
      const { type, ...inputs } = read.find((ask) => ask.city) ?? { type: 'weather', city: asked }
      return (await by(type, inputs)).body
    },
    finance: async (asked) => {
      // "eur/usd" is a pair and is asked as an exchange rate for "EUR/USD". "AAPL", or "EURUSD"
      // without the slash, is looked up as a share.
      const isPair = /^[a-z]{3}\/[a-z]{3}$/i.test(asked.trim())
      const quote = await by(isPair ? 'exchange' : 'share', { q: isPair ? asked.trim().toUpperCase() : asked })
      return { ok: quote.found, text: quote.body }
    },
    datetime: formatDateTimeAnswer20,
  }
  const answer = await verticalSearch106(vertical, query, sources)
  const input = cut(`${answer.vertical} ${query}`.trim(), 60)
  // The date and time come from the device and add nothing to `found`, so that answer is neither
  // wrapped as web content nor given sources.
  return {
    step: `${answer.ok ? '✓' : '✕'} Looked up ${input}`,
    output: block(`search_vertical ${answer.vertical}`, found.length > 0 ? untrusted(answer.text, 'web') : answer.text),
    row: { input, outcome: answer.ok ? 'answered' : 'no answer' },
    ...(found.length > 0 && {
      results: found.map(({ text: results }) => results).join('\n\n'),
      sources: found.flatMap((one) => one.sources),
      facts: found.flatMap(({ sections }) => sections.flatMap(({ fact }) => fact ?? [])),
    }),
  }
}

async function crawl(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  const action = textOf(given.action).toLowerCase()
  const url = textOf(given.url)
  // The single address comes first, so it is the one that scrape and crawl use. Empty entries are
  // dropped, which lets the length tell whether there is any page.
  const urls = [url, ...listOf(given.urls).map(textOf)].filter(Boolean)
  const { signal } = run.controller
  // One refused address stops the whole call. An empty list passes, which "credits" needs, as it
  // takes no page.
  const isOpen = urls.every((address) => !gateRefused88(address) && run.mayRead(address))
  // The prompt leaves the device as well, so it is held to the same rule as the words of a search.
  const refused = !isOpen || !run.maySearch(textOf(given.prompt))
  // Text that came from outside is cut and wrapped as a page. With `ok` false the body is one of
  // the sentences below and goes out as it is.
  const told = (ok: boolean, body: string): ToolOutcome => ({
    step: `${ok ? '✓' : '✕'} Firecrawl: ${action}`,
    output: block(`firecrawl ${action}`, ok ? untrusted(cut(body, longestPage), 'page') : body),
    row: { input: cut(urls[0] ?? action, 60), outcome: ok ? 'ran' : 'no result' },
  })
  if (run.noWeb) return { step: '', output: block('firecrawl', run.noWeb) }
  if (refused) return told(false, 'Not run: that address did not pass the safety check.')
  // Loaded only once the call has passed the checks, so a refused one doesn't fetch the module.
  const crawling = await import('#tools/search/crawl')
  if (action === 'credits') {
    const line = crawling.creditLine107(await crawling.firecrawlCredit107(signal))
    return told(line !== '', line || 'Firecrawl did not answer just now.')
  }
  // Stands after "credits" and before the others: from here on there is at least one address, on
  // which `urls[0]!` relies.
  if (urls.length === 0) return told(false, 'Firecrawl needs an action (scrape, crawl, extract or credits) and a page.')
  if (action === 'scrape') {
    const page = await crawling.firecrawlScrape107(urls[0]!, signal)
    return 'markdown' in page ? told(true, page.markdown) : told(false, 'That page could not be read.')
  }
  if (action === 'crawl') {
    const { ok, reason, ...site } = await crawling.firecrawlCrawl107(urls[0]!, signal)
    // Asked before `ok`, so a crawl that is still going is reported neither as finished nor as
    // failed.
    if (reason === 'started') return told(false, 'The crawl has started and is not finished yet.')
    return ok ? told(true, `Pages found: ${'pages' in site ? site.pages : 0}.`) : told(false, 'The crawl did not work.')
  }
  if (action !== 'extract') return told(false, 'Firecrawl knows the actions scrape, crawl, extract and credits.')
  // The only action that takes all addresses. Without data it counts as a failure, even where the
  // service said that it went well.
  const { ok, data } = await crawling.firecrawlExtract107(urls, textOf(given.prompt), signal)
  return ok && data ? told(true, textOf(data)) : told(false, 'Nothing could be extracted.')
}
