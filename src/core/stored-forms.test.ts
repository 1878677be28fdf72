/*
 * Feeds damaged or partial stored values to the readers and checks what comes out: usable parts
 * and unknown members stay, the rest is dropped or filled with defaults.
 */
import { expect, test } from 'vitest'
import { readChannels, readChats, readFactSources } from '#core/stored-forms'

test('channels keep what other rooms added', () => {
  const routine = { name: 'Tidy', paused: true }
  const work = { instructions: 'x'.repeat(3000), members: ['Ann', ' ', 7], routines: [routine, 1], more: 2 }
  expect(readChannels({ work, personal: [] })).toEqual({
    work: { instructions: 'x'.repeat(2000), members: ['Ann'], routines: [routine], more: 2 },
    personal: { instructions: '', members: [] },
  })
})

test('a damaged chat becomes one that every screen can show', () => {
  const chats = readChats({ a: { messages: [null, { content: 'hi' }], conv20: { stage: 'HOLD' } }, b: 'nonsense' })
  expect(Object.keys(chats!)).toEqual(['a'])
  expect(chats?.a).toMatchObject({
    id: 'a',
    title: 'New Chat',
    messages: [{ content: 'hi' }],
    conv20: { stage: 'HOLD' },
  })
})

test('a fact’s source needs a name, and no text finds one that was never stored', () => {
  // Entry `a` has a text `s` and stays, with its numeric `c` turned to null and the missing `t` to
  // 0. Entry `b` lacks `s`, so it goes.
  const sources = readFactSources({ a: { s: 'user', c: 7, last: 2 }, b: { c: 'x' }, c: null })
  expect(sources).toEqual({ a: { s: 'user', c: null, t: 0, last: 2 } })
  // `toEqual` ignores prototypes, so only this line would notice a record that inherits from
  // Object.
  expect(sources.constructor).toBeUndefined()
})
