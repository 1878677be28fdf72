/*
 * Checks that words typed after a question find the button they stand for, and that the app
 * understands its own button texts without a model. Each case builds a chat with the question,
 * what was said since and the new message, then asks typedButton and, where a button is found,
 * ownAnswer.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals/goals'
import { ownAnswer, typedButton } from '#understand/own-answers'
import { freshState } from '../../tests/support/fresh-state'

let chat: Chat

beforeEach(() => {
  freshState()
  chat = newChat('Goals', {})
  // The title has to be exactly the one in the button texts below, since orders about goals are
  // taken only for a title in this list.
  createGoal104(state.goals104, { title: 'Run a marathon' }, 1)
})

const said = (role: 'user' | 'assistant', content: string, more: Partial<Message> = {}): Message => ({
  ...{ role, content, ts: Date.now() },
  ...more,
})

/**
 * The text differs from the label by its "!", so a typed label is never mistaken for a press.
 */
const option = (label: string) => ({ label, text: `${label}!`, order: { intent: 'schedule_action', task: label } })
const asks = said('assistant', 'Which one?', {
  options104: { options: [option('Ring Tom (Sunday at 9:00)'), option('Ring Tina (Monday at 10:00)')] },
})
const between = [said('user', 'What is the capital of Peru?'), said('assistant', 'Lima.')]

test.each([
  ['Tina', [], 'Ring Tina'],
  ['the Monday one', [], 'Ring Tina'],
  ['the second one', [], 'Ring Tina'],
  ['Take the first', [], 'Ring Tom'],
  ['nimm den zweiten', [], 'Ring Tina'],
  ['Tina', between, 'Ring Tina'],
  ['the Monday one', [...between, ...between], 'Ring Tina'],
  // It may be said of something else by now.
  ['the second one', between, null],
  ['Tina', [said('user', 'no'), said('assistant', 'All right.')], null],
  ['Tina', [said('user', 'Who else?'), said('assistant', 'Who do you mean?')], null],
  ['Ring both', [], null],
])('“%s” after “Which one?”, and %j', (text, since, label) => {
  const chat = newChat('Reminders', { messages: [asks, ...since, said('user', text)] })
  const button = typedButton(text, chat)
  // Only the beginning is compared: "Ring Tina" against "Ring Tina (Monday at 10:00)!". Where null
  // is expected nothing is cut off, so a button found by mistake shows up whole.
  expect(button?.slice(0, label?.length) ?? null).toBe(label)
  if (button) expect(ownAnswer(button, chat)).toMatchObject({ intent: 'schedule_action' })
})

test('what was refused is asked no more, and after hours nobody means it', () => {
  // A time of 1 is a millisecond after the epoch, which makes the question decades old.
  const later = (text: string) =>
    newChat('Reminders', { messages: [{ ...asks, ts: 1 }, ...between, said('user', text)] })
  expect(typedButton('Tina', later('Tina'))).toBeNull()
})

test('what else the buttons send needs no model either', () => {
  expect(ownAnswer('Extend Run a marathon by a month', chat)?.goal104).toMatchObject({
    action: 'extend',
    period: 'month',
  })
  expect(ownAnswer('Mark Run a marathon done', chat)?.goal104?.action).toBe('complete')
  // The pattern fits, but no goal is called "my words", so there is no order.
  expect(ownAnswer('Mark my words done', chat)).toBeNull()
})
