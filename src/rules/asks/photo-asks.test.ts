/*
 * Orders for a photo in several languages are run through the functions that decide who carries
 * them out: the app itself, the photo editor or neither. The user's own words go to photoAsk and
 * wantsPhotoEditor, which want every word accounted for, while a model's wording goes to
 * photoChangeTold and isForEditor. The tables of refusals matter as much as the others, since a
 * half-understood order must not be taken as a whole one.
 */
import { expect, test } from 'vitest'
import { isForEditor, photoAsk, photoChangeTold, photoStart, wantsPhotoEditor } from '#rules/asks/photo-asks'
import { photosNamed } from '#rules/asks/photos-named'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * Puts a change into one line, so that a table row can hold it. The wishes come in a fixed order,
 * whatever the order in the message: "delete the GPS data from it and make it smaller" gives "it:
 * smaller, bare". No change gives an empty string. A change that only goes back to an earlier
 * state would still give "it: ", so it can't pass for none.
 */
function told(text: string): string {
  const { change, namesPicture } = photoAsk(text) ?? {}
  if (!change) return ''
  const { gray, square, turn, smaller, isBare } = change
  const wishes = [
    gray && 'gray',
    square && 'square',
    turn && `${turn}°`,
    smaller && 'smaller',
    isBare && 'bare',
  ].filter(Boolean)
  return `${namesPicture ? 'picture' : 'it'}: ${wishes.join(', ')}`
}

// Accents are folded away before matching, so "Recórtala" is found as "recortala" and "weiß" as
// "weiss". A side without degrees means a quarter turn, and turns are counted clockwise: left is
// 360 - 90 = 270. "Turn it into a black and white picture" passes although it says "a picture",
// because "it" points to one that is there.
test.each([
  ['Make this photo black and white', 'picture: gray'],
  ['Can you turn the picture into greyscale, please?', 'picture: gray'],
  ['crop it to a square', 'it: square'],
  ['Rotate it to the left', 'it: 270°'],
  ['Turn the image right', 'picture: 90°'],
  ['Rotate this picture by 180 degrees', 'picture: 180°'],
  ['make it a bit smaller', 'it: smaller'],
  ['Turn it into a black and white picture', 'picture: gray'],
  ['Black and white please', 'it: gray'],
  ['Make it black and white, then crop it to a square and rotate it to the right', 'it: gray, square, 90°'],
  ['Mach das Foto schwarz-weiß', 'picture: gray'],
  ['Mach dieses Bild bitte schwarzweiß', 'picture: gray'],
  ['Schneide es quadratisch zu', 'it: square'],
  ['Dreh das Bild nach links', 'picture: 270°'],
  ['Kannst du es um 90 Grad nach rechts drehen?', 'it: 90°'],
  ['Mach es kleiner', 'it: smaller'],
  ['Verkleinere das Foto', 'picture: smaller'],
  ['Pon esta foto en blanco y negro', 'picture: gray'],
  ['Recórtala en cuadrado', 'it: square'],
  ['Gira la foto a la izquierda', 'picture: 270°'],
  ['Hazla más pequeña', 'it: smaller'],
  ['把这张照片变成黑白', 'picture: gray'],
  ['裁剪成正方形', 'it: square'],
  ['向左旋转', 'it: 270°'],
  ['把图片缩小一点', 'picture: smaller'],
  ['Take the location data out of this photo', 'picture: bare'],
  ['Remove the location from the picture, please', 'picture: bare'],
  ['strip the exif data', 'it: bare'],
  ['Can you delete the GPS data from it and make it smaller?', 'it: smaller, bare'],
  ['Entferne die Standortdaten aus dem Foto', 'picture: bare'],
  ['Nimm bitte den Standort aus dem Bild raus', 'picture: bare'],
  ['Quita los datos de ubicación de esta foto', 'picture: bare'],
  ['Enlève les données de localisation de la photo', 'picture: bare'],
  ['Togli i dati di posizione dalla foto', 'picture: bare'],
  ['Tira os dados de localização da foto', 'picture: bare'],
  ['删除照片里的位置信息', 'picture: bare'],
])('“%s” is %s', (text, expected) => {
  expect(told(text)).toBe(expected)
})

// One unknown word is enough to refuse, such as "than" in "Make it smaller than 1 MB". Others fail
// for what they lack: "Turn it" has no side, "Which one is left?" has a side but no turning, and
// "Make a black and white photo" points to no given picture. "Remove the location" needs a picture
// named, as a place by itself may be any other.
test.each([
  'Is this photo black and white?',
  'Remove the location',
  'Is there location data in this photo?',
  'Do not remove the location data from the photo',
  'Where was this photo taken?',
  'Take the man out of this photo',
  'What is the exif data of this picture?',
  'Why is the picture smaller?',
  'Black and white photo?',
  'Make the text on the photo smaller',
  'Make a black and white photo of a dog',
  'Make a black and white photo',
  'Mach ein schwarz-weißes Bild',
  '画一张黑白照片',
  '做一张黑白照片',
  'Crop it',
  'Turn it',
  'Turn it off',
  'Make it shorter',
  'Do not make it smaller',
  'Which one is left?',
  'Make it smaller than 1 MB',
  'Is it right?',
  'Make the button smaller',
  'The square root of 90',
  'Write a poem in black and white',
  'Was ist auf dem Bild links?',
  'Mach die Schrift kleiner',
  'Haz el texto más pequeño',
  '左边是什么？',
  '这张照片是黑白的吗？',
  '把字变小',
])('“%s” is none', (text) => {
  expect(told(text)).toBe('')
})

// There are two ways to true: a whole sentence that asks for editing, or a word like "brighter"
// together with a picture, an order and nothing unknown. "Make it brighter" names no picture, and
// "The photo is darker" gives no order.
test.each([
  ['Edit this photo', true],
  ['Can you crop the picture?', true],
  ['Open the photo editor', true],
  ['Bearbeite das Foto', true],
  ['Ich möchte dieses Bild bearbeiten', true],
  ['Edita la foto', true],
  ['编辑这张照片', true],
  ['Make the photo a bit brighter', true],
  ['Mach das Bild heller', true],
  ['Haz la foto más clara', true],
  ['把照片调亮一点', true],
  ['Make it brighter', false],
  ['The photo is darker', false],
  ['Mach das Licht im Bild heller', false],
  ['Edit this photo so that the dog is gone', false],
  ['Which photo editor is best?', false],
  ['Edit the text', false],
  ['Recorta el texto', false],
  ['What is on this picture?', false],
])('“%s” wants the editor: %s', (text, wants) => {
  expect(wantsPhotoEditor(text)).toBe(wants)
})

// A model's wording is judged more loosely: one telling word such as "border" is enough, with no
// picture named and other words allowed.
test.each([
  ['by hand', true],
  ['a bit brighter', true],
  ['plus claire', true],
  ['with a white border', true],
  ['without the man behind us', false],
  ['als Aquarell', false],
  ['put a hat on the dog', false],
])('of a model’s order, “%s” is for the editor: %s', (told, is) => {
  expect(isForEditor(told)).toBe(is)
})

test('takes no long time for any text', () => {
  // Unlike photoAsk and wantsPhotoEditor, which turn away messages of more than 160 characters,
  // isForEditor has no limit of its own, so its patterns have to cope with any length.
  expectQuick(isForEditor, ['by hand ', 'edit the '])
  expectQuick(photoAsk, ['make it ', 'black and ', '90 ', '一点'])
  expectQuick(wantsPhotoEditor, ['please ', 'edit the '])
  expectQuick(photosNamed, ['only the ', 'the photo ', 'la del '])
})

// Each part between commas or "and" must name a change, so the unknown border in "black and white,
// with a border of 10 px" makes the whole order null. "30% smaller" leaves (100 - 30) / 100 = 0.7,
// but "auf 30 %" is the size to reach, 0.3. "20% larger" is no change known here.
test.each([
  ['square, half as big', { square: true, smaller: true }],
  ['without its location data', { isBare: true }],
  ['remove the GPS location', { isBare: true }],
  ['the location as a caption', null],
  ['black and white, square', { gray: true, square: true }],
  ['800 px wide', { width: 800 }],
  ['turned to the left and smaller', { turn: 270, smaller: true }],
  ['800 px high', { height: 800 }],
  ['1200x1200 px', { width: 1200, square: true }],
  ['30% smaller', { smaller: true, scale: 0.7 }],
  ['auf 30 % verkleinern', { smaller: true, scale: 0.3 }],
  ['resized to 50%', { smaller: true, scale: 0.5 }],
  ['increase brightness by 20%', null],
  ['20% larger', null],
  ['black and white, with a border of 10 px', null],
  ['rotated by 180 degrees', { turn: 180 }],
  ['blanco y negro, 800 px', { gray: true, width: 800 }],
  ['en noir et blanc et plus petite', { gray: true, smaller: true }],
  ['tournée à gauche', { turn: 270 }],
  ['in bianco e nero, quadrata', { gray: true, square: true }],
  ['em preto e branco e girada para a direita', { gray: true, turn: 90 }],
  ['without the man behind us, smaller', null],
  ['the original cropped to a square', { square: true, from: 'original' }],
  ['keep the original size, black and white', null],
  ['undo the black and white', { from: 'colour' }],
  ['undo', { from: 'before' }],
  ['warmer colours', null],
  ['turned', { turn: 90 }],
  ['turned into a cartoon', null],
])('of a model’s order “%s” is taken', (told, change) => {
  // These four fields are in every change that is returned, so a row lists only what differs from
  // them. A null row stays null.
  const nothing = { gray: false, square: false, turn: 0, smaller: false }
  expect(photoChangeTold(told)).toEqual(change && { ...nothing, ...change })
})

// Places count from 1, and -1 is the last photo. Numbers that belong to the order itself, like "a
// second time" or "90 degrees", must not be taken for places.
test.each([
  ['first crop it, then turn it', []],
  ['turn it a second time', []],
  ['crop the top', []],
  ['rotate it by 90 degrees', []],
  ['make the photo 800 px wide', []],
  ['the first and the third', [1, 3]],
  ['ruota solo la prima', [1]],
  ['gire só a segunda', [2]],
  ['tourne seulement la dernière', [-1]],
  ['只把第二张变黑白', [2]],
])('“%s” names the photos %j', (text, places) => {
  expect(photosNamed(text).places).toEqual(places)
})

// "Keep" shortly before "original" means that it should be left alone, and "original proportions"
// speaks of a shape, so neither goes back to the first photo.
test.each([
  ['take the original and put a hat on the dog', 'original'],
  ['nimm das Original, aber mit Hut', 'original'],
  ['make it smaller, but keep the original', undefined],
  ['mach es kleiner und behalte das Original', undefined],
  ['800 px wide in the original proportions, please', undefined],
])('“%s” begins with the photo as %s', (text, state) => {
  expect(photoStart(text)).toBe(state)
})
