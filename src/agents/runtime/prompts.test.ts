/*
 * Pins down how prompt parts are ordered and joined, how a small question falls back from one
 * model to the next, and how a model's answer becomes a chat title. The tables pair an input with
 * its exact outcome, and scripted answers stand in for the models.
 */
import { expect, test, vi } from 'vitest'
import {
  assembleSystemPrompt,
  auxCallWithFallback,
  cleanTitle,
  orderPromptParts,
  type PromptPart,
  titleRaceGuard,
} from '#agents/runtime/prompts'
import { failureLog } from '#core/guard'

test('what changes least stands first in a prompt', () => {
  // "cat" and "steady" share the memory rank, and "now" and "whatever" the volatile one, so equal
  // ranks must keep the order given here. The blank part has to vanish although its tier comes
  // first.
  const parts: PromptPart[] = [
    { text: ' now ', tier: 'volatile' },
    { text: 'whatever' },
    { text: 'cat', tier: 'memory' },
    { text: 'steady', stable: true },
    { text: '  ', tier: 'agent-system' },
    { text: 'you are', tier: 'agent-system' },
  ]
  expect(orderPromptParts(parts).map(({ text }) => text.trim())).toEqual([
    'you are',
    'cat',
    'steady',
    'now',
    'whatever',
  ])
  expect(assembleSystemPrompt(parts.slice(0, 2))).toBe('now\n\nwhatever')
})

test.each([
  ['cheap answers', ['cheap', 'dear'], { cheap: ['Hi '] }, 'Hi ', ['cheap']],
  [
    'the usual one at the second try',
    ['cheap', 'dear'],
    { cheap: [' '], dear: [null, 'Hi'] },
    'Hi',
    ['cheap', 'dear', 'dear (retry)'],
  ],
  ['nobody answers', ['dear', 'dear'], {}, null, ['dear']],
  ['only a cheap one', ['cheap', ''], {}, null, ['cheap']],
])('a small question: %s', async (_, [cheap, dear], answers: Record<string, (string | null)[]>, text, tried) => {
  vi.spyOn(failureLog, 'report').mockImplementation(() => undefined)
  // Each call uses up one scripted answer. A model with none left throws, which has to count like
  // a blank answer and lead on to the next try.
  const attempt = async (model: string) => {
    const answer = answers[model]?.shift()
    if (answer === undefined) throw new Error('down')
    return answer
  }
  expect(await auxCallWithFallback(attempt, cheap!, dear!)).toMatchObject({ text, tried })
})

const words = 'wonderful '.repeat(15)

// The repeated word makes 149 characters after trimming; the cut at 100 ends just behind a word,
// so 99 remain. The run of "x" has no space to fall back to and keeps all 100.
test.each([
  ['Sure! Here is a title:\n“Trip to Rome”', 'Trip to Rome'],
  ['Here is a title: Trip to Rome', 'Trip to Rome'],
  ['[TOOL output: x] Trip to Rome', 'Trip to Rome'],
  ['Sure-fire pancakes', 'Sure-fire pancakes'],
  ['Surely not', 'Surely not'],
  ['Rückreise: Züge & Hotels', 'Rückreise: Züge & Hotels'],
  ['京都三日游', '京都三日游'],
  ['Sure!', ''],
  ['""', ''],
  [words, words.slice(0, 99)],
  ['x'.repeat(150), 'x'.repeat(100)],
])('%j names a chat "%s"', (answer, title) => {
  expect(cleanTitle(answer)).toBe(title)
})

test('a chat that the user has named meanwhile keeps its name', () => {
  const chat = { title: 'Holiday' }
  expect(titleRaceGuard(chat, 'New Chat', 'Trip to Rome')).toEqual({ ok: false, reason: 'title-changed' })
  expect(chat).toEqual({ title: 'Holiday' })
  expect(titleRaceGuard(chat, 'Holiday', '"Trip to Rome"')).toEqual({ ok: true, title: 'Trip to Rome' })
  expect(chat).toEqual({ title: 'Trip to Rome', updated: expect.any(Number) })
  expect([titleRaceGuard(null, '', 'A'), titleRaceGuard(chat, 'Trip to Rome', 'Sure!')]).toEqual([
    { ok: false, reason: 'no-chat' },
    { ok: false, reason: 'empty-title' },
  ])
})
