/*
 * Checks through the routes that an open chat is shared by user key rather than by install, and
 * that a refused post changes nothing.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'

test('the open chat is known to the devices of its user alone', async () => {
  const app = localApp()
  const device = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 's1', 'X-Vexora-User-Key': 'ours' }
  const paired = { ...device, 'X-Vexo-Install': 'ins_2' }
  const stranger = { ...device, 'X-Vexora-User-Key': 'theirs' }
  const ask = async (headers: Record<string, string>, body?: object) =>
    (await app.ask('/relay/api/sessions/active', { headers, body })).json()
  expect(await ask(device, { chatId: 'c_1' })).toEqual({ ok: true })
  expect(await ask(device, { chatId: 7 })).toMatchObject({ ok: false })
  // The 7 was refused before anything was written, so c_1 still stands, and another install with
  // the same key reads it.
  expect(await ask(paired)).toEqual({ ok: true, chatId: 'c_1' })
  expect(await ask(stranger)).toEqual({ ok: true, chatId: null })
  expect(await ask({})).toMatchObject({ ok: false })
  expect((await app.ask('/relay/api/events', { body: { type: 'message' } })).status).toBe(204)
})
