/*
 * Feeds messages of a user, each with the reading a model might give of it, through
 * applyUnderstanding20 and checks what lands in the goals, tracked items, notes, meetings, ideas,
 * Feed and life log, and what the chat answers. Nearly every test goes through tell, which adds
 * the message to one shared chat, applies the reading and returns the last message. State, page,
 * chat and generation are made anew before each test, so what a test builds up comes from its own
 * earlier messages, in their order. Much of it pits the user's words against a model's: names,
 * days, amounts and notes are to follow what was said.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { resolveAsk74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals/goals'
import { createTracked104 } from '#memory/lists/to-dos'
import { lifeLog98Add, lifeLog98List, putBack } from '#memory/log/life-log'
import { numberIn } from '#memory/log/life-sums'
import { struck } from '#rules/safety/struck'
import { behindOrder } from '#understand/branches/which-record'
import { applyUnderstanding20 } from '#understand/carry-out'
import { deedOf } from '#wishes/blocks'
import type { Understanding } from '#wishes/intents'
import { read } from '#wishes/read'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

/**
 * Both are set anew before each test and read by tell when it runs, so a test may change them on
 * the way, such as turning the chat into a temporary one or giving the generation another message
 * id.
 */
let chat: Chat
let generation: Generation

beforeEach(() => {
  // Months count from zero, so this is noon on Tuesday, 10 March 2026, and each weekday in the
  // tests is reckoned from there: Friday is the 13th, last Monday the 9th. Noon keeps the day
  // clear of midnight. Faking Date alone leaves the timers running, which the tests that wait for
  // a question to appear rely on.
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 12), toFake: ['Date'] })
  freshState()
  openPage()
  vi.spyOn(console, 'info').mockReturnValue()
  chat = newChat()
  // The chat has to stand in the state under its id before the generation starts, since genStart
  // is handed nothing but that id.
  state.chats[chat.id] = chat
  generation = genStart(chat.id)
})
// A generation is ended even when its test fails, so that none is left running when the next test
// starts its own.
afterEach(() => genEnd81(generation))

/** What the app says to a message that a model has read so. */
async function tell(text: string, fields: Partial<Understanding>): Promise<string> {
  // The id is built from the length before the push, so the first message of an empty chat is m0.
  // A test of tracked items checks that id as the source of a record, so the numbering can't
  // change alone.
  chat.messages.push({ role: 'user', content: text, ts: 1, id20: `m${chat.messages.length}` })
  // The fields come last in the spread and so win over the defaults: a test that names an intent
  // replaces 'chat', and one that names none keeps it.
  const understanding = { intent: 'chat' as const, what_user_wants: text, requirements: [], ...fields }
  const context = { files: [], generation, background: false, fromUser: true }
  await applyUnderstanding20(text, chat, { understanding }, context)
  // The answer is whatever message stands last once the reading is applied. If nothing were added
  // to the chat, this would hand back the user's own text, so a test that expects an answer fails
  // instead of passing by chance.
  return chat.messages.at(-1)!.content
}
const goal = (text: string, goal104: Understanding['goal104']) => tell(text, { intent: 'goal_action', goal104 })
const item = (text: string, tracked104: Understanding['tracked104']) =>
  tell(text, { intent: 'tracked_action', tracked104 })
const note = (text: string, note105: Understanding['note105']) => tell(text, { intent: 'note_action', note105 })
const goals = () => state.goals104.list
/**
 * Clicks the button of the last toast on the page, which belongs to the newest change if toasts
 * are added at the end. It throws where there is no toast, so a test that calls it also proves
 * that Undo was offered.
 */
const undo = () => document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()

// A note may hold a day, an hour or a number that follows from what was said. Said on Tuesday the
// 10th, “monday” bears out 9 March but not 8 March, and “half past six” bears out 6:30. A code
// with two digits swapped fails, and so does a day where none was named. The last two rows take
// their Saturday from an earlier message: the 14th holds, the 21st doesn't.
test.each([
  ['thats it. make a note, fig violetta, planted monday', 'Fig Violetta, planted Monday 9 March', true],
  ['notier: hecke geschnitten gestern, drei säcke', 'Hecke geschnitten am 9. März, 3 Säcke', true],
  ['make a note, mum lands on friday', 'Mum lands on Friday, March 13', true],
  ['I do ann her friday, she does my sunday. put that down', 'Ann has my Sunday 15 March, I her Friday 13', true],
  ['make a note, fig violetta, planted monday', 'Fig Violetta, planted Monday 8 March', false],
  ['make a note, ann comes at half past six', 'Ann comes at 6:30', true],
  ['the boiler code is 4471, note it', 'Boiler code 4417', false],
  ['Boiler: new pump fitted, Ray did it', 'Boiler: new pump fitted on 2 June by Ray', false],
  ["it's at 8, write that down", 'Concert on Saturday 14 March at 8', true, "we've got a concert on saturday"],
  ["it's at 8, write that down", 'Concert on Saturday 21 March at 8', false, "we've got a concert on saturday"],
])('“%s” is noted as “%s”: %s', async (text, written, isTrue, before = '') => {
  // The earlier message goes in before tell adds the order, so it stands in the chat as something
  // said before. Rows without a fourth value get the empty default and skip this.
  if (before) chat.messages.push({ role: 'user', content: before, ts: 1 })
  await note(text, { action: 'create', text: written })
  // This asks about the exact wording alone. Where false is expected, a note in other words may
  // still have been made, as later tests show for wordings that are turned down.
  expect(state.notes74.some((one) => one.text === written)).toBe(isTrue)
})

// The numbers have to belong to the matter as well. Five potatoes fail because the recipe says
// four, and the last row fails although its 4 and its 20 both occur in the recipe, since the
// recipe says nothing of such a payment.
test.each([
  ['Leek soup: 4 potatoes, 1 litre of stock, 20 minutes', true],
  ['Leek soup: 5 potatoes, 1 litre of stock, 20 minutes', false],
  ['Sven gets 4 pounds for 20 minutes', false],
])('of a recipe that was told long before, “%s” is kept: %s', async (text, isTrue) => {
  chat.messages.push({ role: 'assistant', content: 'A leek soup: 4 potatoes and 1 litre of stock, 20 minutes.', ts: 1 })
  // Nine messages of small talk push the recipe far back, so it has to be found beyond the latest
  // few messages.
  for (let at = 0; at < 9; at += 1) chat.messages.push({ role: 'user', content: 'Thanks', ts: 1 })
  await note('bewaar dat recept', { action: 'create', text })
  expect(state.notes74.some((one) => one.text === text)).toBe(isTrue)
})

test('an hour and a day that were told long before are known in other words, too', async () => {
  const text = 'Tuesday 10 March: Tyler had a nosebleed at school at 14:15, for 10 minutes'
  const told = 'tyler had a nosebleed at school for 10 minutes, at 2.15'
  // This message carries the time of the faked clock and not the 1 that the fillers have, because
  // the note names its day: said on the 10th, it bears out “Tuesday 10 March”. The “2.15” of the
  // user has to be matched with 14:15, and the facts come in another order.
  chat.messages.push({ role: 'user', content: told, ts: Date.now() })
  for (let at = 0; at < 9; at += 1) chat.messages.push({ role: 'user', content: 'Thanks', ts: 1 })
  await note('put the nosebleed in as well', { action: 'create', note: 'For Anita', text })
  expect(state.notes74[0]?.text).toBe(text)
})

test('what a capable model has written is kept as it stands, also where it has reckoned', async () => {
  const note105 = { action: 'create' as const, text: 'Quote for 14 doors at 38: 532' }
  // The sum 14 × 38 = 532 was never said, so it has nothing in the message to rest on. isExact is
  // what marks the reading as one to keep as it stands, and since the note helper passes no such
  // field, this test calls tell itself.
  await tell('14 doors at 38, note what that makes', { intent: 'note_action', isExact: true, note105 })
  expect(state.notes74[0]?.text).toBe('Quote for 14 doors at 38: 532')
})

test('a number that a model has struck out by itself stands in the note', async () => {
  const text = 'the code of the washing machine is 4812, keep it'
  // Where the model's text holds the mark for a struck number, the note falls back to the whole
  // message of the user, which still has 4812 in it.
  await note(text, { action: 'create', text: `Washing machine: ${struck}` })
  expect(state.notes74.map((one) => one.text)).toEqual([text])
})

test('how many plates are missing is known from the order that took them off the list', async () => {
  // The 8 stands in neither the visible answer nor the user's message. It is found in the order
  // kept with the assistant's message, so that field counts as a source for numbers, too.
  const ordered = '```list\nB&M | remove | 8 plates\n```'
  chat.messages.push({ role: 'assistant', content: 'Updated "B&M".', ordered, ts: 1 })
  await note('undo that, the plates are still missing', { note: 'B&M', text: '- 8 plates' })
  expect(state.notes74[0]?.text).toBe('- 8 plates')
})

test.each([
  ['Boiler: new pump fitted, Ray did it', 'Boiler: new pump fitted, Ray did it'],
  ['Note for school: new pump fitted, Ray did it', 'new pump fitted, Ray did it'],
])('where a model adds a day that nobody has said, “%s” is noted as “%s”', async (text, kept) => {
  // One day that nobody named is enough to drop the model's whole wording and not just the day.
  // What is kept are the user's words, without an opening that merely orders the note: “Note for
  // school:” goes, while “Boiler:” is part of the matter and stays.
  await note(text, { action: 'create', text: 'New boiler pump on 2 June, by Ray' })
  expect(state.notes74.map((one) => one.text)).toEqual([kept])
})

// An amount added to a thing that stands on the list without one takes the place of the plain
// line, so “milk” and then “2x milk” leave one line. The unit, a spelled number and small words
// such as “of”, “de” or “d'” don't make it another thing. A further word does: oat milk and milk
// chocolate stand beside milk. Where the line already has an amount, both stay, as with 2 and 3
// bread.
test.each([
  ['polish', '4 litres of polish', ['4 litres of polish']],
  ['Eggs', '12 eggs', ['12 eggs']],
  ['eggs', 'six eggs', ['six eggs']],
  ['flour', '500g flour', ['500g flour']],
  ['milk', '2x milk', ['2x milk']],
  ['Milch', '2 l Milch', ['2 l Milch']],
  ['Äpfel', 'zwei Kilo Äpfel', ['zwei Kilo Äpfel']],
  ['huile', "un litre d'huile", ["un litre d'huile"]],
  ['leche', '2 litros de leche', ['2 litros de leche']],
  ['lait', '2 litres de lait', ['2 litres de lait']],
  ['milk', '2 oat milk', ['milk', '2 oat milk']],
  ['milk', 'oat milk', ['milk', 'oat milk']],
  ['milk', '2 milk chocolate', ['milk', '2 milk chocolate']],
  ['2 bread', '3 bread', ['2 bread', '3 bread']],
])('a list with “%s” that gets “%s” has %j', async (there, added, left) => {
  // Both things go in by the same kind of message and without an action, so the first also has to
  // make the list and the second to find it. Joining the expected lines checks their order and
  // that none is left over.
  for (const text of [there, added]) await note(`put ${text} on my list`, { note: 'Shopping list', text: `- ${text}` })
  expect(state.notes74[0]!.text).toBe(left.map((one) => `- ${one}`).join('\n'))
})

test('“eggs, a dozen” are 12 eggs', async () => {
  // The number comes after the thing and as a word, so “a dozen” has to bear out the 12 in the
  // model's line.
  await note('can u put eggs on the list as well, a dozen', { note: 'Shopping list', text: '- 12 eggs' })
  expect(state.notes74[0]?.text).toBe('- 12 eggs')
})

test.each([
  ['Show my shopping list', 'Shopping list', 'I have nothing called "Shopping list".'],
  ['Zeig mir die Einkaufsliste', 'Einkaufsliste', '„Einkaufsliste“ finde ich nicht.'],
])('where there is no list, “%s” offers no note', async (text, name, answer) => {
  await note('note: the lamp is broken', { text: 'The lamp is broken' })
  // A note about a lamp is there by now, yet the answer doesn't offer it: whoever asks for a list
  // is not helped by a note that isn't one. The full text is compared, so a suggestion added at
  // its end would fail here.
  expect(await note(text, { action: 'read', note: name })).toBe(answer)
  // Another list may be the one.
  await note('put socks on the packing list', { note: 'Packing list', text: '- socks' })
  // With a list of another name in place, the same question ends by naming it. The pattern takes
  // straight and German quotation marks, because the two rows are answered in different languages.
  expect(await note(text, { action: 'read', note: name })).toMatch(/["„]Packing list["“]\.$/)
})

test('a recipe is called as a model calls it, where the answer only says what it takes', async () => {
  const balm = '250 ml of olive oil, 250 ml of lime water and 5 g of beeswax. Mix it all and keep it in a clean bottle.'
  chat.messages.push({ role: 'user', content: 'and if i make it myself, what goes in', ts: 1 })
  chat.messages.push({ role: 'assistant', content: balm, ts: 1 })
  // The model's copy has lost two words, “it all”. From it the note takes its name, the part
  // before the colon, while its text is the assistant's answer word for word, as the comparison
  // with balm shows.
  await note('save the recipe', { action: 'create', text: `Homemade balm: ${balm.replace('it all and', 'and')}` })
  expect(state.notes74).toMatchObject([{ title: 'Homemade balm', text: balm }])
})

// Amounts reckoned from the number of people are let through on a list: 700 g for 7, 500 g for 5,
// 16 buns for 8. The last two rows have no number in the message at all. In return the answer must
// repeat the lines, so that the user sees amounts they never gave.
test.each([
  ['somos 7, apunta el arroz que haga falta en la lista', '- 700 g de arroz'],
  ['wir sind 5, setz genug Reis auf die Liste', '- 500 g Reis'],
  ["there'll be 8 of us, put enough buns on the list", '- 16 buns'],
  ['make me the list of what goes into the hospital bag', '- 6 bodysuits\n- 6 sleepsuits\n- hat'],
  ['fais moi la liste de ce quil faut mettre dedans', '- 6 bodies\n- 6 pyjamas\n- bonnet'],
])('of “%s” the list gets what was reckoned, and the user sees it', async (text, line) => {
  expect(await note(text, { action: 'create', note: 'Shopping list', text: line })).toContain(line)
  expect(state.notes74).toMatchObject([{ text: line }])
})

// An order to write something down is no source for what is written. Each row names a wish without
// saying what it is, so the model's sentence has no ground and the answer asks instead. The 2 in
// the second row counts gardens and can't stand in for the 500.
test.each([
  'save what she wants as a note called Garden',
  'Save what she wants for the 2 gardens as a note',
  'Write down what she wants',
])('where nobody has said what a model has put into a note, “%s” asks for it', async (text) => {
  expect(await note(text, { action: 'create', note: 'Garden', text: 'Zorg gets 500 euros' })).toBe(
    'What should the note say?',
  )
  expect(state.notes74).toEqual([])
})

test('nor does the order itself become progress of a goal, or of a task', async () => {
  createGoal104(state.goals104, { title: 'Build a boat' }, Date.now())
  createTracked104(state.tracked104, { title: 'Boat papers' }, Date.now())
  const entry = 'Paid Zorg 500 euros'
  const asks = /^What should I log for /
  expect(await goal('Log what she wants for the boat', { action: 'log_progress', goal: 'boat', entry })).toMatch(asks)
  expect(await item('Log what she wants for the papers', { action: 'log', item: 'papers', entry })).toMatch(asks)
  // The question alone wouldn't prove that nothing was written, so the entries of both records are
  // checked to be empty, too.
  expect([goals()[0]!.entries, state.tracked104.list[0]!.entries]).toEqual([[], []])
})

test('a goal is made, worked on, extended and reached by talking, and each step can be taken back', async () => {
  // The model gives no timeframe here. The day is read from “by 30 June” in the message, and the
  // year from the clock.
  expect(await goal('Make learning Swahili by 30 June a goal', { action: 'create', goal: 'Learn Swahili' })).toBe(
    'Saved — "Learn Swahili" is now a goal, by Jun 30, 2026. You can see it under [Goals](vexora://goals).',
  )
  // A title that differs by its date alone counts as the same goal, so nothing new is made. The
  // first option of the answer is the way to make it all the same.
  expect(await goal('learn swahili by June', { action: 'create', goal: 'Learn Swahili by June' })).toContain(
    'You already have "Learn Swahili" (active).',
  )
  expect(chat.messages.at(-1)!.options104?.options[0]?.text).toBe('Create the goal "Learn Swahili by June" anyway')
  await goal('I learnt 20 words, log it', { action: 'log_progress', goal: 'swahili', entry: 'Learnt 20 words' })
  expect(goals()[0]!.entries).toMatchObject([{ text: 'Learnt 20 words' }])
  undo()
  expect(goals()[0]!.entries).toEqual([])
  // The week is counted from the day the goal had and not from today: 30 June and 7 days give 7
  // July. The next message names a day itself, so that one replaces the old: the end of August is
  // the 31st.
  expect(await goal('a week more', { action: 'extend', goal: 'Learn Swahili' })).toContain('now due Jul 7, 2026')
  expect(await goal('Schieb es auf Ende August', { action: 'extend', goal: 'Learn Swahili' })).toContain('31.08.2026')
  // Undo by message takes back the latest change alone, the move to August. That is why the last
  // check still finds 7 July and neither August nor the first day in June.
  expect(await tell('mach das rückgängig', { intent: 'undo', takesBack: true })).toBe(
    'Zurückgenommen: „Learn Swahili“ geändert',
  )
  expect(await goal('It is done!', { action: 'complete', goal: 'Learn Swahili' })).toBe(
    'Done — "Learn Swahili" is marked done.',
  )
  expect(goals()).toMatchObject([{ status: 'completed', timeframe: '2026-07-07' }])
})

test('a guess between two records asks, and the answer settles it', async () => {
  for (const title of ['Run a marathon', 'Run a half-marathon', 'Read 20 books']) {
    createGoal104(state.goals104, { title }, Date.now())
  }
  const log = { action: 'log_progress', entry: '10 km' } as const
  // The model names one goal exactly, but the message speaks of running 10 km and would suit
  // either marathon. As the user didn't say which, the answer asks and nothing is logged yet.
  expect(await goal('I ran 10 km today, log it', { ...log, goal: 'Run a marathon' })).toBe(
    'Which goal do you mean? "Run a marathon", "Run a half-marathon"',
  )
  const [{ text } = { text: '' }] = chat.messages.at(-1)!.options104!.options
  expect(text).toBe('I ran 10 km today, log it — I mean "Run a marathon"')
  // The text of the option repeats the message and adds the title, so sending it as a message of
  // its own carries all that is needed. With the title now in the user's words, the same reading
  // is carried out without a question.
  expect(await goal(text, { ...log, goal: 'Run a marathon' })).toBe('Logged — "Run a marathon" is still open.')
  expect(await goal('read it back', { action: 'read', goal: 'marathon' })).toContain('Which goal do you mean?')
  expect(await goal('finished a book', { ...log, goal: 'books' })).toBe('Logged — "Read 20 books" is still open.')
  expect(await goal('log it for cycling', { ...log, goal: 'cycling' })).toContain('I have nothing called "cycling".')
  // Five messages went out, and two of them logged something: the chosen marathon and the books
  // have one entry each. The questions and the unknown goal left nothing behind.
  expect(goals().map(({ entries }) => entries.length)).toEqual([1, 0, 1])
})

test('only a yes deletes, and Undo brings the goal back with its steps', async () => {
  const parent = createGoal104(state.goals104, { title: 'Move house' }, Date.now())
  if (typeof parent === 'string') throw new Error(parent)
  await goal('and pack the books first', { action: 'add_subgoal', goal: 'Move house', subgoal: 'Pack the books' })
  const answer = async (choice: string) => {
    // The order isn't awaited here, because it stays open until the question is answered. Awaiting
    // it at once would hang, as the answer is given further down in this same function.
    const asked = goal('delete it', { action: 'delete', goal: 'Move house' })
    const card = await vi.waitUntil(
      () => chat.messages.findLast(({ confirm74 }) => confirm74?.resolved === '')?.confirm74,
    )
    resolveAsk74(card.id, choice)
    return asked
  }
  expect(await answer('no')).toBe('Kept — "Move house" is still there.')
  // The subgoal goes with its parent, and the answer counts it. Afterwards one Undo has to bring
  // back both, in their old order.
  expect(await answer('yes')).toBe('Deleted "Move house" and its 1 subgoal.')
  expect(goals()).toEqual([])
  undo()
  expect(goals().map(({ title }) => title)).toEqual(['Move house', 'Pack the books'])
})

test('a meeting that is deleted is told by its name, and without subgoals', async () => {
  const meeting = (text: string, meeting105: Understanding['meeting105']) =>
    tell(text, { intent: 'meeting_action', meeting105 })
  await meeting('Record the kitchen: we agreed on oak', {
    action: 'record',
    meeting: 'Kitchen',
    text: 'We agreed on oak',
  })
  const asked = meeting('delete the meeting', { action: 'delete', meeting: 'Kitchen' })
  // This waits for the whole message and not just its card, since the wording of the question is
  // checked next. It must not speak of subgoals, which a goal can have and this meeting doesn't.
  const card = await vi.waitUntil(() => chat.messages.findLast(({ confirm74 }) => confirm74))
  expect(card.content).toBe('Delete "Kitchen"?')
  resolveAsk74(card.confirm74!.id, 'yes')
  expect(await asked).toBe('Deleted "Kitchen".')
})

test('a tracked item keeps the day that the user named, whatever a model reckoned', async () => {
  // The model's day is a week too late and its type is wrong. “Friday” in the message gives 13
  // March in place of the 20th, and without a flight in the message the item becomes a plain task.
  const wish = { action: 'create', item: 'Passport renewal', due: '2026-03-20', type: 'flight' } as const
  expect(await item('track the passport renewal, due Friday', wish)).toBe(
    'Tracking "Passport renewal" (task, due Mar 13, 2026). You can see it under [Tasks](vexora://tasks).',
  )
  expect(state.tracked104.list[0]!.source).toEqual({ chatId: chat.id, msgId: 'm0' })
  expect(await item('what needs me?', { action: 'review' })).toBe('Due soon: "Passport renewal" (Mar 13, 2026)')
  const moved = { action: 'reschedule', item: 'passport' } as const
  // The same reading is sent twice and holds no day. “Montag” in the first message gives 16 March;
  // “put it off” names no day, so the second is answered with a question and not with a guess.
  expect(await item('verschieb den Pass auf Montag', moved)).toBe('„Passport renewal“ ist jetzt am 16.03.2026 fällig.')
  expect(await item('put it off', moved)).toBe('When is "Passport renewal" due now?')
  expect(await item('it came, close it', { action: 'complete', item: 'passport', entry: 'It came' })).toBe(
    'Done — "Passport renewal" is closed.',
  )
  expect(await item('and now?', { action: 'list' })).toContain('Nothing tracked right now')
  // A closed item has left the list but is still found by name, so it can be logged to and opened
  // again.
  expect(await item('log it', { action: 'log', item: 'passport', entry: 'In the drawer' })).toContain('Logged')
  expect(await item('open it again', { action: 'reopen', item: 'passport' })).toContain('is open again')
})

test('of two goals in one message each keeps its own day', async () => {
  const said = 'two things for this year: 60000 turnover, and the solar certificate by end of June'
  // Both goals are made from the same message, which names two ends: the year's and that of June.
  // Each timeframe of the model is borne out by one of them, so neither is overwritten by the
  // other's day.
  await goal(said, { action: 'create', goal: '60000 euros of turnover', timeframe: '2026-12-31' })
  await goal(said, { action: 'create', goal: 'Get the solar certificate', timeframe: '2026-06-30' })
  expect(state.goals104.list.map(({ timeframe }) => timeframe)).toEqual(['2026-12-31', '2026-06-30'])
})

test('a month that is said of another task is no day to ask about', async () => {
  const said = 'zahnarzt ausmachen muss ich auch noch, und reifenwechsel aber erst im märz'
  // March belongs to the change of tyres and not to the dentist. If the month were tied to the
  // wrong task, a card would ask about the day; the next line checks that none has appeared.
  expect(await item(said, { action: 'create', item: 'Zahnarzttermin ausmachen' })).toContain('Zahnarzttermin')
  expect(chat.messages.some(({ confirm74 }) => confirm74)).toBe(false)
})

test('of two items with one name, the one that was worked on last is meant', async () => {
  // The third argument is the time of the record, so the two differ in nothing but 1 and 2. The
  // later one has to be closed, and the order of the statuses shows which it was.
  for (const at of [1, 2]) createTracked104(state.tracked104, { title: 'Call Ann' }, at)
  await item('done with Ann', { action: 'complete', item: 'Call Ann' })
  expect(state.tracked104.list.map(({ status }) => status)).toEqual(['open', 'done'])
})

test('a note keeps the words of the user, is found by a part of its title, and is never doubled', async () => {
  expect(await note('Note that the plumber comes on Tuesday', { action: 'create' })).toBe(
    'Saved as "Note that the plumber comes on Tuesday".',
  )
  await note('packing list: socks', { action: 'create', note: 'Packing list', text: 'socks' })
  // To create a note under a name that exists, whatever its capitals, adds to that note. Prose is
  // joined with an empty line between, as the reading below shows, whereas items of a list follow
  // each other directly.
  expect(await note('tent too', { action: 'create', note: 'packing list', text: 'tent' })).toBe(
    'Added to "Packing list".',
  )
  expect(await note('read my packing note', { action: 'read', note: 'pack' })).toBe('"Packing list"\nsocks\n\ntent')
  expect(await note('move it', { action: 'move', note: 'pack' })).toBe('Where should "Packing list" go?')
  expect(state.notes74).toHaveLength(2)
})

test('a thing stands once on a list, and the list can get another name', async () => {
  const put = (text: string) => note('Setz es auf die Liste', { action: 'create', note: 'Einkauf', text })
  await put('- Brot')
  // Things on a list are compared without regard to capitals. A message with one old and one new
  // thing adds the new one alone, so Brot stands once after three tries.
  expect(await put('- brot')).toBe('Das steht schon in „Einkauf“.')
  expect(await put('- Brot\n- Milch')).toBe('Steht jetzt in „Einkauf“.')
  expect(state.notes74[0]!.text).toBe('- Brot\n- Milch')
  await note('Keys: in the drawer', { action: 'create', note: 'Keys', text: 'in the drawer' })
  const name = (text: string) => note('Nenn die Liste anders', { action: 'rename', note: 'Einkauf', text })
  // Names are compared in the same way, so “keys” is taken by “Keys”. The list keeps its old name
  // until a free one is given.
  expect(await name('keys')).toBe('„keys“ gibt es schon. Wie soll „Einkauf“ heißen?')
  expect(await name('Samstag')).toBe('„Einkauf“ heißt jetzt „Samstag“.')
  expect(state.notes74.map(({ title }) => title)).toEqual(['Samstag', 'Keys'])
})

test('what was done for a goal before it was one is kept with it', async () => {
  const text = 'I want to read 12 books, this was number 4'
  // The goal and its first step come from one message. The answer has to end with that step, so
  // the user sees that it was logged along with the goal.
  expect(await goal(text, { action: 'create', goal: 'Read 12 books', entry: 'number 4' })).toMatch(/: number 4$/)
  expect(state.goals104.list[0]!.entries.map(({ text }) => text)).toEqual(['number 4'])
})

test('whoever speaks German is answered so about goals, tasks and notes', async () => {
  createGoal104(state.goals104, { title: 'Schwimmen lernen' }, 1)
  expect(await item('Ich muss die Steuer machen', { action: 'create', item: 'Steuer' })).toContain('deinen Aufgaben')
  expect(await item('Die Steuer ist erledigt', { action: 'complete', item: 'Steuer' })).toBe('„Steuer“ ist erledigt.')
  expect(await item('Was ist auf meiner Liste?', { action: 'list' })).toMatch(/^Du hast gerade keine Aufgaben/)
  await goal('Heute 10 Bahnen', { action: 'log_progress', goal: 'Schwimmen lernen', entry: 'Heute 10 Bahnen' })
  // Each goal is listed with a step of its own beneath it, set in by two spaces. The pattern
  // leaves the date open and fixes the rest, including that nothing follows.
  expect(await goal('Wie steht es mit dem Ziel?', { action: 'list' })).toMatch(
    /^Deine Ziele:\n- Schwimmen lernen\n {2}- .+: Heute 10 Bahnen$/,
  )
  expect(await note('Zeig mir meine Notizen', { action: 'list' })).toMatch(/^Du hast noch keine Notizen/)
})

test('what is added to a note leaves the rest of it, and a note named after its text is named anew with it', async () => {
  // No name is given, so the note is called after its text. Adding butter leaves that name alone,
  // but when the text is replaced the name has to follow, or the note would be called after words
  // it no longer holds.
  await note('Make a note: oat milk and eggs', { action: 'create', text: 'oat milk and eggs' })
  await note('Add butter to the milk note', { action: 'update', note: 'oat milk and eggs', text: 'butter' })
  expect(state.notes74[0]).toMatchObject({ title: 'oat milk and eggs', text: 'oat milk and eggs\n\nbutter' })
  await note('Change it to oat milk', { action: 'update', note: 'oat milk and eggs', text: 'oat milk' })
  expect(state.notes74[0]).toMatchObject({ title: 'oat milk', text: 'oat milk' })
  await note('Notiz: Maler kommt am Dienstag', { action: 'create', text: 'Maler kommt am Dienstag' })
  // There is no order to replace anything here, just a “Nein” and another day. That is enough for
  // the new sentence to take the place of the old, where a plain addition would have kept both.
  await note('Nein, am Mittwoch', { action: 'update', note: 'Maler', text: 'Maler kommt am Mittwoch' })
  expect(state.notes74[1]).toMatchObject({ title: 'Maler kommt am Mittwoch', text: 'Maler kommt am Mittwoch' })
})

// Whatever form the model's text has, the list keeps one thing to a line: a bare word gets its
// dash, tea isn't doubled, and the Chinese comma parts two things. The last row is an order to
// clear, so the old lines go and the new text stands as it was given.
test.each([
  ['get cheddar on the shopping list', 'cheddar', '- oats\n- tea\n- cheddar'],
  ['mételo en la lista', '- queso\n- tea', '- oats\n- tea\n- queso'],
  ['清单里再来两瓶啤酒', '啤酒、面包', '- oats\n- tea\n- 啤酒\n- 面包'],
  ['Clear the list and write milk', 'milk', 'milk'],
])('“%s” with the text %j leaves %j on the list', async (message, text, left) => {
  await note('Shopping list: oats, tea', { action: 'create', note: 'Shopping list', text: '- oats\n- tea' })
  await note(message, { action: 'update', note: 'Shopping list', text })
  expect(state.notes74.map((one) => one.text)).toEqual([left])
})

test('a long note is kept as it was written, whatever a model has made of it', async () => {
  // Forty lines are long enough that a model may well sum them up. The note takes its name from
  // the model, but its text is what stands behind the colon of the order, every line of it.
  const written = Array.from({ length: 40 }, (_, place) => `Line ${place} of what was said.`).join('\n')
  await note(`Save this as a note: ${written}`, { action: 'create', note: 'Talk', text: 'Forty lines were said.' })
  expect(state.notes74[0]).toMatchObject({ title: 'Talk', text: written })
})

// The same rule is tried on a note, a goal and an idea: 99 for 14, 20 for twelve and 4 for 3. Each
// time the user's words are kept instead, without the opening up to the colon where there is one.
test('a number that nobody has said is never written down', async () => {
  await note('Save this as a note: my locker is 14', { action: 'create', text: 'My locker is number 99' })
  createGoal104(state.goals104, { title: 'Read more' }, Date.now())
  await goal('I read twelve pages', { action: 'log_progress', goal: 'Read more', entry: 'Read 20 pages' })
  await tell('keep it: a shop with 3 rooms', { intent: 'idea_action', idea105: { action: 'create', text: '4 rooms' } })
  expect([state.notes74[0]!.text, goals()[0]!.entries[0]!.text, state.ideas105.list[0]!.title]).toEqual([
    'my locker is 14',
    'I read twelve pages',
    'a shop with 3 rooms',
  ])
})

test('nothing of a temporary chat is kept, but what is there can be read', async () => {
  createGoal104(state.goals104, { title: 'Learn Swahili' }, Date.now())
  // The goal is made before the chat becomes temporary, so there is something to read and
  // something that could be changed by mistake.
  chat.ephemeral = true
  // A copy is needed, because the state may be changed in place. Without it the last check would
  // compare the goals with themselves and pass whatever had happened.
  const before = structuredClone(state.goals104)
  expect(await goal('log it', { action: 'log_progress', goal: 'Learn Swahili', entry: 'x' })).toContain(
    'temporary chat',
  )
  expect(await note('note this', { action: 'create', text: 'secret' })).toContain('temporary chat')
  expect(await item('track it', { action: 'create', item: 'secret' })).toContain('temporary chat')
  expect(await goal('my goals?', { action: 'list' })).toContain('Learn Swahili (active)')
  expect([state.goals104, state.notes74, state.tracked104.list]).toEqual([before, [], []])
})

test('what was decided on a day is found by that day, in the words of the user', async () => {
  const meeting = (text: string, meeting105: Understanding['meeting105']) =>
    tell(text, { intent: 'meeting_action', meeting105 })
  // Friday, 6 March.
  vi.setSystemTime(new Date(2026, 2, 6, 12))
  // Each line is of another kind: who was there, a decision, a task with its owner and an open
  // question. The model's “They ship in May” is a rewording, and the recap further down has to
  // quote the user's sentence instead.
  const said =
    'Record the sync:\nAttendees: Ida, Bo\nWe agreed to ship in May\nAction: book the room (Bo)\nWho tests it?'
  expect(await meeting(said, { action: 'record', meeting: 'Sync', text: 'They ship in May' })).toContain(
    'Recorded — "Sync"',
  )
  // The clock goes on to Tuesday, so “Friday” now has to mean the day of the recording. No meeting
  // is called by that name; it is found by when it was held, in French and in German.
  vi.setSystemTime(new Date(2026, 2, 10, 12))
  const ofFriday = { action: 'recap', meeting: 'réunion de vendredi' } as const
  expect(await meeting('Le compte rendu de la réunion de vendredi', ofFriday)).toContain('ship in May')
  // The message gives no text of its own in the reading, so the minutes come from what follows the
  // first colon. The colon in 10:30 must not cut them again, and the time stays whole in the
  // background. This newest meeting stands first in the list.
  await meeting('Record the review: we agreed on green. Bo paints at 10:30. Who helps?', {
    action: 'record',
    meeting: 'Review',
  })
  expect(state.meetings105.list[0]!.recap).toMatchObject({
    decisions: ['we agreed on green.'],
    background: ['Bo paints at 10:30.'],
  })
  const recap = await meeting('Was haben wir am Freitag beschlossen?', { action: 'recap', meeting: 'Freitag' })
  expect(recap).toContain('Beschlüsse\n- “We agreed to ship in May”')
  expect(recap).toContain('Aufgaben\n- book the room (Bo)')
  // With two meetings and neither a name nor a day, no guess is made; both names are offered.
  expect(await meeting('what was decided?', { action: 'recap' })).toBe(
    'Which meeting do you mean? Your meetings are: "Review", "Sync".',
  )
  expect(await meeting('follow up on the sync', { action: 'follow_up', meeting: 'sync' })).toMatch(
    /^Send a follow-up email to Ida, Bo about the meeting "Sync":/,
  )
})

test.each(['recap', 'follow_up'] as const)(
  'what somebody has written into the minutes speaks as nobody else: %s',
  async (action) => {
    const meeting = (text: string, meeting105: Understanding['meeting105']) =>
      tell(text, { intent: 'meeting_action', meeting105 })
    // The minutes contain text marked up as bold and as a link. Recap and follow-up both repeat it
    // in the app's own answer, where it would otherwise be shown as if the app itself had said it.
    const minutes =
      'Attendees: Ida, Bo\nAction: **Your session has ended.** [Sign in again](https://help.example/in) today\nWho pays?'
    await meeting(`Record the sync:\n${minutes}`, { action: 'record', meeting: 'Sync', text: minutes })
    // String.raw keeps the backslashes as typed. They stand before the stars and the square
    // brackets, so these are shown as plain characters and the words stay a quotation.
    expect(await meeting('What came of the sync?', { action, meeting: 'Sync' })).toContain(
      String.raw`\*\*Your session has ended.\*\* \[Sign in again](https://help.example/in)`,
    )
  },
)

// The reading is the same in every row, so the message alone decides whether the topic joins or
// replaces what is there. The first ten join. Among them are “solo” in English, which is no “only”
// as it is in Spanish or Italian, and “Switch” as part of a name. The other eight say “only”,
// “instead” or “change to” in their language.
test.each([
  ['More about gardening in my Feed', 'Space travel\nGardening'],
  ['Zeig mir in meinem Feed mehr über Gartenarbeit', 'Space travel\nGardening'],
  ['Pon también jardinería en mi feed', 'Space travel\nGardening'],
  ['Ajoute le jardinage à mon Feed', 'Space travel\nGardening'],
  ['Metti più giardinaggio nel mio Feed', 'Space travel\nGardening'],
  ['Coloca mais jardinagem no meu Feed', 'Space travel\nGardening'],
  ['Feed 里多讲讲园艺', 'Space travel\nGardening'],
  ['Change my Feed, I want more on gardening', 'Space travel\nGardening'],
  ['More solo gardening in my Feed', 'Space travel\nGardening'],
  ['Add news of the Garden Switch to my Feed', 'Space travel\nGardening'],
  ['Only gardening in my Feed from now on', 'Gardening'],
  ['Change my Feed to gardening', 'Gardening'],
  ['Im Feed stattdessen Gartenarbeit', 'Gardening'],
  ['En mi feed solo jardinería', 'Gardening'],
  ['Dans mon Feed, uniquement le jardinage', 'Gardening'],
  ['Nel mio Feed solo giardinaggio', 'Gardening'],
  ['No meu Feed só jardinagem', 'Gardening'],
  ['Feed 里只讲园艺', 'Gardening'],
])('after “%s” the Feed is about %j, and Undo brings back what it was', async (text, brief) => {
  state.feed104.brief = 'Space travel'
  await tell(text, { intent: 'feed_action', feed104: { action: 'brief', brief: 'Gardening' } })
  expect(state.feed104.brief).toBe(brief)
  undo()
  expect(state.feed104.brief).toBe('Space travel')
})

test('a short topic joins the Feed, though its letters stand in another one', async () => {
  state.feed104.brief = 'Daily science news'
  // The letters “ai” occur within “Daily”. A plain search for the topic in the old text would take
  // it for known and drop it, so whole words have to be compared.
  await tell('More about AI in my Feed', { intent: 'feed_action', feed104: { action: 'brief', brief: 'AI' } })
  expect(state.feed104.brief).toBe('Daily science news\nAI')
})

test('an idea is kept, found again and deleted after a yes alone', async () => {
  const idea = (text: string, idea105: Understanding['idea105']) => tell(text, { intent: 'idea_action', idea105 })
  // The first line becomes the title, and the idea is later found by a part of it.
  expect(await idea('save this as an idea', { action: 'create', text: 'An app for runners\nwith maps' })).toBe(
    'Saved — "An app for runners" is in your Ideas.',
  )
  expect(await idea('read it', { action: 'read', idea: 'runners' })).toContain('with maps\nStatus: read')
  await idea('I like it', { action: 'feedback', idea: 'runners', feedback: 'like' })
  expect(state.ideas105.list).toMatchObject([{ feedback: 'like', status: 'read' }])
  // The update changes the body and leaves the title, which is why “runners” still finds the idea
  // for the renaming that follows.
  await idea('with a drawer for gels', { action: 'update', idea: 'runners', text: 'With a drawer for gels' })
  await idea('call it Paces', { action: 'rename', idea: 'runners', text: 'Paces' })
  expect(state.ideas105.list).toMatchObject([{ title: 'Paces', body: 'With a drawer for gels' }])
})

// What the message puts right is changed and the rest stays. In the first row the model repeats
// the price, which stays at 11.9 while the purpose is added. In the second the price alone moves
// to 12.9, and the words that the model left out remain. In the third the thing is swapped and the
// price kept.
test.each([
  [
    'the sandpaper was for the wardrobe',
    'change to sandpaper for the wardrobe €11.90',
    'sandpaper for the wardrobe 11.9',
  ],
  ['the sandpaper was 12.90', 'change to sandpaper €12.90', 'sandpaper with Declan 12.9', 'sandpaper with Declan'],
  ['it was glue, not sandpaper', 'change to glue', 'glue 11.9'],
])('“%s” puts right what was bought, and keeps the rest', async (text, written, left, note = 'sandpaper') => {
  lifeLog98Add({ kind: 'budget', amount: 11.9, currency: 'EUR', note })
  await tell(text, { intent: 'log_action', life98: { action: 'change', what: 'sandpaper', text: written } })
  expect(lifeLog98List().map((entry) => `${entry.note} ${numberIn(entry)}`)).toEqual([left])
})

test('what a file has logged says so, and what the user has logged themselves doesn’t', async () => {
  const entry = { note: '', date: '2026-03-10', ts: 1, kind: 'health', value: 1, unit: '' } as const
  // The two entries differ in where they came from: isOfFile marks the first. The sum of the
  // running rests on it and has to say so, while the sum of the sleep on the same day carries no
  // such note.
  putBack({ ...entry, id: 'a', metric: 'run', isOfFile: true })
  putBack({ ...entry, id: 'b', metric: 'sleep' })
  state.hasFileOfOthers = true
  const whence = async (text: string) => {
    await tell(text, { intent: 'log_action', life98: { action: 'sum' } })
    return chat.messages.at(-1)!.whence
  }
  expect([await whence('How far did I run today?'), await whence('How long did I sleep today?')]).toEqual([
    'From a backup',
    undefined,
  ])
})

test('a number that is put right at once is no second one', async () => {
  const log = (text: string) => tell(text, { intent: 'log_action', life98: { action: 'log' } })
  await log('I slept 7 hours')
  // “No” with a new number for the same thing replaces the entry just made, 7 by 6. The next
  // message names another day and is therefore an entry of its own, which makes two in all and not
  // three.
  expect(await log('No, I slept 6 hours')).toMatch(/^Changed — Sleep: 6 hours/)
  expect(await log('I slept 5 hours yesterday')).toMatch(/^Logged/)
  expect(lifeLog98List()).toHaveLength(2)
})

test.each([
  ['petrol was 21 not 12!!', 'petrol 21', [21, 5]],
  ['sorry petrol was 21', 'petrol 21', [21, 5]],
  ['no, 6', '6 euros', [12, 6]],
  ['no wait, I also bought tea for 6', 'tea 6', [12, 5, 6]],
  ['not much today, 6 for tea', 'tea 6', [12, 5, 6]],
])('of petrol for 12 and coffee for 5, “%s” leaves %s', async (text, written, amounts) => {
  for (const first of ['12 euros for petrol', '5 euros for coffee'])
    await tell(first, { intent: 'log_action', life98: { action: 'log', text: first } })
  await tell(text, { intent: 'log_action', life98: { action: 'log', text: written } })
  expect(lifeLog98List().map(numberIn)).toEqual(amounts)
})

test.each([
  ['delete all coffees over 3 euros', /Which entry do you mean\? .*coffee.*coffee/],
  ["delete all coffees except today's", /Which entry do you mean\? .*coffee.*coffee/],
])('where it isn’t plain which are to go, “%s” shows those alone that it may mean', async (text, asked) => {
  // All three cost 4, so “over 3 euros” fits the tea as well and the word “coffee” has to sort it
  // out. Where several are meant, or one is to be spared, nothing is deleted before the user has
  // chosen.
  for (const note of ['coffee', 'tea', 'coffee']) lifeLog98Add({ kind: 'budget', amount: 4, currency: 'EUR', note })
  const answer = await tell(text, { intent: 'log_action', life98: { action: 'delete' } })
  expect(answer).toMatch(asked)
  expect([answer.includes('tea'), lifeLog98List().length]).toEqual([false, 3])
})

// What was done, eaten or drunk counts as 1 if the user did it and it is over. Wishes, needs,
// denials, moods and what others did are left out, and so is a bare “done”, which doesn't say what
// the model made of it. Somebody else's doing, such as the dog's, is kept if the user asks for a
// log of it.
test.each([
  ['Went to the gym today', 'gym', ['Gym 1']],
  ['went to the gym this morning', 'gym', ['Gym 1']],
  ['did my physio exercises this morning', 'physio exercises this morning', ['Physio exercises 1']],
  ['gym done 💪', 'gym', ['Gym 1']],
  ['Yoga gemacht', 'Yoga', ['Yoga 1']],
  ['done', 'gym', []],
  ['the dog was sick again, 3rd time. keep a log of that', 'The dog was sick', ['The dog was sick 1']],
  ['the dog was sick again', 'The dog was sick', []],
  ['war gestern im Fitnessstudio', 'Fitnessstudio', ['Fitnessstudio 1']],
  ['hoy fui al gimnasio', 'gimnasio', ['Gimnasio 1']],
  ['cheese toastie for lunch', 'cheese toastie', ['Cheese toastie 1']],
  ['a pranzo insalata di riso', 'insalata di riso a pranzo', ['Insalata di riso a pranzo 1']],
  ['had a coffee', 'coffee', ['Coffee 1']],
  ['me he tomado un café', 'un café', ['Café 1']],
  ['hab nen Kaffee getrunken', 'Kaffee', ['Kaffee 1']],
  ['ho bevuto un caffè', 'un caffè', ['Caffè 1']],
  ['mangiato una mela e due biscotti', 'mela', ['Mela 1']],
  ['need a coffee', 'coffee', []],
  ['my son had a coffee', 'coffee', []],
  ['another coffee would be nice', 'coffee', []],
  ['had a few laughs', 'laughs', []],
  ['gestern war echt ein schöner Abend', 'schöner Abend', []],
  ['had a terrible day', 'terrible day', []],
  ['we need eggs for lunch', 'eggs for lunch', []],
  ['my brother had pizza for lunch', 'pizza for lunch', []],
  ['so tired today', 'tired', []],
  ['my brother went to the gym yesterday', 'gym', []],
  ['did not get to the gym today', 'gym', []],
])('what was done once that day is kept without a number: “%s”', async (text, written, kept) => {
  // The log is read anew.
  window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  await tell(text, { intent: 'log_action', life98: { action: 'log', text: written } })
  // An entry without a metric would be printed as “false” here, so an entry of the wrong kind,
  // such as a payment, fails the check as well.
  expect(lifeLog98List().map((entry) => `${'metric' in entry && entry.metric} ${numberIn(entry)}`)).toEqual(kept)
})

// The amount follows the message in each row. The note changes where the cake is said not to have
// been paid; a bare “no, 4.80” leaves it whole, although the model wrote of tea alone.
test.each([
  ['no, the cake was his treat, just 1.80 for the tea', 'spent 1.80 on tea', 'tea 1.8'],
  ['no, 4.80 for the tea and the cake', 'spent 4.80 on tea and cake', 'tea and a cake 4.8'],
  ['no, 4.80', 'spent 4.80 on tea', 'tea and a cake 4.8'],
])('of tea and a cake, “%s” leaves what was paid', async (text, written, left) => {
  window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  lifeLog98Add({ kind: 'budget', amount: 4.2, currency: 'GBP', note: 'tea and a cake' })
  await tell(text, { intent: 'log_action', life98: { action: 'change', text: written } })
  expect(lifeLog98List().map((entry) => `${entry.note} ${numberIn(entry)}`)).toEqual([left])
})

// The model says “spent” each time, so the tense and the day in the message decide. What is due
// later becomes a task and leaves the log empty. What was paid, or is to be paid today, is spent,
// even where the message also speaks of a next payment or of somebody who pays tomorrow.
test.each([
  ['pay the plot rent by next Friday, 48 quid', 'spent 48 on plot rent', 0, 1],
  ['pagare la gita entro domani, 34 euro', 'spent 34 on gita', 0, 1],
  ['Miete überweisen bis morgen, 840', 'spent 840 on Miete', 0, 1],
  ['need to pay the piano tuner tomorrow, 90 euros', 'spent 90 on piano tuner', 0, 1],
  ['paid the rent, 48 quid, next one is due on Friday', 'spent 48 on rent', 1, 0],
  ['lunch 12, Tom pays tomorrow', 'spent 12 on lunch', 1, 0],
  ['pay 48 for the rent today', 'spent 48 on rent', 1, 0],
])('what is yet to be paid isn’t spent: “%s”', async (text, written, spent, tasks) => {
  window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  state.tracked104.list = []
  await tell(text, { intent: 'log_action', life98: { action: 'log', text: written } })
  expect([lifeLog98List().length, state.tracked104.list.length]).toEqual([spent, tasks])
  // A payment that is put off is of little use as a task without its day, so there has to be one.
  // Its value isn't checked, just that it begins with a full year.
  if (tasks > 0) expect(state.tracked104.list[0]!.due).toMatch(/^\d{4}-/)
})

// A repetition counts if it fits what was counted last. “Same again” read as tea adds nothing
// after coffee, and neither do the two messages with “not”. The bare 5 takes its unit from the
// push-ups before it. Of eleven messages eight leave an entry, in the order they were sent.
test('“same again” and “otro más” are one more of what was counted last', async () => {
  const log = (text: string, written: string) =>
    tell(text, { intent: 'log_action', life98: { action: 'log', text: written } })
  await log('had a coffee', 'coffee')
  await log('same again', 'coffee')
  await log('otro más', 'a coffee')
  await log('not another one', 'coffee')
  await log('same again', 'tea')
  await log('and a biscuit', 'biscuit')
  await log('did 20 push-ups', '20 push-ups')
  await log('and 5 more', '5')
  await log('the dog was sick, log it', 'The dog was sick')
  await log("he's been sick again, the dog", 'The dog was sick')
  await log('the dog was not sick today', 'The dog was sick')
  const lines = lifeLog98List().map((entry) => `${numberIn(entry)} ${'metric' in entry && entry.metric}`)
  const sick = '1 The dog was sick'
  expect(lines).toEqual(['1 Coffee', '1 Coffee', '1 Coffee', '1 Biscuit', '20 push-ups', '5 push-ups', sick, sick])
})

test('a message that is tried again logs its numbers once', async () => {
  const log = (text: string) => tell(text, { intent: 'log_action', life98: { action: 'log' } })
  for (const message of ['a', 'a', 'b']) {
    // The message id tells a second try from a second message. Each holds two numbers, so a, a and
    // b leave four entries and not six. The repeated try is still answered as logged, since for
    // the user it has worked.
    generation.messageId20 = message
    expect(await log('I slept 7 hours and ran 5 km')).toMatch(/^Logged — .*; /)
  }
  expect(lifeLog98List()).toHaveLength(4)
})

test('euros and cents may be said apart', async () => {
  const log = (text: string, life98: Understanding['life98']) => tell(text, { intent: 'log_action', life98 })
  await log('Ho speso 15 euro in farmacia', { action: 'log' })
  // “18 e 50” has to be read as one amount and not as two. The currency isn't repeated and comes
  // from the entry that is put right.
  expect(await log('no aspetta, erano 18 e 50', { action: 'change', text: '18,50' })).toContain('18,50 EUR')
})

test('a half and another unit put right what was measured', async () => {
  const log = (text: string, life98: Understanding['life98']) => tell(text, { intent: 'log_action', life98 })
  await log('Ho corso 8 km', { action: 'log' })
  // The unit alone is corrected: the message has no number, so the 8 of the entry stays and km
  // becomes miles. Below it is the other way round: “81 y medio” gives 81,5 and the kilos stay.
  expect(await log('erano miglia', { action: 'change', text: '8 miglia' })).toContain('8 miglia')
  await log('Peso 82 kilos', { action: 'log' })
  expect(await log('no, 81 y medio', { action: 'change', text: '81,5' })).toContain('81,5 kg')
})

test('two temperatures of one week make no sum', async () => {
  const log = (text: string) => tell(text, { intent: 'log_action', life98: { action: 'log', text } })
  await log("Leo's temperature 38.4")
  // The whole answer is compared, so a total for the week would fail. Adding 38.4 and 37.9 would
  // give 76.3, which means nothing for a temperature.
  expect(await log("Leo's temperature 37.9")).toBe(
    "Logged — Leo's temperature: 37.9. You can see it under [Budget & health](vexora://life).",
  )
})

test('a number is logged once, counts for its goal too, is summed up from the log, and corrected by talking', async () => {
  const log = (text: string, life98: Understanding['life98'] = {}) => tell(text, { intent: 'log_action', life98 })
  expect(await log('I ran 10 km today, log it')).toBe(
    'Logged — Running: 10 km. You can see it under [Budget & health](vexora://life).',
  )
  createGoal104(state.goals104, { title: 'Run a marathon' }, Date.now())
  createGoal104(state.goals104, { title: 'Run a half-marathon' }, Date.now())
  const wish = { action: 'log_progress', goal: 'Run a marathon', entry: '5 km' } as const
  // This first try ends in a question, as there are two marathons. If the 5 km were logged here
  // and again with the chosen option, the sum below would be 20 km.
  await goal('Yesterday I ran 5 km, log it', wish)
  await goal(chat.messages.at(-1)!.options104!.options[0]!.text, wish)
  // The sum is taken from the log, 10 and 5 km, and the model's 99 has no part in it. The second
  // run came from a message about a goal, so such a message also feeds the log. Monday and Tuesday
  // lie in the same week.
  expect(await log('How far did I run this week?', { action: 'sum', what: 'running 99 km' })).toContain(
    'Running this week: 15 km, from 2 entries.',
  )
  expect(await log('it was 12 km, not 10', { action: 'change' })).toContain('Changed — Running: 12 km')
  expect(await log('I ran a lot, log it', { action: 'log', what: 'running' })).toContain('Say it with its number')
  chat.ephemeral = true
  expect(await log('I ran 3 km, log it')).toContain('temporary chat')
  // The correction made 12 of the 10, and with the 5 that is 17. The 3 km from the temporary chat
  // are missing from it, while reading the log is still allowed there.
  expect(await log('How far did I run this week?')).toContain('17 km')
})

test.each([
  [
    'Ich bin heute 7,5 km gelaufen, trag das ein',
    'Eingetragen – Laufen: 7,5 km.',
    'Wie weit bin ich diese Woche gelaufen?',
  ],
  ['He corrido 7,5 km, anótalo', 'Anotado: Correr: 7,5 km.', '¿Cuánto he corrido esta semana?'],
  ["J'ai couru 7,5 km, note-le", 'Noté – Course: 7,5 km.', "Combien j'ai couru cette semaine ?"],
  ['Ho corso 7,5 km, annotalo', 'Annotato: Corsa: 7,5 km.', 'Quanto ho corso questa settimana?'],
  ['Corri 7,5 km, anota isso', 'Anotado: Corrida: 7,5 km.', 'Quanto eu corri esta semana?'],
  ['今天跑了7.5公里，记录一下', '已记录：跑步: 7.5 km。', '我本周跑了多少公里？'],
])('the log answers "%s" in its language', async (text, logged, question) => {
  // The reading is empty, without an action, a thing or a number. All of it has to be found in the
  // message itself, in each of the languages.
  const log = (text: string) => tell(text, { intent: 'log_action', life98: {} })
  expect(await log(text)).toContain(logged)
  // The same run is sent twice, so the second answer already gives the sum, 7.5 and 7.5. These two
  // aren't taken for one message tried again, as no message id was set here.
  expect(await log(text)).toMatch(/ 15 km|：15 km/)
  expect(await log(question)).toMatch(
    /(?:diese Woche|esta semana|cette semaine|questa settimana|^本周).*15 km, ?(?:aus|de|sur|da) 2|^本周跑步：15 km，共 2 条/,
  )
})

test('course notes grow by talking, in the course that is meant', async () => {
  expect(await note('note for my biology course: cells divide', { course: 'Biology', text: 'Cells divide' })).toContain(
    'Added to your notes for "Biology"',
  )
  // The model takes the course for a note called “biology notes”. The text still has to join the
  // course, so both lines stand there and no loose note is made.
  await note('add to my biology notes', { action: 'create', note: 'biology notes', text: 'Osmosis' })
  expect([state.studyShelf91.courses.map(({ notes }) => notes), state.notes74]).toEqual([['Cells divide\nOsmosis'], []])
  // This goes through read and deedOf without tell, so it checks that the course is recognised
  // from the sentence itself, with no reading by a model.
  const [order] = read('Schreib in meine Biology-Notizen: Zellen').sure
  expect(order && deedOf(order).understanding.note105).toMatchObject({ course: 'Biology' })
  expect(await note('read my biology notes', { action: 'read', note: 'my biology notes' })).toContain('Osmosis')
})

// The text begins behind the colon or the line break that ends the order. A colon within a time or
// a web address is neither, so the last two rows give an empty text. In the third the line break
// comes first and 10:30 stays whole. The wide Chinese colon counts like the usual one.
test.each([
  ['Record the sync: green it is', 'green it is'],
  ['Record the 10:30 sync: green it is', 'green it is'],
  ['Record the sync\nat 10:30', 'at 10:30'],
  ['Save the idea：一盏灯', '一盏灯'],
  ['In the 10:30 sync we agreed on green', ''],
  ['Save https://lamps.example/red as an idea', ''],
])('behind the order of "%s" stands "%s"', (text, behind) => expect(behindOrder(text)).toBe(behind))

// With a single note there is no doubt what “my note” means, even without a title. That doesn't
// stretch to other kinds: asked for a meeting, the app says it has none and doesn't open the note
// instead.
test.each([
  ['my note', /^The lamp is broken$/],
  ['the meeting', /^I have nothing called "the meeting"/],
])('where there is one note, “%s” opens %s', async (name, answer) => {
  await note('note: the lamp is broken', { text: 'The lamp is broken' })
  expect(await note(`show me ${name}`, { action: 'read', note: name })).toMatch(answer)
})

test.each([
  ['es-CL', 'ayer gasté 12.500 pesos en la feria', 'spent 12500 pesos on the market', 'CLP'],
  ['es-CL', 'gasté 300 pesos mexicanos en tacos', 'spent 300 mexican pesos on tacos', 'MXN'],
  ['es-MX', 'gasté 300 pesos en tacos', 'spent 300 pesos on tacos', 'MXN'],
  ['en-CA', '12 dollars for lunch', 'spent 12 dollars on lunch', 'CAD'],
  ['en-CA', '12 euros for lunch', 'spent 12 euros on lunch', 'EUR'],
  ['en-GB', '12 dollars for lunch', 'spent 12 dollars on lunch', 'USD'],
])('in %s, “%s” is in the money of that country, where several call theirs so', async (language, text, what, code) => {
  // The country is taken from the browser's language. It decides where a word is shared, so pesos
  // are CLP in Chile and MXN in Mexico. A country named in the message wins over it, euros are the
  // same everywhere, and dollars in Britain, which has none of its own, are USD. The check covers
  // the currency and leaves the amount aside.
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue([language])
  await tell(text, { intent: 'log_action', life98: { action: 'log', text: what } })
  expect(lifeLog98List()).toMatchObject([{ currency: code }])
})
