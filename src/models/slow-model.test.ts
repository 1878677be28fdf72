/*
 * Measures how long a slow model at home would read before its first word, without waiting for it.
 * `slowModel` stands in for the relay and works out the seconds from how much of a prompt differs
 * from what it kept. `exchange` plays one turn of a chat and the small question after it, which
 * either goes behind the talk or pushes it out. The tests then compare the waits. The relay's
 * health, the chats and the clock are shared, so they are set before each test, and the health and
 * the clock are put back after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { usePublicServices } from '#core/config'
import { late } from '#core/late'
import { genEnd81, genStart, genStop } from '#core/running'
import { state } from '#core/state'
import { chatWithFallbacksFor } from '#models/ask'
import { askAfterTalk, auxCall79 } from '#models/small-calls'
import { says, scripted } from '#models/try-ways.fixture'
import type { ModelMessage } from '#models/types'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { defaultProvidersConfig20 } from '#rules/wire/provider-routes'
import { freshState } from '../../tests/support/fresh-state'

/** Letters in a token, and tokens that it reads in a second. */
const token = 4
/**
 * Together this makes 200 letters a second: a prompt with 2000 new letters costs ten seconds.
 */
const reading = 50

/** Many a model at home: it keeps what it has read last, and reads anew from the first letter that differs. */
function slowModel() {
  const models = scripted({})
  // One prompt is kept at a time, so any other call in between replaces it.
  let kept = ''
  let seconds = 0
  models.relay = async ({ payload }) => {
    const prompt = (payload as ModelMessage[]).map(({ role, content }) => `<${role}>${content}`).join('')
    let same = 0
    // Stops at the first letter that differs. Past the end of a shorter prompt, `prompt[same]` is
    // undefined, which ends the loop as well.
    while (same < kept.length && kept[same] === prompt[same]) same += 1
    seconds = (prompt.length - same) / token / reading
    const text = 'Air scatters blue light more than red light. '.repeat(8).trim()
    // The answer is kept too, so a next prompt that repeats the talk word for word has just its
    // new end to read.
    kept = `${prompt}<assistant>${text}`
    return { text }
  }
  return { models, secondsToFirstWord: () => seconds }
}

/**
 * With all four backup services off, nobody can stand in for the relay's own model, and small
 * questions may go behind the talk.
 */
const none = Object.fromEntries(['pollinations', 'tokenharbor', 'zai', 'gemini'].map((leg) => [leg, false]))

beforeEach(() => {
  // Just the date is faked; the timers behind the deadlines keep running for real.
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(console, 'info').mockReturnValue()
  freshState()
  usePublicServices({})
  fleet.health[RELAY65] = { ok: true, providers: none }
})
afterEach(() => {
  genStop('A')
  delete fleet.health[RELAY65]
  vi.useRealTimers()
})

/** One exchange, with the question about suggestions that follows it; then a minute passes. */
async function exchange({ models, secondsToFirstWord }: ReturnType<typeof slowModel>, question: string, apart = false) {
  const chat = state.chats.A!
  const ts = Date.now()
  // The first question already stands in the chat when the turn begins, so it isn't added twice.
  if (chat.messages.at(-1)?.content !== question)
    chat.messages.push({ role: 'user', content: question, ts, id20: question })
  const generation = genStart('A')
  generation.messageId20 = chat.messages.at(-1)!.id20
  const { text } = await chatWithFallbacksFor('A', question, { generation }, models)
  genEnd81(generation)
  // Read before the small question is asked, because that call overwrites the figure.
  const seconds = secondsToFirstWord()
  chat.messages.push({ role: 'assistant', content: text, ts })
  const small = ['Suggest three messages.', 'Reply with JSON only.'] as const
  const stop = new AbortController().signal
  if (apart) await auxCall79(...small, { timeoutMs: 20_000, stop, services: models })
  else await askAfterTalk(chat, ...small, 20_000, stop, models)
  // More than a minute, so a prompt that tells the time differs from the one before.
  vi.setSystemTime(Date.now() + 61_000)
  return seconds
}

test('a follow-up has its first word within two seconds, however long the talk', async () => {
  says('A', 'Why is the sky blue?')
  const model = slowModel()
  const questions = ['Why is the sky blue?', 'And at sunset?', 'And the sea?', 'On Mars?', 'Who found out?']
  const waits: number[] = []
  for (const question of questions) waits.push(await exchange(model, question))
  // The first wait is left out: nothing is kept yet, so the whole prompt is read. Two seconds
  // allow for 400 new letters.
  expect(Math.max(...waits.slice(1))).toBeLessThan(2)
  // What a small question on its own costs the next message.
  await exchange(model, 'When?', true)
  // More than 1000 letters are read anew, since the question asked apart after “When?” has
  // replaced the talk.
  expect(await exchange(model, 'Where?')).toBeGreaterThan(5)
})

test('a task that plans and asks in turn has the talk read for none of its questions', async () => {
  says('A', 'Why is the sky blue?')
  const { models, secondsToFirstWord } = slowModel()
  await exchange({ models, secondsToFirstWord }, 'Why is the sky blue?')
  const stop = new AbortController().signal
  const waits: number[] = []
  for (const isPushedOut of [false, true]) {
    // The plan pushes the talk out in both rounds. Behind the talk, the next question has all of
    // it read again, over 2000 letters; on its own, it shares its beginning with the plan and is
    // quick.
    await auxCall79('Plan the next steps.', 'Reply with JSON only.', { timeoutMs: 20_000, stop, services: models })
    await askAfterTalk(state.chats.A!, 'Does it order?', 'Yes or no.', 20_000, stop, models, isPushedOut)
    waits.push(secondsToFirstWord())
  }
  expect([waits[0]! > 10, waits[1]! < 2]).toEqual([true, true])
})

test('a long prompt that begins alike each time is read once, whatever the time is, where it tells that itself', async () => {
  const { models, secondsToFirstWord } = slowModel()
  const stop = new AbortController().signal
  // 45 letters, 80 times: 3600 letters, or 18 seconds of reading.
  const rules = 'Plan all steps that can be done on the page. '.repeat(80)
  const waitFor = async (page: string, tellsTime: boolean) => {
    await auxCall79(`${rules}\n${page}`, 'Reply with JSON only.', { stop, services: models, tellsTime })
    vi.setSystemTime(Date.now() + 61_000)
    return secondsToFirstWord() > 1
  }
  expect([await waitFor('Rooms', false), await waitFor('Prices', false)]).toEqual([true, true])
  // The first of these still pays, as the prompt kept before it began with the time. The second
  // shares all the rules with the first and differs just in the page's name.
  expect([await waitFor('Rooms', true), await waitFor('Prices', true)]).toEqual([true, false])
})

test('a small question behind the talk gets more time than others would have for it', async () => {
  says('A', 'Why is the sky blue?')
  const { models, secondsToFirstWord } = slowModel()
  await exchange({ models, secondsToFirstWord }, 'Why is the sky blue?')
  // The answer takes 50 ms where the caller allows 10. Behind the talk, the longer patience for a
  // model at home counts instead.
  models.relay = () => new Promise((answer) => setTimeout(() => answer({ text: '[]' }), 50))
  const stop = new AbortController().signal
  expect(await askAfterTalk(state.chats.A!, 'Suggest three.', 'JSON only.', 10, stop, models)).toBe('[]')
})

test('a provider, which bills what it reads, gets no whole talk for a small question', async () => {
  says('A', 'Why is the sky blue?')
  const { models } = slowModel()
  const relay = vi.spyOn(models, 'relay')
  await exchange({ models, secondsToFirstWord: () => 0 }, 'Why is the sky blue?')
  expect(JSON.stringify(relay.mock.lastCall)).toContain('sky')
  // Now a named provider answers through the relay, so the talk isn't kept for small questions,
  // and the last call carries the small question alone.
  late.answeringRoute = () => ({ ...defaultProvidersConfig20().routes.openai!, name: 'openai' })
  await exchange({ models, secondsToFirstWord: () => 0 }, 'And at sunset?')
  expect(JSON.stringify(relay.mock.lastCall)).not.toContain('sunset')
})
