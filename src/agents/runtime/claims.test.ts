/*
 * Checks that builds, waiting messages and reports survive a page that ends at any moment, and
 * that several tabs don't handle the same one twice. Claims and inbox rows go through a real
 * IndexedDB interface, one transaction per step, and a second inbox or outbox made from the stored
 * rows plays the part of a reload or another tab. The inbox stores in the background, so the tests
 * wait for the rows before they rely on them. The doorbell and the interrupt are tested by
 * themselves, in memory.
 */
import { openDB } from 'idb'
import { beforeEach, expect, test, vi } from 'vitest'
import { BuildClaims, InboxRows } from '#agents/runtime/claims'
import { createDoorbell, createInterrupt } from '#agents/runtime/doorbell'
import { createBuildInbox, type Scope } from '#agents/runtime/inbox'
import { createReportOutbox, type OutboxRow } from '#agents/runtime/outbox'
import { failureLog } from '#core/guard'

beforeEach(async () => {
  // The state has to be a terminal one such as 'done', or `clear` would refuse and leave the claim
  // to the next test. Inbox rows are cleared for chats 'a' and 'b' alone, so a test with another
  // chat would leave its rows behind.
  for (const { id } of await BuildClaims.list()) await BuildClaims.clear(id, 'done')
  for (const chat of ['a', 'b']) for (const { id } of await InboxRows.list(chat)) await InboxRows.remove(id)
})

test('a claim stays until its run has ended, and one tab alone hears that it was there', async () => {
  await expect(BuildClaims.write({ id: '' })).rejects.toMatchObject({ type: 'job-not-found', refId: 'claim' })
  await BuildClaims.write({ id: 'build-a', chatId: 'a' })
  await BuildClaims.write({ id: 'build-b', state: 'paused' })
  expect((await BuildClaims.surviving()).map(({ id }) => id)).toEqual(['build-a'])
  expect(await BuildClaims.clear('build-a', 'paused')).toEqual({ cleared: false, reason: 'not-terminal' })
  // The three transactions write to the same store and so run one after the other. The first finds
  // the row and deletes it, and the other two find nothing and answer false.
  const tabs = await Promise.all([1, 2, 3].map(() => BuildClaims.clear('build-a', 'abandoned')))
  expect(tabs.filter(({ cleared }) => cleared)).toHaveLength(1)
  expect((await BuildClaims.list()).map(({ id }) => id)).toEqual(['build-b'])
})

test('claims of the first version of the store are kept', async () => {
  // Needs no waiting: requests to delete and open the same database are handled in their order,
  // and each store access before this has closed its connection.
  indexedDB.deleteDatabase('vexora-r6')
  const first = await openDB('vexora-r6', 1, {
    upgrade: (store) => void store.createObjectStore('claims', { keyPath: 'id' }),
  })
  await first.put('claims', { id: 'build-old', state: 'in-flight' })
  // An open connection of version 1 would block the upgrade to version 2 that the next write asks
  // for. That upgrade adds the missing 'inbox' store and leaves 'claims' as it is.
  first.close()
  await InboxRows.write({ id: 'inbox-a-2', chatId: 'a', seq: 2 })
  await InboxRows.write({ id: 'inbox-a-1', chatId: 'a', seq: 1 })
  await InboxRows.write({ id: 'inbox-b-1', chatId: 'b', seq: 1 })
  expect((await BuildClaims.surviving()).map(({ id }) => id)).toEqual(['build-old'])
  expect((await InboxRows.list('a')).map(({ seq }) => seq)).toEqual([1, 2])
})

const waiting = async (chat = 'a') => (await InboxRows.list(chat)).map(({ text }) => text)

test('a correction overtakes the requests that wait, and these survive a reload', async () => {
  const inbox = createBuildInbox('a')
  inbox.enqueue('add a footer')
  inbox.enqueue('add a map', { msgId20: 'm2' })
  inbox.steer('make it blue')
  const drained = (scope: Scope) => inbox.drain(scope).map(({ text, kind }) => `${kind}: ${text}`)
  // The first 'input' drain hands out the correction alone, the second one request. The last, for
  // 'steer', gets nothing although the map still waits, as a queued request is no correction.
  expect([drained('input'), drained('input'), drained('steer')]).toEqual([
    ['steer: make it blue'],
    ['input: add a footer'],
    [],
  ])
  expect(inbox.pending()).toEqual({ steers: 0, queued: 1 })
  await vi.waitFor(async () => expect(await waiting()).toEqual(['add a map']))
  const afterReload = createBuildInbox('a')
  // Of the three entries one counts: null and the row without an id are passed over. The next
  // number is therefore 3, after the restored 2, and not 10.
  expect(afterReload.rehydrate([...(await InboxRows.list('a')), null, { seq: 9 }])).toBe(1)
  expect(afterReload.enqueue('and a form')).toBe(3)
  expect(await afterReload.takeOne('input')).toMatchObject({ text: 'add a map', msgId20: 'm2', kind: 'input' })
})

test('three tabs that take what waits get each message once, also what two of them have sent at the same moment', async () => {
  const tabs = [1, 2, 3].map(() => createBuildInbox('a'))
  for (const number of [1, 2, 3, 4]) {
    // Both tabs start counting at 1 and ask for the same numbers. `InboxRows.add` moves on to the
    // next free one within its transaction, so eight rows are stored and none overwrites another.
    for (const [place, tab] of tabs.slice(0, 2).entries()) tab.enqueue(`${place + 1}.${number}`)
  }
  const sent = ['1.1', '1.2', '1.3', '1.4', '2.1', '2.2', '2.3', '2.4']
  await vi.waitFor(async () => expect((await waiting()).sort()).toEqual(sent))
  for (const tab of tabs) tab.rehydrate(await InboxRows.list('a'))
  const taken: unknown[] = []
  const takeAll = async (tab: (typeof tabs)[number]) => {
    // Null means that another tab was faster. A row that is merely held stays in this tab's queue,
    // so the loop asks again until it is gone. The empty array disappears in `flat()` below.
    while (tab.pending().queued > 0) taken.push((await tab.takeOne('input'))?.text ?? [])
  }
  await Promise.all(tabs.map(takeAll))
  expect(taken.flat().sort()).toEqual(sent)
  expect(await waiting()).toEqual([])
})

test('a message whose turn has not begun when the page is killed waits for the next one', async () => {
  const killed = createBuildInbox('a')
  killed.enqueue('add a footer')
  // The turn never begins, as on a page that is killed: the row is held but not removed.
  void killed.takeOne('input', () => new Promise(() => undefined))
  // `hold` is more than a look. On a free row it would set the hold itself, and on one not yet
  // stored it answers 'gone', which makes `waitFor` try again.
  await vi.waitFor(async () => expect(await InboxRows.hold('inbox-a-1')).toBe('held'))
  const next = createBuildInbox('a')
  next.rehydrate(await InboxRows.list('a'))
  expect(await next.takeOne('input')).toBeNull()
  // A hold lasts 5000 ms, so 6000 later the row is free. From here on the clock stands still,
  // which is why it is moved once more below: a hold taken now would otherwise never run out.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 6000)
  await expect(next.takeOne('input', () => Promise.reject(new Error('off')))).rejects.toThrow('off')
  expect(next.pending().queued).toBe(1)
  vi.mocked(Date.now).mockReturnValue(Date.now() + 6000)
  expect(await next.takeOne('input')).toMatchObject({ text: 'add a footer' })
  expect(await waiting()).toEqual([])
})

test('where nothing can be stored, a message still waits and is taken', async () => {
  const report = vi.spyOn(failureLog, 'report').mockImplementation(() => undefined)
  // Opening fails at once, so each step on the stored rows fails too. The message has to come from
  // the inbox's own memory, and the failure has to be reported.
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new Error('full')
  })
  const inbox = createBuildInbox('a')
  inbox.enqueue('add a footer')
  expect(await inbox.takeOne('steer')).toBeNull()
  expect(await inbox.takeOne('input')).toMatchObject({ text: 'add a footer' })
  expect(await inbox.takeOne('input')).toBeNull()
  expect(report).toHaveBeenCalled()
})

test('a report that was written down is delivered after any end of the page, and is one message', async () => {
  const chat = new Map<string, unknown>()
  // The id is the key, so delivering the same report again replaces the message instead of adding
  // one. The outbox relies on this when it delivers once more after a reload.
  const post = async (notification: unknown, id: string) => {
    await null
    chat.set(id, notification)
  }
  const saved = { rows: [] as OutboxRow[] }
  const first = createReportOutbox(saved)
  first.record('job', { text: 'old' })
  const row = first.record('job', { text: 'Build finished.' })
  // The page is killed before the delivery, in the middle of it, and after it but before the state was saved again.
  const copies = [structuredClone(saved), structuredClone(saved), structuredClone(saved)]
  // Two deliveries of one row at the same time count as a single attempt, as the last line of the
  // test shows.
  await Promise.all([first.deliver(row, post), first.deliver(row, post)])
  for (const copy of copies) {
    const outbox = createReportOutbox(copy)
    for (const left of outbox.pending()) expect(await outbox.deliver(left, post)).toEqual({ ok: true })
    expect(outbox.pending()).toEqual([])
  }
  expect([...chat]).toEqual([['outbox-job', { text: 'Build finished.' }]])
  expect(saved.rows).toMatchObject([{ state: 'delivered', attempts: 1 }])
})

test('a report that cannot be delivered is told once', async () => {
  const outbox = createReportOutbox(new Map())
  const row = outbox.record('job')
  const failed = await outbox.deliver(row, () => Promise.reject(new Error('no such chat')))
  // Settled means that the row is no longer pending, so a failed report is not tried again.
  expect(failed).toEqual({ ok: false, reason: 'delivery-defect', error: 'no such chat', settled: true })
  expect([outbox.pending(), await outbox.deliver(null, vi.fn())]).toEqual([[], { ok: false, reason: 'no-row' }])
})

test('many rings open the door once, for the widest wish', async () => {
  vi.useFakeTimers()
  const drained: Scope[] = []
  const bell = createDoorbell((scope) => {
    drained.push(scope)
    // Rings from within the first drain. That ring must lead to a second drain and not be lost
    // because the bell is busy.
    if (drained.length === 1) bell.wake('steer')
  })
  const rings = [bell.wake('steer'), bell.wake('whatever' as Scope), bell.wake('steer')]
  // Only the first ring starts a timer. An unknown scope counts as 'input', the wider one, and the
  // 'steer' after it doesn't narrow that again.
  expect(rings.map(({ started, scope }) => [started, scope])).toEqual([
    [true, 'steer'],
    [false, 'input'],
    [false, 'input'],
  ])
  vi.advanceTimersToNextTimer()
  expect([drained, bell.state.busy]).toEqual([['input'], true])
  vi.runAllTimers()
  expect([drained, bell.state]).toEqual([['input', 'steer'], { busy: false, pending: null, drains: 2 }])
  vi.useRealTimers()
})

test('a correction is told once, and what is parked stays until it is taken', () => {
  const interrupt = createInterrupt()
  interrupt.steer('make it blue')
  // Blank text is not parked, so the count stays 0. `ack` tells the count without taking anything.
  expect([interrupt.park(' '), interrupt.park('later'), interrupt.ack().parked]).toEqual([0, 1, 1])
  expect([interrupt.resume().steer, interrupt.resume()]).toMatchObject([
    'make it blue',
    { steer: null, parkedCount: 1 },
  ])
  expect([interrupt.takeParked().length, interrupt.takeParked().length]).toEqual([1, 0])
})
