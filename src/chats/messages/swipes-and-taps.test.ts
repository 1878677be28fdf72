/*
 * Plays touches on a drawn message row and checks what came of them: a pending reply, a heart, the
 * open menu or a mark of selection. The tests go through swipe, which sends the pointer events and
 * moves a fake clock between them, so limits can be met to the millisecond. Each test starts with
 * a fresh chat of two messages, and the gestures are tried on the second.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { closeTray105 } from '#chats/messages/reaction-tray'
import { peekPending105, takePending105 } from '#chats/messages/reply-to-message'
import { clearSelection105, toggleSelect105 } from '#chats/messages/select-messages'
import { wireRowGestures } from '#chats/messages/swipes-and-taps'
import type { Message } from '#core/records'
import { paintNow } from '#core/shows'
import { rowOf, says, showChat, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

let message: Message
let chatId: string

beforeEach(() => {
  freshState()
  message = says('assistant', 'See [this](https://a.example)')
  chatId = showChat([says('user', 'Hi'), message]).id
  wireRowGestures()
  vi.useFakeTimers()
  // Vitest runs the returned function after each test. The pending reply and the selection live in
  // modules, so they would otherwise reach into the next test.
  return () => {
    closeTray105()
    takePending105(chatId)
    clearSelection105()
    vi.useRealTimers()
  }
})

/** Where a finger goes from where it's put down, and after how many milliseconds it's lifted. */
function swipe(right: number, down: number, time: number, on = '.text'): void {
  const target = rowOf(message).querySelector(on)!
  const point = (type: string, clientX: number, clientY: number) =>
    target.dispatchEvent(
      new PointerEvent(type, { bubbles: true, isPrimary: true, pointerType: 'touch', clientX, clientY }),
    )
  point('pointerdown', 100, 100)
  if (right || down) point('pointermove', 100 + right, 100 + down)
  // The clock moves while the finger is still down, so a timer for a long press can fire before
  // the lift.
  vi.advanceTimersByTime(time)
  point('pointerup', 100 + right, 100 + down)
  paintNow()
}

const hearts = () => wordsOf(rowOf(message), '.react-chip105')

// The first row lies just within all three limits. The others each break one: 60 to the right, 30
// up or down and 500 ms are already too much, as the limits themselves don't count, and the last
// goes left.
test.each([
  [61, 29, 499, true],
  [60, 0, 100, false],
  [80, 30, 100, false],
  [80, -30, 100, false],
  [80, 0, 500, false],
  [-80, 0, 100, false],
])('a finger that goes %i to the right and %i down in %i ms answers: %s', (right, down, time, answers) => {
  swipe(right, down, time)
  expect(peekPending105()).toEqual(answers ? { chatId, msgId: message.id20 } : null)
})

test('two quick taps love a message, and two more take it back', () => {
  // The pause runs from lift to lift: 50 ms of the first tap, pause - 50 of waiting, 50 of the
  // second. So 300 just misses and 299 just counts. The second at the end keeps one pair from
  // joining the next.
  const tapTwice = (pause: number) => {
    swipe(0, 0, 50)
    vi.advanceTimersByTime(pause - 50)
    swipe(0, 0, 50)
    vi.advanceTimersByTime(1000)
  }
  tapTwice(300)
  expect(hearts()).toEqual([])
  tapTwice(299)
  expect(hearts()).toEqual(['❤️ 1'])
  tapTwice(100)
  expect(hearts()).toEqual([])
})

test('a press that rests opens the menu; one on a link or a button is left alone', () => {
  const isOpen = () => document.getElementById('reactOverlay173') !== null
  // The press that opens the menu comes last, because nothing closes it between the rounds.
  for (const [on, opens] of Object.entries({ '.text a': false, '[data-copy]': false, '.text': true })) {
    swipe(0, 0, 600, on)
    expect([on, isOpen()]).toEqual([on, opens])
  }
})

test('while messages are selected, taps and long presses select, and swipes still answer', () => {
  // This message isn't in the chat shown. It keeps the selection going even while the row under
  // test is not selected.
  const [first] = [says('user', 'Elsewhere')]
  toggleSelect105(first)
  const isSelected = () => rowOf(message).matches('.is-selected105')
  swipe(0, 0, 50)
  expect(isSelected()).toBe(true)
  swipe(0, 0, 600)
  expect([isSelected(), hearts()]).toEqual([false, []])
  // Too short for a swipe, yet no tap either, because the finger has moved: the selection must
  // stay as it was.
  swipe(20, 0, 50)
  expect(isSelected()).toBe(false)
  swipe(100, 0, 50)
  expect(peekPending105()).not.toBeNull()
})
