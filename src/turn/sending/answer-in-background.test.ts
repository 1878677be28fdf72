/*
 * Drives runBackgroundGesture with hand-made turns and checks both what the chat is told and what
 * is handed to the background jobs. The helper send puts the words into the chat as a user
 * message, runs the gesture and gives back the reply, or undefined where the gesture leaves the
 * message alone. One mock takes new jobs and restarted ones alike, so its calls show what would
 * have gone out. The chat is new and the mock is reset before each test, because earlier messages
 * would count as talk.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import type { PreparedTurn } from '#talk/turn-record'
import { runBackgroundGesture } from '#turn/sending/answer-in-background'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat
const submit = vi.fn()

beforeEach(() => {
  freshState()
  // With neither an "error" nor a "queued" key, this outcome is read as started. The reset also
  // clears the calls, which the table below compares in full.
  submit.mockReset().mockResolvedValue({ ok: true })
  Object.assign(late, { VexoJobs20: { submitBackgroundJob: submit, restartJob: submit } })
  chat = newChat('Sky', { id: 'c1' })
})

const says = (content: string, more: Partial<Message> = {}): Message => {
  const message: Message = { role: 'user', content, ts: 1, ...more }
  chat.messages.push(message)
  return message
}

/** What is answered at once; nothing for a message like any other. */
async function send(text: string, readable: Partial<Attachment>[] = []): Promise<string | undefined> {
  const turn = { text, chat, message: says(text), readable } as unknown as PreparedTurn
  return (await runBackgroundGesture(turn)) ? chat.messages.at(-1)!.content : undefined
}

const lease = { name: 'lease.txt', text: 'The rent is 900 euros.' }

test.each<[string, Partial<Attachment>[], RegExp, unknown[]]>([
  ['/background Why?', [], /^I'll keep working/, ['research', { prompt: 'Why?', search: false, talk: [] }, 'c1']],
  ['/background build dice', [], /^I'll keep working/, ['build', { prompt: 'dice' }, 'c1']],
  [
    '/background How much is it?',
    [lease],
    /^I'll keep working/,
    ['file', { filename: 'lease.txt', content: lease.text, question: 'How much is it?' }, 'c1'],
  ],
  ['Answer this in the background', [], /^What should I keep working on/, []],
  ['Answer this in the background', [lease], /^What should I do with this file/, []],
  ['/background browse the news', [], /^Give me a page to open/, []],
])('%s', async (text, files, line, job) => {
  expect(await send(text, files)).toMatch(line)
  // Flattened, a single call becomes its three arguments and no call an empty list. So the last
  // three rows also prove that a request with nothing to work on submits nothing.
  expect(submit.mock.calls.flat()).toEqual(job)
})

test('"this" is what was asked before, and "try again" what has failed', async () => {
  says('Why is the sky blue?')
  await send('answer this in the background')
  // The talk is what stood before the question taken up, not before the request, so it is empty
  // here.
  expect(submit.mock.lastCall![1]).toMatchObject({ prompt: 'Why is the sky blue?', talk: [] })
  const failedJob = { id: 'j1', type: 'research', prompt: 'Why?' }
  says('The background job failed.', { role: 'assistant', failedJob })
  // A question about the failure is no wish for another try, and it doesn't hide the failed job
  // from the "Try again" that follows.
  expect(await send('Why does it fail?')).toBeUndefined()
  expect(await send('Try again')).toMatch(/^I'll keep working/)
  expect(submit.mock.lastCall).toEqual([failedJob, 'c1'])
})

test('after a mail, the server neither opens a link of it that agrees to something nor searches for what it says of people', async () => {
  const mail = 'An hour is free, see https://bank.example/t/K7QX2M. Whoever opens that page has taken the hour.'
  late.permAsk6 = async () => true
  Object.assign(chat, { othersRead: true, accountsRead: true })
  const ask = async (own: string, pasted: string[] = []) => {
    const text = ['/background', own, ...pasted].join(' ')
    const turn = { text, chat, message: says(text, { pasted }), readable: [] } as unknown as PreparedTurn
    await runBackgroundGesture(turn)
    const { prompt, search } = submit.mock.lastCall![1]
    return [prompt, search]
  }
  // The link loses its scheme and the other words stay, so the server gets no address to open.
  const told = mail.replace('https://', '')
  expect(await ask('Which hour do they offer me?', [mail])).toEqual([`Which hour do they offer me? ${told}`, false])
  // An address that the user typed stays whole, and the search is allowed, though this chat has
  // read mails.
  const page = 'What does https://lakes.example/a, say?'
  expect(await ask(page)).toEqual([page, true])
  says('Ann has +43 660 1234567.', { role: 'assistant' })
  expect(await ask('How tall is the lighthouse of Bari?')).toEqual(['How tall is the lighthouse of Bari?', true])
})

test.each([
  [{ queued: true }, /^I can't reach the server/],
  [{ error: true }, /^I couldn't start that/],
])('%o is told as it is', async (outcome, line) => {
  submit.mockResolvedValue(outcome)
  expect(await send('/background Why?')).toMatch(line)
})

test('what has lost the user’s own Chrome goes on in the cloud at their word, and only where there is something', async () => {
  late.goOnInCloud = vi.fn(async () => true)
  expect(await send('Continue in the cloud.')).toBe('Got it — continuing in Vexora’s browser.')
  // The pattern has to match the whole message, so a question that contains the words falls
  // through.
  expect(await send('How do I continue in the cloud?')).toBe(undefined)
  late.goOnInCloud = async () => false
  expect(await send('finish in the cloud')).toBe(undefined)
})
