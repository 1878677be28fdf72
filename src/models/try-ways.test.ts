/*
 * Follows a question through the legs, the services asked one after another, and checks who is
 * asked, for how long and what the user reads when nobody answers. Scripted adapters stand in for
 * the services and a fake clock for real waiting, so durations are compared to the millisecond. A
 * test reads three traces: the calls the adapters received, the attempts noted on the shared
 * generation, and the time that passed. Chat A holds one question, and its turn is started anew
 * before each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { usePublicServices } from '#core/config'
import type { Generation } from '#core/generation'
import { late } from '#core/late'
import { genStart, genStop } from '#core/running'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { chatWithFallbacksFor, type Question } from '#models/ask'
import { circuit85, circuitOpen85, noteCircuit85, providerFailure } from '#models/failures'
import { remembersTalk } from '#models/small-calls'
import { startStallWatcher } from '#models/stall-watcher'
import { says, scripted } from '#models/try-ways.fixture'
import type { ModelMessage } from '#models/types'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { freshState } from '../../tests/support/fresh-state'

// What waits for a frame would move the clock, which these tests read.
vi.mock('#kit/page', async (original) => ({ ...(await original<object>()), whenShown: async () => {} }))

let generation: Generation

beforeEach(() => {
  // The clock is replaced before the turn starts, so that times noted at its start already come
  // from the fake one.
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockReturnValue()
  freshState()
  usePublicServices({
    ostrel: 'https://o.test',
    broken: 'https://b.test',
    curious: 'https://c.test',
    prexzy: 'https://p.test',
  })
  // A service that an earlier test left at rest would be skipped here and change the order of the
  // legs.
  for (const group of Object.keys(circuit85)) delete circuit85[group]
  says('A', 'What colour is the sky?')
  generation = genStart('A')
})
afterEach(() => {
  genStop('A')
  usePublicServices({})
  vi.useRealTimers()
})

/** Runs a call to its end, however long its legs and pauses take. */
async function ask(adapters: ReturnType<typeof scripted>, question: Question = {}): Promise<string> {
  // The promise is kept and not awaited yet: the fake clock stands still, so a leg that waits
  // would never end. The given question is spread last, so a test can take onText away and thereby
  // turn streaming off.
  const reply = chatWithFallbacksFor(
    'A',
    'What colour is the sky?',
    { generation, onText: () => {}, ...question },
    adapters,
  )
  await vi.runAllTimersAsync()
  return (await reply).text
}

/** What came of each leg, in short. */
const trail = () =>
  generation.attempts72!.map(({ provider, outcome, reason, err }) =>
    [provider, outcome, reason ?? err].filter(Boolean).join(' '),
  )

describe('the way through the legs', () => {
  test('every leg is asked in its turn, and nothing more once eleven have been, but for one plain question', async () => {
    // With no reply scripted each leg answers with an empty text, which counts as a failure and
    // sends the question on.
    const models = scripted({})
    const reply = await ask(models)
    expect(models.asked.map(({ leg }) => leg)).toEqual([
      'unified-stream',
      'unified',
      'pollinations-stream',
      'pollinations',
      'tokenharbor',
      'zai',
      'gemini',
      'ostrel',
      'broken',
      'curious',
      'prexzy',
      'unified',
    ])
    expect(reply).toMatch(
      /^That answer could not come through just now: the model server gave no usable answer; Pollinations /,
    )
  })

  test('services that the deployment does not name, and streams that nobody reads, are passed over without a word', async () => {
    usePublicServices({})
    // Without onText nobody reads a stream, so the two streamed legs are left out, and without
    // public services the walk ends at gemini.
    await ask(scripted({ gemini: 'Blue.' }), { onText: undefined })
    expect(trail().map((row) => row.split(' ')[0])).toEqual(['unified', 'pollinations', 'tokenharbor', 'zai', 'gemini'])
  })

  // A short answer such as 4 is a real one, while blank text, a notice about a limit and an error
  // written as text are not. The last row shows that a line break in an error is folded into one
  // blank.
  test.each([
    ['4', 'ok'],
    ['', 'terminal empty'],
    [' \n', 'terminal empty'],
    ['FREE_LIMIT reached', 'terminal notice'],
    ['Error: too many requests', 'terminal refusal81'],
    [providerFailure('BUDGET_EXCEEDED', { code72: 'BUDGET_EXCEEDED' }), 'terminal BUDGET_EXCEEDED'],
    [providerFailure('http 503', { status: 503 }), 'transient http 503'],
    [new TypeError('Failed to\n fetch'), 'transient Failed to fetch'],
  ])('"%s" is on record as %s', async (reply, outcome) => {
    // The second leg answers, so the walk stops right after the attempt that the row is about.
    await ask(scripted({ 'unified-stream': reply, unified: 'Blue.' }))
    expect(trail()[0]).toBe(`unified-stream ${outcome}`)
  })

  test('a leg that does not answer is given up at its time, and what it says later changes nothing', async () => {
    const heard: string[] = []
    const slow = scripted({ unified: 'Blue.' })
    // The scripted relay is kept for the call without a stream, as only the streamed one is to be
    // slow.
    const relay = slow.relay
    slow.relay = async (call, options) => {
      if (!call.onText) return relay(call, options)
      call.onText('Gr')
      // One second more than the 45 that the leg is given. Its "Green." comes after the walk has
      // moved on and reaches neither the listener nor the answer.
      await new Promise((wake) => setTimeout(wake, 46_000))
      call.onText('Green.')
      return { text: 'Green.' }
    }
    expect(await ask(slow, { onText: (text) => heard.push(text) })).toBe('Blue.')
    expect(trail()).toEqual(['unified-stream transient timeout', 'unified ok'])
    expect(generation.attempts72![0]).toMatchObject({ durationMs: 45_000, net20: true, stall: false })
    expect(heard).toEqual(['Gr'])
  })

  test('a long answer may take its time while words keep coming, but not once they stop', async () => {
    const words = (count: number) => 'word '.repeat(count)
    const models = scripted({ unified: 'Blue.' })
    const { relay } = models
    // Forty words, one every two seconds, take 80 seconds and pass, although a leg without
    // progress is given up at 45. With 21 the words stop at 42 seconds, and the leg ends at 52,
    // ten seconds after the last one.
    let last = 40
    models.relay = async (call, options) => {
      if (!call.onText) return relay(call, options)
      for (let count = 1; count <= last; count += 1) {
        await new Promise((wake) => setTimeout(wake, 2000))
        call.onText(words(count))
      }
      // The variable is read when the leg runs, so changing it between the two questions changes
      // the script.
      return last === 40 ? { text: words(last) } : new Promise(() => {})
    }
    expect(await ask(models)).toBe(words(40))
    last = 21
    expect(await ask(models)).toBe('Blue.')
    expect(generation.attempts72![0]!.durationMs).toBe(52_000)
  })

  test('silence of 30 seconds ends a streamed call, but not one whose answer comes in one piece', async () => {
    startStallWatcher()
    // The second leg is silent for 50 seconds, longer than the limit for streams, and still may
    // answer, because a call in one piece shows no words on the way.
    const models = scripted({ 'unified-stream': 'silence', unified: { after: 50_000, text: 'Blue.' } })
    const reply = chatWithFallbacksFor('A', 'Sky?', { generation, onText: () => {} }, models)
    await vi.advanceTimersByTimeAsync(90_000)
    expect((await reply).text).toBe('Blue.')
    // The stall is on record at 32 seconds, a little after the 30 have passed.
    expect(generation.attempts72).toMatchObject([{ stall: true, durationMs: 32_000 }, { outcome: 'ok' }])
  })

  test('the passes end after 90 seconds; two ways out may use the minute that is left', async () => {
    const models = scripted({}, 'silence')
    const reply = await ask(models, { onText: undefined })
    expect(reply).toMatch(/^That answer could not come through/)
    // The first two legs use 55 and 35 seconds, which fills the 90. The next seven are passed over
    // with the reason window and no time spent. The last two then share one minute as 55 and 5.
    expect(generation.attempts72!.map(({ provider, durationMs, reason }) => [provider, durationMs, reason])).toEqual([
      ['unified', 55_000, undefined],
      ['pollinations', 35_000, undefined],
      ...['tokenharbor', 'zai', 'gemini', 'ostrel', 'broken', 'curious', 'prexzy'].map((leg) => [leg, 0, 'window']),
      ['pollinations', 55_000, undefined],
      ['unified', 5000, undefined],
    ])
  })

  test('a resting service is left alone', async () => {
    // A rest noted for pollinations also holds for its streamed leg, whereas one for unified
    // leaves unified-stream open, as the trail below shows.
    noteCircuit85('pollinations', 'terminal')
    noteCircuit85('unified', 'terminal')
    await ask(scripted({ 'unified-stream': '', tokenharbor: 'Blue.' }))
    expect(trail()).toEqual([
      'unified-stream terminal empty',
      'unified skipped circuit_open',
      'pollinations-stream skipped circuit_open',
      'pollinations skipped circuit_open',
      'tokenharbor ok',
    ])
  })

  test('a question that is too long for an address is not put into one', async () => {
    const models = scripted({})
    // The text has 15,000 characters. The call is made directly because the helper has a question
    // of its own.
    const reply = chatWithFallbacksFor('A', 'long '.repeat(3000), { generation }, models)
    await vi.runAllTimersAsync()
    await reply
    expect(trail()).toEqual(expect.arrayContaining(['ostrel skipped infeasible', 'prexzy skipped infeasible']))
  })

  test('when the relay has spent all its legs, only those are asked that it does not know', async () => {
    const spent = providerFailure('ALL_LEGS_EXHAUSTED', { code72: 'ALL_LEGS_EXHAUSTED' })
    const models = scripted({ 'unified-stream': spent, curious: 'Blue.' }, '')
    expect(await ask(models)).toBe('Blue.')
    // The legs from unified to gemini are those the relay has already tried, so the walk jumps
    // from the first leg to the public services.
    expect(models.asked.map(({ leg }) => leg)).toEqual(['unified-stream', 'ostrel', 'broken', 'curious'])
    expect(trail()).toContain('gemini skipped all_legs_exhausted')
  })

  test('a blocked message reaches nobody else, and shuts no service for the next one', async () => {
    const blocked = providerFailure('x', { code72: 'MODERATION_BLOCKED', kind72: 'prompt-reveal' })
    const models = scripted({ 'unified-stream': blocked })
    expect(await ask(models)).toMatch(/it asked for my hidden instructions/)
    expect(models.asked).toHaveLength(1)
    expect(generation.moderation157).toBe('prompt-reveal')
    // A service without an entry has never been shut, which counts the same as a rest that ended.
    expect(circuit85['unified-stream']?.downUntil ?? 0).toBe(0)
  })

  test('a model that declines is heard when no other answers', async () => {
    const models = scripted({ unified: 'I cannot help with that.' }, '')
    // The refusal is kept while the other legs are tried, and it is given out because they return
    // nothing.
    expect(await ask(models)).toBe('I cannot help with that.')
  })
})

describe('a model that nobody could stand in for', () => {
  // With these four marked as not available and no public service named, the relay's own model is
  // the only one left.
  const none = Object.fromEntries(['pollinations', 'tokenharbor', 'zai', 'gemini'].map((leg) => [leg, false]))
  const limited = providerFailure('RATE_LIMITED', { status: 429 })
  const away = providerFailure('PROVIDER_DOWN', { status: 503 })

  beforeEach(() => {
    usePublicServices({})
    startStallWatcher()
    fleet.health[RELAY65] = { ok: true, providers: none }
    // A function returned from beforeEach is run by vitest after the test, so the health entry
    // does not reach the tests outside this group.
    return () => delete fleet.health[RELAY65]
  })

  test('is the only one to be asked, with the words on the screen, and again after every failure', async () => {
    // The stream fails, the plain call fails, and the stream is asked again and says Blue. Green
    // is left for the second question, which is put although unified is still at rest.
    const models = scripted({ 'unified-stream': [limited, 'Blue.', 'Green.'], unified: limited })
    expect(await ask(models)).toBe('Blue.')
    expect(trail()).toEqual([
      'unified-stream terminal RATE_LIMITED',
      'unified terminal RATE_LIMITED',
      'unified-stream ok',
    ])
    expect(circuitOpen85('unified')).toBe(true)
    expect(await ask(models)).toBe('Green.')
  })

  test('gets the pause that it asks for, and a long one is told instead of waited for', async () => {
    // The hour is fixed so that the time told to the user is known: ten minutes after 14:00 is
    // 14:10.
    vi.setSystemTime(new Date(2026, 5, 1, 14, 0))
    const told = 'The model server at http://a.test has too much to do.'
    const asksFor = (ms: number) =>
      Object.assign(new Error('RATE_LIMITED'), {
        status: 429,
        soonestReset72: Date.now() + ms,
        told,
      })
    const start = Date.now()
    const models = scripted({ 'unified-stream': [asksFor(30_000), 'Blue.'] })
    let shown: number | undefined
    // Looked at after one second, because the mark for the pause is gone once the answer is there.
    setTimeout(() => {
      shown = generation.pausedUntil
    }, 1000)
    expect(await ask(models)).toBe('Blue.')
    // The pause is the 30 seconds asked for and half a second more.
    expect(shown).toBe(start + 30_500)
    expect([models.asked.length, Date.now() - start]).toEqual([2, 30_500])
    expect(generation.pausedUntil).toBeUndefined()

    const busy = scripted({}, asksFor(600_000))
    expect(await ask(busy)).toMatch(
      /: the model server at http:\/\/a.test has too much to do\. Try again after 14:10\.$/,
    )
    // A wait of ten minutes is not made: the model is asked once and the user reads the time
    // instead.
    expect(busy.asked).toHaveLength(1)
  })

  test('gets all the time that it needs for its first word, its thoughts and its answer', async () => {
    const heard: string[] = []
    const models = scripted({})
    models.relay = async ({ onText, onSign, signal }) => {
      // Six steps of 140 seconds make 14 minutes: four that bring signs of life and no text, then
      // two with words. The first word thus comes after 700 seconds.
      const signs = [() => {}, ...Array(3).fill(onSign), () => onText?.('Blue'), () => onText?.('Blue.')]
      for (const sign of signs) {
        await new Promise((wake) => setTimeout(wake, 140_000))
        // If the walk had given the leg up, this would throw and the answer would fail.
        signal?.throwIfAborted()
        onSign?.()
        sign()
      }
      return { text: 'Blue.' }
    }
    expect(await ask(models, { onText: (text) => heard.push(text) })).toBe('Blue.')
    expect([trail(), heard]).toEqual([['unified-stream ok'], ['Blue', 'Blue.']])
    expect(state.chats.A!.messages).toHaveLength(1)
  })

  test('keeps the question while it is at work, though another service is set up', async () => {
    fleet.health[RELAY65] = { ok: true, providers: { ...none, zai: true } }
    const models = scripted({ zai: 'Green.' })
    // Ten steps of 20 seconds bring no text for 200 seconds. The sign that the model is at work is
    // what keeps the question from going to zai, which is available here.
    models.relay = async (call) => {
      for (let sign = 0; sign < 10; sign += 1) {
        await new Promise((wake) => setTimeout(wake, 20_000))
        call.signal?.throwIfAborted()
        call.onAtWork?.()
        call.onSign?.()
      }
      return { text: 'Blue.' }
    }
    expect(await ask(models)).toBe('Blue.')
    expect(trail()).toEqual(['unified-stream ok'])
  })

  test('is waited for no longer than five minutes in a turn', async () => {
    const start = Date.now()
    const models = scripted({}, 'silence')
    expect(await ask(models)).toMatch(/^That answer could not come through/)
    expect(await ask(models)).toMatch(/^That answer could not come through/)
    // The time belongs to the turn and not to the single call. Both questions share one
    // generation, so the second finds it spent and asks nobody, and together they take 310
    // seconds.
    expect([models.asked.length, Date.now() - start]).toEqual([1, 310_000])
  })

  test('that cannot take the whole talk gets the end of it', async () => {
    const more = Array.from({ length: 8 }, (_, at) => ({ role: 'user' as const, content: `Message ${at}.`, ts: at }))
    // The older messages go before the question, which has to stay the last one.
    state.chats.A!.messages.unshift(...more)
    const tooLong = providerFailure('BAD_REQUEST', { status: 400 })
    const models = scripted({ 'unified-stream': [tooLong, 'Blue.'], unified: tooLong })
    expect(await ask(models)).toBe('Blue.')
    const held = models.asked.map(({ call }) => JSON.stringify(call.payload).match(/Message \d/g)?.length)
    // Both ways are tried with all eight older messages. After the second refusal the talk is
    // shortened, and four of them remain.
    expect(held).toEqual([8, 8, 4])
    expect(generation.statusNote72).toMatch(/not the full context/)
  })

  // A model that fails at once is asked eight times within 7 seconds. One that needs 20 seconds to
  // fail is asked twice, which makes 40.
  test.each([
    ['fails at once', { after: 0 }, 8, 7000],
    ['loads for 20 seconds and then fails', { after: 20_000 }, 2, 40_000],
  ])('that %s is told of soon, by a name that the user knows', async (_, { after }, calls, ms) => {
    const models = scripted({})
    let asked = 0
    models.relay = async () => {
      asked += 1
      await new Promise((wake) => setTimeout(wake, after))
      throw away
    }
    const start = Date.now()
    expect(await ask(models)).toBe(
      'That answer could not come through just now: the model server ran into an error. Try again in a moment.',
    )
    expect([asked, Date.now() - start]).toEqual([calls, ms])
  })

  test('has the talk in mind until another one answers', async () => {
    const chat = state.chats.A!
    await ask(scripted({}, 'Blue.'))
    expect(remembersTalk(chat)).toBe(true)
    // The own endpoint is set up between the two questions, so the second answer comes from a
    // model that has not seen the talk.
    Object.assign(state, { customEndpoint85: 'https://own.test', customKeySaved85: true })
    chat.model76 = 'custom'
    expect(await ask(scripted({ custom: 'Green.' }))).toBe('Green.')
    expect(remembersTalk(chat)).toBe(false)
  })

  test('is given the time to start again', async () => {
    const models = scripted({ 'unified-stream': [away, away, 'Blue.'], unified: away })
    const start = Date.now()
    expect(await ask(models)).toBe('Blue.')
    // Two failed rounds bring two pauses, which add up to 4500 ms.
    expect(Date.now() - start).toBe(2500 + 2000)
  })
})

test('with nobody else left, services that rest are asked after all, before the last question', async () => {
  // These rests also cover the streamed leg of pollinations, so the walk starts at tokenharbor.
  // When all others have failed, unified-stream is asked in spite of its rest.
  for (const leg of ['unified-stream', 'unified', 'pollinations']) noteCircuit85(leg, 'terminal')
  const models = scripted({ 'unified-stream': 'Blue.' }, '')
  expect(await ask(models)).toBe('Blue.')
  expect(models.asked.map(({ leg }) => leg)).toEqual([
    'tokenharbor',
    'zai',
    'gemini',
    'ostrel',
    'broken',
    'curious',
    'prexzy',
    'unified-stream',
  ])
})

describe('files', () => {
  test('a service that has not seen the document cannot answer about it', async () => {
    const models = scripted({ tokenharbor: 'It is about tea.', zai: 'Tea.' }, '')
    Object.assign(state.chats.A!.messages.at(-1)!, { files: [{ name: 'tea.txt' }] })
    expect(await ask(models, { fileCtx: '[File tea.txt]' })).toMatch(/^I've got your document, but I can't read it/)
    // The answer of tokenharbor is on record but not used, since that service was not given the
    // file.
    expect(trail()).toContain('tokenharbor ok_no_file35')
    expect(models.asked[0]!.options).toMatchObject({ fileTurn: true })
  })

  test("the user's own endpoint gets them as well, with the pictures", async () => {
    Object.assign(state, { customEndpoint85: 'https://own.test', customKeySaved85: true })
    state.chats.A!.model76 = 'custom'
    const models = scripted({ custom: 'Tea.' }, '')
    const pictures = [{ name: 'cup.png', url: 'data:image/png;base64,aGk=' }]
    generation.pictures = pictures
    expect(await ask(models, { fileCtx: '[File tea.txt]' })).toBe('Tea.')
    // The file's text and the pictures belong to the last message of the payload, which is the
    // question.
    const { content, pictures: seen } = (models.asked[0]!.call.payload as ModelMessage[]).at(-1)!
    expect([content, seen]).toEqual([expect.stringContaining('[File tea.txt]'), pictures])
  })
})

describe('the model that the user has chosen', () => {
  // The endpoint is looked at first: with none set, the missing key is not mentioned.
  test.each([
    ['', 'Your custom model has no endpoint set yet'],
    ['https://own.test', "Your custom model key isn't saved yet"],
  ])('without what it needs (endpoint "%s") nobody is asked', async (endpoint, words) => {
    state.customEndpoint85 = endpoint
    state.chats.A!.model76 = 'custom'
    const models = scripted({}, 'Blue.')
    expect(await ask(models)).toContain(words)
    expect(models.asked).toEqual([])
    // No attempt is noted either, so the refusal comes before the walk begins.
    expect(generation.attempts72).toEqual([])
  })

  test('no other model answers in its place, so it is asked although it failed a moment ago', async () => {
    Object.assign(state, { singleModel76: true, preferredModel76: 'openai/gpt-oss-120b' })
    noteCircuit85('unified', 'terminal')
    const another = providerFailure('x', { code72: 'PINNED_LEG_MISMATCH' })
    // The Blue of the plain call is never reached, and neither is the Green of the others: a
    // pinned model gets two calls, and the remaining legs are skipped as pinned_down.
    const models = scripted({ 'unified-stream': another, unified: [another, 'Blue.'] }, 'Green.')
    expect(await ask(models)).toMatch(/^Your chosen model isn't answering just now/)
    const options = { pin: true, model: 'openai/gpt-oss-120b' }
    expect(models.asked).toMatchObject([{ options }, { options }])
    expect(trail().slice(1, 4)).toEqual([
      'unified terminal x',
      'pollinations-stream skipped pinned_down',
      'pollinations skipped pinned_down',
    ])
  })

  test("an agent's own model comes before the chat's", async () => {
    state.chats.A!.model76 = 'openai'
    late.r6ResolveModel20 = async () => ({ via: 'hook', model: 'gemini-2.5-flash' })
    const models = scripted({}, 'Blue.')
    await ask(models)
    expect(models.asked[0]!.options).toMatchObject({ model: 'gemini-2.5-flash', pin: false, sessionId: 'A' })
  })
})

test('Stop ends the call under way, and nobody else is asked', async () => {
  // The first leg fails at once and the others stay silent, so after one second the walk is
  // waiting for unified.
  const models = scripted({ 'unified-stream': '' }, 'silence')
  const reply = chatWithFallbacksFor('A', 'Sky?', { generation, onText: () => {} }, models)
  await vi.advanceTimersByTimeAsync(1000)
  genStop('A')
  await reply
  expect(trail()).toEqual(['unified-stream terminal empty', 'unified cancelled timeout'])
  // A call ended by the user is not held against the service.
  expect(circuit85.unified).toBeUndefined()
  paintNow()
  // A timer still counted here would be one that outlives the stopped turn.
  expect(vi.getTimerCount()).toBe(0)
})

describe('a node', () => {
  const offer = { turnMsgId20: 'm1', model: 'openai', pin: false, node: 'https://node.test' }

  // Null means that the node has no answer, and the question then takes the usual way through the
  // legs. The offer is used up in both cases.
  test.each([
    ['Because of the air.', 0],
    [null, 1],
  ])('that answers "%s"', async (found, asked) => {
    late.answerAtNode86 = async () => found
    generation.nodeOffer86 = offer
    const models = scripted({}, 'Blue.')
    expect(await ask(models)).toBe(found ?? 'Blue.')
    expect(models.asked).toHaveLength(asked)
    expect(generation.nodeOffer86).toBeUndefined()
  })

  test('is never given a file', async () => {
    // A spy is needed here, as the test has to show that the node was not called.
    late.answerAtNode86 = vi.fn()
    generation.nodeOffer86 = offer
    expect(await ask(scripted({}, 'Tea.'), { fileCtx: 'tea' })).toBe('Tea.')
    expect(late.answerAtNode86).not.toHaveBeenCalled()
  })
})

test('two turns that answer at once keep their words, thoughts, tool calls and Stop apart', async () => {
  says('B', 'And the sea?')
  const other = genStart('B')
  const heard = { A: '', B: '' }
  const call = (name: string) => [{ id: '1', type: 'function', function: { name, arguments: '{}' } }]
  const models = scripted({})
  models.relay = async ({ generation: own, onText, signal }) => {
    const { chatId } = own!
    for (const piece of ['Bl', 'Blue', `Blue in ${chatId}.`]) {
      // The steps differ so that the turns interleave: A speaks at 300, 600 and 900 ms, B at 500,
      // 1000 and 1500.
      await new Promise((wake) => setTimeout(wake, chatId === 'A' ? 300 : 500))
      signal?.throwIfAborted()
      onText?.(piece)
    }
    return {
      text: `Blue in ${chatId}.`,
      thinking: `thoughts of ${chatId}`,
      toolCalls: call(`tool_${chatId}`),
      model: chatId,
    }
  }
  const start = (id: 'A' | 'B', own: Generation) => {
    const onText = (text: string) => {
      heard[id] = text
    }
    return chatWithFallbacksFor(id, 'Colour?', { generation: own, onText }, models)
  }

  const replies = [start('A', generation), start('B', other)]
  await vi.advanceTimersByTimeAsync(5000)
  expect(await Promise.all(replies)).toEqual([{ text: 'Blue in A.' }, { text: 'Blue in B.' }])
  expect(heard).toEqual({ A: 'Blue in A.', B: 'Blue in B.' })
  for (const own of [generation, other]) {
    const { chatId } = own
    expect(own).toMatchObject({
      thinking129: `thoughts of ${chatId}`,
      toolCalls48: call(`tool_${chatId}`),
      answeredBy: { model: chatId },
    })
  }

  const again = [start('A', generation), start('B', other)]
  // Stop falls between the first piece of A at 300 ms and its second at 600, before B has said
  // anything.
  await vi.advanceTimersByTimeAsync(400)
  genStop('A')
  await vi.advanceTimersByTimeAsync(5000)
  expect((await Promise.all(again))[1]).toEqual({ text: 'Blue in B.' })
  // One entry, although this generation has answered before: the attempts start anew with each
  // question.
  expect(generation.attempts72).toMatchObject([{ outcome: 'cancelled' }])
  expect(other.attempts72).toMatchObject([{ outcome: 'ok' }])
})
