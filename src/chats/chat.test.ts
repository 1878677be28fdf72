/*
 * Checks how chats are created, reused, opened, pinned and dropped, by running the real chat
 * functions on a small page. Each test fills `state.chats` through `have`, calls a function and
 * then reads the state, the composer or the order of recorded calls. `state`, `session`, `late`
 * and the document are shared between tests, so state and page are set up anew before each one.
 * What is typed is simulated by setting the composer's value, which `switchChat` keeps for the
 * chat that is left.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createChat, pinChat, startBuildChat, startImagineChat, switchChat, takeToChat } from '#chats/chat'
import { newChat } from '#chats/new-chat'
import { draftOf } from '#chats/writing/composer-draft'
import { late } from '#core/late'
import { claimMainTab } from '#core/main-tab'
import type { Chat, Message } from '#core/records'
import { genStart } from '#core/running'
import { paintNow, shows } from '#core/shows'
import { openChat, session, state } from '#core/state'
import { sessionsActivePost132 } from '#relay/events'
import { freshState } from '../../tests/support/fresh-state'

// With `spy`, the real functions still run, yet a single test can replace one of them for one
// call.
vi.mock('#relay/events', { spy: true })

const said: Message = { role: 'user', content: 'hello', ts: 1 }
const composer = () => document.querySelector<HTMLTextAreaElement>('#promptInput')!

/** Chats in the order of the map; the first is open. */
function have(...chats: [title: string, fields?: Partial<Chat>][]) {
  // The title doubles as the id. `fields` is spread last, so `messages: []` replaces the default
  // message; without that a chat is never empty and so neither reused nor dropped.
  for (const [title, fields] of chats) state.chats[title] = newChat(title, { id: title, messages: [said], ...fields })
  state.currentChatId = chats[0]?.[0] ?? null
}

beforeEach(() => {
  freshState()
  document.body.innerHTML = `<div id="sidebar" class="open"></div>
    <p class="welcome-sub">This chat won't appear in your history.</p><textarea id="promptInput"></textarea>`
})

test('a new chat is stored, open and empty, and temporary mode has ended', () => {
  // "gone" is temporary and empty, so `createChat` removes it. "kept" is temporary too, but its
  // message saves it.
  have(['Talk'], ['gone', { ephemeral: true, messages: [] }], ['kept', { ephemeral: true }])
  session.isTemporary = true
  const id = createChat()
  expect(id).toMatch(/^c_\d{13}_[0-9a-z]{4}$/)
  expect(Object.keys(state.chats)).toEqual(['Talk', 'kept', id])
  expect(openChat()).toMatchObject({ id, title: 'New Chat', messages: [], channel76: 'personal' })
  expect(JSON.parse(localStorage.getItem('vexora_v6')!).currentChatId).toBe(id)
  // The placeholder is set by a painter registered through `shows`, so a paint has to come before
  // it is read.
  paintNow()
  expect([session.isTemporary, composer().placeholder]).toEqual([false, 'Message Vexora…'])
})

test('an empty open chat is taken again, without what made it special', () => {
  // Reuse does not depend on title or mode: `createChat` overwrites the title and deletes `mode`,
  // but leaves `projectId` alone.
  have(['Research', { messages: [], mode: 'research', projectId: 'p1' }])
  expect(createChat()).toBe('Research')
  expect(openChat()).toMatchObject({ title: 'New Chat', projectId: 'p1' })
  expect(openChat()).not.toHaveProperty('mode')
})

test('a new chat takes the place of an empty one that is left over, be it of another tab', () => {
  have(['Talk'], ['New Chat', { messages: [] }])
  const own = createChat('Copy of Talk')
  expect(Object.keys(state.chats)).toEqual(['Talk', own])
  expect(own).not.toBe('New Chat')
})

test('an empty chat stays for the words that are being dictated into it', () => {
  have(['New Chat', { messages: [] }], ['Talk'])
  // Registered before the hook is set, so that it is taken away even when an expectation fails;
  // later tests would otherwise see it.
  onTestFinished(() => void Object.assign(late, { isDictatedTo: undefined }))
  Object.assign(late, { isDictatedTo: (id: string) => id === 'New Chat' })
  switchChat('Talk')
  expect(Object.keys(state.chats)).toEqual(['New Chat', 'Talk'])
})

test.each([
  ['the system’s own chat', { mainChat78: true }],
  ['an archived chat', { archived: true }],
])('%s is never taken for a new conversation', (_name, fields) => {
  // The chat is open and empty, so the sweep spares it, but `canReuse` refuses it and a second
  // chat is made.
  have(['New Chat', { messages: [], ...fields }])
  expect(createChat()).not.toBe('New Chat')
})

test('opening another chat drops an unused one and brings each chat’s own text', () => {
  have(['New Chat', { messages: [] }], ['A'], ['B'])
  switchChat('A')
  expect(Object.keys(state.chats)).toEqual(['A', 'B'])
  composer().value = 'abc'
  switchChat('B')
  expect(composer().value).toBe('')
  composer().value = 'for B'
  switchChat('A')
  expect([composer().value, draftOf(state.chats.B!)]).toEqual(['abc', 'for B'])
  expect(document.querySelector('.open')).toBeNull()
  // An unknown id returns before anything is kept, removed or painted.
  switchChat('nowhere')
  expect(state.currentChatId).toBe('A')
})

test('a new chat in which something was typed waits for the user', () => {
  have(['New Chat', { messages: [] }], ['A'])
  // `switchChat` keeps this draft before it sweeps out unused chats. In the other order, the chat
  // would still count as unused and vanish with its text.
  composer().value = 'half a thought'
  switchChat('A')
  expect(createChat()).not.toBe('New Chat')
  switchChat('New Chat')
  expect(composer().value).toBe('half a thought')
})

test('a text longer than a stored draft stays whole when the user looks into another chat', () => {
  have(['A'], ['B'])
  composer().value = 'x'.repeat(25_000)
  // A is already open, so its draft is neither kept nor shown again, and the field must stay as it
  // is.
  switchChat('A')
  switchChat('B')
  switchChat('A')
  expect(composer().value).toHaveLength(25_000)
})

test.each([
  ['Imagine', {}, 'Describe an image…'],
  ['A', { build: true }, 'Describe what you want built…'],
  ['B', { mode: 'research' }, 'Research a topic…'],
  ['C', {}, 'Message Vexora…'],
] satisfies [string, Partial<Chat>, string][])(
  'the composer invites to what %s is for',
  (title, fields, invitation) => {
    // "Imagine" is recognised by its title alone, the build and research chats by their fields.
    have(['Talk'], [title, fields])
    switchChat(title)
    expect(composer().placeholder).toBe(invitation)
  },
)

test('an opened chat is seen, painted, and only then taken up again where it was left', async () => {
  // The queue is flushed in the main tab only, and "sent" is expected below.
  await claimMainTab()
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  have(['A'], ['B', { hasNew76: true, unreadAt76: 5, newOutcome149: 'failure' }], ['T', { ephemeral: true }])
  // This step comes before "resumed" and "sent". Both must still happen, because `take` guards
  // every step separately.
  vi.mocked(sessionsActivePost132).mockImplementationOnce(() => {
    throw new Error('no relay')
  })
  const calls: string[] = []
  const note = (name: string) => () => void calls.push(name)
  Object.assign(late, {
    showTyping: note('typing'),
    resumePending57: note('resumed'),
    flushQueue: note('sent'),
  })
  // The typing hook runs only for a chat that is being answered.
  genStart('B')
  shows(note('painted'))
  switchChat('B')
  expect(state.chats.B).toMatchObject({ attentionSeen172: true })
  expect(state.chats.B).not.toHaveProperty('hasNew76')
  // Steps for the opened chat run within `switchChat`, after its paint; the others wait until the
  // page has been shown.
  expect(calls).toEqual(['painted', 'typing'])
  await vi.runAllTimersAsync()
  expect(calls).toEqual(['painted', 'typing', 'resumed', 'sent'])

  session.isTemporary = true
  switchChat('T')
  expect(session.isTemporary).toBe(true)
  vi.useRealTimers()
})

test('pins are numbered in the order in which they were set', () => {
  have(['A'], ['B'], ['C'])
  // A gets 0, B gets 1, then the second call for A unpins it and deletes its number.
  for (const id of ['A', 'B', 'A']) pinChat(id)
  expect(state.chats.A).toMatchObject({ pinned: false })
  expect(state.chats.A).not.toHaveProperty('pinOrder164')
  // The highest number left is B's 1, so A gets 2 and C gets 3; the unknown id changes nothing.
  for (const id of ['A', 'C', 'nowhere']) pinChat(id)
  expect(['A', 'B', 'C'].map((id) => state.chats[id]?.pinOrder164)).toEqual([2, 1, 3])
  // The first three calls unpin everything, so numbering starts again at 0 for B.
  for (const id of ['A', 'B', 'C', 'B']) pinChat(id)
  expect(state.chats.B).toMatchObject({ pinned: true, pinOrder164: 0 })
})

test.each([
  [startImagineChat, { title: 'Imagine', mode: 'imagine' }, 'Describe an image…'],
  [startBuildChat, { title: 'New Build', build: true }, 'Describe what you want built…'],
])('%o opens a chat that is ready for its prompt', (start, fields, placeholder) => {
  have(['Talk'])
  composer().value = 'left over'
  start()
  paintNow()
  expect(openChat()).toMatchObject({ ...fields, messages: [], ephemeral: false })
  expect([composer().value, composer().placeholder, document.activeElement]).toEqual(['', placeholder, composer()])
})

test.each([
  ['imagine', false],
  [undefined, true],
] as const)('words from a screen are no topic for a chat with the mode %s', (mode, staysThere) => {
  // With a mode set, `takeToChat` first opens a chat beside this one; with `undefined` nothing is
  // spread and the words go into Talk.
  have(['Talk', mode && { mode }])
  takeToChat('Help me with a goal')
  expect([state.currentChatId === 'Talk', composer().value]).toEqual([staysThere, 'Help me with a goal'])
})
