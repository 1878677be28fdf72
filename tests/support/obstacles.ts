import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

declare global {
  interface Window {
    axe: { run(page: Document, options: unknown): Promise<AxeResults> }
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

/** What stands in the way of people who can't see or use the page as most do. */
export async function obstacles(page: Page): Promise<string[]> {
  await page.evaluate(axe)
  await hasComeToRest(page)
  return page.evaluate(async () => {
    // The phone's page can't be scaled: the text has a size of its own in Settings.
    const { violations } = await window.axe.run(document, { rules: { 'meta-viewport': { enabled: false } } })
    return violations.flatMap(({ id, nodes }) => {
      // A menu belongs to its button, and to no part of the page.
      const real = nodes.filter(({ html }) => id !== 'region' || !/^<\w+ [^>]*role="menu"/.test(html))
      return real.map(({ target }) => `${id}: ${target}`)
    })
  })
}
