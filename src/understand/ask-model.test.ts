/*
 * Runs the understanding race against fake services on a fake clock, and checks who is asked, at
 * what moment, and how the race ends. A helper puts scripted answers behind the service interface,
 * writes each request into a shared list before answering it, and hands back the pending result
 * with the diagnostics. A test then moves the clock forward and compares the list, the outcome and
 * the recorded attempts. The request list is renewed for each test, but relay health and the count
 * of slow misses live in modules and outlast a test, so tests that change them must clean up or
 * mind their order.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { genEnd81, genStart, genStop } from '#core/running'
import { paintNow } from '#core/shows'
import type { Answer, ModelCall } from '#models/types'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import type { UnderstandDiagnostics } from '#talk/latest-understanding'
import { type Services, understandAttempt32 } from '#understand/ask-model'

/**
 * Never settles and ignores its signal, so a race over such a leg can end only through its own
 * deadlines or a stop.
 */
const silent = () => new Promise<never>(() => {})
const says = (text: string) => async (): Promise<Answer> => ({ text })
/**
 * The name decides how the failure is classed: 'TypeError' counts as a request that never reached
 * a host, which sets net20.
 */
const fails = (name: string) => async () => {
  throw Object.assign(new Error('down'), { name })
}
const good = JSON.stringify({ intent: 'question', what_user_wants: 'the tide' })

/** Every request, with the time at which it was made and whether it has been ended. */
let asked: { leg: string; at: number; signal?: AbortSignal; prompt: string }[]
let start: number
let relayOptions: unknown

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockReturnValue()
  // Read after the fake clock is installed, so that the times in the list are exact distances on
  // that clock.
  start = Date.now()
  asked = []
})
afterEach(() => {
  vi.useRealTimers()
  delete window.__understand32
})

type Leg = (call?: ModelCall) => Promise<Answer>

/** The legs by their names; those that are not given stay silent. */
function understand(
  legs: Partial<Record<'unified' | 'tokenharbor' | 'zai' | 'gemini', Leg>>,
  route: unknown = null,
  chat = newChat(),
) {
  // The request is noted before the scripted answer runs, so legs that fail or stay silent are
  // listed too. In a message list the prompt is the second entry, after the system message.
  const leg = (name: keyof typeof legs, call: ModelCall) => {
    const prompt = typeof call.payload === 'string' ? call.payload : call.payload[1]!.content
    asked.push({ leg: name, at: Date.now() - start, signal: call.signal, prompt })
    return (legs[name] ?? silent)(call)
  }
  // A route given as a function replaces the router itself; any other value is its immediate
  // answer. The default null leaves the router unsure, so the first chain starts at 0 ms.
  const services: Services = {
    route: (typeof route === 'function' ? route : async () => route) as Services['route'],
    relay: (call, options) => {
      relayOptions = options
      return leg('unified', call)
    },
    relayLeg: (call, { route }) => leg(route.startsWith('/zai') ? 'zai' : 'tokenharbor', call),
    gemini: (call) => leg('gemini', call),
  }
  const generation = genStart('chat')
  const diag: Pick<UnderstandDiagnostics, 'attempts32'> = {}
  const onProgress = vi.fn()
  const result = understandAttempt32({
    prompt: 'the prompt',
    text: 'When is the tide?',
    chat,
    generation,
    diag,
    onProgress,
    services,
  }).finally(() => genEnd81(generation))
  const told = () => (diag.attempts32 ?? []).map(({ provider, attempt, outcome }) => [provider, attempt, outcome])
  return { result, diag, told, onProgress }
}

test('a router that is sure spares the models', async () => {
  const { result, told } = understand({}, { intent: 'chat', what_user_wants: 'Hello' })
  expect(await result).toMatchObject({ ok: true, failReason: null, understanding: { intent: 'chat' } })
  expect([asked, told()]).toEqual([[], [['route-fast', 0, 'ROUTER_OK']]])
})

// The silent router uses up its 5000 ms, then unified is asked, and tokenharbor 11,000 ms later at
// 16,000. Unified runs into its 45,000 ms cap at 50,000. Tokenharbor gets only the 39,000 ms left
// of the whole, so zai's turn never comes.
test('nobody answers: each is asked in its time, and nothing is left open', async () => {
  const { result, told, onProgress } = understand({}, silent)
  await vi.advanceTimersByTimeAsync(54_999)
  expect(asked.map(({ leg, at }) => [leg, at])).toEqual([
    ['unified', 5000],
    ['tokenharbor', 16_000],
  ])
  expect(onProgress.mock.calls).toEqual([['fallback']])
  await vi.advanceTimersByTimeAsync(1)
  expect(await result).toEqual({ ok: false, failReason: 'timeout', candidate76: null })
  expect(asked.every(({ signal }) => signal?.aborted)).toBe(true)
  paintNow()
  expect(vi.getTimerCount()).toBe(0)
  expect(told()).toEqual([
    ['route-fast', 0, 'ROUTER_ERROR'],
    ['unified', 1, 'PROVIDER_TIMEOUT'],
    ['tokenharbor', 1, 'PROVIDER_TIMEOUT'],
  ])
})

// Only a reply without usable JSON earns a correction, numbered 101 for the first leg. Its good
// answer ends the race during the 11,000 ms pause, and the long advance afterwards shows that the
// second chain doesn't start.
test('prose gets one more try on the same leg, and a good answer keeps the others out', async () => {
  const unified = vi.fn<Leg>().mockImplementationOnce(says('It comes at six.')).mockImplementationOnce(says(good))
  const { result, diag } = understand({ unified })
  expect(await result).toMatchObject({ understanding: { what_user_wants: 'the tide' } })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked.map(({ leg }) => leg)).toEqual(['unified', 'unified'])
  expect(asked[1]?.prompt).toMatch(/^\[UNDERSTAND_TURN20-CORRECTION\]\n.*\nthe prompt$/)
  expect(diag.attempts32).toMatchObject([
    { outcome: 'ROUTER_UNSURE' },
    { provider: 'unified', parse: 'bad-json' },
    { provider: 'unified-correction', attempt: 101, parse: 'OK' },
  ])
})

// The JSON is readable but its intent is refused, so no correction follows. The three failures at
// 11,000 ms overwrite the reason, while the refused proposal stays as candidate76.
test('a refused proposal gets no other try, permits nothing and stays as a trace', async () => {
  const candidate = { intent: 'dance', what_user_wants: '' }
  const down = fails('TypeError')
  const { result, told, diag } = understand({
    unified: says(JSON.stringify(candidate)),
    tokenharbor: down,
    zai: down,
    gemini: down,
  })
  await vi.advanceTimersByTimeAsync(11_000)
  expect(await result).toEqual({ ok: false, failReason: 'provider-error', candidate76: candidate })
  expect(told().slice(1)).toEqual([
    ['unified', 1, 'RECEIVED'],
    ['tokenharbor', 1, 'PROVIDER_ERROR'],
    ['zai', 2, 'PROVIDER_ERROR'],
    ['gemini', 3, 'PROVIDER_ERROR'],
  ])
  // The router and unified entries carry no failure, hence undefined; the three TypeErrors give
  // true.
  expect(diag.attempts32?.map(({ net20 }) => net20)).toEqual([undefined, undefined, true, true, true])
})

test.each([{ accountsRead: true }, { fileTainted: true }] as const)(
  'in a chat with %o, what was said last goes to no service that takes no files',
  async (read) => {
    const down = fails('TypeError')
    const { result } = understand({ unified: down, gemini: says(good) }, null, newChat('Mail', read))
    // Unified fails at once, but the second chain still waits its full 11,000 ms. Of its legs only
    // gemini lacks the takesNoFiles mark.
    await vi.advanceTimersByTimeAsync(11_000)
    expect(await result).toMatchObject({ ok: true })
    expect(asked.map(({ leg }) => leg)).toEqual(['unified', 'gemini'])
    expect(relayOptions).toEqual({ purpose: 'chat', fileTurn: true })
  },
)

test('an answer that comes after another has won changes nothing', async () => {
  const late = (ms: number, text: string) => () =>
    new Promise<Answer>((answer) => setTimeout(() => answer({ text }), ms))
  const other = JSON.stringify({ intent: 'build_request', what_user_wants: 'an app' })
  // Unified answers at 12,000 ms. Tokenharbor, asked at 11,000, would answer at 13,000, and its
  // timer fires although its signal is aborted by then.
  const { result } = understand({ unified: late(12_000, good), tokenharbor: late(2000, other) })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await result).toMatchObject({ understanding: { intent: 'question' } })
  expect(asked.every(({ signal }) => signal?.aborted)).toBe(true)
})

test('Stop ends it at once', async () => {
  const { result } = understand({})
  await vi.advanceTimersByTimeAsync(100)
  genStop('chat')
  expect(await result).toMatchObject({ ok: false, failReason: 'stopped' })
  paintNow()
  // A timer count of 0 means that the overall deadline, the cap on unified and the pause before
  // the second chain were all cleared.
  expect([asked.length, asked[0]?.signal?.aborted, vi.getTimerCount()]).toEqual([1, true, 0])
})

test('whoever measures may set other times, and 0 is none', async () => {
  // A 0 falls back to the usual 55,000 ms instead of ending the race at once. The empty text from
  // tokenharbor passes the turn to zai at the same moment, and the deadline falls at 1000 +
  // 54,000.
  window.__understand32 = { deadlineMs: 0, fallbackAfterMs: 1000 }
  const { result } = understand({ tokenharbor: says('') })
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked.map(({ leg }) => leg)).toEqual(['unified', 'tokenharbor', 'zai'])
  await vi.advanceTimersByTimeAsync(54_000)
  expect(await result).toMatchObject({ failReason: 'timeout' })
})

test('services that the relay does not have are not asked', async () => {
  // Health is shared module state, so the entry must go again, or later tests would find these
  // services missing.
  onTestFinished(() => void delete fleet.health[RELAY65])
  fleet.health[RELAY65] = { ok: true, providers: { tokenharbor: false, zai: false } }
  const { result } = understand({ gemini: says(good) })
  await vi.advanceTimersByTimeAsync(16_000)
  expect(await result).toMatchObject({ ok: true })
  expect(asked.map(({ leg }) => leg)).toEqual(['unified', 'gemini'])
})

test('of an answer that was cut short no piece is taken for the whole', async () => {
  // The only complete record in here is the inner search. It has no intent, though the text
  // mentions one, so it counts as a piece and leads to a correction.
  const cut = '{"intent": "question", "search": {"query": "tide"}, "what_user_w'
  const answers = [cut, good]
  const { result, told } = understand({ unified: async () => ({ text: answers.shift()! }) })
  await vi.advanceTimersByTimeAsync(1000)
  expect(await result).toMatchObject({ ok: true, understanding: { what_user_wants: 'the tide' } })
  expect(told().map(([provider]) => provider)).toEqual(['route-fast', 'unified', 'unified-correction'])
})

test('a question needs no second telling, and nobody waits for services that are not there', async () => {
  // For a question, a missing what_user_wants is filled with the message itself, so the first
  // reply wins without a correction.
  const short = understand({ unified: says('{"intent": "question"}') })
  await vi.advanceTimersByTimeAsync(1)
  expect(await short.result).toMatchObject({ ok: true, understanding: { what_user_wants: 'When is the tide?' } })

  onTestFinished(() => void delete fleet.health[RELAY65])
  fleet.health[RELAY65] = { ok: true, providers: { tokenharbor: false, zai: false, gemini: false } }
  const { result } = understand({ unified: says('{"intent": "everything"}') })
  // One millisecond is enough because the second chain returns before its pause when it has no
  // legs. Otherwise the refusal would be reported only after 11,000 ms.
  await vi.advanceTimersByTimeAsync(1)
  expect(await result).toMatchObject({ ok: false, failReason: 'bad-intent' })
})

// Keep this test last: it leaves the resting time in module state, ahead of the real clock from
// which the next test would start, and that test would be answered 'slow'.
test('a model that is alone and too slow for this twice is spared it for a while', async () => {
  onTestFinished(() => void delete fleet.health[RELAY65])
  fleet.health[RELAY65] = { ok: true, providers: { tokenharbor: false, zai: false, gemini: false } }
  const times: number[] = []
  for (const _ of 'abc') {
    const begun = Date.now()
    const { result } = understand({})
    void result.then(() => times.push(Date.now() - begun))
    // Chosen before the round runs: with 0 or 1 finished rounds a timeout is due, and after the
    // second miss the third round is turned away.
    const failReason = times.length < 2 ? 'timeout' : 'slow'
    await vi.runAllTimersAsync()
    expect(await result).toMatchObject({ ok: false, failReason })
  }
  // With no second chain the race ends at the 45,000 ms cap of its only leg, before the 55,000 ms
  // deadline.
  expect(times).toEqual([45_000, 45_000, 0])
  // The rest lasts 1,800,000 ms and its end is exclusive, so a message at exactly that moment is
  // asked again. The good answer then sets the misses back to 0.
  vi.setSystemTime(Date.now() + 1_800_000)
  expect(await understand({ unified: says(good) }).result).toMatchObject({ ok: true })
})
