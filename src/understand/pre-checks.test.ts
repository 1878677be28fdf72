/*
 * Checks what can be told from a message by its words, before any model is asked: a go-ahead, a
 * denied build, the name of a service, and the wishes that synthUnderstanding20 reads. Each test
 * starts from a fresh state and an empty chat, and then adds only the plan, browser, message or
 * build that its reading depends on.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { transitionConversationState20 } from '#talk/conversation'
import { approvalShaped20, negatedBuildTurn176, synthUnderstanding20, vaultSecondLook176 } from '#understand/pre-checks'
import { freshState } from '../../tests/support/fresh-state'

let chat: Chat

beforeEach(() => {
  freshState()
  chat = newChat()
  // These two lookups know just three names between them, so the tests on services depend on no
  // real list.
  late.apiService88 = (name) => (['github', 'google calendar'].includes(name) ? {} : null)
  late.vaultProvider87 = (name) => (name === 'groq' ? {} : null)
})

// “ok build it now for us” has six words, the most that are allowed. “go” and “build” may stand in
// a go-ahead but are none alone, and “thing” is no word of one.
test.each([
  ['yes', true],
  ['Yes!', true],
  ['go ahead please', true],
  ['Let’s go', true],
  ['ok build it now for us', true],
  ['ok, but first change the title', false],
  ['no, go ahead', false],
  ['wait, yes', false],
  ["don't start", false],
  ['go', false],
  ['build', false],
  ['sure thing', false],
  ['yes yes yes yes yes yes yes', false],
  ['', false],
])('"%s" is a go-ahead: %s', (text, approves) => {
  expect(approvalShaped20(text)).toBe(approves)
})

test('a denied build corrects an answer, where there is one', () => {
  // A hidden answer does not count as one to correct, so the first denial gives false until a
  // visible one is added.
  chat.messages = [{ role: 'assistant', content: 'Shall I build it?', ts: 1, hidden71: true }]
  expect(negatedBuildTurn176('This is not a build', chat)).toBe(false)
  chat.messages.push({ role: 'assistant', content: 'Shall I build it?', ts: 2 })
  expect(negatedBuildTurn176("Don't build anything, answer my question again", chat)).toBe(true)
  expect(negatedBuildTurn176("This isn't a build", chat)).toBe(false)
  // The denial is found here as well, but the order to build that buildVerb20 sees in the text
  // outweighs it.
  expect(negatedBuildTurn176("don't build an app, just fix your answer", chat)).toBe(false)
  expect(negatedBuildTurn176('I don’t build muscle easily, why?', chat)).toBe(false)
  // This begins like a denial, and only the word after “build” shows that it speaks of something
  // else. “Build up” below is turned down in the same way.
  expect(negatedBuildTurn176("It's not a build error", chat)).toBe(false)
  expect(negatedBuildTurn176("Don't build up my hopes", chat)).toBe(false)
  expect(negatedBuildTurn176('People do not build houses like that anymore.', chat)).toBe(false)
  // A denial after the first sentence counts only if its own sentence has at most six words; this
  // one has three.
  expect(negatedBuildTurn176("I only asked. Don't build anything!", chat)).toBe(true)
})

// Words are looked up singly and in pairs with the next one, so “google calendar” is found while
// “google” alone is not.
test.each([
  ['use my groq key', true],
  ['what is google calendar?', true],
  ['google it', false],
  ['', false],
])('"%s" names a service: %s', (text, names) => {
  expect(vaultSecondLook176(text)).toBe(names)
})

test('"yes" means a plan only where one waits for it', () => {
  expect(synthUnderstanding20('yes', chat)).toBeNull()
  // Both are needed: a staged plan and the stage that waits for its approval.
  transitionConversationState20(chat, { stagedPlan20: { files: [] }, stage: 'AWAITING_PLAN_APPROVAL' })
  expect(synthUnderstanding20('yes', chat)?.understanding.intent).toBe('build_authorization')
})

test('a browser is closed only where one is open; an address is gone to in any case', () => {
  expect(synthUnderstanding20('close the browser', chat)).toBeNull()
  // Closing needs a live browser message in the chat, while going to an address does not ask for
  // one.
  late.newestLiveBrowserMsg20 = () => ({ role: 'assistant', content: '', ts: 1 })
  expect(synthUnderstanding20('close the browser', chat)?.understanding.lifecycle?.action).toBe('close')
  expect(synthUnderstanding20('go to https://a.example/b now', chat)?.understanding).toMatchObject({
    intent: 'browser_lifecycle',
    lifecycle: { action: 'navigate', url: 'https://a.example/b' },
  })
  expect(synthUnderstanding20('https://a.example', chat)?.understanding).toMatchObject({
    intent: 'url_read',
    url: 'https://a.example',
  })
})

test('an order to build is one requirement, and none where a build exists', () => {
  chat.messages = [{ role: 'user', content: 'Build a chess game', ts: 1, id20: 'm1' }]
  // The spaces around the order are trimmed from claim and quote, and the source is the latest
  // message of the user.
  expect(synthUnderstanding20(' Build a chess game ', chat)?.understanding.requirements).toEqual([
    {
      claim_id: 'c1',
      type: 'purpose',
      polarity: 'POSITIVE',
      claim: 'Build a chess game',
      quote: 'Build a chess game',
      source_message_id: 'm1',
    },
  ])
  // The length is taken before trimming: 18 letters and spaces plus 2000 more are over the limit
  // of 2000.
  expect(synthUnderstanding20(`Build a chess game${' '.repeat(2000)}`, chat)).toBeNull()
  // One file name is enough for a build to exist, even if the file is empty.
  chat.buildJob = { files: { 'index.html': '' } }
  expect(synthUnderstanding20('Build a chess game', chat)).toBeNull()
})
