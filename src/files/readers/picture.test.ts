/*
 * Both ways to a drawable picture are mocked to give nothing, so `readPicture` must stop before
 * text recognition. The reason then depends on name and type alone: the HEIC file has an empty
 * type and is known by its ending.
 */
import { expect, test, vi } from 'vitest'
import { readPicture } from '#files/readers/picture'
import type { ReadOrder } from '#files/readers/reader'

vi.mock('#files/desk/call', () => ({ atDesk: async () => ({ id: 'sha256:a', picture: null }) }))
vi.mock('#photos/pictures', () => ({ loadPicture: async () => null }))

test.each([
  ['beach.heic', '', 'heic-unreadable'],
  ['beach.jpg', 'image/jpeg', 'read-failed'],
])('%s that no browser can draw is told as what it is', async (name, type, reason) => {
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:a', revokeObjectURL() {} }))
  const order = { file: new File(['?'], name, { type }), tell() {} } as unknown as ReadOrder
  expect(await readPicture(order)).toEqual({ status: 'unreadable', readError20: reason })
})
