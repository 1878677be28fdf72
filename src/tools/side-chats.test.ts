/*
 * Checks `runSubChat20` with the model and the job records replaced by mocks: the prompt it puts
 * together, how it settles its record, and when it refuses. The mocks are shared by the tests, so
 * they are set back before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { askBeside } from '#models/ask'
import type { Reply } from '#models/types'
import { runSubChat20 } from '#tools/side-chats'
import { freshState } from '../../tests/support/fresh-state'

// Vitest lifts this above the imports, so the module under test gets the mocked `askBeside` too.
vi.mock('#models/ask')
const ask = vi.mocked(askBeside)
const settle = vi.fn()
const begin = vi.fn(async (_type: string, title: string) => ({ id: 'sub-1', title }))

beforeEach(() => {
  freshState()
  ask.mockReset()
  settle.mockReset()
  // Clearing forgets the calls but keeps the implementation, which has to go on handing back a
  // job.
  begin.mockClear()
  Object.assign(late, { r6StartSubJob20: begin, r6SettleSubJob20: settle, spawnInstructions: () => 'CONTRACT' })
})

/**
 * Even places speak as the user and odd ones as the assistant.
 */
const chatWith = (...said: string[]): Chat =>
  Object.assign(newChat(), {
    messages: said.map((content, place) => ({ role: place % 2 ? 'assistant' : 'user', content, ts: place })),
  })

test('the task is asked with the latest turns, and its record is settled', async () => {
  ask.mockResolvedValueOnce({ text: ' Blue. ' }).mockResolvedValueOnce({ text: ' ' })
  // Of these eight turns the last six are expected, so '3' comes first, and the one of 501
  // characters is cut to 500.
  const chat = chatWith('1', '2', '3', '4', '5', '6', 'x'.repeat(501), '8')
  expect(await runSubChat20(chat, 'Which colour?')).toEqual({ ok: true, output: 'Blue.' })
  expect(ask.mock.calls[0]?.[1]).toBe(
    [
      'CONTRACT',
      'You are a side helper inside this same chat. Answer this one task only, in one reply, then stop.',
      `Completed turns so far:\nUser: 3\nVexora: 4\nUser: 5\nVexora: 6\nUser: ${'x'.repeat(500)}\nVexora: 8`,
      'Task: Which colour?',
    ].join('\n\n'),
  )
  // The reply is a single space, which is empty once trimmed.
  expect(await runSubChat20(chatWith(), 'Hm?', { seed: 'Be brief.' })).toEqual({
    ok: false,
    reason: 'the side conversation came back empty',
  })
  expect(ask.mock.calls[1]?.[1]).toBe('CONTRACT\n\nBe brief.\n\nCompleted turns so far:\n(none)\n\nTask: Hm?')
  ask.mockRejectedValueOnce(new Error('Gone'))
  await expect(runSubChat20(chatWith(), 'Go')).rejects.toThrow('Gone')
  // The third 'failed' belongs to the call that threw: the record is settled although the error
  // reaches the caller.
  expect(settle.mock.calls.map(([, end]) => end)).toEqual(['done', 'failed', 'failed'])
})

test('of a temporary chat nothing is put on record', async () => {
  ask.mockResolvedValueOnce({ text: 'Yes' })
  await runSubChat20(Object.assign(chatWith(), { ephemeral: true }), 'A secret')
  expect(begin).not.toHaveBeenCalled()
})

test('a chat has one at a time, and the app eight', async () => {
  const answers: ((reply: Reply) => void)[] = []
  // The promises stay open, so the eight runs keep their places until the test answers them.
  ask.mockImplementation(() => new Promise((answer) => answers.push(answer)))
  const chats = Array.from({ length: 8 }, () => chatWith())
  const running = chats.map((chat) => runSubChat20(chat, 'Go'))
  // The model is called after other awaits, so the calls are not there yet when `map` returns.
  await vi.waitFor(() => expect(answers).toHaveLength(8))
  const refusal = async (chat: Chat) => runSubChat20(chat, 'Go')
  // A chat that has one running hears this reason even when the eight places are taken.
  expect(await refusal(chats[0]!)).toEqual({ ok: false, reason: 'a side conversation cannot start another one' })
  expect(await refusal(chatWith())).toEqual({ ok: false, reason: 'too many side conversations at once (8)' })
  for (const answer of answers) answer({ text: 'No model answered.', failure: { kind: 'unanswered' } })
  expect((await Promise.all(running))[0]).toEqual({ ok: false, reason: 'No model answered.' })
  ask.mockResolvedValue({ text: 'Yes' })
  // The same chat may ask again, because the end of its first run freed its place.
  expect(await runSubChat20(chats[0]!, 'Go')).toEqual({ ok: true, output: 'Yes' })
})
