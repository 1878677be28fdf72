/*
 * Checks the words a user gets when no model has answered, and which reason wins when several
 * apply. `closed` builds a walk without a result, runs it through `close` and returns the text
 * alone, so these tests cover the choice of closing and its language together. The helpers behind
 * it, for reasons, own-model errors, stopped messages and retries, are also tested directly.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { close, customErrorText138, legReasons114, moderationText157, retryLine131 } from '#models/failure-texts'
import type { Walk } from '#models/types'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  vi.spyOn(console, 'info').mockReturnValue()
})

type Parts = Partial<Omit<Walk, 'context'>> & { fileCtx?: string; toolCtx?: string; question?: string }

/**
 * `fileCtx`, `toolCtx` and `question` go into the context, and the rest goes onto the walk itself.
 * Without a `chat`, the language is taken from the question.
 */
function closed({ fileCtx = '', toolCtx = '', question = 'Weather?', ...walk }: Parts): string {
  const context = { fileCtx, toolCtx, question, chatTainted: false }
  return close({ attempts: [], generation: null, result: null, ...walk, context } as unknown as Walk).text
}

const ownFailure = (code72: string, status = 0, leg: 'custom' | 'vault87' = 'custom') => ({ leg, code72, status })
const results = '[TOOL RESULTS — WEATHER]\nNairobi: 21 degrees, light rain.\n[TOOL RESULTS — NEWS]\nNothing new.'

describe('a walk without an answer', () => {
  beforeEach(() => {
    // This gives a text for any code, so the outcome rests on the code: 403 is told as it is, 401
    // gets advice added, and 429 counts as passing and falls through to the general sentence.
    late.vaultErrorText87 = (code) => `${code}.`
  })

  // Some rows set two causes to show which goes first: the pinned model beats the document, and
  // the document beats the tool results. A declined answer is returned before any closing is
  // considered.
  test.each<[string, Parts, string]>([
    [
      'the one model that may answer',
      { pinnedDown76: true, fileCtx: 'x' },
      "Your chosen model isn't answering just now",
    ],
    ['a vaulted model without rights', { ownFailure: ownFailure('VAULT_403', 403, 'vault87') }, 'VAULT_403.'],
    [
      'a vaulted model, final',
      { ownFailure: ownFailure('VAULT_401', 401, 'vault87') },
      'VAULT_401. Pick another model',
    ],
    ['a vaulted model, passing', { ownFailure: ownFailure('VAULT_429', 429, 'vault87') }, 'That answer could not'],
    ['no key', { missingKey138: 'key' }, "Your custom model key isn't saved yet"],
    ['no endpoint', { missingKey138: 'endpoint' }, 'Your custom model has no endpoint set yet'],
    ['an own model', { ownFailure: ownFailure('CUSTOM_MODEL_BAD') }, "The service doesn't know that model name"],
    ['an own model, passing', { ownFailure: ownFailure('', 429) }, 'That answer could not come through'],
    ['a document', { fileCtx: 'x', toolCtx: results }, "I've got your document, but I can't read it just now"],
    ['a document in German', { fileCtx: 'x', question: 'Was steht in dem Vertrag?' }, 'Dein Dokument ist da, aber'],
    [
      'tool results',
      { toolCtx: results },
      '**Live results for:** Weather?\n\nNairobi: 21 degrees, light rain.\n\nNothing new.',
    ],
    ['a model that declined', { declined: 'I cannot do that.' }, 'I cannot do that.'],
  ])('ends on what was in its way: %s', (_, walk, words) => {
    expect(closed(walk).startsWith(words)).toBe(true)
  })

  // File text is there both times, but once the question is found in a chat, its own `files`
  // decide.
  test('speaks of a document only where the message has brought it', () => {
    const told = (asked: Partial<Message>) => {
      const chat = { messages: [{ role: 'user', content: 'What is it?', ts: 1, ...asked }] } as Chat
      return closed({ fileCtx: 'x', chat })
    }
    expect(told({ files: [{ name: 'lakes.txt' }] as Message['files'] })).toMatch(/^I've got your document/)
    expect(told({})).toMatch(/^That answer could not come through/)
  })

  // Both relay names share the label `the model server`, so the later budget failure replaces the
  // timeout. The skipped service was never asked and goes unnamed.
  test('names each service with its reason, and how to go on', () => {
    const attempts: Walk['attempts'] = [
      { provider: 'unified-stream', level: 0, durationMs: 1, outcome: 'transient', err: 'timeout' },
      { provider: 'unified', level: 0, durationMs: 1, outcome: 'terminal', err: 'BUDGET_EXCEEDED' },
      { provider: 'pollinations', level: 0, durationMs: 0, outcome: 'skipped', reason: 'circuit_open' },
    ]
    expect(closed({ attempts })).toBe(
      'That answer could not come through just now: the model server has no budget left. Try again in a moment.',
    )
  })
})

// Without `told`, the reason is worked out from `err`. With it, the relay's sentences are split
// before `The`, put into German one by one and joined with semicolons.
test.each([
  ['VAULT_429', undefined, 'dein eigenes Modell nimmt gerade keine weiteren Fragen an'],
  [
    'http 500',
    'The model server at a.test failed (error 500). The model server at b.test has too much to do.',
    'der Modell-Server a.test meldet den Fehler 500; der Modell-Server b.test hat gerade zu viel zu tun',
  ],
])('who asks in German reads in German why there is no answer: %s', (err, told, reasons) => {
  const attempts: Walk['attempts'] = [
    { provider: 'vault87', level: 0, durationMs: 1, outcome: 'transient', err, ...(told && { told }) },
  ]
  expect(closed({ attempts, question: 'Was ist Nebel und woher kommt er im Herbst?' })).toBe(
    `Die Antwort kam gerade nicht durch (${reasons}). Versuch es gleich noch einmal.`,
  )
})

// Setting a key again in a `Map` changes its value but keeps its place, so Zai stays first with
// the reason for `timeout`.
test('the latest failure of a service counts, in the place of its first', () => {
  const failed = (provider: 'zai' | 'gemini' | 'custom', err: string) => ({
    provider,
    outcome: 'terminal' as const,
    err,
  })
  const attempts = [failed('zai', 'rate-limited'), failed('gemini', 'HTTP 401'), failed('custom', '429')]
  expect(legReasons114([...attempts, failed('zai', 'timeout')])).toBe(
    "Zai didn't answer; Gemini refused the key; your custom model takes no more questions for the moment",
  )
})

// The case for status 403 stands before the one for a refused key, so it wins although the code
// says otherwise.
test('an own model that may not be used is told apart from a bad key', () => {
  expect(customErrorText138('CUSTOM_KEY_REFUSED', 403)).toContain('cannot use that model')
  expect(customErrorText138('CUSTOM_KEY_REFUSED', 401)).toContain('was refused by the service')
  expect(customErrorText138('', 503)).toBe('')
})

// `toString` would be found on a plain object through its prototype; a `Map` knows just its own
// keys.
test('a blocked message without a known kind gets the first reply', () => {
  expect(moderationText157('toString')).toBe(moderationText157('instruction-override'))
})

test.each([
  [[], ''],
  [[{}, { retries72: 0 }], ''],
  [[{ retries72: 1 }, { retries72: 0 }], ' Retried 1 time before giving up.'],
  [[{ retries72: 2 }, { retries72: 1 }], ' Retried 3 times before giving up.'],
])('after %j, it says%s', (attempts, line) => {
  expect(retryLine131(attempts)).toBe(line)
})
