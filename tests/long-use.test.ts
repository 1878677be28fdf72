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

test('fifty turns in a row leave nothing behind but their words', async ({ newDevice, models }) => {
  // Half of the work would be drawing, and none of that lasts.
  const page = await newDevice({ viewport: { width: 1100, height: 300 } })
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
  await talk(1, 16)
  const all = [await held(page)]
  // What comes once, such as more of the code that the browser keeps at hand, or a notice, is no leak.
  const left = (what: keyof (typeof all)[0]) =>
    Math.min(...all.slice(1).map((one, place) => one[what] - all[place]![what]))
  // The row of a message alone has more than thirty nodes; what the browser frees later comes to some seven.
  // A turn's prompt alone is longer than its share of the heap.
  const limits = { listeners: 17, nodes: 17 * 12, heap: 17 * 20_000 }
  const leaks = () => (['listeners', 'nodes', 'heap'] as const).filter((what) => !(left(what) < limits[what]))
  // On a busy machine what comes once comes late, in one part after the other. A leak is in each of them.
  for (let from = 17; from < 50 || (leaks().length && from < 120); from += 17) {
    await talk(from, from + 16)
    all.push(await held(page))
  }
  expect(leaks(), JSON.stringify(all)).toEqual([])
})
