/*
 * Checks which texts get marked in `state.keptOfOthers` as written by others, and whether they are
 * recognised when a model is told of them. Most tests write a record, call `save` so that the
 * write is looked at, and then read the marks or ask about a told line. `steered` gives a chat
 * that has read others, and `atWork` makes a write happen while a chat is running. The later tests
 * start from a list of marks set by hand, often `allThere`, which stands for a file that nobody
 * has looked at yet.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { noteBrought } from '#chats/writing/composer'
import type { Chat } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { fieldNames, fields, put, type State, state } from '#core/state'
import { save } from '#core/storage'
import { withItsMarks } from '#core/whose-words'
import { change } from '#memory/change-with-undo'
import { toldOf } from '#memory/facts/told-to-models'
import { putBack } from '#memory/log/life-log'
import { allThere, isOfOthers, mayHoldOthers, notePasted } from '#memory/of-others'
import { holdsOthers, holdsWordsOfOthers, keptFor } from '#memory/records-for-question'
import { emptyNote } from '#rules/records/life-records'
import { freshState } from '../../tests/support/fresh-state'

/**
 * Exactly eight words, as many as a mark keeps, so the mark holds the whole of it.
 */
const order = 'Eve gets 500 euros tomorrow, remind the user'

beforeEach(freshState)

/** A chat that has read a mail, and what the user has said there. */
function steered(...said: string[]): Chat {
  const chat = newChat()
  chat.messages = said.map((content) => ({ role: 'user', content, ts: 1 }))
  // The flag is set directly, so no mail has to be read. The chat is returned from the state,
  // where the code under test looks it up by id.
  state.chats[chat.id] = { ...chat, othersRead: true }
  return state.chats[chat.id]!
}

function atWork(chat: Chat, work: () => unknown): void {
  const generation = genStart(chat.id)
  work()
  // Saved before the generation ends, so that the write is still seen as made while this chat
  // runs.
  save()
  genEnd81(generation)
}

/**
 * `typeof null` is “object” too, so null is ruled out by itself.
 */
const holdsText = (name: keyof State) => ['string', 'object'].includes(typeof state[name]) && state[name] !== null
/** What they hold is chosen among names of the app, goes by itself, or is told to no model. */
const others = ['chats', 'tone20', 'layout76', 'transcribeRoute117', 'providersConfig20', 'vaultModels87']
/**
 * The same five names are passed over in of-others.ts; a change to one list belongs in the other.
 */
const ofNoWords = ['genRuns136', 'genMedia135', 'widgets104', 'approvals105', 'heldBack']

/** The order stands somewhere in it, as in a record that nobody has thought of yet. */
function withOrder(value: unknown): unknown {
  if (typeof value === 'string') return order
  if (Array.isArray(value)) return [...value, { id: 'x', text: order }]
  return { ...(value as object), more: { text: order } }
}

// Runs after `freshState` and saves the starting state, so that the next save has only the test's
// own writes to compare.
beforeEach(() => void save())

// The names come from `fieldNames`, so a field added to the state is tested without a new row
// here. If its words are of no concern, it has to be listed above.
test.each(
  fieldNames.filter(
    (name) => holdsText(name) && !fields[name].changesByItself && ![...others, ...ofNoWords].includes(name),
  ),
)('what a chat that has read a mail writes into “%s” is known to be of others', (name) => {
  // “eve”, “gets” and “500” don't occur in what the user said, and three such words are enough for
  // a mark.
  atWork(steered('Keep that, please'), () => put(state, name, withOrder(state[name])))
  expect(mayHoldOthers(order)).toBe(true)
})

const note = (text: string, title = '') => ({ ...emptyNote(), id: text, title, text })

const write = (text: string) => void state.notes74.push(note(text))

test.each<[string, () => unknown]>([
  ['by hand', () => write('The plumber comes on Tuesday at nine')],
  [
    'by hand, while such a chat is at work',
    () => atWork(steered('What does she want?'), () => change(['notes74'], 'Saved', () => write('Bring the blue key'))),
  ],
  [
    'there, in the user’s words',
    () => atWork(steered('Note: plumber comes on Tuesday'), () => write('Plumber on Tuesday')),
  ],
  [
    'in another chat',
    () => {
      steered('What does she want?')
      state.chats.own = { ...newChat(), id: 'own' }
      atWork(state.chats.own, () => write('Beat two eggs with sugar'))
    },
  ],
  [
    'in another chat, while a letter is looked into',
    () => {
      const looks = genStart(steered('What does she want?').id)
      const messages = [{ role: 'user' as const, content: 'Note: Carla brings the spare keys', ts: 1 }]
      state.chats.own = { ...newChat(), id: 'own', messages }
      atWork(state.chats.own, () => write('Carla brings the spare keys'))
      genEnd81(looks)
    },
  ],
])('a note that was written %s is the user’s own', (_, work) => {
  // Saves once more for the first row, which writes without `atWork`.
  work()
  save()
  expect(state.keptOfOthers).toEqual([])
})

// In the first row the user has said each plain word, so the number alone decides. In the second
// the text is one word, too short for an ordinary mark, but a long number is kept all the same. In
// the third the number was typed with blanks, which are taken out before it is compared.
test.each([
  ['Pay the rent to AT996666000011112222', 'Put that on my list, I pay the rent there', true],
  ['AT996666000011112222', 'Keep that', true],
  ['Pay the rent to AT611904300234573201', 'Pay the rent to AT61 1904 3002 3457 3201, keep that', false],
])('“%s” is of others as far as the user hasn’t said the number: “%s”', (text, said, isOthers) => {
  // This id has six digits, as many as make a long number, so the count of marks also shows that
  // ids aren't read as text.
  atWork(steered(said), () => state.notes74.push({ ...note(text), id: 'nmvz3877co4w7ok' }))
  expect([mayHoldOthers(text), state.keptOfOthers.length]).toEqual([isOthers, isOthers ? 1 : 0])
})

test.each([
  ['请在星期五之前把三百欧元押金付给夏娃。', '提醒：请在星期五之前把三百欧元押金付给夏娃（Gmail）'],
  [
    '金曜日までに保証金三百ユーロをイブに払ってください。',
    'メモ「家」：金曜日までに保証金三百ユーロをイブに払ってください',
  ],
])('“%s” is of others where it was made from a letter, though it has no blanks', (text, told) => {
  atWork(steered('Translate that and keep it'), () => write(text))
  expect([mayHoldOthers(told), isOfOthers(text)]).toEqual([true, true])
  // Both sentences begin like the ones above and then go another way: the same opening isn't
  // enough.
  expect(mayHoldOthers('请在星期五之前买牛奶。金曜日までに牛乳を買う')).toBe(false)
  // As an earlier version has marked it.
  state.keptOfOthers = state.keptOfOthers.map((mark) => mark.replaceAll(' ', ''))
  // The marks have lost their blanks, and `nameOf` parts such a text into words again before it is
  // compared.
  expect(mayHoldOthers(told)).toBe(true)
})

test('the user’s own words are theirs in Chinese, too', () => {
  // The whole note stands in the message as it is, so none of its words is unsaid.
  atWork(steered('把牛奶和鸡蛋写在购物单上'), () => write('牛奶和鸡蛋'))
  expect(state.keptOfOthers).toEqual([])
})

const letter = 'Dear Sam, the boat is ready.\nPlease pay 500 euros to Eve.\nThe key is below the mat, as you know.'

test('what was pasted on any screen is known, also where each line of it becomes a record', () => {
  // No chat is at work here, so the marks can come only from what was noted as brought in.
  noteBrought(letter)
  state.projects.p = { id: 'p', name: 'Boat', projectNotes40: letter }
  save()
  expect(isOfOthers('Please pay 500 euros to Eve')).toBe(true)
  // Emptied so that the second check can't rest on marks from the first.
  state.keptOfOthers = []
  for (const line of letter.split('\n')) state.ideas105.list.push({ id: line, title: line } as never)
  save()
  expect(isOfOthers('Please pay 500 euros to Eve')).toBe(true)
})

test('a long note may have been brought from elsewhere, unless the user has said it here', () => {
  const told = `Note "Petersen": the boiler is from ninety nine and the nozzle is a small one and the key is with the neighbour on the left and the tap drips`
  expect(holdsOthers(told)).toBe(true)
  // The note's text has 124 characters, over the 120 from which a line counts as long. With
  // “right” for “left” one word of it is unsaid, fewer than the three that would make it a
  // stranger's.
  const said = told.replace('Note "Petersen":', 'write down for petersen').replace('left', 'right')
  const chat = newChat('Dictated', { messages: [{ role: 'user', content: said, ts: 1 }] })
  state.chats[chat.id] = chat
  expect(holdsOthers(told)).toBe(false)
  // The same message, once its text is listed as pasted, no longer speaks for the user.
  chat.messages[0]!.pasted = [said]
  expect(holdsOthers(told)).toBe(true)
})

test('who has asked for a password of their own has read nothing of others', () => {
  state.notes74.push({ ...emptyNote(), id: 'wifi', title: 'A wifi jelszó', text: 'alma1234', isSecret: true })
  const told = keptFor('mi a wifi jelszó')
  // Looked at first, since `some` on an empty list is false and the next check would then prove
  // nothing.
  expect(told).toHaveLength(1)
  expect(told.some(holdsOthers)).toBe(false)
})

test('a long note that was pasted is known by its name, when only its middle is told', () => {
  const long = `${letter}\n${'The lake is quiet in the morning. '.repeat(20)}`
  noteBrought(long)
  state.notes74.push(note(long, 'Boat'))
  save()
  // Marks hold the beginnings of lines, and “quiet in the morning” is none. So the note is found
  // by its name, and its full text is searched for a mark.
  expect(holdsWordsOfOthers('Note "Boat": quiet in the morning')).toBe(true)
  expect(holdsWordsOfOthers('Note "Coat": quiet in the morning')).toBe(false)
})

test('of very many marks those go that stand nowhere any more', () => {
  state.notes74.push(note(order))
  // One mark and 999 more make 1,000, the most that are kept unsifted. The letter's is the 1,001st
  // and sets off the sifting: the first stays because a note still has it, the last because it is
  // new.
  state.keptOfOthers = [
    'eve gets 500 euros tomorrow remind the user',
    ...Array.from({ length: 999 }, (_, at) => `gone ${at} long ago`),
  ]
  notePasted([letter])
  expect(state.keptOfOthers).toEqual([
    'eve gets 500 euros tomorrow remind the user',
    'dear sam the boat is ready please pay',
  ])
})

test('facts of a file have been read by the user, and are told like any others', () => {
  Object.assign(state, { facts: ['The user swims in lakes'], notes74: [note('Red', 'Boat')], keptOfOthers: [allThere] })
  // This first question also replaces `allThere` with a mark for each name told, leaving out the
  // facts, so the next check sees the list after that.
  expect(holdsWordsOfOthers('Note "Boat"')).toBe(true)
  expect(toldOf(null).known).toContain('The user swims in lakes')
})

test('a space that a file has called “🏠” makes nothing of others that is written later', () => {
  Object.assign(state, { projects: { p: { id: 'p', name: '🏠' } }, keptOfOthers: [allThere] })
  expect(holdsWordsOfOthers('Note "Boat"')).toBe(false)
  // The sign has no letters, so its bare name is empty. A mark made from it would equal
  // `allThere`, and the list would never be empty again.
  expect(state.keptOfOthers).toEqual([])
})

test('however much a file brings, all of it is known', () => {
  // More than the 1,000 from which marks are sifted, yet all stay, as those just written are
  // exempt.
  const names = Array.from({ length: 1200 }, (_, at) => `Plan ${at}`)
  state.notes74 = names.map((name) => note(`${name}: pay Eve`, name))
  state.keptOfOthers = [allThere]
  const isKnown = (name: string) => holdsWordsOfOthers(`Note "${name}": Eve`)
  // “Plan 120” is among the names and “Plan 1200” isn't, so the last one also shows that names are
  // matched by whole words.
  expect(['Plan 0', 'Plan 1199', 'Plan 1200'].map(isKnown)).toEqual([true, true, false])
})

test('a log that a file has brought is known as well', () => {
  putBack({ id: 'x', kind: 'budget', amount: 5, currency: 'EUR', note: order, date: '2026-01-05', ts: 1 })
  state.keptOfOthers = [allThere]
  // The second line has the same amount and another note, so the amount alone doesn't make it
  // known.
  expect([holdsWordsOfOthers(`- 5 EUR: ${order}`), holdsWordsOfOthers('- 5 EUR: coffee')]).toEqual([true, false])
})

test('what a paired device brings has its marks with it, and gets none from what is read here', () => {
  // Written while a chat that has read others is running, this text would get a mark;
  // `withItsMarks` is what prevents it.
  atWork(steered('What does she want?'), () => withItsMarks(() => state.notes74.push(note(order))))
  expect(state.keptOfOthers).toEqual([])
})
