/*
 * Plays whole chat turns against a scripted model and checks what reminders, notes, log entries or
 * goals are left afterwards, mostly where a message corrects or adds to an earlier one. A test
 * hands `say` a message along with the blocks the model is to write; the handler from `beforeEach`
 * gives them out one by one, and the turn acts on them in the shared state that the test then
 * reads. Many tables let the model write a poor order on purpose, so the expected value shows what
 * the app makes of the user's own words. The turns of a test build on each other, so their order
 * matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import { openChat, state } from '#core/state'
import { userZone } from '#core/zone'
import { createGoal104 } from '#memory/goals/goals'
import { lifeLog98List } from '#memory/log/life-log'
import { numberIn } from '#memory/log/life-sums'
import { liveNotes } from '#memory/notes/notes'
import { partsIn } from '#rules/time/calendar'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import {
  type Asked,
  isAnswering,
  isRouting,
  isSecondThought,
  isUnderstanding,
} from '../../../tests/support/model-server'

// What somebody says of the things of their day, and what a sensible model orders for it.

const around = wholeTurns()
/**
 * The blocks that the model has yet to write in the current turn, as the name after the fence and
 * the body below it. `say` replaces the whole queue, so nothing left from one message reaches the
 * next.
 */
let orders: [name: string, body: string][] = []

beforeEach(async () => {
  await around.connect({})
  around.models.when(isAnswering, ({ messages, question }: Asked) => {
    // Checked before the queue is touched: a yes-or-no question asked in the middle of a turn
    // would otherwise use up the block meant for the real answer. Tests in which a “No.” matters
    // set a handler of their own.
    if (/Answer (?:with one word|yes or no)/.test(question)) return 'Yes.'
    const [next] = orders
    const told = messages.map(({ content }) => String(content)).join('\n')
    // A block is held back until the messages show a fence of its kind. For a `list` order without
    // "```list" in sight, the reply asks for more of the menu and the queue stays as it is.
    // `ordered` then asks the model again with the further forms, and that call can get the block.
    if (next && !told.includes(`\`\`\`${next[0]}\n`)) return '```more\nanything\n```'
    // `next` still holds the block after it leaves the queue. A second call in the same turn gets
    // the following one, or “All right.”, which `isTalk` counts as mere talk since it is short and
    // holds no order.
    orders = orders.slice(1)
    return next ? `\`\`\`${next[0]}\n${next[1]}\n\`\`\`` : 'All right.'
  })
})

/**
 * Goes on in the open chat, so that a “no, at 6” has something to refer to. Without `given`, the
 * default handler has just “All right.” to say, and whatever is set or changed has to come from
 * the app's own reading of the message.
 */
async function say(text: string, ...given: typeof orders): Promise<string> {
  orders = given
  return (await around.say(text, openChat()?.id)).content
}

/**
 * The hours of the reminders still to be done, in the user's zone and in the order of the list, so
 * tests with several sort them. Minutes are dropped: 17:30 counts as 17.
 */
const hours = () =>
  schedulerMirrorRead20()
    .filter(({ done }) => !done)
    .map(({ nextTs = 0 }) => partsIn(nextTs!, userZone()).h)

// The model's hour may be off by half a day. After 17:30, “make that 5” with an order for 5:00
// ends at 17, and “six in the evening” with 6:00 at 18; but “in the morning” keeps 5, and a 7 in
// the morning put to 6 stays 6.
test.each([
  ['Remind me tomorrow at 17:30 to pack', 'no, in the morning', 'pack | move | tomorrow 5:30', 5],
  ['Erinnere mich morgen um 7 Uhr an das Holz', 'nee, um 6', 'das Holz | move | tomorrow 6:00', 6],
  ['Remind me tomorrow at 17:30 to pack', 'actually make that 5', 'pack | move | tomorrow 5:00', 17],
  ['Remind me tomorrow at 9 to pack', 'six in the evening suits me better', 'pack | move | tomorrow 6:00', 18],
])('“%s”, then “%s”', async (first, then, order, hour) => {
  await say(first)
  await say(then, ['planned', order])
  // A list with one hour also rules out that the old reminder was kept beside the moved one.
  expect(hours()).toEqual([hour])
})

test('a blood pressure is one reading of two numbers, also where it is put right', async () => {
  await say('note: the gate is blue')
  const log = (text: string): [string, string] => ['log', text]
  expect(await say('blood pressure 128 over 84', log('blood pressure 128 over 84'))).toContain(
    'Blood pressure: 128/84 mmHg',
  )
  expect(
    await say('oops, logged that wrong, it was 138 over 84', ['correct', 'blood pressure | 138 over 84']),
  ).toContain('138/84')
  // Anchored at the start, so the corrected pair has to be the first reading told, and not merely
  // appear somewhere after the wrong one.
  expect(await say('how was my blood pressure today?', log('blood pressure today'))).toMatch(
    /^Blood pressure today: 138\/84 mmHg/,
  )
  expect(await say('bp 125/80, pulse 64', log('blood pressure 125/80, pulse 64'))).toContain(
    '125/80 mmHg; Heart rate: 64',
  )
})

// “ayer” stands in both messages. In the first it belongs to the glasses, so the weight keeps its
// date; in the second it says when the weighing was, and the date changes along with the number.
test.each([
  ['no, 72.8, traía los lentes de ayer', true],
  ['no, 72.8, fue ayer', false],
])('after a weight of today, “%s” leaves its day: %s', async (text, isToday) => {
  await say('Nota: el portón es azul')
  await say('bajé a 72.4', ['log', 'peso 72.4 kg'])
  // Kept for comparing dates after the correction. The case that expects another date can pass
  // only if the later read gives a different object: were this one changed in place, both sides
  // would show the same date.
  const [before] = lifeLog98List()
  await say(text, ['entry', 'peso 72.4 kg | 72.8'])
  const [now] = lifeLog98List()
  expect([numberIn(now!), now!.date === before!.date]).toEqual([72.8, isToday])
})

test('when an injection was is told with its hour', async () => {
  await say('Nota: el portón es azul')
  await say('me inyecté 12 unidades de insulina a las 6:40', ['log', '12 unidades de insulina a las 6:40'])
  expect(await say('cuándo fue la última vez que me inyecté?', ['log', 'insulina última vez'])).toContain('6:40')
})

test('hours of work are put right by a short “ne”, and added up', async () => {
  await say('Notiz: das Tor ist blau')
  await say('heute 5 Stunden bei Petersen gearbeitet', ['log', '5 Stunden bei Petersen gearbeitet'])
  await say('und 3 bei Jansen', ['log', '3 Stunden bei Jansen gearbeitet'])
  // Only the entry for Jansen is to change. The sum below tells this apart from the other
  // outcomes: 5 + 4 makes 9, whereas nothing changed (5 + 3) and both changed (4 + 4) would each
  // make 8.
  expect(await say('ne, 4', ['correct', 'Jansen 3 Stunden | 4'])).toMatch(/^Geändert – Jansen.*4 Stunden/)
  expect(await say('wie viele Stunden waren das heute?', ['log', 'Stunden heute'])).toMatch(/^Stunden heute: 9 Stunden/)
})

test('an invoice that is to become a file is not whatever was said last', async () => {
  const advice = 'Warme Handschuhe und Bewegung helfen am besten. Trink etwas Warmes und halte die Füße trocken.'
  around.models.when(({ question }) => question.endsWith('kalte Hände?'), advice)
  await say('Was hilft gegen kalte Hände?')
  // Overrides the default “Yes.” for this one question. The check at the end is that the question
  // was asked at all, not what becomes of the file.
  around.models.when(({ question }) => question.includes('just as it stands'), 'No.')
  await say('Mach aus der Rechnung eine Word-Datei')
  expect(around.models.asked.some(({ question }) => question.includes('just as it stands'))).toBe(true)
})

test('an emptied list is still the one for the shop', async () => {
  await say('put eggs on the list', ['list', 'Shopping | add | eggs'])
  await say('Jo got everything, clear it', ['list', 'Shopping | remove | everything'])
  // No order is given here, so the app itself has to find the list. The single note expected below
  // shows that the emptied list was filled again, with no second one beside it.
  await say('put plasters and soap on the list please')
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual(['- plasters\n- soap'])
})

// The model writes a new `reminder` each time and no move, so the words decide. “instead”,
// “actually” or “better” about the same thing moves the one at 8; “as well”, “too” or another
// thing, such as the dog, leaves it and adds one at 9.
test.each<[then: string, order: string, hours: number[]]>([
  ['ok and make the bins 7 instead', '7:00 | the bins', [7]],
  ['actually the bins at 9', '9:00 | bins', [9]],
  ['better 9 then', '9:00 | take the bins out', [9]],
  ['mejor a las 9 entonces', '9:00 | take the bins out', [9]],
  // These want another one.
  ['remind me of the bins tomorrow at 9 as well', '9:00 | the bins', [8, 9]],
  ['actually, the dog at 9 too', '9:00 | the dog', [8, 9]],
  ['and at 9 as well', '9:00 | take the bins out', [8, 9]],
])('after a question between, “%s” moves the reminder that it names, and no other', async (then, order, all) => {
  await say('Remind me tomorrow at 8 to take the bins out')
  // Puts another topic in between, so the reminder is no longer what was said last.
  await say('how long does a soft egg take?')
  await say(then, ['reminder', `tomorrow ${order}`])
  expect(hours().sort((one, other) => one! - other!)).toEqual(all)
})

test.each<[then: string, order: string, hours: number[]]>([
  ['tomorrow 6:15 is enough actually', 'Alarm | move | tomorrow 6:15', [6, 9]],
  ['mañana mejor a las 7 y media', 'Alarm | move | tomorrow 7:30', [7, 9]],
  // These are said of the last one.
  ['Sunday instead', 'Alarm | move | Sunday 9:00', [5, 9]],
  ['make it 10', 'Alarm | move | 10:00', [5, 10]],
  ['Sunday 6:15 instead', 'Alarm | move | Sunday 6:15', [5, 6]],
])('of two alarms, “%s” moves that of the day that is named', async (then, order, all) => {
  // Month 0 is January, so this is a Wednesday at noon: “tomorrow” is Thursday, and Saturday and
  // Sunday are days of their own. On a Friday both alarms would fall on the same day. Faking
  // `Date` alone leaves real timers running, on which the awaited turns may depend.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 6, 12), shouldAdvanceTime: true })
  await say('set an alarm for 5 am tomorrow')
  await say('and one for Saturday at 9', ['reminder', 'Saturday 9:00 | Alarm'])
  await say(then, ['planned', order])
  // Needs the numeric comparison: sorted as text, 5 and 10 would come out as 10, 5.
  expect(hours().sort((one, other) => one! - other!)).toEqual(all)
})

test.each([
  ['two days before', 18],
  ['zwei Tage vorher', 18],
  ['the day before', 19],
])('what is to come “%s” comes before what was just set', async (time, day) => {
  await say('remind me about the birthday on the 20th at 9')
  // The order carries the phrase itself and no date, so the app has to reckon it from the
  // birthday: the 20th less two days is the 18th.
  await say(`and to order the cake, ${time}`, ['reminder', `${time} | order the cake`])
  // Read as the list stands, unsorted: the birthday was set first and comes first, though its day
  // is the later one.
  expect(schedulerMirrorRead20().map(({ nextTs }) => partsIn(nextTs!, userZone()).d)).toEqual([20, day])
})

// An amount for a thing that had none replaces the line, as “six eggs” does for “eggs”. Another
// kind (“oat milk”) or a second amount (“12 eggs” beside “6 eggs”) becomes a line of its own.
test.each([
  ['eggs', 'six eggs', ['six eggs']],
  ['tomates', 'un kilo de tomates', ['un kilo de tomates']],
  ['milk', 'oat milk', ['milk', 'oat milk']],
  ['6 eggs', '12 eggs', ['6 eggs', '12 eggs']],
])('beside “%s”, “%s” makes of the list %j', async (there, now, all) => {
  await say(`put ${there} on the shopping list`)
  await say(`ok ${now} then`, ['list', `shopping list | add | ${now}`])
  // Strips the list marks and splits by line, so both the items and their order are compared. This
  // works as long as no item contains a hyphen followed by a space.
  expect(liveNotes(state.notes74)[0]!.text.replaceAll('- ', '').split('\n')).toEqual(all)
})

// The orders look like those of the table above, but here the message says “make it” or “make
// that”. So 12 eggs now replace the 6, and “two bags” takes “of compost” from the line it
// replaces. A different thing, such as sausages, is still added.
test.each([
  ['6 eggs', 'actually make it 12 eggs', '12 eggs', ['12 eggs']],
  ['a bag of compost', 'make that two bags', 'two bags of compost', ['two bags of compost']],
  ['one bag of compost', 'make that two bags', 'two bags of compost', ['two bags of compost']],
  ['6 eggs', 'make it 12 eggs', '12 eggs', ['12 eggs']],
  ['6 uova', 'e le uova fanne 12', '12 uova', ['12 uova']],
  ['6 eggs', 'and 12 sausages', '12 sausages', ['6 eggs', '12 sausages']],
])('of “%s”, “%s” (%s) leaves on the list %j', async (there, text, now, all) => {
  await say(`put ${there} on the shopping list`)
  await say(text, ['list', `shopping list | add | ${now}`])
  expect(liveNotes(state.notes74)[0]!.text.replaceAll('- ', '').split('\n')).toEqual(all)
})

test.each([
  ['2 litros de leche', 'que sean 3 litros', '3 litros de leche'],
  ['6 eggs', 'why not 12 eggs', '12 eggs'],
])('“%s” goes, where “%s” has a model put “%s” in their place', async (there, text, now) => {
  await say(`put ${there} on the shopping list`)
  // Both steps come in one block, a line each. Comparing the whole text shows that the old amount
  // is gone and the new one stands there once.
  await say(text, ['list', `shopping list | remove | ${there}\nshopping list | add | ${now}`])
  expect(liveNotes(state.notes74)[0]!.text).toBe(`- ${now}`)
})

test('“add it” puts on the list what was asked about, and not the answer', async () => {
  await say('shopping list: bread, butter')
  around.models.when(({ question }) => question.endsWith('did i say milk?'), 'No, only bread and butter.')
  await say('did i say milk?')
  // The order says just “it”, so the app asks what is meant. The capital letter of “Milk” in the
  // expected list comes from this reply.
  around.models.when(({ question }) => question.includes('Which things are to be on that list?'), 'Milk')
  await say('ok add it', ['list', 'shopping list | add | it'])
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual(['- bread\n- butter\n- Milk'])
})

// The left part of a `correct` order may be a fragment: “bathroom fan” finds the line that
// contains it, and the right part replaces that whole line. The other lines stay as they were.
test.each([
  ['购物清单加牛奶和面包', '购物清单 | add | 牛奶, 面包', '牛奶要两盒', '牛奶 | 牛奶两盒', '- 牛奶两盒\n- 面包'],
  [
    'put on my list jobs: fix the bathroom fan in 3B (Ms. Ray), a key for 1C',
    'Jobs | add | 3B: bathroom fan rattles (Ms. Ray), Key for 1C',
    'the fan in 3B is the kitchen one',
    'bathroom fan | 3B: kitchen fan rattles (Ms. Ray)',
    '- 3B: kitchen fan rattles (Ms. Ray)\n- Key for 1C',
  ],
])('of “%s” (%s), “%s” (%s) puts one thing right', async (first, there, then, order, all) => {
  await say(first, ['list', there])
  await say(then, ['correct', order])
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual([all])
})

// An entry such as “Dentist, 15:00” at 14:00 is a reminder ahead of the appointment at 15:00.
// Deleting the appointment removes both; moving it to 16:00 shifts the early one to 15:00 and
// rewrites the hour in its text. “Ring the dentist” shares the word but is a separate task, and is
// left alone or deleted by itself.
test.each<[then: string, order: string, left: string[]]>([
  ['the dentist is off, they will ring me', 'Dentist | delete', ['8 Ring the dentist']],
  ['the dentist is at 4 now', 'Dentist | move | 16:00', ['8 Ring the dentist', '15 Dentist, 16:00', '16 Dentist']],
  ['scrap the ring the dentist one', 'Ring the dentist | delete', ['14 Dentist, 15:00', '15 Dentist']],
])('after “%s”, what was to remind of the appointment goes along with it', async (then, order, left) => {
  const all = ['15:00 | Dentist', '14:00 | Dentist, 15:00', '8:00 | Ring the dentist']
  for (const one of all) await say(`so, tomorrow it's ${one.replace(' | ', ' for ')}`, ['reminder', `tomorrow ${one}`])
  await say('how long does a soft egg take?')
  await say(then, ['planned', order])
  const there = schedulerMirrorRead20().map(({ nextTs, text }) => `${partsIn(nextTs!, userZone()).h} ${text}`)
  expect(there.toSorted()).toEqual(left.toSorted())
})

// Against an appointment at 15:00, an hour before gives 14, and half an hour before gives 14:30,
// shown as 14. “in 2 hours” from the model counts from now, yet the result is 13, reckoned from
// the appointment. Where the message brings its own event, that one counts: 18:00 less half an
// hour shows as 17.
test.each<[text: string, order: string, all: string[]]>([
  ['Erinner mich eine Stunde vorm Zahnarzt', '', ['14 Zahnarzt, 15:00', '15 Zahnarzt']],
  ['remind me half an hour before the Zahnarzt', '', ['14 Zahnarzt, 15:00', '15 Zahnarzt']],
  ['me lembra duas horas antes pra sair', 'in 2 hours | sair', ['13 Sair', '15 Zahnarzt']],
  ['remind me two hours before we have to leave', 'tomorrow 12:00 | leave', ['12 Leave', '15 Zahnarzt']],
  // Another one is meant, which the message names itself.
  [
    'riunione con Paola domani alle 18, avvisami mezz’ora prima',
    'tomorrow 17:30 | Paola',
    ['15 Zahnarzt', '17 Paola, 18:00'],
  ],
  [
    'Elternabend ist morgen um 19 Uhr, erinner mich eine Stunde vorher',
    'tomorrow 18:00 | Elternabend',
    ['15 Zahnarzt', '18 Elternabend, 19:00'],
  ],
  ['when is swimming? remind me an hour before', 'tomorrow 17:00 | Swimming', ['15 Zahnarzt', '17 Swimming']],
])('“%s” is reckoned from the appointment that is there', async (text, order, all) => {
  await say('I have the Zahnarzt tomorrow at 3', ['reminder', 'tomorrow 15:00 | Zahnarzt'])
  await say(text, ...(order ? [['reminder', order] as [string, string]] : []))
  const there = schedulerMirrorRead20().map(({ nextTs, text }) => `${partsIn(nextTs!, userZone()).h} ${text}`)
  // `all` is not sorted here, so the rows of the table have to be written in text order.
  expect(there.toSorted()).toEqual(all)
})

// “Yes.” turns the second reminder into a move of the first. With “instead” in the message the
// move happens even after a “No.”, while the brother's appointment stays a second entry. Minutes
// are printed without padding, so 16:00 reads “16:0”.
test.each<[text: string, order: string, isSo: string, all: string[]]>([
  ["dentist moved, it's 11:45 now. same day", 'today 11:45 | dentist', 'Yes.', ['11:45 Dentist']],
  ['Quatsch, der Dentist kommt um 4', 'today 16:00 | Dentist', 'Yes.', ['16:0 Dentist']],
  ['dentist rang, they need me at 9:10 instead', 'today 9:10 | dentist', 'No.', ['9:10 Dentist']],
  ['my brother has his dentist at 5 tomorrow', 'tomorrow 17:00 | dentist', 'No.', ['15:0 Dentist', '17:0 Dentist']],
])(
  'for “%s”, a model at home that orders a second reminder is asked whether the first one moves',
  async (text, order, isSo, all) => {
    await say('I have the dentist tomorrow at 3', ['reminder', 'tomorrow 15:00 | Dentist'])
    await say('how long does a soft egg take?')
    around.models.when(({ question }) => question.includes('comes at another time now?'), isSo)
    await say(text, ['reminder', order])
    const there = schedulerMirrorRead20().map(({ nextTs, text }) => {
      const { h, mi } = partsIn(nextTs!, userZone())
      return `${h}:${mi} ${text}`
    })
    expect(there.toSorted()).toEqual(all)
    // The model wrote “today” in several rows, though the appointment is tomorrow. Requiring more
    // than an hour (3,600,000 ms) from now catches an entry that landed on an hour of today
    // already past.
    expect(schedulerMirrorRead20().every(({ nextTs }) => nextTs! > Date.now() + 3_600_000)).toBe(true)
  },
)

// For a daily series, the other hour holds for tomorrow alone: 7:30 remains and 8:00 is added for
// that day. A single reminder is simply moved. Either way the first wording stays, “Take my pill”
// and not “take the pill”.
test.each<[first: string, order: string, text: string, again: string, all: string[]]>([
  [
    'my pill is at 7:30 every day',
    'every day 7:30 | take my pill',
    'the pill at 8 tomorrow',
    'tomorrow 8:00 | take the pill',
    ['7:30 Take my pill', '8:0 Take my pill'],
  ],
  [
    'early shift tomorrow',
    'tomorrow 5:45 | wake up',
    'he changed his mind, so 7.30 then',
    'tomorrow 7:30 | wake up',
    ['7:30 Wake up'],
  ],
])(
  'after “%s” (%s), “%s” moves what is there, where a model at home orders a second one',
  async (first, order, text, again, all) => {
    await say(first, ['reminder', order])
    around.models.when(({ question }) => question.includes('comes at another time now?'), 'Yes.')
    await say(text, ['reminder', again])
    const there = schedulerMirrorRead20().map(({ nextTs, text }) => ({ ...partsIn(nextTs!, userZone()), text }))
    expect(there.map(({ h, mi, text }) => `${h}:${mi} ${text}`).toSorted()).toEqual(all)
    // Of a series, that day has just the one.
    expect(new Set(there.map(({ d }) => d)).size).toBe(all.length)
  },
)

// The two orders share few words or none, so it is the reply to the question that links them.
// After a “Yes.” the hour changes and the first name is kept; after a “No.” both stand.
test.each<[first: string, order: string, text: string, again: string, isSo: string, all: string[]]>([
  [
    'the nursery brings the peonies tomorrow at 3',
    'tomorrow 15:00 | the nursery brings the peonies',
    'the delivery of the peonies is at 4 now',
    'tomorrow 16:00 | delivery of the peonies',
    'Yes.',
    ['16 Nursery brings the peonies'],
  ],
  [
    'my sister lands tomorrow at 3, I have to fetch her',
    'tomorrow 15:00 | fetch my sister',
    'actually her flight is at 4 now',
    'tomorrow 16:00 | her flight',
    'Yes.',
    ['16 Fetch my sister'],
  ],
  [
    "Rosie's party is tomorrow at 3",
    "tomorrow 15:00 | Rosie's party",
    "they've got swimming then, so it's at 4 now",
    'tomorrow 16:00 | party',
    'Yes.',
    ["16 Rosie's party"],
  ],
  [
    'my sister lands tomorrow at 3, I have to fetch her',
    'tomorrow 15:00 | fetch my sister',
    'actually I also have yoga at 6 tomorrow',
    'tomorrow 18:00 | yoga',
    'No.',
    ['15 Fetch my sister', '18 Yoga'],
  ],
])(
  'after “%s” (%s), “%s” is asked about, though it is called otherwise',
  async (first, order, text, again, isSo, all) => {
    await say(first, ['reminder', order])
    around.models.when(({ question }) => question.includes('comes at another time now?'), isSo)
    await say(text, ['reminder', again])
    const there = schedulerMirrorRead20().map(({ nextTs, text }) => `${partsIn(nextTs!, userZone()).h} ${text}`)
    expect(there.toSorted()).toEqual(all)
  },
)

test.each([
  ['got the canes and the compost', '- netting'],
  ['Got everything but the netting!', '- netting'],
])('“%s” alone takes it off the list', async (text, left) => {
  await say('shopping list: canes, compost, netting')
  await say(text)
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual([left])
})

// Saying that things were got or picked up clears them from the list; “spent 23.75 on canes” tells
// of money and leaves all three items. The “No.” below keeps the model from helping with the list,
// and the log must hold the amount exactly once.
test.each([
  ['Got the canes and the compost. 23.75', 'spent 23.75 on canes and compost', '- netting'],
  ['picked up the canes and the compost, 23.75', 'spent 23.75 on canes and compost', '- netting'],
  ['got everything but the canes, 23.75', 'spent 23.75 on shopping', '- canes'],
  ['spent 23.75 on canes', 'spent 23.75 on canes', '- canes\n- compost\n- netting'],
])('“%s” is taken off the list as well, though a model at home only logs it', async (text, order, left) => {
  await say('shopping list: canes, compost, netting')
  around.models.when(({ question }) => question.includes('You order: list'), 'No.')
  await say(text, ['log', order])
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual([left])
  expect(lifeLog98List().map(numberIn)).toEqual([23.75])
})

test('eggs that a model puts on a list called “eggs” come on the one for the shop', async () => {
  await say('put milk on the shopping list')
  await say('eggs too, for the shopping', ['list', 'eggs | add | eggs'])
  await say('oh and 2 lemons', ['list', 'lemons | add | 2 lemons'])
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual(['- milk\n- eggs\n- 2 lemons'])
})

test('“hmm, 7 is dinner. 8:30?” moves all that come, and “skip it today” leaves out one, whatever a model at home writes', async () => {
  await say('I practice the banjo every day at 7pm', ['reminder', 'every day 19:00 | Practice banjo'])
  await say('hmm 7 is dinner. 8:30?', ['planned', 'banjo | move | today 20:30'])
  await say("skip banjo today, I've got a gig", ['planned', 'banjo | pause | today'])
  const [only, ...others] = schedulerMirrorRead20()
  // Read from the rule and not from the next time, as the rule sets the hour of the whole series.
  // No other entry may have been split off, neither by the move nor by the skipped day.
  expect([only?.rule?.time, others.length]).toEqual(['20:30', 0])
  expect(only!.nextTs! - Date.now()).toBeGreaterThan(0)
})

test.each(['every day 22:00', 'today 22:00'])(
  'what comes each evening until a day moves as a whole, though a model writes “%s”',
  async (time) => {
    // A Tuesday evening at 18:00, with month 2 being March. “Until Friday” therefore covers the
    // 9th to the 12th, four entries, and each must end up at 22:00 even where the order names just
    // today.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 2, 9, 18), shouldAdvanceTime: true })
    await say('my pill every night at 22:30 until Friday', ['reminder', 'every day 22:30 until Friday | Take the pill'])
    await say('oh no, at 22:00', ['planned', `take the pill | move | ${time}`])
    vi.useRealTimers()
    const there = schedulerMirrorRead20().map(({ nextTs }) => partsIn(nextTs!, userZone()))
    expect(there.map(({ d, h, mi }) => [d, h, mi]).toSorted(([one = 0], [other = 0]) => one - other)).toEqual([
      ...[9, 10, 11, 12].map((day) => [day, 22, 0]),
    ])
  },
)

test('a dozen eggs take the place of the eggs', async () => {
  await say('put eggs on the shopping list')
  await say('a dozen, the eggs', ['list', 'shopping | add | a dozen eggs'])
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual(['- a dozen eggs'])
})

test('a code that lies in a note is shown, where a model looks for it in the chats', async () => {
  await say('save the code of Karine’s building: B2904')
  await say('what was the code at Karine’s again?', ['recall', 'code Karine'])
  // The model asked for a search of the chats, but the reply, the last message, has to point to
  // the saved note by its id.
  expect(openChat()!.messages.at(-1)!.shownNote).toBe(liveNotes(state.notes74)[0]!.id)
})

// The same order to move to 14:00 has two outcomes. “An hour before” turns the entry into an early
// reminder that still names 15:00; “he comes at 2” moves the appointment itself, and no hour is
// added to the text.
test.each([
  ['uma hora antes chega-me', '14 Zahnarzt, 15:00'],
  ['an hour before is enough', '14 Zahnarzt, 15:00'],
  ['no, he comes at 2', '14 Zahnarzt'],
])('“%s” leaves the appointment at its hour where only its reminder moves: %s', async (text, left) => {
  await say('remind me tomorrow at 15:00: Zahnarzt')
  await say(text, ['planned', 'Zahnarzt | move | tomorrow 14:00'])
  expect(schedulerMirrorRead20().map(({ nextTs, text }) => `${partsIn(nextTs!, userZone()).h} ${text}`)).toEqual([left])
})

test('of a meeting and its reminder half an hour before, “the meeting is at 4 now” moves both', async () => {
  await say('I have the meeting with Ann tomorrow at 3', ['reminder', 'tomorrow 15:00 | Meeting with Ann'])
  // The model's “in 30 minutes” counts from now, but the reminder belongs at 14:30, half an hour
  // before the meeting. When the meeting moves from 15:00 to 16:00, it follows to 15:30, hence the
  // 15 below.
  await say('put a reminder 30 min before', ['reminder', 'in 30 minutes | meeting'])
  await say('the meeting is at 4 now', ['planned', 'meeting | move | 16:00'])
  const there = schedulerMirrorRead20().map(({ nextTs, text }) => `${partsIn(nextTs!, userZone()).h} ${text}`)
  expect(there.toSorted()).toEqual(['15 Meeting with Ann, 16:00', '16 Meeting with Ann'])
})

test('“Leinöl hab ich”, long after the list, is no mere talk: a model that only praises it is shown how a list is changed', async () => {
  await say('Setz Leinöl und Dübel auf die Einkaufsliste')
  await say('how long does a soft egg take?')
  // Matches the note that `askForOrder` puts before the forms. If that sentence changes there,
  // this handler no longer answers, the default “All right.” comes back and the oil stays on the
  // list.
  const isAskedAgain = ({ question }: Pick<Asked, 'question'>) =>
    question.includes('Nothing has been done yet') && question.includes('```list\n')
  around.models.when(isAskedAgain, '```list\nEinkaufsliste | remove | Leinöl\n```')
  await say('Leinöl hab ich')
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual(['- Dübel'])
})

test.each([
  [['today 20:00 | the drops', 'tomorrow 20:00 | the drops']],
  [['today 20:00 | the drops']],
  [['every day 20:00 | the drops']],
])('“today and tomorrow”, ordered as %j, comes twice', async (times) => {
  // Takes over from the handler of `beforeEach`, which gives one block per call. Here all blocks
  // come in one reply, and without waiting for the menu.
  around.models.when(isAnswering, ({ question }: Asked) =>
    /Answer (?:with one word|yes or no)/.test(question)
      ? 'Yes.'
      : times.map((time) => `\`\`\`reminder\n${time}\n\`\`\``).join('\n'),
  )
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 2, 9, 8), shouldAdvanceTime: true })
  await around.say('I take the drops at 8 in the evening, today and tomorrow, so remind me')
  vi.useRealTimers()
  const there = schedulerMirrorRead20().map(({ nextTs }) => partsIn(nextTs!, userZone()).d)
  // Sorted as text, which puts 10 before 9: the drops come on the 9th and the 10th of March,
  // however many days the model ordered.
  expect(there.toSorted()).toEqual([10, 9])
})

test.each([
  ['do i still need the butter?', 'shopping | remove | butter'],
  ['lol why is it always empty', 'shopping | remove | butter'],
])('“%s” takes nothing off the list, though a weak model insists', async (then, order) => {
  await say('put milk and butter on the shopping list')
  await say(then, ['list', order])
  expect(liveNotes(state.notes74)[0]!.text).toBe('- milk\n- butter')
})

test('“Shall I move the run?” – “Nah, leave it” neither deletes it nor asks whether to', async () => {
  await say('remind me tomorrow at 7 to go running')
  around.models.when(({ question }) => question.endsWith('going to rain'), 'Shall I move the run?')
  await say('hm its going to rain')
  await say('nah leave it', ['planned', 'go running | delete'])
  expect(hours()).toEqual([7])
})

const anew = { wish: 'goal', what: 'Lose 5 kg by August' }
test.each([
  ['by its new number alone', [anew]],
  ['as a new one, after the old is deleted', [{ wish: 'records', what: 'Lose 6 kg by August', way: 'delete' }, anew]],
  ['as what a note says', [{ wish: 'correct', what: 'Lose 6 kg by August', text: '5 kg' }]],
])('a goal whose number is another one stays the same, where a good model orders it %s', async (_, orders) => {
  // Connects anew with a key, and the orders then come as JSON from the understanding step and not
  // as fenced blocks in the answer.
  await around.connect({ MODEL_KEY: 'key' })
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isUnderstanding, { json: { orders } })
  createGoal104(state.goals104, { title: 'Lose 6 kg by August' }, Date.now())
  await around.say('note: the gate is blue')
  const { id } = state.goals104.list[0]!
  await around.say('6 kilos is madness, make that 5')
  // `toMatchObject` also compares the length of an array, so exactly one goal may be left. The
  // same id shows that it was renamed, even where the orders were to delete it and set another.
  expect(state.goals104.list).toMatchObject([{ id, title: 'Lose 5 kg by August' }])
})

test.each([
  [
    'Claes: new rim, promised for Monday at 10, he has no lights',
    'Claes: new rim, promised for Monday at 10, he has no lights',
  ],
  // Nobody has said 50, and the rim is still to be done.
  ['Claes: new rim, promised for Monday at 10, he pays 50', ''],
  ['he needs it sooner, Monday at 10', ''],
])('how a line of a note reads now, a model writes that has read what was said: “%s”', async (written, left) => {
  const there = 'Claes: new rim, promised by Saturday, he has no lights'
  await say(`note: ${there}`)
  around.models.when(isSecondThought, written)
  await say('he needs it sooner, Monday at 10, change that', ['correct', 'Claes | needed sooner, Monday at 10'])
  // An empty `left` means that the model's line must not be taken over as it stands. The exact
  // text is then left open, and the note just has to keep “new rim”.
  expect(liveNotes(state.notes74).map(({ text }) => text)).toEqual([left || expect.stringContaining('new rim')])
})

test('“16u” is 16:00 in the words of a model, and the order to write it down is no part of the note', async () => {
  const text = 'fiets van meneer claes: nieuwe velg, beloofd tegen zaterdag 16u. noteer'
  await say(text, ['note', 'Fiets van meneer Claes: nieuwe velg, beloofd tegen zaterdag 16:00'])
  expect(liveNotes(state.notes74)[0]!.text).toBe('Fiets van meneer Claes: nieuwe velg, beloofd tegen zaterdag 16:00')
})
