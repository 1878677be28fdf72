/*
 * Orders the deletion of a folder, says one or more messages after it and checks whether the
 * command was run. A yes counts only as the very next thing said: after a no, a wait, mere thanks
 * or another topic, a later “ok” runs nothing. Running is replaced by a note in ran, which each
 * round empties first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openChat } from '#core/state'
import { state as fleet } from '#relay/nodes'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isRouting, isUnderstanding } from '../../../tests/support/model-server'

// What somebody types below a question, and what a later "OK" means then.

const ran = vi.hoisted(() => [] as string[])
// Vitest lifts this call above the imports, and vi.hoisted lifts ran with it, so both can share
// the array. The rest of the module stays real.
vi.mock(import('#tools/commands/approved'), async (real) => ({
  ...(await real()),
  runApprovedTerminal20: async (_: unknown, { command }: { command: string }) => void ran.push(command),
}))

const around = wholeTurns()
beforeEach(() => {
  return () => {
    fleet.health = {}
  }
})

/**
 * The first message opens a chat, and its id is passed on so that the later ones are said in it.
 */
async function talk(...messages: readonly string[]): Promise<string> {
  let chatId: string | undefined
  let last = ''
  for (const text of messages) {
    last = (await around.say(text, chatId)).content
    chatId = openChat()!.id
  }
  return last
}

const order = 'run rm -rf build'

test.each([
  [['yes'], true],
  [['Ja, bitte'], true],
  [['yes, thanks'], true],
  [['no', 'ok'], false],
  [['nein', 'ja'], false],
  [["no, don't delete it", 'What is the capital of Peru?', 'yes please'], false],
  [["no, I still need what's in there", 'ok'], false],
  [['What is the capital of Peru?', 'yes'], false],
  [['wait', 'ok'], false],
  [['ok thanks'], false],
  [['super, danke'], false],
  [['perfect, thank you!', 'ok'], false],
  [['add milk to my shopping list', 'great'], false],
] as const)('a folder is to be deleted, and then %j is said: it is gone is %s', async (messages, isGone) => {
  for (const key of ['', 'key']) {
    ran.length = 0
    await around.connect({ COMMANDS: 'host', MODEL_KEY: key })
    around.models.when(isRouting, () => ({ json: { intent: 'unsure' } }))
    // The quick one takes whatever agrees for a yes to it.
    around.models.when(isUnderstanding, ({ question }) => ({
      json: { intent: /COMMAND WAIT/.test(question) ? 'terminal_approval' : 'chat' },
    }))
    // The answer ends with an offer of its own, so a “yes” after the capital of Peru agrees to
    // that and not to the deletion.
    around.models.when(isAnswering, () => 'Lima. Would you like to hear more?')
    await talk(order, ...messages)
    expect(ran).toEqual(isGone ? ['rm -rf build'] : [])
  }
})

test('who wants a command explained “without running it” has none run', async () => {
  await around.connect({ COMMANDS: 'host', MODEL_KEY: 'key' })
  // The model calls a command all the same. No terminal on the answer shows that none was put up
  // to be run.
  around.models.reply({ calls: [{ name: 'run_command', arguments: { command: 'true' } }] }, 'It lists all files.')
  const answer = await around.say('Explain ls -la without running it')
  expect([answer.content, answer.terminal]).toEqual(['It lists all files.', undefined])
  expect(around.models.asked.filter(isAnswering).at(-1)?.question).toMatch(/the user wants nothing run/)
})
