import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { extensionId, type PlayedExtension, playExtension } from '#browser/chrome/extension.fixture'
import { resumeLongJobs45, runningJobs, startLongJob45 } from '#browser/run/long-jobs'
import { type LongJob, type LongStep, longJobs, saveLongJob } from '#browser/run/long-record'
import { stepEffectCheck44, troubleOn } from '#browser/run/long-steps'
import { goOnInCloud } from '#browser/run/to-cloud'
import { lvUpload102 } from '#browser/workspace/file-field'
import { resolveAsk74 } from '#chats/ask-once'
import { createChat } from '#chats/chat'
import { connectorCall } from '#connectors/ask-service'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { everyTongue } from '../../../tests/support/every-tongue'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))
vi.mock('#browser/workspace/file-field', () => ({ lvUpload102: vi.fn() }))
vi.mock('#connectors/ask-service', () => ({ connectorCall: vi.fn() }))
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
const said = () => chat.messages.filter(({ narration76 }) => !narration76).map(({ content }) => content)
const progress = () => chat.messages.filter(({ narration76 }) => narration76).map(({ content }) => content)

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

test.each([
  [
    'Öffne bitte den Laden',
    { title: '404' },
    /^Das konnte ich nicht zu Ende bringen: der Titel der Seite meldet einen Fehler: 404\.$/,
  ],
  ['Abre la tienda, por favor', {}, /^Listo: he abierto https:\/\/shop\.example\/ y ha pasado las comprobaciones\.$/],
  ['请打开商店', { text: '' }, /^我没能完成：页面是空白的。$/],
])('whoever has written “%s” hears of the job in that language', async (asked, more, end) => {
  everyTongue()
  Object.assign(page, more)
  chat.messages.push({ role: 'user', content: asked, ts: 1 })
  await startLongJob45('browse', steps, url, chat.id)
  await vi.waitUntil(() => said().length > 1)
  expect(said().at(-1)).toMatch(end)
  expect(progress().join()).not.toMatch(/Attempt|navigate|done|failed|error/)
})

test('a job that checked nothing speaks of no check', async () => {
  await startLongJob45('browse', [steps[0]!], url, chat.id)
  await vi.waitUntil(() => said().length > 0)
  expect(said()).toEqual([`Done — I opened ${url}.`])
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
      sessionIds: ['s0'],
      mode: 'cloud',
    },
  }
  saveLongJob(job)
  resumeLongJobs45()
  resumeLongJobs45()
  expect(runningJobs()).toHaveLength(1)
  await vi.waitUntil(() => said().length > 0)
  expect([said().length, opened, longJobs.get('job-1')!.status]).toEqual([1, 0, 'done'])
  expect(progress()).toEqual(['Attempt 2/20: test done'])
})

test('a click that was under way when the page was left is not done again', async () => {
  const steps = [{ id: 'click', x: 1, y: 1 }, { id: 'test' }]
  const known = { id: 'job-1', goal: 'browse', url, chatId: chat.id, status: 'running', createdAt: 1 } as const
  const place = { currentStep: 0, clicking: 0, errors: [], attempts: 1, sessionId: 's0', sessionIds: ['s0'] }
  vi.mocked(lvPost5).mockClear()
  saveLongJob({ ...known, ...place, steps, mode: 'cloud' })
  resumeLongJobs45()
  await vi.waitUntil(() => said().length > 1)
  expect(vi.mocked(lvPost5).mock.calls.filter(([, body]) => (body as LongStep | null)?.action === 'click')).toEqual([])
  expect(said()).toEqual([
    'That step may already have gone through — check the page before trying it again.',
    expect.stringMatching(/^I couldn't finish that/),
  ])
})

test.each([
  [['Queued', 'Provisioning', 'Available'], 'Attempt 1/20: codespace done', 'Done — I opened the page.'],
  [['Failed'], 'Attempt 1/20: codespace failed — codespace failed to start', 'That step may already have gone through'],
])('a codespace that is %j by turns is made once', async (states, line, end) => {
  vi.mocked(connectorCall).mockReset()
  vi.mocked(connectorCall).mockImplementation(async (_, op) => ({
    ok: true,
    result: op === 'createCodespace' ? { name: 'lake-7' } : { name: 'lake-7', state: states.shift() },
  }))
  await startLongJob45('try', [{ id: 'codespace', repository_id: 42, branch: 'ice' }], '', chat.id)
  await vi.waitUntil(() => runningJobs().length === 0 && said().length > 0)
  expect([progress()[0], said()[0]]).toEqual([line, expect.stringContaining(end)])
  const made = vi.mocked(connectorCall).mock.calls.filter(([, op]) => op === 'createCodespace')
  expect(made.map(([service, , params]) => [service, params])).toEqual([
    ['github', { repository_id: 42, branch: 'ice' }],
  ])
})

test('a step that wants a second page has one of its own, and both end with the job', async () => {
  const job = await startLongJob45(
    'compare',
    [...steps, { id: 'open', url, session: 1 }, { id: 'test', session: 1 }],
    url,
    chat.id,
  )
  await vi.waitUntil(() => said().length > 0)
  expect([job!.sessionId, job!.sessionIds, opened]).toEqual(['s1', ['s1', 's2'], 2])
  const closed = vi.mocked(lvPost5).mock.calls.filter(([path]) => path === '/close')
  expect(closed.slice(-2).map(([, body]) => body)).toEqual([{ sessionId: 's1' }, { sessionId: 's2' }])
})

test('what mends a page is done only after a check has failed, and then the check comes again', async () => {
  page.title = '404'
  vi.mocked(lvUpload102).mockImplementation(async () => {
    page.title = 'Shop'
    return { name: 'a', bytes: 1, url } as never
  })
  const fix = { id: 'fix', action: 'upload', data: 'aGk=' }
  await startLongJob45('mend', [...steps, fix], url, chat.id)
  await vi.waitUntil(() => said().length > 0)
  expect(progress()).toEqual([
    'Attempt 1/20: navigate done',
    'Attempt 2/20: test failed — page title reports an error: 404',
    'Attempt 3/20: fix done',
    'Attempt 4/20: test done',
  ])
  expect(said()).toEqual([`Done — I opened ${url} and the checks passed.`])
  await startLongJob45('mend', [...steps, fix], url, chat.id)
  await vi.waitUntil(() => said().length > 1)
  expect(progress().slice(4)).toEqual(['Attempt 1/20: navigate done', 'Attempt 2/20: test done'])
})

test.each([
  [{ budgetUsed77: 900, budget: { cap: 1000 } }, /^Browser budget is spent/],
  [{ limits: { usedBrowserTimeSeconds: 541 } }, /^Browser time is spent/],
])(
  'where the day is used up (%o) it is told once, and the job goes on when there is room again',
  async (spent, line) => {
    const usual = vi.mocked(lvPost5).getMockImplementation()!
    let looks = 0
    vi.mocked(lvPost5).mockImplementation((async (path: string, body: object) => {
      if (path !== '/limits') return usual(path, body)
      looks += 1
      return looks < 4 ? { ok: true, ...spent } : { ok: true, budgetUsed77: 0, budget: {} }
    }) as never)
    const job = await startLongJob45('browse', steps, url, chat.id)
    await vi.waitUntil(() => job!.status === 'done' && said().length > 1)
    expect(said()).toEqual([expect.stringMatching(line), expect.stringMatching(/^Done/)])
    expect(progress()[0]).toBe('Attempt 1/20: navigate done')
    expect(job!.errors.map(({ step }) => step)).toEqual(['budget'])
    expect(job!.steps[0]!.result).toEqual({ ok: true, summary: `navigated to ${url}` })
  },
)

describe('in the user’s own Chrome', () => {
  let extension: PlayedExtension
  beforeEach(() => {
    vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {} }))
    state.myChromeExtId19 = extensionId
    const tabs: object[] = []
    extension = playExtension({
      listTabs: () => ({ ok: true, tabs }),
      openTab: ({ url }: { url: string }) => {
        tabs.push({ id: tabs.length + 7, url, title: 'Shop' })
        return { ok: true, tab: tabs.at(-1) }
      },
      navigate: ({ url }: { url: string }) => ({ ok: true, tab: { id: 7, url } }),
      readText: { ok: true, url, title: 'Shop', text: 'Welcome to the shop', elements: [] },
      cancelTask: { ok: true },
      ungroupTabs: { ok: true },
    })
  })
  afterEach(() => vi.unstubAllGlobals())

  const card = () => chat.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)?.confirm74
  const sent = (action: string) => extension.sent.filter((command) => command.action === action)
  const answer = async (choice: string) => vi.waitUntil(() => resolveAsk74(card()?.id ?? '', choice))
  const end = `Done — I opened ${url} and the checks passed.`

  test.each([
    ['allow', 1, 0],
    ['deny', 0, 1],
  ])('a job runs there only after a yes: %s', async (choice, tabs, pages) => {
    await startLongJob45('browse', steps, url, chat.id)
    await answer(choice)
    await vi.waitUntil(() => said().includes(end))
    expect([sent('openTab').length, opened, sent('ungroupTabs').length]).toEqual([tabs, pages, tabs])
  })

  test('when it goes away the user is told once, and what is left is done in the cloud at their word', async () => {
    extension.answers.navigate = { ok: false, error: 'not_connected' }
    const job = await startLongJob45('browse', steps, url, chat.id)
    await answer('allow')
    await vi.waitUntil(() => job!.status === 'failed')
    expect(said().filter((line) => line.startsWith('Your Chrome went away'))).toHaveLength(1)
    expect(goOnInCloud(chat.id)).toBe(true)
    await vi.waitUntil(() => said().includes(end))
    expect([opened, goOnInCloud(chat.id)]).toEqual([1, false])
  })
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
