import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import type { AnsweringTurn } from '#turn/context'
import { memoryAnswers } from '#turn/memory-answers'
import { freshState } from '../../tests/support/fresh-state'

const rex = 'The user has a dog called Rex'
const allergy = 'The user is allergic to almond milk'
const boat = 'The boat is called Grey Heron'

beforeEach(() => {
  freshState()
  state.facts = [rex, allergy, boat]
})

function say(text: string): string | undefined {
  const chat = newChat('Any', { messages: [{ role: 'user', content: text, ts: 1 }] })
  const answer = { role: 'assistant', content: '', ts: 2 }
  memoryAnswers({ text, chat, answer, files: [], generation: { recall: [] } } as unknown as AnsweringTurn)
  return chat.messages[1]?.content
}

test.each([
  ['Can I use almond milk instead of butter?', [rex, allergy, boat]],
  ['The cake takes almond milk instead of butter.', [rex, allergy, boat]],
  ['Is Burma now called Myanmar?', [rex, allergy, boat]],
  ['Correction: it was called Grey Heron. It is now called Lumen.', [rex, allergy, 'It is now called Lumen']],
  ['My dog is now called Max', [allergy, boat, 'My dog is now called Max']],
])('"%s" leaves %j', (text, facts) => {
  say(text)
  expect(state.facts).toEqual(facts)
})

test('what is stored is told to whoever asks for it, and for nothing else', () => {
  expect(say('What do you know about me?')).toContain(`- ${rex}`)
  expect(say('Tell me what you know about dogs')).toBeUndefined()
  expect(say('What did I tell you about my sister?')).toContain('that was never mentioned')
  expect(say('What did I do wrong?')).toBeUndefined()
})
