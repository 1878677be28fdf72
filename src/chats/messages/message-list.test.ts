import { beforeEach, expect, test, vi } from 'vitest'
import { messageKey } from '#chats/message'
import { openMessageById103 } from '#chats/messages/go-to-message'
import { renderMessages } from '#chats/messages/message-list'
import { shownIn } from '#chats/messages/message-row'
import { addMarks } from '#chats/messages/row-parts'
import { showQuestion } from '#chats/messages/scrolling'
import { newChat } from '#chats/new-chat'
import { writeDevice } from '#core/device-store'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { dropGenerations, genStart } from '#core/running'
import { paintNow } from '#core/shows'
import { openChat, state } from '#core/state'
import { raise } from '#kit/layers'
import { offerUndo } from '#kit/undo'
import { _readQueue, queueMessage } from '#relay/offline-queue'
import { press, rowOf, says, showChat, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

// The clock is replaced before the state is made, so that a timer set while that happens also
// waits for the test.
beforeEach(() => {
  vi.useFakeTimers()
  freshState()
})

/**
 * Looked up at every call, so that no test holds an element of an earlier page. `rows` counts only
 * messages; the lead line, `#typing` and other guests of the list don't raise it.
 */
const list = () => document.querySelector<HTMLElement>('#messages')!
const rows = () => list().querySelectorAll('.message').length
const lead = () => wordsOf(list(), '.list-lead')
/**
 * Even places are the user's, odd ones the assistant's. The asterisks become a `strong` once a row
 * has its markup, so counting those tells how many rows are finished.
 */
const talk = (length: number) =>
  Array.from({ length }, (_, place) => says(place % 2 ? 'assistant' : 'user', `Word **${place}**`))

// The button counts what lies before the shown rows: 120 - 50 = 70, and after one press 120 - 100
// = 20. A new message at the end keeps 100 rows, so the oldest of them drops out and 121 - 100 =
// 21 remain.
test('a long chat opens with its newest messages, and earlier ones come on request and stay', async () => {
  const chat = showChat(talk(120))
  expect(rows()).toBeLessThan(30)
  await vi.runAllTimersAsync()
  expect([rows(), lead()]).toEqual([50, ['Load earlier messages (70 more)']])
  press(list(), '[data-load-earlier]')
  expect([rows(), lead()]).toEqual([100, ['Load earlier messages (20 more)']])
  chat.messages.push(says('assistant', 'New'))
  renderMessages()
  expect([rows(), lead()]).toEqual([100, ['Load earlier messages (21 more)']])

  // What was loaded on request lasts only while the chat stays open: after a visit to another chat
  // the long one is back at 50 rows, not 100. A chat of 30 has all its rows.
  const other = newChat('Other', { id: 'other', messages: talk(30) })
  state.chats.other = other
  for (const [id, count] of [
    ['other', 30],
    [chat.id, 50],
  ] as const) {
    state.currentChatId = id
    renderMessages()
    await vi.runAllTimersAsync()
    expect(rows()).toBe(count)
  }
})

test('rows out of sight follow soon after, first with their text and then with their markup', async () => {
  const messages = talk(40)
  showChat(messages)
  const bold = () => list().querySelectorAll('.text strong').length
  expect(bold()).toBeLessThan(20)
  // By now the oldest row has its words, still with the asterisks; the markup comes with the
  // timers after that.
  await vi.advanceTimersByTimeAsync(90)
  expect(list().textContent).toContain('Word **0**')
  await vi.runAllTimersAsync()
  expect([bold(), wordsOf(rowOf(messages[0]!), '.text')]).toEqual([40, ['Word 0']])
  // One time stands above all forty messages. They are dated close to the start of the epoch,
  // which falls on either of two days depending on the time zone of the machine.
  expect(wordsOf(list(), '.chat-timestamp')).toEqual([
    expect.stringMatching(/^(Dec 31 1969|Jan 1 1970), \d+:\d\d\s[AP]M$/),
  ])
})

test('what is said behind a call stands there when that is over', async () => {
  const chat = showChat(talk(2))
  const lower = raise(document.body.appendChild(document.createElement('div')), { hidesPage: true })
  chat.messages.push(says('user', 'And now?'))
  // While a layer hides the page, this render is put off and the list keeps its two rows. Lowering
  // the layer must make up for it, as nothing renders again by hand.
  renderMessages()
  expect(rows()).toBe(2)
  lower()
  await vi.runAllTimersAsync()
  expect(rows()).toBe(3)
})

test('hidden messages are left out, and an empty chat gives the page to the welcome', () => {
  const chat = showChat([says('user', 'Hi'), says('assistant', 'No', { hidden71: true })])
  const welcome = document.querySelector('#welcome')!
  expect([rows(), welcome.classList.contains('hidden'), document.body.className]).toEqual([1, true, ''])
  chat.messages = []
  renderMessages()
  expect([list().childElementCount, welcome.classList.contains('hidden')]).toEqual([0, false])
  expect([document.body.className, document.querySelector('#chatContainer')!.className]).toEqual([
    'home20',
    'conversation empty-chat',
  ])
})

// No chat has the id "gone", so the line can't name a title, and pressing it must not lead to
// "Trip".
test.each([
  ['parent', 'Forked from Trip', 'Trip'],
  ['gone', 'Forked from parent chat', 'Chat'],
])('a branch leads back to the chat "%s"', (parentChatId, words, opened) => {
  state.chats.parent = newChat('Trip', { id: 'parent' })
  showChat([says('user', 'Hi')], { parentChatId })
  expect(lead()).toEqual([words])
  press(list(), '[data-open-parent]')
  expect(openChat()!.title).toBe(opened)
})

// The comparison is by element, not by look: the untouched question must keep the very same row,
// or the name typed into its field would be lost.
test('a change makes one row anew; what others have put into the list and what is being typed stays', () => {
  const ask = says('assistant', 'Who?', { confirm74: { id: 'a', text: '', buttons: [], editable: [{ id: 'to' }] } })
  const last = says('assistant', 'Bye')
  const chat = showChat([says('user', 'Hi'), ask, last])
  const typing = document.createElement('div')
  typing.id = 'typing'
  list().append(typing)
  const before = rowOf(ask)
  before.querySelector('input')!.value = 'Ann'
  last.content = 'Good bye'
  renderMessages()
  expect([rowOf(ask), wordsOf(rowOf(last), '.text'), typing.isConnected]).toEqual([before, ['Good bye'], true])

  // The vote lies on the chat under the message's id, not on the message. The row is made anew all
  // the same, and the typed "Ann" has to be carried over into the new field.
  chat.votes176 = { [ask.id20!]: 'up' }
  renderMessages()
  expect(rowOf(ask)).not.toBe(before)
  expect(rowOf(ask).querySelector('input')!.value).toBe('Ann')
})

test('each row is that of its message, also around an answer that is being written', () => {
  const messages = ['One', 'Two', 'Three'].map((words) => says('user', words))
  const chat = showChat(messages)
  // This ties the running answer to the first message, so `#typing`, though appended at the end,
  // has to move up below "One".
  genStart(chat.id).messageId20 = messages[0]!.id20!
  list().insertAdjacentHTML('beforeend', '<div id="typing"></div><div class="build-end"></div>')
  const order = () =>
    Array.from(
      list().querySelectorAll('.message .text, #typing, .build-end'),
      (one) => one.textContent || one.id || one.className,
    )
  // The first pass changes nothing, the second replaces the middle row. In both, `shownIn` has to
  // lead from each row to its own message, and the new row must land behind `#typing`, not at the
  // end.
  for (const words of ['Two', 'Second']) {
    messages[1]!.content = words
    renderMessages()
    expect(messages.map((message) => shownIn.get(rowOf(message))?.message)).toEqual(messages)
    expect(order()).toEqual(['One', 'typing', words, 'Three', 'build-end'])
  }
  dropGenerations(chat.id)

  // Nor does one stand in its place where all rows are new.
  state.chats.other = newChat('Other', { id: 'other', messages: [says('user', 'Hi', { ts: 9e11 })] })
  state.currentChatId = 'other'
  renderMessages()
  expect(order()).toEqual(['Hi', 'typing', 'build-end'])
})

// The set is no part of the record, so comparing messages alone would miss the change. The mark
// has to be asked for again at the next render.
test('a row wears what is true of its message at the moment', () => {
  const chosen = new Set<Message>()
  addMarks({ 'is-chosen': (message) => chosen.has(message) })
  const message = says('user', 'Hi')
  showChat([message, says('assistant', 'Hello')])
  chosen.add(message)
  renderMessages()
  expect(wordsOf(list(), '.is-chosen .text')).toEqual(['Hi'])
})

test('a question with several answers sends those that were picked, in their order', () => {
  const sent: string[] = []
  late.sendText = async (text) => void sent.push(text)
  const options = ['A', 'B', 'C'].map((label) => ({ label, value: `${label}1` }))
  showChat([says('assistant', 'Which?')], {
    r6PendingQuestion20: { question: 'Which?', options, multiple: true, dismissible: true },
  })
  // Nothing is picked yet, so this press sends nothing. Afterwards C is picked before A, yet "A,
  // C" goes out: the order is that of the options, and the labels are sent, not the values.
  press(list(), '[data-answer-done]')
  press(list(), '[data-answer="2"]')
  press(list(), '[data-answer="0"]')
  press(list(), '[data-answer-done]')
  press(list(), '[data-answer-skip]')
  expect(sent).toEqual(['A, C', 'skip'])
})

const contents = (messages: Message[]) => messages.map(({ content }) => content)

/**
 * The row is looked up before each step, since a press may have made it anew. Sending goes through
 * a module loaded on demand, so its effects can be checked only once that has settled.
 */
async function edit(message: Message, text: string) {
  press(rowOf(message), '[data-edit]')
  rowOf(message).querySelector('textarea')!.value = text
  press(rowOf(message), '[data-edit-send]')
  await vi.dynamicImportSettled()
}

// The spaces around the new words are cut off, and the three messages after the first leave the
// chat together with the old version.
test('editing a message runs its turn again, and what followed before comes back with the former version', async () => {
  late.retrySend20 = vi.fn()
  const [first, ...rest] = talk(4) as [Message, ...Message[]]
  const chat = showChat([first, ...rest])
  await edit(first, ' New words ')
  expect(contents(chat.messages)).toEqual(['New words'])
  expect(late.retrySend20).toHaveBeenCalledExactlyOnceWith(first)
  expect(wordsOf(rowOf(first), '.pager')).toEqual(['2 / 2'])

  // This answer belongs to the second version. Going back must put it aside with that version, so
  // that going forward brings it back.
  chat.messages.push(says('assistant', 'New answer'))
  press(rowOf(first), '[data-verprev]')
  expect(contents(chat.messages)).toEqual(['Word **0**', 'Word **1**', 'Word **2**', 'Word **3**'])
  expect(wordsOf(rowOf(first), '.pager')).toEqual(['1 / 2'])
  // At the first version a further step back stays there. If it went round to the second, the next
  // press would not reliably end at "New answer".
  press(rowOf(first), '[data-verprev]')
  press(rowOf(first), '[data-vernext]')
  expect(contents(chat.messages)).toEqual(['New words', 'New answer'])
})

test('in the box of a message Enter sends as below the chat, and Shift with it begins a new line', async () => {
  late.retrySend20 = vi.fn()
  const [message] = talk(1) as [Message]
  showChat([message])
  // Tells whether the box took the key for itself: true means that it sent, false that the browser
  // may insert a new line. The event has to be cancelable, or `defaultPrevented` would stay false.
  const strike = (more: KeyboardEventInit) => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...more })
    rowOf(message).querySelector('textarea')!.dispatchEvent(event)
    return event.defaultPrevented
  }
  press(rowOf(message), '[data-edit]')
  // A phone has no Shift, and its Enter is the only way to a new line.
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  expect(strike({})).toBe(false)
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query === '(hover: hover) and (pointer: fine)' }))
  expect(strike({ shiftKey: true })).toBe(false)
  expect(late.retrySend20).not.toHaveBeenCalled()
  expect(strike({})).toBe(true)
  await vi.dynamicImportSettled()
  expect(late.retrySend20).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
})

// Unlike a message already sent, a queued one has no turn to run again. The new words have to
// reach both the record and its entry in the queue, and "Two" is not cut off.
test('a message that waits for the connection is reworded in its place, and those after it stay', async () => {
  late.retrySend20 = vi.fn()
  const written = ['One', 'Two'].map((text) => says('user', text, { queueId20: queueMessage(text, null)!.id }))
  const chat = showChat(written)
  await edit(written[0]!, 'Once')
  expect(contents(chat.messages)).toEqual(['Once', 'Two'])
  expect(_readQueue().map(({ text }) => text)).toEqual(['Once', 'Two'])
  expect(late.retrySend20).not.toHaveBeenCalled()
})

test('a message that another tab is answering keeps its words, and the new ones stay in the box', async () => {
  const written = says('user', 'One', { queueId20: queueMessage('One', null)!.id })
  showChat([written])
  // Another tab has claimed this turn just now by the fake clock, so the claim is fresh.
  writeDevice(`vexora-turn:${written.id20!}`, { tab: 'other', at: Date.now() })
  await edit(written, 'Once')
  expect([written.content, _readQueue()[0]!.text]).toEqual(['One', 'One'])
  expect(rowOf(written).querySelector('textarea')!.value).toBe('Once')
})

test('what came of a message is taken back when it is written anew, and what was done by hand since then stays', async () => {
  late.retrySend20 = vi.fn()
  const [first, answer] = talk(2) as [Message, Message]
  const { id } = showChat([first, answer])
  Object.assign(first, { ts: Date.now() })
  state.facts = ['Gets up at eight']
  // The fact is tied to this chat and to the present moment. The clock stands still until after
  // the first edit, so question, fact, undo and answer all share one time.
  state.factMeta72 = { 'Gets up at eight': { s: 'user', c: id, t: Date.now() } }
  const goBack = vi.fn()
  offerUndo('Planned', goBack)
  answer.ts = Date.now()
  await edit(first, 'At nine')
  expect(goBack).toHaveBeenCalledOnce()
  expect(state.facts).toEqual([])
  // A second later, the next undo lies after that turn. Both undos share `goBack`, so a count that
  // stays at one proves that the second was left alone.
  vi.advanceTimersByTime(1000)
  offerUndo('Deleted by hand', goBack)
  await edit(first, 'At ten')
  expect(goBack).toHaveBeenCalledOnce()
})

test('an edit that says nothing is not sent, one with files refers to them, and Cancel leaves all as it was', async () => {
  late.retrySend20 = vi.fn()
  const plain = says('user', 'Hi')
  const file = { name: 'a.txt' }
  const withFile = says('user', 'Read this', { files: [file, { name: 'b.txt' }] })
  const chat = showChat([plain, withFile])
  // Blank words don't close the box, which is why Cancel is still there to be pressed.
  await edit(plain, '  ')
  expect(late.retrySend20).not.toHaveBeenCalled()
  press(rowOf(plain), '[data-edit-cancel]')
  expect([rowOf(plain).querySelector('.edit-box'), contents(chat.messages)]).toEqual([null, ['Hi', 'Read this']])

  press(rowOf(withFile), '[data-edit]')
  // The number is the place in `files`, so "b.txt" goes. Because "a.txt" remains, an empty text is
  // allowed here and a standard sentence takes its place.
  press(rowOf(withFile), '[data-edit-drop="1"]')
  rowOf(withFile).querySelector('textarea')!.value = ''
  // A change elsewhere meanwhile takes nothing from who is writing.
  plain.content = 'Hello'
  renderMessages()
  press(rowOf(withFile), '[data-edit-send]')
  await vi.dynamicImportSettled()
  expect(withFile).toMatchObject({ content: 'Refer to the following contents', files: [file] })
})

test('a half-written change of a message is there again after a reload, until it is sent or cancelled', () => {
  const message = says('user', 'Hi', { id20: 'm1' })
  const chat = showChat([message])
  press(rowOf(message), '[data-edit]')
  const field = rowOf(message).querySelector('textarea')!
  field.value = 'Hi, and how are'
  // The draft is kept on input, so setting the value alone would not be enough here.
  field.dispatchEvent(new Event('input', { bubbles: true }))
  // Another page makes its rows and records anew.
  const again = () => {
    // A new object with the same id, in an emptied list: neither the old record nor the old row
    // can hand over the draft, so it must come from what was stored.
    const copy = { ...message }
    chat.messages = [copy]
    document.getElementById('messages')!.replaceChildren()
    renderMessages()
    return rowOf(copy)
  }
  expect(again().querySelector('textarea')?.value).toBe('Hi, and how are')
  // Cancel is pressed after one more such reload, and the check makes another, so the draft has to
  // be gone from storage and not merely from the row.
  press(again(), '[data-edit-cancel]')
  expect(again().querySelector('textarea')).toBeNull()
})

// The stored piece shows only while the question is under way or has failed, each with its own
// note. Without a state it stays hidden, though the record still has it.
test.each<[Message['sendState20'], string[]]>([
  ['sending', ['Why?', 'It is', 'The rest follows when there is a connection again.', 'And how?']],
  ['failed', ['Why?', "Couldn't send. Try again", 'It is', 'The answer broke off here.', 'And how?']],
  [undefined, ['Why?', 'And how?']],
])('what was read of an answer stands below its question while that is "%s"', (sendState20, lines) => {
  const question = says('user', 'Why?', { readSoFar: 'It is', sendState20 })
  const chat = showChat([question, says('user', 'And how?')])
  const shown = () => wordsOf(list(), '.text, .send-status, .card-note')
  expect(shown()).toEqual(lines)
  // As soon as as much has come again, the new answer is shown instead.
  const generation = genStart(chat.id)
  // "It is the air" is longer than the stored "It is", so the stored piece and its note give way.
  Object.assign(generation, { messageId20: question.id20, partial: 'It is the air' })
  paintNow()
  expect(shown()).toEqual(['Why?', 'And how?'])
  dropGenerations(chat.id)
})

test('a message that was looked for is in view at once, however often its chat was opened', () => {
  const messages = talk(45)
  const chat = showChat(messages)
  const other = newChat('Other', { messages: talk(3) })
  state.chats[other.id] = other
  // Places 12 and 14 of 45 lie far above the end, where rows are normally filled in later. No
  // timer runs between opening and checking, so the markup must be there at once. The second round
  // repeats this for a chat opened before, and only the new target may be marked.
  for (const place of [12, 14]) {
    vi.runAllTimers()
    openMessageById103(other.id, '')
    vi.runAllTimers()
    openMessageById103(chat.id, messageKey(messages[place]!))
    expect(wordsOf(list(), '.found .text strong')).toEqual([`${place}`])
  }
})

test('a new question stands below the bar of a task that is at work', async () => {
  const chat = showChat(talk(3))
  // Gives the space kept above the question, in whole units. Only the difference between two calls
  // is compared, so the usual space may change without breaking the test.
  const gap = async (taskAtWork: typeof late.taskAtWork) => {
    Object.assign(late, { taskAtWork })
    showQuestion(chat.messages.at(-1)!)
    await vi.runAllTimersAsync()
    return Number.parseInt(list().querySelector<HTMLElement>('.asked')!.style.getPropertyValue('--above'), 10)
  }
  const usual = await gap(() => null)
  expect((await gap(() => says('assistant', 'At work'))) - usual).toBeGreaterThan(56)
})

// The earlier messages are dated ten minutes ahead, so by time the question would be the oldest.
// It must count as new because it was added at the end.
test('a new question is gone to, also after messages from a device whose clock is ahead', () => {
  const chat = showChat(talk(4).map((message) => Object.assign(message, { ts: Date.now() + 600_000 })))
  const question = says('user', 'And now?', { id20: 'now', ts: Date.now() })
  chat.messages.push(question)
  renderMessages()
  expect(rowOf(question).classList.contains('asked')).toBe(true)
})
