/*
 * Checks how the address of the user's own model is cleaned, what is posted through the vault for
 * a question, and how a failed post is told to callers. The shared `state` is set before each
 * test, and a test that needs another address overwrites it before it asks. `ask` then runs
 * `askCustom` with mocked services, so that both the call to the vault and the outcome can be
 * looked at.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { askCustom, customEndpointClean85 } from '#models/own-endpoint'
import { customConfigured85, customDisplayName85 } from '#models/own-endpoint-settings'
import { messagesOf, seenMessagesOf } from '#models/read-reply'
import type { AdapterServices } from '#models/types'

beforeEach(() => {
  // The shared object is changed in place, because the code under test reads its fields at the
  // time of the call. The empty model name makes `askCustom` fall back to "custom".
  Object.assign(state, {
    customEndpoint85: 'https://models.example/v1/',
    customModelName85: '',
    customKeySaved85: true,
  })
})

/**
 * An `Error` makes the post reject, and any other object is what it resolves to. The promise is
 * handed back unawaited, so that a test can expect either outcome.
 */
function ask(answer: object | Error) {
  const lvPost5 = vi.fn(async (..._call: unknown[]) => {
    if (answer instanceof Error) throw answer
    return answer
  })
  const services = {
    lvPost5: lvPost5 as unknown as AdapterServices['lvPost5'],
    lvVaultId5: () => 'qv1',
    vaultAuth76: async () => ({ vaultSession: 's1' }),
    sanitize: (text: string) => text,
  }
  return { lvPost5, answered: askCustom({ payload: 'Hi' }, undefined, services) }
}

// In the second row the spaces go first, then the closing slashes, then "/chat/completions", which
// leaves "/v1". In the third the origin keeps its port, while the query, the hash and the lone
// slash are dropped.
test.each([
  ['https://models.example/v1/', 'https://models.example/v1'],
  [' https://models.example/v1/chat/completions// ', 'https://models.example/v1'],
  ['https://models.example:8443/?key=1#top', 'https://models.example:8443'],
  ['http://models.example/v1', ''],
  ['models.example', ''],
])('the endpoint "%s" is "%s"', (saved, clean) => {
  state.customEndpoint85 = saved
  expect(customEndpointClean85()).toBe(clean)
})

test('the question goes to the endpoint by way of the vault, which has the key', async () => {
  const { lvPost5, answered } = ask({ ok: true, text: 'ASSISTANT:  Blue' })
  expect(await answered).toEqual({ text: 'Blue', leg: 'custom', model: 'custom' })
  // The fourth argument, the signal, is left out of the comparison.
  expect(lvPost5.mock.calls[0]?.slice(0, 3)).toEqual([
    '/custom/chat',
    {
      vaultId: 'qv1',
      endpoint: 'https://models.example/v1',
      model: 'custom',
      messages: [{ role: 'user', content: 'Hi' }],
      vaultSession: 's1',
    },
    55_000,
  ])
})

test('pictures go along, and who can’t show them tells their names', () => {
  const pictures = ['a', 'b'].map((name) => ({ name, url: `data:image/png;base64,${name}` }))
  const payload = [{ role: 'user', content: 'Which is red?', pictures } as const]
  // The line with the names needs at least two pictures: a single one would go along without it.
  expect(seenMessagesOf(payload)[0]?.content).toEqual([
    { type: 'text', text: '[The pictures, in their order: a; b]\nWhich is red?' },
    ...pictures.map(({ url }) => ({ type: 'image_url', image_url: { url } })),
  ])
  expect(messagesOf(payload)).toEqual([
    { role: 'user', content: expect.stringMatching(/^\[Pictures that the user has sent: a, b\. You cannot see them/) },
  ])
})

// The first row is final by its code and the second by its status. A 503 is neither, so
// `retryable72` is left unset, and an error without fields gets the status 0.
test.each([
  [
    { code: 'CUSTOM_MODEL_BAD', status: 400 },
    { code72: 'CUSTOM_MODEL_BAD', status: 400, retryable72: false },
  ],
  [
    { code: '', status: 429 },
    { code72: '', status: 429, retryable72: false },
  ],
  [
    { code: '', status: 503 },
    { code72: '', status: 503 },
  ],
  [{}, { code72: '', status: 0 }],
])('the failure %o is told as %o', async (fields, told) => {
  const failure = await ask(Object.assign(new Error('No'), fields)).answered.catch((error) => error)
  // Spreading copies only enumerable fields, and an error's message isn't one of them, so it is
  // checked apart.
  expect({ ...failure }).toEqual(told)
  expect(failure.message).toBe('No')
})

test('an address without encryption gets nothing, though the screen shows it as set up', async () => {
  state.customEndpoint85 = 'http://models.example'
  const { lvPost5, answered } = ask({ ok: true, text: 'Blue' })
  await expect(answered).rejects.toMatchObject({ code72: 'CUSTOM_KEY_MISSING', retryable72: false })
  expect(lvPost5).not.toHaveBeenCalled()
  expect([customConfigured85(), customDisplayName85()]).toEqual([true, 'Custom model'])
})
