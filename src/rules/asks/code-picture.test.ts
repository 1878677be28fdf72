/*
 * Checks when the words around a code fence order a picture of that code, and when a phrase merely
 * points at something instead of describing it.
 */
import { expect, test } from 'vitest'
import { codePicture, isPointer } from '#rules/asks/code-picture'

// The order has to fill the whole text, so "a picture of a fox that reads this code" fails
// although it names both picture and code.
test.each([
  ['Draw this code as an image:', true],
  ['Mach den Code als Bild', true],
  ['Make a picture of this code', true],
  ['Make an image of this code:', true],
  ['Mach ein Bild aus diesem Code', true],
  ['Mach aus dem Code ein Bild', true],
  ['Can you make a picture of this table, please?', true],
  ['Haz una imagen de este código', true],
  ['Fais une image de ce code', true],
  ['Fai un\u2019immagine di questo codice', true],
  ['Faça uma imagem deste código', true],
  ['Turn this code into a picture, please', true],
  ['Please make a png of this', true],
  ['Make me a picture of the following code', true],
  ['Diesen Code bitte als Bild', true],
  ['Make a picture of the code in this file', true],
  ['Mach ein Bild aus dem Code in add.js', true],
  ['把这段代码做成图片', true],
  ['Give me the code of an image', false],
  ['Show this in the image', false],
  ['Make a picture of a fox that reads this code', false],
  ['Why does this give a wrong image?', false],
  ['Make this code shorter', false],
])('"%s" with code wants a picture of it: %s', (own, wants) => {
  // `own` goes in twice, once with the fence behind it and once alone. The code comes back with
  // its last line break.
  expect(codePicture(`${own}\n\n\`\`\`js\nconst a = 1\n\`\`\``, own)).toBe(wants ? 'const a = 1\n' : null)
})

// "The code in this file" still points, but "the table in our file room" describes a real table:
// whatever is left over behind the pointer makes it false.
test.each([
  ['this code', true],
  ['this diagram:', true],
  ['dieser Tabelle', true],
  ['it', true],
  ['the code below', true],
  ['this Python code', true],
  ['le code suivant', true],
  ['the code in this file', true],
  ['el código de este archivo', true],
  ['the table in our file room', false],
  ['the table in our kitchen', false],
  ['the old harbour at night', false],
  ['the sea', false],
  ['mein Hund', false],
  ['a fox', false],
  ['la luna', false],
  ['Anna', false],
])('“%s” only points at something: %s', (what, points) => {
  expect(isPointer(what)).toBe(points)
})
