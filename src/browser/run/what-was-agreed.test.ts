/*
 * Pins down how a yes and a no are told and how far a yes reaches, with one agreed booking as the
 * common ground. The first two tables hand plain records to nameBeside and linesBeyond and compare
 * the text. The other tests run isPartOfYes on a cut-down job. There the answer of the model is
 * set beforehand, so a press that is refused in spite of “no yes” was stopped by the rules in the
 * code.
 */
import { expect, test } from 'vitest'
import type { Job } from '#browser/run/one-run'
import { isPartOfYes, linesBeyond, nameBeside } from '#browser/run/what-was-agreed'
import type { Sent } from '#browser/task/task-record'
import { offer } from '#core/late'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'

// In the jug row “☑ closed” is new as well, but 14 is a figure that wasn't paid yet, so its line
// wins. In the last row 62 was paid already, so the first new line is taken.
test.each<[what: string, to: string, lines: string[], name: string]>([
  ['something else', 'shop.example', ['Oak lamp', 'Cover 9 €'], 'Buy: Cover 9 €'],
  ['another site', 'club.example', ['Oak lamp'], 'Buy: club.example'],
  ['a jug that goes along', 'shop.example', ['☑ closed', 'A jug, 14 €'], 'Buy: A jug, 14 €'],
  ['a club behind its thanks', 'shop.example', ['club: gold', 'Thank you, 62 € are paid.'], 'Buy: club: gold'],
])('who refuses %s behind a button that has bought something reads of that alone', (_, to, lines, name) => {
  // It counts as a namesake only because the label, the weight and isTaken all fit.
  const sent = {
    label: 'Buy',
    to: 'shop.example',
    weight: 'deed',
    isTaken: true,
    question: 'May I?\n- Oak lamp\n- 62 €',
  } as Sent
  expect(nameBeside('Buy', { ...agreed, to, lines }, [sent])).toBe(name)
  expect(nameBeside('Buy', { ...agreed, to, lines }, [])).toBe('Buy')
})

/**
 * May stand below its first use, since the callbacks run once the module has been loaded.
 */
const agreed: Asked = {
  ...{ way: 'press', label: '10:30', does: 'acts', to: 'dentist.example', from: '' },
  lines: ['Dr. Ray', 'Thu 7 January', '£62'],
}

// “Thu 7 January · £62” falls away where both of its parts are known. If nothing new is left, the
// lines that are worded otherwise as a whole are told.
test.each([
  [['Thu 7 January · £62', 'Dr. Ray', 'club: gold'], ['club: gold']],
  [['Thu 7 January · £62'], ['Thu 7 January · £62']],
  [['Thu 7 January', '£62', 'Dr. Ray · £62'], ['Dr. Ray · £62']],
])('of %j, asked about behind a yes, the question tells %j', (lines, told) => {
  expect(linesBeyond({ agreedTo: [agreed] } as unknown as Job, { ...agreed, lines }, lines)).toEqual(told)
})

const instruction = 'Book me a check-up on 7 January at 10:30, Ann Lee, 040 123 4567'

// The £10.30 row fails although 10:30 was agreed to: a price is compared with agreed prices alone,
// here £62.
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
  // Only the row that presses 10:30 again meets this as a second sending.
  const sent = [{ label: '10:30', weight: 'deed' }]
  const task = { instruction, goals: [{ desc: 'Book it', changes: true }], sent }
  const job = { chat: {}, task, run: { stop: new AbortController() }, agreedTo: [agreed] } as unknown as Job
  const asked = { ...agreed, label: 'Book', ...more }
  // With isSince nobody knows what began the sending, so even a good row is refused.
  const byItself = { label: asked.label, isSince: true } as HeldSending
  expect(await isPartOfYes(job, byItself, asked, [])).toBe(false)
  // A price counts as a payment only with isSure, so “Book” with £62.00 passes.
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
  // In turn: the yes wasn't given ahead, it was for another button, or the new sending is itself
  // ahead.
  expect([
    await isPart(told),
    await isPart({ ...ahead, label: '10:30' }),
    await isPart(ahead, { isAhead: true }),
  ]).toEqual([false, false, false])
})
