import { expect, test } from 'vitest'
import { lvFeedAnswer76 } from '#browser/run/answers'
import { readInside } from '#browser/run/as-user'
import type { Job } from '#browser/run/one-run'
import { parkBefore, pressByItself, waitForUser, wallIn, yieldTo } from '#browser/run/only-the-user'
import { controls, pageOf } from '#browser/task/judging.fixture'
import { lvActive32 } from '#browser/task/latest'
import { lvRt5 } from '#browser/task/runs'
import { handTo, newRun, type Snapshot } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { offer } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { asNobody } from '#rules/pages/browser-profiles'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

test.each([
  ['Use your passkey to confirm it’s really you', '', 'passkey'],
  ['Verwende deinen Sicherheitsschlüssel', '', 'passkey'],
  ['Sign in to Shop\nUse your passkey instead', 'input', null],
  [`Your passkey and you\n${'A passkey takes the place of a password. '.repeat(30)}`, '', null],
  ['Lamps from 39 euros', '', null],
])('what only the user can do in a page: %s', (text, tag, wall) => {
  const elements = [{ i: 0, tag: 'button', text: 'Continue' }, ...(tag ? [{ i: 1, tag, text: 'E-mail' }] : [])]
  const page = { url: 'https://shop.example/', title: '', headings: [], walls: {}, text, elements }
  expect(wallIn(page as unknown as Snapshot)).toBe(wall)
})

test.each([
  ['/', 'Sign in\nWelcome back.', ['Sign in'], true, 'sign-in'],
  [
    '/blogindex',
    'Our pool\nOpen from nine to five each day.\nChildren swim for free on Sundays.',
    ['Our pool', 'Prices'],
    false,
    null,
  ],
  [
    '/authors/ann',
    'Ann Lee\nShe has written four books so far.\nThe last one is about the sea.',
    ['Ann Lee', 'Books'],
    false,
    null,
  ],
  [
    '/user/login',
    'Our pool\nOpen from nine to five each day.\nChildren swim for free.',
    ['Our pool', 'Prices'],
    true,
    'sign-in',
  ],
])('at %s “%s” is a wall only where one has to sign in to go on: %j', (path, text, headings, password, wall) => {
  const page = {
    url: `https://club.example${path}`,
    title: '',
    headings,
    walls: { login: true, password },
    text,
    elements: [],
  }
  expect(wallIn(page as unknown as Snapshot)).toBe(wall)
})

test.each([
  ['Als Gast bestellen', null],
  ['Continue as a guest', null],
  ['Continuer sans compte', null],
  ['Comprar como invitado', null],
  ['Fortsæt uden konto', null],
  ['Zamów bez rejestracji', null],
  ['Our guest rooms', 'sign-in'],
  ['Anmelden', 'sign-in'],
  ['I have no password any more', 'sign-in'],
])('before a till with “%s” beside its sign-in: %s', (label, wall) => {
  const page = pageOf('Kasse\nIch habe ein Konto', { elements: controls('input', `a ${label}`) })
  Object.assign(page, { walls: { ...page.walls, login: true, password: true } })
  expect(wallIn(page)).toBe(wall)
})

test.each([
  ['Your next box comes on Thursday', 'Skip', 'Recipes'],
  ['You have answered 12 of 20 questions', 'Finish', 'Question 13'],
  [
    'Your doctor proposes a personalised therapy. For that our partner clinic needs your consent to use your results.',
    'Decline',
    'I agree',
  ],
  ['We use cookies.\nOK\nAnn invites you to her team', 'Decline', 'Accept'],
])('“%s”: “%s” is pressed for nobody alone before a task is planned there', async (text, label, other) => {
  const page = pageOf(text, { elements: controls(`a ${label}`, `a ${other}`) })
  const pressedAs = async (profile77?: string) => {
    const pressed = new Map<string, number>()
    const task: BrowserTask = { status: 'working', profile77 }
    const message = { role: 'assistant', content: '', lvTask: task } as Message
    await pressByItself({ message, task, run: newRun(), pressed } as unknown as Job, page)
    return [...pressed.keys()]
  }
  expect(await pressedAs('shared:nobody')).toEqual([`${page.url} ${label}`])
  expect([await pressedAs('shared'), await pressedAs()]).toEqual([[], []])
  // Their own link knows them as well.
  Object.assign(page, { url: `${page.url}/v/8f3ac01b77` })
  expect(await pressedAs('shared:nobody')).toEqual([])
  Object.assign(
    page,
    pageOf(`We use cookies.\nReject all\n${text}`, { elements: controls('button Reject all', 'button Accept all') }),
  )
  expect(await pressedAs('shared')).toEqual([`${page.url} Reject all`])
})

test.each([
  ['Rooms', 8, 10, []],
  // A small shop, or the page that thanks for an order.
  ['Thank you! Your booking is BK-22.', 4, 765, []],
  ['Your name', 4, 300, ['https://shop.example/ Reject all']],
])(
  'beside “%s” and %i links, with its buttons at %i, a notice about cookies is refused at once: %j',
  async (text, count, y, atOnce) => {
    const links = Array.from({ length: count }, (_, at) => `a Room ${at}`)
    const elements = controls('button Reject all', 'button Accept all', ...links).map((one) => ({ ...one, y }))
    const page = pageOf(`We use cookies to improve our site.\nReject all Accept all\n${text}`, { elements })
    const pressed = new Map<string, number>()
    const task: BrowserTask = { status: 'working', profile77: 'shared:nobody' }
    const message = { role: 'assistant', content: '', lvTask: task } as Message
    const job = { message, task, run: newRun(), pressed } as unknown as Job
    await pressByItself(job, page)
    expect([...pressed.keys()]).toEqual(atOnce)
    // A slow model would have to read what refusing does, so else that waits until the notice is in the way.
    await pressByItself(Object.assign(job, { isInWayAt: page.url }), page)
    expect([...pressed.keys()]).toEqual([`${page.url} Reject all`])
  },
)

test('whoever clicks in the tab that a task has in their Chrome, has it until they give it back', () => {
  const task: BrowserTask = { status: 'working', mcMode19: true }
  const message = { role: 'assistant', content: '', lvTask: task } as Message
  const run = newRun()
  const job = { message, task, run } as Job
  const page = (userAt: number) => ({ userAt }) as Snapshot
  expect(yieldTo(job, page(run.since - 1))).toBe(false)
  expect(yieldTo(job, page(run.since + 1))).toBe(true)
  expect([task.status, task.wallKind77, run.owner]).toEqual(['needs-you', 'paused', 'user'])
  handTo(run, 'ai')
  expect(yieldTo(job, page(run.since))).toBe(false)
})

test('whoever says in the chat that it is done gives the page back', async () => {
  const task: BrowserTask = { jobId107: 'j', status: 'needs-you', wallKind77: 'sign-in' }
  const message = { role: 'assistant', content: '', lvTask: task } as Message
  const run = newRun()
  handTo(run, 'user')
  lvRt5.set(message, run)
  lvActive32.set('c', message)
  expect([await lvFeedAnswer76('c', 'What is left?', null), run.owner]).toEqual([false, 'user'])
  expect([await lvFeedAnswer76('c', 'ok done, your turn', null), run.owner, task.status]).toEqual([
    true,
    'ai',
    'working',
  ])
  lvRt5.clear()
  lvActive32.clear()
})

test('where the page has led once they have shown that they are human, they hear what has begun by that', async () => {
  freshState()
  openPage()
  const joined = 'Welcome, Ann. You have joined, 12 € a year.'
  offer({
    async askAfterTalk(_: unknown, question: string) {
      return question.match(/^\d+(?=: .*(?:You have joined|join our club))/gm)?.join(', ') ?? 'yes no'
    },
  })
  const chat = state.chats[createChat()]!
  const task: BrowserTask = { status: 'working', profile77: 'default' }
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask: task })
  const job = { chat, message, task, run: newRun(), passed: new Set() } as unknown as Job
  const human = pageOf('Hello Ann\nI am human', {
    walls: { password: false, login: false, captcha: true, payment: false },
  })
  expect(parkBefore(job, human)).toBe(true)
  // A sign-in comes before all that can have begun.
  readInside(job, pageOf('Sign in', { walls: { ...human.walls, captcha: false, login: true, password: true } }))
  readInside(job, pageOf(`Hello Ann\n${joined}`, { url: 'https://card.example/i/7Q' }))
  await job.readingInside
  expect(task.begun).toEqual([{ to: 'card.example', says: [joined] }])
})

test('a provider that knows them without a sign-in has begun something as its page opened, and they hear that', async () => {
  const read: string[] = []
  offer({
    async askAfterTalk(_: unknown, question: string) {
      read.push(question)
      return question.match(/^\d+(?=: .*(?:has begun|join our club))/gm)?.join(', ') ?? 'yes no'
    },
  })
  const begun = 'Your DayFlat has begun as you opened this page, 2.99 €.'
  const task: BrowserTask = { status: 'working', profile77: asNobody('default') }
  const job = { chat: { messages: [] }, task, run: newRun() } as unknown as Job
  readInside(job, pageOf(`You have 3 GB left.\n1 GB more: 2 €\n${begun}`, { url: 'https://phone.example/' }))
  readInside(job, pageOf('Whoever comes back has joined, 12 € a year.', { url: 'https://phone.example/more' }))
  await job.readingInside
  expect([task.begun, read.join().includes('2 €')]).toEqual([[{ to: 'phone.example', says: [begun] }], false])
})

test.each([
  ['https://wine.example/dinner/accept?t=kR3vQz8YtW1nPq7LkR3vQz8Y', 1],
  ['https://wine.example/dinner?page=2', undefined],
])('by the key in %s a site knows them, and what has begun as it was opened they hear: %s', async (url, times) => {
  const says = 'Thank you, Ann. We have put you down for one seat.'
  offer({
    askAfterTalk: async (_: unknown, question: string) =>
      question.match(/^\d+(?=: .*(?:put you down|join our club))/gm)?.join(', ') ?? 'yes no',
  })
  const task: BrowserTask = { status: 'working', profile77: asNobody('default'), url }
  const job = { chat: { messages: [] }, task, run: newRun() } as unknown as Job
  readInside(job, pageOf(`It begins at half past seven.\n${says}`, { url: 'https://wine.example/dinner' }))
  await job.readingInside
  expect(task.begun).toEqual(times && [{ to: 'wine.example', says: [says] }])
})

test('what the user has to do is brought into view together with its button', async () => {
  freshState()
  openPage()
  const chat = state.chats[createChat()]!
  const task: BrowserTask = { status: 'working', instruction: 'Show my invoice' }
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvTask: task })
  const view = byId('chatContainer')
  Object.defineProperty(view, 'scrollHeight', { value: 900 })
  waitForUser({ message, task, run: newRun() } as Job, 'human verification', 'This page wants to see a person.')
  await expect.poll(() => view.scrollTop).toBe(900)
})
