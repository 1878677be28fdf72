/*
 * Sets reminders by chat and lets their time come in two ways: through the relay, with two tabs
 * open, and in the page alone, with the server gone. The page runs on a fake clock, while the
 * relay's time is moved by writing into its store.
 */
import { expect } from 'vitest'
import { openStore } from '../server/store'
import { noConnection, test } from './support/app'
import { answer, ask, isConnected, saved } from './support/talk'

test('a reminder that was set by talking comes once at its time, without a model, also when the server is gone by then', async ({
  page,
  app,
  models,
  expectError,
}) => {
  expectError(noConnection)
  const comes = async () => (await saved(page)).filter((line) => line.includes('⏰')).length
  // Installed before the page loads, so that the app's own timers run on it.
  await page.clock.install()
  await page.goto('/')
  await isConnected(page)
  await ask(page, 'Erinnere mich in 1 Minute an den Tee')
  await answer(page, ': Tee.')
  expect(models.asked.map(({ question }) => question)).toEqual([])
  const other = await page.context().newPage()
  await other.goto('/')
  await answer(other, ': Tee.')
  // For the relay its time has come.
  const store = openStore(app.dataDir)
  // Puts the due time one second into the past. The fake clock can't do this, as it counts only in
  // the pages.
  store.prepare('update tasks set nextFire = ?').run(Date.now() - 1000)
  store.close()
  await Promise.all([page.reload(), other.reload()])
  for (const tab of [page, other]) await answer(tab, '⏰ Erinnerung: Tee')
  await expect.poll(comes).toBe(1)
  await other.close()

  await ask(page, 'Remind me in 10 minutes about the cake')
  await answer(page, ': The cake.')
  await page.clock.runFor(3000)
  await app.kill()
  await page.clock.fastForward('10:00')
  await answer(page, '⏰ Reminder: The cake')
  await app.restart()
  await page.clock.fastForward('02:00')
  await isConnected(page)
  // The tea and the cake make two. The server is back and two more minutes have passed, and still
  // neither was told again.
  await expect.poll(comes).toBe(2)
})
