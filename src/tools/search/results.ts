import type { SearchResult } from '#models/routes/listing'
import { cut } from '#rules/text'

/** A query without the sites that it names, and these. */
export interface Query {
  words: string
  domains: string[]
}

const mostDomains = 5

/** "(site:a.org OR site:b.org) lakes" looks for lakes on these two. */
export function splitSiteDomains95(query: string): { query: string; domains: string[] } {
  const domains: string[] = []
  const rest = query.replace(/(?<!\S)\(?site:([\w.-]+)\)?/gi, (_, domain: string) => {
    domains.push(domain.toLowerCase())
    return ' '
  })
  const words: string[] = []
  for (const token of rest.split(/\s+/)) {
    const word = token.replace(/^\(+/, '').replace(/\)+$/, '')
    // A connector joins two words, or nothing.
    if (word && !(isConnector(word) && (words.length === 0 || isConnector(words.at(-1)!)))) words.push(word)
  }
  if (words.length > 0 && isConnector(words.at(-1)!)) words.pop()
  return { query: words.join(' '), domains: domains.slice(0, mostDomains) }
}

const isConnector = (word: string) => /^(?:or|and)$/i.test(word)

export function readQuery(given: string): Query {
  const { query, domains } = splitSiteDomains95(given)
  return { words: query || given, domains }
}

/** Results of one site and of its parts come first; otherwise the order stays. */
export function withHostFirst(results: SearchResult[], host = ''): SearchResult[] {
  const wanted = bare(host)
  if (!wanted) return results
  const isThere = ({ url }: SearchResult) => {
    const found = URL.canParse(url) ? bare(new URL(url).hostname) : ''
    return found === wanted || found.endsWith(`.${wanted}`)
  }
  return [...results.filter(isThere), ...results.filter((result) => !isThere(result))]
}

const bare = (host: string) => host.toLowerCase().replace(/^www\./, '')

/** As many results as their texts leave room for. */
export function cappedResults(results: readonly SearchResult[], most: number): SearchResult[] {
  const capped: SearchResult[] = []
  let left = most > 0 ? most : 10_000
  for (const result of results) {
    if (left <= 0) break
    const snippet = cut(result.snippet, left)
    left -= snippet.length
    capped.push({ ...result, snippet })
  }
  return capped
}
