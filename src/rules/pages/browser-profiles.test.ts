/*
 * Checks that profileSaid finds the profile a message names, in several languages, and hands back
 * the message without those words. The stored list settles whether a name is known, and whether an
 * unknown one counts at all.
 */
import { expect, test } from 'vitest'
import { profileSaid } from '#rules/pages/browser-profiles'

const own = ['shared', 'work', 'arbeit']

test.each([
  ['Open mail.example with my work profile', 'work', 'Open mail.example'],
  ['Using the profile work, open mail.example', 'work', 'open mail.example'],
  ['Öffne mail.example mit meinem Arbeitsprofil', 'arbeit', 'Öffne mail.example'],
  ['Öffne mail.example mit dem Profil „Work“ und lies die Post', 'work', 'Öffne mail.example und lies die Post'],
  ['Abre mail.example con mi perfil work', 'work', 'Abre mail.example'],
  ['用我的work配置打开 mail.example', 'work', '打开 mail.example'],
  ['Open mail.example with the shared profile', 'shared', 'Open mail.example'],
])('%s: %s', (text, name, rest) => {
  expect(profileSaid(text, own)).toEqual({ name, isKnown: true, rest })
})

test('a profile that nobody has made is told from other profiles', () => {
  expect(profileSaid('Open mail.example with my private profile', own)).toMatchObject({
    name: 'private',
    isKnown: false,
  })
  expect(profileSaid('Open mail.example with my private browser profile', [])).toMatchObject({ name: 'private' })
  // “work” is in the list, but “Update my work profile” has no word such as “with” or “in” before
  // it, so no pattern matches.
  for (const text of [
    'Apply there with my LinkedIn profile',
    'Update my work profile on jobs.example',
    'Open my profile on jobs.example',
    'Change the picture in my profile and save it',
    'Zeig mir mein Profil bei jobs.example',
  ])
    expect(profileSaid(text, own), text).toBeNull()
  // An empty list leaves only “shared”, so an unknown name counts only with the word “browser”
  // beside it, as above.
  expect(profileSaid('Open mail.example with my private profile', [])).toBeNull()
})
