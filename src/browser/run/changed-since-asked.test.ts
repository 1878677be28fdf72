/*
 * Checks how the text of a question is set against the page as it is once the user answers. Texts
 * and lists of elements go straight into the functions, so no browser, clock or model takes part.
 * Most tables give what was told, the page before and the page now, and expect either the
 * exchanged lines or the pair of old and new value. The later tests do the same for fields and
 * tick boxes, whose state isn't part of the page's text.
 */
import { expect, test } from 'vitest'
import {
  dearerNow,
  linesNow,
  refilledIn,
  replacedIn,
  withPricesNow,
  withSetNow,
  withValuesNow,
} from '#browser/run/changed-since-asked'
import type { PageElement } from '#rules/wire/live-view-routes'

// Told lines are split at “ · ” and each part is looked up by itself. Of “Lamp · 48 €”, “Lamp”
// still stands there, while “48 €” has gone and “61 €” is the one new line of the same form once
// digits are levelled. “Dr. Albers” has another form and is found because it follows the unchanged
// “Your doctor”. Before “Thank you” no such neighbour is left, so nothing is put in its place.
test.each<[what: string, told: string[], before: string, now: string, next: string[]]>([
  ['a price that has risen', ['Total 48 €'], 'Room 5\nTotal 48 €', 'Room 5\nTotal 61 €', ['Total 61 €']],
  ['one that is told within a line', ['Lamp · 48 €'], 'Lamp\n48 €', 'Lamp\n61 €', ['61 €']],
  [
    'the next free hour',
    ['Thu 7.1., 09:20'],
    'Next: Thu 7.1., 09:20',
    'Next: Thu 14.1., 16:40',
    ['Next: Thu 14.1., 16:40'],
  ],
  ['somebody else', ['Dr. Nowak'], 'Your doctor\nDr. Nowak\nBook', 'Your doctor\nDr. Albers\nBook', ['Dr. Albers']],
  ['what has only gone', ['Total 48 €'], 'Room 5\nTotal 48 €', 'Thank you', []],
  ['that of another thing', ['Total 48 €'], 'Total 48 €\nLamp 5 €', 'Total 48 €\nLamp 9 €', []],
])('a yes no longer holds for %s', (_, told, before, now, next) => {
  expect(replacedIn(told, before, now).map((one) => one.next)).toEqual(next)
})

// The page is read twice after the question. 3:07 wasn't there at the first reading and its line
// has the same sum as before, so it is dropped as a clock. 41 € wasn't there either, but its sum
// differs from 31 €, and so the latest price is told.
test.each<[what: string, told: string, before: string, now: string, later: string, line: string]>([
  ['a price that goes up each second', 'Owl · 31 €', 'Owl\n31 €', 'Owl\n39 €', 'Owl\n41 €', 'Owl · 41 €'],
  ['one that has risen once', 'Owl · 31 €', 'Owl\n31 €', 'Owl\n39 €', 'Owl\n39 €', 'Owl · 39 €'],
  ['no clock', 'Left: 3:20', 'Left: 3:20', 'Left: 3:08', 'Left: 3:07', 'Left: 3:20'],
  [
    'none beside a price',
    '31 € until 3:20',
    '31 € until 3:20',
    '31 € until 3:08',
    '31 € until 3:07',
    '31 € until 3:20',
  ],
])('after a while somebody is asked anew about %s', (_, told, before, now, later, line) => {
  expect(linesNow([told], before, now, later)).toEqual([line])
})

// “C7” is what goes out with the press. A new line that has lost it is about another seat and is
// dropped, while £19 beside the same C7 replaces £14.
test.each([
  ['the seat that goes out', 'Seat F2, £19', 'Seat C7, £14'],
  ['what it costs by now', 'Seat C7, £19', 'Seat C7, £19'],
])('where the page shows another seat by now, the question keeps to %s', (_, now, line) => {
  expect(linesNow(['Seat C7, £14'], 'Trip\nSeat C7, £14', `Trip\n${now}`, `Trip\n${now}`, ['C7'])).toEqual([line])
})

// The words beside the sum must stay the same once digits, dots and commas are taken out, and the
// amount must rise. “€ 99.90” has the same amount and gives nothing. “Vase 64 €” stands where
// “Post 5 €” stood, but its words differ.
test.each<[what: string, told: string, now: string, price: string]>([
  ['one that has risen', 'Owl · 99,90 €', 'Owl\n101,25 €\nPost 5 €', '101,25 €'],
  ['one above a thousand', 'Owl · 99,90 €', 'Owl\n1.299 €\nPost 5 €', '1.299 €'],
  ['one that has fallen', 'Owl · 99,90 €', 'Owl\n89,90 €\nPost 5 €', ''],
  ['one written otherwise', 'Owl · 99,90 €', 'Owl\n€ 99.90\nPost 5 €', ''],
  ['that of another thing', 'Owl · 99,90 €', 'Owl\n99,90 €\nPost 9 €', ''],
  ['that of something else in its place', 'Post 5 €', 'Owl\n99,90 €\nVase 64 €', ''],
  ['one that has gone, as behind a “Thank you”', 'Owl · 99,90 €', 'Thank you', ''],
])('nothing is bought for more than was agreed to: %s', (_, told, now, price) => {
  expect(dearerNow([told], 'Owl\n99,90 €\nPost 5 €', now)).toBe(price)
})

// In the first row both told lines become “Now 39 €”, and the second is then dropped because the
// first contains it. In the other, “Post 5 €” follows “Owl” but has another form than “Now 31 €”,
// so the old line stays.
test.each<[what: string, told: string[], now: string, line: string]>([
  ['that of the press', ['Owl · Now 31 €', 'Now 31 €'], 'Owl\nNow 39 €\nBuy', 'Owl · Now 39 €'],
  ['what has taken its place', ['Owl · Now 31 €'], 'Owl\nPost 5 €\nBuy', 'Owl · Now 31 €'],
])('a question tells the price of the moment, and not %s', (_, told, now, line) => {
  expect(withPricesNow(told, 'Owl\nNow 31 €\nBuy', now)).toEqual([line])
})

test.each([
  ['what a field has made of it', '52', 'Your bid: 52'],
  ['what was typed where the field is empty by now', '', 'Your bid: 48'],
])('of a bid a question tells %s', (_, value, line) => {
  const elements = [{ text: 'Your bid', value }] as PageElement[]
  expect(withValuesNow(['Your bid: 48'], { filled: [['Your bid', '48']] }, { elements })).toEqual([line])
})

// The last argument is the text still to be typed. As it equals the 540 of the question, the 512
// in the field is older than the question and must not replace it.
test('what is only about to be typed is told, and not what the field has had before', () => {
  const elements = [{ text: 'Reading', value: '512' }] as PageElement[]
  const lines = withValuesNow(['Reading: 540'], { filled: [['Reading', '540']] }, { elements }, '540')
  expect(lines).toEqual(['Reading: 540'])
})

// The name changes as well, from “Ann Lee” to “Lee”, but the question holds just the label “Name”
// and not that value, so no change is reported for it.
test('an hour that the page has filled in, and now fills in otherwise, is another one', () => {
  const set = (value: string, name = 'Ann Lee') =>
    ({
      elements: [
        { text: 'Next hour', value },
        { text: 'Name', value: name },
      ],
    }) as { elements: PageElement[] }
  const told = ['Next hour Fri 8 Jan 10:00 Name']
  const next = refilledIn(told, set('Fri 8 Jan 10:00'), set('Sat 9 Jan 18:30', 'Lee'))
  expect(next).toEqual([{ told: 'Fri 8 Jan 10:00', next: 'Sat 9 Jan 18:30' }])
  expect(refilledIn(told, set('Fri 8 Jan 10:00'), set('Fri 8 Jan 10:00'))).toEqual([])
})

// With as many filled fields as before, the place decides: the second “Blue” becomes the second
// “Red”. With one field before and two now, the first value that wasn't there before is taken.
test.each([
  [['Small', 'Blue'], ['Small', 'Red'], [{ told: 'Blue', next: 'Red' }]],
  [['Blue'], ['Red', 'Small'], [{ told: 'Blue', next: 'Red' }]],
  // What was told has gone, and no other value has come in its place.
  [['Small', 'Blue'], ['Small', ''], []],
])('of fields that are all called “Choose”, with %j and then %j, a new value is told', (old, own, next) => {
  const page = (values: string[]) =>
    ({ elements: values.map((value) => ({ text: 'Choose', value })) }) as { elements: PageElement[] }
  expect(refilledIn(['Blue'], page(old), page(own))).toEqual(next)
})

// A box ticked since then is turned from ☐ to ☑ where a line names it, and else gets a line of its
// own at the end. One that has lost its tick is turned back to ☐, as “One month” is.
test.each<[what: string, told: string[], before: string[], now: string[], lines: string[]]>([
  ['one that the question left out', ['Hall 3'], [], ['Club, 9 € a month'], ['Hall 3', '☑ Club, 9 € a month']],
  ['one that it told as left out', ['☐ Join the club'], [], ['Join the club'], ['☑ Join the club']],
  ['another one of two', ['☑ One month'], ['One month'], ['One year'], ['☐ One month', '☑ One year']],
  ['none since', ['Hall 3', '☑ Towel'], ['Towel'], ['Towel'], ['Hall 3', '☑ Towel']],
])(
  'before a press is made, its question tells what the page has ticked by itself: %s',
  (_, told, before, now, lines) => {
    // Both pages get the same boxes, so they differ in what is ticked and not in which boxes there
    // are.
    const names = [...new Set([...before, ...now])]
    const page = (set: string[]) => ({
      elements: names.map((text) => ({ text, type: 'checkbox', value: set.includes(text) ? 'checked' : 'unchecked' })),
    })
    expect(withSetNow(told, page(before) as never, page(now) as never)).toEqual(lines)
  },
)
