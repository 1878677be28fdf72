/*
 * Runs howTold on English, German and Spanish sentences and checks the quiet hours and the chat it
 * makes out, each time as for a watched price, where only a span that begins later than it ends
 * counts as quiet.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import type { Asked } from '#talk/given-to-branches'
import { howTold } from '#understand/branches/watch-how'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

test.each([
  ['tell me when it is cheaper, but not between 22 and 7', '22:00-07:00', ''],
  ['sag mir, wenn es billiger wird, aber nicht nachts', '22:00-07:00', ''],
  ['avísame cuando esté más barato, pero no entre las 22 y las 7', '22:00-07:00', ''],
  ['tell me when the price is not between 10 and 20', undefined, ''],
  ['tell me in the chat House when it is cheaper', undefined, 'House'],
  ['tell me when it is cheaper, in the chat House', undefined, 'House'],
  ['sag mir Bescheid im House-Chat', undefined, 'House'],
])('“%s” is silent %s, and told in “%s”', (text, quietHours, title) => {
  const house = newChat('House')
  state.chats[house.id] = house
  const how = howTold({ chat: newChat('Here'), text, said: text } as Asked, true)
  expect(how).toMatchObject({ ...(quietHours && { quietHours }), chat: { title: title || 'Here' } })
  // A row without hours adds nothing to the match above, so this line alone would notice quiet
  // hours made out of "between 10 and 20".
  expect(typeof how !== 'string' && how.quietHours).toBe(quietHours)
})
