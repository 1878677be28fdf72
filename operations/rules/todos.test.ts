import { expect, test } from 'vitest'
import { createPlanFold, createTodoList, planSteps } from '#operations/rules/todos'

const draft = { title: 'Draft outline', done: true, note: 'two pages' }
const send = { title: 'Send to editor' }

test('a todo list is replaced as a whole, and reads as a checklist', () => {
  const todos = createTodoList('j1')
  expect(todos.replace([draft, send])).toEqual({ ok: true, count: 2 })
  expect(todos.project()).toBe('[x] 1. Draft outline — two pages\n[ ] 2. Send to editor')
  // Positions count from zero while the checklist counts from 1, so this ticks "Send to editor".
  expect(todos.tick(1, true)).toEqual({ ok: true })
  expect(todos.tick(5, true)).toEqual({ ok: false, reason: 'no such todo' })
  todos.list()[0]!.title = 'changed from outside'
  expect(todos.list()).toEqual([draft, { title: 'Send to editor', done: true, note: '' }])
  expect(todos.replace([])).toEqual({ ok: true, count: 0 })
  expect(todos.project()).toBe('')
})

// The position in the reason counts from zero. In the first row a good entry comes before the
// faulty one, and it is not taken over either.
test.each([
  [[draft, { title: ' ' }], 'todo 1 needs a title'],
  [[{ title: 7 }], 'todo 0 needs a title'],
  [[null], 'todo 0 needs a title'],
  ['Draft', 'a todo list is an array'],
])('a faulty list changes nothing: %j', (next, reason) => {
  const todos = createTodoList()
  todos.replace([send])
  expect(todos.replace(next)).toEqual({ ok: false, reason })
  expect(todos.project()).toBe('[ ] 1. Send to editor')
})

test('a plan is queued, committed, reviewed and cancelled', () => {
  const plan = createPlanFold()
  const unchanged = { outcome: 'noop', reason: 'selections unchanged' }
  // Array elements are evaluated from left to right, so the state is read after the call beside
  // it.
  expect([plan.set(['a']), plan.state]).toEqual([{ outcome: 'queued' }, 'planned'])
  // The comparison comes before the commit: asking to commit the same selections changes nothing
  // either.
  expect([plan.set(['a']), plan.set(['a'], { commit: true })]).toEqual([unchanged, unchanged])
  expect(plan.set(null)).toEqual({ outcome: 'noop', reason: 'no selections given' })
  expect([plan.set(['a', 'b'], { commit: true }), plan.state]).toEqual([{ outcome: 'committed' }, 'committed'])
  expect([plan.exitReviewed(), plan.state]).toEqual([{ outcome: 'exited', was: 'committed' }, 'idle'])
  // Takes an entry from a copy, as the next line shows.
  plan.selections.pop()
  expect(plan.selections).toEqual(['a', 'b'])
  // Cancelling wins over the selections given with it: "c" is not kept, and leaving the review
  // afterwards does not return the plan to idle.
  expect(plan.set(['c'], { cancel: true })).toEqual({ outcome: 'cancelled' })
  expect([plan.exitReviewed().was, plan.state, plan.selections]).toEqual(['cancelled', 'cancelled', []])
})

/**
 * The first step has an empty title, for which planSteps puts in "Step 1".
 */
const plan = (count: number) => ({
  type: 'plan',
  detail: { steps: Array.from({ length: count }, (_, index) => ({ title: index ? `Part ${index}` : '' })) },
})
const tool = (detail: unknown) => ({ type: 'tool', detail })

// The second plan replaces the titles of the first, yet step 2 counts as done through a tool that
// ran before it. A later skip undoes the tick on step 1, and one without a reason reads "skipped".
// Of ten steps eight are kept, so the tick for step 9 finds nothing.
test('the last plan gives the steps, and the tools tick them off', () => {
  const activity = [
    plan(3),
    tool({ stepIndex: 2 }),
    { text: 'Writing', t: 1 },
    plan(10),
    tool({ stepIndex: 1 }),
    tool({ stepIndex: 1, stepSkipped: true, skipReason: 'not needed' }),
    tool({ stepIndex: 3, stepSkipped: true }),
    tool({ stepIndex: 9 }),
    tool(null),
  ]
  const steps = planSteps({ activity })
  expect(steps).toHaveLength(8)
  expect(steps.slice(0, 5)).toEqual([
    { index: 0, title: 'Step 1', done: false, skipped: null },
    { index: 1, title: 'Part 1', done: false, skipped: 'not needed' },
    { index: 2, title: 'Part 2', done: true, skipped: null },
    { index: 3, title: 'Part 3', done: false, skipped: 'skipped' },
    { index: 4, title: 'Part 4', done: false, skipped: null },
  ])
})

// A plan of a single step does not count as a list, and an empty entry in the activity is passed
// over.
test.each([[null], [{}], [{ activity: [plan(1)] }], [{ activity: [null] as never }]])('no list of steps: %j', (job) => {
  expect(planSteps(job)).toEqual([])
})
