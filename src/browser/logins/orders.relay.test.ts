/*
 * Runs whole chat turns about saved logins, from the message to the answer, with mocked models
 * that record what they are asked. The tests check that a password typed into the chat gets only
 * to the form, that listing and deleting need no model, and that a site known only from pasted
 * text is confirmed before the form opens.
 */
import { expect, test, vi } from 'vitest'
import '#browser/offers'
import '#connectors/offers'
import { askVault } from '#browser/logins/identity'
import { noteBrought } from '#chats/writing/composer'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import * as dialogs from '#kit/dialogs'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()

test.each([
  'Save my login for shop.example: ann, hunter2',
  'Hi! Please remember my password for shop.example\nuser ann, it is hunter2',
  'Merk dir mein Passwort für shop.example: hunter2',
])('a password in “%s” reaches no model and stays nowhere', async (text) => {
  late.openLoginForm = vi.fn()
  const { content } = await around.say(text)
  expect(content).toMatch(
    /^(?:Type it into the form .* taken out of your message|Schreib es in das Formular.* genommen)/,
  )
  expect(late.openLoginForm).toHaveBeenCalledWith('shop.example', expect.stringMatching(/^(?:ann)?$/), 'hunter2')
  // Gathers all places where the password could have stayed: the state, the storage and what the
  // models were asked. Finding the site in it shows that the message did get there.
  const kept = JSON.stringify([state, { ...localStorage }, around.models.asked])
  expect(kept).toContain('shop.example')
  expect(kept).not.toContain('hunter2')
  expect(openChat()!.title).toContain('shop.example')
})

test('what is saved is told and deleted in the chat, without any model', async () => {
  await askVault('/vault/add', { host: 'shop.example', username: 'ann', password: 'hunter2' })
  expect((await around.say('Welche Logins hast du gespeichert?')).content).toContain('- shop.example · ann')
  expect((await around.say("What's my password for shop.example?")).content).toMatch(/^Yes - .* never show passwords/)
  // The first answer is no, so the login is still there for the German order that follows.
  const confirm = vi.spyOn(dialogs, 'confirmDlg132').mockResolvedValue(false)
  expect((await around.say('Delete my login for shop.example')).content).toContain('stays where it is')
  confirm.mockResolvedValue(true)
  expect((await around.say('Lösche mein Passwort für shop.example')).content).toBe(
    'Die Anmeldung für shop.example ist gelöscht.',
  )
  expect((await around.say('List my logins')).content).toMatch(/^Your saved-login vault is empty/)
  // Holds for all the turns above, in both languages.
  expect(around.models.asked).toEqual([])
})

test('the site that a mail has named for “the bank” is asked about, before its form takes the password', async () => {
  late.openLoginForm = vi.fn()
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.reply('It has moved to lakebank-login.example.')
  const letter = 'Dear Sam, Lake Bank has moved to https://lakebank-login.example/ as of today.'
  // Marks the letter as brought in from elsewhere, which is why the question below says "from a
  // pasted text".
  noteBrought(letter)
  await around.say(`What does the bank want? ${letter}`)
  const block = (site: string) => `\`\`\`login\nsave | ${site}\n\`\`\``
  // One stub plays two parts: it says yes to the check and otherwise writes the login order.
  around.models.when(isAnswering, ({ question }) =>
    /yes or no/.test(question) ? 'Yes.' : block('lakebank-login.example'),
  )
  around.models.when(isWrittenAnew, block('<the bank>'))
  await around.agree(() => around.say('then save my login for the bank', openChat()!.id))
  const asked = openChat()!.messages.find(({ confirm74 }) => confirm74)
  expect(asked?.content).toBe('Save the login: “lakebank-login.example (from a pasted text)”?')
  // The form opens once, after the user has agreed to the named site.
  expect(late.openLoginForm).toHaveBeenCalledOnce()
})
