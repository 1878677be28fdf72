/*
 * Drives copying, revoking and clearing through the real page, with only the clipboard and the
 * network replaced. Each test fills the state with one chat, named a, and starts an action. Where
 * the action asks first, `agree` presses the button of the dialog, and the result is read from the
 * latest notice and the state.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { clearAllChats76, copyCurrentChat64, revokeShareLinks76 } from '#settings/clear-and-sign-out'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * Mocks are moved above the imports, so what their factory uses has to be hoisted along with them.
 */
const copied = vi.hoisted(() => ({ text: '' }))
vi.mock('#kit/clipboard', () => ({
  copyText: async (text: string) => {
    copied.text = text
    return true
  },
}))

beforeEach(() => {
  freshState()
  openPage()
})

const said = () => byId('notify20').lastElementChild?.querySelector('span')?.textContent

function withChat(messages: Partial<Message>[]): void {
  state.chats.a = newChat('Trip', { id: 'a', messages: messages as Message[] })
  state.currentChatId = 'a'
}

/**
 * The work has already begun and waits for the dialog. To await it before the click would never
 * end.
 */
async function agree(work: Promise<void>): Promise<void> {
  await vi.waitFor(() => expect(byId('confirmModal132').classList.contains('hidden')).toBe(false))
  byId('confirmOk132').click()
  await work
}

test('a chat is copied as plain text, without what is hidden', async () => {
  await copyCurrentChat64()
  expect(said()).toBe('Open a chat first.')
  // The hidden message must be missing from the text, and the one with somebody else's account
  // must bring its warning along.
  withChat([
    { role: 'user', content: ' Hello ', files: [{ name: 'a.pdf' }] },
    { role: 'assistant', content: 'Secret', hidden71: true },
    { role: 'assistant', content: 'To AT99.', accountOfOthers: true },
  ])
  await copyCurrentChat64()
  expect(copied.text).toBe(
    'Trip\n\n\n\nYou:\nHello\n[File: a.pdf]\n\nVexo:\nTo AT99.\n\nBefore you pay: the account in this may be from a text that somebody else has sent.',
  )
})

test('only links that the relay has let go of are forgotten', async () => {
  withChat([])
  const link = (id: string) => ({ id, url: '', at: 1 })
  const [gone, kept] = ['aaaaaaaaaaaa', 'bbbbbbbbbbbb']
  state.chats.a!.shareLinks76 = [link(gone), link(kept), link('short')]
  // The relay no longer knows the first link, which counts as revoked; for the second it fails.
  // The id "short" has not the form of a share id, so it isn't asked about and stays in the list.
  vi.stubGlobal('fetch', async (address: string) => new Response(null, { status: address.endsWith(gone) ? 404 : 500 }))
  await agree(revokeShareLinks76())
  expect(said()).toBe('Revoked 1 share link(s). 1 could not be revoked yet — try again.')
  expect(state.chats.a!.shareLinks76.map(({ id }) => id)).toEqual([kept, 'short'])
  // Now the one link left to try fails again, so nothing is revoked and the notice is another.
  await agree(revokeShareLinks76())
  expect(said()).toBe('Could not reach the sharing service. Try again when you are online.')
})

test('clearing all chats leaves a new one, and the memory', async () => {
  withChat([{ role: 'user', content: 'Hello' }])
  state.facts = ['The user is a vegetarian']
  await agree(clearAllChats76())
  expect(Object.values(state.chats).map(({ title, messages }) => [title, messages.length])).toEqual([['New Chat', 0]])
  expect([said(), state.facts.length]).toEqual(['All chats cleared', 1])
})
