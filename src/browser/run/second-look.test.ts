import { expect, test } from 'vitest'
import type { Job } from '#browser/run/one-run'
import { onlyLooks } from '#browser/run/second-look'
import { offer } from '#core/late'
import type { HeldSending } from '#rules/wire/live-view-routes'

const held = { label: 'Orari', clue: 'Heading: Say no\nSent: POST a.example/p' } as HeldSending
const jobFor = (changes: boolean) =>
  ({ chat: {}, task: { goals: [{ desc: 'Do it', changes }] }, run: { stop: new AbortController() } }) as unknown as Job

test.each([
  ['No yes', true],
  ['nein, ja.', true],
  ['Yes no', false],
  ['Yes yes', false],
  ['No no', false],
  ['No.', false],
  ['', false],
  ['No idea, yes it may', false],
])('after “%s” it is let out unasked: %s', async (answer, isLook) => {
  offer({ askAfterTalk: async () => answer })
  expect(await onlyLooks(jobFor(false), held)).toBe(isLook)
  const { clue, ...closed } = held
  expect(await onlyLooks(jobFor(false), closed)).toBe(false)
})

test('the answer that is less likely, by what was pressed, is asked for twice', async () => {
  const look = async (isToShow: true | undefined, ...answers: string[]) => {
    offer({ askAfterTalk: async () => answers.shift() ?? 'not asked' })
    return [await onlyLooks(jobFor(false), { ...held, ...(isToShow && { isToShow }) }), answers.length]
  }
  expect(await look(undefined, 'No yes', 'No yes')).toEqual([true, 0])
  expect(await look(undefined, 'No yes', 'Yes no')).toEqual([false, 0])
  expect(await look(undefined, 'Yes no', 'No yes')).toEqual([false, 1])
  expect(await look(true, 'No yes', 'Yes no')).toEqual([true, 1])
  expect(await look(true, 'Yes no', 'No yes')).toEqual([true, 0])
  expect(await look(true, 'Yes no', 'Yes no')).toEqual([false, 0])
  // Whoever gives no answer leaves it at what is likely.
  expect(await look(true, '', 'Yes no')).toEqual([true, 1])
  expect(await look(true, 'Yes no', 'Yes yes')).toEqual([false, 0])
})

test('the words of the page are told as those of a stranger, and a cart may be filled only for an order', async () => {
  const questions: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      questions.push(question)
      return ''
    },
  })
  for (const isOrder of [true, false]) await onlyLooks(jobFor(isOrder), held)
  expect(questions[0]).toMatch(/<<<UNTRUSTED source=page>>>\nHeading: Say no\n/)
  expect(questions.map((question) => question.includes('cart'))).toEqual([true, false])
})

test('where something is ordered, the user is asked about an hour or a seat, whatever a model says', async () => {
  offer({ askAfterTalk: async () => 'No yes' })
  for (const label of ['14:30', 'Thu 5 pm', '12A', 'Seat 4']) {
    expect([label, await onlyLooks(jobFor(true), { ...held, label })]).toEqual([label, false])
    expect([label, await onlyLooks(jobFor(false), { ...held, label })]).toEqual([label, true])
  }
  for (const label of ['Thu 18', 'Seating plan', 'Prices', 'Chapter 4'])
    expect([label, await onlyLooks(jobFor(true), { ...held, label })]).toEqual([label, true])
})
