/*
 * Checks the order in which a build's question goes through the services, using scripted ones that
 * record each call, and what is returned when none answers or the build is stopped.
 */
import { beforeEach, expect, test } from 'vitest'
import { buildCall, buildCallPlan } from '#builder/ask-model'
import { ESSENTIAL72 } from '#models/date-and-rules'
import { circuit85, providerFailure } from '#models/failures'
import { scripted } from '#models/try-ways.fixture'

// Failures noted here outlive a test, so each starts with none.
beforeEach(() => {
  for (const group of Object.keys(circuit85)) delete circuit85[group]
})

test('public services are asked last, with a short text', async () => {
  const services = scripted({ broken: 'ten signs.', curious: 'now eleven.' }, providerFailure('http 500'))
  // A plan's short text is the last 1,400 characters, here exactly the z's.
  const prompt = `${'a'.repeat(5000)}${'z'.repeat(1400)}`
  // "ten signs." has 10 characters, one below the least length of 11, so the next service is
  // asked.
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

test('Stop ends a build’s call', async () => {
  const build = new AbortController()
  const services = scripted({ pollinations: 'silence' })
  const answer = buildCall('Write it.', 'Write.', build.signal, services)
  build.abort()
  expect(await answer).toBe('')
  // After the stop no further service is tried.
  expect(services.asked).toHaveLength(1)
})
