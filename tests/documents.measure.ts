/*
 * Times two document builders inside the page, each against a limit of one second. Each
 * measurement waits until the app has published its builder on `window`, prepares its input there,
 * and returns only the milliseconds of the build.
 */
import type { Pdf116, Workbook116 } from '#documents/published'
import { measure } from './support/measure'

/**
 * Everything is optional because the builders appear some time after the page has loaded. Code may
 * count on them only after `waitForFunction`.
 */
type Page = { Vexora?: { Modules?: Partial<Outside> } }
type Outside = { Workbook116: typeof Workbook116; Pdf116: typeof Pdf116 }

measure('A workbook of 10,000 rows with formulas', { limit: 1000, unit: 'ms' }, async ({ page }) => {
  await page.goto('/')
  await page.waitForFunction(() => (window as Page).Vexora?.Modules?.Workbook116)
  return page.evaluate(async () => {
    const { Workbook116 } = (window as Page).Vexora!.Modules as Outside
    // Sheet rows count from 1 and the index from 0, so index 3 gives "Item 3", 3, 3/7 and
    // `=B4*C4`. The sum ends up in row 10,001, outside its own range.
    const rows = Array.from({ length: 10_000 }, (_, row) => [
      `Item ${row}`,
      row,
      row / 7,
      { f: `=B${row + 1}*C${row + 1}` },
    ])
    const spec = { sheets: [{ name: 'All', rows: [...rows, ['Sum', null, null, { f: '=SUM(D1:D10000)' }]] }] }
    const start = performance.now()
    const made = await Workbook116.compileWorkbook116(spec)
    // A build that fails early would look fast, so it must not yield a time.
    if (!made.ok) throw new Error(made.error)
    return performance.now() - start
  })
})

measure('A PDF of 100 pages', { limit: 1000, unit: 'ms' }, async ({ page }) => {
  await page.goto('/')
  await page.waitForFunction(() => (window as Page).Vexora?.Modules?.Pdf116)
  return page.evaluate(async () => {
    const { Pdf116 } = (window as Page).Vexora!.Modules as Outside
    const html =
      '<p>The ferry leaves the harbour at nine, she said, and the map of the old town is in the bag.</p>'.repeat(4400)
    // A small document goes first, so that what is done only once, on first use, stays out of the
    // measured time.
    await Pdf116.buildPdfFromHtml116('<p>x</p>', '')
    const start = performance.now()
    const made = await Pdf116.buildPdfFromHtml116(html, '')
    if (!made.ok || made.pages < 100) throw new Error('There are too few pages')
    return performance.now() - start
  })
})
