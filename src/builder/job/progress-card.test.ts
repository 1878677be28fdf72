/*
 * Checks what the card of a build says and when there is one. Most cases go through `show`, which
 * puts a job into the open chat, draws the real panel and returns its text; the last ones call the
 * functions that make the texts, without drawing. `half` is the job that many cases vary: one of
 * its two planned files is written.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { buildLog } from '#builder/job/activity'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { foldBuildLog, renderBuildPanel } from '#builder/job/progress-card'
import { barOf, troubleRows, workRows } from '#builder/job/progress-card-words'
import { builderSays } from '#builder/says'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { findId } from '#kit/page'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

let chat: Chat

beforeEach(() => {
  freshState()
  openPage()
  chat = savedChat('c', ['Build a page'])
  chat.build = true
  state.chats.c = chat
  state.currentChatId = 'c'
})

/**
 * `a.js` is planned twice but counts once, so the total is 2.
 */
const manifest = [{ path: 'a.js' }, { path: 'b.js' }, { path: 'a.js' }]
/**
 * `other.js` is not in the plan and `b.js` has no file, which leaves 1/2.
 */
const half = { manifest, files: { 'a.js': '1', 'other.js': '' }, written20: { 'a.js': 1 } }

/**
 * Each call replaces the whole job but keeps the id `j1` unless told otherwise, so a card that was
 * opened stays open from one call to the next. White space is collapsed, as the markup is spread
 * over lines.
 */
function show(more: BuildJob): string {
  chat.buildJob = { ...emptyJob(), jobId20: 'j1', ...more }
  renderBuildPanel()
  return findId('buildPanel')?.textContent?.replace(/\s+/g, ' ').trim() ?? ''
}

test('a running build is one line, below which its steps open and fold', () => {
  const now = Date.now()
  const works = [{ kind: 'editing' as const, on: ['a.js'], at: now }]
  // With `finishedAt` at 0 the time is counted up to now: 12 000 ms show as 12s.
  const running = { ...half, works, status: 'building', current: 'b.js', startedAt: now - 12_000, finishedAt: 0 }
  const line = 'Building your app · 12s · 1/2 files · Writing b.js… ›'
  const bar = () => findId('buildPanel')!.querySelector('button')!
  // `show` has to come first in the array, since `bar()` then reads the panel it has just drawn.
  expect([show(running), bar().ariaExpanded]).toEqual([line, 'false'])
  bar().click()
  expect([show(running), bar().ariaExpanded]).toEqual([`${line} ⟳Writing files: a.js`, 'true'])
  expect(foldBuildLog()).toBe(true)
  // The first call has folded the card, so nothing is left for Back to do here.
  expect(foldBuildLog()).toBe(false)
  expect(show(running)).toBe(line)
})

test('the message of a build that has ended takes the place of its card', () => {
  // A finished build keeps its card until `completionPosted` is set, so that there is no gap
  // before the message.
  expect(show({ ...half, status: 'done' })).toContain('Putting it together…')
  expect(show({ ...half, status: 'done', completionPosted: true })).toBe('')
  // A pending repair counts as active; without it, `incomplete` is neither active nor waiting, and
  // the card goes.
  expect(show({ ...half, status: 'incomplete', autoRepairPending81: true })).toContain('Building your app')
  expect(show({ ...half, status: 'incomplete' })).toBe('')
})

test('a build that was said yes to is about to begin, and hasn’t stopped', () => {
  expect(show({ ...half, status: 'idle', authorised20: true, projectName: 'quiz' })).toMatch(
    /^Building your quiz · .*Starting…/,
  )
})

test('one that waits for its user has a button that goes on', () => {
  const said: string[] = []
  late.sendText = async (text) => void said.push(text)
  // The button is looked up at each press, because a redraw may have replaced it.
  const press = () => findId('buildPanel')!.querySelector<HTMLElement>('[data-build-say]')!.click()
  // 4000 - 1000 gives the 3s. The end is already set, so drawing doesn't move it.
  expect(show({ ...half, status: 'paused', startedAt: 1000, finishedAt: 4000 })).toBe(
    '■ Stopped · 1/2 files · 3s › Continue',
  )
  press()
  // An error has a card of its own only while nothing is planned, hence no `half` here.
  expect(show({ status: 'error', planError: 'No model could be reached.' })).toBe(
    '✕ It could not be planned › No model could be reached.Try again',
  )
  press()
  expect(said).toEqual(['Continue', 'Try again'])
})

test('there is a card only where something is built', () => {
  expect(show({ status: 'paused', panelDismissed: true })).toBe('')
  expect(show({ status: 'building', hiddenFromChat20: true })).toBe('')
  expect(show({ status: 'idle', files: half.files })).toBe('')
  chat.buildJob = null
  renderBuildPanel()
  expect(findId('buildPanel')).toBeNull()
})

test.each([
  [{ status: 'verifying', verifyPhase75: 'repair', current: 'a.js' }, 'Fixing a.js…'],
  [{ status: 'verifying', verifyPhase75: 'references', current: 'a.js' }, 'Checking references…'],
  [{ status: 'verifying' }, 'Checking files…'],
])('%j is told as “%s”', (job, step) => {
  // These jobs have no plan and no start, so neither a count nor a separator comes before the
  // step.
  expect(barOf(job).after).toBe(step)
})

test('what was held back is told with its reasons', () => {
  const failures20 = [
    { path: 'a', code: 'rate_limit' as const, retryable: true, stage: '', attempts: 1, detail: '', t: 1 },
  ]
  const skipped20 = [{ path: '.env', reason: 'POLICY_SETTINGS_FILE' }]
  expect(troubleRows({ failures20, skipped20 }, builderSays(null)).map(({ text }) => text)).toEqual([
    'a: The AI service is busy',
    '.env: settings files are not generated, copy yours over',
  ])
})

test('all work of one kind is one line, with the one that is being done', () => {
  const job: BuildJob = { status: 'building', manifest, files: {}, modelCalls: 3 }
  vi.useFakeTimers({ now: 1 })
  for (const [icon, text] of [
    ['▶', 'Build started'],
    ['📄', 'Created a.js'],
    ['⚠️', 'Found an issue in a.js — syntax error'],
    ['📄', 'Created b.js'],
  ]) {
    // The clock stands still between steps, so the four entries get the times 2, 3, 4 and 5.
    // `b.js` at 5 is the latest, which puts ⟳ on the writing line, while the problem at 4 gets ✓.
    vi.setSystemTime(Date.now() + 1)
    buildLog(job, icon!, text!)
  }
  vi.useRealTimers()
  expect(workRows(job, builderSays(null)).map(({ icon, text }) => `${icon} ${text}`)).toEqual([
    '⟳ Writing files: a.js, b.js',
    '✓ Sorting out problems: a.js',
    '· 3 model calls',
  ])
})
