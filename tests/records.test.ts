/*
 * Logs numbers and progress by chat and checks the sums, the saved goals and Undo. The first half
 * has to work without asking a model to understand the message, in German and in English and
 * across two tabs. The second half scripts the model's understanding, because its wording is
 * freer, and then compares the saved state with what the chat says.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { isRouting, isUnderstanding } from './support/model-server'
import { savedState } from './support/saved-state'
import { answer, ask, showsSpeed } from './support/talk'

test('numbers are logged without a model and summed up also from another tab; progress stands with its goal, and goes with Undo', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await ask(page, 'Ich bin heute 10 km gelaufen, trag das ein')
  await answer(page, 'Eingetragen – Laufen: 10 km.')
  const other = await page.context().newPage()
  await other.goto('/')
  await ask(other, 'I ran 2.5 km, log it')
  await answer(other, 'Running this week: 12.5 km')
  await other.close()
  await ask(page, 'Wie weit bin ich diese Woche gelaufen?')
  // Both tabs count into one sum, 10 + 2.5, and it is written with the comma of the language that
  // asks.
  await answer(page, 'Laufen diese Woche: 12,5 km, aus 2 Einträgen.')
  expect(models.asked.filter(isUnderstanding)).toEqual([])

  models.when(isRouting, { json: { intent: 'unsure' } })
  models.when(({ question }) => question.includes('[You order:'), 'Yes.')
  models.when(isUnderstanding, {
    json: { orders: [{ wish: 'progress', goal: 'Marathon', what: 'heute weit gekommen' }] },
  })
  // Making the goal and reporting progress are two different orders, so the first is recognised by
  // its own wording at the very end of the message. The rule above gives the progress.
  models.when(({ question }) => question.includes('make it a goal\n<<<END'), {
    json: { orders: [{ wish: 'goal', what: 'Einen Marathon laufen' }] },
  })
  await showsSpeed(page, models)
  await ask(page, 'Einen Marathon laufen, make it a goal')
  await answer(page, 'is now a goal')
  await ask(page, 'Für den Marathon bin ich heute weit gekommen')
  await answer(page, 'Eingetragen bei „Einen Marathon laufen“.')
  // One number for each goal: how many entries it has. A list of [1] is one goal with one entry,
  // and [0] after Undo shows that the entry went while the goal stayed.
  const lines = async () => (await savedState(page)).goals104.list.map(({ entries }) => entries.length)
  await expect.poll(lines).toEqual([1])
  await page
    .locator('.notice', { hasText: '„Einen Marathon laufen“ geändert' })
    .getByRole('button', { name: 'Rückgängig' })
    .click()
  await expect.poll(lines).toEqual([0])
  await ask(page, 'meine Ziele')
  await answer(page, 'Deine Ziele:\n')
})
