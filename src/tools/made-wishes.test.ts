import { expect, test } from 'vitest'
import { deedOf } from '#wishes/blocks'
import { read } from '#wishes/read'

const made = (text: string) => {
  const [order] = read(text).sure
  const { tool } = order ? deedOf(order).understanding : {}
  return tool?.kind === 'qr' ? tool.content : tool ? [tool.length, tool.symbols, tool.numbers].join(' ') : null
}

test.each([
  ['Make me a QR code for https://lakes.example/ice', 'https://lakes.example/ice'],
  ['QR code for lakes.example', 'lakes.example'],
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

test.each([
  ...['Make a QR code for my wifi', 'What is a QR code?', 'What makes a strong password?', 'I forgot my password'],
  ...['Give me my password for the bank', 'Make a password manager for my team', 'Ich brauche mein Passwort'],
])('“%s” makes nothing by its words alone', (text) => {
  expect(made(text)).toBeNull()
})
