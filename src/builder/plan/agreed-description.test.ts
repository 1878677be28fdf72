/*
 * Checks how a long writer's prompt is shortened and which source supplies a build's description.
 */
import { expect, test } from 'vitest'
import { buildSpecOf, writerPrompt54 } from '#builder/plan/agreed-description'
import { ledgerAdd20 } from '#builder/plan/requirements'
import { newChat } from '#chats/new-chat'

test('what a writer is not shown is named', () => {
  // The text has 9019 characters, so the cut leaves out 3000 to 6019, where both names stand.
  // Slicing off the first and last part leaves the marker and the list of names.
  const prompt = `${'a'.repeat(4000)} src/App.tsx .Help ${'z'.repeat(5000)}`
  expect(writerPrompt54(prompt).split('\n\n').slice(1, -1)).toEqual([
    expect.stringContaining('middle of the prompt omitted'),
    'Commands/features named in the omitted middle: .tsx, .help\nFiles named in the omitted middle: src/App.tsx',
  ])
  // 8001 is the first length that is cut; 8000 below comes back whole.
  expect(writerPrompt54('x'.repeat(8001))).toMatch(
    /x{3000}\n\n.*\n\n\(nothing named in the omitted middle\)\n\nx{3000}$/,
  )
  expect(writerPrompt54('x'.repeat(8000))).toHaveLength(8000)
})

test('the spec of a build is the one settled last', () => {
  // The sources are taken away one by one, so each expectation shows the next in line:
  // convertSpec, zipSpec, then the ledger, which is still empty at first.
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
