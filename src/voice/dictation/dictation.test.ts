/*
 * Checks the two judgements that need neither microphone nor server: where a talk is cut, and
 * which names sound alike. The first feeds loudness to Breaths in ticks of 100 ms and notes each
 * cut. The second compares whole texts with the pairs found in them.
 */
import { expect, test } from 'vitest'
import { Breaths } from '#voice/dictation/breaths'
import { uncertainNames105 } from '#voice/dictation/names'

/** Where a talk is cut, in tenths of a second: each part is a loudness and how long it lasts. */
function cuts(parts: readonly (readonly [level: number, tenths: number])[]): string[] {
  const breaths = new Breaths()
  const found: string[] = []
  let at = 0
  for (const [level, tenths] of parts) {
    for (let tick = 0; tick < tenths; tick += 1) {
      at += 1
      const why = breaths.hear(level, 100)
      if (!why) continue
      // The tick counts on over all cuts, while next() starts the piece anew. It has to be asked
      // before next() whether nothing was heard, since that forgets the sound.
      found.push(`${at} ${why}${breaths.heardNothing() ? ' of nothing' : ''}`)
      breaths.next()
    }
  }
  return found
}

/**
 * Soft and fan both lie between the fixed silence of 0.004 and 0.018, which is 0.18 of words.
 * Alone they count as speech, but shortly after words as a pause.
 */
const [words, soft, room, fan] = [0.1, 0.01, 0.001, 0.012]

// After 16 seconds a pause of 450 ms is enough, which the fifth quiet tick fills: 160 + 5 = 165.
// The whisper is quiet at first, until the remembered loudness has sunk far enough; its piece ends
// 300 ticks after the cut at 32.
test.each([
  [
    'a short sentence ends with a long pause',
    [
      [words, 20],
      [room, 15],
    ],
    ['32 breath'],
  ],
  [
    'a breath in a short one ends nothing',
    [
      [words, 20],
      [room, 8],
      [words, 20],
    ],
    [],
  ],
  [
    'the longer it gets, the shorter the pause',
    [
      [words, 160],
      [room, 6],
    ],
    ['165 breath'],
  ],
  ['who never pauses is cut all the same', [[words, 310]], ['300 long']],
  ['silence alone is thrown away', [[room, 300]], ['300 breath of nothing']],
  [
    'a fan is no speech once somebody has spoken',
    [
      [words, 20],
      [fan, 15],
    ],
    ['32 breath'],
  ],
  [
    'who speaks softly is heard',
    [
      [soft, 20],
      [room, 15],
    ],
    ['32 breath'],
  ],
  [
    'who goes on in a whisper is heard too',
    [
      [words, 20],
      [room, 12],
      [soft, 300],
    ],
    ['32 breath', '332 long'],
  ],
] as const)('%s', (_, parts, expected) => {
  expect(cuts(parts)).toEqual(expected)
})

// Meyer becomes meier, and Phillip becomes filip as Philip does. Anna and Anne still differ in
// their last letter.
test.each([
  ['I met Meier, and then Meyer came.', [['Meier', 'Meyer']]],
  ['There were Tim and Tom. These are Anna and Anne.', []],
  [
    'Ask Sara whether Sarah knows Philip or Phillip.',
    [
      ['Sara', 'Sarah'],
      ['Philip', 'Phillip'],
    ],
  ],
  ['On Tuesday or Thursday a German goes to Germany.', []],
  ['Der Hund gibt der Frau die Hand, und das Haus hat eine Haut.', []],
])('%s', (text, names) => {
  expect(uncertainNames105(text)).toEqual(names)
})
