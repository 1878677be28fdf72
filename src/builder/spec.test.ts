/*
 * Pins down how long specs and prompts are shortened, and which source `buildSpecOf` prefers. The
 * texts are made of repeated letters, so that lengths can be counted exactly.
 */
import { expect, test } from 'vitest'
import { ledgerAdd20 } from '#builder/requirements'
import { buildSpecOf, condenseSpecForPlan, writerPrompt54 } from '#builder/spec'
import { newChat } from '#chats/new-chat'

// `.Start` and `.start` count as one command, in lower case.
test('a long spec keeps its commands, its beginning and its end', () => {
  const spec = `A bot. ${'a'.repeat(5000)} .Start and .help, .start again ${'z'.repeat(5000)}`
  const short = condenseSpecForPlan(spec, 4000)
  const [opening, head, marker, tail] = short.split('\n\n') as [string, string, string, string]
  expect(opening).toMatch(/: \.start, \.help$/)
  // The 2 is the blank line after the opening. The rest is shared 55 to 45 between beginning and
  // end.
  const budget = 4000 - opening.length - 2
  expect([head.length, tail.length]).toEqual([Math.floor(0.55 * budget), Math.ceil(0.45 * budget)])
  expect(marker).toMatch(/^\[.*latest.*\]$/)
  expect(spec.startsWith(head) && spec.endsWith(tail)).toBe(true)
})

// In the second row even a cap of 100 leaves 2000 characters whole.
test.each([
  [4000, 4000, 4000],
  [2000, 100, 2000],
])('a spec of %i characters with a cap of %i is kept whole', (length, cap, kept) => {
  expect(condenseSpecForPlan('x'.repeat(length), cap)).toHaveLength(kept)
})

test('what a writer is not shown is named', () => {
  // The names begin after 4000 letters, past the 3000 that are shown from the start, and so fall
  // into the omitted middle.
  const prompt = `${'a'.repeat(4000)} src/App.tsx .Help ${'z'.repeat(5000)}`
  expect(writerPrompt54(prompt).split('\n\n').slice(1, -1)).toEqual([
    expect.stringContaining('middle of the prompt omitted'),
    'Commands/features named in the omitted middle: .tsx, .help\nFiles named in the omitted middle: src/App.tsx',
  ])
  expect(writerPrompt54('x'.repeat(8001))).toMatch(
    /x{3000}\n\n.*\n\n\(nothing named in the omitted middle\)\n\nx{3000}$/,
  )
  expect(writerPrompt54('x'.repeat(8000))).toHaveLength(8000)
})

// Sources are taken away one by one, so each step shows what comes next in rank.
test('the spec of a build is the one settled last', () => {
  const chat = newChat('t', { buildJob: { convertSpec: 'to Python', zipSpec: 'the archive' } })
  expect(buildSpecOf(chat)).toBe('to Python')
  chat.buildJob = { zipSpec: 'the archive' }
  expect(buildSpecOf(chat)).toBe('the archive')
  chat.buildJob = null
  expect(buildSpecOf(chat)).toBe('')
  chat.messages.push({ role: 'user', content: 'a shop', ts: 1, id20: 'm1' })
  const said = { claim_id: 'c1', type: 'purpose', polarity: 'POSITIVE', source_message_id: 'm1', quote: 'a shop' }
  ledgerAdd20(chat, { ...said, claim: 'a shop' })
  expect(buildSpecOf(chat)).toBe('a shop')
})
