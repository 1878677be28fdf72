/*
 * Fixes how messages around the building of an app are told apart. buildAsk turns a plain order
 * into what is wanted, its purpose and its features, or gives null. The other functions sort short
 * replies into consent, refusal, an order to start, a wish to see the plan and a stop. Several
 * replies are put to more than one of them, because an answer must not count as both yes and no.
 */
import { expect, test } from 'vitest'
import { asksForPlan, buildAsk, declinesBuild, ordersStart, saysGoAhead, stopsBuild } from '#rules/asks/build-asks'

// Each row holds the message, what is wanted, the purpose and then the features. "With categories
// and due dates" stays in what is wanted but leaves the purpose and becomes a feature, while "for
// my bakery" remains part of the purpose. A sentence of its own, such as "It should have streaks
// and a calendar.", appears in the features alone. List items become one feature each.
test.each([
  ['build a to-do list', 'a to-do list', 'A to-do list', ''],
  [
    'Build me a to-do list with categories and due dates, please!',
    'a to-do list with categories and due dates',
    'A to-do list',
    'With categories and due dates',
  ],
  [
    'Can you make me a small website for my bakery?',
    'a small website for my bakery',
    'A small website for my bakery',
    '',
  ],
  ['Create an app that counts my push-ups', 'an app that counts my push-ups', 'An app that counts my push-ups', ''],
  ['Bau mir eine Einkaufsliste mit Preisen', 'eine Einkaufsliste mit Preisen', 'Eine Einkaufsliste', 'Mit Preisen'],
  ['hazme una página para mi panadería', 'una página para mi panadería', 'Una página para mi panadería', ''],
  ['Build me a habit tracker', 'a habit tracker', 'A habit tracker', ''],
  ['Mach mir eine Seite für meine Bäckerei', 'eine Seite für meine Bäckerei', 'Eine Seite für meine Bäckerei', ''],
  ['program a snake game', 'a snake game', 'A snake game', ''],
  ['Bau mir eine To-do-Liste', 'eine To-do-Liste', 'Eine To-do-Liste', ''],
  ['Kannst du mir bitte eine Wetter-App programmieren?', 'eine Wetter-App', 'Eine Wetter-App', ''],
  [
    'Erstelle eine Website für unsere Bäckerei',
    'eine Website für unsere Bäckerei',
    'Eine Website für unsere Bäckerei',
    '',
  ],
  [
    'Crea una aplicación para llevar mis gastos',
    'una aplicación para llevar mis gastos',
    'Una aplicación para llevar mis gastos',
    '',
  ],
  ['Crée-moi un site web pour mon café', 'un site web pour mon café', 'Un site web pour mon café', ''],
  ['帮我做一个记账应用', '一个记账应用', '一个记账应用', ''],
  ['做一个网站，要有深色模式', '一个网站，要有深色模式', '一个网站', '要有深色模式'],
  ['買い物リストのアプリを作って', '買い物リストのアプリ', '買い物リストのアプリ', ''],
  [
    'Build me a habit tracker app. It should have streaks and a calendar.',
    'a habit tracker app',
    'A habit tracker app',
    'It should have streaks and a calendar',
  ],
  [
    'Kannst du mir eine App bauen, die meine Pflanzen zählt?',
    'eine App, die meine Pflanzen zählt',
    'Eine App',
    'Die meine Pflanzen zählt',
  ],
  ['Build a quiz app:\n- ten questions\n- a timer', 'a quiz app', 'A quiz app', 'Ten questions', 'A timer'],
  [
    'Bau mir eine Rezept-App. Man soll Fotos hinzufügen können!',
    'eine Rezept-App',
    'Eine Rezept-App',
    'Man soll Fotos hinzufügen können',
  ],
  ['做一个记账应用。要有图表。', '一个记账应用', '一个记账应用', '要有图表'],
])('“%s” orders %s', (text, wanted, purpose, ...features) => {
  // The empty string in a row stands for no feature and is dropped, so such a row expects an empty
  // list.
  expect(buildAsk(text)).toEqual({ wanted, purpose, features: features.filter(Boolean) })
})

// Many rows are one step from an order: "app icon" and "website budget" name something other than
// the app, and a shopping list for a party is just a list. A further sentence that isn't taken as
// a feature, such as "It should not need a login.", makes the whole answer null instead of being
// lost silently.
test.each([
  'How do I build an app?',
  'Build a shed for my bikes',
  'Make a to-do list for my move to Berlin',
  'build a to-do list for the wedding. Then send it to Ann.',
  'Create an app icon',
  'Mach mir eine Einkaufsliste für das Wochenende',
  'Make a shopping list for the party',
  'Write a page for my diary',
  'Hazme una lista de la compra',
  'Build a quiz app. It should not need a login.',
  'Build a quiz app. Can you explain how first?',
  'Build a quiz app. I want you to show me a sketch before.',
  'Create a website. What would it cost?',
  'Write a website budget for my boss',
  'Make an app description for the store',
  'Design a landing page headline',
  'Create a website or an app?',
  'Would you build a website with React or Vue?',
  'Write a program for our wedding',
  'Create a game plan for Saturday',
  'Make a game for a birthday party with ten kids',
  'write a poem about an app',
  'build muscle fast',
  'Develop a plan to learn Spanish',
  'Make me a sandwich recipe',
  'My sister built a website for her shop',
  'I want to learn how to build a website',
  'build a team of four',
  'Tell me about the app that you built',
  'Make the website blue',
  'create a table of planets',
  'Write an email about our new website',
  'Write a short story called The App',
  'Code a function that adds two numbers',
  'Explain this app to me',
  'Open the website of the city',
  'Erstelle ein Programm für die Hochzeitsfeier',
  'Schreibe einen Text über unsere Website',
  'Mach eine Liste von Apps',
  'Erstelle mir ein App-Icon',
  'Wie baue ich eine App?',
  'Baue einen Satz mit dem Wort App',
  'Crea una lista de la compra',
  'Haz una tortilla para cuatro',
  'Escribe sobre una aplicación',
  'Fais une liste de courses',
  '写一个网站介绍',
  '怎么做一个网站？',
  '这个应用怎么用',
  'アプリを教えて',
  'What is a web app?',
  'Which app is best for running?',
  '',
])('“%s” orders no app, or not plainly', (text) => {
  expect(buildAsk(text)).toBeNull()
})

test.each([
  'Yes',
  'yes, build it please!',
  'Go ahead',
  'Ja, leg los!',
  'Passt so',
  '¡Sí, adelante!',
  'Oui, vas-y',
  '好的，开始吧',
  'はい、お願いします',
  "Yes, that's what I want",
])('“%s” lets a build begin', (text) => {
  // Both functions read the same text, so a reply that counts as consent and refusal at once
  // fails.
  expect([saysGoAhead(text), declinesBuild(text)]).toEqual([true, false])
})

// "No, don't build it" holds the words "build it", which are consent after a "yes", so the refusal
// has to win.
test.each(['No', 'not yet', 'Nein, danke', 'Nein, lieber nicht', 'Mejor no', '先不要', "No, don't build it"])(
  '“%s” lets none begin',
  (text) => {
    expect([saysGoAhead(text), declinesBuild(text)]).toEqual([false, true])
  },
)

// A reply that opens with yes or no but adds a wish decides nothing. Taken as plain consent, "Yes,
// but make it blue" would lose the colour.
test.each([
  'Yes, but make it blue',
  'No, take the blue one',
  'ok?',
  'why not',
  'go back',
  'Ja, aber mit Kategorien',
  'it',
  '',
])('“%s” is left to be read', (text) => {
  expect([saysGoAhead(text), declinesBuild(text), ordersStart(text)]).toEqual([false, false, false])
})

test('a build can be ordered, and its plan be seen again', () => {
  // ordersStart is narrower than saysGoAhead: "yes" is consent above but no order here. map also
  // passes the index as a second argument, so a second parameter added to these functions would
  // receive it.
  expect(['start building', 'Build it now!', 'Bau es', 'yes', 'ok'].map(ordersStart)).toEqual([
    true,
    true,
    true,
    false,
    false,
  ])
  expect(['Show me the plan', 'Zeig mir den Plan', 'plan a trip'].map(asksForPlan)).toEqual([true, true, false])
})

// Words of stopping count only when the message holds nothing else but courtesy or the build
// itself.
test('a running build is stopped by a word that says nothing else', () => {
  const stops = [
    'Stop!',
    'please stop the build',
    'Wait',
    'Stopp, bitte',
    'Hör auf',
    '¡Para!',
    'Arrête',
    '停止',
    'やめて',
  ]
  // These share words with a real stop. "Para" also means "for" in Spanish, "停车场" begins with the
  // same character as "停止", and "Stop?" only asks. Courtesy alone must not stop a build either.
  const others = [
    ...['please', 'bitte', 'ok', 'thanks', 'wait for the click', 'stop the music at the end', 'pause button, please'],
    ...['Para mi madre', 'Warte auf den Klick', 'cancel button in red', '停车场在哪里', 'Stop?', ''],
  ]
  // Filtering leaves the messages that were read wrongly, so a failure shows them by name.
  expect(stops.filter((text) => !stopsBuild(text))).toEqual([])
  expect(others.filter(stopsBuild)).toEqual([])
})
