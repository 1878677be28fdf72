/*
 * Checks what the user sees while a turn runs: streamed words, the line that tells what is being
 * done, its language, and the status of a stopped answer. Time is faked throughout, so throttling
 * and waiting are tested by moving the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { genStart } from '#core/running'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { doingWords } from '#talk/doing-words'
import { showTyping, streamPainter } from '#talk/progress'
import { setStatus } from '#talk/status'
import { liveTimelineRows148 } from '#talk/timeline'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
})

test('the last words that have come are shown, also when no more follow for long', () => {
  const chat = showChat([says('user', 'Why is the sky blue?')])
  const write = streamPainter(genStart(chat.id))
  showTyping()
  const text = () => document.querySelector('#typing .stream-text')?.textContent?.trim()
  write('Air')
  expect(text()).toBe('Air')
  write('Air scatters')
  write('Air scatters blue light')
  // The first write is painted at once, and the clock has not moved since. The later two are held
  // back, the third replacing the second, so one timer paints the latest text.
  expect(text()).toBe('Air')
  vi.advanceTimersByTime(1000)
  expect(text()).toBe('Air scatters blue light')
})

test('a question that waits behind the answer of another chat says so after a while', () => {
  // Started first, in another chat, so its `t0` is not later than that of the question below.
  genStart('slow')
  const chat = showChat([says('user', 'Why is the sky blue?')])
  const own = genStart(chat.id)
  const shown = () => liveTimelineRows148().working?.text
  expect(shown()).toBe('Thinking…')
  // 5000 ms is past the limit of 4000, and no words have come yet. Once `doing` is set, it is
  // shown instead of the waiting line.
  vi.advanceTimersByTime(5000)
  expect(shown()).toBe('Waiting: another chat is being answered too…')
  own.doing = 'Searching the web…'
  expect(shown()).toBe('Searching the web…')
})

// A fixed phrase is translated whole, while names, addresses and numbers are carried over as they
// are: "Anna" stays, "text" becomes "du texte".
test.each([
  ['Looking for text…', 'Je cherche du texte…'],
  ['Looking for Anna…', 'Je cherche Anna…'],
  ['Reading page 3 of 12…', 'Je lis la page 3 sur 12…'],
  ['Reading lakes.example…', 'Je lis lakes.example…'],
  ['Reading “Ausgaben”, row 2,000…', 'Je lis « Ausgaben », ligne 2,000…'],
])('what is being done (%s) is told in the language of the chat', (english, french) => {
  showChat([says('user', 'Que vois-tu sur cette photo ?')])
  expect(doingWords(english)).toBe(french)
})

test('that an answer was stopped is told in its own chat alone', () => {
  showChat([says('user', 'Why is the sky blue?')])
  const line = document.getElementById('statusHint')!
  setStatus('Stopped')
  paintNow()
  expect(line.textContent).toBe('Stopped')
  // The status itself is not cleared, so the line must go blank because another chat is open.
  state.currentChatId = 'other'
  paintNow()
  expect(line.textContent).toBe('')
})
