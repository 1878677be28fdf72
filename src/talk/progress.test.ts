import { beforeEach, expect, test, vi } from 'vitest'
import { genStart } from '#core/running'
import { showTyping, streamPainter } from '#talk/progress'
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
  expect(text()).toBe('Air')
  vi.advanceTimersByTime(1000)
  expect(text()).toBe('Air scatters blue light')
})
