/*
 * Checks what a message says about a picture's shape and about how many pictures it wants, in
 * several languages.
 */
import { expect, test } from 'vitest'
import { severalIn, shapeIn } from '#studio/shape-words'

// The last four have shape words that describe something in the picture, so they must give an
// empty shape.
test.each([
  ['now make it blue and wider pls', '16:9'],
  ['I need a wide wallpaper with a sunset over the sea', '16:9'],
  ['a fox in 4:3', '4:3'],
  ['Ein Fuchs im Schnee, im Hochformat', '9:16'],
  ['a wallpaper of a fox for my phone', '9:16'],
  ['un zorro en la nieve, cuadrado', '1:1'],
  ['Desenha um gato em formato retrato', '9:16'],
  ['给我一张狐狸的手机壁纸', '9:16'],
  ['a wide river at dawn', ''],
  ['a portrait of my gran', ''],
  ['a phone on a square table', ''],
  ['ein breiter Fluss', ''],
])('“%s” wants the shape “%s”', (text, shape) => {
  expect(shapeIn(text)).toBe(shape)
})

// In “画两张狐狸” the match is “两张”: 两 gives 2, and cutting the match out leaves “画狐狸”. Without a match
// the count is 1 and the text stays whole.
test.each([
  ['4 pictures of a fox', 4, 'a fox'],
  ['Faz quatro imagens de uma raposa vermelha', 4, 'Faz uma raposa vermelha'],
  ['Mal mir drei lustige Bilder von Anna', 3, 'Mal mir Anna'],
  ['画两张狐狸', 2, '画狐狸'],
  ['a picture of four foxes', 1, 'a picture of four foxes'],
  ['a collage of 3 photos', 1, 'a collage of 3 photos'],
])('“%s” wants %i, each of “%s”', (text, count, each) => {
  expect(severalIn(text)).toEqual({ count, each })
})
