/*
 * Measures how long a large text file holds up the page and how fast an answer is found in a long
 * text. Both texts repeat one paragraph and end in a sentence that occurs once, so the whole text
 * has to be gone through. Each measure waits for the splash to go and returns milliseconds, to be
 * held against its limit.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { measure } from './support/measure'

const paragraph =
  'The ferry leaves the harbour at nine — “remember the tickets”, she said 😀, and the map of the old town.\n'
const ends = 'The lease ends in May.'

measure('The longest pause while a file of 25 MB is read', { limit: 100, unit: 'ms' }, async ({ page }) => {
  const path = join(mkdtempSync(join(tmpdir(), 'vexora-')), 'notes.txt')
  // The paragraph takes 113 bytes in UTF-8, and repeat drops the fraction of 221,238.9, so the
  // file stays just under 25 MB.
  writeFileSync(path, paragraph.repeat(25_000_000 / Buffer.byteLength(paragraph)) + ends)
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  await page.waitForTimeout(3000)
  // Not awaited here: the loop ends when the file is ready, and the file is handed over only
  // below.
  const longest = page.evaluate(async () => {
    let most = 0
    const note = (list: PerformanceObserverEntryList) => {
      for (const { duration } of list.getEntries()) most = Math.max(most, duration)
    }
    // A browser reports tasks of 50 ms or more as long, so 0 comes back when there were none.
    new PerformanceObserver(note).observe({ entryTypes: ['longtask'] })
    while (!document.querySelector('#filePreview')?.textContent?.includes('✓ Ready')) {
      await new Promise((next) => setTimeout(next, 100))
    }
    return most
  })
  await page.locator('#fileInput').setInputFiles(path)
  return longest
})

measure('Finding an answer in 20 million characters', { limit: 1000, unit: 'ms' }, async ({ page }) => {
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  return page.evaluate(
    async ([text, last]) => {
      const { __retrieveFilePassages20: find } = window as unknown as {
        __retrieveFilePassages20(text: string, question: string): Promise<{ passages: string }>
      }
      // A first call outside the clock keeps one-time costs out of the result.
      await find('', '')
      // Built inside the page, so the long text need not be sent there: 105 × 190,000 is
      // 19,950,000 UTF-16 units.
      const whole = text!.repeat(190_000) + last
      const start = performance.now()
      const { passages } = await find(whole, 'When does the lease end?')
      // A quick search that misses the answer must fail rather than count as fast.
      if (!passages.includes(last!)) throw new Error('The answer is not among the passages')
      return performance.now() - start
    },
    [paragraph, ends],
  )
})
