import { listOf, recordOf } from '#rules/record'
import type { Api, Path, Query } from './service'

/** Long lists come page by page, and whoever asks for a list means all of it. */
export async function allPages(
  api: Api,
  path: Path,
  query: Query,
  name: string,
  most = 2000,
): Promise<Record<string, unknown>> {
  const first = recordOf(await api.get(path, query))
  const found = [...listOf(first[name])]
  let { nextPageToken } = first
  while (nextPageToken && found.length < most) {
    const page = recordOf(await api.get(path, { ...query, pageToken: nextPageToken }))
    found.push(...listOf(page[name]))
    nextPageToken = page.nextPageToken
  }
  const { nextPageToken: _, ...rest } = first
  // A cut list that doesn't say so becomes a wrong number.
  const isCut = Boolean(nextPageToken) || found.length > most
  return { ...rest, [name]: found.slice(0, most), ...(isCut && { incomplete_results: true }) }
}
