import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask } from './support/talk'

/** What the page still holds once nothing of a chat is to be seen. */
async function held(page: Page): Promise<{ heap: number; listeners: number; nodes: number }> {
  await page.locator('#chatsPanelNew175').click()
  await page.locator('#welcome').waitFor()
  const tools = await page.context().newCDPSession(page)
  await tools.send('Performance.enable')
  const collected = async () => {
    await tools.send('HeapProfiler.collectGarbage')
    const { metrics } = await tools.send('Performance.getMetrics')
    const value = (name: string) => metrics.find((metric) => metric.name === name)!.value
    return { heap: value('JSHeapUsedSize'), listeners: value('JSEventListeners'), nodes: value('Nodes') }
  }
  // Of messages that are no longer shown, each round finds only the next one free.
  let [before, now] = [await collected(), await collected()]
  while (now.nodes < before.nodes - 10) [before, now] = [now, await collected()]
  await tools.detach()
  return now
}

test.override({ moves: true })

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
  await talk(1, 15)
  const all = [await held(page)]
  for (const from of [16, 33, 50]) {
    await talk(from, from + 16)
    all.push(await held(page))
  }
  // What comes once, such as more of the code that the browser keeps at hand, or a notice, is no leak.
  const left = (what: keyof (typeof all)[0]) =>
    Math.min(...all.slice(1).map((one, place) => one[what] - all[place]![what]))
  expect(left('listeners')).toBeLessThan(17)
  // The row of a message alone has more than thirty. What the browser frees later comes to some seven.
  expect(left('nodes')).toBeLessThan(17 * 12)
  // A turn's prompt alone is longer than this share of it.
  expect(left('heap')).toBeLessThan(17 * 20_000)
})
