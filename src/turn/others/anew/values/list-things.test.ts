/*
 * Checks how things are put on or taken off a list when a stranger's text has been read in the
 * chat. Each case builds a one-answer chat and compares what the model wrote, `first`, with that
 * answer.
 */
import { expect, test } from 'vitest'
import type { Chat } from '#core/records'
import type { Gap } from '#turn/others/anew/values/fill-text'
import { thingsToAdd, thingsToTake } from '#turn/others/anew/values/list-things'

/** In a chat where a stranger has had a say. */
const read = (content: string): Gap['turn'] => {
  const chat = { id: 'c', othersRead: true, messages: [{ role: 'assistant', content, ts: 1 }] } as unknown as Chat
  return { chat } as Gap['turn']
}

// Two of the first three things were read, and 2 * 2 >= 3 keeps just those; of the fruit none was,
// so all stay. Plain milk gives way to the answer's own “milk without lactose”.
test.each([
  ['<it> for 8 people', '400 g flour, 4 eggs, 3 gift cards', '400 g flour, 4 eggs'],
  ['<it>', 'apples, pears, plums', 'apples, pears, plums'],
  ['<it>', 'flour, milk', 'flour, milk without lactose'],
])(
  '“%s” of “%s” puts %s on the list: what was read, or all where the answer has named hardly any',
  (value, first, things) => {
    const turn = read('200 g flour and 2 eggs, milk without lactose.')
    const order = { wish: { name: 'list' }, found: { way: 'add' } } as unknown as Gap['order']
    expect(thingsToAdd({ order, column: 'what', value, first, own: '', turn, lines: null })).toBe(things)
  },
)

// Milk is missing from the answer, so it goes only where `own` names it.
test.each([
  ['<that>', '', 'candles, bread'],
  ['<that>', 'the milk is out, take that off', 'milk, candles, bread'],
  ['that', '', 'candles, bread'],
])('“%s” takes off what an answer or the message itself (%s) names: %s', (value, own, things) => {
  const turn = read('Jo brings the candles and the bread.')
  const order = { wish: { name: 'list' }, found: { way: 'remove' } } as unknown as Gap['order']
  expect(thingsToTake({ order, column: 'what', value, first: 'milk, candles, bread', own, turn, lines: null })).toBe(
    things,
  )
})
