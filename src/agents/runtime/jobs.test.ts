/*
 * Checks what a run keeps beside the conversation and what it hands back: background jobs, parked
 * steps, the limits while a plan is made, a list of statuses, and questions with their answers.
 * Each test builds what it needs afresh and judges it by what its methods return or pass to a
 * listener. Only the report method of the failure log is replaced, for the listener that throws.
 */
import { expect, test, vi } from 'vitest'
import { createParkedSteps, createSubagentJobs, spawnInstructions } from '#agents/runtime/jobs'
import { createPlanMode } from '#agents/runtime/plan-mode'
import { buildQuestion, formatQuestionAnswers } from '#agents/runtime/questions'
import { createStatusList } from '#agents/runtime/status-list'
import { failureLog } from '#core/guard'

test('a job that was running can be taken up again, and one that has ended cannot', () => {
  const jobs = createSubagentJobs()
  const [one, two] = [jobs.start({ title: 'One' }), jobs.start({ id: 'two', type: 'subagent', metadata: 'none' })]
  expect(one).toMatchObject({ id: expect.stringMatching(/^sub-\w+-\w+$/), type: 'build', state: 'running' })
  expect(spawnInstructions(one)).toContain(`never guessed.\nJob id: ${one.id}. Title: One.`)
  // A state that is no end, or an id that nobody has, gives null and changes nothing, so "two" can
  // still be settled on the next line.
  expect([jobs.settle('two', 'paused'), two.state, jobs.settle('gone', 'done')]).toEqual([null, 'running', null])
  expect(jobs.settle('two', 'failed')).toMatchObject({ state: 'failed', recovery: { state: 'failed' } })
  const afterReload = createSubagentJobs()
  afterReload.start()
  // stringify goes through toJSON, so the rows pass through a save and a reload. fromJSON clears
  // first: the job just started is gone, the row without an id is skipped, and 2 remain.
  expect(afterReload.fromJSON([...JSON.parse(JSON.stringify(jobs)), { title: 'No id' }])).toBe(2)
  expect(afterReload.resumable().map(({ id }) => id)).toEqual([one.id])
})

test('whoever waits for a step is told of it once', () => {
  vi.spyOn(failureLog, 'report').mockImplementation(() => undefined)
  const steps = createParkedSteps()
  const notify = vi.fn(() => {
    throw new Error('gone')
  })
  steps.park('a.js', { path: 'a.js' }, notify)
  // `notified` says that there was a listener, not that it got through: this one throws, and the
  // step is complete all the same.
  expect(steps.complete('a.js', 'done')).toEqual({ ok: true, notified: true })
  // The row leaves the map before the listener runs, so a second call finds nothing even after a
  // throw.
  expect(steps.complete('a.js')).toEqual({ ok: false, reason: 'not-parked' })
  expect(notify).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ state: 'done', result: 'done' }))
})

// Folders count, not first letters: "plans-old" lies outside, and ".." leads out with either
// slash, while "..b.md" is only a name. A patch that names no path is refused.
test.each([
  ['write_file', 'plans/a.md', true],
  ['write_file', './plans/a.md', true],
  ['edit', 'plans', true],
  ['read_file', 'src/a.js', true],
  ['Write_File', 'src/a.js', true],
  ['write_file', 'src/a.js', false],
  ['write_file', 'plans-old/a.md', false],
  ['write_file', 'plans/../index.html', false],
  ['write_file', 'plans\\..\\index.html', false],
  ['write_file', 'plans/a/..b.md', true],
  ['apply_patch', undefined, false],
])('while a plan is made in "plans/", %s on %s', (tool, path, allowed) => {
  const plan = createPlanMode()
  plan.enter('plans/')
  expect(plan.guard(tool, path).allowed).toBe(allowed)
  plan.leave()
  expect(plan.guard(tool, path).allowed).toBe(true)
})

test('a list tells how far it is', () => {
  const list = createStatusList()
  expect(list.summary()).toBe('0/0 done')
  for (const text of ['one', ' two ', 'three']) list.add(text)
  // Ids count from 1 and may come as text. "lost" is no status, so 3 stays cancelled in the
  // summary.
  for (const [id, status] of [
    ['1', 'completed'],
    [2, 'in_progress'],
    [3, 'cancelled'],
    [3, 'lost'],
  ] as const)
    list.setStatus(id, status)
  expect([list.summary(), list.active(), list.setStatus(4, 'completed')]).toEqual([
    '1/3 done, 1 in progress, 1 cancelled',
    [{ id: 2, text: 'two', status: 'in_progress' }],
    null,
  ])
})

test('the recommended answer stands first', () => {
  const { options } = buildQuestion('Which?', ['Red', ' Blue ', { label: ' ' }, { label: 'Green', value: '#0f0' }], 1)
  expect(options).toEqual([
    { label: 'Blue (Recommended)', value: 'Blue', recommended: true },
    { label: 'Red', value: 'Red', recommended: false },
    { label: 'Green', value: '#0f0', recommended: false },
  ])
  // Index 5 points at no option: the order stays and none is marked.
  expect(buildQuestion('Which?', ['Red', 'Blue'], 5).options.map(({ label }) => label)).toEqual(['Red', 'Blue'])
})

// A dismissal wins over a value that comes with it. An empty list still counts as an answer, with
// an empty value.
test.each([
  [null, true, undefined],
  ['', true, undefined],
  [{ dismissed: true, value: 'Red' }, true, undefined],
  [{ label: 'Red' }, false, 'Red'],
  [['Red', { value: 'Blue' }, ' '], false, 'Red, Blue'],
  [[], false, ''],
])('the answer %j', (answer, dismissed, value) => {
  const formatted = formatQuestionAnswers('Which?', answer)
  expect([formatted.dismissed, formatted.value]).toEqual([dismissed, value])
  expect(formatted.text).toContain(dismissed ? 'The user dismissed this question.' : `"Which?"="${value}"\nYou can now`)
})
