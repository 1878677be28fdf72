/*
 * Tests the find bar on one small chat by typing into its field, sending keys and reading the
 * counter. Each test starts with a new page and the same six messages, so the expected counts
 * follow from that list.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { closeFind103, openFind103, wireFind } from '#shell/find-in-chat'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
  wireFind()
  Element.prototype.scrollTo = vi.fn()
  const says = (content: string, more = {}) => ({ role: 'user' as const, content, ts: 1, ...more })
  // A search for "cat" finds three of the six: "Concatenate" holds it only inside a word, and the
  // hidden and the system message are left out.
  const chat = newChat('Cats', {
    messages: [
      says('A cat sat'),
      says('Concatenate'),
      says('cat', { hidden71: true }),
      says('cat', { role: 'system' }),
      says('The CAT.'),
      says('No cat, no dog'),
    ],
  })
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
})

const count = () => byId('findCount103').textContent

function search(words: string): void {
  byId<HTMLInputElement>('findInput103').value = words
  byId('findInput103').dispatchEvent(new Event('input'))
}

function press(key: string, shiftKey = false): string | null {
  byId('findInput103').dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey, bubbles: true }))
  return count()
}

test('Enter leads from message to message and round again, with Shift the other way', () => {
  openFind103()
  search('cat')
  // The nearest one is there at once, and the chat stands at its end.
  expect(count()).toBe('3 of 3')
  expect([press('Enter'), press('Enter'), press('Enter'), press('Enter')].join()).toBe('1 of 3,2 of 3,3 of 3,1 of 3')
  expect([press('Enter', true), press('Enter', true)].join()).toBe('3 of 3,2 of 3')
  // Both words must occur, in any order, which leaves only the last message.
  search('dog cat')
  expect(count()).toBe('1 of 1')
  search('cata')
  expect([count(), press('Enter')]).toEqual(['No match', 'No match'])
  search(' ')
  expect(count()).toBe('')
})

test('the words of the last time are sought again at once', () => {
  openFind103()
  search('cat')
  press('Enter')
  press('Escape')
  expect([byId('findBar103').classList.contains('hidden'), document.activeElement]).toEqual([true, byId('promptInput')])
  // False because the bar is already closed; Back relies on this to go on to the next view.
  expect(closeFind103()).toBe(false)
  openFind103()
  // Enter had moved on to the first match, but reopening starts from the nearest one again.
  expect(count()).toBe('3 of 3')
})
