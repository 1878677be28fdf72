/*
 * Runs the parts around the conversation together on one page: temporary and new chats, the Work
 * mode, the drawer with its lists, the Back handler and links for Android. Each test wires just
 * the parts that it presses, after the page was opened and the device described.
 */
import { beforeEach, expect, test } from 'vitest'
import { startImagineChat, switchChat } from '#chats/chat'
import { renderChatList } from '#chats/lists/chat-list'
import { newChat } from '#chats/new-chat'
import { keepDraft } from '#chats/writing/composer-draft'
import { paintNow } from '#core/shows'
import { openChat, session, state } from '#core/state'
import { __vexoraHandleBack } from '#shell/back'
import { wireChatLists } from '#shell/chat-lists'
import { intentFor } from '#shell/links'
import { startNewChat, wireAppMode, wireNewChat } from '#shell/new-chat'
import { toggleSidebar161, wireSidebar } from '#shell/sidebar'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

// A desk with a mouse is the default; tests of the drawer describe a narrow page instead, before
// they wire the sidebar.
beforeEach(() => {
  freshState()
  openPage()
  deviceWith('(hover: hover) and (pointer: fine)')
})

const element = (id: string) => document.getElementById(id)!

test('a temporary chat leaves nothing behind', () => {
  wireNewChat()
  element('tempChatBtn').click()
  expect([session.isTemporary, openChat()?.ephemeral]).toEqual([true, true])
  expect(element('tempBanner187').classList.contains('hidden')).toBe(false)
  openChat()!.messages.push({ role: 'user', content: 'secret', ts: 1 })
  Object.assign(element('promptInput'), { value: 'half a secret' })
  element('tempChatBtn').click()
  expect(element('promptInput')).toHaveProperty('value', '')
  // The message and the unsent text both contain this word, so one check finds either of them if
  // it stayed among the chats.
  expect([session.isTemporary, JSON.stringify(state.chats)]).toEqual([false, expect.not.stringContaining('secret')])
  expect(element('tempBanner187').classList.contains('hidden')).toBe(true)
})

// The second chat has no messages and the same title as a new one. Its draft must still stay with
// it, so the empty field, not the title, shows that another chat was opened.
test.each([
  ['Trip', [{ role: 'user' as const, content: 'hi', ts: 1 }]],
  ['New Chat', []],
])('New chat keeps what was typed in the old one, “%s”', (title, messages) => {
  const chat = newChat(title, { messages })
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  keepDraft(chat, 'half a thought')
  startNewChat()
  expect([openChat()?.title, element('promptInput')]).toMatchObject(['New Chat', { value: '' }])
  switchChat(chat.id)
  expect(element('promptInput')).toHaveProperty('value', 'half a thought')
})

test('Work shows its projects, newest first', () => {
  // The projects carry no dates, so House is expected first as the later entry. The one without a
  // name gets no row.
  state.projects = { a: { id: 'a', name: 'Boat' }, w: {}, b: { id: 'b', name: 'House' } }
  wireAppMode()
  document.querySelector<HTMLElement>('[data-mode="work"]')!.click()
  paintNow()
  expect(Array.from(element('welcomeWork184').querySelectorAll('button'), (row) => row.textContent)).toEqual([
    'House',
    'Boat',
    '0 active goals — open Goals',
  ])
  expect(element('promptInput').getAttribute('placeholder')).toBe('Give Vexora a task...')
  // There each message is a picture.
  startImagineChat()
  paintNow()
  expect(element('workModeChip187').classList.contains('hidden')).toBe(true)
})

test('Back closes the drawer, opens the list of chats on a phone, and otherwise leaves the app', () => {
  deviceWith('(max-width: 999px)')
  wireSidebar()
  // No chat is open and the drawer is closed, so nothing is left for Back to do, and false says
  // so.
  expect(__vexoraHandleBack()).toBe(false)
  toggleSidebar161()
  expect(element('sidebar').classList.contains('open')).toBe(true)
  expect(__vexoraHandleBack()).toBe(true)
  expect(element('sidebar').classList.contains('open')).toBe(false)
  // With a chat open, the same press leads to the list instead.
  state.currentChatId = 'a'
  expect(__vexoraHandleBack()).toBe(true)
  expect(element('sidebar').classList.contains('open')).toBe(true)
})

test('a new project is seen in the drawer where it was made, and a new chat closes it', () => {
  deviceWith('(max-width: 999px)')
  wireSidebar()
  wireChatLists()
  const isOpen = () => element('sidebar').classList.contains('open')
  toggleSidebar161()
  // Beginning a project leaves the drawer open, while a new picture chat has to close it to be
  // seen.
  element('drawerProjectNew177').click()
  expect(isOpen()).toBe(true)
  element('cancelProjectBtn').click()
  element('drawerImagineNew177').click()
  expect(isOpen()).toBe(false)
})

test('chats that went on while the drawer was open have risen when it opens again', async () => {
  deviceWith('(max-width: 999px)')
  element('chatsPanelList175').remove()
  wireSidebar()
  // The chats are updated at 1 and 2, so b stands above a at first.
  for (const [place, id] of ['a', 'b'].entries()) state.chats[id] = newChat(id, { id, updated: place + 1 })
  const titles = () => {
    renderChatList()
    return Array.from(document.querySelectorAll('#drawerChatsList176 .cp-title175'), (title) => title.textContent)
  }
  // The sidebar learns of the toggle through a MutationObserver, which reports in a microtask.
  // Awaiting each press lets it run before the next; otherwise closing and opening would reach it
  // as one change, and the rows would not be let move.
  const press = async () => toggleSidebar161()
  await press()
  expect(titles()).toEqual(['b', 'a'])
  state.chats.a!.updated = 9
  // Now a is the newer with 9 against 2, yet the rows keep their places while the drawer is open.
  expect(titles()).toEqual(['b', 'a'])
  await press()
  await press()
  expect(titles()).toEqual(['a', 'b'])
})

// The intent has a fragment of its own, beginning with #Intent, so #d can't stay in the address
// before it. The fallback is percent-encoded and keeps it as %23d.
test('an intent names the page without its fragment, and falls back to all of it', () => {
  expect(intentFor(new URL('https://a.example/b?c=1#d'))).toBe(
    'intent://a.example/b?c=1#Intent;scheme=https;action=android.intent.action.VIEW;' +
      'category=android.intent.category.BROWSABLE;S.browser_fallback_url=https%3A%2F%2Fa.example%2Fb%3Fc%3D1%23d;end',
  )
})
