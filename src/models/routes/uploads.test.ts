/*
 * Checks the upload index and the upload call built on it. The index tests run one record through
 * both kinds of store, then try the reuse margin and the backoff at their edges. The last table
 * sends pictures through a faked relay and expects a file id or null, never an exception.
 */
import { expect, test, vi } from 'vitest'
import type { RouteServices } from '#models/routes/services'
import {
  commitUpload,
  createUploadBackoff,
  memoryUploadStore,
  openUploadDb,
  removeUploads,
  reusableUpload,
  type UploadRecord,
} from '#models/routes/upload-index'

/**
 * Valid as it stands; the tests below change one field at a time.
 */
const record: UploadRecord = {
  scope: 'a'.repeat(64),
  variantId: 'sha256:1',
  attachmentId: 'sha256:1',
  fileId: 'file-1',
  bytes: 2,
  createdAt: 1000,
  expiresAt: 7_200_000,
  formatVersion: 1,
}

test.each([
  ['the device', () => openUploadDb()],
  ['the page', async () => memoryUploadStore()],
])('in the store of %s the first upload of a picture stands, and only itself is removed', async (_, open) => {
  const store = await open()
  const commit = (more: object = {}) => commitUpload(store, { ...record, ...more })
  // Committing the same file id again is accepted, since only a different id counts as a rival.
  expect([await commit(), await commit()]).toEqual(Array(2).fill({ accepted: true, record }))
  expect(await commit({ fileId: 'file-2' })).toEqual({ accepted: false, record })
  const remove = (fileId: string) => removeUploads(store, record.scope, record.variantId, fileId)
  // The wrong id removes nothing, the right one removes the record, and a repeat finds nothing
  // left.
  expect([await remove('file-2'), await remove('file-1'), await remove('file-1')]).toEqual([false, true, false])
  // Each breaks a single rule. The expiry of 1000 equals createdAt, and it has to be later.
  for (const broken of [{ attachmentId: '1' }, { expiresAt: 1000 }, { formatVersion: 2 }, { scope: 'a' }]) {
    await expect(commit(broken)).rejects.toThrow('The upload record is not valid.')
  }
})

test('a picture that its provider soon forgets is uploaded anew', () => {
  // Sets the clock so that exactly this many milliseconds remain.
  const left = (ms: number) => reusableUpload(record, record.expiresAt - ms)
  // The margin is one hour, 3600000 ms, and exactly that much is already too little.
  expect([left(3_600_001), left(3_600_000)]).toEqual([true, false])
})

test('after uploads that took too long, pictures travel in the messages for a while', () => {
  const backoff = createUploadBackoff()
  // Three timeouts in a row give 2 ** 2 = 4 inline turns, so the fifth question gets a no.
  for (let count = 0; count < 3; count += 1) backoff.onTimeout()
  expect(Array.from({ length: 5 }, backoff.shouldGoInline)).toEqual([true, true, true, true, false])
  backoff.onTimeout()
  backoff.onSuccess()
  expect([backoff.inlineLeft, backoff.consecutiveTimeouts]).toEqual([0, 0])
})

test('a store that cannot be opened says why', async () => {
  // This throws before any request exists, so the plain error has no code and must be wrapped on
  // its way out.
  const broken = {
    open() {
      throw new Error('no')
    },
  }
  await expect(openUploadDb(broken as unknown as IDBFactory)).rejects.toMatchObject({ code: 'TRANSPORT' })
})

/**
 * The exact upload limit: this size still passes, one byte more doesn't.
 */
const most = 10_485_760

test.each<[string, number, boolean | undefined, () => Response | Promise<Response>, string | null]>([
  ['one name', most, true, () => Response.json({ file_id: 'a' }), 'a'],
  ['another', 2, true, () => Response.json({ fileId: 'b' }), 'b'],
  ['a third', 3, true, () => Response.json({ file: { id: 'c' } }), 'c'],
  ['none', 4, true, () => Response.json({ ok: true }), null],
  ['a refusal', 5, true, () => new Response('no', { status: 500 }), null],
  ['no answer', 6, true, () => Promise.reject(new Error('gone')), null],
  ['a picture that is too large', most + 1, true, () => Response.json({ file_id: 'a' }), null],
  ['no word on the key', 7, undefined, () => Response.json({ file_id: 'a' }), null],
])('%s: the upload never fails a turn', async (name, size, keyConfigured, answer, fileId) => {
  const { uploadImageToDeepSeek20 } = await import('#models/routes/uploads')
  const services = {
    relayHeaders65: () => ({}),
    deepseekFetch76: vi.fn(async () => answer()),
    keyConfigured: () => keyConfigured,
  }
  // The name makes each id distinct, so no case finds the upload that an earlier one recorded.
  const item = { attachmentId: `sha256:${name}`, file: new Blob([new Uint8Array(size)]), name }
  expect(await uploadImageToDeepSeek20(services as unknown as RouteServices, item)).toBe(fileId)
})
