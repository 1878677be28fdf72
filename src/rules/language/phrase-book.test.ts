import { expect, test } from 'vitest'
import { phraseBook } from '#rules/language/phrase-book'

const book = phraseBook(`
Send | Senden | Enviar
Went to <1> | Auf <1> gegangen | He ido a <1>
There are <1> called “<2>”. | „<2>“ gibt es <1>-mal. | Hay <1> llamados «<2>».
No luck: <why> | Kein Glück: <why> | Sin suerte: <why>
It is shut (<why>). | Es ist zu (<why>). | Está cerrado (<why>).
<1> is asleep. | <1> schläft. | <1> duerme.
`)

test.each([
  ['de', 'Send', 'Senden'],
  ['es', 'Went to lakes.example', 'He ido a lakes.example'],
  // In the order of each language, and as it is written there.
  ['de', 'There are 2 called “$& (a|b)”.', '„$& (a|b)“ gibt es 2-mal.'],
  // A reason has its own row, with or without its full stop. One that nobody knows stays.
  ['de', 'No luck: Tom is asleep.', 'Kein Glück: Tom schläft.'],
  ['es', 'No luck: It is shut (Tom is asleep).', 'Sin suerte: Está cerrado (Tom duerme).'],
  ['de', 'No luck: Tom sings.', 'Kein Glück: Tom sings.'],
  ['en', 'Send', 'Send'],
  // Neither a language nor a text that the book doesn't have comes to harm.
  ['fr', 'Send', 'Send'],
  ['nl', 'Send', 'Send'],
  ['de', 'I went to lakes.example', 'I went to lakes.example'],
])('in %s, “%s” reads “%s”', (tongue, english, shown) => {
  expect(book(tongue, english)).toBe(shown)
})
