/*
 * Hands applyUnderstanding20 readings that are written by hand, so that no model takes part, and
 * checks what code alone decides to do with them. A test goes through dispatch as a rule: it puts
 * the user's message into the chat, acts on the reading, and returns the outcome together with
 * what the assistant has said. What the branches would call elsewhere is replaced by stubs set on
 * `late`, and effects are read from the chat, from `state` or from the reading itself. Chat and
 * generation are shared variables, made anew before each test.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Generation } from '#core/generation'
import { failureLog } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genEnd81, genStart, genStop } from '#core/running'
import { state } from '#core/state'
import type { Reading } from '#talk/latest-understanding'
import { applyUnderstanding20 } from '#understand/carry-out'
import { deedOf } from '#wishes/blocks'
import type { Understanding } from '#wishes/intents'
import { wishes } from '#wishes/table'
import type { Found, Wish } from '#wishes/wish'
import { freshState } from '../../tests/support/fresh-state'

let chat: Chat
let generation: Generation

// The order counts: the chat is entered into the state that freshState has just set up, and the
// generation is started for that chat's id.
beforeEach(() => {
  freshState()
  vi.spyOn(console, 'info').mockReturnValue()
  chat = newChat()
  state.chats[chat.id] = chat
  generation = genStart(chat.id)
})
afterEach(() => genEnd81(generation))

/**
 * The given fields come last and so win over the defaults. The default intent, question, is one
 * that may pass through all branches and still end in a bare `handled: false`, without the note
 * that nothing was done.
 */
const ok = (fields: Partial<Understanding>): Reading => ({
  understanding: { intent: 'question', what_user_wants: 'it', requirements: [], ...fields },
})

/** What the dispatcher makes of a message, and what it says of it. */
async function dispatch(text: string, reading: Reading, more: { fromUser?: boolean; background?: boolean } = {}) {
  // The id comes from the number of messages so far, so a second message after one reply becomes
  // m2 and doesn't repeat m0.
  chat.messages.push({ role: 'user', content: text, ts: 1, id20: `m${chat.messages.length}` })
  const context = { files: [], generation, background: false, fromUser: true, ...more }
  const outcome = await applyUnderstanding20(text, chat, reading, context)
  // This gathers the replies of the whole chat, not only of this call. A test that dispatches
  // twice sees the earlier replies in `said` as well.
  const said = chat.messages.filter(({ role }) => role === 'assistant').map(({ content }) => content)
  return { ...outcome, said }
}

test('a question goes on to its answer, and the chat remembers what it was', async () => {
  expect(await dispatch('Why?', ok({}))).toEqual({ handled: false, said: [] })
  expect(chat.conv20).toMatchObject({ lastUnderstanding20: { intent: 'question' }, buildAuthTurn34: { status: 'OK' } })
  expect(chat.eventLog20?.records.at(-1)).toMatchObject({ data: { title: 'reading prompt', intent: 'question' } })
})

// The intent gmail is not in the list `answered`, so when no branch takes it, actOn returns
// nothingDone and not a bare `handled: false`. The note tells the model that answers not to claim
// success.
test('what nobody can do yet is answered without a claim that it was done', async () => {
  const { handled, note, said } = await dispatch('Mail it to Ann', ok({ intent: 'gmail' }))
  expect([handled, said]).toEqual([false, []])
  expect(note).toContain('Nothing has been done')
})

test('a room does what no branch does, and says what came of it', async () => {
  const act = vi.fn(({ what }: Found) => `Packed: ${what}.`)
  // The table is shared by the whole module, so the row added here has to be taken out again.
  // onTestFinished does that even when an expectation fails.
  const table = wishes as Wish[]
  table.push({ name: 'pack', told: { what: 'a thing' }, act })
  onTestFinished(() => void table.pop())
  const { understanding } = deedOf({ wish: table.at(-1)!, found: { what: 'a lamp' }, clause: 'Pack a lamp' })
  expect(await dispatch('Pack a lamp', ok(understanding))).toMatchObject({ handled: true, said: ['Packed: a lamp.'] })
  // The understanding was made while the row was still called pack. Once the row has another name,
  // nothing answers to the old one, and the message goes back unhandled.
  table.at(-1)!.name = 'gone'
  expect(await dispatch('Pack a lamp', ok(understanding))).toMatchObject({ handled: false })
})

test('the clock answers by itself', async () => {
  // The date depends on the day the test runs, so only the beginning of the reply is compared.
  const { handled, said } = await dispatch('time?', ok({ intent: 'datetime', datetime: { which: 'tomorrow' } }))
  expect([handled, said[0]?.startsWith('Tomorrow is ')]).toEqual([true, true])
})

test('a branch that breaks is told as a failure', async () => {
  const report = vi.spyOn(failureLog, 'report').mockReturnValue()
  // A plain Error is not NotLoaded, so run throws it on to guard, which reports it once and gives
  // workFailed in place of an outcome.
  late.undoLastEdit20 = () => Promise.reject(new Error('broken'))
  expect((await dispatch('undo', ok({ intent: 'undo' }))).note).toContain('has failed')
  expect(report).toHaveBeenCalledOnce()
})

test('which change is to be undone stands in the message itself, and in none before it', async () => {
  const undo = vi.fn(async () => true)
  late.undoLastEdit20 = undo
  chat.messages.push({ role: 'user', content: 'Add our phone number', ts: 1, id20: 'm' })
  await dispatch('undo that', ok({ intent: 'undo' }))
  expect(undo).toHaveBeenCalledWith(chat, 'undo that')
})

test('Stop also ends the order of what is tried', async () => {
  // The stub stops the generation while the code is being tried, and returns false so that this
  // branch doesn't settle the message. actOn looks at `stopped` before the next branch, so the
  // rename in the same reading is not reached and the name stays empty.
  late.lvFeedCode74 = async () => {
    genStop(chat.id)
    return false
  }
  const reading = ok({ intent: 'rename_assistant', code: '4821', rename: { name: 'Ada' } })
  expect(await dispatch('4821, and your name is Ada', reading)).toEqual({ handled: false, said: [] })
  expect(state.assistantName76).toBe('')
})

test('only the user can say yes', async () => {
  const handle = vi.fn(async () => ({ handled: true }))
  late.handleVaultModelAsk87 = handle
  const yes = ok({ intent: 'terminal_approval', vaultModelAnswer87: 'yes' })
  // The same reading is sent twice and only fromUser differs. A yes that the user didn't write
  // must not even reach the handler.
  expect(await dispatch('yes', yes, { fromUser: false })).toMatchObject({ handled: false })
  expect(handle).not.toHaveBeenCalled()
  expect(await dispatch('yes', yes)).toMatchObject({ handled: true })
})

test('a model that was just chosen answers, and knows that it was', async () => {
  // The stub changes the chat's model but reports `handled: false`, so the turn still goes on to
  // an answer, with a note that tells the new model it is the one chosen.
  late.handleVaultModelAsk87 = async () => {
    chat.model76 = 'local:nova-5'
    return { handled: false }
  }
  const modelAsk87 = { action: 'use', model: 'nova', service: null } as const
  const { handled, note } = await dispatch('switch to nova', ok({ intent: 'chat', modelAsk87 }))
  expect([handled, note]).toEqual([false, expect.stringMatching(/nova-5.* that is you/)])
})

test('a search is chosen for a question, and none where a browser goes', async () => {
  const search = { query: 'x'.repeat(300) }
  // The query of 300 characters is cut to 120. The two cases below get no search: one has an
  // address in its browser field, the other has only the words "open bbc.com".
  expect((await dispatch('News?', ok({ search }))).preDetectedTools).toEqual([
    { type: 'web_search', q: 'x'.repeat(120), label: 'Searching the web…' },
  ])
  expect(await dispatch('News?', ok({ search, browser: { url: 'https://a.example' } }))).toEqual({
    handled: false,
    said: [],
  })
  expect((await dispatch('open bbc.com for me', ok({ search }))).preDetectedTools).toBeUndefined()
})

test('opening a site becomes a matter of the browser, with ten addresses at most', async () => {
  const urls = Array.from({ length: 12 }, (_, index) => `https://a.example/${index}`)
  const reading = ok({ intent: 'open_browser', browser: { urls, choice: 'cloud' } })
  await dispatch('open them', reading)
  // The branch rewrites the understanding in place, so the reading is checked and not the outcome.
  // Of the twelve addresses, those numbered 0 to 9 remain.
  expect(reading.understanding).toMatchObject({
    intent: 'browser_lifecycle',
    lifecycle: { action: 'open', urls: urls.slice(0, 10), browserChoice: 'cloud' },
  })
})

test.each([
  ['describe_write', 'A shop for lamps', {}, 'build_request'],
  ['describe_write', 'A shop for lamps', { files: [{ name: 'a.txt' }] }, 'describe_write'],
  ['describe_first', 'make me an app', {}, 'describe_first'],
] as const)('in a build chat, %s "%s" is a %s', async (intent, text, fields, settled) => {
  chat.build = true
  const reading = ok({ intent })
  // The message is pushed by hand because dispatch can't attach files to it. The context's own
  // list is empty, so the attachment is found only through the message being answered. The clone
  // gives the message files of its own, apart from the table's constant rows.
  chat.messages.push({ role: 'user', content: text, ts: 1, ...structuredClone(fields) } as never)
  await applyUnderstanding20(text, chat, reading, { files: [], generation, background: false, fromUser: true })
  expect(reading.understanding?.intent).toBe(settled)
})

test('a device is chosen by its name, and the rest of the message is not forgotten', async () => {
  state.devices150.list = [{ id: 'd1', name: 'Phone', kind: 'phone', pairedAt: 1, lastSeen: 1 }]
  await dispatch('to my phone', ok({ intent: 'question', device150: { target: 'Phone' } }))
  expect(chat.deliverTo150).toBe('d1')
  // An unknown device is named in a reply, yet the question still goes on to be answered. The
  // single entry in `said` also shows that the choice before it was made without a word.
  expect(await dispatch('to my tablet', ok({ intent: 'question', device150: { target: 'Tablet' } }))).toEqual({
    handled: false,
    said: [
      'I do not see a device called "Tablet" — your paired devices are "Phone". Pair one in Settings under Devices first.',
    ],
  })
})

test('who only chooses a device hears that, and may choose any', async () => {
  state.devices150.list = [{ id: 'd1', name: 'Ann’s phone', kind: 'phone', pairedAt: 1, lastSeen: 1 }]
  // With the intent chat the choice itself settles the message. "phone" finds "Ann’s phone", so
  // neither the full name nor its capitals are needed, and "any" removes the choice.
  const choose = (target: string) => dispatch(`to ${target}`, ok({ intent: 'chat', device150: { target } }))
  expect(await choose('phone')).toMatchObject({
    handled: true,
    said: [expect.stringContaining('Ann’s phone tells you')],
  })
  expect(chat.deliverTo150).toBe('d1')
  await choose('any')
  expect(chat.deliverTo150).toBeUndefined()
})

test('what a small model makes up changes nothing', async () => {
  // The tablet is in the reading but not in the user's words, so it is passed over in silence.
  // Names are held to the words too: "My name is Ann" speaks of the user, and "What's your name?"
  // has no Ann in it.
  expect(await dispatch('How are you?', ok({ device150: { target: 'Tablet' } }))).toEqual({ handled: false, said: [] })
  const rename = { name: 'Ann' }
  const called = (text: string) => dispatch(text, ok({ intent: 'rename_assistant', rename }))
  expect([(await called('My name is Ann')).handled, (await called("What's your name?")).handled]).toEqual([
    false,
    false,
  ])
  expect(state.assistantName76).toBe('')
  await called('Can I call you Ann?')
  expect(state.assistantName76).toBe('Ann')
})

test('a sign-in code is passed on once and kept nowhere', async () => {
  const reading = ok({ intent: 'chat', what_user_wants: 'pass on 482913', code: '482913' })
  late.lvFeedCode74 = async () => false
  expect((await dispatch('It says 482913', reading)).handled).toBe(false)
  late.lvFeedCode74 = async (_, code) => code === '482913'
  expect(await dispatch('It says 482913', reading)).toMatchObject({
    handled: true,
    said: ['Got it — I passed the code to the browser, it will carry on from there.'],
  })
  // The reply comes last, so the user's message is the one before it. The code also stood in
  // what_user_wants, so the remembered understanding and the log have to be free of it as well.
  expect(JSON.stringify([chat.messages.at(-2), chat.conv20, chat.eventLog20])).not.toContain('482913')
  // Here the digits are written with a gap, while the reading has them joined. Both title and
  // message must still be blanked.
  chat.title = '482 913'
  await dispatch('482 913', reading)
  expect([chat.title, chat.messages.at(-2)!.content]).toEqual(['[sign-in code]', '[sign-in code]'])
})

test('a code whose digits stand in a time by chance is passed on all the same', async () => {
  // The first four digits of the present time, such as 1700 out of 1700000000000, also occur in
  // the log's time stamps. Blanking the code must leave `at` a number.
  const code = String(Date.now()).slice(0, 4)
  late.lvFeedCode74 = async () => true
  expect((await dispatch(`It says ${code}`, ok({ code }))).handled).toBe(true)
  expect(chat.eventLog20?.records[0]?.at).toBeTypeOf('number')
})

test.each([
  ['[Saved logins: a.example]', '[Saved logins: a.example]'],
  ['', 'No saved logins are recorded'],
  [null, 'could not be reached'],
])('a broken question about logins is answered from %j', async (hosts, told) => {
  late.vaultHostsContext74 = async () => hosts
  const { handled, vaultToolCtx } = await dispatch('my logins?', ok({ vaultDowngraded74: true }))
  expect(handled).toBe(false)
  expect(vaultToolCtx).toContain(told)
})

test('saved logins are told by the vault, and an address in the message is read instead', async () => {
  // Each dispatch gets a new reading, since a branch may change the one it is given.
  const reading = () => ok({ intent: 'vault_query', vault_query: { operation: 'LIST', asks_for_secret: false } })
  late.answerVaultQuery20 = async () => 'a.example (ann)'
  late.readUrlDeterministic20 = async (_, address) => ({ handled: true, note: address })
  expect((await dispatch('which logins do I have?', reading())).said).toEqual(['a.example (ann)'])
  expect((await dispatch('read https://a.example', reading())).note).toBe('https://a.example')
  // An address alone is not enough: this message asks something about the page, so it goes on to
  // the ordinary answer.
  expect((await dispatch('what does the page https://a.example say of cats', reading())).handled).toBe(false)
})

// Spaces are trimmed and joined and the exclamation mark is dropped. Without a name in the reading
// it is taken from the text. A name of 41 characters is one over the limit, and one with angle
// brackets is refused too; both leave the old name as it was.
test.each([
  [{ name: ' Ada  Lovelace! ' }, 'thanks', 'Ada Lovelace'],
  [undefined, 'Change your name to Ada please', 'Ada'],
  [{ name: 'x'.repeat(41) }, '', ''],
  [{ name: 'A<b>' }, '', ''],
])('the assistant is called %j', async (rename, text, name) => {
  const { said } = await dispatch(text, ok({ intent: 'rename_assistant', rename }))
  expect(state.assistantName76).toBe(name)
  expect(said).toEqual([
    name
      ? `Done — I'll answer as ${name} from now on.`
      : "That name doesn't work as a name — give me a name of 1 to 40 characters and I'll use it.",
  ])
})

test('a question that may be an order is asked back once', async () => {
  // A finished build with a file gives "this project" something to refer to. The wish is worded as
  // an order while the intent says question, and that mismatch brings the question back; as
  // general_task it passes on.
  chat.buildJob = { status: 'done', manifest: [{ path: 'a.js' }], files: { 'a.js': '' } }
  const what_user_wants = 'Convert the app to Python'
  expect((await dispatch('Python?', ok({ what_user_wants }))).said).toEqual([
    'Did you want me to convert this project to Python, or were you just asking about it?',
  ])
  expect((await dispatch('Python?', ok({ intent: 'general_task', what_user_wants }))).handled).toBe(false)
})

test('an order about a build holds without any model', async () => {
  // The handler returns nothing, so `handled: true` comes from the branch itself.
  late.handleJobCommand20 = vi.fn(async () => undefined)
  expect((await dispatch('retry', ok({ buildOrder: { kind: 'retry' } }))).handled).toBe(true)
  expect(late.handleJobCommand20).toHaveBeenCalledOnce()
})
