/*
 * Runs whole turns against scripted services under fake time, to pin down what follows when the
 * first pass brings no answer or an answer breaks off at its limit. A scripted list gives up one
 * reply per call to that service, and models.asked keeps the calls in order, so a test can check
 * the route taken as well as the words sent. The clock moves only with the timers, so elapsed time
 * equals the pauses. The turn of chat A and the failure counts are shared and set anew before each
 * test.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Generation } from '#core/generation'
import { genStart, genStop } from '#core/running'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { chatWithFallbacksFor, type Question } from '#models/ask'
import { circuit85, circuitOpen85, noteCircuit85, providerFailure } from '#models/failures'
import { lastAnswered, usableRecoveryAnswer724, waitRetry87 } from '#models/retries'
import { type Scripted, says, scripted } from '#models/try-ways.fixture'
import type { ModelMessage } from '#models/types'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { freshState } from '../../tests/support/fresh-state'

let generation: Generation

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockReturnValue()
  freshState()
  // An imported binding cannot be given a new object, so the counts are emptied key by key. Left
  // over, they could make a service rest in the next test.
  for (const group of Object.keys(circuit85)) delete circuit85[group]
  says('A', 'What colour is the sky?')
  generation = genStart('A')
  // One walk alone, unless a test is about more of them.
  generation.hasAsked87 = true
})
afterEach(() => {
  genStop('A')
  vi.useRealTimers()
})

/**
 * Awaiting the reply at once would hang, since its pauses wait for fake timers. They are run to
 * their end first.
 */
async function ask(adapters: Scripted, question: Question = {}): Promise<string> {
  const reply = chatWithFallbacksFor('A', 'What colour is the sky?', { generation, ...question }, adapters)
  await vi.runAllTimersAsync()
  return (await reply).text
}

const asked = (models: Scripted) => models.asked.map(({ leg }) => leg)
const down = providerFailure('http 503', { status: 503 })

describe('without an answer', () => {
  test('services that failed in passing are asked once more, after a pause', async () => {
    const models = scripted({ unified: [down, 'Blue.'], pollinations: down, zai: '' }, down)
    const start = Date.now()
    expect(await ask(models)).toBe('Blue.')
    expect(asked(models)).toEqual(['unified', 'pollinations', 'tokenharbor', 'zai', 'gemini', 'unified'])
    expect(Date.now() - start).toBe(2500)
  })

  // The pause is max(2500, rest still asked for, or 10 000 if there is none), here max(2500, 0 ||
  // 10 000) = 10 000. The status is 503 as for the short pause; the word in the error makes the
  // difference.
  test('a limit is given more time', async () => {
    const limited = providerFailure('RATE_LIMITED', { status: 503 })
    const start = Date.now()
    await ask(scripted({ unified: [limited, 'Blue.'] }))
    expect(Date.now() - start).toBe(10_000)
  })

  test('a provider that waits for something that only the user can do is asked once', async () => {
    fleet.health[RELAY65] = { ok: true, providers: { local: true } }
    onTestFinished(() => void delete fleet.health[RELAY65])
    const remedy = 'DeepSeek refuses the key.'
    const models = scripted({ 'unified-stream': providerFailure('PROVIDER_AUTH', { status: 401, remedy }) }, 'Blue.')
    expect([await ask(models, { onText() {} }), asked(models)]).toEqual([remedy, ['unified-stream']])
  })

  test('then Pollinations gets a shorter context, and the relay one plain question', async () => {
    const toolCtx = '[TOOL RESULTS — WEB]\nNo web results found, and nothing came back.'
    const models = scripted({ unified: ['', 'Blue, as far as I know.'] })
    expect(await ask(models, { toolCtx })).toBe(
      "The web lookup didn't come through — answering from my knowledge:\n\nBlue, as far as I know.",
    )
    expect(generation.attempts72!.slice(-2)).toMatchObject([
      { provider: 'pollinations', level: 2 },
      { provider: 'unified', level: 0, outcome: 'ok' },
    ])
    const { call, options } = models.asked.at(-1)!
    const words = (call.payload as ModelMessage[]).at(-1)!.content
    expect(words).toContain('"What colour is the sky?"')
    expect(words).not.toContain('Nothing came back')
    expect(options).toEqual({ model: '', maxTokens: 8192, pin: false, purpose: 'chat', fileTurn: false })
  })

  test('a server that was away has not failed at the document, which is not left out when it is back', async () => {
    const away = new TypeError('Failed to fetch')
    // Only a third call to unified could fetch the last reply, and that would be the plain
    // question. askPlainly gives up before it when all attempts that were not skipped went
    // unheard.
    const models = scripted({ unified: [away, away, 'Blue, as far as I know.'] }, away)
    expect(await ask(models, { fileCtx: 'The sky is green.' })).not.toContain('as far as I know')
  })

  test('the last question goes to the chosen model, and only its own service rests for a failure', async () => {
    Object.assign(state, { customEndpoint85: 'https://own.test', customKeySaved85: true })
    state.chats.A!.model76 = 'custom'
    const models = scripted({ custom: ['', down] })
    await ask(models, { fileCtx: '' })
    expect(asked(models).filter((leg) => leg === 'unified')).toEqual([])
    // The plain question is recorded as unified whichever service gets it, so this entry stands
    // for a call to custom. The failure counts go by the service really asked.
    expect(generation.attempts72!.at(-1)).toMatchObject({ provider: 'unified', outcome: 'transient' })
    expect([circuit85.custom?.fails, circuit85.unified?.fails]).toEqual([1, undefined])
  })

  // Length counts after trimming: " x " leaves one character, below the two needed, while "42"
  // just reaches them. The first three are long enough and fall to the checks for failure lines
  // and inner workings.
  test.each([
    ['That answer could not come through just now.', false],
    ["I've got your document, but I can't read it just now", false],
    ['[TOOL RESULTS — WEB] …', false],
    [' x ', false],
    ['42', true],
  ])('"%s" as a rescue: %s', (answer, usable) => {
    expect(usableRecoveryAnswer724(answer)).toBe(usable)
  })
})

describe('further walks', () => {
  beforeEach(() => void delete generation.hasAsked87)

  test('follow a passing failure only while the turn has calls left', async () => {
    const models = scripted({ unified: down }, '')
    const starts: number[] = []
    // The relay is wrapped to count its calls apart. The eight in all are five services in the
    // first pass, unified again, pollinations with a shorter context, and unified with the plain
    // question.
    const { relay } = models
    models.relay = (...call) => {
      starts.push(Date.now())
      return relay(...call)
    }
    expect(await ask(models)).toMatch(/^That answer could not come through/)
    // First pass, retry and last question are all that a turn may spend.
    expect([starts.length, models.asked.length]).toEqual([3, 8])
  })

  test('do not follow a final one', async () => {
    const models = scripted({})
    await ask(models)
    expect(asked(models).filter((leg) => leg === 'unified')).toHaveLength(2)
  })

  test('Stop during the pause ends them', async () => {
    const reply = chatWithFallbacksFor('A', 'Sky?', { generation }, scripted({ unified: down }))
    // 2500 uses up the pause before the retry; the other 1000 end within the wait for the next
    // walk.
    await vi.advanceTimersByTimeAsync(2500 + 1000)
    genStop('A')
    expect((await reply).text).toMatch(/^That answer could not come through/)
    paintNow()
    expect(vi.getTimerCount()).toBe(0)
  })

  test('a whole pause lets services be tried again that rested shortly', async () => {
    for (const _ of 'abc') noteCircuit85('unified', 'transient')
    const pause = waitRetry87(generation, 2000)
    await vi.advanceTimersByTimeAsync(2000)
    expect(await pause).toBe(true)
    expect(circuitOpen85('unified')).toBe(false)
  })
})

describe('an answer that was cut off', () => {
  const part = (text: string) => ({ text, finish: 'length' })

  // "The quick bro" is cut back to its last blank, so the model is shown "The quick " and its
  // "brown fox." joins on cleanly. The screen gets that same kept part in front of the new words.
  test('goes on without a seam, in the words and on the screen', async () => {
    const seen: string[] = []
    const models = scripted({ 'unified-stream': [part('The quick bro'), 'brown fox.'] })
    expect(await ask(models, { onText: (text) => seen.push(text) })).toBe('The quick brown fox.')
    expect(seen).toEqual(['The quick bro', 'The quick brown fox.'])
    const [said, wish] = (models.asked[1]!.call.payload as ModelMessage[]).slice(-2)
    expect(said).toEqual({ role: 'assistant', content: 'The quick ' })
    expect(wish!.content).toMatch(/^Continue from exactly where your reply stopped/)
  })

  // Items 1, 2 and 3 are found, and the highest counts as broken, so two are answered and the
  // model starts at 3. The broken line stays, closed by a line break, because a list is not cut
  // back.
  test('begins a list item anew that the cut fell into', async () => {
    const models = scripted({ unified: [part('1. One\n2. Two\n3. Thr'), '3. Three'] })
    expect(await ask(models)).toBe('1. One\n2. Two\n3. Thr\n3. Three')
    expect((models.asked[1]!.call.payload as ModelMessage[]).at(-1)!.content).toContain('Begin with question 3')
  })

  test('stands as it was when nobody goes on with it', async () => {
    expect(await ask(scripted({ unified: [part('The quick bro'), down] }))).toBe('The quick bro')
  })

  // Six words are the first answer and five continuations. The note is added when a sixth
  // continuation would be due.
  test('ends after five more parts, and says so', async () => {
    const reply = await ask(scripted({ unified: part('word ') }))
    expect(reply).toMatch(/^(?:word ){6}\n\nI’ve continued as far as I can in this reply/)
  })

  test('is none where the relay tells how to connect a model, and can be tried again', async () => {
    const reply = chatWithFallbacksFor(
      'A',
      'Hi',
      { generation },
      scripted({ unified: { text: 'Connect one.', finish: 'no_model' } }),
    )
    await vi.runAllTimersAsync()
    expect(await reply).toEqual({ text: 'Connect one.', failure: { kind: 'settings' } })
  })

  test('ends where the model only repeats itself', async () => {
    const lake = 'The lake is deep, and nobody has seen its ground. '
    const models = scripted({ unified: part(`Lakes are old. ${lake.repeat(40)}The lake`) })
    const reply = await ask(models)
    // After "The lake is deep" the sentence has 33 characters left, and a second copy would bring
    // that to 83. The limit of 60 therefore lets through one copy at most.
    expect(reply).toMatch(/^Lakes are old\. The lake is deep.{0,60}\n\nI began to repeat myself here, so I stopped\.$/)
    expect(asked(models)).toEqual(['unified'])
  })

  // Numbers are counted up from 1 without a gap, then one is taken off for the item that was cut:
  // 1, 2, 3, 5 runs to 3 and gives 2. A list that starts at 2 gives 0, as do numbers inside a
  // sentence or with the stars closed before the dot.
  test.each([
    ['1. a\n2) b\n**3. c**', 2],
    ['2. b\n3. c', 0],
    ['1. a\n2. b\n3. c\n5. e', 2],
    ['**1**. a\n2. b', 0],
    ['In 1999. And 1.5 more', 0],
  ])('the last whole item of %j is %i', (text, item) => {
    expect(lastAnswered(text)).toBe(item)
  })
})
