/*
 * Pins down which orders follow from the words of a message alone and what becomes of an order
 * that a model has written. The first path goes through `read`, whose sure orders `deedOf` turns
 * into an understanding; the second starts from the name of a wish and the fields a model found,
 * and passes `settled` before `deedOf`. Some tests call a wish's own functions or look at the
 * likely wishes, those that a model is still asked about. All share `state`, which is made fresh
 * before each test and then filled with what the case needs, so notes, goals and entries have to
 * be there before the message is read.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals/goals'
import { gottenIn } from '#memory/lists/list-at-hand'
import { createTracked104 } from '#memory/lists/to-dos'
import { lifeLog98Add } from '#memory/log/life-log'
import { wishes } from '#memory/wishes'
import { emptyNote } from '#rules/records/life-records'
import { deedOf, deedsOf, settled } from '#wishes/blocks'
import type { Understanding } from '#wishes/intents'
import { read } from '#wishes/read'
import type { Found } from '#wishes/wish'
import { freshState } from '../../tests/support/fresh-state'

// Each test starts with one goal and one tracked task. Cases further down count on both, such as
// “done with the passport” and “log 20 words for the swahili goal”, so another title here changes
// their results.
beforeEach(() => {
  freshState()
  // The last argument is the time at which the goal was made. With 1 it lies at the start of 1970,
  // so this goal is never the one just spoken of; tests in which that matters make their own with
  // `Date.now()`.
  createGoal104(state.goals104, { title: 'Learn Swahili' }, 1)
  createTracked104(state.tracked104, { title: 'Passport renewal' }, 1)
})

/** What the words alone order. */
function ordered(text: string, chat?: Chat): Understanding | null {
  // Only the first sure order is taken, and the likely ones are left out. Null therefore means
  // that the words alone settle nothing and a model has to read them.
  const [order] = read(text, chat).sure
  return order ? deedOf(order, chat).understanding : null
}

// The bare name of a collection asks to see it, and then there is no note text to compare. A note
// loses its lead-in and gets a capital: “make a note that the plumber comes” keeps “The plumber
// comes”. Where the words say “als Aufgabe” or “como tarea”, the verb for remembering makes no
// fact but a task.
test.each([
  ['my goals', 'goal_action', undefined],
  ['tasks', 'tracked_action', undefined],
  ['What are my tasks?', 'tracked_action', undefined],
  ['Show me all my notes.', 'note_action', undefined],
  ['Zeig mir meine Aufgaben', 'tracked_action', undefined],
  ['mis ideas', 'idea_action', undefined],
  ['我的目标', 'goal_action', undefined],
  ['Note: milk and eggs', 'note_action', 'Milk and eggs'],
  ['make a note that the plumber comes', 'note_action', 'The plumber comes'],
  ['Note to self: milk', 'note_action', 'Milk'],
  ['Notiere: Milch', 'note_action', 'Milch'],
  ['记下:牛奶', 'note_action', '牛奶'],
  ['Notier dir, dass am Montag der Maler kommt', 'note_action', 'Dass am Montag der Maler kommt'],
  ['Merk dir als Aufgabe: Anna anrufen', 'tracked_action', undefined],
  ['Recuerda como tarea: llamar a Ana', 'tracked_action', undefined],
])('"%s" needs no model', (text, intent, note) => {
  // A message without a sure order gives two undefined values here, so a failure shows which of
  // the two, intent or text, went missing.
  const wish = ordered(text)
  expect([wish?.intent, wish?.note105?.text]).toEqual([intent, note])
})

// Words such as goal, notes and idea are part of what is to be remembered here and don't choose
// the collection. The lead-in goes together with its “that” or “dass”, unlike in the note above
// that begins with “Dass am Montag”.
test.each([
  ['Remember my goal weight: 70 kilos', 'My goal weight: 70 kilos'],
  ['Remember that my notes are in the blue box', 'My notes are in the blue box'],
  ['Remember that in summer my idea is to swim', 'In summer my idea is to swim'],
  ['Merk dir, dass meine Notizen im Keller liegen', 'Meine Notizen im Keller liegen'],
  ['Remember that the boiler is new', 'The boiler is new'],
  ['Merk dir: Die Nachbarin heißt Ute', 'Die Nachbarin heißt Ute'],
])('“%s” stays a fact', (text, what) => {
  expect(ordered(text)?.memory?.what).toBe(what)
})

test.each([
  'Note that the answer must be JSON',
  // A size is no figure of the day.
  'la talla de Leo es 32, apúntalo',
  'Leos Größe ist 116, notier das',
  'morgen um 8 kommt der Schornsteinfeger, notier das mal',
  'the sweep comes at 8, log it',
  "that's 24 each, log it",
  'das sind 24 pro Person, notier das',
  'sowed the beans in the garden and planted 6 tomatoes, note it',
  'measured here: earth 18 ohm, insulation over 500 megohm, 231 volts. write it down',
  "au jardin j'ai semé les haricots verts et repiqué 6 tomates, note-le",
  'Add it to my to-dos too',
  "Good one tonight, we're on next week too, and I've got to know the bridge by then, make that a task",
  'Heute war gut, wir spielen nächste Woche wieder, und ich muss bis dahin den Text können, mach das zur Aufgabe',
  'Can you remember names?',
  'Remember as a task: call Ann',
  'Remember as a note that my locker is 214',
  'Remember something for me',
  'my goals for the essay',
  'What are my goals good for?',
  'Add a note to the passport task: bring photos',
  'Notes on Kant',
  'Note: 5 people are coming, what shall I cook?',
  // On the list, and no note that begins with it.
  'Schreib auf die Einkaufsliste: Reis, Eier',
  'note',
  'my notes are wrong?',
  'Add that to my shopping list',
  'Make a note of that.',
  // Whose name that is was said before.
  'save that under his name',
  'guarda isso numa nota com o nome dele',
  'speicher das unter ihrem Namen',
  'Save this, no PDF',
  'Add oats to my Google doc Packing list',
  'Setz das auf die Einkaufsliste',
  'Setz die Zutaten auf die Einkaufsliste',
  // A list of that kind, and none of that name.
  'top. põe os ingredientes numa lista',
  'Put the ingredients on my shopping list',
  'Pon todos los ingredientes en la lista de la compra',
  // Which of it belongs to the name?
  'Add thank you cards to my shopping list',
  'Add rice and olive oil to my shopping list',
  "Put on my shopping list that we've run out of foil",
  'Add milk to the shopping list would ya',
  'Setz Milch auf die Einkaufsliste, ach und Zwiebeln auch',
  'Pon en la lista de la compra que falta pan',
  // Who has paid?
  'Note: lunch at the canteen 8 euros',
  'Note that Tom owes me 40 quid',
  'Tom owes me 12 quid, note it',
  'quoted 450 quid for the roof, note it',
  'credited instead, 138 quid. note it',
  'gutgeschrieben, 138 euro, notier das',
  'mi deve 12 euro, segnalo',
  'Notier: die Miete steigt auf 900 Euro',
  'Apunta: Ana me debe 20 euros',
  'Note that I have to run 5 km on Sunday',
])('"%s" is in doubt', (text) => {
  // Strictly null, so it isn't enough that some other sure order comes out: a reminder or a log
  // entry read from these words would fail as well.
  expect(ordered(text)).toBeNull()
})

// Politeness, “some” and “also” go, but what belongs to the name stays. Quotation marks hold “The
// Lion, the Witch and the Wardrobe” together in spite of its comma and “and”, and “Die” is dropped
// as an article before “Milch” yet kept in “Die Hard”.
test.each([
  ['Add some olive oil to my shopping list, thanks', 'olive oil'],
  ['Hello, please put also two birthday cards on my shopping list', 'two birthday cards'],
  ['Put “The Lion, the Witch and the Wardrobe” on my reading list', 'The Lion, the Witch and the Wardrobe'],
  ['Add Die Hard to my watch list', 'Die Hard'],
  ['Setz "Das Boot" auf meine Filmliste', 'Das Boot'],
  ['Setz die Milch auf die Einkaufsliste', 'Milch'],
  ['Die Milch auf die Einkaufsliste setzen', 'Milch'],
  ['Kannst du bitte Milch auf die Einkaufsliste setzen? Danke', 'Milch'],
  ['apunta en la lista del super: arroz', 'arroz'],
])('"%s" keeps the whole name', (text, thing) => {
  // The leading “- ” shows that the thing became a line of a list. A second thing split off from
  // the name would add another line and fail.
  expect(ordered(text)?.note105?.text).toBe(`- ${thing}`)
})

// A price that something has is no expense, so the amount doesn't hold these back as it does
// “Note: lunch at the canteen 8 euros” above. The French row also has the space before its colon.
test.each([
  ['Note: the trip costs 12 euros', 'The trip costs 12 euros'],
  ['Note : la sortie coûte 12 euros', 'La sortie coûte 12 euros'],
])('“%s” is a note, since nobody has paid', (text, note) => {
  expect(ordered(text)).toMatchObject({ note105: { text: note } })
})

// The words before the colon name the list, without “Ma” but with “for the trip”. As soon as a
// verb wants something else done with the list, such as translating or sending it, the same shape
// with a colon and commas makes no list.
test.each([
  ['Packing list for the trip: tent, rope', 'Packing list for the trip'],
  ['Ma liste de courses : lait, pain', 'Liste de courses'],
  ['Translate this list: milk, bread', undefined],
  ['Send Ann the list of costs: bus 300, tickets 72', undefined],
  ['Make a quiz from this list: go, went, gone', undefined],
  ['Traduis cette liste : lait, pain', undefined],
])('“%s” makes the list “%s”', (text, name) => {
  expect(ordered(text)?.note105?.note).toBe(name)
})

// The wish's own `order` is called here, without `settled` or `deedOf`, so turning the bar into a
// comma has to happen inside the wish. The day stays in the title as text.
test('a model that writes a column too many leaves no bar in a title', () => {
  const goal = wishes.find(({ name }) => name === 'goal')!
  const { goal104 } = goal.order!({ what: 'Mark the essays | 15 January' }, 'Any')
  expect(goal104?.goal).toBe('Mark the essays, 15 January')
})

// Reading a sentence changes no note, so the steps depend only on what `state.notes74` is set to
// in between: no list at first, then one with milk and eggs, then none, then the one again.
test('a list grows, is read and gets shorter without a model', () => {
  const wish = (text: string) => ordered(text)?.note105
  // Adding is a `create` that carries the title and only the new lines. Taking off, further down,
  // is an `update` that carries the id and the whole text that is left, so the two kinds of text
  // must not be mixed up.
  expect(wish('Add milk to my shopping list')).toEqual({ action: 'create', note: 'Shopping list', text: '- milk' })
  // Without a list to go by, the name is taken as it was said, whatever the language of the
  // sentence around it: “shopping list” in a German sentence stays English.
  expect(wish('Setz Milch auf die shopping list')?.note).toBe('Shopping list')
  expect(wish('Füge Milch zu meiner Einkaufsliste hinzu')?.note).toBe('Einkaufsliste')
  // From here on there is a list to find. “Eggs” has a capital so that taking off “eggs” shows
  // that case doesn't count.
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Shopping list', text: '- milk\n- Eggs' }]
  expect(wish('put bread on the shopping list, please')?.text).toBe('- bread')
  expect(wish("What's on the shopping list?")).toEqual({ action: 'read', note: 'n' })
  // Here “die Liste” and “a lista” are enough to name the note, as it is the only one there is.
  // The order is `trash`, which names the note by its id.
  for (const text of ['Delete the shopping list', 'Lösche die Liste', 'throw away my shopping list', 'Apaga a lista']) {
    expect(wish(text)).toEqual({ action: 'trash', note: 'n' })
  }
  // Whoever empties a list goes on with it.
  for (const text of ['Empty the shopping list', 'Empty my list', 'Vacía la lista', 'clear my shopping list'])
    expect(wish(text)).toBeUndefined()
  // A list of birds isn't the one that is there, and being the only list doesn't make it the one
  // that is meant.
  expect(wish('Delete the list of birds')).toBeUndefined()
  // Two lines minus one: “- milk\n- Eggs” without eggs leaves “- milk”. The text of the order is
  // what the note will hold afterwards, not what goes.
  expect(wish('Take eggs off the list')).toEqual({ action: 'update', note: 'n', text: '- milk' })
  // Words alone empty no list, and a model may.
  for (const [what, clause] of [
    ['everything', 'Take everything off the list'],
    ['alles', 'Streich alles von der Liste'],
    ['todo', 'Quita todo de la lista'],
    ['todo', 'Vacía la lista de la compra'],
    ['toda', 'Vacía toda la lista'],
  ] as const) {
    // The fields are those a model would give, and the sentence comes along as the second
    // argument. In “Vacía la lista de la compra” no word says “everything”; the field `what` does.
    const order = wishes.find(({ name }) => name === 'list')!.order!({ way: 'remove', what }, clause)
    expect(order.note105).toEqual({ action: 'update', note: 'n', text: '' })
  }
  expect(wish('Quita los eggs de la lista')).toEqual({ action: 'update', note: 'n', text: '- milk' })
  // Tea isn't on the list, so there is nothing to take off and no order comes of it, rather than
  // an update with the same text.
  expect(wish('Remove tea from the list')).toBeUndefined()
  expect(wish('Quita eggs de la lista')).toEqual({ action: 'update', note: 'n', text: '- milk' })
  expect(wish('Nimm die eggs wieder von der Liste runter')).toEqual({ action: 'update', note: 'n', text: '- milk' })
  // The French articles “du” and “des” mark two separate things and are left out, which gives two
  // lines. Compare “rice and olive oil” above, where English words alone leave it open what
  // belongs together.
  expect(wish('Ajoute du beurre et des piles à ma liste de courses')?.text).toBe('- beurre\n- piles')
  expect(wish('Ajoute à la liste du lait et du beurre')?.text).toBe('- lait\n- beurre')
  expect(wish('Füge zur Einkaufsliste Milch und Butter hinzu')?.text).toBe('- Milch\n- Butter')
  // What follows “liste” can be what the list is for or what goes on it. “À la liste du lait et du
  // beurre” adds two things, whereas “du mariage” or “von Anna” says which list, and the one
  // called “Shopping list” must not take them.
  for (const text of [
    'Ajoute à la liste de l’école',
    'Ajoute à la liste du mariage',
    'Mets-les sur la liste du bureau',
    'Ajoute à la liste des invités Paul',
    'Füge zur Liste von Anna Milch hinzu',
    'Add it to my list Camp',
    'Añádelo a mi lista Camping',
    'Setz das auf meine Liste Lager',
  ])
    expect(wish(text)).toBeUndefined()
  // A household has one list for the shop, and a list that isn't there yet is called as it was said.
  expect(wish('Setz Milch auf die Einkaufsliste!')).toMatchObject({ note: 'Shopping list', text: '- Milch' })
  // One missing letter in “shoping” still finds the list, and the order uses the title as it is
  // saved, not as it was typed.
  expect(wish('Add milk to the shoping list')).toMatchObject({ note: 'Shopping list', text: '- milk' })
  // Without any list, a plain “the list” becomes the shopping list in the language of the
  // sentence: “Einkaufsliste” for the German one and “Shopping list” for the English one.
  state.notes74 = []
  expect(wish('Setz Klopapier auf die Liste')).toMatchObject({ note: 'Einkaufsliste', text: '- Klopapier' })
  expect(wish('Add milk to the list')?.note).toBe('Shopping list')
  expect(wish('Añade leche a la lista de la compra')).toMatchObject({ note: 'Lista de la compra', text: '- leche' })
  expect(wish('把牛奶加到购物清单')).toMatchObject({ note: '购物清单', text: '- 牛奶' })
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Shopping list', text: '- milk\n- Eggs' }]
  for (const text of ['Add 5 to the list', 'Add a column to the table', 'Put the names on a list of guests']) {
    // Only the first sentence holds “the list”, so it alone is expected to reach the note; its 5
    // counts as a thing to be added. A table and a list of guests are something else.
    expect(wish(text)?.note).toBe(text.includes('the list') ? 'Shopping list' : undefined)
  }
})

// A new name is taken only where it is plain that one is given. “Name the shopping list items”
// asks for its contents, there is no packing list among the notes, and “as she says” names
// nothing.
test.each([
  ['Rename the shopping list to Things to buy', 'Things to buy'],
  ['Please call my shopping list Groceries', 'Groceries'],
  ['Benenne die Einkaufsliste in Wocheneinkauf um', 'Wocheneinkauf'],
  ['Nenn die Einkaufsliste „Samstag“', 'Samstag'],
  ['Renombra la lista de la compra a Mercado', 'Mercado'],
  ['Renomme la liste de courses en Marché', 'Marché'],
  ['Rinomina la lista della spesa in Mercato', 'Mercato'],
  ['Renomeie a lista de compras para Feira', 'Feira'],
  ['把购物清单改名为周末购物', '周末购物'],
  ['Name the shopping list items', undefined],
  ['Name the shopping list in German', undefined],
  ['Rename the packing list to Journey', undefined],
  ['Rename the shopping list as she says', undefined],
  ['Call Ann on Monday', undefined],
])('"%s" gives the list the name %j', (text, name) => {
  // All the lists are there at once, so each sentence has to find the one in its own language. The
  // note “Ann” is there as a trap for “Call Ann on Monday”, which looks like “call my shopping
  // list Groceries”.
  const titles = ['Shopping list', 'Einkaufsliste', 'Lista de la compra', 'Liste de courses', 'Lista della spesa']
  const all = [...titles, 'Lista de compras', '购物清单', 'Ann']
  state.notes74 = all.map((title, id) => ({ ...emptyNote(), id: `${id}`, title, text: '- x' }))
  const wish = ordered(text)?.note105
  // For a `rename`, the field `text` holds the new title. Any other action counts as undefined
  // here, so the undefined rows say only that nothing gets another name.
  expect(wish?.action === 'rename' ? wish.text : undefined).toBe(name)
})

// The due day is worked out and taken out of the title: on Tuesday, 10 March 2026, “tomorrow”
// gives 2026-03-11 and “bis Freitag” gives 2026-03-13. The 2 in “2 bottles of milk” is no day and
// stays in the name.
test.each([
  ['Add call the dentist tomorrow to my to-do list', 'Call the dentist', '2026-03-11'],
  ['Add call the dentist (due tomorrow) to my to-do list', 'Call the dentist', '2026-03-11'],
  ['add buy 2 bottles of milk to my tasks', 'Buy 2 bottles of milk', undefined],
  ['Neue Aufgabe: Steuererklärung bis Freitag', 'Steuererklärung', '2026-03-13'],
  ['Setz Milch kaufen auf meine Aufgabenliste', 'Milch kaufen', undefined],
  ['Añade comprar pan para mañana a mi lista de tareas', 'Comprar pan', '2026-03-11'],
  ['把买牛奶加到我的任务', '买牛奶', undefined],
  ['Setz Klempner anrufen auch auf meine To-dos', 'Klempner anrufen', undefined],
  ['Put milk on my to-dos too', 'Milk', undefined],
  ['Renew the passport, make that a task', 'Renew the passport', undefined],
  ['faut laver la voiture, mets ça ds mes tâches', 'Laver la voiture', undefined],
])('"%s" is a task', (text, item, due) => {
  // Months count from 0, so the 2 is March. Only `Date` is replaced; timers go on as usual.
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 12), toFake: ['Date'] })
  // `toEqual` takes a missing `due` and an undefined one as the same, which lets the rows without
  // a day use the same line.
  expect(ordered(text)?.tracked104).toEqual({ action: 'create', item, due })
  vi.useRealTimers()
})

test('whoever has a note for what is to be done goes on with it', () => {
  // This has to be read before the note is saved: until then, “my to-do list” means the tracked
  // tasks, and after it the same words mean the note.
  expect(ordered('Show my to-do list')?.intent).toBe('tracked_action')
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'To-do list', text: '- milk' }]
  for (const text of ['Add bread to my to-do list', 'Put bread on my to-do list too'])
    expect(ordered(text)?.note105).toMatchObject({ action: 'create', note: 'To-do list' })
  expect(ordered('Show my to-do list')?.note105).toEqual({ action: 'read', note: 'n' })
})

// A purpose such as moving makes it a list of its own, kept as a note. A day doesn't: “to-do list
// for tomorrow” is still the list of tasks.
test.each([
  ['to do list for moving', 'note_action'],
  ['To-do-Liste für den Umzug', 'note_action'],
  ['to-do list for tomorrow', 'tracked_action'],
  ['my to-do list', 'tracked_action'],
])('a thing for the “%s” is a %s', (list, intent) => {
  const { order } = wishes.find(({ name }) => name === 'list')!
  expect(order!({ list, way: 'add', what: 'boxes' }, `Add boxes to the ${list}`).intent).toBe(intent)
})

// Deleting needs exactly one match. The boiler is in one note and goes; “Klempner” is in two, tea
// in none, and “Delete the note” names nothing, so these stay with a model.
test('what is kept is deleted without a model where one thing alone can be meant', () => {
  // The ids of the task and the goal are taken from what was made before the test, while the notes
  // get theirs below. The orders have to name these ids and not the words of the message.
  const idOf = { note: '1', item: state.tracked104.list[0]!.id, goal: state.goals104.list[0]!.id }
  state.notes74 = [
    { ...emptyNote(), id: '1', title: 'The boiler code is 4711' },
    { ...emptyNote(), id: '2', title: 'Der Klempner kommt am Dienstag' },
    { ...emptyNote(), id: '3', title: 'Der Klempner war da' },
  ]
  expect(ordered('Delete the note about the boiler')?.note105).toEqual({ action: 'trash', note: idOf.note })
  expect(ordered('Vergiss mein Ziel Swahili')?.goal104).toEqual({ action: 'delete', goal: idOf.goal })
  expect(ordered('forget my passport task, please')?.tracked104).toEqual({ action: 'delete', item: idOf.item })
  // The fourth sentence holds the words “note about the boiler code”, which would fit the first
  // note, but what it deletes is a reminder. Finding a match is not enough; the verb has to be
  // about the note.
  for (const text of [
    'Lösch die Notiz über den Klempner',
    'Delete the note',
    'Delete the note about tea',
    'Delete my reminder to write a note about the boiler code',
    'Forget it',
  ]) {
    expect(ordered(text)).toBeNull()
  }
})

// The name comes from before or after the words that make it a goal, an idea or a tracked thing.
// Rows with a third value also fix the type: a flight is a `reservation`, a parcel a `delivery`, a
// renewal a `task`. In “Track my parcel for me”, the “for me” belongs to the asking and goes.
test.each([
  ['New goal: read 20 books', 'Read 20 books'],
  ['Run a marathon in May, make it a goal', 'Run a marathon in May'],
  ['Learn chess by summer and make it a goal', 'Learn chess by summer'],
  ['Zehn Kilo runter bis zum Sommer, mach mir da ein Ziel draus', 'Zehn Kilo runter bis zum Sommer'],
  ['Ahorrar mil euros, ponlo como objetivo', 'Ahorrar mil euros'],
  // Its last day is for a model to reckon.
  ['New goal: read 20 books by Easter', undefined],
  ['We want to make it a goal', undefined],
  ['Great match, no goal', undefined],
  ['New idea: a lamp that wakes me', 'A lamp that wakes me'],
  ['Neue Idee: ein Kochbuch für Oma', 'Ein Kochbuch für Oma'],
  ['Track my flight to Mombasa on Friday', 'My flight to Mombasa on Friday', 'reservation'],
  ['Verfolge mein Paket', 'Mein Paket', 'delivery'],
  ['Track the passport renewal, due Friday', 'Passport renewal, due Friday', 'task'],
  ['Track my parcel for me', 'My parcel', 'delivery'],
  ['Track the passport renewal for me, due Friday', 'Passport renewal, due Friday', 'task'],
])('%s', (text, kept, type?: string) => {
  // Goal, idea and tracked thing keep their text in fields of different names, so the first one
  // that is filled is compared. Only a tracked thing has a type; elsewhere it is undefined, just
  // like the value that the shorter rows leave out.
  const { goal104, idea105, tracked104 } = ordered(text) ?? {}
  expect([goal104?.goal ?? idea105?.text ?? tracked104?.item, tracked104?.type]).toEqual([kept, type])
})

// Some of these only point at what was said before (“Make it a goal”), others use the word in
// another sense, as in football or “Track and field”. Weight, calories and prices are followed as
// values, not awaited like a parcel.
test.each([
  'Make it a goal',
  'Yes, make it a goal',
  'Ja, mach das zum Ziel',
  'Perfecto, ponlo como idea',
  'Save that as a goal',
  'What is a good goal for me?',
  'That was a great goal',
  'Ronaldo made a goal',
  'My goal is to sleep more',
  'Any new idea: what shall I cook?',
  'I have no idea: help me',
  'Track it',
  'Track the price of this phone',
  'Track my weight',
  'Track my calories',
  'Track changes in Word',
  'Track down the bug in this code',
  'Track and field is fun',
  'Behalte das im Auge',
  'Verfolge den Gedanken weiter',
])('somebody else has to read: %s', (text) => {
  expect(ordered(text)).toBeNull()
})

// Running 10 km could count toward the marathon, so it is no longer plain whether to log it or to
// add it to the goal, and no sure order comes out. Lunch and sleep have nothing to do with that
// goal and are still logged.
test('a goal that may count what was done leaves the rest to be logged without a model', () => {
  createGoal104(state.goals104, { title: 'Run a marathon in Berlin' }, Date.now())
  const logged = ['I spent 12 euros on lunch, log it', 'I slept 7 hours, log it', 'I ran 10 km, log it'].map((text) =>
    ordered(text),
  )
  expect(logged.map((order) => order?.intent)).toEqual(['log_action', 'log_action', undefined])
})

test.each([
  ['Correre 100 km', 'ho corso 5 km, segnalo'],
  ['Correr 100 km', 'he corrido 5 km, apúntalo'],
  ['Courir 100 km', 'j’ai couru 5 km, note-le'],
  ['100 km laufen', 'ich bin 5 km gelaufen, trag das ein'],
  ['Nuotare 10 km', 'ho nuotato 1 km, segnalo'],
])('the goal “%s” may count “%s”, too', (title, text) => {
  const isLogged = () => ordered(text)?.intent === 'log_action'
  // Has to be read before the goal is made. The same sentence is a sure log entry without the goal
  // and an open question with it, which shows that the goal, and not the wording, makes the
  // difference.
  const before = isLogged()
  createGoal104(state.goals104, { title }, Date.now())
  expect([before, isLogged()]).toEqual([true, false])
})

// Progress may be meant when the speaker has done it, an amount is given and the goal is named.
// Each false row lacks one of these: the brother ran, it is a question, there is no amount, or no
// word of the goal is in it.
test.each([
  ['I ran 10 km today for my marathon', true],
  ['Ich bin heute 10 km für meinen Marathon gelaufen', true],
  ['Hoy corrí 10 km para mi maratón', true],
  ['J’ai couru 10 km pour mon marathon', true],
  ['Ho corso 10 km per la mia maratona', true],
  ['Corri 10 km para a minha maratona', true],
  ['今天为马拉松跑了10公里', true],
  ['My brother ran 10 km for his marathon', false],
  ['Did I run 10 km for my marathon?', false],
  ['How long do I need for a marathon if I run 10 km in an hour', false],
  ['I ran for my marathon', false],
  ['I slept 7 hours', false],
  ['I spent 12 euros on lunch', false],
])('“%s” may reach the goal that it names: %s', (text, isNear) => {
  // The goal stands in several languages, so that each sentence has one whose words it shares. The
  // German sentence can use the English title, since “Marathon” is the same word.
  for (const title of [
    'Run a marathon',
    'Correr un maratón',
    'Correre una maratona',
    'Correr uma maratona',
    '跑马拉松',
  ])
    createGoal104(state.goals104, { title }, 1)
  const progress = wishes.find(({ name }) => name === 'progress')!
  const found = { goal: 'Run a marathon', what: '10 km' }
  // Without a chat, progress isn't even among the likely wishes, whatever the sentence says.
  // `isStated` is asked separately, with the fields a model would have found.
  expect([read(text).likely.includes(progress), progress.isStated!(found, text)]).toEqual([false, isNear])
  // With a chat, the wish becomes likely in the same rows in which `isStated` holds. The two must
  // not drift apart, or a model would be offered a wish whose answer is then turned down.
  expect(read(text, newChat()).likely.includes(progress)).toBe(isNear)
})

// “His number” or “the booking code” points at the answer before, so the words of the order aren't
// the text of the note. Something of its own has to follow, after a colon or “dass”. The two
// sentences with the landlady differ only in comma and colon, and that decides.
test.each([
  ['notier dir seine Nummer', false],
  ['write down his number', false],
  ['apunta el 7.1', false],
  ['Notier den Buchungscode', false],
  ['Notier, wie viel er verlangt', false],
  ['schreib das auf die Aufgabenliste', false],
  ['schreib auf die Packliste noch Socken', false],
  ["garde ça avec « merci » et « l'addition »", false],
  ['save that with his other number', false],
  ['write that down, my landlady has to agree', false],
  ['schreib das auf, die Hausverwaltung muss zustimmen', false],
  ['write that down: my landlady has to agree', true],
  ['schreib auf: die Einkaufsliste liegt bei Mama', true],
  ['notier dir, dass seine Frau Anna heißt', true],
  ['write down: his number is 0161 496 0000', true],
])('“%s”, said of what was told before, is a note of its own words: %s', (text, isNote) => {
  const told = { role: 'assistant' as const, content: 'The plumber comes at 8. His number is 0161 496 0000.', ts: 1 }
  // The chat holds one earlier answer that these orders may refer to. Only whether a sure `note`
  // comes out is checked, so other wishes may be found as well.
  const { sure } = read(text, newChat('Any', { messages: [told] }))
  expect(sure.some(({ wish }) => wish.name === 'note')).toBe(isNote)
})

/**
 * Puts the text after an answer of the assistant. `ofFeed` marks that answer as one the Feed has
 * brought; when it isn't given, nothing is spread in and the message lacks the field.
 */
const feedOrder = (text: string, ofFeed?: true) => {
  const chat = newChat()
  chat.messages.push({ role: 'assistant', content: 'Time is up', ts: 1, ...(ofFeed && { ofFeed }) })
  return ordered(text, chat)?.feed104?.action
}

// The Feed has to be named, and as the thing that is switched or shown. Feeding a cat, a feed in
// another app and a question on how to do it are no orders, and neither is “stop” after an answer
// that didn't come from the Feed.
test.each([
  ['Stop the feed', 'stop'],
  ['please turn my Feed off!', 'stop'],
  ['Schalte den Feed aus', 'stop'],
  ['Schalte bitte den Feed aus', 'stop'],
  ['Desactiva el feed, por favor', 'stop'],
  ['关闭Feed', 'stop'],
  ['Turn on the feed again', 'start'],
  ['Schalte den Feed wieder ein.', 'start'],
  ['Zeig mir meinen Feed', 'show'],
  ['mi feed', 'show'],
  ['stop it', undefined],
  ['stop', undefined],
  ['Stop the feed from scrolling in my app', undefined],
  ['How do I turn off the feed on my phone?', undefined],
  ['feed', undefined],
  ['feed the cat', undefined],
  ['What is in the feed of chickens?', undefined],
])('"%s": %s', (text, action) => {
  expect(feedOrder(text)).toBe(action)
})

test.each(['Stop it!', 'stop asking me', 'Hör auf damit', '¡Basta!', '别再问了'])(
  '"%s" stops what the Feed has brought',
  (text) => {
    // The same “stop it” gave nothing in the test above. The mark on the last message alone turns
    // it into an order for the Feed.
    expect(feedOrder(text, true)).toBe('stop')
  },
)

test('what a question says of money is not written down', () => {
  // Both functions are taken out of the wish and called on their own, so they can't make use of
  // `this`.
  const { isStated, reads } = wishes.find(({ name }) => name === 'log')!
  // Beside a file, the answer may stand in the file.
  expect(reads!({ what: 'How much did I spend this week?' })).toBe(true)
  // The sentence has a verb of spending and the amount 400, yet nothing was spent. `reads` turns
  // it down as a question about the log, and `isStated` as an entry for it.
  expect(reads!({ what: 'is it smart to spend 400 on a used bike' })).toBe(false)
  expect(isStated!({}, 'is it smart to spend 400 on a used bike')).toBe(false)
  expect(isStated!({}, 'spent 12 on lunch')).toBe(true)
  // An amount isn't enough either when it lies ahead: 12 km that are planned for tomorrow haven't
  // been walked.
  expect(isStated!({}, 'wir wollen morgen 12 km wandern')).toBe(false)
})

test.each([
  ['I want to learn Swahili by June', true],
  ['Mein Ziel ist es, einen Halbmarathon zu laufen', true],
  ['Quiero hablar italiano antes de junio', true],
  ['I want pizza tonight', false],
  ['My sister was born in June', false],
])('"%s" may be a goal: %s', (text, isOne) => {
  // Looked up among the likely wishes, not the sure ones: these sentences only cause a model to be
  // asked whether a goal is meant.
  const goal = read(text, newChat('Any')).likely.find(({ name }) => name === 'goal')
  expect(goal !== undefined).toBe(isOne)
})

// A part of the title is enough (“done with the passport”), but the sentence has to say that this
// very thing is done. Questions, denials and a bare “Done” finish nothing, and a book on Swahili
// grammar shares just one word with the goal.
test.each([
  ['The passport renewal is done', 'tracked104'],
  ['Mark my goal to learn Swahili as done', 'goal104'],
  ['Passport renewal: erledigt', 'tracked104'],
  ['done with the passport', 'tracked104'],
  ['Markiere mein Ziel „Learn Swahili“ als erledigt', 'goal104'],
  ['Is the passport renewal done?', null],
  ['The passport renewal is not done', null],
  ['I have done nothing for the passport', null],
  ['Done', null],
  ['I finished a book on Swahili grammar', null],
  ['The passport please', null],
])('"%s" finishes %s', (text, of) => {
  const wish = ordered(text)
  // Gives the name of the field whose action is `complete`. Only a message without any sure order
  // gives null; another order without `complete` would give undefined and fail the null rows.
  expect(wish && Object.entries(wish).find(([, about]) => about?.action === 'complete')?.[0]).toBe(of)
})

/** What a model has ordered. */
const modelOrders = (name: string, found: Found, clause: string) =>
  deedOf({ ...settled({ wish: wishes.find((one) => one.name === name)!, found }), clause }).understanding

// Each row has what the user said, what the model names as the note, the text it writes, and the
// note before and after. New text takes the place of its counterpart: “14 plants” becomes “13
// plants, one got eaten” and the rest of the line stays. Without a counterpart it becomes a line
// of its own: 160 euros for the light leave the 180 for the battery alone, and being rusty doesn't
// replace where the key is.
test.each([
  ['make that 3 litres of oat milk', 'oat milk', 'Oat milk, 3 l', 'Milk\nOat milk, 2 l', 'Milk\nOat milk, 3 l'],
  [
    'the flight leaves at 10:20 now',
    'flight',
    'Flight KQ100 leaves at 10:20',
    'Flight KQ100 leaves at 9:10, gate opens at 8',
    'Flight KQ100 leaves at 10:20, gate opens at 8',
  ],
  [
    'heating is on the right, fix the note',
    'heating',
    'heating is on the right',
    'Wifi is slow, heating is on the left',
    'Wifi is slow, heating is on the right',
  ],
  [
    'no the green one',
    'spare key',
    'in the green drawer',
    'Spare key is in the blue drawer',
    'Spare key is in the green drawer',
  ],
  [
    'the hall is green now, change the paint note',
    'paint',
    'Green for the hall',
    'Paint: old blue for the hall',
    'Paint: Green for the hall',
  ],
  [
    'only 13 came up, one got eaten. change that in my note',
    'beans',
    '13 plants, one got eaten',
    'Planted the beans today, 14 plants, the seeds were from Joan',
    'Planted the beans today, 13 plants, one got eaten, the seeds were from Joan',
  ],
  [
    'es sind doch 4 Eier',
    'cake',
    '4 Eier',
    'Cake: 500 g Mehl, 3 Eier, 1 Prise Salz, 200 g Zucker, alles rühren und 45 Minuten bei 180 Grad backen, dann abkühlen lassen',
    'Cake: 500 g Mehl, 4 Eier, 1 Prise Salz, 200 g Zucker, alles rühren und 45 Minuten bei 180 Grad backen, dann abkühlen lassen',
  ],
  [
    'son 2 más',
    'party',
    '10 adultos',
    'Party: 8 adultos, 3 niños, Ana trae tarta',
    'Party: 10 adultos, 3 niños, Ana trae tarta',
  ],
  [
    'plaza 98 perdón',
    'coche',
    'plaza 98',
    'El coche está en la planta -2 plaza 88',
    'El coche está en la planta -2 plaza 98',
  ],
  [
    'she agrees, put 160 in her note',
    'Sofie',
    '160 euros for a new battery',
    'Sofie: e-bike won’t charge. 180 euros for a new one',
    'Sofie: e-bike won’t charge. 160 euros for a new one',
  ],
  [
    'ze is akkoord, zet 160 in haar nota',
    'Sofie',
    '160 euro voor een nieuwe batterij',
    'Sofie: batterij laadt niet meer. 180 euro voor een nieuwe',
    'Sofie: batterij laadt niet meer. 160 euro voor een nieuwe',
  ],
  [
    'put the 160 for the light in her note',
    'Sofie',
    '160 euros for the light',
    'Sofie: 180 euros for a battery',
    'Sofie: 180 euros for a battery\n160 euros for the light',
  ],
  [
    'hinten 521 sorry',
    'Brandl',
    'tel 0871 55521',
    'Vermieter Brandl, tel 0871 55512, Haus 4',
    'Vermieter Brandl, tel 0871 55521, Haus 4',
  ],
  [
    'mach aus den rosen tulpen',
    'speech',
    'deine Tulpen',
    'Speech: du bringst alles zum Wachsen, deine Rosen, deine Bohnen und uns alle',
    'Speech: du bringst alles zum Wachsen, deine Tulpen, deine Bohnen und uns alle',
  ],
  [
    'the formula was an absolute value, correct it',
    'elasticity',
    'elasticity = |change of quantity / change of price|',
    'Micro: elasticity = change of quantity / change of price. Above 1 it is elastic.',
    'Micro: elasticity = |change of quantity / change of price|. Above 1 it is elastic.',
  ],
  [
    'die einlagen kannst streichen',
    'orthopädin',
    'Orthopädin: Woher kommt die Schwellung? Darf ich Ski fahren?',
    'Orthopädin: Woher kommt die Schwellung? Darf ich Ski fahren? Brauche ich Einlagen?',
    'Orthopädin: Woher kommt die Schwellung? Darf ich Ski fahren?',
  ],
  [
    'and an ice cream',
    'eaten today',
    'Eaten: porridge, 2 apples, an ice cream',
    'Eaten: porridge, 2 apples',
    'Eaten: porridge, 2 apples, an ice cream',
  ],
  ['and bus 14 at 9', 'bus', 'Bus 14 at 9', 'Bus 12 at 8', 'Bus 12 at 8\nBus 14 at 9'],
  [
    'moved it, its in the shed now',
    'spare key',
    'the spare key is in the shed',
    'The spare key is under the blue flowerpot',
    'The spare key is in the shed',
  ],
  [
    'it is rusty now too',
    'spare key',
    'the spare key is rusty',
    'The spare key is under the blue flowerpot',
    'The spare key is under the blue flowerpot\nThe spare key is rusty',
  ],
  [
    'the heating is making a noise now',
    'heating',
    'the heating is making a noise',
    'The heating is set to 21 degrees',
    'The heating is set to 21 degrees\nThe heating is making a noise',
  ],
])('“%s” changes nothing else in the note', (clause, what, text, note, left) => {
  // The title shares no word with what the orders name, so what is corrected has to be found in
  // the text. The note is named by its id once it is found.
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Things', text: note })
  // The order carries the complete text of the note, so whatever is missing from it would be lost
  // when it is saved.
  expect(modelOrders('correct', { what, text }, clause).note105?.text).toBe(left)
})

// A new number for the goal just made changes its title and keeps the other words: “20” turns
// “Read 12 books this year” into “read 20 books this year”. Another activity, another unit or a
// goal of its own within the year leaves it as it is.
test.each([
  ['Read 12 books this year', 'you know what, lets make it 20', '20', 'read 20 books this year'],
  ['Correre 3 volte a settimana', 'facciamo 2 volte va', '2 volte', 'correre 2 volte a settimana'],
  // These are goals of their own.
  ['Read 12 books this year', 'i also want to run 20 km', 'run 20 km', undefined],
  ['Read 12 books this year', 'and lose 5 kilos', '5 kilos', undefined],
  ['Read 12 books this year', 'read 2 books on holiday', '2 books', undefined],
])('after the goal “%s”, “%s” makes it “%s” books or times', (title, clause, what, now) => {
  createGoal104(state.goals104, { title }, Date.now())
  // A changed goal brings its new name in `title`, which is undefined in the rows that leave it
  // alone. Capitals are evened out, since only the wording matters here.
  expect(modelOrders('goal', { what }, clause).goal104?.title?.toLowerCase()).toBe(now)
})

// When the goal isn't fresh any more, the words have to say that it is a correction: “590 and not
// 620” does. The last row names both numbers too, but with “also” and “not only” it orders a
// second goal.
test.each([
  ["it's 590 and not 620, change the goal", 'rename'],
  ['en fait elle est à 590 pas 620, change l’objectif', 'rename'],
  ['new goal: save 590 euros for the pram', 'create'],
  ['i also want to save 590 for the pram, not only the 620', 'create'],
])('a day after the goal of saving 620 euros, “%s” orders to %s it', (clause, action) => {
  // 86,400,000 milliseconds are 24 hours, so the goal was made exactly one day ago.
  createGoal104(state.goals104, { title: 'Save 620 euros for the pram' }, Date.now() - 86_400_000)
  expect(modelOrders('goal', { what: 'save 590 euros for the pram' }, clause).goal104?.action).toBe(action)
})

// The model gives the same fields three times, with the way “change to 89.4”; what the user said
// decides. “Today” and “yesterday” tell of another measurement and become new entries, and only
// “no, it was” changes the one with 90.1.
test('“89.4 today” leaves what was weighed a week ago, though a model changes that', () => {
  const weight = { kind: 'health', metric: 'weight', value: 90.1, unit: 'kg', date: '2026-06-03' }
  lifeLog98Add(weight as never)
  const found = { what: 'weight', way: 'change to 89.4' }
  // The text of the new entry is put together from the field `what` and the number in `way`:
  // “weight” and “89.4”.
  expect(modelOrders('entry', found, '89.4 today').life98).toEqual({ action: 'log', text: 'weight 89.4' })
  expect(modelOrders('entry', found, 'no, it was 89.4').life98?.action).toBe('change')
  expect(modelOrders('entry', found, 'yesterday 89.4').life98?.action).toBe('log')
})

// What was done goes to the goal without the words that order it: “add it to the goal” and “for
// the swahili goal” are cut off. A number beside the word goal isn't enough, since 20 words can
// also be what a new goal aims at, and a goal can be that of a chapter or a match.
test.each([
  ['i learnt 20 swahili words, add it to the goal', 'I learnt 20 swahili words'],
  ['log 20 words for the swahili goal', '20 words'],
  ['Add running 10 km to my goals', null],
  ['My goal is to learn 20 words', null],
  ['Put 10 km of running on my goal list', null],
  ['what was the goal of the 3rd chapter, note it', null],
  ['my goal was 2:1, keep that in mind', null],
])('“%s” is progress of the goal: %s', (text, entry) => {
  const { goal104 } = ordered(text) ?? {}
  const goal = state.goals104.list[0]!.id
  const isProgress = goal104?.action === 'log_progress'
  // The rows with null say only that it is no progress; other orders may still come out. Where it
  // is progress, the goal is given by its id and not by its title.
  expect(isProgress ? goal104 : null).toEqual(entry && { action: 'log_progress', goal, entry })
})

// The message holds a goal in kilos and a weight in kilos. 74.5 is what the scales show today and
// not progress of the 5, so it must go to the log as it was found.
test('what somebody weighs today is logged beside the goal that has just been made of 5 kilos', () => {
  createGoal104(state.goals104, { title: 'Bajar 5 kilos antes de junio' }, Date.now())
  const message = 'quiero bajar 5 kilos antes de junio, ponlo de meta. hoy peso 74.5'
  expect(modelOrders('log', { what: 'peso 74.5 kg' }, message).life98?.text).toBe('peso 74.5 kg')
})

// The sentences don't name the wish, and some only hint at it, as “Kantine 6,40” does at an
// expense. The empty rows look alike but tell of a time, a feeling or a joke: “the train leaves at
// 6.40” has the same number as the canteen and costs nothing.
test.each([
  ['meeting mit herrn braun heute: wir nehmen das blaue logo', 'meeting'],
  ['réunion avec Léa : on garde le logo bleu et elle écrit vendredi', 'meeting'],
  ['unser Produkt heißt Windfang, das bitte nie übersetzen', 'remember'],
  ['never translate Windfang', 'remember'],
  ["j'ai une idée : une appli pour promener les chiens", 'idea'],
  ['my parcel from dhl should come friday', 'track'],
  ['mein paket kommt am freitag', 'track'],
  ['retrouve la conversation où on parlait du plombier', 'recall'],
  ["told Marcus he'd have his drill back by Sunday", 'track'],
  ['Doña Meche quiere un pastel para el sábado, le dije que sí', 'track'],
  ['brauchen noch Hafermilch und Klopapier', 'list'],
  ["and 3.20 for a coffee, don't judge me", 'log'],
  ['Kantine 6,40', 'log'],
  ['did 5k tonight in 33:10', 'log'],
  ['ho bevuto un caffè', 'log'],
  ['hab nen Apfel gegessen', 'log'],
  ['heute 72,3 kg', 'log'],
  ['had a fight with my sister', ''],
  ["je n'ai pas mangé", ''],
  ['told Marcus a joke about drills', ''],
  ['the train leaves at 6.40', ''],
  ['i always forget his birthday', ''],
  ['ich war noch nie in rom', ''],
  ['Meeting: 3pm', ''],
])('a model at home is asked about “%s” once more, as it may want %j', (text, wanted) => {
  const likely = read(text, newChat('Any')).likely.map(({ name }) => name)
  // The likely wishes are cut down to the kinds this test is about, so others, such as a goal, may
  // be likely as well. Within these kinds, the wanted one has to stand alone.
  expect(
    likely.filter((name) => ['meeting', 'remember', 'recall', 'idea', 'track', 'list', 'log'].includes(name)),
  ).toEqual(wanted ? [wanted] : [])
})

// A model may order a corrected note where no note but a fact is meant. A value is set into the
// fact: “June 15” gives “Wife's birthday is June 15”, with the old wording as `former`. Eating
// fish is kept beside being a vegetarian, so there is no `former`, and a sister whom no fact
// mentions gives no order.
test.each([
  ["wife's birthday", 'June 15', "Wife's birthday is June 15", "Wife's birthday is June 14"],
  ['vegetarian', 'eats fish', 'Eats fish', undefined],
  ['sister', 'eats fish', undefined, undefined],
  ['Emil wears size 29', 'Emil wears size 32', 'Emil wears size 32', 'Emil wears size 29'],
  ['the key is with Rossi', 'the key is with my aunt', 'The key is with my aunt', 'The key is with Rossi'],
])('where a model corrects a note about “%s” to “%s”, the fact that is known is meant', (what, text, now, former) => {
  state.facts = ["Wife's birthday is June 14", 'Is a vegetarian', 'Emil wears size 29', 'The key is with Rossi']
  // Where `now` is undefined, so is the expected value, and no order for the memory may come out.
  // `former` is spread in only when a row has one.
  expect(modelOrders('correct', { what, text }, `lol no, ${text}`).memory).toEqual(
    now && { action: 'remember', what: now, ...(former && { former }) },
  )
})

// The sentence has a number of its own, the 16 of the day, and it mustn't be taken for a new
// number of the 10k. The day goes into `timeframe`, and the order stays a `create`, not a new
// name.
test('a goal that is ordered with another day keeps its name', () => {
  createGoal104(state.goals104, { title: 'Run a 10k' }, Date.now())
  const found = { what: 'run a 10k', until: '2027-05-16' }
  expect(modelOrders('goal', found, 'may actually, the race is on the 16th of may').goal104).toMatchObject({
    action: 'create',
    timeframe: '2027-05-16',
  })
})

// The model finds “read 15 books” both times. Said alone, the 15 takes the place of the 20; “as
// another goal” makes a second one.
test.each([
  ['facciamo 15 va', true],
  ['and 15 papers as another goal', false],
])('“%s” gives the goal of 20 another number: %s', (text, isSame) => {
  createGoal104(state.goals104, { title: 'Read 20 books' }, Date.now())
  const { goal104 } = modelOrders('goal', { what: 'read 15 books' }, text)
  expect(goal104?.action === 'create').toBe(!isSame)
})

// “The passport thing” shares a word with what was just tracked and may end it. The parcel shares
// none, though the verb is the same, so nearness in time alone doesn't tie the two together.
test.each([
  ['finally sent the passport thing off', true],
  ['finally sent the parcel off', false],
])('right after “Renew my passport” was tracked, “%s” may end it: %s', (text, mayEnd) => {
  createTracked104(state.tracked104, { title: 'Renew my passport', type: 'task' }, Date.now())
  const chat = newChat('Any')
  // The last answer carries the block that tracked the passport in `ordered`; its visible text,
  // “Tracking”, says nothing of it.
  chat.messages = [
    { role: 'assistant', content: 'Tracking', ordered: '```track\nrenew my passport\n```', ts: Date.now() },
  ]
  expect(read(text, chat).likely.some(({ name }) => name === 'finish')).toBe(mayEnd)
})

// The same thing can wait in several places, and finishing it has to reach each of them. The
// papers are on a list and in a reminder, which gives an `update` and a `done`; the licence is
// only on the list, the plumber only in a reminder, and the passport only among what is tracked.
// Milk on a shopping list gives one deed with none of these actions.
test.each([
  ['send the accountant her papers', ['update', 'done']],
  ['renew the licence', ['update']],
  ['call the plumber', ['done']],
  ['Passport renewal', ['complete']],
  ['oat milk', [undefined]],
])('“%s” is done wherever it waits', (what, ways) => {
  const text = '- renew the licence\n- send the accountant her papers'
  state.notes74 = [
    { ...emptyNote(), id: 'week', title: 'This week', text },
    { ...emptyNote(), id: 'shop', title: 'Shopping', text: '- oat milk' },
  ]
  const waiting = ['Send the accountant her papers, today at the latest', 'Call the plumber']
  // The reminders are read through `late`, so a reader that gives the two waiting texts is set
  // there. The text serves as the id, too.
  Object.assign(late, { schedulerMirrorRead20: () => waiting.map((one) => ({ localId: one, text: one })) })
  const wish = wishes.find(({ name }) => name === 'finish')!
  // `deedsOf` is used and not `deedOf`, because one order may lead to more than one deed here.
  const deeds = deedsOf([{ wish, found: { what }, clause: 'that is done' }])
  // Each kind of deed keeps its action under another name, and a reminder calls it `wants`. The
  // first one found stands for the deed.
  const wayOf = ({ note105, reminderOrder, tracked104 }: Understanding) =>
    note105?.action ?? reminderOrder?.wants ?? tracked104?.action
  expect(deeds.map(({ understanding }) => wayOf(understanding))).toEqual(ways)
  // `late` is shared with the tests that follow, so the reader is taken out again, or they would
  // see two reminders waiting.
  Object.assign(late, { schedulerMirrorRead20: undefined })
})

// The day comes from the field `until`, which the model filled, so nothing in the Polish sentence
// has to be understood for `due` to be right.
test('a day that a model has read in another language goes with what is tracked', () => {
  const { tracked104 } = modelOrders('track', { what: 'paczka z DHL', until: '2027-01-15' }, 'paczka ma być w piątek')
  expect(tracked104).toMatchObject({ action: 'create', due: '2027-01-15' })
})

// Two things have to come together: a word of the title and the news that it has arrived. The
// question has the word without the news, and the sister is here without being tracked.
test.each([
  ["parcel's here", true],
  ['Das Parcel ist da', true],
  ['the DHL man left the parcel at Jo’s', true],
  ['Is the parcel here?', false],
  ['My sister is here', false],
])('“%s” may end what is tracked: %s', (text, mayEnd) => {
  createTracked104(state.tracked104, { title: 'Parcel from DHL', type: 'delivery' }, Date.now())
  expect(read(text, newChat('Any')).likely.some(({ name }) => name === 'finish')).toBe(mayEnd)
})

// The model orders to finish the goal, but one more book isn't twelve. The order is turned into
// `log_progress`; `complete` would close the goal after a single book.
test.each(['finished another book!!', 'Noch ein Book fertig'])(
  '“%s” is one of twelve, and the goal stays open',
  (text) => {
    createGoal104(state.goals104, { title: 'Read 12 books' }, Date.now())
    expect(read(text, newChat('Any')).likely.map(({ name }) => name)).toContain('progress')
    const { goal104 } = modelOrders('finish', { what: 'Read 12 books' }, text)
    expect(goal104).toMatchObject({ action: 'log_progress' })
  },
)

// An ordinal or a count below the goal's number is a step on the way: “the second one” and “two
// already” are little of 20. “All the books” completes it, and so does “my first 10k”, where
// “first” counts the runs and the 10 reaches the goal of 10 km.
test.each([
  ['Read 20 books', 'finished the second one last night', 'log_progress'],
  ['Read 20 books', 'finished two already', 'log_progress'],
  ['Read 20 books', 'das dritte ist fertig', 'log_progress'],
  ['Read 20 books', 'finally done with all the books!', 'complete'],
  ['Run 10 km', 'did my first 10k today', 'complete'],
])('of “%s”, “%s” means %s', (title, text, action) => {
  createGoal104(state.goals104, { title }, Date.now())
  expect(modelOrders('finish', { what: title }, text).goal104).toMatchObject({ action })
})

test('“I have 300 so far”, right after a goal, may be its progress', () => {
  createGoal104(state.goals104, { title: 'Save 1500 euros' }, Date.now())
  const chat = newChat('Any')
  // Reads the chat anew at each call, so what is put into it further down counts for the later
  // lines.
  const names = (text: string) => read(text, chat).likely.map(({ name }) => name)
  expect(names('ya llevo 300')).not.toContain('progress')
  const lastUnderstanding20 = { intent: 'goal_action', goal104: { action: 'create' } }
  // Now the last thing understood is the making of a goal. “Ya llevo 300” has no word of the
  // title, so only this ties the amount to it. A question with the same number still isn't
  // progress.
  chat.conv20 = { lastUnderstanding20 } as never
  expect(names('ya llevo 300')).toContain('progress')
  expect(names('finished two already')).toContain('progress')
  expect(names('finished the second one last night')).toContain('progress')
  expect(names('is 300 enough?')).not.toContain('progress')
})

// The goal is changed in place, after which the words have to give the same order with the same id
// as for an open goal, rather than being dropped or put elsewhere.
test('progress of a goal that is done is logged with it, and makes no new count', () => {
  const goal = state.goals104.list[0]!
  goal.status = 'completed'
  const order = { action: 'log_progress', goal: goal.id, entry: '20 words' }
  expect(ordered('log 20 words for the swahili goal')?.goal104).toEqual(order)
})

test('a model at home can order progress, what the Feed covers, a corrected note and the end of an entry', () => {
  // The note has a second line, “The gate is green”, which has to come through each correction
  // below unchanged.
  const note = { ...emptyNote(), id: 'codes', title: 'Codes', text: 'The boiler code is 4471\nThe gate is green' }
  state.notes74.push(note)
  const { entry } = lifeLog98Add({
    kind: 'health',
    metric: 'running',
    value: 5,
    unit: 'km',
    date: '2026-06-10',
  } as never)
  const goal = { action: 'log_progress', goal: 'Learn Swahili', entry: '20 words' }
  expect(modelOrders('progress', { goal: 'Learn Swahili', what: '20 words' }, 'Any').goal104).toEqual(goal)
  // The model chose the log, but the sentence names the goal, so the order becomes progress. The
  // words of the user outweigh the kind that the model picked.
  expect(modelOrders('log', { what: '20 words' }, 'log 20 words for the swahili goal').goal104?.action).toBe(
    'log_progress',
  )
  const about = 'gardening and chess'
  // A model may put the subject into `about` or, by mistake, into `way`. Both have to give the
  // same brief for the Feed.
  for (const found of [
    { way: '', about },
    { way: about, about: '' },
  ])
    expect(modelOrders('feed', found, 'Any').feed104).toEqual({ action: 'brief', brief: about })
  // “Stop” beside a subject doesn't end the Feed. The whole sentence becomes the brief, so that
  // its “no more” isn't lost, as it would be with “chess” alone.
  const less = 'No more chess in my Feed'
  expect(modelOrders('feed', { way: 'stop', about: 'chess' }, less).feed104?.brief).toBe(less)
  const text = 'The boiler code is 4472\nThe gate is green'
  const update = { action: 'update', note: 'codes', text }
  expect(ordered('change the boiler code to 4472')?.note105).toEqual(update)
  // Whether the model gives only the new code or a whole sentence, 4471 becomes 4472 in the same
  // place. This is also what the words alone give in the line above.
  for (const said of ['4472', 'the boiler code is 4472'])
    expect(
      modelOrders('correct', { what: 'boiler code', text: said }, 'the boiler has another code now').note105,
    ).toEqual(update)
  // “The last run” has to find an entry whose metric is “running”, and the order names it by its
  // id. The words alone have to reach the same entry as the model's order.
  const gone = { action: 'delete', what: entry!.id }
  expect(modelOrders('entry', { what: 'last run', way: 'take out' }, 'that run was none').life98).toEqual(gone)
  expect(ordered('take the last run out of my log')?.life98).toEqual(gone)
})

// What the user denies must be gone, even when the model's text doesn't mention it: “in June”
// replaces “in May” within the line. The cover denies nothing, so it gets a line of its own, right
// below the line on the trailer and above the oars.
test.each([
  ['The trailer comes in June, not in May, put that right', 'in June', 'The trailer comes in June'],
  ['The trailer comes in June, put that right', 'The trailer comes in June', 'The trailer comes in June'],
  ['Der Anhänger, also der Trailer, kommt im Juni und nicht im Mai', 'Trailer im Juni', 'Trailer im Juni'],
  ['In my note on the trailer it is June, not May', 'June', 'The trailer comes in June'],
  ['Put the cover for the trailer there as well', 'A cover', 'The trailer comes in May\nA cover'],
])('after “%s” the note says nothing that is denied', (clause, text, left) => {
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Boat', text: 'The trailer comes in May\nThe oars are red' })
  expect(modelOrders('correct', { what: 'trailer', text }, clause).note105?.text).toBe(`${left}\nThe oars are red`)
})

// In the first two rows the model writes what is left, and this includes “toilet upstairs”, which
// already has a line. That line is merged and not kept a second time, and “For the plumber:” stays
// although the model left it out. The sink is new and goes below the first line.
test.each([
  [
    'the boiler is fine again, take that out',
    'the tap drips, toilet upstairs',
    'For the plumber: the tap drips, toilet upstairs',
  ],
  [
    'boiler geht wieder, raus damit',
    'the tap drips, toilet upstairs',
    'For the plumber: the tap drips, toilet upstairs',
  ],
  ['also the sink', 'the sink', 'For the plumber: the tap drips, boiler makes a noise\nThe sink\nToilet upstairs'],
])('“%s” leaves nothing in the note twice, and its heading in place', (clause, text, left) => {
  const note = 'For the plumber: the tap drips, boiler makes a noise\nToilet upstairs'
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Plumber', text: note })
  expect(modelOrders('correct', { what: 'plumber', text }, clause).note105?.text).toBe(left)
})

test('in a long note that was dictated, what is put right takes the place of a few words', () => {
  // Builds the note with one word left open, so before and after can differ in nothing but “links”
  // and “rechts”. The note has no comma or full stop that could mark where the corrected part
  // begins.
  const note = (side: string) =>
    `Bei Frau Petersen ist der Kessel von neunundneunzig und die Düse sehr klein und der Schlüssel liegt beim Nachbarn ${side}`
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Petersen', text: note('links') })
  const found = { what: 'Petersen', text: 'Schlüssel liegt beim Nachbarn rechts' }
  expect(modelOrders('correct', found, 'nee quatsch nachbar rechts').note105?.text).toBe(note('rechts'))
})

// “Pram” is in neither note, and Clara is named in the wrong one. What decides is the overlap of
// the new text: “Lilo 3” and “ref 88214” are in the second note, where “grey” then turns into
// “green”.
test('what a model writes anew goes where most of it stands, and not to the list that names who is said to like it', () => {
  state.notes74.push(
    { ...emptyNote(), id: 'l', title: 'Shopping', text: '- pasta\n- something for Clara’s back' },
    { ...emptyNote(), id: 'n', title: 'The model', text: 'The model: Lilo 3, grey, ref 88214' },
  )
  const found = { what: 'Pram', text: 'Lilo 3, green, ref 88214' }
  const { note105 } = modelOrders('correct', found, 'clara prefers it in green after all')
  expect(note105).toMatchObject({ note: 'n', text: 'The model: Lilo 3, green, ref 88214' })
})

// The line holds two numbers. With Paolo named, his is replaced and Marta's stays; without a name
// either could be meant, so the new number is added below and neither is lost.
test.each([
  ['paolo’s new number is +39 351 900 8877', 'Marta +39 347 111 2233, Paolo +39 351 900 8877'],
  // Whose it is nobody says.
  ['the new number is +39 351 900 8877', 'Marta +39 347 111 2233, Paolo +39 348 222 3344\n+39 351 900 8877'],
])('after “%s” the numbers are %s', (clause, text) => {
  const note = 'Marta +39 347 111 2233, Paolo +39 348 222 3344'
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Numbers', text: note })
  const found = { what: 'Numbers', text: '+39 351 900 8877' }
  expect(modelOrders('correct', found, clause).note105?.text).toBe(text)
})

// A bare value has to find the right place among several numbers: 4417 has the digits of 4471 and
// replaces it, 60 goes to what Harms charges, not to the code, and “Harmms” is a spelling of the
// name. The 12 for the drive has no counterpart and becomes a line.
test.each([
  ['no sorry its 4417', 'boiler code', '4417', 'Boiler code: 4417. Harms charges 55 an hour'],
  ['he takes 60 now', 'Harms charges', '60', 'Boiler code: 4471. Harms charges 60 an hour'],
  ['wait with two m, Harmms', 'boiler man', 'Harmms', 'Boiler code: 4471. Harmms charges 55 an hour'],
  ['and 12 for the drive', 'Harms charges', '12', 'Boiler code: 4471. Harms charges 55 an hour\n12'],
])('after “%s”, ordered for the %s as “%s”, the note says “%s”', (clause, what, text, now) => {
  state.notes74.push({
    ...emptyNote(),
    id: 'n',
    title: 'Boiler man',
    text: 'Boiler code: 4471. Harms charges 55 an hour',
  })
  expect(modelOrders('correct', { what, text }, clause).note105?.text).toBe(now)
})

// Whichever of the wishes the model picks, a text that repeats the beginning of the note is taken
// as its new version. “; 14 doors at £38” is all that is new, so the first line grows and “Paid”
// stays.
test.each([
  ['note', { what: 'Colemans: brass handles, two hinges; 14 doors at £38' }],
  ['correct', { what: 'Colemans', text: 'Colemans: brass handles, two hinges; 14 doors at £38' }],
  ['edit', { what: 'Colemans', way: 'add', text: 'Colemans: brass handles, two hinges; 14 doors at £38' }],
])('a note that a model has written once more with what is new, as a “%s”, stands there once', (name, found: Found) => {
  const there = { id: 'n', title: 'Colemans: brass handles', text: 'Colemans: brass handles, two hinges\nPaid' }
  state.notes74.push({ ...emptyNote(), ...there })
  const { note105, isWholeNote } = modelOrders(name, found, 'she wants a quote for that, put it in the coleman note')
  const text = 'Colemans: brass handles, two hinges; 14 doors at £38\nPaid'
  // `isWholeNote` stands beside `note105` in the understanding, not in it, and is put together
  // with it for the comparison. It goes with an order whose text is the note in full.
  expect({ ...note105, isWholeNote }).toEqual({ action: 'update', note: 'n', text, isWholeNote: true })
})

// The model names the old words in `what` and the new ones in `text`. The first row says “pitch 7
// free” where the note has just “7 free”, and still only that piece is exchanged; “12 empty” and
// the other pitch stay.
test.each([
  [
    'pitch 7 free',
    'pitch 7 Osei family until Sunday',
    'Bookings: pitch 4 the Wrights until Friday, pitch 7 Osei family until Sunday; 12 empty',
  ],
  [
    'Pitch 4 the Wrights until Friday',
    'pitch 4 the Wrights until Saturday',
    'Bookings: pitch 4 the Wrights until Saturday, 7 free; 12 empty',
  ],
  ['7 free', 'Osei', 'Bookings: pitch 4 the Wrights until Friday, Osei; 12 empty'],
])('what an order names word for word, as “%s”, is exchanged for “%s”', (what, text, now) => {
  const there = 'Bookings: pitch 4 the Wrights until Friday, 7 free; 12 empty'
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Bookings', text: there })
  expect(modelOrders('correct', { what, text }, 'and they want to stay til then').note105?.text).toBe(now)
})

// Mrs Haddad is in both titles, so the new text has to decide: “floor left” belongs to the door
// and “blood test” to the round. Mr Lefort is only in an entry about 10 euros, and a line on his
// bandage must not change it.
test('what is told of a door goes to the note with its code, and a line on whoever lives there changes nothing that was logged', () => {
  lifeLog98Add({ kind: 'budget', amount: 10, currency: 'EUR', note: 'Mr Lefort' })
  const [round, door] = ['Round: Mrs Haddad, blood test', 'Door code of Mrs Haddad, 3rd floor left']
  state.notes74.push(
    { ...emptyNote(), id: 'n', title: round, text: round },
    { ...emptyNote(), id: 's', title: door, text: 'B4471', isSecret: true },
  )
  const correct = (what: string, text: string) => modelOrders('correct', { what, text }, `it is ${text} now`)
  // For the secret note the order carries the new words alone; the code that the note holds isn't
  // in it.
  expect(correct('Mrs Haddad', '4th floor left').note105).toMatchObject({ note: 's', text: '4th floor left' })
  expect(correct('Mrs Haddad', 'blood test at 7').note105?.note).toBe('n')
  expect(correct('Lefort, every day', 'Mr Lefort, bandage every 2 days, blood test').life98).toBeUndefined()
})

// “Is changed” is in both texts, but the note is Ana's and the order is for Mr Hughes. The order
// names his note by title and leaves the one with the id “n” alone.
test('a note on somebody else that has one word in common with the message isn’t overwritten', () => {
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Ana', text: 'Ana: the earth has 40 ohms, which is changed' })
  const text = 'Mr Hughes, Afife: the pool box is changed'
  const { note105 } = modelOrders(
    'correct',
    { what: 'Mr Hughes', text },
    'the pool box at hughes is changed, mend his note',
  )
  expect(note105?.note).toBe('Mr Hughes')
})

// A code of digits isn't put right with a colour, the title isn't the code, and a question orders
// nothing. Other kinds of orders aren't ruled out here, only one for a note.
test.each([
  ['change the boiler code to blue', undefined],
  ['change the title to 4472', undefined],
  ['should I change the boiler code to 4472?', undefined],
])('“%s” corrects no note', (text) => {
  state.notes74.push({ ...emptyNote(), id: 'codes', title: 'Codes', text: 'The boiler code is 4471' })
  expect(ordered(text)?.note105).toBeUndefined()
})

// Both questions hold “to do”, which is also how a list of tasks is asked for.
test.each(['do I have to do that?', 'Do I have to do it today?'])('“%s” asks for no list of tasks', (text) => {
  expect(ordered(text)?.tracked104).toBeUndefined()
})

// The name comes from the words beside “meeting”: “the budget meeting” gives “Budget meeting”, and
// “the meeting Budget” gives “Budget”. “Today's” only says when and is no name. The text after the
// colon keeps its small letter, unlike that of a note.
test.each([
  ['record the project sync: we agreed to ship on friday', 'Project sync', 'we agreed to ship on friday'],
  ['record the budget meeting: we agreed to ship on friday', 'Budget meeting', 'we agreed to ship on friday'],
  ["record today's meeting: we agreed to ship on friday", '', 'we agreed to ship on friday'],
  ['Record the meeting Budget: we cut travel', 'Budget', 'we cut travel'],
])('“%s” is a meeting', (message, meeting, text) => {
  expect(ordered(message)?.meeting105).toEqual({ action: 'record', meeting, text })
})

test('what a model writes of a meeting is a record of it, unless it wants one told', () => {
  const way = (way: string) => modelOrders('meeting', { title: 'Budget', way }, 'Any').meeting105?.action
  // A sentence in `way` counts as `record`, since it tells what was decided. Without any way the
  // meeting is told, and “follow-up” becomes the action `follow_up`.
  expect(['we decided to cut travel', 'record', 'recap', '', 'follow-up'].map(way)).toEqual([
    ...['record', 'record', 'recap', 'recap', 'follow_up'],
  ])
})

/** "-" is left to a model: nobody knows yet whether the list is meant. */
test.each(
  `
  actually take the bread off | - milk, - uova
  anzi no, le uova toglile | - milk, - bread
  le uova non alla fine | -
  the milk no | - bread, - uova
  no bread actually | - milk, - uova
  no bread left | -
  no, bread | -
  no bread? | -
  no, take off the milk | - bread, - uova
  and add two lemons | - two lemons
  Add butter and jam too | - butter, - jam
  add rice and olive oil | -
  apunta también galletas sin azúcar para él | - galletas sin azúcar
  apunta que viene el fontanero | Viene el fontanero
  apunta fontanero está enfermo | Fontanero está enfermo
  take the train | -
  mets en 10 | -
  add 10 | -
  add a bit of humour | -
  did you take the bread off? | -
  don't take the bread off | -
  write a mail to Anna | -
  add milk to the other one tomorrow | -`
    .trim()
    .split('\n')
    .map((line) => line.trim().split(' | ') as [string, string]),
)('right after a list, “%s” leaves or adds %s', (text, lines) => {
  // Rows that take something off expect the whole rest of this list, so without bread it is “-
  // milk, - uova”. Rows that add expect only the new lines.
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Shopping list', text: '- milk\n- bread\n- uova' }]
  const note105 = { action: 'create', note: 'Shopping list', text: '- milk' } as const
  const lastUnderstanding20 = { intent: 'note_action', what_user_wants: '', requirements: [], note105 } as const
  // The last order of this chat was for the shopping list, so “the bread” needs no list to be
  // named. “No bread actually” then takes it off, while “no bread left” may mean that it has to be
  // bought.
  const chat = newChat('Chat', { id: 'a', conv20: { lastUnderstanding20 } as never })
  // Line breaks become commas so that a row of the table fits on one line, and a message without a
  // note order is shown as the dash.
  expect(ordered(text, chat)?.note105?.text?.replaceAll('\n', ', ') ?? '-').toBe(lines)
})

test.each([
  ['Vergiss, dass ich keinen Kaffee trinke', 'ich keinen Kaffee trinke'],
  ['vergiss dass ich in Porto wohne', 'ich in Porto wohne'],
  ["Oublie que mon chat s'appelle Minou", "mon chat s'appelle Minou"],
])('“%s” needs no model', (text, fact) => {
  // The fact is saved in the very words that follow “dass” or “que”. With only “The user sails”
  // known, the same sentence fits nothing, so nothing is forgotten and a model has to look.
  state.facts = [fact]
  expect(ordered(text)?.memory?.action).toBe('forget')
  state.facts = ['The user sails']
  expect(ordered(text)).toBeNull()
})

/** "-" is left to a model, or another entry. */
test.each(
  `
  the coffee was 3.40 | coffee
  actually the coffee was 3.40 euros | coffee
  it was 3.40, sorry | coffee
  no, 3.50 | coffee
  3.50 | -
  der Kaffee hat 3,40 gekostet | Kaffee
  der Kaffee war 3,40 | Kaffee
  el café costó 3,40 | café
  le café a coûté 3,40 | café
  il caffè è costato 3,40 | caffè
  o café foi 3,40 | café
  the run was 5.4 km | run
  lunch was 18.40 | -
  the lunch was 18.40 | -
  the second coffee was 3.40 | -
  a coffee was 3.40 | -
  the coffee was cold | -
  the coffee was 3.20 | -
  was the coffee 3.40? | -
  it was 3.40 at the other place yesterday | -
  coffee was 3.40 not 3.20!! | coffee
  sorry coffee was 3.40 | coffee
  coffee was 3.40 | -`
    .trim()
    .split('\n')
    .map((line) => line.trim().split(' | ') as [string, string]),
)('right after it was logged, “%s” puts right: %s', (text, note) => {
  // The row's second column names the entry to be made: a run of 5 km or an expense of 3.20 euros.
  // For the dash it is a coffee all the same, so that the entry is there and has to be left alone.
  const given =
    note === 'run'
      ? { kind: 'health', metric: 'run', value: 5, unit: 'km' }
      : { kind: 'budget', amount: 3.2, currency: 'EUR', note: note === '-' ? 'coffee' : note }
  const { entry } = lifeLog98Add(given)
  // Tells the chat that its last order was a log entry, which is what lets “no, 3.50” or “it was
  // 3.40, sorry” mean that entry.
  const lastUnderstanding20 = { intent: 'log_action', life98: { action: 'log' } }
  const chat = newChat('Chat', { id: 'a', conv20: { lastUnderstanding20 } as never })
  // An order that changes an entry has its id in `what`. “The coffee was 3.20” repeats the logged
  // amount and so corrects nothing, and lunch or a second coffee isn't the entry at hand.
  expect(ordered(text, chat)?.life98?.what === entry!.id).toBe(note !== '-')
  // Without the chat, the same words must not reach the entry, even though it is still in the log.
  expect(ordered(text)?.life98?.what).not.toBe(entry!.id)
})

test.each([
  'Search my chats for Lisbon',
  'Search in my chats when I leave for Lisbon',
  'Such in meinen Chats, wann ich nach Lissabon fliege',
  'Cherche dans mes discussions quand je pars à Lisbonne',
  'Busca en mis chats cuándo salgo para Lisboa',
  'Cerca nelle mie chat quando parto per Lisbona',
  'Procura nas minhas conversas quando vou a Lisboa',
])('“%s” looks into the chats, and never on the web', (text) => {
  const found = read(text).sure.map((order) => deedOf(order).understanding)
  // `toMatchObject` wants an array of the same length, so a web search found beside the recall
  // would fail. The pattern takes the spellings of the city in all the sentences: “Lisb” as well
  // as “Lissa”.
  expect(found).toMatchObject([{ memory: { action: 'recall', what: expect.stringMatching(/Lis+[ab]/) } }])
})

test.each([
  ['Search for the phone number I gave you', 'recall', ''],
  ['Search for the things we talked about yesterday', 'recall', ''],
  ['Suche nach dem Rezept, das ich dir gegeben habe', 'recall', ''],
  ['Search for the recipe I saved last week', '', 'recall'],
  ['Search everywhere for what I said of boats', '', 'recall'],
  ['Search for everything about frogs', 'search', ''],
  ['Search the web for the recipe I gave you', 'search', ''],
])('“%s” is %s by its words, or else first offered as %s', (text, sure, offered) => {
  const found = read(text, newChat('Any'))
  // Both lists are looked at by their first place only. A row with a sure wish also wants the
  // likely ones to be empty.
  expect([found.sure[0]?.wish.name ?? '', found.likely[0]?.name ?? '']).toEqual([sure, offered])
})

// Without commas, “oat milk” could be one thing or two, so the line can't be split by rule. With
// them there are three things.
test('things without a comma between them are told apart by a model', () => {
  expect(ordered('shopping list: eggs leeks oat milk')).toBeNull()
  expect(ordered('shopping list: eggs, leeks, oat milk')?.note105?.text).toBe('- eggs\n- leeks\n- oat milk')
})

// Another service counts only where the thing itself is put there. A calendar or a mail in the
// other half of the sentence doesn't take the milk off the list that is kept here.
test.each([
  ['put milk on my list and add the dentist to my Google Calendar', true],
  ['send Ben a Gmail, and add milk to my list', true],
  ['put milk on my Google Tasks', false],
])('what “%s” puts on a list is kept here: %s', (text, isHere) => {
  const found = { list: 'list', way: 'add', what: 'milk' }
  expect(wishes.find(({ name }) => name === 'list')!.isPossible!(found, text)).toBe(isHere)
})

test('of two entries, the one that an order names is taken out, and not the one beside it', () => {
  // Both are logged, the coffee first, and only the coffee is held on to. Taking out the newest
  // entry would hit the pain au chocolat, which the message also names.
  const [coffee] = [['café', 3] as const, ['pain au chocolat', 2] as const].map(
    ([note, amount]) => lifeLog98Add({ kind: 'budget', amount, currency: 'EUR', note }).entry!,
  )
  const message = "my colleague paid le café, enlève le. le pain au chocolat c'était bien moi"
  expect(modelOrders('entry', { what: 'café', way: 'take out' }, message).life98).toMatchObject({ what: coffee!.id })
})

test('“Delete my notes” asks which one, and doesn’t only show them', () => {
  const order = modelOrders('records', { what: 'all notes', way: 'delete' }, 'delete my notes')
  // The wish `records` can show things too, so the way “delete” has to come through as `trash`.
  // The order names none of the notes as the one to go.
  expect(order.note105).toEqual({ action: 'trash', note: '' })
})

// The list is one line of text, so a joint goes with the thing: taking the eggs out of “Arroz,
// huevos y detergente” leaves “Arroz y detergente”. An amount goes with its thing, and the comma
// in “1,5 l” doesn't part it. “Milk for Ann” goes as a whole.
test.each([
  ['quita los huevos', 'huevos', 'Arroz, huevos y detergente', 'Arroz y detergente'],
  ['quita el arroz', 'arroz', 'Arroz, huevos y detergente', 'huevos y detergente'],
  ['quita los huevos y el arroz', 'huevos, arroz', 'Arroz, huevos y detergente', 'detergente'],
  ['got the lot except the soap', 'huevos; arroz', 'Arroz, huevos y detergente', 'detergente'],
  ['take the milk off', 'milk', 'Rice, milk 2 l and eggs', 'Rice and eggs'],
  ['take the milk off', 'milk', 'Rice, milk 1,5 l', 'Rice'],
  ['take the milk off', 'milk', 'Milk for Ann, rice', 'rice'],
  ['把鸡蛋去掉', '鸡蛋', '大米、鸡蛋、洗衣粉', '大米、洗衣粉'],
])('“%s” (%s) leaves the rest of the line “%s”', (clause, what, text, left) => {
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Super', text })
  expect(modelOrders('list', { list: 'super', way: 'remove', what }, clause).note105?.text).toBe(left)
})

// A meeting that is still to come has nothing to record yet, so the order becomes a reminder. “At
// 2” doesn't tell the two apart, as it is in a row of each kind; whether the meeting is over does.
test.each([
  ['amanhã 14h tem reunião com o grupo', 'schedule_reminder'],
  ['there is the meeting with Ann on Friday at 2', 'schedule_reminder'],
  ['the meeting with Ann is over', 'meeting_action'],
  ['we had the meeting with Ann yesterday at 2', 'meeting_action'],
])('for “%s”, a model’s order to record the meeting becomes a %s', (clause, intent) => {
  const { order } = wishes.find(({ name }) => name === 'meeting')!
  expect(order!({ title: 'The group', way: 'record' }, clause)!.intent).toBe(intent)
})

// “No jam left” means that jam has to be bought, so the model's `remove` is turned into `add`; “no
// jam” and “don't need any more” let it stand. In the sentence with eggs and jam the two get
// different ways, so what is said has to be judged for each thing and not for the whole message.
test.each([
  ['no jam left', 'jam', 'add'],
  ['the jam’s gone', 'jam', 'add'],
  ['die jam ist leer', 'jam', 'add'],
  ['salz ist auch alle', 'salz', 'add'],
  ['got the eggs, no jam left', 'jam', 'add'],
  ['got the eggs, no jam left', 'eggs', 'remove'],
  ['no jam', 'jam', 'remove'],
  ["we don't need any more jam", 'jam', 'remove'],
  ['wir brauchen keine eier mehr', 'eier', 'remove'],
  ["non c'è più bisogno del latte", 'latte', 'remove'],
  ['no hace falta leche', 'leche', 'remove'],
  ['take off the jam, there is no jam left at the shop', 'jam', 'remove'],
])('of “%s”, for which a small model takes “%s” off the list, it is to %s it', (message, what, way) => {
  const { asSaid } = wishes.find(({ name }) => name === 'list')!
  expect(asSaid!({ list: 'shopping', way: 'remove', what }, message, []).way).toBe(way)
})

// The other way round: having the eggs takes them off, while having to get them, having none or
// having broken them keeps `add`. A “got” alone doesn't decide, as “got to buy eggs” shows.
test.each([
  ['got the eggs', 'eggs', 'remove'],
  ['we have eggs', 'eggs', 'remove'],
  ['eggs hab ich schon', 'eggs', 'remove'],
  ['ya tengo eggs', 'eggs', 'remove'],
  ['we have to get eggs', 'eggs', 'add'],
  ['we have no eggs', 'eggs', 'add'],
  ["I've got to get eggs", 'eggs', 'add'],
  ['got to buy eggs', 'eggs', 'add'],
  ['got more eggs?', 'eggs', 'add'],
  ['eggs!', 'eggs', 'add'],
  ['got the flour', 'flour', 'add'],
  ['I’ve forgotten the eggs again', 'eggs', 'add'],
  ['we have barely any eggs', 'eggs', 'add'],
  ['the eggs got broken on the way home', 'eggs', 'add'],
  ['ya hay que comprar eggs otra vez', 'eggs', 'add'],
  ['ho già finito le eggs', 'eggs', 'add'],
])('of “%s”, for which a small model puts “%s” on the list, it is to %s it', (message, what, way) => {
  // Eggs are on the list and flour isn't. That is why “got the eggs” becomes `remove`, but “got
  // the flour” is left as the model had it.
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Shopping list', text: '- milk\n- eggs' }]
  const { asSaid } = wishes.find(({ name }) => name === 'list')!
  expect(asSaid!({ list: 'shopping', way: 'add', what }, message, []).way).toBe(way)
})

// The things come back as the lines of the list have them, so “canes” gives “bamboo canes (the
// long ones)”. With “everything but”, all lines except the named one are given, in the order of
// the list. Anything more in the sentence, such as who gave it or a parking ticket, leaves it to a
// model.
test.each([
  ['Got the canes and the compost', 'bamboo canes (the long ones), 2 bags of compost'],
  ['got everything but the netting', 'bamboo canes (the long ones), 2 bags of compost, carta'],
  ['preso tutto tranne la carta', 'netting, bamboo canes (the long ones), 2 bags of compost'],
  ['bought the netting', 'netting'],
  // All else is more than that it's there.
  ['got the netting from Ann', ''],
  ['I got caught in the netting', ''],
  ['got to get netting', ''],
  ['got more compost?', ''],
  ['got the job', ''],
  ['got the netting and a parking ticket', ''],
  ['I’ve got no compost', ''],
])('“%s” alone takes off the list: %s', (clause, what) => {
  const text = '- netting\n- bamboo canes (the long ones)\n- 2 bags of compost\n- carta'
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Shopping', text }]
  expect(gottenIn(clause)?.what ?? '').toBe(what)
})

// The model's text joins a note only where the words before its colon are the title. “Congress” is
// just a part of “Congress notes”, so that text isn't put there.
test.each([
  ['Congress notes: load first, stretch later', 'Congress notes'],
  ['Congress: load first, stretch later', undefined],
  ['Load first, stretch later', undefined],
])('beside “Congress notes”, a model’s note “%s” joins %s', (what, note) => {
  state.notes74.push({ ...emptyNote(), id: 'n', title: 'Congress notes', text: 'Most scans show wear at 50' })
  expect(modelOrders('note', { what }, 'and load first, stretch later').note105?.note).toBe(note)
})

// The hint about naming it in English is for messages in other languages that tell of money paid.
// The English sentence with the same content doesn't get it, and neither does the Dutch one that
// asks to be woken.
test.each([
  ['joris heeft betaald, 85 cash. hij haalt hem om 4u op', true],
  ['zapłaciłem 40 za benzynę', true],
  ['wek me morgen vroeg', false],
  ['Joris has paid, 85 in cash', false],
])('who logs “%s” is told to name it in English: %s', (message, isTold) => {
  const { isNear, hint } = wishes.find(({ name }) => name === 'log')!
  // Where the hint isn't expected, `isNear` may be true or false: `expect.anything()` rules out
  // only null and undefined.
  expect([hint!(message), isNear!(newChat('Any'), message)]).toEqual(
    isTold ? [expect.stringContaining('“earned”'), true] : [expect.not.stringContaining('“earned”'), expect.anything()],
  )
})

// The Dutch question asks how many kilometres there are this month, which the log can add up.
// Thinking about keeping a diary asks for nothing that was logged.
test.each([
  ['km gelopen deze maand', 'hoeveel km heb ik deze maand al', true],
  ['diary', 'maybe I should keep a diary again', false],
])('a model may sum up “%s” for “%s”: %s', (what, message, isThere) => {
  expect(wishes.find(({ name }) => name === 'log')!.isPossible!({ what }, message)).toBe(isThere)
})
