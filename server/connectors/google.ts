import { listOf, recordOf } from '#rules/record'
import type { Api, Path, Query } from './service'

/** Long lists come page by page, and whoever asks for a list means all of it. */
export async function allPages(api: Api, path: Path, query: Query, name: string, most = 2000) {
  const first = recordOf(await api.get(path, query))
  const found = [...listOf(first[name])]
  let { nextPageToken } = first
  while (nextPageToken && found.length < most) {
    const page = recordOf(await api.get(path, { ...query, pageToken: nextPageToken }))
    found.push(...listOf(page[name]))
    nextPageToken = page.nextPageToken
  }
  const { nextPageToken: _, ...rest } = first
  return { ...rest, [name]: found.slice(0, most) }
}
