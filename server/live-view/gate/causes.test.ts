/*
 * Checks how `ledTo` carries what was chosen by earlier presses into the latest one. The presses
 * are built by hand, with the text, headings and controls of their page, and go through
 * `ledTo(now, before)`, the newer one first. Some cases read a field of the result, such as
 * `chosen`, `costBefore` or `picked`. The others hand the result to `tell`, together with a
 * request from `unpack`, and compare the lines that come out. Where three presses follow one
 * another, the result of one call is the earlier press of the next. The cases share no state,
 * since the pages and presses are made anew in each test.
 */
import { expect, test } from 'vitest'
import type { Press } from '#rules/pages/press'
import { aPress, unpack } from '#rules/pages/read-request'
import { tell } from '#rules/pages/tell-sending'
import { ledTo } from './causes'

test.each<[what: string, shown: string[], lines: string[]]>([
  [
    'with its prices',
    ['Your night', '2 × half board fr. 156.00', 'In all fr. 161.00'],
    ['Your night', 'Shall we keep 2 beds?', '2 × half board fr. 156.00', 'In all fr. 161.00'],
  ],
  ['by its name', ['Cake with nuts', 'We bake on Friday.'], ['Cake with nuts', 'Shall we keep 2 beds?']],
])('what a site asks in a window of the browser is told with the form behind it, %s', (_, shown, lines) => {
  const url = 'https://a.example/'
  const press = { kind: 'press', around: '', filled: [['Name', 'Ann Lee']] } as const
  // Just the first line counts as a heading. So “We bake on Friday.” is mere text of the form, and
  // the second row expects that it is left out, while lines with a price are kept.
  const form = { url, text: [...shown, 'Done'].join('\n'), headings: shown.slice(0, 1), elements: [{ text: 'Done' }] }
  // The heading “a.example asks” and the button “OK” stand in this text too, but neither may be
  // told: the expected lines are complete.
  const asks = { url, text: 'a.example asks\nShall we keep 2 beds?\nOK', headings: ['a.example asks'] }
  const before: Press = { ...press, label: 'Done', page: form }
  // `isQuestion` marks the later page as such a window. The form itself is found in `before`
  // alone.
  const now: Press = { ...press, label: 'OK', page: { ...asks, elements: [{ text: 'OK' }], isQuestion: true } }
  const it = unpack('request', 'POST', 'https://a.example/beds', 'name=Ann+Lee')
  expect(tell(it, ledTo(now, before)).lines).toEqual(['Name: Ann Lee', ...lines])
})

test.each([
  ['an hour is chosen', 'ke 30', 'klo 6', ['ke 30']],
  ['it is sent', 'ke 30', 'Done', ['ke 30']],
  ['another day is chosen', 'ke 30', 'to 31', []],
])('the day that was chosen counts until %s', (_, day, next, chosen) => {
  const page = { url: 'https://a.example/', text: [day, next].join('\n') }
  const press = (label: string): Press => ({ kind: 'press', label, around: '', filled: [], page })
  // The press that is made now isn't part of `chosen`. So “to 31” gives an empty list: it has
  // replaced “ke 30”, and isn't listed itself yet.
  expect(ledTo(press(next), press(day)).chosen).toEqual(chosen)
})

test.each([
  ['2', 'May 2027', '2 May 2027'],
  ['9', 'Guests · May 2027', '9 May 2027'],
  // That many may come.
  ['2', 'Guests · May 2027', '2'],
  ['8', 'Guests · May 2027', '8'],
])('a “%s” that was pressed beside “%s” is told as “%s”', (label, around, told) => {
  // The order matters, as it says what a number belongs to. The 2 stands below “Guests” and again
  // below the month, so with both names beside it, it stays a bare “2”. The 8 stands before the
  // month and the 9 after it, so there the place decides, although `around` is the same.
  const names = ['Guests', '2', '8', 'May 2027', '1', '2', '9']
  const elements = names.map((text) => ({ text }))
  const page = { url: 'https://a.example/', text: names.join('\n'), elements }
  const press = { kind: 'press', around: '', filled: [], page } as const
  expect(ledTo({ ...press, label: 'Book' }, { ...press, label, around }).chosen).toEqual([told])
})

test.each([
  ['februari 2027', '9 februari 2027'],
  ['2027年2月', '2027年2月9日'],
])('a 9 that was pressed below “%s” is that of no other month in view', (month, day) => {
  // January stands here in both scripts, right above a 9 of its own. So in either row a wrong
  // month is in view that could be taken.
  const page = { url: 'https://a.example/', text: `A night\n2027年1月\njanuari 2027\n9\n${month}\n9\nBook` }
  const press = { kind: 'press', filled: [], page } as const
  // The row beside “Book” names both months. Just the `around` of the earlier press tells which
  // one the 9 was pressed in.
  const around = `A night · januari 2027 · ${month}`
  const before: Press = { ...press, label: '9', around: month }
  // The request has nothing but the number of a cell, so the day in the expected lines must come
  // from the presses.
  const it = unpack('request', 'POST', 'https://a.example/nights', 'cell=40')
  expect(tell(it, ledTo({ ...press, label: 'Book', around }, before)).lines).toEqual(['A night', day])
})

test('of an open list of prices only the entry counts that was chosen there', () => {
  const packs = ['10 pills £3', '20 pills £5', '50 pills £9']
  const pageWith = (list: string[], value: string): Press['page'] => ({
    ...{ url: 'https://a.example/', text: ['Pack', ...list, 'Order'].join('\n') },
    elements: [{ text: 'Pack', type: 'select-one', value }, { text: 'Order' }],
  })
  const press = { kind: 'press', around: '', filled: [['Pack', packs[1]!]] } as const
  // While the list is open, its field still has the old value, “10 pills £3”, though “20 pills £5”
  // is being pressed. By the next press the list has closed and the field has the new value.
  // Neither the old value nor “50 pills £9” may be told.
  const before: Press = { ...press, label: packs[1]!, around: 'Pack', page: pageWith(packs, packs[0]!) }
  const now: Press = { ...press, label: 'Order', page: pageWith([], packs[1]!) }
  const it = unpack('request', 'POST', 'https://a.example/orders', `pack=${packs[1]}`)
  expect(tell(it, ledTo(now, before)).lines).toEqual(['Pack: 20 pills £5'])
})

test.each([
  ['no longer, once one has led on', [], ['Travel 15 €']],
  ['as long as they may be taken as well', ['Fire 70 €'], ['Travel 15 €', 'Fire 70 €']],
])('of things that are buttons with their prices those of the others are kept %s', (_, still, prices) => {
  // What is passed here becomes a button as well as a line of text. “Travel 15 €” is text alone,
  // so it is no alternative to what was pressed, and its price stays in both rows.
  const pageWith = (...controls: string[]): Press['page'] => ({
    ...{ url: 'https://a.example/', text: ['Travel 15 €', 'What shall we sweep?', ...controls].join('\n') },
    elements: controls.map((text) => ({ text })),
  })
  const press = { kind: 'press', around: '', filled: [] } as const
  const before: Press = { ...press, label: 'Stove 95 €', page: pageWith('Fire 70 €', 'Stove 95 €') }
  // “Stove 95 €” is what was pressed, so it is missing from both lists. “Fire 70 €” depends on
  // whether its button is still there beside “Done”.
  expect(ledTo({ ...press, label: 'Done', page: pageWith(...still, 'Done') }, before).costBefore).toEqual(prices)
})

test.each([
  ['unchecked', '☐ Wash, 24 €'],
  // The page doesn't let it go.
  ['checked', 'Wash, 24 €'],
])('an extra that was turned off right before is told as what it is by then: %s', (value, line) => {
  const pageWith = (sum: string, value: string): Press['page'] => ({
    ...{ url: 'https://a.example/', text: `Wash, 24 €\n${sum}\nBook now` },
    elements: [{ text: 'Wash', type: 'submit', role: 'switch', value }, { text: 'Book now' }],
  })
  const press = { kind: 'press', filled: [] } as const
  // The switch is on as it is pressed, so the press should turn it off. The sum falls from 80 € to
  // 56 €, which is the 24 € of the extra.
  const before: Press = { ...press, label: 'Wash', around: 'Wash, 24 €', page: pageWith('8 days · 80 €', 'checked') }
  // The state on the later page decides, not the press: still “checked” there means that the line
  // must come without its empty box, even though the sum is the lower one in both rows.
  const now: Press = { ...press, label: 'Book now', around: '8 days · 56 €', page: pageWith('8 days · 56 €', value) }
  const { lines } = tell(unpack('page', aPress, 'https://a.example/', ''), ledTo(now, before))
  // Other lines may be told as well. Of those about the extra there must be exactly one, so it
  // can't appear both with the box and without.
  expect(lines.filter((one) => one.includes('Wash'))).toEqual([line])
})

test('what was chosen from the start and leads on when it is pressed keeps its price', () => {
  const plan = { text: 'Premium', type: 'submit', role: 'switch', value: 'checked' }
  const page = { url: 'https://a.example/', text: 'Premium, 99 €\nBasic, 9 €', elements: [plan] }
  const before: Press = { kind: 'press', filled: [], label: 'Premium', around: 'Premium, 99 €', page }
  // This page has no such switch any more. So nothing shows that the press has turned the plan
  // off, and its line must have no empty box, unlike that of an extra that is still there
  // unchecked.
  const last = { url: 'https://a.example/last', text: 'Nearly done\nBook now', elements: [{ text: 'Book now' }] }
  const now: Press = { kind: 'press', filled: [], label: 'Book now', around: 'Book now', page: last }
  expect(tell(unpack('page', aPress, 'https://a.example/', ''), ledTo(now, before)).lines).toEqual(['Premium, 99 €'])
})

test.each([
  ['buys the lamp that lies there now', 'Buy', ['Blue lamp · 29.90 €']],
  // Its row has gone, and only that says what comes back.
  ['takes back the one that it has put away', 'Undo', ['Put away', 'Red lamp · 39.90 €']],
])('whoever has gone on from a red lamp %s', (_, next, lines) => {
  const url = 'https://a.example/'
  const isBought = next === 'Buy'
  const way = isBought ? '›' : 'Put away'
  const pageWith = (text: string[], ...controls: string[]): Press['page'] => ({
    ...{ url, text: [...text, ...controls].join('\n'), elements: controls.map((text) => ({ text })) },
  })
  const red = ['Red lamp', '39.90 €']
  const shown = isBought ? ['Blue lamp', '29.90 €'] : ['Put away.']
  const press = { kind: 'press', filled: [] } as const
  // The row is joined by dots in `around`, but stands on separate lines in the text of the page.
  // The expected line has the form of `around`.
  const before: Press = { ...press, label: way, around: red.join(' · '), page: pageWith(red, way, 'Buy') }
  const now: Press = {
    ...{ ...press, label: next, around: shown.join(' · ') },
    page: pageWith([...shown, 'Last year: Red lamp'], ...(isBought ? [way, 'Buy'] : ['Undo'])),
  }
  const it = unpack('request', 'POST', 'https://a.example/do', 'n=2')
  expect(tell(it, ledTo(now, before)).lines).toEqual(lines)
})

// The new name is told where the same thing is counted anew, as from “1 guest” to “2 guests”. A
// seat, a room or an hour with another number is another thing, so the old name stays. So it does
// where the words differ, as with “2 adults” and “1 room”. A fourth entry replaces the text above
// the buttons.
test.each([
  ['1 guest', '2 guests', '2 guests'],
  ['1 yolcu', '3 yolcu', '3 yolcu'],
  ['大人1名', '大人2名', '大人2名'],
  ['1 Erwachsener', '2 Erwachsene, 1 Kind', '2 Erwachsene, 1 Kind'],
  ['Seat 4', 'Seat 5', 'Seat 4'],
  // Another hour stands there, and it wasn't chosen.
  ['10:30', '11:00', '10:30'],
  ['2 adults', '1 room', '2 adults'],
  ['Room 12', 'Room 14', 'Room 12', 'You have chosen Room 12'],
])(
  'what was chosen by “%s”, whose button is called “%s” since then, is told as “%s”',
  (first, later, told, says = 'Your flight') => {
    const pageWith = (...controls: string[]): Press['page'] => ({
      ...{ url: 'https://a.example/', text: [says, ...controls].join('\n') },
      elements: controls.map((text) => ({ text })),
    })
    const press = { kind: 'press', around: '', filled: [] } as const
    // The button keeps its first name while “Apply” is pressed, and has the later one only on the
    // last page. So the choice has to outlast a press in between, which isn't listed as chosen
    // itself.
    const steps: Press[] = [
      { ...press, label: first, page: pageWith(first, 'Book now') },
      { ...press, label: 'Apply', page: pageWith(first, 'Book now', 'Apply') },
      { ...press, label: 'Book now', page: pageWith(later, 'Book now') },
    ]
    // Each result is handed on as the earlier press of the next. With the bare steps instead, the
    // last call would know of “Apply” alone.
    const last = steps.reduce<Press | undefined>((latest, now) => ledTo(now, latest), undefined)
    expect(last?.chosen).toEqual([told])
  },
)

test.each([' ', '\n'])(
  'a form that a row of a list has opened tells the price of that row alone, and not of the others: %j',
  (gap) => {
    const row = (...parts: string[]) => parts.join(gap)
    const rows = [row('Seal M40', '9 €', 'Reserve'), row('Seal M20', '4 €', 'Reserve')]
    // One is sold out, and has no button.
    const list = [...rows, row('Seal M10', '2 €'), row('Seal M30', '6 €', 'Reserve')]
    // Three buttons for four rows: they have the same name, and the row that is sold out has none.
    // So counting rows and buttons alike would lead to the wrong price.
    const pageWith = (...more: string[]): Press['page'] => ({
      ...{ url: 'https://a.example/', text: ['Delivery 3 €', ...list, ...more].join('\n') },
      elements: [...Array(3).fill({ text: 'Reserve' }), ...more.map((text) => ({ text }))],
    })
    const press = { kind: 'press', filled: [] } as const
    const before: Press = { ...press, label: 'Reserve', around: 'Seal M20 · 4 €', page: pageWith() }
    const now: Press = { ...press, label: 'Confirm', around: '', page: pageWith('Confirm') }
    const { lines } = tell(unpack('request', 'POST', 'https://a.example/orders', 'name=Ann'), ledTo(now, before))
    expect(lines.join('\n')).toContain('4 €')
    // These are the prices of the other three rows: 9, 2 and 6. The 3 € for delivery belongs to no
    // row, so the test leaves open whether it is told.
    expect(lines.join('\n')).not.toMatch(/[269] €/)
  },
)

test.each([
  ['checked', ['Name: Ann Lee', '◉ Insurance: None']],
  // Another one was chosen since.
  ['unchecked', ['Name: Ann Lee']],
])('what was chosen below a heading is told with it as long as it is %s', (value, lines) => {
  const pageWith = (value: string): Press['page'] => ({
    ...{ url: 'https://a.example/', text: 'Flight\nInsurance\nFull\nNone\nAbout you\nName\nBook now' },
    headings: ['Flight', 'Insurance', 'About you'],
    elements: [{ text: 'None', type: 'radio', value }, { text: 'Book now' }],
  })
  const press = { kind: 'press', around: '' } as const
  // The page is read before the press takes effect, so the choice is still unchecked here in both
  // rows. What it has become is seen on the later page.
  const before: Press = { ...press, label: 'None', filled: [], page: pageWith('unchecked') }
  const now: Press = { ...press, label: 'Book now', filled: [['Name', 'Ann Lee']], page: pageWith(value) }
  const it = unpack('request', 'POST', 'https://a.example/orders', 'name=Ann+Lee')
  expect(tell(it, ledTo(now, before)).lines).toEqual(expect.arrayContaining(lines))
  // The list above may have more lines than expected, so it wouldn't notice a choice that is told
  // wrongly. This does: “None” must appear in the first row, which expects two lines, and must not
  // in the second.
  expect(tell(it, ledTo(now, before)).lines.some((line) => line.includes('None'))).toBe(lines.length > 1)
})

test('whoever wants one more of a thing in the cart orders all others there as well', () => {
  const pageWith = (soup: string): Press['page'] => ({
    ...{ url: 'https://a.example/', text: `Cart\n${soup}\nMore\nBread 4 €\nMore\nOrder` },
    elements: ['More', 'More', 'Order'].map((text) => ({ text })),
  })
  const press = { kind: 'press', filled: [] } as const
  // Like a list of offers, this has the same button in several rows, and one row was pressed. But
  // here the other rows are ordered too, so “Bread 4 €” mustn't be dropped as an offer that was
  // passed over.
  const before: Press = { ...press, label: 'More', around: 'Soup 9 €', page: pageWith('Soup 9 €') }
  const now: Press = { ...press, label: 'Order', around: 'Cart · Soup 18 €', page: pageWith('Soup 18 €') }
  const { lines } = tell(unpack('request', 'POST', 'https://a.example/orders', 'name=Ann'), ledTo(now, before))
  expect(lines.join()).toContain('Bread 4 €')
})

test('of two questions with the answer “None”, each is told as it is answered by now', () => {
  const names = ['Full', 'None', 'One bag', 'None']
  const pageWith = (...set: number[]): Press['page'] => ({
    ...{ url: 'https://a.example/', text: 'Insurance\nFull\nNone\nLuggage\nOne bag\nNone\nBook now' },
    headings: ['Insurance', 'Luggage'],
    elements: names.map((text, at) => ({ text, type: 'radio', value: set.includes(at) ? 'checked' : 'unchecked' })),
  })
  const press = { kind: 'press', filled: [], around: '' } as const
  const before: Press = { ...press, label: 'None', page: pageWith(0, 2) }
  // The numbers are places in `names`: 1 is the “None” of the insurance, 3 that of the luggage.
  // The label is the same for both and nothing stands around it, so the difference from 0 and 2,
  // which were set before, tells which question was answered. Where nothing differs, nothing is
  // picked.
  const pickedAt = (...set: number[]) => ledTo({ ...press, label: 'Book now', page: pageWith(...set) }, before).picked
  expect(pickedAt(1, 2)).toEqual([['Insurance', 'None']])
  expect(pickedAt(0, 3)).toEqual([['Luggage', 'None']])
  expect(pickedAt(0, 2)).toEqual([])
})

test.each([
  ['Without a driver', 'unchecked', 'checked'],
  ['+', '', ''],
])('a form that a row has opened is still about that row once “%s” was pressed there', (label, before, now) => {
  const list = ['Plough 90 €', 'Hire', 'Seeder 60 €', 'Hire', 'Roller 75 €', 'Hire']
  const pageWith = (value: string, ...more: string[]): Press['page'] => ({
    ...{ url: 'https://a.example/', text: [...list, ...more].join('\n') },
    elements: [
      ...Array(3).fill({ text: 'Hire' }),
      ...more.map((text) => ({ text, ariaLabel: text, ...(text === label && value && { value, type: 'radio' }) })),
    ],
  })
  const press = { kind: 'press', filled: [['Name', 'Ann']], around: '' } as const
  const steps: Press[] = [
    { ...press, label: 'Hire', around: 'Seeder 60 €', page: pageWith('') },
    { ...press, label, page: pageWith(before, label, 'Sum 100 €', 'Confirm') },
    { ...press, label: 'Confirm', around: 'Sum 60 €', page: pageWith(now, label, 'Sum 60 €', 'Confirm') },
  ]
  const last = steps.reduce<Press | undefined>((latest, one) => ledTo(one, latest), undefined)!
  const { lines } = tell(unpack('request', 'POST', 'https://a.example/hire', 'name=Ann'), last)
  expect(lines.join('\n')).toContain('Seeder 60 €')
  expect(lines.join('\n')).not.toMatch(/Plough|Roller/)
})
