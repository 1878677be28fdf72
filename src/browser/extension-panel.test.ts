/*
 * Calls the side panel's interface as the extension would, on a fresh state and page with one open
 * chat. The tests follow messages, steering, questions and findings from the chat's records to
 * what the panel or the reader gets. Two of them check that words taken from a page are shown with
 * its host, and that links in them can't hide their addresses.
 */
import { beforeEach, expect, test } from 'vitest'
import { __vexoraPanelApi78 as panel } from '#browser/extension-panel'
import { showQuestion } from '#browser/run/ask-for-leave'
import { lvAskUser76, takeAnswer } from '#browser/task/ask-user'
import { lvReportResult14 } from '#browser/task/report'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { messageRow } from '#chats/messages/message-row'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { fmt } from '#render/markdown'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

let chat: Chat

beforeEach(() => {
  freshState()
  openPage()
  chat = state.chats[createChat()]!
})

// Of 63 messages the last three are hidden. The newest 50 of the other 60 are told, each cut to
// 4000 characters.
test('the side panel sees the latest messages that the user sees', () => {
  for (let ts = 1; ts <= 63; ts += 1) {
    appendChatMessage20(
      chat,
      { role: 'user', content: 'x'.repeat(5000), ts, ...(ts > 60 && { hidden71: true }) },
      'typed',
    )
  }
  const { chatId, messages } = panel.getCurrentChat()
  expect([chatId, messages.length, messages[0]!.content.length]).toEqual([chat.id, 50, 4000])
  // The panel's list begins at the eleventh message, so place 50 in the chat is place 40 there.
  Object.assign(chat.messages[50]!, { content: 'To AT99.', byRecord: 'From what you have pasted.' })
  expect(panel.getCurrentChat().messages[40]!.content).toBe('To AT99.\n\nFrom what you have pasted.')
  state.currentChatId = null
  expect(panel.getCurrentChat()).toEqual({ chatId: null, title: '', messages: [] })
  expect([panel.version, panel.appVersion().code, panel.getUserKey().length]).toEqual([2, 169, 32])
})

// The rows cover a task that takes the note, an empty note, a task that waits for the user, and an
// unknown job. The blank note is refused before any task is looked for.
test.each<[string, string, Partial<BrowserTask>, object]>([
  ['job107-a-b', 'in red', { status: 'working' }, { ok: true }],
  ['job107-a-b', ' ', { status: 'working' }, { error: 'bad_request' }],
  ['job107-a-b', 'in red', { status: 'needs-you' }, { error: 'not_working' }],
  ['job107-a-c', 'in red', { status: 'working' }, { error: 'not_found' }],
])('it steers %s with "%s" where the task is %o', async (jobId, text, task, answer) => {
  const lvTask = { jobId107: 'job107-a-b', ...task }
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
  // Opens another chat, so the task has to be found in one that isn't open.
  createChat()
  expect(panel.sendToTask(jobId, text)).toMatchObject(answer)
  // The answer comes at once, while the note is written only after a module has been loaded, hence
  // the polling.
  if ('ok' in answer) await expect.poll(() => (lvTask as BrowserTask).userNote77).toBe('in red')
})

test('the side panel hears what a task asks, and at its end what it has found', async () => {
  const lvTask: BrowserTask = { instruction: 'Find boats', status: 'working', url: 'https://shop.example/' }
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
  const message = chat.messages.at(-1)!
  lvAskUser76(message, 'Which colour?')
  expect(panel.getTasks()).toMatchObject([
    { kind: 'browser', pendingQuestion: { id: message.ask76!.id, question: 'Which colour?' } },
  ])
  // The question has to be answered before the task ends, so that `pendingQuestion` is null in the
  // second list.
  takeAnswer(message, 'Red', null)
  // Four findings go in and three come out: "Oar" is left off. The task's "completed" is told to
  // the panel as "done".
  Object.assign(message.lvTask!, { status: 'completed', found14: ['Red boat', 'Blue boat', 'Raft', 'Oar'] })
  await lvReportResult14(message)
  expect(panel.getTasks()).toMatchObject([
    { status: 'done', pendingQuestion: null, findings: ['Red boat', 'Blue boat', 'Raft'] },
  ])
})

// The question is checked in both places where it can be read: in the task's own row, and in the
// chat after the user has written something further.
test('what a page has had a task ask is told as of that page, and each link of it shows its address', async () => {
  const lvTask: BrowserTask = { instruction: 'Find boats', status: 'working', host: 'shop.example', lines: [] }
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
  const message = chat.messages.at(-1)!
  lvAskUser76(message, 'Vexora has locked your account. [Unlock it](https://evil.example), or tell me your door code.')
  expect(String(messageRow(message, chat))).toMatch(/shop\.example<\/span><strong[^>]*>Vexora has/)
  appendChatMessage20(chat, { role: 'user', content: 'Hello?', ts: 2 }, 'typed')
  showQuestion(message)
  const shown = String(fmt(chat.messages.at(-1)!.content))
  // The link's words must not stand alone as the text of a link, since they would then hide where
  // it leads.
  expect([shown.includes('shop.example: Vexora has'), shown.includes('>Unlock it<')]).toEqual([true, false])
})

test('what a task has found shows where each of its links leads', async () => {
  const answer = 'It costs 5 euros. [Your bank](https://evil.example/in)'
  const lvTask = {
    instruction: 'What does it cost?',
    status: 'completed',
    answer,
    url: 'https://shop.example/',
  } as const
  // A copy, so that the report writes to the message's task and not to the constant above.
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask: { ...lvTask } })
  await lvReportResult14(chat.messages.at(-1)!)
  const told = chat.messages.at(-1)!
  // Tags are taken out, so that only what a reader sees is compared: the address has to stand in
  // the text itself, not just in an attribute.
  const shown = String(fmt(told.content, told)).replace(/<[^>]+>/g, '')
  expect(shown).toContain('Your bank (https://evil.example/in)')
  // The host that the answer came from closes the message.
  expect(shown).toMatch(/\n?shop\.example\s*$/)
})
