/*
 * Tests the list that keeps each record under a localStorage key of its own. Two lists made with
 * the same name play two tabs, since they share nothing but the storage, and the last test plays a
 * browser that ended before its writes had reached the disk.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { deviceList } from '#core/device-list'
import { onDisk, putBackWrites } from '#core/late-writes'
import { isRecord } from '#core/readers'
import { openStore } from '#core/record-store'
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
  // The first text is good JSON without a time, which `read` turns down; the second fails to
  // parse.
  expect([openTab().all(), openTab().get('x'), openTab().get('missing')]).toEqual([[], null, null])
})

test('what the browser had not brought to the disk when it was ended is there at the next start', async () => {
  await openStore()
  const list = openTab()
  list.put({ id: 'kept', at: 1 })
  list.put({ id: 'gone', at: 2 })
  // Plays the disk at the moment the browser ended: the three changes that follow are missing from
  // it and must come back through putBackWrites.
  const onTheDisk = { ...localStorage }
  list.put({ id: 'kept', at: 3 })
  list.put({ id: 'new', at: 4 })
  list.remove('gone')
  await onDisk()
  const start = async (found: object) => {
    localStorage.clear()
    for (const [name, text] of Object.entries(found)) localStorage.setItem(name, String(text))
    await putBackWrites()
  }
  const all = [
    { id: 'kept', at: 3 },
    { id: 'new', at: 4 },
  ]
  await start(onTheDisk)
  expect(list.all()).toEqual(all)
  // The last words of a page that was closed in the usual way are in the key-value store alone.
  const last = { ...localStorage, 'vexora-queued:new': '{"id":"new","at":5}', vexora_written_at: `${Date.now() + 99}` }
  // The later vexora_written_at makes the text in localStorage win, so the record stays at 5
  // instead of going back to 4.
  await start(last)
  expect(list.get('new')).toEqual({ id: 'new', at: 5 })
})
