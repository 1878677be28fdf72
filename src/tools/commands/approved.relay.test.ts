import { beforeEach, expect, test, vi } from 'vitest'
import type { Generation } from '#core/generation'
import { late } from '#core/late'
import { probe } from '#relay/connection'
import { runApprovedTerminal20 } from '#tools/commands/approved'
import { whyNoCommands } from '#tools/commands/place'
import { showChat } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'
import { reachLocalRelay } from '../../../tests/support/local-relay'

beforeEach(async () => {
  freshState()
  reachLocalRelay({})
  late.permAsk6 = async () => true
  await probe()
})

test('what a stopped command still says stands below it, and not below the next one', async (context) => {
  if (whyNoCommands()) context.skip('This machine has no sandbox.')
  const chat = showChat([])
  const controller = new AbortController()
  const generation: Generation = { chatId: chat.id, controller, t0: 0, stopped: false, recall: [], recallUsed: false }
  const outputs = () => chat.messages.flatMap(({ terminal = [] }) => terminal.map(({ out }) => out))
  const command = 'trap "echo cleared; exit" INT; echo begun; while :; do sleep 0.1; done'
  const running = runApprovedTerminal20(chat, { command: `bash -c '${command}'`, target: 'shell' }, generation)
  await vi.waitFor(() => expect(outputs()[0]).toContain('begun'), 30_000)
  generation.stopped = true
  controller.abort()
  await running
  expect(chat.messages[0]!.content).toContain('Stopped')
  await vi.waitFor(() => expect(outputs()[0]).toContain('cleared'), 30_000)
  await vi.waitFor(() => expect(chat.messages[0]!.terminal![0]!.state).toBeUndefined(), 30_000)
  await runApprovedTerminal20(chat, { command: 'echo next', target: 'shell' })
  expect(outputs()[1]).not.toContain('cleared')
  expect(chat.messages[0]!.content).toContain('Stopped')
})
