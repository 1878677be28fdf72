/*
 * Checks when memoryAnswers replies by itself and when it leaves the message to a model, and the
 * exact wording of the full listing.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import type { AnsweringTurn } from '#talk/context'
import { memoryAnswers } from '#turn/memory-answers'
import { freshState } from '../../tests/support/fresh-state'

// The tests write straight into the shared state, so each needs to start from a fresh one.
beforeEach(freshState)

function say(text: string): string | undefined {
  // The chat starts with a single message, so a direct reply is found at index 1, and undefined
  // means that the turn was passed on.
  const chat = newChat('Any', { messages: [{ role: 'user', content: text, ts: 1 }] })
  const answer = { role: 'assistant', content: '', ts: 2 }
  memoryAnswers({ text, chat, answer, files: [], generation: { recall: [] } } as unknown as AnsweringTurn)
  return chat.messages[1]?.content
}

test('all that is stored is told to whoever asks for it, and for nothing else', () => {
  // The identity is listed without a label, while other long-term entries get theirs from the key.
  Object.assign(state.longTerm, { identity: 'Name: Ann', preferences: 'hates coriander' })
  state.facts = ['The user has a dog called Rex']
  expect(say('What do you know about me?')).toBe(
    'Here is what I remember about you:\n- Name: Ann\n- Preferences: hates coriander\n- The user has a dog called Rex\n\nSettings → Memory shows where each of these came from, and lets you correct or delete it.',
  )
  expect(say('Tell me what you know about dogs')).toBeUndefined()
})

test('nothing is called unknown that a model may find among the facts', () => {
  expect(say('What did I tell you about my sister?')).toContain('that was never mentioned')
  expect(say('What did I do wrong?')).toBeUndefined()
  // A stored language preference alone doesn't count as knowing the user, so the question is still
  // answered as unknown. The fact pushed next does count, and the same question then goes to a
  // model.
  state.facts = ['Preferred language: English']
  expect(say("What's my name?")).toContain('that was never mentioned')
  state.facts.push('The user is called Robert')
  expect(say("What's my name?")).toBeUndefined()
})
