/*
 * Runs the relay's chat route against a scripted model server and looks at the form in which tools
 * reached it. A question carries both the tools and the words that can replace them, and heard()
 * turns the recorded calls into "tools", "words" or "none". The order of these labels shows when
 * the relay fell back to words, and whether it remembers that for the next question.
 */
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { type Reply, type ScriptedModels, startModels } from '../../../tests/support/model-server'

const tools = [{ type: 'function', function: { name: 'search_web' } }]
const words = 'To look something up, write a block.'
const question = (more: object = {}) => ({
  messages: [{ role: 'user', content: 'Who won?' }],
  sessionId: 'chat',
  tools,
  toolsInWords: words,
  ...more,
})

async function start(settings: Record<string, string>): Promise<{
  models: ScriptedModels
  ask(body: object): Promise<string>
}> {
  const models = await startModels()
  // Registered before anything is asked, so the server is closed even when an expectation fails.
  onTestFinished(models.close)
  const { ask } = localApp({ MODEL_URL: models.url, ...settings })
  return { models, ask: async (body) => (await ask('/relay/chat', { body })).text() }
}

/** What the server was asked: with tools, or with words in their place. */
const heard = ({ asked }: ScriptedModels) =>
  asked.map(({ tools: given, question: text }) =>
    given.length > 0 ? 'tools' : text.startsWith(words) ? 'words' : 'none',
  )

const hosted = { MODEL_KEY: 'secret' }

test.each<[server: string, settings: Record<string, string>, replies: Reply[], first: string[]]>([
  ['takes tools', hosted, ['Ann won.'], ['tools']],
  ['refuses them', hosted, [{ status: 400 }, 'Ann won.'], ['tools', 'words']],
  ['breaks on them', hosted, [{ status: 500 }, 'Ann won.'], ['tools', 'words']],
  ['falls silent with them', hosted, [{ text: '', thoughts: 'Hm.' }, 'Ann won.'], ['tools', 'words']],
  ['stands at home', {}, ['Ann won.'], ['words']],
])('a server that %s still answers, and the next question costs one call', async (_, settings, replies, first) => {
  for (const stream of [true, false]) {
    const { models, ask } = await start(settings)
    models.reply(...replies)
    expect(await ask(question({ stream }))).toMatch(stream ? /Ann[\s\S]*won[\s\S]*"finish_reason":"stop"/ : /Ann won/)
    // A failed call with tools and the one that answered both belong to this first question, hence
    // two entries in some rows.
    expect(heard(models)).toEqual(first)
    models.reply('Eva won.')
    expect(await ask(question({ stream }))).toContain('Eva')
    // Cutting off the first question's calls must leave exactly one, in the form that worked last.
    // After ['tools', 'words'] that is ['words'], so the refusal was remembered.
    expect(heard(models).slice(first.length)).toEqual([first.at(-1)])
  }
})

test('settings that it doesn’t know cost nobody the tools', async () => {
  const { models, ask } = await start(hosted)
  // Any body with a temperature gets a 400, so the answer can only come from a call without it.
  // That last call must still carry the tools: the refusal was not their fault.
  models.when(({ body }) => 'temperature' in body, { status: 400 })
  models.reply('Ann won.')
  expect(await ask(question({ temperature: 0.5 }))).toContain('Ann won')
  expect(heard(models).at(-1)).toBe('tools')
})

test('programs that speak to the relay themselves hear a refusal as it is', async () => {
  const { models, ask } = await start(hosted)
  models.when(() => true, { status: 400 })
  // With no words to put in place of the tools there is nothing to fall back to, so one call is
  // made and its refusal is handed on.
  const { toolsInWords: _, ...plain } = question()
  expect(await ask(plain)).toContain('BAD_REQUEST')
  expect(heard(models)).toEqual(['tools'])
})

test('the page learns how its model wants to be told', async () => {
  const { models, ask } = await start({})
  models.reply('Hello')
  expect(JSON.parse(await ask({ messages: [{ role: 'user', content: 'Hi' }] }))).toMatchObject({
    _vexora: { toolsInWords: true },
  })
})
