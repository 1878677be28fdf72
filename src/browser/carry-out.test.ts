/*
 * Drives lvBranch2 with intents, some written by hand and some made from a user's words by
 * lvTurnResolve2, and checks what the chat is told, whether a task starts and which page stays in
 * front. The relay is mocked, so pages exist as the answers that a test gives lvPost5. Tasks are
 * started through the shared late object, where a spy can stand in for lvStartTask5. Chats, late
 * and lv102 are shared by the tests, so the hooks set up a state and end session s1, and a test
 * that opens s3 ends it itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lvBranch2 } from '#browser/carry-out'
import { lv102 } from '#browser/live/record'
import { endSession, putOnScreen } from '#browser/live/session'
import { lvEndTask13 } from '#browser/run/end-task'
import { enterLatest } from '#browser/task/latest'
import { lvTurnResolve2 } from '#browser/what-is-wanted'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

// Vitest hoists this above the imports, so carry-out and what it imports get the mock as well.
// Until a test gives lvPost5 an answer, it returns undefined.
vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(), lvStreamFetch76: vi.fn(async () => ({ ok: false })) }))

const url = 'https://shop.example/'
/**
 * Taken while the file loads, before a test puts its spy into late, so that afterEach can write
 * the same value back.
 */
const { lvStartTask5 } = late

beforeEach(() => {
  freshState()
  openPage()
})
afterEach(() => {
  Object.assign(late, { lvStartTask5 })
  endSession('s1')
})

test.each([
  ['search', false],
  ['checkbox', true],
])('a search in a page with a field for "%s" becomes a task: %s', async (type, isTask) => {
  // Both rows use the same text and place, so the type alone decides whether isOneStep takes the
  // search for a single step.
  const field = { i: 0, tag: 'input', type, text: 'E-mail', x: 1, y: 1, w: 9, h: 9, interactable: true }
  const snapshot = { url, title: 'Shop', text: 'Shop', headings: [], walls: {}, elements: [field] }
  vi.mocked(lvPost5).mockResolvedValue({ ok: true, state: { url, title: 'Shop' }, snapshot } as never)
  const start = vi.fn(async () => undefined)
  Object.assign(late, { lvStartTask5: start })
  const chat = state.chats[createChat()]!
  appendChatMessage20(chat, { role: 'user', content: 'look for the opening hours there', ts: 1 }, 'typed')
  const session = { url, title: 'Shop', targetId: null, engine: 'x', viewUrl: '', mintedAt: Date.now(), profile: '' }
  // With this session on screen, pageOf finds a page for the chat, and carryOut goes on to ask
  // isOneStep. A search field lets usePage do the work at once; a checkbox gives an errand, which
  // reaches lvStartTask5.
  putOnScreen({ sessionId: 's1', ...session }, { chatId: chat.id })
  const order = { does: 'search', words: 'the opening hours' } as const
  await lvBranch2({ action: 'use', url: '', question: '', order }, chat)
  expect(start.mock.calls.length > 0).toBe(isTask)
})

test('what is wanted behind the name of a link is done as well, also where the page has only just opened', async () => {
  const link = { i: 0, tag: 'a', text: 'Delivery History', x: 1, y: 1, w: 9, h: 9, interactable: true }
  const snapshot = { url, title: 'Gas', text: 'Gas', headings: [], walls: {}, elements: [link] }
  const page = { ok: true, sessionId: 's1', targetId: 't', engine: 'own', url, liveViewUrl: '/view' }
  vi.mocked(lvPost5).mockResolvedValue({ ...page, state: { url, title: 'Gas' }, snapshot } as never)
  const start = vi.fn(async () => undefined)
  Object.assign(late, { lvStartTask5: start })
  const chat = state.chats[createChat()]!
  const text = `Open ${url}, click Delivery History and tell me when the last cylinder came and what I paid`
  appendChatMessage20(chat, { role: 'user', content: text, ts: 1 }, 'typed')
  await lvBranch2(lvTurnResolve2(text, chat)!, chat)
  // The third argument is the user's whole message, not just the click, so the task also knows
  // about the cylinder and the price. The address is the one that was named, with the protocol of
  // the page that opened.
  expect(start).toHaveBeenCalledWith([url], expect.anything(), text, expect.anything())
})

test('a link that stands in a letter is left to its task, which first reads there what opening it does', async () => {
  // Drops the calls counted in earlier tests, which would fail the last expectation here. An
  // answer set before stays in place.
  vi.mocked(lvPost5).mockClear()
  const start = vi.fn(async () => undefined)
  Object.assign(late, { lvStartTask5: start })
  const chat = state.chats[createChat()]!
  const link = 'https://weir.example/t/K7QX2M'
  const text = 'Open the link in it and tell me the hour'
  // The address stands only in the pasted part and not in the typed words. That makes open() hand
  // over an errand before it gets to lvOpen102, so nothing is posted to the relay.
  appendChatMessage20(chat, { role: 'user', content: text, ts: 1 }, 'typed').pasted = [`Your visit: ${link}`]
  await lvBranch2({ action: 'open', url: link, question: '', rest: text }, chat)
  expect(start).toHaveBeenCalledWith([link], expect.anything(), text, expect.anything())
  expect(lvPost5).not.toHaveBeenCalled()
})

test('where no page is open, an order for one says so, and what brings one', async () => {
  const chat = state.chats[createChat()]!
  const switchTab = async () => {
    // An order other than "show" goes to usePage even where no page is open, and the answer
    // checked here comes from there.
    await lvBranch2({ action: 'use', url: '', question: '', order: { does: 'switch' } }, chat)
    return chat.messages.at(-1)!.content
  }
  const none = 'There is no browser open in this chat right now. Say'
  expect(await switchTab()).toBe(`${none} which site to open.`)
  // The chat now has a card of a page that has ended, so the same order is answered with a way to
  // bring that page back instead of the question which site to open.
  chat.messages[0]!.lvCard2 = { url, host: 'shop.example', state: 'ended' }
  expect(await switchTab()).toBe(`${none} “open it again” and its last page comes back.`)
})

test.each([
  ['Öffne bitte shop.example für mich', 'Die Seite hat sich nicht geöffnet.', 'shop.example ist im Browser geöffnet.'],
  ['Abre shop.example para mi', 'La página no se ha abierto.', 'shop.example está abierto en el navegador.'],
  ['Ouvre shop.example pour moi', "La page ne s'est pas ouverte.", 'shop.example est ouvert dans le navigateur.'],
  ['Apri shop.example per me', 'La pagina non si è aperta.', 'shop.example è aperto nel browser.'],
  ['Abra shop.example para minha mãe', 'A página não abriu.', 'shop.example está aberto no navegador.'],
  ['请打开 shop.example', '网页没有打开。', '已在浏览器中打开 shop.example。'],
])('“%s” is answered in its language, and so is its card', async (said, failed, opened) => {
  const chat = state.chats[createChat()]!
  // No language is passed along: the words are picked from the messages of the chat, so this one
  // has to be there before lvBranch2 runs.
  appendChatMessage20(chat, { role: 'user', content: said, ts: 1 }, 'typed')
  const open = async () => {
    await lvBranch2({ action: 'open', url, question: '' }, chat)
    return chat.messages.at(-1)!
  }
  // The first attempt fails and the second opens, in the same chat. Only the beginning of the
  // failure is compared, as the sentence may go on with the reason.
  vi.mocked(lvPost5).mockRejectedValue(Object.assign(new Error("shop.example doesn't answer."), { code: 'PAGE' }))
  expect((await open()).content.startsWith(failed)).toBe(true)
  const page = { ok: true, sessionId: 's1', targetId: 't', engine: 'own', url, liveViewUrl: '/view' }
  vi.mocked(lvPost5).mockResolvedValue({ ...page, state: { url, title: '' } } as never)
  const { content, lvCard2 } = await open()
  expect(content).toBe(opened)
  // The card carries its own words, filled in when the page opens. A label that differs from the
  // English one shows that they follow the chat's language too.
  expect(lvCard2!.words!.open).not.toBe('Open browser')
})

test('where no more pages can be opened, the tasks that wait for the user are named, with their chats', async () => {
  const other = state.chats[createChat()]!
  other.title = 'Reise'
  const lvTask = { jobId107: 'j', status: 'needs-you', displayTitle107: 'Punkte ansehen' } as const
  // Enters the message as the latest of its task, so that a task waiting in another chat can be
  // found from this one.
  enterLatest(appendChatMessage20(other, { role: 'assistant', content: '', ts: 1, lvTask }), other.id)
  // Made after the other chat, as it must be the current one: for a chat that isn't, carryOut
  // would begin a task with the address instead of opening the page.
  const chat = state.chats[createChat()]!
  appendChatMessage20(chat, { role: 'user', content: 'Öffne bitte shop.example für mich', ts: 1 }, 'typed')
  const full = 'The browser has as many pages open as this computer bears. Close one, or try again in a minute.'
  vi.mocked(lvPost5).mockRejectedValue(Object.assign(new Error(full), { code: 'TOO_MANY' }))
  await lvBranch2({ action: 'open', url, question: '' }, chat)
  // The dot matches no line break, so after the reason there must be one line of introduction and
  // exactly one task, with nothing behind it.
  expect(chat.messages.at(-1)!.content).toMatch(
    /\n\nDiese Aufgaben warten auf dich.+\n- Punkte ansehen: \*\*Wartet auf dich\*\*, im Chat „Reise“$/,
  )
})

/** Two tasks are at work, and a page that the user has opened stands in front. */
function atWork() {
  // Three sessions are in play: s2 for the task on shop.example, which is never put on screen, s1
  // for the one on lamps.example, and s3 for the user's own page. The order of the two putOnScreen
  // calls matters, since the later one is in front.
  const chat = state.chats[createChat()]!
  const begin = (host: string, sessionId: string) => {
    const lvTask = { jobId107: host, status: 'working', host, url: `https://${host}/`, sessionId } as const
    const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask })
    enterLatest(message, chat.id)
    return message
  }
  const tasks = [begin('shop.example', 's2'), begin('lamps.example', 's1')]
  const page = { title: '', targetId: null, engine: 'x', viewUrl: '', mintedAt: Date.now(), profile: '' }
  putOnScreen({ ...page, sessionId: 's1', url: 'https://lamps.example/red' }, { chatId: chat.id, taskMsg: tasks[1]! })
  putOnScreen({ ...page, sessionId: 's3', url: 'https://news.example/' }, { chatId: chat.id })
  vi.mocked(lvPost5).mockResolvedValue({ ok: true, state: { url, title: '' } } as never)
  return { chat, tasks }
}

const use = async (text: string, chat: Chat) => {
  // The message comes first because lvBranch2 takes what was asked from the last user message, and
  // not from the intent.
  appendChatMessage20(chat, { role: 'user', content: text, ts: 1 }, 'typed')
  await lvBranch2(lvTurnResolve2(text, chat)!, chat)
  return chat.messages.at(-1)!.content
}

test('“stop” ends the task, and not the page in front', async () => {
  const { chat, tasks } = atWork()
  expect(await use('Stop the browser task', chat)).toBe(
    'Stopped the task in the browser on lamps.example. The one on shop.example goes on.',
  )
  // The statuses stand in the order in which atWork began the tasks: shop.example goes on,
  // lamps.example is cancelled, and the page in front is still the user's.
  expect([tasks.map(({ lvTask }) => lvTask!.status), lv102.url]).toEqual([
    ['working', 'cancelled'],
    'https://news.example/',
  ])
  expect(await use('Stop', chat)).toBe('Stopped the task in the browser on shop.example.')
  // The shared afterEach ends s1 alone, so the user's page has to be ended here.
  endSession('s3')
})

test('whoever opens the site of a task once more hears that it is at work there, and whoever closes that page ends it', async () => {
  const { chat, tasks } = atWork()
  // The page of that task has moved on to /red, but an address without a path means the site as a
  // whole, so taskOpenAt still finds the task and no second page is opened.
  expect(await use('Open lamps.example again', chat)).toMatch(
    /^The browser is still working on your last instruction on l/,
  )
  // Session s3 was in front before, so this shows that the task's own page was brought forward.
  expect(lv102.sessionId).toBe('s1')
  // Whatever else is said to be there.
  Object.assign(late, { lvEndTask13 })
  // With this emptied, the task is still tied to the page by its sessionId, s1.
  lv102.taskMsg = null
  expect(await use('Close the page', chat)).toMatch(/^Closed /)
  // Polled, since the task may be ended only after the answer stands in the chat.
  await vi.waitFor(() => expect(tasks.map(({ lvTask }) => lvTask!.status)).toEqual(['working', 'cancelled']))
  await use('Stop', chat)
  endSession('s3')
})
