/*
 * Sets out what the record of a widget accepts: its HTML, its title and fallback, its items or
 * letter, and the state kept for it. Refusals come back as an `error` code instead of being
 * thrown, so the tests compare codes. States live in a plain object that the caller passes in,
 * keyed by widget id, and the functions change that object in place.
 */
import { expect, test } from 'vitest'
import {
  createWidget104,
  fallback104,
  getWidgetState104,
  isTicked,
  setWidgetState104,
  toggleListItem104,
  validateHtml104,
} from '#render/widget-record'
import { expectQuick } from '../../tests/support/hostile'

/**
 * Each emoji takes 4 bytes in UTF-8, so 262,144 of them are exactly 1,048,576 bytes, though only
 * 524,288 units of string length. One more letter is too much, which shows that bytes are counted.
 * Half an emoji is encoded as 3 bytes and so still fits in place of a whole one.
 */
const megabyte = '😀'.repeat(262_144)

test.each([
  ['<p>Hi</p>', undefined],
  [' \n', 'no-html'],
  [null, 'no-html'],
  [megabyte, undefined],
  [`${megabyte}a`, 'too-big'],
  [`${megabyte.slice(0, -2)}\uD83D`, undefined],
  ['<FORM\naction="x">', 'has-form'],
  ['<formula>', undefined],
  ['<img src="data:image/png;base64,AA">', undefined],
  ['<audio SRC = "DATA:audio/mp3,AA">', 'expiring-url'],
  ['<img src="https://x.example/a.png?token=abc">', 'expiring-url'],
  ['<img src="https://x.example/a.png?w=1&expires=17">', 'expiring-url'],
  ['<img src="https://x.example/a.png?expires=never">', undefined],
  ['<img src=https://x.example/a.png?token=abc>', undefined],
  [`<script>image.src = 'https://bucket.example/a?X-Amz-Signature=1'</script>`, 'expiring-url'],
])('the HTML of a widget: %.40j', (html, error) => {
  expect(validateHtml104(html).error).toBe(error)
})

test('a widget gets a name and what to show in its place', () => {
  const made = (more: object) => createWidget104({ kind: 'html', html: ' <b>Hi</b> ', ...more }).widget
  expect(made({})).toMatchObject({ title: 'Widget', fallback: 'Widget', html: ' <b>Hi</b> ' })
  expect(made({ title: ' Plan ' })).toMatchObject({ title: 'Plan', fallback: 'Plan' })
  expect(made({ title: 'x'.repeat(200), fallback: 'y'.repeat(200) })).toMatchObject({
    title: 'x'.repeat(120),
    fallback: 'y'.repeat(120),
  })
  expect(made({})?.id).toMatch(/^w104-[a-z\d]+-[a-z\d]{6}$/)
  expect(fallback104({ title: 'Plan', fallback: ' ' })).toBe('Plan')
})

test('items, letters and what is none of them', () => {
  // Every tenth text is blank. Blank ones go before the list is cut to 50, so the last item kept
  // is 55 and not 49: from 1 to 55 five are blank.
  const items = Array.from({ length: 60 }, (_, place) => ({ text: place % 10 ? ` Item ${place}` : ' ' }))
  const list = createWidget104({ kind: 'list', items }).widget?.items
  expect([list?.length, list?.[0]?.text, list?.at(-1)?.text]).toEqual([50, 'Item 1', 'Item 55'])
  // A bare string is no item, even in a list, so nothing usable is left here.
  expect(createWidget104({ kind: 'agenda', items: [{ text: ' ' }, null, 'Milk'] }).error).toBe('no-items')
  expect(createWidget104({ kind: 'list', items: 'Milk' }).error).toBe('no-items')
  expect(createWidget104({ kind: 'letter', body: ' ' }).error).toBe('no-body')
  expect(createWidget104({ kind: 'letter', body: ' Hi ', signoff: 'Ann ' }).widget).toMatchObject({
    body: 'Hi',
    signoff: 'Ann ',
  })
  expect(createWidget104({ kind: 'poll' })).toEqual({ error: 'bad-kind' })
  expect(createWidget104({ kind: 'html', html: '<form>' })).toEqual({
    error: 'has-form',
    reason: 'A widget never uses a form element.',
  })
})

test('a state is cut to plain values, takes the place of the old one, and stays small', () => {
  const states = {}
  const many = (count: number, value: unknown) =>
    Object.fromEntries(Array.from({ length: count }, (_, place) => [`k${place}`, value]))
  const set = (next: unknown) => setWidgetState104(states, 'w', next).error ?? getWidgetState104(states, 'w')
  expect(set(many(150, 1))).toEqual(many(100, 1))
  const next = { a: 'x'.repeat(3000), b: [true, 2, null], c: { d: { e: 1 }, f: 'g' }, h: null, i: () => 1 }
  // Text is cut at 2000 characters and an array turns into an object keyed by place. Null,
  // functions and whatever lies a second level down are dropped.
  expect(set(next)).toEqual({ a: 'x'.repeat(2000), b: { 0: true, 1: 2 }, c: { f: 'g' } })
  set({ a: 1 })
  // Each value and the number of keys would pass, but 60 times 2000 characters are too much
  // together.
  expect(set(many(60, 'x'.repeat(2000)))).toBe('too-big')
  expect(set('text')).toBe('bad-state')
  // Neither refusal has touched the state set before.
  expect(getWidgetState104(states, 'w')).toEqual({ a: 1 })
  expect(setWidgetState104(undefined, 'w', {}).error).toBe('no-store')
  // A name that every object inherits must not pass for a stored state.
  expect(getWidgetState104(states, 'constructor')).toEqual({})
})

test('a tick is set and taken away', () => {
  const states = { w: { other: 1 } }
  toggleListItem104(states, 'w', 'milk')
  // The tick is written as a whole new state, so `other` is gone.
  expect(states).toEqual({ w: { checked: { milk: true } } })
  expect([isTicked(states, 'w', 'milk'), isTicked(states, 'w', 'bread')]).toEqual([true, false])
  toggleListItem104(states, 'w', 'milk')
  expect(isTicked(states, 'w', 'milk')).toBe(false)
})

test('long HTML is judged at once', () => {
  expectQuick(validateHtml104, ['src=', 'src ', '<form', 'src="'])
})
