import type { Chart } from '#documents/office/chart'
import type { Zip } from '#documents/office/office-package'
import { compileWorkbook116 } from '#documents/office/workbook'
import { lettersOf } from '#files/office/letters'
import { textOf } from '#rules/text'

/**
 * The chart of a slide with a workbook that holds its numbers: whoever presses "Edit data" finds them there. Null for one
 * that can't have any, and shows its numbers all the same.
 */
export async function withWorkbook(
  { categories = [], series = [], ...chart }: Chart,
  zip: Zip,
): Promise<{ chart: Chart; workbook: Uint8Array } | null> {
  if (categories.length === 0 || series.length === 0) return null
  const names = series.map((one, place) => textOf(one?.name) || `Series ${place + 1}`)
  const rows = categories.map((label, row) => [textOf(label), ...series.map((one) => Number(one?.values?.[row]) || 0)])
  const sheet = { name: 'Sheet1', headerRow: true, rows: [['', ...names], ...rows] }
  const made = await compileWorkbook116({ title: textOf(chart.title), sheets: [sheet] }, zip)
  if (!made.ok) return null
  const cells = (column: number) => `Sheet1!$${lettersOf(column)}$2:$${lettersOf(column)}$${rows.length + 1}`
  const read = series.map((one, place) => {
    const letters = lettersOf(place + 1)
    return { ...one, name: names[place], at: cells(place + 1), nameAt: `Sheet1!$${letters}$1` }
  })
  return { chart: { ...chart, categories, series: read, at: cells(0) }, workbook: made.bytes }
}
