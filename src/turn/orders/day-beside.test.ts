/*
 * Runs tellsDayBeside and askedWhenDone on sentences in several languages. A row sets what was
 * said beside what the app is taken to have done, and ends with whether something is still left to
 * answer. The first table looks for days and hours that the finished orders do not tell, the
 * second for questions and letters left over in written sentences, and the third for those left
 * over in dictated ones.
 */
import { expect, test } from 'vitest'
import { askedWhenDone, tellsDayBeside } from '#turn/orders/day-beside'
import { wishes } from '#wishes/table'

// Figures are compared as text. “10” is nowhere in “spent 64”, so the pick-up is new; but the 2 of
// “Friday at 2” is not in “Friday 14:00” either, and there the words already taken have to keep
// the answer false. In the row with the eye op the reminder holds all the words and the 30 too, so
// only isAfter can make it true, by comparing the reminder's day with the 30th.
test.each([
  ['remind me to ring mum an hour before the dentist, thats friday at 2', 'Friday 13:00 | ring Mum', true],
  ['erinner mich zwei Stunden vor dem Elternabend an die Kekse, der ist um halb 7', 'today 16:30 | die Kekse', true],
  ['ordered, 64 together, pick-up on Sunday at 10', 'spent 64', true],
  ['ring mum tomorrow, her eye op is on the 30th', 'tomorrow 11:00 | ring Mum, her eye op is on the 30th', true],
  ['Leo hat am 30. Zahnarzt, erinner mich am Abend davor', 'am 29. 19:00 | Leos Zahnarzt morgen', true],
  ['ring Ann tomorrow, she is off tomorrow', 'tomorrow 11:00 | ring Ann, she is off tomorrow', false],
  ['remind me at 9 to call Ann, an hour before school', 'today 9:00 | call Ann', false],
  ['remind me on Friday at 2 to call Ann, thanks', 'Friday 14:00 | call Ann', false],
])('“%s”, done as “%s”, tells a day or an hour beside it: %s', (text, done, tells) => {
  expect(tellsDayBeside(text, [done])).toBe(tells)
})

// “cake 4?” has a figure and may be a further entry, so it is no question about the log. The 100
// in “left to 100” is missing from “km run in total” and leaves a question, while a period such as
// “the last 7 days” keeps its figure from counting. “mail” and “note” are not in holdsNoLetter, so
// their rows leave no letter.
test.each([
  ["Huw's in, so just write them a yes, and I don't need that reminder then", 'planned', 'the gig', true],
  [
    'write Siân a line that she can have the other ticket, and remind me of her birthday',
    'reminder',
    'Siân’s birthday',
    true,
  ],
  ['escribe a Ana que llego tarde, y pon pan en la lista', 'list', 'pan', true],
  ['write milk on the list, I always forget it', 'list', 'milk', false],
  ['remind me at 5 to write to Ann, she worries', 'reminder', 'write to Ann', false],
  ['schreib Brot auf die Liste, und Butter', 'list', 'Brot, Butter', false],
  ['bp 138/88 this morning, normal?', 'log', 'blood pressure 138/88', true],
  ['camminato 4 km, troppo?', 'log', 'camminato 4 km', true],
  ['4 km with the pram. counts?', 'log', 'walked 4 km', true],
  ['coffee 3.20, ok?', 'log', 'coffee 3.20', false],
  ['coffee 3.20, cake 4?', 'log', 'coffee 3.20', false],
  ['ran 5 km, really?', 'log', 'ran 5 km', false],
  ['milk, eggs?', 'list', 'milk, eggs', false],
  ['is that better than at the start?', 'log', 'weight since the start', true],
  ['ist das mehr als letzte Woche', 'log', 'gelaufen letzte Woche', true],
  ['and in May?', 'log', 'weight in May', false],
  ['how many km left to 100', 'log', 'km run in total', true],
  ['what did I spend in the last 7 days', 'log', 'spent last week', false],
  ['what did I spend since 4 January', 'log', 'spent since the beginning of the year', false],
  ['how far did I run in May?', 'log', 'run in May', false],
  ['write it in my notes', 'note', 'the path is uneven', false],
  ['write Ann that I’m late, please', 'mail', 'Ann', false],
])('of “%s”, done as %s of “%s”, a letter is left: %s', (text, name, what, isLeft) => {
  const wish = wishes.find((one) => one.name === name)!
  // No row sets found.way, so isAllDone is false throughout: a question after a sign then counts
  // only beside logged figures, and the search for a letter stays open.
  expect(askedWhenDone(text, [{ wish, found: { what }, clause: text }]) !== '').toBe(isLeft)
})

// A question counts as taken once half of its words are in the order: “eat” and “tablets” are in
// that reminder already. What Ben wrote is cut out as a quotation before the search. “remember
// what” has one word before the question, where the pattern wants two.
test.each([
  ['put eggs on the shopping list how many do I need for Yorkshire puddings', 'list', 'eggs', true],
  ["remind me at six to ring Klaus what's the time difference to Kassel", 'reminder', 'ring Klaus', true],
  ["not tonight I've a sore throat can you write something I can send to Pauline", 'planned', 'choir', true],
  ["make it seven and write Klaus a line that I'm late", 'planned', 'call', true],
  ['remind me at 5 to get stamps and write Klaus a card', 'reminder', 'get stamps and write Klaus a card', false],
  ['blood pressure was 130 over 80 is that good for my age', 'log', 'blood pressure 130/80', true],
  ['setz Kartoffeln auf die Liste wie lange müssen die eigentlich kochen', 'list', 'Kartoffeln', true],
  ['pon patatas en la lista cuánto tiempo tienen que cocer', 'list', 'patatas', true],
  ['remind me to ask the doctor what can I eat with the tablets', 'reminder', 'ask what I can eat with tablets', false],
  ['remind me to ring Klaus when he is back from his sister', 'reminder', 'ring Klaus', false],
  ['Ben wrote "hey can you feed the cats on Sunday" rappelle moi ça', 'reminder', 'nourrir les chats', false],
  ['I’ve paid the window cleaner and that was fifteen pounds', 'log', 'spent 15 on the window cleaner', false],
  ['morgen muss ich zum Zahnarzt da kann ich nicht zum Chor', 'planned', 'Chor', false],
  ['merk dir, was die Apotheke sagt', 'remember', 'Aspirin nach dem Essen', false],
  ['remember what the chemist said', 'remember', 'aspirin after meals', false],
  ['recuerda cuándo abre la farmacia', 'remember', 'De 9 a 14', false],
])('of “%s”, dictated in one breath and done as %s of “%s”, a question is left: %s', (text, name, what, isLeft) => {
  const wish = wishes.find((one) => one.name === name)!
  expect(askedWhenDone(text, [{ wish, found: { what }, clause: text }]) !== '').toBe(isLeft)
})
