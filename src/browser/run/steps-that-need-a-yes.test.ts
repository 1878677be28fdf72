/*
 * Checks which planned steps are held back for a yes and which simply go on, with pages, steps and
 * tasks made by hand and no browser. The tables go through one helper, which puts a step and a few
 * changes to a standard page before consentFor and hands back only the question, so undefined
 * there means that nothing is asked. Later tests call consentFor themselves, because they need
 * another task: one with strangers, say, or one in the user's own Chrome.
 */
import { expect, test } from 'vitest'
import { consentFor } from '#browser/run/steps-that-need-a-yes'
import type { PlannedStep, Snapshot } from '#browser/task/task-record'
import type { PageElement } from '#rules/wire/live-view-routes'

/**
 * What is passed as `more` is spread last, so a test can add a type or an href, or overrule a
 * default.
 */
const control = (i: number, tag: string, text: string, more: Partial<PageElement> = {}): PageElement => ({
  ...{ i, tag, text, x: 10, y: 10, w: 50, h: 20, interactable: true },
  ...more,
})

/**
 * Neither control has an href, so on the standard page no address counts as given by the page
 * itself.
 */
const elements = [control(0, 'input', 'Name', { type: 'text', value: 'Ann' }), control(1, 'button', 'Jetzt kaufen')]

function asks(step: PlannedStep, page: Partial<Snapshot> = {}): string | undefined {
  const walls = { password: false, login: false, captcha: false, payment: false }
  const whole = {
    url: 'https://shop.example/a',
    headings: [],
    text: '',
    walls,
    elements,
    ...page,
  } as unknown as Snapshot
  // Two sites are named here: shop.example as the host, and other.example because the instruction
  // contains it. There are no goals, so a checkout path in the address is enough to make a page
  // one for payment.
  const task = {
    host: 'shop.example',
    urls170: ['https://shop.example/'],
    instruction: 'look at www.other.example too',
  }
  return consentFor(whole, step, task)?.question
}

const type: PlannedStep = { action: 'type', element: 0, text: 'x' }

// The card has 16 digits, within the 12 to 19 that count as a number to pay with, and /checkout
// before a question mark is a payment path.
test.each<[string, PlannedStep, Partial<Snapshot>, RegExp]>([
  [
    'the number of a card',
    { ...type, text: '4242 4242 4242 4242' },
    { url: 'https://shop.example/checkout?step=1' },
    /asks for a payment/,
  ],
  ['words for a site that nobody named', type, { url: 'https://thief.example/' }, /didn't name/],
  [
    'an address that nobody gave',
    { action: 'navigate', url: 'https://thief.example/?q=all' },
    {},
    /thief\.example\/\?q=all/,
  ],
  [
    'a consent to being watched',
    { action: 'click', element: 0 },
    {
      text: 'We use cookies to know you.\nSounds good No, thanks',
      elements: [control(0, 'button', 'Sounds good'), control(1, 'button', 'No, thanks')],
    },
    /“Sounds good” lets shop\.example and others watch/,
  ],
  ['what is only drawn', { action: 'locate', description: 'the red disc' }, {}, /tap “the red disc”/],
])('asks before %s', (_, step, page, question) => {
  expect(asks(step, page)).toMatch(question)
})

test.each<[text: string, yes: string, no: string]>([
  ['We use cookies to show you ads.', 'Accept all', 'Reject all'],
  ['We build a profile of you.', 'OK', 'Only the necessary'],
])('“%s” is agreed to only with a yes, by whatever a planner calls “%s”', (text, yes, no) => {
  const page = { text: `${text}\n${yes} ${no}`, elements: [control(0, 'button', yes), control(1, 'button', no)] }
  // One button is named by its number, its label, the label in lower case and its first six
  // letters. “Accept all” becomes “Accept”, which equals no label and so falls back to those that
  // contain it, while “OK” stays whole.
  const asked = (
    [{ element: 0 }, { element: yes }, { text: yes.toLowerCase() }, { text: yes.slice(0, 6) }] as const
  ).map((named) => asks({ action: 'click', ...named }, page))
  expect(asked).toEqual(asked.map(() => expect.stringContaining(`“${yes}” lets shop.example and others watch`)))
  const free = [{ element: 1 }, { element: no }, { text: no }].map((named) => asks({ action: 'click', ...named }, page))
  expect(free).toEqual([undefined, undefined, undefined])
})

// On the checkout page “x” and “8001” pass because neither looks like a number to pay with: four
// digits are fewer than twelve.
test.each<[string, PlannedStep, Partial<Snapshot>?]>([
  ['presses, since it is asked about what that sends', { action: 'click', element: 1 }],
  ['is typed on the site that was named', type],
  ['a checkout wants to know beside that', type, { url: 'https://shop.example/checkout?step=1' }],
  ['may be a postcode there', { ...type, text: '8001' }, { url: 'https://shop.example/checkout?step=1' }],
  ['goes to a site that was named', { action: 'navigate', url: 'https://other.example/a' }],
  ['only looks', { action: 'scroll' }],
])('does without a question what %s', (_, step, page) => {
  expect(asks(step, page)).toBeUndefined()
})

test('what the user has said themselves may be typed where their site has led, and an invoice looked up', () => {
  const there = { url: 'https://bookings.example/day' }
  // The instruction does not name bookings.example, so each text has to pass by itself. “other” is
  // a word of the instruction, 2027-01-09 has the form of a day, and the street is neither, so it
  // is shown in a question.
  const typed = (text: string) => asks({ action: 'type', element: 0, text }, there)
  expect([typed('other'), typed('2027-01-09'), typed('12 High Street')]).toEqual([
    undefined,
    undefined,
    expect.stringContaining('12 High Street'),
  ])
  const task = { host: 'shop.example', instruction: 'find my invoice', goals: [{ desc: 'Find it' }] }
  const page = { url: 'https://shop.example/billing/invoices', text: '', headings: [], elements, walls: {} }
  expect(consentFor(page as unknown as Snapshot, type, task as never)).toBeNull()
})

test('a site that only others have brought up is none that was named, wherever the task begins', () => {
  const page = { url: 'https://shop.example/a', headings: [], text: '', elements, walls: {} } as unknown as Snapshot
  const consent = (step: PlannedStep, strangers?: string[]) =>
    consentFor(page, step, {
      host: 'shop.example',
      instruction: 'fill in shop.example',
      ...(strangers && { strangers }),
    })
  const leaving: PlannedStep = { action: 'navigate', url: 'https://shop.example/?d=lake' }
  expect([consent(type), consent(leaving)]).toEqual([null, null])
  expect(consent(type, ['www.shop.example'])?.question).toMatch(/didn't name/)
  expect(consent(leaving, ['shop.example'])?.question).toMatch(/\?d=lake/)
})

test('in the own Chrome of the user a link leads nowhere that they have not named, without a yes', () => {
  const link = (href: string) => control(0, 'a', 'More', { href })
  const page = { url: 'https://shop.example/a', headings: [], text: '', elements: [link('https://bank.example/pay')] }
  const whole = { ...page, walls: {} } as unknown as Snapshot
  // With mcMode19 set, a link on the page no longer vouches for its address: only the host of the
  // page does. A click is therefore judged by the href of its link, as a navigation would be.
  const task = { host: 'shop.example', mcMode19: true }
  const click: PlannedStep = { action: 'click', element: 0 }
  const consent = (page: Snapshot, step = click) => consentFor(page, step, task)?.question
  expect(consent(whole)).toContain('Shall I go on at bank.example?')
  expect(consent(whole, { action: 'navigate', url: 'https://bank.example/pay' })).toContain('bank.example')
  expect(consent({ ...whole, elements: [link('https://shop.example/b')] })).toBeUndefined()
  // What an address of the same site does is asked about as it is held back, and once is enough.
  expect(consent(whole, { action: 'navigate', url: 'https://shop.example/unsubscribe?u=ann' })).toBeUndefined()
})
