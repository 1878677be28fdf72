/*
 * Checks that withoutSaid strikes only passwords noted from messages about a site.
 */
import { expect, test } from 'vitest'
import { notePasswords, withoutSaid } from '#chats/said-passwords'

test('a password said for a site is in nothing that a model reads, and that of a file is', () => {
  notePasswords('club.example login: ann pw: Moss_5519x, whats my balance')
  // Neither an address nor a sign-in word, so nothing is noted.
  notePasswords('Zip my photos with the password Lark-7-ferries')
  expect(withoutSaid('Asked: "pw: Moss_5519x". Zip with Lark-7-ferries.')).toBe(
    'Asked: "pw: ••••••". Zip with Lark-7-ferries.',
  )
})
