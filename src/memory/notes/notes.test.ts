/*
 * Checks the rules by which notes grow, are refused, make way and are copied, on plain lists
 * without the app's state. The functions change the list they are given, so the tests look at that
 * list as well as at the result. Meetings are held to the same rule about texts that are too long.
 */
import { expect, test } from 'vitest'
import type { Note } from '#core/records'
import { recordMeeting } from '#memory/notes/meetings'
import { appendNoteText105, copyNote, liveNotes, mostNotes, writeNote } from '#memory/notes/notes'
import { emptyNote } from '#rules/records/life-records'

/**
 * The title serves as id, so notes with different titles can be told apart; an `id` in `more`
 * wins, as it is spread last.
 */
const note = (more: Partial<Note>): Note => ({ ...emptyNote(), id: more.title ?? 'n', ...more })

// “Ideas” matches “## ideas” in lower case, and the text goes right below the heading, above
// “old”. Without a matching heading or a section it goes to the end, after an empty line.
test.each([
  ['Ideas', '# Plan\n## ideas\nnew\nold'],
  ['Travel', '# Plan\n## ideas\nold\n\nnew'],
  ['', '# Plan\n## ideas\nold\n\nnew'],
])('a note that is filed under "%s" grows under its own heading', (structure, text) => {
  const plan = note({ structure, text: '# Plan\n## ideas\nold' })
  expect(appendNoteText105(plan, ' new ', 7)).toBe(true)
  expect(plan).toMatchObject({ text, at: 7 })
})

test('a title that is there grows, in whatever letters, and never loses its end', () => {
  const notes = [note({ title: 'Packing', text: 'x'.repeat(9000) }), note({ title: 'gone', trashed: true })]
  expect(writeNote(notes, { title: ' packing ', text: 'socks' }, 1)).toMatchObject({ isNew: false })
  // 9,000 and “socks” make 9,007 with the empty line between; another 1,002 would pass 10,000, so
  // nothing is added.
  expect(writeNote(notes, { title: 'Packing', text: 'y'.repeat(1000) }, 1)).toEqual({ refusal: 'note-full' })
  expect(notes[0]!.text).toMatch(/x\n\nsocks$/)
  expect(writeNote(notes, { title: 'Gone', text: 'again' }, 1)).toMatchObject({ isNew: true })
  expect(writeNote(notes, { title: '', text: '  ' }, 1)).toEqual({ refusal: 'no-text' })
})

test('a text that is too long is kept whole or not at all', () => {
  const notes: Note[] = []
  expect(writeNote(notes, { title: 'Diary', text: 'x'.repeat(10_001) }, 1)).toEqual({ refusal: 'too-long' })
  expect(notes).toEqual([])
  const store = { list: [] }
  const said = (text: string) => recordMeeting(store, { title: 'Sync', date: '2026-12-25', text }, 1)
  expect(said('y'.repeat(99_990))).toMatchObject({ isNew: true })
  // 27 characters more don't fit and leave the transcript untouched, but the 7 of “Ship it” still
  // do.
  expect(said('We agreed to ship on Friday')).toHaveProperty('refusal')
  expect(store.list).toMatchObject([{ transcript: 'y'.repeat(99_990) }])
  expect(said('Ship it')).toMatchObject({ isNew: false })
})

test('only what was thrown away makes way', () => {
  const notes = Array.from({ length: mostNotes }, (_, place) => note({ title: `${place}`, trashed: place === 7 }))
  expect(writeNote(notes, { title: 'new', text: 'a' }, 1)).toMatchObject({ isNew: true })
  expect(notes.some(({ title }) => title === '7')).toBe(false)
  expect(writeNote(notes, { title: 'newer', text: 'a' }, 1)).toEqual({ refusal: 'shelf-full' })
  expect(notes).toHaveLength(mostNotes)
})

test('a copy keeps what belongs to the note, and the latest stand first', () => {
  const notes = [note({ title: 'Recipes', text: 'soup', links: ['https://a.example'], at: 5 }), note({ title: 'Old' })]
  copyNote(notes, notes[0]!, 'Cooking', 9)
  expect(liveNotes(notes).map(({ title }) => title)).toEqual(['Recipes (copy)', 'Recipes', 'Old'])
  // The copy is pushed to the end of the list, at place 2; it comes first above only by its date,
  // 9 against 5.
  expect(notes[2]).toMatchObject({ text: 'soup', links: ['https://a.example'], structure: 'Cooking' })
})
