import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { signOutOfServices } from '#connectors/grants'
import { readDevice, writeDevice, writeDeviceText } from '#core/device-store'
import { session, state } from '#core/state'
import { page, save } from '#core/storage'
import { useDeployment } from '#relay/deployment'
import { droppedReminders, schedulerMirrorRead20 } from '#schedule/mirror'
import { resetVexora76 } from '#settings/reset'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const asked: string[] = []

vi.mock('#connectors/grants', () => ({ signOutOfServices: vi.fn(async () => []) }))

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  freshState()
  openPage()
  useDeployment({ relay: '/relay', token: '', origin: '', liveView: '' })
  page.reload = vi.fn()
  asked.length = 0
  state.chats.a = newChat('Trip', { id: 'a' })
  state.facts = ['The user is a vegetarian']
  save()
  writeDevice('vexora_drafts103_v1', { a: 'Dear' })
  writeDeviceText('vexora_vault_id_v1', 'mine')
  writeDevice('vexora_sync76', { pushed: { a: 'x', b: 'y' } })
  writeDevice('vexora-reminders20', [{ workerId: 't1' }, { workerId: 't2' }, { text: 'local' }])
})

function relayAnswers(statusOf: (path: string) => number): void {
  vi.stubGlobal(
    'fetch',
    vi.fn(async (address: string) => {
      asked.push(address)
      const status = statusOf(address)
      if (!status) throw new TypeError('offline')
      return Response.json({ ok: true }, { status })
    }),
  )
}

const isList = (value: unknown) => value
const names = () => Object.keys(localStorage).sort()

test('a reset takes all that tells of the user, here and elsewhere, and leaves the keys of the vault', async () => {
  relayAnswers((path) => (path.includes('/history/') ? 404 : 200))
  await resetVexora76()
  expect([state.chats, state.facts, save()]).toEqual([{}, [], false])
  expect(names()).toEqual(expect.arrayContaining(['vexora_pull76', 'vexora_theme', 'vexora_vault_id_v1']))
  expect(names().filter((name) => /v6|draft|sync76|reminder/.test(name))).toEqual([])
  expect(asked.filter((path) => path.includes('/history/'))).toHaveLength(2)
  expect(asked).toEqual(expect.arrayContaining([expect.stringMatching(/connectors.journal/)]))
  expect(page.reload).toHaveBeenCalledOnce()
  vi.advanceTimersByTime(3000)
  expect(session.resetting76).toBe(false)
})

test('what is not confirmed elsewhere stays noted, and a service that keeps its sign-in is named', async () => {
  vi.mocked(signOutOfServices).mockResolvedValueOnce(['Gmail'])
  relayAnswers((path) => (/history\/[^/]+\/b$|t2$/.test(path) ? 0 : 200))
  await resetVexora76()
  expect(readDevice('vexora_sync76', isList)).toEqual({ pushed: { a: 'x', b: 'y' } })
  expect([schedulerMirrorRead20(), droppedReminders().map(({ workerId }) => workerId)]).toEqual([[], ['t2']])
  expect(readDevice('vexora_reset_stuck64', isList)).toEqual(['Gmail'])
  expect(names()).not.toContain('vexora_pull76')
})
