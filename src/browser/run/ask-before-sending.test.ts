import { expect, test, vi } from 'vitest'
import { answerHeld } from '#browser/run/ask-before-sending'
import { hearUser } from '#browser/run/hear-user'
import type { Job } from '#browser/run/one-run'
import { newRun } from '#browser/task/task-record'
import type { Message } from '#core/records'
import type { HeldSending } from '#rules/wire/live-view-routes'

vi.mock('#browser/run/act', () => ({ lvAct102: vi.fn(async () => ({ came: 'out' })) }))
vi.mock('#browser/run/hear-user', () => ({ hearUser: vi.fn() }))
vi.mock('#browser/run/second-look', () => ({ readHeld: async () => 'deed' }))
vi.mock('#browser/run/changed-since-asked', () => ({ pageNow: async () => null }))
vi.mock('#browser/run/what-has-left', () => ({ noteSent: () => undefined, untilTaken: async () => undefined }))

test('what a page goes on with after a no stays unasked, until the user has said yes to something else there', async () => {
  const task = { url: 'https://a.example/', goals: [], filled: [] }
  const message = { role: 'assistant', content: '', lvTask: task } as unknown as Message
  const job = { message, task, run: newRun(), chat: { messages: [] } } as unknown as Job
  const isAsked = async (label: string, may: boolean, more: Partial<HeldSending> = {}) => {
    vi.mocked(hearUser).mockReset().mockResolvedValue({ may })
    const held = { id: 1, label, question: `“${label}” sends this.`, kind: 'POST', ...more } as HeldSending
    const left = [held]
    // Each answer takes one away.
    job.run.pageState = {
      get held() {
        return left.splice(0)
      },
    } as never
    await answerHeld(job)
    return vi.mocked(hearUser).mock.calls.length === 1
  }
  expect(await isAsked('19:00', false)).toBe(true)
  expect(await isAsked('19:00', true, { isByPage: true })).toBe(false)
  expect(await isAsked('19:30', true)).toBe(true)
  expect(await isAsked('19:30', true, { isByPage: true })).toBe(true)
})
