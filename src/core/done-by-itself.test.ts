/*
 * Tests the log of what ran unasked through its public calls: when a repeat counts, how many rows
 * and how much text are kept, what is refused, and what is read from a damaged log. Each test
 * begins with freshState, and the first one sets the clock by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { VexoraActivity102 as activity } from '#core/done-by-itself'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

test('a repeat counts again after five minutes, and at once for another chat', () => {
  state.chats.a = newChat('Tea', { id: 'a' })
  const clock = vi.spyOn(Date, 'now').mockReturnValue(1000)
  const isNew = (chatId: string | null) => activity.record('reminder', ' Tea ', chatId) !== null
  expect([isNew('a'), isNew('a'), isNew(null)]).toEqual([true, false, true])
  // 299,999 ms after the first row is still a repeat; at 301,000 exactly 300,000 have passed and
  // it counts.
  clock.mockReturnValue(300_999)
  expect(isNew('a')).toBe(false)
  clock.mockReturnValue(301_000)
  expect(isNew('a')).toBe(true)
  // The two rows of the same moment keep their stored order, the later one in front.
  expect(activity.read().map(({ at, text, chatId }) => [at, text, chatId])).toEqual([
    [301_000, 'Tea', 'a'],
    [1000, 'Tea', null],
    [1000, 'Tea', 'a'],
  ])
  activity.clear()
  expect(activity.read()).toEqual([])
})

test('the last hundred rows are kept, long texts shortened', () => {
  expect(activity.record('routine', 'x'.repeat(200))?.text).toBe(`${'x'.repeat(119)}…`)
  // With the long text before them these make 101 rows, so that one falls off the end.
  for (let index = 0; index < 100; index += 1) activity.record('routine', `Run ${index}`)
  expect(activity.read()).toHaveLength(100)
  expect(activity.read().at(-1)?.text).toBe('Run 0')
})

test('other kinds, blank texts and temporary chats leave no row', () => {
  state.chats.t = newChat('Temporary chat', { id: 't', ephemeral: true })
  // The cast gets a kind past the type that the check at run time must refuse.
  activity.record('build' as 'routine', 'A build')
  activity.record('routine', ' ')
  activity.record('permission', 'Asked for the camera', 't')
  expect(localStorage.getItem(activity.KEY)).toBeNull()
})

test.each([
  ['{broken', []],
  ['{"v":2,"rows":[]}', []],
  ['{"v":1,"rows":[null,{"at":1,"kind":"routine","text":"a"},{"at":2,"kind":"old","text":"b"}]}', ['a']],
  ['{"v":1,"rows":[{"at":1,"kind":"routine","text":"a"},{"at":2,"kind":"routine","text":"b"}]}', ['b', 'a']],
])('of a stored log only good rows are read: %s', (stored, texts) => {
  localStorage.setItem(activity.KEY, stored)
  expect(activity.read().map(({ text }) => text)).toEqual(texts)
})
