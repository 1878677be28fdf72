/*
 * Checks when `wallIn` takes a page for one that waits for a passkey, from its text and its
 * elements.
 */
import { expect, test } from 'vitest'
import { wallIn } from '#browser/run/walls'
import type { Snapshot } from '#browser/task/record'

// The same word is no wall beside a field to type in, nor within an article of over 1,200
// characters.
test.each([
  ['Use your passkey to confirm it’s really you', '', 'passkey'],
  ['Verwende deinen Sicherheitsschlüssel', '', 'passkey'],
  ['Sign in to Shop\nUse your passkey instead', 'input', null],
  [`Your passkey and you\n${'A passkey takes the place of a password. '.repeat(30)}`, '', null],
  ['Lamps from 39 euros', '', null],
])('what only the user can do in a page: %s', (text, tag, wall) => {
  // The button is there in each row, so a button alone doesn't lift the wall.
  const elements = [{ i: 0, tag: 'button', text: 'Continue' }, ...(tag ? [{ i: 1, tag, text: 'E-mail' }] : [])]
  const page = { url: 'https://shop.example/', title: '', headings: [], walls: {}, text, elements }
  expect(wallIn(page as unknown as Snapshot)).toBe(wall)
})
