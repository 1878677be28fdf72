/*
 * Covers the rules for a user's list of devices: reading it from storage, merging in what another
 * device knows, finding a device by name, and choosing where results go. The last test covers the
 * small records that devices exchange about read marks and waiting results.
 */
import { expect, test } from 'vitest'
import {
  findDevice150,
  mergeDevices150,
  normDevices150,
  pendingForMe150,
  pruneCleared150,
  reconcileRead150,
  targetFor,
} from '#rules/records/devices'

const now = 1_800_000_000_000
const device = (id: string, more = {}) => ({ id, name: `The ${id}`, kind: 'app', pairedAt: 5, lastSeen: 5, ...more })

test('a stored list keeps what can be a device, each once and at most twenty', () => {
  const odd = [null, 'x', device(' a ', { name: 'n'.repeat(50), kind: 'fridge', lastSeen: -1 }), device('a')]
  // The first entry's id is trimmed to "a", which makes the second a duplicate, and the blank name
  // rules out "b". That leaves 19 places, taken by d0 to d18, so d24 is missing and can't stay the
  // delivery target.
  const list = [...odd, device('b', { name: ' ' }), ...Array.from({ length: 25 }, (_, index) => device(`d${index}`))]
  const { list: read, deliverTo } = normDevices150({ list, deliverTo: 'd24' }, now)
  expect(read[0]).toEqual({ id: 'a', name: 'n'.repeat(40), kind: 'app', pairedAt: 5, lastSeen: now })
  expect(read).toHaveLength(20)
  expect(deliverTo).toBe('any')
})

test('what another device knows is added, and names given here stay', () => {
  const local = { list: [device('a', { name: 'My phone' })], deliverTo: 'a' }
  // The own entry is skipped and the one without a name is dropped. For "a" only the later
  // lastSeen, 9 over 5, is taken over.
  const remote = [device('a', { lastSeen: 9 }), device('own', { name: 'Mine' }), device('c'), { id: 'd' }]
  const merged = mergeDevices150(local, remote, 'own', now)
  expect(merged).toEqual({ list: [device('a', { name: 'My phone', lastSeen: 9 }), device('c')], deliverTo: 'a' })
})

test.each([
  [' the A ', 'a'],
  ['Twin', undefined],
  ['', undefined],
])('"%s" means the device %s', (name, id) => {
  const list = [device('a'), device('b', { name: 'twin' }), device('c', { name: 'Twin' })]
  expect(findDevice150(list, name)?.id).toBe(id)
})

test('results go where the chat says, then where the user says, and never to a device that is gone', () => {
  const devices = { list: [device('a'), device('b')], deliverTo: 'a' }
  // A chosen device that is gone leads to "any", not to the general choice "a", which applies only
  // when the chat has chosen none.
  expect(['b', undefined, 'gone'].map((chosen) => targetFor(chosen, devices))).toEqual(['b', 'a', 'any'])
})

test('marks and deliveries between devices', () => {
  expect(reconcileRead150({ hasNew76: true, unreadAt76: 5 }, 6)).toBe('clear')
  expect(reconcileRead150({ hasNew76: true, unreadAt76: 5 }, 5)).toBe('keep')
  expect(reconcileRead150({}, 6)).toBe('keep')
  const pending = { x: { deviceId: 'me', outcome: 'failure' }, y: { deviceId: 'me', outcome: 'odd' }, z: null }
  expect(pendingForMe150(pending, 'me')).toEqual([
    { chatId: 'x', outcome: 'failure' },
    { chatId: 'y', outcome: 'success' },
  ])
  // Without an own id nothing may match, or an entry with an empty deviceId would count as ours.
  expect(pendingForMe150({ x: { deviceId: '' } }, '')).toEqual([])
  expect(pruneCleared150({ a: now - 1, b: now - 31 * 86_400_000, c: 'x' }, now)).toEqual({ a: now - 1 })
})
