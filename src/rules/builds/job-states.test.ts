/*
 * Checks the life of a build job in three parts: the table of allowed moves between states, the
 * capped list of noted events, and the generation counter by which a run learns that it was
 * replaced. The functions change the job they are given, and answer with a plain value instead of
 * throwing when the job is missing or can't be written.
 */
import { expect, test } from 'vitest'
import { type EventfulJob, genChanged, JOB_STATES, jobEvent, jobTransition, nextJobGen } from '#rules/builds/job-states'

/**
 * Each target gets a fresh job, since an allowed move would change the status for the next try.
 * The names come out in the order of `JOB_STATES`, not in that of the table of moves.
 */
const movesFrom = (status: string) => JOB_STATES.filter((target) => jobTransition({ status }, target)).join(' ')

test.each([
  ['idle', 'planning building paused cancelled'],
  ['planning', 'idle building paused failed cancelled error'],
  ['building', 'verifying paused done failed cancelled incomplete partial error'],
  ['verifying', 'paused done failed cancelled incomplete gate-blocked partial error'],
  ['paused', 'idle planning building failed cancelled'],
  ['incomplete', 'idle building paused failed cancelled abandoned'],
  ['gate-blocked', 'idle building paused failed cancelled abandoned'],
  ['done', 'idle'],
  ['partial', 'idle'],
  ['error', 'idle'],
  ['abandoned', 'idle'],
  ['failed', 'idle'],
  ['cancelled', ''],
  ['constructor', ''],
  ['', ''],
])('from "%s" a job may go to: %s', (status, targets) => {
  expect(movesFrom(status)).toBe(targets)
})

test('a refused move changes nothing', () => {
  const job = { status: 'done' }
  expect(jobTransition(job, 'building')).toBe(false)
  expect(job.status).toBe('done')
  expect(jobTransition(job, 'idle')).toBe(true)
  expect(job.status).toBe('idle')
  expect(jobTransition(null, 'idle')).toBe(false)
  // Writing to a frozen object throws in a module; the move catches that and reports false.
  expect(jobTransition(Object.freeze({ status: 'done' }), 'idle')).toBe(false)
})

test('events are noted with their time, of known kinds only', () => {
  const job: EventfulJob = { jobId20: 'j1' }
  // Only "start" is a known kind. The other two are refused and leave no row, as the single entry
  // below shows.
  expect(['start', 'heartbeat', 'settled'].map((type) => jobEvent(job, type, undefined, 5))).toEqual([
    true,
    false,
    false,
  ])
  expect(job).toEqual({ jobId20: 'j1', activity: [{ jobId: 'j1', type: 'start', at: 5, detail: null }] })
  expect(jobEvent(null, 'start', null, 5)).toBe(false)
})

test('the oldest rows go, and are counted', () => {
  // These rows have another shape than job events but count towards the cap of 120 all the same.
  // One more event makes 121, so the row with `t` 0 goes.
  const rows = Array.from({ length: 120 }, (_, t) => ({ text: 'Writing', t }))
  const job: EventfulJob = { activity: rows }
  jobEvent(job, 'tool', { file: 'a.js' }, 500)
  expect(job.eventsDropped20).toBe(1)
  expect(job.activity).toHaveLength(120)
  expect(job.activity?.[0]).toMatchObject({ t: 1 })
  expect(job.activity?.at(-1)).toEqual({ jobId: null, type: 'tool', at: 500, detail: { file: 'a.js' } })
})

test('a stopped run sees that its time is over', () => {
  const job = {}
  // A run remembers the number it started with. The next start raises the counter from 1 to 2, and
  // the comparison with 1 then tells the earlier run to give up.
  const mine = nextJobGen(job)
  expect([mine, genChanged(job, mine)]).toEqual([1, false])
  nextJobGen(job)
  expect(genChanged(job, mine)).toBe(true)
  // A missing job counts as changed, so that its run ends, while a job that was never started has
  // generation 0.
  expect([nextJobGen(null), genChanged(undefined, 0), genChanged({}, 0)]).toEqual([0, true, false])
})
