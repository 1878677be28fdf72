import { originOf } from '../desks'
import { wayOf } from '../gate/what-was-refused'
import type { Traffic } from './traffic'

interface Pattern {
  urlPattern: string
  resourceType?: 'Document' | 'XHR' | 'Fetch' | 'Ping'
}

/**
 * What the browser has to stop. While the assistant works in any page, that is everything. Else it is only
 * - what the user has refused,
 * - all that a site sends that has stored a refused request, since it may send that by any address,
 * - and new pages, while a site must not learn who the user is.
 */
export function whatToHold({ desks, leaving, refusals }: Pick<Traffic, 'desks' | 'leaving' | 'refusals'>): Pattern[] {
  const all = [...desks]
  const refused = refusals.all().map(({ isKept, content }) => ({ isKept, address: content.split('\n')[1]! }))
  // What is listened to from the start can be held later, wherever it runs.
  const few = new Set(['http://nobody.invalid/', ...refused.map(({ address }) => startOf(address))])
  const sites = new Set(refused.flatMap(({ isKept, address }) => (isKept ? originOf(address) : [])))
  const sent = ['XHR', 'Fetch', 'Ping'] as const
  return [
    ...(all.some(({ isWatched }) => isWatched) || leaving.size > 0 ? ['*'] : [...few]).map((urlPattern) => ({
      urlPattern,
    })),
    ...[...sites].flatMap((site) => sent.map((resourceType) => ({ urlPattern: `${site}/*`, resourceType }))),
    ...(all.some(({ isKept }) => isKept) ? [{ urlPattern: '*', resourceType: 'Document' as const }] : []),
  ]
}

/** As the browser takes it, with all that may follow. Numbers may be made up anew. */
const startOf = (address: string) => `${wayOf(address.replace(/[*?\\]/g, '\\$&'))}*`
