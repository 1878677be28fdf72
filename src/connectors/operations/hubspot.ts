import type { Leg } from './leg'

/** Contacts, companies, deals and tickets are all asked for in the same way, by their type. */
export const hubspot = {
  auth: 'apikey',
  keyHint:
    'The access token of a private app from HubSpot → Settings → Integrations → Private Apps. It opens what you tick there under Scopes. As object type, type contacts, companies, deals or tickets.',
  ops: {
    listCrmObjects: ['r', 'View contacts, companies and deals', 'objectType*', 'pageSize'],
    searchCrmObjects: ['r', 'View contacts, companies and deals', 'objectType*', 'query', 'filterGroups', 'pageSize'],
    getCrmObject: ['r', 'View contacts, companies and deals', 'objectType*', 'id*'],
    createCrmObject: ['w', 'Add and change contacts, companies and deals', 'objectType*', 'properties*'],
    updateCrmObject: ['w', 'Add and change contacts, companies and deals', 'objectType*', 'id*', 'properties*'],
    deleteCrmObject: ['w', 'Delete contacts, companies and deals', 'objectType*', 'id*'],
  },
  destructive: ['deleteCrmObject'],
} as const satisfies Leg
