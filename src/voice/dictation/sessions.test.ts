/*
 * Checks what is remembered of a dictation after its words were written. Pieces of 30 seconds go
 * in through noteWords, and the session is read back and joined into one text.
 */
import { expect, test } from 'vitest'
import type { SpokenPiece } from '#voice/dictation/kept'
import { getSession105, joinChunks105, noteWords } from '#voice/dictation/sessions'

const piece = (of: string, at: number, overlaps = false): SpokenPiece => ({
  ...{ id: `${of}${at}`, of, chatId: null, at, until: at + 30_000, sound: new Blob(), overlaps },
})

test('the last five dictations are kept as they were heard, those of a temporary chat only in memory', () => {
  // The newest stands in front and five are kept, so the sixth pushes out "a".
  for (const of of ['a', 'b', 'c', 'd', 'e', 'f']) noteWords(piece(of, 1000), 'We need bread and butter.')
  noteWords(piece('f', 29_000, true), 'bread and butter. And milk.')
  noteWords(piece('f', 61_000), 'And milk.')
  expect(getSession105('a')).toBeNull()
  const { chunks, totalSecs } = getSession105('f')!
  // Times count from the first piece at 1000 ms: 29,000 gives 28, and the third piece ends at
  // 91,000, which gives 90.
  expect([totalSecs, chunks[1]]).toEqual([
    90,
    {
      index: 1,
      start: 28,
      end: 58,
      secs: 30,
      text: 'bread and butter. And milk.',
      overlapText: 'We need bread and butter.',
    },
  ])
  // Only the piece marked as overlapping loses its repeated words. The second "And milk." was said
  // again, and stays.
  expect(joinChunks105(chunks)).toBe('We need bread and butter. And milk. And milk.')

  noteWords({ ...piece('secret', 1000), isTemporary: true }, 'Nobody is to know.')
  expect(getSession105('secret')?.chunks).toHaveLength(1)
  expect(JSON.stringify(localStorage)).not.toContain('Nobody')
})
