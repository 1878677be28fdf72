/*
 * Checks how a build's status, file outcomes, failures and event lines change together, on a real
 * job held by a chat in the shared state. Each test puts a job there through one helper, calls the
 * status functions on it, and then reads the fields they wrote on that same object. Outcomes per
 * file decide how a whole build ends, and failure records feed the retry list and the groups. The
 * state is made anew before each test, since the functions look chats up in it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { r6MutationQueueFor20 } from '#agents/builds-in-step'
import { type BuildJob, emptyJob, type FailCode } from '#builder/job/job-record'
import {
  failGroups20,
  failRecord20,
  fileOutcome20,
  jobEvent20,
  mutateFile54,
  reconcileJob20,
  retryablePaths20,
  setJobStatus20,
} from '#builder/job/job-status'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

beforeEach(() => {
  freshState()
  openPage()
})

function job(more: Partial<BuildJob> = {}): BuildJob {
  const chat = savedChat('c', ['Build it', 'Yes'])
  // `setJobStatus20` finds the chat by comparing job objects, so tests must work on the very
  // object that the chat holds, not on a copy.
  chat.buildJob = { ...emptyJob(), jobId20: 'j1-x', ...more }
  state.chats.c = chat
  return chat.buildJob
}

test('a build moves only where it may, and its chat asks to be looked at again', () => {
  const build = job({ status: 'done', statusVersion20: 3 })
  state.chats.c!.attentionSeen172 = true
  // Asking for the present status succeeds early, without raising the version.
  expect(setJobStatus20(build, 'done')).toBe(true)
  expect(setJobStatus20(build, 'paused')).toBe(false)
  expect(build.statusVersion20).toBe(3)
  expect(state.chats.c!.attentionSeen172).toBe(true)
  // Refused, and still news for the user.
  expect(setJobStatus20(build, 'building')).toBe(false)
  // The mark is removed before the move is tried, so even a refused "building" clears it; "paused"
  // isn't among the arousing states and left it.
  expect(state.chats.c!.attentionSeen172).toBeUndefined()
  expect([setJobStatus20(build, 'idle'), setJobStatus20(build, 'planning')]).toEqual([true, true])
  // Two moves were made, so 3 became 5; the refused ones and the repeated "done" added nothing.
  expect(build).toMatchObject({ status: 'planning', statusVersion20: 5 })
})

const manifest = ['a.js', 'b.js', 'c.js'].map((path) => ({ path }))
/**
 * Pairs outcomes with files by place. With two outcomes, c.js has no entry and counts as never
 * tried, hence "incomplete".
 */
const ended = (...outcomes: (BuildJob['fileState20'] extends infer T | undefined ? T[keyof T] : never)[]) =>
  Object.fromEntries(outcomes.map((outcome, place) => [manifest[place]!.path, outcome]))

test.each([
  [ended('succeeded', 'succeeded', 'succeeded'), 'done'],
  [ended('succeeded', 'succeeded', 'permanently_failed'), 'partial'],
  [ended('refused', 'permanently_failed', 'abandoned'), 'error'],
  [ended('succeeded', 'succeeded', 'retryable_failed'), 'incomplete'],
  [ended('succeeded', 'succeeded'), 'incomplete'],
])('files that ended as %j end a build as "%s"', (fileState20, status) => {
  const build = job({ status: 'building', manifest, fileState20 })
  reconcileJob20(state.chats.c!, build)
  expect(build.status).toBe(status)
  expect(build.completedAt20 !== undefined).toBe(status !== 'incomplete')
})

test('a file from an earlier run counts only where nobody kept count', () => {
  // Empty text still counts as written, because only null or undefined means absent.
  expect(fileOutcome20({ files: { a: '' } }, 'a')).toBe('succeeded')
  expect(fileOutcome20({ files: { a: '' }, fileState20: {} }, 'a')).toBeNull()
  expect(fileOutcome20({ files: { a: '' }, fileState20: {}, written20: { a: 1 } }, 'a')).toBe('succeeded')
})

test('failures are kept once a file, grouped by cause, and refusals apart', () => {
  const build = job({ manifest, files: { 'a.js': '' } })
  const fail = (path: string, code: FailCode, retryable = false) => failRecord20(build, path, code, { retryable })
  fail('c.js', 'policy_refusal')
  fail('b.js', 'truncated')
  // Replaces the record of "truncated" and moves b.js behind c.js.
  fail('b.js', 'rate_limit', true)
  fail('gone.js', 'rate_limit', true)
  failRecord20(build, 'a.js', 'nonsense')
  // gone.js may be retried too, but isn't in the manifest, so only the groups name it.
  expect(retryablePaths20(build)).toEqual(['b.js'])
  expect(failGroups20(build)).toEqual({
    groups: [
      { code: 'rate_limit', reason: 'The AI service is busy', retryable: true, paths: ['b.js', 'gone.js'] },
      { code: 'unknown', reason: 'Something went wrong while writing', retryable: false, paths: ['a.js'] },
    ],
    refused: [{ code: 'policy_refusal', reason: 'Held back by policy', paths: ['c.js'] }],
    failPaths: ['b.js', 'gone.js', 'a.js'],
  })
  expect(fileOutcome20(build, 'c.js')).toBe('refused')
})

test('events become lines of the card, and others are no events', () => {
  const build = job()
  expect(jobEvent20(build, 'start', 'Build started')).toBe(true)
  expect(build.activity).toMatchObject([{ type: 'start', icon: '▶', text: 'Build started', job20: 'j1-x' }])
  expect(jobEvent20(build, 'heartbeat' as never)).toBe(false)
})

test('a change of a file that fails is told, leaves the file, and holds up no other', async () => {
  vi.spyOn(r6MutationQueueFor20(), 'run')
  const build = job({ manifest, files: { 'a.js': 'old' } })
  // Not awaited, so that the second change is asked for while this one is unsettled.
  const failing = mutateFile54(build, 'a.js', () => Promise.reject(new Error('full')), 'repair')
  const change = () => {
    build.files!['a.js'] += '!'
  }
  const next = mutateFile54(build, 'a.js', change, 'repair')
  expect([await failing, await next]).toEqual([false, true])
  expect(build.files).toEqual({ 'a.js': 'old!' })
  // The later success doesn't clear this record; `mutateFile54` only adds failures.
  expect(build.failures20).toMatchObject([
    { code: 'queue_unavailable', stage: 'repair', detail: 'the file-change queue refused the repair (full)' },
  ])
  expect(build.activity?.at(-1)?.text).toBe('Could not repair a.js — the file-change queue refused it, so nothing')
})
