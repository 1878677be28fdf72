import { beforeEach, expect, test, vi } from 'vitest'
import { resumeLongJobs45, runningJobs, startLongJob45 } from '#browser/run/long-jobs'
import { type LongJob, type LongStep, longJobs, saveLongJob } from '#browser/run/long-record'
import { stepEffectCheck44, troubleOn } from '#browser/run/long-steps'
import { createChat } from '#chats/chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))
vi.mock('#relay/deadline', async (original) => ({ ...(await original<object>()), pause: async () => undefined }))

const url = 'https://shop.example/'
let chat: Chat
let page: { title: string; text: string; url: string }
let opened: number
/** Actions that the worker refuses. */
let refused: string[]

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  chat = state.chats[createChat()]!
  page = { title: 'Shop', text: 'Welcome to the shop', url }
  opened = 0
  refused = []
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (path === '/session') {
      opened += 1
      return { ok: true, sessionId: `s${opened}`, url, title: 'Shop' }
    }
    if (body?.action && refused.includes(body.action)) throw new Error('it took too long')
    const state = { url: page.url, title: page.title }
    return { ok: true, state, snapshot: { ...page, elements: [] }, enabled: true, entries: [], dropped: 0 }
  }) as never)
})

const steps = [{ id: 'navigate', url }, { id: 'test' }]
const said = () => chat.messages.map(({ content }) => content)

test.each<[string, Partial<typeof page>, string[], string]>([
  ['a page that is there', {}, [], `Done — I opened ${url} and the checks passed.`],
  ['a page about a failure', { title: '404' }, [], "I couldn't finish that — page title reports an error: 404."],
  ['a page that came though its browser was silent', {}, ['navigate'], `Done — I opened ${url} and the checks passed.`],
])('a job ends with the truth about %s', async (_, more, refusedNow, end) => {
  Object.assign(page, more)
  refused = refusedNow
  await startLongJob45('browse', steps, url, chat.id)
  await vi.waitUntil(() => said().length > 0)
  expect([said(), runningJobs(), longJobs.all().length]).toEqual([[end], [], 1])
})

test('a job goes on at the step where the page was left, and runs once', async () => {
  const job: LongJob = {
    ...{ id: 'job-1', goal: 'browse', url, chatId: chat.id, status: 'running', createdAt: 1 },
    ...{
      steps: [{ id: 'navigate', done: true }, { id: 'test' }],
      currentStep: 1,
      errors: [],
      attempts: 1,
      sessionId: 's0',
    },
  }
  saveLongJob(job)
  resumeLongJobs45()
  resumeLongJobs45()
  expect(runningJobs()).toHaveLength(1)
  await vi.waitUntil(() => said().length > 0)
  expect([said().length, opened, longJobs.get('job-1')!.status]).toEqual([1, 0, 'done'])
})

test.each<[Partial<LongStep>, string, string]>([
  [{ id: 'click', text: 'Welcome' }, url, 'not-done'],
  [{ id: 'click', text: 'Buy' }, url, 'unknown'],
  [{ id: 'click' }, 'https://shop.example/before', 'done'],
  [{ id: 'navigate', url: `${url}?from=here` }, '', 'done'],
  [{ id: 'upload' }, '', 'unknown'],
  [{ id: 'test' }, '', 'not-done'],
])('after a failure the effect of %o is looked for', async (step, before, effect) => {
  const job = { url } as LongJob
  expect(await stepEffectCheck44(job, { id: '', ...step }, { sessionId: 's1' }, before)).toBe(effect)
})

test('an article about errors is none', () => {
  const text = 'What a server cannot do. '.repeat(100)
  expect(troubleOn({ title: 'The 500 errors of my life', text, elements: [] })).toBe('')
  expect(troubleOn({ title: '', text: ' ', elements: [] })).toBe('page looks blank')
})
