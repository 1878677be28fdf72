/*
 * Checks who receives a pasted code and how long waits and codes last. Each test has a store of
 * its own and passes its times as plain numbers, so no clock is involved.
 */
import { expect, test } from 'vitest'
import {
  CODE_TTL107,
  codeWaitMarker107,
  createCodeStore107,
  expireCodes107,
  feedCode107,
  peekCode107,
  registerWait107,
} from '#browser/task/code-store'

const wait = (taskId: string, chatId: string, at: number, host = `${taskId}.example`) => ({ taskId, chatId, host, at })

test('a code goes to the task of its own chat, else to the one that has waited longest', () => {
  const store = createCodeStore107()
  expect(feedCode107(store, '1234', 'x', 5)).toBeNull()
  registerWait107(store, wait('one', 'a', 20))
  registerWait107(store, wait('two', 'b', 10))
  // Task one waits in chat a, so it gets the code although two has waited longer, since 10 against
  // 20.
  expect(feedCode107(store, ' 1234 ', 'a', 30)?.taskId).toBe('one')
  expect(feedCode107(store, '5678', 'elsewhere', 30)?.taskId).toBe('two')
  expect([peekCode107(store, 'one'), peekCode107(store, 'two')]).toEqual(['1234', '5678'])
  expect(feedCode107(store, ' ', 'a', 30)).toBeNull()
})

test('a task waits once, and neither wait nor code outlives ten minutes', () => {
  const store = createCodeStore107()
  registerWait107(store, wait('one', 'a', 0))
  registerWait107(store, wait('one', 'a', 100))
  feedCode107(store, '1234', 'a', 100)
  expect(store.waits).toHaveLength(1)
  expect(codeWaitMarker107(store)).toContain('a sign-in code on one.example.')
  // Both the second wait and the code date from 100. At 600100 their age is exactly the limit and
  // they stay; one millisecond later both are gone.
  expireCodes107(store, 100 + CODE_TTL107)
  expect(peekCode107(store, 'one')).toBe('1234')
  expireCodes107(store, 101 + CODE_TTL107)
  expect([peekCode107(store, 'one'), codeWaitMarker107(store)]).toEqual(['', ''])
})
