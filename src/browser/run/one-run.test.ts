/*
 * Counts how many snapshots `look` takes when a request was held before it and nobody has to be
 * asked. The browser, the answer to the held request and the pauses are replaced, so `look` runs
 * its own loop against a prepared row of pages. It starts from an empty form that was seen before,
 * and stops at the first page whose text or field values differ from that.
 */
import { expect, test, vi } from 'vitest'
import { lvAct102 } from '#browser/run/act'
import { type Job, look } from '#browser/run/one-run'
import { pageOf, runOf, taskOf } from '#browser/task/judging.fixture'
import type { Snapshot } from '#browser/task/task-record'

vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn() }))
vi.mock('#browser/run/ask-before-sending', () => ({
  answerHeld: async ({ run }: Job) => {
    // As long as something is held `look` starts its reading anew, and would never get to a
    // snapshot.
    run.pageState = undefined
    return true
  },
}))
vi.mock('#relay/deadline', async (original) => ({ ...(await original<object>()), pause: async () => undefined }))

const form = (name: string, text = 'Book a table'): Snapshot => ({
  ...pageOf(text),
  elements: [{ i: 1, tag: 'input', text: 'Name', value: name, x: 9, y: 9, w: 9, h: 9, interactable: true }],
})

/** How often the page is read behind a step, until what has come of it can be seen. */
async function readsUntil(...pages: Snapshot[]): Promise<number> {
  const task = taskOf('Book a table')
  const run = { ...runOf(), seen: { page: form('') }, pageState: { held: [{}] } }
  const job = { task, message: { role: 'assistant', content: '', lvTask: task }, run } as unknown as Job
  let reads = 0
  vi.mocked(lvAct102).mockImplementation((async (_: object, { action }: { action: string }) => {
    if (action !== 'snapshot') return { state: {} }
    reads += 1
    // Further reads get the last page again, so one read too many shows up in the count.
    return { snapshot: pages[Math.min(reads, pages.length) - 1], state: {} }
  }) as never)
  await look(job)
  return reads
}

test.each([
  ['words that were typed stand in their field', [form('Ann')], 1],
  ['a page that is only drawn is waited for', [form(''), form(''), form('', 'Thank you')], 3],
])('%s', async (_, pages, reads) => {
  expect(await readsUntil(...pages)).toBe(reads)
})
