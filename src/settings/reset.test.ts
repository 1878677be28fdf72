/*
 * Tests the whole reset against a faked `fetch`, looking at what is left in the state, in
 * `localStorage` and on the server. `beforeEach` fills the device with a chat, a fact, a draft, a
 * vault id, a sync record and reminders. Each test then chooses how the relay answers through
 * `relayAnswers`, runs the reset and compares what remains. The second test goes further and
 * pushes to a local relay before and after.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { signOutOfServices } from '#connectors/check-and-sign-out'
import { syncPush76 } from '#core/backup'
import { readDevice, writeDevice, writeDeviceText } from '#core/device-store'
import { claimMainTab } from '#core/main-tab'
import { pairFromCode150 } from '#core/pairing'
import { endOffer } from '#core/restore-answer'
import { session, state } from '#core/state'
import { page, save } from '#core/storage'
import { syncKey150 } from '#core/sync-key'
import { useDeployment } from '#relay/deployment'
import { loadNodes76 } from '#relay/nodes'
import { emptyNote } from '#rules/records/life-records'
import { droppedReminders, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { resetVexora76 } from '#settings/reset'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

/**
 * The addresses asked for through the faked `fetch`, in order. The list is shared, so it is
 * emptied before each test.
 */
const asked: string[] = []

vi.mock('#connectors/check-and-sign-out', () => ({ signOutOfServices: vi.fn(async () => []) }))

beforeEach(() => {
  // Only `setTimeout` is faked: promises go on by themselves, while the wait at the end of the
  // reset stands still until a test moves it.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  freshState()
  openPage()
  useDeployment({ relay: '/relay', token: '', origin: '', liveView: '' })
  // With the reload replaced, the page stays, and the tests can look at what the reset has left.
  page.reload = vi.fn()
  asked.length = 0
  state.chats.a = newChat('Trip', { id: 'a' })
  state.facts = ['The user is a vegetarian']
  save()
  writeDevice('vexora_drafts103_v1', { a: 'Dear' })
  writeDeviceText('vexora_vault_id_v1', 'mine')
  // Two ids count as pushed, so one relay base gets two deletions, for `a` and for `b`.
  writeDevice('vexora_sync76', { pushed: { a: 'x', b: 'y' } })
  // Two reminders have a `workerId` and one has none, so that both kinds go through the reset.
  writeDevice('vexora-reminders20', [{ workerId: 't1' }, { workerId: 't2' }, { text: 'local' }])
})

function relayAnswers(statusOf: (path: string) => number): void {
  vi.stubGlobal(
    'fetch',
    vi.fn(async (address: string) => {
      asked.push(address)
      const status = statusOf(address)
      // A status of 0 stands for no connection: the promise fails with a `TypeError`, as that of a
      // real `fetch` does.
      if (!status) throw new TypeError('offline')
      return Response.json({ ok: true }, { status })
    }),
  )
}

const isList = (value: unknown) => value
const names = () => Object.keys(localStorage).sort()

test('a reset takes all that tells of the user, here and elsewhere, and leaves the keys of the vault', async () => {
  // A copy that isn't there counts as deleted: although each history address answers 404, the sync
  // record is expected to be gone below.
  relayAnswers((path) => (path.includes('/history/') ? 404 : 200))
  state.pushEnabled153 = true
  await resetVexora76()
  // The faked timer has not run yet, so the reset is still under way, and `save()` must refuse to
  // write.
  expect([state.chats, state.facts, save()]).toEqual([{}, [], false])
  expect(names()).toEqual(expect.arrayContaining(['vexora_pull76', 'vexora_theme', 'vexora_vault_id_v1']))
  expect(names().filter((name) => /v6|draft|sync76|reminder/.test(name))).toEqual([])
  expect(asked.filter((path) => path.includes('/history/'))).toHaveLength(2)
  // Whoever gets the device is not reminded of what its former user has to do.
  for (const path of [/connectors.journal/, /push.unsubscribe/])
    expect(asked).toEqual(expect.arrayContaining([expect.stringMatching(path)]))
  expect(page.reload).toHaveBeenCalledOnce()
  // As long as `untilLoaded` in the reset; after it the page that is still there may save again.
  vi.advanceTimersByTime(3000)
  expect(session.resetting76).toBe(false)
})

test('on paired devices nothing goes that this one had, also when their server was away', async () => {
  vi.useRealTimers()
  const app = reachLocalRelay({})
  await Promise.all([claimMainTab(), loadNodes76()])
  pairFromCode150('ABCDEFGH23')
  endOffer()
  // Replaces the record from `beforeEach`, so that `a` doesn't pass for a chat that was pushed
  // already.
  writeDevice('vexora_sync76', {})
  state.chats = { a: savedChat('a', ['Hello']) }
  state.notes74 = [{ ...emptyNote(), id: 'n', text: 'Tea' }]
  save()
  await syncPush76()
  // Kept to be put back after the reset, during which each request through `fetch` fails.
  const reach = fetch
  relayAnswers(() => 0)
  await resetVexora76()
  vi.stubGlobal('fetch', reach)
  // Stands for the page loaded anew; what the reset noted on the device has to carry the deletion
  // into the next push.
  freshState()
  await loadNodes76()
  await syncPush76()
  const answer = await app.ask(`/relay/history/${syncKey150()}`)
  const { chats } = await answer.json()
  expect(chats['__plans:paired'].notes74).toMatchObject([{ text: 'Tea' }])
  // Each deletion names the last message that is to go.
  expect(chats.__gone150?.chats ?? []).toEqual([{ id: 'a', last: '' }])
  expect([state.chats, state.notes74]).toEqual([{}, []])
})

test('what is not confirmed elsewhere stays noted, and a service that keeps its sign-in is named', async () => {
  // Holds for one call; after that the mock gives its empty list again.
  vi.mocked(signOutOfServices).mockResolvedValueOnce(['Gmail'])
  // Fails just for the history copy of `b` and for addresses that end in `t2`; all others answer
  // 200.
  relayAnswers((path) => (/history\/[^/]+\/b$|t2$/.test(path) ? 0 : 200))
  await resetVexora76()
  // One failure keeps the whole record, with `a` in it too, because `deleteCopies` returns before
  // it removes anything.
  expect(readDevice('vexora_sync76', isList)).toEqual({ pushed: { a: 'x', b: 'y' } })
  expect([schedulerMirrorRead20(), droppedReminders().map(({ workerId }) => workerId)]).toEqual([[], ['t2']])
  expect(readDevice('vexora_reset_stuck64', isList)).toEqual(['Gmail'])
  expect(names()).not.toContain('vexora_pull76')
})
