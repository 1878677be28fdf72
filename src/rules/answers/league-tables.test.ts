/*
 * Checks that league tables are read from HTML and from Markdown into the same rows, and that a
 * table with something missing or miscounted is refused. One list of clubs is written out in both
 * forms, so each reader gets the same cells. Smaller leagues, rows without a header and tags that
 * never close are tried after that.
 */
import { expect, test } from 'vitest'
import {
  eplRowFromCells88,
  extractEplTableHtml88,
  extractEplTableText88,
  formatEplRows88,
} from '#rules/answers/league-tables'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * Club A won 20 and has 60 points, Club T won 1 and has 3. The wins sum to 210 but the losses to
 * 190, so this table passes only because it has exactly 20 rows.
 */
const clubs = Array.from({ length: 20 }, (_, at) => {
  const won = 20 - at
  return [at + 1, `Club ${'ABCDEFGHIJKLMNOPQRST'[at]}`, 20, won, 0, 20 - won, 30, 30 + at, -at, won * 3].map(String)
})
const head = ['Pos', 'Club', 'Played', 'W', 'D', 'L', 'GF', 'GA', 'GD', 'Pts']
const html = (rows: string[][]) =>
  `<table><tr><td>Menu</table><table class="a"><tr><th>${head.join('</th><th>')}</th></tr>${rows
    .map((cells) => `<tr><td>${cells.join('</td><td>')}</td></tr>`)
    .join('\n')}</table>`
const markdown = (rows: string[][]) =>
  [head, head.map(() => '---'), ...rows].map((cells) => `| ${cells.join(' | ')} |`).join('\n')

test('a whole table is read from markup and from Markdown', () => {
  for (const found of [extractEplTableHtml88(html(clubs)), extractEplTableText88(markdown(clubs))]) {
    expect(found.status).toBe('ok')
    expect(formatEplRows88(found.rows).split('\n').slice(0, 2)).toEqual([
      'League table (20 teams):',
      '1. Club A — P20 W20 D0 L0 GF30 GA30 GD+0 Pts60',
    ])
  }
})

test('one wrong sum, and there is no table', () => {
  // Club E won 16, so 48 points are right and 49 drops the row. The 19 that are left don't balance
  // either, with 194 won and 186 lost.
  const wrong = clubs.map((cells, at) => (at === 4 ? cells.with(9, '49') : cells))
  expect(extractEplTableHtml88(html(wrong))).toEqual({
    rows: [],
    status: 'incomplete',
    reason: 'expected 20 rows, got 19',
  })
  expect(extractEplTableText88(markdown(wrong)).status).toBe('incomplete')
  expect(extractEplTableHtml88('<p>No table</p>').status).toBe('none')
})

test('a smaller league is whole when all that was won there was lost by others', () => {
  const league = Array.from({ length: 18 }, (_, at) => {
    const won = 17 - at
    return [at + 1, `Verein ${at}`, 17, won, 0, 17 - won, `${20 + won}:${37 - won}`, 2 * won - 17, won * 3].map(String)
  })
  // A header of one unknown word maps no column, so these rows are read by the place of their
  // cells.
  const table = (rows: string[][]) => extractEplTableHtml88(html(rows).replace(/<th>.*<\/th>/, '<th>Platz</th>'))
  const { rows, status } = table(league)
  expect([status, formatEplRows88(rows).split('\n')[1]]).toEqual([
    'ok',
    '1. Verein 0 — P17 W17 D0 L0 GF37 GA20 GD+17 Pts51',
  ])
  expect(table(league.slice(0, 10)).status).toBe('incomplete')
})

test.each([
  [['1', 'Ann FC', '3', '2', '1', '0', '7:2', '7'], 'with goals as a pair'],
  [['1', '', 'Ann FC', '3', '2', '1', '0', '7', '2', '5', '7', '4'], 'with form behind the points'],
])('a row without a header is read %s', (cells) => {
  expect(eplRowFromCells88(cells)).toMatchObject({ team: 'Ann FC', gf: 7, ga: 2, gd: 5, pts: 7 })
})

test('a page that never closes its tags costs no time', () => {
  expectQuick(extractEplTableHtml88, ['<table', '<table><tr', '<td ', '<table><tr><td>'])
  expectQuick(extractEplTableText88, ['| [a', '|1|a|'])
})
