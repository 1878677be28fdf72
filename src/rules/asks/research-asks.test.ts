/*
 * Feeds one made-up model reply through the parser, then the two replies that hold no plan: a
 * plain "none" gives null, while prose gives an empty list.
 */
import { expect, test } from 'vitest'
import { readPlan } from '#rules/asks/research-asks'

test('a plan is read from lines, however a small model has dressed them', () => {
  const plan =
    '1. Which kinds are there? | heat pump types\n- **What do they cost?** | "heat pump cost"\nThat is my plan.'
  // Queries are compared in lower case, so "Again?" replaces the earlier cost question but keeps
  // its place.
  expect(readPlan(`Here it is:\n${plan}\n* Again? | Heat pump cost`)).toEqual([
    { asks: 'Which kinds are there?', query: 'heat pump types' },
    { asks: 'Again?', query: 'Heat pump cost' },
  ])
  expect(readPlan('NONE.')).toBeNull()
  expect(readPlan('I would look at costs.')).toEqual([])
})
