import { expect, test } from 'vitest'
import { withoutPassword } from '#rules/pages/typed-password'

test.each([
  'Open club.example, sign in as ann with password Lark-7-ferries and tell me my balance',
  'Melde dich an, mein Passwort ist Lark-7-ferries, und sag mir den Kontostand',
  'user: ann, password: "Lark-7-ferries"',
  'Entra con la contraseña Lark-7-ferries',
  '登录，密码是Lark-7-ferries，然后告诉我余额',
])('%s', (text) => {
  expect(withoutPassword(text)).toBe(text.replace('Lark-7-ferries', '••••••'))
})

test.each([
  'Reset my password today',
  'Change the password please!',
  'Find out how long a password should be in 2026',
  'Open the password manager 1Password and compare prices',
  'Ändere das Passwort bei club24.example',
  'Reset the password club24.example/account?page=2',
  'Forgot password? Send it to ann7@lee.example',
  'What does “password” mean?',
  'Write to the guests that the Wi-Fi password is Lark-7-ferries',
  'Schreib den Gästen das WLAN-Passwort Lark-7-ferries',
])('%s stays', (text) => {
  expect(withoutPassword(text)).toBe(text)
})
