/*
 * Checks when an answer that quotes only “Thinking…” makes the task read its page again, and when
 * it does not. A played browser shows a row of page texts, one further with each snapshot, and
 * each test compares both the verdict and the number of snapshots taken.
 */
import { expect, test, vi } from 'vitest'
import { lvAct102 } from '#browser/run/act'
import type { Job } from '#browser/run/one-run'
import { hasGoneOn } from '#browser/run/still-thinking'
import { pageOf, runOf, taskOf } from '#browser/task/judging.fixture'

vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn() }))
// Only the pause is replaced, so that twenty looks do not take a second each.
vi.mock('#relay/deadline', async (original) => ({ ...(await original<object>()), pause: async () => undefined }))

/** Whether the page goes on after what is quoted of it, and how often it was read for that. */
async function heard(quote: string, ...texts: string[]): Promise<[boolean, number]> {
  const task = taskOf('Ask the oracle what the capital of Mongolia is')
  const job = { task, message: { role: 'assistant', content: '', lvTask: task }, run: runOf() } as unknown as Job
  let reads = 0
  vi.mocked(lvAct102).mockImplementation((async (_: object, { action }: { action: string }) => {
    if (action === 'snapshot') reads += 1
    // The last text stays once the row is used up, so a single text plays a page that never
    // changes.
    return { snapshot: pageOf(texts[Math.min(reads, texts.length - 1)]!), state: {} }
  }) as never)
  const step = { action: 'done' as const, answer: 'It is Ulaanbaatar.', proofs: [{ goal: 1, quote }] }
  return [await hasGoneOn(job, pageOf(texts[0]!), step), reads]
}

test.each([
  ['Thinking…', 'Thinking'],
  ['Loading...', 'Loading...'],
  ['Wird geladen…', 'Wird geladen…'],
  ['正在思考…', '正在思考…'],
])('“%s” is no answer: the page is read until it has gone on', async (line, quote) => {
  const asked = 'You: What is the capital of Mongolia?'
  const [before, dots] = [`${asked}\n${line}`, `${asked}\n${line.replace(/[.…]+$/, '.')}`]
  // The first look finds the same line and the second only fewer dots, which are stripped before
  // comparing. The third finds the line gone: true after 3 reads.
  expect(await heard(quote, before, before, dots, `${asked}\nUlaanbaatar`)).toEqual([true, 3])
})

// None of these counts as a sign of work: one has no dots, one holds a digit, one is no whole line
// of the page, and the last has 37 characters before its dots where 30 are allowed.
test.each([
  ['Ulaanbaatar', 'Ulaanbaatar\nRead more…'],
  ['It has 1 million…', 'It has 1 million…'],
  ['The capital…', 'The capital is Ulaanbaatar'],
  ['The mayor of Ulaanbaatar has resigned…', 'The mayor of Ulaanbaatar has resigned…'],
])('“%s” is waited for no longer', async (quote, text) => {
  expect(await heard(quote, text)).toEqual([false, 0])
})

test('what stays there is all that the page has to say', async () => {
  expect(await heard('To be continued…', 'To be continued…')).toEqual([false, 20])
})
