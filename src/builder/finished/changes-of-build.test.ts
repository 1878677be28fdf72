/*
 * Applies patches as a model would write them to small build jobs, and checks the files, the plan
 * and the task list that come out, then the line on what has changed and the record for an undo.
 * The jobs are bare objects with just the fields that a test needs. Patches also need a chat in
 * which building is allowed, because each path is checked against it before anything is written.
 */
import { beforeEach, expect, test } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import * as changes from '#builder/finished/changes-of-build'
import type { BuildJob } from '#builder/job/job-record'
import { newChat } from '#chats/new-chat'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

const tasksOf = ({ r6Todos20 = [] }: BuildJob) => r6Todos20.map(({ text, status }) => `${text} ${status}`)

/** A chat whose user has said that the building may go on. */
function mayBuild() {
  const chat = newChat()
  transitionConversationState20(chat, { holdBuilds: false })
  return chat
}

/**
 * The curly quotes in b.js matter: a patch with straight ones misses to the letter and lands only
 * by the looser edit, which marks its result as retried.
 */
const files = { 'a.js': 'one\ntwo\nthree\n', 'b.js': 'one “two”\n' }

test('a patch lands whole or not at all', () => {
  const cases: [patch: string, expected: object][] = [
    ['Here it is:\n```\n--- a.js\n@@ update\n one\n-two\n+2\n```', { ok: true, content: 'one\n2\nthree\n' }],
    ['--- b.js\n@@ update\n-one "two"\n+one', { ok: true, retried: true }],
    ['--- a.js\n@@ update\n-two\n+2\n--- b.js\n@@ update\n-nowhere at all\n+x', { reason: 'edit-miss', path: 'b.js' }],
    ['--- a.js\n@@ update\n-nowhere\n+2\n--- c.js\n@@ add\n+x', { reason: 'partial-patch', path: 'c.js' }],
    ['--- a.js\n@@ add\n+x', { reason: 'add-exists' }],
    ['--- a.js\n@@ update\n-two\n+2\n--- ../c.js\n@@ add\n+x', { reason: 'path-not-allowed', path: '../c.js' }],
    ['--- a.js\n@@ move C:/c.js', { reason: 'path-not-allowed', path: 'C:/c.js' }],
    ['--- locked.js\n@@ add\n+x', { reason: 'path-not-allowed', path: 'locked.js' }],
    ['--- locked.js\n@@ delete\n--- a.js\n@@ move locked.js', { reason: 'path-not-allowed', path: 'locked.js' }],
    ['--- a.js\n@@ update locked.js\n-two\n+2\n--- locked.js\n@@ update\n+x', { reason: 'path-not-allowed' }],
    ['--- ./a.js\n@@ update\n-two\n+2', { ok: true, content: 'one\n2\nthree\n' }],
    ['--- a.js\none', { reason: 'parse-failed' }],
    ['I can’t do that.', { reason: 'no-patch' }],
  ]
  // c.js is planned but has no text yet, so a patch may name it. locked.js is in neither the files
  // nor the plan, and each patch that names it is refused.
  const manifest = ['a.js', 'b.js', 'c.js'].map((path) => ({ path }))
  for (const [patch, expected] of cases) {
    const job: BuildJob = { files: { ...files }, manifest }
    const result = changes.r6ApplyPatchToJob20(mayBuild(), job, patch, 'a.js')
    expect(result, patch).toMatchObject(expected)
    // In the third case the edit of a.js has already matched when b.js misses. It was made on a
    // map apart from the job, so the job must still hold the old text.
    if (!result.ok) expect(job.files).toEqual(files)
    const missed = !result.ok && result.reason === 'edit-miss'
    // Only a miss in the looser edit is logged. The patch that also adds c.js ends as a partial
    // patch before that edit is tried.
    expect(job.activity?.[0]?.text.startsWith('Edit did not land in b.js: ') ?? false, patch).toBe(missed)
  }
})

test('a file that is moved keeps its place in the plan, and no other new name gets one', () => {
  const manifest = [{ path: 'a.js', desc: 'A' }, { path: 'b.js' }]
  const job: BuildJob = { files: { ...files }, manifest }
  changes.r6TodoInit20(job)
  const apply = (patch: string) => changes.r6ApplyPatchToJob20(mayBuild(), job, patch)
  expect(apply('--- a.js\n@@ move c.js\n--- d.js\n@@ add\n+x')).toMatchObject({ path: 'd.js' })
  // When d.js is refused, the move to c.js is already worked out in a plan held aside. The job
  // must therefore keep the very same array, not just an equal one.
  expect(job.manifest).toBe(manifest)
  // The second hunk may name c.js because the first has just given it the place of a.js. Its
  // update then completes the task that moved along.
  expect(apply('--- a.js\n@@ move c.js\n--- c.js\n@@ update\n-two\n+2')).toMatchObject({ ok: true })
  expect([job.manifest, Object.keys(job.files!).sort()]).toEqual([
    [{ path: 'c.js', desc: 'A' }, { path: 'b.js' }],
    ['b.js', 'c.js'],
  ])
  expect(tasksOf(job)).toEqual(['c.js completed', 'b.js pending'])
})

test('the line on what a build has changed counts a move as one', () => {
  const line = (now: Record<string, string>, moves130: BuildJob['moves130'] = []) =>
    changes.r6TurnDiffLine20({ files: now, moves130, r6TurnStart20: { at: 1, files } })
  expect(line(files)).toBeNull()
  // b.js is gone and c.js is new, but the recorded move pairs them, so both leave the other
  // counts. That leaves a.js as changed and d.js as new, though it is empty.
  expect(line({ 'a.js': 'one', 'c.js': files['b.js'], 'd.js': '' }, [{ from: 'b.js', to: 'c.js' }])).toBe(
    'Changed in this build: +1 new, 1 changed, 1 moved — a.js, d.js, M c.js',
  )
  expect(line({ 'a.js': files['a.js'] })).toBe('Changed in this build: -1 removed — b.js')
})

test('each planned file is a task, which begins anew only when the plan has changed', () => {
  const job: BuildJob = { manifest: [{ path: 'a.js' }, { path: 'b.js' }] }
  changes.r6TodoInit20(job)
  changes.r6TodoSet20(job, 'a.js', 'completed')
  changes.r6TodoSet20(job, 'b.js', 'in_progress')
  // The same two paths are planned, so this second call must leave the statuses alone.
  changes.r6TodoInit20(job)
  expect(tasksOf(job)).toEqual(['a.js completed', 'b.js in_progress'])
  job.manifest!.push({ path: 'c.js' })
  changes.r6TodoInit20(job)
  expect(tasksOf(job)).toEqual(['a.js pending', 'b.js pending', 'c.js pending'])
})

test('an undo names what stood there before, and all that was touched', () => {
  // A null stands for a file that wasn't there before, so new.js is among the paths but has no
  // earlier text.
  const undo = { kind: 'job', files: { 'a.js': 'old', 'new.js': null } }
  expect(changes.r6UndoFiles20(undo)).toEqual({ prev: { 'a.js': 'old' }, paths: ['a.js', 'new.js'] })
  expect(changes.r6UndoFiles20(undefined)).toBeNull()
})
