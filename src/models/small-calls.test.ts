/*
 * Tries the small calls against scripted services, which answer, fail or stay silent, and note who
 * was asked. The calls go through the services in a fixed order until one says enough; private
 * questions, and relays without backups, go to the relay's own model alone. The last test does the
 * same for files, where signs of work count instead of a fixed time. Circuits and the relay's
 * health are shared between tests, so whoever changes them has to clear them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { inQuiet } from '#core/in-quiet'
import { circuit85, noteCircuit85, providerFailure } from '#models/failures'
import { askAfterTalk, auxCall79, auxLastError79, writeCall } from '#models/small-calls'
import { scripted } from '#models/try-ways.fixture'
import type { Adapters } from '#models/types'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { PATIENCE } from '#rules/wire/patience'

beforeEach(() => {
  // A service that failed in one test would otherwise be passed over in the next.
  for (const group of Object.keys(circuit85)) delete circuit85[group]
})

/**
 * Services without a scripted reply fail with “http 500”. The answer is handed back unawaited, so
 * a test can stop the call while it runs.
 */
const ask = (replies: Parameters<typeof scripted>[0], leastLength?: number, stop?: AbortSignal) => {
  const services = scripted(replies, providerFailure('http 500'))
  const answer = auxCall79('Which colour?', 'Name a colour.', {
    timeoutMs: 40,
    leastLength,
    purpose: 'title',
    stop,
    services,
  })
  return { answer, legs: () => services.asked.map(({ leg }) => leg), asked: services.asked }
}

test('the first service that says enough answers', async () => {
  // “B” has one sign, fewer than the two needed by default, so the next service is asked. Spaces
  // don't count towards the length, yet the answer comes back with them.
  const short = ask({ pollinations: 'B', tokenharbor: ' Blue ' })
  expect(await short.answer).toBe(' Blue ')
  expect(short.legs()).toEqual(['pollinations', 'tokenharbor'])
  const [{ call }, { options }] = short.asked as [(typeof short.asked)[0], (typeof short.asked)[0]]
  expect(call.payload).toEqual([
    { role: 'system', content: expect.stringMatching(/20\d\d.*\nGive exactly .*\nName a colour\.$/s) },
    { role: 'user', content: 'Which colour?' },
  ])
  expect(options).toMatchObject({ internal: true, purpose: 'title' })
  // Ten signs are one too few, `tokenharbor` fails, and eleven are just enough.
  expect(await ask({ pollinations: 'ten signs.', zai: 'now eleven.' }, 11).answer).toBe('now eleven.')
})

test('a service that rests is passed over', async () => {
  // The name for streaming closes the same circuit that the small call checks as `pollinations`.
  noteCircuit85('pollinations-stream', 'terminal')
  const { answer, legs } = ask({ tokenharbor: 'Blue' })
  expect(await answer).toBe('Blue')
  expect(legs()).toEqual(['tokenharbor'])
})

test('services that the relay does not have are left alone, and its own model stands in for all of them', async () => {
  onTestFinished(() => void delete fleet.health[RELAY65])
  const without = (...legs: string[]) => {
    fleet.health[RELAY65] = { ok: true, providers: Object.fromEntries(legs.map((leg) => [leg, false])) }
    return ask({ zai: 'Blue', unified: 'Green' })
  }
  const some = without('pollinations', 'tokenharbor')
  expect([await some.answer, some.legs()]).toEqual(['Blue', ['zai']])
  // No backup is left, so the call goes to the relay's own model and not to an empty list.
  const none = without('pollinations', 'tokenharbor', 'zai', 'gemini')
  expect([await none.answer, none.legs()]).toEqual(['Green', ['unified']])
})

// Once a chat has read accounts or files, its questions stay with the chosen model. That one is
// asked as a stream, hence the other name of the leg.
test.each([
  [{}, 'pollinations'],
  [{ accountsRead: true }, 'unified-stream'],
  [{ fileTainted: true }, 'unified-stream'],
] as const)('of a chat with %o, a small question about it goes to %s', async (read, leg) => {
  const { asked, ...services } = scripted({}, 'Soap')
  const chat = newChat('Mail', read)
  const stop = new AbortController().signal
  const question = 'You have said: “Ann is ill”. Which things are meant?'
  expect(await askAfterTalk(chat, question, 'Names alone.', 40, stop, services as Adapters)).toBe('Soap')
  expect(asked.map((one) => one.leg)).toEqual([leg])
})

test('what only the chosen model may hear goes to no other, also where that is silent', async () => {
  const { asked, ...services } = scripted({}, providerFailure('http 500'))
  const options = { timeoutMs: 40, services: services as Adapters, isPrivate: true }
  const planned = auxCall79('Write to Ann that …', 'Plan.', options)
  // The failure ends in an empty answer; no backup is tried after it.
  expect([await planned, asked.map(({ leg }) => leg)]).toEqual(['', ['unified']])
})

test('when nobody answers, the latest reason stays', async () => {
  const { answer, legs } = ask({ pollinations: 'silence', gemini: providerFailure('', { code72: 'PROVIDER_AUTH' }) })
  expect(await answer).toBe('')
  expect(legs()).toEqual(['pollinations', 'tokenharbor', 'zai', 'gemini'])
  // The reason of `pollinations`, a timeout, has been overwritten by those that failed later. This
  // failure has no message, so its code is shown.
  expect(auxLastError79).toBe('PROVIDER_AUTH')
  expect(await ask({ gemini: 'silence' }).answer).toBe('')
  expect(auxLastError79).toBe('timeout')
})

test('the relay hears whether somebody waits for the answer', async () => {
  fleet.health[RELAY65] = { providers: { local: true } } as never
  onTestFinished(() => void delete fleet.health[RELAY65])
  const { asked, ...services } = scripted({ unified: 'Blue' })
  const ask = (stop: AbortSignal) =>
    auxCall79('Which colour?', '', { timeoutMs: 40, stop, services: services as Adapters })
  // `inQuiet` hands over a signal that marks the work as quiet; a plain signal means that somebody
  // waits.
  await inQuiet('Naming a chat', ask)
  await ask(new AbortController().signal)
  expect(asked.map(({ options }) => options)).toMatchObject([{ standsBack: true }, { standsBack: false }])
})

test('Stop of the turn ends the call', async () => {
  const turn = new AbortController()
  const { answer, legs } = ask({ pollinations: 'silence' }, 2, turn.signal)
  // The first service is being asked by now. Its failure is caught, and the loop ends before the
  // second one.
  turn.abort()
  expect(await answer).toBe('')
  await vi.waitFor(() => expect(legs()).toEqual(['pollinations']))
})

// Five signs, 110 seconds apart, take 550 seconds and still bring the file. Signs without end are
// cut off by the limit for a whole file, and no sign at all by the limit for silence.
test.each([
  [5, 'a {}\n'],
  [Number.POSITIVE_INFINITY, ''],
  [0, ''],
])('a model at home that gives %d signs before its file has written "%s"', async (signs, file) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  fleet.health[RELAY65] = { providers: { local: true } } as never
  onTestFinished(() => void delete fleet.health[RELAY65])
  const relay = vi.fn<Adapters['relay']>(async ({ onSign }) => {
    for (let sign = 0; sign < signs; sign += 1) {
      // Longer than the 90 seconds of `silenceMs`: with a single model, the longer patience for an
      // answer replaces that limit, and each sign starts it anew.
      await new Promise((wake) => setTimeout(wake, 110_000))
      onSign?.()
    }
    return signs ? { text: file } : new Promise(() => {})
  })
  const answer = writeCall('Write it.', 'Write.', {
    silenceMs: 90_000,
    leastLength: 1,
    services: { ...scripted({}), relay },
  })
  // A silent model has to be given up within 310 seconds, long before the limit for a file.
  await vi.advanceTimersByTimeAsync(signs ? PATIENCE.page.file : 310_000)
  expect(await answer).toBe(file)
  expect(relay.mock.calls[0]![2]).toMatchObject({ asWritten: true })
})
