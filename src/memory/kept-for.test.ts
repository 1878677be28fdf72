/*
 * Fills a fresh state with four notes and one task before each case, then asks `keptFor` questions
 * and compares the lines it gives back. The table covers English and Chinese questions, a note
 * without a title, and questions that nothing kept answers. A last test looks at how a long note
 * is shortened.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { keptFor } from '#memory/kept-for'
import { writeNote } from '#memory/notes'
import { createTracked104 } from '#memory/tracked'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  const notes = [
    ['', 'the plumber comes on Tuesday'],
    ['Wifi', 'The wifi password is hunter22'],
    ['水管工', '水管工周二来'],
    ['Trip', `${'Packing, tickets and so on. '.repeat(40)}The hotel is called Seeblick. ${'More. '.repeat(50)}`],
  ] as const
  for (const [place, [title, text]] of notes.entries()) writeNote(state.notes74, { title, text }, place + 1)
  createTracked104(state.tracked104, { title: 'Passport renewal', due: '2026-03-20' }, 1)
})

test.each([
  ['When does the plumber come?', ['Note "Untitled": the plumber comes on Tuesday']],
  ['Is my passport due soon?', ['Task "Passport renewal" (open, due Mar 20, 2026)']],
  ['水管工什么时候来?', ['Note "水管工": 水管工周二来']],
  ['What is the wifi password?', [expect.stringContaining('holds a password')]],
  ['What do I have to do today?', ['Task "Passport renewal" (due Mar 20, 2026)']],
  ['What is the capital of France?', []],
  ['Hi', []],
])('"%s"', (question, lines) => {
  expect(keptFor(question)).toEqual(lines)
})

// The filler before the hotel alone is 28 × 40 = 1120 signs, so the note is far over `wholeLength`
// and has to go through the excerpts.
test('of a long note only the place that matters is told', () => {
  const [line] = keptFor('What was our hotel called again?')
  expect(line).toContain('Seeblick')
  expect(line!.length).toBeLessThan(500)
})
