/*
 * Checks `changeAsk` in both its modes: by itself, where a part of the page has to be named, and
 * with `true`, for an app that has just been handed over, where a plain order is enough.
 */
import { expect, test } from 'vitest'
import { changeAsk } from '#rules/asks/change-asks'

test.each([
  'make the background blue',
  'Can you make the background blue, please?',
  'Please change the title to Groceries',
  'Add a dark mode',
  'add a delete button to each row',
  'I want a bigger font',
  'The buttons should be round',
  'now remove the footer',
  'Mach den Hintergrund blau',
  'Kannst du den Hintergrund blau machen?',
  'Ändere die Überschrift in „Einkauf“',
  'Füge einen Knopf zum Löschen hinzu',
  'Der Hintergrund soll grün sein',
  'Haz el fondo azul',
  'Pon el fondo azul, por favor',
  '¿Puedes cambiar el color del botón?',
  'Añade un botón para borrar',
  'Mets le fond en bleu',
  '把背景改成蓝色',
  '请把标题改为“购物”',
  '加一个深色模式',
  '背景を青にして',
])('“%s” orders a change', (text) => {
  expect(changeAsk(text)).toBe(true)
})

// None of these names a part of a page, so the same text has to give both answers, depending only
// on the second argument.
test.each(['Add due dates', 'make it darker', 'Füge Preise hinzu', 'Añade precios', '加上价格'])(
  '“%s” does so right behind the build',
  (text) => {
    expect(changeAsk(text, true)).toBe(true)
    expect(changeAsk(text)).toBe(false)
  },
)

// Run in the more generous mode: what is refused here is refused without `true` as well, since the
// flag only ever adds hits. The reasons differ: "Add a title to my essay" names a part, but the
// essay is `elsewhere`, and "Add 5 and 7" is an order that `vague` holds back.
test.each([
  'I like the blue background',
  'The background is nice',
  'The background is too dark for my taste',
  'Why is the background blue?',
  'How do I change the background?',
  'What does the button do?',
  'Should the background be blue?',
  'Make the background blue or green?',
  'Thanks, the colours are great!',
  'Thank you!',
  'Nice title',
  'What is the weather?',
  'Make me a logo for my band',
  'make a sandwich recipe',
  'Add milk to my shopping list',
  'Add a title to my essay',
  'Change the background of this photo',
  'change the title of this chat',
  'Set a reminder for six',
  'Add 5 and 7',
  'Change the subject',
  'delete it',
  'Turn the lights off',
  'The train should be there by now',
  'I need a bigger flat',
  'Correct my English',
  'Update me on the news',
  'Mach weiter',
  'Der Hintergrund gefällt mir',
  'Danke, schöne Farben!',
  'Wie ändere ich die Farbe?',
  'Mach mir einen Kaffee',
  'Me gusta el fondo',
  '¿Por qué es azul el fondo?',
  'Gracias, bonito color',
  '背景很好看',
  '为什么背景是蓝色？',
  '谢谢',
])('“%s” changes nothing', (text) => {
  expect(changeAsk(text, true)).toBe(false)
})
