import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { Api, Path, Query, Raw } from './service'
import { answerIn } from './values'

export const graphBase = 'https://graph.microsoft.com/v1.0'

/** What takes a wish of its own, as Microsoft has many of them. */
export async function askGraph(api: Api, path: Path, wanted: Raw): Promise<Record<string, unknown>> {
  return recordOf(answerIn(await api.send(path, wanted)))
}

/** Long lists come page by page, each with the address of the next one, of which only the query is taken. */
export async function allValues(api: Api, path: Path, query: Query, most = 1000, headers?: Raw['headers']) {
  const found: unknown[] = []
  for (let next: Query | null = query; next && found.length < most; ) {
    const page = await askGraph(api, path, { query: next, ...(headers && { headers }) })
    found.push(...listOf(page.value))
    const address = textOf(page['@odata.nextLink'])
    next = URL.canParse(address) ? Object.fromEntries(new URL(address).searchParams) : null
  }
  return found.slice(0, most)
}

/** Within a text of Microsoft's queries. */
export const doubled = (value: unknown) => textOf(value).replaceAll("'", "''")
