/*
 * Runs the summing up of old messages with scripted replies in place of the model, and looks at
 * the prompt sent, the result returned and the marks left on the chat. Chats are built with
 * numbered messages, so a prompt shows exactly which of them went in. Some replies change the chat
 * before they return, as a user might while the model is still writing. The prompts and the spy
 * are renewed before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { compactionThinking131 } from '#models/long-talks/note-of-summary'
import { isSummaryDue, staying, waitingForSummary } from '#models/long-talks/old-messages'
import { compactionDue131, runCompactionFold132 } from '#models/long-talks/sum-up'
import { forgetSummaryOf, summaryOf, summedUp } from '#models/long-talks/summed-up'
import * as calls from '#models/small-calls'
import { TOOL_MARKER48 } from '#tools/marker'
import { freshState } from '../../../tests/support/fresh-state'

const summary = 'NAMED THINGS & PEOPLE:\nAda, the baker'
let asked: string[]

beforeEach(() => {
  freshState()
  vi.restoreAllMocks()
  asked = []
})

/**
 * Replies are used up in order, and the last one is given again for each further call.
 */
function answers(...replies: string[]) {
  return vi.spyOn(calls, 'askAboutChat').mockImplementation(async (_, prompt) => {
    asked.push(prompt)
    return replies.length > 1 ? replies.shift()! : replies[0]!
  })
}

function talk(count: number, words = (at: number) => `Message ${at} tells of the bakery and its plans.`): Chat {
  const messages = Array.from({ length: count }, (_, at): Message => {
    return { role: at % 2 ? 'assistant' : 'user', content: words(at), ts: at, id20: `m${at}` }
  })
  const chat = newChat('Bakery', { id: 'c', messages })
  state.chats.c = chat
  return chat
}

test('the oldest messages go into the summary, which the next answer tells of once', async () => {
  answers(summary)
  const chat = talk(20)
  // The newest fifteen messages stay as they were said, so of twenty only 0 to 4 are summed up.
  expect(await runCompactionFold132(chat)).toEqual({ ok: true, n: 5 })
  expect(chat).toMatchObject({ summary67: summary, summarizedUpTo67: 5, summary67Clean: true })
  expect(chat.messages).toHaveLength(20)
  expect(asked[0]).toMatch(/User: Message 0 .*\nVexora: Message 1 .*User: Message 4 /s)
  expect(asked[0]).not.toContain('Message 5')
  expect(compactionThinking131(chat)).toBe('Compaction agent summarised 5 older messages.')
  expect(compactionThinking131(chat)).toBe('')

  // All five are done by now. One more message moves the border by one, and message 5 goes in
  // alone: the fold itself doesn't wait for eight, only isSummaryDue does.
  expect(await runCompactionFold132(chat)).toEqual({ ok: false, reason: 'not-due' })
  chat.messages.push({ role: 'user', content: 'One more', ts: 21 })
  await runCompactionFold132(chat)
  expect(asked[1]).toContain(`Previous summary:\n${summary}\n\nNew part:\nVexora: Message 5`)
})

test('one at a time, and none while there is nothing old', async () => {
  let done = (_: string) => {}
  vi.spyOn(calls, 'askAboutChat').mockReturnValue(new Promise((settle) => (done = settle)))
  const chat = talk(16)
  // The chat is marked as running before the first wait, so a second call made at once is turned
  // away.
  const first = runCompactionFold132(chat)
  expect(await runCompactionFold132(chat)).toEqual({ ok: false, reason: 'running' })
  done(summary)
  expect(await first).toEqual({ ok: true, n: 1 })
  const long = talk(15, () => 'x'.repeat(2000))
  // 30,000 letters are well over the 9600 that make a talk long, yet all fifteen messages are
  // recent, so there is nothing to sum up.
  expect([compactionDue131(long), await runCompactionFold132(long)]).toEqual([true, { ok: false, reason: 'not-due' }])
  expect(await runCompactionFold132(null)).toEqual({ ok: false, reason: 'no-chat' })
})

// "Too short." has exactly ten letters, and a summary needs more. The 2500 letters are cut to the
// longest summary, which is still over the 1500 allowed for so short a talk.
test.each([
  ['', 'empty'],
  ['Too short.', 'empty'],
  [TOOL_MARKER48, 'no-shrink'],
  ['x'.repeat(2500), 'no-shrink'],
])('a reply that is no summary changes nothing: %.20s', async (reply, why) => {
  answers(reply)
  const chat = talk(20)
  expect(await runCompactionFold132(chat)).toEqual({ ok: false, reason: 'no-summary' })
  expect(chat.compactionSkipped67).toMatchObject({ count: 1, why })
  expect([chat.summary67, summedUp(chat)]).toEqual([undefined, 0])
})

test('a summary that was corrected or dropped meanwhile stays so', async () => {
  const chat = talk(20)
  vi.spyOn(calls, 'askAboutChat').mockImplementation(async () => {
    // The fold compares the summary with the one it read before asking, and drops its own when
    // they differ.
    chat.summary67 = 'By hand'
    return summary
  })
  await runCompactionFold132(chat)
  expect([chat.summary67, summedUp(chat)]).toEqual(['By hand', 0])
})

test('a message that is deleted while it is summed up is told of nowhere', async () => {
  const chat = talk(20)
  vi.spyOn(calls, 'askAboutChat').mockImplementation(async () => {
    // Message 1 is among the five being summed up. Were the reply kept, the summary could still
    // tell of what the user has deleted.
    chat.messages.splice(1, 1)
    return summary
  })
  expect(await runCompactionFold132(chat)).toEqual({ ok: false, reason: 'not-due' })
  expect(chat.summary67).toBeUndefined()
})

test('what doesn’t fit waits, and short messages stay whole beside long ones', async () => {
  answers(summary)
  // A long message counts with at least 120 letters and a short one with its own few, so dozens of
  // pairs fit into 6600 letters, but not all 285 messages.
  const chat = talk(300, (at) => (at % 2 ? 'long '.repeat(400) : `Number ${at} is ${at * 7}.`))
  const { n = 0 } = await runCompactionFold132(chat, undefined, { room: 6000 })
  expect(n).toBeGreaterThan(40)
  expect(n).toBeLessThan(285)
  expect(asked[0]!.length).toBeLessThan(8000)
  // Even positions hold the short messages. This picks the last of them that went in: with n = 91
  // it is 90, with n = 90 it is 88.
  expect(asked[0]).toContain(`Number ${n % 2 ? n - 1 : n - 2} is `)
  expect(waitingForSummary(chat)).toBe(285 - n)
})

test('Chinese takes more of a small model’s room', async () => {
  answers(summary)
  const chat = talk(10, () => '门'.repeat(400))
  // Each letter counts as 2.5, so a message takes 1050 with its notes and ten take 10,500, over
  // the limit of 5222. In Latin letters they would take 4500, and nothing would be due.
  expect(isSummaryDue(chat, 6144)).toBe(true)
  await runCompactionFold132(chat, undefined, { staying: 2, room: 6144 })
  // Seven messages are summed up and hold 2800 of these letters. Less than that must arrive, which
  // shows that they were shortened by the space they take and not by their length.
  expect(asked[0]!.match(/门/g)!.length).toBeLessThan(2800)
})

test('the mark stays at its message when an older one is hidden, and goes with an answer that the summary tells of', async () => {
  answers(summary)
  const chat = talk(24)
  await runCompactionFold132(chat)
  expect(summedUp(chat)).toBe(9)
  chat.messages[2]!.hidden71 = true
  expect(summedUp(chat)).toBe(8)
  // This takes away message 8 too, where the mark stands. Without it the summary counts for
  // nothing, but its text stays in the chat and holds again once the messages are back.
  const after = chat.messages.splice(5)
  expect([summaryOf(chat), summedUp(chat)]).toEqual(['', 0])
  chat.messages.push(...after)
  expect(summaryOf(chat)).toBe(summary)
  // Message 15 came after the mark, so the summary can't tell of it and stays. Message 3 is
  // covered by it, and forgetting that one drops the whole summary.
  forgetSummaryOf(chat, chat.messages[15]!)
  expect(chat.summary67).toBe(summary)
  forgetSummaryOf(chat, chat.messages[3]!)
  expect([chat.summary67, summedUp(chat)]).toEqual([undefined, 0])
})

test('a model with little room has more summed up, and not with each reply', async () => {
  answers(summary)
  const chat = talk(10, () => 'word '.repeat(180))
  // Ten messages of 900 letters take 9500 with their notes: under 0.85 of 20,000, but over the
  // 5100 that a room of 6000 allows.
  expect([isSummaryDue(chat, 20_000), isSummaryDue(chat, 6000)]).toEqual([false, true])
  const kept = staying(chat, 6000)
  expect(await runCompactionFold132(chat, undefined, { staying: kept, room: 6000 })).toMatchObject({ ok: true, n: 8 })
  expect(isSummaryDue(chat, 6000)).toBe(false)
  // Two open messages and two new ones take 3800, still under 5100. The ids are emptied since talk
  // numbers from m0 again, and this chat has those already.
  chat.messages.push(...talk(2, () => 'word '.repeat(180)).messages.map((message) => ({ ...message, id20: '' })))
  expect(isSummaryDue(chat, 6000)).toBe(false)
})
