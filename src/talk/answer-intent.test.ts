import { afterEach, expect, test } from 'vitest'
import { late } from '#core/late'
import { clarifyText74, classifyIntent74, intentShape74, parseIntent74 } from '#talk/answer-intent'
import { freshState } from '../../tests/support/fresh-state'

afterEach(freshState)

test.each([
  ['Write a script that fetches the latest prices', { primary: 'writing', conflict: true, standDown: false }],
  ['Please write a poem about the sea', { primary: 'creative_writing', standDown: true, requires_live_data: false }],
  ['build me a website', { primary: 'code_generation', standDown: true }],
  ['draft a letter', { primary: 'writing', standDown: true }],
  ["what's the weather today", { primary: 'direct', conflict: false, requires_tools: null }],
  ['find something and write anything', { primary: 'direct', vague: true, conflict: true }],
  ['Find something to eat and make a list', { vague: false, conflict: false }],
  ['', { primary: 'direct', vague: false }],
])('"%s"', (message, intent) => {
  expect(intentShape74(message)).toMatchObject(intent)
})

test.each([
  ['Sure! {"primary": "research", "secondary": ["chat", "news", "mixed", "writing", "chat"]}', 'research', false],
  ['{"primary": "writing", "requires_live_data": true}', 'writing', false],
  ['{"primary": "writing", "requires_live_data": "yes"}', 'writing', true],
  ['{"primary": "news"}', undefined, undefined],
  ['I think it is research.', undefined, undefined],
])('the verdict %s', (reply, primary, standDown) => {
  const verdict = parseIntent74(reply)
  expect([verdict?.primary, verdict?.standDown]).toEqual([primary, standDown])
  expect(verdict?.secondary.length ?? 0).toBeLessThan(4)
})

test('a model settles it, and none changes nothing', async () => {
  expect(await classifyIntent74('Write about the latest prices')).toBeNull()
  late.auxCall79 = async (prompt) => (prompt.includes('<<<\nWrite it\n>>>') ? '{"primary": "code_generation"}' : '')
  expect(await classifyIntent74(' Write it ')).toMatchObject({ primary: 'code_generation', source: 'classifier74' })
})

test('the question back names the topic', () => {
  expect(clarifyText74('tell me about quantum computing.')).toContain('— for quantum computing, what should')
  expect(clarifyText74('find something')).toContain('— what should')
})
