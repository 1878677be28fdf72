import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { noConnection } from './support/app'
import { never, signal } from './support/model-server'
import { type ScriptedNode, testWithNodes as test } from './support/nodes'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, asksFor, isConnected, saved } from './support/talk'

const question = 'Why is the sky blue?'
const reply = 'Because air scatters blue light far more than red.'
const isQuestion = asksFor(question)

/** With the nodes at hand. One that was slow to answer the page's first call is left out for a while. */
async function open(page: Page): Promise<void> {
  await page.goto('/')
  await isConnected(page)
  await page.getByRole('button', { name: 'Settings', exact: true }).first().click()
  await page.getByRole('searchbox', { name: 'Search settings' }).fill('Service status')
  await page.getByRole('button', { name: /^Service status/ }).click()
  const status = page.getByRole('dialog', { name: 'Service status' })
  const findsBoth = async () => {
    await status.getByRole('button', { name: 'Refresh' }).click()
    await status.getByText('responded').waitFor()
    return status.getByText('2 fleet node(s) responded').isVisible()
  }
  await expect.poll(findsBoth).toBe(true)
  await status.getByRole('button', { name: 'Done' }).click()
  await page.keyboard.press('Escape')
}

test('a node that is broken costs no answer', async ({ page, nodes, models, expectError }) => {
  expectError(/status of 503/)
  models.when(isQuestion, reply)
  await open(page)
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
  await open(page)
  await ask(page, question)
  await page.locator('#typing', { hasText: 'Because' }).waitFor()
  await nodes[0]!.vanish()
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`, `assistant: ${reply}`])
})

test('a node goes on with its answer while the page is closed', async ({ page, nodes, models }) => {
  const isClosed = signal()
  models.when(isQuestion, { text: reply, rest: isClosed.given })
  await open(page)
  await ask(page, question)
  await page.locator('#typing', { hasText: 'Because' }).waitFor()
  await page.goto('about:blank')
  isClosed.give()
  await page.goto('/')
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`, `assistant: ${reply}`])
  expect(nodes.flatMap(({ asked }) => asked).filter((request) => request.startsWith('POST'))).not.toEqual([])
  expect(models.asked.filter(isQuestion)).toHaveLength(1)
})

test('the backup goes on at the next node when the first is gone', async ({ page, nodes, expectError }) => {
  expectError(noConnection)
  const keeps = (node: ScriptedNode) => node.asked.some((request) => request.startsWith('PUT'))
  await startWith(page, [savedChat('a', ['Hello', 'Hi'])])
  await open(page)
  // The one that was quicker to say that it is there.
  await expect.poll(() => nodes.some(keeps)).toBe(true)
  const [keeper, other] = (keeps(nodes[0]!) ? nodes : nodes.toReversed()) as [ScriptedNode, ScriptedNode]
  await keeper.vanish()
  other.asked.length = 0
  await ask(page, question)
  await expect.poll(() => keeps(other)).toBe(true)
})
