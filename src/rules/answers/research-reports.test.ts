/*
 * Feeds short texts straight into the functions that read a research request, rate a source, count
 * a report's points and compare its version claims with the sources. No test leaves state for
 * another, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import {
  claimCheck94,
  countPoints85,
  researchAsk85,
  sourceTier85,
  statusPairs94,
} from '#rules/answers/research-reports'
import { expectQuick } from '../../../tests/support/hostile'

// "ways" counts only after a lead such as "in", so "ten ways" gives 0. A number word gets its
// value from its place in a list: "ten" is at index 9, plus one.
test.each<[text: string, points: number, officialOnly?: true]>([
  ['Research the current LTS of the runtime, official sources only, in exactly 3 points', 3, true],
  ['give me 15 tips', 15],
  ['in ten ways', 10],
  ['ten ways', 0],
  ['0 points', 0],
  ['five practical recommendations for tides', 5],
  ['Welche Wärmepumpe passt? Genau 5 Punkte, nur offizielle Quellen', 5, true],
  ['Investiga las mareas en 4 puntos, solo fuentes oficiales', 4, true],
  ['深入研究潮汐，给我5个要点，只用官方来源', 5, true],
])('%s asks for %i points', (text, points, officialOnly) => {
  expect(researchAsk85(text)).toEqual({ points, officialOnly: officialOnly === true })
})

// `ac` needs a country after it, hence 1 for `ox.ac.uk` and 4 for `cheap.ac`. A listed site
// matches whole or after a dot, which keeps `notbbc.com` out.
test.each([
  ['https://www.energy.gov/heat', 1],
  ['https://www.gov.uk/heat', 1],
  ['https://www.nhs.gov.uk/', 1],
  ['https://ox.ac.uk/', 1],
  ['https://cheap.ac/', 4],
  ['https://www.bafa.bund.de/', 1],
  ['https://www.who.int/news', 1],
  ['https://de.wikipedia.org/wiki/Haus', 2],
  ['https://www.bbc.co.uk/news', 3],
  ['https://notbbc.com/', 4],
  ['no address', 4],
])('%s is of tier %i', (url, tier) => {
  expect(sourceTier85(url)).toBe(tier)
})

test('numbered points count before bullets', () => {
  expect(countPoints85('1. A\n2) B\n- c\n- d\n- e')).toBe(2)
  expect(countPoints85('# Tides\n- a\n* b\n• c\n  - d')).toBe(4)
  expect(countPoints85('Tides come twice a day.')).toBe(0)
})

test('a claim of a version is held against the sources', () => {
  const brief = 'Version 20 is the current LTS [1].'
  // The `[1]` is taken out first, or it would be read as version 1.
  expect(statusPairs94(brief)).toEqual([
    { v: '20', s: 'current' },
    { v: '20', s: 'lts' },
  ])
  // Only "lts" is reported, since the pack says "current" of no version.
  expect(claimCheck94(brief, 'v26 is the LTS release.')).toEqual([{ v: '20', s: 'lts', packV: '26' }])
  expect(claimCheck94(brief, 'v26 is the LTS release. v20 is LTS until April.')).toEqual([])
  // A version has at most two digits before its first dot, so 2024 is none.
  expect(statusPairs94('In 2024 the stable release was published. 20.1.3 is end-of-life')).toEqual([
    { v: '20', s: 'eol' },
  ])
})

test('hostile text takes no time', () => {
  expectQuick(
    (text) => [researchAsk85(text), countPoints85(text), claimCheck94(text, text.slice(0, 2000))],
    ['exactly ', '1.', 'v1 lts ', 'end of ', '- ', '1 1 '],
  )
})
