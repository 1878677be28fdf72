/*
 * Describes one bearer-token HTTP service: where it is, how a request is signed, how a key is
 * probed and how an operation becomes a request. Searches and listings reduce the answer to short
 * entries with a name and, where there is more to say, a subject or summary. A single contact,
 * whether read, created or updated, goes through whole instead, which builds on the same person
 * mapping, so a name is formed alike in both.
 */
import type { ghl as leg } from '#connectors/operations/ghl'
import { recordOf } from '#rules/record'
import { listed } from '../entries'
import { type Api, at, type Parameters, type Service } from '../service'
import { atMost, filled } from '../values'

const place = ({ credential }: Api) => credential.extras.locationId

export const ghl: Service<typeof leg> = {
  base: 'https://services.leadconnectorhq.com',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}`, Version: '2021-07-28' }),
  probe: (api) => api.get(at`/contacts/`, { locationId: place(api), limit: 1 }),
  ops: {
    async searchContacts(api, { query, pageSize }) {
      const wanted = { locationId: place(api), query, limit: atMost(pageSize) }
      return listed(recordOf(await api.get(at`/contacts/`, wanted)).contacts, person)
    },
    getContact: async (api, { id }) => whole(await api.get(at`/contacts/${id}`)),
    async listConversations(api, { query, pageSize }) {
      const wanted = { locationId: place(api), query, limit: atMost(pageSize) }
      const { conversations } = recordOf(await api.get(at`/conversations/search`, wanted))
      return listed(conversations, ({ fullName, contactName, lastMessageBody: last }) => ({
        name: fullName || contactName,
        summary: last,
      }))
    },
    async listCalendars(api) {
      const { calendars } = recordOf(await api.get(at`/calendars/`, { locationId: place(api) }))
      return listed(calendars, ({ name }) => ({ name }))
    },
    // The location goes along only on creation; an update finds its contact by the id in the path.
    createContact: async (api, asked) =>
      whole(await api.post(at`/contacts/`, { ...fieldsOf(asked), locationId: place(api) })),
    updateContact: async (api, { id, ...asked }) => whole(await api.put(at`/contacts/${id}`, fieldsOf(asked))),
    // The text handed back is the one that was asked for; only the id is read from the answer.
    async sendText(api, { id: contactId, text: message }) {
      const { messageId } = recordOf(await api.post(at`/conversations/messages`, { type: 'SMS', contactId, message }))
      return { id: messageId, sent: message }
    },
  },
}

const fieldsOf = ({ firstName, lastName, email, phone }: Parameters) => filled({ firstName, lastName, email, phone })

/**
 * A first name without a last one gives no stray blank, because the missing half is dropped before
 * the join. With neither, the empty text falls through to contactName.
 */
const person = ({ firstName, lastName, contactName, email, phone }: Record<string, unknown>) => ({
  name: [firstName, lastName].filter(Boolean).join(' ') || contactName,
  subject: email,
  summary: phone,
})

/**
 * Undoes the general keys of person: subject is the mail address and summary the phone number, so
 * a change there has to be followed here.
 */
function whole(answer: unknown): object {
  const found = recordOf(recordOf(answer).contact)
  const { name, subject: email, summary: phone } = person(found)
  return filled({ name, email, phone, company: found.companyName, id: found.id })
}
