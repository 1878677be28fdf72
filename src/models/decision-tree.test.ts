/*
 * Checks how raw likelihoods become parts and then a verdict, and how a call to the relay deals
 * with good, incomplete and refused replies. The verdicts need no network; the last test replaces
 * the global `fetch`, which is put back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { runDecision158 } from '#models/ask-decision'
import { DECISION_QUESTIONS158, decisionNormalize158, decisionVerdict158 } from '#models/decision-tree'

/**
 * The `!` only quiets the compiler: a key that is not in the list gives undefined, and the verdict
 * then throws on it.
 */
const question = (key: string) => DECISION_QUESTIONS158.find((one) => one.key === key)!

// The cases sit close to the limits. 0.6 against 0.4 stays open, since 0.6 - 0.5 comes out just
// below 0.1 in floating point, while 0.601 decides. Likewise 0.5 against 0.45 is a lead just below
// 0.05. An empty verdict always goes with `unsure`.
test.each<[string, Record<string, unknown>, string]>([
  ['reply', { yes: 0.3, no: 0.1 }, 'yes'],
  ['reply', {}, ''],
  ['reply', { yes: 'much', no: Number.NaN }, ''],
  ['reply', { yes: -1, no: 2 }, 'no'],
  ['private', { yes: 0.6, no: 0.4 }, ''],
  ['private', { yes: 0.601, no: 0.399 }, 'yes'],
  ['private', { yes: 0.399, no: 0.601 }, 'no'],
  ['urgency', { low: 0.6, medium: 0.3, high: 0.1 }, 'low'],
  ['urgency', { low: 0.5, medium: 0.45, high: 0.05 }, ''],
  ['urgency', {}, ''],
  ['kind', { greeting: 0.9 }, 'greeting'],
])('%s with %o: "%s"', (key, shares, verdict) => {
  expect(decisionVerdict158(question(key), shares)).toEqual({ verdict, unsure: !verdict })
})

test('likelihoods become parts of the whole', () => {
  expect(decisionNormalize158({ yes: 0.3, no: 0.1 }, ['yes', 'no'])).toEqual({ yes: 0.75, no: 0.25 })
  expect(decisionNormalize158({ yes: 2, no: -1 }, ['yes', 'no'])).toEqual({ yes: 1, no: 0 })
  // Rounding each third by itself leaves a sum of 0.999, so the parts need not add up to exactly
  // 1.
  expect(decisionNormalize158(null, ['low', 'medium', 'high'])).toEqual({ low: 0.333, medium: 0.333, high: 0.333 })
  expect(decisionVerdict158({ options: [], binary: false }, {}).unsure).toBe(true)
})

afterEach(() => vi.unstubAllGlobals())

test('the relay gets the beginning of a message, and its refusal comes with its words', async () => {
  // Taken one per call, in this order: a full answer, one without `decision`, a body that is not
  // JSON, and a refusal. The second and third give null, and only the last throws.
  const replies = [
    Response.json({ decision: { reply: {} }, elapsedMs: 5 }),
    Response.json({ elapsedMs: 5 }),
    new Response('<html>'),
    Response.json({ userMessage: 'Busy.' }, { status: 503 }),
  ]
  const asked = vi.fn(async (_address: string, _request: RequestInit) => replies.shift()!)
  vi.stubGlobal('fetch', asked)
  expect(await runDecision158('x'.repeat(4500))).toEqual({ decision: { reply: {} }, elapsedMs: 5 })
  expect(JSON.parse(String(asked.mock.lastCall?.[1].body))).toEqual({ message: 'x'.repeat(4000) })
  expect(await runDecision158('x')).toBeNull()
  expect(await runDecision158('x')).toBeNull()
  await expect(runDecision158('x')).rejects.toMatchObject({ message: 'http 503', status: 503, userMessage: 'Busy.' })
})
