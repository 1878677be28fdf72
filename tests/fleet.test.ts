import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { noConnection } from './support/app'
import { never } from './support/model-server'
import { type ScriptedNode, testWithNodes as test } from './support/nodes'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, asksFor, isConnected, saved } from './support/talk'

const question = 'Why is the sky blue?'
const reply = 'Because air scatters blue light far more than red.'
const isQuestion = asksFor(question)

async function open(page: Page, nodes: ScriptedNode[]): Promise<void> {
  await page.goto('/')
  await expect.poll(() => nodes.every(({ asked }) => asked.includes('GET /health'))).toBe(true)
  await isConnected(page)
}

test('a node that is broken costs no answer', async ({ page, nodes, models, expectError }) => {
  expectError(/status of 503/)
  models.when(isQuestion, reply)
  await open(page, nodes)
  for (const node of nodes) node.does(503, /^POST/)
  await ask(page, question)
  await answer(page, reply)
  expect(nodes.flatMap(({ asked }) => asked).filter((request) => request.startsWith('POST'))).not.toEqual([])
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`, `assistant: ${reply}`])
})

test('a node that disappears in the middle of its answer is replaced by another', async ({
  page,
  nodes,
  models,
  expectError,
}) => {
  expectError(noConnection)
  const replies = [{ text: 'Because the sea is blue and', rest: never }, reply]
  models.when(isQuestion, () => replies.shift() ?? '')
  await open(page, nodes)
  await ask(page, question)
  await page.locator('#typing', { hasText: 'Because' }).waitFor()
  await nodes[0]!.vanish()
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`, `assistant: ${reply}`])
})

test('a node goes on with its answer while the page is closed', async ({ page, nodes, models }) => {
  models.when(isQuestion, { text: reply, pace: 300 })
  await open(page, nodes)
  await ask(page, question)
  await page.locator('#typing', { hasText: 'Because' }).waitFor()
  await page.goto('about:blank')
  await page.goto('/')
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`, `assistant: ${reply}`])
  expect(models.asked.filter(isQuestion)).toHaveLength(1)
})

test('the backup goes on at the next node when the first is gone', async ({ page, nodes, expectError }) => {
  expectError(noConnection)
  const [first, second] = nodes as [ScriptedNode, ScriptedNode]
  const stored = (node: ScriptedNode) => node.asked.filter((request) => request.startsWith('PUT')).length
  await startWith(page, [savedChat('a', ['Hello', 'Hi'])])
  await open(page, nodes)
  await expect.poll(() => stored(first)).toBeGreaterThan(0)
  await first.vanish()
  await ask(page, question)
  await expect.poll(() => stored(second), { timeout: 20_000 }).toBeGreaterThan(0)
})
