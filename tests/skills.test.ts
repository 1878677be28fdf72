import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, isConnected } from './support/talk'

test('a skill is called by its name, asks where it may change something, and needs no model', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await isConnected(page)
  await page.keyboard.press('Control+k')
  await page.locator('#paletteInput103').fill('run a com')
  await page.keyboard.press('Enter')
  await page.locator('#promptInput:focus').waitFor()
  expect(await page.locator('#promptInput').inputValue()).toBe('/run-script ')
  await page.keyboard.press('Enter')
  await answer(page, 'Give me a command to run, for example: /run-script echo hello')
  await ask(page, '/run-script echo one > a.txt && cat a.txt')
  await answer(page, 'That command needs your go-ahead first')
  await page.screenshot({ path: '/tmp/guards/ask.png' })
  await page.getByRole('button', { name: 'Run it', exact: true }).click()
  await answer(page, /Ran: .*one/s)
  await page.screenshot({ path: '/tmp/guards/ran.png' })
  expect(await page.locator('#promptInput').inputValue()).toBe('')
  expect(models.asked).toEqual([])
})
