import { expect, test } from 'vitest'
import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { lvObs29, olderObs31 } from '#models/told-of-browser-tasks'

const after = (lvTask?: object): Message => ({ role: 'assistant', content: '', ts: 1, lvTask: lvTask as BrowserTask })
const outcomeOf = (task: object) => /^Outcome: (.*)$/m.exec(lvObs29(after(task)))?.[1]

test('a task tells where it was, how it ended and what it saw, from the place where the answer stood', () => {
  const task = {
    url: 'https://shop.test/tea',
    status: 'completed',
    found14: ['Green tea costs 4 euros', 'response complete', ''],
    lines: ['Opened the shop', 'Searched', 'Read', 'Response complete', 'Compared'],
    finalSnapText21: 'Menu\n\nBasket\n  Green tea costs 4 euros a box \nNext\t page\n1\n2\n3\n4\n5',
  }
  expect(lvObs29(after(task)).split('\n').slice(1)).toEqual([
    'URL: https://shop.test/tea',
    'Outcome: completed',
    'Found: Green tea costs 4 euros',
    'Page text seen: Green tea costs 4 euros a box Next page 1 2 3 4',
    'Trail: Searched | Read | Compared',
  ])
})

test('what a task does not have is left out', () => {
  expect(
    lvObs29(after({ status: 'failed' }))
      .split('\n')
      .slice(1),
  ).toEqual(['URL: (unknown)', 'Outcome: could not be finished'])
  expect(lvObs29(after())).toBe('')
})

test('a login wall is told only when the page has shown one', () => {
  const waits = { status: 'needs-you', wallKind77: 'sign-in' }
  const walled = /a login wall/
  expect(outcomeOf({ ...waits, finalSnapText21: 'Please Sign in' })).toMatch(walled)
  expect(outcomeOf({ ...waits, url: 'https://a.test/Login?x' })).toMatch(walled)
  expect(outcomeOf({ ...waits, url: 'https://a.test/home', finalSnapText21: 'Welcome' })).toMatch(
    /waiting for the user/,
  )
})

test.each([
  ['payment', undefined, /payment step/],
  ['paused', undefined, /not connected/],
  ['', 'Choose a seat', /a step in the page: Choose a seat$/],
  [undefined, undefined, /waiting for the user/],
])('a task that waits before "%s" (%s) says so', (wallKind77, wallWhy143, told) => {
  expect(outcomeOf({ status: 'needs-you', wallKind77, wallWhy143 })).toMatch(told)
})

test('the latest two observations outlast the recent messages', () => {
  const seen = ['first', 'second', 'third'].map((url) => after({ url, status: 'completed', lines: ['x'.repeat(900)] }))
  const recent = Array.from({ length: 14 }, () => after({ url: 'recent' }))
  const digest = olderObs31([...seen, after(), ...recent])
  expect(digest.match(/URL: \w+/g)).toEqual(['URL: second', 'URL: third'])
  expect(olderObs31(recent)).toBe('')
})
