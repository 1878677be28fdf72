import { beforeEach, expect, test, vi } from 'vitest'
import { noteModel } from '#assistant/provider-settings'
import { extensionId, playExtension } from '#browser/chrome/extension.fixture'
import { endSession, putOnScreen } from '#browser/live/session'
import { lvFeedAnswer76 } from '#browser/run/answers'
import { lvEndTask13 } from '#browser/run/end-task'
import { goOnAfterReload } from '#browser/run/tasks-after-reload'
import { goOnInCloud, switchToCloud } from '#browser/run/to-cloud'
import { listLiveSessions } from '#browser/sessions'
import { lvFeedInstruction145 } from '#browser/task/further-wishes'
import { hasTaskLeft, lvActive32 } from '#browser/task/latest'
import { lvRt5 } from '#browser/task/runs'
import { lvStartTask5 } from '#browser/task/start'
import { type PlannedStep, stopRun } from '#browser/task/task-record'
import { lastTaken } from '#browser/task/what-was-sent'
import { cancelPendingAsks74, resolveAsk74 } from '#chats/ask-once'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { type Asked, coveredControl, type HeldSending, type SentSending } from '#rules/wire/live-view-routes'
import { accountKey } from '#tools/login-rules'
import { setRule } from '#tools/permission-store'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

vi.mock('#relay/live-view', () => ({
  lvPost5: vi.fn(),
  lvStreamFetch76: vi.fn(async () => ({ ok: false, status: 501 })),
}))

// A task rests between its steps, and nobody waits for that here.
vi.mock('#relay/deadline', async (original) => {
  const { pause, ...others } = await original<typeof import('#relay/deadline')>()
  return { ...others, pause: (ms: number, signal?: AbortSignal | null) => pause(ms / 20, signal) }
})

/** What each look at the page shows, the last one again and again; "gone" is a page that the server has closed. */
let looks: string[]
let done: string[]
/** What the server has instead of a page that has ended. */
let backup: object
/** What the server says of its day, and why it opens no page at first. */
let limits: object
let refusals: string[]
/** How many requests find no server. */
let outage: number
/** All with the same label, unless each has its own. */
let buttons: number
let labels: string[]
let label: string
/** The button is a link to there, which gives the box away and leads back to the page. */
let leadsTo: string | undefined
/** The page's one button sends something that the user has to say yes to. */
let sends: boolean
let question: HeldSending
let held: HeldSending[]
let sent: SentSending[]
const sentAs = (more: Partial<SentSending>): SentSending => ({
  ...{ id: 1, label: 'More', to: 'shop.example', weight: 'look', question: '', status: 200, isTaken: true, says: '' },
  ...more,
})
/** What has become of each question. */
let fates: Map<string, HeldSending['before']>

beforeEach(() => {
  freshState()
  openPage()
  vi.stubGlobal('CSS', { escape: (text: string) => text })
  for (const { id } of listLiveSessions()) endSession(id)
  done = []
  backup = {}
  outage = 0
  sends = false
  buttons = 1
  labels = []
  label = 'More'
  leadsTo = undefined
  question = { id: 1, label: 'More', question: '“More” sends this. Shall I let it go out?', kind: 'POST' }
  held = []
  sent = []
  fates = new Map()
  limits = { browser: { ready: true } }
  refusals = []
  const closed = new Set<string>()
  vi.mocked(lvPost5).mockImplementation((async (
    path: string,
    body?: { action?: string; sessionId: string; say?: string },
  ) => {
    const url = 'https://shop.example/'
    if (outage > 0 && looks[0] === 'out of reach') {
      outage -= 1
      if (outage === 0) looks.shift()
      throw new TypeError('Failed to fetch')
    }
    if (path === '/failover') return { ok: true, ...backup }
    if (path === '/limits') return { ok: true, ...limits }
    if (path === '/session') {
      const why = refusals.shift()
      if (why) throw new Error(why)
      return { ok: true, sessionId: `s${Math.random()}`, url, title: 'Shop' }
    }
    if (path !== '/act') return { ok: true, image: 'data:,', w: 1, h: 1, browser: { ready: true } }
    const { action, sessionId } = body!
    if (action !== 'snapshot' && action !== 'waitready' && action !== 'ping') done.push(action!)
    const text = action === 'snapshot' ? (looks.length > 1 ? looks.shift()! : looks[0]!) : ''
    if (text === 'gone') closed.add(sessionId)
    if (closed.has(sessionId)) throw Object.assign(new Error('This page was closed.'), { code: 'SESSION_GONE' })
    if (action === 'click' && leadsTo) looks = ['Your box is given away']
    // Of a press that isn't made yet the page knows nothing.
    const before = question.isAhead ? undefined : fates.get(question.question)
    if (action === 'click' && sends) held = [{ ...question, before }]
    if (action === 'answer') {
      if (body!.say === 'yes') sent = [sentAs({ label, weight: 'deed', question: question.question })]
      if (body!.say !== 'later') fates.set(held[0]!.question, body!.say === 'yes' ? 'taken' : 'denied')
      held = []
    }
    const button = { tag: 'button', type: 'button', text: label, href: leadsTo, x: 1, w: 9, h: 9, interactable: true }
    const elements = Array.from({ length: buttons }, (_, i) => ({
      ...button,
      text: labels[i] ?? label,
      i,
      y: 1 + 20 * i,
    }))
    const snapshot = { url, title: 'Shop', text, headings: [], walls: {}, elements, viewport: { w: 1280, h: 800 } }
    return { ok: true, state: { url, title: 'Shop', held, sent }, snapshot, came: 'out' }
  }) as never)
})

async function run(steps: PlannedStep[] | null, wish = 'Find the price of the lamp'): Promise<BrowserTask> {
  const chat = state.chats[createChat()]!
  const goals = [{ desc: 'Find the price of the lamp', check: { type: 'text', pattern: '39 euros' } }]
  late.auxCall79 = async (prompt, system) => {
    if (system.startsWith('You plan')) return JSON.stringify({ goals })
    return steps ? JSON.stringify({ steps: prompt.includes('costs 39 euros') ? [{ action: 'done' }] : steps }) : ''
  }
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5('https://shop.example/', message, wish, { chat })
  await vi.waitUntil(() => message.lvTask!.endedAt14)
  return message.lvTask!
}

const more: PlannedStep = { action: 'click', element: 0 }

test.each([
  ['What does a boat cost on 23 January?', '23', 24],
  ['What does a boat cost on 22 January?', '23', 23],
  ['What does a boat cost?', '23', 23],
  ['What does a boat for 2 cost on 23 January?', '2', 2],
  ['What does a boat cost from 23 to 25 January?', '23', 24],
  ['Was kostet ein Boot vom 23. bis 25. Januar?', '23', 24],
  ['What does a boat cost for 23–25 January?', '23', 24],
])('“%s”: of the days of a calendar, “%s” presses control %i', async (wish, element, pressed) => {
  vi.mocked(lvPost5).mockClear()
  looks = ['Pick a day', 'It costs 39 euros']
  labels = Array.from({ length: 30 }, (_, i) => `${i - 1}`)
  buttons = labels.length
  await run([{ action: 'click', element }], wish)
  const asked = vi
    .mocked(lvPost5)
    .mock.calls.map(([, body]) => body as { action?: string; element?: number } | undefined)
  expect(asked.flatMap((one) => (one?.action === 'click' ? one.element : []))).toEqual([pressed])
})

test.each<[string, string[], PlannedStep[] | null, Partial<BrowserTask>, RegExp]>([
  ['a model that says nothing', ['Lamps'], null, { status: 'failed' }, /the model didn't answer/],
  ['what is missing', ['Lamps'], [{ action: 'stuck', why: 'Which lamp?' }], { status: 'failed' }, /Which lamp\?/],
  ['a page that is closed each time', ['gone'], [more], { status: 'failed', failReason: 'no session' }, /page is gone/],
  ['a step that leads nowhere', ['Lamps'], [more], { status: 'failed' }, /Couldn't finish/],
])('ends with the reason: %s', async (_, pages, steps, news, line) => {
  looks = pages
  const task = await run(steps)
  expect(task).toMatchObject(news)
  expect(task.lines!.at(-1)).toMatch(line)
  expect(done.length).toBeLessThanOrEqual(5)
})

test('before an order may stand thirty questions, and each has a plan of its own', async () => {
  looks = Array.from({ length: 150 }, (_, at) => `Question ${'abcdefghijklmnopqrst'[at % 20]!.repeat(3 + at / 20)}`)
  let plans = 0
  const message = await begin('Order food for my dog', (_, system) => {
    if (isGoalPlan(system)) return { goals: [{ desc: 'Order it', changes: true }] }
    plans += 1
    return { steps: [more] }
  })
  // They go in as themselves.
  await answer('allow')
  await vi.waitUntil(() => message.lvTask!.endedAt14 || plans > 30)
  lvEndTask13(message, 'stop')
  expect(plans).toBeGreaterThan(30)
})

test('who has no model yet is told where one is connected', async () => {
  looks = ['Lamps']
  noteModel(false)
  const { lines } = await run(null)
  noteModel(true)
  expect(lines!.at(-1)).toMatch(/no language model is connected yet\. Open Settings → Models/)
})

test.each<[string, string[], string, RegExp, number]>([
  ['answers all the same', ['It costs 39 euros.'], 'completed', /^It costs 39 euros\./, 2],
  [
    'has only told what it is about to do',
    ['I will open the lamps.', '{"steps":[{"action":"done","answer":"It costs 39 euros."}]}'],
    'completed',
    /^It costs 39 euros\./,
    2,
  ],
  ['says nothing of use', ['I will open the lamps first.'], 'failed', /The model didn't say what to do next\.\n/, 2],
  ['breaks off in the middle', ['{"steps":[{"action":"cl'], 'failed', /The model didn't say what to do next\.\n/, 2],
  ['first says nothing', ['', 'It costs 39 euros.'], 'completed', /^It costs 39 euros\./, 3],
])('a model that writes a text in place of a plan %s', async (_, says, status, reply, plans) => {
  looks = ['Lamps\nThe red lamp: 39 euros.']
  let asked = 0
  const chat = state.chats[createChat()]!
  late.auxCall79 = async (_, system) =>
    system.startsWith('You plan')
      ? JSON.stringify({ goals: [{ desc: 'Find the price', check: { type: 'text', pattern: 'euros' } }] })
      : says[Math.min(asked++, says.length - 1)]!
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5('https://shop.example/', message, 'What does the red lamp cost?', { chat })
  await vi.waitUntil(() => chat.messages.length > 1)
  expect([message.lvTask!.status, chat.messages.at(-1)!.content, asked]).toEqual([
    status,
    expect.stringMatching(reply),
    plans,
  ])
})

test('what its pages said is let go of when a task ends, or is stopped', async () => {
  looks = [`Lamps\n${'A lamp for every room. '.repeat(1000)}`]
  const ended = await run([{ action: 'stuck', why: 'Which lamp?' }])
  const chat = state.chats[createChat()]!
  late.auxCall79 = async (_, system) => (system.startsWith('You plan') ? '{}' : new Promise(() => {}))
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5('https://shop.example/', message, 'Find the price of the lamp', { chat })
  await vi.waitUntil(() => message.lvTask!.finalSnapText21)
  lvEndTask13(message, 'stop')
  for (const task of [ended, message.lvTask!]) {
    expect(task.finalSnapText21).toMatch(/^Lamps/)
    expect(JSON.stringify(task).length).toBeLessThan(6000)
  }
  expect(lvRt5.size).toBe(0)
})

test('what a link has done is told also where a task ends in the middle, or is stopped', async () => {
  leadsTo = 'https://shop.example/skip'
  const asked = vi.fn(async (_: unknown, question: string) => (question.includes('By “More” alone') ? 'yes no' : ''))
  Object.assign(late, { askAfterTalk: asked })
  looks = ['My box']
  await run([more])
  const told = () => Object.values(state.chats).flatMap(({ messages }) => messages.at(-1)?.content)
  expect(told()).toContainEqual(
    expect.stringMatching(/^Please check: I pressed “More”, and shop\.example now says: “Your box is given away”/),
  )
  looks = ['My box']
  const chat = state.chats[createChat()]!
  const plan = late.auxCall79!
  const later = vi.fn(() => new Promise<string>(() => {}))
  late.auxCall79 = async (prompt, system) => (prompt.includes('given away') ? later() : plan(prompt, system))
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5('https://shop.example/', message, 'Find the price of the lamp', { chat })
  await vi.waitUntil(() => later.mock.calls.length > 0)
  lvEndTask13(message, 'stop')
  expect(chat.messages.at(-1)!.content).toBe('On the way I pressed “More”. shop.example says: “Your box is given away”')
})

test.each<[string, object, RegExp]>([
  ['in another browser', { sessionId: 'backup', stateRestored: true }, /^Your place \(and sign-in/],
  ['in a fresh page where there is no other browser', {}, /opened a fresh one on the same page/],
])('when its page ends, a task goes on %s', async (_, answer, line) => {
  backup = answer
  looks = ['Lamps', 'gone', 'Lamps', 'Lamps', 'The red lamp costs 39 euros.']
  const task = await run([more])
  expect(task.goals![0]!.state).toBe('done')
  expect(task.lines).toContainEqual(expect.stringMatching(line))
})

test('what the user’s own page does by itself waits while a slow model still plans', async () => {
  looks = ['Lamps']
  late.auxCall79 = () => new Promise(() => {})
  const chat = state.chats[createChat()]!
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  const url = 'https://shop.example/'
  const page = { sessionId: 'own', targetId: null, engine: '', url, title: '', viewUrl: '', mintedAt: 0 }
  putOnScreen({ ...page, profile: 'shared' }, { chatId: chat.id })
  await lvStartTask5(url, message, 'What does the lamp cost?', { chat, isHere: true })
  const attends = { sessionId: 'own', action: 'waitready', task: expect.objectContaining({ reads: true }) }
  await vi.waitFor(() =>
    expect(vi.mocked(lvPost5).mock.calls).toContainEqual(
      expect.arrayContaining(['/act', expect.objectContaining(attends)]),
    ),
  )
  lvEndTask13(message, 'stop')
})

test.each([
  ['gone before the next one, at another address', 'https://shop.example/parcel', false],
  ['gone behind another chat, too', 'https://shop.example/parcel', true],
  ['still there in the very page', 'https://shop.example/', false],
])('what a site has told nobody for one question is %s', async (_, address, isBehind) => {
  looks = ['Lamps']
  const chat = state.chats[createChat()]!
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  const url = 'https://shop.example/'
  const page = { sessionId: 'before', targetId: null, engine: '', url, title: '', viewUrl: '', mintedAt: 0 }
  putOnScreen({ ...page, profile: 'shared:nobody' }, { chatId: chat.id })
  if (isBehind) createChat()
  vi.mocked(lvPost5).mockClear()
  await lvStartTask5(address, message, 'Find the price of the lamp', { chat })
  await vi.waitUntil(() => message.lvTask!.lines?.some((line) => line.startsWith('Browser open')))
  const ended = vi.mocked(lvPost5).mock.calls.flatMap(([path, body]) => (path === '/close' ? [body] : []))
  expect(ended).toEqual(address === url ? [] : [{ sessionId: 'before' }])
  expect(message.lvTask!.sessionId === 'before').toBe(address === url)
  lvEndTask13(message, 'stop')
})

test.each([
  ['doesn’t open', null, 1],
  ['leads away from them each time', { profile: 'shared:nobody' }, 5],
])('where a page that wants the user %s, the task ends and says what is missing', async (_, answer, times) => {
  looks = ['Lamps']
  setRule(accountKey('shop.example'), 'always')
  const usual = vi.mocked(lvPost5).getMockImplementation()! as (...given: unknown[]) => Promise<object>
  let opened = 0
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { profile?: string }) => {
    if (path !== '/session' || body?.profile !== 'shared') return usual(path, body)
    opened += 1
    if (!answer) throw new Error('There is no room.')
    return { ...(await usual(path, body)), ...answer }
  }) as never)
  const task = await run([{ action: 'signin', why: 'Which lamp?' }])
  expect([task.failReason, opened]).toEqual(['Which lamp?', times])
})

test('nobody refuses the cookies of a page just to go in there as themselves', async () => {
  looks = ['We use cookies to improve our site.\nReject all Accept all\nLamps']
  labels = ['Reject all', 'Accept all', 'Lamps', 'Rugs', 'Help', 'Jobs', 'Shops', 'News']
  buttons = labels.length
  setRule(accountKey('shop.example'), 'always')
  expect(await run([{ action: 'signin', why: 'Which lamp?' }])).toMatchObject({ profile77: 'shared' })
  expect(done).not.toContain('click')
})

test('who is there as themselves isn’t waited for where nobody could sign in', async () => {
  looks = ['Lamps']
  setRule(accountKey('shop.example'), 'always')
  const task = await run([{ action: 'signin', why: 'Which lamp?' }])
  expect(task).toMatchObject({ failReason: 'Which lamp?', profile77: 'shared' })
})

test.each([
  ['', 'Die Seite lässt dich nur mit ihren Cookies weiter.'],
  [
    ' Oder du liest ohne sie für 2,99 € im Monat.',
    'Die Seite lässt dich nur mit ihren Cookies weiter, oder für 2,99 €.',
  ],
])('where a notice about cookies lies over all of a page, the user hears that it was in the way%s', async (or, why) => {
  looks = [`Wir und unsere Partner verwenden Cookies, um Werbung zu personalisieren.${or}`]
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (body?.action === 'click') throw Object.assign(new Error(coveredControl), { code: 'ELEMENT' })
    return usual(path, body as never)
  }) as never)
  await run([more], 'Such auf der Seite den Preis der Lampe')
  const { messages } = Object.values(state.chats).at(-1)!
  await vi.waitUntil(() => messages.length > 1)
  expect(messages.at(-1)!.content).toContain(why)
})

test('a page that opens only after its task was stopped is closed again', async () => {
  looks = ['Lamps']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  let open: (() => void) | undefined
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: object) => {
    if (path === '/session') await new Promise<void>((goOn) => (open = goOn))
    return usual(path, body as never)
  }) as never)
  const chat = state.chats[createChat()]!
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5('https://shop.example/', message, 'Find the price of the lamp', { chat })
  await vi.waitUntil(() => open)
  lvEndTask13(message, 'stop')
  vi.mocked(lvPost5).mockClear()
  open!()
  await vi.waitUntil(() => vi.mocked(lvPost5).mock.calls.some(([path]) => path === '/close'))
  expect([message.lvTask!.sessionId, listLiveSessions()]).toEqual([null, []])
})

test('while the server is out of reach a task waits, and loses nothing', async () => {
  outage = 4
  looks = ['Lamps', 'out of reach', 'The red lamp costs 39 euros.']
  const task = await run([more])
  expect(task.goals![0]!.state).toBe('done')
  expect(task.lines!.filter((line) => /browser session ended|backup browser/.test(line))).toEqual([])
})

test.each<[number, string, RegExp | null]>([
  [899, 'failed', /^Browser budget today: 899 of 1000 actions used — 101 left\. It resets at 03:00\.$/],
  [900, 'failed', null],
  [0, 'failed', null],
])('with %i actions used today the user hears of it in time', async (used, status, line) => {
  limits = { budgetUsed77: used, budget: { cap: 1000 }, browser: { ready: true } }
  looks = ['Lamps']
  const task = await run([{ action: 'stuck', why: 'Which lamp?' }])
  expect(task.status).toBe(status)
  expect(task.lines!.find((text) => text.startsWith('Browser budget'))).toEqual(
    line ? expect.stringMatching(line) : undefined,
  )
  if (used < 900) return
  expect([task.failReason, task.sessionId]).toEqual(['browser budget spent', null])
  const { messages } = Object.values(state.chats).at(-1)!
  await vi.waitUntil(() => messages.length > 1)
  expect(messages.at(-1)!.content).toBe(
    'I couldn\'t finish "Find the price of the lamp". Today\'s browser budget is almost used up (900 of 1000 actions). It resets at 03:00.\n\nThe browser budget resets at 03:00 — say "try again" after then.',
  )
})

test('where all browsers are busy, a task waits a little and tries once more', async () => {
  refusals = ['rate limit, retryAfter: 100']
  looks = ['The red lamp costs 39 euros.']
  const task = await run([more])
  expect(task.lines).toContain('The browsers are busy right now (rate limit) - waiting 3 seconds and trying once more.')
  expect(task.goals![0]!.state).toBe('done')
})

const card = () =>
  Object.values(state.chats)
    .at(-1)
    ?.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)
const answer = async (choice: string) => {
  const { content, confirm74 } = await vi.waitUntil(card).then((found) => found!)
  resolveAsk74(confirm74!.id, choice)
  return content
}

test.each(['OK', 'Accept all'])('“%s” lets nobody watch the user before they have said yes', async (yes) => {
  label = yes
  looks = [`We build a profile of you.\n${yes}`]
  const ending = run([more])
  expect(await answer('deny')).toContain(`“${yes}” lets shop.example and others watch`)
  await ending
  expect(done).not.toContain('click')
})

test('nobody is asked about being watched where a planner that wanted to agree finds another way', async () => {
  label = 'Accept all'
  looks = [`We build a profile of you.\n${label}`]
  const ending = run([more])
  const usual = late.auxCall79!
  late.auxCall79 = async (prompt, system) => {
    if (!prompt.includes(`Not pressed: press “${label}”`)) return usual(prompt, system)
    looks = ['The red lamp costs 39 euros.']
    return JSON.stringify({ steps: [{ action: 'scroll' }] })
  }
  expect((await ending).status).toBe('completed')
  const { messages } = Object.values(state.chats).at(-1)!
  expect(messages.filter(({ confirm74 }) => confirm74)).toEqual([])
  expect(done).toEqual(['scroll'])
})

test('who says something else to a question has said neither yes nor no', async () => {
  sends = true
  looks = ['Lamps']
  const ending = run([more])
  await vi.waitUntil(card)
  const chat = Object.values(state.chats).at(-1)!
  appendChatMessage20(chat, { role: 'user', content: 'What does it cost?', ts: 5 }, 'typed')
  cancelPendingAsks74(chat.id)
  expect(await answer('deny')).toContain('Shall I let it go out?')
  expect((await ending).invalidCompletionReason14).toBe("You didn't want me to press “More”.")
  expect(sent).toEqual([])
})

test.each<[way: Asked['way'], lines: string[], told: string]>([
  ['scroll', ['Walkers’ Club', 'Who reads on is a member.'], 'Reading on'],
  ['open', ['Walkers’ Club', 'shop.example/join'], 'shop.example/join'],
  ['typing', ['Town: Chur', 'Walkers’ Club'], 'Town: Chur'],
])('after a no to what has no name the user is told what wasn’t done, and no heading: %s', async (way, lines, told) => {
  sends = true
  looks = ['Lamps']
  const asked: Asked = { way, label: '', does: 'acts', to: 'shop.example', from: '', lines }
  question = { id: 1, label: '', question: 'Shall I let it go out?', kind: 'GET', asked }
  const ending = run([more])
  await answer('deny')
  expect((await ending).declined).toEqual([told])
})

test('what was let out when the page was left is told of before it is done again', async () => {
  sends = true
  looks = ['Lamps']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    const told = await usual(path, body as never)
    return body?.action === 'answer' ? new Promise(() => {}) : told
  }) as never)
  const ending = run([more])
  await answer('allow')
  await vi.waitUntil(() => done.includes('answer'))
  for (const left of lvRt5.values()) stopRun(left)
  lvRt5.clear()
  vi.mocked(lvPost5).mockImplementation(usual)
  goOnAfterReload()
  expect(await answer('deny')).toMatch(/^I have sent this once already/)
  expect((await ending).status).toBe('partly')
  expect(sent).toHaveLength(1)
})

test('so is what has left a page that has ended since', async () => {
  sends = true
  looks = ['Lamps']
  const ending = run([more])
  await answer('allow')
  await vi.waitUntil(() => sent.length > 0)
  looks = ['Thank you', 'gone', 'Lamps']
  await vi.waitUntil(() => looks.length === 1)
  fates.clear()
  expect(await answer('deny')).toMatch(/^I have sent this once already/)
  await ending
})

test('a page that ends while the user is asked doesn’t take its task with it', async () => {
  looks = ['Lamps', 'Lamps', 'Lamps']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    // It comes up once all steps are done.
    if (body?.action === 'snapshot' && looks.length === 2) held = [question]
    if (body?.action !== 'answer') return usual(path, body as never)
    held = []
    throw Object.assign(new Error('This page was closed.'), { code: 'SESSION_GONE' })
  }) as never)
  const ending = run([{ action: 'done' }])
  await answer('allow')
  expect((await ending).failReason).not.toBe('crashed')
})

test.each([
  ['112', false],
  ['Save', true],
])(
  'a test may be handed in where its page is left: after “%s” it is made to believe that: %s',
  async (name, isLeft) => {
    label = name
    looks = ['Question 14']
    const usual = vi.mocked(lvPost5).getMockImplementation()!
    vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
      if (body?.action === 'click') looks = ['Question 14: your answer is 112']
      return usual(path, body as never)
    }) as never)
    const ending = run([more], 'Answer question 14 with 112')
    late.auxCall79 = async (prompt, system) => {
      if (system.startsWith('You plan')) return JSON.stringify({ goals: [{ desc: 'Answer it', changes: true }] })
      const end = { action: 'done', answer: 'It is 112.', proofs: [{ goal: 1, quote: 'your answer is 112' }] }
      return JSON.stringify({ steps: [prompt.includes('your answer is') ? end : more] })
    }
    await ending
    expect([done.includes('click'), done.includes('lookaway')]).toEqual([true, isLeft])
  },
)

test('what a page sends only when it is left, and the user refuses, takes the answer from nobody', async () => {
  label = 'Reserve'
  looks = ['A lamp: 39 euros']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (body?.action === 'click') looks = ['A lamp: 39 euros\nThanks, we keep one for you']
    if (body?.action === 'lookaway' && fates.size === 0) held = [question]
    return usual(path, body as never)
  }) as never)
  const questions: string[] = []
  late.askAfterTalk = async (_, text) => {
    questions.push(text)
    const claims = [...text.matchAll(/^\d+\. (.*)$/gm)].map(([, claim]) => claim!)
    const isSo = (claim: string) => !claim.startsWith('There') && (!claim.startsWith('By') || !text.includes('said no'))
    return claims.map((claim) => (isSo(claim) ? 'yes' : 'no')).join(' ')
  }
  const ending = run([more])
  late.auxCall79 = async (prompt, system) => {
    if (system.startsWith('You plan')) return JSON.stringify({ goals: [{ desc: 'Find the price of the lamp' }] })
    const end = { action: 'done', answer: 'You pay 39 euros for one.', proofs: [{ goal: 1, quote: '39 euros' }] }
    return JSON.stringify({ steps: [prompt.includes('Thanks') ? end : more] })
  }
  await answer('deny')
  expect((await ending).answer).toBe('You pay 39 euros for one.')
  expect(questions.map((text) => text.includes('we keep one'))).toEqual([true, false])
})

test.each([
  ['', false],
  [', also after a reload', true],
])(
  'what a page shows before the yes is no word of its site, and what it takes back later is told, too%s',
  async (_, isReloaded) => {
    sends = true
    looks = ['Back door: open']
    const usual = vi.mocked(lvPost5).getMockImplementation()!
    vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
      // A task of another test may still be pressing something.
      if (body?.action === 'click' && looks[0] === 'Back door: open') looks = ['Back door: locked']
      return usual(path, body as never)
    }) as never)
    late.askAfterTalk = async (_, text) =>
      [...text.matchAll(/^\d+\. (.*)$/gm)]
        .map(([, claim]) =>
          claim!.startsWith('This says that it has failed') && text.includes('jammed') ? 'yes' : 'no',
        )
        .join(' ')
    const message = await begin('Lock the back door', (prompt, system) => {
      if (isGoalPlan(system)) return { goals: [{ desc: 'Lock the back door', changes: true }] }
      const end = { action: 'done', answer: 'It is locked.', proofs: [{ goal: 1, quote: 'Back door: locked' }] }
      return { steps: [prompt.includes('Back door: locked') ? end : more] }
    })
    await answer('allow')
    const { messages } = Object.values(state.chats).at(-1)!
    const told = () => messages.filter(({ ofTask, confirm74 }) => ofTask && !confirm74).map(({ content }) => content)
    await vi.waitUntil(() => told().length === 1)
    expect(told()).toEqual(['Sent to shop.example.'])
    looks = ['Back door: jammed, still open']
    if (isReloaded) {
      expect(hasTaskLeft(Object.values(state.chats))).toBe(true)
      goOnAfterReload()
    }
    await vi.waitUntil(() => told().length === 2)
    expect(told()[1]).toBe(
      'Please check this: shop.example says something else by now. “Back door: jammed, still open”',
    )
    expect([message.lvTask!.status, lastTaken(message.lvTask!)]).toEqual(['partly', undefined])
  },
)

test('after a reload a report tells what is new since the yes, and who stops a task hears what has gone out', async () => {
  sends = true
  const page = 'Greenbasket\nYour last order, 19 December\n23 items\nAll groceries'
  looks = [page]
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (body?.action === 'answer') looks = [`${page}\nOrder GB-802 placed: £62.15`]
    return usual(path, body as never)
  }) as never)
  const goals = [{ desc: 'Order it', changes: true }]
  const quote = 'Order GB-802 placed'
  let isSlow = false
  const plan = (prompt: string, system: string) => {
    if (isGoalPlan(system)) return { goals }
    if (!prompt.includes(quote)) return { steps: [more] }
    return isSlow ? new Promise(() => {}) : { steps: [{ action: 'done', proofs: [{ goal: 1, quote }] }] }
  }
  const message = await begin('Order the same as last time', plan)
  await vi.waitUntil(card)
  for (const left of lvRt5.values()) stopRun(left)
  lvRt5.clear()
  lvActive32.clear()
  cancelPendingAsks74(state.currentChatId!)
  goOnAfterReload()
  await answer('allow')
  const { messages } = Object.values(state.chats).at(-1)!
  const told = () => messages.filter(({ ofTask, confirm74 }) => ofTask && !confirm74).map(({ content }) => content)
  await vi.waitUntil(() => told().length === 1)
  expect(told()).toEqual(['Sent to shop.example. It says: “Order GB-802 placed: £62.15”'])
  lvEndTask13(message)

  isSlow = true
  looks = [page]
  fates.clear()
  const stopped = await begin('Order it all', plan)
  await answer('allow')
  await vi.waitUntil(() => stopped.lvTask!.sent?.[0]?.shows?.length)
  lvEndTask13(stopped, 'stop')
  const last = () => Object.values(state.chats).at(-1)!.messages.at(-1)!.content
  await vi.waitUntil(() => last().startsWith('Sent to shop.example. It says: “Order GB-802 placed'))
})

test('after a reload a question tells once more what is ticked', async () => {
  sends = true
  looks = ['Emma\nTales\nMore']
  question.asked = { way: 'press', label, does: 'acts', to: 'shop.example', from: '', lines: ['Emma · Tales'] }
  const box = { tag: 'input', type: 'checkbox', text: 'Emma', value: 'checked', i: 7, x: 1, y: 1, w: 9, h: 9 }
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (...asked: Parameters<typeof lvPost5>) => {
    const found = (await usual(...asked)) as { snapshot?: { elements: object[] } }
    found.snapshot?.elements.push(box)
    return found
  }) as never)
  const goals = [{ desc: 'Renew it', changes: true }]
  await begin('Renew Emma', (_, system) => (isGoalPlan(system) ? { goals } : { steps: [more] }))
  const { content } = (await vi.waitUntil(card))!
  expect(content).toContain('☑ Emma')
  for (const left of lvRt5.values()) stopRun(left)
  lvRt5.clear()
  lvActive32.clear()
  cancelPendingAsks74(state.currentChatId!)
  goOnAfterReload()
  expect(await answer('deny')).toBe(content)
})

test('each row of a list has a button of its own', async () => {
  looks = ['Lamps']
  buttons = 5
  await run([0, 1, 2, 3, 4].map((element) => ({ action: 'click', element })))
  expect(done.filter((one) => one === 'click').length).toBeGreaterThanOrEqual(buttons)
})

test('who waits for words that come only after a yes is asked at once', async () => {
  looks = ['Lamps']
  let seen = 0
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    // The page has thought about it for a while.
    if (body?.action === 'snapshot') seen += 1
    if (seen === 4 && sent.length === 0) held = [question]
    if (body?.action === 'answer') looks = ['The lamp costs 39 euros']
    return usual(path, body as never)
  }) as never)
  const ending = run([{ action: 'waitFor', text: '39 euros' }])
  await answer('allow')
  expect((await ending).status).not.toBe('failed')
  expect(sent).toHaveLength(1)
})

test('who waits for words gets them also where the page asks its site for them again and again', async () => {
  looks = ['Looking for trains']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  let mayRest = true
  vi.mocked(lvPost5).mockImplementation((async (
    path: string,
    body?: { action?: string; task?: { mayRest?: true } },
  ) => {
    if (body?.action === 'waitready') mayRest = body.task?.mayRest === true
    // What may rest waits unread, and the page hears nothing.
    if (body?.action === 'snapshot' && !mayRest) looks = ['It leaves at 18:31']
    return usual(path, body as never)
  }) as never)
  expect((await run([{ action: 'waitFor', text: 'leaves at', timeoutMs: 1500 }])).lines).toContain(
    'Waited for "leaves at"',
  )
})

test('who reads on gets what is new there by one plan, also below a head that stays in view', async () => {
  looks = ['Lamps']
  buttons = 2
  let [times, plans] = [0, 0]
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (body?.action === 'scroll') times += 1
    if (times === 3) looks = ['The lamp costs 39 euros']
    const answer = (await usual(path, body as never)) as { snapshot?: { elements: { y: number }[] } }
    const [, row] = answer.snapshot?.elements ?? []
    if (row) row.y = 2000 - 300 * times
    return answer
  }) as never)
  const ending = run([{ action: 'scroll' }])
  const ask = late.auxCall79!
  late.auxCall79 = (prompt, system, ...more) => {
    if (system.startsWith('You drive') && !prompt.includes('39 euros')) plans += 1
    return ask(prompt, system, ...more)
  }
  await ending
  expect([times, plans]).toEqual([3, 1])
})

test('what a page sends only while the next plan is made is not done twice', async () => {
  looks = ['Lamps']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (body?.action === 'answer') looks = ['The lamp costs 39 euros.']
    return usual(path, body as never)
  }) as never)
  let plans = 0
  const ending = run([more])
  const { auxCall79 } = late
  late.auxCall79 = async (prompt, system, ...others) => {
    plans += system.startsWith('You drive') ? 1 : 0
    if (plans === 2 && sent.length === 0) held = [question]
    return auxCall79!(prompt, system, ...others)
  }
  await answer('allow')
  await ending
  expect([sent.length, done.filter((one) => one === 'click').length]).toEqual([1, 1])
})

test('where the page has given up, and can’t be pressed again, it stays open', async () => {
  sends = true
  looks = ['Lamps']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  let isOver = false
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (body?.action === 'click' && isOver) throw Object.assign(new Error('It is covered.'), { code: 'ELEMENT' })
    const told = await usual(path, body as never)
    if (body?.action !== 'answer') return told
    isOver = true
    return { ...told, came: 'again' }
  }) as never)
  const ending = run([more])
  await answer('allow')
  expect((await ending).lines).not.toContainEqual(expect.stringMatching(/fresh one|backup browser/))
})

test('a press that fails once somebody has read what it does isn’t told as done', async () => {
  sends = true
  looks = ['Lamps']
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    const told = await usual(path, body as never)
    if (body?.action !== 'answer') return told
    sends = false
    throw Object.assign(new Error('Something else lies over that control.'), { code: 'ELEMENT' })
  }) as never)
  const ending = run([more])
  await answer('allow')
  expect((await ending).lines).toContain("That didn't work: Something else lies over that control.")
})

test('only what leaves the page during a task has changed something for it, whatever numbers the page gives', async () => {
  looks = ['Lamps']
  sent = [sentAs({ id: 9 })]
  expect((await run([{ action: 'stuck', why: 'Which lamp?' }])).sent).toBeUndefined()
  const usual = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (path: string, body?: { action?: string }) => {
    if (body?.action === 'click') sent = [...sent, sentAs({ id: 3 })]
    return usual(path, body as never)
  }) as never)
  expect((await run([more])).sent).toMatchObject([{ id: 3 }])
})

test('who writes in German is asked in German', async () => {
  sends = true
  looks = ['Lamps']
  const asked = { way: 'press', label: 'Kaufen', does: 'sends', to: 'shop.example', from: '', lines: ['Name: Ann'] }
  question = { ...question, asked, isRepeated: true } as HeldSending
  const ending = run([more], 'Such bitte den Preis der Lampe und kauf sie')
  const { confirm74 } = await vi.waitUntil(card).then((found) => found!)
  expect(confirm74!.buttons.map(({ label }) => label)).toEqual(['Ja, mach es', 'Nein, nicht'])
  expect(await answer('deny')).toBe(
    '„Kaufen“ sendet dies an shop.example: Soll ich das tun?\n- „Name: Ann“\n- Die Seite schickt das von selbst immer wieder, jedes Mal mit der nächsten Zahl. Deine Antwort gilt für all das.\n- Was es kostet, steht nicht auf der Seite.',
  )
  await ending
})

test('a page that opens behind another chat is in the language of its own', async () => {
  looks = ['Lamps']
  const chat = state.chats[createChat()]!
  appendChatMessage20(chat, { role: 'user', content: 'Such bitte den Preis der Lampe', ts: 1 }, 'typed')
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2 })
  createChat()
  vi.mocked(lvPost5).mockClear()
  await lvStartTask5('https://shop.example/', message, 'Such bitte den Preis der Lampe', { chat })
  const opened = () => vi.mocked(lvPost5).mock.calls.find(([path]) => path === '/session')
  expect((await vi.waitUntil(opened))![1]).toMatchObject({ tongue: 'de' })
  lvEndTask13(message, 'stop')
})

test.each([
  ['Rye, 9.80', /^I have sent this once already/],
  ['Spelt, 11.20', /^(?!.*already)/],
])('whoever has ordered rye is asked before the next press, of “%s”', async (next, asked) => {
  sends = true
  label = 'Order'
  looks = ['Flour', 'Flour 1', 'Flour 2', 'Flour 3']
  question = {
    ...{ ...question, label, isAhead: true },
    get question() {
      return `“Order” sends this. Shall I let it go out?\n- ${sent.length > 0 ? next : 'Rye, 9.80'}`
    },
  }
  const ending = run([more, more])
  await answer('allow')
  expect(await answer('deny')).toMatch(asked)
  await ending
})

test('from the second of a kind on, one yes can do for all', async () => {
  sends = true
  looks = ['Lamps', 'Lamps 1', 'Lamps 2', 'Lamps 3', 'Lamps 4', 'Lamps 5', 'Lamps 6']
  const scroll: PlannedStep = { action: 'scroll' }
  const ending = run([more, more, more, scroll, scroll, scroll, more])
  await answer('allow')
  question.question += ' Another one.'
  const buttons = () => card()?.confirm74?.buttons.map(({ id }) => id)
  await vi.waitUntil(() => buttons()?.includes('all'))
  await answer('all')
  question.question += ' And another.'
  // Not for one that has gone out already.
  expect(await answer('deny')).toMatch(/^I have sent this once already.+And another/)
  await ending
  expect(done.filter((action) => action === 'answer').length).toBeGreaterThan(3)
})

const asks = (...lines: string[]): Partial<HeldSending> => ({
  asked: { way: 'press', label: 'More', does: 'acts', to: 'shop.example', from: '', lines },
})

test('a code that stands in the form is in no question, and in nothing that is kept', async () => {
  sends = true
  Object.assign(question, asks('Name: Ann Lee', 'Code: 913302'), { question: 'Shall I?\n- Code: 913302' })
  looks = ['Lamps']
  const server = vi.mocked(lvPost5).getMockImplementation()!
  vi.mocked(lvPost5).mockImplementation((async (...call: Parameters<typeof lvPost5>) => {
    for (const one of lvRt5.values()) one.codes = ['913302']
    return server(...call)
  }) as never)
  const ending = run([more])
  expect(await answer('allow')).toMatch(/Ann Lee.+Code: …/s)
  sends = false
  looks = ['The lamp costs 39 euros']
  const task = await ending
  expect([task.sent?.length, JSON.stringify(task)]).toEqual([1, expect.not.stringContaining('913302')])
})

test('who takes their time is asked again where the page has another price by then', async () => {
  sends = true
  Object.assign(question, asks('Total 48 €'))
  looks = ['Total 48 €']
  const ending = run([more])
  await vi.waitUntil(() => card()?.confirm74?.resolved === '')
  looks = ['Total 61 €']
  const { now } = Date
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 5000)
  expect(await answer('allow')).toMatch(/Total 48 €/)
  await vi.waitUntil(() => card()?.content.includes('61'))
  looks = ['The lamp costs 39 euros']
  sends = false
  expect(await answer('allow')).toMatch(/The page says something else by now\..+Total 61 €/s)
  vi.mocked(Date.now).mockRestore()
  expect((await ending).sent).toMatchObject([{ question: expect.stringContaining('Total 61 €') }])
})

test('where a price has changed until the question, the new one is asked about and told in the end', async () => {
  sends = true
  Object.assign(question, asks('Total 48 €'))
  looks = ['Total 48 €', 'Total 48 €', 'Total 61 €']
  const ending = run([more])
  expect(await answer('allow')).toMatch(/Total 61 €/)
  looks = ['The lamp costs 39 euros']
  sends = false
  expect((await ending).sent).toMatchObject([{ question: expect.stringContaining('Total 61 €') }])
})

test('what gets dearer each time that the user says yes is given up after two questions, and they hear why', async () => {
  sends = true
  Object.assign(question, asks('Total 48 €'))
  looks = ['Total 48 €']
  const ending = run([more, more])
  await vi.waitUntil(() => card()?.confirm74?.resolved === '')
  looks = ['Total 61 €']
  expect(await answer('allow')).toMatch(/Total 48 €/)
  await vi.waitUntil(() => card()?.content.includes('61'))
  looks = ['Total 74 €']
  expect(await answer('allow')).toMatch(/The page says something else by now\..+Total 61 €/s)
  const task = await ending
  expect([task.sent ?? [], task.risen]).toEqual([[], { what: 'More', price: '74 €' }])
  expect(sent).toHaveLength(0)
})

test('where it is known to do something, a yes to one button is for no other that is called so', async () => {
  sends = true
  Object.assign(question, { ...asks('Row 1'), isForAll: true })
  looks = ['Lamps', 'Lamps 1', 'Lamps 2', 'Lamps 3']
  const ending = run([more, more])
  expect(await answer('allow')).toMatch(/Row 1/)
  Object.assign(question, { ...asks('Row 2'), question: 'Row 2' })
  expect(await answer('deny')).toMatch(/Row 2/)
  await ending
  expect(sent).toHaveLength(1)
})

test('a yes to all of a kind is for none that takes more points', async () => {
  sends = true
  looks = ['Lamps', 'Lamps 1', 'Lamps 2', 'Lamps 3', 'Lamps 4']
  Object.assign(question, asks('Yoga, 1 credit'))
  const ending = run([more, more, more])
  await answer('allow')
  Object.assign(question, { ...asks('Judo, 1 credit'), question: 'Judo' })
  await vi.waitUntil(() => card()?.confirm74?.buttons.some(({ id }) => id === 'all'))
  await answer('all')
  Object.assign(question, { ...asks('Rowing, 60 credits'), question: 'Rowing' })
  expect(await answer('deny')).toMatch(/^(?!I have sent).*60 credits/s)
  await ending
})

test('a question with a few answers offers them, and the plan hears the one that was chosen', async () => {
  looks = ['Lamps']
  const steps: PlannedStep[] = [{ action: 'ask', why: 'Which colour?', choices: ['Red', 'Blue'] }]
  const ending = run(steps)
  const asked = () => Object.values(state.chats).flatMap(({ messages }) => messages.find(({ ask76 }) => ask76) ?? [])[0]
  const message = await vi.waitUntil(asked)
  expect(message.ask76!.choices.map(({ label }) => label)).toEqual(['Red', 'Blue'])
  steps[0] = { action: 'stuck', why: 'That is all' }
  expect(await lvFeedAnswer76(state.currentChatId!, '', message.ask76!.choices[1]!.id)).toBe(true)
  expect((await ending).instructions145).toMatchObject([{ text: 'Which colour? — Blue' }])
})

test('a question can be answered as soon as the page was loaded anew', async () => {
  looks = ['Lamps']
  const steps: PlannedStep[] = [{ action: 'ask', why: 'Which colour?' }]
  const ending = run(steps)
  const chatId = state.currentChatId!
  await vi.waitUntil(() => state.chats[chatId]!.messages.some(({ ask76 }) => ask76))
  for (const left of lvRt5.values()) stopRun(left)
  lvRt5.clear()
  lvActive32.clear()
  goOnAfterReload()
  steps[0] = { action: 'stuck', why: 'That is all' }
  expect(await lvFeedAnswer76(chatId, 'Blue', null)).toBe(true)
  expect((await ending).instructions145).toMatchObject([{ text: 'Which colour? — Blue' }])
})

test.each([
  ['has lost', true],
  ['has still to be asked for', false],
])('a task that the user’s own Chrome %s goes on in the cloud at their word', async (_, isLost) => {
  looks = ['Lamps from 39 euros']
  const chat = state.chats[createChat()]!
  const goals = [{ desc: 'Find the price of the lamp', check: { type: 'text', pattern: '39 euros' } }]
  late.auxCall79 = async (_, system) => JSON.stringify(system.startsWith('You plan') ? { goals } : { action: 'done' })
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5('https://shop.example/', message, 'Find the price', { chat, browserChoice: 'mychrome' })
  const card = () => chat.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)?.confirm74
  await vi.waitUntil(card)
  if (isLost) {
    await vi.waitUntil(() => resolveAsk74(card()!.id, 'allow'))
    await vi.waitUntil(() => message.lvTask!.endedAt14)
    expect(message.lvTask).toMatchObject({ status: 'failed', mcFailed19: true })
  }
  expect(goOnInCloud(chat.id)).toBe(true)
  await vi.waitUntil(() => message.lvTask!.status === 'completed' && message.lvTask!.endedAt14)
  expect([message.lvTask!.browserChoice19, goOnInCloud(chat.id)]).toEqual(['cloud', false])
})

/** A task whose model plans by what it is told. */
async function begin(says: string, plan: (prompt: string, system: string) => unknown): Promise<Message> {
  const chat = state.chats[createChat()]!
  late.auxCall79 = async (prompt, system) => JSON.stringify(await plan(prompt, system))
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5('https://shop.example/', message, says, { chat })
  return message
}
const isGoalPlan = (system: string) => system.startsWith('You plan')

test('of more than ten goals the others follow, also when the model has to prove the first ones', async () => {
  const numbers = Array.from({ length: 12 }, (_, place) => place + 1)
  looks = [numbers.map((number) => `Shelf ${number} holds ${number * 7} lamps.`).join('\n')]
  const goals = numbers.map((number) => ({
    desc: `Count shelf ${number}`,
    check: { type: 'text', pattern: 'Inventory' },
  }))
  const proofs = numbers.map((number, place) => ({
    goal: place + 1,
    quote: `Shelf ${number} holds ${number * 7} lamps.`,
  }))
  const message = await begin('Count the lamps on each shelf', (_, system) =>
    isGoalPlan(system) ? { goals } : { action: 'done', proofs, answer: 'I have counted 12 shelves.' },
  )
  const task = message.lvTask!
  await vi.waitUntil(() => task.endedAt14)
  expect([task.goals!.filter(({ state }) => state === 'done').length, task.goalsOverflow76]).toEqual([12, []])
  expect(task.status).toBe('completed')
})

test('what the user adds while the goals are still planned has to be done, too', async () => {
  looks = ['The red lamp costs 39 euros.']
  const goals = [{ desc: 'Find the price of the lamp', check: { type: 'text', pattern: '39 euros' } }]
  let planned: ((plan: object) => void) | undefined
  const message = await begin('Find the price of the lamp', (_, system) =>
    isGoalPlan(system) ? new Promise((goOn) => (planned = goOn)) : { action: 'stuck', why: 'No bulbs here' },
  )
  await vi.waitUntil(() => planned)
  lvFeedInstruction145(message, 'Also put two bulbs into the cart')
  planned!({ goals })
  await vi.waitUntil(() => message.lvTask!.endedAt14)
  expect(message.lvTask).toMatchObject({ status: 'failed', goals: [{}, { desc: 'Also put two bulbs into the cart' }] })
})

test.each(['ended', 'taken over'])('a task that was %s in another tab does nothing more in this one', async (how) => {
  looks = ['Lamps']
  let planned: ((plan: object) => void) | undefined
  const message = await begin('Buy the lamp', (_, system) =>
    isGoalPlan(system)
      ? { goals: [{ desc: 'Buy the lamp', check: { type: 'order', pattern: 'placed' } }] }
      : new Promise((goOn) => (planned = goOn)),
  )
  await vi.waitUntil(() => planned)
  const task = message.lvTask!
  // This is how it comes in from there.
  Object.assign(task, { gen32: task.gen32! + 1, ...(how === 'ended' && { ended: true, status: 'cancelled' }) })
  vi.mocked(lvPost5).mockClear()
  planned!({ steps: [more] })
  await vi.waitUntil(() => lvRt5.size === 0)
  const opened = vi.mocked(lvPost5).mock.calls.filter(([path]) => path === '/session' || path === '/failover')
  expect([done, opened, task.endedAt14]).toEqual([[], [], undefined])
})

test('in another browser a task begins anew, and knows what was ordered before', async () => {
  looks = ['Lamps']
  const chat = state.chats[createChat()]!
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  const goals = [
    { desc: 'Put the lamp into the cart', check: { type: 'text', pattern: 'Lamps' }, changes: true },
  ] as const
  message.lvTask = {
    ...{
      url: 'https://shop.example/',
      host: 'shop.example',
      instruction: 'Order a bulb, and put the lamp into the cart',
    },
    ...{ jobId107: 'job107-a-b', status: 'failed', mcFailed19: true, mcMode19: true, browserChoice19: 'mychrome' },
    ...{ goals: [{ ...goals[0], state: 'done' }], finalSnapUrl21: 'https://shop.example/thanks' },
    ...{
      sent: [sentAs({ weight: 'deed', question: '“Order” sends this to shop.example. Shall I let it go out?' })],
      found14: ['The lamp is in your cart.'],
    },
  }
  let told = ''
  late.auxCall79 = async (prompt) => {
    told = prompt
    return JSON.stringify({ action: 'stuck', why: 'There is no cart' })
  }
  switchToCloud(message)
  await vi.waitUntil(() => message.lvTask!.endedAt14)
  expect(told).toContain('Never do it again:\n- “Order” sends this')
  expect(message.lvTask).toMatchObject({ status: 'failed', goals: [{ state: 'pending' }] })
  expect(vi.mocked(lvPost5).mock.calls.find(([path]) => path === '/session')![1]).toMatchObject({
    url: 'https://shop.example/',
  })
  await vi.waitUntil(() => chat.messages.length > 1)
  expect(chat.messages.at(-1)!.content).toMatch(/This had gone through already: “Order”/)
})

test('in the user’s own Chrome a page that was just on its way to the next one doesn’t end the task', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {} }))
  state.myChromeExtId19 = extensionId
  const url = 'https://shop.example/'
  let reads = 0
  playExtension({
    listTabs: { ok: true, tabs: [] },
    openTab: { ok: true, tab: { id: 7, url, title: 'Shop' } },
    state: { ok: true, url, readyState: 'complete' },
    readText: () => {
      reads += 1
      if (reads < 3) return { ok: false, error: 'action_failed', detail: 'Frame with ID 0 was removed.' }
      return { ok: true, url, title: 'Shop', text: 'The red lamp costs 39 euros.', elements: [] }
    },
  })
  const chat = state.chats[createChat()]!
  const goals = [{ desc: 'Find the price of the lamp', check: { type: 'text', pattern: '39 euros' } }]
  late.auxCall79 = async (_, system) => JSON.stringify(isGoalPlan(system) ? { goals } : { action: 'done' })
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5(url, message, 'Find the price of the lamp', { chat, browserChoice: 'mychrome' })
  await vi.waitUntil(() => resolveAsk74(card()?.confirm74?.id ?? '', 'allow'))
  await vi.waitUntil(() => message.lvTask!.endedAt14)
  vi.unstubAllGlobals()
  expect([message.lvTask!.status, reads]).toEqual(['completed', 3])
})
