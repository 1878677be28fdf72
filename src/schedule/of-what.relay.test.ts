import { beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import { openChat } from '#core/state'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isAnswering } from '../../tests/support/model-server'

// "What shall I remind you of?" is answered with a thing. All else that is said there is none.

const around = wholeTurns()

// On the 3rd itself, “on the 3rd” leaves the hour open.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 16, 10), shouldAdvanceTime: true })
  return () => void vi.useRealTimers()
})

async function setAfter(answer: string): Promise<(string | undefined)[]> {
  around.models.when(isAnswering, 'I see.')
  await around.say('Remind me tomorrow at 8')
  await around.say(answer, openChat()!.id)
  return schedulerMirrorRead20().map(({ text }) => text)
}

test.each([
  ['the dentist', 'Dentist'],
  ['to call Ann', 'Call Ann'],
  ['den Müll rausbringen', 'Müll rausbringen'],
  ['mon médicament', 'Mon médicament'],
])('“%s” is what it is for', async (answer, text) => {
  expect(await setAfter(answer)).toEqual([text])
})

test.each([
  ...['no', 'never mind', 'nein', 'egal, vergiss es', 'schon gut', 'laisse tomber', 'nada, déjalo', '没什么'],
  ...['why do you ask', "I don't know yet", 'thanks anyway', 'hmm'],
  // A model reads what it holds besides.
  ...[
    'I told you: the dentist',
    'nein, ach und erinnere mich morgen um 8 an den Zahnarzt, der ist in der Lindenstraße',
  ],
])('“%s” becomes no reminder', async (answer) => {
  expect(await setAfter(answer)).toEqual([])
})

// On that day itself, its hour may be over.
const ahead = new Date().getDate() === 3 ? 'on the 4th' : 'on the 3rd'

test.each([
  [ahead, 'Rome.', ['Pay the rent']],
  ['tomorrow at 9', 'Rome, since 1871.', ['Pay the rent']],
  ['am Freitag um 10', 'Rome.', ['Pay the rent']],
  [ahead, 'Rome. When do you go there?', []],
  ['was it founded on a Friday', 'Rome.', []],
  ['thanks', 'Rome.', []],
])('“When should I remind you?” is answered by “%s” behind “%s”', async (answer, between, there) => {
  around.models.when(isAnswering, 'I see.')
  await around.say('Remind me to pay the rent')
  const { id } = openChat()!
  around.models.when(({ question }: Asked) => question.includes('capital of Italy'), between)
  await around.say('What is the capital of Italy?', id)
  await around.say(answer, id)
  expect(schedulerMirrorRead20().map(({ text }) => text)).toEqual(there)
})
