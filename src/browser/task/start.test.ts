/*
 * Starts tasks with lvStartTask5 while the relay is mocked, and checks what ends up on the
 * message, in the task list, on the device and in the request for a session. Each post to the
 * relay is rejected, so no browser is ever opened. Part of the work goes on after the start has
 * resolved, which is why several tests wait for a call or a status before they check it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lvEndTask13 } from '#browser/run/end-task'
import { goOnAfterReload } from '#browser/run/tasks-after-reload'
import { lvStartTask5 } from '#browser/task/start'
import { lvTasksLoad78 } from '#browser/task-history'
import { isAsking } from '#chats/ask-once'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { tongueFor } from '#core/says'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { setBrowserPerm107 } from '#rules/pages/browser-permissions'
import { asNobody } from '#rules/pages/browser-profiles'
import { changePermissions } from '#tools/permission-store'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// Vitest lifts this above the imports, so the modules that start a task already get the mocked
// functions.
vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(), lvStreamFetch76: vi.fn() }))

let chat: Chat
let message: Message

beforeEach(() => {
  freshState()
  openPage()
  // The reset also clears the recorded calls, which opened searches; a call left from an earlier
  // test would otherwise be taken for one of this test.
  vi.mocked(lvPost5).mockReset().mockRejectedValue(new Error('No browser.'))
  chat = state.chats[createChat()]!
  message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
})

/**
 * Gives the whole argument list of the first request for a session, so [1] is its body, or
 * undefined where none was made.
 */
const opened = () => vi.mocked(lvPost5).mock.calls.find(([path]) => path === '/session')
const start = () => lvStartTask5('https://shop.example/', message, 'Find a present for Ann', { chat })

test('a task of a temporary chat leaves nothing on the device', async () => {
  chat.ephemeral = true
  await start()
  expect(lvTasksLoad78()).toMatchObject([{ title: 'Find a present for Ann' }])
  // The spread copies every stored entry, so the search covers all keys and values and not just
  // those of the task list.
  expect(JSON.stringify({ ...localStorage })).not.toContain('present')
})

test('a password that stands among the user’s words is not handed on to the task', async () => {
  await lvStartTask5('https://shop.example/', message, 'Sign in with password Lark-7-ferries', { chat })
  expect(message.lvTask!.instruction).toBe('Sign in with password ••••••')
  // Searches the whole message and the list as text, so a remnant would be noticed in any field,
  // not only in the instruction.
  expect(JSON.stringify([message, lvTasksLoad78()])).not.toContain('ferries')
})

test('a task speaks the language of its chat, where the few words of its order tell none', async () => {
  const ts = 1
  // Put ahead of the order, as an earlier message of the user. The order "Billets" alone is taken
  // for English, so 'fr' has to come from this sentence.
  chat.messages.unshift({ role: 'user', content: 'Quels films passent ce soir au cinéma ?', ts })
  const order = 'Billets'
  chat.messages.push({ role: 'user', content: order, ts })
  await lvStartTask5('https://kino.example/', message, order, { chat })
  expect([tongueFor(order), tongueFor(message.lvTask)]).toEqual(['en', 'fr'])
})

test('a task has the sign-ins of the profile that was named, or says that there is none', async () => {
  state.browserProfiles107 = ['shared', 'work']
  // The words that name the profile belong to the request, not to the errand, and are expected to
  // be gone from the instruction. The option says 'Work' where the saved name is 'work', so case
  // must not matter.
  const asked = 'Find a present for Ann with my work profile'
  await lvStartTask5('https://shop.example/', message, asked, { chat, profile: 'Work' })
  expect(message.lvTask).toMatchObject({ profile107: 'work', instruction: 'Find a present for Ann' })
  await vi.waitUntil(opened)
  expect(opened()![1]).toMatchObject({ profile: asNobody('work') })
  // Lets the first task come to its end before another one is started in the same chat.
  await vi.waitUntil(() => message.lvTask?.status !== 'working')
  const other = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2 })
  // An unknown profile doesn't stop the task: no profile is set on it, and its first line says
  // which one is used instead.
  await lvStartTask5('https://shop.example/', other, 'Find a present', { chat, profile: 'private' })
  expect(other.lvTask!.profile107).toBeUndefined()
  expect(other.lvTask!.lines![0]).toContain('called "private" saved — using "shared" instead')
})

test('what was ordered by a task that has failed is known to the one that tries again', async () => {
  const taken = ['“Order” sends this to shop.example. Shall I let it go out?']
  const sent = [
    {
      ...{ id: 1, label: 'Order', to: 'shop.example', question: taken[0]!, says: '' },
      weight: 'deed' as const,
      status: 200,
      isTaken: true,
    },
  ]
  message.lvTask = { jobId107: 'job107-a-b', status: 'partly', instruction: 'Find a present for Ann', sent }
  // Both rounds give the same order in the same chat, and only isAgain differs. Without it, the
  // new task must not be told of the earlier order.
  for (const isAgain of [true, false]) {
    const other = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2 })
    await lvStartTask5('https://shop.example/', other, 'Find a present for Ann', { chat, isAgain })
    expect(other.lvTask!.takenBefore).toEqual(isAgain ? taken : undefined)
    // Ends the task of this round, so that it isn't still under way when the next one starts.
    lvEndTask13(other, 'stop')
  }
})

// Each row gives a way to end the task and what it leaves behind. The ends are functions because
// the message is made anew before each test and doesn't exist yet when the table is built.
test.each([
  ['stopped', () => lvEndTask13(message, 'stop'), { status: 'cancelled', lines: ['Opening the browser…', 'Stopped.'] }],
  ['left by a reload', goOnAfterReload, { status: 'failed', failReason: 'no session' }],
])('while the user is asked whether the site may be opened, a task that is %s opens nothing', async (_, end, news) => {
  changePermissions((store) => void setBrowserPerm107(store, 'visit', 'ask'))
  // Not awaited, as the test has to act while the question is still open.
  void start()
  await vi.waitUntil(() => isAsking(chat.id))
  end()
  // Leaves real time for a late opening to show itself; without the pause the check for no session
  // could pass too early.
  await new Promise((goOn) => setTimeout(goOn, 50))
  expect(message.lvTask).toMatchObject(news)
  // An empty resolved marks a question still open, and none may stay behind once its task has
  // ended.
  expect(chat.messages.some(({ confirm74 }) => confirm74?.resolved === '')).toBe(false)
  expect(opened()).toBeUndefined()
})

test('where routines may not use the browser, theirs ends before a page opens', async () => {
  changePermissions((store) => {
    setBrowserPerm107(store, 'sync', 'deny')
    // With 'ask' here, a visit would normally put a question to the user. That none is open at the
    // end shows that the refusal for routines came first.
    setBrowserPerm107(store, 'visit', 'ask')
  })
  await lvStartTask5('https://shop.example/', message, 'Find the price', { chat, origin: 'scheduled' })
  await vi.waitUntil(() => message.lvTask!.endedAt14)
  expect(message.lvTask).toMatchObject({ status: 'failed', failReason: 'background-sync-off' })
  expect(message.lvTask!.lines!.at(-1)).toMatch(/^Background sync is off for the browser/)
  expect([isAsking(chat.id), opened()]).toEqual([false, undefined])
})
