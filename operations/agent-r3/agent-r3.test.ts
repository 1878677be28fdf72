/*
 * Pins what AgentCoreR3 answers, from single results to whole workflows. Adapters are replaced by
 * scripted doubles whose log shows what was asked, while executors, hooks and evaluators are plain
 * functions written in the tests. Much of it concerns limits: what is cut, what is refused instead
 * of cut, and what happens without a clear yes.
 */
import { expect, test } from 'vitest'
import { AgentCoreR3 } from '#operations/agent-r3/library'
import { scripted } from '#operations/kit/double.fixture'

/**
 * The value has to be exactly true; further down the text 'true' is shown to be refused.
 */
const approval = { confirmedByUser: true }

// An adapter's own status is replaced by 'completed' on success, and no answer at all still counts
// as one, with data null. The message of a thrown error is not passed on; a general sentence takes
// its place.
test.each([
  ['a failure', { ok: false, error: 'Full.' }, { ok: false, status: 'failed', reason: 'Full.' }],
  ['its own words for a success', { ok: true, status: 'odd', data: 5 }, { ok: true, status: 'completed', data: 5 }],
  ['nothing', undefined, { ok: true, status: 'completed', data: null }],
  ['a throw', new Error('x'), { ok: false, reason: 'The requested operation could not be completed.' }],
])('an adapter that answers %s', async (_, answer, expected) => {
  // Two adapters are scripted, yet the log must show just one being asked. It also shows the limit
  // brought down from 500 to 100 and the absent filters sent as empty text.
  const { adapters, calls } = scripted({ loadRunLoopState: answer, listAgentSessions: answer })
  expect(await AgentCoreR3.manageAgentSessionsR3({ limit: 500 }, adapters)).toMatchObject(expected)
  expect(calls).toEqual([['listAgentSessions', { teamId: '', status: '', limit: 100 }]])
})

test('what is kept, judged or run is whole, but for its secrets', async () => {
  // The long log and the 150 steps must arrive uncut: hiding secrets may not shorten anything. The
  // installKey is hidden although its value is a list.
  const given = { id: 'p', token: 't', log: 'x'.repeat(13_000), steps: Array(150).fill(1) }
  const { adapters, calls } = scripted({ saveDurableProcess: given })
  const answer = await AgentCoreR3.saveDurableProcessR3({ ...given, installKey: ['k'] }, adapters)
  expect(calls[0]![1]).toEqual({ process: { ...given, installKey: '[redacted]' } })
  expect(answer.data).toEqual(given)
  // The hook receives the call in full; a shortened list of steps would make it deny.
  const judge = (event: { toolCall: typeof given }) => event.toolCall.steps.length === 150
  expect(AgentCoreR3.runToolLifecycleHooksR3('pre', {}, given, [{ run: judge }]).allowed).toBe(true)
})

// The sum has 502 characters against a limit of 500. In the command the part after the semicolon
// lies beyond 2000 characters, so a shortened copy would show a harmless listing and hide the
// removal.
test.each([
  ['a sum', AgentCoreR3.solveCalculationByCodeR3(`${'1+'.repeat(250)}11`)],
  ['a command', AgentCoreR3.prepareShellDryRunR3(`ls ${'a'.repeat(2000)}; rm -r b`)],
])('%s without its end would be another one', (_, answer) => {
  expect(answer).toMatchObject({ ok: false, reason: 'This text is too long.' })
})

const task = (id: string, ...dependsOn: string[]) => ({ id, dependsOn })
// Tasks that are ready keep the order given, and one that waits moves behind what it needs: a with
// b and c becomes 'bca'. A task that needs itself, a circle, an unknown id and a repeated id are
// refused, shown here as null.
test.each([
  [[task('a'), task('b'), task('c')], 'abc'],
  [[task('a', 'b', 'c'), task('b'), task('c')], 'bca'],
  [[task('c', 'b'), task('b', 'a'), task('a')], 'abc'],
  [[task('a', 'a')], null],
  [[task('a', 'b'), task('b', 'a')], null],
  [[task('a', 'x')], null],
  [[task('a'), task('a')], null],
])('%j go in the order %s', (tasks, order) => {
  const resolved = AgentCoreR3.resolveTaskDependenciesR3(tasks)
  const workflow = AgentCoreR3.validateWorkflowDefinitionR3({ steps: tasks })
  const ids = order && [...order]
  expect((resolved.data as { id: string }[] | null)?.map(({ id }) => id) ?? null).toEqual(ids)
  // The same tasks go through the workflow check, which has to agree with the resolver. A refused
  // workflow gives false here, hence the ids ?? false on the other side.
  expect(workflow.ok && (workflow.data as { orderedStepIds: string[] }).orderedStepIds).toEqual(ids ?? false)
})

test('a cycle behind a hundred dependencies is found', () => {
  const many = Array.from({ length: 60 }, (_, index) => `s${index}`)
  // Each step needs up to three before it, which makes 174 dependencies in all: 0, 1 and 2 for the
  // first three steps and 3 for each of the other 57.
  const steps = many.map((id, index) => task(id, ...many.slice(Math.max(0, index - 3), index)))
  expect(AgentCoreR3.resolveTaskDependenciesR3(steps).ok).toBe(true)
  // The list of s50 is changed in place. As s59 reaches s50 through the steps between them, the
  // new dependency closes a circle far from the start.
  steps[50]!.dependsOn.push('s59')
  expect(AgentCoreR3.resolveTaskDependenciesR3(steps).ok).toBe(false)
})

// The sign binds more tightly than the power, so -2^2 is 4, and powers group from the right, so
// 2^3^2 is 2^9. The remainder takes the sign of its left side. Text with unsupported signs or
// number forms gets another reason than a sum that cannot be worked out.
test.each([
  ['1 + 2 * 3', 7],
  ['(1+2)*3', 9],
  ['-2^2', 4],
  ['2^3^2', 512],
  ['2^-1', 0.5],
  ['-7 % 3', -1],
  ['1 / 0', 'The calculation could not be evaluated safely.'],
  ['1 2', 'The calculation could not be evaluated safely.'],
  ['2(3)', 'The calculation could not be evaluated safely.'],
  ['(1', 'The calculation could not be evaluated safely.'],
  ['1e5', 'Use numbers, brackets and the operators +, -, *, /, % and ^.'],
  ['.5', 'Use numbers, brackets and the operators +, -, *, /, % and ^.'],
  ['1.2.3', 'Use numbers, brackets and the operators +, -, *, /, % and ^.'],
  ['', 'Use numbers, brackets and the operators +, -, *, /, % and ^.'],
])('%s = %s', (expression, expected) => {
  const { data, reason } = AgentCoreR3.solveCalculationByCodeR3(expression)
  // One column holds either the number or the reason, as a refused sum has no value and falls
  // through to its reason.
  expect(data?.value ?? reason).toBe(expected)
})

test('a hook denies before a tool runs, also when it fails or takes its time', () => {
  // Hooks are named after their position, h0, h1 and so on, so an expectation can tell which of
  // them decided.
  const run = (phase: string, ...answers: (() => unknown)[]) =>
    AgentCoreR3.runToolLifecycleHooksR3(
      phase,
      {},
      {},
      answers.map((run, index) => ({ name: `h${index}`, run })),
    )
  const fails = () => {
    throw new Error('x')
  }
  // It throws if called, so it must stand behind a hook that already denied.
  const never = () => expect.unreachable()
  expect(
    run(
      'pre',
      () => ({ allow: true }),
      () => ({ allow: false }),
      never,
    ),
  ).toMatchObject({
    allowed: false,
    hook: 'h1',
    reason: 'A pre-tool hook denied this action.',
  })
  // The hook would agree, but its promise is not waited for; an answer that comes late counts as a
  // denial.
  expect(run('pre', async () => true).reason).toBe('A pre-tool hook did not answer at once; the action was denied.')
  expect(run('pre', fails).allowed).toBe(false)
  // After the tool has run there is nothing left to deny: a failing hook turns into feedback, and
  // one that returns null adds none.
  expect(
    run(
      'post',
      fails,
      () => null,
      () => 'seen',
    ),
  ).toEqual({
    allowed: true,
    feedback: [{ hook: 'h0', status: 'feedback-failed' }, 'seen'],
  })
  // Fifty hooks fill the registry. Declaring h7 again replaces an entry and is allowed, while a
  // new name is refused.
  const full = Object.fromEntries(Array.from({ length: 50 }, (_, index) => [`h${index}`, {}]))
  const declare = (name: string) =>
    AgentCoreR3.registerUserLifecycleHookR3(full, { name, phase: 'afterRun', run: never })
  expect(declare('h7').ok).toBe(true)
  expect(declare('new')).toMatchObject({ ok: false, reason: 'The hook registry is full.' })
})

test('tasks run so many at once, and each answer stands in its place', async () => {
  let [now, most] = [0, 0]
  // The counters hold how many runners are active and the highest number seen, which is what shows
  // the limit on parallel work.
  const runner = async (task: unknown) => {
    now += 1
    most = Math.max(most, now)
    // The first task takes longest and finishes after later ones, so results stored in order of
    // completion would end up in the wrong places.
    await new Promise((resolve) => setTimeout(resolve, task === 0 ? 5 : 1))
    now -= 1
    if (task === 2) throw new Error('x')
    return { task, apiKey: 'k' }
  }
  const tasks = Array.from({ length: 31 }, (_, index) => index)
  // Twenty at once are asked for and eight granted, and of 31 tasks thirty are taken. Task 2
  // fails, which leaves 29 values to merge and ok false.
  const done = await AgentCoreR3.fanOutSubagentsR3(tasks, runner, 20)
  expect(most).toBe(8)
  if (!('results' in done)) return expect.unreachable()
  expect([done.ok, done.results.length, done.mergedInput.length]).toEqual([false, 30, 29])
  expect(done.results.slice(1, 3)).toEqual([
    { ok: true, value: { task: 1, apiKey: '[redacted]' } },
    { ok: false, error: 'Subagent task failed.' },
  ])
})

test('a workflow stops at the step that fails or says that it did', async () => {
  // The first id contains a word that redaction by key name could take for a secret; the output
  // has to keep its name and its value all the same.
  const workflow = { steps: [{ id: 'bake-cookies' }, { id: 'b' }, { id: 'c' }] }
  const seen: unknown[] = []
  const executor = (step: unknown, outputs: object) => {
    const { id } = step as { id: string }
    seen.push([id, Object.keys(outputs)])
    return { ok: id !== 'b' }
  }
  expect(await AgentCoreR3.runNamedToolWorkflowR3(workflow, executor)).toMatchObject({ status: 'approval-required' })
  expect(await AgentCoreR3.runNamedToolWorkflowR3(workflow, executor, approval)).toMatchObject({
    ok: false,
    status: 'step-failed',
    data: { status: 'step-failed', data: { ok: false, outputs: { 'bake-cookies': { ok: true } } } },
  })
  // Without approval the executor was not called, so the list holds the second run alone. The step
  // b sees the output of the first one, and c is missing because b reported a failure.
  expect(seen).toEqual([
    ['bake-cookies', []],
    ['b', ['bake-cookies']],
  ])
})

test('a run takes the newest hints, and tells how it stands', () => {
  // Id 0 falls off as the oldest and id 3 is left out as consumed, so ten old hints stand before
  // the new one.
  const hints = Array.from({ length: 12 }, (_, id) => ({ id, consumed: id === 3 }))
  const steered = AgentCoreR3.steerAgentRunR3({ status: 'running', steeringHints: hints }, 'Shorter, please')
  const held = steered.run?.steeringHints as { id: unknown; text?: string }[] | undefined
  const kept = held?.map(({ id, text }) => text ?? id)
  expect(kept).toEqual([1, 2, 4, 5, 6, 7, 8, 9, 10, 11, 'Shorter, please'])
  const report = (status: string) => AgentCoreR3.buildRunReportR3({ status, steps: [{ status: 'done' }] })
  // Unknown words are replaced and not passed through: the run's 'broken' becomes 'unknown', and a
  // step's 'done' becomes 'pending'.
  expect(['running', 'broken'].map((status) => report(status).status)).toEqual(['running', 'unknown'])
  expect(report('failed').steps[0]!.status).toBe('pending')
})

test('the plan with the best score is chosen, the first of equals', async () => {
  // The text '7' counts as the number 7 and ties with the last plan, which stays behind it as it
  // came later. The plans without a score, one that threw and one that gave null, follow at the
  // end in their own order: 1, 4, 0, 2, 3.
  const scores: unknown[] = [3, '7', new Error('x'), null, 7]
  const evaluator = ({ id }: { id: string }) => {
    const score = scores[Number(id)]
    if (score instanceof Error) throw score
    return score
  }
  const plans = scores.map((_, index) => ({ id: `${index}` }))
  const { data } = await AgentCoreR3.selectBestPlanR3(plans, evaluator)
  expect((data as { evaluations: { plan: { id: string } }[] }).evaluations.map(({ plan }) => plan.id).join('')).toBe(
    '14023',
  )
  expect(await AgentCoreR3.selectBestPlanR3(plans, () => null)).toMatchObject({ status: 'no-valid-score' })
})

test('nothing that has an effect happens without a yes', async () => {
  const { adapters, calls } = scripted({ sharedTaskBoard: 1, sandboxExecute: 1, dispatchExistingAction: 1 })
  const no = { confirmedByUser: 'true' }
  // Even the action marked as a dry run waits for approval, and the empty log shows that none of
  // the scripted adapters was reached.
  const answers = await Promise.all([
    AgentCoreR3.manageSharedTaskBoardR3('claim', 'b', {}, adapters, no),
    AgentCoreR3.executeSandboxedCodeR3({ code: '1', approval: no }, adapters),
    AgentCoreR3.runCodeAgentActionsR3([{ code: '1' }], adapters, no),
    AgentCoreR3.dispatchActionProtocolR3({ name: 'a', dryRun: true, approval: no }, adapters),
  ])
  expect(answers.map(({ status }) => status)).toEqual(Array(4).fill('approval-required'))
  expect(calls).toEqual([])
  // Approval is given this time, so length alone is what stops the code before an adapter is
  // asked.
  const code = 'x'.repeat(12_001)
  expect(await AgentCoreR3.runCodeAgentActionsR3([{ code }], adapters, approval)).toMatchObject({
    reason: 'The code is too long.',
  })
  expect(calls).toEqual([])
})

test('a mention finds a member of the team, whole names only', () => {
  const team = {
    members: [
      { name: 'Anna', id: '1' },
      { name: 'ANNA2', id: '1' },
      { name: 'Bo', id: '' },
    ],
  }
  expect(AgentCoreR3.resolveAgentMentionR3('@anna and @anna2, @bo @anna.', team)).toEqual([
    { name: 'Anna', agentId: '1' },
  ])
})

test('an interview goes on where it stopped', () => {
  let state: unknown
  // Progress lives entirely in the returned state, which goes into the next call. The brackets are
  // needed because a statement that starts with a brace would be read as a block.
  for (const answer of ['a', 'b', 'c', 'd', 'e']) ({ state } = AgentCoreR3.runAgentSetupInterviewR3(state, answer))
  expect(AgentCoreR3.runAgentSetupInterviewR3(state)).toMatchObject({
    complete: true,
    nextQuestion: null,
    draft: { goal: 'a', successCriteria: 'd' },
  })
})
