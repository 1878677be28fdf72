import { expect, test } from 'vitest'
import { answerText, spokenText } from '#chats/answer-text'
import { says } from '../../tests/support/conversation'

test('of a finished app the link among its buttons is copied, and not said aloud', () => {
  const message = says(
    'assistant',
    'It is [ready](https://a.example).\n\n[[ZIP]] [Open in a tab](https://app.example/1)',
  )
  expect(answerText(message)).toContain('[Open in a tab](https://app.example/1)')
  expect(spokenText(message).trim()).toBe('It is [ready](https://a.example).')
})
