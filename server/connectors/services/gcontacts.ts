/*
 * Lists, searches and fetches the signed-in user's contacts through Google's People API. Listing
 * and searching end in asPeople, which sets short rows beside the people as Google gave them,
 * while a single contact is passed on as it comes, with more fields asked for.
 */
import type { gcontacts as leg } from '#connectors/operations/gcontacts'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { allPages } from '../google'
import { asSignedIn } from '../named'
import { at, type Service } from '../service'
import { filled } from '../values'

const shown = 'names,emailAddresses,phoneNumbers'

export const gcontacts: Service<typeof leg> = {
  base: 'https://people.googleapis.com/v1',
  headers: asSignedIn,
  ops: {
    async listConnections(api) {
      const query = { personFields: shown, pageSize: 1000, sortOrder: 'FIRST_NAME_ASCENDING' }
      const { connections } = await allPages(api, at`/people/me/connections`, query, 'connections', 5000)
      return asPeople(listOf(connections))
    },
    async searchContacts(api, { query }) {
      // Google searches a copy that it renews when it is asked for nothing.
      await api.get(at`/people:searchContacts`, { readMask: shown })
      const { results } = recordOf(await api.get(at`/people:searchContacts`, { query, readMask: shown, pageSize: 30 }))
      // A search result wraps its contact in person, which a connection does not; unwrapped, both
      // suit asPeople.
      return asPeople(listOf(results).map((result) => recordOf(result).person))
    },
    // The path already holds people/, so people/c12 and c12 lead to the same contact.
    getContact: (api, { resourceName }) =>
      api.get(at`/people/${textOf(resourceName).replace(/^people\//, '')}`, {
        personFields: `${shown},addresses,birthdays,organizations`,
      }),
  },
}

/** As Google gives them, and as rows that can be read. */
function asPeople(connections: unknown[]) {
  // Only the first name, address and number reach the row; further ones stay in connections.
  const first = (list: unknown, name: string) => textOf(recordOf(listOf(list)[0])[name])
  const records = connections.map((person) => {
    const { names, emailAddresses, phoneNumbers } = recordOf(person)
    return {
      fields: filled({
        Name: first(names, 'displayName'),
        Email: first(emailAddresses, 'value'),
        Phone: first(phoneNumbers, 'value'),
      }),
    }
  })
  return { connections, records }
}
