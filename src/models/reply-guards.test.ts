import { describe, expect, test } from 'vitest'
import { isProviderNotice66 } from '#models/provider-notices'
import {
  isGreetingReply,
  isPlumbingReply,
  isProviderErrorRefusal81,
  isSubstantiveAsk,
  isTaskRefusal,
} from '#models/reply-guards'

test.each([
  ['Please raise the Key Budget at enter.pollinations.ai', true],
  ['FREE_LIMIT', true],
  ['free_limit is the name of the constant.', false],
  ['{"error":{"code":"insufficient_quota"}}', true],
  ['The error insufficient_quota means that your account has no credit left.', false],
  ['The film reached its budget within a week.', false],
  ['Blue.', false],
  ['', false],
])('"%s" is a notice about an account: %s', (reply, expected) => {
  expect(isProviderNotice66(reply)).toBe(expected)
  expect(isProviderNotice66('x'.repeat(500) + reply)).toBe(false)
})

describe('an error or a refusal in place of an answer', () => {
  test.each([
    ['Rate limit exceeded. Try again later.', 0, 'Sky?', true],
    ['Sorry, the service is temporarily unavailable', 599, 'Sky?', true],
    ['Sorry, the service is temporarily unavailable', 600, 'Sky?', false],
    ['The limit reached by most swimmers', 199, 'How far can people swim?', true],
    ['The limit reached by most swimmers', 200, 'How far can people swim?', false],
    ['HTTP status 429', 0, 'Sky?', true],
    ['400 + 29 = 429', 0, 'What is 400 plus 29?', false],
    ['That makes 429 in all.', 0, 'Add it up', false],
    ['It means "too many requests": try again later.', 0, 'What does 429 mean?', false],
    ['The server is overloaded, try again later.', 0, 'Why do I read "service unavailable"?', false],
    ['I cannot create that file.', 0, 'Make a file', true],
    ["Sorry, I can't help with that.", 0, 'What is error 503?', true],
    ["Unfortunately I can't send it.", 0, 'Send it', true],
    ["I can't believe it's 2025.", 0, 'Happy new year', false],
    ['  ', 0, 'Sky?', false],
  ])('"%s" (%d characters) after "%s": %s', (start, length, asked, expected) => {
    expect(isProviderErrorRefusal81(start.padEnd(length, '.'), asked)).toBe(expected)
  })

  test('only a model that declines has answered', () => {
    expect(isTaskRefusal(" I won't write that.")).toBe(true)
    expect(isTaskRefusal('Rate limit exceeded.')).toBe(false)
    expect(isTaskRefusal('I cannot write that letter.', 'Write a letter')).toBe(true)
  })
})

test.each([
  ['Here it is: [TOOL RESULTS — SEARCH] …', true],
  ['Live results for: tea', true],
  ['**Live results for:** tea\n\nGreen tea', false],
  ['{ "query" : "tea"}', true],
  ["{'engine': 'x'}", true],
  ['Send this:\n```json\n{"query": "tea", "engine": "x"}\n```\nand wait.', false],
  ['The query engine: how it works', false],
])('"%s" is the app talking to itself: %s', (reply, expected) => {
  expect(isPlumbingReply(reply)).toBe(expected)
})

test.each([
  ['Hello! How can I help you today?', true],
  ['Sure, I can help with that.', true],
  ['How may I help? 😊', true],
  ['Feel free to let me know if you need anything else!', true],
  ["Got it. I'm Vexora, your personal assistant. Let me know how I can help.", true],
  ["Hello! I'm Vexo AI.", true],
  ['Hi there', false],
  ['Hello, the answer is 42.', false],
  ["I'm Vexora. The capital of France is Paris.", false],
  ['I can help: use a longer spoon.\n```\nspoon()\n```', false],
  ['The museum is open until 5. Here to help: the guides.', false],
  ['', false],
])('"%s" is a mere greeting: %s', (reply, expected) => {
  expect(isGreetingReply(reply)).toBe(expected)
  expect(isGreetingReply(reply.padEnd(241, '!'))).toBe(false)
})

test.each([
  ['hi', false, false],
  ['Introduce yourself.', false, false],
  ['Good afternoon !!', false, false],
  ['what is 2+2?', false, false],
  ['What colour is the sky?', false, true],
  ['', true, true],
])('"%s" (files: %s) asks for something: %s', (message, hasFiles, expected) => {
  expect(isSubstantiveAsk(message, hasFiles)).toBe(expected)
})
