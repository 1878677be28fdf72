/*
 * Checks which questions about messages, plans or the journal are recognised across all accounts,
 * in several languages, and which similar sentences are not. Each sentence goes through `read`,
 * and `actionIn` reduces the first sure wish to one word. Three services are connected before each
 * test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { changeConnector } from '#connectors/records'
import { nowDoes } from '#models/abilities'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'

nowDoes('reminders')

beforeEach(() => {
  freshState()
  for (const id of ['gmail', 'github', 'gcal']) changeConnector(id, { state: 'connected' })
})

/**
 * Gives the action on the connections, else the name of whichever wish was found, else an empty
 * string. A row that expects an empty string therefore also fails when some unrelated wish is sure
 * of the sentence.
 */
const actionIn = (text: string) => {
  const [first] = read(text).sure
  return first?.wish.order?.(first.found, first.clause)?.connection105?.action ?? (first?.wish.name || '')
}

test.each([
  ['What did anybody write to me today?', 'messages'],
  ['Who wrote to me yesterday?', 'messages'],
  ['Has anyone contacted me today?', 'messages'],
  ['Any new messages?', 'messages'],
  ['Do I have any new messages?', 'messages'],
  ['Hat mir heute jemand geschrieben?', 'messages'],
  ['Wer hat mir gestern geschrieben?', 'messages'],
  ['¿Quién me ha escrito hoy?', 'messages'],
  ['¿Me ha escrito alguien hoy?', 'messages'],
  ["Est-ce que quelqu'un m'a écrit aujourd'hui ?", 'messages'],
  ['今天谁给我发了消息？', 'messages'],
  ['What do I have tomorrow?', 'plans'],
  ['What do I have on Friday?', 'plans'],
  ['Was hab ich morgen?', 'plans'],
  ['¿Qué tengo mañana?', 'plans'],
  ['What have you read in my accounts lately?', 'journal'],
  ['Was hast du zuletzt in meinen Konten gelesen?', 'journal'],
  ['Was habe ich morgen vor?', 'plans'],
  ["What's on my calendar next week?", 'plans'],
  ['who emailed me', 'messages'],
  ['Lies mir meine Nachrichten vor', 'messages'],
  ['Do I have any meetings next week?', 'plans'],
  ['Wie sieht mein Tag morgen aus?', 'plans'],
  // Something else is meant.
  ['Any news from Anna?', ''],
  ['Send my messages to Ben', ''],
  ["What's going on in Ukraine?", ''],
  ['Erstelle Termine für morgen', ''],
  ['Who wrote The Trial?', ''],
  ['Who wrote to the Romans?', ''],
  ['What did you write to me?', ''],
  ['Wer hat das Buch geschrieben?', ''],
  ['Was hast du geschrieben?', ''],
  ['Why did nobody write to me?', ''],
  ['Write to me in French', ''],
  ['What did people write about me in 2010?', ''],
  ['What have you read about lakes?', ''],
  ['What do I have to do for a visa?', ''],
  ['Was hast du in meinen Konten gemacht?', 'journal'],
  ['Und gestern?', ''],
])('“%s” asks for: %s', (text, wanted) => {
  expect(actionIn(text)).toBe(wanted)
})

// 25 December 2026 is a Friday, so the question is asked on the day before, on the day itself and
// on the day after.
test.each(['2026-12-24', '2026-12-25', '2026-12-26'])('a day of the week is known on each day, such as %s', (day) => {
  // Only `Date` is replaced; timers keep running as usual. The time has no zone, so it is ten in
  // the morning wherever the test runs.
  vi.useFakeTimers({ now: new Date(`${day}T10:00:00`), toFake: ['Date'] })
  // Registered before the check, so the real clock returns even when it fails.
  onTestFinished(() => void vi.useRealTimers())
  expect(actionIn('What do I have on Friday?')).toBe('plans')
})
