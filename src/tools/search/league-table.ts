import type { SearchResult } from '#models/routes/listing'
import { deadline } from '#relay/deadline'
import {
  extractEplTableHtml88,
  extractEplTableText88,
  formatEplRows88,
  type Standing,
} from '#rules/answers/league-tables'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { apiPost } from '#tools/outside/site'
import { fetchPageRich88, gateRefused88 } from '#tools/search/read-page'

const mostPages = 12
const atOnce = 3
const longest = 12_000

/** A league table out of the pages that were found, when one of them has it whole and all its sums are right. */
export async function findTable(results: readonly SearchResult[], stop?: AbortSignal): Promise<string> {
  // The results themselves are worth more than a table that comes too late.
  const limit = deadline(longest, stop)
  const table = await lookThrough(results, limit.signal)
  limit.met()
  return table
}

async function lookThrough(results: readonly SearchResult[], signal: AbortSignal): Promise<string> {
  const pages = results.slice(0, mostPages)
  for (let at = 0; at < pages.length && !signal.aborted; at += atOnce) {
    const batch = pages.slice(at, at + atOnce)
    const tables = await Promise.all(batch.map(({ url }) => readTable(url, signal)))
    const first = tables.findIndex((rows) => rows.length > 0)
    if (first >= 0) {
      return `[PAGE — ${batch[first]!.url}]\n[VALIDATED TABLE — ${tables[first]!.length} ROWS]\n${formatEplRows88(tables[first]!)}`
    }
  }
  return ''
}

async function readTable(url: string, signal: AbortSignal): Promise<Standing[]> {
  if (gateRefused88(url)) return []
  const asked = { url, whole: true, direct: true, markup: true }
  const html = textOf(recordOf(await apiPost('api/fetch_text', asked, 12_000, signal)).text)
  const { rows } = extractEplTableHtml88(html)
  if (rows.length > 0) return rows
  // A service that reads pages gives their tables as Markdown.
  const { via, text } = await fetchPageRich88(url, { signal })
  return via === 'reader' ? extractEplTableText88(text).rows : []
}
