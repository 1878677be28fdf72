/*
 * Lets Google contacts be searched, listed and opened one by one, without changing any.
 */
import type { Leg } from './leg'

export const gcontacts = {
  auth: 'google',
  ops: {
    searchContacts: ['r', 'See your contacts', 'query*'],
    listConnections: ['r', 'See your contacts'],
    getContact: ['r', 'See your contacts', 'resourceName*'],
  },
} as const satisfies Leg
