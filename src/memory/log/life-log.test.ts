/*
 * Checks the life log from end to end: candidates go in through the add call or straight into
 * localStorage, and the tests read back the stored entries, the answers counted from them, the
 * hints for a model, the guessed currency and the screen. Time stands still at one morning, so an
 * entry without a date is of October 26, 2026 unless a test says otherwise. Whatever is written
 * into storage by hand has to be followed by `look()`, which tells the log to read it as the work
 * of another tab.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { paint } from '#kit/markup'
import { answerFrom } from '#memory/log/life-answers'
import {
  type Candidate,
  correctEntry,
  LIFE98_CAP,
  lifeLog98Add,
  lifeLog98List,
  lifeLog98Remove,
} from '#memory/log/life-log'
import { draw, inputs, presses } from '#memory/log/life-screen'
import { entryText } from '#memory/log/life-sums'
import { log } from '#memory/log/log-wishes'
import { unnamedMoney, usualCurrency } from '#memory/log/own-money'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

/** As a change in another tab does. */
const look = () => window.dispatchEvent(new StorageEvent('storage', { key: null }))

beforeEach(() => {
  // Months count from zero, so 9 is October, and the hour is local. Date alone is faked: timers
  // still run, while the time of an entry moves on only where a test sets it.
  vi.useFakeTimers({ now: new Date(2026, 9, 26, 9), toFake: ['Date'] })
  freshState()
  openPage()
  look()
})

/**
 * The value is `unknown` so that an empty text can be passed as a form would give it. `more` is
 * spread last and can therefore replace what stands before it.
 */
const health = (metric: string, value: unknown, more: Candidate = {}) => ({ kind: 'health', metric, value, ...more })
const budget = (amount: unknown, currency = 'eur', more: Candidate = {}) => ({
  kind: 'budget',
  amount,
  currency,
  ...more,
})

// An empty text on the right means that the candidate is taken. The pairs around 1e12 fix the
// limit as still allowed. "constructor" is a name that plain objects inherit, so a careless lookup
// among the measures would find something there; it has to count as a name of the user's own.
test.each<[Candidate, string]>([
  [{}, 'Choose budget or health first.'],
  [budget(0), 'Enter an amount above zero.'],
  [budget(''), 'Enter an amount above zero.'],
  [budget(1e12), ''],
  [budget(1e12 + 1), 'That amount is too large to save.'],
  [budget(5, ' kes '), ''],
  [budget(5, 'euro'), 'Enter a 3-letter currency, like KES.'],
  [budget(5, 'EUR', { note: 'x'.repeat(201) }), 'Keep the note under 200 characters.'],
  [budget(5, 'EUR', { date: '2026-02-30' }), 'That date does not look right — use year-month-day.'],
  [health('steps', 1.5), 'Steps must be a whole number.'],
  [health('steps', 300_000), 'Steps must be between 0 and 200000 steps.'],
  [health('sleep', 7.5), ''],
  [health('sleep', ''), 'Enter a number for sleep.'],
  [health('heart', 29), 'Heart rate must be between 30 and 250 bpm.'],
  [health('weight', 160, { unit: 'lb' }), ''],
  [health('', 3), 'Say what it counts.'],
  [health('constructor', 3), ''],
])('%o', (given, error) => {
  expect(lifeLog98Add(given).error).toBe(error)
  // A refused candidate must leave nothing behind, so the length is checked along with the
  // message.
  expect(lifeLog98List()).toHaveLength(error ? 0 : 1)
})

test('two tabs add at once, a reader of another version leaves what it cannot read, and a full store says so', () => {
  lifeLog98Add(health('run', 10))
  // An entry has a key of its own, ending in its id, so a second tab adds beside the first instead
  // of writing over it. The 5 here and the 10 above give the 15 km from 2 entries.
  localStorage.setItem('vexora_life_notes_v1:other', JSON.stringify({ ...lifeLog98List()[0], id: 'other', value: 5 }))
  localStorage.setItem('vexora_life_notes_v1:new', '{"kind":"mood","id":"new"}')
  look()
  expect(answerFrom(lifeLog98List(), { metric: 'run', about: '', period: null })).toContain('Running: 15 km, from 2')
  // What can't be read is left out of the answer but stays in storage, where a version that knows
  // "mood" can still find it.
  expect(localStorage.getItem('vexora_life_notes_v1:new')).toContain('mood')
  // The methods of localStorage live on `Storage.prototype`, so the spy sits there. It throws for
  // one write and then lets the real one through again.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new Error('full')
  })
  expect(lifeLog98Add(budget(3))).toEqual({ entry: null, error: 'Could not save this on this device.' })
})

test('a log that was one text is taken over, and what of it cannot be read is kept aside', () => {
  const entry = { id: 'life-a', kind: 'budget', amount: 3, currency: 'KES', note: 'tea', date: '2026-01-02', ts: 1 }
  // The older form keeps all entries in one text under the bare key. Reading it moves the good
  // entry over, removes that key and puts the odd one under the key that ends in "_kept".
  localStorage.setItem('vexora_life_notes_v1', JSON.stringify({ entries: [entry, { odd: true }] }))
  look()
  expect(lifeLog98List()).toEqual([entry])
  expect(localStorage.getItem('vexora_life_notes_v1')).toBeNull()
  expect(localStorage.getItem('vexora_life_notes_v1_kept')).toContain('odd')
})

test('an entry is corrected where it stands, and one that is gone says so', () => {
  const { entry } = lifeLog98Add(health('run', 10, { date: '2026-10-25' }))
  // On the 25th the clocks go back.
  expect(correctEntry(entry!, health('run', 12)).entry).toMatchObject({ id: entry!.id, value: 12, date: '2026-10-25' })
  expect(lifeLog98Remove(entry!.id)).toBe(true)
  // The order matters: the entry is already removed above, so a second removal gives false and a
  // correction must not bring it back.
  expect([lifeLog98Remove(entry!.id), correctEntry(entry!, health('run', 1)).error]).toEqual([
    false,
    'That entry is already gone.',
  ])
})

test('miles count among the kilometres', () => {
  for (const amount of [0.1, 0.2]) lifeLog98Add(budget(amount))
  lifeLog98Add(budget(5, 'KES'))
  lifeLog98Add(health('run', 10))
  lifeLog98Add(health('run', 1, { unit: 'mi' }))
  // 10 km and 1 mile, 1.609 km, make 11.609, rounded to 11.61. The sum is converted, while the
  // entry itself keeps its mile.
  expect(answerFrom(lifeLog98List(), { metric: 'run', about: '', period: null })).toContain('11.61 km')
  expect(entryText(lifeLog98List().at(-1)!)).toBe('Running: 1 mile')
  lifeLog98Add(health('sleep', 6, { date: '2026-10-25' }))
  lifeLog98Add(health('sleep', 9))
  const sleep = (how: 'most' | 'least' | 'average') =>
    answerFrom(lifeLog98List(), { metric: 'sleep', about: '', period: null, how })
  expect(sleep('most')).toBe('Sleep: 9 hours on Oct 26, 2026 is the most.')
  expect(sleep('least')).toBe('Sleep: 6 hours on Oct 25, 2026 is the least.')
  expect(sleep('average')).toBe('Sleep: 7.5 hours on average, from 2 entries.')
  // 0.17 of an hour is 10.2 minutes, told as 10.
  lifeLog98Add(health('sleep', 8.17))
  expect(entryText(lifeLog98List().at(-1)!)).toBe('Sleep: 8 hours 10 minutes')
})

test.each([
  ['preso, 7,50', true],
  ['dropped it off, paid 14.50. ready friday after 3', true],
  ['pranzo 34 euro', false],
  ['lunch was £14.50', false],
  ['ran 5.5 km', false],
  ['remind me at 7.30', false],
])('whether a model hears which currency “%s” is in: %s', (message, isTold) => {
  lifeLog98Add(budget(3, 'SEK'))
  // `String` turns a missing hint into text as well, so that `includes` can be asked in either
  // case.
  expect(String(log.hint!(message)).includes('SEK')).toBe(isTold)
})

test.each([
  ['carrera al aeropuerto 32', true],
  ['fare to the station 18 euros', true],
  ['room 3 paid 170 euros', true],
  ['slept 7 hours', false],
])('whether a model is to tell if “%s” was spent or earned: %s', (message, isTold) => {
  expect(String(log.hint!(message)).includes('spent or earned')).toBe(isTold)
})

test('a blood pressure has two numbers on average, too', () => {
  for (const [value, note] of [
    [138, '138/86'],
    [131, '131/84'],
    [127, '127/82'],
  ] as const)
    lifeLog98Add(health('pressure', value, { note }))
  const told = (how: 'most' | 'average') =>
    answerFrom(lifeLog98List(), { metric: 'pressure', about: '', period: null, how })
  // The upper numbers add up to 396 and the lower ones, read from the notes, to 252; a third of
  // each is 132 and 84.
  expect(told('average')).toBe('Blood pressure: 132/84 mmHg on average, from 3 entries.')
  expect(told('most')).toContain('138/86 mmHg')
})

// No unit is given, so the size of the number decides, and where that is unclear the entry before
// it: 2.6 is g/l after 1.18, but mmol/l after 4.8. A clear 6.1 stays mmol/l even after 1.18.
test.each([
  [[118], '118 mg/dl'],
  [[5.4], '5.4 mmol/l'],
  [[1.18], '1.18 g/l'],
  [[1.18, 2.6], '2.6 g/l'],
  [[4.8, 2.6], '2.6 mmol/l'],
  [[1.18, 6.1], '6.1 mmol/l'],
])('a blood sugar of %s is told as %s', (values, told) => {
  for (const value of values) lifeLog98Add(health('sugar', value))
  expect(entryText(lifeLog98List().at(-1)!)).toBe(`Blood sugar: ${told}`)
})

test.each([
  ['cukier', 'mg/dl', [98, 107], false],
  ['temperatuur', '°C', [37.9, 37.2], false],
  ['waga', 'kg', [61, 60.5], false],
  ['mąka', 'kg', [20, 5], true],
])('of %s, in %s, %j are added up: %s', (metric, unit, values, isSum) => {
  for (const value of values) lifeLog98Add({ ...health(metric, value), unit })
  const answer = answerFrom(lifeLog98List(), { metric: '', about: metric, period: null })
  // The first line alone holds the total; the rows below list the single values. Flour adds up to
  // 25, while 98 and 107 of sugar must not become 205.
  expect(answer.split('\n')[0]!.includes(`${values[0]! + values[1]!}`)).toBe(isSum)
})

test('a weight is told with how it has changed', () => {
  lifeLog98Add({ kind: 'health', metric: 'weight', value: 86, date: '2026-03-04' })
  lifeLog98Add({ kind: 'health', metric: 'weight', value: 84.2, date: '2026-03-11' })
  const answer = answerFrom(lifeLog98List(), { metric: 'weight', about: '', period: null })
  // The change is 84.2 less 86, written with a true minus sign and not a hyphen. With a period of
  // one day the earlier weight falls outside, and no change is told.
  expect(answer).toContain('84.2 kg on Mar 11, 2026 (−1.8 kg since Mar 4, 2026).')
  const period = { from: '2026-03-11', to: '2026-03-11', name: 'on Wednesday' }
  expect(answerFrom(lifeLog98List(), { metric: 'weight', about: '', period })).toBe('Weight on Wednesday: 84.2 kg.')
})

test('of two temperatures of one day, the hour tells which was that of the morning', () => {
  lifeLog98Add(health('temperature of Mia', 38.2))
  // The hour in the answer comes from the time of writing, so the clock has to move between the
  // two. It is shown because both share a date.
  vi.setSystemTime(new Date(2026, 9, 26, 12, 4))
  lifeLog98Add(health('temperature of Mia', 37.8))
  const answer = answerFrom(lifeLog98List(), { metric: '', about: 'temperature', period: null })
  expect(answer.split('\n').slice(1)).toEqual(['- Oct 26, 2026, 12:04: 37.8', '- Oct 26, 2026, 09:00: 38.2'])
})

test('the screen adds, finds, corrects and deletes, each with a way back', () => {
  const main = document.createElement('main')
  const show = () => {
    paint(main, draw())
    return main.textContent!.replace(/\s+/g, ' ')
  }
  show()
  const write = (form: HTMLElement, name: string, value: string) => {
    form.querySelector<HTMLInputElement>(`[name="${name}"]`)!.value = value
  }
  // Takes the button of the newest notice, so it reverses the latest change. Notices are looked up
  // in the document, as `main` is never attached to it.
  const undo = () => document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()
  const form = main.querySelector<HTMLElement>('[data-submit="addEntry"]')!
  write(form, 'value', '12,50')
  write(form, 'unit', 'EUR')
  write(form, 'note', 'Lunch')
  presses.addEntry('', form)
  lifeLog98Add(health('run', 10))
  expect(show()).toContain('Spending: 12.50 EUR')
  inputs.search('lun')
  expect([show().includes('Lunch'), show().includes('Running:')]).toEqual([true, false])
  inputs.search('')
  const { id } = lifeLog98List().find(({ kind }) => kind === 'budget')!
  presses.openEntry(id)
  show()
  const detail = main.querySelector<HTMLElement>('[data-submit="saveEntry"]')!
  write(detail, 'value', '14')
  presses.saveEntry(id, detail)
  expect(show()).toContain('Spending: 14 EUR')
  undo()
  expect(show()).toContain('Spending: 12.50 EUR')
  presses.deleteEntry(id)
  expect(show()).not.toContain('Spending: 12.50 EUR')
  undo()
  expect(lifeLog98List()).toHaveLength(2)
})

test('nothing makes way for a new entry', () => {
  const first = { ...lifeLog98Add(health('run', 1)).entry! }
  // Starts at 1 because the real entry already fills one place. The log is then exactly full, and
  // the next one is refused without an older one being dropped.
  for (let place = 1; place < LIFE98_CAP; place += 1) {
    localStorage.setItem(`vexora_life_notes_v1:${place}`, JSON.stringify({ ...first, id: String(place) }))
  }
  look()
  expect(lifeLog98Add(health('run', 1)).error).toContain('The log is full.')
  expect(lifeLog98List()).toHaveLength(LIFE98_CAP)
})

test('whoever names no currency means the one of what they spent or earned last', () => {
  lifeLog98Add({ kind: 'budget', amount: 3, currency: 'SEK' })
  expect(usualCurrency()).toBe('SEK')
  lifeLog98Add({ kind: 'health', metric: 'income', value: 120, unit: 'PLN' })
  lifeLog98Add({ kind: 'health', metric: 'run', value: 5, unit: 'km' })
  expect(usualCurrency()).toBe('PLN')
  // "kr" belongs to several currencies, so the language of the message decides: Swedish gives SEK,
  // Norwegian NOK. The last message names none and falls back on the usual PLN.
  expect(unnamedMoney('körde hela dagen, tjänade 1850 kr')).toBe('SEK')
  expect(unnamedMoney('jeg fikk 1850 kr, hva med deg')).toBe('NOK')
  expect(unnamedMoney('obiad 28')).toBe('PLN')
})

// Today is the 26th. Euros of today win over pounds of days ago, but not over pounds of the same
// day; euros of the 24th no longer count once pounds were used. Without any pounds in the log, the
// euros stay.
test.each([
  ['GBP', '2026-10-20', '2026-10-24', 'GBP'],
  ['GBP', '2026-10-20', '2026-10-26', 'EUR'],
  ['GBP', '2026-10-26', '2026-10-26', 'GBP'],
  ['SEK', '2026-10-20', '2026-10-24', 'EUR'],
])('after %s on %s and euros on %s, somebody in Britain pays in %s', (before, at, abroad, usual) => {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  lifeLog98Add(budget(3, before, { date: at }))
  lifeLog98Add(budget(34, 'EUR', { date: abroad }))
  expect(usualCurrency()).toBe(usual)
})
