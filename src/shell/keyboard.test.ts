/*
 * Presses keys on a test page and checks what the handlers of the keyboard module make of them:
 * when Enter sends, which layer a shortcut opens, and in what order Escape closes and stops
 * things. The presses bubble up from an element to the document, where the handlers listen, and a
 * prevented default shows that a key was taken.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { genStart, isAnswering } from '#core/running'
import { state } from '#core/state'
import { closeLayers } from '#kit/layers'
import { byId } from '#kit/page'
import { wireEnterKey, wireShortcuts } from '#shell/keyboard'
import { wirePalette } from '#shell/palette'
import { wireShortcutsList } from '#shell/shortcuts-list'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * Hoisted with the mock, which is set up before the imports run and needs this function by then.
 */
const send = vi.hoisted(() => vi.fn())
vi.mock('#turn/sending/send', async (original) => ({ ...(await original<object>()), send }))

const desk = '(hover: hover) and (pointer: fine)'
const fingerOnly = '(pointer: coarse) and (not (any-pointer: fine))'

// Once for the whole file: these listen on the document, which outlasts each test, and a second
// wiring would handle every shortcut twice.
wireShortcuts()
wireEnterKey()

beforeEach(() => {
  closeLayers()
  freshState()
  openPage()
  wirePalette()
  wireShortcutsList()
  send.mockClear()
  const chat = newChat('Trip', {})
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
})

function press(key: string, more: KeyboardEventInit = {}, target = byId('promptInput')): KeyboardEvent {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })
  target.dispatchEvent(event)
  return event
}

test.each([
  ['sends on a desk', [desk], {}, true],
  ['makes a new line with Shift', [desk], { shiftKey: true }, false],
  ['makes a new line on a phone', [], {}, false],
  ['sends on a phone with Ctrl', [], { ctrlKey: true }, true],
  ['makes a new line where a finger is all there is', [desk, fingerOnly], {}, false],
  ['ends what an input method composes', [desk], { isComposing: true }, false],
  ['ends it in Safari too', [desk], { keyCode: 229 }, false],
])('Enter %s', (_, device, more, sends) => {
  deviceWith(...device)
  expect(press('Enter', more).defaultPrevented).toBe(sends)
  expect(send).toHaveBeenCalledTimes(sends ? 1 : 0)
})

const isOpen = (id: string) => !byId(id).classList.contains('hidden')

// A Cyrillic letter falls back to its key code, so KeyK counts as k. Shift has to match, which is
// why j with Shift opens nothing, except for the slash. Alt rules a shortcut out.
test.each([
  ['k', { ctrlKey: true }, 'palette103'],
  ['K', { metaKey: true, shiftKey: true }, 'findBar103'],
  ['л', { ctrlKey: true, code: 'KeyK' }, 'palette103'],
  ['/', { ctrlKey: true, shiftKey: true }, 'shortcuts103'],
  ['k', { ctrlKey: true, altKey: true }, null],
  ['j', { ctrlKey: true, shiftKey: true }, null],
  ['k', {}, null],
])('%s with %j opens %s', (key, more, opened) => {
  deviceWith(desk)
  expect(press(key, more).defaultPrevented).toBe(opened !== null)
  expect(['palette103', 'findBar103', 'shortcuts103'].filter(isOpen)).toEqual(opened ? [opened] : [])
})

test('Escape closes the list of shortcuts first, and stops the reply only after that', () => {
  deviceWith(desk)
  genStart(state.currentChatId!)
  press('/', { ctrlKey: true })
  expect(byId('shortcutsList103').textContent).toContain('Ctrl/⌘ + Shift + KSearch inside this chat')
  press('Escape', {}, byId('shortcuts103'))
  expect([isOpen('shortcuts103'), isAnswering(state.currentChatId)]).toEqual([false, true])
  // Shift + Escape is for reaching the composer, so the reply has to survive it; only the plain
  // press after it stops the reply.
  press('Escape', { shiftKey: true })
  expect(isAnswering(state.currentChatId)).toBe(true)
  press('Escape')
  expect(isAnswering(state.currentChatId)).toBe(false)
})
