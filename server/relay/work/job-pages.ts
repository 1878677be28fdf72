/*
 * Gathers up to three pages of text on what a job is about. Links in the words themselves come
 * first; only if none of them gives enough text, and searching is allowed, are the search services
 * in `searches` asked in turn. Both ways end in the same `read`, which fetches the pages and drops
 * the thin ones.
 */
import { actsWhenOpened } from '#rules/pages/acting-links'
import { extractUrls } from '#rules/pages/urls'
import { listOf, recordOf } from '#rules/record'
import { cut, oneLine, safely, textOf } from '#rules/text'
import { guardedFetch } from '../../outside/guarded'
import { openLooks } from '../../outside/look'
import type { Service } from '../../outside/services'
import type { Settings } from '../../settings'

/** A page that was read for a job. */
export interface ReadPage {
  title: string
  url: string
  text: string
}

const mostPages = 3
const longestPage = 6000
/**
 * A text has to be longer than this to count, both when a page is chosen over its excerpt and when
 * it is kept at all.
 */
const leastText = 200
const searchMs = 15_000

/** The pages that the words name, else, if they may be searched for, the best that the web has on them. It never throws. */
export async function readAbout(
  settings: Settings,
  words: string,
  maySearch: boolean,
  signal: AbortSignal,
): Promise<ReadPage[]> {
  const query = cut(oneLine(words), 200)
  const looks = openLooks(settings)
  const read = async (found: readonly ReadPage[]): Promise<ReadPage[]> => {
    // Two more than needed are read, all at once, to make up for pages that give too little. Their
    // order is kept, so the best ranked stay in front.
    const pages = found.slice(0, mostPages + 2).map(async ({ url, title, text: start }) => {
      const page = await looks.text({ url, whole: true })
      const text = (page.text ?? '').trim()
      // If the page gives 150 characters and the search gave 400, the excerpt is taken. A link
      // from the words has no excerpt, so a thin page is dropped there.
      return { url, title: title || page.title || url, text: cut(text.length > leastText ? text : start, longestPage) }
    })
    return (await Promise.all(pages)).filter(({ text }) => text.length > leastText).slice(0, mostPages)
  }
  // A mail may stand among them, with a link that confirms something.
  const named = extractUrls(words).filter((url) => !actsWhenOpened(url))
  const own = await read(named.map((url) => ({ url, title: '', text: '' })))
  if (own.length > 0 || !maySearch) return own
  for (const [name, search] of Object.entries(searches)) {
    const service = settings.outside[name as keyof typeof searches]
    // A service that isn't set up counts as one that found nothing, and the next has its turn.
    const found = service ? await search(service, query, signal) : []
    const pages = await read(found)
    // After an abort the next service isn't asked any more.
    if (pages.length > 0 || signal.aborted) return pages
  }
  return []
}

type Search = (service: Service, query: string, signal: AbortSignal) => Promise<ReadPage[]>

/** Whoever runs the server has named the first. */
const searches = {
  search: async (service, query, signal) => {
    const asked = new URLSearchParams({ q: query, format: 'json' })
    return pagesIn(await ask(service, `/search?${asked}`, { signal }), 'content')
  },
  tavily: async (service, query, signal) => {
    const body = { query, search_depth: 'basic', max_results: mostPages + 2 }
    return pagesIn(await ask(service, '/search', { signal, body }), 'content')
  },
} satisfies Record<string, Search>

async function ask(service: Service, path: string, { signal, body }: { signal: AbortSignal; body?: object }) {
  const { base, headers } = service
  // Slashes at the end of the base path are cut off first: `/api/` and `/search` give
  // `/api/search`, and a bare `/` gives `/search`.
  const answer = await guardedFetch(`${base.origin}${base.pathname.replace(/\/+$/, '')}${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { Accept: 'application/json', ...(body && { 'Content-Type': 'application/json' }), ...headers },
    ...(body && { body: JSON.stringify(body) }),
    milliseconds: searchMs,
    signal,
    trusted: base.origin,
  })
  return recordOf(safely(() => JSON.parse(answer.body.toString()) as unknown, null)).results
}

/**
 * The services name the text of a result themselves, hence `textName`. Results without an http or
 * https address are left out.
 */
function pagesIn(results: unknown, textName: string): ReadPage[] {
  return listOf(results)
    .map(recordOf)
    .filter(({ url }) => /^https?:/.test(textOf(url)))
    .map((result) => ({
      url: textOf(result.url),
      title: oneLine(textOf(result.title)),
      text: textOf(result[textName]).trim(),
    }))
}
