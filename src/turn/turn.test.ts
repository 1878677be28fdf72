/*
 * Runs whole turns through `start`, `send` and their siblings and checks what the chat, the
 * storage and the page hold afterwards. The model call and the network are replaced, so a test
 * decides what comes back and when. The tests work on the app's shared `state`, on the queue of
 * prepared model replies and on `relay`, which are set up again before each of them. A withheld
 * reply holds a turn open while a second one starts, a chat is deleted or a stop arrives. For that
 * a test has to wait until the model has been called before it goes on.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { enterLatest } from '#browser/task/latest'
import { newChat } from '#chats/new-chat'
import { composerField, typedText } from '#chats/writing/composer'
import { writeDrafts } from '#chats/writing/composer-draft'
import { loadDrafts103 } from '#chats/writing/stored-drafts'
import { failureLog } from '#core/guard'
import { late, NotLoaded } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genStop, isAnswering } from '#core/running'
import { paintNow } from '#core/shows'
import { openChat, state } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { byId, findId } from '#kit/page'
import { chatWithFallbacksFor } from '#models/ask'
import type { Reply } from '#models/types'
import { probe } from '#relay/connection'
import type { Order } from '#talk/turn-record'
import { send, start } from '#turn/sending/send'
import { retrySend20 } from '#turn/sending/send-again'
import { sendBackground81 } from '#turn/sending/send-to-other-chat'
import { sendWaiting } from '#turn/sending/send-what-waited'
import { wireWaiting } from '#turn/sending/sent-during-answer'
import { prepareToAnswer, stages } from '#turn/stages'
import { stopTurn } from '#turn/stop'
import { branches } from '#understand/branches'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

// Vitest moves this above the imports, so the stages of a turn load the replaced module as well.
// The factory gives it this one export and no other.
vi.mock('#models/ask', () => ({ chatWithFallbacksFor: vi.fn() }))
const model = vi.mocked(chatWithFallbacksFor)

/**
 * The stubbed `fetch` looks at this anew at each request, so a test can cut the line in the middle
 * of a turn.
 */
const relay = { isThere: true }
/**
 * Goes out as the text of a chat completion, so it is JSON inside a JSON reply and has to stay a
 * string.
 */
const reading = '{"intent":"question","what_user_wants":"to know"}'

beforeAll(prepareToAnswer)

// The order counts: the stubs and `isThere` must be in place before `probe` runs, or a test that
// cut the line would leave the next one to begin without it.
beforeEach(async () => {
  freshState()
  openPage()
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }))
  vi.stubGlobal('fetch', async () => {
    if (!relay.isThere) throw new TypeError('Failed to fetch')
    return Response.json({ ok: true, choices: [{ message: { content: reading } }] })
  })
  relay.isThere = true
  await probe()
  // Drops the calls counted so far and the one-time replies nobody fetched, then sets the reply
  // that comes whenever a test has queued no other.
  model.mockReset()
  model.mockResolvedValue({ text: 'Because it scatters.' })
})

const question = 'Why is the sky blue?'
/**
 * A first message, with no chat yet. Tests spread it and change only what matters to them, such as
 * `chatId` for a chat that exists.
 */
const order: Order = { text: question, whose: 'typed', files: [], fresh: true, chatId: null }
/**
 * The default is worked out at each call, so it reads the chat open at that moment. The third item
 * is the label on the message, undefined where there is none.
 */
const lines = (chat: Chat = openChat()!) =>
  chat.messages.map(({ role, content, sendState20 }) => [role, content, sendState20])

/**
 * The first id becomes the open chat, so in `chatsWith('a', 'b')` it is `b` that works in the
 * background. At least one id is needed.
 */
function chatsWith(...ids: string[]): Chat[] {
  const chats = ids.map((id) => newChat(id, { id }))
  for (const chat of chats) state.chats[chat.id] = chat
  state.currentChatId = ids[0]!
  return chats
}

/** The model answers when the test says so. */
function slowly(): (reply: string) => void {
  // The promise runs its function at once, so the real `resolve` has replaced this empty one
  // before anybody can answer. Replies are queued: the next model call takes this one, and later
  // calls fall back on the default.
  let answer = (_: Reply) => {}
  model.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve
    }),
  )
  return (text) => answer({ text })
}

test('the first message makes a chat, is registered at once and stored before it is answered, and ends as a saved exchange', async () => {
  const answer = slowly()
  const turn = start(order)
  // Nothing is awaited between `start` and this line, so the chat and its running answer must be
  // registered before `start` first gives way.
  expect([openChat()?.title, isAnswering(state.currentChatId)]).toEqual([question, true])
  // The reply is still withheld here, which proves that the question is stored without waiting for
  // it.
  await vi.waitFor(() => expect(localStorage.getItem('vexora_v6') ?? '').toContain(question))
  answer('Because it scatters.')
  await turn
  expect(lines()).toEqual([
    ['user', question, undefined],
    ['assistant', 'Because it scatters.', undefined],
  ])
  expect(isAnswering(state.currentChatId)).toBe(false)
  expect(openChat()).not.toHaveProperty('pendingGen57')
  expect(localStorage.getItem('vexora_v6')).toContain('Because it scatters.')
})

test('whoever writes on in an archived chat finds it among the others again, and thanks leave it where it is', async () => {
  const [chat] = chatsWith('lakes')
  chat!.archived = true
  await start({ ...order, text: 'Thanks, bye!', chatId: 'lakes' })
  expect(chat!.archived).toBe(true)
  await start({ ...order, chatId: 'lakes' })
  expect(chat!.archived).toBeUndefined()
})

test('a failure marks the message, and trying again answers the same one', async () => {
  model.mockResolvedValue({ text: 'Nobody answered.', failure: { kind: 'unanswered' } })
  await start(order)
  expect(lines()[0]).toEqual(['user', question, 'failed'])
  model.mockResolvedValue({ text: 'Because it scatters.' })
  const chat = openChat()!
  // With `fresh: false` and the id of the stored message, the turn takes up that message and adds
  // no second one.
  await start({
    whose: 'typed',
    chatId: chat.id,
    text: question,
    files: [],
    fresh: false,
    messageId: chat.messages[0]!.id20!,
  })
  expect(chat.messages.filter(({ role }) => role === 'user')).toHaveLength(1)
  expect([chat.messages[0]?.sendState20, chat.messages.at(-1)?.content]).toEqual([undefined, 'Because it scatters.'])
})

test('an answer that broke off is kept, and says so', async () => {
  // The words that had come stand in `generation.partial`, while the reply itself reports a
  // failure. The turn must keep the former and drop the latter, so the answer carries no
  // `failure`.
  model.mockImplementation(async (_chat, _prompt, { generation } = {}) => {
    generation!.partial = 'The tower stands 330 metres tall, and it was bu'
    return { text: 'Nobody answered.', failure: { kind: 'unanswered' } }
  })
  await start(order)
  const answer = openChat()!.messages.at(-1)!
  expect(answer).toMatchObject({ content: expect.stringMatching(/it was bu$/), stopped: true, brokeOff: true })
  expect(answer.failure).toBeUndefined()
})

// The last column is the label expected on the question. Without a status it stays 'sending' and
// no broken answer is marked; with 503 the question has no label, and the partial answer is kept
// with `brokeOff`.
test.each([
  ['Failed to fetch', undefined, 'sending'],
  ['nonode', undefined, 'sending'],
  ['fetch failed', 503, undefined],
])(
  'after an answer broke off with “%s”, it is written anew only if the server itself was away for a moment',
  async (err, status, label) => {
    model.mockImplementation(async (_chat, _prompt, { generation } = {}) => {
      const failed = { provider: 'unified', level: 'L1', outcome: 'transient', durationMs: 9, net20: true } as const
      Object.assign(generation!, { partial: 'The tower stands', attempts72: [{ ...failed, err, status }] })
      return { text: 'Nobody answered.', failure: { kind: 'unanswered' } }
    })
    await start(order)
    expect(lines()[0]).toEqual(['user', question, label])
    expect(openChat()!.messages.at(-1)!.brokeOff).toBe(label ? undefined : true)
  },
)

test('a lost line leaves the turn to be taken up later', async () => {
  vi.spyOn(failureLog, 'report').mockReturnValue()
  // The line goes only once the model is called, so whatever the turn has requested before still
  // got its reply.
  model.mockImplementation(() => {
    relay.isThere = false
    return Promise.reject(new TypeError('Failed to fetch'))
  })
  await start(order)
  expect(lines()).toEqual([['user', question, 'sending']])
  // The pending record names the very message that is marked 'sending', which ties the unfinished
  // turn to its question.
  expect(openChat()?.pendingGen57?.msgId20).toBe(openChat()?.messages[0]?.id20)
})

// Each row holds a function, so its spy is made when its own test runs and not while the table is
// built. The parts are found by name: a renamed one leaves `find` with nothing to spy on.
test.each([
  ['of the turn', () => vi.spyOn(stages.find(({ name }) => name === 'understanding')!, 'run')],
  [
    'that does what is wanted',
    () => vi.spyOn(branches.find(({ name }) => name === 'remember what was understood')!, 'act'),
  ],
])('a part %s that the connection has held back leaves the turn to be taken up later', async (_, part) => {
  vi.spyOn(failureLog, 'report').mockReturnValue()
  // The relay is there all the while, so the kind of error decides. A plain `Error` from the same
  // 'understanding' stage marks the question 'failed', as the next test shows.
  part().mockRejectedValueOnce(new NotLoaded('handOff'))
  await start(order)
  expect(lines()).toEqual([['user', question, 'sending']])
  expect(openChat()?.pendingGen57?.msgId20).toBe(openChat()?.messages[0]?.id20)
})

test('a fault of the app is told as one, and nothing waits for a connection that is there', async () => {
  const report = vi.spyOn(failureLog, 'report').mockReturnValue()
  model.mockRejectedValue(new TypeError('x is not a function'))
  await start(order)
  expect(lines()).toEqual([
    ['user', question, 'failed'],
    ['assistant', expect.stringMatching(/something broke on the way/), undefined],
  ])
  const understanding = stages.find(({ name }) => name === 'understanding')!
  vi.spyOn(understanding, 'run').mockRejectedValueOnce(new Error('The reader is broken.'))
  await start({ ...order, chatId: state.currentChatId })
  // The last line is the question itself: a fault in this stage only labels it, while the fault in
  // the model call above also left an answer that tells of it.
  expect(lines().at(-1)).toEqual(['user', question, 'failed'])
  expect(report).toHaveBeenCalledWith('A turn', expect.any(Error))
  expect([isAnswering(state.currentChatId), openChat()?.pendingGen57]).toEqual([false, undefined])
})

test('two chats answer at once, each into its own', async () => {
  const chats = chatsWith('a', 'b')
  const answer = slowly()
  const slow = start({ ...order, chatId: 'a' })
  // Chat `a` has to fetch the withheld reply first. Otherwise `b` might take it from the queue,
  // and `a` would get 'for b'.
  await vi.waitFor(() => expect(model).toHaveBeenCalledOnce())
  model.mockResolvedValueOnce({ text: 'for b' })
  await start({ ...order, chatId: 'b' })
  expect([isAnswering('a'), isAnswering('b')]).toEqual([true, false])
  answer('for a')
  await slow
  expect(chats.map((chat) => chat.messages.at(-1)?.content)).toEqual(['for a', 'for b'])
})

test('of two turns that overlap in one chat, each answer counts for its own question', async () => {
  const [chat] = chatsWith('a') as [Chat]
  const answer = slowly()
  const slow = start({ ...order, chatId: 'a' })
  await vi.waitFor(() => expect(model).toHaveBeenCalledOnce())
  await start({ ...order, text: 'And red?', chatId: 'a', isNext: true })
  // The second question is done while the first still waits, so the answer in last place belongs
  // to 'And red?' and must not clear the label of the first.
  expect(lines(chat).map(([, text, label]) => [text, label])).toEqual([
    [question, 'sending'],
    ['And red?', undefined],
    ['Because it scatters.', undefined],
  ])
  answer('That one is blue.')
  await slow
  expect(lines(chat).at(-1)).toEqual(['assistant', 'That one is blue.', undefined])
  expect(lines(chat).some(([, , label]) => label)).toBe(false)
})

test('a turn in another chat leaves the screen and the composer alone, and says that its reply is there', async () => {
  const [, other] = chatsWith('a', 'b') as [Chat, Chat]
  // `sendBackground81` is handed the id of a message, so that message has to stand in the chat
  // beforehand. The chat ends with two lines, not three.
  other.messages.push({ role: 'user', content: question, ts: 1, id20: 'm1', id: 'm1', sendState20: 'sending' })
  const field = findId<HTMLTextAreaElement>('promptInput')!
  field.value = 'abc'
  // Empties the shared array in place and puts one file in. It is an import and can't be assigned
  // anew.
  attachedFiles.splice(0, Infinity, { name: 'a.txt' })
  expect(sendBackground81('b', question, 'm1')).toBe(true)
  await vi.waitFor(() => expect(isAnswering('b')).toBe(false))
  expect([state.currentChatId, field.value, attachedFiles.length]).toEqual(['a', 'abc', 1])
  expect(lines(other)).toEqual([
    ['user', question, undefined],
    ['assistant', 'Because it scatters.', undefined],
  ])
  expect([other.hasNew76, findId('statusHint')!.textContent]).toEqual([true, 'Reply ready in another chat'])
  // An unknown chat is refused with `false`, and none is made for it, as the unchanged ids prove.
  expect(sendBackground81('gone', question)).toBe(false)
  expect(Object.keys(state.chats)).toEqual(['a', 'b'])
})

test('nobody is sent to a temporary chat that was left while it was being answered', async () => {
  const [, other] = chatsWith('a', 'b') as [Chat, Chat]
  other.ephemeral = true
  other.messages.push({ role: 'user', content: question, ts: 1, id20: 'm1', id: 'm1' })
  sendBackground81('b', question, 'm1')
  // `isAnswering` is also false before a turn has begun, so the two lines are awaited first. Only
  // after the end does an empty hint prove anything.
  await vi.waitFor(() => expect(lines(other)).toHaveLength(2))
  await vi.waitFor(() => expect(isAnswering('b')).toBe(false))
  expect(findId('statusHint')!.textContent).toBe('')
})

test('what belongs to a deleted chat or a stopped turn comes back nowhere', async () => {
  const [chat] = chatsWith('a', 'b') as [Chat]
  const answer = slowly()
  const slow = start({ ...order, chatId: 'a' })
  await vi.waitFor(() => expect(model).toHaveBeenCalledOnce())
  // The test keeps its own reference to the chat, so it can still see whether the late reply was
  // added to it. One message, the question, is all it may hold.
  delete state.chats.a
  genStop('a')
  answer('Too late.')
  await slow
  expect([chat.messages.length, Object.keys(state.chats)]).toEqual([1, ['b']])
})

test('a question that was stopped before the first word can be asked again', async () => {
  const [chat] = chatsWith('a') as [Chat]
  const answer = slowly()
  const turn = start({ ...order, chatId: 'a' })
  await vi.waitFor(() => expect(model).toHaveBeenCalledOnce())
  stopTurn('a')
  // The replaced model doesn't notice the stop, so its promise must be settled by hand. An empty
  // text stands for a reply without a first word.
  answer('')
  await turn
  expect(lines()).toEqual([['user', question, 'stopped']])
  paintNow()
  expect(byId('messages').textContent).toContain('Try again')
  retrySend20(chat.messages[0]!)
  await vi.waitFor(() => expect(lines().at(-1)?.[1]).toBe('Because it scatters.'))
  expect(lines()).toEqual([
    ['user', question, undefined],
    ['assistant', 'Because it scatters.', undefined],
  ])
})

test('the words stand in the chat before their files have been read', async () => {
  chatsWith('a')
  const file = { name: 'notes.txt', status: 'loading', text: '' } as (typeof attachedFiles)[number]
  const turn = start({ ...order, chatId: 'a', files: [file] })
  await vi.waitFor(() =>
    expect(openChat()!.messages[0]).toMatchObject({ content: question, files: [{ name: 'notes.txt' }] }),
  )
  expect(model).not.toHaveBeenCalled()
  // Changes the object that the order already holds. A new object in its place would leave the one
  // in `files` loading.
  Object.assign(file, { status: 'ready', text: 'Air scatters blue light.' })
  await turn
  expect(openChat()!.messages[0]!.fileManifest20).toMatchObject([{ name: 'notes.txt', status: 'read' }])
  expect(lines().at(-1)?.[1]).toContain('Because it scatters.')
})

test('what is sent during an answer waits below it, can be taken back, and gets its own answer then', async () => {
  attachedFiles.length = 0
  wireWaiting()
  late.sendWaiting = sendWaiting
  const type = (text: string) => {
    composerField()!.value = text
    return send()
  }
  // The first reply goes to the opening question, the second to 'And at night?'. 'And on Mars?'
  // finds the queue empty and gets the default, which is why that sentence ends the chat again.
  const [answer, second] = [slowly(), slowly()]
  const turn = type(question)
  await vi.waitFor(() => expect(model).toHaveBeenCalledTimes(1))
  for (const text of ['And at night?', 'Never mind', 'And on Mars?']) await type(text)
  paintNow()
  const rows = () => Array.from(byId('waitingMessages').querySelectorAll('p'), (row) => row.textContent)
  expect(rows()).toHaveLength(3)
  expect(rows()[0]).toBe('And at night?Sends when this answer is done')
  // The index counts from 0, so 1 is 'Never mind', the middle one of the three. Its words go back
  // to the composer.
  byId('waitingMessages').querySelector<HTMLElement>('[data-take-back="1"]')!.click()
  expect(typedText()).toBe('Never mind')
  writeDrafts()
  // The two that still wait are stored together as one draft, with a blank line between them, so
  // they aren't only in memory.
  expect(Object.values(loadDrafts103(localStorage))).toEqual(['And at night?\n\nAnd on Mars?'])
  expect(lines()).toHaveLength(1)
  answer('Because it scatters.')
  await turn
  await vi.waitFor(() => expect(model).toHaveBeenCalledTimes(2))
  // A stopped answer is done too.
  await type('stop')
  second('It is dark.')
  await vi.waitFor(() => expect(lines().at(-1)).toEqual(['assistant', 'Because it scatters.', undefined]))
  // Neither 'Never mind' nor 'stop' has become a message, and the waiting ones were sent in the
  // order in which they were typed.
  expect(lines().map(([, text]) => text)).toEqual([
    question,
    'Because it scatters.',
    'And at night?',
    'It is dark.',
    'And on Mars?',
    'Because it scatters.',
  ])
  paintNow()
  expect(rows()).toEqual([])
})

test('“Stop the browser” ends its task at once, and waits for no answer', async () => {
  const [chat] = chatsWith('a')
  const lvTask = { jobId107: 'j', host: 'lamps.example', status: 'working' }
  const task = { role: 'assistant', content: '', ts: 1, id20: 't', lvTask } as unknown as Message
  chat!.messages.push(task)
  enterLatest(task, 'a')
  // The function that would answer is thrown away, so the first turn never gets its reply. The
  // awaited `start` below can finish only if it doesn't wait for that turn.
  slowly()
  void start({ ...order, chatId: 'a' })
  await vi.waitFor(() => expect(model).toHaveBeenCalledTimes(1))
  await start({ ...order, text: 'Stop the browser', chatId: 'a' })
  expect(task.lvTask!.ended).toBe(true)
  expect(lines(chat).at(-1)![1]).toContain('lamps.example')
})
