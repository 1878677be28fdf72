/*
 * Pins down how one message reads by where it goes: on screen or copied, said aloud, or handed on.
 * Speech adds what the app says beside the answer, while handing on leaves that out and adds only
 * fixed warnings.
 */
import { expect, test } from 'vitest'
import { answerText, spokenText, toHandOn } from '#chats/messages/answer-text'
import { says } from '../../../tests/support/conversation'

test('of a finished app the link among its buttons is copied, and not said aloud', () => {
  const message = says(
    'assistant',
    'It is [ready](https://a.example).\n\n[[ZIP]] [Open in a tab](https://app.example/1)',
  )
  expect(answerText(message)).toContain('[Open in a tab](https://app.example/1)')
  // Only a link right behind the app's mark is dropped, so the one in the sentence stays.
  expect(spokenText(message).trim()).toBe('It is [ready](https://a.example).')
})

test('what the app itself knows of the matter is said aloud as well, whoever has written the answer', () => {
  const message = says('assistant', 'Yes, at ten.', { byRecord: 'By my record: Not sent.' })
  expect([answerText(message), spokenText(message)]).toEqual([
    'Yes, at ten.',
    'Yes, at ten.\n\nBy my record: Not sent.',
  ])
})

test('who had a say before an answer is said aloud once, and handed on with none', () => {
  const hadRead = { of: [{ name: 'ben@lake.example' }], line: 'I had also read the mail of ben@lake.example.' }
  const message = says('assistant', 'Yes, at ten.', { hadRead })
  expect(spokenText(message)).toBe(`Yes, at ten.\n\n${hadRead.line}`)
  // With `isAsBefore` set, the line is left out of speech, since an earlier answer has said it.
  const next = says('assistant', 'At noon.', { hadRead: { ...hadRead, isAsBefore: true } })
  expect([spokenText(next), toHandOn(message)]).toEqual(['At noon.', 'Yes, at ten.'])
})

test('whoever is handed an answer reads once that its site may be from somebody else', () => {
  const message = says('assistant', 'Pay the fee at parcel-fee.example.', { siteOfOthers: true })
  const handed = toHandOn(message)
  expect(handed).toMatch(/^Pay the fee at parcel-fee\.example\.\n\nBefore you pay or sign in: the site/)
  // A warning that the text already contains is filtered out, so handing on twice adds nothing.
  expect(toHandOn(message, handed)).toBe(handed)
})
