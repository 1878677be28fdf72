import { expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { asRead } from '#turn/orders/as-read'
import { allExchanged } from '#turn/others/data-in-texts'
import { expectLittleWork } from '../../../tests/support/hostile'

test('a text without blanks, or full of numbers, holds up no reminder', () => {
  const answers = ['路'.repeat(100_000), 'A'.repeat(100_000), 'take 12 tablets '.repeat(6000)]
  const text = 'Take 12 tablets at Mill Lane 9'
  for (const answer of answers)
    expectLittleWork(() => expect(allExchanged(answer, text, `${answer}\n${text}`)).toEqual([]))
})

const table = '| Name | Sum |\n|---|---|\n| Ida | 110 |\n| Max | 88 |'
const points = '- The roof is mended in May.\n- The rent stays.'

test.each([
  ['a table', 'mail that table to Ben', `Here it is:\n\n${table}\n\nShall I add Eva?`, 'Ida 110, Max 88', table],
  ['a list', 'mail that to Ben', `In short:\n${points}`, 'The roof is mended in May. The rent stays.', points],
  ['one row', 'mail Ben that', table, 'Max 88', 'Max | 88'],
])('%s goes out with its head', (_, own, content, text, sent) => {
  const messages = [{ role: 'assistant', content, ts: 1 }]
  expect(asRead(text, own, 'Ben', { id: 'c', messages } as Chat)).toBe(sent)
})
