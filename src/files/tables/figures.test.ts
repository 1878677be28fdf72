/*
 * Checks the figures told about tables in a text, from plain questions over a large sales sheet to
 * the hard decisions: what a point or comma means, which rows are sums of others, which amounts
 * can't be added, and where a table begins or ends. Each case passes a text, a question, a room in
 * characters and a fixed day, then looks for a piece of the answer. The expected sums are written
 * out by hand, so a change in how rows are counted or left out shows up as another number.
 */
import { expect, test } from 'vitest'
import { figuresFor } from '#files/tables/figures'

const today = { y: 2026, mo: 6, d: 1 }

/** Each region sells 10 pieces a day, the East at 2.50 and all others at 1. */
const regions = ['East', 'West', 'North', 'South']
const customers = ['Acme GmbH', 'Bolt Ltd', 'Cara SA']
/**
 * The remainders make the groups even: 360 rows give 90 a region and 120 a customer. Region and
 * customer repeat together after 12 rows, so one pair of them has 30 rows, and Acme in the East
 * comes to 30 × 25.50 = 765.
 */
const rows = Array.from({ length: 360 }, (_, place) => {
  // 30 rows in a row share a month, while the day runs from 1 to 28, so that it exists in February
  // too.
  const day = `2025-${String(Math.floor(place / 30) + 1).padStart(2, '0')}-${String((place % 28) + 1).padStart(2, '0')}`
  const region = regions[place % 4]!
  const amount = region === 'East' ? 25 : 10
  // The state is empty in each ninth row, which makes 40 empty cells. The half added to the amount
  // gives the column decimals, by which it ranks as money.
  return [place + 1, day, region, customers[place % 3], 10, amount + 0.5, place % 9 ? 'paid' : ''].join(' | ')
})
/**
 * The last row holds the totals, 3600 and 5130. Were it taken for an entry, there would be 361
 * rows and twice the sum.
 */
const sales = `## Sheet: Sales\nAll that we have sold\nNo | Date | Region | Customer | Pieces | Amount | State\n${rows.join('\n')}\nTotal |  |  |  | 3600 | 5130`

const answers = (question: string) => figuresFor(sales, question, 6000, today)

// Worked out apart from the code: 90 rows a region, 120 a customer, 30 a month.
test.each([
  [
    'How much did we sell altogether?',
    /All rows: 360 rows; Amount: sum 5,130\.00, average 14\.25, lowest 10\.50, highest 25\.50/,
  ],
  ['How much did we sell in the East region altogether?', /Where Region is "East": 90 rows; Amount: sum 2,295\.00/],
  ['How many orders are there?', /^"Sales": 360 rows/],
  ['How many pieces in total?', /All rows: 360 rows; Pieces: sum 3,600/],
  ['What is the average order?', /All rows: .*average 14\.25/],
  [
    'What was the largest amount, and who bought it?',
    /Rows with the highest Amount:\n {2}1 \| 2025-01-01 \| East \| Acme GmbH/,
  ],
  ['Which region sold most?', /By Region:\n {2}East: 90 rows; Amount: sum 2,295\.00/],
  ['How many orders came from Bolt?', /Where Customer is "Bolt Ltd": 120 rows/],
  ['What did we sell in March?', /Where Date is in month 3: 30 rows/],
  ['Was haben wir im Mai 2025 verkauft?', /Where Date is in month 5 of 2025: 30 rows/],
  [
    'How much did Acme buy in the East?',
    /Where Region is "East" and Customer is "Acme GmbH": 30 rows; Amount: sum 765\.00/,
  ],
  ['What did we sell on 2025-03-05?', /Where Date is from 2025-03-05 to 2025-03-05: \d row/],
  ['How many different customers do we have?', /Customer \(3 different\)/],
  ['How many orders above 20?', /Where Amount is above 20: 90 rows/],
  ['When was the first order?', /days from 2025-01-01 to 2025-12-28/],
  ['How many orders are not paid yet?', /State \(1 different, 40 empty\)/],
  ['Which month was the best?', /By time of Date:\n {2}2025-01: 30 rows/],
  ['Compare East and West', /Where Region is "East": .*\nWhere Region is "West": 90 rows; Amount: sum 945\.00/],
  ['How much in the third quarter, Q3?', /Where Date is in quarter 3: 90 rows/],
  ['What is the average amount per customer?', /By Customer:\n(?: {2}.*\n?){3}/],
  ['Which orders were the smallest?', /Rows with the lowest Amount:\n {2}360 /],
])('%s', (question, figures) => {
  // Many amounts are equal here. Sorting keeps their order, so row 1 leads the highest, and the
  // lowest are told from the end, beginning with row 360.
  expect(answers(question)).toMatch(figures)
})

// Points part the thousands and commas the cents, in what is read as well as in what is told: two
// rents of -1.250,00 make -2.500,00 €.
test('a German bank’s table is read and told as it is written', () => {
  const text =
    '## CSV: konto.csv\n| Buchung | Empfänger | Betrag |\n| 01.03.2026 | Miete | -1.250,00 € |\n| 03.04.2026 | Gehalt | 3.100,50 € |\n| 04.04.2026 | Miete | -1.250,00 € |'
  const figures = figuresFor(text, 'Wie viel ging für die Miete weg?', 3000, today)
  expect(figures).toContain('Where Empfänger is "Miete": 2 rows; Betrag: sum -2.500,00 €')
  expect(figures).toContain('Buchung (days from 2026-03-01 to 2026-04-04)')
  // The limit is repeated as it was typed, in whichever notation. The salary of 3.100,50 is the
  // one amount above it.
  for (const limit of ['2.000,50', '2,000.50', '2.000', '2,000', '2000.5']) {
    const above = figuresFor(text, `Welche Beträge liegen über ${limit} €?`, 3000, today)
    expect(above).toContain(`Where Betrag is above ${limit}: 1 row;`)
  }
})

// The other cells of a column decide what a point means. Beside 900 and 12.750, "1.250" is 1250,
// and the sum is 14.900; beside "2.5" it is one and a quarter, and the sum is 12.75.
test.each([
  ['12.750\n900\n1.250', '14.900'],
  ['1.250\n2.5\n9', '12.75'],
  ['1.250 €\n3.400 €', '4.650 €'],
  ['25,- €\n1.250,50 €', '1.275,50 €'],
  ['1.251\n3.402', '4.653'],
  ['$12.500\n$3.490', '15.990 $'],
])('%s is as much as it looks', (column, sum) => {
  const text = `## CSV: a.csv\n| Day | Sales |\n${column
    .split('\n')
    .map((cell, place) => `| 1${place}.03.2026 | ${cell} |`)
    .join('\n')}`
  expect(figuresFor(text, 'How much?', 900, today)).toContain(`Sales: sum ${sum},`)
})

/**
 * Each number here has three digits after its point, so the column alone fits both readings. As
 * thousands, they add up to 757.926.
 */
const towns =
  '## CSV: a.csv\n| Stadt | Einwohner |\n| Mainz | 218.578 |\n| Ulm | 128.928 |\n| Fulda | 68.635 |\n| Bad Ems | 9.900 |\n| Bonn | 331.885 |'
/**
 * The sentence above the table is German, which gives the text itself a language, whereas the
 * tables of towns and coins have little more than names.
 */
const sales3 = (...numbers: string[]) =>
  `Der Verkauf im ersten Quartal:\n\n[Table]\nMonat | Stück\n${numbers.map((number, place) => `${place + 1}. Monat | ${number}`).join('\n')}`

// The same numbers get a sum or none depending on the language: "1,250" and "2,500" make 3,750 in
// an English question about units, 3,75 below a German sentence, and nothing certain where the
// table is English and the question German.
test.each([
  [towns, 'Wie viele Einwohner haben alle Städte zusammen?', 'sum 757.926,'],
  [towns, '¿Cuántos habitantes hay en total?', 'sum 757.926,'],
  [towns, 'How many live there altogether?', 'no sum is certain'],
  [towns, 'Total?', 'no sum is certain'],
  [sales3('1.820', '1.655', '1.700'), 'Summe?', 'sum 5.175,'],
  [sales3('940', '1.010', '980'), 'Summe?', 'sum 2.930,'],
  [sales3('1,250', '2,500'), 'Summe?', 'sum 3,75,'],
  ['## CSV: a.csv\n| Region | Units |\n| East | 1,250 |\n| West | 2,500 |', 'How many in total?', 'sum 3,750,'],
  ['## CSV: a.csv\n| Region | Units |\n| East | 1,250 |\n| West | 2,500 |', 'Wie viele sind es?', 'no sum is certain'],
  [
    '## CSV: a.csv\n| Coin | Rate |\n| USD | 1 |\n| EUR | 1.085 |\n| GBP | 1.272 |',
    'Wie viel ist das?',
    'no sum is certain',
  ],
])('where nothing but the language tells what parts the thousands: %j, %s', (text, question, figures) => {
  const told = figuresFor(text, question, 900, today)
  expect(told).toContain(figures)
  // The line about the columns says that no sum is certain. This makes sure that no sum follows
  // all the same further down.
  if (figures.startsWith('no')) expect(told).not.toMatch(/: sum/)
})

// Units may stand in a column of their own or as signs in the cells. Either way the sums are kept
// apart: 100 and 50 make 150 EUR, beside 3,000 JPY.
test('euros and yen are not added up, and a discount in percent makes no percents of the prices', () => {
  const spent = '## CSV: a.csv\n| What | Paid | In |\n| Hotel | 100 | EUR |\n| Train | 3000 | JPY |\n| Tea | 50 | EUR |'
  const told = figuresFor(spent, 'What did I spend?', 900, today)
  expect(told).toContain('Paid: sum 150 in EUR and 3,000 in JPY, which make no sum together')
  const sold =
    '## CSV: a.csv\n| What | Qty | Price | In |\n| Mug | 3 | 12.50 | EUR |\n| Bowl | 5 | 20.00 | USD |\n| Cup | 1 | 9.00 | EUR |'
  // The price comes before the quantity, though it stands behind it in the table, because money
  // ranks higher when the question names neither. Pieces have no currency, so 3, 5 and 1 make one
  // sum of 9.
  expect(figuresFor(sold, 'How many did I sell?', 900, today)).toMatch(/Price: sum 21\.50 in EUR.*Qty: sum 9,/)
  const signed = '## Sheet: a\nWhat | Paid\nHotel | 100 €\nTrain | 200 $\nTea | 50 €'
  expect(figuresFor(signed, 'What did I spend?', 900, today)).toContain('Paid: sum 150 in € and 200 in $, which')
  const offer = '## CSV: a.csv\n| What | Price |\n| Roof | 100 |\n| Door | 200 |\n| Discount | 10% |'
  // Among the plain prices 100 and 200, a cell of 10% leaves the column without sum and average.
  expect(figuresFor(offer, 'What is the price?', 900, today)).not.toMatch(/average|sum/)
  const shares = '## CSV: a.csv\n| Who | Share |\n| Ann | 60% |\n| Ben | 0 |\n| Eve | 40% |'
  // A bare 0 among percents counts as 0 %, so the average is 100 / 3 and not 100 / 2.
  expect(figuresFor(shares, 'Who has what?', 900, today)).toContain('average 33.33 %')
  const scores = '## CSV: a.csv\n| Who | Score |\n| Ann | 80% |\n| Ben | 75% |\n| Cid | 90 |\n| Dee | 60% |'
  // The bare 90 is read as percents, like the three cells around it: 305 / 4 = 76.25.
  expect(figuresFor(scores, 'What is the average?', 900, today)).toContain('average 76.25 %')
})

/**
 * These five prices make 1,355.00. The row added below them in each case shows whether its amount
 * is counted, named or passed over.
 */
const offer = 'Tiles | 800.00\nWork | 500.00\nPaint | 40.00\nNails | 10.00\nTape | 5.00'
// A price with a multiplier, a "from" or a "CR" is quoted beside the sum, so that nobody takes
// 1,355.00 for the whole. A dash is simply empty, and "9000 €" is a number that gives its unit to
// the column.
test.each([
  ['9,000.00 *', 'Price without “9,000.00 *”: sum 1,355.00,'],
  ['2 x 4,500.00', 'Price without “2 x 4,500.00”: sum 1,355.00,'],
  ['from 9000', 'Price without “from 9000”: sum 1,355.00,'],
  ['250.00 CR', 'Price without “250.00 CR”: sum 1,355.00,'],
  ['9k', 'Price without “9k”: sum 1,355.00,'],
  ['-', 'Price: sum 1,355.00,'],
  ['9000 €', 'Price: sum 10,355.00 €,'],
])('an amount that can’t be added up is named beside the sum of the others: %s', (amount, figures) => {
  expect(figuresFor(`## Sheet: A\nItem | Price\n${offer}\nScaffold | ${amount}`, 'How much?', 900, today)).toContain(
    figures,
  )
})

// Two entries in the first group make 301.00, and one in the second makes 351.00. Three rows and
// 652.00 remain once both group sums and the grand total are left out, wherever the word for the
// total stands in the name.
test.each([
  'East | 100.50\nEast | 200.50\nEast Total | 301.00\nWest | 351.00\nWest Total | 351.00\nGrand Total | 652.00',
  'Ost | 100.50\nOst | 200.50\nOst Ergebnis | 301.00\nWest | 351.00\nWest Ergebnis | 351.00\nGesamtergebnis | 652.00',
  'Est | 100.50\nEst | 200.50\nTotal Est | 301.00\nOuest | 351.00\nTotal Ouest | 351.00\nTotal général | 652.00',
])('the sum of each group, as Excel writes it, is none of the entries: %j', (rows) => {
  expect(figuresFor(`## Sheet: A\nRegion | Sales\n${rows}`, 'How much?', 900, today)).toContain(
    '3 rows; Sales: sum 652.00,',
  )
})

// The third decimal of 21.375 comes from working out the tax, so it isn't shown: 26.125 is told as
// 26.13.
test('a tax that was worked out is told in cents', () => {
  const text = '## Sheet: A\nNet | VAT\n100 | 19\n112.5 | 21.375\n125 | 23.75\n137.5 | 26.125'
  expect(figuresFor(text, 'How much VAT?', 900, today)).toContain(
    'VAT: sum 90.25, average 22.56, lowest 19.00, highest 26.13',
  )
})

// The name alone decides nothing: 120 + 80 + 60 is 260, so the first row is a sum, whereas 40 is
// one more entry.
test.each([
  ['Total of all costs | 260', 'sum 260'],
  ['Total Energies | 40', 'sum 300'],
])('a last row “%s” is a sum only where it adds up', (last, sum) => {
  const text = `## Sheet: A\nWhat | Euro\nBoat | 120\nFuel | 80\nFood | 60\n${last}`
  expect(figuresFor(text, 'How much?', 900, today)).toContain(`Euro: ${sum},`)
})

// Here the amounts decide: 601.50 is exactly what the three prices make, and 601.75 is not, so it
// is added to them.
test.each([
  ['Amount due | 601.50', 'sum 601.50'],
  ['Garden | 601.75', 'sum 1,203.25'],
])('below three prices, “%s” counts once', (last, sum) => {
  const text = `## Sheet: A\nWhat | Euro\nRoof | 100.50\nDoor | 200.25\nWindow | 300.75\n${last}`
  expect(figuresFor(text, 'How much?', 900, today)).toContain(`Euro: ${sum},`)
})

// The pieces 1 + 1 + 1 do make 3, but the prices above come to 30,400 and not to 45,000. A row is
// a sum only if its other numbers agree as well.
test('three pieces in the last row are no sum of those above', () => {
  const text =
    '## Sheet: A\nWhat | Pieces | Euro\nLamp | 1 | 12500\nChair | 1 | 8000\nTable | 1 | 9900\nDesk | 3 | 45000'
  expect(figuresFor(text, 'How much?', 900, today)).toContain('Euro: sum 75,400,')
})

// Two decimals in one column mustn't shorten another: the rates keep their three, as in 1.272,
// though the amounts beside them are whole.
test('amounts in one column say nothing of the rates in another', () => {
  const text =
    '## CSV: a.csv\n| Coin | Rate | Amount |\n| Dollar | 1 | 50 |\n| Euro | 1.085 | 100 |\n| Pound | 1.272 | 200 |'
  expect(figuresFor(text, 'How much?', 900, today)).toContain(
    'Rate: sum 3.357, average 1.119, lowest 1.00, highest 1.272',
  )
})

// Flat and power make 1,065. What follows the total may be worked out from it, like 3000 - 1065 =
// 1935, or start a list with its own heading and sum. It may also go on with the same list, where
// a later total of 1305 takes in 240 more.
test.each([
  ['Income | 3000\nLeft | 1935', /sum 1,065,/],
  ['VAT 7% | 74.55\nGross | 1139.55', /sum 1,065,/],
  ['What comes in\nSource | Monthly\nJob | 2000\nRent | 500\nTotal | 2500', /sum 1,065,[\s\S]*Monthly: sum 2,500,/],
  ['Kita | 240\nTotal | 240\nTotal | 1305', /sum 1,305,/],
  ['Gift\nKita | 240\nTotal | 1305', /sum 1,305,/],
])('what stands below the total of a list is none of its entries: %j', (below, figures) => {
  const told = figuresFor(
    `## Sheet: A\nItem | Euro\nFlat | 980\nPower | 85\nTotal | 1065\n${below}`,
    'How much?',
    2000,
    today,
  )
  expect(told).toMatch(figures)
})

test('years can be the names of columns, and post codes are no numbers', () => {
  // The leading zero makes the codes text, so they are counted as different values and not added.
  const text = '## Sheet: Towns\nTown | Code | 2024 | 2025\nUlm | 01234 | 5 | 6\nBonn | 04321 | 7 | 8'
  // The year that the question names comes first, 6 + 8 = 14, and the other one after it.
  expect(figuresFor(text, 'How many in 2025?', 2000, today)).toMatch(
    /Columns: Town \(2 different\); Code \(2 different\); 2024 \(numbers\); 2025 \(numbers\)\.\nAll rows: 2 rows; 2025: sum 14, .*2024: sum 12/,
  )
})

// With a single column nothing tells a heading from an entry, so the answer leaves that open
// instead of counting two rows.
test('a list of names counts its first one, and shares are not summed up', () => {
  expect(figuresFor('## CSV: a.csv\n| Anna |\n| Ben |\n| Cleo |', 'How many?', 900, today)).toMatch(
    /^"a.csv": 3 rows, unless the first one is a heading\./,
  )
  expect(figuresFor('## Sheet: A\nWho | Share\nAnn | 40%\nBo | 60%', 'Share?', 900, today)).toContain(
    'Share: average 50.00 %, lowest 40 %',
  )
})

test('a text without a table has no figures, and the room is kept', () => {
  expect(figuresFor('Dear Ann,\n1 | 2', 'How many?', 2000, today)).toBe('')
  // The very same table has no figures below the heading of a PDF, but does without it. A table
  // from a PDF needs a total that bears it out, as the bills further down show.
  expect(figuresFor('[PDF a.pdf — pages 1-1 of 1]\n[Table]\nItem | Sum\na | 5\nb | 6', 'Sum?', 2000, today)).toBe('')
  expect(figuresFor('[Table]\nItem | Sum\na | 5\nb | 6', 'Sum?', 2000, today)).toContain('sum 11')
  expect(figuresFor(sales, 'By region?', 700, today).length).toBeLessThanOrEqual(700)
})

/**
 * The three items make 270.30. With a tax of 54.06 they make 324.36.
 */
const pipes = 'Item | Qty | Amount\nLabour | 3.5 | 168.00\nValve | 1 | 89.50\nSealant | 2 | 12.80'
// Figures are told where the rows explain the total, as 270.30 + 54.06 = 324.36 does. They are
// withheld where a tax is merely included or isn't listed, and where a line of text breaks the
// table in two, even though 43.20 + 20.00 + 89.50 does make 152.70.
test.each([
  [`${pipes}\nSubtotal |  | 270.30\nVAT 20% |  | 54.06\nTotal due |  | 324.36\nPlease pay by Friday.`, 'sum 324.36,'],
  [`${pipes}\nTotal due |  | 370.30`, 'sum 270.30,'],
  [`${pipes}\nTotal with tax |  | 270.30`, 'sum 270.30,'],
  // A tax that is only told, or that stands nowhere
  [`${pipes}\nVAT included |  | 45.05\nTotal |  | 270.30`, ''],
  [`${pipes}\nTotal |  | 324.36`, ''],
  // What it is called doesn't tell whether that is a sum.
  [`${pipes}\nTotal with tax |  | 370.30`, ''],
  [
    'Item | Qty | Amount\nPipe | 6 | 43.20\nTap | 1 | 20.00\nTravel to Mill Lane and\n[Table]\nValve | 1 | 89.50\nTotal |  | 152.70',
    '',
  ],
])('a bill on one page of a PDF is added up where all of it was read: %j', (bill, sum) => {
  const page = (pages: number) =>
    `[PDF bill.pdf — pages 1-${pages} of ${pages}]\n[Page 1]\nHarper Ltd.\n[Table]\n${bill}`
  const told = figuresFor(page(1), 'Does this bill add up?', 2000, today)
  // An empty string among the cases means that there must be no figures at all, not just no sum.
  expect(told).toEqual(sum ? expect.stringContaining(`Amount: ${sum}`) : '')
  // With two pages in its heading, the same bill gets no figures, whatever its total says.
  expect(figuresFor(page(2), 'Does this bill add up?', 2000, today)).toBe('')
})

// The hyphen in "FL-101" must not be read as a minus, or the column would be summed up as negative
// numbers.
test('numbers of articles are no debts', () => {
  const list = 'Ref | Product | Price\nFL-101 | Hammer | 12.5\nFL-102 | Drill | 59.9\nFL-103 | Nails | 3.2'
  const figures = figuresFor(`## Sheet: Prices\n${list}`, 'What do all products cost together?', 6000, today)
  expect(figures).toContain('Price: sum 75.60')
  expect(figures).not.toContain('Ref: sum')
})

test('what only looks like the beginning of a table neither ends one nor begins another', () => {
  const item = (rows: string) => `Item | Euro\n${rows}`
  // Inside a sheet, a line like the heading of a CSV file or a remark in brackets is passed over,
  // so that 980 and 85 still belong to one table.
  const sheet = `## Sheet: Costs\n${item('Flat | 980\n## CSV: x\n[paid late]\nPower | 85')}`
  expect(figuresFor(sheet, 'Sum?', 2000, today)).toContain('sum 1,065')
  // In a letter, the line "## CSV: costs" begins no table, so 1 + 2 = 3 must not turn up, whereas
  // "[Table]" does begin one.
  const letter = `Dear Ann\n\n## CSV: costs\n${item('Flat | 1\nPower | 2')}\n\n[Table]\n${item('Flat | 980\nPower | 85')}`
  const figures = figuresFor(letter, 'Sum?', 2000, today)
  expect(figures).toContain('sum 1,065')
  expect(figures).not.toContain('sum 3')
})

// The word "total" in the middle of a name makes no sum of 1800, which isn't what stands above it.
// In the second list, two cells with "h" are enough to give the unit to the whole column.
test.each([
  ['Rent | 900\nRent total deposit | 1800\nFood | 300', 'sum 3,000,'],
  ['Ann | 8\nBen | 7.5 h\nCleo | 8\nDan | 6\nEve | 8h', 'sum 37.50 h,'],
])('%j has %s', (rows, sum) => {
  expect(figuresFor(`## Sheet: A\nName | Amount\n${rows}`, 'How much?', 900, today)).toContain(sum)
})

const items = '| Dach | 1000,00 |\n| Tür | 500,00 |'
// The two items make 1500. A net or subtotal of 1500 and the final total are left out, while tax,
// discount and further work count as entries: 1500 + 285 = 1.785,00. A row named as what is to be
// paid is left out even if it differs, as 1780 does from 1530. Other names count as entries in
// some cases despite a matching amount, such as "Boot" with 1500.
test.each([
  ['Netto | 1500,00\nMwSt. | 285,00\nBrutto | 1785,00', 'sum 1.785,00'],
  ['Total HT | 1500,00\nTVA 20% | 300,00\nTotal TTC | 1800,00', 'sum 1.800,00'],
  ['Base imponible | 1500,00\nIVA | 315,00\nTotal | 1815,00', 'sum 1.815,00'],
  ['Sous-total | 1500,00\nPose | 700,00\nNettoyage | 120,00', 'sum 2.320,00'],
  ['Totale parziale | 1500,00\nPosa | 700,00\nPulizia | 120,00', 'sum 2.320,00'],
  ['Razem | 1500,00\nMontaż | 700,00\nRazem | 2200,00', 'sum 2.200,00'],
  ['Subtotal bath | 1500,00\nStove | 700,00\nSink | 20,00\nSubtotal kitchen | 720,00\nTotal | 2220,00', 'sum 2.220,00'],
  ['Fahrt | 30,00\nZu zahlen | 1780,00', 'sum 1.530,00'],
  ['Total HT | 1500,00\nTVA 20% | 300,00\nNet à payer | 1950,00', 'sum 1.800,00'],
  // What costs as much as the two above it is an entry.
  ['Boot | 1500,00\nTotal | 3000,00', 'sum 3.000,00'],
  ['Boot | 1500,00\nNetz | 20,00', 'sum 3.020,00'],
  // Of any name, and without cents as well.
  ['Montant HT | 1500\nTVA | 300\nMontant TTC | 1800', 'sum 1.800,00'],
  ['Warenwert | 1500\nRabatt | -75\nEndpreis | 1425', 'sum 1.425,00'],
  ['Boot | 20,00\nTagessumme | 1520,00', 'sum 1.520,00'],
  ['Boot | 1000\nNetz | 2500', 'sum 5.000,00'],
])('a bill that goes on with %j counts each thing once', (below, sum) => {
  // Puts pipes around each line, since the rows of a CSV table are written with them at both ends.
  const rows = below.replace(/^.*$/gm, '| $& |')
  expect(figuresFor(`## CSV: a.csv\n| Was | Euro |\n${items}\n${rows}`, 'Summe?', 900, today)).toContain(
    `Euro: ${sum},`,
  )
})

// Equal amounts are common among entries: 50 + 50 is 100, yet Cleo's 100 stays in, and all four
// make 300. Nor do two names that begin with "Total" make sums of the 55 above them.
test.each([
  ['Esso | 55\nTotal Access | 55\nTotal Energies | 55', 'sum 165,'],
  ['Ann | 50\nBen | 50\nCleo | 100\nDan | 100', 'sum 300,'],
  ['Ann | 100\nBen | 100\nCleo | 200\nDan | 100\nEve | 300', 'sum 800,'],
])('what costs as much as others is an entry: %j', (rows, sum) => {
  expect(figuresFor(`## Sheet: A\nWho | Euro\n${rows}`, 'How much?', 900, today)).toContain(`Euro: ${sum}`)
})

// The second row of names swaps price and deposit. Added up by position, 30 and 20 would get among
// the prices; instead there are two tables, with 150 and 1,500.
test('from where the columns have other names, they are added up anew', () => {
  const rows =
    'What | Price | Deposit\nTent | 100 | 20\nStove | 50 | 10\nWhat | Deposit | Price\nBoat | 30 | 900\nOar | 20 | 600'
  const told = figuresFor(`## Sheet: A\n${rows}`, 'Which price?', 900, today)
  expect(told).toMatch(/Price: sum 150,[\s\S]*Price: sum 1,500,/)
})

// 1000.50 + 500.25 + 120.30 is exactly 1621.05, so "Cover" is left out. As it could still be an
// entry, the answer names it, and the reader can object.
test('what is left out as a sum, though it isn’t called one, is named', () => {
  const told = figuresFor(
    '## Sheet: A\nWhat | Euro\nRoof | 1000.50\nDoor | 500.25\nPaint | 120.30\nCover | 1621.05',
    'Sum?',
    900,
    today,
  )
  expect(told).toContain('Not counted, since each is as much as rows above it together: “Cover”.')
  const insured = figuresFor(
    '## Sheet: A\nWas | Euro\nDach | 1000\nTür | 500\nVersicherungssumme | 1500',
    'Summe?',
    900,
    today,
  )
  expect(insured).toContain('“Versicherungssumme”.')
})

// Elsewhere such a name marks the amount due. Here it stands in two rows, and neither 40 nor 70 is
// what the rows above make, so all three are added.
test('“To pay” may also say how things stand', () => {
  const text = '## Sheet: A\nStatus | Who | Euro\nPaid | Ann | 50\nTo pay | Ben | 40\nTo pay | Cleo | 70'
  expect(figuresFor(text, 'Sum?', 900, today)).toContain('Euro: sum 160,')
})
