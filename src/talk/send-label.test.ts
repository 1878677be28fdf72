/*
 * Follows one "sending" label while another tab holds the turn and after it lets go.
 * `settleInStep` leaves the label alone at first, and the later change to "failed" comes without a
 * second call from here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isAnsweredElsewhere } from '#core/tabs'
import { settleInStep } from '#talk/send-label'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
})
afterEach(() => vi.useRealTimers())

test('a question that another tab was answering can be sent again once that tab is gone', async () => {
  const question = { ...says('user', 'How tall is the Matterhorn?'), id20: 'm', sendState20: 'sending' as const }
  const chat = showChat([question, says('user', 'And the Eiger?'), says('assistant', '3,967 m')])
  localStorage.setItem('vexora-turn:m', JSON.stringify({ tab: 'other', at: Date.now() }))
  await settleInStep(chat)
  expect([isAnsweredElsewhere('m'), chat.messages[0]!.sendState20]).toEqual([true, 'sending'])
  localStorage.removeItem('vexora-turn:m')
  // The async form also lets promises settle between timers, which the awaited second look needs.
  await vi.advanceTimersByTimeAsync(2000)
  expect(chat.messages[0]!.sendState20).toBe('failed')
})
