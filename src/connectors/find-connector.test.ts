/*
 * Checks how connectors are found by id, which logo they get, what an unset record reads as, and
 * how a permission's wording sorts it into read or write. The tests share the global state, so the
 * stored connectors are emptied before each one.
 */
import { beforeEach, expect, test } from 'vitest'
import { connFind76, connLogo76, connPermGroup64 } from '#connectors/find-connector'
import {
  changeConnector,
  connBgSyncAllowed74,
  connDraftsTier119,
  connState76,
  keepCustomConnectors,
} from '#connectors/records'
import { state } from '#core/state'

beforeEach(() => {
  state.connectors76 = {}
})

test('a service of the catalogue goes before one of the same id', () => {
  const own = { url: 'https://mcp.example', authMode: 'none' as const, desc: '', perms: [] }
  keepCustomConnectors([
    { ...own, id: 'github', name: 'Mine' },
    { ...own, id: 'custom-1', name: 'Own' },
  ])
  // The custom "github" is named "Mine", yet the catalogue's name comes back; an id in neither
  // place gives undefined.
  expect(['github', 'custom-1', 'elsewhere'].map((id) => connFind76(id)?.name)).toEqual(['GitHub', 'Own', undefined])
  expect(['xads', 'github', 'ifttt', 'custom-1'].map(connLogo76)).toEqual([
    'x.svg',
    'github.svg',
    'custom.svg',
    'custom.svg',
  ])
})

test('what was never set has its usual value', () => {
  expect([connState76('gmail'), connDraftsTier119(), connBgSyncAllowed74('gmail')]).toEqual([
    'disconnected',
    'allow',
    true,
  ])
  changeConnector('gmail', { state: 'connected', draftsTier: 'ask', bgSync: 'deny' })
  expect([connState76('gmail'), connDraftsTier119(), connBgSyncAllowed74('gmail')]).toEqual(['connected', 'ask', false])
})

// "Readwise" begins with "read" but not as a whole word, so it counts as write.
test.each([
  ['Read-only access', 'read'],
  [' search mail', 'read'],
  ['List your Postiz channels', 'read'],
  ['Readwise highlights', 'write'],
  ['Send mail', 'write'],
])('“%s” belongs to %s', (permission, group) => {
  expect(connPermGroup64(permission)).toBe(group)
})
