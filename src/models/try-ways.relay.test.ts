/*
 * Runs the walk through the services against a real relay inside the test process, with a scripted
 * model server behind it. A test connects the relay, queues what the model says, asks, and
 * compares the answer with the attempts noted on the generation. The turn of chat A is started
 * before each test and stopped after it, and the record of failing services is emptied, so that no
 * test inherits a service at rest.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Generation } from '#core/generation'
import { genStart, genStop } from '#core/running'
import { chatWithFallbacksFor } from '#models/ask'
import { circuit85 } from '#models/failures'
import { says } from '#models/try-ways.fixture'
import type { LegId } from '#models/types'
import { useDeployment } from '#relay/deployment'
import { TOOL_MARKER48 } from '#tools/marker'
import { clientToken } from '../../server/store'
import { freshState } from '../../tests/support/fresh-state'
import { localApp } from '../../tests/support/local-app'
import { type Reply, type ScriptedModels, signal, startModels } from '../../tests/support/model-server'

// The whole way: the page's walk, the real relay, and behind it a model that says what the test wants.

let models: ScriptedModels
let generation: Generation

beforeEach(async () => {
  freshState()
  vi.spyOn(console, 'info').mockReturnValue()
  // The keys are deleted one by one because the imported object is shared and has to stay the same
  // one.
  for (const group of Object.keys(circuit85)) delete circuit85[group]
  models = await startModels()
  says('A', 'Colour?')
  generation = genStart('A')
  generation.hasAsked87 = true
})
afterEach(async () => {
  genStop('A')
  vi.unstubAllGlobals()
  await models.close()
})

function connect(settings: Record<string, string> = { MODEL_URL: models.url }): void {
  const app = localApp(settings)
  // The real fetch is kept before the stub takes its place. The stub would otherwise call itself
  // for addresses outside the page's origin, such as that of the model server.
  const outside = fetch
  vi.stubGlobal('fetch', (address: string, options: RequestInit) =>
    address.startsWith(location.origin) ? app.request(address, options) : outside(address, options),
  )
  useDeployment({ relay: '/relay', liveView: '/live-view', origin: '', token: clientToken(app.dataDir) })
}

/**
 * The default for own is read at each call, so it is the generation of the running test.
 */
const ask = async (onText?: (text: string) => void, own: Generation = generation) =>
  (await chatWithFallbacksFor(own.chatId, 'Colour?', { generation: own, onText })).text
const trail = () =>
  generation.attempts72!.map(({ provider, outcome, err }) => [provider, outcome, err].filter(Boolean).join(' '))

// Each row holds the model's replies in order, the text that must come out and the attempts on
// record. A stream that fails is followed by a plain call, which uses the second reply. In the
// last row the answer breaks off at "se" and goes on with "sea.", and the overlap is joined to one
// "sea".
test.each<[string, Reply[], string, string[]]>([
  ['answers', ['Blue.'], 'Blue.', ['unified-stream ok']],
  [
    'loses its plug in the middle of an answer',
    [{ text: 'Green as the grass', breaksAfter: 2 }, 'Blue.'],
    'Blue.',
    ['unified-stream terminal streamclosed', 'unified ok'],
  ],
  [
    'ends without its last line',
    [{ text: 'Green as', unended: true }, 'Blue.'],
    'Blue.',
    ['unified-stream terminal streamclosed', 'unified ok'],
  ],
  ['says nothing', ['', 'Blue.'], 'Blue.', ['unified-stream terminal empty', 'unified ok']],
  ['is overloaded', [{ status: 503 }, 'Blue.'], 'Blue.', ['unified-stream transient PROVIDER_DOWN', 'unified ok']],
  ['has reached a limit', [{ status: 429 }, 'Blue.'], 'Blue.', ['unified-stream terminal RATE_LIMITED', 'unified ok']],
  [
    'stops at its own limit',
    [{ text: 'Blue as the se', finish: 'length' }, 'sea.'],
    'Blue as the sea.',
    ['unified-stream ok', 'unified-stream ok'],
  ],
])('a model that %s', async (_, replies, answer, attempts) => {
  connect()
  models.reply(...replies)
  expect(await ask(() => {})).toBe(answer)
  expect(trail()).toEqual(attempts)
})

test.each<LegId>(['pollinations', 'tokenharbor', 'zai', 'gemini'])('%s answers by itself', async (leg) => {
  // The setting's name is made from the leg, so zai is reached through ZAI_URL, while MODEL_URL
  // leads away from the scripted server.
  connect({ MODEL_URL: 'http://127.0.0.1:9/v1', [`${leg.toUpperCase()}_URL`]: models.url })
  // The relay's own walk has it as well, and fails.
  models.reply({ status: 500 }, 'Blue.')
  expect(await ask()).toBe('Blue.')
  expect(generation.attempts72!.at(-1)).toMatchObject({ provider: leg, outcome: 'ok' })
})

test('when nobody answers, one sentence says why', async () => {
  connect()
  models.when(() => true, { status: 402 })
  expect(await ask(() => {})).toMatch(
    /^That answer could not come through just now: the model server has no budget left\. Try again/,
  )
})

test('an answer of tool calls alone leaves them on the turn that offered the tools', async () => {
  connect()
  const tools = [{ type: 'function' as const, function: { name: 'search_web', description: 'x', parameters: {} } }]
  Object.assign(generation, { armed48: true, offered48: { tools, inWords: '' } })
  models.reply({ calls: [{ name: 'search_web', arguments: { query: 'sky' } }] })
  expect(await ask(() => {})).toBe(TOOL_MARKER48)
  // The arguments reach the turn as a JSON string, although the script gave them as an object.
  expect(generation.toolCalls48).toMatchObject([{ function: { name: 'search_web', arguments: '{"query":"sky"}' } }])
  // One entry also means one request: the turn ends with the tool calls and asks nobody again.
  expect(models.asked).toMatchObject([{ stream: true }])
})

test('two turns answer at once, and Stop of one reaches its model alone', async () => {
  connect()
  says('B', 'Colour of the sea?')
  const other = genStart('B')
  const seen: Record<string, string> = {}
  const start = (own: Generation) =>
    ask((text) => {
      seen[own.chatId] = text
    }, own)
  // Which turn reaches the model first is not fixed, so the thoughts are numbered by call and
  // compared in sorted order below.
  let thoughts = 0
  const goOn = signal()
  models.when(
    () => true,
    () => ({ text: 'one two three four', thoughts: `thought${++thoughts}`, rest: goOn.given }),
  )

  const [mine, others] = [start(generation), start(other)]
  // Stop has to fall into a running answer, so both turns must have shown words first.
  await vi.waitFor(() => expect(Object.keys(seen)).toEqual(expect.arrayContaining(['A', 'B'])))
  genStop('A')
  // The model must notice the stop before the rest is released, or the answer of A could still
  // finish.
  await vi.waitFor(() => expect(models.asked.filter(({ stopped }) => stopped)).toHaveLength(1))
  goOn.give()
  expect(await others).toBe('one two three four')
  await mine
  expect([other.thinking129, generation.thinking129].sort()).toEqual(['thought1', 'thought2'])
  expect(trail()).toEqual(['unified-stream cancelled timeout'])
  expect(seen.A).not.toBe(seen.B)
  // Counted again after both turns have ended, to show that B was not stopped later.
  expect(models.asked.filter(({ stopped }) => stopped)).toHaveLength(1)
})
