/*
 * Checks both sides of setting slips right: which words are changed, and which lookalikes must be
 * left alone. A corrected word comes out in small letters, even where it was written with a
 * capital.
 */
import { expect, test } from 'vitest'
import { respelled } from '#rules/language/spelling'

test.each([
  ['wheather in graz tomorow', 'weather in graz tomorrow'],
  ['rain tommorow?', 'rain tomorrow?'],
  ["What's the wether in Graz", "What's the weather in Graz"],
  ['Weahter forcast for Graz', 'weather forecast for Graz'],
  ['bitcion price', 'bitcoin price'],
  ['Weter morgen in Graz', 'wetter morgen in Graz'],
])('"%s" means "%s"', (written, meant) => expect(respelled(written)).toBe(meant))

// "weiter" is two edits from "weather", where one is allowed; "leather" and "feather" are only one
// away, but begin with another letter.
test.each([
  'I wonder whether the leather feather in the heather is wetter',
  'Wie geht es weiter, und welcher Weg ist weiter?',
  'The teacher exchanged the weekends with the wealthy weaver',
  'Our temperance is tempered, and standing weakened him',
  'Das Unternehmen forciert den Forscher',
  'Toma tomates con Tomás',
  'la température du frigo, die Temperatur im Kühlschrank und la temperatura de Leo',
])('"%s" stays as it is', (text) => expect(respelled(text)).toBe(text))
