/*
 * Drives one browser page against a running app to follow commands from the chat into a shell and
 * back. The steps lean on each other: the second command reads the folder and variable that the
 * first one left, and the reload expects the program started before it. The model's answers are
 * laid down ahead of each message that needs them. Where the health answer says that there are no
 * sandboxes, the test ends early with the refusal alone.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { goesOnPhone, noConnection, test } from './support/app'
import { isRouting, isUnderstanding } from './support/model-server'
import { isConnected } from './support/talk'

// A model on the user's own machine is too slow to sort each message.
test.override({ settings: { MODEL_KEY: 'secret' } })

const output = (page: Page, text: string | RegExp) =>
  page.locator('.terminal-screen', { hasText: text }).last().waitFor()

async function send(page: Page, text: string): Promise<void> {
  await page.locator('#promptInput').fill(text)
  await page.locator('#sendBtn').click()
}

test('a typed command runs in the shell of its chat, what a model reads into a message waits for a yes, and a program may ask, outlives the page, and is lost with the server', async ({
  page,
  models,
  app,
  expectError,
}) => {
  await page.goto('/')
  await isConnected(page)
  const { sessions } = await page.evaluate(() => fetch('/relay/health').then((answer) => answer.json()))
  if (!sessions.enabled) {
    // The one thing to check on a machine without a sandbox is that the user hears how to get commands.
    console.warn(`This machine has no sandbox, so only the refusal is tested: ${sessions.reason}`)
    await send(page, 'run `echo hello`')
    return page.locator('.message.assistant', { hasText: 'COMMANDS=host' }).waitFor()
  }
  models.reply('It printed hello.')
  await send(page, 'run this in the terminal: mkdir -p notes && cd notes && word=hello && echo "$word"')
  // Exactly one request may have reached the model by now, and it carries the verdict of the run.
  // A further call to sort the message would make the list longer and fail here.
  await page.locator('.message.assistant', { hasText: 'It printed hello.' }).waitFor()
  // No model is needed to understand a command.
  expect(models.asked.map(({ messages }) => JSON.stringify(messages).includes('[run verdict: success'))).toEqual([true])
  // Both the variable and the folder come from the command before, so the output proves that it is
  // the same shell. The long sleep keeps the command running, so that the next press of the send
  // button stops it.
  await send(page, 'Führe `echo "$word in $PWD"; for n in 1 2 3; do echo "n$n"; done; sleep 60` aus')
  await output(page, /hello in \/home\/chat\/notes\s+n1\s+n2\s+n3/)
  await page.locator('#sendBtn').click()
  await page.locator('.message.assistant', { hasText: 'Stopped — the command was stopped' }).waitFor()

  await page.getByRole('button', { name: 'New chat' }).first().click()
  await goesOnPhone(page)
  const command = 'read -p "Your name? " name; echo "Hello $name"; while sleep 0.1; do echo tick; done'
  const terminal = { command, source: 'inferred' }
  // Routing that ends in unsure leads on to the second question, whose answer marks the command as
  // inferred. That is why a yes is asked for, and no terminal may exist before it.
  models.when(isRouting, { json: { intent: 'unsure' } })
  models.when(isUnderstanding, { json: { intent: 'terminal_command', what_user_wants: 'to know it', terminal } })
  await send(page, 'Greet me with python or so, run what you like')
  await page.locator('.command-ask').waitFor()
  expect(await page.locator('.terminal').count()).toBe(0)
  await page.locator('[data-command-yes]').click()
  await page.locator('[data-shell-text]').fill('Ann')
  await page.locator('[data-shell-text]').press('Enter')
  await output(page, 'Hello Ann')

  await page.reload()
  await output(page, /Your name\? Ann\s+Hello Ann\s+tick\s+tick/)
  await page.locator('[data-shell-stop]').click()
  // By shell convention 130 is 128 plus signal 2, an interrupt, so the endless loop was ended by
  // the stop button and not by itself.
  await output(page, '[exit 130]')

  // While the server is away, the page may ask it for what is due.
  expectError(noConnection)
  await app.restart()
  await send(page, 'run `echo again`')
  await page.locator('.message.assistant', { hasText: 'The shell restarted on a new box — send the command' }).waitFor()
})
