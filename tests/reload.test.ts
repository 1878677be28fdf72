/*
 * Reloads the page at many points of a turn and checks that neither the question nor the answer is
 * lost or doubled. Each moment brings the page to one point, mostly by a scripted model that hangs
 * there, and hands it back. The shared loop then makes the model answer, reloads, and compares
 * both the screen and the saved chat. A second test does the same for messages that wait, a draft,
 * an answer that never ends and a card that asks for a yes.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { isRouting, isSuggesting, isUnderstanding, never, type ScriptedModels } from './support/model-server'
import { savedState } from './support/saved-state'
import { answer, ask, asksFor, newChat, saved } from './support/talk'

// A model on the user's own machine is too slow to sort each message.
test.override({ keepsCopy: true, settings: { MODEL_KEY: 'secret' } })

const question = 'How would I explain your name to my mother?'
const reply = 'Show her the boat, which has the same name.'
const isQuestion = asksFor(question)

/** Ten moments of a turn, in their order. Each leaves the page as it is then. */
const moments: Record<string, (page: Page, models: ScriptedModels) => Promise<unknown>> = {
  async 'in the moment of Enter'(page) {
    // On a first visit, the words are still a draft as long as the page is coming.
    await page.reload()
    await page.locator('#promptInput').fill(question)
    // Waited for before the reload is set off, or the event could pass unnoticed. The key and the
    // reload go in a single evaluate, so no round trip gives the page time to finish sending.
    const loaded = page.waitForEvent('load')
    await page.evaluate(() => {
      const key = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
      document.getElementById('promptInput')!.dispatchEvent(key)
      location.reload()
    })
    await loaded
  },
  async 'with the message on the screen'(page) {
    await ask(page, question)
    await page.locator('.message.user').waitFor()
  },
  async 'while it is sorted'(page, models) {
    // The model takes the request and stays silent, which holds the turn at this step. Once the
    // request is heard, the rule is changed back, so that sorting can finish after the reload.
    models.when(isRouting, { silent: 'before head' })
    await ask(page, question)
    await models.heard(isRouting)
    models.when(isRouting, { json: { intent: 'unsure' } })
  },
  async 'while it is being understood'(page, models) {
    models.when(isUnderstanding, { silent: 'before head' })
    await ask(page, question)
    await models.heard(isUnderstanding)
    models.when(isUnderstanding, { json: { intent: 'question', what_user_wants: 'advice' } })
  },
  async 'once a model has been asked'(page, models) {
    models.when(isQuestion, { silent: 'before head' })
    await ask(page, question)
    await models.heard(isQuestion)
  },
  async 'before the first word'(page, models) {
    models.when(isQuestion, { silent: 'after head' })
    await ask(page, question)
    await models.heard(isQuestion)
    // That a request was heard says nothing about its response, so the head gets a moment to reach
    // the page.
    await page.waitForTimeout(200)
  },
  async 'at the first word'(page, models) {
    // The text begins and then never ends, so the page can't finish the answer before it is
    // reloaded.
    models.when(isQuestion, { text: reply, rest: never })
    await ask(page, question)
    await page.locator('#typing', { hasText: 'Show' }).waitFor()
  },
  async 'in the middle of the answer'(page, models) {
    models.when(isQuestion, { text: reply, rest: never })
    await ask(page, question)
    await page.locator('#typing', { hasText: 'boat' }).waitFor()
  },
  async 'with the answer on the screen'(page, models) {
    models.when(isQuestion, reply)
    await ask(page, question)
    await answer(page, reply)
  },
  async 'while next messages are thought of'(page, models) {
    models.when(isSuggesting, { silent: 'before head' })
    await ask(page, question)
    await models.heard(isSuggesting)
  },
}

test('reloading costs no word, in whichever moment of a turn', async ({ page, models }) => {
  await page.goto('/')
  for (const [message, moment] of Object.entries(moments)) {
    // A moment may leave a rule behind that hangs. Starting anew keeps it out of the next one, and
    // an unsure sorting leads on to the understanding.
    models.reset()
    models.when(isRouting, { json: { intent: 'unsure' } })
    models.when(isUnderstanding, { json: { intent: 'question', what_user_wants: 'advice' } })
    models.when(isQuestion, reply)
    await newChat(page)
    await moment(page, models)
    // Several moments made this very question hang. From here on it is answered, so the reload is
    // what has to bring the turn to its end.
    models.when(isQuestion, reply)
    await page.reload()
    await answer(page, reply)
    // A second answer or a repeated question would come a little late. Without this pause the
    // count of two could be right for an instant and the doubling go unseen.
    await page.waitForTimeout(500)
    await expect.poll(() => page.locator('.message').allTextContents(), { message }).toHaveLength(2)
    await expect.poll(() => saved(page), { message }).toEqual([`user: ${question}`, `assistant: ${reply}`])
  }
})

test('what waits goes on waiting through reloads: messages for an answer, an answer that never ends, and a card', async ({
  page,
  models,
}) => {
  const [next, last] = ['And to my father?', 'And to my aunt?']
  models.when(asksFor(next), 'The same way.')
  models.when(asksFor(last), 'With a drawing.')
  models.when(isQuestion, { text: reply, rest: never })
  await page.goto('/')
  await ask(page, question)
  await page.locator('#typing', { hasText: 'Show' }).waitFor()
  // The first answer is still open, so both messages queue up behind it. The half thought is a
  // draft and must not be sent along with them.
  for (const text of [next, last]) await ask(page, text)
  await page.locator('#promptInput').fill('Half a thought')
  const rows = page.locator('#waitingMessages li')
  await expect.poll(() => rows.count()).toBe(2)
  // What was read stays until it is written anew.
  models.when(isQuestion, { silent: 'before head' })
  await page.reload()
  await page.locator('.message.assistant', { hasText: 'Show' }).waitFor()
  await expect.poll(() => rows.allTextContents()).toEqual([next, last].map((text) => expect.stringContaining(text)))
  expect(await page.locator('#promptInput').inputValue()).toBe('Half a thought')
  models.when(isQuestion, reply)
  await page.reload()
  // The last message is answered last, so by now the whole queue has been worked off. The saved
  // chat then alternates: even places are the user's, odd ones the assistant's.
  await answer(page, 'With a drawing.')
  const all = [question, reply, next, 'The same way.', last, 'With a drawing.']
  await expect.poll(() => saved(page)).toEqual(all.map((text, place) => `${place % 2 ? 'assistant' : 'user'}: ${text}`))
  expect([await rows.count(), await page.locator('#promptInput').inputValue()]).toEqual([0, 'Half a thought'])

  // In the end the user decides.
  models.when(isQuestion, { text: reply, rest: never })
  await newChat(page)
  await ask(page, question)
  const again = page.getByRole('button', { name: 'Try again' })
  // An answer that never ends is not started anew for ever: after some reloads the page offers the
  // button instead. How many is left open, up to 8. Each round waits for either the first word or
  // the button, so no reload comes before the page has shown where it stands.
  for (let times = 0; times < 8 && !(await again.isVisible()); times += 1) {
    await page.locator('#typing', { hasText: 'Show' }).or(again).first().waitFor()
    await page.reload()
  }
  // Has to stand before the click, or the new try would hang like the ones before.
  models.when(isQuestion, reply)
  await again.click()
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`, `assistant: ${reply}`])

  await newChat(page)
  await ask(page, 'Add milk to my shopping list')
  await answer(page, 'Shopping list')
  await ask(page, 'Delete my shopping list')
  const yes = page.locator('.confirm74 button').first()
  await yes.waitFor()
  await page.reload()
  await yes.waitFor()
  // Gives a second card the time to appear, since the reload must bring back the one that was
  // there and not add another.
  await page.waitForTimeout(1000)
  await expect.poll(() => page.locator('.confirm74').count()).toBe(1)
  expect(await page.getByText("Couldn't send.").count()).toBe(0)
  await yes.click()
  // The restored card still has to work: the yes moves the list to the trash, where its note
  // remains.
  await expect.poll(async () => (await savedState(page)).notes74.map(({ trashed }) => trashed)).toEqual([true])
})
