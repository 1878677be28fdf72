import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { ToolAnswer } from '#tools/kinds'
import { wiki } from '#tools/live/data'
import { firstAnswer, hasService, outside, type Source } from '#tools/outside/sources'

type Film = Record<string, unknown>

export function movieTitleKey(title: unknown): string {
  return textOf(title)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
}

/** Another film of a similar name is never passed off as the one that was asked about. */
function isMeant(found: unknown, asked: string): boolean {
  const [one, other] = [movieTitleKey(found), movieTitleKey(asked)]
  return one !== '' && other !== '' && (one === other || one.startsWith(`${other} `) || other.startsWith(`${one} `))
}

export function formatMovieItems(items: readonly Film[]): string {
  return items
    .slice(0, 3)
    .map(({ title, releaseDate, cover, imdbRatingValue: rating, genre, countryName: country }, at) => {
      const name = textOf(title)
      const date = textOf(releaseDate)
      const poster = textOf(recordOf(cover).url)
      return [
        `${at + 1}. **${name || 'Untitled'}**${date && ` (${date.slice(0, 4)})`}`,
        poster && `![${name || 'poster'}](${poster})`,
        `- IMDB: ${textOf(rating) || 'n/a'}`,
        `- Genre: ${textOf(genre) || 'n/a'}`,
        `- Country: ${textOf(country) || 'n/a'}`,
        `- Released: ${date || 'n/a'}`,
      ]
        .filter(Boolean)
        .join('\n')
    })
    .join('\n\n')
}

/** What is known of a film, never where to get it. */
export async function movie(query: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const variants = [
    ...new Set([query, query.replace(/\s+/g, ''), query.replace(/[^a-z0-9\s]/gi, '')].map((one) => one.trim())),
  ]
  let near: Film[] = []
  const sources = variants.filter(Boolean).map(
    (keyword): Source<Film[]> => ({
      name: 'films',
      ask: outside('films', '/api/search', { query: { keyword } }),
      read: (said) => {
        const items = listOf(recordOf(recordOf(said).data).items).map(recordOf)
        if (near.length === 0) near = items
        return items.filter(({ title }) => isMeant(title, query))
      },
    }),
  )
  const { found } = await firstAnswer(sources, signal)
  if (found) return { text: formatMovieItems(found) }
  const article = await wiki(`${query} film`, signal)
  const none = `No match for "${query}" in the movie database (also tried: ${variants.join(', ')}).`
  // Without a database nobody has looked there.
  const first = hasService('films') ? `${none}\n\nFrom Wikipedia:\n` : ''
  if (article.text) return { ...article, text: first + article.text, status: 'success' }
  const others = near.slice(0, 3).flatMap(({ title }) => textOf(title) || [])
  const named =
    others.length > 0
      ? `\n\nDifferent movies with similar names (NOT the one you asked about): ${others.join(', ')}.`
      : ''
  return { text: none + named, status: 'empty' }
}
