/*
 * Checks what `resumeBuilds` does with a build that was under way when its page was closed.
 * `cutOff` sets up such a job, and the cases differ in which chat is open, what else is being
 * built and whether another window has the job. `buildRunPass` is a mock that does nothing, so a
 * job that is taken up stays at `paused`, and the calls show whether it would have gone on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { checkSurvivingSubagentJobs132, r6StartSubJob20 } from '#agents/unfinished-jobs'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { letBegin } from '#builder/job/job-status'
import { anyBuildRunning144, takeBuild } from '#builder/job/lock'
import { resumeBuilds } from '#builder/job/resume'
import { buildRunPass } from '#builder/run-build'
import { runningNow } from '#builder/running-now'
import { chatActivity164 } from '#chats/lists/status-in-list'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

vi.mock('#builder/run-build', () => ({ buildRunPass: vi.fn() }))

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  vi.mocked(buildRunPass).mockClear()
})

/**
 * The status says that it is being built, but no lock is held for the chat: that is how a cut-off
 * build is told from one that this page runs.
 */
function cutOff() {
  const chat = savedChat('c', ['Build a page', 'Yes'])
  chat.buildJob = { ...emptyJob(), jobId20: 'j1', status: 'building', manifest: [{ path: 'a.js' }], written20: {} }
  state.chats.c = chat
  state.currentChatId = 'c'
  return chat.buildJob
}

test.each([
  ['while it was written', {}],
  ['before its checks were over', { files: { 'a.js': '' }, written20: { 'a.js': 1 as const } }],
])('a build that a closed page has left %s is taken up in the chat that is open', async (_, more) => {
  const job = Object.assign(cutOff(), more)
  await resumeBuilds()
  expect(job.status).toBe('paused')
  expect(buildRunPass).toHaveBeenCalledExactlyOnceWith('c')
})

test('one of another chat says that it has stopped, holds up no other build, and goes on once that chat is opened', async () => {
  const job = cutOff()
  state.r6SubagentJobs20 = [
    { id: 'old', type: 'build', state: 'running', title: 'a page', metadata: { chatId: 'c' } } as never,
  ]
  // With no chat open, the job is only paused, told of and marked with `cutOff` for later.
  state.currentChatId = null
  await resumeBuilds()
  expect([job.status, job.notice]).toEqual(['paused', 'It was still being built when the app was closed.'])
  // `paused` is not a status in flight, so the job no longer counts as running and other builds
  // may begin.
  expect([anyBuildRunning144(), runningNow(), chatActivity164(state.chats.c)?.text]).toEqual([
    ...[false, [], 'Needs attention: build stopped'],
  ])
  expect(await checkSurvivingSubagentJobs132()).toMatchObject({ noticed: 0, skipped: 1 })
  // The mark alone is not enough: while its chat isn't open, a second round leaves the job as it
  // is.
  await resumeBuilds()
  expect(buildRunPass).not.toHaveBeenCalled()
  state.currentChatId = 'c'
  await resumeBuilds()
  expect(buildRunPass).toHaveBeenCalledExactlyOnceWith('c')
  expect(chatActivity164(state.chats.c)).toBeNull()
})

test('it waits for its user where something else is being built by then', async () => {
  const job = cutOff()
  state.currentChatId = null
  await resumeBuilds()
  const other = savedChat('d', ['Build a game', 'Yes'])
  state.chats.d = Object.assign(other, { buildJob: { ...emptyJob(), status: 'building' as const } })
  // The lock makes `d` a build that this page runs, so `resumeBuilds` doesn't pause it as cut off
  // too, and `c` finds another build at work.
  const release = await takeBuild('d')
  state.currentChatId = 'c'
  await resumeBuilds()
  expect([job.status, job.notice]).toEqual(['paused', expect.stringContaining('when the app was closed')])
  expect(buildRunPass).not.toHaveBeenCalled()
  // The set of active builds belongs to the module and would carry `d` over into later tests.
  release!()
})

test('one that another window is at is left alone', async () => {
  const job = cutOff()
  const { id } = r6StartSubJob20('build', 'Build: a page', { chatId: 'c' })
  // A fresh word from another tab under the job's id: `resumeOne` then returns before it changes
  // the status or the notice.
  localStorage.setItem(`vexora-turn:${id}`, JSON.stringify({ tab: 'another', at: Date.now() }))
  await resumeBuilds()
  expect([job.status, job.notice]).toEqual(['building', ''])
  expect(buildRunPass).not.toHaveBeenCalled()
})

test('a change that was ordered right before the page was closed is begun, and not told as done', async () => {
  const job = cutOff()
  const ready75 = { pass: true, approved: false, at: 1 }
  // By its status and `ready75` the job looks finished, though a further run has been ordered.
  Object.assign(job, { status: 'done', ready75, authorised20: true, runToken83: 3 } satisfies BuildJob)
  letBegin(job)
  await resumeBuilds()
  expect(buildRunPass).toHaveBeenCalledExactlyOnceWith('c')
  // Still the two messages from `cutOff`, so no completion was posted.
  expect(state.chats.c!.messages).toHaveLength(2)
})
