/*
 * These tests follow a build's kept states: numbered versions with undo, parts that are stopped by
 * name, and checkpoints in localStorage. Chats and stored pieces live in shared state, so
 * freshState runs before each test. Most cases set up one finished job, alter it directly and then
 * check both the returned result and the job itself.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  CHECKPOINT_PREFIX,
  checkpointClear116,
  checkpointLoad116,
  checkpointSave116,
  layCheckpoint116,
} from '#builder/delivery/checkpoints'
import { snapshotVersion116, switchBuildVersion116 } from '#builder/delivery/versions'
import { undoLastEdit20 } from '#builder/finished/undo'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { stopBuildPart116 } from '#builder/job/stop-part'
import { newChat } from '#chats/new-chat'
import { countDevice } from '#core/device-store'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * The job is read back from the chat, so edits made in a test reach the object that the tested
 * functions see. Fields passed in override the defaults.
 */
function chatWith(job: BuildJob) {
  const chat = newChat('Garden', { buildJob: { ...emptyJob(), jobId20: 'j1', status: 'done', ...job } })
  state.chats = { [chat.id]: chat }
  return { chat, job: chat.buildJob! }
}

test('a project goes back to an earlier version, and undo leads back from there', async () => {
  // An older undo step is planted to show that undoing the switch brings back this step along with
  // the files.
  const undo20 = { kind: 'job', files: { 'a.js': 'zero' } }
  const { chat, job } = chatWith({ files: { 'a.js': 'one' }, undo20 })
  snapshotVersion116(chat, job, 'completion')
  job.files = { 'a.js': 'two', 'b.js': 'new' }
  snapshotVersion116(chat, job, 'completion')
  // The argument is an index from zero while versions are numbered from one: after two snapshots 2
  // is out of range, and 0 means version 1.
  expect(switchBuildVersion116(chat, 2)).toEqual({ ok: false, error: 'No such version.' })
  // A verdict holds only for the files it was given for, so the switch has to clear it.
  Object.assign(job, { ready75: { pass: true, at: 1 } })
  expect(switchBuildVersion116(chat, 0)).toMatchObject({ ok: true, version: 1, verification: 'not-tested' })
  expect([job.files, job.currentVersion116, job.ready75]).toEqual([{ 'a.js': 'one' }, 1, null])
  // Writing into the restored files proves that the kept version has a copy of its own.
  job.files['a.js'] = 'changed'
  expect(job.versions116![0]!.files).toEqual({ 'a.js': 'one' })
  await undoLastEdit20(chat)
  expect([job.files, job.undo20]).toEqual([{ 'a.js': 'two', 'b.js': 'new' }, undo20])
})

test('while a build runs, its files are not exchanged', () => {
  const { chat, job } = chatWith({ files: { 'a.js': 'one' } })
  snapshotVersion116(chat, job, '')
  job.status = 'building'
  expect(switchBuildVersion116(chat, 0).ok).toBe(false)
})

test('the oldest versions make room, and the others keep their numbers', () => {
  const { chat, job } = chatWith({ files: { 'a.js': 'x'.repeat(300_000) } })
  // Six snapshots make 1,800,000 characters and a seventh would make 2,100,000, so of eight the
  // first two go.
  for (let count = 0; count < 8; count += 1) snapshotVersion116(chat, job, '')
  expect(job.versions116!.map(({ v }) => v)).toEqual([3, 4, 5, 6, 7, 8])
  job.files = { 'a.js': 'x'.repeat(2_000_001) }
  expect(snapshotVersion116(chat, job, '').ok).toBe(false)
  expect(job.versions116).toHaveLength(6)
  job.files = { 'a.js': 'short' }
  // The refused snapshot used up no number: 8 and 12 make 20, of which the last ten stay.
  for (let count = 0; count < 12; count += 1) snapshotVersion116(chat, job, '')
  expect([job.versions116!.length, job.currentVersion116]).toEqual([10, 20])
})

test.each([
  ['js/app.js', 'js/app.js'],
  ['App.js', 'js/app.js'],
  ['index.js', null],
  ['other.js', null],
])('“stop part %s” means %s', (typed, path) => {
  // Two files are called index.js, so that name alone decides nothing and no part is stopped.
  const { chat, job } = chatWith({ files: { 'js/app.js': '', 'a/index.js': '', 'b/index.js': '' } })
  expect(stopBuildPart116(chat, typed).ok).toBe(path !== null)
  expect(job.stoppedParts116 ?? []).toEqual(path === null ? [] : [path])
})

/**
 * The colon after j1 leaves out the checkpoint's head entry, so only its pieces are counted.
 */
const pieces = () => Object.keys(localStorage).filter((key) => key.startsWith(`${CHECKPOINT_PREFIX}j1:`)).length

test('a checkpoint lies in pieces, and none of a longer one stays', () => {
  // Measures the wrapper around an empty text, so that save(65_537) stores exactly that many
  // characters, one too many for a single piece.
  const length = JSON.stringify({ at: Date.now(), jobId: 'j1', state: { text: '' } }).length
  const save = (most: number) => checkpointSave116('j1', { text: 'x'.repeat(most - length) })
  expect(save(65_536)).toEqual({ ok: true, chunks: 1 })
  expect(save(65_537)).toEqual({ ok: true, chunks: 2 })
  save(5 * 65_536)
  expect(pieces()).toBe(5)
  save(3 * 65_536)
  expect(pieces()).toBe(3)
  expect(checkpointLoad116('j1')).toMatchObject({ ok: true, chunks: 3 })
  // Keys count from 0 and the message from 1, so chunk:1 is reported as chunk 2 of 3.
  localStorage.removeItem(`${CHECKPOINT_PREFIX}j1:chunk:1`)
  expect(checkpointLoad116('j1')).toEqual({
    ok: false,
    error: 'The checkpoint is incomplete (chunk 2 of 3 is missing).',
  })
  save(4 * 65_536)
  checkpointClear116('j1')
  expect(countDevice(CHECKPOINT_PREFIX)).toBe(0)
})

test('what a build has kept lies under what its record holds', () => {
  checkpointSave116('j1', { files: { 'a.js': 'old', 'b.js': 'kept' }, manifest: [{ path: 'b.js' }] })
  const job: BuildJob = { jobId20: 'j1', files: { 'a.js': 'new' } }
  layCheckpoint116(job)
  expect(job).toEqual({ jobId20: 'j1', files: { 'a.js': 'new', 'b.js': 'kept' }, manifest: [{ path: 'b.js' }] })
  // A record with its state written directly inside has no pieces, yet it must still load.
  localStorage.setItem(`${CHECKPOINT_PREFIX}j2`, '{"state":{"files":{}}}')
  expect(checkpointLoad116('j2')).toMatchObject({ ok: true, chunks: 0 })
})
