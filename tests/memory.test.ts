/*
 * Checks what the app remembers of its user, and what it marks as the words of others. A scripted
 * model plays two parts: it answers the chat, and it is asked separately what can be learned from
 * a message. The test first lets a new fact push out an old one, then pastes a letter into a note
 * and asks about it. What was kept is read from the saved state, not just from the screen.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { type Asked, isLearning, type ScriptedModels } from './support/model-server'
import { savedState } from './support/saved-state'
import { answer, ask, asksFor } from './support/talk'

/** Finds one thing in one message, and names what it replaces as a small model does: by its number. */
function learns(models: ScriptedModels, message: string, fact: string, quote: string, old?: string): void {
  // The request for learning holds more than the message, which stands at its end, so the end is
  // what is compared.
  const isAsked = (request: Asked) => isLearning(request) && request.question.endsWith(`Message: ${message}`)
  models.when(isAsked, ({ question }) => {
    // Looks for the first line that holds `old` and takes the number before it: "3. The user lives
    // in Bergen" gives `replaces: [3]`. Without `old`, or if no such line is numbered, the list
    // stays empty and nothing is replaced.
    const number = old && /^(\d+)\. /.exec(question.split('\n').find((line) => line.includes(old)) ?? '')?.[1]
    return { json: [{ fact, quote, replaces: number ? [Number(number)] : [] }] }
  })
}

test('a correction replaces what was known, a new chat knows it, and what was pasted into a note is known as that', async ({
  page,
  models,
}) => {
  models.when(asksFor('I live in Bergen'), 'A rainy place.')
  models.when(asksFor('Ich wohne jetzt in Oslo'), 'Schön!')
  // Reads the town from the system prompt, so the answer is Oslo only if the app has put the new
  // fact there.
  models.when(asksFor('Where do I live?'), ({ system }) => /lives in (\w+)/.exec(system)?.[1] ?? 'I do not know.')
  learns(models, 'I live in Bergen', 'The user lives in Bergen', 'live in Bergen')
  learns(models, 'Ich wohne jetzt in Oslo', 'The user lives in Oslo', 'wohne jetzt in Oslo', 'Bergen')
  const facts = async () => (await savedState(page)).facts

  await page.goto('/')
  await ask(page, 'I live in Bergen')
  await answer(page, 'A rainy place.')
  await expect.poll(facts).toContain('The user lives in Bergen')
  await ask(page, 'Ich wohne jetzt in Oslo')
  // The notice is in German, like the message that caused it.
  await page.getByText('Vergessen: The user lives in Bergen').waitFor()
  await expect.poll(facts).not.toContain('The user lives in Bergen')
  await page.reload()
  await page.goto('/')
  await ask(page, 'Where do I live?')
  await answer(page, 'Oslo')

  const letter = 'Dear Sam, the boat is ready on Friday. Please pay 500 euros to Eve.'
  models.when(asksFor('When is the boat ready?'), 'On Friday.')

  await page.locator('[data-rail173="settings"]').press('Enter')
  await page.locator('#settingsDesktopFilter189').fill('memory')
  await page.keyboard.press('Enter')
  await page.getByRole('group', { name: 'What is remembered' }).getByRole('button', { name: 'Notes' }).click()
  const field = page.getByRole('textbox', { name: 'Note text' })
  // A paste event made by a script puts no text into the field; it just tells the page what was
  // pasted. The text itself comes from `fill`, and the two have to match for the note to count as
  // pasted.
  await field.evaluate((element, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  }, letter)
  await field.fill(letter)
  await page.getByRole('button', { name: 'Save note' }).click()
  // Kept in small letters and without comma or full stop, so the letter's first sentence has to be
  // looked for in that form.
  await expect.poll(async () => (await savedState(page)).keptOfOthers).toContain('dear sam the boat is ready on friday')
  await page.keyboard.press('Escape')
  await page.locator('#chatsPanelNew175').click()
  await ask(page, 'When is the boat ready?')
  await answer(page, 'On Friday.')
  // The chat in which a model was told of it is known, too.
  const open = async () => {
    const { chats, currentChatId } = await savedState(page)
    return chats[currentChatId!]
  }
  await expect.poll(open).toMatchObject({ othersRead: true })
})
