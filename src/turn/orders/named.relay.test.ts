/*
 * Checks that an order which names one of several similar things changes that thing, or offers the
 * right ones to choose from. Each row of the table is laid out by `make`, the model is scripted
 * from the row by `ordering`, and the message is said while `answering` taps the questions that
 * come up. `kept` is taken before and after, and its differences, together with the apps changed
 * and the mails answered, are compared with the outcome in the row. The accounts are signed in to
 * once, and their state is put back before each row, which is why the order of the resets in the
 * loop matters.
 */
import 'fake-indexeddb/auto'
import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#builder/offers'
import '#connectors/offers'
import '#schedule/offers'
import { resolveAsk74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { fileStore20 } from '#files/store'
import { addFact } from '#memory/facts/facts'
import { emptyShelfRecord } from '#rules/builds/build-shelf'
import { emptyNote } from '#rules/records/life-records'
import { dayOf } from '#rules/time/calendar'
import { keepReminder } from '#schedule/reminders'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { closestTo } from '#turn/orders/own-words.fixture'
import { rowsIn, sampleOf } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Accounts, openAccounts, signIn } from '#understand/branches/accounts.fixture'
import { wishes } from '#wishes/table'
import { type Asked, isAnswering, isRouting, isUnderstanding } from '../../../tests/support/model-server'
import table from '../../wishes/named.tsv?raw'

// What a user has, with names that sound alike, and an order that names one of them as people do. The model repeats their words, so
// whatever goes wrong is the app's own. Half of it was written by somebody who knew no rule of it. `NAMED` names another table of the
// same form.

const around = wholeTurns()

type Row = [language: string, text: string, there: string, orders: string, outcome: string, before?: string]
const { NAMED: path } = process.env
const rows = sampleOf(rowsIn<Row>(path ? readFileSync(path, 'utf8') : table), path ? 1 : 2)

/**
 * Months count from zero here, so this is 12 December 2026, 14:10 local time.
 */
const now = new Date(2026, 11, 12, 14, 10).getTime()

/** "event Dentist Ruby @ Family 12-16 15:30" */
const form = /^(?<kind>\w+) (?<name>.*?)(?: @ (?<more>.*?) ?(?<time>\d\d-\d\d \d\d:\d\d)?)?$/
interface Thing {
  name: string
  /** Its place, its sender, or what it says. */
  more: string
  /**
   * With its year, as "2026-12-16 15:30". A thing without a time in the row has "2026-" alone, so
   * only makers that need no time may get one.
   */
  time: string
  /**
   * Differs for each thing of a row, as ids are built from it. The first thing is the newest, each
   * further one a millisecond older.
   */
  at: number
}

let accounts: Accounts

const makers: Readonly<Record<string, (thing: Thing) => unknown>> = {
  note: ({ name: title, more: text, at }) => state.notes74.push({ ...emptyNote(), id: `n${at}`, title, text, at }),
  fact: ({ name }) => addFact(name, { source: 'user', chatId: null }),
  file: ({ name, at }) => fileStore20.put(`f${at}`, { name, size: 5, text: 'text', status: 'ready' }),
  // Each app gets a chat of its own, whose title later tells two apps of the same name apart.
  app({ name, more, at }) {
    const chat = newChat(more)
    state.chats[chat.id] = chat
    const files = { fileBodies: { 'index.html': `<h1>${name}</h1>` }, files: ['index.html'] }
    state.jobShelf20.push({ ...emptyShelfRecord(), ...files, id: `a${at}`, name, at, chatId: chat.id })
  },
  // The time is cut by position: "2026-12-16 15:30" gives the day from its first ten characters,
  // and 15 and 30 from the eleventh on.
  reminder({ name: text, time }) {
    const [h, mi] = time.slice(11).split(':').map(Number)
    const rule = { kind: 'once', at: { ...dayOf(time.slice(0, 10))!, h: h!, mi: mi! } } as const
    return keepReminder({ text, kind: 'reminder', rule, chatId: null, extra: {} }, 'say')
  },
  // The time is written as UTC, and `kept` reads it back as UTC, so the zone of the machine
  // doesn't shift it.
  event({ name: summary, more: calendar, time, at }) {
    if (calendar) accounts.calendars.push(calendar)
    const start = { dateTime: `${time.replace(' ', 'T')}:00Z` }
    accounts.events.push({ id: `event_with_a_long_id_${at}`, summary, start, ...(calendar && { calendar }) })
  },
  mail({ name: subject, more, time, at }) {
    const from = `"${more}" <from${at}@lake.example>`
    accounts.mails.push({ id: `m${at}`, from, subject, text: 'Hello.', at: Date.parse(`${time.replace(' ', 'T')}Z`) })
  },
}

/**
 * Files still in the store are released first, or those of an earlier row would stand among the
 * things of this one. A thing that doesn't fit the form, or has a kind without a maker, throws
 * here.
 */
async function make(there: string): Promise<void> {
  for (const { id } of await fileStore20.listAll()) await fileStore20.releaseRef(id)
  for (const [place, one] of there.split(' ; ').entries()) {
    const { kind = '', name = '', more = '', time = '' } = form.exec(one)!.groups!
    await makers[kind]!({ name, more, time: `2026-${time}`, at: now - place })
  }
}

/** By its name, how each thing stands. */
async function kept(): Promise<Map<string, string>> {
  // A timestamp of 2026-12-16T15:30 becomes "12-16 15:30", the way times are written in the table.
  const timeOf = (at: string | number) => new Date(at).toISOString().slice(5, 16).replace('T', ' ')
  return new Map([
    ...state.notes74.map(({ title, text, trashed }) => [title, trashed ? 'gone' : text] as const),
    ...accounts.events.map(
      ({ summary, start }) => [summary, timeOf(`${String(Object.values(start)[0]).slice(0, 19)}Z`)] as const,
    ),
    ...(await fileStore20.listAll()).map(({ name }) => [name, 'there'] as const),
    ...schedulerMirrorRead20().map(
      ({ text = '', nextTs, done }) => [text, done ? 'gone' : timeOf(nextTs ?? 0)] as const,
    ),
  ])
}

/** "Dentist Ruby = 12-18 15:30" */
const changesOf = (before: Map<string, string>, after: Map<string, string>) =>
  [...new Set([...before.keys(), ...after.keys()])].flatMap((name) =>
    before.get(name) === after.get(name) ? [] : `${name} = ${after.get(name) ?? 'gone'}`,
  )

/** Says yes to whatever is to be done, and only notes between what it is to choose. */
function answering(asked: string[][]): () => void {
  // Only `Date` is faked, so this interval runs in real time and can answer a question while the
  // turn is still waiting for it.
  const timer = setInterval(() => {
    const {
      id,
      kind = '',
      buttons = [],
    } = openChat()?.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)?.confirm74 ?? {}
    if (!id) return
    const isChoice = kind.startsWith('which')
    if (isChoice) asked.push(buttons.map(({ label }) => label))
    // A choice is answered with "none", so that nothing is changed and only the labels count. Any
    // other question gets its first button.
    resolveAsk74(id, isChoice ? 'none' : buttons[0]!.id)
  }, 20)
  // Must be called once the turn is over, or the timer would go on answering in the next row.
  return () => clearInterval(timer)
}

const { PICKS = 'on' } = process.env

/**
 * Which of a list is meant, as somebody tells it who has understood the message. That is taken from the row, so what is tried is whether
 * the app asks and does as it is told, and no model's wit. `PICKS=off` has a model that never can tell: then words alone decide.
 */
function picking(question: string, outcome: string, order: string): string {
  if (!outcome) return closestTo(question, order)
  // From "? Dentist Ruby ; Dentist Rudi" come the two names, and from "Dentist Ruby = 12-18 15:30"
  // the name without its new time.
  const names = outcome
    .replace('? ', '')
    .split(' ; ')
    .map((one) => one.replace(/ = .*$/, ''))
  const lines = [...question.matchAll(/^(\d+)\. (.*)$/gm)]
  // A name that is on no numbered line drops out here. The count then falls short of the names,
  // and the answer is "none".
  const numbers = names.flatMap((name) => lines.find(([, , line = '']) => line.includes(name))?.[1] ?? [])
  // Whoever is asked about a single thing isn't sure that it is meant.
  const isSure = outcome !== '' && (names.length > 1 || !outcome.startsWith('?'))
  const isTold = PICKS === 'on' && isSure && numbers.length === names.length
  // Two names behind a question mark give "1 or 2", the same two without it "1 and 2". A single
  // name behind a question mark gives "none".
  return !isTold ? 'none' : numbers.join(outcome.startsWith('?') ? ' or ' : ' and ')
}

/** "library: the rota | delete" */
function ordering(order: string, outcome: string): void {
  const [, name = '', body = ''] = /^(\w+): (.*)$/.exec(order)!
  const columns = Object.keys(wishes.find((wish) => wish.name === name)!.told)
  const values = body.split(' | ')
  // Values go to columns by position: "the rota | delete" fills the first two columns of that
  // wish, and those left over are empty.
  const sorted = { wish: name, ...Object.fromEntries(columns.map((column, at) => [column, values[at] ?? ''])) }
  const reply = ({ messages }: Asked) => {
    // The last message is looked at before the rest, as the form of an order stays in the
    // conversation and would otherwise bring the same order again after it was done.
    const last = String(messages.at(-1)?.content)
    if (last.includes('[You order:')) return 'Yes.'
    if (last.includes('Which of these does the user mean by')) return picking(last, outcome, body)
    if (/\[Done: |Answer in words now/.test(last)) return 'All right.'
    // The order is only written where some message has shown its block. Until then the model asks
    // for more.
    const isTold = messages.some(({ content }) => String(content).includes(`\`\`\`${name}\n`))
    return isTold ? `\`\`\`${name}\n${body}\n\`\`\`` : '```more\nanything else\n```'
  }
  around.models.when(isAnswering, reply)
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isUnderstanding, { json: { orders: [sorted] } })
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now, shouldAdvanceTime: true }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['at home', {}],
  ['with a key', { MODEL_KEY: 'key' }],
])('what was named is what changes, with a model %s', { timeout: 300_000 }, async (_, settings) => {
  await around.connect({ TEST_SIGN_IN: 'on', ...settings })
  accounts = openAccounts(around.world)
  await signIn('gcal')
  await signIn('gmail')
  // Taken after both sign-ins and copied anew for each row, so no row can alter what the next one
  // starts with.
  const [connected, device] = [structuredClone(state.connectors76), Object.entries({ ...localStorage })]
  const wrong: string[] = []
  for (const [language, text, there, orders, outcome, before = ''] of rows) {
    around.startAnew()
    around.models.reset()
    // The faked clock goes on by itself, so it is set back for each row, or times relative to now
    // would drift.
    vi.setSystemTime(now)
    for (const [name, value] of device) localStorage.setItem(name, value)
    state.connectors76 = structuredClone(connected)
    // Only the lists are replaced. The object stays the same one, which the makers and `kept` read
    // from.
    Object.assign(accounts, { mails: [], sent: [], events: [], calendars: [] })
    await make(there)
    const changed: string[] = []
    // No app is built here: it is only noted which one was meant, with the title of its chat where
    // another app has the same name.
    late.iterateBuild38 = async (_, { jobId20, projectName = '' }) => {
      const { chatId } = state.jobShelf20.find(({ id }) => id === jobId20)!
      const isOnly = state.jobShelf20.filter(({ name }) => name === projectName).length === 1
      changed.push(isOnly ? projectName : `${projectName} @ ${state.chats[chatId!]!.title}`)
      return true
    }
    // An earlier message, written as "said => order", is played and agreed to first. What it
    // changed is cleared from both lists, and `first` is taken after it, so only the second
    // message is judged.
    if (before) {
      const [said = '', ordered = ''] = before.split(' => ')
      ordering(ordered, '')
      await around.agree(() => around.say(said))
      changed.length = 0
      accounts.sent.length = 0
    }
    ordering(orders, outcome)
    const first = await kept()
    const asked: string[][] = []
    const stop = answering(asked)
    const { content, options104 } = await around.say(text, before ? openChat()!.id : undefined).finally(stop)
    // An answer to a mail holds the id of that mail, which leads back to its subject.
    const answered = accounts.sent.map((mail) => accounts.mails.find(({ id }) => mail.includes(`<${id}@`))?.subject)
    const got = [...changesOf(first, await kept()), ...changed, ...answered]
    // "Timer yoga" is no "Timer", and before the subject of a mail stands who has sent it.
    const names = there.split(' ; ').map((one) => form.exec(one)!.groups!.name!)
    const inLabel = (label: string) => names.filter((name) => label.includes(name))
    // Labels come from the choice that was asked, else from the buttons below the answer. A label
    // that holds no name of the row is left out.
    const offered = (asked[0] ?? options104?.options.map(({ label }) => label) ?? []).flatMap(
      (label) => inLabel(label).sort((one, other) => other.length - one.length)[0] ?? [],
    )
    // An offer counts only where nothing was changed.
    const result = offered.length > 0 && got.length === 0 ? `? ${offered.sort().join(' ; ')}` : got.join(' ; ')
    const wanted = outcome.split(' ; ').sort()
    const isFine = outcome.startsWith('?')
      ? result === outcome
      : (result || 'nothing')
          .split(' ; ')
          .sort()
          .every((one, at) => `${one} = `.startsWith(`${wanted[at]} = `))
    // An outcome without a time accepts any change to that name, as "Dentist Ruby = 12-18 15:30"
    // begins with "Dentist Ruby = ". With a time, it has to be that very one.
    if (!isFine) wrong.push(`${language}: ${text} → ${result} (${content})`)
  }
  expect(wrong.length, wrong.join('\n')).toBe(0)
})
