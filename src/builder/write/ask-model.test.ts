/*
 * Runs the two build calls against scripted services that record who was asked and with what. The
 * cases cover the order of fallback, what is held back for a private chat, and an abort midway.
 */
import { beforeEach, expect, test } from 'vitest'
import { countCallsFor } from '#builder/job/activity'
import { buildCall, buildCallPlan } from '#builder/write/ask-model'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { ESSENTIAL72 } from '#models/date-and-rules'
import { circuit85, providerFailure } from '#models/failures'
import { scripted } from '#models/try-ways.fixture'

// Emptied key by key, since importers hold this same object and failures noted in one test would
// otherwise carry over to the next.
beforeEach(() => {
  for (const group of Object.keys(circuit85)) delete circuit85[group]
})

test('public services are asked last, with a short text', async () => {
  const services = scripted({ broken: 'ten signs.', curious: 'now eleven.' }, providerFailure('http 500'))
  const prompt = `${'a'.repeat(5000)}${'z'.repeat(1400)}`
  // 'ten signs.' has 10 characters, one below the least length of 11, so it counts as no answer
  // and the next service is asked; 'now eleven.' has exactly 11.
  expect(await buildCallPlan(prompt, 'Plan.', undefined, services)).toBe('now eleven.')
  const asked = services.asked.map(({ leg, call }) => [leg, call.payload])
  const short = `${ESSENTIAL72}\n\n${'z'.repeat(1400)}`
  expect(asked.slice(3)).toEqual([
    ['gemini', expect.arrayContaining([{ role: 'user', content: prompt }])],
    ['broken', short],
    ['curious', short],
  ])
  expect(await buildCall('Write it.', 'Write.', undefined, scripted({}))).toBe('')
})

test.each([{ fileTainted: true }, { accountsRead: true }] as const)(
  'with %o, neither the plan nor the files of an app go to a service that stands in for the chosen model',
  async (read) => {
    const chat = newChat('Plan', read)
    const job = { status: 'building' as const }
    state.chats[chat.id] = Object.assign(chat, { buildJob: job })
    countCallsFor(job)
    const services = scripted({}, providerFailure('http 500'))
    await buildCallPlan('Ann is ill.', 'Plan.', undefined, services, chat)
    // No chat is passed here, so privacy hangs on the job registered above through countCallsFor.
    await buildCall('Ann is ill.', 'Write.', undefined, services)
    countCallsFor(null)
    expect(services.asked.map(({ leg }) => leg)).toEqual(['unified-stream', 'unified-stream'])
  },
)

test('Stop ends a build’s call', async () => {
  const build = new AbortController()
  const services = scripted({ pollinations: 'silence' })
  const answer = buildCall('Write it.', 'Write.', build.signal, services)
  build.abort()
  expect(await answer).toBe('')
  // The abort also ends the fallback: no public service is tried after it.
  expect(services.asked).toHaveLength(1)
})
