/*
 * Runs `say` against a store that takes writes and then against one that refuses them, each time
 * reading back the last message of the chat. The claim of saving must stand in the first case and
 * be replaced in the second, in the notice as well.
 */
import { expect, test, vi } from 'vitest'
import { createChat } from '#chats/chat'
import { state } from '#core/state'
import { openState } from '#core/storage'
import { offerUndo } from '#kit/undo'
import { say } from '#talk/say'
import { freshState } from '../../tests/support/fresh-state'

test('on a full device nothing is called saved, neither in the chat nor in its notice, and questions are asked', async () => {
  freshState()
  await openState()
  document.body.innerHTML = '<div id="toastWrap132"></div>'
  vi.spyOn(console, 'warn').mockReturnValue()
  const chat = state.chats[createChat()]!
  const told = async (line: string) => {
    await say(chat, line)
    return chat.messages.at(-1)!.content
  }
  expect(await told('Saved as “Milk”.')).toBe('Saved as “Milk”.')
  // Patched on the prototype, so each store opened from here on throws as a full device does.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  state.facts.push('The user has a dog')
  offerUndo('I’ll remember that.', () => undefined)
  expect(await told('I’ll remember that.')).toMatch(/^Not saved yet: there is no room left on this device/)
  await vi.waitFor(() => expect(document.body.textContent).toContain('Not saved yet'))
  // No turn is running, so `say` counts from the present moment; the pause sets that moment apart
  // from what went before.
  await new Promise((next) => setTimeout(next, 5))
  expect(await told('Which list?')).toBe('Which list?')
})
