/*
 * Runs browser actions against real session and connection state, with only the call to the worker
 * replaced, and checks both the result and the state the session is left in. Each test passes its
 * own `run` through `click`, which decides how the action ends and how long it holds the lock.
 * Session "s1" and the connection are shared by the tests and set up anew before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lv102 } from '#browser/live/record'
import { putOnScreen } from '#browser/live/session'
import { type Action, type Done, runBrowserAction, runBrowserActionBusyRetry38 } from '#browser/run-action'
import { closeSession, getSession, isSessionLocked, trackSession, unlockSession } from '#browser/sessions'
import { connectionNow, setConnectionState } from '#browser/status'
import { lvPost5 } from '#relay/live-view'

// Vitest lifts this above the imports, so `run-action.ts` gets the stub too and its ping reaches
// no network.
vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))
const worker = vi.mocked(lvPost5)

const click = (run: Action['run'] = () => ({ summary: 'Clicked "Buy".' })) =>
  runBrowserAction({ action: 'click', sessionId: 's1', run })

beforeEach(() => {
  worker.mockReset().mockResolvedValue({ ok: true })
  closeSession('s1')
  trackSession({ id: 's1', url: 'https://shop.example/' })
  setConnectionState('connected')
})

// A blank summary counts as empty and gets the usual message. In the failure `inputLocked` is
// still true because the result is built before `finally` releases the lock; the session itself is
// free once the promise settles.
test.each<[string, Done, object]>([
  ['a text', { summary: 'Clicked.' }, { ok: true, message: 'Clicked.', error: null }],
  ['nothing to read', { summary: ' ' }, { ok: true, message: 'Page had no readable text.' }],
  [
    'an ordinary failure',
    { error: 'Click failed.', code: 'ELEMENT' },
    {
      ok: false,
      message: 'Action failed.',
      inputLocked: true,
      error: { code: 'action_failed', detail: 'Click failed.', cause: 'ELEMENT' },
      observation: { outcome: 'error', meta: { error: 'Click failed.' } },
    },
  ],
])('an action that ends with %s leaves a session for the next one', async (_, done, result) => {
  expect(await click(() => done)).toMatchObject(result)
  expect(getSession('s1')).toMatchObject({ state: 'ready', lock: null })
})

test('an action that breaks off leaves no record of it, and the session can be used again', async () => {
  // A thrown error skips `observe`, hence the null observation. The state "error" is not "closed",
  // and the lock is released, so the next click goes through.
  const broken = await click(() => Promise.reject(new Error('Click failed.')))
  expect(broken).toMatchObject({ ok: false, error: { code: 'unknown', detail: 'Click failed.' }, observation: null })
  expect(getSession('s1')).toMatchObject({ state: 'error', lock: null })
  expect(await click()).toMatchObject({ ok: true })
})

test('a session that is closed or taken is refused', async () => {
  // With a working connection nothing is awaited before the lock is taken, so the first click
  // holds it by the time the second starts. The refused one returns before the `try` and so cannot
  // release a lock that is not its own.
  const first = click(() => new Promise((done) => setTimeout(done, 20, {})))
  expect((await click()).error).toMatchObject({ code: 'busy' })
  expect(isSessionLocked('s1')).toBe(true)
  await first
  closeSession('s1')
  expect((await click()).error).toMatchObject({ code: 'action_failed', detail: 'session is closed or missing' })
})

test('whoever would rather wait gets the session afterwards', async () => {
  const first = click(() => new Promise((done) => setTimeout(done, 20, {})))
  // The first attempt is refused as busy, the next comes 500 ms later, and the lock was freed
  // after about 20 ms.
  expect(await runBrowserActionBusyRetry38(click)).toMatchObject({ ok: true })
  await first
})

test('an action that has lost the session neither frees it nor says where it is', async () => {
  let end = (_: Done) => {}
  // The promise executor runs during this call, so `end` is already the real resolver when it is
  // used below.
  const first = click(() => new Promise((done) => (end = done)))
  // Taking the lock away lets the second click get its own. When the first ends, its lock no
  // longer matches, so it neither writes its old address nor releases the session.
  unlockSession('s1')
  const second = click(() => new Promise((done) => setTimeout(done, 20, { url: 'https://shop.example/new' })))
  end({ url: 'https://shop.example/old' })
  await first
  expect(isSessionLocked('s1')).toBe(true)
  await second
  expect(getSession('s1')).toMatchObject({ url: 'https://shop.example/new', lock: null })
})

test('a session that the worker no longer has is gone from the screen', async () => {
  // Puts the session on screen first, so that the null in `lv102.sessionId` shows that it was
  // removed.
  putOnScreen({
    sessionId: 's1',
    targetId: null,
    engine: '',
    url: '',
    title: '',
    viewUrl: '',
    mintedAt: 0,
    profile: 'shared',
  })
  await click(() => ({ error: 'It is gone.', code: 'SESSION_GONE' }))
  expect(lv102.sessionId).toBeNull()
  expect(getSession('s1')?.state).toBe('closed')
})

test('after a long silence the worker is asked whether the session is there, and the action goes on', async () => {
  // Only the clock is faked; real timers and promises keep working.
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.advanceTimersByTime(6 * 60_000)
  expect(connectionNow()).toMatchObject({ state: 'stale', lastError: expect.stringContaining('6 minutes') })
  // Fails the first ping only. That click returns without running and the connection stays stale,
  // so the second click pings again, succeeds and sets it to connected.
  worker.mockRejectedValueOnce(new Error('timeout'))
  expect((await click()).error).toMatchObject({ code: 'stale_connection' })
  expect(await click()).toMatchObject({ ok: true, connectionState: 'connected' })
  vi.useRealTimers()
})

test("without time left for today nothing is tried, but in the user's own Chrome", async () => {
  // For "unavailable" `askForSign` returns before it pings, so the worker is not called. The id
  // prefix "mc-" exempts a session from the connection check altogether.
  setConnectionState('unavailable', 'used up')
  expect((await click()).error).toEqual({ code: 'unavailable', detail: 'used up' })
  expect(worker).not.toHaveBeenCalled()
  trackSession({ id: 'mc-7', origin: 'mychrome' })
  expect(await runBrowserAction({ action: 'scroll', sessionId: 'mc-7', run: () => ({}) })).toMatchObject({ ok: true })
})
