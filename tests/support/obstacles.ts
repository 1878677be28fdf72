import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

declare global {
  interface Window {
    axe: { run(within: string, options: unknown): Promise<AxeResults> }
  }
}

/** What is on its way in or out is half transparent, and nobody could read it. */
export async function hasComeToRest(page: Page): Promise<void> {
  await page.waitForFunction(() =>
    document.getAnimations().every(({ playState, effect }) => {
      const isEndless = effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY
      return playState !== 'running' || isEndless
    }),
  )
}

/** What stands in the way of people who can't see or use the page, or the part of it that is named, as most do. */
export async function obstacles(page: Page, within = 'html', runOnly?: string[]): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe)
  await hasComeToRest(page)
  return page.evaluate(
    async ([within, runOnly]) => {
      // The phone's page can't be scaled: the text has a size of its own in Settings.
      const rules = { 'meta-viewport': { enabled: false } }
      const options = { ...(runOnly ? { runOnly } : { rules }), resultTypes: ['violations'] }
      const { violations } = await window.axe.run(within, options)
      return violations.flatMap(({ id, nodes }) => {
        // A menu belongs to its button, and to no part of the page.
        const real = nodes.filter(({ html }) => id !== 'region' || !/^<\w+ [^>]*role="menu"/.test(html))
        return real.map(({ target }) => `${id}: ${target}`)
      })
    },
    [within, runOnly] as const,
  )
}

/** The same in every look that the page can have. They differ in their colours alone. */
export async function obstaclesInAnyLook(page: Page): Promise<string[]> {
  const found = await obstacles(page)
  const now = await page.evaluate(() => document.documentElement.dataset.theme!)
  for (const look of ['', 'light', 'foryou', now]) {
    await page.evaluate((look) => document.documentElement.setAttribute('data-theme', look), look)
    if (look === now) continue
    const more = await obstacles(page, 'html', ['color-contrast', 'link-in-text-block'])
    found.push(...more.map((one) => `${look || 'dark'}: ${one}`))
  }
  return found
}
