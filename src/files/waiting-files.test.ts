import { beforeEach, expect, test, vi } from 'vitest'
import { session } from '#core/state'
import { attachedFiles, clearAttachments } from '#files/attachment'
import { handleFiles } from '#files/intake'
import { bringWaiting, keepWaiting } from '#files/waiting-files'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/** Here no database takes a file. */
const rows = vi.hoisted(() => new Map<string, unknown>())
vi.mock('#core/device-database', () => ({
  openBox: () => ({
    all: async () => [...rows.values()],
    get: async (id: string) => rows.get(id),
    put: async (row: { id: string }) => rows.set(row.id, row),
    remove: async (id: string) => rows.delete(id),
  }),
}))

beforeEach(() => {
  freshState()
  openPage()
  clearAttachments()
  keepWaiting()
})

/** With the page, what it holds is gone. */
async function reload(): Promise<string[]> {
  await vi.waitFor(() => expect(attachedFiles.every(({ status }) => status !== 'loading')).toBe(true))
  keepWaiting()
  await new Promise((later) => setTimeout(later, 50))
  attachedFiles.length = 0
  await bringWaiting()
  return attachedFiles.map(({ name, text }) => `${name}: ${text}`)
}

const attach = () => handleFiles([new File(['Paint 24'], 'prices.txt', { type: 'text/plain' })])

test('a file that waits in the composer is there again after a reload, and not once it was sent', async () => {
  await attach()
  expect(await reload()).toEqual(['prices.txt: Paint 24'])
  clearAttachments()
  expect(await reload()).toEqual([])
})

test('one that is still being read is begun anew, until the page has failed with it twice', async () => {
  const failing = async () => {
    attachedFiles[0]!.status = 'loading'
    keepWaiting()
    await new Promise((later) => setTimeout(later, 50))
    attachedFiles.length = 0
    await bringWaiting()
    return attachedFiles.map(({ name }) => name)
  }
  await attach()
  expect([await failing(), await failing(), await failing()]).toEqual([['prices.txt'], ['prices.txt'], []])
  await attach()
  expect(await failing()).toEqual(['prices.txt'])
})

test('a temporary chat leaves no file behind', async () => {
  session.isTemporary = true
  await attach()
  expect(await reload()).toEqual([])
  session.isTemporary = false
})
