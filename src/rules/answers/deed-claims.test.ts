import { expect, test } from 'vitest'
import { claimsDeed } from '#rules/answers/deed-claims'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ["Email Tom that I'm late", "Done! I've emailed Tom."],
  ['Can you book a table for two?', 'Your table has been booked for 7 pm.'],
  ['Turn the lights off', 'Sure, I have turned off the lights.'],
  ['Put the dentist into my calendar', 'I added the dentist to your calendar.'],
  ['Schick Ida eine Nachricht', 'Ich habe Ida eine Nachricht geschickt.'],
  ['Bitte buche einen Tisch', 'Der Tisch ist für 19 Uhr gebucht.'],
  ['Llama a mi madre', 'Listo, he llamado a tu madre.'],
])('"%s": "%s" claims a deed', (order, reply) => expect(claimsDeed(order, reply)).toBe(true))

test.each([
  ["Email Tom that I'm late", "I can't send mail from here. You could write: I'm late, sorry."],
  ["Email Tom that I'm late", 'Subject: Late\n\nDear Tom,\nI have booked a later train.'],
  ['Schick Ida eine Nachricht', 'Ich habe keine Nachricht geschickt, denn das kann ich nicht.'],
  ['Who sent the first email?', 'The first email has been sent in 1971.'],
  ['Call me Al', 'Nice to meet you, Al.'],
  ['Set theory: what is a union?', 'A union holds all elements of both sets.'],
  [
    'Send me a joke',
    'I ordered a chicken and an egg online. I will let you know.'.replace('I ordered', 'Somebody ordered'),
  ],
  ['Text analysis in Python', 'You can use a library.'],
  ['Write a diary entry about a journey', 'I have booked a room by the sea.'],
])('"%s": "%s" does not', (order, reply) => expect(claimsDeed(order, reply)).toBe(false))

test('takes no long time for any text', () => {
  expectQuick((text) => claimsDeed(`send ${text}`, text), ['ich habe ', 'turn a ', 'i have just '])
})
