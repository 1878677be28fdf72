/*
 * Runs one approval from question to consumed answer over the relay's routes, while a second store
 * handle on the same data directory plants the notification whose token carries the answer. Three
 * askers then read it in turn, and the order matters because consuming deletes it.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { openStore } from '../../store'
import { keepNotification } from './push'

test('an answer from a notification reaches the device that has asked, and those paired with it, once', async () => {
  const app = localApp()
  const store = openStore(app.dataDir)
  const device = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 's1', 'X-Vexora-User-Key': 'ours' }
  const paired = { ...device, 'X-Vexo-Install': 'ins_2' }
  // Same install name as the asker but another secret, and an empty user, so neither half of the
  // ownership query may match.
  const stranger = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 'guessed', 'X-Vexora-User-Key': '' }
  const ask = async (path: string, body: object, headers = device) =>
    (await app.ask(`/relay/push/${path}`, { body, headers })).json()

  expect(await ask('approval', { approvalId: 'ap1' })).toEqual({ ok: true })
  const token = keepNotification(store, { title: 'Send it?', body: '', approvalId: 'ap1' })
  await app.request(`/relay/push/fetch?t=${token}`)
  await ask('action', { token, action: 'allow', approvalId: 'ap1' })
  store.close()

  const approvalIds = ['ap1', 'ap2', 7]
  const decisions = [{ approvalId: 'ap1', action: 'allow' }]
  expect(await ask('decisions', { approvalIds }, stranger)).toEqual({ ok: true, decisions: [] })
  // This must change nothing: the paired device still reads the answer afterwards.
  await ask('decisions/consume', { approvalIds }, stranger)
  expect(await ask('decisions', { approvalIds }, paired)).toEqual({ ok: true, decisions })
  await ask('decisions/consume', { approvalIds })
  expect(await ask('decisions', { approvalIds })).toEqual({ ok: true, decisions: [] })
})
