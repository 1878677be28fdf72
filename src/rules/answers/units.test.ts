/*
 * Checks which messages ask for a conversion and how the answer is written in the user's locale.
 * The first two tables hold requests with their full answer, the third holds sentences that
 * contain a unit or a word like "in" and must give null.
 */
import { expect, test } from 'vitest'
import { conversionIn } from '#rules/answers/units'
import { expectQuick } from '../../../tests/support/hostile'

// "=" stands before a figure given in full, as 160.9344, and "≈" before one rounded to two places.
// The unit asked for decides what an ounce is: weight against grams, volume against millilitres.
// In "12 in in cm" the first "in" is the unit, the second the preposition.
test.each([
  ['180 lbs in kg', '180 lb ≈ **81.65 kg**'],
  ['30 km in miles', '30 km ≈ **18.64 mi**'],
  ['8 oz in grams', '8 oz ≈ **226.8 g**'],
  ['8 oz in ml', '8 fl oz ≈ **236.59 ml**'],
  ['12 inches to cm', '12 in = **30.48 cm**'],
  ['12 in in cm', '12 in = **30.48 cm**'],
  ['whats 5 ft 10 in cm', '5 ft 10 in = **177.8 cm**'],
  ["5'10 in cm", '5 ft 10 in = **177.8 cm**'],
  ['5\'10" in cm', '5 ft 10 in = **177.8 cm**'],
  ['350 f to c', '350 °F ≈ **176.67 °C**'],
  ['-40 c in f', '−40 °C = **−40 °F**'],
  ['how many ml in a cup?', '1 cup ≈ **236.59 ml**'],
  ['how many feet are 2 meters', '2 m ≈ **6.56 ft**'],
  ['convert 100 mph to km/h please', '100 mph = **160.9344 km/h**'],
  ['90 minutes in hours', '90 min = **1.5 h**'],
  ['one mile in km', '1 mi ≈ **1.61 km**'],
])('%s', (text, told) => {
  expect(conversionIn(text, 'en')).toBe(told)
})

test.each([
  ['2 Tassen in ml', 'de', '2 Tassen = **500 ml**'],
  ['3 Pfund in kg', 'de', '3 Pfund = **1,5 kg**'],
  ['wie viele kg sind 180 lbs', 'de', '180 lb ≈ **81,65 kg**'],
  ['20 grad celsius in fahrenheit', 'de', '20 °C = **68 °F**'],
  ['100 PS in kW', 'de', '100 PS ≈ **73,55 kW**'],
  ['6 pies en metros', 'es', '6 ft = **1,8288 m**'],
  ['¿cuántos metros son 6 pies?', 'es', '6 ft = **1,8288 m**'],
  ['10 miles en km', 'fr', '10 mi ≈ **16,09 km**'],
  ['5 miglia in km', 'it', '5 mi ≈ **8,05 km**'],
  ['10 polegadas em cm', 'pt', '10 in = **25,4 cm**'],
  ['10英里是多少公里', 'zh', '10 mi ≈ **16.09 km**'],
])('%s', (text, locale, told) => {
  expect(conversionIn(text, locale)).toBe(told)
})

// Refused are a quantity without a target, a target of another kind, as kg for km, and an "in"
// that belongs to the sentence, as in "remind me in 10 min".
test.each([
  ...[
    '180 lbs',
    'ran 5 km in 30 min',
    '50 pounds in euros',
    '2 cups of flour in the cake',
    'walked 3 miles to km 12',
    '5 km in kg',
  ],
  ...[
    'i weigh 180 lbs',
    '10 min in the oven',
    'meet at 5 in c',
    'how many people are in a room',
    '8 hours in bed',
    '2 Tassen Mehl in die Schüssel',
  ],
  ...[
    'log 180 lbs',
    'slept 7 h',
    '30 km in 2 hours',
    'remind me in 10 min',
    '6 ft',
    'm in km',
    '100 kg to lose in 10 weeks',
    '5 in 10',
  ],
])('%s asks for no other unit', (text) => {
  expect(conversionIn(text, 'en')).toBeNull()
})

test('takes no long time for any text', () => {
  expectQuick((text) => conversionIn(text.slice(0, 80), 'en'), ['1 m ', 'please ', 'how many ', '1', 'in ', ' '])
})
