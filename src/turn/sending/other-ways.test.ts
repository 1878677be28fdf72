/*
 * Covers the ways a turn starts other than by a plain send: waiting rows, the offline queue,
 * resuming after a reload, the side panel and the offer to a node, and at the end quoting into the
 * composer. Before each test the state and page are fresh, the connection is there, and chat "a"
 * is open with two unanswered questions, m1 and m2. The model and the main tab are mocked, while
 * fetch is stubbed to turn the connection on and off. Much of the work runs on after a call
 * returns, so the tests wait for its outcome.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { renderMessages } from '#chats/messages/message-list'
import { quoteSelection20 } from '#chats/messages/quote'
import { newChat } from '#chats/new-chat'
import { VexoraActivity102 } from '#core/done-by-itself'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { isAnswering } from '#core/running'
import { openChat, state } from '#core/state'
import { findId } from '#kit/page'
import { nowDoes } from '#models/abilities'
import { chatWithFallbacksFor } from '#models/ask'
import { probe } from '#relay/connection'
import { state as fleet } from '#relay/nodes'
import { _readQueue, queueMessage } from '#relay/offline-queue'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import type { AnsweringTurn } from '#talk/turn-record'
import { nodeTurnOfferFor86 } from '#turn/node-offer'
import { sendPanelText78 } from '#turn/sending/from-extension'
import { drainQueuedTurns70 } from '#turn/sending/next-waiting-turn'
import { resumePending57 } from '#turn/sending/resume-after-reload'
import { sendText } from '#turn/sending/send'
import { flushQueue } from '#turn/sending/send-unsent'
import { sendWaiting } from '#turn/sending/send-what-waited'
import { prepareToAnswer } from '#turn/stages'
import { freshState } from '../../../tests/support/fresh-state'
import { signal } from '../../../tests/support/model-server'
import { openPage } from '../../../tests/support/page'

// The model gives the same answer to whatever it is asked. As a mock it also records its calls,
// and single tests replace one reply with a slow or failing one.
vi.mock('#models/ask', () => ({ chatWithFallbacksFor: vi.fn(async () => ({ text: 'Because it scatters.' })) }))
// This page counts as the main tab, and work meant for that tab runs at once.
vi.mock('#core/main-tab', () => ({ isMainTab: () => true, whenMainTab: (work: () => void) => work() }))

let chat: Chat

beforeAll(prepareToAnswer)

beforeEach(async () => {
  freshState()
  openPage()
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }))
  await connected(true)
  chat = newChat('Chat', { id: 'a', messages: [says('m1'), says('m2')] })
  Object.assign(state, { chats: { a: chat }, currentChatId: 'a' })
})

/**
 * The extra fields come last and so can override the defaults. With "m1" the text is "Why m1?",
 * which lets a test tell from the model's calls which message was asked.
 */
const says = (id20: string, more: Partial<Message> = {}): Message => {
  return { role: 'user', content: `Why ${id20}?`, ts: 1, id20, id: id20, ...more }
}
/**
 * Skips m1 and m2, so it shows what was added behind them.
 */
const said = () => chat.messages.slice(2).map(({ content }) => content)
const idle = () => vi.waitFor(() => expect(isAnswering('a')).toBe(false))

/**
 * The stub alone changes nothing for the page; the probe after it is what makes the page notice.
 * Without a connection the reply has status 500, and the request itself doesn't throw.
 */
async function connected(isThere: boolean): Promise<void> {
  vi.stubGlobal('fetch', async () =>
    Response.json(
      { ok: isThere, providers: { local: true }, intent: 'unsure', isSlow: true },
      { status: isThere ? 200 : 500 },
    ),
  )
  await probe()
}

test('turns that wait in a chat run one after another, and those without a message are dropped', async () => {
  Object.assign(chat.messages[1]!, { queuedTurn70: true })
  chat.queuedTurns70 = [{ msgId20: 'gone' }, { msgId20: 'm2' }]
  // The first call drops the row "gone" and puts m2 on a timer. The second comes before that timer
  // fires, finds the chat marked as starting and returns false.
  expect([drainQueuedTurns70('a'), drainQueuedTurns70('a')]).toEqual([true, false])
  await vi.waitFor(() => expect(said()).toEqual(['Because it scatters.']))
  await idle()
  expect([chat.queuedTurns70, chat.messages[1]!.queuedTurn70]).toEqual([[], undefined])
  chat.queuedTurns70 = [{ msgId20: 'm1' }]
  chat.messages[0]!.sendState20 = 'failed'
  // A failed message isn't started, yet its row stays.
  expect([drainQueuedTurns70('a'), chat.queuedTurns70.length]).toEqual([false, 1])
})

test('without a connection the next one moves into the offline queue, which sends it in its own chat', async () => {
  await connected(false)
  chat.queuedTurns70 = [{ msgId20: 'm2' }]
  expect(drainQueuedTurns70('a')).toBe(true)
  // The row has left the chat, and the message carries the id of its entry in the offline queue.
  expect([chat.queuedTurns70, _readQueue()[0]?.id]).toEqual([[], chat.messages[1]!.queueId20])
  // With no chat open, the answer can reach "a" only because the entry names its chat.
  state.currentChatId = null
  expect(await flushQueue()).toBe(false)
  await connected(true)
  expect(await flushQueue()).toBe(true)
  await vi.waitFor(() => expect([said(), _readQueue()]).toEqual([['Because it scatters.'], []]))
  const done = () => VexoraActivity102.read().map(({ text, chatId }) => [text, chatId])
  // As the turn ran out of the user's sight, it is noted with its chat.
  await vi.waitFor(() => expect(done()).toEqual([[expect.stringMatching(/^Finished the turn .* offline: "/), 'a']]))
})

test('what stands on a list is told without a connection, and only what needs one waits', async () => {
  await connected(false)
  state.notes74 = [{ id: 'n', title: 'Shopping list', text: '- milk\n- eggs', structure: '', summary: '', links: [] }]
  await sendText("What's on my shopping list?")
  expect([said().at(-1), _readQueue()]).toEqual([expect.stringContaining('eggs'), []])
  await sendText('Why is the sky blue?')
  await sendText("What's on my shopping list?")
  // The list question was answered at once while nothing waited. Asked again behind a waiting
  // question it waits as well, which makes two entries.
  expect(_readQueue()).toHaveLength(2)
})

test('each of several messages written without a connection gets its answer, also one that was cut off before', async () => {
  vi.mocked(chatWithFallbacksFor).mockClear()
  // m1 stands for a turn that was cut off: it is still marked as sending and is named by
  // pendingGen57.
  chat.messages = [says('m1', { sendState20: 'sending' })]
  chat.pendingGen57 = { t: 1, msgId20: 'm1' }
  await connected(false)
  for (const text of ['Add bread to my shopping list', 'Why is it cold?']) await sendText(text)
  expect(chat.messages.map(({ sendState20 }) => sendState20)).toEqual(['sending', 'sending', 'sending'])
  await connected(true)
  // Each flush sends one entry, so the queue shrinks from 3 to 2, 1 and 0. Waiting for the chat to
  // be idle lets the next flush find no turn running.
  for (let left = 3; left > 0; left -= 1) {
    await vi.waitFor(async () => expect(await flushQueue()).toBe(true))
    await vi.waitFor(() => expect(_readQueue()).toHaveLength(left - 1))
    await idle()
  }
  const asked = vi.mocked(chatWithFallbacksFor).mock.calls.map(([, question]) => question)
  // Three messages are answered, but the order for bread is carried out without asking the model.
  expect(asked).toEqual(['Why m1?', 'Why is it cold?'])
  // Each stands below its own question, and not below the last of them.
  expect(chat.messages.map(({ role }) => role)).toEqual(['user', 'assistant', 'user', 'assistant', 'user', 'assistant'])
})

test('when the connection goes during an answer, what was sent meanwhile waits for it too, and is kept', async () => {
  const model = signal()
  // The first call hangs until the signal is given and then fails as a browser's fetch does
  // without a network. Only this one call is replaced.
  vi.mocked(chatWithFallbacksFor).mockImplementationOnce(async () => {
    await model.given
    throw new TypeError('Failed to fetch')
  })
  chat.messages = []
  // The hook is set by hand here, so that what was sent during the answer is looked at once that
  // answer has ended.
  late.sendWaiting = sendWaiting
  const first = sendText('Why is it blue?')
  await vi.waitFor(() => expect(isAnswering('a')).toBe(true))
  for (const text of ['Why is it cold?', 'Why is it dark?']) await sendText(text)
  // The connection has to be known as gone before the model fails, or the failed turn would not
  // meet a page that is offline.
  await connected(false)
  model.give()
  await first
  // The question that failed keeps its place ahead of the two that were sent while it ran.
  await vi.waitFor(() =>
    expect(_readQueue().map(({ text }) => text)).toEqual(['Why is it blue?', 'Why is it cold?', 'Why is it dark?']),
  )
  expect(chat.messages.map(({ sendState20 }) => sendState20)).toEqual(['sending', 'sending', 'sending'])
})

test('what is being answered is written above the messages that still wait', async () => {
  // Holds the answer open, so that the rows can be looked at while it is being written.
  const model = signal()
  vi.mocked(chatWithFallbacksFor).mockImplementationOnce(async () => {
    await model.given
    return { text: 'Because it scatters.' }
  })
  chat.messages = []
  await connected(false)
  for (const text of ['Why is it blue?', 'Why is it cold?']) await sendText(text)
  await connected(true)
  await flushQueue()
  // Reads the rows from the page and not from the chat, as the place of the unfinished reply is
  // what counts here.
  const rows = () => Array.from(document.querySelectorAll('#messages > .message'), (row) => row.textContent!.trim())
  const inOrder = [/blue/, /writing a reply/, /cold/].map((text) => expect.stringMatching(text))
  await vi.waitFor(() => expect(rows()).toEqual(inOrder))
  // Drawing the whole list anew must give the same order as the rows that were put in one by one.
  renderMessages()
  expect(rows()).toEqual(inOrder)
  model.give()
  await vi.waitFor(() => expect(rows()[1]).toContain('scatters'))
})

// All are written at 12:00 on 10 June. "In 10 minutes", sent at 12:05, still means 12:10 and not
// 12:15. Sent at 12:30 that time is over, so it is due a minute later, at 12:31. "Tomorrow at 9",
// sent at 01:00 on the 11th, means the 11th and not the 12th.
test.each([
  ['Remind me in 10 minutes to have tea', 5, '12:10'],
  ['Remind me at 12:15 to have tea', 5, '12:15'],
  // Its time has passed meanwhile, so it comes at once.
  ['Remind me in 10 minutes to have tea', 30, '12:31'],
  ['Remind me tomorrow at 9 to have tea', 13 * 60, '09:00'],
])('“%s”, sent %i minutes later, counts from when it was written', async (text, minutes, time) => {
  // Only the date is faked; timers run on, since waitFor and the turns need them. The month counts
  // from 0, so 5 is June.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 10, 12) })
  onTestFinished(() => void vi.useRealTimers())
  nowDoes('reminders')
  await connected(false)
  await sendText(text)
  vi.setSystemTime(Date.now() + minutes * 60_000)
  await connected(true)
  await flushQueue()
  await vi.waitFor(() => expect(schedulerMirrorRead20()).toHaveLength(1))
  const [reminder] = schedulerMirrorRead20()
  const due = new Date(reminder!.nextTs!)
  expect([due.getDate(), due.toTimeString().slice(0, 5)]).toEqual([minutes > 60 ? 11 : 10, time])
  await idle()
})

test('a message that was answered leaves the queue, and the one behind it is sent', async () => {
  await connected(false)
  // r1 names m1 in turnId177 and so counts as its answer, though m1 still has an entry in the
  // queue.
  chat.messages = [says('m1'), { ...says('r1', { turnId177: 'm1' }), role: 'assistant' }, says('m2')]
  for (const message of [chat.messages[0]!, chat.messages[2]!]) message.queueId20 = queueMessage('Why?', 'a')!.id
  await connected(true)
  await flushQueue()
  // Three messages and one new answer make four: m1's entry went without a second answer.
  await vi.waitFor(() => expect([chat.messages.length, _readQueue()]).toEqual([4, []]))
  // The model is asked the text of the queue's entry, "Why?", and not the message's own "Why m2?".
  expect(vi.mocked(chatWithFallbacksFor).mock.lastCall?.[1]).toBe('Why?')
})

test('a mail that was on its way when the page went is told of, and never sent again', async () => {
  vi.mocked(chatWithFallbacksFor).mockClear()
  // Whether the mail went out can't be known after a reload, so the stored sentence is told in
  // place of a second try, and the model isn't asked.
  chat.underWay = { messageId: 'm2', unknown: 'I cannot tell whether the mail went out.' }
  resumePending57()
  await vi.waitFor(() => expect(said()).toEqual([expect.stringContaining('I cannot tell whether the mail went out')]))
  expect(chat).not.toHaveProperty('underWay')
  expect(chatWithFallbacksFor).not.toHaveBeenCalled()
})

test('an interrupted turn is taken up three times at most, and then says so once', async () => {
  // Two tries are already counted for m2, so the next resume is the third and still goes through.
  Object.assign(chat, { pendingGen57: { t: 1, msgId20: 'm2' }, resumeCount81: { m2: 2 } })
  chat.messages[1]!.sendState20 = 'sending'
  resumePending57()
  await vi.waitFor(() => expect(said()).toEqual(['Because it scatters.']))
  await idle()
  expect([chat.pendingGen57, chat.messages[1]!.sendState20]).toEqual([undefined, undefined])
  // Without its answer m2 looks cut off again, but its three tries are used up.
  chat.messages.pop()
  Object.assign(chat, { pendingGen57: { t: 1, msgId20: 'm2' } })
  resumePending57()
  await vi.waitFor(() => expect(chat.pendingGen57).toBeUndefined())
  // Giving up has cleared pendingGen57, so one more resume adds no second notice.
  resumePending57()
  expect(said()).toEqual([expect.stringMatching(/^That answer could not come through — the turn was interrupted/)])
  expect(chat.messages[1]!.sendState20).toBe('failed')
})

test('a question that waited when the page went is asked anew, and no dead one is left', async () => {
  const confirm74 = { id: 'ask74_1', kind: 'connector-write', buttons: [], resolved: '', editable: [] }
  // The open question must be gone afterwards: if it stayed, said() would hold it ahead of the new
  // answer.
  chat.messages.push({ ...says('q1', { confirm74 }), role: 'assistant' })
  Object.assign(chat, { pendingGen57: { t: 1, msgId20: 'm2' } })
  chat.messages[1]!.sendState20 = 'sending'
  resumePending57()
  await vi.waitFor(() => expect(said()).toEqual(['Because it scatters.']))
  await idle()
  expect(chat.messages[1]!.sendState20).toBeUndefined()
})

test('what waited for a permission is asked about anew without a model, once the page that has asked is gone', async () => {
  vi.mocked(chatWithFallbacksFor).mockClear()
  const connection105 = { action: 'list' } as const
  const understanding = { intent: 'connection_action', what_user_wants: '', requirements: [], connection105 } as const
  // What was understood is stored with the pending turn, so resuming needs no model to read the
  // message again. Listing the connections then finds none.
  const allowed = { tile: 'gmail', text: '', understanding }
  Object.assign(chat, { pendingGen57: { t: 1, msgId20: 'm2', allowed } })
  resumePending57()
  await vi.waitFor(() => expect(said()).toEqual([expect.stringContaining('Nothing is connected')]))
  await idle()
  expect([chat.pendingGen57, vi.mocked(chatWithFallbacksFor).mock.calls]).toEqual([undefined, []])
})

test('a reminder that came in between is no answer to a turn that was cut off', async () => {
  // Its origin, "scheduled", is what keeps this assistant's message from passing for the answer to
  // m2. It stays, and the real answer comes below it.
  chat.messages.push({ ...says('r1', { origin107: 'scheduled' }), role: 'assistant' })
  Object.assign(chat, { pendingGen57: { t: 1, msgId20: 'm2' } })
  resumePending57()
  await vi.waitFor(() => expect(said()).toEqual(['Why r1?', 'Because it scatters.']))
})

test('the side panel sends a message of its own and gets the reply', async () => {
  expect(await sendPanelText78('  ')).toEqual({ ok: false, error: 'empty' })
  const heard: unknown[] = []
  // Listens before anything is sent, so the reply can't be missed, and hears one event only.
  document.addEventListener('vexora:panel-answer78', (event) => heard.push((event as CustomEvent).detail), {
    once: true,
  })
  state.currentChatId = null
  const sent = await sendPanelText78(' Why is the sky blue? ')
  // With no chat open a new one is made, and its title is the typed text without the spaces around
  // it.
  expect([sent, openChat()?.title]).toEqual([{ ok: true, chatId: state.currentChatId }, 'Why is the sky blue?'])
  // The first turn is still running, so a second text is turned down and not put in a queue.
  expect(await sendPanelText78('And?')).toEqual({ ok: false, error: 'busy' })
  await vi.waitFor(() => expect(heard).toMatchObject([{ chatId: state.currentChatId, text: 'Because it scatters.' }]))
  expect(openChat()!.messages[0]).toMatchObject({ panelOrigin78: true, content: 'Why is the sky blue?' })
})

test('only a plain question that the user has just sent is offered to a node', async () => {
  fleet.live = ['https://node.example']
  // Holds just the fields that the offer looks at, hence the cast below. Each variant replaces one
  // of them, so a null can be put down to that one change.
  const plain = {
    chat,
    message: chat.messages[1],
    order: { fresh: true },
    readable: [],
    fileContext: ' ',
    reading: { understanding: { intent: 'question' } },
    dispatch: { handled: false },
    plainChat: true,
  }
  const offer = (more: object = {}) => nodeTurnOfferFor86({ ...plain, ...more } as unknown as AnsweringTurn)
  expect(await offer()).toEqual({ turnMsgId20: 'm2', model: '', pin: false, node: 'https://node.example' })
  const others = [
    { order: { fresh: false } },
    { readable: [{ name: 'a' }] },
    { chat: { ...chat, build: true } },
    { chat: { ...chat, ephemeral: true } },
    { reading: { status: 'FAILED' } },
    { reading: { understanding: { intent: 'question', search: { query: 'sky' } } } },
    { plainChat: false },
  ]
  expect(await Promise.all(others.map(offer))).toEqual(others.map(() => null))
  // Even a plain question gets no offer when no node is live.
  fleet.live = []
  expect(await offer()).toBeNull()
})

test('what is selected is quoted below what stands in the composer', () => {
  const field = findId<HTMLTextAreaElement>('promptInput')!
  // With nothing selected the composer stays untouched, and a notice tells what to do.
  expect([quoteSelection20(), field.value]).toEqual([false, ''])
  expect(findId('notify20')!.textContent).toContain('Select some text in a message first, then tap Quote.')
  field.value = 'So:'
  vi.spyOn(document, 'getSelection').mockReturnValue({ toString: () => ' one\ntwo ' } as Selection)
  // The spaces around the selection are cut, each line gets its own mark, and the quote starts on
  // a new line below "So:".
  expect([quoteSelection20(), field.value]).toEqual([true, 'So:\n> one\n> two\n'])
})
