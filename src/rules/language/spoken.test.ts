/*
 * Checks that the expected language wins for short, ambiguous texts, and loses where the words
 * speak plainly for another.
 */
import { expect, test } from 'vitest'
import { spokenLanguage } from '#rules/language/spoken'

// All are under 60 signs, so the detected language alone doesn't decide. "en-GB" counts as "en".
test.each([
  'Happy birthday mum!',
  'Happy birthday, Anna!',
  'Sweet dreams.',
  'Ring grandma.',
  'Pizza tonight?',
  'Rome, Milan, Naples.',
  'Get well soon!',
  'Bake at 180 degrees.',
])('“%s” is spoken in English where that is usual', (text) => expect(spokenLanguage(text, 'en-GB')).toBe('en'))

test.each([
  ['de', 'Alles Gute zum Geburtstag!'],
  ['fr', 'Le train part à neuf heures.'],
  ['fr', 'La soupe a besoin de dix minutes.'],
  ['it', 'Buon compleanno mamma!'],
  ['es', 'La cena está lista.'],
  ['nl', 'De trein vertrekt om negen uur.'],
  ['ru', 'С днём рождения!'],
])('another language is heard in a few of its words: %s', (language, text) =>
  expect(spokenLanguage(text, 'en')).toBe(language),
)
