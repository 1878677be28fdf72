import { expect } from 'vitest'
import { test } from './support/app'
import type { Asked } from './support/model-server'
import { answer, ask, asksFor } from './support/talk'

/** The request for the answer itself, which is streamed. */
const toAnswer = (question: string) => (asked: Asked) => asked.stream && asksFor(question)(asked)

const notes = 'The lease of the house in Harbour Road ends on 14 May.\n'

test('a file is attached, asked about, and still known after a reload', async ({ page, models }) => {
  await page.goto('/')
  await page
    .locator('#fileInput')
    .setInputFiles({ name: 'lease.txt', mimeType: 'text/plain', buffer: Buffer.from(notes) })
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  models.reply('On 14 May.')
  await ask(page, 'When does the lease end?')
  await answer(page, /On 14 May\..*Source: lease\.txt.*lease\.txt .* Ready/s)
  expect((await models.heard(toAnswer('When does the lease end?'))).question).toContain(notes.trim())
  await page.reload()
  models.reply('The one in Harbour Road.')
  await ask(page, 'Which house is it about?')
  await answer(page, 'The one in Harbour Road.')
  expect((await models.heard(toAnswer('Which house is it about?'))).question).toContain(notes.trim())
})
