import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask } from './support/talk'

/** What the page still holds once nothing of a chat is to be seen. */
async function held(page: Page): Promise<{ heap: number; listeners: number; nodes: number }> {
  await page.locator('#chatsPanelNew175').click()
  await page.locator('#welcome').waitFor()
  // What follows an answer has an end as well.
  await page.waitForTimeout(3000)
  const tools = await page.context().newCDPSession(page)
  await tools.send('Performance.enable')
  for (let round = 0; round < 3; round += 1) await tools.send('HeapProfiler.collectGarbage')
  const { metrics } = await tools.send('Performance.getMetrics')
  await tools.detach()
  const value = (name: string) => metrics.find((metric) => metric.name === name)!.value
  return { heap: value('JSHeapUsedSize'), listeners: value('JSEventListeners'), nodes: value('Nodes') }
}

test('fifty turns in a row leave nothing behind but their words', async ({ page, models }) => {
  models.when(
    ({ question }) => /^Question \d+\?$/.test(question),
    ({ question }) => `This is the answer to "${question}"`,
  )
  await page.goto('/')
  const talk = async (from: number, to: number) => {
    for (let turn = from; turn <= to; turn += 1) {
      await ask(page, `Question ${turn}?`)
      await answer(page, `This is the answer to "Question ${turn}?"`)
    }
  }
  // The browser keeps more of the code at hand the longer it runs.
  await talk(1, 15)
  const before = await held(page)
  await talk(16, 65)
  const after = await held(page)
  expect(after.listeners).toBeLessThanOrEqual(before.listeners)
  expect(after.nodes - before.nodes).toBeLessThan(300)
  // A turn's prompt alone is longer than this share of it.
  expect(after.heap - before.heap).toBeLessThan(50 * 20_000)
})
