/*
 * Plays the browser side of the transport and checks what it sends and how it reads the replies,
 * with fake timers in place of real waits. A test sets a reply for an action in
 * `extension.answers`, gives a command, and then looks at the outcome and at `extension.sent`. ID,
 * task, page version and approval live in module variables that outlast a test; the first three
 * are set anew before each one, while an approval stays until a matching command uses it up. The
 * last tests use the lasting port, where replies find their callers by request ID.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { extensionId, type PlayedExtension, playExtension } from '#browser/chrome/extension.fixture'
import { type MyChrome, myChrome, publishMyChrome } from '#browser/chrome/my-chrome'
import { send } from '#browser/chrome/transport'

let extension: PlayedExtension

beforeEach(() => {
  vi.useFakeTimers()
  extension = playExtension()
  myChrome.configure(extensionId)
  // Without an argument, task and version are emptied, so no `requestId` or `snapshotVersion` from
  // an earlier test gets into a message.
  myChrome.setTaskId()
  myChrome.setSnapshotVersion()
})
afterEach(() => {
  // A port left open would be used again by the next `connectPort`, and the count of opened ports
  // in a later test would be off.
  myChrome.disconnectPort()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** How a command has failed. */
const failure = (work: Promise<unknown>) =>
  work.then(
    () => 'no failure',
    ({ mcCode, mcDetail, message, approvalId, reconciledTab }) => ({
      ...{ mcCode, mcDetail },
      ...(message !== mcDetail && { message }),
      ...(approvalId && { approvalId }),
      ...(reconciledTab && { reconciledTab }),
    }),
  )

test('an id is kept as Chrome writes it, and a wrong one replaces none that was right', () => {
  expect(myChrome.configure(`  ${extensionId.toUpperCase()} `)).toBe(true)
  expect(myChrome.isConfigured()).toBe(true)
  // One letter too few, a letter outside Chrome's range of a to p, and nothing at all.
  expect([extensionId.slice(1), extensionId.replace('a', 'q'), ''].map(myChrome.validId)).toEqual([false, false, false])
  // A wrong ID isn't ignored: `configure` stores the empty text that the check gave back, so the
  // good ID from before is gone.
  expect(myChrome.configure(extensionId.slice(1))).toBe(false)
  expect(myChrome.isConfigured()).toBe(false)
})

test('nothing is sent without an id, without an extension, or for somebody who has stopped', async () => {
  // No question with this ID has been noted yet, so this yes is bound to the action's name alone
  // and fits a click on whichever tab.
  myChrome.approve({ id: 'a1', decision: 'once', action: 'click' })
  const stopped = AbortSignal.abort()
  expect(await failure(myChrome.send('click', {}, stopped))).toMatchObject({ mcCode: 'cancelled' })
  myChrome.configure('')
  expect(await failure(myChrome.listTabs())).toEqual({
    mcCode: 'extension_id_missing',
    mcDetail: 'No extension ID saved yet.',
  })
  myChrome.configure(extensionId)
  // Taking `chrome` away works in the middle of a test because `messaging` looks it up at each
  // use.
  vi.stubGlobal('chrome', undefined)
  expect(await failure(myChrome.listTabs())).toMatchObject({ mcCode: 'extension_unavailable' })
  expect(await myChrome.getConnectionState()).toBe('unavailable')
  vi.stubGlobal('chrome', { runtime: extension.runtime })
  // The failures above are thrown before `approvalFor` runs, so nothing went out and the yes is
  // still there for the click below.
  expect(extension.sent).toEqual([])
  extension.answers.click = { ok: true }
  await myChrome.click(1, { x: 1, y: 2 })
  expect(extension.sent[0]!.params._approval).toEqual({ id: 'a1', decision: 'once' })
})

// Only `ok === true` passes, so the text "true" is a refusal. The detail falls back from `detail`
// to `error` to a fixed sentence: with `error: 'paused'` alone, both code and detail are "paused".
test.each<[string, unknown, object]>([
  [
    'a refusal without a code',
    { ok: false },
    { mcCode: 'action_failed', mcDetail: 'The extension refused the action.' },
  ],
  ['"true" as a text', { ok: 'true' }, { mcCode: 'action_failed', mcDetail: 'The extension refused the action.' }],
  ['a code alone', { ok: false, error: 'paused' }, { mcCode: 'paused', mcDetail: 'paused' }],
  [
    'a question',
    { ok: false, error: 'approval_needed', detail: 'Ask', approvalId: 'a7' },
    { mcCode: 'approval_needed', mcDetail: 'Ask', approvalId: 'a7' },
  ],
  ['nothing', null, { mcCode: 'extension_unreachable', mcDetail: 'The extension answered with nothing.' }],
  ['a broken line', new Error('No listener'), { mcCode: 'extension_unreachable', mcDetail: 'No listener' }],
])('the answer is %s', async (_, answer, expected) => {
  extension.answers.click = answer
  expect(await failure(myChrome.click(7, { text: 'Buy' }))).toEqual(expected)
})

test('what makes no sense in an answer is left out, and all else comes as it was', async () => {
  const tabs = [{ id: 7, url: 'https://a.example/', title: 'A', pinned: true }, 'tab', { id: 'x', url: 8 }]
  extension.answers.listTabs = { ok: true, tabs, more: 1 }
  // The bare text is dropped from the list, while the record with a wrong `id` and `url` keeps its
  // place as an empty object. Fields that the reader doesn't know, `pinned` and `more`, come
  // through.
  expect(await myChrome.listTabs()).toEqual({ ok: true, tabs: [tabs[0], {}], more: 1 })
})

test('a click that gets no answer, while the extension lives, may have gone through', async () => {
  extension.answers.listTabs = { ok: true, tabs: [{ id: 7, url: 'https://a.example/cart', title: 'Cart' }] }
  // There is no reply set for `click`, so the command stays open until the limit of 120,000 ms.
  const end = failure(myChrome.click(7, { x: 1, y: 1 }))
  await vi.advanceTimersByTimeAsync(119_999)
  expect(extension.sent).toHaveLength(1)
  // This last millisecond reaches the limit. `whyLate` then asks for the status, and only because
  // that is answered does it ask for the tabs and look for tab 7.
  await vi.advanceTimersByTimeAsync(1)
  expect(await end).toEqual({
    mcCode: 'action_timeout',
    message: 'The action did not finish in time — it may still have gone through.',
    mcDetail:
      'The action did not finish in time — the tab is now at https://a.example/cart, so the step may still have gone through. Check the page before trying it again.',
    reconciledTab: { id: 7, url: 'https://a.example/cart', title: 'Cart' },
  })
  // It was sent once.
  expect(extension.sent.map(({ action }) => action)).toEqual(['click', 'getStatus', 'listTabs'])
})

test('an extension that says nothing at all is not there', async () => {
  // This takes away the status reply as well, which the test before relied on.
  extension.answers = {}
  const end = failure(myChrome.click(7, { x: 1, y: 1 }))
  // 120,000 ms for the click and 5,000 ms for the status probe after it.
  await vi.advanceTimersByTimeAsync(125_000)
  expect(await end).toEqual({
    mcCode: 'extension_unreachable',
    mcDetail: 'The extension did not answer in time.',
  })
  const state = myChrome.getConnectionState()
  await vi.advanceTimersByTimeAsync(125_000)
  // It is "error" and not "timeout", since the code is `extension_unreachable` and the words "did
  // not answer in time" don't match the pattern for timeouts.
  expect(await state).toBe('error')
})

test('whoever stops waits no longer', async () => {
  const stop = new AbortController()
  const end = failure(myChrome.send('click', { tabId: 7 }, stop.signal))
  stop.abort()
  expect(await end).toMatchObject({ mcCode: 'cancelled' })
  // Stopping must also clear the timer of 120 seconds, and it starts no probe, because a cancelled
  // wait is rejected and not taken as late.
  expect(vi.getTimerCount()).toBe(0)
})

test('a yes rides once, on the command that it is about', async () => {
  const refused = { ok: false, error: 'approval_needed', approvalId: 'a1' }
  Object.assign(extension.answers, { click: refused, type: { ok: true } })
  // The refusal files click, task mc-7 and tab 7 under a1, and the yes given below is held to all
  // three.
  await failure(send('click', { tabId: 7 }, { taskId: 'mc-7' }))
  extension.answers.click = { ok: true }
  expect(myChrome.approve({ id: 'a1', decision: 'always', action: 'click' })).toBe(true)
  // A yes without an action is turned down and leaves the one before it in place.
  expect(myChrome.approve({ id: 'a1' } as never)).toBe(false)
  await send('type', { tabId: 7 }, { taskId: 'mc-7' })
  await send('click', { tabId: 8 }, { taskId: 'mc-7' })
  await send('click', { tabId: 7 }, { taskId: 'mc-9' })
  await send('click', { tabId: 7 }, { taskId: 'mc-7' })
  await send('click', { tabId: 7 }, { taskId: 'mc-7' })
  const tokens = extension.sent.slice(1).map(({ params }) => params._approval)
  // The refused click is sliced off. The next three differ in action, tab and task, so they
  // neither carry the yes nor use it up; the fourth fits and takes it, and the same command again
  // goes without.
  expect(tokens).toEqual([undefined, undefined, undefined, { id: 'a1', decision: 'always' }, undefined])
})

test('a place in a page goes with the version of the page that it was read from', async () => {
  const versionOf = async (action: string, params = {}) => {
    await failure(myChrome.send(action, params))
    return extension.sent.at(-1)!.params.snapshotVersion
  }
  Object.assign(extension.answers, { click: { ok: true }, scroll: { ok: true } })
  myChrome.setSnapshotVersion('7')
  // The text "7" is sent as a number, and only with actions in `STALE_SENSITIVE110`, to which
  // `scroll` doesn't belong.
  expect([await versionOf('click'), await versionOf('scroll')]).toEqual([7, undefined])
  // A version among the parameters wins, as they are spread after the current one.
  expect(await versionOf('click', { snapshotVersion: 5 })).toBe(5)
  // Empty text has to be caught before the conversion, since `Number('')` is 0 and would pass for
  // a version.
  myChrome.setSnapshotVersion('')
  expect(await versionOf('click')).toBeUndefined()
})

// The order of the checks counts: a foreign ID, at the top or inside `status`, comes before
// paused, and paused before connected. With no `status` the defaults say not connected. The
// unknown code "odd" becomes "timeout" through its wording alone.
test.each<[object, string]>([
  [{ ok: true, extensionId: 'p'.repeat(32), status: { connected: true } }, 'stale_id'],
  [{ ok: true, status: { connected: true, extensionId: 'p'.repeat(32) } }, 'stale_id'],
  [{ ok: true, extensionId, status: { connected: true, paused: true } }, 'paused'],
  [{ ok: true, status: { connected: true } }, 'connected'],
  [{ ok: true }, 'not_connected'],
  [{ ok: false, error: 'paused' }, 'paused'],
  [{ ok: false, error: 'odd', detail: 'It timed out' }, 'timeout'],
  [new Error('Gone'), 'error'],
])('%j is "%s"', async (answer, state) => {
  extension.answers.getStatus = answer
  expect(await myChrome.getConnectionState()).toBe(state)
})

test('each state has its line, and an unknown one that of an extension which is not there', () => {
  expect(myChrome.statusLine('paused')).toContain('tap Resume')
  // Every plain object inherits `toString`, so a lookup without `Object.hasOwn` would give back a
  // function here.
  expect(myChrome.statusLine('toString')).toBe(myChrome.statusLine('unavailable'))
})

test('the first of two that are published stays', () => {
  const page = globalThis as { Vexora?: { myChrome?: MyChrome; myChrome19?: MyChrome } }
  const first = {} as MyChrome
  page.Vexora = { myChrome: first }
  publishMyChrome()
  expect(page.Vexora).toEqual({ myChrome: first, myChrome19: first })
  // It was assigned directly and not stubbed, so `unstubAllGlobals` would leave it for the tests
  // that follow.
  delete page.Vexora
})

// The lasting connection.

test('pictures and answers come in any order, each to whoever waits for it', async () => {
  // No port is open yet, so this also shows that the tab is checked before the connection.
  expect(await failure(myChrome.startStream(-1))).toMatchObject({ mcCode: 'bad_tab' })
  expect(await failure(myChrome.startStream(7))).toMatchObject({ mcCode: 'stream_needs_port' })
  await myChrome.connectPort()
  await myChrome.connectPort()
  expect(extension.port.opened).toBe(1)
  const frames: unknown[] = []
  myChrome.onFrame((frame: unknown) => frames.push(frame))
  const [first, second] = [myChrome.startStream(7, { fps: 2 }), failure(myChrome.pauseStream(7))]
  const [one, two] = extension.port.posted.map(({ requestId }) => requestId)
  expect([one, two]).toEqual([expect.stringMatching(/^p110-\d+-\d+$/), expect.stringMatching(/^p110-\d+-\d+$/)])
  const frame = { type: 'vexora-frame', dataUrl: 'data:' }
  // None of these may settle a waiting call: an empty message, a reply to a request that nobody
  // made, and a picture, which goes to the listener.
  for (const message of [null, { type: 'vexora-result', requestId: 'other', ok: true }, frame]) {
    extension.port.tell(message)
  }
  // The second request is answered first, and its refusal must leave the first one waiting.
  extension.port.tell({ type: 'vexora-result', requestId: two, ok: false, error: 'no_such_tab' })
  expect(await second).toMatchObject({ mcCode: 'no_such_tab' })
  extension.port.tell({ type: 'vexora-result', requestId: one, ok: true, fps: 2 })
  expect(await first).toMatchObject({ fps: 2 })
  expect(frames).toEqual([frame])
  // Without an argument the listener is removed, so the next picture is not added.
  myChrome.onFrame()
  extension.port.tell(frame)
  expect(frames).toHaveLength(1)
})

test('a connection that the extension has closed fails whoever waits, and the next one is new', async () => {
  await myChrome.connectPort()
  // Both are left unanswered, so that only the closing can end them.
  const both = [failure(myChrome.stopStream(7)), failure(myChrome.resumeStream(7))]
  extension.port.close()
  for (const end of both) expect(await end).toMatchObject({ mcDetail: 'The stream connection closed.' })
  await myChrome.connectPort()
  // A closed port is forgotten: connecting again opens a second one, where connecting twice on a
  // live port opens just one.
  expect(extension.port.opened).toBe(2)
})
