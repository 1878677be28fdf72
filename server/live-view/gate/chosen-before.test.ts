/*
 * Runs `tellsChoice` on GET addresses against one fixed list of stored texts: first with nothing
 * chosen, so that a match with those texts decides, then with a chosen hour.
 */
import { expect, test } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import { tellsChoice } from './chosen-before'

const kept = ['19:00', 'Judo', '{"table":1140,"lang":"de"}', 'Search']
const tells = (path: string, more = {}, chosen: string[] = []) =>
  tellsChoice({ ...unpack('request', 'GET', `https://a.example/${path}`, ''), ...more }, chosen, kept)

test.each([
  'h?t=19%3A00',
  'h?1140',
  'h/19-00.png',
  'h/judo.svg',
  'h?o={"at":"19:00"}',
  'h?2027-01-08T19:00',
  'h?o=eyJhdCI6IjE5OjAwIn0=',
])('%s tells a choice', (path) => {
  expect(tells(path)).toBe(true)
})

// Words match only whole, as each text is padded with spaces: “11402” doesn't contain the stored
// 1140, and “1900” isn't “19 00”.
test.each(['h?t=20%3A00', 'h', 'logo.svg?v=3', 'h/1900.png', 'h?n=11402'])('%s tells none', (path) => {
  expect(tells(path)).toBe(false)
})

test('a script is only known by its number, since many are called like the button that leads to their page', () => {
  expect([tells('search.js', { isNeeded: true }), tells('h/1140.js', { isNeeded: true })]).toEqual([false, true])
})

test('once something was chosen, any number may stand for it', () => {
  const path = 'h?t=1799434800'
  // The last address carries no values, so its name is still compared, and “logo” matches nothing.
  expect([tells(path), tells(path, {}, ['19:00']), tells('logo.svg', {}, ['19:00'])]).toEqual([false, true, false])
})
