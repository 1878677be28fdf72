/*
 * Takes sentences from a table through whole turns and compares all that the user has before and
 * after. The expected result of a row serves twice: orderOf makes from it what the model orders,
 * and isRight checks what the app has made of that. Since the model is right by construction, a
 * difference comes from the app. Each row builds its own list, fact and reminder first, and the
 * snapshot before is taken only after these.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { addFact } from '#memory/facts/facts'
import { lifeLog98List } from '#memory/log/life-log'
import { entryText, numberIn } from '#memory/log/life-sums'
import { liveNotes } from '#memory/notes/notes'
import { dayText, partsIn } from '#rules/time/calendar'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { rowsIn, sampleOf } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isAnswering, isRouting, isUnderstanding } from '../../../tests/support/model-server'
import table from '../../wishes/exact.tsv?raw'

// Each sentence with what has to be there afterwards: the right lines on the list, the right minute, and nothing else. The model
// orders just the right thing each time, so whatever goes wrong is the app's own. Written by somebody who knew no rule of it.

const around = wholeTurns()

type Row = [language: string, text: string, kinds: string, expected?: string]
const rows = sampleOf(rowsIn<Row>(table), 6)

/**
 * Months count from 0, so this is 12 December 2026, 14:10.
 */
const now = new Date(2026, 11, 12, 14, 10).getTime()
const titles: Readonly<Record<string, string>> = {
  ...{ en: 'Shopping list', de: 'Einkaufsliste', es: 'Lista de la compra', fr: 'Liste de courses' },
  ...{ it: 'Lista della spesa', pt: 'Lista de compras', zh: '购物清单' },
}

type Written = [wish: string, columns: Readonly<Record<string, string>>]

/** What a model that has understood the message orders. */
function orderOf(kind: string, expected: string, list: string): Written[] {
  // A “*” leaves the hour open: the order says 9:00, while isRight drops the “ *” and compares
  // only the day before it.
  const [time = '', what = ''] = expected.replace('*', '9:00').split(' | ')
  const things = expected.replaceAll('; ', ', ')
  const written: Readonly<Record<string, Written>> = {
    list: ['list', { list, way: 'add', what: things }],
    listoff: ['list', { list, way: 'remove', what: things }],
    task: ['list', { list: 'tasks', way: 'add', what: expected }],
    reminder: ['reminder', { time, what }],
    move: ['planned', { what: 'Feed the hens', way: 'move', time }],
    cancel: ['planned', { what: 'Feed the hens', way: 'delete', time: '' }],
  }
  if (kind === 'answer') return []
  // Kinds without an entry above, such as note, goal or log, are themselves the name of the wish
  // and need only the one column.
  return [written[kind] ?? [kind, { what: expected }]]
}

/**
 * The columns go out in the order in which orderOf writes them, so that order matters. Empty ones
 * at the end are cut: a cancel becomes “Feed the hens | delete”.
 */
const asBlock = ([wish, columns]: Written) =>
  `\`\`\`${wish}\n${Object.values(columns)
    .join(' | ')
    .replace(/[ |]+$/, '')}\n\`\`\``

/** All that the user has, by its kind. */
function kept() {
  const isList = (text: string) => text.startsWith('- ')
  const notes = liveNotes(state.notes74)
  // Hours and minutes get two digits, as “09:05”, and isRight compares from the start of the line,
  // so the table has to write them the same way.
  const timeOf = (at = 0) => {
    const { h, mi, ...day } = partsIn(at, userZone())
    return `${dayText(day)} ${[h, mi].map((part) => String(part).padStart(2, '0')).join(':')}`
  }
  // Everything becomes plain text, so that newIn can compare it. Lines lose their “- ” and their
  // capitals, and a log entry carries its id, so that a second one with the same figure still
  // counts as new.
  return {
    lists: notes.filter(({ text }) => isList(text)).map(({ title }) => title),
    lines: notes.flatMap(({ text }) => (isList(text) ? text.toLowerCase().replace(/^- /gm, '').split('\n') : [])),
    notes: notes.flatMap(({ title, text }) => (isList(text) || !text ? [] : `${title} ${text}`)),
    reminders: schedulerMirrorRead20().flatMap(({ done, nextTs, text }) =>
      done ? [] : `${timeOf(nextTs ?? 0)} | ${text}`,
    ),
    tasks: state.tracked104.list.map(({ title }) => title),
    goals: state.goals104.list.map(({ title }) => title),
    facts: state.facts.filter((fact) => !fact.startsWith('Preferred language')),
    log: lifeLog98List().map((entry) => `${numberIn(entry)} ${entryText(entry)} ${entry.note} ${entry.id}`),
  }
}
type Kept = ReturnType<typeof kept>

const newIn = (kind: keyof Kept, after: Kept, before: Kept) => after[kind].filter((one) => !before[kind].includes(one))
const holds = (text: string, words: string) =>
  words
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.toLowerCase().includes(word))

/** Whether there is just what was ordered. */
function isRight(kind: string, expected: string, after: Kept, before: Kept): boolean {
  const things = expected.split('; ')
  const [time = '', what = ''] = expected.replace(' *', '').split(' | ')
  const places: Readonly<Record<string, keyof Kept>> = {
    note: 'notes',
    task: 'tasks',
    goal: 'goals',
    remember: 'facts',
  }
  switch (kind) {
    case 'list':
      // The count catches extra lines: two things ordered and three new lines is wrong. A thing
      // that was on the list before is not new and would make the count too small.
      return (
        things.every((thing) => after.lines.includes(thing)) && newIn('lines', after, before).length === things.length
      )
    case 'listoff':
      return things.every((thing) => !after.lines.includes(thing))
    case 'reminder':
      return newIn('reminders', after, before).some((one) => one.startsWith(time) && holds(one, what))
    case 'move':
      // The setup leaves just one reminder, so a move that keeps the old one beside the new one
      // fails.
      return after.reminders.length === 1 && after.reminders[0]!.startsWith(time)
    case 'cancel':
      return !after.reminders.some((one) => one.endsWith('Feed the hens'))
    case 'forget':
      return after.facts.length < before.facts.length
    case 'log':
      // The space after the number keeps 5 from matching an entry of 50.
      return newIn('log', after, before).some((one) => one.startsWith(`${Number.parseFloat(expected)} `))
    case 'answer':
      return JSON.stringify(after) === JSON.stringify(before)
    default:
      return newIn(places[kind]!, after, before).some((one) => holds(one, expected))
  }
}

// Only Date is faked, so whatever waits on a timer goes on. The clock still runs along with real
// time, which is why each row sets it back.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now, shouldAdvanceTime: true }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['at home', {}],
  ['with a key, which sorts each message first', { MODEL_KEY: 'key' }],
])('what people say ends exactly right, with a model %s', { timeout: 900_000 }, async (_, settings) => {
  await around.connect(settings)
  const wrong: string[] = []
  for (const [language, text, kinds, expected = ''] of rows) {
    around.startAnew()
    around.models.reset()
    vi.setSystemTime(now)
    const parts = expected.split(' || ')
    const list = titles[language]!
    state.notes74 = []
    addFact('The user is allergic to penicillin', { source: 'user', chatId: null })
    await around.say(`${list}: oats, tea, soap`)
    await around.say('remind me tomorrow at 8 to feed the hens')
    const before = kept()
    // Kinds and results are paired by their place: the second kind after “ + ” belongs to the
    // second part after “ || ”.
    const all = kinds.split(' + ')
    const orders = all.flatMap((kind, at) => orderOf(kind, parts[at] ?? '', list))
    const json =
      orders.length > 0 ? { orders: orders.map(([wish, columns]) => ({ wish, ...columns })) } : { intent: 'chat' }
    // The same orders are ready as blocks in an answer and as JSON for the understanding call, so
    // the row gets them whichever way the app asks.
    around.models.when(isAnswering, (asked) => answerTo(asked, orders))
    around.models.when(isRouting, { json: { intent: orders.length > 0 ? 'unsure' : 'chat' } })
    around.models.when(isUnderstanding, { json })
    const { content } = await around.agree(() => around.say(text))
    const after = kept()
    const isAll = all.every((kind, at) => isRight(kind, parts[at] ?? '', after, before))
    // A new list title is wrong for every kind: things belong on the list that is there, not on a
    // second one.
    if (!isAll || newIn('lists', after, before).length > 0)
      wrong.push(`${language}: ${text} → ${content}\n      ${JSON.stringify(after)}`)
    state.currentChatId = null
  }
  // One row in forty may fail: with 80 rows that is two, with fewer than 40 none.
  expect(wrong.length, wrong.join('\n')).toBeLessThanOrEqual(rows.length / 40)
})

/** Also to the question whether it means an order. */
function answerTo({ messages }: Asked, orders: readonly Written[]): string {
  const last = String(messages.at(-1)?.content)
  const [, meant] = /\[You order: (\w+)/.exec(last) ?? []
  // Asked whether an order was meant, the model agrees only to wishes of this row. Once something
  // is reported done it must stop ordering, or the same blocks would come again.
  if (meant) return orders.some(([wish]) => wish === meant) ? 'Yes.' : 'No.'
  return orders.length === 0 || /\[Done: |Answer in words now/.test(last)
    ? 'All right.'
    : orders.map(asBlock).join('\n')
}
