/*
 * Runs `answerHeld` on one held sending at a time and tells by the calls of `hearUser` whether the
 * user was asked. Reading, page and browser are mocked, so each sending counts as a deed and goes
 * out or is dropped without a real page. What one answer leaves on the job or its task decides the
 * next.
 */
import { expect, test, vi } from 'vitest'
import { answerHeld } from '#browser/run/ask-before-sending'
import { hearUser } from '#browser/run/hear-user'
import type { Job } from '#browser/run/one-run'
import { type BrowserTask, newRun } from '#browser/task/task-record'
import type { Message } from '#core/records'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'

vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn(async () => ({ came: 'out' })) }))
vi.mock('#browser/run/hear-user', () => ({ hearUser: vi.fn() }))
vi.mock('#browser/run/second-look', () => ({ readHeld: async () => 'deed' }))
vi.mock('#browser/run/changed-since-asked', () => ({ pageNow: async () => null }))
vi.mock('#browser/run/what-has-left', () => ({ noteSent: () => undefined, untilTaken: async () => undefined }))

function answering(task: BrowserTask) {
  const message = { role: 'assistant', content: '', lvTask: task } as unknown as Message
  // Made once per task, not per call: `refusedAt` has to last from one answer to the next.
  const job = { message, task, run: newRun(), chat: { messages: [] } } as unknown as Job
  return async (held: Partial<HeldSending>, may: boolean) => {
    vi.mocked(hearUser).mockReset().mockResolvedValue({ may })
    const left = [{ id: 1, question: 'This is sent.', kind: 'POST', ...held } as HeldSending]
    // Each answer takes one away.
    job.run.pageState = {
      get held() {
        // Reading empties the list, so the second round of the loop in `answerHeld` finds nothing
        // and returns.
        return left.splice(0)
      },
    } as never
    await answerHeld(job)
    return vi.mocked(hearUser).mock.calls.length === 1
  }
}

test('what a page goes on with after a no stays unasked, until the user has said yes to something else there', async () => {
  const answer = answering({ url: 'https://a.example/', goals: [], filled: [] })
  const isAsked = (label: string, may: boolean, more: Partial<HeldSending> = {}) => answer({ label, ...more }, may)
  expect(await isAsked('19:00', false)).toBe(true)
  // The no before it set `refusedAt` to this address, so `decide` refuses without `hearUser`,
  // whatever `may` says.
  expect(await isAsked('19:00', true, { isByPage: true })).toBe(false)
  expect(await isAsked('19:30', true)).toBe(true)
  // The yes to 19:30 deleted `refusedAt`.
  expect(await isAsked('19:30', true, { isByPage: true })).toBe(true)
})

test('who says no to the last field of a form that saves each of them reads of that one', async () => {
  const task: BrowserTask = { url: 'https://a.example/', goals: [] }
  task.filled = [
    ['Town', 'Chur'],
    ['Phone', '0770 900 321'],
  ]
  const lines = ['Town: Chur', 'Phone: 0770 900 321', 'Your trip']
  const asked: Asked = { way: 'typing', label: '', does: 'sends', to: 'a.example', from: '', lines }
  // Without a label, the name comes from the last pair in `filled`: the line ending in “: 0770 900
  // 321”, not the first line, “Town: Chur”.
  await answering(task)({ label: '', asked }, false)
  expect(task.declined).toEqual(['Phone: 0770 900 321'])
})
