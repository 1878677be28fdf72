/*
 * Runs harmless echo commands from the chat while the permission for the shell is changed between
 * them. The first runs, the second is refused after `chooseForShell` has set the rule to never,
 * and the third runs once the rule is back to asking.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, isConnected } from './support/talk'

// What runs here are three words, and not every machine has a sandbox.
test.override({ settings: { COMMANDS: 'host' } })

async function chooseForShell(page: Page, rule: string): Promise<void> {
  await page.locator('[data-rail173="settings"]').click()
  await page.locator('[data-p="perms163"]').click()
  await page.getByRole('button', { name: 'everything that has ever been allowed' }).click()
  await page.getByRole('button', { name: /^Chat shell/ }).click()
  await page.getByRole('button', { name: new RegExp(`^${rule}`) }).click()
  // The tick shows that the choice has been taken over. Closing the dialog before that could let
  // the next command meet the old rule.
  await page.getByRole('button', { name: `✓ ${rule}` }).waitFor()
  await page.keyboard.press('Escape')
}

test('a permission that is taken back stops the very next command, and given again lets it run', async ({
  page,
  models,
}) => {
  models.reply('It has run.')
  await page.goto('/')
  await isConnected(page)
  await ask(page, 'run this in the terminal: echo one')
  await answer(page, 'It has run.')
  await chooseForShell(page, 'Never allow')
  await ask(page, 'run this in the terminal: echo two')
  await answer(page, 'I did not run it')
  await chooseForShell(page, 'Ask me')
  await ask(page, 'run this in the terminal: echo three')
  await page.locator('.terminal pre', { hasText: 'three' }).waitFor()
  // `count` doesn't wait, so it comes after the output of the third command has appeared; by then
  // output of the second would have had its time to show.
  expect(await page.locator('.terminal pre', { hasText: 'two' }).count()).toBe(0)
})
