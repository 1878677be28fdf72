/*
 * Takes a task through a sign-in with a saved login on three made-up sites: one lets it in, one
 * refuses the password, and one asks for a code. `begin` saves the login, scripts the model and
 * starts the task, and returns once it waits at the sign-in form with the login on offer. The
 * tests then press the task's buttons and answer the permission question. What the server answered
 * and what the model was given gathers in `told`, and `everything` searches that along with state,
 * storage and page for the password.
 */
import { afterAll, beforeAll, beforeEach, expect, inject, test, vi } from 'vitest'
import { askVault } from '#browser/logins/identity'
import { lvFeedCode74 } from '#browser/run/answers'
import { lvStartTask5 } from '#browser/task/start'
import type { PlannedStep } from '#browser/task/task-record'
import { pressOnTask } from '#browser/task-presses'
import { resolveAsk74 } from '#chats/ask-once'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { vaultAuditList57 } from '#tools/login-rules'
import { type BrowserApp, startBrowserApp } from '../../../tests/support/browser-app'
import { oneProcess } from '../../../tests/support/fewer-processes'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// A task signs in with a saved login, in a real browser. Only the model is played.

const password = 'Lark & 7 "ferries"'
/** Everything that the server has told the page, and the page a model. */
const told = vi.hoisted(() => ({ words: [] as string[], ask: null as unknown as BrowserApp['ask'] }))

// Vitest lifts this call above the imports, so `told` is made with `vi.hoisted` to exist by then.
// Its `ask` is filled in later, in `beforeAll`.
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(told))

let app: BrowserApp
let chat: Chat
let message: Message

const balance = '<title>Club</title><h1>Your account</h1><p>Balance: 41.50 euros</p>'
const form = `<title>Sign in</title><h1>Sign in</h1><form method="post" action="/in"><label>Name <input name="user"></label>
  <label>Password <input name="word" type="password"></label><button>Log in</button></form>`

beforeAll(async () => {
  app = await startBrowserApp(inject('shell'), oneProcess)
  told.ask = async (...asked) => {
    const answer = await app.ask(...asked)
    // A body can be read only once, so the copy is read here and the page gets the untouched
    // answer.
    told.words.push(await answer.clone().text())
    return answer
  }
  // The three sites begin with the same form and differ only in what "/in" answers.
  for (const site of ['club', 'post', 'gate']) app.world.page(`http://${site}.example/`, form)
  app.world.page('http://club.example/in', balance)
  // The refusal quotes the password in the page itself, the hardest case for keeping it from the
  // model.
  app.world.page('http://gate.example/in', `${form}<p>Wrong password: ${password}</p>`)
  app.world.page(
    'http://post.example/in',
    `<title>Code</title><h1>One more step</h1><p>We have sent a code to your phone.</p><label>Code <input id="code" autocomplete="one-time-code"></label>
     <button onclick="if (code.value === '481516') document.body.innerHTML = '<h1>Your account</h1><p>Balance: 41.50 euros</p>'">Continue</button>`,
  )
})
afterAll(() => app.end())

// State, page and noted words start anew for each test, while the server and its sites are shared
// by all of them.
beforeEach(() => {
  freshState()
  openPage()
  vi.stubGlobal('CSS', { escape: (text: string) => text })
  told.words.length = 0
  chat = state.chats[createChat()]!
})

async function begin(site: string): Promise<BrowserTask> {
  // Only answers of the server are noted, so sending the password here doesn't put it into `told`.
  await askVault('/vault/add', { host: `${site}.example`, username: 'ann', password })
  late.auxCall79 = async (prompt, system) => {
    told.words.push(prompt, system)
    if (system.startsWith('You plan browser tasks'))
      return JSON.stringify({ goals: [{ desc: 'See the balance', check: { type: 'text', pattern: 'Balance' } }] })
    // The played model goes by the prompt alone. Once the balance is in it, the task is done, with
    // a quote as proof of goal 1. Until then it fills in a code, which it names by a placeholder
    // and not by its digits.
    const steps: PlannedStep[] = prompt.includes('Balance: 41.50')
      ? [{ action: 'done', answer: 'It is 41.50 euros.', proofs: [{ goal: 1, quote: 'Balance: 41.50 euros' }] }]
      : [
          { action: 'type', element: 'Code', text: '{{code}}' },
          { action: 'click', element: 'Continue' },
        ]
    return JSON.stringify({ steps })
  }
  message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5(`http://${site}.example/`, message, 'Sign in and tell me my balance', { chat })
  const task = message.lvTask!
  // The login is offered some time after the task has started, so the status is checked only then.
  await vi.waitUntil(() => task.canVault)
  expect([task.status, task.wallKind77]).toEqual(['needs-you', 'sign-in'])
  return task
}

/** The user answers the question whether the site may have the login. */
async function answer(button: string): Promise<void> {
  // The buttons take no press that was meant for what was there before.
  await vi.waitUntil(() => document.querySelector<HTMLElement>('#permPop6:not(.hidden) #permButtons6')?.inert === false)
  document.getElementById(button)!.click()
}

/**
 * The password has quotation marks, which JSON escapes, more than once where texts are nested; the
 * backslashes are taken out again. The tests look for "ferries" alone, because HTML would write
 * the "&" differently.
 */
const everything = () =>
  JSON.stringify([told.words, state, { ...localStorage }, document.documentElement.outerHTML]).replace(/\\+/g, '')

test('a task signs in with the saved login and tells the balance, and nobody here learns the password', async () => {
  const task = await begin('club')
  // Not awaited, since the question that it raises is answered on the next line.
  void pressOnTask('vault', message)
  await answer('permOnce6')
  await vi.waitUntil(() => task.endedAt14)
  expect(task).toMatchObject({ status: 'completed', canVault: false })
  await vi.waitUntil(() => chat.messages.at(-1)!.content.includes('41.50'))
  expect(vaultAuditList57()[0]).toMatchObject({ host: 'club.example', via: 'once' })
  // Shows that the search does find what is there; otherwise the next check could pass on an empty
  // text.
  expect(everything()).toContain('club.example')
  expect(everything()).not.toMatch(/ferries/)
})

test('a refused password leaves the page to the user, and stays untold though the site quotes it', async () => {
  const task = await begin('gate')
  void pressOnTask('vault', message)
  await answer('permOnce6')
  await vi.waitUntil(() => task.lines!.at(-1)!.startsWith("The saved login didn't get you in"))
  // The login is still on offer after the refusal, and the second press below relies on that.
  expect([task.status, task.canVault]).toEqual(['needs-you', true])
  expect(everything()).not.toMatch(/ferries/)
  void pressOnTask('vault', message)
  await answer('permNever6')
  await vi.waitUntil(() => task.lines!.at(-1)!.startsWith('You chose not to use the saved login'))
  void pressOnTask('stop', message)
})

test('where the site then wants a code, the user gives it in the chat', async () => {
  const task = await begin('post')
  void pressOnTask('vault', message)
  await answer('permOnce6')
  await vi.waitUntil(() => task.wallKind77 === 'code')
  void lvFeedCode74(chat.id, '481516')
  const question = () => chat.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)
  // Tried until it succeeds: before the question is in the chat, the id is an empty text.
  await vi.waitUntil(() => resolveAsk74(question()?.confirm74?.id ?? '', 'share'))
  await vi.waitUntil(() => task.endedAt14)
  expect(task.status).toBe('completed')
  expect(everything()).not.toMatch(/ferries/)
})
