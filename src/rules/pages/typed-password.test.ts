/*
 * Runs withoutPassword over requests in several languages, from two tables with opposite demands.
 * In the first, square brackets mark the secret inside the row, so one string gives both the input
 * and the expected text. In the second, the request must come back letter for letter. A rule that
 * is loosened to catch one more password shows its price in the second table.
 */
import { expect, test } from 'vitest'
import { withoutPassword } from '#rules/pages/typed-password'

// The rows reach the secret by different ways: a name beside it, a colon or equals sign, a user
// name before it, or words of signing in. “7391” has no letter and so fails isSecret; it is struck
// because its name says PIN and it has four digits that don't begin with 19 or 20.
test.each([
  'Open club.example, sign in as ann with password [Lark-7-ferries] and tell me my balance',
  'Melde dich an, mein Passwort ist [Lark-7-ferries], und sag mir den Kontostand',
  'user: ann, password: "[Lark-7-ferries]"',
  'Entra con la contraseña [Lark-7-ferries]',
  '登录，密码是[Lark-7-ferries]，然后告诉我余额',
  'club.example login: ann pw: [Moss_5519x], whats my balance',
  'log into club.example as ann with [Winter!2031] and check my points',
  'entra en club.example con ana / [Nube$4412] y dime el saldo',
  'Kennwort lautet [Moss_5519x]',
  'pwd=[hunter]',
  'my pin is [739164], check the balance on bank.example',
  'Meine PIN ist [7391]',
  '[Moss_5519x] is my password for club.example',
  'connecte-toi à club.example avec ann et [Pluie#88x], quel est mon solde ?',
  'accedi a club.example come ann con [Neve_2031!x] e dimmi il saldo',
  'club.example: log in ann:[Moss_5519x]',
  'Mein Passwort: [Sommerregen]. Schau nach dem Saldo',
  'login club.example user ann pass [Moss_5519x] and tell me the balance',
  'Benutzer anna Passwort [sonnenblume], schau bei club.example nach dem Saldo',
  'Benutzername: anna, pw [sonnenblume]',
  'usuario ana clave [girasol] en club.example, dime el saldo',
  '账号ann 密码[sunflower22]',
  'Zugangsdaten: anna / [Sommer-2031]',
  'ann@lee.example [Moss_5519x] for club.example, check my points',
])('%s', (text) => {
  // The second pattern is greedy, from the first bracket to the last, so a row can hold one secret
  // and no other brackets. “pwd=[hunter]” goes in as “pwd=hunter” and must become “pwd=••••••”.
  expect(withoutPassword(text.replace(/[[\]]/g, ''))).toBe(text.replace(/\[.*\]/, '••••••'))
})

// Most rows have a word that wakes one of the rules, and stay for a reason of their own. “2031”
// stands near “Pin” but looks like a year, “Wi-Fi” marks a password to be handed on, and
// “Galaxy_S24” follows “el” and not “con” itself.
test.each([
  'Reset my password today',
  'The login page has no password field',
  'Which login and password managers are free?',
  'Ask a user for a new pass',
  'Send ann@lee.example the E27-LED for the lamp',
  'Change the password please!',
  'Find out how long a password should be in 2026',
  'Open the password manager 1Password and compare prices',
  'Ändere das Passwort bei club24.example',
  'Reset the password club24.example/account?page=2',
  'Forgot password? Send it to ann7@lee.example',
  'What does “password” mean?',
  'Write to the guests that the Wi-Fi password is Lark-7-ferries',
  'Schreib den Gästen das WLAN-Passwort Lark-7-ferries',
  'Log in to shop.example and check order VH-2207',
  'sign in at shop.example and look for the lamp E27-LED with 800lm',
  'Melde dich bei bahn.example an und buch den ICE375 um 15:30',
  'book a table for 2 at trattoria.example on 28 December at 19:30, Ann Lee, 079 555 12 34',
  'Pin the post of 2031 to the top',
  'Buy 3 tickets as a gift, seats A12 and A13',
  'Order the pass for 2027 on museum.example',
  'Tell Tom the door code is 4411B!x',
  'Compara el iPhone15 con el Galaxy_S24',
  'My password is wrong, reset it',
  'Entra en tienda.example y mira el pedido 48213',
])('%s stays', (text) => {
  expect(withoutPassword(text)).toBe(text)
})
