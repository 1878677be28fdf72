import { beforeEach, expect, test } from 'vitest'
import { deviceList } from '#core/device-list'
import { isRecord } from '#core/readers'
import { freshState } from '../../tests/support/fresh-state'

interface Entry {
  id: string
  at: number
}

const read = (value: unknown) => (isRecord(value) && typeof value.at === 'number' ? (value as unknown as Entry) : null)
const openTab = () => deviceList<Entry>('vexora-queued:', read, (one, other) => one.at - other.at)

beforeEach(freshState)

test('what two tabs put in at the same moment stays, and a removal takes away its own record alone', () => {
  const [first, second] = [openTab(), openTab()]
  first.put({ id: 'b', at: 2 })
  second.put({ id: 'a', at: 1 })
  second.put({ id: 'c', at: 3 })
  expect(first.remove('b')).toBe(true)
  expect(second.remove('b')).toBe(false)
  expect(first.all()).toEqual([
    { id: 'a', at: 1 },
    { id: 'c', at: 3 },
  ])
})

test('what another version has left is passed over', () => {
  localStorage.setItem('vexora-queued:x', '{"id":"x"}')
  localStorage.setItem('vexora-queued:y', 'no JSON')
  expect([openTab().all(), openTab().get('x'), openTab().get('missing')]).toEqual([[], null, null])
})
