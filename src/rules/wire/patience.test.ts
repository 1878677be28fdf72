/*
 * Keeps the relay's waits inside the page's: 12,000 + 5,000 = 17,000 stays below 30,000 - 10,000 =
 * 20,000.
 */
import { expect, test } from 'vitest'
import { PATIENCE } from '#rules/wire/patience'

test('the relay has found a silent server out, and asked the next one, before the page gives up', () => {
  const { relay, page } = PATIENCE
  expect(relay.silence + relay.list).toBeLessThan(page.silence - 10_000)
  expect(relay.signs).toBeLessThan(page.silence)
  expect(relay.look).toBeLessThan(page.look)
})
