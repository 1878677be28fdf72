import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, isConnected } from './support/talk'

test('a command that was typed runs, and its real output is shown and answered from', async ({ page, models }) => {
  models.reply('It printed hello.')
  await page.goto('/')
  await isConnected(page)
  await ask(page, 'run this in the terminal: echo hel"lo" && pwd')
  await page.locator('.terminal pre', { hasText: 'hello' }).waitFor()
  await answer(page, 'It printed hello.')
  await page.screenshot({ path: '/tmp/shell/1.png' })
  expect(models.asked.length).toBe(1)
  await ask(page, 'ls -la; for i in 1 2 3 4 5 6; do echo "line $i"; sleep 0.5; done')
  await page.locator('.terminal pre', { hasText: 'line 3' }).waitFor()
  await page.screenshot({ path: '/tmp/shell/2.png' })
})
