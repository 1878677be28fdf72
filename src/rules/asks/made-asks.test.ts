/*
 * Feeds whole messages to the two readers and checks what they make of them. Orders for QR codes
 * and passwords pass through one helper that flattens the result into a line of text, while
 * pictures of code are compared as objects. The last test builds texts from openings the patterns
 * know, to see that matching stays quick.
 */
import { expect, test } from 'vitest'
import { codePicture, madeAsk } from '#rules/asks/made-asks'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * The intent comes first and the other fields follow in the order madeAsk writes them, so
 * "password_gen: 24: true: true" is length, symbols, numbers. Null becomes an empty string.
 */
const told = (text: string) => Object.values(madeAsk(text) ?? {}).join(': ')

test.each([
  ['Make me a QR code for https://lakes.example/ice', 'qr_code: https://lakes.example/ice'],
  ['QR code for lakes.example', 'qr_code: lakes.example'],
  ['Create a QR code that says "Dinner at six"', 'qr_code: Dinner at six'],
  ['Erstelle bitte einen QR-Code für https://lakes.example', 'qr_code: https://lakes.example'],
  ['Haz un código QR para "Hola"', 'qr_code: Hola'],
  ['生成二维码：https://lakes.example', 'qr_code: https://lakes.example'],
  ['Generate a strong password', 'password_gen: 16: true: true'],
  ['I need a new password with 24 characters', 'password_gen: 24: true: true'],
  ['Erstelle ein sicheres Passwort mit 20 Zeichen ohne Sonderzeichen', 'password_gen: 20: false: true'],
  ['Genera una contraseña segura', 'password_gen: 16: true: true'],
])('"%s" is %s', (text, expected) => {
  expect(told(text)).toBe(expected)
})

// "My wifi" is caught as what the code should say but is no address, number or quote, and
// "Password" alone has no ordering word in front.
test.each([
  'Make a QR code for my wifi',
  'What is a QR code?',
  'How do I scan a QR code?',
  'Password',
  'What makes a strong password?',
  'I forgot my password',
  'Give me my password for the bank',
  'Write a program that makes a password',
  'Is "lakes" a good password?',
  'Ich brauche mein Passwort',
])('"%s" is none', (text) => {
  expect(told(text)).toBe('')
})

test.each([
  ['Draw this code as an image:', true],
  ['Mach den Code als Bild', true],
  ['Why does this give a wrong image?', false],
  ['Make this code shorter', false],
])('"%s" with code wants a picture of it: %s', (own, wants) => {
  const text = `${own}\n\n\`\`\`js\nconst a = 1\n\`\`\``
  // The line break before the closing fence belongs to the code that is returned.
  expect(codePicture(text, own)).toEqual(wants ? { intent: 'carbon_image', code: 'const a = 1\n' } : null)
})

test('takes no long time for any text', () => {
  expectQuick(madeAsk, ['make me ', 'qr code for ', 'new strong ', 'a.b'])
})
