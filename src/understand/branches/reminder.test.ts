/*
 * Plays whole conversations about reminders against a fixed clock and a local relay, and compares
 * the answers and the planned times with what a user would expect. A test speaks through say,
 * which either lets the message be understood without a model or is handed the understanding a
 * model would have given. The outcome is read from the last chat message and from times, which
 * prints the scheduler's mirror. Time passes when a test sets the clock and then polls, in that
 * order; setting the clock alone delivers nothing. The chat, the relay switch and the written
 * answer are shared variables that tests may change midway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { resolveAsk74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { latestUndo } from '#kit/undo'
import { addFact } from '#memory/facts/facts'
import { createTracked104 } from '#memory/lists/to-dos'
import { daysAfter, todayKey104 } from '#memory/log/days'
import { nowDoes } from '#models/abilities'
import { partsIn } from '#rules/time/calendar'
import { reminderThere } from '#schedule/change-wishes'
import { orderOf } from '#schedule/reminder-meant'
import { passBy, remindersAbove, schedulerMirrorRead20, waitingAbove } from '#schedule/reminders-here'
import { newReminder } from '#schedule/set-wishes'
import { schedulerPoll20 } from '#schedule/tell-what-is-due'
import { applyUnderstanding20 } from '#understand/carry-out'
import { understandTurn20 } from '#understand/understand'
import { deedOf } from '#wishes/blocks'
import type { Understanding } from '#wishes/intents'
import { read } from '#wishes/read'
import { freshState } from '../../../tests/support/fresh-state'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { openPage } from '../../../tests/support/page'

/**
 * The text that the small model "writes" when it is asked for a time. It is read at the moment of
 * the call, so a test can set it after the module is loaded. No hook clears it, so a test that
 * sets it empties it again at its end.
 */
let written = ''
// Vitest hoists this above the imports. The original module is spread in first, so that its other
// small calls stay as they are and one alone is replaced.
vi.mock('#models/small-calls', async (original) => ({
  ...(await original<object>()),
  askAfterTalk: async () => written,
}))

/**
 * Expected hours in this file are Berlin hours. In June that is two hours ahead of UTC, so
 * 12:30:20Z on the clock is 14:30:20 for the user.
 */
const zone = 'Europe/Berlin'
/**
 * Tests put another chat here to go on elsewhere; say then speaks in the new one.
 */
let chat: Chat
/**
 * While true, the wrapped fetch throws as it does without a network. It is looked at on each
 * request, so a test can cut the relay off between two sentences.
 */
let isAway: boolean

beforeEach(() => {
  // A Wednesday, half past two.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T12:30:20Z') })
  vi.spyOn(console, 'info').mockReturnValue()
  freshState()
  nowDoes('reminders')
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  openPage()
  state.longTerm.tz = zone
  chat = newChat('Kitchen')
  state.chats = { [chat.id]: chat }
  state.currentChatId = chat.id
  isAway = false
  reachLocalRelay({})
  const reach = fetch
  // Where no model answers, nobody has to wait until others are asked as well.
  vi.stubGlobal('__understand32', { fallbackAfterMs: 1 })
  // The fetch in place after the relay was set up is kept under another name first. If the wrapper
  // called the global fetch, it would call itself without end.
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    if (isAway) throw new TypeError('offline')
    return reach(address, options)
  })
})
// The wrapped fetch, the fallback setting and the fake clock reach beyond one test, so they are
// taken away after each. The next beforeEach then wraps the relay's fetch and not an older
// wrapper.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** What is answered. No model is asked: where one would be, the understanding is given. */
async function say(text: string, understood?: Partial<Understanding>): Promise<string> {
  chat.messages.push({ role: 'user', content: text, ts: Date.now() })
  const generation = genStart(chat.id)
  // Every model service rejects with the text in the error, so a sentence that was meant to be
  // understood by rules shows up by name if it asks one after all.
  const none = async () => Promise.reject(new Error(`A model was asked about "${text}"`))
  const services = { route: none, relay: none, relayLeg: none, gemini: none }
  // As the table of wishes makes an order of it.
  const order = understood?.schedule && orderOf(understood.schedule, text, understood.timeFromWords, chat)
  // Later spreads win: the defaults come first, then what the test gives, then the order made of
  // its schedule. A test therefore names just the fields it cares about, and an order that is
  // undefined adds nothing.
  const reading = understood
    ? {
        understanding: {
          ...{ intent: 'schedule_reminder' as const, what_user_wants: text, requirements: [] },
          ...understood,
          ...order,
        },
        dropped: [],
      }
    : await understandTurn20(text, chat, [], generation, services)
  await applyUnderstanding20(text, chat, reading, { files: [], generation, background: false, fromUser: true })
  genEnd81(generation)
  return chat.messages.at(-1)!.content
}

/**
 * Prints one line for each entry of the mirror, such as "Tee: 10 14:40", in the order of the
 * mirror. The month is left out, so 2 July at 11:00 is "2 11:00", and hours have no leading zero.
 * Where the order may differ, tests sort the lines as text, which puts "11 13:00" before "11
 * 8:00".
 */
const times = () =>
  schedulerMirrorRead20().map(({ text, nextTs }) => {
    // An entry without a next time has been told or has run out, but still stands in the mirror.
    if (!nextTs) return `${text}: never`
    const { d, h, mi } = partsIn(nextTs, zone)
    return `${text}: ${d} ${h}:${String(mi).padStart(2, '0')}`
  })

// A conversation in two languages, in which the answer follows the language of the sentence before
// it. Each short sentence leans on the one before: "make it six" finds Friday, and "sie" finds the
// tea.
test('a reminder is set, moved, listed, told, set again and dropped by talking, without any model', async () => {
  expect(await say('Remind me on Friday at five to call Ann')).toBe(
    'Done — I will remind you on Friday at 17:00: Call Ann.',
  )
  expect(await say('make it six')).toBe('Done — I will remind you on Friday at 18:00 instead: Call Ann.')
  await say('Erinnere mich in 10 Minuten an den Tee')
  expect(times()).toEqual(['Call Ann: 12 18:00', 'Tee: 10 14:40'])
  expect(await say('Welche Erinnerungen habe ich?')).toMatch(
    /^Heute:\n\n- Tee \(Erinnerung, heute um 14:40\)\n\nSpäter:\n\n- Call Ann \(Erinnerung, am Freitag um 18:00\)$/,
  )
  // Ten seconds past the planned minute, so that the poll finds the tea due.
  vi.setSystemTime(Date.parse('2026-06-10T12:40:10Z'))
  await schedulerPoll20(chat)
  expect(chat.messages.at(-1)!.content).toBe('⏰ Erinnerung: Tee')
  // Saying it again adds a second entry and leaves the told one behind as "never". "mach es vier"
  // then corrects the five minutes to four, counted from the same 14:40, and doesn't mean four
  // o'clock.
  await say('In 5 Minuten nochmal')
  expect(times()).toEqual(['Call Ann: 12 18:00', 'Tee: never', 'Tee: 10 14:45'])
  await say('mach es vier')
  expect(times().at(-1)).toBe('Tee: 10 14:44')
  expect(await say('Lösch sie wieder')).toBe('„Tee“ ist gestrichen.')
  expect(await say('delete the Ann reminder')).toBe('Dropped "Call Ann".')
  // The later tea and the call are gone; what was told stays in the mirror.
  expect(times()).toEqual(['Tee: never'])
})

// The columns are the message, the time words taken from it, what the model writes for them, and
// the result. A date is accepted when the words speak of a time, and one without an hour keeps
// 17:00. "when Ben is back" names none, so even a well-formed date is refused. So is 21:00 where
// the 9 in the message counts people.
test.each([
  ['the doctor needs it an hour later', 'one later', '2026-06-12 18:00', '12 18:00'],
  ['they put it off to the day after', 'the day after', '2026-06-13 17:00', '13 17:00'],
  ['¿mejor a las siete y pico?', 'siete y pico', '2026-06-12 19:00', '12 19:00'],
  ['better when Ben is back', 'when Ben is back', '2026-06-12 12:00', '12 17:00'],
  ['better when Ben is back', 'when Ben is back', 'At noon, I think.', '12 17:00'],
  ['better when Ben is back', 'when Ben is back', '2026-06-15 17:00', '12 17:00'],
  ['better when Ben is back', 'when Ben is back', 'every day', '12 17:00'],
  ['when I have a minute', 'when I have a minute', '2026-06-12 13:00', '12 17:00'],
  ['the 9 of us say when Ben is back', 'when Ben is back', '2026-06-12 21:00', '12 17:00'],
  ['they say 7:40 or thereabouts', '7:40 or thereabouts', '2026-06-12 19:40', '12 19:40'],
  ['le lendemain plutôt', 'le lendemain', '2026-06-13 17:00', '13 17:00'],
  ["l'hanno spostato un'ora dopo", "spostato un'ora dopo", '2026-06-12 18:00', '12 18:00'],
  ['somewhere towards the evening', 'towards the evening-ish', '2026-06-12 19:00', '12 19:00'],
  ['the Monday after the fair', 'the Monday after the fair', '2026-06-15', '15 17:00'],
])('“%s” is a time that a model writes down, if somebody has said it: %s, %s', async (text, when, answer, time) => {
  await say('Remind me on Friday at five to call Ann')
  written = answer
  // The time words go along as they were said, for the date written by the model has to be held
  // against them.
  const reminderOrder = { wants: 'change', task: 'Call Ann', when } as const
  const told = await say(text, { intent: 'schedule_action', reminderOrder })
  // Both halves are compared at once: in this table a time left at 12 17:00 goes with the sentence
  // that it could not be pinned down, and a moved one goes without it.
  expect([times(), told.includes('could not pin down')]).toEqual([[`Call Ann: ${time}`], time === '12 17:00'])
  written = ''
})

// In Dutch, the time words get a second try by the model. The first Saturday of June is over by
// the 10th, so "every first saturday" gives 4 July, and half an hour from 14:30 is 15:00.
// "unclear" sets nothing and makes the chat ask when.
test.each([
  ['zet de ketting op elke eerste zaterdag van de maand om 10', 'every first saturday of the month 10:00', ['4 10:00']],
  ['herinner me over een half uurtje aan de ketting', '2026-06-10 15:00', ['10 15:00']],
  ['herinner me aan de ketting als Ben er is', 'unclear', []],
])(
  'the time of “%s”, in the words of a model that no list knows, it writes down once more as “%s”',
  async (text, answer, left) => {
    written = answer
    // Drops everything before the first of these three words, so the time clause remains: "als Ben
    // er is" from the third sentence. A new row needs one of these words in front of its time.
    const when = text.replace(/^.*?(?=elke|over|als)/, '')
    const order = orderOf({ text: 'Chain', args: { at: when } }, text, false, chat, when)
    expect(await say(text, order)).toContain(left.length > 0 ? 'Chain' : 'Wanneer')
    expect(times()).toEqual(left.map((time) => `Chain: ${time}`))
    written = ''
  },
)

// Wednesday at 7 has passed today, so it means the 17th, and being a week away it is told by its
// date. A change of the days replaces both entries: Tuesday and Friday are the 16th and 12th.
test('a reminder on two days is set for both, and “forget it” takes back both', async () => {
  const order = 'Remind me on Monday and Wednesday at 7 to run'
  expect(await say(order)).toBe('Done — I will remind you on Monday at 7:00 and on 17 June at 7:00: Run.')
  expect(times()).toEqual(['Run: 15 7:00', 'Run: 17 7:00'])
  await say('make it Tuesday and Friday')
  expect(times()).toEqual(['Run: 12 7:00', 'Run: 16 7:00'])
  // A minute later a second order is given, so "Forget it" has two to choose from. It takes back
  // both days of the swimming, and the running stays as it was.
  vi.setSystemTime(Date.now() + 60_000)
  await say(order.replace('run', 'swim'))
  expect(await say('Forget it')).toBe('Taken back — “Swim” is not planned any more.')
  expect(times()).toEqual(['Run: 12 7:00', 'Run: 16 7:00'])
  await say('Remind me every Monday at 8 to swim')
  // Here the days belong to one repeating rule, and the same kind of sentence has to keep it a
  // series.
  expect(await say('make it Tuesday and Friday at 9')).toContain('every Tuesday and Friday at 9:00')
})

// It is 14:30, so an hour like 6:00 that has passed today needs a reading. For a call to mum it
// becomes 18:00 today; for waking at 5:45 it becomes the next morning. An hour still ahead is kept
// as written, and 14:42 is the present time plus the twelve minutes of the timer.
test.each([
  ['wake me at 5:45', '2026-06-11 05:45', '11 5:45'],
  ['wake me at 5:45', '05:45', '11 5:45'],
  ['I have to be up at 6:15 tomorrow', '2026-06-11 06:15', '11 6:15'],
  ['Remind me at 6 to call mum', '2026-06-10 06:00', '10 18:00'],
  ['Remind me at 6 to call mum', '06:00', '10 18:00'],
  ['get me out of the house at 6', '18:00', '10 18:00'],
  ['a week on Monday at 9 I need a nudge', '2026-06-22 09:00', '22 9:00'],
  ['set a timer for 12 minutes for the eggs and tell me how long they need', '2026-06-10 14:42', '10 14:42'],
])('of “%s” a model’s hour %s is taken as written, unless it has passed', async (text, at, time) => {
  await say(text, { schedule: { kind: 'say', text: 'Tea', args: { at } } })
  expect(times()).toEqual([`Tea: ${time}`])
})

// This goes round say, so the sentence never enters the chat as a message. The hint that nothing
// sounds therefore has to come from the order that was made, not from the last user message.
test('whoever wants to be woken is told that nothing sounds, also where a good model’s order goes without their words', async () => {
  const order = { wish: newReminder, found: { time: 'tomorrow 5:45', what: 'Get up' }, clause: 'wake me at 5:45' }
  const { understanding } = deedOf({ ...order, isExact: true }, chat)
  const given = { files: [], generation: genStart(chat.id), background: false, fromUser: true }
  await applyUnderstanding20(order.clause, chat, { understanding, dropped: [] }, given)
  expect(chat.messages.at(-1)!.content).toContain('makes no sound')
})

// The columns are the second message, the thing and hour that a model gives, and all that is
// planned afterwards. "actually no, 10" replaces the hour and "the dentist, not the vet" the
// thing, while the hour of 9:00 stays when none is given. Words such as "again", "also" and "too"
// add a second entry, even behind a "no", and "no idea" is no correction.
test.each([
  ['actually no, 10', 'Ring the vet', '2026-06-11 10:00', 'Ring the vet: 11 10:00'],
  ['ten is better', 'Ring the vet', '2026-06-11 10:00', 'Ring the vet: 11 10:00'],
  ['oh wait, it is the dentist I need to ring, not the vet', 'Ring the dentist', '', 'Ring the dentist: 11 9:00'],
  ['and again at 10', 'Ring the vet', '2026-06-11 10:00', 'Ring the vet: 11 9:00, Ring the vet: 11 10:00'],
  ['I also need to ring Ann', 'Ring Ann', '2026-06-11 10:00', 'Ring the vet: 11 9:00, Ring Ann: 11 10:00'],
  ['no, remind me to ring Ann too', 'Ring Ann', '2026-06-11 10:00', 'Ring the vet: 11 9:00, Ring Ann: 11 10:00'],
  [
    'no idea what to cook, maybe pasta',
    'Cook pasta',
    '2026-06-11 10:00',
    'Ring the vet: 11 9:00, Cook pasta: 11 10:00',
  ],
])(
  'after a reminder, “%s” that a model orders as a new one is put in its place only where it corrects it',
  async (text, thing, at, all) => {
    await say('Remind me tomorrow at 9 to ring the vet')
    await say(text, { schedule: { kind: 'say', text: thing, args: at ? { at } : {} } })
    expect(times().join(', ')).toBe(all)
    // One step back leads to the same place for both outcomes: a replaced reminder returns, and an
    // added one goes.
    await latestUndo()!.goBack()
    expect(times()).toEqual(['Ring the vet: 11 9:00'])
  },
)

// Each correction starts again from the time before the shift it corrects. From 9:00, two hours
// give 11:00, and "no, by three" gives 12:00 and not 14:00. A plain hour such as 10:15 sets a new
// base: an hour later is 11:15, and "no, two" is 12:15.
test('a shift that is put right counts from the time before it', async () => {
  await say('Remind me tomorrow at 9 to ring the vet')
  // The rows form one conversation, so their order matters. "another" builds on the latest result:
  // 12:15 becomes 12:45, then 13:45, then 14:45. The last "no" takes back that final hour alone
  // and adds thirty minutes to 13:45, which gives 14:15. The inner arrays are spread into one
  // list.
  const shifts = [
    ...[
      ['push it back by two hours', '11:00'],
      ['no, by three', '12:00'],
      ['sorry, 90 minutes', '10:30'],
    ],
    ...[
      ['nein, um eine Stunde', '10:00'],
      ['no, at 10:15', '10:15'],
      ['make it an hour later', '11:15'],
    ],
    ...[
      ['no, two', '12:15'],
      ['push it back by another half hour', '12:45'],
      ['push it back another hour', '13:45'],
      ['verschieb es um noch eine Stunde', '14:45'],
      ['no, half an hour', '14:15'],
    ],
  ] as const
  for (const [text, time] of shifts) {
    await say(text)
    // The phrase stands in the compared value so that a failure names the sentence at which the
    // chain went wrong.
    expect([text, times()]).toEqual([text, [`Ring the vet: 11 ${time}`]])
  }
})

// "no, 30" after twenty minutes means thirty minutes from 14:30, so 15:00. The German "um 10" is
// an hour of the day, and since ten in the morning is over it becomes 22:00. After "2 hours", a
// bare "three" counts hours and gives 17:30.
test('a bare number counts what was counted before', async () => {
  await say('Remind me in 20 minutes to check the oven')
  expect(await say('no, 30')).toContain('15:00')
  expect(await say('nein, lieber um 10')).toContain('22:00')
  await say('Remind me in 2 hours to check the dough')
  expect(await say('sorry, three')).toContain('17:30')
})

// One part of the rule changes with each sentence and the rest has to carry over: the step first,
// then the day with 7:10 kept, then the hour with Friday kept.
test('how often something comes is changed, and its day and hour stay', async () => {
  await say('Remind me every Monday at 7:10 to take out the bins')
  expect(await say('make it every two weeks')).toContain('every 2 weeks on Monday at 7:10')
  expect(await say('mach daraus jeden Freitag')).toContain('jeden Freitag um 7:10')
  expect(await say('postpone it an hour')).toContain('every Friday at 8:10')
  expect(await say('Which reminders do I have?')).toContain('every Friday at 8:10')
  expect(await say('pause it')).toMatch(/^Paused/)
})

// A new hour moves the next coming of a series, so daily at 7 is tomorrow, the 11th. A part of the
// day settles which 7 is meant, and "the evening" alone gives 19:00. "this evening" also names the
// day, so a reminder of Friday moves to today.
test.each([
  ['Remind me every day at 18:00 to water the plants', 'Move the plants reminder to 7 in the morning', '11 7:00'],
  ['Remind me every Sunday at 18:00 to call mum', 'Move the mum reminder to 7 in the evening', '14 19:00'],
  ['Erinnere mich jeden Tag um 18 Uhr ans Gießen', 'Verschieb die Erinnerung ans Gießen auf 7 Uhr morgens', '11 7:00'],
  ['Recuérdame cada día a las 18:00 regar', 'Mueve el recordatorio de regar a las 7 de la mañana', '11 7:00'],
  ['Remind me on Friday at 9 to call Ann', 'Move the Ann reminder to 7 in the evening', '12 19:00'],
  ['Remind me on Friday at 9 to call Ann', 'Move the Ann reminder to the evening', '12 19:00'],
  ['Remind me on Friday at 9 to call Ann', 'Move the Ann reminder to 7 this evening', '10 19:00'],
  // In July, and not today.
  ['Remind me on 20 July at 9 to call Ann', 'Move the Ann reminder to the 10th', '10 9:00'],
])('“%s”, and then “%s”', async (order, change, time) => {
  await say(order)
  await say(change)
  // The words of the thing differ from row to row, so the time behind the colon is compared alone.
  expect(times().map((one) => one.split(': ')[1])).toEqual([time])
})

// An order without a usable time is answered with a question and leaves nothing planned. The next
// message can then be a bare time, and it is joined to the thing from before. A past date is
// refused alike, whether it was read by rules or handed over by a model.
test('what has no time, or one that has passed, is asked for, and the answer settles it', async () => {
  expect(await say('Remind me to buy milk')).toBe('I need a time for that reminder — when should I remind you?')
  expect(await say('tomorrow at 8')).toContain('remind you tomorrow at 8:00: Buy milk.')
  expect(await say('Remind me on 3 May 2026 to vote')).toContain('That moment has already passed')
  expect(await say('nudge me', { schedule: { text: 'Vote', args: { at: '2020-05-03 09:00' } } })).toContain(
    'already passed',
  )
  expect(times()).toEqual(['Buy milk: 11 8:00'])
})

test.each([
  ['Remind me yesterday at 9 to call Ann', 'That moment has already passed'],
  ['Remind me yesterday at 9', 'That moment has already passed'],
  ['Remind me today at 9 am to call Ann', 'That moment has already passed'],
  ['Erinnere mich gestern um 9 an den Müll', 'ist schon vorbei'],
  ['Recuérdame ayer a las 9 llamar a Ana', 'ya ha pasado'],
  ['Rappelle-moi hier à 9h de fermer la porte', 'déjà passé'],
  ['Ricordami ieri alle 9 di chiamare Anna', 'già passato'],
  ['Me lembre ontem às 9 de ligar para Ana', 'já passou'],
  ['昨天9点提醒我买牛奶', '已经过去'],
])('“%s” is refused, and the next time that is named settles it', async (order, refusal) => {
  expect(await say(order)).toContain(refusal)
  // However a model has read it.
  for (const at of ['2026-06-09 09:00', 'yesterday at 9'])
    expect(await say(order, { schedule: { kind: 'say', text: 'Call Ann', args: { at } } })).toContain(refusal)
  expect(times()).toEqual([])
  // The latest refused order is the one from the loop, and its thing is "Call Ann" in each row.
  // That is why one expectation fits all languages.
  await say('tomorrow at 8')
  expect(times()).toEqual(['Call Ann: 11 8:00'])
})

// In French "hier" is yesterday, in German it is here, so the word alone may not make an order
// past. In "yesterday's report" the day belongs to the thing. Moving a reminder to yesterday is no
// valid change either, and the report stays at 17:00.
test('what was yesterday may be the thing itself, and “here” in German is no day', async () => {
  await say("Remind me to send yesterday's report at 5")
  await say('Erinnere mich um 18 Uhr, hier den Tee abzugießen')
  await say('Move the report reminder to yesterday at 9')
  expect(times()).toEqual(["Send yesterday's report: 10 17:00", 'Hier den Tee abgießen: 10 18:00'])
})

// At 14:30 a bare 7 could still be this evening, but waking points to the morning, so it is
// tomorrow at 7:00. A daily 6 stays 6:00. Friday belongs to the tickets and not to the reminder,
// so a time is asked for.
test('the time is the one that the words say, and is not read into them again', async () => {
  expect(await say('Wake me up at 7')).toContain('tomorrow at 7:00')
  expect(await say('Every day at 6 give me the news')).toContain('every day at 6:00')
  expect(await say('Remind me to buy tickets for Friday')).toContain('I need a time')
})

// "not at night" becomes the span from 7:00 to 22:00, and an end without a start begins at 7:00.
// In "not between 10 and 7" the span left out runs over midnight, so what is kept is again 7:00 to
// 22:00. The first full hour after 14:30 is 15:00.
test('what comes each hour keeps to the hours that were named', async () => {
  expect(await say('Remind me every hour to drink water, but not at night')).toContain(
    'remind you every hour from 7:00 to 22:00: Drink water.',
  )
  expect(await say('Erinnere mich jede Stunde von 8 bis 20 Uhr ans Aufstehen')).toContain(
    'jede Stunde von 8:00 bis 20:00: Aufstehen.',
  )
  expect(await say('Remind me to stretch every 2 hours until 6pm')).toContain(
    'every 2 hours from 7:00 to 18:00: Stretch.',
  )
  expect(await say('Every 30 minutes check the news, but not between 10 and 7')).toContain(
    'every 30 minutes from 7:00 to 22:00, I will do this: Check the news.',
  )
  expect(times().slice(0, 2)).toEqual(['Drink water: 10 15:00', 'Aufstehen: 10 15:00'])
  // Days that are left out change the rule itself: daily without weekends is told as each weekday.
  expect(await say('Remind me every day at 9 to write, but not on weekends')).toMatch(/weekday at 9:00: Write\./)
})

// The reminder is planned although the relay took nothing. Three places have to agree on that: the
// answer in the chat, the notice on the page, and the entry in the mirror, which is marked as not
// taken and holds the reason.
test('with the relay away the device keeps it, and says so', async () => {
  isAway = true
  expect(await say('Remind me tomorrow at 8am to call Mum')).toBe(
    "Done — I will remind you tomorrow at 8:00: Call Mum. The server couldn't take it yet, so for now it is saved on this device alone.",
  )
  expect(document.getElementById('notify20')!.textContent).toContain('it is saved on this device only.')
  expect(schedulerMirrorRead20()).toMatchObject([
    { workerOk: false, lastError: 'The reminder service is not reachable just now.' },
  ])
  expect(times()).toEqual(['Call Mum: 11 8:00'])
})

// The first reminder is at 17:00, an hour before the exam. "before", and a bare length like "two
// hours", count from the exam at 18:00, so two hours give 16:00. "earlier" counts from the
// reminder, so the same two hours give 15:00.
test.each([
  ['rather two hours before', '16:00'],
  ['mejor 30 minutos antes', '17:30'],
  ['make it two hours', '16:00'],
  ['an hour earlier', '16:00'],
  ['two hours earlier', '15:00'],
])('of an exam at 18:00 that is told an hour before, “%s” is at %s', async (text, time) => {
  await say('Remind me an hour before my exam at 18:00 tomorrow')
  await say(text)
  expect(times().map((one) => one.split(' ').at(-1))).toEqual([time])
})

// The understanding given here is partly wrong on purpose. The model's date of 2023 loses against
// "noon tomorrow", which the user did say. Days are numbered from Monday as 1, so day 4 is
// Thursday the 11th.
test('what a model has read is checked against the message', async () => {
  const schedule = (text: string, args: object) => ({ schedule: { kind: 'say', text, args: { ...args } } })
  await say('Ping me at noon tomorrow about the pills', schedule('Take the pills', { at: '2023-10-12 00:00' }))
  await say('Tell me about the rubbish each week', schedule('Rubbish', { time: '19:00', days: [4] }))
  expect(times()).toEqual(['Take the pills: 11 12:00', 'Rubbish: 11 19:00'])
  // "each month" names neither a day nor an hour, so the third at noon would be the model's own
  // idea, and a time is asked for.
  expect(await say('each month', schedule('Rent', { monthly_day: 3, time: 'noon' }))).toContain(
    'I need a time for that reminder',
  )
  // The message holds 18:00 and the model 15:00, which is no contradiction: three hours before the
  // flight have been taken off already and may not be taken off again.
  const flight = schedule('Flight', { at: '2026-06-11 15:00' })
  expect(await say('3 hours before my flight at 18:00 tomorrow ping me', flight)).toContain(
    'tomorrow at 15:00: Flight.',
  )
  // "завтра" is a day without an hour, and the hour in the sentence went missing in the model's
  // reading, so the chat asks. A full date for the same sentence is accepted.
  expect(await say('завтра в восемь напомни про хлеб', schedule('Хлеб', { at: 'завтра' }))).toContain('I need a time')
  await say('завтра в восемь напомни про хлеб', schedule('Хлеб', { at: '2026-06-11 08:00' }))
  expect(times()).toContain('Хлеб: 11 8:00')
  // A chat that doesn't exist is asked about before a reminder is set for it.
  const elsewhere = schedule('Bread', { at: 'tomorrow at 9', deliverChat: 'Garage' })
  expect(await say('put it into the other chat', elsewhere)).toBe(
    'I couldn\'t find a chat called "Garage" — which chat should that reminder land in?',
  )
  expect(await say('I will run on Friday at 7', schedule('Run', { at: 'Friday at 7' }))).toBe(
    'Noted - I will keep "Run" on your list until you say it is done (nudge on Friday at 7:00).',
  )
})

// Five seconds past 7:00 in Berlin the poll nudges, and the entry is marked as nudged but not as
// delivered, since a promise still waits to be kept. "done" closes this Friday and leads on to the
// 19th. Saying it a second time doesn't end the series.
test('a promise is nudged until it is kept, and "done" after a reminder ends no series', async () => {
  const promise = { kind: 'say', text: 'Run', args: { time: '07:00', days: [5] } }
  await say('I will run every Friday at 7', { schedule: promise })
  vi.setSystemTime(Date.parse('2026-06-12T05:00:05Z'))
  await schedulerPoll20(chat)
  expect(schedulerMirrorRead20()).toMatchObject([{ nudged: true, delivered: false }])
  expect(await say('done')).toMatch(/^Done — "Run" will come round again .*19/)
  expect(times()).toEqual(['Run: 19 7:00'])
  await say('Remind me every day at 8 to drink water')
  expect(await say('mark run as done')).toContain('will come round again')
  expect(await say('cancel the water reminder')).toBe('Dropped "Drink water".')
})

// The daily pill at 8:20 is the series, and each step touches a single day of it. The answers are
// compared with the next date they name, for that shows whether the series itself was moved by
// mistake.
test('what is said of one time leaves the series as it is, and can be taken back', async () => {
  const order = (wants: 'done' | 'skip' | 'change', when = '') =>
    say('', { intent: 'schedule_action', reminderOrder: { wants, task: 'take my pill', when } })
  // Takes a day and a minute such as "11T08:20" and sets the clock ten seconds past it in Berlin
  // time, so that what is planned for that minute is due when the poll looks.
  const until = async (time: string) => {
    vi.setSystemTime(Date.parse(`2026-06-${time}:10+02:00`))
    await schedulerPoll20(chat)
  }
  await say('Remind me every day at 8:20 to take my pill')
  await until('11T08:20')
  expect(await order('change', 'in 10 minutes')).toBe(
    'Done — this time I will remind you today at 8:30: Take my pill. Otherwise it comes as before, next tomorrow at 8:20.',
  )
  await until('11T08:30')
  expect(await order('done')).toBe('Done — "Take my pill" will come round again tomorrow at 8:20.')
  // Twenty minutes before the pill is due, "done" already counts for today. Taking that back has
  // to make it due again, and the message at 8:20 shows that it did.
  await until('12T08:00')
  expect(await order('done')).toContain('again tomorrow at 8:20')
  await latestUndo()!.goBack()
  await until('12T08:20')
  expect(chat.messages.at(-1)!.content).toBe('⏰ Reminder: Take my pill')
  // The first skip is said of today's, so tomorrow follows. The second one finds nothing left of
  // today and leaves out Saturday, which makes Sunday the next.
  expect(await order('skip')).toBe('All right — "Take my pill" comes again tomorrow at 8:20.')
  expect(await order('skip')).toContain('next on Sunday')
})

// Today's pill was told at 7:30 and never ticked, so it still waits when the sentence falls in the
// evening. The time of tomorrow must replace the one of the 12th all the same: the series goes on
// with the 13th, and no pill is told at both 7:30 and 8:00.
test('a time of tomorrow takes the place of tomorrow’s, though nobody has ticked today’s', async () => {
  await say('Remind me every day at 7:30 to take my pill')
  vi.setSystemTime(Date.parse('2026-06-11T07:30:10+02:00'))
  await schedulerPoll20(chat)
  vi.setSystemTime(Date.parse('2026-06-11T18:20:00+02:00'))
  await say('', {
    intent: 'schedule_action',
    reminderOrder: { wants: 'change', task: 'take my pill', when: 'tomorrow 8:00', isOneTime: true },
  })
  expect(times()).toEqual(['Take my pill: 13 7:30', 'Take my pill: 12 8:00'])
})

// By 17:40 the hour 15:30 has passed for today, so it belongs to the following Wednesday, the
// 17th. The series leaves out that day and goes on with the 24th.
test('half an hour later, said when today’s is long over, is meant of the next visit', async () => {
  await say('Remind me every Wednesday at 15:00 to pack for the visit')
  vi.setSystemTime(Date.parse('2026-06-10T15:00:10+02:00'))
  await schedulerPoll20(chat)
  vi.setSystemTime(Date.parse('2026-06-10T17:40:00+02:00'))
  const order = { wants: 'change', task: 'visit', when: '15:30', isOneTime: true } as const
  await say('the next one is at half past, just that one', { intent: 'schedule_action', reminderOrder: order })
  expect(times()).toEqual(['Pack for the visit: 24 15:00', 'Pack for the visit: 17 15:30'])
})

// The weekday reminder comes tomorrow, on Thursday, and the other on Friday alone. The word
// "tomorrow" therefore fits one of them, and no question is needed. After the skip the first goes
// on with Friday at 8:15, and the single time at 9:00 stands beside both.
test('of two that are called alike, “tomorrow” and “just once” tell which is meant', async () => {
  await say('Remind me every weekday at 8:15 of the inhaler')
  await say('Remind me on Friday at 14:00 to pick up the inhaler')
  const order = { task: 'inhaler', when: 'tomorrow' } as const
  await say('', { intent: 'schedule_action', reminderOrder: { ...order, wants: 'skip' } })
  expect(times().map((one) => one.replace(/.*: /, ''))).toEqual(['12 8:15', '12 14:00'])
  const once = { ...order, wants: 'change', when: 'tomorrow 9:00', isOneTime: true } as const
  await say('', { intent: 'schedule_action', reminderOrder: once })
  expect(times().map((one) => one.replace(/.*: /, ''))).toEqual(['12 8:15', '12 14:00', '11 9:00'])
})

// The reminder of the 10th was told at 8 the next morning, because no poll ran before. It is still
// the latest one told, yet "today 22:00" is nearer to the one due at 21:00 on the 11th, and that
// one gives way.
test('a later hour of today takes the place of today’s, though yesterday’s was only told this morning', async () => {
  await say('Remind me every day at 21:00 to take my pill')
  vi.setSystemTime(Date.parse('2026-06-11T08:00:00+02:00'))
  await schedulerPoll20(chat)
  vi.setSystemTime(Date.parse('2026-06-11T13:00:00+02:00'))
  const order = { wants: 'change', task: 'take my pill', when: 'today 22:00', isOneTime: true } as const
  await say('', { intent: 'schedule_action', reminderOrder: order })
  expect(times()).toEqual(['Take my pill: 12 21:00', 'Take my pill: 11 22:00'])
})

test.each([
  ["he can't tomorrow, friday at the same time", ['Teach Kevin: 16 17:00', 'Teach Kevin: 12 17:00']],
  ["i'm at the dentist tomorrow, so friday for this one", ['Teach Kevin: 16 17:00', 'Teach Kevin: 12 17:00']],
])('of Tuesdays and Thursdays, “%s” moves the one that is named, though Tuesday’s still waits', async (text, left) => {
  // The clock starts on Monday, so Tuesday the 9th falls due, and no poll runs before Wednesday.
  // Two times are then open, that of Tuesday and the coming Thursday. Friday takes the place of
  // Thursday, and the series goes on with Tuesday the 16th.
  vi.setSystemTime(Date.parse('2026-06-08T12:00:00+02:00'))
  await say('Remind me every Tuesday and Thursday at 17:00 to teach Kevin')
  vi.setSystemTime(Date.parse('2026-06-10T09:00:00+02:00'))
  const order = { wants: 'change', task: 'teach Kevin', when: 'Friday 17:00', isOneTime: true } as const
  await say(text, { intent: 'schedule_action', reminderOrder: order })
  expect(times()).toEqual(left)
})

// Today's pill has just been ticked off, so it is the nearest in the talk but not the one meant.
// The filter looks at the 14th alone: its 21:00 has to be gone and 22:30 there once.
test('right after the pill of today was taken, “on Sunday at 22:30” moves that of Sunday', async () => {
  await say('Remind me every day at 21:00 until Sunday to take my pill')
  vi.setSystemTime(Date.parse('2026-06-10T21:00:10+02:00'))
  await schedulerPoll20(chat)
  await say('taken', { intent: 'schedule_action', reminderOrder: { wants: 'done', task: 'take my pill' } })
  const order = { wants: 'change', task: 'take my pill', when: 'Sunday 22:30', isOneTime: true } as const
  await say("we're out on sunday, make it half past ten then", { intent: 'schedule_action', reminderOrder: order })
  expect(times().filter((one) => / 14 /.test(one))).toEqual(['Take my pill: 14 22:30'])
})

// A span of four Thursdays is kept as four entries, 11, 18 and 25 June and 2 July. With the last
// day, without it or with the bare hour, the change has to reach all four and lose none.
test.each(['every Thursday 11:00 until 2 July 2026', 'every Thursday 11:00', '11:00'])(
  'of some Thursdays, “%s” moves each of them',
  async (when) => {
    await say('Remind me every Thursday at 9:00 until 2 July to take my drops')
    await say('', { intent: 'schedule_action', reminderOrder: { wants: 'change', task: 'take my drops', when } })
    expect(times()).toEqual([11, 18, 25, 2].map((day) => `Take my drops: ${day} 11:00`))
  },
)

// At five past midnight "today" is already the 11th, though the pill belongs to the evening
// before. The short delay to 0:15 must not use up the one due at 23:55 on the same date.
test('what came shortly before midnight comes again in ten minutes, and the next evening as well', async () => {
  await say('Remind me every day at 23:55 to take my pill')
  vi.setSystemTime(Date.parse('2026-06-10T23:55:10+02:00'))
  await schedulerPoll20(chat)
  vi.setSystemTime(Date.parse('2026-06-11T00:05:00+02:00'))
  const order = { wants: 'change', task: 'take my pill', when: 'today 0:15', isOneTime: true } as const
  await say('', { intent: 'schedule_action', reminderOrder: order })
  expect(times()).toEqual(['Take my pill: 11 23:55', 'Take my pill: 11 0:15'])
})

// Three hours a day are three entries. Of 8:00, 12:00 and 20:00 the nearest to 13:00 is noon, so
// the noon entry skips the 11th and goes on with the 12th, while the other two keep their next
// times.
test('of several hours, a time of tomorrow takes the place of the nearest', async () => {
  await say('Remind me every day at 8, 12 and 20 to take my drops')
  const reminderOrder = {
    wants: 'change' as const,
    task: 'take my drops',
    when: 'tomorrow 13:00',
    isOneTime: true as const,
  }
  await say('', { intent: 'schedule_action', reminderOrder })
  expect(times().toSorted()).toEqual([
    'Take my drops: 10 20:00',
    'Take my drops: 11 13:00',
    'Take my drops: 11 8:00',
    'Take my drops: 12 12:00',
  ])
})

// More than two days after its time the reminder is told as missed. A greeting below it must not
// be taken as an answer, so its time stays "never".
test('below what was missed, “morning” greets, and “tomorrow at 9” says when it is to come after all', async () => {
  await say('Remind me tomorrow at 8 to call Ann')
  vi.setSystemTime(Date.parse('2026-06-14T07:00:00+02:00'))
  await schedulerPoll20(chat)
  expect(chat.messages.at(-1)!.content).toContain('You missed a reminder: Call Ann')
  const missed = { ...chat.messages.at(-1)! }
  await say('morning')
  expect(times()).toEqual(['Call Ann: never'])
  // The copy puts the missed reminder at the end of the chat again, so that the next sentence is
  // said right below it and not below the greeting.
  chat.messages.push(missed)
  await say('tomorrow at 9')
  expect(times()).toContain('Call Ann: 15 9:00')
})

// Counted from tomorrow, 11 June, fifty mornings end on 30 July: twenty in June and thirty in
// July. The model's rule names all seven days but no end, so the end has to come from the user's
// words.
test('what is to come until a day is over with its last time', async () => {
  const schedule = { kind: 'say', text: 'Stretch', args: { time: '09:00', days: [1, 2, 3, 4, 5, 6, 7] } }
  const text = 'Remind me every day at 9 for the next 50 days to stretch'
  expect(await say(text, { schedule })).toContain('every day at 9:00 until 30 July')
  const next = async (day: string) => {
    vi.setSystemTime(Date.parse(`2026-07-${day}T09:00:10+02:00`))
    await schedulerPoll20(chat)
    return times()
  }
  // After the 29th one time is left. After the 30th there is no next one, and the entry counts as
  // delivered.
  expect(await next('29')).toEqual(['Stretch: 30 9:00'])
  expect(await next('30')).toEqual(['Stretch: never'])
  expect(schedulerMirrorRead20()).toMatchObject([{ delivered: true }])
})

// A single reminder that was told has no next time, yet it can still be spoken of. "tomorrow"
// without an hour keeps the 14:40 at which it was planned. One step back returns it to "never",
// from where skipping ends it and a new time brings it back.
test('what came once is done, comes again when it is wanted, or not at all', async () => {
  const order = (wants: 'done' | 'skip' | 'change', when = '') =>
    say('', { intent: 'schedule_action', reminderOrder: { wants, task: 'tea', when } })
  await say('Remind me in 10 minutes about the tea')
  vi.setSystemTime(Date.parse('2026-06-10T12:40:20Z'))
  await schedulerPoll20(chat)
  expect(await order('change', 'tomorrow')).toContain('tomorrow at 14:40 instead')
  await latestUndo()!.goBack()
  expect(times()).toEqual(['The tea: never'])
  expect(await order('skip')).toMatch(/^All right\. "The tea" won't come again by itself/)
  expect(await say('friday at 6 then')).toContain('on Friday at 18:00: The tea')
})

// The bill was told two days ago, and a newer reminder about the rent has been set since. The name
// decides, so neither the age of the one nor the freshness of the other may lead "done" to the
// rent.
test('“I have paid it”, two days after that came, is known by its name', async () => {
  await say('Remind me in 10 minutes to pay the power bill')
  vi.setSystemTime(Date.parse('2026-06-10T12:40:20Z'))
  await schedulerPoll20(chat)
  vi.setSystemTime(Date.parse('2026-06-12T15:00:00Z'))
  await say('Remind me tomorrow at 9 to pay the rent')
  const reminderOrder = { wants: 'done', task: 'Pay the power bill', when: '' } as const
  expect(await say('the power bill is paid', { intent: 'schedule_action', reminderOrder })).toContain(
    'Pay the power bill',
  )
})

// The first time was in the evening, which could tempt one to read 10 as 22:00. The hour of the
// new order is taken as written.
test('what has come in the evening, and is wanted again on another day, comes there in the morning', async () => {
  await say('Remind me at 21:00 to ring the garage')
  vi.setSystemTime(Date.parse('2026-06-10T19:00:20Z'))
  await schedulerPoll20(chat)
  const again = { wants: 'change', task: 'ring the garage', when: 'tomorrow 10:00' } as const
  expect(await say('No, ask me again tomorrow at 10', { intent: 'schedule_action', reminderOrder: again })).toContain(
    'tomorrow at 10:00 instead',
  )
})

// "buy" fits both reminders, so nothing moves and each one is offered as a button. A button
// carries its own text and its own order, and sending both back settles the question without a new
// search.
test('of two that could be meant the user names the one', async () => {
  await say('Remind me tomorrow at 8 to buy milk')
  await say('Remind me tomorrow at 9 to buy eggs')
  expect(await say('Move the buy reminder to Friday')).toBe(
    'More than one scheduled task matches "buy": "Buy milk", "Buy eggs" — which one do you mean?',
  )
  const [first, second] = chat.messages.at(-1)?.options104?.options ?? []
  expect([first?.label, second?.label]).toEqual(['Buy milk (tomorrow at 8:00)', 'Buy eggs (tomorrow at 9:00)'])
  expect(await say(second!.text, second!.order as Partial<Understanding>)).toContain('Buy eggs')
  expect(await say('Move the eggs reminder to Friday at 10')).toContain('on Friday at 10:00 instead: Buy eggs.')
  // A name that fits no reminder gives no sure wish, so the sentence isn't taken for an order
  // about one of the two.
  expect(read('Remove the login reminder', chat).sure).toEqual([])
  // With the relay out of reach, a cancelled reminder could still come from there. It therefore
  // stays in the mirror, and the answer says so.
  isAway = true
  expect(await say('Cancel the milk reminder')).toMatch(/^I couldn't reach the reminder service .* is still saved/)
  expect(times()).toEqual(['Buy milk: 11 8:00', 'Buy eggs: 12 10:00'])
})

test('a routine with other words is still something that is done', async () => {
  const schedule = { kind: 'task', text: 'Tell me the weather in Rome', args: { time: '07:00' } } as const
  await say('Tell me the weather in Rome every day at 7', { intent: 'schedule_reminder', schedule })
  const task = schedulerMirrorRead20()[0]!.localId
  const reminderOrder = { wants: 'reword', task, text: 'Tell me the weather in Paris' } as const
  expect(await say('for Paris instead', { intent: 'schedule_action', reminderOrder })).toContain(
    'I will do this: Tell me the weather in Paris.',
  )
})

// "that" means the question that was asked before. By the second order there is already another
// order in between, and "that" still has to reach the bank rate, not the reminder made of it.
test('“tell me that every Monday” repeats what was asked before', async () => {
  const told = 'I will do this: Which rate does my bank offer?'
  chat.messages.push({ role: 'user', content: 'Which rate does my bank offer?', ts: 1 })
  chat.messages.push({ role: 'assistant', content: '3.2 %.', ts: 2 })
  expect(await say('Tell me that every Monday at 8')).toContain(told)
  expect(await say('Tell me that every Friday at 9')).toContain(told)
})

// A weekday given to a weekly series moves the whole series, and so does a shift by an hour.
// "tomorrow" and "two days later" concern the next coming alone, here Friday the 12th, so the
// series goes on with the 19th. Undo follows each of these, so the later steps start from Friday
// at 10:00 again.
test('another day leaves a series a series, and a journey is never told too late', async () => {
  await say('Remind me every Monday at 9 to water the plants')
  expect(await say('Move the plants reminder to Friday at 10')).toContain('every Friday at 10:00 instead')
  // A day that is no weekday of each week is for the next time alone.
  expect(await say('Move the plants reminder to tomorrow at 10')).toBe(
    'Done — this time I will remind you tomorrow at 10:00: Water the plants. Otherwise it comes as before, next on 19 June at 10:00.',
  )
  await latestUndo()!.goBack()
  expect(await say('Move the plants reminder to two days later')).toContain('this time I will remind you on Sunday')
  await latestUndo()!.goBack()
  expect(times()).toEqual(['Water the plants: 12 10:00'])
  expect(await say('Move the plants reminder to an hour later')).toContain('every Friday at 11:00 instead')
  expect(await say('Move the plants reminder to an hour earlier')).toContain('every Friday at 10:00 instead')
  expect(await say('Move the plants reminder to every Monday at 7')).toContain('every Monday at 7:00 instead')
  expect(await say('Move the plants reminder to every Friday at 6')).toContain('every Friday at 6:00 instead')
  expect(await say('Move the plants reminder to every Friday at 10')).toContain('every Friday at 10:00 instead')
  // Friday at 6 is kept as the morning, since too early does less harm for a journey than too
  // late. The answer names the sentence that would make it the evening.
  expect(await say('Remind me on Friday at 6 to leave for the airport')).toMatch(
    /on Friday at 6:00: .* If you meant the evening, say "make it 18:00"\.$/,
  )
  expect(await say('make it 18:00')).toContain('on Friday at 18:00')
  // These are said right after the journey was changed, so they shift that and leave the plants
  // alone.
  expect(await say('Mach es eine Stunde später')).toContain('am Freitag um 19:00')
  expect(await say('an hour earlier')).toContain('on Friday at 18:00')
  expect(times()).toEqual(['Water the plants: 12 10:00', 'Leave for the airport: 12 18:00'])
})

test('whoever wants no reminder of something any more says so in plain words', async () => {
  await say('Erinnere mich jeden Montag um 7:30 an den Müll')
  await say('Remind me tomorrow at 5 pm to call the dentist')
  expect(await say('Pausiere die Erinnerung an den Müll')).toMatch(/^Pausiert/)
  // Where none is named, those are offered to which it can be done.
  for (const [wants, offered] of [
    ['resume', /Müll/],
    ['pause', /dentist/],
  ] as const) {
    await say('', { intent: 'schedule_action', reminderOrder: { wants, task: '' } })
    const labels = chat.messages.at(-1)!.options104!.options.map(({ label }) => label)
    expect(labels).toEqual([expect.stringMatching(offered)])
  }
  await say('Pause the dentist reminder')
  // By now both are paused and nothing is left to pause. The answer names what is paused already
  // and has no buttons, for none of them would do anything.
  await say('', { intent: 'schedule_action', reminderOrder: { wants: 'pause', task: '' } })
  expect(chat.messages.at(-1)!).toMatchObject({ content: expect.stringMatching(/dentist.*\bpaused\)/) })
  expect(chat.messages.at(-1)!.options104).toBeUndefined()
  await say('Resume the dentist reminder')
  expect(await say('Reaktiviere die Erinnerung an den Müll')).toBe('„Müll“ kommt wieder zu seinen Zeiten.')
  expect(await say('Erinnere mich nicht mehr an den Müll')).toBe('„Müll“ ist gestrichen.')
  expect(await say("Don't remind me about the dentist any more")).toBe('Dropped "Call the dentist".')
  expect(times()).toEqual([])
})

// A refused order is remembered with its thing, so the bare minutes that follow complete it:
// "Timer" for the first and "Tee" for the second.
test('a timer of seconds is refused as such, and its minutes settle it', async () => {
  expect(await say('Set a timer for 30 seconds')).toMatch(/^I can time whole minutes/)
  expect(await say('2 minutes')).toContain('Timer')
  expect(await say('Erinnere mich in 90 Sekunden an den Tee')).toMatch(/^Ich kann nur ganze Minuten/)
  await say('in 2 Minuten')
  expect(times()).toEqual(['Timer: 10 14:32', 'Tee: 10 14:32'])
  // Half a minute more or less would be too much of it.
  expect(schedulerMirrorRead20().map(({ nextTs }) => nextTs! - Date.now())).toEqual([120_000, 120_000])
})

// The model returns the thing and no time, so the chat asks, and the next message supplies the
// rule. A feast day counts as a date: New Year's Eve is 31 December, and it comes at 9:00 where no
// hour is said.
test('an order whose time nobody could read is asked about, and never left to a model that only talks', async () => {
  const rent = { kind: 'say', text: 'Pay rent', args: {} }
  expect(await say('Remind me at the start of it to pay rent', { schedule: rent })).toMatch(/^I need a time/)
  expect(await say('on the first of every month')).toContain('Pay rent')
  expect(await say("Remind me on New Year's Eve at 23:00 to call Ann")).toContain('on 31 December at 23:00: Call Ann')
  expect(await say('Erinnere mich an Silvester an den Sekt')).toContain('am 31. Dezember um 9:00: Sekt')
})

// Times are sorted before they are compared, as an entry that was brought back may stand at
// another place in the mirror.
test('a reminder that was dropped or moved by talking comes back with Undo', async () => {
  await say('Erinnere mich morgen um 7 ans Training')
  await say('Remind me tomorrow at 8 to buy milk')
  const before = times()
  expect(await say('Lösche die Erinnerung ans Training')).toBe('„Training“ ist gestrichen.')
  await latestUndo()!.goBack()
  expect(times().toSorted()).toEqual(before.toSorted())
  expect(await say('Move the milk to Friday at 10')).toContain('on Friday at 10:00 instead')
  await latestUndo()!.goBack()
  expect(times().toSorted()).toEqual(before.toSorted())
  // "Move ... to Friday" has the form of an order, but no reminder is about a sofa, so it isn't
  // one for sure.
  expect(read('Move the sofa to Friday at 10', chat).sure).toEqual([])
  expect(await say('Pausiere das Training')).toMatch(/^Pausiert/)
})

test('all reminders go at once, after a yes, and routines stay', async () => {
  await say('Remind me tomorrow at 8 to buy milk')
  await say('Remind me every Monday at 9 to water the plants')
  await say('Every day at 6 give me the news')
  // The answer isn't awaited yet. It arrives after the question has been confirmed, so waiting
  // here would block the test before it could say yes.
  const answer = say('Cancel all my reminders')
  const asked = await vi.waitFor(() => {
    const last = chat.messages.at(-1)!
    expect(last.content).toBe('Remove all 2 reminders: "Buy milk", "Water the plants"?')
    return last
  })
  // The id of the question connects this yes with the call that waits. Two reminders are removed,
  // while the daily news is a task and was not counted in the question.
  resolveAsk74(asked.confirm74!.id, 'yes')
  expect(await answer).toBe('Removed 2 reminders.')
  expect(times()).toEqual(['Give me the news: 11 6:00'])
})

// Two minutes are below the five that can be kept, so nothing is set and the nearest step is
// offered. The button's own text then serves as the next order. Splitting the sentence behind "is
// " leaves "every 5 minutes" to look for in the answer.
test.each([['Remind me every 2 minutes to blink', { every_minutes: 2 }, 'The nearest I can do is every 5 minutes']])(
  'what no rule can keep is told, with the nearest that works: %s',
  async (text, args, nearest) => {
    expect(await say(text, { schedule: { kind: 'say', text: 'Do it', args } })).toContain(nearest)
    expect(times()).toEqual([])
    expect(await say(chat.messages.at(-1)!.options104!.options[0]!.text)).toContain(nearest.split(/is |: /)[1])
    expect(times()).toHaveLength(1)
  },
)

// Rules that a plain list of weekdays can't hold, such as the second Tuesday or the last Friday of
// a month, have to come back in the answer as they were said. The weekend stands for Saturday and
// Sunday. However it is worded, one order makes one entry.
test.each([
  [
    'Remind me every second Tuesday of the month at 6pm to put out the recycling',
    'every second Tuesday of the month at 18:00',
  ],
  [
    'Erinnere mich jeden letzten Freitag im Monat um 7 Uhr an die gelbe Tonne',
    'jeden letzten Freitag im Monat um 7:00',
  ],
  ['Remind me every day during the week at 7:00 to pack the lunchboxes', 'every weekday at 7:00'],
  ['Erinnere mich unter der Woche jeden Tag um 7 Uhr an die Brotdosen', 'jeden Werktag um 7:00'],
  ['remind me on the first Monday of every month at 9 to pay the rent', 'every first Monday of the month at 9:00'],
  ['Remind me every other weekend at 10 to water the cactus', 'every 2 weeks on Saturday and Sunday at 10:00'],
])('“%s” is kept as it was said', async (text, when) => {
  expect(await say(text)).toContain(when)
  expect(times()).toHaveLength(1)
})

// With a step of two weeks "Friday" alone leaves open which one, so the next day is told as well.
// Moving it to Saturday changes the day, and the mirror must still hold a step of two weeks.
test('what comes every few days or weeks is told with the day on which it comes next, and keeps its step when it is moved', async () => {
  expect(await say('Remind me every other Friday at 6pm to put out the recycling')).toBe(
    'Done — I will remind you every 2 weeks on Friday at 18:00 (next on Friday): Put out the recycling.',
  )
  expect(await say('Verschieb es auf Samstag um 10')).toContain('alle 2 Wochen am Samstag um 10:00')
  expect(await say('Every other day at 7 give me the news')).toContain('every 2 days at 7:00')
  expect(schedulerMirrorRead20().map(({ kind, rule }) => [kind, rule!.step!.count, rule!.step!.of])).toEqual([
    ['reminder', 2, 'week'],
    ['task', 2, 'day'],
  ])
})

// The old hour goes on until the new one begins. Wednesday, Thursday and Friday become three
// single entries at 19:30, and the series starts on Saturday the 13th at 20:00. The day it starts
// may stand in the order with or without "every day", and in German.
test.each(['every day 20:00 from Saturday', 'from Saturday 20:00', 'ab Samstag 20:00'])(
  'what has another hour “%s” comes as before until then',
  async (when) => {
    await say('Remind me every day at 19:30 to take the pill')
    const reminderOrder = { wants: 'change' as const, task: 'Take the pill', when }
    await say('From Saturday the pill is at 8 in the evening', { intent: 'schedule_action', reminderOrder })
    expect(times().toSorted()).toEqual([
      'Take the pill: 10 19:30',
      'Take the pill: 11 19:30',
      'Take the pill: 12 19:30',
      'Take the pill: 13 20:00',
    ])
  },
)

// It is just past 16:00 and 17:00 is still ahead, so the bare hour would come again today. The
// model dropped "from tomorrow", and it has to be taken from the user's sentence: the first new
// time is the 11th.
test.each([
  ['can you make that 5 instead of 4 from tomorrow', 'every day 17:00'],
  ['à partir de demain plutôt à 17h', '17:00'],
])('“%s”, when today’s has come, begins tomorrow, where a model has written the hour alone', async (text, when) => {
  await say('Remind me every day at 16:00 to take my iron')
  vi.setSystemTime(Date.parse('2026-06-10T14:00:20Z'))
  await schedulerPoll20(chat)
  await say(text, { intent: 'schedule_action', reminderOrder: { wants: 'change', task: 'iron', when } })
  expect(times()).toEqual(['Take my iron: 11 17:00'])
})

// The hour is the old one and just the start is new, so the days before are meant to be free. No
// single entries fill the gap here, unlike where the hour changes.
test('what only begins later, at its old hour, doesn’t come until then', async () => {
  await say('Remind me every day at 19:30 to take the pill')
  const reminderOrder = { wants: 'change' as const, task: 'Take the pill', when: 'every day 19:30 from Saturday' }
  await say("starting on Saturday, I'm off till then", { intent: 'schedule_action', reminderOrder })
  expect(times()).toEqual(['Take the pill: 13 19:30'])
})

// Two hours are two entries in the mirror. Naming one of them for the whole thing drops the other,
// instead of setting both to 8:00.
test('“only in the morning” leaves one of two times', async () => {
  await say('Remind me every day at 8 and at 20 to take the pill')
  const reminderOrder = { wants: 'change' as const, task: 'Take the pill', when: 'every day 8:00' }
  expect(await say('The evening pill is off, only mornings now', { intent: 'schedule_action', reminderOrder })).toBe(
    'Done — I will remind you every day at 8:00 instead: Take the pill.',
  )
  expect(schedulerMirrorRead20().map(({ rule }) => rule?.time)).toEqual(['08:00'])
})

// Both orders mean the same: the evening pill stops on Saturday, the 13th. Its last three evenings
// are kept as single entries, and the morning series is untouched. The start of the change stands
// in the sentence alone and not in the order.
test.each([
  ['From Saturday he needs no evening pill any more', { wants: 'change', when: 'every day 8:00' }],
  ['Ab Samstag braucht er abends keine mehr', { wants: 'remove', isOneHour: true }],
] as const)('“%s” leaves that time of a series until then', async (text, order) => {
  await say('Remind me every day at 8 and at 20 to take the pill')
  const evening = schedulerMirrorRead20().find(({ rule }) => rule?.time === '20:00')!
  const task = order.wants === 'remove' ? evening.localId : 'Take the pill'
  await say(text, { intent: 'schedule_action', reminderOrder: { ...order, task } })
  expect(times().toSorted()).toEqual([
    'Take the pill: 10 20:00',
    'Take the pill: 11 20:00',
    'Take the pill: 11 8:00',
    'Take the pill: 12 20:00',
  ])
})

// The part of the day chooses between two entries of one thing, although another reminder was set
// after them. At 14:30 the 8:00 of today is over, so what is left comes on the 11th, while 20:00
// still comes on the 10th.
test.each([
  ['Cancel the morning one', '20:00'],
  ['Cancel the evening one', '8:00'],
  ['Quita la de la mañana', '20:00'],
  ['Supprime celui du soir', '8:00'],
])('of what comes at 8 and 20, “%s” leaves that at %s', async (text, left) => {
  await say('Remind me every day at 8 and at 20 to take the pill')
  await say('Remind me every Friday at 12 to water the plants')
  expect(await say(text)).toContain(` ${left}`)
  expect(times()).toEqual([`Take the pill: 1${left === '8:00' ? 1 : 0} ${left}`, 'Water the plants: 12 12:00'])
})

test.each([
  ["that's only until Friday", 'until Friday', 'every day at 12:00 until 12 June'],
  ['after Friday I don’t need it', 'every day 12:00 until Friday', 'every day at 12:00 until 12 June'],
  ['nur bis Freitag, und um 18 Uhr', 'every day 18:00 until Friday', 'jeden Tag um 18:00 bis 12. Juni'],
])('what comes every day ends after “%s”', async (text, when, told) => {
  await say('Remind me every day at 12 to feed the cat')
  const reminderOrder = { wants: 'change' as const, task: 'Feed the cat', when }
  expect(await say(text, { intent: 'schedule_action', reminderOrder })).toContain(told)
  expect(schedulerMirrorRead20().map(({ rule }) => rule?.until)).toEqual(['2026-06-12 23:59'])
})

// Longer series hold an end in their rule, while a span of a few days is kept as single entries
// without one. Naming both hours again with another day must shorten either form and add no second
// set.
test.each([
  ['Remind me every day at 8 and at 20 to take the pill', 'every day at 8:00 and 20:00 until 12 June'],
  // Each time of a few days is kept by itself.
  ['Remind me every day at 8 and at 20 until Monday to take the pill', 'until 12 June'],
])('“%s” has a new last day, where a model names both hours again', async (text, told) => {
  await say(text)
  const when = 'every day 8:00 and 20:00 until Friday'
  const reminderOrder = { wants: 'change' as const, task: 'Take the pill', when }
  expect(await say('only till Friday', { intent: 'schedule_action', reminderOrder })).toContain(told)
  // Reads the last day from the rule where there is one, and from the entry's own time otherwise.
  // Both begin with year, month and day, so sorting them as text puts the latest last.
  const last = schedulerMirrorRead20().flatMap(({ rule, nextTs }) => rule?.until ?? new Date(nextTs!).toISOString())
  expect(last.toSorted().at(-1)).toContain('2026-06-12')
})

// Both hours change at once, 8:00 to 7:00 and 20:00 to 19:00. The answer has to name the two of
// them, not one new hour and one old.
test('for some days of pills at two hours, “7h et 19h” are both new', async () => {
  await say('Remind me every day at 8 and at 20 until Friday to take the pill')
  const when = 'every day 7:00 and 19:00 until Friday'
  const reminderOrder = { wants: 'change' as const, task: 'Take the pill', when }
  expect(await say('7h et 19h', { intent: 'schedule_action', reminderOrder })).toMatch(/7:00.+19:00/)
})

// The evening hour moves from 18:00 to 19:00 right after today's was told. The order may leave out
// the last day, and the reminder must not run on beyond it. The rows cover a long span and one of
// a few days.
test.each([
  ['30 June', 'every day 8:00 and 19:00 until 2026-06-30'],
  ['30 June', 'every day 8:00 and 19:00'],
  ['12 June', 'every day 8:00 and 19:00'],
])('what comes at two hours until %s keeps its last day, where a model writes “%s”', async (day, when) => {
  await say(`Remind me every day at 8 and at 18 until ${day} to take the pill`)
  vi.setSystemTime(Date.parse('2026-06-10T18:00:20+02:00'))
  // Null is passed because no chat is open for this poll.
  await schedulerPoll20(null)
  const reminderOrder = { wants: 'change' as const, task: 'Take the pill', when }
  await say('The evening ones at 7 please', { intent: 'schedule_action', reminderOrder })
  expect([...new Set(times().map((time) => time.split(' ').at(-1)))].toSorted()).toEqual(['19:00', '8:00'])
  // As above, the end comes from the rule or from the last single entry, and it has to be the day
  // that was given at the start.
  const last = schedulerMirrorRead20().flatMap(({ rule, nextTs }) => rule?.until ?? new Date(nextTs!).toISOString())
  expect(last.toSorted().at(-1)).toContain(`2026-06-${day.slice(0, 2)}`)
})

// The night dose is one of several entries called alike. It is found by its day and hour, whether
// the entries were set one by one or as a span. In the second row Friday's dose at 1:00 stays,
// since the skip names tomorrow.
test.each([
  [
    ['today at 20:00', 'tomorrow at 01:00', 'tomorrow at 07:00'],
    ['10 20:00', '11 7:00'],
  ],
  [['every day at 01:00 and at 07:00 until Friday'], ['11 7:00', '12 1:00', '12 7:00']],
])('of what comes %j, “not the one at 1 in the night” leaves all others', async (set, left) => {
  for (const at of set) await say(`Remind me ${at} to take paracetamol`)
  const reminderOrder = { wants: 'skip' as const, task: 'Take paracetamol', when: 'tomorrow 1:00' }
  await say('not the one at 1 in the night', { intent: 'schedule_action', reminderOrder })
  expect(times().toSorted()).toEqual(left.map((time) => `Take paracetamol: ${time}`))
})

// A day that is left out stands in the rule as a skip and doesn't end the series. "this Thursday"
// is tomorrow, the 11th.
test.each([
  ['Remind me every Thursday at 18:30 to sing, but not on 18 June', 'every Thursday at 18:30 (not on 18 June)'],
  ['Remind me every Thursday at 18:30 to sing, but not this Thursday', 'every Thursday at 18:30 (not on 11 June)'],
])('“%s” leaves out that day alone', async (text, told) => {
  expect(await say(text)).toContain(told)
  // Takes the day number out of the expected answer, 18 or 11, so that the mirror is checked
  // against the same day that the user is told.
  const [left] = /1[18](?= June)/.exec(told)!
  expect(schedulerMirrorRead20().map(({ rule }) => rule?.skips)).toEqual([[`2026-06-${left}`]])
})

// The id names the evening entry and isOneHour keeps the change to it. The user thinks of one
// reminder, so the answer lists 8:00 along with the new 19:00.
test('of two hours of one thing one moves, and the answer names both', async () => {
  await say('Remind me every day at 8 and at 20 to take the pill')
  const evening = schedulerMirrorRead20().find(({ rule }) => rule?.time === '20:00')!
  const reminderOrder = { wants: 'change' as const, task: evening.localId, when: 'every day 19:00', isOneHour: true }
  expect(await say('make the later one 7 pm', { intent: 'schedule_action', reminderOrder })).toBe(
    'Done — I will remind you every day at 8:00 and 19:00 instead: Take the pill.',
  )
})

// A single Friday takes the place of the series, and a word like "once" or "not always" is enough
// for that. In the last row "not every Friday" comes with a second weekday, so it stays a series.
// Its next time is still Friday the 12th, as Monday is the 15th.
test.each([
  ['just this Friday, not every week', 'Friday 12:00', '12 12:00', false],
  ['no, just once', 'Friday 12:00', '12 12:00', false],
  ['nur diesen Freitag, nicht jede Woche', 'Freitag 12:00', '12 12:00', false],
  ['no, not always', 'Friday', '12 12:00', false],
  ['not every Friday, Mondays too', 'every Monday and Friday 12:00', '12 12:00', true],
])('of what was to come every Friday, “%s” leaves %s alone', async (text, when, time, isSeries) => {
  await say('Remind me every Friday at 12 to water the plants')
  const reminderOrder = { wants: 'change' as const, task: 'Water the plants', when }
  await say(text, { intent: 'schedule_action', reminderOrder })
  expect(times()).toEqual([`Water the plants: ${time}`])
  expect(schedulerMirrorRead20().map(({ rule }) => rule?.kind !== 'once')).toEqual([isSeries])
})

// "From Saturday" belongs to the running. If it were read as the start of the deletion, yoga would
// stay as single entries until then.
test('what is deleted comes no more, whatever else begins on a later day', async () => {
  await say('Remind me every day at 8 to do yoga')
  const reminderOrder = { wants: 'remove' as const, task: 'Do yoga' }
  await say('Delete the yoga reminder. From Saturday I go running', { intent: 'schedule_action', reminderOrder })
  expect(schedulerMirrorRead20()).toEqual([])
})

// Filling the time until August would need 52 single evenings, from 10 June to 31 July, where
// "from Saturday" needed three. So nothing changes, and the answer says what stays, for the user
// must not believe that it was done.
test('what would come too often until then stays, and that is said', async () => {
  await say('Remind me every day at 8 and at 20 to take the pill')
  const reminderOrder = { wants: 'change' as const, task: 'Take the pill', when: 'every day 8:00' }
  const answer = await say('From August he needs no evening pill', { intent: 'schedule_action', reminderOrder })
  expect(answer).toContain('every day at 8:00 and 20:00, and stays so')
  expect(schedulerMirrorRead20()).toHaveLength(2)
  await say('Remind me every day at 19:30 to water the roses')
  const moved = { wants: 'change' as const, task: 'Water the roses', when: 'every day 20:00 from 1 August' }
  const other = await say('From August on the roses are at 8', { intent: 'schedule_action', reminderOrder: moved })
  expect(other).toContain('every day at 19:30, and stays so')
  expect(times()).toContain('Water the roses: 10 19:30')
})

// The two hours of the antibiotic and the three of the drops are five entries, but the user hears
// of two reminders. The cat's two hours go with one sentence and leave those five.
test('several times of one thing are one reminder to the user: set, listed, moved and dropped together', async () => {
  expect(await say('Remind me twice a day, at 8 and at 20, to take the antibiotic')).toBe(
    'Done — I will remind you every day at 8:00 and 20:00: Take the antibiotic.',
  )
  expect(await say('Erinnere mich dreimal täglich um 8, 14 und 20 Uhr an die Tropfen')).toBe(
    'Gut — ich erinnere dich jeden Tag um 8:00, 14:00 und 20:00: Tropfen.',
  )
  expect(schedulerMirrorRead20()).toHaveLength(5)
  expect(await say('Remind me tomorrow at 9 and at 18:00 to feed the cat')).toContain(
    'tomorrow at 9:00 and 18:00: Feed the cat',
  )
  expect(await say('Delete the cat reminder')).toBe('Dropped "Feed the cat".')
  expect(await say('What reminders do I have?')).toContain(
    '- Take the antibiotic (reminder, every day at 8:00 and 20:00)\n- Tropfen (reminder, every day at 8:00, 14:00 and 20:00)',
  )
  // One new hour replaces the nearest: 8:00 becomes 9:00 and 20:00 stays. A shift moves both, to
  // 10:00 and 21:00. A full list replaces the set and may change its size, so three hours and the
  // three of the drops make six entries.
  expect(await say('Move the antibiotic to 9')).toContain('every day at 9:00 and 20:00 instead')
  expect(await say('Move the antibiotic to an hour later')).toContain('every day at 10:00 and 21:00 instead')
  await latestUndo()!.goBack()
  expect(await say('Move the antibiotic to 7, 15 and 23:00')).toContain('every day at 7:00, 15:00 and 23:00 instead')
  expect(schedulerMirrorRead20()).toHaveLength(6)
  await latestUndo()!.goBack()
  expect(await say('Delete the reminder for the antibiotic')).toBe('Dropped "Take the antibiotic".')
  expect(schedulerMirrorRead20()).toHaveLength(3)
  // The undo brings back both entries of the antibiotic with one step, at the hours they had after
  // the move to 9:00.
  await latestUndo()!.goBack()
  const back = times().filter((time) => time.startsWith('Take'))
  expect(back.sort()).toEqual(['Take the antibiotic: 10 20:00', 'Take the antibiotic: 11 9:00'])
})

// Two hours mean two requests to the relay, and the second one fails. Leaving it there would move
// 8:00 and not 20:00, so the first has to be put back. Later requests go through, which leaves the
// way open for that.
test('of several times all are moved, or none', async () => {
  await say('Remind me twice a day, at 8 and at 20, to take the antibiotic')
  const before = times()
  const reach = fetch
  let changes = 0
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    if (options?.method === 'PATCH') changes += 1
    if (options?.method === 'PATCH' && changes === 2) throw new TypeError('offline')
    return reach(address, options)
  })
  expect(await say('Move the antibiotic to an hour later')).toContain('"Take the antibiotic" keeps its time')
  expect(times()).toEqual(before)
})

// Saturday comes without an hour, so 16:30 is carried over. The list for tomorrow also takes in a
// to-do that is due then, though it is no reminder. Once the kids have moved to Saturday they may
// not show up for tomorrow.
test('a reminder that is given another day keeps its hour, and a day is asked for by itself', async () => {
  await say('Remind me tomorrow at 16:30 to fetch the kids')
  await say('Remind me every day at 8 to water the plants')
  createTracked104(state.tracked104, { title: 'Call the plumber', type: 'task', due: daysAfter(todayKey104(), 1) }, 1)
  expect(await say('What do I have tomorrow?')).toMatch(
    /^- .*8:00.*: Water the plants\n- .*16:30.*: Fetch the kids\n- Call the plumber \(task, due that day\)$/i,
  )
  await say('Move the kids to Saturday')
  expect(times().find((one) => /kids/i.test(one))).toContain(' 16:30')
  expect(await say('Welche Erinnerungen habe ich morgen?')).not.toMatch(/kids/i)
})

// "not Anna, Hanna" holds no time and no verb of an order, yet it follows a reminder that names
// Anna. The words are replaced and 21:00 stays, both by rule and with an understanding that is
// given. Undo takes back the last rewording alone.
test('a correction of what a reminder says changes its words, and its time stays', async () => {
  await say('remind me tonight at 9 to ring Anna')
  expect(await say('sorry not Anna, Hanna')).toBe('Done — I will remind you today at 21:00: Ring Hanna.')
  expect(times()).toEqual(['Ring Hanna: 10 21:00'])
  await say('', { intent: 'schedule_action', reminderOrder: { wants: 'reword', task: 'Ring Hanna', text: 'Ring Ida' } })
  expect(times()).toEqual(['Ring Ida: 10 21:00'])
  await latestUndo()!.goBack()
  expect(times()).toEqual(['Ring Hanna: 10 21:00'])
})

// An empty task normally leaves open what is meant. With one reminder planned there is nothing to
// choose, so both the new hour and the new words reach it.
test('“the reminder” needs no name where there is one alone', async () => {
  await say('remind me tonight at 9 to ring Anna')
  const order = (reminderOrder: object) => ({ intent: 'schedule_action', reminderOrder }) as never
  await say('move the reminder to 10', order({ wants: 'change', task: '', when: '22:00' }))
  await say('change my reminder: Hanna, not Anna', order({ wants: 'reword', task: '', text: 'Ring Hanna' }))
  expect(times()).toEqual(['Ring Hanna: 10 22:00'])
})

// These two have no hour at all: their rules name an event or a length of quiet. So no time may be
// asked for, and the length is held in minutes.
test('what comes with the app, or after a time of quiet, is set by talking', async () => {
  expect(await say('When I open the app, remind me to stretch')).toBe(
    'Done — I will remind you each time you open the app: Stretch.',
  )
  expect(await say('Wenn ich 30 Minuten nichts geschrieben habe, erinnere mich ans Trinken')).toBe(
    'Gut — ich erinnere dich nach 30 Minuten Ruhe: Trinken.',
  )
  expect(schedulerMirrorRead20().map(({ rule }) => rule)).toEqual([
    { kind: 'startup' },
    { kind: 'idle', after_minutes: 30 },
  ])
})

// A month counts as a span like a day does. Where a reminder falls into it the list is given, and
// in an empty one of reminders the answer says that none comes.
test('a list says when each thing comes, also that of a month', async () => {
  await say('Remind me on 3 July at 9 to pay rent')
  await say('Remind me tomorrow at 8 to call Ann')
  expect(await say('Which reminders do I have in July?')).toBe('- on 3 July at 9:00: Pay rent')
  expect(await say('Which reminders do I have in August?')).toBe('No reminder comes then.')
  // The user may have told of an appointment, so a model answers.
  expect(await say('What do I have on 3 August?')).toBe('What do I have on 3 August?')
  addFact('The user has a dentist appointment on 3 July 2026 at 10:30', { source: 'user', chatId: null })
  expect(await say('What do I have on 3 July?')).toBe(
    '- on 3 July at 9:00: Pay rent\n\nHere is what I remember about you:\n- The user has a dentist appointment on 3 July 2026 at 10:30',
  )
  const all = await say('What have I got coming up?', { intent: 'schedule_action', reminderOrder: { wants: 'list' } })
  expect(all).toContain('- Call Ann (reminder, tomorrow at 8:00)')
})

// The reminder belongs to the chat Garden and was never told, so four days later it is due and not
// coming. It is told with its date, as "at 6:00" alone would sound like tomorrow.
test('what waits in a chat that nobody has opened stands apart, with a date that can’t be taken for a coming one', async () => {
  const other = newChat('Garden')
  state.chats[other.id] = other
  await say('Remind me tomorrow at 6:00 in the chat Garden to get up', {
    schedule: { kind: 'say', text: 'Get up', args: { at: '2026-06-11 06:00', deliverChat: 'Garden' } },
  })
  vi.setSystemTime(Date.parse('2026-06-14T20:00:00Z'))
  expect(await say('Which reminders do I have?')).toBe('Due already:\n\n- Get up (reminder, on 11 June at 6:00)')
  expect(await say('Which reminders do I have today?')).toBe(
    'Due already:\n- on 11 June at 6:00: Get up\n\nNo reminder comes then.',
  )
  // The clock goes back to set a second one that also stays untold. In the list of what is due,
  // that of the 10th comes before that of the 11th, though it was set later.
  vi.setSystemTime(Date.parse('2026-06-10T12:30:20Z'))
  await say('Remind me in 10 minutes in the chat Garden to water the beans', {
    schedule: { kind: 'say', text: 'Water the beans', args: { at: '2026-06-10 14:40', deliverChat: 'Garden' } },
  })
  vi.setSystemTime(Date.parse('2026-06-14T20:00:00Z'))
  expect(await say('Which reminders do I have today?')).toMatch(/Water the beans\n.*Get up/)
  // It was only listed, so nothing of it is put right.
  expect(read('no, i need that every day', chat).sure).toEqual([])
})

// The reminder was set in one chat and falls due while another is open. It waits above the open
// one and not above its own, and "later" said there counts ten minutes from 16:01.
test('what has come for another chat stands above this one, and is answered here', async () => {
  await say('Remind me every day at 16:00 to take my iron')
  const kitchen = chat
  chat = newChat('Garden')
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  vi.setSystemTime(Date.parse('2026-06-10T14:01:20Z'))
  await schedulerPoll20(chat)
  expect([chat, kitchen].map(({ id }) => waitingAbove(id).length)).toEqual([1, 0])
  expect(await say('later')).toContain('this time I will remind you today at 16:11: Take my iron')
  vi.setSystemTime(Date.parse('2026-06-11T14:01:20Z'))
  await schedulerPoll20(chat)
  // What was asked here since then is answered first.
  chat.messages.push({ role: 'assistant', content: 'Have you watered the beans?', ts: Date.now() })
  expect(read('done', chat).sure).toEqual([])
  chat.messages.pop()
  expect(await say('done')).toBe('Done — "Take my iron" will come round again tomorrow at 16:00.')
  expect(waitingAbove(chat.id)).toEqual([])
})

// Ticking off is evidence enough for a question about what was taken. It holds for the day of the
// tick alone, so the question about yesterday gets no such answer.
test('who has ticked off the iron has taken it, though nobody has logged that', async () => {
  await say('Remind me every day at 16:00 to take my iron')
  vi.setSystemTime(Date.parse('2026-06-10T14:00:20Z'))
  await schedulerPoll20(chat)
  await say('done')
  const asks = (text: string) => say(text, { intent: 'log_action', life98: { action: 'sum', text } })
  expect(await asks('iron today')).toBe('"Take my iron" was ticked off today at 16:00.')
  expect(await asks('iron yesterday')).not.toContain('ticked')
})

// The puffs of 16:00 are never ticked and those of 20:00 come on top. One "later" or "done" clears
// what waits above the chat, the older one included, so the morning's doesn't come back as the
// next thing to answer.
test('of two puffs a day, that of the morning was never ticked: above another chat, “later” and “done” are said of the one that has just come', async () => {
  await say('Remind me every day at 16:00 and 20:00 to give Nora her puffs')
  chat = newChat('Garden')
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  // Sets the clock to twenty seconds past a minute in Berlin time and polls, so each call stands
  // for one arrival.
  const comes = async (time: string) => {
    vi.setSystemTime(Date.parse(`2026-06-${time}:20+02:00`))
    await schedulerPoll20(chat)
  }
  await comes('10T16:01')
  await comes('10T20:01')
  expect(await say('later')).toMatch(/today at 20:11: .*next tomorrow at 16:00\.$/)
  expect(waitingAbove(chat.id)).toEqual([])
  await comes('10T20:12')
  expect(await say('done')).toContain('tomorrow at 16:00')
  expect(waitingAbove(chat.id)).toEqual([])
  await comes('11T16:01')
  await comes('11T20:01')
  expect(await say('done')).toContain('tomorrow at 16:00')
  expect(waitingAbove(chat.id)).toEqual([])
  await comes('12T16:01')
  await say('later')
  // That of today and all that were to come are one thing.
  await say('stop that', { intent: 'schedule_action', reminderOrder: { wants: 'remove', task: 'Give Nora her puffs' } })
  // After "later" there are the series and the single time that was put off. Stopping it has to
  // end both, so no entry is left that isn't done.
  expect(schedulerMirrorRead20().filter(({ done }) => !done)).toEqual([])
})

// Putting it off moves the call from above the chat to 16:11. If the first entry stayed open
// beside the new one, the call would be told twice, so exactly one may be undone.
test('what waits above a chat and is wanted again later comes once, and stands there no longer', async () => {
  await say('Remind me at 16:00 to call Ann')
  chat = newChat('Garden')
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  vi.setSystemTime(Date.parse('2026-06-10T14:01:20Z'))
  await schedulerPoll20(chat)
  expect(waitingAbove(chat.id)).toHaveLength(1)
  expect(await say('again in 10 minutes')).toContain('today at 16:11: Call Ann')
  expect(waitingAbove(chat.id)).toEqual([])
  expect(schedulerMirrorRead20().filter(({ done }) => !done)).toHaveLength(1)
})

// On the day itself the hour is enough. A week later the full date is given, because "16:00" would
// be taken for today. Ticking off and skipping both clear what is that old.
test.each(['done', 'skip'] as const)('what waits above a chat since last week is over with “%s” too', async (wants) => {
  await say('Remind me at 16:00 to call Ann')
  chat = newChat('Garden')
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  vi.setSystemTime(Date.parse('2026-06-10T14:01:20Z'))
  await schedulerPoll20(chat)
  expect(remindersAbove(chat)).toContain('“Call Ann” at 16:00')
  vi.setSystemTime(Date.parse('2026-06-17T07:00:20Z'))
  expect(waitingAbove(chat.id)).toHaveLength(1)
  expect(remindersAbove(chat)).toContain('“Call Ann” at 2026-06-10 16:00')
  await say('I did call her last week', { intent: 'schedule_action', reminderOrder: { wants, task: 'Call Ann' } })
  expect(waitingAbove(chat.id)).toEqual([])
})

// The call waits above Garden for the first two days and has moved away by the 13th, although
// nobody ticked it. The iron was set in Garden itself, so it isn't counted as waiting above it.
// The call is still found in the full list, under what is long past, but not under today.
test('what nobody answers moves out of the way once the user has written on for days, and isn’t lost', async () => {
  await say('Remind me at 16:00 to call Ann')
  chat = newChat('Garden')
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  await say('Remind me every day at 20:00 to take my iron')
  // Polls first and lets the old ones pass after that, then counts what still waits above the chat
  // on that day.
  const after = async (day: number) => {
    vi.setSystemTime(Date.parse(`2026-06-${day}T14:01:20Z`))
    await schedulerPoll20(chat)
    passBy(chat.id)
    return waitingAbove(chat.id).length
  }
  expect([await after(10), await after(11), await after(13)]).toEqual([1, 1, 0])
  expect(await say('Which reminders do I have today?')).toBe('- today at 20:00: Take my iron')
  expect(await say('Which reminders do I have?')).toBe(
    'Today:\n\n- Take my iron (reminder, every day at 20:00)\n\nLong past, and never ticked off:\n\n- Call Ann (reminder, on 10 June at 16:00)',
  )
  expect(remindersAbove(chat)).toContain('Call Ann')
})

// The date of the event comes from remembered facts, and the days before it are taken off: 4 July
// less two is 2 July, told at 9:00. Two days before 11 June is over, so a time is asked for. Hours
// can't be taken off where the fact holds a day without an hour.
test.each([
  ['remind me two days before the hen do to pack the sash', '4 July', 'on 2 July at 9:00: Pack the sash'],
  ['a day before the hen do i want to be reminded to pack the sash', '4 July', 'on 3 July at 9:00: Pack the sash'],
  ['erinner mich am Tag vor dem Umzug an die Schlüssel', '4 July', 'am 3. Juli um 9:00: Die Schlüssel'],
  ['remind me two days before the hen do to pack the sash', '11 June', 'when should I remind you?'],
  ['remind me two hours before the hen do to pack the sash', '4 July', 'when should I remind you?'],
])('“%s”, where that is known to be on %s', async (text, day, told) => {
  addFact(`The hen do of the user's sister is on ${day}`, { source: 'user', chatId: chat.id })
  addFact('Der Umzug des Nutzers ist am 4. Juli', { source: 'user', chatId: chat.id })
  // The thing is cut out of the expected answer, behind its last colon. Rows that end in a
  // question have no colon and use the fixed words.
  const what = told.includes(':') ? told.slice(told.lastIndexOf(': ') + 2) : 'pack the sash'
  expect(await say(text, { schedule: { kind: 'say', text: what, args: {} } })).toContain(told)
})

// A day alone is enough when one reminder falls on it, also in French. With a name beside it the
// name has to fit: the dentist isn't Ann, even if both would be on Friday. Two on Saturday lead to
// a question and drop nothing.
test('a reminder may be named by its day alone, and never stands in for another that day', async () => {
  await say('Remind me on Friday at 9 to call Ann')
  await say('Remind me on Saturday at 9 to print the exam')
  await say('Remind me on Saturday at 10 to fetch the kids')
  const drop = (task: string) => say('', { intent: 'schedule_action', reminderOrder: { wants: 'remove', task } })
  expect(await drop('the dentist on Friday')).toContain('could not find')
  expect(await drop('all reminders on Saturday')).toMatch(/^More than one/)
  expect(await drop('rappel de vendredi')).toContain('Call Ann')
  expect(times()).toHaveLength(2)
})

// The last column is the number of entries, two for the pills at two hours. The second wording
// differs slightly and comes five minutes later, which must not matter for "every 6 hours" either,
// although that counts from the moment it is set. The mirror has to stay exactly as it was.
test.each([
  ['Remind me every Monday at 9 to water the cactus', 'remind me to water the cactus, every Monday at 9:00', 1],
  ['Remind me every other Tuesday to put the bins out', 'Remind me every other Tuesday to put the bins out', 1],
  ['Remind me every day at 8 and 20 to take the pills', 'Remind me every day at 8 and 20 to take the pills.', 2],
  ['Every morning at 7 tell me the news', 'Every morning at 7 tell me the news', 1],
  ['Remind me every 6 hours to take my syrup', 'Remind me every 6 hours to take my syrup', 1],
  ['When I open the app, remind me to stretch', 'When I open the app, remind me to stretch', 1],
  ['Erinnere mich jeden Montag um 9 an den Kaktus', 'Bitte erinnere mich jeden Montag um 9 an den Kaktus', 1],
])('“%s” and “%s” plan one thing, and the second time says so', async (first, second, count) => {
  await say(first)
  const there = schedulerMirrorRead20()
  vi.setSystemTime(Date.now() + 5 * 60_000)
  expect(await say(second)).toMatch(/planned already|schon geplant/)
  expect([there.length, schedulerMirrorRead20()]).toEqual([count, there])
})

// The overlap at 8:00 is not set twice, so the second order adds 20:00 alone. The weekly one at
// 9:00 shares just the words and is new.
test('the same thing at another time is planned as well, also where one of its times is there', async () => {
  await say('Remind me every day at 8 to take the pills')
  await say('Remind me every day at 8 and 20 to take the pills')
  await say('Remind me every Monday at 9 to take the pills')
  expect(schedulerMirrorRead20().map(({ rule }) => rule?.time)).toEqual(['08:00', '20:00', '09:00'])
})

// The first one is counted from now: 14:30 and six hours make 20:30. The answer names it, as the
// step alone doesn't tell when it starts.
test('syrup every six hours is due six hours later, and says so', async () => {
  expect(await say('Remind me every 6 hours to give Leo his syrup')).toContain(
    'every 6 hours (next today at 20:30): Give Leo his syrup',
  )
  expect(times()).toEqual(['Give Leo his syrup: 10 20:30'])
})

// Eight hours divide the day into three, so the rule is kept as three hours that follow from the
// first: 14:00, 22:00 and 06:00. The bare hour must move all three and not just the nearest one.
test.each(['14:00', 'every 8 hours from 14:00'])('what comes every 8 hours can begin anew at “%s”', async (when) => {
  await say('Me lembra de tomar o antibiótico de 8 em 8 horas')
  const reminderOrder = { wants: 'change', task: 'antibiótico', when } as const
  await say('A primeira é às 14h', { intent: 'schedule_action', reminderOrder })
  expect(schedulerMirrorRead20().map(({ rule }) => rule?.time)).toEqual(['14:00', '22:00', '06:00'])
})

// The step of 120 minutes stays and the change sets the span around it. Where one end is named the
// other is filled in: "até às 18h" starts at 7:00, and "not at night" is 7:00 to 22:00.
test.each([
  ['every 2 hours between 9 and 18', ['09:00', '18:00']],
  ['a cada 2 horas até às 18h', ['07:00', '18:00']],
  ['not at night', ['07:00', '22:00']],
])('what comes every 2 hours can be kept to “%s”', async (when, between) => {
  await say('Remind me every 2 hours to drink')
  const reminderOrder = { wants: 'change', task: 'Drink', when } as const
  await say(`Only ${when}`, { intent: 'schedule_action', reminderOrder })
  expect(schedulerMirrorRead20().map(({ rule }) => [rule?.every_minutes, rule?.between])).toEqual([[120, between]])
})

// A day without an hour keeps 10:00, and a shift without a day keeps Thursday. The Portuguese
// "sexta" is Friday, the 12th.
test.each([
  ['sexta', '12 10:00'],
  ["un'ora dopo", '11 11:00'],
])('what comes on Thursday at ten is moved to “%s”', async (when, then) => {
  await say('Remind me tomorrow at 10 to call Ann')
  const reminderOrder = { wants: 'change', task: 'Call Ann', when } as const
  await say(`Não, ${when}`, { intent: 'schedule_action', reminderOrder })
  expect(times()).toEqual([`Call Ann: ${then}`])
})

// The same words and the same schedule of a model lead to two ends. Garlic that isn't tolerated is
// a fact to remember, while a call that has to be made is a reminder that lacks its time.
test('what is only to be kept in mind is no reminder', async () => {
  const schedule = { kind: 'say', text: 'Keinen Knoblauch', args: {} }
  await say('Denk dran, dass ich keinen Knoblauch vertrage, nicht vergessen', { schedule })
  expect(state.facts).toContain('ich keinen Knoblauch vertrage')
  expect(await say('Denk dran, dass ich Mama anrufen muss', { schedule })).toContain('Wann soll ich')
})

// Nine in the morning there is 15:00 in Berlin, six hours on, and the answer names both so that
// the user can check it. Eight in the evening in Japan is 13:00. Moves are reckoned in the same
// way as new orders.
test('an hour of another place is told and kept by the user’s own clock, or asked for', async () => {
  const call = (at: string) => ({ schedule: { kind: 'say', text: 'Call Ken', args: { at } } })
  expect(await say('Remind me tomorrow at 9am EST to call Ken', call('2026-06-11 09:00'))).toBe(
    'Done — I will remind you tomorrow at 15:00 (EST: 9:00): Call Ken.',
  )
  // This one has been reckoned already.
  expect(await say('Remind me tomorrow at 9am EST to call Ken', call('2026-06-11 15:00'))).toContain(
    'tomorrow at 15:00',
  )
  const move = (when: string) =>
    ({ intent: 'schedule_action', reminderOrder: { wants: 'change', task: 'Call Ken', when } }) as const
  expect(await say('Move Ken to 11am New York time', move('11am New York time'))).toContain('tomorrow at 17:00')
  expect(await say('Verschieb Ken auf 20 Uhr japanischer Zeit', move('20 Uhr japanischer Zeit'))).toContain('um 13:00')
  // Without the relay the place can't be looked up, so the user is asked what time it is there.
  // "lunch time" has the same form as a place with "time", but it names no place and 12:00 stays.
  isAway = true
  expect(await say('Remind me tomorrow at 9 Lillehammer time to call Ken', call('2026-06-11 09:00'))).toContain(
    'what time it is in Lillehammer',
  )
  expect(await say('Remind me tomorrow at 12 lunch time', call('2026-06-11 12:00'))).toContain('at 12:00')
})

// Both ends of the span are moved by six hours, so 9 to 18 becomes 15:00 to midnight, and the
// hours that were said are given in brackets.
test('the hours of something that comes again and again are kept', async () => {
  const each = { schedule: { kind: 'say', text: 'Drink', args: { at: 'every 2 hours' } } }
  expect(await say('Remind me to drink every 2 hours between 9 and 18', each)).toContain('from 9:00 to 18:00')
  expect(await say('Remind me to drink every 2 hours between 9am and 6pm EST', each)).toContain(
    'from 15:00 to 0:00 (EST: 09:00–18:00)',
  )
})

// Each skip leaves out one day: tomorrow's leads to Friday, Friday's leads over the weekend to
// Monday. "Undo", said as a message, takes back the last skip alone, so Friday returns and
// tomorrow stays left out.
test('what comes again and again is skipped once, without any model', async () => {
  await say('Every weekday at 7:30 tell me the weather in Graz')
  await say('Remind me tomorrow at 9 to call Ann')
  expect(await say("Skip tomorrow's weather")).toBe(
    'Skipped tomorrow: Tell me the weather in Graz. Otherwise it comes as before, next on Friday at 7:30.',
  )
  expect(times()).toContain('Tell me the weather in Graz: 12 7:30')
  expect(await say('Skip it on Friday')).toContain('next on Monday at 7:30')
  expect(await say('Undo')).toContain('Tell me the weather')
  expect(times()).toContain('Tell me the weather in Graz: 12 7:30')
  // In another chat nothing was said of it, and it is the only routine.
  chat = newChat('Garden')
  state.chats[chat.id] = chat
  expect(await say('Sáltate la rutina del viernes')).toContain('la próxima vez')
  expect(times()).toContain('Tell me the weather in Graz: 15 7:30')
})

// The next one is that of tomorrow, the 11th. Next week adds the seven days from the 15th to the
// 21st, which makes eight skips, and the 12th still comes. "until Monday" then takes out the days
// before it as well, and as the week behind it is already skipped, the 22nd is next.
test('a model may have a whole week skipped, or just the next time', async () => {
  await say('Remind me every day at 9 to stretch')
  const skip = (when: string) => ({
    intent: 'schedule_action' as const,
    reminderOrder: { wants: 'skip' as const, task: 'stretch', when },
  })
  expect(await say('Skip the next one', skip('the next one'))).toContain('next on Friday at 9:00')
  expect(await say('Skip it next week', skip('next week'))).toMatch(/^Skipped on Monday, .+ and on 21 June: Stretch/)
  expect(times()).toEqual(['Stretch: 12 9:00'])
  expect(schedulerMirrorRead20()[0]!.rule!.skips).toHaveLength(8)
  expect(await say('Skip it until Monday', skip('until Monday'))).toContain('next on 22 June at 9:00')
})

// A length of time said right after a reminder can put it off or tell how long something took. The
// last column is the delay in minutes, or null where the sentence only reports. "in" before the
// length often decides it: "ok. in 4 hours" is an order, while "ok ok. 4 hours" isn't. Where the
// length belongs to another thing, as with calling Ben, nothing is put off either.
test.each([
  ["can't right now, I'm in a meeting. half an hour", 30],
  ['mach ich in zehn Minuten', 10],
  ['ainda tá cru, mais 10 min', 10],
  ['10 more minutes', 10],
  ['10 minutos más', 10],
  ['took me 10 min', null],
  ['rang them, 10 min', null],
  ['gelaufen, 30 Minuten', null],
  ['not my best, 35 min', null],
  // Of an alarm, it may be how long the night was.
  ['ok ok. 4 hours', null],
  ['ok. in 4 hours', 240],
  ['gar nicht schlecht, 40 Minuten', null],
  ['gerade nicht, 20 Minuten', 20],
  ["dans un quart d'heure, je mange", 15],
  ['hat er. 38,2. in einer halben Stunde wieder', null],
  ['done. call Ben in 10 minutes', null],
  ['I was out for half an hour', null],
])('“%s”, right after it came, has it come again in %s minutes', async (text, minutes) => {
  await say('Remind me in 20 minutes to ring the GP')
  // Twenty-one minutes on, one more than the reminder needs, so the poll has told it before the
  // sentence is read.
  vi.setSystemTime(Date.now() + 1_260_000)
  await schedulerPoll20(chat)
  const { sure } = read(text, chat)
  const [order] = sure.map(({ wish, found, clause }) => wish.order?.(found, clause, chat).reminderOrder)
  // The sentence is read and not carried out. A null in the table passes through the && and is
  // compared with the missing order.
  expect(order?.when ?? null).toBe(minutes && `in ${minutes} minutes`)
})

// The three pills are three single entries. At 15:01 the first has just come and is put off to
// 15:16 as an entry of its own, so the hours of 17:00 and 20:00 must not be shifted along.
test('“in a quarter of an hour”, after the first of three pills of today, leaves the others as they are', async () => {
  const args = { at: ['2026-06-10 15:00', '2026-06-10 17:00', '2026-06-10 20:00'] }
  await say('The pill today at 15, 17 and 20', {
    intent: 'schedule_reminder',
    schedule: { kind: 'say', text: 'Pill', args },
  })
  vi.setSystemTime(new Date('2026-06-10T13:01:00Z'))
  await schedulerPoll20(chat)
  const reminderOrder = { wants: 'change' as const, task: 'Pill', when: 'in 15 minutes' }
  await say('in a quarter of an hour', { intent: 'schedule_action', reminderOrder })
  expect(times()).toEqual(['Pill: never', 'Pill: 10 17:00', 'Pill: 10 20:00', 'Pill: 10 15:16'])
})

// Three single days, Thursday to Saturday, share one name. A day in the words picks out one of
// them, also where the order lacks it, as in "cancel Friday's". Without a day, skipping and
// ticking off concern the next one, the 11th, while a new hour or a removal concerns all three.
test.each([
  ["cancel Friday's", { wants: 'remove' }, ['Pack: 11 9:00', 'Pack: 13 9:00']],
  ["move Friday's to Sunday", { wants: 'change', when: 'Sunday' }, ['Pack: 11 9:00', 'Pack: 13 9:00', 'Pack: 14 9:00']],
  ['on Friday at 10', { wants: 'change', when: 'Friday 10:00' }, ['Pack: 11 9:00', 'Pack: 12 10:00', 'Pack: 13 9:00']],
  ['skip Friday', { wants: 'skip', when: 'Friday' }, ['Pack: 11 9:00', 'Pack: 13 9:00']],
  ['not tomorrow', { wants: 'skip' }, ['Pack: 12 9:00', 'Pack: 13 9:00']],
  ['I have packed already', { wants: 'done' }, ['Pack: 12 9:00', 'Pack: 13 9:00']],
  ['make it 10', { wants: 'change', when: '10:00' }, ['Pack: 11 10:00', 'Pack: 12 10:00', 'Pack: 13 10:00']],
  ['I need no packing any more', { wants: 'remove' }, []],
] as const)('of what comes on three days, “%s” (%j) leaves %j', async (text, wish, left) => {
  const args = { at: ['2026-06-11 09:00', '2026-06-12 09:00', '2026-06-13 09:00'] }
  await say('Pack on three days', { intent: 'schedule_reminder', schedule: { kind: 'say', text: 'Pack', args } })
  await say(text, { intent: 'schedule_action', reminderOrder: { ...wish, task: 'Pack' } })
  expect(
    times()
      .filter((time) => !time.endsWith('never'))
      .toSorted(),
  ).toEqual(left)
})

// The second entry is Friday the 12th. Removing one hour of several is told as a skip together
// with what still comes, so that the user doesn't think both rehearsals are gone.
test('of two days the one that is cancelled is told, and the other stays', async () => {
  const args = { at: ['2026-06-11 18:00', '2026-06-12 18:00'] }
  await say('Rehearsal', { intent: 'schedule_reminder', schedule: { kind: 'say', text: 'Rehearsal', args } })
  const task = schedulerMirrorRead20()[1]!.localId
  const reminderOrder = { wants: 'remove', task, isOneHour: true } as const
  expect(await say('not friday, the conductor is ill', { intent: 'schedule_action', reminderOrder })).toMatch(
    /^Skipped on Friday: Rehearsal\. .* tomorrow at 18:00\.$/,
  )
  expect(times()).toEqual(['Rehearsal: 11 18:00'])
})

// No reminder is about a dentist, so the turn isn't handled here, and what is planned goes along
// as a note for whoever answers. A question about all that is coming is answered in full.
test.each([
  [
    'when is the dentist?',
    'dentist',
    { handled: false, note: expect.stringContaining('- Call Ann (tomorrow at 8:00)') },
  ],
  ["what's coming up?", 'everything coming up', { handled: true }],
])('“%s” shows all that is planned only where that was asked for', async (text, task, dispatch) => {
  await say('Remind me tomorrow at 8 to call Ann')
  const reminderOrder = { wants: 'list' as const, task }
  const understanding = { intent: 'schedule_action' as const, what_user_wants: text, requirements: [], reminderOrder }
  // The call bypasses say, because the returned outcome is what matters here and say would give
  // back a message.
  const how = { files: [], generation: genStart(chat.id), background: false, fromUser: true }
  expect(await applyUnderstanding20(text, chat, { understanding, dropped: [] }, how)).toMatchObject(dispatch)
})

// Null means that nothing is left to ask. The three share a name and differ by date, and "22 June"
// within the name settles which is meant, while the new date is the 23rd.
test('of three appointments of one name, that of a day is known without a question', async () => {
  for (const day of ['15', '22', '29']) await say(`Remind me on ${day} June at 10:00 about the braces`)
  const found = { what: 'the braces 22 June', way: 'move', time: '2026-06-23 10:00' }
  expect(reminderThere.unmet!(found, 'the second one clashes, they gave me the 23rd', chat)).toBeNull()
})

// Saturday the 13th falls into the weekend and Tuesday the 16th doesn't. The question itself is
// passed as the time words, in three languages.
test('the weekend is its two days', async () => {
  await say('Remind me on Saturday at 9 to call Ann')
  await say('Remind me on Tuesday at 9 to call Ben')
  for (const question of ["What's on at the weekend?", 'Was steht am Wochenende an?', '¿Qué tengo este finde?']) {
    const reminderOrder = { wants: 'list' as const, when: question }
    const answer = await say(question, { intent: 'schedule_action', reminderOrder })
    expect([answer.includes('Call Ann'), answer.includes('Call Ben')]).toEqual([true, false])
  }
})

// From a Wednesday, next week runs from Monday the 15th to Sunday the 21st, so both Tuesday and
// Thursday are in it. A question about Monday stays with that day and doesn't widen to the week.
test('“next week” is all of it', async () => {
  await say('Remind me on Tuesday at 9 to call Ann')
  expect(await say('What reminders do I have next week?')).toContain('Call Ann')
  await say('Recuérdame el 18 de junio a las 9 regar las plantas')
  expect(await say('¿Qué recordatorios tengo la semana que viene?')).toMatch(/Call Ann[\s\S]*Regar/)
  expect(await say('What reminders do I have on Monday?')).not.toContain('Call Ann')
})

// The second question has no verb and speaks of no reminder, so its meaning comes from the one
// before. It may name a day or a whole week, and Tuesday the 16th lies in both.
test('“and on Tuesday?”, right after what is planned for a day, shows that day', async () => {
  await say('Remind me on Friday at 9 to call Ann')
  await say('Remind me on Tuesday at 9 to call Ben')
  for (const [first, then] of [
    ["What's planned on Friday?", 'and Tuesday?'],
    ['Was liegt am Freitag an?', 'Und nächste Woche?'],
    ['o que tem na sexta?', 'e terça?'],
  ] as const) {
    expect(await say(first)).toContain('Call Ann')
    expect(await say(then)).toContain('Call Ben')
  }
})

// The rest of this week ends on Sunday the 14th, so Tuesday is missing from it unless next week is
// asked for as well. Two spans in one question are joined, and the daily pill is told with its
// rule.
test('the rest of the week goes on into the next, and tells what comes each day', async () => {
  await say('Remind me on Friday at 9 to call Ann')
  await say('Remind me on Tuesday at 9 to call Ben')
  await say('Remind me every day at 8 to take the pill')
  const both = await say('What reminders do I have for the rest of the week and next week?')
  expect(both).toContain('every day at 8:00: Take the pill')
  expect(both).toMatch(/Call Ann[\s\S]*Call Ben/)
  const other = await say('Welche Erinnerungen habe ich diese Woche und nächste Woche?')
  expect(other).toMatch(/Call Ann[\s\S]*Call Ben/)
  expect(await say('What reminders do I have for the rest of the week?')).not.toContain('Call Ben')
})

// Both facts contain Friday, but "since" tells when something began. The yoga is listed for the
// day and the knee isn't.
test('what has been since a day is no plan for it', async () => {
  addFact('My knee has hurt since Friday')
  addFact('Yoga is on Friday at 18:15')
  await say('Remind me on Friday at 9 to call Ann')
  const answer = await say('What do I have on Friday?')
  expect([answer.includes('Yoga'), answer.includes('knee')]).toEqual([true, false])
})

// The message says "then", which names no day by itself. The model has put "tomorrow" into the
// task, and there it is read as a day and not as the name of a reminder.
test('the day that a model has understood is the one that is listed', async () => {
  await say('Remind me on Friday at 9 to call Ann')
  const reminderOrder = { wants: 'list' as const, task: 'tomorrow' }
  await say('Remind me tomorrow at 9 to call Ben')
  const answer = await say('morning. anything on then', { intent: 'schedule_action', reminderOrder })
  expect([answer.includes('Call Ann'), answer.includes('Call Ben')]).toEqual([false, true])
})

// Half an hour or thirty minutes is the length of the activity here. If it were read as a step or
// a delay, the order would repeat within the day or come once; one entry has to result. The same
// model rule is given for all rows.
test.each([
  'Remind me every weekday at 19 to revise for half an hour',
  'Every day at 7 remind me to walk for 30 minutes',
  'Erinnere mich jeden Tag um 7 an eine halbe Stunde Sport',
  'Recuérdame cada día a las 8 caminar media hora',
  'Rappelle-moi tous les jours à 8h de marcher une demi-heure',
])('how long a thing takes is no part of when it comes: %s', async (text) => {
  const schedule = { kind: 'say', text: 'Do it', args: { time: '08:00', days: [1, 2, 3, 4, 5] } }
  await say(text, { schedule })
  expect(times()).toHaveLength(1)
})
