/*
 * Holds the catalogue against the tables that it has to agree with: logos, services with
 * operations, services that can't be connected, and ways to sign in. The groups are flattened once
 * into tiles and ids, which the tests share and only read. Several checks compare a filtered list
 * with an empty one, so that a failure prints the ids or tiles at fault.
 */
import { expect, test } from 'vitest'
import { infoTiles113, infoTiles115 } from '#connectors/cannot-be-connected'
import { connLogo76 } from '#connectors/find-connector'
import { serviceTile112 } from '#connectors/operation-tables'
import { serviceIds } from '#connectors/operations/index'
import { signInOf } from '#connectors/sign-in'
import { CONNECTOR_CATALOG76 } from './catalogue'
import logos from './logos.json'

const tiles = CONNECTOR_CATALOG76.flatMap(({ items }) => items)
const ids = tiles.map(({ id }) => id)

test('each service has one tile, with a sign and a line on what it is', () => {
  expect(new Set(ids).size).toBe(ids.length)
  // The keys of logos.json carry no ".svg", so it is cut off first. Object.hasOwn keeps inherited
  // names such as "constructor" from passing as a logo.
  expect(ids.filter((id) => !Object.hasOwn(logos, connLogo76(id).replace('.svg', '')))).toEqual([])
  expect(tiles.filter(({ desc }) => !desc)).toEqual([])
})

test('whatever can be done, or can’t be, has its tile', () => {
  // A service that serviceTile112 gives no tile for needs one under its own id.
  const needed = [
    ...serviceIds().map((service) => serviceTile112(service) || service),
    ...Object.keys({ ...infoTiles113, ...infoTiles115 }),
  ]
  expect(needed.filter((id) => !ids.includes(id))).toEqual([])
})

test.each([
  ['gmail', { by: 'google', provider: 'google', service: 'gmail' }],
  ['gforms', { by: 'google', provider: 'google', service: 'gforms' }],
  ['outlook', { by: 'microsoft', provider: 'microsoft', service: 'outlook-calendar' }],
  ['onedrive', { by: 'microsoft', provider: 'microsoft', service: 'onedrive' }],
  ['gusto', { by: 'own', provider: 'gusto', service: 'gusto' }],
  ['github', { by: 'key' }],
  ['uber', { by: 'credentials' }],
  ['walmart', { by: 'nothing' }],
  ['teams', { by: 'nothing' }],
  ['custom-1', { by: 'nothing' }],
])('%s lets one in by %j', (id, way) => {
  expect(signInOf(id)).toEqual(way)
})

test('what the user allows is what the operations ask for', () => {
  const { perms } = tiles.find(({ id }) => id === 'outlook')!
  expect(perms).toContain('See your calendars and events')
  expect(new Set(perms).size).toBe(perms.length)
})
