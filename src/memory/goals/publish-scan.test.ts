/*
 * Holds the scan to both sides: the first table must be found, each text with its exact kind, and
 * the second must pass although it is full of numbers and of words like key, secret and password.
 * The last test fixes the sentence that the user reads.
 */
import { expect, test } from 'vitest'
import { publishCheck105, scanPublish105 } from '#memory/goals/publish-scan'

// The repeats bring the texts to the lengths that the patterns ask for: AKIA needs 16 signs after
// it and gets 8 × 2, and the last row has 8 × 4 = 32, the fewest for a long string. The address
// followed by forty letters fits two kinds; the email address is expected because it is checked
// first.
test.each([
  [`It calls sk-${'a1'.repeat(10)} first`, 'a key or token'],
  [`xoxb-${'12ab-'.repeat(3)}`, 'a key or token'],
  [`ghp_${'x1'.repeat(12)}`, 'a key or token'],
  [`AKIA${'Q7'.repeat(8)}`, 'a key or token'],
  ['Log in with password: hunter', 'a password or key'],
  ['Das Passwort: geheim12', 'a password or key'],
  ['api_key=abcdef', 'a password or key'],
  ['secret = s3cr3t-thing', 'a password or key'],
  ['Write to ann@mail.example', 'an email address'],
  [`ann@mail.example ${'a'.repeat(40)}`, 'an email address'],
  ['Call +43 660 123 45 67', 'a phone number'],
  ['Ruf an: 0660/1234567 oder 0316 123456789', 'a phone number'],
  ['(555) 123-4567', 'a phone number'],
  ['a1b2c3d4'.repeat(4), 'a long secret-looking string'],
])('%s is found as %s', (text, kind) => {
  expect(scanPublish105(text)).toBe(kind)
})

// Many of these come close to a phone number, which takes nine digits. "2026-06-30 09" alone has
// ten, and passes only because dates are replaced before the digits are counted. Commas end a run
// of digits, so 1,000,000,000 passes without such a rule.
test.each([
  'An app that tells when the bins go out',
  'Ready by 2026-06-30, or on 30.6.2026 at 14:30',
  'Open from 2026-06-30 09:00 to 2026-07-02 18:00',
  'The years 2020-2026, and 2030 2031 2032',
  'A market of 1.500.000.000 Euro',
  'It makes 1,000,000,000 steps a year',
  'Task-management for desk-organisers, with a risk-assessment',
  'The secret: patience',
  'Nobody needs a password any more',
  'What is the key to a good bread? Time.',
  'A token economy for the kindergarten: 10 stickers = 1 ice cream',
  'Rooms 101, 102, 103 and 104; then 201 and 202',
  '1. Buy wood\n2. Saw it\n3. 12 screws\n4. 10 nails',
  'Listen at 44100 Hz, 16 bit',
  'Pi is 3.14159',
  'Ein Kochbuch mit 365 Rezepten für 24,90 €',
  '一个提醒倒垃圾的应用，每周二和周五',
  'Visit vexora.example/ideas to vote',
  '@home concerts for neighbours',
  'A 1234567 page book',
  'Colours #aabbcc and #112233',
])('ordinary words may be published: %s', (text) => {
  expect(scanPublish105(text)).toBe('')
})

test('whoever is refused hears what to remove, and not the thing itself', () => {
  expect(publishCheck105({ title: 'Club', body: 'Ask ann@mail.example' })).toBe(
    'This idea cannot be published — it contains an email address. Remove that and try again, or save it as a new version.',
  )
})
