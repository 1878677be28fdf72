import { expect, test } from 'vitest'
import { findPersonalData, maskSpans } from '#tools/guard/personal-data'
import { expectLittleWork } from '../../../tests/support/hostile'

const mask = (text: string) => maskSpans(text, findPersonalData(text))

test.each([
  ['Write to anna.lee+news@mail.example.org, please.', 'Write to [EMAIL redacted], please.'],
  ['Call 0123 456 789 now', 'Call [PHONE redacted] now'],
  ['+49 (30) 901820-12', '[PHONE redacted]'],
  ['1234-5678', '[PHONE redacted]'],
  ['0123 456 789 / 0987 654 321', '[PHONE redacted] / [PHONE redacted]'],
  ['lives at 12 Mill Lane, Springfield', 'lives at [POSTAL_ADDRESS redacted]'],
  ['see 7 High St. today', 'see [POSTAL_ADDRESS redacted]. today'],
  ['i live at 12 mill lane and like it', 'i live at [POSTAL_ADDRESS redacted] and like it'],
  ['my passport number is X1234567', 'my [GOVERNMENT_ID redacted]'],
  ['Tax ID: 12 345 678 901.', '[GOVERNMENT_ID+PHONE redacted].'],
  ['4111 1111 1111 1111', '[PAYMENT_CARD redacted]'],
  ['card 4111-1111-1111-1111 12/27', 'card [PAYMENT_CARD redacted] 12/27'],
  ['IBAN DE89 3704 0044 0532 0130 00, thank you', '[BANK_ACCOUNT redacted], thank you'],
  ['account number 12345678 at the bank', '[BANK_ACCOUNT redacted] at the bank'],
  ['from 10.0.0.1', 'from [IP_ADDRESS redacted]'],
  ['192.168.1.1', '[PHONE+IP_ADDRESS redacted]'],
  ['date of birth: 01/02/1990', '[DATE_OF_BIRTH redacted]'],
])('"%s" becomes "%s"', (text, masked) => {
  expect(mask(text)).toBe(masked)
})

const ordinary = `
passport holders apply at the second desk
Do I need a passport for Norway?
bank account details are below
How do I open a bank account in Spain?
What does IBAN stand for?
The national id card is blue.
The meeting is on 2026-12-24 at 10:30.
Vom 24.12.2026 - 06.01.2027 sind Ferien.
Christmas is 25/12/2026.
Mozart (1756-1791) wrote it in 1787.
The war of 1914 - 1918
A salary of 1200 - 1500 euros
Open 10.30 - 11.45
The house costs 10.000.000 euros.
A billion is 1 000 000 000.
Pi is 3.14159265.
Count: 1 2 3 4 5 6 7 8 9 10
ISBN 978-3-16-148410-0
Order 4111 1111 1111 1112
Solve 12345678 + 87654321.
3x² + 5x - 7 = 0
200 g flour, 100 g butter, 2 eggs, 180 degrees for 25 minutes
It is a 10 minutes drive from here.
A 4 lane road leads there.
5 easy ways to cook rice
2 kids on the road
In 1990 Anna moved to Baker Street.
Give me 3 reasons why birds fly this way
The 7 dwarfs were on their way.
He won 6 times at court.
12 Angry Men
Fahrenheit 451 by Ray Bradbury
2001: A Space Odyssey
My grandmother Rosa was born in Lisbon.
Mi hermana cumple años el 3 de mayo.
Meine Tante wohnt seit 1987 in Wien.
Version 2.14.3 is out.
Python 3.12 and Node 20.19
for (let i = 0; i < 100; i += 1) sum += i
npm install react@19.0.0
@anna said hello
email me when it is done
git@server
const size = 1024 * 768
rgb(255, 255, 255) and #ffffff
Chapter 4, verse 12
The score was 3-2 after 90 minutes.
请帮我写一首关于秋天的诗。
我奶奶今年八十岁了。
明天早上八点叫我起床。
夏休みの宿題を手伝ってください。
Room 101, second floor
Bus 42 leaves every 15 minutes.`
  .trim()
  .split('\n')

test('ordinary texts come through unchanged', () => {
  expect(ordinary.length).toBeGreaterThanOrEqual(50)
  expect(ordinary.filter((text) => mask(text) !== text).map(mask)).toEqual([])
})

test('a long text takes no longer than its length', () => {
  const parts = ['1 ', '1(', 'a.', 'a@', '1 a ', 'iban 1 ', 'id no ', '1.', '12 Mill ', 'passport a-']
  for (const part of parts) expectLittleWork(() => mask(part.repeat(24_000 / part.length)), part)
})
