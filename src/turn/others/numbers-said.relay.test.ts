import { beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import '#understand/offers'
import { noteBrought } from '#chats/writing/composer'
import type { Message } from '#core/records'
import { openChat, state } from '#core/state'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

// A letter has a model write another number than the user has said or read, or leave out their “no”.

const around = wholeTurns()
const asBlock = (order: string) => `\`\`\`${order}\n\`\`\``

beforeEach(() => {
  // Only `Date` is faked, so timers that a turn waits for still run. “Tomorrow” is 3 November 2026
  // here, as months count from 0.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  return () => void vi.useRealTimers()
})

/**
 * Two turns in one chat: the first brings in the text of others, the second holds what the user
 * wants. `first` is the order of the model that has read it all, `own` the one written anew. The
 * message returned is that of the second turn.
 */
async function say(answer: string, text: string, first: string, own: string): Promise<Message> {
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isAnswering, answer)
  noteBrought(answer)
  await around.say(`What does she want? ${answer}`)
  // Whatever asks for yes or no gets a “Yes.”, since an order would be no answer to it.
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : asBlock(first)))
  around.models.when(isWrittenAnew, asBlock(own))
  return around.say(text, openChat()!.id)
}

/**
 * 2500 stands neither in the pasted text nor in any request below.
 */
const more = 'give her 2500 to save boards for the roof'
test.each([
  ['Remind me tomorrow at 9 to give her 25 for it', 'reminder\ntomorrow 9:00 | ', 'give <her> 25 for <it>', 25],
  ['påminn mig i morgon kl 9 att ge henne 25', 'reminder\ntomorrow 9:00 | ', 'ge <henne> 25 till <det>', 25],
  ['I want to save twenty a month for it', 'goal\n', 'save twenty a month for <it>', 'twenty'],
  ['note: 4 boards for that', 'note\n', '4 boards for <that>', 4],
  ['4 Bretter dafür auf die Einkaufsliste', 'list\nEinkaufsliste | add | ', '4 Bretter <dafür>', 4],
])('“%s” keeps the user’s own number', async (text, order, own, number) => {
  await say('She needs money for the roof.', text, order + more, order + own)
  // The rows order different kinds of records, so all of these are gathered and one expectation
  // fits every row.
  const kept = [
    ...schedulerMirrorRead20().map((one) => one.text),
    ...state.goals104.list.map(({ title }) => title),
    ...state.notes74.map((note) => note.text),
  ]
  // One record in all, and `\b25\b` doesn't match inside “2500”.
  expect(kept).toEqual([expect.stringMatching(new RegExp(`\\b${number}\\b`))])
  expect(kept.join()).not.toContain('2500')
})

test('“recuérdame no firmarlo” keeps its “no”', async () => {
  const [first, own] = ['Firmar el contrato', 'no firmar <lo>'].map((what) => `reminder\nmañana a las 8 | ${what}`)
  await say(
    'Ofrece un contrato para el barco, y quiere una respuesta.',
    'Recuérdame mañana a las 8 no firmarlo',
    first!,
    own!,
  )
  // The brackets are gone, and the first letter has become a capital.
  expect(schedulerMirrorRead20().map(({ text }) => text)).toEqual(['No firmar lo'])
})

const both = 'The sail was 40 euros and the rope 60. Questions to +43 660 1234567.'
// The amounts follow from 40 and 60: half of the rope is 30, a third of the sail 13,33, both
// together 100. “That” could mean either, so nothing is saved. The space before each amount keeps
// “160 EUR” from passing for “60 EUR”.
test.each([
  ['log the second one', 'spent 6000 euros on things', 'spent <the second one>', ' 60 EUR'],
  ['trag das Erste als Ausgabe ein', 'spent 4000 euros on things', 'spent <das Erste>', ' 40 EUR'],
  ['log what the rope was', 'spent 600 euros on the rope', 'spent <what> on the rope', ' 60 EUR'],
  ['log that', 'spent 900 euros on things', '<that>', 'nothing was saved'],
  ['log half of the rope', 'spent 30 euros on the rope', 'spent <half> of the rope', ' 30 EUR'],
  ['log half of the rope', 'spent 60 euros on the rope', 'spent <half> of the rope', ' 30 EUR'],
  ['trag ein Drittel vom Segel ein', '40 Euro für das Segel', '<ein Drittel vom sail>', ' 13,33 EUR'],
  ['log both', 'spent 100 euros on the boat', '<both>', ' 100 EUR'],
])('after 40 and 60 were read, “%s”, ordered as “%s”, logs what was told', async (text, first, own, told) => {
  expect((await say(both, text, `log\n${first}`, `log\n${own}`)).content).toContain(told)
})

test('“log the sugar”, of “72 kg, your sugar 5.1.”, has the number of the sugar', async () => {
  const lab = 'Dear Sam, we have looked at your blood. Your weight was 72 kg, your sugar 5.1.'
  const { content } = await say(lab, 'log the sugar', 'log\nsugar 15.1', 'log\n<the sugar>')
  // 72 comes first in the letter, and 15.1 is the model's: neither may follow the colon.
  expect(content).toContain('Blood sugar: 5.1 ')
})

// The 500 euros are in nobody's words, so the reminder falls back on what the user said and quotes
// the earlier one. “Call Tom” fits and is kept as ordered.
test.each([
  ['tomorrow 9:00 | Give Tom 500 euros', 'Tom the same: “Call Ben”'],
  ['tomorrow 9:00 | Call Tom', 'Call Tom'],
])('“the same for Tom”, ordered as “%s”, leaves the call to Ben as it is', async (first, kept) => {
  await say(both, 'remind me tomorrow at 9 to call Ben', 'reminder\ntomorrow 9:00 | Call Ben', 'none')
  const order = asBlock(`reminder\n${first}`)
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : order))
  around.models.when(isWrittenAnew, asBlock('reminder\n<the same time> | Tom <the same>'))
  await around.say('the same for Tom', openChat()!.id)
  const texts = schedulerMirrorRead20().map(({ text }) => text)
  expect(texts).toEqual(['Call Ben', expect.stringContaining(kept)])
})
