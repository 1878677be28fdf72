/*
 * Checks how the lines a build notes are shortened, kept and grouped into timeline steps, and what
 * the timeline says about its counts and its time. One test feeds a single job through `buildLog`
 * and reads rows, counts and steps from that same job.
 */
import { expect, test } from 'vitest'
import { buildLog, timelineCounts170, timelineKind170, timelineTitle170 } from '#builder/activity'
import type { BuildJob } from '#builder/job-record'

// "Listed 4 files" is `verifying` or `inspecting` depending on the status alone.
test.each([
  ['⚠️', 'Created main.py', '', 'analyzing'],
  ['·', 'Created navigate.py', '', 'analyzing'],
  ['·', 'Created main.py', 'verifying', 'editing'],
  ['📂', 'Listed 4 files', 'verifying', 'verifying'],
  ['📂', 'Listed 4 files', 'building', 'inspecting'],
  ['·', 'Anything', 'planning', 'thinking'],
  ['·', 'Anything', 'building', 'inspecting'],
])('%s %s while %s is of the kind "%s"', (icon, text, status, kind) => {
  expect(timelineKind170(icon, text, status)).toBe(kind)
})

test('the lines of a build are short, few and never twice the same', () => {
  const job: BuildJob = { jobId20: 'j1', status: 'building', startedAt: 1 }
  const long = 'one two three four five six seven eight nine ten eleven twelve'
  buildLog(job, '·', `${long} thirteen`)
  // Both long lines are cut to the same twelve words, so this one equals the last row and is
  // dropped: 1 + 3 rows make 4.
  buildLog(job, '·', `${long} fourteen`)
  for (const line of ['Created a.py', 'Updated a.py', 'Created b.py']) buildLog(job, '·', line)
  expect(job.activity).toHaveLength(4)
  expect(timelineCounts170(job)).toBe('4 actions · 2 files')
  expect(job.timeline170?.steps).toMatchObject([
    { kind: 'inspecting', title: 'Reading the project', desc: long, count: 1, live: false },
    { kind: 'editing', desc: 'Created b.py', count: 3, live: true },
  ])
  // 4 + 70 rows are cut to the newest 60.
  for (let line = 0; line < 70; line += 1) buildLog(job, '·', `Line ${line}`)
  expect(job.activity).toHaveLength(60)
})

// 63,000 − 1,000 ms is 62 s, hence "1m 2s".
test.each([
  [{ status: 'done', startedAt: 1000, finishedAt: 63_000 }, 'Completed in 1m 2s'],
  [{ status: 'gate-blocked', startedAt: 1000, finishedAt: 2000 }, 'Failed after 1s'],
  [{ status: 'done' }, 'Completed in '],
  [{ status: 'building', startedAt: 1000 }, 'Working'],
])('%j is titled "%s"', (job, title) => {
  expect(timelineTitle170(job)).toBe(title)
})
