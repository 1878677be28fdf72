import { beforeEach, expect, test, vi } from 'vitest'
import type { Chat, Message } from '#core/records'

const STORAGE = 'vexora_v6'

/** Each test is a page of its own: the module keeps what its tab last read. */
async function openTab() {
  vi.resetModules()
  const { state, session } = await import('#core/state')
  const storage = await import('#core/storage')
  const { late } = await import('#core/late')
  storage.page.reload = vi.fn()
  return { state, session, late, ...storage }
}

function chat(id: string, fields: Partial<Chat> = {}): Chat {
  const blank = { title: id, messages: [], pinned: false, projectId: null, ephemeral: false, model76: null }
  return { id, ...blank, channel76: 'personal', created: 1, updated: 1, ...fields }
}

const said = (content: string): Message => ({ role: 'user', content, ts: 1 })
const stored = () => JSON.parse(localStorage.getItem(STORAGE) ?? 'null')

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

test('the saved text holds every field in order, and nothing that ends with the page', async () => {
  const { state, save } = await openTab()
  const card = { ...said('here'), pdfBlobUrl: 'blob:x' }
  state.chats = { a: chat('a', { messages: [card] }), t: chat('t', { ephemeral: true, messages: [said('secret')] }) }
  state.r6OutboxRows20 = Array.from({ length: 150 }, (_, index) => ({ id: String(index + 1) }))
  expect(save()).toBe(true)

  const blob = stored()
  const names = Object.keys(blob)
  expect(names).toHaveLength(75)
  expect([names[0], blob.formatVersion, names.at(-1)]).toEqual(['formatVersion', 4, 't'])
  expect(Object.keys(blob.chats)).toEqual(['a'])
  expect(blob.r6Outbox.map((row: { id: string }) => row.id)).toEqual(
    Array.from({ length: 100 }, (_, index) => String(index + 51)),
  )
  expect(localStorage.getItem(STORAGE)).not.toMatch(/pdfBlobUrl|secret/)
  expect(card.pdfBlobUrl).toBe('blob:x')
})

test('what is saved comes back, and an open chat that is gone does not', async () => {
  const first = await openTab()
  first.state.chats = { a: chat('a', { messages: [said('hello')] }) }
  first.state.currentChatId = 'a'
  first.state.tone20 = 'warm'
  first.save()
  const second = await openTab()
  second.load()
  expect(second.state).toMatchObject({ currentChatId: 'a', tone20: 'warm', voice76: 'vexo' })
  expect(second.state.chats.a?.messages[0]?.content).toBe('hello')

  localStorage.setItem(STORAGE, JSON.stringify({ ...stored(), currentChatId: 'lost' }))
  const third = await openTab()
  third.load()
  expect(third.state.currentChatId).toBe(null)
})

test('while a temporary chat is open, everything but that chat is saved', async () => {
  const { state, session, save } = await openTab()
  state.chats = { a: chat('a'), t: chat('t', { ephemeral: true }) }
  state.currentChatId = 't'
  session.isTemporary = true
  state.chats.a!.messages.push(said('landed meanwhile'))
  expect(save()).toBe(true)
  expect(stored()).toMatchObject({ currentChatId: null, chats: { a: { messages: [{ content: 'landed meanwhile' }] } } })
})

test.each([
  ['{"chats":{"a":', 'unreadable'],
  ['null', 'unreadable'],
  ['{"formatVersion":5,"chats":{}}', 'newer'],
  ['{"formatVersion":0}', 'unreadable'],
])('a state that this app cannot use stays as it is: %s', async (text, reason) => {
  localStorage.setItem(STORAGE, text)
  const tab = await openTab()
  tab.late.showSavingHeld = vi.fn()
  tab.load()
  tab.state.chats = { b: chat('b') }
  expect(tab.save()).toBe(false)
  expect(localStorage.getItem(STORAGE)).toBe(text)
  expect(tab.late.showSavingHeld).toHaveBeenCalledWith(reason)
})

test('an older state is copied before it is migrated', async () => {
  const text = JSON.stringify({ chats: { a: chat('a') }, textSize76: 'l' })
  localStorage.setItem(STORAGE, text)
  const tab = await openTab()
  tab.load()
  expect(tab.state.textSize76).toBe(56)
  expect(localStorage.getItem(tab.MIGRATION_COPY)).toBe(text)
  expect(tab.save()).toBe(true)
  expect(stored().formatVersion).toBe(4)
})

test('without room for the copy, nothing is saved until it lies elsewhere', async () => {
  const text = JSON.stringify({ chats: { a: chat('a') } })
  localStorage.setItem(STORAGE, text)
  const tab = await openTab()
  refuse((key) => key === tab.MIGRATION_COPY)
  tab.load()
  expect(tab.save()).toBe(false)
  expect(localStorage.getItem(STORAGE)).toBe(text)
  await vi.waitFor(() => expect(stored().formatVersion).toBe(4))
  const { readCopy } = await import('#core/copies')
  expect(await readCopy('before-migration')).toBe(text)
})

test('a full store keeps the old text, says so, and the next save that fits ends the warning', async () => {
  const tab = await openTab()
  const shown = vi.fn()
  tab.late.showStorageFull54 = () => shown('full')
  tab.late.hideStorageFull54 = () => shown('fine')
  tab.state.chats = { a: chat('a') }
  tab.save()
  const before = localStorage.getItem(STORAGE)
  const store = refuse(() => true)
  tab.state.chats.b = chat('b')
  expect(tab.save()).toBe(false)
  expect(localStorage.getItem(STORAGE)).toBe(before)
  store.mockRestore()
  expect(tab.save()).toBe(true)
  expect(Object.keys(stored().chats)).toEqual(['a', 'b'])
  expect(shown.mock.calls.flat()).toEqual(['fine', 'full', 'fine'])
})

test('a full store gives up the room of the former version’s copy, which is kept elsewhere', async () => {
  const tab = await openTab()
  const former = 'x'.repeat(3_000_000)
  localStorage.setItem(tab.MIGRATION_COPY, former)
  tab.state.chats = { a: chat('a', { messages: [said('y'.repeat(3_000_000))] }) }
  expect(tab.save()).toBe(false)
  await vi.waitFor(() => expect(stored().chats).toHaveProperty('a'))
  const { readCopy } = await import('#core/copies')
  expect(await readCopy('before-migration')).toBe(former)
})

test.each([
  ['a fifth of the room is left', 4_000_000, 0],
  ['it gets close', 4_300_000, 1],
])('whether the user is warned when %s', async (_, length, times) => {
  const tab = await openTab()
  tab.late.showStorageNearlyFull = vi.fn()
  tab.state.chats = { a: chat('a', { messages: [said('x'.repeat(length))] }) }
  expect(tab.save()).toBe(true)
  expect(tab.late.showStorageNearlyFull).toHaveBeenCalledTimes(times)
})

test('two tabs: neither undoes the other', async () => {
  const first = await openTab()
  first.state.chats = { a: chat('a'), b: chat('b'), c: chat('c') }
  first.save()
  const second = await openTab()
  second.load()

  second.state.chats.a!.messages.push(said('from the second'))
  delete second.state.chats.b
  second.state.chats.c = chat('c', { title: 'older', updated: 5 })
  second.state.assistantName76 = 'Nova'
  second.save()

  first.state.chats.c = chat('c', { title: 'newer', updated: 9 })
  first.state.chats.d = chat('d')
  first.state.tone20 = 'warm'
  expect(first.save()).toBe(true)

  expect(stored()).toMatchObject({
    assistantName76: 'Nova',
    tone: 'warm',
    chats: { a: { messages: [{ content: 'from the second' }] }, c: { title: 'newer' }, d: { id: 'd' } },
  })
  expect(stored().chats).not.toHaveProperty('b')
  expect(second.followOtherTabs()).toBe(true)
  expect(second.state).toMatchObject({ tone20: 'warm', chats: { c: { title: 'newer' }, d: {} } })
})

test('what another tab writes before it has seen this one’s words takes none of them away', async () => {
  const first = await openTab()
  first.state.chats = { a: chat('a', { messages: [said('Lakes?')] }) }
  first.save()
  const second = await openTab()
  second.load()
  const former = localStorage.getItem(STORAGE)
  second.state.chats.a!.messages.push({ ...said('Deep ones?'), id20: 'x' })
  second.save()
  const late = vi.spyOn(Storage.prototype, 'getItem').mockReturnValue(former)
  first.state.tone20 = 'warm'
  first.save()
  late.mockRestore()
  second.followOtherTabs()
  expect(second.state.chats.a!.messages).toHaveLength(2)
  expect(second.state.tone20).toBe('warm')
  await vi.waitFor(() => expect(stored()).toMatchObject({ tone: 'warm', chats: { a: { messages: [{}, {}] } } }))
})

test('after a reset in another tab this one writes nothing', async () => {
  const tab = await openTab()
  tab.state.chats = { a: chat('a') }
  tab.save()
  localStorage.setItem('vexora_reset_mark', 'new')
  localStorage.removeItem(STORAGE)
  expect(tab.save()).toBe(false)
  expect(localStorage.getItem(STORAGE)).toBe(null)
  expect(tab.page.reload).toHaveBeenCalledOnce()
  const { writeDevice } = await import('#core/device-store')
  expect([writeDevice('vexora_drafts103_v1', 'secret'), writeDevice('vexora_pull76', 'done')]).toEqual([false, true])
})

test('what the browser clears under an open page is put back, also after an earlier reset', async () => {
  localStorage.setItem('vexora_reset_mark', 'old')
  localStorage.setItem('vexora_nodekey76', 'mine')
  const tab = await openTab()
  tab.load()
  tab.state.chats = { a: chat('a') }
  tab.save()
  localStorage.clear()
  localStorage.setItem('vexora_nodekey76', 'made anew')
  tab.followOtherTabs()
  await vi.waitFor(() => expect(Object.keys(stored()?.chats ?? {})).toEqual(['a']))
  expect(localStorage.getItem('vexora_nodekey76')).toBe('mine')
  expect(tab.page.reload).not.toHaveBeenCalled()
})

test('a tab that builds one app keeps only its own record', async () => {
  const tab = await openTab()
  tab.state.chats = { a: chat('a') }
  tab.save()
  const before = localStorage.getItem(STORAGE)
  window.__vexoraBuildRunner20 = { chatId: 'a', jobId: 'j1/x', baseMessageCount: 0 }
  tab.late.runnerPayload = () => ({ jobId: 'j1/x' })
  delete tab.state.chats.a
  tab.save()
  delete window.__vexoraBuildRunner20
  expect(localStorage.getItem(STORAGE)).toBe(before)
  expect(localStorage.getItem('vexora-build-runner-v20:j1%2Fx')).toBe('{"jobId":"j1/x"}')
})

test('an older state that another tab brings in is taken over, with a copy', async () => {
  const tab = await openTab()
  tab.late.showSavingHeld = vi.fn()
  tab.state.chats = { a: chat('a') }
  tab.save()
  const imported = JSON.stringify({ formatVersion: 3, chats: { b: chat('b') } })
  localStorage.setItem(STORAGE, imported)
  tab.state.tone20 = 'warm'
  expect(tab.save()).toBe(true)
  expect(stored()).toMatchObject({ formatVersion: 4, tone: 'warm' })
  expect([Object.keys(stored().chats), localStorage.getItem(tab.MIGRATION_COPY)]).toEqual([['b'], imported])
  expect(tab.late.showSavingHeld).not.toHaveBeenCalled()
})

test('once the user has settled in another tab what to do, this one begins anew', async () => {
  localStorage.setItem(STORAGE, '{broken')
  const tab = await openTab()
  tab.load()
  tab.watchOtherTabs()
  vi.useFakeTimers()
  const write = (text: string) => {
    localStorage.setItem(STORAGE, text)
    window.dispatchEvent(new StorageEvent('storage', { key: STORAGE }))
    vi.runAllTimers()
  }
  write('{still broken')
  expect(tab.page.reload).not.toHaveBeenCalled()
  write('{"formatVersion":4,"chats":{}}')
  expect(tab.page.reload).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

test('a store that can’t be read for a moment is no reset', async () => {
  const tab = await openTab()
  tab.state.chats = { a: chat('a') }
  tab.save()
  const read = vi.spyOn(Storage.prototype, 'getItem').mockImplementation(() => {
    throw new DOMException('locked', 'SecurityError')
  })
  expect(tab.save()).toBe(false)
  read.mockRestore()
  expect(tab.page.reload).not.toHaveBeenCalled()
  expect(tab.save()).toBe(true)
})

test('what breaks off because the page is left is not stored', async () => {
  const tab = await openTab()
  tab.saveOnLeaving()
  tab.state.tone20 = 'warm'
  dispatchEvent(new Event('pagehide'))
  tab.state.chats = { a: chat('a', { title: 'Failed' }) }
  expect([tab.save(), stored().tone, stored().chats]).toEqual([false, 'warm', {}])
  dispatchEvent(new Event('pageshow'))
  expect(tab.save()).toBe(true)
})

test('the browser is asked to keep the chats once there is one', async () => {
  const persist = vi.fn().mockResolvedValue(true)
  vi.stubGlobal('navigator', { storage: { persist } })
  const { state, save } = await openTab()
  state.chats = { a: chat('a'), t: chat('t', { ephemeral: true, messages: [said('secret')] }) }
  save()
  expect(persist).not.toHaveBeenCalled()
  state.chats.a!.messages.push(said('hello'))
  save()
  state.tone20 = 'warm'
  save()
  expect(persist).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
})

function refuse(key: (key: string) => boolean) {
  const write = Storage.prototype.setItem
  return vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, name, value) {
    if (key(name)) throw new DOMException('full', 'QuotaExceededError')
    write.call(this, name, value)
  })
}
