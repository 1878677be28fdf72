/*
 * Runs the app with only a provider's settings, which point at the test's own model server so that
 * its requests can be inspected. A saved chat with a picture is loaded, and three questions
 * follow: one checks thoughts, key and upload, one the reuse of the uploaded file after a reload,
 * and one the message for a refused payment.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { signal } from './support/model-server'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, asksFor } from './support/talk'

const picture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test.describe('with nothing but the key of a provider', () => {
  test.override({
    settings: async ({ models }, use) =>
      use({ MODEL_URL: '', DEEPSEEK_URL: models.url, DEEPSEEK_KEY: 'sk-hidden', DEEPSEEK_FILES: 'on' }),
  })

  test('it answers with its thoughts, sees a picture that was sent before, and says why it fails', async ({
    page,
    models,
    expectError,
  }) => {
    const chat = savedChat('one', ['Look at this', 'A cat.'])
    chat.messages[0]!.files = [{ name: 'cat.png', dataUrl: picture }]
    await startWith(page, [chat])
    const isSeen = signal()
    // The reply is held back at `rest` until the signal is given, which leaves time to see its
    // beginning in `#typing`. Giving the signal earlier could let the answer finish before that
    // check.
    const reply = { thoughts: 'Fur counts', text: 'It is grey all over.', rest: isSeen.given }
    models.when(asksFor('Which colour is it?'), reply)
    await page.goto('/')
    await ask(page, 'Which colour is it?')
    await page.locator('#typing', { hasText: 'It is' }).waitFor()
    isSeen.give()
    await answer(page, 'It is grey all over.')
    const asked = models.asked.find(asksFor('Which colour is it?'))!
    expect(asked.headers['x-api-key']).toBe('sk-hidden')
    expect(asked.messages[0]?.content).toContainEqual({ type: 'image', source: expect.anything() })
    // The picture went up once as a file of its own. After the reload the list must still have one
    // entry, and the next question refers to that file by its id.
    expect(models.files).toEqual(['cat.png'])
    expect(await page.getByText('No language model is connected yet.').count()).toBe(0)

    // The device remembers that the provider has the picture.
    await page.reload()
    models.when(asksFor('And its nose?'), 'Pink.')
    await ask(page, 'And its nose?')
    await answer(page, 'Pink.')
    expect(models.files).toHaveLength(1)
    expect(JSON.stringify(models.asked.find(asksFor('And its nose?'))!.messages)).toContain('"file_id":"file-1"')

    expectError(/402/)
    // Status 402 stands for a payment that is required, and the user should read that as a plain
    // sentence about the account.
    models.when(({ question }) => question.includes('And its eyes?'), { status: 402 })
    await ask(page, 'And its eyes?')
    await answer(page, 'Your account at DeepSeek has nothing left to spend.')
  })
})
