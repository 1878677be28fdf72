/*
 * Goes through what the chat can do without a model, from commands to documents, codes, pictures
 * and passwords, and then through the permissions for the shell. The order matters: models.asked
 * must still be empty after the first part, and a reply is scripted only after that. The shell
 * starts out asking, is then forbidden and is finally set back to asking.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { savedState } from './support/saved-state'
import { answer, ask, isConnected } from './support/talk'

// What runs here are a few words, and not every machine has a sandbox.
test.override({ settings: { COMMANDS: 'host' } })

async function chooseForShell(page: Page, rule: string): Promise<void> {
  await page.locator('[data-rail173="settings"]').click()
  await page.locator('[data-p="perms163"]').click()
  await page.getByRole('button', { name: 'everything that has ever been allowed' }).click()
  await page.getByRole('button', { name: /^Chat shell/ }).click()
  await page.getByRole('button', { name: new RegExp(`^${rule}`) }).click()
  // The tick shows that the choice was taken before the settings are closed.
  await page.getByRole('button', { name: `✓ ${rule}` }).waitFor()
  await page.keyboard.press('Escape')
}

test('skills, codes, pictures and passwords need no model, and a command runs as long as it is allowed', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await isConnected(page)
  await page.keyboard.press('Control+k')
  await page.locator('#paletteInput103').fill('run a com')
  await page.keyboard.press('Enter')
  await page.locator('#promptInput:focus').waitFor()
  await page.keyboard.type('echo one > a.txt && cat a.txt')
  await page.keyboard.press('Enter')
  await answer(page, 'That command needs your go-ahead first')
  await page.getByRole('button', { name: 'Run it', exact: true }).click()
  // The s flag lets the dot cross line breaks, since the output stands below the command.
  await answer(page, /Ran: .*one/s)
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('')

  await ask(page, '/render-doc # Title')
  const document = page.locator('.message.assistant h1')
  await document.filter({ hasText: 'Title' }).waitFor()
  const sent = page.locator('.message.user').last()
  await sent.hover()
  await sent.locator('[data-edit]').click()
  await sent.locator('textarea').fill('/render-doc # Other')
  // Sending an edited message must run the skill again with the new text.
  await sent.locator('textarea').press('Control+Enter')
  await document.filter({ hasText: 'Other' }).waitFor()

  await ask(page, 'Make me a QR code for https://lakes.example/ice')
  await answer(page, 'QR code for: https://lakes.example/ice')
  const picture = page.locator('.img-card img')
  // An image has a natural width of 0 until it is loaded, hence the poll.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(400)
  await ask(page, 'Draw this code as an image:\n\n```js\n// Ice\nconst thick = [15, "cm"]\n```')
  await answer(page, 'Here is your code as an image.')
  // The QR code's card is still in the chat, so the new picture is the last one.
  await expect
    .poll(() => picture.last().evaluate((image: HTMLImageElement) => image.naturalHeight))
    .toBeGreaterThan(200)
  await ask(page, 'Erstelle ein sicheres Passwort mit 20 Zeichen')
  await page.getByRole('button', { name: 'Anzeigen' }).click()
  const password = await page.locator('[data-pw40-value]').textContent()
  expect(password).toHaveLength(20)
  expect(models.asked).toEqual([])
  // The password is escaped as JSON would do it, without the outer quotes. One that contains a
  // quote or a backslash would otherwise never match the saved text, and the check would pass for
  // nothing.
  expect(JSON.stringify(await savedState(page))).not.toContain(JSON.stringify(password).slice(1, -1))
  await page.reload()
  // The password was not saved, so after a reload the chat can only say that it is gone.
  await answer(page, 'Dieses Passwort ist hier nicht mehr da')

  await page.getByRole('button', { name: 'New chat' }).first().click()
  models.reply('It has run.')
  await ask(page, 'run this in the terminal: echo one')
  await answer(page, 'It has run.')
  await chooseForShell(page, 'Never allow')
  await ask(page, 'run this in the terminal: echo two')
  await answer(page, 'I did not run it')
  await chooseForShell(page, 'Ask me')
  await ask(page, 'run this in the terminal: echo three')
  // Waiting for the third command first makes sure that the missing second one is not just slow.
  await page.locator('.terminal pre', { hasText: 'three' }).waitFor()
  expect(await page.locator('.terminal pre', { hasText: 'two' }).count()).toBe(0)
})
