import { expect, test } from 'vitest'
import type { Job } from '#browser/run/one-run'
import {
  dearerNow,
  isPartOfYes,
  linesBeyond,
  linesNow,
  nameBeside,
  replacedIn,
  withPricesNow,
  withValuesNow,
} from '#browser/run/what-was-agreed'
import type { Sent } from '#browser/task/task-record'
import { offer } from '#core/late'
import type { Asked, HeldSending, PageElement } from '#rules/wire/live-view-routes'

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

test.each([
  ['the seat that goes out', 'Seat F2, £19', 'Seat C7, £14'],
  ['what it costs by now', 'Seat C7, £19', 'Seat C7, £19'],
])('where the page shows another seat by now, the question keeps to %s', (_, now, line) => {
  expect(linesNow(['Seat C7, £14'], 'Trip\nSeat C7, £14', `Trip\n${now}`, `Trip\n${now}`, ['C7'])).toEqual([line])
})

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

test('what is only about to be typed is told, and not what the field has had before', () => {
  const elements = [{ text: 'Reading', value: '512' }] as PageElement[]
  const lines = withValuesNow(['Reading: 540'], { filled: [['Reading', '540']] }, { elements }, '540')
  expect(lines).toEqual(['Reading: 540'])
})

test.each<[what: string, to: string, lines: string[], name: string]>([
  ['something else', 'shop.example', ['Oak lamp', 'Cover 9 €'], 'Buy: Cover 9 €'],
  ['another site', 'club.example', ['Oak lamp'], 'Buy: club.example'],
])('who refuses %s behind a button that has bought something reads of that alone', (_, to, lines, name) => {
  const sent = {
    label: 'Buy',
    to: 'shop.example',
    weight: 'deed',
    isTaken: true,
    question: 'May I?\n- Oak lamp',
  } as Sent
  expect(nameBeside('Buy', { ...agreed, to, lines }, [sent])).toBe(name)
  expect(nameBeside('Buy', { ...agreed, to, lines }, [])).toBe('Buy')
})

const agreed: Asked = {
  ...{ way: 'press', label: '10:30', does: 'acts', to: 'dentist.example', from: '' },
  lines: ['Dr. Ray', 'Thu 7 January', '£62'],
}

test.each([
  [['Thu 7 January · £62', 'Dr. Ray', 'club: gold'], ['club: gold']],
  [['Thu 7 January · £62'], ['Thu 7 January · £62']],
  [['Thu 7 January', '£62', 'Dr. Ray · £62'], ['Dr. Ray · £62']],
])('of %j, asked about behind a yes, the question tells %j', (lines, told) => {
  expect(linesBeyond({ agreedTo: [agreed] } as unknown as Job, { ...agreed, lines }, lines)).toEqual(told)
})

const instruction = 'Book me a check-up on 7 January at 10:30, Ann Lee, 040 123 4567'

test.each<[what: string, more: Partial<Asked>, answer: string, isPart: boolean]>([
  ['what they have said themselves', { lines: ['Name: Ann Lee', 'Phone: +358401234567', '£62.00'] }, 'no yes', true],
  ['what somebody reads to be more', { lines: ['Name: Ann Lee'] }, 'yes no', false],
  ['what nobody can tell', { lines: ['Name: Ann Lee'] }, '', false],
  ['another price', { lines: ['Name: Ann Lee', '£75'] }, 'no yes', false],
  ['another tariff', { lines: ['Name: Ann Lee', 'plan: gold'] }, 'no yes', false],
  ['another day', { lines: ['date: 2027-01-08'] }, 'no yes', false],
  ['what was set in a step before', { lines: ['Name: Ann Lee', '◉ Each month'] }, 'no yes', false],
  ['the day that they have chosen there', { lines: ['Name: Ann Lee', '◉ Thu 7 January'] }, 'no yes', true],
  ['the same press again', { label: '10:30' }, 'no yes', false],
  ['what they pay', { label: 'Pay now', lines: ['£62'] }, 'no yes', false],
  ['a booking at the price that they know', { label: 'Book now', lines: ['£62'] }, 'no yes', true],
  ['one at a price that only they have named', { label: 'Book now', lines: ['£10.30'] }, 'no yes', false],
  [
    'a fee that somebody has found beside it',
    { lines: ['Name: Ann Lee', 'You pay if you don’t come.'] },
    'no yes',
    false,
  ],
  ['another site', { to: 'cover.example' }, 'no yes', false],
])('after a yes nobody is asked again about an order that it completes, and they are about %s', async (...row) => {
  const [, more, answer, isPart] = row
  offer({ askAfterTalk: async () => answer })
  const sent = [{ label: '10:30', weight: 'deed' }]
  const task = { instruction, goals: [{ desc: 'Book it', changes: true }], sent }
  const job = { chat: {}, task, run: { stop: new AbortController() }, agreedTo: [agreed] } as unknown as Job
  const asked = { ...agreed, label: 'Book', ...more }
  const byItself = { label: asked.label, isSince: true } as HeldSending
  expect(await isPartOfYes(job, byItself, asked, [])).toBe(false)
  const held = { label: asked.label, ...(/ now$/.test(asked.label) && { isSure: true }) } as HeldSending
  const besides = asked.lines.filter((line) => line.startsWith('You pay'))
  expect(await isPartOfYes(job, held, asked, besides)).toBe(isPart)
})

test('of two orders, what a button sends is part of the yes to that button alone', async () => {
  offer({ askAfterTalk: async () => 'no yes' })
  const goals = [1, 2].map((place) => ({ desc: `Book ${place}`, changes: true as const }))
  const told = { ...agreed, label: 'Book', lines: ['Name: Ann Lee'] }
  const isPart = (before: object, now: Partial<HeldSending> = {}) => {
    const job = { chat: {}, task: { instruction, goals }, run: { stop: new AbortController() }, agreedTo: [before] }
    return isPartOfYes(job as unknown as Job, { label: 'Book', ...now } as HeldSending, told, [])
  }
  const ahead = { ...told, isAhead: true }
  expect(await isPart(ahead)).toBe(true)
  expect([
    await isPart(told),
    await isPart({ ...ahead, label: '10:30' }),
    await isPart(ahead, { isAhead: true }),
  ]).toEqual([false, false, false])
})
