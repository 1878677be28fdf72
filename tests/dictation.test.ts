import { expect } from 'vitest'
import { test } from './support/app'
import { say, speech } from './support/speech'
import { answer, ask, asksFor, isConnected } from './support/talk'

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
  models.speech.push('We need bread and butter.', 503)
  await page.context().grantPermissions(['microphone'])
  await page.goto('/')
  await composer.fill('Hello:')
  await microphone.click()
  await expect.poll(() => composer.inputValue()).toBe('Hello: We need bread and butter.')
  await page.getByText('What you said is kept').waitFor()

  await page.reload()
  models.speech.push('The train leaves at seven.')
  const all = 'Hello: We need bread and butter. The train leaves at seven.'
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
  await microphone.click()
  await isHeard
  await page.getByRole('button', { name: 'Send' }).click()
  await page.locator('.message.user').getByText(`${all} Bring the tickets.`).waitFor()
  await answer(page, 'scripted model')
})

test('a long recording that was sent is written down to its end, also when the page is loaded again before and meanwhile', async ({
  page,
  models,
}) => {
  const buffer = await speech(['We talk about bread and butter, and about the train to Berlin. '.repeat(10)])
  models.when(asksFor('Write out what is said'), '```transcript\ntalk.wav\n```')
  models.speech.push('We talk about bread.')
  await page.goto('/')
  await isConnected(page)
  // On a slow line the message is sent before there is anything that could read the file.
  await page.route('**/*.js', () => {})
  await page.locator('#fileInput').setInputFiles({ name: 'talk.wav', mimeType: 'audio/wav', buffer })
  await ask(page, 'Write out what is said')
  await page.locator('.message.user').waitFor()
  expect(models.listened).toBe(0)
  await page.unroute('**/*.js')
  await page.reload()
  await expect.poll(() => models.listened).toBe(2)
  models.speech.push('And about the train.')
  await page.reload()
  await answer(page, 'We talk about bread. And about the train.')
})
