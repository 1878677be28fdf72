/*
 * Tests when the question before a deletion is asked and what each answer allows. The asking
 * itself is mocked, so the tests queue answers and read back which kind of question was put.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { deleteGate105 } from '#render/delete-gate'
import { deviceWith } from '../../tests/support/device'

vi.mock('#chats/ask-once', () => ({ askOnce74: vi.fn() }))
const ask = vi.mocked(askOnce74)

// Also drops answers that were queued but never used, as the second one on the phone.
beforeEach(() => void ask.mockReset())

// On touch only the first deletion asks, so the second passes without a question. At a desk both
// ask, and null, an answer that isn't "delete", forbids.
test.each<[string, string[], (string | null)[], string[], boolean[]]>([
  ['a phone', ['(pointer: coarse)'], ['cancel', 'delete'], ['delete-notice105'], [false, true]],
  ['a desk', [], ['delete', null], ['delete-notice105', 'delete-confirm105'], [true, false]],
])('on %s', async (_, device, answers, asked, allowed) => {
  deviceWith(...device)
  for (const answer of answers) ask.mockResolvedValueOnce(answer)
  const chat = newChat()
  expect([await deleteGate105(chat), await deleteGate105(chat)]).toEqual(allowed)
  expect(ask.mock.calls.map(([, { kind } = {}]) => kind)).toEqual(asked)
})

test('a question that cannot be asked keeps nothing from going', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // The guard's fallback is true, so a failed question lets the deletion go on.
  ask.mockRejectedValue(new Error('no page'))
  expect(await deleteGate105(newChat())).toBe(true)
})
