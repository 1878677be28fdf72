/*
 * Checks how a workflow ends, first with runners made up for the test and then with the real ones
 * on a chat held in `state`. What is compared is how far it came, what each step gave and which
 * words tell of the failure.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { type Runners, runLibraryWorkflow116, runWorkflow116, type Workflow } from '#operations/services/workflows'

test('a step that fails ends a workflow', async () => {
  // The third step would succeed; that it has no result shows that nothing runs after a failure.
  const steps = [{ kind: 'wait' }, { kind: 'shell' }, { kind: 'publish' }] as Workflow['steps']
  const runners: Runners = { wait: () => undefined, shell: () => ({ ok: false }), publish: () => true }
  // `stoppedAt` counts from 0 and the message from 1, so both mean the shell step.
  expect(await runWorkflow116({ name: 'w', steps }, runners)).toMatchObject({
    ok: false,
    error: 'Workflow stopped at step 2 (shell).',
    stoppedAt: 1,
    results: [{ ok: true }, { ok: false }],
  })
  // Both faults are told at once, and the good first step doesn't run.
  const unknown = { name: '', steps: [steps[0]!, { kind: 'fly' } as never] }
  expect(await runWorkflow116(unknown, runners)).toEqual({
    ok: false,
    results: [],
    error: 'Workflow invalid: The workflow has no name. Step 2 has no known kind.',
  })
})

test('a workflow runs on the build of the chat that is named', async () => {
  const chat = newChat('Garden')
  state.chats = { [chat.id]: chat }
  const workflow: Workflow = {
    name: 'w',
    steps: [{ kind: 'wait', ms: 0 }, { kind: 'checkpoint' }, { kind: 'publish' }],
  }
  expect(await runLibraryWorkflow116('another', workflow)).toMatchObject({ ok: false, results: [] })
  // A new chat has no build, so the wait passes and the checkpoint stops the workflow before
  // anything is published.
  const without = await runLibraryWorkflow116(chat.id, workflow)
  expect(without).toMatchObject({
    stoppedAt: 1,
    results: [{ ok: true }, { detail: { error: 'No build to checkpoint.' } }],
  })
  chat.buildJob = { jobId20: 'j1', files: { 'a.js': 'one' } }
  // Only the first two steps, so that the test publishes nothing.
  const { results } = await runLibraryWorkflow116(chat.id, { ...workflow, steps: workflow.steps.slice(0, 2) })
  expect(results).toMatchObject([{ ok: true }, { ok: true, detail: { chunks: 1 } }])
})
