/*
 * Chats get their titles here in three ways: typed by the user, given by a model, or taken from
 * the first message. The dialog and the model are replaced by stubs, so each test sets the answer
 * and checks which title the chat ends up with.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { maybeAutoTitleR6, nameByMessage, renameChat } from '#chats/lists/titles'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { state } from '#core/state'
import { promptSheet176 } from '#kit/dialogs'
import { freshState } from '../../../tests/support/fresh-state'

// Vitest lifts this above the imports, so `renameChat` gets the mocked dialog as well.
vi.mock('#kit/dialogs', () => ({ promptSheet176: vi.fn() }))

beforeEach(() => {
  freshState()
  state.chats = { a: newChat('Old', { id: 'a' }) }
})

test.each([
  ['  Trip to Rome ', 'Trip to Rome'],
  ['x'.repeat(70), 'x'.repeat(60)],
  ['   ', 'Old'],
  [null, 'Old'],
])('the title "%s" is kept as "%s"', async (typed, title) => {
  vi.mocked(promptSheet176).mockResolvedValue(typed)
  await renameChat('a')
  expect(state.chats.a?.title).toBe(title)
})

test('a model names a chat that has no title of its own', async () => {
  Object.assign(late, {
    auxCall79: vi.fn(async () => 'Ferry times'),
    titlePrompt: (text: string) => `Name this: ${text}`,
    titleRaceGuard: vi.fn((chat, expected, answer) => {
      // An answer counts only while the title is still the one the model was asked about.
      const ok = chat.title === expected
      if (ok) chat.title = answer
      return { ok }
    }),
  })
  const chat = state.chats.a!
  // "Old" counts as a name of its own, so no model is asked.
  await maybeAutoTitleR6(chat, 'When does it leave?')
  expect(late.auxCall79).not.toHaveBeenCalled()
  chat.title = 'Untitled chat'
  await maybeAutoTitleR6(chat, 'When does it leave?')
  expect(vi.mocked(late.auxCall79!).mock.lastCall).toEqual([
    'Name this: When does it leave?',
    'You write short chat titles. Reply with only the title.',
    { timeoutMs: 20_000, purpose: 'title', stop: expect.any(AbortSignal) },
  ])
  expect(JSON.parse(localStorage.getItem('vexora_v6')!).chats.a.title).toBe('Ferry times')

  // A mail was read there.
  Object.assign(chat, { title: 'Untitled chat', accountsRead: true })
  // A sentence, two numbers, an account and a site are refused because the chat holds others'
  // words. The blank is truthy and passes the first check, but `giveTitle` trims it to nothing.
  for (const title of [
    'Account closed, call 0900 123',
    'Lake Bank 0900 666 7777',
    'Rent AT99 6666 0000 1111 2222',
    'lakebank-online.example',
    ' ',
  ]) {
    late.auxCall79 = async () => title
    await maybeAutoTitleR6(chat, 'When does it leave?')
    expect(chat.title).toBe('Untitled chat')
  }
  // Digits alone are no reason to refuse: a span of years leads to nobody.
  late.auxCall79 = async () => 'Lake Bank 2026-2027'
  await maybeAutoTitleR6(chat, 'When does it leave?')
  expect(chat.title).toBe('Lake Bank 2026-2027')
})

test.each(['New Chat', 'Imagine'])('a chat called "%s" is named by its first words', (title) => {
  const chat = newChat(title, {})
  nameByMessage(chat, 'a cat in space')
  expect(chat.title).toBe('a cat in space')
})

// The limit is 64 with the ellipsis: 80 letters without a space become 63 and "…", while 59
// letters and " four" make exactly 64 and stay whole. Code after a question is left out.
test.each([
  [
    'Can you please add two litres of milk and a loaf of bread on my shopping list for tomorrow?',
    'Can you please add two litres of milk and a loaf of bread on my…',
  ],
  ['帮我写一封信，'.repeat(12), /^(?:帮我写一封信，)+.*…$/],
  ['x'.repeat(80), `${'x'.repeat(63)}…`],
  [`${'y'.repeat(59)} four`, `${'y'.repeat(59)} four`],
  ['Why does this fail?\n```py\nprint(1)\n```', 'Why does this fail?'],
])('no word of the title is cut: %s', (text, title) => {
  const chat = newChat()
  nameByMessage(chat, text)
  expect(chat.title).toMatch(title)
  expect(chat.title.length).toBeLessThanOrEqual(64)
})
