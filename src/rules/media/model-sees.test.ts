/*
 * Checks what is known about a model's sight, and how content, files and slides are turned into
 * something a model can take. The stores are plain records or objects with throwing methods, so no
 * browser storage is needed.
 */
import { expect, test } from 'vitest'
import {
  fileReaderFor,
  fileUntrustedTag,
  pptxSlideText,
  recordVisionCap,
  toLiveParts,
  validateJsonText,
  visionCap,
} from '#rules/media/model-sees'

/**
 * Has to equal the key that the module keeps to itself; otherwise the damaged values below would
 * lie where nobody reads.
 */
const key = 'vexora-vision-caps20'
const day = 24 * 60 * 60 * 1000

test('each model has its own answer', () => {
  const store = {}
  expect(visionCap(store, 'a', 0)).toBeNull()
  expect(recordVisionCap(store, 'a', true, 5)).toBe(true)
  expect(visionCap(store, 'a', 99 * day)).toBe('yes')
  expect(visionCap(store, 'b', 5)).toBeNull()
  // Names that every object inherits must act as ordinary models: "__proto__" is stored as an
  // entry of its own, and "constructor" is unknown until recorded.
  recordVisionCap(store, '__proto__', false, 5)
  expect(visionCap(store, '__proto__', 5)).toBe('no')
  expect(visionCap(store, 'constructor', 5)).toBeNull()
  expect(visionCap(store, 'a', 5)).toBe('yes')
})

// The age is day - 1 in the first check and exactly a day in the second, where the refusal has
// lapsed. A yes has no such limit.
test('a refusal counts for a day', () => {
  const store = {}
  recordVisionCap(store, 'a', false, 1000)
  expect(visionCap(store, 'a', 999 + day)).toBe('no')
  expect(visionCap(store, 'a', 1000 + day)).toBeNull()
})

// The first value fails to parse, while the other two parse but are no record of models. Writing
// over them would destroy what is stored.
test.each(['not json', '5', '[]'])('a damaged store (%s) answers nothing and is left alone', (stored) => {
  const store = { [key]: stored }
  expect(visionCap(store, 'a', 0)).toBeNull()
  expect(recordVisionCap(store, 'a', true, 0)).toBe(false)
  expect(store[key]).toBe(stored)
})

test('a store that is full does not matter, one that is locked knows nothing', () => {
  const refuse = () => {
    throw new Error('refused')
  }
  // The answer tells whether the store could be read, so a failed write still gives true.
  expect(recordVisionCap({ getItem: () => null, setItem: refuse }, 'a', true, 0)).toBe(true)
  expect(recordVisionCap({ getItem: refuse, setItem: refuse }, 'a', true, 0)).toBe(false)
  expect(visionCap({ getItem: refuse, setItem: refuse }, 'a', 0)).toBeNull()
})

/**
 * A blank string is dropped, but a part that is already an object passes through unchanged, even
 * with blank text.
 */
const part = { type: 'text', text: ' ' }
const image = { type: 'image_url', image_url: { url: 'data:1' } }

test.each([
  ['   ', ['data:1', ''], [image]],
  [' hi ', [], [{ type: 'text', text: ' hi ' }]],
  [['hi', part, 5, null, ['x'], ''], [], [{ type: 'text', text: 'hi' }, part]],
  [part, ['data:1'], [part, image]],
  [null, [], []],
])('%j with %j', (content, images, parts) => {
  expect(toLiveParts(content, images)).toEqual(parts)
})

// Only what follows the last dot counts, and a name without a dot has no ending. "constructor"
// must not be found through the prototype of the table.
test.each([
  ['Report.PDF', 'pdf'],
  ['app.tsx', 'code'],
  ['notes.v2.txt', 'code'],
  ['table.csv', 'text'],
  ['note.audio', 'audio'],
  ['photo.png', undefined],
  ['README', undefined],
  ['pdf', undefined],
  ['a.constructor', undefined],
  ['a.', undefined],
  [null, undefined],
])('%s is read as %s', (name, kind) => {
  expect(fileReaderFor(name)?.kind).toBe(kind)
})

test('JSON that does not parse says why in a few words', () => {
  expect(validateJsonText('{"a":1}')).toEqual({ ok: true })
  // The key is never closed and is 500 characters long, so a message that quotes it would still
  // have to stay within 120.
  const refusal = validateJsonText(`{"${'long name '.repeat(50)}`)
  expect(refusal).toEqual({ ok: false, error: expect.stringMatching(/^.{5,120}$/) })
  expect(validateJsonText('').ok).toBe(false)
})

const paragraph = (...runs: string[]) => `<a:p>${runs.map((run) => `<a:r><a:t>${run}</a:t></a:r>`).join('')}</a:p>`

// Entities are decoded in one pass, so "&amp;lt;" becomes "&lt;" and not "<"; numeric ones stay.
// Tags with attributes are not matched. The two huge cases have openings without an end, where
// searching again from each one would take far too long.
test.each([
  [paragraph('Hello', 'world') + paragraph('   '), 'Helloworld'],
  [paragraph('Größe &gt; 5') + paragraph('😀'), 'Größe > 5\n😀'],
  [paragraph('&amp;lt; &#65; &quot;'), '&lt; &#65; "'],
  ['<a:p><a:t lang="en">no</a:t><a:t>yes</a:t></a:p><a:p lvl="1"><a:t>no</a:t></a:p>', 'yes'],
  ['<a:p>'.repeat(200_000), ''],
  [`<a:p>${'<a:t>'.repeat(200_000)}</a:p>`, ''],
])('the text of the slide %.60s', (xml, text) => {
  expect(pptxSlideText(xml)).toBe(text)
})

// Signs other than a to z and 0 to 9 are removed, and "file" stands in when nothing remains.
test.each([
  ['.Md', 'file:md'],
  ['', 'file:file'],
  ['<<', 'file:file'],
])('text of a "%s" file comes from %s', (extension, source) => {
  expect(fileUntrustedTag(extension)).toEqual({ untrusted: true, source })
})
