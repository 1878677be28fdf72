/*
 * Moves a user's data to a new phone by way of a backup and checks that it can still be worked
 * with there. The test publishes a page, stores its record and two daily routines, exports, starts
 * anew, imports and loads. Then it gives three orders in words: resume the routines, show the app,
 * take it offline. The order of export, fresh start, import and load matters, as each step works
 * on what the one before it left.
 */
import { expect, test, vi } from 'vitest'
import '#builder/offers'
import '#library/offers'
import '#schedule/offers'
import '#understand/offers'
import { hostedPost75 } from '#builder/delivery/hosted-requests'
import { openChat, session, state } from '#core/state'
import { load, save } from '#core/storage'
import { downloadText } from '#files/downloads'
import { RELAY65 } from '#relay/deployment'
import { putReminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { exportSettings131, importSettings131 } from '#settings/backup/file'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isRouting } from '../../../tests/support/model-server'
import { savedChat } from '../../../tests/support/saved-state'

// The mocked download keeps the exported text as its first argument, and the import further down
// reads it from there.
vi.mock('#files/downloads')
const around = wholeTurns()

/**
 * Says one order with no chat open, so that messages of an earlier order don't mix into the
 * returned text. Questions with "yes or no" get "Yes.", and all others get the order as a fenced
 * block.
 */
async function tell(text: string, order: string): Promise<string> {
  state.currentChatId = null
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : `\`\`\`${order}\n\`\`\``))
  await around.agree(() => around.say(text))
  return openChat()!
    .messages.map(({ content }) => content)
    .join('\n')
}

test('on a new phone, with their own backup, a user goes on with their apps and routines', async () => {
  const html = '<h1>Budget</h1>'
  // The page is really posted, so its id and address can be looked for in the answers later.
  const page = await hostedPost75(RELAY65, { name: 'Budget', title: 'Budget', html, pages: {}, jobId: 'j1' })
  if (!page.ok) throw new Error(page.error)
  const places = { hostedId: page.id, workerUrl: page.url, nodeUrl: null, nodeId: null, nodeBase75: null }
  const shelf = { ...places, id: 'j1', name: 'Budget', at: Date.now(), files: ['index.html'], chatId: 'a' }
  Object.assign(state, { chats: { a: savedChat('a', ['Build a budget app', 'Done']) }, jobShelf20: [shelf] })
  save()
  for (const [at, text] of ['What is new in Bari?', 'Sum up my mails'].entries())
    putReminder({ localId: `r${at}`, text, kind: 'task', rule: { kind: 'daily', time: '07:00' } })
  await exportSettings131()
  around.startAnew()
  expect(await importSettings131(vi.mocked(downloadText).mock.lastCall![0], true)).toEqual({ ok: true })
  // The import is followed by a load, so that the state in memory comes from what is stored.
  load()
  session.resetting76 = false
  around.models.when(isRouting, { json: { intent: 'unsure' } })

  const asked = await tell('Resume all my routines', 'planned\nall | resume')
  expect(asked).toContain('- What is new in Bari?\n- Sum up my mails')
  expect(schedulerMirrorRead20().map(({ serverStatus147 }) => serverStatus147?.enabled)).toEqual([true, true])

  expect(await tell('Is my budget app online?', 'library\nBudget | show')).toContain(`/pages/${page.id}`)
  // The page belongs to the former phone, and nobody is told that it is gone.
  const left = await tell('Take my budget app offline', 'library\nBudget | take offline')
  expect(left).toMatch(`could not take this offline yet and will keep trying: ${page.url}`)
})
