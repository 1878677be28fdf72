/*
 * Looks for pictures at two sources and turns what they found into one shape. Each source's `read`
 * maps its own field names to a picture, and `told` drops the unusable ones and writes the
 * numbered text. `toolImageSearch` hands the sources to `firstAnswer` in the order of the list and
 * always returns an `images` list, which may be empty.
 */
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { FoundPicture, ToolAnswer } from '#tools/look-ups'
import { firstAnswer, outside, type Source } from '#tools/outside/sources'
import { tavily } from '#tools/search/web'
import { whyNothing } from '#tools/search/web-tool'

const most = 8

const sources = (query: string): Source<ToolAnswer>[] => [
  {
    name: 'the image search',
    ask: outside('radode', '/', { body: { query, count: most } }),
    ms: 15_000,
    read: (answer) => {
      const { ok, items } = recordOf(answer)
      // Unless `ok` is exactly true the items are ignored, and the empty list makes `told` return
      // null.
      const found = ok === true ? listOf(items).map(recordOf) : []
      const pictures = found.map(({ relayImageUrl, url, src, alt, title, description }) => ({
        url: textOf(relayImageUrl || url || src),
        title: textOf(alt || title || description),
        description: textOf(alt || description || title),
      }))
      return told(pictures, ({ description }) => description || 'Picture')
    },
  },
  {
    ...tavily({ words: query, domains: [] }, { include_images: true, include_image_descriptions: true }),
    // Placed after the spread, so that this `read`, which takes the pictures, is the one that
    // counts.
    read: (answer) => {
      const found = listOf(recordOf(answer).images).map(recordOf)
      const pictures = found.map(({ url, title, description }) => ({
        url: textOf(url),
        title: textOf(title),
        description: textOf(description),
      }))
      return told(pictures, ({ description, title }) => description || title || 'Picture', true)
    },
  },
]

/** Finds real pictures: a text for the model, which names their addresses, and the pictures themselves. */
export async function toolImageSearch(
  query: string,
  signal?: AbortSignal,
): Promise<ToolAnswer & { images: FoundPicture[] }> {
  const { found, attempts, misses } = await firstAnswer(sources(query), signal)
  const none = { text: `No pictures found for "${query.slice(0, 120)}".` }
  // Later spreads win: `images` is empty until an answer brings its own. If nothing was found, the
  // reason from the misses goes before the plain "No pictures found".
  return { images: [], attempts, ...(found ?? whyNothing(misses) ?? none) }
}

/**
 * Null stands for "nothing usable here". Pictures without an address are dropped before the cut to
 * eight, so they take no place from the others.
 */
function told(given: FoundPicture[], about: (picture: FoundPicture) => string, namesPage = false): ToolAnswer | null {
  const images = given.filter(({ url }) => url).slice(0, most)
  if (images.length === 0) return null
  const entries = images.map((picture, at) => {
    const page = namesPage && picture.title ? `\nFrom: ${picture.title}` : ''
    return `${at + 1}. ${about(picture)}\nPicture: ${picture.url}${page}`
  })
  return { text: entries.join('\n\n'), images }
}
