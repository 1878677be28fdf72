/*
 * Runs the click, type, scroll and unlock tools against a mocked relay. Every test starts with
 * session `s1` tracked and connected, and a relay that answers with success. What counts is the
 * result the caller gets, the bodies that were posted, and whether the session is free again
 * afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lv102 } from '#browser/live/record'
import { lvClickTool40, lvScrollTool40, lvTypeTool40, lvUnlockLiveSession40 } from '#browser/run/input'
import { isSessionLocked, lockSession, trackSession } from '#browser/sessions'
import { setConnectionState } from '#browser/status'
import { createTask } from '#browser/tasks'
import { lvPost5 } from '#relay/live-view'

// Vitest moves this above the imports, so the tools get the mock as well.
vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))

const task = { sessionId: 's1' }
const sent = () => vi.mocked(lvPost5).mock.calls.map(([, body]) => body)
const field = { x: 5, y: 6, text: 'Name' }

beforeEach(() => {
  trackSession({ id: 's1', url: 'https://shop.example/' })
  setConnectionState('connected')
  // This drops the recorded calls and any answer set by a test, so the usual answer has to be set
  // after it.
  vi.mocked(lvPost5).mockReset()
  vi.mocked(lvPost5).mockResolvedValue({ ok: true, state: { url: 'https://shop.example/', title: '' } } as never)
})

// Element 0 is a real number and has to be sent, while an empty text is left out and the tag names
// the control. Only a field with a number is cleared first. A distance of 0 isn't replaced by the
// usual 600, and counts as down.
test.each([
  [
    () => lvClickTool40(task, { ...field, i: 0 }),
    'Clicked "Name".',
    { action: 'click', x: 5, y: 6, element: 0, elementText: 'Name' },
  ],
  [() => lvClickTool40(task, { x: 1, y: 2, tag: 'a', text: '' }), 'Clicked "a".', { action: 'click', x: 1, y: 2 }],
  [() => lvTypeTool40(task, 'Ann', field), 'Typed "Ann" into Name.', { action: 'type', text: 'Ann', x: 5, y: 6 }],
  [
    () => lvTypeTool40(task, 'Ann', { ...field, i: 3 }),
    'Typed "Ann" into Name.',
    { action: 'type', text: 'Ann', x: 5, y: 6, element: 3, elementText: 'Name', clearFirst: true },
  ],
  [() => lvTypeTool40(task, 'Ann'), 'Typed "Ann".', { action: 'type', text: 'Ann' }],
  [() => lvScrollTool40(task), 'Scrolled down.', { action: 'scroll', dy: 600 }],
  [() => lvScrollTool40(task, -300), 'Scrolled up.', { action: 'scroll', dy: -300 }],
  [() => lvScrollTool40(task, 0), 'Scrolled down.', { action: 'scroll', dy: 0 }],
])('%s', async (use, message, body) => {
  expect(await use()).toMatchObject({ ok: true, message })
  expect(sent()).toEqual([{ sessionId: 's1', ...body }])
  expect(isSessionLocked('s1')).toBe(false)
})

test('a long text is typed in pieces, and no emoji is torn apart', async () => {
  // The emoji takes two UTF-16 units, so a cut after 4000 would split it. The second piece carries
  // no place, only the rest of the text.
  await lvTypeTool40(task, `${'x'.repeat(3999)}🌊!`, field)
  expect(sent()).toMatchObject([{ text: 'x'.repeat(3999), x: 5 }, { text: '🌊!' }])
  expect(sent()[1]).not.toHaveProperty('x')
})

test('nothing is typed without words, nor into a password', async () => {
  expect((await lvTypeTool40(task, '')).error?.detail).toBe('Nothing to type.')
  expect((await lvTypeTool40(task, 'x', { ...field, type: 'PassWord' })).error?.cause).toBe('password_refused')
  expect(sent()).toEqual([])
})

test('the user frees the page from its own task, and from no other', () => {
  const [own, other] = [createTask('Buy'), createTask('Sell')]
  lv102.sessionId = 's1'
  lv102.taskMsg = { role: 'assistant', content: '', ts: 1, lvTask: { statusTaskId30: own } }
  const lock = lockSession('s1', other)
  lvUnlockLiveSession40()
  expect(isSessionLocked('s1')).toBe(true)
  // Changing the lock in place makes the same session belong to the user's task, so the second
  // call may free it.
  lock!.taskId = own
  lvUnlockLiveSession40()
  expect(isSessionLocked('s1')).toBe(false)
  // This record is shared by the whole module and would outlast the test.
  Object.assign(lv102, { sessionId: null, taskMsg: null })
})

test('of a list that opens a moment later an entry is chosen all the same', async () => {
  const list = { i: 0, tag: 'select', text: 'Reason', x: 5, y: 6 }
  const open = [{ i: 1, tag: 'option', text: 'Illness', interactable: true }]
  // One entry for each snapshot, in order: the list still closed, then open, then showing its new
  // value. Clicks use up none of them.
  const shown = [[], open, [{ ...list, value: 'Illness' }]]
  vi.mocked(lvPost5).mockImplementation(async (_, body) => {
    const isRead = (body as { action?: string }).action === 'snapshot'
    const state = { url: 'https://shop.example/', title: '' }
    return { ok: true, state, ...(isRead && { snapshot: { elements: shown.shift() } }) } as never
  })
  expect(await lvTypeTool40(task, 'Illness', list)).toMatchObject({ ok: true, message: 'Chose "Illness" in Reason.' })
})
