/*
 * Answers a question about a film or series with a short text. The film database is asked under
 * several spellings and two further collections stand behind it; what they return is kept only if
 * its title fits the question. If none fits, a Wikipedia article is tried, and after that the
 * answer says that nothing was found and names similar titles from the database. Each service's
 * reply is first brought into one shape, so that the same check and the same layout serve for it.
 */
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { wiki } from '#tools/live/news-articles-lyrics'
import type { ToolAnswer } from '#tools/look-ups'
import { firstAnswer, hasService, outside, type Source } from '#tools/outside/sources'

type Film = Record<string, unknown>

/**
 * Makes titles comparable whatever their case and punctuation: “Spider-Man: No Way Home” becomes
 * “spider man no way home”.
 */
export function movieTitleKey(title: unknown): string {
  return textOf(title)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
}

/** Another film of a similar name is never passed off as the one that was asked about. */
function isMeant(found: unknown, asked: string): boolean {
  const [one, other] = [movieTitleKey(found), movieTitleKey(asked)]
  // One title may continue the other, but only after a whole word: “Lake” fits “Lake Two” and not
  // “Lakehouse”. Titles without a Latin letter or digit have empty keys, and without the first two
  // checks any two of them would count as the same film.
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

/** Two more that know films and series, each in words of its own. */
const collections: readonly [path: string, entry: (one: Film) => Told][] = [
  [
    '/movies/yts/search',
    (film) => ({
      ...{
        title: film.title ?? film.name,
        year: film.year,
        by: 'IMDB',
        rating: film.rating ?? film.imdb_rating,
        genres: film.genres,
      },
      poster: film.image ?? film.poster ?? film.medium_cover_image,
      plot: film.summary ?? film.description,
    }),
  ],
  [
    '/movies/tvmaze/search',
    (found) => {
      const { name, premiered, rating, genres, image, summary } = recordOf(found.show ?? found)
      return {
        ...{ title: name, year: textOf(premiered).slice(0, 4), by: 'Rating', rating: recordOf(rating).average, genres },
        poster: recordOf(image).medium ?? recordOf(image).original,
        plot: textOf(summary).replace(/<[^>]*>/g, ''),
      }
    },
  ],
]

/**
 * The values stay unknown because the services send different types, such as genres as a list or
 * as text; toldText makes text of them. `by` is the label printed before the rating.
 */
type Told = Readonly<Record<'title' | 'year' | 'by' | 'rating' | 'genres' | 'poster' | 'plot', unknown>>

function toldText(films: readonly Told[]): string {
  const entries = films
    .slice(0, 3)
    .map(({ title, year, by, rating, genres, poster, plot }, at) => [
      `${at + 1}. **${textOf(title)}**`,
      `- Year: ${textOf(year) || 'n/a'}`,
      `- ${by}: ${textOf(rating) || 'n/a'}`,
      `- Genre: ${(Array.isArray(genres) ? genres.join(', ') : textOf(genres)) || 'n/a'}`,
      poster && `![${textOf(title)}](${textOf(poster)})`,
      textOf(plot),
    ])
  return entries.map((lines) => lines.filter(Boolean).join('\n')).join('\n\n')
}

const inCollections = (query: string): Source<string>[] =>
  collections.map(([path, entry]) => ({
    name: 'ostrel',
    ask: outside('ostrel', path, { query: { q: query } }),
    read: (said) => {
      const { results, data, movies } = recordOf(said)
      // The list may stand under one of three names or be the reply itself. Entries are translated
      // before they are filtered, since the title has a different field in each service.
      const films = listOf(results ?? data ?? movies ?? said).map((one) => entry(recordOf(one)))
      return toldText(films.filter(({ title }) => isMeant(title, query)))
    },
  }))

/** What is known of a film, never where to get it. */
export async function movie(query: string, signal?: AbortSignal): Promise<ToolAnswer> {
  // “Spider-Man 2” is also tried as “Spider-Man2” and “SpiderMan 2”. The set drops spellings that
  // come out alike, and the filter below drops one left empty, as the last is for a title in
  // Cyrillic.
  const variants = [
    ...new Set([query, query.replace(/\s+/g, ''), query.replace(/[^a-z0-9\s]/gi, '')].map((one) => one.trim())),
  ]
  let near: Film[] = []
  const database = variants.filter(Boolean).map(
    (keyword): Source<string> => ({
      name: 'films',
      ask: outside('films', '/api/search', { query: { keyword } }),
      read: (said) => {
        const items = listOf(recordOf(recordOf(said).data).items).map(recordOf)
        // Keeps the first list that was not empty, before the titles are checked, for the closing
        // “Different movies” sentence. The check itself compares with the question as asked, not
        // with the spelling that was tried.
        if (near.length === 0) near = items
        return formatMovieItems(items.filter(({ title }) => isMeant(title, query)))
      },
    }),
  )
  const { found } = await firstAnswer([...database, ...inCollections(query)], signal)
  if (found) return { text: found }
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
