/*
 * Runs whole status lines through lvScrub14 and compares the complete result, so spacing, leftover
 * brackets and a host that must stay as written are checked along with the swapped words.
 */
import { expect, test } from 'vitest'
import { lvScrub14 } from '#rules/pages/engine-names'

test.each([
  ['HyperBrowser is full', 'the browser is full'],
  ['It failed (Cloudflare)  again', 'It failed again'],
  ['Sorry (BrowserBindingError: code 7) · later', 'Sorry (the browser is busy) · later'],
  ['(no browser engine could open a session: 429)', '(the browsers are busy right now)'],
  ["blog.cloudflare.com doesn't answer", "blog.cloudflare.com doesn't answer"],
  ['Your browser is ready', 'Your browser is ready'],
])('"%s" is told as "%s"', (raw, told) => {
  expect(lvScrub14(raw)).toBe(told)
})
