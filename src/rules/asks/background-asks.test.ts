/*
 * Checks which messages hand work to the background and which merely mention one. backgroundAsk
 * tries the slash command first, then spoken orders with their politeness taken off, and gives
 * null for the rest. wantsAgain is separate and recognises a bare request to repeat.
 */
import { expect, test } from 'vitest'
import { backgroundAsk, wantsAgain } from '#rules/asks/background-asks'

// An empty prompt means the question before. "/background build" has no text behind "build", so
// the word can't be taken as the choice and becomes the prompt itself.
test.each([
  ['/background Why is the sky blue?', '', 'Why is the sky blue?'],
  ['/background build a dice app\nwith two dice', 'build', 'a dice app\nwith two dice'],
  ['/background browse https://a.example', 'browse', 'https://a.example'],
  ['/background build', '', 'build'],
  ['Answer this in the background: why is the sky blue?', '', 'why is the sky blue?'],
  ['Research in the background which kettle is best', '', 'which kettle is best'],
  ['answer this in the background', '', ''],
  ['Please do it in the background.', '', ''],
  ['Could you answer this in the background: why is the sky blue?', '', 'why is the sky blue?'],
  ['pls look up in the background which kettle is best', '', 'which kettle is best'],
  ['Which heat pumps are quiet? Answer that in the background, please.', '', 'Which heat pumps are quiet?'],
  ['Beantworte das im Hintergrund: Warum ist der Himmel blau?', '', 'Warum ist der Himmel blau?'],
  ['Welche Wärmepumpen sind leise? Recherchiere das bitte im Hintergrund', '', 'Welche Wärmepumpen sind leise?'],
  ['Responde esto en segundo plano: ¿por qué el cielo es azul?', '', '¿por qué el cielo es azul?'],
  ['请在后台回答：天空为什么是蓝色的？', '', '天空为什么是蓝色的？'],
])('%s', (text, choice, prompt) => {
  expect(backgroundAsk(text)).toEqual({ choice, prompt })
})

// An order in the middle of a sentence doesn't count, and neither does one that runs on without a
// mark or question word, as in "in the background of the picture".
test.each([
  '/background',
  '/backgrounds red',
  'What is that in the background?',
  'Which apps run in the background on my phone?',
  'Make the background blue',
  'Was ist im Hintergrund zu sehen?',
  'Im Hintergrund läuft Musik, wie heißt sie?',
  'How does Android do it in the background without draining the battery?',
  'Do this in the background of the picture: add a tree',
  'The answer is in the background section',
  '¿Qué apps corren en segundo plano?',
  '后台回答率是什么意思？',
  'Tell me about your background',
])('%s is a message like any other', (text) => {
  expect(backgroundAsk(text)).toBeNull()
})

// The whole message must be the request, so "again" inside a longer sentence or before a question
// gives false.
test.each([
  ['try again', true],
  ['Please try it again.', true],
  ['Versuch es nochmal', true],
  ['Noch einmal bitte', true],
  ['inténtalo de nuevo', true],
  ['再试一次', true],
  ['Why does it fail again and again?', false],
  ['Again, what is a heat pump?', false],
])('"%s" wants it once more: %s', (text, wants) => {
  expect(wantsAgain(text)).toBe(wants)
})
