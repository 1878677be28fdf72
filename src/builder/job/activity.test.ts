/*
 * Calls buildLog again and again on one job to check how its lines are cut, merged and limited.
 */
import { expect, test } from 'vitest'
import { buildLog } from '#builder/job/activity'
import type { BuildJob } from '#builder/job/job-record'

test('the lines of a build are short, few and never twice the same', () => {
  const job: BuildJob = { jobId20: 'j1', status: 'building', startedAt: 1 }
  const long = 'one two three four five six seven eight nine ten eleven twelve'
  buildLog(job, '·', `${long} thirteen`)
  // Differs only in the last word, which is cut off, so it repeats the row before and is dropped.
  buildLog(job, '·', `${long} fourteen`)
  expect(job.activity?.map(({ text }) => text)).toEqual([long])
  for (let line = 0; line < 70; line += 1) buildLog(job, '·', `Line ${line}`)
  // One row and 70 more make 71, of which the oldest 11 are gone.
  expect(job.activity).toHaveLength(60)
})
