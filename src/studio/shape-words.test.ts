import { expect, test } from 'vitest'
import { shapeIn } from '#studio/shape-words'

test.each([
  ['now make it blue and wider pls', '16:9'],
  ['I need a wide wallpaper with a sunset over the sea', '16:9'],
  ['a fox in 4:3', '4:3'],
  ['Ein Fuchs im Schnee, im Hochformat', '9:16'],
  ['a wallpaper of a fox for my phone', '9:16'],
  ['un zorro en la nieve, cuadrado', '1:1'],
  ['给我一张狐狸的手机壁纸', '9:16'],
  ['a wide river at dawn', ''],
  ['a portrait of my gran', ''],
  ['a phone on a square table', ''],
  ['ein breiter Fluss', ''],
])('“%s” wants the shape “%s”', (text, shape) => {
  expect(shapeIn(text)).toBe(shape)
})
