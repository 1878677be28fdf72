/*
 * Covers several small helpers of the runtime: stop listeners, usage totals and budgets,
 * background summaries, skill blocks, command documents and agent records. Most cases feed in odd
 * or incomplete input and fix which fallback comes out. Reports of expected failures are silenced
 * by a spy where a test provokes them.
 */
import { expect, test, vi } from 'vitest'
import { agentRecord, pickerAgents } from '#agents/runtime/agent-record'
import { formatCustomCommand, parseCustomCommand, skillsInjectionBlock } from '#agents/runtime/skills'
import { createStopScope } from '#agents/runtime/stop-scope'
import { budgetStatus, fetchBudgets, sessionStats } from '#agents/runtime/usage'
import { failureLog } from '#core/guard'
import { compactionNeeded, SUMMARY_PROMPT, scheduleBackgroundSummary } from '#models/long-talks/summary-prompt'

test('Stop reaches each listener once, and again when something was just starting', async () => {
  vi.spyOn(failureLog, 'report').mockImplementation(() => undefined)
  const heard: string[] = []
  const scope = createStopScope().arm()
  scope.onStop(() => {
    throw new Error('gone')
  })
  scope.onStop(() => heard.push('first'))
  // The work is still pending when the stop comes, so the listeners are called a second time once
  // it has started. "late" joins between the two rounds and is heard in the second alone; the
  // listener that throws must not keep the others from being called.
  const spawned = scope.spawnUninterruptible(async () => 'started')
  expect([scope.trigger(), scope.trigger(), scope.stopped]).toEqual([true, false, true])
  scope.onStop(() => heard.push('late'))
  expect(await spawned).toBe('started')
  expect(heard).toEqual(['first', 'first', 'late'])
})

/**
 * The tokens add up to 22: 10 + 5 from the first record, 7 from a text in the second, none from
 * the third. The bare string is not counted as a call. In floating point 0.1 + 0.2 is not exactly
 * 0.3, so plain addition would not meet the expected cost.
 */
const used = [
  {
    at: '2026-03-01T10:00:00Z',
    project: 'a',
    provider: 'groq',
    model: 'm',
    inputTokens: 10,
    outputTokens: 5,
    cost: 0.1,
  },
  { at: Date.parse('2026-03-02T10:00:00Z'), project: 'b', tokens: '7', cost: 0.2 },
  { project: 'b' },
  'no record',
]

// A record without a date passes an upper bound but not a lower one. The bound "to 2026-03-01"
// leaves out the record from ten o'clock that day, so just the undated one remains, with no
// tokens. An unreadable date or an empty project filters nothing.
test.each([
  [{}, [3, 22, 0.3], { groq: 1, unknown: 2 }],
  [{ from: '2026-03-02' }, [1, 7, 0.2], { unknown: 1 }],
  [{ to: '2026-03-01' }, [1, 0, 0], { unknown: 1 }],
  [{ from: 'one day', project: '' }, [3, 22, 0.3], { groq: 1, unknown: 2 }],
  [{ project: 'a' }, [1, 15, 0.1], { groq: 1 }],
])('what was used with %j', (filters, [calls, tokens, cost], byProvider) => {
  expect(sessionStats(used, filters).totals).toMatchObject({ calls, tokens, cost, byProvider })
})

// Overspending leaves 0, not -20. A status that the budget brings along wins even with 60 left,
// and a limit of 0 counts as no known limit.
test.each([
  [{ limit: 100, spent: 120 }, 'exhausted', 0],
  [{ limit: '100', spent: 40, status: 'rate-limited' }, 'rate-limited', 60],
  [{ limit: 0, spent: 40 }, 'unknown', null],
  [null, 'unknown', null],
])('the budget %j is %s', (budget, status, remaining) => {
  expect(budgetStatus(budget)).toMatchObject({ status, remaining })
})

test('budgets that the relay does not give are no failure', async () => {
  const json = vi.fn(async () => ({ budgets: {} }))
  const answers = [
    async () => ({ ok: true, json }),
    async () => ({ ok: false, json }),
    () => Promise.reject(new Error('off')),
  ]
  expect(await Promise.all(answers.map(fetchBudgets))).toEqual([
    { ok: true, budgets: { budgets: {} } },
    { ok: false, error: 'budgets-unavailable' },
    { ok: false, error: 'off' },
  ])
  // The body is read for the successful response alone.
  expect(json).toHaveBeenCalledOnce()
})

test('a summary is made beside the turn, which keeps the end of the text whatever happens', async () => {
  const summarise = vi.fn(async () => 'Short')
  const { promise, tail, isSettled } = scheduleBackgroundSummary(summarise, 'a long talk', 4)
  // This must stand before the await: it shows that the summary has not been started while the
  // caller is still running, though the tail is already there.
  expect([tail, isSettled(), summarise.mock.calls.length]).toEqual(['talk', false, 0])
  expect(await promise).toEqual({ ok: true, summary: 'Short', tail: 'talk' })
  // A tail length of 0 must give an empty text, whereas slice(-0) would give the whole one. The
  // failure arrives as a resolved value, so the await does not throw.
  const failing = scheduleBackgroundSummary(() => Promise.reject(new Error('off')), 'talk', 0)
  expect(await failing.promise).toEqual({ ok: false, summary: '', tail: '', error: 'off' })
  expect(failing.isSettled()).toBe(false)
  expect([59_999, 60_000].map((length) => compactionNeeded(length).needed)).toEqual([false, true])
  expect(SUMMARY_PROMPT.split('\n')).toHaveLength(6)
})

test('a skill shows its main file first, and ten at most', () => {
  const files = Array.from({ length: 15 }, (_, place) => `${place}.md`)
  // The main file is given last and must come first without appearing twice: one main file and
  // nine others make ten.
  expect(skillsInjectionBlock('Team', 'team/', [...files, 'team.md'], 'team.md').sampled).toEqual([
    'team.md',
    ...files.slice(0, 9),
  ])
  expect(skillsInjectionBlock('Team', 'team/', files).sampled).toHaveLength(9)
  expect(skillsInjectionBlock('Team', 'team/', []).text).toMatch(/\nFiles:\n\n\(Read/)
})

// The cases cover Windows line breaks, quotes around a value, a blank description, dashes that do
// not open the document, and a document written by the formatter and read back. "Greets: all"
// shows that only the first colon parts name and value.
test.each([
  [
    '---\r\ndescription: "Greets"\r\nmodel: x\r\n---\r\nHi {{ name }} and {{name}}',
    'Greets',
    'Hi {{ name }} and {{name}}',
    ['name', 'name'],
    true,
  ],
  ['---\ndescription:   \n---\nHi', '', 'Hi', [], false],
  ['Hi --- there', '', 'Hi --- there', [], false],
  [
    formatCustomCommand('greet', 'Greets: all', 'Hi {{who}}', ['a', 'b']),
    'Greets: all',
    'Hi {{who}}\n\n{{a}} {{b}}',
    ['who', 'a', 'b'],
    true,
  ],
])('the command %j is read', (document, description, body, args, valid) => {
  expect(parseCustomCommand(document)).toMatchObject({ description, body, args, valid })
})

test('an agent out of its ranges leaves the choice to others', () => {
  expect(agentRecord({ name: '', temperature: 2.5, steps: 0, mode: 'Subagent' })).toMatchObject({
    id: expect.stringMatching(/^agent-\w+$/),
    name: 'Agent',
    temperature: null,
    steps: null,
    mode: 'primary',
  })
  expect(agentRecord({ steps: 7.9 }).steps).toBe(7)
  // Any truthy "hidden" is enough to keep an agent out of the picker, as 1 does here.
  const agents = [{ id: 'a' }, { id: 'b', hidden: 1 }, { id: 'c', mode: 'subagent' }, { id: 'd' }]
  expect(pickerAgents(agents).map(({ id }) => id)).toEqual(['a', 'd'])
})
