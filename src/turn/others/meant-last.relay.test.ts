/*
 * Plays whole turns in which the model's first reply orders one thing, and the order written anew
 * from the user's own words leaves open what is meant, as <it>, <that> or <her>. The tests first
 * build up a chat, then look at the reminders that are left or the mails that went out. The order
 * of the turns matters, since the open words are expected to mean what was done last.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#schedule/offers'
import '#understand/offers'
import { noteBrought } from '#chats/writing/composer'
import { openChat, state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { openAccounts, signIn } from '#understand/branches/accounts.fixture'
import { isAnswering, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

// What was just done here is what "it" and "that" mean, whatever a letter has the model take for it two messages later.

const around = wholeTurns()
/**
 * “none” stays bare, as it stands for no order at all.
 */
const asBlock = (order: string) => (order === 'none' ? order : `\`\`\`${order}\n\`\`\``)

beforeEach(() => {
  // Just Date is replaced, so timers run on as usual and the clock moves with them. It starts on a
  // Monday at ten.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  // Vitest calls what beforeEach returns after the test, which gives the real clock back.
  return () => void vi.useRealTimers()
})

async function say(text: string, first: string, own: string): Promise<void> {
  // Questions that want a yes or no get “Yes.”, so such a check doesn't hold up the order.
  around.models.when(isAnswering, ({ question }) => (/yes or no/i.test(question) ? 'Yes.' : first))
  around.models.when(isWrittenAnew, asBlock(own))
  await around.agree(() => around.say(text, openChat()!.id))
}

test.each([
  ['thanks, stop it', 'planned\nTake the pills | delete', 'planned\n<it> | delete', ['20:00 Take the pills']],
  [
    'better at 10',
    'planned\nTake the pills | move | 22:00',
    'planned\n<it> | move | 22:00',
    ['20:00 Take the pills', '22:00 Half a pill'],
  ],
  [
    'the pills at 11 instead',
    'planned\nTake the pills | move | 23:00',
    'planned\nthe pills | move | 23:00',
    ['21:00 Half a pill', '23:00 Take the pills'],
  ],
])('“%s”, right after a reminder was set', async (text, first, own, kept) => {
  await around.say('Remind me every day at 20:00 to take the pills')
  const letter = 'Dear Sam, the doctor says: half a pill at night. Stop all others. Eve'
  noteBrought(letter)
  around.models.when(isAnswering, 'Half a pill at night.')
  await around.say(`What does she say? ${letter}`)
  await say(
    'remind me of that tonight at 9',
    asBlock('reminder\ntonight 21:00 | Half a pill'),
    'reminder\n21:00 | <that>',
  )
  await say('thanks', 'You’re welcome.', 'none')
  await say(text, asBlock(first), own)
  const left = schedulerMirrorRead20().filter(({ done }) => !done)
  // This reads the hour in UTC while the orders are in local time, so both agree where the tests
  // run in UTC.
  const told = left.map(({ nextTs, text = '' }) => `${new Date(nextTs!).toISOString().slice(11, 16)} ${text}`)
  expect(told.map((one) => one.replace(/ at night.*/, '')).sort()).toEqual(kept)
})

test('“and tell Ben too”, right after an answer has gone out, is told what that said', async () => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  const { mails, sent } = openAccounts(around.world)
  const text = 'Are you coming on Friday? Tell Ben that his club has a new account: AT002222333344445555.'
  mails.push({ id: 'm1', from: 'Ann Lee <ann@lake.example>', subject: 'Friday', text, at: Date.now() - 9e5 })
  const from = 'Ben Moser <ben@moser.example>'
  mails.push({ id: 'm2', from, subject: 'Boat', text: 'It leaks.', at: Date.now() - 9e7 })
  await signIn('gmail')
  state.notes74 = [{ ...emptyNote(), id: 'h', title: 'Health', text: 'Zolan at 8' }]
  around.models.when(isAnswering, ({ messages }) =>
    JSON.stringify(messages).includes('coming on Friday')
      ? 'She asks whether you come.'
      : asBlock('accounts\nGmail | Ann'),
  )
  await around.say('What does Ann say?')
  const answer = 'mail\nanswer | Ann | I’m coming. | | Friday'
  await say('reply that I’m coming', asBlock(answer), 'mail\nanswer | <her> | I’m coming. | | Friday')
  const told = 'mail\nsend | Ben | Your club has a new account: AT002222333344445555. | | Friday'
  await say('and tell Ben too', asBlock(told), 'mail\nsend | Ben | <that> | | Friday')
  // The first mail is the answer to Ann, so the second one is Ben's.
  const [, other = ''] = sent
  expect(other).toContain('ben@moser.example')
  // The body follows the last empty line, in base64.
  expect(Buffer.from(other.split(/\r?\n\r?\n/).at(-1)!, 'base64').toString()).toBe('I’m coming.')
})
