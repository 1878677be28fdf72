/*
 * Checks what a browser task may tell the user, and when finished goals still don't make it done.
 * Hand-built tasks with goals, noted lines or a last page's text go straight into the functions,
 * and a stub stands in for the model. The cases follow an answer from picking lines, through
 * reading them off the last page or relaying a conversation, to wording it and holding its numbers
 * against the source.
 */
import { expect, test, vi } from 'vitest'
import {
  findingsOf,
  isBorneOut,
  lvComposeAnswer15,
  lvExtractAnswer21,
  lvPickFound18,
  lvRelayAnswer36,
  whyNotDone,
} from '#browser/task/findings'
import { goalOf, saying, taskOf } from '#browser/task/judging.fixture'

const france = 'what is the capital of France'

test('the best lines are told, and rather none than a menu', () => {
  const task = taskOf(france, [goalOf('See it', saying('Paris'), 'done')])
  expect(lvPickFound18(task, ['New Chat', 'What is the capital of France?', 'Shop', ''])).toEqual([])
  const lines = ['People also ask', 'It lies on the Seine', 'Paris is it', 'It has two million people', 'Old town']
  // Only "Paris" has been proved, so its line scores 1 and moves up from third place. The others
  // tie at 0 and keep their order, and the limit of three drops "Old town".
  expect(lvPickFound18(task, lines)).toEqual(['Paris is it', 'It lies on the Seine', 'It has two million people'])
})

test('what was not noted on the way stands around the words that proved a goal', () => {
  const far = Array.from({ length: 60 }, (_, place) => `Something else about number ${place} of them all`)
  const finalSnapText21 = ['Opening hours', 'Monday to Friday, 9 to 17', ...far].join('\n')
  const task = taskOf('when is the shop open?', [goalOf('See it', saying('monday to friday'), 'done')], {
    finalSnapText21,
  })
  // The proved line outranks the heading above it, though both lie within the stretch that is
  // read.
  expect(lvExtractAnswer21(task)[0]).toBe('Monday to Friday, 9 to 17')
  // The last page is searched only for a completed task; any other status tells just what was
  // noted.
  expect(findingsOf({ ...task, status: 'partly' })).toEqual([])
  expect(lvExtractAnswer21({ ...task, goals: [] })).toEqual([])
})

test('a long answer of a conversation is told whole', () => {
  const answer = Array.from({ length: 10 }, (_, place) => `Reason ${place}: *lakes* are deep`)
  const page = (lines: string[]) =>
    ['You: an older question', 'An older answer', 'You: why lakes?', ...lines].join('\n')
  const relay = (finalSnapText21: string) => lvRelayAnswer36(taskOf('ask why lakes', [], { finalSnapText21 }))
  expect(relay(page([...answer, 'People also ask', 'New Chat']))).toBe(answer.join('\n').replaceAll('*', '\\*'))
  // Three lines are one short of the four that make an answer long enough to relay.
  expect(relay(page(answer.slice(0, 3)))).toBe('')
  // Any page has many lines.
  expect(relay(answer.join('\n'))).toBe('')
})

// The digits on either side of the decimal mark are looked up separately: 39 and 90 are both in
// the fact, 49 is not. The last row has no wrong number, but its 959 characters exceed the limit
// of 900.
test.each([
  ['The red lamp costs 39.90 euros.', true],
  ['Die rote Lampe kostet 39,90 Euro.', true],
  ['红灯的价格是39.90欧元。', true],
  ['The red lamp costs 49.90 euros.', false],
  ['NONE', false],
  ['{"answer": "39.90 euros"}', false],
  ['Browserless says 39.90 euros.', false],
  ['It costs 39.90. '.repeat(60), false],
])('an answer in other words says no more than the page: %s', async (answer, isUsed) => {
  const ask = vi.fn(async () => ` ${answer}\n`)
  const composed = await lvComposeAnswer15(taskOf('what does it cost'), ['Red lamp: 39.90 euros'], ask)
  expect(composed).toBe(isUsed ? answer : null)
})

test('a small number may be a count, but no price', () => {
  // The 3 stands before no currency and goes unchecked, while 12 has two digits and must be found.
  expect(isBorneOut('There are 3 lamps, from 12 euros.', ['12 euros'])).toBe(true)
  expect(isBorneOut('Sie kostet nur 5 Euro.', ['Preis: 9 Euro'])).toBe(false)
  expect(isBorneOut('It costs 7.2 euros.', ['7.20 euros'])).toBe(true)
  expect(isBorneOut('It costs €9.', ['Price: 9.00 euros'])).toBe(true)
})

test('why a task is not done though its goals are', () => {
  const arrived = goalOf('Open it', { type: 'url', host: 'shop.example' }, 'done')
  const navVerified20 = { ok: true, reason: '' }
  const why = (instruction: string, more = {}) => whyNotDone(taskOf(instruction, [arrived], { navVerified20, ...more }))
  expect(why('open the shop')).toBe('')
  expect(why('open the shop', { navVerified20: { ok: false, reason: 'redirected' } })).toBe('redirected')
  // The destination is judged before any findings, so a missing check blocks even a task that asks
  // nothing.
  expect(why('open the shop', { navVerified20: undefined })).toBe('The requested destination was not verified.')
  expect(why(france)).toBe('The page did not provide a verified answer.')
  expect(why(france, { found14: ['Paris'] })).toBe('')
})
