/*
 * Plays short chats against a scripted model and compares what the app has kept afterwards. `say`
 * sets the model's replies for one message and sends it to the open chat, and `there` reads notes,
 * goals, tracked things and the life log back as one sorted list of strings. So a test says an
 * order, then what comes behind it, and looks at the whole list. The messages have to go one after
 * another in the same chat, since the later one is weighed against the work that the earlier one
 * left there.
 */
import { beforeEach, expect, test } from 'vitest'
import '#schedule/offers'
import { openChat, state } from '#core/state'
import { latestUndo } from '#kit/undo'
import { change } from '#memory/change-with-undo'
import { lifeLog98List } from '#memory/log/life-log'
import { numberIn } from '#memory/log/life-sums'
import { PATIENCE } from '#rules/wire/patience'
import { stopTurn } from '#turn/stop'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isSecondThought } from '../../../tests/support/model-server'

// A weak model that answers alone takes "let's say 12" for talk. What the words are to the order before them it can tell.

const around = wholeTurns()
// The log is read anew.
beforeEach(() => void window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true })))

/**
 * Puts four stores into one list, so that something left over in another store fails a test too. A
 * list note "- wine\n- crisps" reads "wine; crisps", and an entry of the log without a note keeps
 * the blank behind its number, as in "3 ". The sort goes by characters, so expected arrays have to
 * be written in that order: "12 taxi de vuelta" stands before "15 taxi".
 */
const there = () =>
  [
    ...state.notes74.map(({ text }) => text.replace(/^- /gm, '').replaceAll('\n', '; ')),
    ...state.goals104.list.map(({ title }) => title),
    ...state.tracked104.list.map(({ title, due }) => [title, due].filter(Boolean).join(' ')),
    ...lifeLog98List().map((entry) => `${numberIn(entry)} ${entry.note}`),
  ].sort()

/**
 * One message of the user, together with all that the model would reply while it is handled. What
 * is left out falls back to the defaults of `say`.
 */
interface Said {
  text: string
  /** What the model writes, where words don't settle it. */
  block?: string
  /**
   * The reply to the question with four numbers: 1 is nothing, 2 puts it right, 3 takes it back, 4
   * adds one more.
   */
  kind?: string
  /**
   * The reply wherever a line is asked for, be it the old one as it reads now or a new one beside
   * it.
   */
  line?: string
  /** Whether that what was kept goes. */
  goes?: boolean
}

/**
 * The defaults are a model that sees no link to the order before: it calls the message a remark,
 * writes no usable line and agrees to no deletion. A row that expects a change therefore has to
 * name the replies that it needs.
 */
async function say({ text, block = 'All right.', kind = '1', line = 'Sorry?', goes = false }: Said): Promise<void> {
  around.models.reset()
  around.models.when(isAnswering, ({ question }) => (/Answer yes or no/.test(question) ? 'Yes.' : block))
  // The questions are told apart by the words behind their bracket. "[Is " begins both the one
  // about deleting and the one about replacing, so `goes` answers either; "[Write" begins both
  // that want a line; what remains is the question for the kind. Whoever words these questions
  // anew in second-thoughts.ts has to change the checks here as well.
  around.models.when(isSecondThought, ({ question }) => {
    if (question.includes('[Is ')) return goes ? 'Yes.' : 'No.'
    return question.includes('[Write') ? line : kind
  })
  // Before the first message there may be no open chat, hence the `?.`. Later ones need the same
  // id, as the order before is looked up among the messages of its own chat.
  await around.say(text, openChat()?.id)
}

const goal = { text: 'my goal is to read 20 books next year', block: '```goal\nread 20 books next year\n```' }
const taxi = { text: 'gasté 15 en el taxi', block: '```log\ngasté 15 en el taxi\n```' }
/**
 * Without a block the model only says "All right.", so the list has to come from the user's words
 * alone.
 */
const list = { text: 'add wine and crisps to the shopping list' }

const water = { text: "j'ai bu trois verres d'eau", block: "```log\nbu 3 verres d'eau\n```" }

/**
 * Each row has the order, what is said behind it, and all that is there in the end. Take "lets say
 * 12": kind 2 asks for the line anew, and "read 12 books next year" takes the place of the 20. As
 * `goes` is missing there, a question whether to replace would get "No." and both goals would
 * stay, so that row also proves that the words settle it unasked. Rows with `goes: true` allow for
 * that question.
 */
const second: [before: Said, now: Said, after: string[]][] = [
  [goal, { text: 'lets say 12', kind: '2', line: 'read 12 books next year' }, ['Read 12 books next year']],
  [taxi, { text: 'eran 18', kind: '2', line: '“gasté 18 en el taxi”' }, ['18 taxi']],
  [list, { text: 'oops i have both', kind: '3', goes: true }, []],
  // Only one of the two goes, though the model says that it isn't wanted.
  [list, { text: 'nah no wine, i quit', kind: '3', line: 'add crisps to the shopping list' }, ['crisps']],
  [
    { text: '购物清单加牛奶和面包', block: '```list\n购物清单 | add | 牛奶, 面包\n```' },
    { text: '牛奶要两盒', kind: '2', line: '牛奶两盒, 面包' },
    ['牛奶两盒; 面包'],
  ],
  [
    { text: 'todo call the landlord', block: '```track\ncall the landlord\n```' },
    { text: 'and cancel the gym', kind: '4', line: 'cancel the gym' },
    ['Call the landlord', 'Cancel the gym'],
  ],
  // Each has its own day.
  [
    { text: 'I have to pay the rent by 10 May 2099', block: '```track\npay the rent | 2099-05-10\n```' },
    { text: 'and renew the licence by 30 June 2099', kind: '4', line: 'renew the licence by 30 June 2099' },
    ['Pay the rent 2099-05-10', 'Renew the licence by 30 June 2099 2099-06-30'],
  ],
  [
    { text: 'ajoute des tomates et du basilic à la liste de courses' },
    { text: 'un kilo de tomates', kind: '2', line: 'un kilo de tomates, basilic' },
    ['un kilo de tomates; basilic'],
  ],
  [
    { text: 'new goal: read every evening' },
    { text: 'better every morning', kind: '2', line: 'read every morning', goes: true },
    ['Read every morning'],
  ],
  [taxi, { text: 'they paid it back', kind: '3', goes: true }, []],
  // Without a word for what it was
  [
    { text: 'comprei um casaco por 60', block: '```log\ncomprei um casaco por 60\n```' },
    { text: 'Devolvi, apertava', kind: '3', goes: true },
    [],
  ],
  // Only what the user speaks of is another one.
  [list, { text: 'red wine', kind: '2', line: 'red wine' }, ['red wine; crisps']],
  // Both wear shoes.
  [
    { text: 'guarda: talla de zapato de Martina 34' },
    { text: 'la de Hugo 29', kind: '2', line: 'talla de zapato de Hugo 29', goes: true },
    ['Talla de zapato de Hugo 29', 'Talla de zapato de Martina 34'],
  ],
  [
    { text: 'Notiere: keine Nüsse für Emma' },
    { text: 'keine Eier für Emma', kind: '2', line: 'keine Eier für Emma', goes: true },
    ['Keine Eier für Emma', 'Keine Nüsse für Emma'],
  ],
  [taxi, { text: 'no 15, 18', kind: '2', line: 'gasté 18 en el taxi' }, ['18 taxi']],
  // Its number is said in a word.
  [water, { text: 'et encore un', kind: '4', line: "bu 1 verre d'eau" }, ['1 ', '3 ']],
  [
    { text: 'hab grad 2 kaffee getrunken', block: '```log\n2 Kaffee\n```' },
    { text: 'und nen tee', kind: '4', line: '1 Tee' },
    ['1 ', '2 '],
  ],
  [taxi, { text: 'y otro', kind: '4', line: 'gasté 1 en el taxi' }, ['1 taxi', '15 taxi']],
  [
    { text: 'slept 6h', block: '```log\nslept 6 hours\n```' },
    { text: 'yesterday 7 and a half', kind: '4', line: 'slept 7.5 hours yesterday' },
    ['6 ', '7.5 '],
  ],
  [
    { text: 'Setz Milch und Müsli auf die Einkaufsliste' },
    { text: 'das müsli ohne zucker', kind: '2', line: 'Milch, Müsli ohne Zucker', goes: true },
    ['Milch; Müsli ohne Zucker'],
  ],
  [
    { text: 'slept 6 hours', block: '```log\nslept 6 hours\n```' },
    { text: 'no wait 7, i forgot the nap on the sofa', kind: '2', line: 'slept 7 hours', goes: true },
    ['7 '],
  ],
  [
    { text: 'he dormido 7 horas', block: '```log\ndormido 7 horas\n```' },
    { text: 'bueno 6 y media', kind: '2', line: 'dormido 6,5 horas', goes: true },
    ['6.5 '],
  ],
  // A name that is nearly the same needs no model that understands it.
  [
    { text: "note : le prof de piano s'appelle M. Leroy" },
    { text: 'Leroux pardon' },
    ["Le prof de piano s'appelle M. Leroux"],
  ],
  [{ text: 'note: the plumber is called fabbri' }, { text: 'fabris' }, ['The plumber is called fabris']],
  [{ text: 'note: boiler man is called Hendrik' }, { text: 'hendriks, with an s' }, ['Boiler man is called hendriks']],
  [{ text: 'note: the plumber is called fabbri' }, { text: 'fabrics are lovely' }, ['The plumber is called fabbri']],
  [{ text: 'note: dog food is in the shed' }, { text: 'good' }, ['Dog food is in the shed']],
  [{ text: 'notier: der Klempner heißt Becker' }, { text: 'lecker' }, ['Der Klempner heißt Becker']],
  [list, { text: 'and for grandma biscuits', kind: '4', line: 'biscuits' }, ['wine; crisps; biscuits']],
  [list, { text: 'got everything except the crisps', kind: '2', line: 'crisps', goes: true }, ['crisps']],
  [
    { text: 'Notiere: der Ersatzschlüssel liegt bei Frau Huber' },
    {
      text: 'liegt jetzt bei meinem Bruder',
      kind: '2',
      line: 'der Ersatzschlüssel liegt bei meinem Bruder',
      goes: true,
    },
    ['Der Ersatzschlüssel liegt bei meinem Bruder'],
  ],
  [
    { text: 'note: plumber is coming thursday' },
    { text: 'he just called, its friday now, same time', kind: '2', line: 'plumber is coming friday', goes: true },
    ['Plumber is coming friday'],
  ],
  [
    { text: 'Notiere: Jonas ist allergisch gegen Nüsse' },
    { text: 'ne stimmt nicht, das ist lukas', kind: '2', line: 'Lukas ist allergisch gegen Nüsse', goes: true },
    ['Lukas ist allergisch gegen Nüsse'],
  ],
  // How long somebody sat is nothing that was measured.
  [
    { text: 'weighed 82', block: '```log\nweighed 82 kg\n```' },
    { text: 'sat 10 min and now its 81', kind: '4', line: 'weighed 81 kg' },
    ['81 ', '82 '],
  ],
  // "Noch" adds nothing here.
  [
    { text: 'Setz Milch und Kaffee auf die Einkaufsliste' },
    { text: 'kaffee hab ich doch noch', kind: '2', line: 'Milch', goes: true },
    ['Milch'],
  ],
  [
    { text: 'Setz Milch und Butter auf die Einkaufsliste' },
    { text: 'butter doch nich, hab noch welche', kind: '2', line: 'Milch' },
    ['Milch'],
  ],
  // Only the end of the number is said.
  [
    { text: 'Notiere: Klempner Brandl, Tel 0871 55512' },
    { text: 'hinten 521 sorry', kind: '2', line: 'Klempner Brandl, Tel 0871 55521' },
    ['Klempner Brandl, Tel 0871 55521'],
  ],
  // It comes beside the first, whatever the model calls it.
  [
    { text: 'todo: call the landlord' },
    { text: 'call the bank', kind: '2', line: 'call the bank' },
    ['Call the bank', 'Call the landlord'],
  ],
  [
    taxi,
    { text: 'taxi de vuelta 12', kind: '2', line: 'gasté 12 en el taxi de vuelta' },
    ['12 taxi de vuelta', '15 taxi'],
  ],
  [taxi, { text: 'y 4 en el café', kind: '2', line: 'gasté 4 en el café' }, ['15 taxi', '4 café']],
]

// The title takes the two texts from the first two places, and the row itself comes third for the
// test to work with.
test.each(second.map((row) => [row[0].text, row[1].text, row] as const))('“%s”, then “%s”', async (_, __, row) => {
  const [before, now, after] = row
  await say(before)
  await say(now)
  expect(there()).toEqual(after)
})

// "Bis august" moves the end of the goal to 08-31, and must not get into its title.
test('a goal for another month is called as before', async () => {
  await say({ text: 'ziel: bis juni 5 kilo abnehmen', block: '```goal\n5 kilo abnehmen | 2029-06-30\n```' })
  await say({ text: 'ach lieber bis august', kind: '2', line: 'bis august 5 kilo abnehmen' })
  // The year is cut off, as the words name none. The default `{}` lets an empty list fail in the
  // comparison instead of throwing here, and `others` shows whether the goal for June was left
  // beside the new one.
  const [{ title, timeframe } = {}, ...others] = state.goals104.list
  expect([title, timeframe?.slice(5), others]).toEqual(['5 kilo abnehmen', '08-31', []])
})

const packing = { text: 'add passport and charger to the packing list' }
const adapter = { text: 'not the charger, the adapter', kind: '2', line: 'passport, adapter' }
/**
 * An order that takes something off. What is added behind it with kind 4 may go on removing, as
 * "and the crisps" does, or name something new, as the napkins do.
 */
const noWine = { text: 'take the wine off the shopping list' }

// In the row with the fridge, the order is two messages back when the napkins come, which is just
// within `mostSince`; one more remark would put it out of reach. There "also" at the start carries
// the message on to the list.
test.each<[said: Said[], after: string[]]>([
  [[packing, adapter, { text: 'and two towels', kind: '4', line: 'two towels' }], ['passport; adapter; two towels']],
  [[list, noWine, { text: 'oh, and napkins', kind: '4', line: 'napkins' }], ['crisps; napkins']],
  // Behind a remark
  [
    [list, { text: 'haha that fridge' }, { text: 'also napkins', kind: '4', line: 'napkins' }],
    ['wine; crisps; napkins'],
  ],
  // What stands there goes as well.
  [[list, noWine, { text: 'and the crisps', kind: '4', line: 'crisps' }], []],
])('what comes third joins the list that was changed: %j', async (all, after) => {
  // One by one, not all at once: each message is read against what the one before has done.
  for (const one of all) await say(one)
  // A list from which the last thing was taken may stay as a note without text, which counts as
  // nothing here.
  expect(there().filter(Boolean)).toEqual(after)
})

// A blank line parts the addition from the note. `there` turns both line breaks into "; ", which
// gives the "; ; " in the expected text. The song tells nothing about the plumber, so the note
// stays as it was.
test.each([
  ["add that the window won't close", "For the plumber: the tap drips; ; The window won't close"],
  ['ergänz noch, dass er den Schlüssel braucht', 'For the plumber: the tap drips; ; Dass er den Schlüssel braucht'],
  ['add that song to the playlist', 'For the plumber: the tap drips'],
])('right after a note, “%s” joins it only where it tells something', async (text, after) => {
  await say({ text: 'note for the plumber: the tap drips' })
  await say({ text })
  expect(there()).toEqual([after])
})

// The block holds the old text and the pretzel. Saved as a note of its own, it would leave two
// that say nearly the same.
test('right after a note, a model that writes it once more with what is new changes that one', async () => {
  await say({ text: 'note: eaten today, porridge and 2 apples' })
  await say({ text: 'and a pretzel', block: '```note\nEaten today, porridge and 2 apples, a pretzel\n```' })
  expect(there()).toEqual(['Eaten today, porridge and 2 apples, a pretzel'])
})

// The middle column is the note that the model writes. The car key shares most words with the
// spare key and still is another thing, so both notes stay.
test.each([
  ['actually the spare key is at Tom’s now', 'the spare key is at Tom’s', ['The spare key is at Tom’s']],
  ['the spare key is at Tom’s, not at Ann’s', 'the spare key is at Tom’s', ['The spare key is at Tom’s']],
  ['actually the car key is gone', 'the car key is gone', ['The car key is gone', 'The spare key is at Ann’s']],
])('some messages after a note, “%s” puts it right only where it tells the same of it', async (text, note, after) => {
  await say({ text: 'note: the spare key is at Ann’s' })
  // With these two the note is three messages back, more than `mostSince` allows, so no second
  // thoughts are asked for and the model's own block has to find the note it puts right.
  for (const talk of ['how long do eggs boil?', 'and how long do I boil rice?'])
    await say({ text: talk, block: 'Ten minutes.' })
  await say({ text, block: `\`\`\`note\n${note}\n\`\`\`` })
  expect(there()).toEqual(after)
})

// In the rows without `goes: true` the model's number or line is at fault: "It could be 2 or 3."
// names two numbers and so counts as "other". In those with it the model would agree to anything,
// so the user's words alone have to hold it back: "no rush though" neither refuses the goal nor
// points to it, and the deletion isn't even asked about.
test.each<[what: string, now: Said]>([
  ['a number that nobody has said', { text: 'lets say 12', kind: '2', line: 'read 15 books next year' }],
  ['a number that was left out', { text: 'lets say 12', kind: '2', line: 'read books next year' }],
  ['words that nobody has said', { text: 'lets say 12', kind: '2', line: 'finish 12 novels by Christmas' }],
  ['talk', { text: 'lets say 12', kind: '2', line: 'Sure!\nread 12 books next year' }],
  ['the same once more', { text: 'lets say twelve', kind: '2', line: 'read 20 books next year' }],
  ['no number', { text: 'thats a lot', kind: 'It could be 2 or 3.' }],
  ['a remark that a model takes for a refusal', { text: 'nice one mate', kind: '3' }],
  ['one with the words of a refusal', { text: 'no worries', kind: '3' }],
  ['one that speaks of it', { text: 'i like it', kind: '3' }],
  ['no hurry', { text: 'no rush though', kind: '3', goes: true }],
  ['a remark with “not”', { text: 'sport ist nicht so mein ding', kind: '3', goes: true }],
  ['what is only conceded', { text: 'not that I’m counting', kind: '3', goes: true }],
  ['no hurry in Spanish', { text: 'sin prisa eh', kind: '3', goes: true }],
  ['a sigh', { text: 'not easy in this town', kind: '3', goes: true }],
  ['praise', { text: 'nada mal, né', kind: '3', goes: true }],
  ['what a sister does', { text: 'my sister reads 50 a year', kind: '2', line: 'read 50 books next year', goes: true }],
  ['what Sam does', { text: 'Sam has read 50', kind: '2', line: 'read 50 books next year', goes: true }],
  ['what Tom does', { text: 'bei Tom sind es 50', kind: '2', line: 'read 50 books next year', goes: true }],
])('%s changes nothing', async (_, now) => {
  await say(goal)
  await say(now)
  expect(there()).toEqual(['Read 20 books next year'])
})

test('what was done by hand since then stays, also while the model thinks', async () => {
  const note = { id: 'n1', title: 'Gate', text: 'The gate is blue' }
  // Copies the first note for the fields not named here, so the list has to be there before this
  // is called. Going through `change` gives it an undo of its own, as a deed by hand has.
  const keep = () => change(['notes74'], 'Note saved', () => state.notes74.push({ ...state.notes74[0]!, ...note }))
  await say(list)
  // Lets the clock move on, so that the change by hand is surely later than the order.
  await new Promise((next) => setTimeout(next, 5))
  keep()
  await say({ text: 'nah no wine, i quit', kind: '3', line: 'add crisps to the shopping list' })
  expect(there()).toContain('The gate is blue')

  // The second half begins with an empty app, as `keep` adds a note with the same id again.
  around.startAnew()
  await around.connect({})
  await say(list)
  around.models.reset()
  // Set by hand and not through `say`, because the note has to be added between the question for
  // the line and its reply. That is the gap for which `isOver` is looked at after a reply.
  around.models.when(isSecondThought, ({ question }) => {
    if (question.includes('[Write')) keep()
    return question.includes('[Write') ? 'add crisps to the shopping list' : '2'
  })
  // `say` would reset the replies that were just set.
  await around.say('nah no wine, i quit', openChat()?.id)
  expect(there()).toContain('The gate is blue')
})

test('whoever presses Stop while a correction takes the place of what was kept still has that', async () => {
  await say(taxi)
  const { id } = openChat()!
  const undo = latestUndo(id)!
  // Taken out before it is replaced below, or the new function would call itself without end.
  const { goBack } = undo
  // Presses Stop at the very moment when the old entry is about to be taken back, which no timing
  // from outside could hit reliably.
  undo.goBack = () => {
    stopTurn(id)
    return goBack()
  }
  await say({ text: 'eran 18', kind: '2', line: 'gasté 18 en el taxi' })
  // Neither gone nor doubled: the 15 is still there, and no 18 came beside it.
  expect(there()).toEqual(['15 taxi'])
})

// Each row has to be turned away by words alone: a question, thanks, a sign without letters or
// digits, an order of another kind, or a matter that shares nothing with the list.
test.each<[text: string, block?: string]>([
  ['remind me of him at 2 on monday', '```reminder\nmonday 14:00 | the plumber\n```'],
  ['how long does wine keep?'],
  ['thanks!'],
  ['👍'],
  ['Tell me a joke about a fox'],
  ['is that enough for four'],
  ['reicht das für vier?'],
  ['spent 12 on lunch', '```log\nspent 12 on lunch\n```'],
  ['I ran 5 km', '```log\nI ran 5 km\n```'],
  ['the chemist is asking what dad takes at night'],
])('after an order, “%s” is nothing that a slow model is asked about first', async (text, block) => {
  await say(list)
  await say({ text, block, kind: '3' })
  // Only looks for the list, since some rows add an entry of their own beside it.
  expect(there()).toContain('wine; crisps')
  expect(around.models.asked.filter(isSecondThought)).toEqual([])
})

test('where a slow model has no word on what was said before, its answer comes all the same', async () => {
  // `PATIENCE` is shared, so the old value is kept here and put back before the comparison; a
  // failing `expect` would otherwise leave the short wait to later tests.
  const { aside } = PATIENCE.page
  Object.assign(PATIENCE.page, { aside: 300 })
  await say(list)
  around.models.reset()
  around.models.when(isAnswering, 'Good for you.')
  around.models.when(isSecondThought, { silent: 'before head' })
  const { content } = await around.say('i had a long day', openChat()?.id)
  Object.assign(PATIENCE.page, { aside })
  // One question and no more: once the kind isn't told in time, no line is asked for, and the turn
  // goes on with its ordinary answer.
  expect([content, around.models.asked.filter(isSecondThought).length]).toEqual(['Good for you.', 1])
})
