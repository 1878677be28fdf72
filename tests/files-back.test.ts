import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { listCells } from '#files/office/change'
import { test } from './support/app'
import { answer, ask } from './support/talk'

/** Presses the button of the last file card, and gives what the browser has saved. */
async function download(page: Page): Promise<{ name: string; bytes: Buffer<ArrayBuffer> }> {
  const saving = page.waitForEvent('download')
  await page.locator('[data-dl76]').last().click()
  const saved = await saving
  return { name: saved.suggestedFilename(), bytes: readFileSync(await saved.path()) }
}

test('a workbook is attached, and after a reload comes back with a changed column', async ({ page, models }) => {
  await page.goto('/')
  await page.locator('#fileInput').setInputFiles('tests/support/files/costs.xlsx')
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  models.reply('It has 450 euros.')
  await ask(page, 'What is the total?')
  await answer(page, 'It has 450 euros.')
  await page.reload()
  models.when(({ system }) => system.startsWith('You are editing a file.'), 'C2 = 500\nC3 = 40')
  await ask(page, 'Change the third column: paint is 500, brushes are 40')
  await answer(page, 'Here is costs.xlsx with your edit')
  const { name, bytes } = await download(page)
  expect(name).toBe('costs.xlsx')
  expect(await listCells(new Blob([bytes]))).toContain('2 | Paint | 2026-03-14 | 500 | =C2/C4\n3 | Brushes |  | 40 |')
})
