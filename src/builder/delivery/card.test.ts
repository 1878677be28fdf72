/*
 * Checks what the user is told about a build. The tests of the panel lay a job on the open chat
 * through `show`, draw it and compare the text on the page; the later ones call the functions for
 * single lines and rows directly. State and page are made anew before each test, but which cards
 * are open is remembered by the module of the card, so a test that opens one has to fold it again.
 */
import { beforeEach, expect, test } from 'vitest'
import { foldBuildLog, renderBuildPanel } from '#builder/delivery/card'
import { activityRows, barOf, stateLine, subLine, troubleRows, verifyState75 } from '#builder/delivery/card-words'
import { type BuildJob, emptyJob, type FileFailure } from '#builder/job-record'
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
 * `a.js` is planned twice and counts once, so the total is 2 and not 3.
 */
const manifest = [{ path: 'a.js' }, { path: 'b.js' }, { path: 'a.js' }]
/**
 * `other.js` is not in the plan and adds nothing to the count: of the planned files just `a.js` is
 * written, which gives 1/2.
 */
const half = { manifest, files: { 'a.js': '1', 'other.js': '' }, written20: { 'a.js': 1 } }

/**
 * Fields in `more` win over those of an empty job. A missing panel reads as '', so a test for ''
 * means that there is no card at all or one without text.
 */
function show(more: BuildJob): string {
  chat.buildJob = { ...emptyJob(), jobId20: 'j1', ...more }
  renderBuildPanel()
  return findId('buildPanel')?.textContent?.replace(/\s+/g, ' ').trim() ?? ''
}

test('a running build is one line, which opens and folds', () => {
  const now = Date.now()
  const running = { ...half, status: 'building', current: 'b.js', startedAt: now - 12_000, finishedAt: 0 }
  expect(show(running)).toBe('Building your app · 12s · 1/2 files · Writing b.js… ›')
  // The press notes the card as open and asks for a repaint; the test then draws for itself, so it
  // needs nobody who listens for repaints.
  findId('buildPanel')!.querySelector('button')!.click()
  renderBuildPanel()
  expect(findId('buildPanel')!.querySelector('.build-state')?.textContent).toBe('Writing b.js…')
  expect(foldBuildLog()).toBe(true)
  // The first call has folded the card, so the second finds nothing open and leaves Back to do
  // something else.
  expect(foldBuildLog()).toBe(false)
  renderBuildPanel()
  expect(findId('buildPanel')!.querySelector('.build-state')).toBeNull()
})

test('the message of a finished build takes the place of its card', () => {
  expect(show({ ...half, status: 'done' })).toContain('Putting it together…')
  expect(show({ ...half, status: 'done', completionPosted: true })).toBe('')
})

test('a build that was said yes to is about to begin, and hasn’t stopped', () => {
  expect(show({ ...half, status: 'idle', authorised20: true, projectName: 'quiz' })).toMatch(
    /^Building your quiz · .*Starting…/,
  )
})

test('there is a card only where something is built', () => {
  expect(show({ status: 'done', panelDismissed: true })).toBe('')
  expect(show({ status: 'building', hiddenFromChat20: true })).toBe('')
  // Files without a plan in an idle job are what an undo leaves behind.
  expect(show({ status: 'idle', files: half.files })).toBe('')
  chat.buildJob = null
  renderBuildPanel()
  expect(findId('buildPanel')?.textContent).toBe('Describe the project in this chat — the build starts by itself.')
  delete chat.build
  chat.projectId = 'p'
  // Without `build`, a chat of a project gets a card once its job has news, and an empty idle job
  // has none.
  expect(show({})).toBe('')
  chat.projectId = null
  // With neither `build` nor a project, even a running job draws nothing.
  expect(show({ status: 'building' })).toBe('')
})

test.each<[BuildJob, string]>([
  [{ status: 'verifying', verifyPhase75: 'repair', current: 'a.js' }, 'Fixing a.js…'],
  [{ status: 'verifying', verifyPhase75: 'references', current: 'a.js' }, 'Checking references…'],
  [{ status: 'verifying' }, 'Checking syntax in files…'],
  [{ ...half, status: 'paused' }, 'Stopped — 1 of 2 files written. Say continue to pick it up.'],
  [{ status: 'paused', notice: 'Wait.' }, 'Wait.'],
  [{ ...half, status: 'abandoned' }, 'You chose not to go on. 1 of 2 files are written.'],
])('%j is told as “%s”', (job, line) => {
  expect(stateLine(job)).toBe(line)
  if (job.status === 'verifying') expect(verifyState75(job)).toBe(line)
})

const failure = (path: string, code: FileFailure['code'], retryable = true): FileFailure => ({
  ...{ path, code, retryable },
  ...{ stage: 'generate', attempts: 1, detail: '', t: 1 },
})

test('what was not written is told with its reasons', () => {
  const job: BuildJob = {
    ...{ ...half, status: 'incomplete', startedAt: 1000, finishedAt: 4000 },
    failures20: [
      failure('a', 'truncated'),
      failure('b', 'truncated'),
      failure('c', 'rate_limit'),
      failure('d', 'unknown'),
    ],
    skipped20: ['.env', 'x/.env'].map((path) => ({ path, reason: 'POLICY_SETTINGS_FILE' })),
  }
  // Two of the four failures share `truncated`, so that reason is spelled out, and the two other
  // codes are merely counted.
  expect(subLine(job, '')).toBe(
    '4 files could not be written · The reply was empty or cut off · 2 other reasons · 2 skipped — .env, x/.env (settings files are not generated)',
  )
  expect(troubleRows(job).at(-1)?.text).toBe('Skipped x/.env — Settings files are not generated — copy yours over.')
  expect(barOf(job)).toMatchObject({ mark: '⚠', before: 'Not finished · 1/2 files · 3s' })
})

test('files that were written one after another share a line', () => {
  // A line is shared while files are created one after another: `a` and `b` join, the update of
  // `b` ends the run, and `Checked` keeps `c` and `d` apart. The entry of job `j0` is left out.
  const texts = ['Created a', 'Created b', 'Updated b', 'Wrote c (3/4)', 'Checked', 'Created d']
  const activity = texts.map((text) => ({ icon: '', text, t: 1, job20: 'j1' }))
  const foreign = { icon: '', text: 'Created z', t: 1, job20: 'j0' }
  expect(activityRows({ jobId20: 'j1', activity: [foreign, ...activity] }).map(({ text }) => text)).toEqual([
    'Created 2 files - a - b',
    'Updated b',
    'Created c',
    'Checked',
    'Created d',
  ])
})
