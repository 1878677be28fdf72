/*
 * Checks when a newly made answer takes the place of an older one and when it is turned away.
 * Before each test a fresh chat holds one question and one answer, and that answer is already
 * armed as the target, so most tests begin at the commit. The outcome is read from the same
 * message objects, because the exchange rewrites the old answer in place. The last test arms
 * through the choice of a model instead.
 */
import { beforeEach, expect, test } from 'vitest'
import { armRegen177, commitRegenCandidate177, regenWithModel156 } from '#chats/messages/answer-anew'
import { showAnswer } from '#chats/messages/answer-versions'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

let chat: Chat
let question: Message
let answer: Message

beforeEach(() => {
  openPage()
  chat = savedChat('a', ['Name a bird', 'Robin'])
  ;[question, answer] = chat.messages as [Message, Message]
  answer.sources = [{ url: 'https://birds.example' }]
  // Arming notes the answer's id and its text “Robin”. The commit compares both, so whatever a
  // test changes afterwards counts as done by the user meanwhile.
  armRegen177(chat, answer, question)
})

const says = (content: string, more: Partial<Message> = {}): Message => ({ role: 'assistant', content, ts: 1, ...more })
const notices = () => document.querySelector('#notify20')?.textContent ?? ''

test('a new answer takes the old one’s place, which stays as its first version', () => {
  answer.truncated = true
  answer.translation20 = { text: 'Rotkehlchen', lang: 'de' }
  expect(commitRegenCandidate177(chat, says('Wren'), question)).toBe(true)
  expect(chat.messages).toHaveLength(2)
  expect(answer).toMatchObject({ content: 'Wren', answerVersions71: ['Robin', 'Wren'], answerVersionIdx71: 1 })
  expect(answer.answerSources71).toEqual([[{ url: 'https://birds.example' }], []])
  // The chain yields undefined only if none of the three holds a value, so one check covers the
  // old answer's marks and the used-up target.
  expect(answer.truncated ?? answer.translation20 ?? chat.regenTarget177).toBeUndefined()
})

test('files and pictures go with the answer that brought them', () => {
  Object.assign(answer, {
    pdfName: 'Robin.pdf',
    pdfStoreId76: 'robin',
    reactions105: { counts: { heart: 1 }, mine: [] },
  })
  commitRegenCandidate177(chat, says('', { imageUrl: 'wren.png' }), question)
  expect(answer).toMatchObject({ content: '', imageUrl: 'wren.png', reactions105: { counts: { heart: 1 } } })
  expect(answer).not.toHaveProperty('pdfName')
  // Read anew, as after a reload.
  const stored = structuredClone(answer)
  // The order matters: place 0 is shown first, and -1 finds no text and returns before it changes
  // anything, so version 0 still stands for the checks below.
  expect([showAnswer(stored, 0), showAnswer(stored, -1)]).toEqual([true, false])
  expect(stored).toMatchObject({ content: 'Robin', pdfName: 'Robin.pdf', pdfStoreId76: 'robin' })
  expect(stored).not.toHaveProperty('imageUrl')
  showAnswer(stored, 1)
  expect(stored).toMatchObject({ content: '', imageUrl: 'wren.png' })
})

test('an answer that is none leaves everything as it was, and the user is told', () => {
  const failure = 'Temporary issue. Send again — Vexora rotates providers and tools.'
  // True means that the answer has been dealt with, not that it was taken: the caller must not
  // append it.
  expect(commitRegenCandidate177(chat, says(failure), question)).toBe(true)
  expect(chat.messages.map(({ content }) => content)).toEqual(['Name a bird', 'Robin'])
  expect(answer.answerVersions71 ?? chat.regenTarget177).toBeUndefined()
  expect(notices()).toContain('That new reply did not come through — your previous answer is still there.')
})

// Each case returns the turn to commit with. The target is cleared before these checks, so a
// refusal uses it up, too.
test.each<[string, () => Message]>([
  ['the answer of another turn', () => ({ ...question, id20: 'other', id: 'other' })],
  [
    'an answer whose place shows another version by now',
    () => {
      // The armed text was “Robin”, so the comparison with “Finch” fails.
      answer.content = 'Finch'
      return question
    },
  ],
  [
    'an answer whose place has been deleted',
    () => {
      chat.messages.pop()
      return question
    },
  ],
])('%s is appended as usual', (_, prepare) => {
  const turn = prepare()
  expect(commitRegenCandidate177(chat, says('Wren'), turn)).toBe(false)
  expect(answer.answerVersions71 ?? chat.regenTarget177).toBeUndefined()
})

test('another model answers the same message in the place of the old answer', () => {
  Object.assign(state, { chats: { a: chat }, currentChatId: 'a' })
  const tried: Message[] = []
  late.retrySend20 = (message) => void tried.push(message)
  regenWithModel156(question, 'openai')
  expect([chat.model76, chat.regenTarget177?.id20, tried]).toEqual(['openai', answer.id20, [question]])
  // This message isn't in the chat, so the call returns before it sets the model: “openai” stays,
  // and nothing more is sent.
  regenWithModel156(says('gone'), null)
  expect([chat.model76, tried.length]).toEqual(['openai', 1])
})
