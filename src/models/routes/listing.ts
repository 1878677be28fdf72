/*
 * Fetches model lists, web search results and pages through the relay, and turns loosely typed
 * JSON into checked shapes. The three share answerOf, which makes any failed request null, so
 * callers get an empty list, a fallback or null in place of an error. Model lists are kept in the
 * services' cache with the time they came. An old list is still answered while a refresh runs
 * behind it.
 */
import { jsonRequest } from '#models/adapter-services'
import type { RouteServices } from '#models/routes/services'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'
import type { PageToFetch, SearchToHandOn } from '#rules/wire/model-routes'
import { type CatalogueEntry, DS_BUILTIN_CATALOG } from '#rules/wire/provider-catalogue'
import type { ProviderRoute } from '#rules/wire/provider-routes'

export const DS_LIST_MAX_AGE_MS = 600_000
export const DS_LIST_TIMEOUT_MS = 5000
const toolMs = 20_000
const official = 'deepseek-official'

export interface RouteToList {
  name?: string
  /** Without it, the models are those of DeepSeek. */
  api?: ProviderRoute['api']
  baseURL?: string
  models?: CatalogueEntry[]
}

/** The models that a route offers. A list that is a little old does, while a new one is on its way. */
export async function listModels(services: RouteServices, route: RouteToList = {}): Promise<CatalogueEntry[]> {
  // The comparison is with false itself: when it isn't known whether there is a key, the request
  // is made.
  if (services.keyConfigured(route.name || official) === false) return []
  const known = services.modelCache.get(cacheKey(route))
  if (known) {
    // Not awaited, so the caller gets the old list at once. A failed refresh leaves the time as it
    // was, and the next call tries again.
    if (Date.now() - known.at >= DS_LIST_MAX_AGE_MS) void refreshListModels(services, route)
    // A copy, so that a caller who sorts or cuts the list doesn't change the cached one. The
    // entries themselves are shared.
    return [...known.entries]
  }
  // Falls back step by step. An empty models array ends the search, since ?? passes over null and
  // undefined alone.
  return [...((await refreshListModels(services, route)) ?? route.models ?? DS_BUILTIN_CATALOG)]
}

const cacheKey = ({ baseURL = '', name = '' }: RouteToList): string => `${baseURL}|${name}`

/** Null when nothing came; what was known then stays. */
export async function refreshListModels(services: RouteServices, route: RouteToList): Promise<CatalogueEntry[] | null> {
  const request = { headers: services.relayHeaders65(), signal: services.genSignal(DS_LIST_TIMEOUT_MS) }
  const { models } = recordOf(await answerOf(services.deepseekFetch76(`/${speaker(route)}/models`, request)))
  const entries = listOf(models).flatMap(readEntry)
  // An empty list is treated like a failure; cached, it would hide the fallbacks in listModels.
  if (entries.length === 0) return null
  services.modelCache.set(cacheKey(route), { entries, at: Date.now() })
  return entries
}

/** Several routes may lead to one provider. */
function speaker({ api = 'deepseek' }: RouteToList): string {
  return api === 'openai-compatible' ? 'openai' : api
}

/**
 * Gives one entry or none, so that flatMap drops rows without a usable id. Other missing fields
 * get a default and don't cost the row.
 */
function readEntry(row: unknown): CatalogueEntry[] {
  const { id, name, ctx, maxTokens, modalities } = recordOf(row)
  if (typeof id !== 'string' || !id) return []
  const reads = listOf(modalities).filter((one) => typeof one === 'string')
  return [
    {
      id,
      name: textOf(name) || id,
      ctx: typeof ctx === 'number' ? ctx : 1_048_576,
      maxTokens: typeof maxTokens === 'number' ? maxTokens : 256_000,
      modalities: reads.length > 0 ? reads : ['text'],
    },
  ]
}

/** The JSON of a good answer. Nobody waits for these in earnest: each caller has another way. */
async function answerOf(asked: Promise<Response>): Promise<unknown> {
  try {
    // Awaited within the try, so a rejected request, an abort and a body that isn't JSON all end
    // as null.
    const response = await asked
    return response.ok ? await response.json() : null
  } catch {
    return null
  }
}

export interface SearchOptions {
  maxResults?: number
  originalQuestion?: string
  signal?: AbortSignal
}

export interface SearchResult {
  title: string
  url: string
  snippet: string
}

const usualCount = 10
const mostResults = 50
const longestQuestion = 128

/** One web search. Without a result the caller asks the next service. */
export async function deepseekSearch(
  services: RouteServices,
  query: string,
  { maxResults, originalQuestion, signal }: SearchOptions = {},
): Promise<SearchResult[]> {
  const wanted = textOf(query).trim()
  if (!wanted || services.keyConfigured(official) === false) return []
  // NaN and 0 both become 0 here and are raised to 1 in the next line; 7.9 becomes 7, and 80 is
  // lowered to 50.
  const most = typeof maxResults === 'number' ? Math.trunc(maxResults) || 0 : usualCount
  const count = Math.min(mostResults, Math.max(1, most))
  const body: SearchToHandOn = {
    query: wanted,
    count,
    need_content: false,
    ori_question: cut(oneLine(originalQuestion || wanted), longestQuestion),
    purpose: 'search',
  }
  const { results } = recordOf(await callTool('/deepseek/tools/search', body, signal, services))
  const found = listOf(results).filter(isRecord)
  // Results without an address are removed before the cut to count, so they take no place from
  // good ones.
  return found
    .map(({ title, url, snippet, summary }) => ({
      title: textOf(title || url),
      url: textOf(url),
      snippet: textOf(snippet || summary),
    }))
    .filter(({ url }) => url)
    .slice(0, count)
}

export interface FetchedPage {
  /** As Markdown. */
  text: string
  /**
   * Fixed, as a page is returned just when the relay's answer was good and held text.
   */
  status: 200
  url: string
}

/** Reads one page. Null: the caller reads it in another way. */
export async function deepseekFetch(
  services: RouteServices,
  address: string,
  { signal }: { signal?: AbortSignal } = {},
): Promise<FetchedPage | null> {
  const url = textOf(address).trim()
  if (!url || services.keyConfigured(official) === false) return null
  const body: PageToFetch = { url, purpose: 'fetch' }
  const page = recordOf(await callTool('/deepseek/tools/fetch', body, signal, services))
  const text = textOf(page.text)
  // Trimming serves the test alone; the text goes out as it came. Without an address in the
  // answer, the one asked for is given.
  return text.trim() ? { text, status: 200, url: textOf(page.url) || url } : null
}

function callTool(path: string, body: object, signal: AbortSignal | undefined, services: RouteServices) {
  // A caller's own signal replaces the limit of 20 seconds, so such a caller has to bring its own
  // time limit.
  const request = jsonRequest(body, services, signal ?? services.genSignal(toolMs))
  return answerOf(services.deepseekFetch76(path, request))
}
