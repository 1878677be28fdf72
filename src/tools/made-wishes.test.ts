/*
 * Checks which sentences, in several languages, lead to a QR code or a new password, and with what
 * settings. One group goes the whole way from `read` over `deedOf` to the tool; another asks
 * `passwordAsked` directly, for counts, lengths and kinds of signs. Sentences that only talk about
 * codes or passwords must make nothing, and those about saved passwords must reach `loginAsk`.
 */
import { expect, test } from 'vitest'
import { loginAsk } from '#rules/asks/login-asks'
import { passwordAsked } from '#tools/password-asked'
import { deedOf } from '#wishes/blocks'
import { read } from '#wishes/read'

/**
 * Puts the outcome in one string: the content of a QR code, or for a password its length, symbols
 * and numbers, as in “20 false true”. Null stands both for a text without a sure order and for an
 * order without a tool.
 */
const made = (text: string) => {
  const [order] = read(text).sure
  const { tool } = order ? deedOf(order).understanding : {}
  return tool?.kind === 'qr' ? tool.content : tool ? [tool.length, tool.symbols, tool.numbers].join(' ') : null
}

test.each([
  ['Make me a QR code for https://lakes.example/ice', 'https://lakes.example/ice'],
  ['QR code for lakes.example', 'lakes.example'],
  ['Can you turn https://lakes.example into a QR code?', 'https://lakes.example'],
  ['Mach aus https://lakes.example einen QR-Code', 'https://lakes.example'],
  ['Create a QR code that says "Dinner at six"', 'Dinner at six'],
  ['Erstelle bitte einen QR-Code für https://lakes.example', 'https://lakes.example'],
  ['Haz un código QR para "Buenos días"', 'Buenos días'],
  ['生成二维码：https://lakes.example', 'https://lakes.example'],
  ['Generate a strong password', '16 true true'],
  ['Make me a new password with 24 characters', '24 true true'],
  ['Erstelle ein sicheres Passwort mit 20 Zeichen ohne Sonderzeichen', '20 false true'],
  ['Genera una contraseña segura', '16 true true'],
])('“%s” makes %s', (text, expected) => {
  expect(made(text)).toBe(expected)
})

// These ask how something is done, want a password that exists already, or name no content for the
// code, as with “my wifi”.
test.each([
  ...['Make a QR code for my wifi', 'What is a QR code?', 'What makes a strong password?', 'I forgot my password'],
  ...['Give me the wifi password', 'How do I turn https://lakes.example into a QR code?'],
  ...['Give me my password for the bank', 'Make a password manager for my team', 'Ich brauche mein Passwort'],
])('“%s” makes nothing by its words alone', (text) => {
  expect(made(text)).toBeNull()
})

// Not each number is a count or a length: room 7, flat 12 and the year 2026 leave it at 1 × 16. A
// plural without a number gives 3, “a couple” 2, and a PIN without a length 4 digits. With 3
// characters the symbols are dropped, because `generate` refuses a length below the number of
// kinds.
test.each([
  ['Give me 3 passwords with 16 characters each', '3 × 16 aA1!'],
  ['Generate 5 strong passwords', '5 × 16 aA1!'],
  ['I need a new password for room 7', '1 × 16 aA1!'],
  ['A password for the year 2026', '1 × 16 aA1!'],
  ['a password of only numbers', '1 × 16 1'],
  ['a 6-digit PIN', '1 × 6 1'],
  ['a 3-digit PIN for my suitcase', '1 × 3 1'],
  ['a password with 3 characters', '1 × 3 aA1'],
  ['Give me a PIN', '1 × 4 1'],
  ['a password, letters only', '1 × 16 aA'],
  ['a password, lowercase only', '1 × 16 a'],
  ['a password without capital letters', '1 × 16 a1!'],
  ['a password that is 20 long, without symbols', '1 × 20 aA1'],
  ['Ein Passwort mit 20 Zeichen ohne Sonderzeichen', '1 × 20 aA1'],
  ['eine 6-stellige PIN', '1 × 6 1'],
  ['Give me three passwords', '3 × 16 aA1!'],
  ['Zwei Passwörter mit je 20 Zeichen', '2 × 20 aA1!'],
  ['Give me a new password', '1 × 16 aA1!'],
  ['Give me a six digit PIN', '1 × 6 1'],
  ['I lost a password, make two passwords', '2 × 16 aA1!'],
  ['a 20 character password', '1 × 20 aA1!'],
  ['A new password for flat 12, please: password for the door', '1 × 16 aA1!'],
  ['Make flat 12 password', '1 × 16 aA1!'],
  ['Create a couple of passwords', '2 × 16 aA1!'],
  ['Genera un par de contraseñas', '2 × 16 aA1!'],
  ['Create two new strong passwords', '2 × 16 aA1!'],
  ['Make passwords for me and my wife', '3 × 16 aA1!'],
  ['Mach mir ein paar Passwörter', '3 × 16 aA1!'],
  ['Turn my passwords into one new password', '1 × 16 aA1!'],
  ['3 Passwörter nur aus Kleinbuchstaben', '3 × 16 a'],
])('“%s” wants %s', (text, wanted) => {
  const { length, count, lowercase, uppercase, numbers, symbols } = passwordAsked(text)
  // One sign stands for each kind that is on, in a fixed order, so “aA1” means all but symbols.
  const kinds = [lowercase && 'a', uppercase && 'A', numbers && '1', symbols && '!'].filter(Boolean).join('')
  expect(`${count} × ${length} ${kinds}`).toBe(wanted)
})

test.each(['Check my passwords', 'Prüfe meine Passwörter'])('“%s” looks at the saved ones, and makes none', (text) => {
  // `toMatchObject` compares only the operation, so the rest of the question may change freely.
  expect(loginAsk(text)).toMatchObject({ question: { operation: 'STRENGTH' } })
})
