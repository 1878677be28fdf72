/*
 * Checks that toldOf passes over a message that carries a confirmation and takes the answer before
 * it.
 */
import { expect, test } from 'vitest'
import type { Message } from '#core/records'
import { toldOf } from '#turn/others/anew/which-line/answer-meant'

test('what was only asked before something was deleted tells no hour', () => {
  const say = (content: string, more: object = {}) => ({ role: 'assistant', content, ts: 1, ...more }) as Message
  const confirm74 = { id: 'q', resolved: 'do', buttons: [] }
  // Being the later one, the question would win with Thursday, 10:00 if toldOf did not skip it.
  const messages = [say('It is on Friday at 15:00.'), say('Delete it? Dentist · Thursday, 10:00', { confirm74 })]
  expect(toldOf('', { messages }, (answer) => answer)?.told).toBe('It is on Friday at 15:00.')
})
