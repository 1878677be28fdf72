/*
 * Prints which wishes are read from reminders in several languages, and the order that each one
 * makes. Nothing is expected of the output, so the test fails only when something throws.
 */
import { test } from 'vitest'
import '#schedule/offers'
import { read } from '#wishes/read'

test('x', () => {
  // "For a week" limits the reminder in some of these and belongs to the task in others, as in
  // booking the house.
  for (const s of [
    'remind me to take antibiotics 3 times a day till next Wednesday',
    'remind me every day at 9 for a week to water the tomatoes',
    'remind me to water the tomatoes every evening at 7 until Sunday',
    'remind me at 9 for a week to water the tomatoes',
    'erinnere mich zwei Wochen lang jeden Tag um 8 an die Tropfen',
    'rappelle-moi tous les jours à 8h pendant 5 jours de prendre le sirop',
    'remind me to book the house for a week',
    'remind me at 5 to book the house for a week',
    'remind me every monday at 9 to order food for 7 days',
    'recuérdame cada día a las 9 durante una semana regar',
    'remind me every day at 8 that I have been off sugar for 3 days',
  ])
    console.log(s, JSON.stringify(read(s).sure.map((o) => [o.wish.name, o.wish.order!(o.found, o.clause)])))
})
