/*
 * Tests the backup routes through a whole local app, with a new one for each test or case. Chats
 * go in by PUT and are read back as a full list, one by one, or as news since a given change. The
 * expectations cover the separation of keys, what counts as news for a device, and what is
 * refused.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'

const mine = '/relay/history/0123456789abcdef0123456789abcdef'
const theirs = '/relay/history/fedcba9876543210fedcba9876543210'

test('a chat is stored, listed, replaced, read alone and deleted, each key for itself', async () => {
  const { ask } = localApp()
  const put = (path: string, chatId: string, chat: unknown) => ask(path, { method: 'PUT', body: { chatId, chat } })
  expect((await put(mine, 'a/b é', { title: 'First' })).ok).toBe(true)
  await put(mine, 'a/b é', { title: 'Second' })
  // In a plain object this id would set the prototype instead of a property. The route joins its
  // answer as text, so it stays an id like others.
  await put(mine, '__proto__', { v: 1 })
  await put(theirs, 'other', { title: 'Theirs' })

  const listed = await (await ask(mine)).text()
  // Compared as text, which also shows the order by id and that the second PUT replaced the first.
  expect(listed).toBe('{"ok":true,"chats":{"__proto__":{"v":1},"a/b é":{"title":"Second"}}}')
  // Encoded, the slash in the id doesn't split the path.
  const one = `${mine}/${encodeURIComponent('a/b é')}`
  expect(await (await ask(one)).json()).toEqual({ ok: true, chat: { title: 'Second' } })

  expect((await ask(one, { method: 'DELETE' })).ok).toBe(true)
  expect((await ask(one)).status).toBe(404)
  // Deleting what is already gone succeeds as well.
  expect((await ask(one, { method: 'DELETE' })).ok).toBe(true)
  expect(await (await ask(theirs)).json()).toEqual({ ok: true, chats: { other: { title: 'Theirs' } } })
})

test('a device asks for what others have stored since it last asked', async () => {
  const { ask } = localApp()
  const put = (chatId: string, chat: unknown, device?: string) =>
    ask(mine, { method: 'PUT', body: { chatId, chat, device } })
  const newsSince = async (since: number) => (await ask(`${mine}?since=${since}&device=phone`)).json()
  await put('a', { title: 'First' })
  await put('b', { title: 'Own' }, 'phone')
  const first = await newsSince(0)
  expect(first.chats).toEqual({ a: { title: 'First' } })
  // The same content again leaves the row untouched, so last stays where it was and the phone
  // hears nothing.
  await put('a', { title: 'First' })
  expect(await newsSince(first.last)).toEqual({ ok: true, last: first.last, isBehind: false, chats: {} })
  // The chat now carries the laptop's name, so what was the phone's own becomes news to it.
  await put('b', { title: 'Theirs' }, 'laptop')
  expect((await newsSince(first.last)).chats).toEqual({ b: { title: 'Theirs' } })
})

// In turn: no record at all, no chat, no chatId, and a chat that is text.
test.each([[null], [{ chatId: 'a' }], [{ chat: {} }], [{ chatId: 'a', chat: 'text' }]])(
  'refuses to store %o',
  async (body) => {
    const { ask } = localApp()
    expect((await ask(mine, { method: 'PUT', body })).status).toBe(400)
    expect(await (await ask(mine)).json()).toEqual({ ok: true, chats: {} })
  },
)

test('a request with other headers than those of the backup is refused', async () => {
  expect((await localApp().ask(mine, { headers: { 'X-Vexora-Human': '1' } })).status).toBe(400)
})
