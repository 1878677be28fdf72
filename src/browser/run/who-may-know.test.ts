/*
 * Checks when somebody goes to a further address as themselves, by crossing what they want with
 * what was sent already. The answer turns to no only once every order has a site that took it, a
 * question remains, and the address belongs to none of those sites.
 */
import { expect, test } from 'vitest'
import { isForThemselves } from '#browser/run/who-may-know'
import { goalOf, taskOf } from '#browser/task/judging.fixture'
import type { Sent } from '#browser/task/task-record'

const order = { ...goalOf('Book the sauna'), changes: true as const }
const question = goalOf('When does the pool open?')
const taken = {
  id: 1,
  label: 'Book',
  to: 'sauna.example',
  weight: 'deed',
  question: '?',
  says: '',
  status: 200,
} as const
const pool = 'https://pool.example/'

// “Book” and “Pay” went to the same site, so they make one taker for two orders, and one order is
// still open.
test.each<[string, boolean, Parameters<typeof taskOf>[1], Partial<Sent>[], string]>([
  ['where their order was taken elsewhere, and they only ask', false, [order, question], [{}], pool],
  ['where nothing was ordered yet', true, [order, question], [], pool],
  ['where their order was refused', true, [order, question], [{ isTaken: false }], pool],
  ['at the site that has taken it', true, [order, question], [{}], 'https://my.sauna.example/'],
  ['for the second of two orders', true, [order, order], [{}], pool],
  [
    'for the second of two orders, of which the first took two steps',
    true,
    [order, order, question],
    [{}, { id: 2, label: 'Pay' }],
    pool,
  ],
  ['at a site that nobody has named, such as that of a bank', true, [order, question], [{}], ''],
])('somebody goes in as themselves %s: %s', (_, isSo, goals, sent, url) => {
  const task = taskOf('Book the sauna, and tell me when the pool opens', goals)
  // The row comes last, so that it can set isTaken to false.
  task.sent = sent.map((one) => ({ ...taken, isTaken: true, ...one }))
  expect(isForThemselves(task, url)).toBe(isSo)
})
