/*
 * Describes a service that opens with a typed key plus a location ID. One permission covers
 * reading contacts, conversations and calendars together, while changing contacts and sending
 * texts are each governed by their own.
 */
import type { Leg } from './leg'

/**
 * `createContact` can't do without a first name, whereas `updateContact` needs only the id and
 * takes every other field as optional.
 */
export const ghl = {
  auth: 'apikey',
  keyHint: 'The token of a private integration from Settings → Private Integrations. It opens what you tick there.',
  extraFields: [
    {
      name: 'locationId',
      label: 'Location ID',
      hint: 'The location this key belongs to. Find it in your sub-account settings.',
    },
  ],
  ops: {
    searchContacts: ['r', 'View contacts, talks and appointments', 'query', 'pageSize'],
    getContact: ['r', 'View contacts, talks and appointments', 'id*'],
    listConversations: ['r', 'View contacts, talks and appointments', 'query', 'pageSize'],
    listCalendars: ['r', 'View contacts, talks and appointments'],
    createContact: ['w', 'Add and change contacts', 'firstName*', 'lastName', 'email', 'phone'],
    updateContact: ['w', 'Add and change contacts', 'id*', 'firstName', 'lastName', 'email', 'phone'],
    sendText: ['w', 'Send text messages', 'id*', 'text*'],
  },
} as const satisfies Leg
