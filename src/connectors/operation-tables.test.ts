/*
 * Checks the lookups and gates that `operation-tables` builds from the tables of services, mostly
 * through the members numbered 115. One row is followed from its spec to its labels, to the
 * verdict on whether it may run, and to the tile that leads to it. Names that stand in no table
 * are asked about as well, since they have to end in a fallback and not in an error.
 */
import { expect, test } from 'vitest'
import {
  infoTile,
  legsOfTile,
  moduleWith,
  VexoraConnectors112,
  VexoraConnectors113,
  VexoraConnectors115,
} from '#connectors/operation-tables'

const { opSpec115, isWriteOp115, serviceLabel115, keyForm115, extraFields115, opGate115, LEGS115 } = VexoraConnectors115

test('an operation is described by its row', () => {
  expect(opSpec115('duffel', 'bookCar')).toEqual({
    name: 'bookCar',
    label: 'Book Car',
    cls: 'w',
    perm: 'Reserve a rental car',
    params: [
      { name: 'quoteId', required: true, json: false },
      { name: 'passengers', required: true, json: true },
    ],
    upload: false,
    destructive: false,
  })
  // Every plain object inherits `constructor`. Only because `specOf` and `legOf` go by
  // `Object.hasOwn` is it an unknown operation here and an unknown service below.
  expect(opSpec115('duffel', 'constructor')).toBeNull()
  expect([isWriteOp115('constructor', 'x'), isWriteOp115('instagram', 'getContainerStatus')]).toEqual([false, false])
})

test('what a service is called, and what is typed for it', () => {
  // Without a leg, `poppy` still gets its name, from its info tile. `ifttt` is kept as its id by
  // `unnamed`, and `elsewhere` because no table has it.
  expect(['ifttt', 'uber', 'poppy', 'elsewhere'].map(serviceLabel115)).toEqual([
    'ifttt',
    'Uber Courier',
    'Poppy',
    'elsewhere',
  ])
  expect(['postiz', 'uber', 'gusto', 'elsewhere'].map(keyForm115)).toEqual(['key', 'oauth_s2s', 'oauth', 'key'])
  // Of all the services in this table just one asks for more than its key or sign-in, so a new
  // extra field has to be added here.
  expect(Object.keys(LEGS115).flatMap(extraFields115)).toEqual([
    { name: 'customerId', label: 'Customer ID', hint: 'your Uber Direct customer ID' },
  ])
  expect(VexoraConnectors113.keyHint113('elsewhere')).toBe('API key for this service.')
  expect([infoTile('easyjet')?.letter, infoTile('replit')?.name, infoTile('facebook')]).toEqual(['e', 'Replit', null])
})

test('each kind of input has the label of its table', () => {
  const { paramLabel115 } = VexoraConnectors115
  expect(['recipientId', 'igUserId', 'value1', 'flight_number', 'body'].map(paramLabel115)).toEqual([
    'Recipient Id',
    'Ig User Id',
    'Value1',
    'Flight number',
    'Body (JSON)',
  ])
  // The same three names are worded differently by table: 112 only raises the first letter of
  // `timeMin`, while 113 below splits it into words.
  expect(['q', 'timeMin', 'created_at'].map(VexoraConnectors112.paramLabel112)).toEqual([
    'Search',
    'TimeMin',
    'Created_at',
  ])
  expect(['q', 'timeMin', 'created_at'].map(VexoraConnectors113.paramLabel113)).toEqual([
    'Search text',
    'Time Min',
    'Created at',
  ])
})

/**
 * Serves both as the key under `perms` and as the words in the refusal, so it must match the row
 * of `cancelBooking` letter for letter.
 */
const perm = 'Cancel a car booking'
const key = 'Writes are off for this key. Tap Add on the write permission above to allow them.'
const signIn = 'Writes are off for this sign-in. Tap Add on the write permission above to allow them.'
const changes = 'This changes something — tap Confirm to run it.'

// A Deny is named before the missing write class, as the row with both shows. A write that is
// allowed by name asks for a confirmation, and `Allow` counts like `allow`. For `gusto`, which
// signs in by OAuth, `scopeLevel` opens writes and `keyClass` doesn't.
test.each([
  ['duffel', 'bookingStatus', { perms: { 'View your car bookings': 'deny' } }, { ok: true }],
  ['duffel', 'elsewhere', {}, { ok: false, line: 'Unknown operation.' }],
  ['duffel', 'cancelBooking', null, { ok: false, line: key }],
  [
    'duffel',
    'cancelBooking',
    { keyClass: 'read', perms: { [perm]: 'deny' } },
    {
      ok: false,
      line: `That needs the "${perm}" permission, which is set to Deny for this service. Change it in the permissions above to use it.`,
    },
  ],
  [
    'duffel',
    'cancelBooking',
    { keyClass: 'write', perms: { [perm]: 'allow' } },
    { ok: true, confirm: true, line: 'This cannot be undone — tap Confirm to run it.' },
  ],
  ['facebook', 'deletePageStory', { keyClass: 'write' }, { ok: true }],
  [
    'facebook',
    'deletePageStory',
    { keyClass: 'write', perms: { 'Publish Page stories': 'Allow' } },
    { ok: true, confirm: true, line: changes },
  ],
  ['gusto', 'createEmployee', { keyClass: 'write' }, { ok: false, line: signIn }],
  ['gusto', 'createEmployee', { scopeLevel: 'write' }, { ok: true }],
])('may %s do %s with %j?', (service, op, record, result) => {
  // The service stands in for the tile too, which `opGate` ignores.
  expect(opGate115(service, service, op, record)).toEqual(result)
})

test('a tile leads to all that its services can do', () => {
  const { tileServices112, serviceTile112 } = VexoraConnectors112
  expect([tileServices112('outlook').length, serviceTile112('outlook-mail'), serviceTile112('github')]).toEqual([
    3,
    'outlook',
    '',
  ])
  expect(legsOfTile('facebook').map(({ service }) => service)).toEqual(['facebook'])
  // An info tile alone gives no leg, so there is nothing to run.
  expect(legsOfTile('poppy')).toEqual([])
  expect(moduleWith('uber', 'getDelivery')?.serviceLabel('uber')).toBe('Uber Courier')
})
