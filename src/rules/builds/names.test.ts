/*
 * Three ways to a short name are tested: from a proposal and the user's claims, from a page's
 * title, and from a build's description. In the first table the name found is passed on to
 * fileNameOf, so a wrong name shows up in both columns. An empty name is a proper result there and
 * in the titles, while a description falls back to fixed words.
 */
import { expect, test } from 'vitest'
import { fileNameOf, nameInTitle, oc2DeriveDescription130, projectNameOf } from '#rules/builds/names'

// A proposal wins if it fits and shares a piece with the claims: "Bin day" has no run of four
// letters, so its three-letter words are looked up, and "bin" is found. "SuperApp Pro" shares
// nothing and gives way to "tip calculator". Where the claims yield no name, the proposal is taken
// all the same, as with "wedding page". The spelling follows the claims, so "To-Do List" comes
// back as "to-do list".
test.each<[proposed: string, claims: string[], name: string, file: string]>([
  ['To-Do List', ['A to-do list with categories'], 'to-do list', 'to-do-list'],
  ['', ['A little to-do list where I can tick things off'], 'little to-do list', 'little-to-do-list'],
  ['Trinkgeldrechner', ['Eine App', 'Die das Trinkgeld ausrechnet'], 'Trinkgeldrechner', 'trinkgeldrechner'],
  ['Hauptstadt-Quiz', ['Ein Quiz über Hauptstädte'], 'Hauptstadt-Quiz', 'hauptstadt-quiz'],
  ['Bäckerei-Website', ['Eine Website für meine Bäckerei'], 'Bäckerei-Website', 'bäckerei-website'],
  [
    '',
    ['Une petite appli pour ma liste de courses'],
    'petite appli pour ma liste de courses',
    'petite-appli-pour-ma-liste-de-courses',
  ],
  ['dice game', ['ein würfelspiel für die kinder'], 'würfelspiel für die kinder', 'würfelspiel-für-die-kinder'],
  ['', ['ein spiel das die kinder mögen'], 'spiel', 'spiel'],
  ['', ['un juego para que los niños aprendan'], 'juego', 'juego'],
  ['待办清单', ['一个待办清单应用'], '待办清单', '待办清单'],
  ['', ['A node.js app that counts words'], 'node.js app', 'node-js-app'],
  ['the quiz', ['A quiz about capitals'], 'quiz', 'quiz'],
  ['Alarm clock', ['An alarm clock'], 'alarm clock', 'alarm-clock'],
  ['Minesweeper', ['A minesweeper'], 'minesweeper', 'minesweeper'],
  ['', ['Une application pour le loyer'], 'application pour le loyer', 'application-pour-le-loyer'],
  ['dog app', ['Build me an app for my dog, with walks'], 'dog app', 'dog-app'],
  ['', ['build me an app for my dog, with walks'], 'app for my dog', 'app-for-my-dog'],
  ['', ['Meine Schwester heiratet am 12. Juni, ich brauche eine Hochzeitsseite'], 'Hochzeitsseite', 'hochzeitsseite'],
  // Why it is wanted is no name for it.
  [
    'wedding page',
    ['Meine Schwester heiratet am 12. Juni, ich brauche was zum Schicken an die Gäste'],
    'wedding page',
    'wedding-page',
  ],
  ['', ['My dad is 80 and keeps forgetting his pills'], '', ''],
  ['', ['i need something to keep score when we play cards'], '', ''],
  ['Bin day', ['something that tells me which bin goes out'], 'Bin day', 'bin-day'],
  ['', ['My wedding page'], 'wedding page', 'wedding-page'],
  ['', ['It is a shop for tea'], 'shop for tea', 'shop-for-tea'],
  ['', ['Es ist eine Seite für unseren Chor'], 'Seite für unseren Chor', 'seite-für-unseren-chor'],
  [
    '',
    ['Web', 'Con cuenta atrás para la boda'],
    'Web con cuenta atrás para la boda',
    'web-con-cuenta-atrás-para-la-boda',
  ],
  ['', ['An app where i count glasses of water', '8 a day'], '', ''],
  ['Water counter', ['An app where i count glasses of water', '8 a day'], 'Water counter', 'water-counter'],
  // Nobody has asked for that.
  ['SuperApp Pro', ['A tip calculator'], 'tip calculator', 'tip-calculator'],
  [
    'A tip calculator that splits the bill between several people',
    ['A tip calculator'],
    'tip calculator',
    'tip-calculator',
  ],
  ['', ['Sums up all expenses of one month by their categories and prints them'], '', ''],
])('%j for %j is called %j', (proposed, claims, name, file) => {
  const found = projectNameOf(proposed, claims)
  // Letters with accents and other scripts survive in the file name, and every other run of
  // characters becomes one hyphen: "node.js app" gives "node-js-app".
  expect([found, fileNameOf(found)]).toEqual([name, file])
})

// Only what stands before a spaced dash counts. A placeholder such as "Document" or a title of
// more than 40 characters gives no name at all, rather than a shortened one.
test.each([
  ['<!doctype html><title>Score keeper – whist</title>', 'Score keeper'],
  ['<title lang="de">Pillen &amp; Zeiten</title>', 'Pillen & Zeiten'],
  ['<title>Document</title>', ''],
  ['<title>Homework planner</title>', 'Homework planner'],
  ['<title>My very long page about all that can be said of the lakes</title>', ''],
  ['<p>Hello</p>', ''],
])('%s calls itself “%s”', (page, name) => {
  expect(nameInTitle(page)).toBe(name)
})

// Opening words are dropped first, and three must remain for the description to count. "Make the
// Weather Dashboard" leaves two, so the project's name is used, and "Build it" with no project
// name ends at the fixed words. Only the first word is put in lower case.
test.each([
  ['# Build a Todo App with React. It has lists.', '', 'todo App with React.'],
  ['Make the Weather Dashboard', 'Weather Dash', 'weather Dash'],
  ['Build it', '', 'build project'],
])('%j is called by a few words', (spec, project, title) => {
  expect(oc2DeriveDescription130(spec, project)).toBe(title)
})
