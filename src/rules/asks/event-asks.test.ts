/*
 * Tests that eventIn finds a moment without a clock time, either the opening of the app or a spell
 * of quiet, and returns the other words of the message. The helper told flattens each result to
 * one string, which is empty if no such moment is named.
 */
import { expect, test } from 'vitest'
import { eventIn } from '#rules/asks/event-asks'

const told = (text: string) => {
  const { args, rest = '' } = eventIn(text) ?? {}
  // { on: 'idle', after_minutes: 30 } with its rest becomes "idle 30 | remind me to drink".
  return args ? `${Object.values(args).join(' ')} | ${rest}` : ''
}

// Spans are expected in minutes, so "an hour" is 60 and "2 hours" 120. The moment may stand before
// or after the request, and the comma between them goes with it.
test.each([
  ['When I open the app, remind me to stretch', 'startup | remind me to stretch'],
  ['remind me to stretch each time I open Vexora', 'startup | remind me to stretch'],
  ['Wenn ich die App öffne, erinnere mich an den Tee', 'startup | erinnere mich an den Tee'],
  ['Cuando abra la app recuérdame beber agua', 'startup | recuérdame beber agua'],
  ["Quand j'ouvre l'application, rappelle-moi de boire", 'startup | rappelle-moi de boire'],
  ['每次打开应用时提醒我喝水', 'startup | 提醒我喝水'],
  ['When I have been quiet for 30 minutes, remind me to drink', 'idle 30 | remind me to drink'],
  ["remind me to drink when I've been away for an hour", 'idle 60 | remind me to drink'],
  ["If I haven't written anything for 2 hours, remind me to log off", 'idle 120 | remind me to log off'],
  ['Wenn ich 30 Minuten nichts geschrieben habe, erinnere mich ans Trinken', 'idle 30 | erinnere mich ans Trinken'],
  ['Nach 45 Minuten Ruhe erinnere mich ans Trinken', 'idle 45 | erinnere mich ans Trinken'],
  ['Tras 20 minutos de silencio recuérdame beber', 'idle 20 | recuérdame beber'],
])('%s', (text, wanted) => expect(told(text)).toBe(wanted))

// "Remind me in 30 minutes to be quiet" does contain a span, but not in a phrase that says the
// user has been quiet.
test.each([
  'When I open the shop, remind me to call Ann',
  'The app opens slowly',
  'Remind me in 30 minutes to be quiet',
  'When I get home, remind me to drink',
])('“%s” names none', (text) => expect(told(text)).toBe(''))
