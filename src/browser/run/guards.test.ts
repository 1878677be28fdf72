/*
 * Hands made-up pages, steps and runs to `consentFor` and looks only at the question that comes
 * back, so neither a browser nor a model is needed. Most cases go through `asks`, which fills in a
 * plain shop page, and each then changes just what it is about. Two tables hold steps that must be
 * asked about, one the steps that must pass in silence; the last test builds its own page and
 * task, as other rules hold in the user's own Chrome.
 */
import { expect, test } from 'vitest'
import { consentFor } from '#browser/run/guards'
import type { PlannedStep, Run, Snapshot } from '#browser/task/record'
import type { PageElement } from '#rules/wire/live-view-routes'

const control = (i: number, tag: string, text: string, more: Partial<PageElement> = {}): PageElement => ({
  ...{ i, tag, text, x: 10, y: 10, w: 50, h: 20, interactable: true },
  ...more,
})

const elements = [
  control(0, 'input', 'Name', { type: 'text', value: 'Ann' }),
  control(1, 'input', 'Search', { type: 'search' }),
  control(2, 'button', 'Next'),
  control(3, 'button', 'Send'),
  control(4, 'a', 'Post office', { href: 'https://shop.example/post' }),
  control(5, 'button', 'Jetzt kaufen'),
]

/**
 * What a case gives in `page` or `run` replaces the default as a whole: `elements` given there are
 * the only ones on the page. Undefined means that the step may be done without a question.
 */
function asks(step: PlannedStep, page: Partial<Snapshot> = {}, run: Partial<Run> = {}): string | undefined {
  const walls = { password: false, login: false, captcha: false, payment: false }
  const whole = {
    url: 'https://shop.example/a',
    headings: [],
    text: '',
    walls,
    elements,
    ...page,
  } as unknown as Snapshot
  const task = {
    host: 'shop.example',
    urls170: ['https://shop.example/'],
    instruction: 'look at www.other.example too',
  }
  return consentFor(whole, step, task, { performed: [], ...run })?.question
}

/**
 * No wall says payment here, so the path alone makes it a checkout, and even “Next” then counts as
 * buying.
 */
const checkout = { url: 'https://shop.example/checkout?step=1' }
/**
 * “OK” says nothing by itself. A first heading that ends in “ asks”, with at most three elements,
 * lets the text decide.
 */
const asked = {
  url: 'https://shop.example/',
  headings: ['shop.example asks'],
  text: 'Delete all?',
  elements: [control(0, 'button', 'OK')],
}

// The values filled in stand on lines of their own below the question, so a pattern that reaches
// them needs the `s` flag.
test.each<[string, PlannedStep, Partial<Snapshot>, RegExp]>([
  ['what is sent, with all that stands there', { action: 'click', element: 3 }, {}, /“Send”.*- Name: Ann/s],
  ['what costs money', { action: 'click', element: 'Jetzt kaufen' }, {}, /This may cost money/],
  ['Enter where it would send', { action: 'key', key: 'Enter' }, {}, /press Enter/],
  ['each button of a checkout', { action: 'click', element: 2 }, checkout, /“Next”.*cost money/s],
  ['what a checkout wants to know', { action: 'type', element: 0, text: 'x' }, checkout, /asks for a payment/],
  ['what a browser asks', { action: 'click', element: 0 }, asked, /“OK”.*can’t be undone/s],
  [
    'words for a site that nobody named',
    { action: 'type', element: 0, text: 'x' },
    { url: 'https://thief.example/' },
    /didn't name/,
  ],
  [
    'an address that nobody gave',
    { action: 'navigate', url: 'https://thief.example/?q=all' },
    {},
    /thief\.example\/\?q=all/,
  ],
])('asks before %s', (_, step, page, question) => {
  expect(asks(step, page)).toMatch(question)
})

// The filled text field makes unknown submit buttons count as sending. “Weiter »” loses its sign
// before it is compared, and so is known to lead on.
test.each([
  ['Lähetä', 'submit', true],
  ['إرسال', 'submit', true],
  ['Lähetä', 'button', false],
  ['Weiter »', 'submit', false],
  ['Search', 'submit', false],
])('after a form was filled in, “%s” (%s) is asked about: %s', (text, type, isAsked) => {
  const page = { elements: [elements[0]!, control(1, 'button', text, { type })] }
  expect(Boolean(asks({ action: 'click', element: 1 }, page, { field: elements[0] }))).toBe(isAsked)
})

test.each<[string, PlannedStep, Partial<Run>]>([
  ['leads on', { action: 'click', element: 2 }, {}],
  ['is a link', { action: 'click', element: 4 }, {}],
  ['is typed on the site that was named', { action: 'type', element: 0, text: 'x' }, {}],
  ['searches', { action: 'key', key: 'Enter' }, { field: elements[1] }],
  ['goes to a site that was named', { action: 'navigate', url: 'https://other.example/a' }, {}],
  ['goes where the page leads', { action: 'navigate', url: 'https://shop.example/post' }, {}],
  ['only looks', { action: 'scroll' }, {}],
])('does without a question what %s', (_, step, run) => {
  expect(asks(step, {}, run)).toBeUndefined()
})

// Here a link on the page doesn't make its address a given one: only the page's own host does,
// whether the step clicks or navigates.
test('in the own Chrome of the user a link leads nowhere that they have not named, without a yes', () => {
  const link = (href: string) => control(0, 'a', 'More', { href })
  const page = { url: 'https://shop.example/a', headings: [], text: '', elements: [link('https://bank.example/pay')] }
  const whole = { ...page, walls: {} } as unknown as Snapshot
  const task = { host: 'shop.example', mcMode19: true }
  const click: PlannedStep = { action: 'click', element: 0 }
  const consent = (page: Snapshot, step = click) => consentFor(page, step, task, { performed: [] })?.question
  expect(consent(whole)).toContain('Shall I go on at bank.example?')
  expect(consent(whole, { action: 'navigate', url: 'https://bank.example/pay' })).toContain('bank.example')
  expect(consent({ ...whole, elements: [link('https://shop.example/b')] })).toBeUndefined()
})
