import { expect, test } from 'vitest'
import { why } from '#understand/why.fixture'

test.each([
  ['Put milk on the list', 'the list | add | milk'],
  ['180 lbs in kg', 'Taken by “a sum”'],
  ['Blorp milk on the list', '“Blorp” is in no list'],
  ['Blorp put milk on the list', 'Without “Blorp”, the row “list” would take it'],
  ['To dark mode', 'isn’t built like an order'],
  ['Put milk on the list, blorp the cat', '“Put milk on the list” by itself is taken by the row “list”'],
  ['Between us: put milk on the list', 'kept private'],
])('of “%s” developers read: %s', (message, told) => {
  expect(why(message)).toContain(told)
})
