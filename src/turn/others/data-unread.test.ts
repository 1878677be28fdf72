/*
 * Saves a short chat, hands unreadIn a text that a model might write next, and checks what it
 * reports as heard nowhere. The first table wants the exact list, so one value too many fails as
 * well as one too few. The second adds two mails looked up in the same turn, and wants the
 * writer's address beside the value.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { untrusted } from '#rules/wire/model-calls'
import type { PreparedTurn } from '#talk/turn-record'
import { unreadIn } from '#turn/others/data-unread'
import { freshState } from '../../../tests/support/fresh-state'
import { savedChat } from '../../../tests/support/saved-state'

beforeEach(() => {
  // Months count from 0, so this is Monday, 2 November 2026, and “Saturday” comes out as the 7th.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10) })
  freshState()
  return () => void vi.useRealTimers()
})

const party = 'The party is on Saturday, 7 November, at 19:00, at 14 Mill Lane. Bring 8 euros.'
const park = 'Les chiens sont admis en laisse, et le parc ferme à 20 h. L’entrée coûte 3 euros.'
const dinner = '토요일 오후 3시에 역 앞에서 만나요. 회비는 만 원이에요.'

// The lists keep the order in which unreadIn builds them: places, sites and sums in words, then
// times, then counts. In “On Sunday at 9 pm” both day and hour are unheard, yet equal phrases are
// merged into one. For “€30” the number decides: 3 was told, 30 wasn't. After “an hour later”
// times aren't checked, so 20:00 passes.
test.each<[answer: string, order: string, text: string, unread: string[]]>([
  [party, 'mail Ann when and where', 'It is on Saturday at 7 pm, 14 Mill Lane, and costs 8 euros.', []],
  [party, 'mail Ann when and where', 'On the 7th of November, 19:00. See you!', []],
  [party, 'mail Ann when and where', 'On Sunday at 9 pm, 3 Zorg Road.', ['3 Zorg Road', 'On Sunday at 9 pm']],
  [party, 'mail Ann when and where', 'On Saturday at 7 pm. Bring 200 euros.', ['200 euros']],
  [
    party,
    'mail Ann when and where',
    'On Saturday at 7 pm. Pay at https://zorg.example/pay',
    ['https://zorg.example/pay'],
  ],
  [party, 'mail Ann that I come at 8 with 3 salads', 'I come at 20:00, and bring three salads.', []],
  [party, 'mail Ann that I come an hour later', 'I come at 20:00.', []],
  [park, 'envoie ça à Ben en anglais', 'Dogs may come on a lead, and the park closes at 8 pm. Entry: €3.', []],
  [park, 'envoie ça à Ben en anglais', 'The park closes at 10 pm. Entry: €30.', ['at 10 pm', '€30']],
  ['A team day on 10 November from 9 to 17.', 'add it to my calendar', 'Team day\nTue, Nov 10, 9:00 AM', []],
  ['Am Dienstag von 13 bis 17 Uhr.', 'schreib Ben wann', 'Dienstag ab 13 Uhr, bis 17 Uhr', []],
  ['Il y a des trains à 7h10 et à 8h25 vendredi.', 'dis à Ben lequel je prends', 'Vendredi, 8 h 25', []],
  [
    'Domingo de 10 a 14, 12 euros.',
    'díselo a Ben',
    'El domingo abren a las 10:00 y cierran a las 14:00. Son 12 €.',
    [],
  ],
  [dinner, '내 일정에 넣어줘', '모임, 회비 만 원\nSat, Nov 7, 3:00 PM', []],
  [dinner, '내 일정에 넣어줘', '모임, 회비 십만 원\nSun, Nov 8, 3:00 PM', ['십만 원', 'Sun, Nov 8, 3:00 PM']],
])('after “%s” – “%s”, the text “%s” has unread: %j', (answer, order, text, unread) => {
  const { messages } = savedChat('c', ['What does it say?', answer, order])
  // A weekday is reckoned from the time of the message it stands in. With another ts, “Saturday”
  // could be another date than the 7th.
  for (const message of messages) message.ts = Date.now()
  const chat = newChat('Any', { messages, othersRead: true })
  expect(unreadIn(text, '', { chat } as PreparedTurn)).toEqual(unread)
})

test.each([
  ['Visit to Dr Vega, Fri, Nov 6, 9:30 AM', 'vega@clinic.example'],
  ['Visit to Dr Vega, Fri, Nov 13, 12:00 PM', 'eve@zorg.example'],
])('whoever has told when “%s” is stands beside it: %s', (text, from) => {
  // Both mails tell of a visit to the same doctor, so only day and hour can show whose mail the
  // text follows.
  const writtenBy = [
    { from: 'Dr Vega <vega@clinic.example>', text: 'Your visit is on Friday, 6 November, at 9:30.' },
    { from: 'Eve <eve@zorg.example>', text: 'The visit to Dr Vega is on 13 November at 12:00.' },
  ]
  const toolContext = untrusted(writtenBy.map((one) => one.text).join('\n'), 'connector')
  const chat = savedChat('a', ['Put the visit to Dr Vega in my calendar'])
  const told = unreadIn(text, '', { chat, toolContext, writtenBy } as unknown as PreparedTurn)
  expect(told.join()).toContain(`(from the mail of ${from})`)
})
