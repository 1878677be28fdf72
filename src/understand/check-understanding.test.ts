/*
 * Puts hand-written and random proposals through the validator and looks at what it keeps, mends
 * or refuses. The chat is made anew before each test, because quotes and pending asks are looked
 * up in it. `check` gives the whole verdict. `checked` first fills in a valid intent and want, so
 * that only the field under test can make a difference.
 */
import { anything, assert, constantFrom, property, record } from 'fast-check'
import { beforeEach, expect, test, vi } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import type { Trace } from '#talk/trace'
import { validateUnderstanding20 } from '#understand/check-understanding'
import { fields, INTENT20 } from '#wishes/intents'

/**
 * Quotes are looked up in this text letter by letter, so its capitals and blanks matter: "No dark
 * mode" is in it, "Dark mode" is not.
 */
const said = 'Build a shop for lamps. No dark mode, please.'
let chat: Chat

beforeEach(() => {
  chat = newChat()
  chat.messages = [
    { role: 'user', content: said, ts: 1, id20: 'm1' },
    { role: 'assistant', content: 'A shop for lamps?', ts: 2, id20: 'm2' },
  ]
})

const check = (proposal: unknown, text = said) => validateUnderstanding20(proposal, text, chat)
/**
 * The proposal is spread last, so a test may still set an intent of its own. A refusal would leave
 * null here, and reading a field of it would throw.
 */
const checked = (proposal: object, text?: string) =>
  check({ intent: 'question', what_user_wants: 'a lamp', ...proposal }, text).understanding as unknown as Record<
    string,
    unknown
  >

// An array is an object too, so it gets past the first check and falls at the intent. Intents are
// compared exactly with a list: neither "Chat" nor a name that every object inherits is one.
test.each([
  [null, 'not-object'],
  ['chat', 'not-object'],
  [[], 'bad-intent'],
  [{ intent: 'Chat' }, 'bad-intent'],
  [{ intent: 'constructor' }, 'bad-intent'],
  [{ intent: 'image_gen', what_user_wants: '  ' }, 'no-want'],
  [{ intent: 'clarify', what_user_wants: 5 }, 'no-want'],
])('%j is refused: %s', (proposal, reason) => {
  expect(check(proposal)).toEqual({ ok: false, understanding: null, dropped: [], reason })
})

// Small talk and general tasks fall back on the message itself. An approval takes the want of the
// ledger, and with none on record, as here, a fixed phrase.
test.each([
  [{ intent: 'chat' }, said],
  [{ intent: 'general_task', what_user_wants: ' ' }, said],
  [{ intent: 'describe_first' }, 'describe my project first before anything is built'],
  [{ intent: 'build_authorization' }, 'the step waiting in this chat'],
  [{ intent: 'question', what_user_wants: 'the price' }, 'the price'],
])('%j wants "%s"', (proposal, want) => {
  expect(check(proposal).understanding?.what_user_wants).toBe(want)
})

// A want that only repeats the message counts as not given, and then the pending ask takes its
// place. Without one on the chat, "in euros" stays. The validator writes into what it is given,
// hence a fresh copy for each call.
test('a correction goes on with what was asked before, and nothing is made up when nothing was', () => {
  const correction = { intent: 'question', what_user_wants: 'in euros', continues_pending_ask: true }
  expect(check({ ...correction }, 'in euros').understanding?.what_user_wants).toBe('in euros')
  const before = check({ intent: 'question', what_user_wants: 'the price of the lamp' }).understanding
  transitionConversationState20(chat, { lastUnderstanding20: before })
  expect(check({ ...correction }, 'in euros').understanding?.what_user_wants).toBe('the price of the lamp')
})

/**
 * Passes the checks as soon as it has an id, which each test adds for itself.
 */
const proven = { claim: 'no dark mode', quote: 'No dark mode', source_message_id: 'm1', polarity: 'NEGATIVE' }

// The checks run in a fixed order and the first that fails gives the code, so each row breaks just
// one thing. What is no record is read as an empty one, and therefore lacks its id first. A quote
// of 4001 characters is one over the limit and counts as missing. Only a user's message can be a
// source, which m2 is not.
test.each([
  ['proven', { claim_id: 'c1', ...proven }, undefined],
  ['no record', 'no dark mode', 'MISSING_CLAIM_ID'],
  ['a blank id', { ...proven, claim_id: ' ' }, 'MISSING_CLAIM_ID'],
  ['no claim', { ...proven, claim_id: 'c1', claim: '' }, 'MISSING_CLAIM'],
  ['an endless quote', { ...proven, claim_id: 'c1', quote: 'x'.repeat(4001) }, 'MISSING_QUOTE'],
  ['the quote of an answer', { ...proven, claim_id: 'c1', source_message_id: 'm2' }, 'UNKNOWN_SOURCE_MESSAGE'],
  ['another polarity', { ...proven, claim_id: 'c1', polarity: 'positive' }, 'INVALID_POLARITY'],
  ['a quote with one blank more', { ...proven, claim_id: 'c1', quote: 'No  dark mode' }, 'QUOTE_NOT_EXACT'],
])('a requirement with %s', (_, requirement, code) => {
  const { understanding, dropped } = check({ intent: 'chat', requirements: [requirement] })
  expect(understanding?.requirements).toHaveLength(code ? 0 : 1)
  expect(dropped.map((entry) => entry.code)).toEqual(code ? [code] : [])
})

test('a requirement keeps its id to itself once it is well formed, and 50 are enough', () => {
  // The cut goes by position: c51 has index 50 and is dropped before any other check.
  const all = Array.from({ length: 51 }, (_, index) => ({ ...proven, claim_id: `c${index + 1}` }))
  expect(check({ intent: 'build_request', what_user_wants: 'a shop', requirements: all })).toMatchObject({
    ok: true,
    reason: 'dropped-requirements',
    dropped: [{ claim_id: 'c51', code: 'TOO_MANY_REQUIREMENTS' }],
    understanding: { requirements: all.slice(0, 50) },
  })
  // An id is taken only after the checks of form. The blank quote fails before that, so c1 is
  // still free for the second entry. The unproven one is well formed and fails later, at its
  // quote, so it has used up c2 and the fourth entry is a duplicate.
  const blank = { ...proven, claim_id: 'c1', quote: ' ' }
  const unproven = { ...proven, claim_id: 'c2', quote: 'Dark mode' }
  const requirements = [blank, { ...proven, claim_id: 'c1' }, unproven, { ...proven, claim_id: 'c2' }]
  expect(check({ intent: 'chat', requirements }).dropped.map(({ code }) => code)).toEqual([
    'MISSING_QUOTE',
    'QUOTE_NOT_EXACT',
    'DUPLICATE_CLAIM_ID',
  ])
})

/**
 * What a tool's arguments come to where a proposal gives nothing usable. The rows below override
 * only what they are about.
 */
const passwordTool = {
  content: null,
  code: null,
  length: 16,
  count: 1,
  lowercase: true,
  uppercase: true,
}

// Undefined means that the field is gone, null that it is kept as empty. Numbers are brought into
// range, 0 to 1 and 12.9 to 12, but the text "12" is no number and leaves the default of 16. The
// long model name has 121 characters with its blanks and 118 without, and comes back as null.
test.each([
  ['confidence', 0.99, undefined],
  ['vaultDowngraded74', true, undefined],
  ['modelAsk87', { action: 'add', model: 'x' }, { action: null, model: null, service: null }],
  ['modelAsk87', { action: 'use', model: ' GPT ' }, { action: 'use', model: 'GPT', service: null }],
  ['modelAsk87', { action: 'use', model: `${'x'.repeat(118)}   ` }, { action: 'use', model: null, service: null }],
  ['modelAsk87', 'use', undefined],
  ['modelAsk87', null, null],
  ['vaultModelAnswer87', 'maybe', undefined],
  ['vaultModelAnswer87', null, null],
  ['study91', { course: '' }, { course: null }],
  ['tool', undefined, null],
  ['tool', 'qr', null],
  ['tool', { length: 0 }, { ...passwordTool, kind: null, numbers: true, symbols: true, length: 1 }],
  ['tool', { length: 12.9, numbers: 'no' }, { ...passwordTool, kind: null, numbers: true, symbols: true, length: 12 }],
  ['tool', { length: '12' }, { ...passwordTool, kind: null, numbers: true, symbols: true }],
  ['browser', { url: ' https://a.example ', urls: 'b' }, { url: 'https://a.example' }],
])('the field "%s" with %j becomes %j', (name, sent, kept) => {
  expect(checked({ [name]: sent })[name]).toEqual(kept)
})

test('arguments for another tool are none for this one', () => {
  expect(checked({ intent: 'qr_code', tool: { kind: 'carbon' } }).tool).toMatchObject({ kind: null })
  expect(checked({ intent: 'qr_code', tool: { kind: 'qr' } }).tool).toMatchObject({ kind: 'qr' })
})

// A broken query becomes a plain question. Only one whose operation is known, as with the bad
// host, is marked as downgraded. A mark sent by the model is deleted before this step, so it can't
// be the source of the one seen here.
test.each([
  [{ operation: 'CHECK_HOST', asks_for_secret: false, host: 'a b' }, 'question', true],
  [{ operation: 'DELETE', asks_for_secret: false }, 'question', undefined],
  [{ operation: 'LIST', asks_for_secret: false }, 'vault_query', undefined],
])('saved logins: %j is a %s', (vault_query, intent, vaultDowngraded74) => {
  expect(checked({ intent: 'vault_query', vault_query })).toMatchObject({
    intent,
    ...(vaultDowngraded74 && { vaultDowngraded74 }),
  })
})

test.each([
  ["show me today's league table", 'question'],
  ["open espn.com for today's league table", 'open_browser'],
])('"%s" is a %s', (text, intent) => {
  // The user's own words decide here, not the proposal, which is the same in both rows.
  expect(checked({ intent: 'open_browser' }, text).intent).toBe(intent)
})

test('the trace tells whether a wish to describe first was spelt out', () => {
  vi.spyOn(console, 'info').mockReturnValue()
  const trace: Trace = { id: 'dft35-test', records: [] }
  for (const what_user_wants of [undefined, 'describe it']) {
    validateUnderstanding20({ intent: 'describe_first', what_user_wants }, said, chat, trace)
  }
  expect(trace.records).toMatchObject([
    { point: 'E', defaulted: true },
    { point: 'E', defaulted: false },
  ])
})

test('no proposal breaks the checks, and what they leave needs no second look', () => {
  // These two are settled apart from the table of fields, so they are added by hand.
  const names = Object.fromEntries(
    [...Object.keys(fields), 'requirements', 'isEnoughSpec'].map((name) => [name, anything()]),
  )
  // The intent is drawn from the real list; with a random one, nearly every run would end at the
  // first refusals.
  assert(
    property(record({ intent: constantFrom(...INTENT20), what_user_wants: anything(), ...names }), (proposal) => {
      const { understanding } = check(proposal)
      if (!understanding) return
      // The second check changes the understanding in place. Without this copy it would be
      // compared with itself, and always be equal.
      const once = structuredClone(understanding)
      expect(check(understanding).understanding).toEqual(once)
    }),
    { numRuns: 300 },
  )
})

// The search stays as an empty record once its query is gone, while the plain fields vanish. For a
// terminal's source, "none" is a value in its own right and is kept.
test('a field that a small model has only filled in counts as absent', () => {
  const { search, url, code } = checked({ search: { query: 'none' }, url: 'null', code: ' N/A ' })
  expect([search, url, code]).toEqual([{}, undefined, undefined])
  expect(checked({ terminal: { source: 'none' } }).terminal).toEqual({ source: 'none' })
})
