/*
 * Checks which messages count as the answer to a browser task that waits for the user, and which
 * are left to a model. Before each test a fresh chat gets a task with an open question; `waitsFor`
 * swaps that for another state, and `says` adds the user's message and builds the argument for the
 * functions under test. They find the task through the chat's id, so both sides use “a”.
 */
import { beforeEach, expect, test } from 'vitest'
import { lvActive32 } from '#browser/task/latest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { answerToTask, likelyAnswer } from '#understand/task-answer'

let chat: Chat
let choices: { id: string; label: string }[]

beforeEach(() => {
  // The question holds this very array, so a test can add choices after the setup.
  choices = []
  chat = newChat('Chat', { id: 'a' })
  waitsFor({ ask76: { id: 'q', question: 'Which one?', choices, at: 1, done: false } })
})

/** The task of the chat waits for this. */
function waitsFor(what: Partial<Message>): void {
  // Replaces the whole message: a second call drops the question from the setup, and a `lvTask`
  // passed in has to repeat its `jobId107`.
  lvActive32.set('a', {
    role: 'assistant',
    content: '',
    ts: 1,
    lvTask: { jobId107: 'j', status: 'needs-you' },
    ...what,
  })
}

function says(text: string) {
  // Each call lengthens the chat, and earlier messages can change the verdict.
  chat.messages.push({ role: 'user', content: text, ts: 2 })
  return { text, chat, files: [], messageId: 'm' }
}

test.each([
  'Ann Lee',
  'ann@lee.example',
  'for three people, please',
  'the blue one',
  'No',
  'Für drei Personen',
  'am Fenster bitte',
  'Mañana a las ocho',
  '三个人',
  '明天晚上七点',
])('“%s” is an answer that needs no model', (text) => {
  expect(answerToTask(says(text))).toEqual({ askAnswer: text, askChoice: null })
})

test.each([
  'Which ones are there?',
  'what did you type so far',
  'stop',
  'Open youtube.com',
  'never mind',
  'Welche gibt es denn',
  'Brich das ab',
  '¿Cuáles hay?',
  '有什么？',
  '取消',
])('“%s” is none', (text) => {
  // Said once and given to both functions, so that the second doesn't see a longer chat.
  const now = says(text)
  expect([answerToTask(now), likelyAnswer(now)]).toEqual([null, null])
})

test.each(['Thanks!', 'Danke dir', 'ok', '谢谢'])('“%s” needs a model to tell what it is for', (text) => {
  expect(answerToTask(says(text))).toBeNull()
})

test('a choice is picked by its name, and other words need a model, or none being there, the task itself', () => {
  choices.push({ id: 'w', label: 'Window seat' })
  // Case and the closing mark don't matter. A picked choice comes back by its id, with the answer
  // text left empty.
  expect(answerToTask(says('window seat!'))).toEqual({ askAnswer: '', askChoice: 'w' })
  const now = says('somewhere with a view')
  expect(answerToTask(now)).toBeNull()
  expect(likelyAnswer(now)).toEqual({ askAnswer: 'somewhere with a view', askChoice: null })
})

test('what comes after other messages may belong to the talk', () => {
  says('What is a brioche?')
  // Without the brioche question before it, this would directly follow what the task asked.
  expect(answerToTask(says('sounds good'))).toBeNull()
})

test.each<[string, boolean, ReturnType<typeof answerToTask>]>([
  ['482913', true, { code: '482913' }],
  ['482913', false, { code: '482913' }],
  ['it says 482 913', true, { code: '482913' }],
  ['Der Code ist 4829', true, { code: '4829' }],
  ['AB3X9K', true, { code: 'AB3X9K' }],
  ["It didn't come, send it again", true, { askAnswer: "It didn't come, send it again" }],
  ['Es kommt kein Code', true, { askAnswer: 'Es kommt kein Code' }],
  ['What is 4829 times 2?', true, null],
  ['I paid 4829 for it', false, null],
  ['Thanks', true, null],
])('while a code is awaited, “%s” (in its chat: %s)', (text, isHere, answer) => {
  // With `isHere` false the task waits without a code or a question, yet bare digits still count
  // as a code, while a sentence that merely contains a number doesn't.
  waitsFor(isHere ? { codeWait74: { done: false } as Message['codeWait74'] } : {})
  late.lvCodeWaitMarker107 = () => '[CODE WAIT]'
  expect(answerToTask(says(text))).toEqual(answer)
})

test.each([
  ['552931', { code: '552931' }],
  ['482 913', { code: '482913' }],
  ['ann / ••••••', { askAnswer: 'ann / ••••••' }],
  ['My locker code is ••••••', null],
  ['How long does it take?', null],
  ['My phone was in the other room', null],
])('where somebody signs in by hand, “%s” is for the page if it can be', (text, answer) => {
  // Digits are joined, so “482 913” becomes “482913”. Masked text counts beside a user name, but
  // not in a remark about a locker.
  waitsFor({ lvTask: { jobId107: 'j', status: 'needs-you', wallKind77: 'sign-in' } })
  expect(answerToTask(says(text))).toEqual(answer)
})

test.each([
  ...['ok done, your turn', "I'm signed in now", 'continue', 'fertig, mach weiter', 'listo, ya entré', '好了，继续'],
])('whoever had something to do in the page gives it back by “%s”', (text) => {
  waitsFor({ lvTask: { jobId107: 'j', status: 'needs-you', wallKind77: 'sign-in' } })
  expect(answerToTask(says(text))).toEqual({ askAnswer: text })
})

// Near misses: a negation, something else that is done, a question, and bare thanks or “ok”.
// Taking one for a handover would send the task on too early.
test.each(['not done yet', 'The laundry is done', "I'm done for today", 'ok', 'thanks', 'Am I signed in?', 'stop'])(
  '“%s” gives nothing back',
  (text) => {
    waitsFor({ lvTask: { jobId107: 'j', status: 'needs-you', wallKind77: 'sign-in' } })
    expect(answerToTask(says(text))).toBeNull()
  },
)

test('where no page is the user’s, “done” is for a model', () => {
  waitsFor({ lvTask: { jobId107: 'j', status: 'working' } })
  expect(answerToTask(says('done'))).toBeNull()
})
