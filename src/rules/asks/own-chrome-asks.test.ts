/*
 * Checks browserChoiceIn from both sides: messages that say where something is to be done must
 * give the choice and the remaining text, and messages that merely mention Chrome or a browser
 * must give null. The rest is compared whole, so blanks and marks around the cut count too.
 */
import { expect, test } from 'vitest'
import { browserChoiceIn } from '#rules/asks/own-chrome-asks'

// Cutting "in my Chrome" out of "say in my Chrome?" first leaves "say ?", and the blank before the
// mark is then removed.
test.each([
  [
    'In my Chrome, open form.example and tell me what it says',
    'mychrome',
    'open form.example and tell me what it says',
  ],
  ['Open form.example in my own Chrome and book a table', 'mychrome', 'Open form.example and book a table'],
  ['what does this page say in my Chrome?', 'mychrome', 'what does this page say?'],
  [
    'Öffne in meinem Chrome spiegel.de und sag mir die Schlagzeile',
    'mychrome',
    'Öffne spiegel.de und sag mir die Schlagzeile',
  ],
  ['Abre elpais.com en mi Chrome y dime el titular', 'mychrome', 'Abre elpais.com y dime el titular'],
  ['在我的Chrome里打开 example.com，告诉我标题', 'mychrome', '打开 example.com，告诉我标题'],
  ['in the cloud browser', 'cloud', ''],
  ['in Vexora’s browser', 'cloud', ''],
  ['in Vexoras Browser', 'cloud', ''],
  ['en el navegador de Vexora', 'cloud', ''],
  ['dans le navigateur de Vexora', 'cloud', ''],
  ['nel browser di Vexora', 'cloud', ''],
  ['no navegador do Vexora', 'cloud', ''],
  ['在 Vexora 的浏览器里', 'cloud', ''],
  ['Open example.com in the cloud browser', 'cloud', 'Open example.com'],
])('%s', (text, choice, rest) => {
  expect(browserChoiceIn(text)).toEqual({ choice, rest })
})

// These miss by little: "my browser" lacks "own", and "In my chromebook" has a letter right after
// "chrome".
test.each([
  'Why is my Chrome so slow?',
  'Open example.com in my browser',
  'Paint my chrome bumper',
  'What is a cloud browser?',
  'My chromecast does not work',
  'In my chromebook I have no space left',
])('"%s" says nothing of it', (text) => expect(browserChoiceIn(text)).toBeNull())
