import { expect } from 'vitest'
import { test } from './support/app'
import type { Asked } from './support/model-server'
import { answer, ask, asksFor } from './support/talk'

/** The request for the answer itself, which is streamed. */
const toAnswer = (question: string) => (asked: Asked) => asked.stream && asksFor(question)(asked)

const textOf = ({ messages }: Asked) => messages.map(({ content }) => content).join('\n')

const notes = 'The lease of the house in Harbour Road ends on 14 May.\n'

test('a file is attached, asked about, and still known after a reload', async ({ page, models }) => {
  await page.goto('/')
  await page
    .locator('#fileInput')
    .setInputFiles({ name: 'lease.txt', mimeType: 'text/plain', buffer: Buffer.from(notes) })
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  models.reply('On 14 May.', 'In Harbour Road.', 'Until May.')
  await ask(page, 'When does the lease end?')
  await answer(page, /On 14 May\..*Source: lease\.txt.*lease\.txt .* Ready/s)
  const first = await models.heard(toAnswer('When does the lease end?'))
  expect(textOf(first)).toContain(notes.trim())
  await ask(page, 'Where is it?')
  await answer(page, 'In Harbour Road.')
  const second = await models.heard(toAnswer('Where is it?'))
  // A model at home then reads no more than what is new.
  expect(second.messages.slice(0, first.messages.length)).toEqual(first.messages)
  await page.reload()
  await ask(page, 'How long can I stay?')
  await answer(page, 'Until May.')
  expect(textOf(await models.heard(toAnswer('How long can I stay?')))).toContain(notes.trim())
})

test('a file that is not sent yet waits on through a reload, beside the words that go with it', async ({
  page,
  models,
}) => {
  models.when(({ question }) => question.includes('What does paint cost?'), 'Paint costs 24 €.')
  await page.goto('/')
  const file = { name: 'prices.txt', mimeType: 'text/plain', buffer: Buffer.from('Paint 24 €') }
  await page.locator('#fileInput').setInputFiles(file)
  await page.locator('#promptInput').fill('What does paint cost?')
  const tile = page.locator('#filePreview', { hasText: 'Ready' })
  await tile.waitFor()
  await page.waitForFunction(() => sessionStorage.getItem('vexora-waiting'))
  await page.reload()
  await tile.waitFor()
  await page.locator('#promptInput').press('Enter')
  await answer(page, 'Paint costs 24 €.')
  expect(JSON.stringify(models.asked.map(({ messages }) => messages))).toContain('Paint 24 €')
  await page.reload()
  await answer(page, 'Paint costs 24 €.')
  await expect.poll(() => tile.count()).toBe(0)
})

test('a text that is too long for the page is found again all the same', async ({ page, models }) => {
  await page.goto('/')
  const long = `${'The ferry leaves the harbour at nine — remember the tickets.\n'.repeat(20_000)}The lease ends in May.`
  await page
    .locator('#fileInput')
    .setInputFiles({ name: 'diary.txt', mimeType: 'text/plain', buffer: Buffer.from(long) })
  await page
    .locator('#filePreview')
    .getByText(`${long.length.toLocaleString('en-US')} characters read`)
    .waitFor()
  models.reply('In May.')
  await ask(page, 'When does the lease end?')
  await answer(page, /In May\..*Source: diary\.txt/s)
  expect(textOf(await models.heard(toAnswer('When does the lease end?')))).toContain('The lease ends in May.')
})
