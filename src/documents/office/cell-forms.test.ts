/*
 * Follows Markdown tables until their formulas are worked out, to check how cells are read, shown
 * and reckoned with. Several tests use one text twice: workedOut compiles the workbook and gives
 * results by cell name, while workbookFrom alone tells which values and formats the cells got. The
 * header counts as a row in both, so B2 is found at rows[1][1]. The last test goes through
 * officeOf, where a sum that would be wrong has to come back as a fault.
 */
import { expect, test } from 'vitest'
import { workbookFrom } from '#documents/office/from-markdown'
import { officeOf } from '#documents/office/of-answer'
import { compileWorkbook116 } from '#documents/office/workbook'

/**
 * Cells without a "v" stay as they are, so a code kept as text can be told from a number.
 */
const bareOf = (row: readonly unknown[]) =>
  row.map((cell) => (typeof cell === 'object' && cell && 'v' in cell ? cell.v : cell))

/** What the formulas of a table come to, the first sheet's by their cells. */
async function workedOut(markdown: string) {
  const made = await compileWorkbook116(workbookFrom(markdown, ''))
  // Fails with the workbook's own error, not with a puzzling comparison later.
  if (!made.ok) throw new Error(made.error)
  return Object.fromEntries(made.spotChecks.map(({ ref, value }) => [ref, value]))
}

// B5 is 1250.5 + 250.5 + 25 = 1526, and C5 is 1250.5 * 0.19 = 237.595.
test('a German list with days adds up its euros, not a thousandth of them', async () => {
  const text = `| Datum | Betrag | Menge |
|-|-|-|
| 14.03.2026 | 1.250,50 € | 3, 4 |
| 15.03.2026 | 250,50 € | 1.2.3 |
| 16.03.2026 | 25,- € | |
| Summe | =SUMME(B2;B3;B4) | =B2*0,19 |`
  expect(await workedOut(text)).toEqual({ B5: 1526, C5: 237.595 })
  const [sheet] = workbookFrom(text, '').sheets!
  // 14.03.2026 is 20,526 days after the start of 1970, and 25,569 more make it 46,095 as
  // spreadsheets count. "3, 4" has to stay text.
  expect(sheet!.rows![1]).toEqual([
    { v: 46_095, format: 'dd.mm.yyyy' },
    { v: 1250.5, format: '#,##0.00\\ "€"' },
    '3, 4',
  ])
})

// The same "1.250" is 1250 beside euros but 1.25 in a column of metres, where 1.25 + 3.4 = 4.65.
// Rates and fuel prices keep three decimals. Each table has a header and two rows, so its sum is
// in B4.
test.each([
  ['| Was | € |\n|-|-|\n| Miete für die große Wohnung | 1.250 |\n| Strom | 3.400 |\n| Summe | =SUM(B2:B3) |', 4650],
  ['| Was | Preis |\n|-|-|\n| Miete | 1.250 € |\n| Strom | 3.400 € |\n| Summe | =SUM(B2:B3) |', 4650],
  ['| What | m |\n|-|-|\n| The long board in the hall | 1.250 |\n| Short | 3.400 |\n| Sum | =SUM(B2:B3) |', 4.65],
  ['| What | Rs |\n|-|-|\n| Rent | 1,25,000 |\n| Tea | 500.50 |\n| Sum | =SUM(B2:B3) |', 125_500.5],
  ['| Item | Valor |\n|-|-|\n| Aluguel | R$ 1.250 |\n| Chá | R$ 50 |\n| Soma | =SOMA(B2:B3) |', 1300],
  ['| 项目 | 金额 |\n|-|-|\n| 房租 | 12,000元 |\n| 茶 | 50.5元 |\n| 合计 | =SUM(B2:B3) |', 12_050.5],
  ['| البند | السعر |\n|-|-|\n| حاسوب | 4,500 درهم |\n| شاشة | 900 درهم |\n| المجموع | =SUM(B2:B3) |', 5400],
  [
    '| Trip | Rate | Amount |\n|-|-|-|\n| Paris | 1.085 | 100 |\n| London | 1.272 | 200 |\n| Sum | =SUM(B2:B3) |',
    2.357,
  ],
  ['| Fuel | Price |\n|-|-|\n| Regular | $3.459 |\n| Diesel | $4.019 |\n| Sum | =SUM(B2:B3) |', 7.478],
])('%s', async (text, sum) => {
  expect(await workedOut(text)).toEqual({ B4: sum })
})

// The two days lie 14 apart, and the loads make 2.5 + 3 = 5.5.
test('hours, days and weights are worked with, and look as they were written', async () => {
  const text = `| Day | Start | End | Hours | Pay | Load |
|-|-|-|-|-|-|
| 3/14/2026 | 9:00 AM | 5:30 PM | =C2-B2 | =(C2-B2)*24*15 | 2.5 kg |
| 3/28/2026 | 8:00 AM | 4:00 PM | =C3-B3 | =(C3-B3)*24*15 | 3 kg |
| =A3-A2 | | | =SUM(D2:D3) | =SUM(E2:E3) | =SUM(F2:F3) |`
  const worked = await workedOut(text)
  expect(worked).toMatchObject({ A4: 14, F4: 5.5 })
  // Hours are parts of a day: 8.5 + 8 = 16.5 hours are stored as 0.6875, hence the 24. At 15 an
  // hour that pays 247.5.
  expect(Number(worked.D4) * 24).toBeCloseTo(16.5)
  expect(worked.E4).toBeCloseTo(247.5)
  const formats = workbookFrom(text, '').sheets![0]!.rows!.map((row) =>
    row.map((cell) => (cell as { format?: string }).format),
  )
  expect(formats[1]).toEqual(['m/d/yyyy', 'h:mm AM/PM', 'h:mm AM/PM', '[h]:mm', '#,##0.00', '#,##0.0\\ "kg"'])
  // A day less a day is a plain count, so A4 has "0" and no form of a day. The empty cells have no
  // format.
  expect(formats[3]).toEqual(['0', undefined, undefined, '[h]:mm', '#,##0.00', '#,##0.0\\ "kg"'])
})

test('a plan of payments counts its months, and what only Excel can work out doesn’t keep it from being made', async () => {
  const text = `| Rate | Fällig | Tage | Monat | Offen | Kommt |
|-|-|-|-|-|-|
| 1 | 31.01.2026 | =B2-DATUM(2026;1;1) | =TEXT(B2;"MMMM") | =B2<B3 | =DATUM(2026;2;1) |
| 2 | =EDATUM(B2;1) | =TAGE(B3;B2) | =LINKS(D2;3) | =WENN(B3>B2;WAHR;FALSCH) | =SVERWEIS(2;A2:C3;3;FALSCH) |`
  // Null marks what isn't worked out: D2 wants the name of a month, and D3 reads D2. EDATUM takes
  // 31 January to 28 February, since that month is shorter. SVERWEIS finds 2 in A3 and gives C3,
  // which is 28.
  const worked = { C2: 30, D2: null, E2: true, F2: 46_054, B3: 46_081, C3: 28, D3: null, E3: true, F3: 28 }
  expect(await workedOut(text)).toEqual(worked)
  const [, one, two] = workbookFrom(text, '').sheets![0]!.rows!
  const formats = [...one!, ...two!].map((cell) => (cell as { format?: string }).format)
  // Both rows of six lie end to end, so 1 is B2, 5 is F2, and 7 and 8 are B3 and C3.
  expect([1, 2, 4, 5, 7, 8].map((at) => formats[at])).toEqual([
    ...['dd.mm.yyyy', '0', undefined, 'day'],
    ...['dd.mm.yyyy', '0'],
  ])
})

// Phone numbers and the long ISBNs stay text. Post codes become numbers without separators, while
// 12000 visitors get them.
test('what is dialled or copied keeps its digits, and nobody counts in post codes', () => {
  const text = `| Name | Phone | Zip code | ISBN | Part | Visitors |
|-|-|-|-|-|-|
| Ann | 612 345 678 | 94103 | 9783161484100 | SKU-12 | 12000 |
| Bo | +34 612 345 678 | 10001 | 9783161484117 | ABC123 | 900 |`
  const [, ann, bo] = workbookFrom(text, '').sheets![0]!.rows!
  expect(bareOf(ann!)).toEqual(['Ann', '612 345 678', 94_103, '9783161484100', 'SKU-12', 12_000])
  expect(bareOf(bo!)).toEqual(['Bo', '+34 612 345 678', 10_001, '9783161484117', 'ABC123', 900])
  expect(ann!.map((cell) => (cell as { format?: string }).format)).toEqual([
    undefined,
    undefined,
    '0',
    undefined,
    undefined,
    '#,##0',
  ])
})

test('a dash counts as nothing, and growth is a share', async () => {
  const text =
    '| Text | In | Out | Left | More |\n|-|-|-|-|-|\n| Start | €100 | – | =B2 | =(B2-D2)/D2 |\n| Tea | - | €4.50 | =D2+B3-C3 | =D3/D2-1 |'
  // 100 + 0 - 4.5 leaves 95.5. The tail in E3 is what floating point makes of 95.5 / 100 - 1, and
  // toEqual compares it exactly.
  expect(await workedOut(text)).toEqual({ D2: 100, E2: 0, D3: 95.5, E3: -0.045_000_000_000_000_04 })
  const rows = workbookFrom(text, '').sheets![0]!.rows!
  expect(rows.map((row) => (row[4] as { format?: string }).format)).toEqual([undefined, '0.0%', '0.0%'])
})

// "Mobile" also names phone numbers, but these cells have too few digits for one.
test('whoever comes by phone is counted', async () => {
  const text =
    '| Day | Desktop | Mobile |\n|-|-|-|\n| Mon | 1200 | 3,400 |\n| Tue | 900 | 800 |\n| Sum | =SUM(B2:B3) | =SUM(C2:C3) |'
  expect(await workedOut(text)).toEqual({ B4: 2100, C4: 4200 })
})

// The cells hold counts of days, and the labels must not show those.
test('the labels of a chart are days as they were written', () => {
  const text = '| Day | Sold |\n|-|-|\n| 14.03.2026 | 3 |\n| 15.03.2026 | 5 |\n\nChart: line'
  expect(workbookFrom(text, '').sheets![0]!.charts).toMatchObject([{ categories: ['14.03.2026', '15.03.2026'] }])
})

test.each([
  ['kilos and grams', '| a | 5 kg |\n| b | 500 g |'],
  ['a text that is no amount', '| a | 5 |\n| b | about 50 |'],
])('no sum of %s is handed out', async (_, rows) => {
  // Unchecked, the sums would come to 505 of nothing in particular, and to 5 with "about 50"
  // passed over.
  const made = await officeOf('sheet', `| What | Load |\n|-|-|\n${rows}\n| Sum | =SUM(B2:B3) |`, { title: 'x' })
  expect(made).toMatchObject({ fault: { kind: 'formulas', at: ['Table!B4'] } })
})
