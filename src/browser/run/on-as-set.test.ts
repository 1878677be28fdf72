/*
 * Drives goOnAsSet through a scripted row of question pages and counts how many it passes without
 * a plan. Looking and pressing are mocked around one shared index, `at`: a look returns the page
 * at that index, and a press moves it on by one. `passed` resets the index and the pages for each
 * run, then hands back the distance moved and the note left on the job.
 */
import { expect, test, vi } from 'vitest'
import { goOnAsSet } from '#browser/run/on-as-set'
import type { Job } from '#browser/run/one-run'
import { pageOf, runOf, taskOf } from '#browser/task/judging.fixture'
import type { Snapshot } from '#browser/task/task-record'
import type { PageElement } from '#rules/wire/live-view-routes'

let at = 0
let pages: Snapshot[] = []
// The mock is hoisted above the imports, so `at` and `pages` may be read only when `look` is
// called, not while the factory runs.
vi.mock('#browser/run/one-run', () => ({ look: async () => pages[at] }))
let lastThatWorks = Number.POSITIVE_INFINITY
vi.mock('#browser/run/one-plan', () => ({
  async carryOut(job: Job) {
    at += 1
    job.note = at > lastThatWorks ? 'Failed: press “Next”' : ''
    return at <= lastThatWorks
  },
}))

const control = (text: string, more: Partial<PageElement> = {}): PageElement => ({
  ...{ i: 1, tag: 'button', text, x: 9, y: 9, w: 9, h: 9, interactable: true, ...more },
})
const radio = (text: string, value = 'unchecked') => control(text, { tag: 'input', type: 'radio', value })
const asks = (text: string, ...elements: PageElement[]): Snapshot => ({
  ...pageOf(text),
  elements: [...elements, control('Next', { i: 9 })],
})
const coat = asks('How is the coat?', radio('Shiny', 'checked'), radio('Dull'))

/** How many questions are passed behind two for which a plan has said “Next”. */
async function passed(next: Snapshot, press = 'Next'): Promise<[count: number, note: string]> {
  // With `at` at 2 and two presses planned, at most two more are allowed: `next` takes it to 3,
  // the sofa page to 4, so the count is 2.
  pages = [coat, coat, next, asks('Where does it sleep?', radio('Basket', 'checked'), radio('Sofa'))]
  at = 1
  const task = { ...taskOf('Order food for my dog, a puppy'), goals: [{ desc: 'Order', changes: true as const }] }
  // Both calls need the same job, since `wentOn` on it carries the count from one to the other.
  const job = { task, chat: { messages: [] }, run: runOf(), note: '' } as unknown as Job
  const page = { ...coat, elements: [...coat.elements, control(press, { i: 4 })] }
  const steps = [{ action: 'click' as const, element: press }]
  await goOnAsSet(job, page, steps)
  // The first “Next” is only counted, so nothing may be pressed yet.
  expect(at).toBe(1)
  at = 2
  await goOnAsSet(job, page, steps)
  return [at - 2, job.note]
}

// A field alone leaves fewer than two controls, which counts as set, so that row stops only
// because something has to be typed.
test.each<[string, Snapshot, number]>([
  ['is passed as it was set', asks('How are the teeth?', radio('Fine', 'checked'), radio('Few left')), 2],
  ['that the user has answered has a plan', asks('How old is it?', radio('Puppy'), radio('Senior', 'checked')), 0],
  ['that costs something, too', asks('Treats?', radio('None'), radio('A bag, £4', 'checked')), 0],
  ['that tells a price, too', asks('Ready? Each box is £39.', radio('Yes, it is', 'checked'), radio('Later on')), 0],
  ['how often it comes, too', asks('When?', radio('Once'), radio('Every month', 'checked')), 0],
  ['with nothing set, too', asks('How are the teeth?', radio('Fine'), radio('Few left')), 0],
  ['with a field, too', asks('What is its name?', control('Name', { tag: 'input', type: 'text' })), 0],
])('of many questions before an order, one %s', async (_, next, count) => {
  const [times, note] = await passed(next)
  expect(times).toBe(count)
  if (count > 0) expect(note).toContain('◉ Fine')
})

test('a button that orders is never pressed on without a plan', async () => {
  expect(await passed(coat, 'Buy now')).toEqual([0, ''])
})

test('where a press fails the next plan hears of that, and of the questions that were passed before', async () => {
  // The press to 3 works and the one to 4 fails.
  lastThatWorks = 3
  const [, note] = await passed(asks('How are the teeth?', radio('Fine', 'checked'), radio('Few left')))
  expect(note).toMatch(/◉ Fine.*Failed: press “Next”/s)
})
