/*
 * Exercises the ledger of what a user wants: how claims enter it, which of them later ones or a
 * finished build displace, and what is left as the spec. Before each test the chat is built anew
 * with four messages, m0 to m3, and the ledger grows on that chat as the calls follow one another,
 * so the order of lines within a test matters. A claim reaches the spec only when its quote stands
 * in the user message it names. The last tests need no chat: they compare and classify plain text.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  buildSpecFromLedger20,
  ledgerAdd20,
  normClaim34,
  saysWhat,
  supersedePriorBuild20,
  supersedeStalePurposes707,
  updateShaped708,
  verifyEvidence20,
  wantLedger20,
} from '#builder/plan/requirements'
import type { Chat } from '#core/records'
import type { Requirement } from '#rules/builds/requirements'
import { freshState } from '../../../tests/support/fresh-state'
import { savedChat } from '../../../tests/support/saved-state'

let chat: Chat

beforeEach(() => {
  freshState()
  chat = savedChat('c', ['A shop with a dark mode. No login.', 'I will build a shop.', 'A diary', 'Fine'])
  chat.messages.forEach((message, place) => {
    message.id20 = `m${place}`
  })
})

/**
 * The claim doubles as id and quote, so unless a quote is passed, the claim must stand word for
 * word in m0 to count as evidence.
 */
const wants = (claim: string, more: Partial<Requirement> = {}): Requirement => ({
  claim_id: claim,
  claim,
  type: 'feature',
  polarity: 'POSITIVE',
  source_message_id: 'm0',
  quote: claim,
  ...more,
})

test.each([
  [{ quote: 'dark mode' }, true],
  [{ quote: 'Dark mode' }, false],
  [{ quote: '  ' }, false],
  [{ quote: 'I will build a shop', source_message_id: 'm1' }, false],
  [{ quote: 'dark mode', source_message_id: 'gone' }, false],
])('%j is borne out by what the user said: %s', (evidence, isTrue) => {
  // Case counts, so "Dark mode" fails, and m1 holds its quote but is no message of the user's.
  expect(verifyEvidence20(chat, wants('x', evidence))).toBe(isTrue)
})

test('what is to be built is what the user has said, without what they no longer want', () => {
  expect(buildSpecFromLedger20(chat)).toBeNull()
  expect(ledgerAdd20(chat, wants('dark mode'))).toBe(true)
  expect(ledgerAdd20(chat, wants('dark mode'))).toBe(false)
  ledgerAdd20(chat, wants('shop'))
  ledgerAdd20(chat, wants('invented by a model', { quote: 'payments' }))
  // Three additions make revision 3: the repeated one is refused, while the one quoting "payments"
  // is stored and counted but left out of the spec, as m0 lacks that word.
  expect(buildSpecFromLedger20(chat)).toMatchObject({ specText: 'dark mode\nshop', revision20: 3 })
  ledgerAdd20(chat, wants('No', { claim: 'A dark-mode', polarity: 'NEGATIVE' }))
  expect(buildSpecFromLedger20(chat)?.specText).toBe('shop')
})

test.each([
  ['The To-Do App!', 'to do app'],
  ['深色模式。', '深色模式'],
  ['Für die Küche', 'für die küche'],
])('“%s” is compared as “%s”', (claim, compared) => {
  expect(normClaim34(claim)).toBe(compared)
})

test('a yes to a plan in other words changes nothing', () => {
  ledgerAdd20(chat, wants('dark mode'))
  chat.conv20 = { stagedPlan20: {} } as never
  // Id and message are both new here, so only the comparison of claims while a plan is staged can
  // refuse it.
  expect(ledgerAdd20(chat, wants('again', { claim: 'The dark mode!', source_message_id: 'm2' }))).toBe(false)
  expect(wantLedger20(chat).revision20).toBe(1)
})

test('a new build begins without the finished one, and a new purpose without the former', () => {
  ledgerAdd20(chat, wants('shop', { type: 'purpose' }))
  ledgerAdd20(chat, wants('later', { quote: 'dark mode' }))
  chat.buildJob = { status: 'building', requirements20: [wants('shop')] }
  supersedePriorBuild20(chat)
  expect(buildSpecFromLedger20(chat)?.requirements).toHaveLength(2)
  const diary = wants('diary', { type: 'purpose', source_message_id: 'm2' })
  supersedeStalePurposes707(chat, [])
  // The diary displaces the shop without being added itself, which leaves "later" alone in the
  // spec.
  supersedeStalePurposes707(chat, [diary])
  expect(buildSpecFromLedger20(chat)?.specText).toBe('later')
  chat.buildJob.status = 'done'
  // "later" is not among the built requirements, but it goes too because it shares its source, m0,
  // with the shop.
  supersedePriorBuild20(chat)
  expect(buildSpecFromLedger20(chat)).toBeNull()
})

test('another app has nothing of one that was changed since it was built', () => {
  ledgerAdd20(chat, wants('dark mode', { source_message_id: 'm0' }))
  chat.messages[3]!.buildDone = true
  const update = wants('blue', { source_message_id: 'm2' })
  chat.buildJob = { status: 'done', requirements20: [update], startedAt: chat.messages[2]!.ts }
  // The job names only m2; m0 is reached because it comes before the message marked as built and
  // is no later than the job's start.
  supersedePriorBuild20(chat)
  expect(buildSpecFromLedger20(chat)).toBeNull()
})

test('claims are the same whatever their case, signs and article', () => {
  // The third keeps its article: the leading space is trimmed only after articles are looked for.
  expect(['A Dark-Mode!', 'the dark  mode', ' a dark mode'].map(normClaim34)).toEqual([
    'dark mode',
    'dark mode',
    'a dark mode',
  ])
})

test.each([
  ...["it doesn't work", 'call it Brainy Capitals', 'the list is gone when i reload', 'Can you make it blue?'],
  ...['der Knopf geht nicht', 'ponlo en azul', 'How about a dark mode?', 'i need 10 questions not 5'],
])('"%s" changes the finished build, where a model says so', (text) => {
  expect(updateShaped708(text)).toBe(true)
})

test.each([
  'What does main.js do?',
  'Danke!',
  'looks great, thank you',
  'how does it keep the tasks',
  'Explain the code',
])('"%s" changes nothing, whatever a model says', (text) => {
  expect(updateShaped708(text)).toBe(false)
})

test.each([
  ['Build me an app', false],
  ['Ich brauche eine App', false],
  ["I don't know", false],
  ['帮我做一个应用', false],
  ['A page about me', true],
  ['Make me a to do app', true],
  ['Make a calculator', true],
  ['一个待办清单应用', true],
])('“%s” says what is to be built: %s', (text, isSaid) => {
  expect(saysWhat(text)).toBe(isSaid)
})
