/*
 * Pins down which kind of media or file a message asks for, and the prompt, name or body taken
 * from it.
 */
import { expect, test } from 'vitest'
import { detectIntent } from '#understand/media-intent'
import { expectLittleWork } from '../../tests/support/hostile'

// A bare “/video” keeps the command as its prompt. A given name gets hyphens for spaces, so “Week
// 3” becomes “Week-3”; without one, a default name stands.
test.each([
  ['make a video of a sunrise over the sea', { type: 'video', prompt: 'a sunrise over the sea' }],
  ['/video cats playing', { type: 'video', prompt: 'cats playing' }],
  ['/video', { type: 'video', prompt: '/video' }],
  ['draw a picture of a red fox', { type: 'image', prompt: 'a red fox' }],
  ['show me a photo of Paris', { type: 'image', prompt: 'show me a photo of Paris' }],
  ['zip this folder', { type: 'compress' }],
  [
    'convert my notes to pdf named Week 3',
    { type: 'pdf', name: 'Week-3', body: 'convert my notes to pdf named Week 3', convert: true },
  ],
  ['make a pdf about cats', { type: 'pdf', name: 'Vexora-Document', body: 'make a pdf about cats', convert: false }],
  ['/pdf Dear Ann,\nthanks.', { type: 'pdf', name: 'Vexora-Document', body: 'Dear Ann,\nthanks.', convert: false }],
  ['hello there', { type: 'chat' }],
])('"%s"', (text, intent) => {
  expect(detectIntent(text)).toEqual(intent)
})

// Long runs of spaces and repeated words around the near miss “pd” would expose a pattern that
// backtracks heavily.
test('hostile spacing takes no time', () => {
  expectLittleWork(() => detectIntent(`make ${' '.repeat(100_000)}pd ${'save '.repeat(20_000)}`))
})
