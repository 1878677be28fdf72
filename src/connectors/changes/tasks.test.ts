import { beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { connectorCall } from '#connectors/ask-service'
import { runWrite } from '#connectors/changes/ask-and-change'
import { changeConnector } from '#connectors/records'
import type { Generation } from '#core/generation'
import { freshState } from '../../../tests/support/fresh-state'

// The rest of the module stays real, and just the call that would leave the app is replaced.
vi.mock('#connectors/ask-service', async (real) => ({ ...(await real<object>()), connectorCall: vi.fn() }))
vi.mock('#chats/ask-once', () => ({ askOnce74: vi.fn(async () => 'do') }))

/**
 * `t1` has a list without a name, so its card has to say "Your task list". A status written by one
 * row stays for the next.
 */
const items = [
  { id: 't1', title: 'Call Oma', status: 'needsAction', within: { id: 'l1' } },
  { id: 't2', title: 'Buy stamps', status: 'needsAction', within: { id: 'l2', name: 'Errands' } },
  { id: 't3', title: 'Buy paint', status: 'needsAction', within: { id: 'l2', name: 'Errands' } },
]

beforeEach(() => {
  freshState()
  changeConnector('gtasks', { state: 'connected' })
  vi.mocked(connectorCall).mockImplementation(async (_, op, params = {}) => {
    const task = items.find(({ id }) => id === params.taskId)
    if (op === 'updateTask') Object.assign(task!, { status: params.status })
    return { ok: true, result: op === 'listTasks' ? { items } : task }
  })
})

test.each([
  ['stamps', /^Done — the task “Buy stamps” is completed/, 'Errands — Buy stamps'],
  ['call oma', /^Done — the task “Call Oma” is completed/, 'Your task list — Call Oma'],
  ['buy', /^Which task do you mean: “Buy stamps” or “Buy paint”\?/, ''],
  ['paint the car', /^I found no task called “paint the car”/, ''],
])('“%s” is ticked off on the list that it stands on', async (task, said, target) => {
  // Forgets the cards of earlier rows but keeps the answer "do". Without it `calls[0]` would be
  // the card of the first row that asked.
  vi.mocked(askOnce74).mockClear()
  const wish = { service: 'gtasks', op: 'completeTask', args: { task } }
  expect(await runWrite(newChat(), wish, {} as Generation)).toMatch(said)
  const card = vi.mocked(askOnce74).mock.calls[0]?.[1]?.text ?? ''
  expect(card).toContain(target)
})
