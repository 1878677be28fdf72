/*
 * Plays whole chat turns against a played extension and checks what `useOwnChrome` says in the
 * chat or hands on to the model. `say` appends the user's words, resolves them to an intent and
 * passes that on, so the reading of the words is tested along with the driving. Within a test,
 * turns build on one another through `chat` and the module-level `held`: a tab used in one turn is
 * the tab that the next one speaks of. A test changes the browser by replacing entries of
 * `extension.answers`, and finds in `extension.sent` what was asked of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useOwnChrome } from '#browser/chrome/drive'
import { extensionId, type PlayedExtension, playExtension } from '#browser/chrome/extension.fixture'
import { held } from '#browser/chrome/held'
import { mcSessions143 } from '#browser/chrome/visited-pages'
import { lvTurnResolve2, noteBrowserUse } from '#browser/what-is-wanted'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let extension: PlayedExtension
let chat: Chat
let isDesk: boolean

const tab = (id: number, url: string) => ({ id, url, title: url })

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  isDesk = true
  // The stub reads `isDesk` at the time of the call, so a test can still turn the desk into a
  // phone after this setup has run.
  vi.stubGlobal('matchMedia', () => ({ matches: isDesk, addEventListener() {} }))
  // `held` is one object shared with the code under test, so it is changed in place. Without this,
  // a tab held in one test would be the current tab of the next.
  Object.assign(held, { mcTabId19: null, chatId: null, url: '', tabs: [] })
  const text = (words: string) => ({ ok: true, text: words, title: 'T' })
  extension = playExtension({
    listTabs: { ok: true, tabs: [] },
    openTab: ({ url }: { url: string }) => ({ ok: true, complete: true, tab: tab(5, url) }),
    // Gives at most two tabs, with their positions 0 and 1 as ids, and says nothing of the rest.
    // Of three addresses the third has neither a tab nor an entry in `failed`, so `openAll` has to
    // notice the gap itself.
    openTabs: ({ urls }: { urls: string[] }) => ({
      ok: true,
      tabs: urls.slice(0, 2).map((url, id) => ({ id, url, complete: true })),
    }),
    readText: ({ tabId }: { tabId: number }) => text(`Text of tab ${tabId}`),
  })
  state.myChromeExtId19 = extensionId
  chat = state.chats[createChat()]!
})
afterEach(() => vi.unstubAllGlobals())

/** As the turn does it. What the assistant says by itself, or what its model is given. */
async function say(text: string) {
  appendChatMessage20(chat, { role: 'user', content: text, ts: Date.now() }, 'typed')
  const intent = lvTurnResolve2(text, chat)
  if (!intent) return null
  const outcome = await useOwnChrome(intent, chat, text, new AbortController().signal)
  noteBrowserUse(chat)
  // A handled turn has posted its reply, so the last message is what the user reads. Otherwise the
  // outcome itself is returned, with the findings and the note for the model.
  return outcome.handled ? chat.messages.at(-1)!.content : outcome
}

test('who writes German reads in German why it went wrong, and may say so where else to do it', async () => {
  // A status without `connected` counts as not connected.
  extension.answers.getStatus = { ok: true, status: {} }
  expect(await say('In meinem Chrome, öffne a.example und sag mir die Preise')).toBe(
    'Dein Chrome ist noch nicht verbunden. Öffne dort die Vexora-Erweiterung und drück „Connect“. Sag „in Vexoras Browser“, dann mache ich es dort.',
  )
})

test('several sites are opened at once, and the model is told which of them are missing', async () => {
  const said = await say('In my Chrome, open a.example and b.example and c.example and tell me the prices')
  // The first tab has the id 0, which must count as a real tab. The `s` flag lets `.*` run across
  // the line breaks between the two pages.
  expect(said).toMatchObject({
    handled: false,
    findings: {
      text: expect.stringMatching(/PAGE 1\] https:\/\/a\.example.*Text of tab 0.*PAGE 2\].*Text of tab 1/s),
      ownTabs: { mcTabIds170: [0, 1], failedUrls170: ['https://c.example/'], mcMode19: true },
    },
    note: expect.stringContaining('I could not open https://c.example/'),
  })
  // The opened sites come first in `destinations` and the failed ones after them, hence two times
  // true and then false.
  const { destinations, lastUrl } = mcSessions143()[0]!
  expect([lastUrl, destinations.map(({ ok }) => ok)]).toEqual(['https://a.example/', [true, true, false]])
})

test.each<[string, object, string]>([
  ['paused', { getStatus: { ok: true, status: { connected: true, paused: true } } }, 'My Chrome is paused'],
  ['not connected', { getStatus: { ok: true, status: {} } }, "My Chrome isn't connected yet"],
  [
    'a page that never came',
    { openTab: { ok: true, complete: false, tab: tab(5, '') } },
    "The page didn't finish loading",
  ],
  ['a refusal', { openTab: { ok: false, error: 'blocked_host' } }, "That site is on the extension's blocked list"],
])('%s: a plain sentence, and the other browser is offered', async (_, answers, sentence) => {
  // Only the named actions are replaced; the others keep the answers from the setup.
  Object.assign(extension.answers, answers)
  const said = (await say('In my Chrome, open a.example')) as string
  expect(said).toContain(sentence)
  expect(said).toMatch(/ Say "in Vexora’s browser" and I'll do it there instead\.$/)
  // None is sent when the extension is paused or not connected, and one at most when the opening
  // itself fails: a failed opening is not tried again.
  expect(extension.sent.filter(({ action }) => action === 'openTab').length).toBeLessThan(2)
  // What was wanted is known.
  expect(lvTurnResolve2('in Vexora’s browser', withMessage('in Vexora’s browser'))).toMatchObject({
    ...{ action: 'open', url: 'a.example', browserChoice: 'cloud' },
  })
})

/**
 * Used as an argument, it runs before the resolver does, so the words already stand in the chat,
 * in the same order as in `say`.
 */
function withMessage(text: string): Chat {
  appendChatMessage20(chat, { role: 'user', content: text, ts: Date.now() }, 'typed')
  return chat
}

test('on a phone it says why, and asks nobody', async () => {
  isDesk = false
  expect(await say('In my Chrome, open a.example')).toMatch(/^My Chrome needs desktop Chrome/)
  expect(extension.sent).toEqual([])
})

test('an address at home is not opened', async () => {
  expect(await say('In my Chrome, open http://192.168.1.1/ and tell me what it says')).toMatch(
    /^I could not open that page/,
  )
  // The prefix covers both `openTab` and `openTabs`.
  expect(extension.sent.some(({ action }) => action.startsWith('open'))).toBe(false)
})

test('the tab that the user has given is read, and without one it says how to give it', async () => {
  expect(await say('In my Chrome, what does this page say?')).toContain('“Let Vexora use this tab”')
  // Nothing is held by this chat yet, so the last tab in the list is taken: 9, not 3.
  extension.answers.listTabs = { ok: true, tabs: [tab(3, 'https://old.example/'), tab(9, 'https://mail.example/')] }
  expect(await say('In my Chrome, what does this page say?')).toMatchObject({
    findings: { sources: [{ url: 'https://mail.example/' }], text: expect.stringContaining('Text of tab 9') },
  })
  expect(held).toMatchObject({ mcTabId19: 9, chatId: chat.id })
})

test('what takes several steps becomes a task there', async () => {
  late.lvStartTask5 = vi.fn()
  await say('In my Chrome, open a.example and book a table for two')
  // The gap skips the card, the second argument, which is the message posted for the task.
  const [addresses, , instruction, options] = vi.mocked(late.lvStartTask5).mock.calls[0]!
  expect([addresses, options.browserChoice]).toEqual([['a.example'], 'mychrome'])
  expect(instruction).toContain('book a table')
  // The failed task is put into the chat by hand, since the mocked starter leaves none. “Try
  // again” has to take the address, the instruction and the choice of browser from it.
  const lvTask: BrowserTask = { jobId107: 'job107-a-b', status: 'failed', url: 'https://a.example/', instruction }
  lvTask.browserChoice19 = 'mychrome'
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2, lvTask })
  await say('Try again')
  expect(vi.mocked(late.lvStartTask5).mock.lastCall).toMatchObject([
    ...[['https://a.example/'], {}, instruction],
    { browserChoice: 'mychrome', isAgain: true },
  ])
})

test('what is said next is about that tab: orders, questions, and its end', async () => {
  extension.answers.listTabs = { ok: true, tabs: [tab(5, 'https://a.example/')] }
  Object.assign(extension.answers, { scroll: { ok: true }, closeTab: { ok: true }, state: { ok: true } })
  extension.answers.click = { ok: false, error: 'bad_target' }
  await say('In my Chrome, open a.example')
  expect(await say('scroll down')).toBe('Scrolled down.')
  // Going back also changes what `listTabs` answers, so that a later look at the tabs agrees with
  // the new address.
  extension.answers.goBack = () => {
    extension.answers.listTabs = { ok: true, tabs: [tab(5, 'https://b.example/')] }
    return { ok: true, url: 'https://b.example/', verified: true }
  }
  // The entries are evaluated from left to right, so `held.url` is read after the turn has ended.
  expect([await say('Go back'), held.url]).toEqual(['Went back to b.example.', 'https://b.example/'])
  expect(await say('click on “Prices”')).toBe('I see no link or button called “Prices” on this page.')
  expect(await say('What does the page say about prices?')).toMatchObject({ handled: false })
  expect(await say('close it')).toBe('Closed the page in your Chrome.')
  const params = (name: string) => extension.sent.find(({ action }) => action === name)?.params
  // Neither order names a tab or an address: the 5 comes from the tab opened in the first turn.
  expect([params('scroll'), params('closeTab')]).toEqual([{ tabId: 5, dy: 600 }, { tabId: 5 }])
})

test('what is asked about Chrome itself opens nothing', async () => {
  // Null means that the resolver found no intent, so `useOwnChrome` was not even called.
  expect(await say('How do I clear the cookies in my Chrome?')).toBeNull()
  expect(await say('Which extensions are useful in my Chrome?')).toBeNull()
})
