/*
 * Checks that rehydratePdfCards185 gives a stored PDF a fresh blob address, asks the store once
 * for each lost one, and marks those it can't bring back as missing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { isFileMissing, rehydratePdfCards185 } from '#chats/messages/pdf-links'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { blobRegistry } from '#files/blobs'

const card = (pdfStoreId76: string, fields: Partial<Message> = {}): Message => ({
  role: 'assistant',
  content: '',
  ts: 1,
  pdfStoreId76,
  ...fields,
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  URL.createObjectURL = vi.fn(() => 'blob:new')
})

test('lost downloads come back once, each by itself', async () => {
  // '§' is not base64, so atob throws on it, and that message counts as missing without holding
  // back the others.
  const records: Record<string, { text: string }> = { good: { text: btoa('%PDF') }, broken: { text: '§' } }
  late.fileStore20 = { get: vi.fn(async (id) => records[id] ?? null) }
  const messages = [
    card('good'),
    card('broken'),
    card('missing'),
    card('live', { pdfBlobUrl: 'blob:old' }),
    card('failed', { pdfStoreFailed76: true }),
  ]
  const chat = newChat('t', { messages })
  state.currentChatId = chat.id
  rehydratePdfCards185(chat)
  // The first call notes each id before its first await, so this second one finds nothing left to
  // ask for.
  rehydratePdfCards185(chat)
  await vi.waitFor(() => expect(messages[0]!.pdfBlobUrl).toBeDefined())
  // Good, broken and missing are asked for; live still has its address, and failed is passed over
  // for its flag.
  expect(late.fileStore20.get).toHaveBeenCalledTimes(3)
  expect(messages.map((message) => message.pdfBlobUrl)).toEqual([
    'blob:new',
    undefined,
    undefined,
    'blob:old',
    undefined,
  ])
  await vi.waitFor(() => expect(messages.map(isFileMissing)).toEqual([false, true, true, false, false]))
  expect(blobRegistry.get('blob:new')).toMatchObject({ type: 'application/pdf', size: 4 })
})
