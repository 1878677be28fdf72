/*
 * Looks up places through Google's Places API: a search, the details of one place, and links to
 * its photos. getPlace and getPhotos take either an id or a name, and idOf settles which it is, so
 * a name costs one search more. place and search both send a field mask, and whatever an operation
 * reads from the answer has to stand in that mask.
 */
import type { places as leg } from '#connectors/operations/places'
import { recordOf } from '#rules/record'
import { shorten, textOf } from '#rules/text'
import { listed } from '../entries'
import { type Api, at, Refused, type Service } from '../service'
import { answerIn, filled, rowsOf } from '../values'

/**
 * Each photo shown costs a request of its own, so this also caps the media requests of one
 * getPhotos.
 */
const mostPhotos = 4
const mostReviews = 3
const longestReview = 300

export const places: Service<typeof leg> = {
  base: 'https://places.googleapis.com/v1',
  headers: ({ key }) => ({ 'X-Goog-Api-Key': key }),
  // Of its own office Google tells the id alone for nothing.
  probe: (api) => place(api, 'ChIJj61dQgK6j4AR4GeTYWZsWWw', 'id'),
  ops: {
    // The fields read here have to be in the list that search asks for.
    searchPlaces: async (api, { query }) =>
      listed(await search(api, query, 10), (found) => ({
        name: recordOf(found.displayName).text,
        subject: found.formattedAddress,
        summary: ratingOf(found),
      })),
    async getPlace(api, { place: named }) {
      const wanted =
        'id,displayName,formattedAddress,rating,userRatingCount,nationalPhoneNumber,websiteUri,regularOpeningHours,reviews,photos'
      const found = await place(api, await idOf(api, named), wanted)
      const reviews = rowsOf(found.reviews).slice(0, mostReviews).map(reviewLine)
      // No reviews and a photo count of zero both become an empty string before filled sees them.
      return filled({
        name: recordOf(found.displayName).text,
        address: found.formattedAddress,
        rating: ratingOf(found),
        phone: found.nationalPhoneNumber,
        website: found.websiteUri,
        open: recordOf(found.regularOpeningHours).weekdayDescriptions,
        whatPeopleSay: reviews.length > 0 ? reviews : '',
        photosToShow: rowsOf(found.photos).length || '',
        id: found.id,
      })
    },
    async getPhotos(api, { place: named }) {
      const { displayName, photos } = await place(api, await idOf(api, named), 'displayName,photos')
      const shown = rowsOf(photos).slice(0, mostPhotos)
      // A place without photos is refused in the same way as a name that finds no place.
      if (shown.length === 0) throw new Refused('not_found')
      const links = shown.map(async ({ name, authorAttributions }) => {
        // "places/ID/photos/REFERENCE"
        const [, id, , reference] = textOf(name).split('/')
        // With skipHttpRedirect Google answers with JSON that holds photoUri, instead of
        // redirecting to the image.
        const query = { maxWidthPx: 1200, skipHttpRedirect: true }
        const { photoUri } = recordOf(await api.get(at`/places/${id}/photos/${reference}/media`, query))
        const by = textOf(recordOf(rowsOf(authorAttributions)[0]).displayName)
        // "Lake Cafe" and the author "Ann Baker" give "Lake Cafe, photo by Ann Baker"; if either
        // is missing, the filter keeps a stray comma out.
        return {
          url: photoUri,
          caption: [recordOf(displayName).text, by && `photo by ${by}`].filter(Boolean).join(', '),
        }
      })
      // The links are fetched at once but keep the order of the photos; one failure fails them
      // all.
      const found = await Promise.all(links)
      return { ...listed(found, ({ caption }) => ({ name: caption })), photos: found }
    },
  },
}

/** "4.3 of 5, from 210 people" */
function ratingOf({ rating, userRatingCount: count }: Record<string, unknown>): string {
  // Without a count this is "4.3 of 5"; without a rating it is empty, whatever the count.
  return rating ? [`${rating} of 5`, count && `from ${count} people`].filter(Boolean).join(', ') : ''
}

/** "“The best cake in town” — Ann Baker (5 of 5)" */
function reviewLine({ text, authorAttribution: by, rating }: Record<string, unknown>): string {
  const said = shorten(textOf(recordOf(text).text), longestReview)
  return `“${said}” — ${recordOf(by).displayName || 'Someone'}${rating ? ` (${rating} of 5)` : ''}`
}

/** Google tells, and bills, only what is asked for. */
async function place(api: Api, id: unknown, fields: string): Promise<Record<string, unknown>> {
  return recordOf(answerIn(await api.send(at`/places/${id}`, { headers: { 'X-Goog-FieldMask': fields } })))
}

async function search(api: Api, textQuery: unknown, pageSize: number): Promise<Record<string, unknown>[]> {
  // A search answers with a list under places, so its mask needs that prefix, while place asks for
  // bare names.
  const fields = ['id', 'displayName', 'formattedAddress', 'rating', 'userRatingCount'].map(
    (field) => `places.${field}`,
  )
  const answer = await api.send(at`/places:searchText`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-Goog-FieldMask': fields.join(',') },
    body: JSON.stringify({ textQuery, pageSize }),
  })
  return rowsOf(recordOf(answerIn(answer)).places)
}

async function idOf(api: Api, named: unknown): Promise<unknown> {
  // Twenty or more letters, digits, underscores or hyphens in a row pass as an id, such as the 27
  // of the probe; "Cafe Ann" is searched for.
  if (/^[\w-]{20,}$/.test(textOf(named).trim())) return textOf(named).trim()
  const [found] = await search(api, named, 1)
  if (!found) throw new Refused('not_found')
  return found.id
}
