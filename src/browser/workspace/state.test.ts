/*
 * Checks how the workspace state is derived from the live view, the workspace record and the
 * circumstances of the moment, and how visits and steps are recorded. Time and turn are passed in
 * as plain values, so no clock or running session is needed. Each case spreads the shared records
 * into new objects and overrides only what it is about, which keeps one test from changing the
 * next.
 */
import { expect, test } from 'vitest'
import { lv102 } from '#browser/live/record'
import { bw27, type Workspace } from '#browser/workspace/record'
import { bwRecordVisit27, stepTo, workspaceState } from '#browser/workspace/state'
import type { BrowserTask } from '#chats/browser-cards'
import { readyToSay } from '#core/says'

/**
 * The address is set even where no session is, which is why the header of an ended task can still
 * name the host.
 */
const view = { ...lv102, url: 'https://www.shop.example/cart' }
const around = { now: 1000, isDriven: false, isLocked: false }

// Columns: name, task, changes to the view, expected key and expected line. Without a session, a
// working task counts as connecting; with one, it is working. A task that waits or has ended
// decides the header even without a page.
test.each<[string, BrowserTask | null, Partial<typeof lv102>, string, string]>([
  ['a page', null, { sessionId: 's1' }, 'working', 'Working · www.shop.example'],
  ['a page on its way', null, { opening: true }, 'connecting', 'Opening the browser…'],
  ['nothing', null, { open: true }, 'closed', 'Browser closed'],
  [
    'a page that did not open',
    null,
    { open: true, lastOpenFailed181: true, lastOpenError42: 'It is used up.' },
    'failed',
    'Failed — It is used up. · www.shop.example',
  ],
  ['a task', { status: 'working' }, { sessionId: 's1' }, 'working', 'Working · www.shop.example'],
  ['a task without a page yet', { status: 'working' }, {}, 'connecting', 'Opening the browser…'],
  ['a task that waits', { status: 'needs-you' }, {}, 'waiting', 'Waiting for you · www.shop.example'],
  ['a finished task', { status: 'completed', ended: true }, {}, 'completed', 'Completed · www.shop.example'],
  ['a task half done', { status: 'partly' }, {}, 'partial', 'Partially complete · www.shop.example'],
  ['a task that was ended', { status: 'cancelled', ended: true }, {}, 'stopped', 'Stopped · www.shop.example'],
])('the header of %s', (_, task, changes, statusKey, statusText) => {
  expect(workspaceState({ ...view, ...changes }, { ...bw27, task }, around)).toMatchObject({ statusKey, statusText })
})

test('a passing line stands until its time is over', () => {
  const workspace = { ...bw27, statusText: 'Working…', transientUntil: 1500 }
  expect(workspaceState(view, workspace, around).statusText).toBe('Working…')
  // The end itself no longer counts: at 1500 the line is gone, and the usual one for a view
  // without a session is back.
  expect(workspaceState(view, workspace, { ...around, now: 1500 }).statusText).toBe('Browser closed')
})

// A lock alone gives the turn to the AI. If the user is driving, the same lock doesn't hold the
// input back.
test.each([
  [{ isLocked: true }, { inputLocked: true, owner: 'ai', typeRowVisible: false }],
  [
    { isLocked: true, isDriven: true },
    { inputLocked: false, owner: 'user', typeRowVisible: true },
  ],
])('whose turn it is with %o', (changes, shown) => {
  expect(workspaceState({ ...view, sessionId: 's1' }, bw27, { ...around, ...changes })).toMatchObject(shown)
})

test.each<[BrowserTask | null, string]>([
  [null, 'Done'],
  [{ status: 'working', instruction: 'Abre la página del club' }, 'Done'],
  [{ status: 'needs-you', wallKind77: 'question', instruction: 'Abre la página del club' }, 'Done'],
  [{ status: 'needs-you', wallKind77: 'sign-in', instruction: 'Abre la página del club' }, 'Hecho, continuar'],
])('the page is handed back by the button that the task has named: %o', async (task, doneLabel) => {
  // Awaited first, because workspaceState answers at once and can't wait for the words of another
  // language. The label follows the language of the instruction, but only for the sign-in; a
  // question keeps the plain 'Done'.
  await readyToSay(task?.instruction)
  expect(workspaceState({ ...view, sessionId: 's1' }, { ...bw27, task }, around)).toMatchObject({ doneLabel })
})

test('the picture is passed on as it is', () => {
  // Long enough that any shortening on the way would show, since the whole text is compared.
  const shot = `data:image/jpeg;base64,${'A'.repeat(100_000)}`
  expect(workspaceState(view, { ...bw27, shot, shotGen: 7 }, around)).toMatchObject({ snapshot: shot, shotGen: 7 })
})

test('one site for each host, eight at most, and no empty tabs', () => {
  const visited = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i'].map((name) => `https://${name}.example/`)
  // After nine hosts the list runs from i down to b, and a has dropped out. The new address on c
  // replaces the old one and moves to the front, which leaves eight. The blank page changes
  // nothing.
  const all = [...visited, 'https://c.example/new', 'about:blank'].reduce(bwRecordVisit27, [] as string[])
  expect(all).toHaveLength(8)
  expect(all.slice(0, 2)).toEqual(['https://c.example/new', 'https://i.example/'])
})

test('Back and Forward go through the pages, and a new one drops those ahead', () => {
  const steps: [string, Workspace['navPending']][] = [
    ['1', null],
    ['2', null],
    ['3', null],
    ['2', 'back'],
    ['1', 'back'],
    ['2', 'forward'],
    ['2', null],
    ['4', null],
  ]
  // An index of -1 stands for no page yet, so the first step lands on 0.
  let trail: ReturnType<typeof stepTo> = { hist: [], histIdx: -1, navPending: null }
  // The pending direction of each step replaces the one left by the step before. After three pages
  // the index is 2, goes back to 0 and forward to 1. The same address again adds nothing, and '4'
  // then takes the place of '3'.
  for (const [url, navPending] of steps) trail = stepTo({ ...trail, navPending }, url)
  expect(trail).toEqual({ hist: ['1', '2', '4'], histIdx: 2, navPending: null })
})
