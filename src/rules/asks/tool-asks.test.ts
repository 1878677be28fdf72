/*
 * Checks two separate judgements on a message: whether a tool could help at all, and whether a
 * model knows the answer by itself. They are not opposites, so one message can get true from both.
 */
import { expect, test } from 'vitest'
import { knowledgeGate89, mayNeedTools } from '#rules/asks/tool-asks'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  'Where can I skate near Bergen?',
  'Who is the mayor of Graz?',
  'Is the museum open on Mondays?',
  'What did we say about the boiler in the other chat?',
  'Find a quiet café near the station',
  'Is there no shop online for skates?',
  'Wann fährt der nächste Zug nach Wien?',
  'Welche Fahrräder taugen für lange Touren?',
  '¿Dónde puedo patinar en Madrid?',
  '哪家餐厅好吃？',
])('for "%s" a model may need a tool', (text) => {
  expect(mayNeedTools(text)).toBe(true)
  // Only the row about the boiler passes, as "What did" opens a lasting question and no word in it
  // hints at something that changes.
  expect(knowledgeGate89(text, false)).toBe(/^What did/.test(text))
})

// Sums, writing orders and refusals are ruled out before question words are looked for, so "多少" in
// a sum does not count. The curly apostrophe in "Don’t" is made straight first.
test.each([
  'Hi',
  'Thanks, that helps',
  'Good morning!',
  'What is 2+2?',
  'What is 12 times 7?',
  'Was ist 17 * 3?',
  'Wie viel ist 3 mal 4?',
  '¿Cuánto es 5 por 8?',
  '3加4等于多少？',
  'Write a poem about lakes',
  'Translate "ice" into German',
  'Erkläre mir die Photosynthese',
  'Who is the mayor of Graz? Don’t search the web.',
  'Wer ist Bürgermeister von Graz? Bitte nicht im Netz suchen.',
  '¿Quién es el alcalde? Sin buscar en internet',
  'I had a long day and I am tired',
  'Ich habe heute Kuchen gebacken',
])('for "%s" it needs none', (text) => {
  expect(mayNeedTools(text)).toBe(false)
})

test.each([
  ['What is photosynthesis?', true],
  ['Who wrote Faust?', true],
  ['Why is the sky blue?', true],
  ['Tell me about the Romans', true],
  ['I love the sea. Why is it blue?', true],
  ['How deep is the sea?', true],
  ['What is a sauna? Where can I find one?', false],
  ['Was ist Photosynthese?', true],
  ['¿Qué es la fotosíntesis?', true],
  ['什么是光合作用？', true],
  ['Who is the current president of Kenya?', false],
  ['Who is the CEO of Acme', false],
  ['Wer ist Bürgermeister von Graz?', false],
  ['What is the latest version?', false],
  ['What is the price of gold?', false],
  ['What is Vexora?', false],
  ['What is said on https://a.example?', false],
  ['Look up what photosynthesis is', false],
  ['Where can I eat?', false],
])('"%s" is known without looking it up: %s', (text, isKnown) => {
  expect(knowledgeGate89(text, false)).toBe(isKnown)
  // Research overrides even what is surely known.
  expect(knowledgeGate89(text, true)).toBe(false)
})

test('takes no long time for any text', () => {
  expectQuick(mayNeedTools, ['1 + ', 'what is ', '1 x'])
})
