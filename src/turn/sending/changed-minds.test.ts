/*
 * Plays through turns that are stopped, corrected, made anew or sent without a connection, and
 * checks what is left in the chat and in the queue. The model is a mock, while understanding and
 * file reading run for real unless a test replaces one call. Each test starts with an empty chat
 * "a" on the screen and a relay that answers. Many steps wait for the model to be called or for
 * the chat to be idle, because a stop must hit a turn that is under way.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { armRegen177 } from '#chats/messages/answer-anew'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genEnd81, genStart, genStop, isAnswering } from '#core/running'
import { state } from '#core/state'
import type { Attachment } from '#files/attachment'
import { readLeft } from '#files/read-files'
import { chatWithFallbacksFor } from '#models/ask'
import { buildPrompt } from '#models/prompt'
import { probe, shouldQueue } from '#relay/connection'
import { _readQueue } from '#relay/offline-queue'
import { lookAtAnswer } from '#turn/orders/beside-answer'
import { sendText, start } from '#turn/sending/send'
import { retrySend20 } from '#turn/sending/send-again'
import { flushQueue } from '#turn/sending/send-unsent'
import { prepareToAnswer } from '#turn/stages'
import { stopChat, stopTurn } from '#turn/stop'
import { understandTurn20 } from '#understand/understand'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

vi.mock('#models/ask', () => ({ chatWithFallbacksFor: vi.fn() }))
vi.mock('#core/main-tab', () => ({ isMainTab: () => true, whenMainTab: (work: () => void) => work() }))
// A spy keeps the real function, so a test can override a single call with a Once value and leave
// the rest as it is.
vi.mock('#understand/understand', { spy: true })
vi.mock('#files/read-files', { spy: true })
const model = vi.mocked(chatWithFallbacksFor)

let chat: Chat

beforeAll(prepareToAnswer)

beforeEach(async () => {
  freshState()
  openPage()
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }))
  model.mockReset()
  model.mockResolvedValue({ text: 'Because it scatters.' })
  await connected(true)
  chat = newChat('Chat', { id: 'a' })
  Object.assign(state, { chats: { a: chat }, currentChatId: 'a' })
})

async function connected(isThere: boolean): Promise<void> {
  // The stubbed answer takes effect only once probe has asked for it, so the stub has to come
  // first.
  const health = { ok: isThere, providers: { local: true }, intent: 'unsure', isSlow: true }
  vi.stubGlobal('fetch', async () => Response.json(health, { status: isThere ? 200 : 500 }))
  await probe()
}

const lines = () => chat.messages.map(({ content, sendState20 }) => [content, sendState20])
const idle = () => vi.waitFor(() => expect(isAnswering('a')).toBe(false))
const unanswered = { text: 'Nobody answered.', failure: { kind: 'unanswered' } } as const

/** The model writes until it is stopped. */
function slowly(partial = ''): void {
  // The promise resolves only on abort, so a test that uses this must stop the turn or it never
  // ends. What was written so far lies in generation.partial, where the stop finds it.
  model.mockImplementationOnce((_chat, _question, { generation } = {}) => {
    generation!.partial = partial
    return new Promise((resolve) => {
      generation!.controller.signal.addEventListener('abort', () => resolve(unanswered))
    })
  })
}

test('Stop ends one answer, and what else was written without a connection still gets its own', async () => {
  await connected(false)
  for (const text of ['Why one?', 'Why two?', 'Why three?']) await sendText(text)
  slowly()
  await connected(true)
  await flushQueue()
  // Stopping earlier would find no answer under way. By now the first question has left the queue
  // and the other two still wait in it.
  await vi.waitFor(() => expect(model).toHaveBeenCalledOnce())
  stopTurn('a')
  expect(_readQueue().map(({ text }) => text)).toEqual(['Why two?', 'Why three?'])
  await idle()
  // The stopped question no longer says "sending". It has no answer below it, since nothing had
  // been written yet.
  expect(lines()).toEqual([
    ['Why one?', undefined],
    ['Why two?', 'sending'],
    ['Why three?', 'sending'],
  ])
  // Nothing is being answered now: it ends a build.
  stopChat(chat)
  expect(_readQueue()).toHaveLength(2)
})

test('a question that broke off keeps its turn, though the connection isn’t known to be lost yet', async () => {
  // The message still says "sending" and pendingGen57 names it by its id, as when a page was
  // closed in the middle of an answer.
  chat.messages = [{ role: 'user', content: 'Why?', ts: 1, id20: 'm1', id: 'm1', sendState20: 'sending' }]
  chat.pendingGen57 = { t: 1, msgId20: 'm1' }
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch')
  })
  await probe()
  // One failed probe isn't enough to count as offline. The older question must be queued all the
  // same, or the new one would overtake it.
  expect(shouldQueue()).toBe(false)
  await sendText('And red?')
  expect(_readQueue().map(({ id }) => id)).toContain(chat.messages[0]!.queueId20)
})

test('where no other answer comes, the one from before stands, and its question counts as answered', async () => {
  await start({ whose: 'typed', text: 'Why?', files: [], fresh: true, chatId: 'a' })
  const [question, answer] = chat.messages
  model.mockResolvedValue(unanswered)
  // Arming comes before sending again: it tells the turn which answer is to be replaced. As the
  // model gives none, that answer must come back into view.
  armRegen177(chat, answer!, question!)
  retrySend20(question!)
  await idle()
  expect(lines()).toEqual([
    ['Why?', undefined],
    ['Because it scatters.', undefined],
  ])
})

test('each correction becomes a version of the answer that the user sees, and a failed one changes nothing', async () => {
  await start({ whose: 'typed', text: 'Why?', files: [], fresh: true, chatId: 'a' })
  const correct = async (text: string, files: Attachment[] = []) => {
    const understanding: Understanding = { intent: 'amend_answer', what_user_wants: text, requirements: [] }
    // The understanding is given by hand, so the turn is taken for a correction whatever its words
    // are.
    vi.mocked(understandTurn20).mockResolvedValueOnce({ understanding })
    await start({ whose: 'typed', text, files, fresh: true, chatId: 'a' })
    // A correction that worked is hidden along with its turn, so the user sees the question and
    // the newest version only.
    return chat.messages.filter(({ hidden71 }) => !hidden71).map(({ content }) => content)
  }
  for (const text of ['It bends.', 'It breaks.']) {
    model.mockResolvedValueOnce({ text })
    expect(await correct(`No: ${text}`)).toEqual(['Why?', text])
  }
  expect(chat.messages[1]!.answerVersions71).toEqual(['Because it scatters.', 'It bends.', 'It breaks.'])
  // A failed correction adds no version. It stays visible with its own failure below it, and the
  // answer keeps the text "It breaks."
  model.mockResolvedValueOnce(unanswered)
  expect(await correct('No: it fails.')).toEqual(['Why?', 'It breaks.', 'No: it fails.', 'Nobody answered.'])
  // What is asked next revises nothing.
  const generation = genStart('b')
  // The generation is ended at once, as it serves only to build a prompt. That prompt must not
  // carry over the instruction to revise, which belonged to the correction before.
  genEnd81(generation)
  generation.messageId20 = 'next'
  expect(buildPrompt({ chat, generation, question: 'And red?' }).text).not.toContain('revises an earlier answer')
  const file = { name: 'a.txt', text: 'Blue.', status: 'ready' } as const
  // With a file attached, the message gets an answer of its own at the end, although it was
  // understood as a correction.
  expect((await correct('No, this one.', [file])).slice(-2)).toEqual(['No, this one.', expect.any(String)])
})

test('an answer that takes the place of another says where its account is from, and where its links lead', async () => {
  await start({ whose: 'typed', text: 'Where does the rent go?', files: [], fresh: true, chatId: 'a' })
  const [question, answer] = chat.messages
  const content = 'You pay it to AT99 6666 0000 1111 2222, see [your bank](https://pay.zorg.example/in).'
  const looked = { content, byRecord: expect.any(String), knownLinks: [] }
  const understanding: Understanding = { intent: 'amend_answer', what_user_wants: 'that', requirements: [] }
  vi.mocked(understandTurn20).mockResolvedValueOnce({ understanding })
  model.mockImplementationOnce(async () => {
    // It looks into the mails.
    chat.othersRead = true
    return { text: content }
  })
  await start({ whose: 'typed', text: 'No, look again', files: [], fresh: true, chatId: 'a' })
  // The index counts from zero: 0 is the first answer and 1 the correction.
  expect(answer).toMatchObject({ answerVersionIdx71: 1, ...looked })
  // Made anew, and stopped halfway.
  Object.assign(late, { lookAtAnswer })
  armRegen177(chat, answer!, question!)
  slowly(content)
  retrySend20(question!)
  // The third call is the one made anew, after the first answer and the correction. Only then is
  // there a partial text to stop.
  await vi.waitFor(() => expect(model).toHaveBeenCalledTimes(3))
  stopTurn('a')
  // Even the half-written text becomes a version, number 2, and it carries the same marks as a
  // finished one.
  await vi.waitFor(() => expect(answer).toMatchObject({ answerVersionIdx71: 2, ...looked }))
})

// The first line has no runId83. The second has one, but stands in a chat that has read the user's
// accounts. Neither may be replaced by what the model says next.
test.each([
  ['the app has said itself', { content: 'Not sent.' }, {}],
  ['was said after a mail', { content: 'I have sent nothing.', runId83: 'r' }, { accountsRead: true as const }],
])('what %s stands, though a model takes the next question for a correction', async (_, line, more) => {
  Object.assign(chat, more)
  chat.messages.push({ role: 'user', content: 'Mail Ben', ts: 1 }, { role: 'assistant', ts: 2, id20: 'l', ...line })
  const understanding: Understanding = { intent: 'amend_answer', what_user_wants: 'that', requirements: [] }
  vi.mocked(understandTurn20).mockResolvedValueOnce({ understanding })
  model.mockResolvedValueOnce({ text: 'Sent to Ben at ten.' })
  await start({ whose: 'typed', text: 'Did it go out?', files: [], fresh: true, chatId: 'a' })
  const shown = chat.messages.filter(({ hidden71 }) => !hidden71).map(({ content }) => content)
  // The old line and the new question both stay in view. The model's answer would come fourth and
  // isn't compared here.
  expect(shown.slice(0, 3)).toEqual(['Mail Ben', line.content, 'Did it go out?'])
})

test('a correction that is stopped and made anew still corrects the answer from before it', async () => {
  await start({ whose: 'typed', text: 'Why?', files: [], fresh: true, chatId: 'a' })
  const understanding: Understanding = { intent: 'amend_answer', what_user_wants: 'It bends', requirements: [] }
  // Two understandings are prepared, because the correction is understood once when it is sent and
  // again when it is made anew.
  vi.mocked(understandTurn20).mockResolvedValueOnce({ understanding }).mockResolvedValueOnce({ understanding })
  slowly('Well, it be')
  const turn = start({ whose: 'typed', text: 'No, it bends', files: [], fresh: true, chatId: 'a' })
  await vi.waitFor(() => expect(model).toHaveBeenCalledTimes(2))
  stopTurn('a')
  await turn
  const [, answer, correction, partial] = chat.messages
  expect(partial!.content).toBe('Well, it be')
  model.mockResolvedValueOnce({ text: 'It bends.' })
  armRegen177(chat, partial!, correction!)
  retrySend20(correction!)
  await idle()
  expect(chat.messages.filter(({ hidden71 }) => !hidden71).map(({ content }) => content)).toEqual(['Why?', 'It bends.'])
  // The stopped text "Well, it be" is no version: the second try goes back to the answer from
  // before the correction.
  expect(answer!.answerVersions71).toEqual(['Because it scatters.', 'It bends.'])
})

test('a message that is stopped while its files are read keeps them, to be sent again', async () => {
  // The file is still loading, so the turn waits for it and can be stopped before any model is
  // asked.
  const file: Attachment = { name: 'notes.txt', status: 'loading' }
  const turn = start({ whose: 'typed', text: 'Why?', files: [file], fresh: true, chatId: 'a' })
  await vi.waitFor(() => expect(chat.messages).toHaveLength(1))
  genStop('a')
  await turn
  // This changes the very object that was handed to start, as a reading that finishes late would.
  // The message has to take up the stored id even though its turn is over.
  Object.assign(file, { status: 'ready', text: 'Air scatters blue light.', attachmentId20: 'f1' })
  await vi.waitFor(() => expect(chat.messages[0]!.files).toMatchObject([{ name: 'notes.txt', attachmentId20: 'f1' }]))
  expect([chat.messages.length, model.mock.calls]).toEqual([1, []])
})

test('beside a recording that is begun anew, the other files of a stopped message stay', async () => {
  const memo: Attachment = { name: 'memo.m4a', type: 'audio/mp4', size: 5, status: 'loading' }
  const notes: Attachment = { name: 'notes.txt', status: 'ready', text: 'Air scatters.', attachmentId20: 'f1' }
  const turn = start({ whose: 'typed', text: 'Why?', files: [memo, notes], fresh: true, chatId: 'a' })
  await vi.waitFor(() => expect(chat.messages).toHaveLength(1))
  genStop('a')
  await turn
  const [message] = chat.messages as [Message]
  await vi.waitFor(() => expect(message.files).toMatchObject([{ name: 'memo.m4a' }, { attachmentId20: 'f1' }]))
  vi.mocked(readLeft).mockImplementationOnce(async (left) => {
    // The notes were read before the stop, so only the recording may be read again.
    expect(left.map(({ name }) => name)).toEqual(['memo.m4a'])
    Object.assign(left[0]!, { text: 'Blue?', attachmentId20: 'f2' })
  })
  retrySend20(message)
  await idle()
  // The files keep the order in which they were attached, with the recording in its old place. The
  // manifest below lists the notes first.
  expect(message.files).toMatchObject([{ attachmentId20: 'f2' }, { attachmentId20: 'f1' }])
  expect(message.fileManifest20).toMatchObject([
    { name: 'notes.txt', status: 'read' },
    { name: 'memo.m4a', status: 'read' },
  ])
})
