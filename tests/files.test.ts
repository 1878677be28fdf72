/*
 * Follows attached text files from the file input to the request that reaches the scripted model.
 * Each part attaches a file, waits for its tile, asks, and then looks both at the answer on the
 * page and at the words the model was sent. The parts build on each other: the third returns to
 * the chat that the first one left behind.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import type { Asked } from './support/model-server'
import { answer, ask, asksFor } from './support/talk'

/** The request for the answer itself, which is streamed. */
const toAnswer = (question: string) => (asked: Asked) => asked.stream && asksFor(question)(asked)

/**
 * Joins all messages of a request, so a check holds wherever in it the file's text stands.
 */
const textOf = ({ messages }: Asked) => messages.map(({ content }) => content).join('\n')

const notes = 'The lease of the house in Harbour Road ends on 14 May.\n'

test('a file is asked about, also after a reload, also when it waited through one beside its words, and when it is too long for the page', async ({
  page,
  models,
}) => {
  // getByText with a string ignores case and finds parts, so "Ready" also matches "✓ Ready".
  const tile = (text: string) => page.locator('#filePreview').getByText(text)
  const attach = (name: string, text: string) =>
    page.locator('#fileInput').setInputFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(text) })
  const newChat = () => page.getByRole('button', { name: 'New chat' }).first().click()
  await page.goto('/')
  await attach('lease.txt', notes)
  await tile('✓ Ready').waitFor()
  // Two replies for the two questions below, in this order.
  models.reply('On 14 May.', 'In Harbour Road.')
  await ask(page, 'When does the lease end?')
  // The s flag lets the dots cross line breaks: the answer, its source and the file's tile must
  // follow one another.
  await answer(page, /On 14 May\..*Source: lease\.txt.*lease\.txt .* Ready/s)
  const first = await models.heard(toAnswer('When does the lease end?'))
  expect(textOf(first)).toContain(notes.trim())
  await ask(page, 'Where is it?')
  await answer(page, 'In Harbour Road.')
  // The second request must begin with exactly the messages of the first, with anything new behind
  // them.
  const second = await models.heard(toAnswer('Where is it?'))
  // A model at home then reads no more than what is new.
  expect(second.messages.slice(0, first.messages.length)).toEqual(first.messages)

  await newChat()
  models.when(({ question }) => question.includes('What does paint cost?'), 'Paint costs 24 €.')
  await attach('prices.txt', 'Paint 24 €')
  await page.locator('#promptInput').fill('What does paint cost?')
  await tile('Ready').waitFor()
  // The reload has to wait until the page has noted in session storage what is waiting, or there
  // might be nothing to bring back.
  await page.waitForFunction(() => sessionStorage.getItem('vexora-waiting'))
  await page.reload()
  await tile('Ready').waitFor()
  // The question is not typed again: the words must have come back along with the file.
  await page.locator('#promptInput').press('Enter')
  await answer(page, 'Paint costs 24 €.')
  expect(JSON.stringify(models.asked.map(({ messages }) => messages))).toContain('Paint 24 €')
  await page.reload()
  await answer(page, 'Paint costs 24 €.')
  // Once sent, the file must not come back as waiting after another reload.
  await expect.poll(() => tile('Ready').count()).toBe(0)

  await page.locator('#chatsPanel175 .cp-row175', { hasText: 'When does the lease end?' }).click()
  models.when(asksFor('How long can I stay?'), 'Until May.')
  await ask(page, 'How long can I stay?')
  await answer(page, 'Until May.')
  // The file belongs to its chat: its text is sent again although another chat and two reloads lie
  // between.
  expect(textOf(await models.heard(toAnswer('How long can I stay?')))).toContain(notes.trim())

  await newChat()
  // 20,000 lines of 61 characters and a last sentence of 23 make 1,220,023 characters. The answer
  // stands at the very end, so sending just the beginning would not do.
  const long = `${'The ferry leaves the harbour at nine — remember the tickets.\n'.repeat(20_000)}The lease ends in June.`
  await attach('diary.txt', long)
  await tile(`${long.length.toLocaleString('en-US')} characters read`).waitFor()
  models.when(asksFor('Which month does the lease end in?'), 'In June.')
  await ask(page, 'Which month does the lease end in?')
  await answer(page, /In June\..*Source: diary\.txt/s)
  expect(textOf(await models.heard(toAnswer('Which month does the lease end in?')))).toContain(
    'The lease ends in June.',
  )
})
