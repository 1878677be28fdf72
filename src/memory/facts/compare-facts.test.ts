import { expect, test } from 'vitest'
import { holdsSecret } from '#memory/facts/compare-facts'

test.each([
  'merk dir bitte, dass das WLAN-Passwort Moss_5519x ist',
  'remember my bank PIN 7391 please',
  'remember: my card number is 4111 1111 1111 1111, cvc 737',
  '4111-1111-1111-1111 is my Visa',
  'my wifi password is applepie',
  'remember my password hunter',
  'dass mein Kennwort Sommerregen lautet',
  '7391 ist meine PIN',
  'Mi contraseña del wifi: gato',
  'mon code pin 4411',
  'my recovery code is 8821-2231',
  '我家的密码是abc12345',
  '银行卡密码123456',
  'パスワードはabc12345',
  'WLAN: Moss_5519x',
  'le code wifi est chatnoir12',
  'mijn wachtwoord is kat123',
  'Netflix login: anna@example.com / Sommer!',
  'my social security number is 078-05-1120',
  'AKIAIOSFODNN7EXAMPLE opens the bucket',
  `my GitHub token is ghp_${'a1B2'.repeat(9)}`,
])('“%s” holds a secret', (text) => expect(holdsSecret(text)).toBe(true))

test.each([
  'I use a password manager since 2019',
  'My locker is 14',
  'The boiler code is 4471',
  'I collect pins, 400 of them',
  'I work for a credit card company in Leeds',
  'I keep forgetting passwords',
  'My phone number is 0664 123 45 67',
  'I was born on 3 May 1984',
  'Ich arbeite seit 2015 bei der Bank',
  'My flat has 3 rooms and 82 square metres',
  'The order number is 302-4417735-1192',
  'WiFi: free at the station',
  'My login is anna@example.com',
  'The user likes spinning and pink walls',
])('“%s” holds none', (text) => expect(holdsSecret(text)).toBe(false))
