import { expect, test } from 'vitest'
import { forModels, mendedAfter, noteConfided, withoutConfided, withoutSecrets } from '#chats/writing/secrets.soon'
import { confidedTo, spare } from '#chats/writing/strike-out-secrets'

test('what was struck out is known to this page alone, also of a part of the message', () => {
  const message = withoutConfided('My locker code is 4471. The wifi password is Bergsee!2024')
  expect(message).toBe('My locker code is ••••••. The wifi password is ••••••')
  expect(confidedTo(message)).toEqual(['4471', 'Bergsee!2024'])
  expect(confidedTo(message, 'The wifi password is ••••••')).toEqual(['Bergsee!2024'])
  expect(confidedTo('My PIN is ••••••')).toEqual([])
})

test.each([
  ['sorry, 4417', 'sorry, ••••••'],
  ['nee, 4417', 'nee, ••••••'],
  ['4417, not 4471', '••••••, not 4471'],
  ['they changed it, 4417 now', 'they changed it, •••••• now'],
  ['lo han cambiado, ahora es 4417', 'lo han cambiado, ahora es ••••••'],
  // These are none.
  ['no, 15', 'no, 15'],
  ['wake me at 0630', 'wake me at 0630'],
  ['no, 5000 people', 'no, 5000 people'],
])('right after a code, “%s” is told to models as “%s”', async (text, told) => {
  const before = withoutConfided('My locker code is 4471')
  expect(withoutConfided(text, false, await mendedAfter(before, text))).toBe(told)
  expect(withoutConfided('sorry, 4417')).toBe('sorry, 4417')
})

test('a password that was told before is known again where somebody signs in, and is a word elsewhere', () => {
  withoutConfided('Open club.example, user ann, pw sunflower')
  expect(withoutConfided('And my points at club.example? Still ann with sunflower')).not.toContain('sunflower')
  expect(withoutConfided('When do I plant a sunflower?')).toContain('sunflower')
})

test('a password that was told before still locks a file, and is told to guests', () => {
  withoutConfided('My wifi password is Lark-7-ferries')
  const orders = ['Make a QR code for the wifi, password Lark-7-ferries', 'Tell Tom that it is Lark-7-ferries']
  expect(orders.map((order) => withoutConfided(order))).toEqual(orders)
})

test('a password of an earlier message is in nothing that a model reads, and that of a file is', () => {
  noteConfided('club.example login: ann pw: Moss_5519x, whats my balance')
  noteConfided('Zip my photos with the password Lark-7-ferries')
  expect(forModels('Asked: "pw: Moss_5519x". Zip with Lark-7-ferries.')).toBe(
    'Asked: "pw: ••••••". Zip with Lark-7-ferries.',
  )
})

test('what is no password after all reaches a model, also in a part of its message', () => {
  const message = 'Open forum.example and answer there: the password is friend'
  expect(withoutSecrets(message)).not.toContain('friend')
  expect(spare(withoutConfided(message))).toBe(message)
  expect([withoutConfided(message), withoutSecrets(message)]).toEqual([message, message])
  expect(withoutConfided('Find a friend at forum.example')).toContain('friend')
  expect(withoutSecrets('the password is friend')).toBe('the password is friend')
  expect(withoutSecrets('the password is sunflower')).not.toContain('sunflower')
})
