import { afterAll, test, vi } from 'vitest'
import { loadMaths } from '#files/libraries'
import { fmt } from '#render/markdown'
import { expectQuick } from '../../tests/support/hostile'

// The browser's own parser is quick with anything; the one that stands in for it here is not.
vi.mock('#render/sanitise', () => ({ sanitiseMarkup: (markup: string) => markup }))

// A formula has the typesetter loaded, which needs the page when it comes.
afterAll(loadMaths)

const beginnings = [
  ...[
    '$',
    '$a',
    '$$',
    '$1 ',
    '\\[',
    '\\(',
    '**a',
    '_a_',
    '*a **b',
    '++a',
    '~~a',
    '~~~',
    '~~~\n',
    '`a',
    '![a](',
    '<br',
    '<br\n',
  ],
  ...['[^a', '[^a]: b\n', '|a', '|-|\n', 'a,1\n', '",', '[!', '- ', '1. ', 'http://', 'www.', 'KTX68P0KTX'],
]

test('no text keeps the page busy', () => {
  // Enough to tell: what grows with the square of the length takes seconds here.
  expectQuick((text) => fmt(text.slice(0, 60_000)), beginnings)
})
