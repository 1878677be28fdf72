import { beforeEach, expect, test } from 'vitest'
import '#connectors/offers'
import '#schedule/offers'
import '#vault/offers'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Accounts, openAccounts, signIn } from '#understand/branches/accounts.fixture'

const around = wholeTurns()
let accounts: Accounts

beforeEach(async () => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  accounts = openAccounts(around.world)
  await signIn('gcal')
})

async function order(text: string, op: string, values: object, choice = 'do') {
  around.models.reply(`\`\`\`service\ngcal | ${op} | ${JSON.stringify(values)}\n\`\`\``)
  const turn = around.say(text, openChat()?.id)
  const { content: asked } = await around.press(choice)
  return { asked, said: (await turn).content }
}

test('an event is put into the calendar, moved and deleted, each after a yes', async () => {
  const text = 'Trag Zahnarzt am 3.5.2099 um 15 Uhr in meinen Kalender ein'
  const made = { title: 'Zahnarzt', start: '2099-05-03 15:00' }
  expect((await order(text, 'createEvent', made, 'cancel')).said).toBe('Nicht ausgeführt, es wurde nichts geändert.')
  expect(accounts.events).toEqual([])
  const { asked, said } = await order(text, 'createEvent', made)
  expect(asked).toMatch(/^Google Calendar: Termin eintragen\?\n\nZahnarzt · So., 3. Mai 2099, 15:00/)
  expect(said).toMatch(/^Erledigt: „Zahnarzt“ steht in deinem Kalender/)
  // A small model writes what it has heard.
  await order('Move Zahnarzt in my calendar to 4 May 2099', 'move_event', { event: 'Zahnarzt', when: '4 May 2099' })
  expect(accounts.events).toMatchObject([{ summary: 'Zahnarzt', start: { date: '2099-05-04' } }])
  await order('Delete Zahnarzt from my calendar', 'deleteEvent', { event: 'Zahnarzt' })
  expect(accounts.events).toEqual([])
})
