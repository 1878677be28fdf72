/*
 * Lists, searches, reads and changes the records of a HubSpot CRM, whatever their type. All types
 * share the same paths, with the type put in by typeOf, and the same set of properties is asked
 * for throughout. Listings and searches are boiled down to a title and a summary by named, while
 * single records keep all their filled properties through whole.
 */
import type { hubspot as leg } from '#connectors/operations/hubspot'
import { recordOf } from '#rules/record'
import { listed } from '../entries'
import { at, type Service } from '../service'
import { asFields, atMost, filled, listIn } from '../values'

/** What people know one by. HubSpot tells only what it is asked for, and leaves out what a type doesn't have. */
const known = [
  'firstname',
  'lastname',
  'name',
  'dealname',
  'subject',
  'email',
  'domain',
  'amount',
  'dealstage',
  'phone',
]

export const hubspot: Service<typeof leg> = {
  base: 'https://api.hubapi.com',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/account-info/v3/details`),
  ops: {
    async listCrmObjects(api, { objectType, pageSize }) {
      // In a query the properties are one text with commas, whereas the search below takes them as
      // a list in its body.
      const query = { limit: atMost(pageSize), properties: known.join(',') }
      return named(await api.get(at`/crm/v3/objects/${typeOf(objectType)}`, query))
    },
    async searchCrmObjects(api, { objectType, query, filterGroups, pageSize }) {
      const wanted = { query, filterGroups: listIn(filterGroups), properties: known, limit: atMost(pageSize) }
      return named(await api.post(at`/crm/v3/objects/${typeOf(objectType)}/search`, filled(wanted)))
    },
    getCrmObject: async (api, { objectType, id }) =>
      whole(await api.get(at`/crm/v3/objects/${typeOf(objectType)}/${id}`, { properties: known.join(',') })),
    createCrmObject: async (api, { objectType, properties }) =>
      whole(
        await api.post(at`/crm/v3/objects/${typeOf(objectType)}`, { properties: asFields(properties, 'properties') }),
      ),
    // HubSpot changes just the properties that are sent and leaves the others as they are.
    updateCrmObject: async (api, { objectType, id, properties }) =>
      whole(
        await api.patch(at`/crm/v3/objects/${typeOf(objectType)}/${id}`, {
          properties: asFields(properties, 'properties'),
        }),
      ),
    // The answer to a deletion has nothing to tell, so the id is handed back instead.
    async deleteCrmObject(api, { objectType, id }) {
      await api.delete(at`/crm/v3/objects/${typeOf(objectType)}/${id}`)
      return { deleted: id }
    },
  },
}

/** "Company" is understood as well. */
function typeOf(given: unknown): string {
  const type = String(given).trim().toLowerCase()
  const many = { contact: 'contacts', company: 'companies', deal: 'deals', ticket: 'tickets' }
  // " Company " becomes "companies". A type that isn't in the table, such as one that the account
  // has defined itself, is passed on in lower case. hasOwn keeps a word like "constructor" from
  // finding something that all objects inherit.
  return Object.hasOwn(many, type) ? many[type as keyof typeof many] : type
}

function named(answer: unknown): object {
  return listed(recordOf(answer).results, ({ properties }) => {
    // Which of these are filled depends on the type, so the first that is there makes the title:
    // `name` for a company, `dealname` for a deal, `subject` for a ticket.
    const { firstname, lastname, name, dealname, subject, email, domain, amount } = recordOf(properties)
    const person = [firstname, lastname].filter(Boolean).join(' ')
    // A contact shows the email beside the name. If there is no name, the email moves up to be the
    // title. Companies show their domain and deals their amount.
    return { title: name || dealname || subject || person || email, summary: person ? email : domain || amount }
  })
}

function whole(answer: unknown): object {
  const { id, properties } = recordOf(answer)
  // Lifts the properties up beside the id, so that a reader needn't know how HubSpot nests them.
  return { id, ...filled(recordOf(properties)) }
}
