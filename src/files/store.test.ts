/*
 * Puts the store of file texts through its public calls and compares the answers with the raw rows
 * in IndexedDB. A reload is played by loading the module anew: its memory is empty then, while the
 * database stays. After each test the database is cleared, so the tests can use the same ids.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { failureLog } from '#core/guard'

/** As after a reload: nothing is left but what was stored. */
async function freshPage() {
  vi.resetModules()
  const { fileStore20 } = await import('#files/store')
  return fileStore20
}

/**
 * Opens without a version, so the database is taken as it stands. A store must have opened it
 * before: a database made here would have no object store to read.
 */
async function rows(change?: (files: IDBObjectStore) => void): Promise<Map<IDBValidKey, unknown>> {
  const database = await new Promise<IDBDatabase>((resolve) => {
    const opening = indexedDB.open('vexora-files-v1')
    opening.onsuccess = () => resolve(opening.result)
  })
  const files = database.transaction('files', 'readwrite').objectStore('files')
  change?.(files)
  const [keys, values] = [files.getAllKeys(), files.getAll()]
  await new Promise((done) => Object.assign(files.transaction, { oncomplete: done }))
  // An open connection without a versionchange handler would hold up the deletion of the database
  // in a later test.
  database.close()
  return new Map(keys.result.map((key, place) => [key, values.result[place]]))
}

afterEach(async () => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  await (await freshPage()).clearAll()
})

test('a long text is stored in pieces and comes back whole after a reload', async () => {
  // 131,071 × 2 + 1 + 2 makes 262,145 code units. The cut at 262,144 falls between the two halves
  // of the last emoji, so joining must restore it.
  const text = `${'😀'.repeat(131_071)}a😀`
  const store = await freshPage()
  expect(await store.put('att_1', { text, name: 'notes.txt', size: 9 })).toBe(true)
  expect([...(await rows()).keys()]).toEqual(['att_1:chunk:0', 'att_1:chunk:1', 'meta:att_1'])
  const later = await freshPage()
  expect(later.cacheHas('att_1')).toBe(false)
  expect(await later.get('att_1')).toMatchObject({ text, name: 'notes.txt', size: 9, refs: 1, status: 'read' })
  expect(await later.listAll()).toMatchObject([{ id: 'att_1', contentLength: text.length, chunks: 2 }])
})

test('what an earlier version has stored is still there', async () => {
  await new Promise((done) => Object.assign(indexedDB.deleteDatabase('vexora-files-v1'), { onsuccess: done }))
  await new Promise<void>((done) => {
    const opening = indexedDB.open('vexora-files-v1', 1)
    opening.onupgradeneeded = () => {
      const files = opening.result.createObjectStore('files')
      files.put('Hi', 'att_1:chunk:0')
      // Under version 1 the key ends in meta; the upgrade moves this row to meta:att_1, into the
      // range that listAll reads.
      files.put({ attachmentId: 'att_1', name: 'a.txt', chunks: 1, contentLength: 2, refs: 2 }, 'att_1:meta')
    }
    opening.onsuccess = () => {
      opening.result.close()
      done()
    }
  })
  const store = await freshPage()
  expect(await store.listAll()).toMatchObject([{ id: 'att_1', refs: 2 }])
  expect(await store.get('att_1')).toMatchObject({ text: 'Hi', name: 'a.txt' })
})

test('a text with a hole counts as gone, and what is left stays', async () => {
  // One unit over the piece length makes two pieces. With the second deleted, one piece and the
  // description are left.
  await (await freshPage()).put('att_1', { text: 'a'.repeat(262_145) })
  const before = await rows((files) => files.delete('att_1:chunk:1'))
  expect(before.size).toBe(2)
  expect(await (await freshPage()).get('att_1')).toBeNull()
  expect((await rows()).size).toBe(2)
})

test('a text goes with the last who refers to it', async () => {
  await (await freshPage()).put('att_1', { text: 'a' })
  const store = await freshPage()
  expect(await store.addRef('att_1')).toBe(2)
  // This page has not read the text, so the count of 2 has to come from the stored row; a plain
  // overwrite would put 1.
  await store.put('att_1', { text: 'a' })
  // A release and a new reference may cross.
  expect(await Promise.all([store.releaseRef('att_1'), store.addRef('att_1'), store.releaseRef('att_1')])).toEqual([
    1, 2, 1,
  ])
  expect(await store.get('att_1')).not.toBeNull()
  expect(await store.releaseRef('att_1')).toBe(0)
  expect(await store.get('att_1')).toBeNull()
  expect((await rows()).size).toBe(0)
  expect(await store.addRef('att_1')).toBeNull()
})

test('what nobody refers to is swept, but nothing that was stored within the hour', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const store = await freshPage()
  await store.put('old', { text: 'a' })
  await store.put('kept', { text: 'b' })
  // "old" is now 3,600,001 ms of age, past the limit of 3,600,000. "kept" is as old but listed,
  // and "new" has no age yet.
  vi.setSystemTime(Date.now() + 3_600_001)
  await store.put('new', { text: 'c' })
  expect(await store.pruneOrphans20(['kept'])).toBe(1)
  expect((await store.listAll()).map(({ id }) => id)).toEqual(['kept', 'new'])
})

test('where nothing can be stored, the text answers until the page is closed, and a later try may work', async () => {
  const report = vi.spyOn(failureLog, 'report').mockReturnValue()
  const store = await freshPage()
  const blocked = vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('No store here', 'SecurityError')
  })
  expect(await store.put('att_1', { text: 'a' })).toBe(false)
  expect(await store.get('att_1')).toMatchObject({ text: 'a' })
  expect(await store.listAll()).toEqual([])
  blocked.mockRestore()
  report.mockRestore()
  // The failed opening was not kept, so this call opens the database anew.
  expect(await store.put('att_1', { text: 'a' })).toBe(true)
})

test('a full store keeps no half of a text', async () => {
  const store = await freshPage()
  await store.put('att_0', { text: '' })
  // Loaded after freshPage, so it is the same module instance that the new store uses.
  const { failureLog } = await import('#core/guard')
  vi.spyOn(failureLog, 'report').mockReturnValue()
  const put = IDBObjectStore.prototype.put
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    // By now piece 0 is written in the same transaction, and aborting has to take it back.
    if (key === 'att_1:chunk:1') throw new DOMException('Full', 'QuotaExceededError')
    return put.call(this, value, key)
  })
  expect(await store.put('att_1', { text: 'a'.repeat(262_145) })).toBe(false)
  expect([...(await rows()).keys()]).toEqual(['meta:att_0'])
})
