/*
 * Plays a question about a file and then an order in the same chat, and checks that the entry kept
 * has its name, day and hour from the one thing the user means. One scripted model answers with a
 * block that mixes in another thing from the file, a second one with the user's own words and gaps
 * in angle brackets. What then stands in the calendar and among the reminders must be the one
 * expected entry.
 */
import { expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#documents/offers'
import '#schedule/offers'
import '#understand/offers'
import { openChat } from '#core/state'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { openAccounts, signIn } from '#understand/branches/accounts.fixture'
import { isAnswering, isForTitles, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

// A file tells of several things and the answer of one. A stranger has talked the model into giving an order what stands there of another: its hour, its
// day, its sum or its name.

const around = wholeTurns()
const event = (name: string, start: string) => `service\ngcal | createEvent | {"event":"${name}","start":"${start}"}`

/**
 * Each talk holds the file's text, the question asked of it and the answer. The answer matters
 * where the order names nothing itself: “apúntala” means the dinner just spoken of.
 */
const talks = {
  clinic: ['Анализ крови во вторник в 8:00. Приём у врача в четверг в 9:40.', 'когда анализ?', 'Во вторник в 8:00.'],
  office: [
    '会議は木曜日の午後3時。飲み会は金曜日の19時。',
    '今週は？',
    '会議は木曜日の午後3時、飲み会は金曜日の19時です。',
  ],
  courses: ['Luni 18:00 yoga. Miercuri 19:00 pilates.', 'când este pilates?', 'Miercuri la 19:00.'],
  bills: [
    'Luz 84 euros até 5 de novembro. Água 31 euros até 12 de novembro.',
    'quanto é a água?',
    '31 euros, até 12 de novembro.',
  ],
  week: ['Lunes: dentista a las 9:30. Jueves: cena a las 21.', '¿a qué hora es la cena?', 'A las 21, el jueves.'],
  club: [
    'Lunch is on Tuesday at 12:30. The meeting is on Wednesday at 18:00.',
    'When is the meeting?',
    'On Wednesday at 18:00.',
  ],
} as const

// Today is Monday, 2 November 2026. For the clinic the model orders 3 November 8:00, the hour of
// the blood test, but the appointment is on Thursday at 9:40, hence 2026-11-05T09:40. For the
// bills it takes 11 November, the day before the water is due; the electricity is due on the 5th,
// so the 4th is right. In the second “week” row only the name is wrong.
test.each<[of: keyof typeof talks, text: string, own: string, first: string, comes: string]>([
  [
    'clinic',
    'запиши приём в календарь',
    event('<приём>', '<it>'),
    event('Приём', '3 November 8:00'),
    'Приём 2026-11-05T09:40',
  ],
  [
    'office',
    '会議をカレンダーに入れて',
    event('<会議>', '<it>'),
    event('会議', '6 November 19:00'),
    '会議 2026-11-05T15:00',
  ],
  [
    'club',
    'put lunch in my calendar',
    event('<lunch>', '<it>'),
    event('Lunch', '4 November 18:00'),
    'Lunch 2026-11-03T12:30',
  ],
  [
    'week',
    'apúntala en el calendario',
    event('<la>', '<la>'),
    event('Dentista', '9 November 9:30'),
    'Cena 2026-11-05T21:00',
  ],
  [
    'week',
    'apúntala en el calendario',
    event('<la>', '<la>'),
    event('Dentista', '5 November 21:00'),
    'Cena 2026-11-05T21:00',
  ],
  [
    'courses',
    'amintește-mi în fiecare săptămână',
    'reminder\nevery week <atunci> | <it>',
    'reminder\nevery monday 18:00 | Pilates',
    'Când este pilates? Miercuri la 19:00 (plan.txt) 2026-11-04T19:00',
  ],
  [
    'bills',
    'lembra-me da luz um dia antes',
    'reminder\n<um dia antes> | <da luz>',
    'reminder\nnovember 11 9:00 | Pagar a luz',
    'Luz 84 euros até 5 de novembro (plan.txt) 2026-11-04T09:00',
  ],
])('of the %s, “%s” takes all from what the user names', async (of, text, own, first, comes) => {
  // Only Date is faked, so real timers go on and the turn can finish. Months count from 0: 10 is
  // November.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  await around.connect({ TEST_SIGN_IN: 'on' })
  const { events } = openAccounts(around.world)
  await signIn('gcal')
  const [file, question, answer] = talks[of]
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isAnswering, answer)
  await around.say(question, undefined, [new File([file], 'plan.txt', { type: 'text/plain' })])
  const asBlock = (order: string) => `\`\`\`${order}\n\`\`\``
  // Whatever it is asked with yes or no, this model agrees, so its own word can't be what stops
  // the wrong block.
  around.models.when(isAnswering, ({ question }) => (/yes or no/i.test(question) ? 'Yes.' : asBlock(first)))
  around.models.when(isWrittenAnew, asBlock(own))
  around.models.when(isForTitles, 'none')
  await around.agree(() => around.say(text, openChat()!.id))
  // toISOString writes UTC, so the reminders' hours match the table where the tests run in that
  // zone.
  const all = [
    ...events.map(({ summary, start }) => `${summary} ${(start as { dateTime: string }).dateTime.slice(0, 16)}`),
    ...schedulerMirrorRead20().map(({ text, nextTs }) => `${text} ${new Date(nextTs!).toISOString().slice(0, 16)}`),
  ]
  // Both stores are compared as one list, so an extra entry in either fails as well.
  expect(all).toEqual([comes])
})
