/*
 * Speaks prepared sentences into the app and follows the text in the message field. The scripted
 * server gives back the transcripts in the order in which they are pushed, so each push belongs to
 * the next piece of speech. The first part lets a transcription fail and reloads the page; the
 * second presses Send in the middle of a sentence.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { say } from './support/speech'
import { answer } from './support/talk'

test.override({ kind: 'chromium' })
test.override({ settings: async ({ models }, use) => use({ MODEL_URL: models.url, TRANSCRIBE_URL: models.url }) })

test('what one says is written while one speaks, and no word is lost when nobody listens or the page ends', async ({
  page,
  models,
  expectError,
}) => {
  expectError(/503/)
  const composer = page.getByRole('textbox', { name: 'Message' })
  const microphone = page.getByRole('button', { name: 'Voice input' })
  await say(['We need bread and butter for the weekend.', 2, 'The train leaves at seven.', 60])
  // The first piece of speech gets its text, the second a 503. That failure is the one
  // `expectError` allows above.
  models.speech.push('We need bread and butter.', 503)
  await page.context().grantPermissions(['microphone'])
  await page.goto('/')
  await composer.fill('Hello:')
  await microphone.click()
  await expect.poll(() => composer.inputValue()).toBe('Hello: We need bread and butter.')
  // The reload must not come before this notice, which says that the unwritten speech has been
  // kept.
  await page.getByText('What you said is kept').waitFor()

  await page.reload()
  models.speech.push('The train leaves at seven.')
  const all = 'Hello: We need bread and butter. The train leaves at seven.'
  // The typed "Hello:", the first sentence and the one that had failed must all be there, in the
  // order in which they came.
  await expect.poll(() => composer.inputValue()).toBe(all)

  // What is being said when Send is pressed belongs to the message.
  await say(['Bring the tickets and the keys and the large umbrella since it may well rain all day long.', 60])
  models.speech.push('Bring the tickets.')
  // A page that is busy listens now and then only, and a look from here could miss the moment.
  const isHeard = microphone.evaluate(
    (button) =>
      new Promise<void>((heard) => {
        new MutationObserver(() => button.style.getPropertyValue('--level') === '1' && heard()).observe(button, {
          attributeFilter: ['style'],
        })
      }),
  )
  // The observer above is already watching when this click starts the microphone. Were it set up
  // afterwards, the level could have come and gone.
  await microphone.click()
  await isHeard
  await page.getByRole('button', { name: 'Send' }).click()
  await page.locator('.message.user').getByText(`${all} Bring the tickets.`).waitFor()
  await answer(page, 'scripted model')
})
