import { appendFileSync, readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#agents/offers'
import '#browser/offers'
import '#builder/offers'
import '#connectors/offers'
import '#documents/offers'
import '#schedule/offers'
import '#settings/offers'
import '#studio/offers'
import '#voice/offers'
import { resolveAsk74 } from '#chats/ask-once'
import { quietWork } from '#core/in-quiet'
import type { Message } from '#core/records'
import { openChat, state } from '#core/state'
import { userZone } from '#core/zone'
import { fileStore20 } from '#files/store'
import { lifeLog98List } from '#memory/log/life-log'
import { entryText, numberIn } from '#memory/log/life-sums'
import { liveNotes } from '#memory/notes/notes'
import { dayText, partsIn } from '#rules/time/calendar'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { schedulerPoll20 } from '#schedule/tell-what-is-due'
import { closestTo } from '#turn/orders/own-words.fixture'
import { isWhole, sampleOf } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isQuestion } from '#wishes/answers'
import { wishes } from '#wishes/table'
import {
  type Asked,
  isAnswering,
  isForTitles,
  isLearning,
  isRouting,
  isUnderstanding,
} from '../../tests/support/model-server'
import table from '../wishes/conversations.txt?raw'

// Short conversations with what has to be there after them: "done" when a reminder has come, "and last week?", "no, 21". The model
// orders just the right thing each time, so whatever goes wrong is the app's own. Written by people who knew no rule of it.
// `CONVERSATIONS` names another table of the same form. `TELL` names a file for all that is said and kept, message by message, as its
// user would see it: for whole days that somebody lives with the app. There only what stands behind `*` is pressed.

const around = wholeTurns()

const { CONVERSATIONS: path, TELL: protocol } = process.env
const all = (path ? readFileSync(path, 'utf8') : table).split(/^= /m).slice(1)
const conversations = sampleOf(
  all.map((text) => text.trim().split('\n')),
  18,
)

const begin = '2026-12-12 14:10'
const moment = (text: string) => new Date(text.replace(' ', 'T')).getTime()
const pause = (ms: number) => new Promise((next) => setTimeout(next, ms))

/** What the user says, presses and attaches, with what a model that has understood it orders, answers and learns. */
interface Said {
  text: string
  presses: string[]
  files: File[]
  orders: [wish: string, columns: string[]][]
  answer: string
  facts: { fact: string; quote: string; former: string }[]
}

/** All that the user has, by its kind, a line for each thing. */
function kept(): Readonly<Record<string, readonly string[]>> {
  const notes = liveNotes(state.notes74)
  const isList = ({ text }: { text: string }) => text.startsWith('- ')
  const timeOf = (at: number) => {
    const { h, mi, ...day } = partsIn(at, userZone())
    return `${dayText(day)} ${[h, mi].map((part) => String(part).padStart(2, '0')).join(':')}`
  }
  return {
    reminder: schedulerMirrorRead20().flatMap(({ done, delivered, nextTs, name, text }) =>
      done || delivered || !nextTs ? [] : `${timeOf(nextTs)} ${name ?? ''} ${text ?? ''}`,
    ),
    list: notes.filter(isList).map(({ title, text }) => `${title}: ${text.replace(/^- (?:\[.\] )?/gm, '')}`),
    note: notes.filter((note) => !isList(note)).map(({ title, text }) => `${title} ${text}`),
    log: lifeLog98List().map((entry) => `${numberIn(entry)} ${entryText(entry)} ${entry.note}`),
    task: state.tracked104.list.filter(({ status }) => status !== 'done').map(({ title, due }) => `${title} ${due}`),
    goal: state.goals104.list.map((goal) => JSON.stringify(goal)),
    idea: state.ideas105.list.map((idea) => JSON.stringify(idea)),
    fact: state.facts,
  }
}

const holds = (text: string, words: string) =>
  words
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.toLowerCase().includes(word))

/** Whether a line of what is kept is the one that is wanted: "2026-12-13 09:00 vitamins", "groceries: milk; eggs". */
function isMeant(kind: string, line: string, wanted: string): boolean {
  if (kind === 'reminder') {
    const [, at = '', what = ''] = /^(\S+ (?:\d\d:\d\d|\*)) ?(.*)$/.exec(wanted) ?? []
    return line.startsWith(at.replace('*', '')) && holds(line, what)
  }
  if (kind === 'list') {
    const [[name = '', things = ''], [title = '', lines = '']] = [wanted.split(': '), line.split(': ')]
    const sorted = (text: string, between: string) => text.toLowerCase().split(between).sort().join('\n')
    return holds(title, name) && sorted(lines, '\n') === sorted(things, '; ')
  }
  if (kind === 'log') return Number.parseFloat(line) === Number.parseFloat(wanted)
  return holds(line, wanted)
}

/** Writes down what is new in the open chat and among all that is kept. */
function teller(): (said: string) => void {
  if (!protocol) return () => {}
  const shown = new Map<string, string>()
  let before: readonly string[] = []
  return (said) => {
    const lines = [`\n${said}`]
    for (const { id, role, content, confirm74 } of openChat()?.messages ?? []) {
      const buttons = confirm74?.resolved ? [] : (confirm74?.buttons ?? []).map(({ label }) => `[${label}]`)
      const text = [content, ...buttons].join(' ').trim()
      if (role !== 'user' && shown.get(id!) !== text) lines.push(`    ${text.replaceAll('\n', '\n    ')}`)
      shown.set(id!, text)
    }
    const now = Object.entries(kept()).flatMap(([kind, all]) =>
      all.map((line) => `${kind} ${line.replaceAll('\n', '; ')}`),
    )
    lines.push(...before.filter((line) => !now.includes(line)).map((line) => `  - ${line}`))
    lines.push(...now.filter((line) => !before.includes(line)).map((line) => `  + ${line}`))
    before = now
    appendFileSync(protocol, `${lines.join('\n')}\n`)
  }
}

/** Presses what the user presses while the app works. What nobody presses stays open, and the next message comes before it. */
async function pressAll(presses: string[], over: { now: boolean }): Promise<void> {
  for (let waited = 0; !over.now && (waited < 1500 || presses.length > 0); waited += 100) {
    await pause(100)
    const { id, buttons = [] } =
      openChat()?.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)?.confirm74 ?? {}
    if (!id) waited = 0
    const button = buttons.find(({ label }) => label.includes(presses[0] ?? '\n'))
    if (id && button) resolveAsk74(id, button.id)
    if (button) presses.shift()
  }
}

/** Plays one, and tells what is wrong in the end. */
async function play([, ...lines]: readonly string[]): Promise<string[]> {
  const faults: string[] = []
  const named: string[] = []
  let chatId: string | undefined
  let next: Said | null = null
  /** What the app has said last, and what the model was told before that. */
  let [answer, told] = ['', '']
  let former: Said | null = null
  const tell = teller()

  const say = async () => {
    if (!next) return
    const said = next
    next = null
    around.models.reset()
    orderAs(said, former)
    former = said
    const silence = pause(9000).then((): Partial<Message> => ({ content: 'NO ANSWER' }))
    const over = { now: false }
    const turn = around.say(said.text, chatId, said.files).finally(() => {
      over.now = true
    })
    const asked = protocol ? pressAll(said.presses, over).then(() => openChat()!.messages.at(-1)!) : silence
    const { content, shownNote } = await Promise.race([turn, asked, silence])
    // A code stands on a card below the answer, which reads it from its note.
    answer = [content, state.notes74.find(({ id }) => id === shownNote)?.text].filter(Boolean).join('\n')
    chatId = openChat()?.id
    told = JSON.stringify(around.models.asked.filter(isAnswering).map(({ messages }) => messages))
    // What is learnt comes after the answer.
    for (let calm = 0; calm < 3; ) {
      await pause(60)
      calm = quietWork() || (state.pendingFacts87.length > 0 && openQuestions().length === 0) ? 0 : calm + 1
    }
    tell(`> ${said.text}`)
  }

  const check = (wanted: string) => {
    const [kind = '', ...words] = wanted.split(' ')
    const rest = words.join(' ')
    if (kind === 'tells') return holds(answer + told, rest) || faults.push(`can't tell ${rest}`)
    if (kind === 'says') return holds(answer, rest) || faults.push(`doesn't say ${rest}`)
    const [what = '', ...of] = words
    if (kind === 'no' && what === 'says') return holds(answer, of.join(' ')) && faults.push(`says ${of.join(' ')}`)
    if (kind === 'no') {
      const there = kept()[what]!.filter((line) => holds(line, of.join(' ')))
      return there.length > 0 && faults.push(`has ${what} ${there.join(' / ')}`)
    }
    named.push(kind)
    const lines = kept()[kind]!
    return lines.some((line) => isMeant(kind, line, rest)) || faults.push(`lacks ${wanted}; has ${lines.join(' / ')}`)
  }

  for (const line of lines) {
    const [sign, rest] = [line[0], line.slice(2)]
    if (sign === '!') {
      const [wish = '', ...columns] = rest.split(' | ')
      next?.orders.push([wish, wish === 'list' ? columns.map((column) => column.replaceAll('; ', ', ')) : columns])
    } else if (sign === '~') next!.answer = rest
    else if (sign === '*') next!.presses.push(rest)
    else if (sign === '&') {
      const [name = '', ...text] = rest.split(' | ')
      next!.files.push(new File([text.join(' | ').replaceAll('\\n', '\n')], name, { type: 'text/plain' }))
    } else if (sign === '?') {
      const [fact = '', quote = '', former = ''] = rest.split(' | ')
      next?.facts.push({ fact, quote, former })
    } else {
      await say()
      if (sign === '>') next = { text: rest, presses: [], files: [], orders: [], answer: '', facts: [] }
      else if (sign === '#') [chatId, state.currentChatId] = [undefined, null]
      else if (sign === '@') await setClock(moment(rest)).then(() => tell(`@ ${rest}`))
      else if (sign === '.') check(rest)
    }
  }
  await say()
  // These are all that there are.
  for (const kind of ['reminder', 'log']) {
    const count = named.filter((one) => one === kind).length
    const lines = kept()[kind]!
    if (count > 0 && lines.length > count) faults.push(`has more than that: ${lines.join(' / ')}`)
  }
  return faults.length > 0 ? [...faults, `the last answer: ${answer.slice(0, 150)}`] : []
}

const areAlike = (one: string, other: string): boolean =>
  (one.toLowerCase().match(/[\p{L}\d]{4,}/gu) ?? []).some((word) => other.toLowerCase().includes(word))

/** What comes due until then comes, each at its time. */
async function setClock(until: number): Promise<void> {
  const due = schedulerMirrorRead20().flatMap(({ nextTs }) => (nextTs && nextTs < until ? nextTs + 1000 : []))
  for (const at of [...due, until].sort((one, other) => one - other)) {
    if (at < Date.now()) continue
    vi.setSystemTime(at)
    await endQuestions()
    await schedulerPoll20(openChat() ?? null)
    await pause(60)
  }
}

const openQuestions = () =>
  Object.values(state.chats).flatMap(({ messages }) => messages.filter(({ confirm74 }) => confirm74?.resolved === ''))

/** They end after ten minutes, for which a test doesn't wait. */
async function endQuestions(before: number = Date.now() - 600_000): Promise<void> {
  const open = openQuestions().filter(({ ts = 0 }) => ts < before)
  for (const { confirm74 } of open) resolveAsk74(confirm74!.id, '')
  if (open.length > 0) await pause(300)
}

/** A model that orders what it should, in its answers as well as when it sorts messages. */
function orderAs(now: Said, former: Said | null): void {
  const { text, orders, facts } = now
  // A quick model is told of what is seldom said, too.
  const columnsOf = (wish: string) => {
    const { told = {}, more = {} } = wishes.find(({ name }) => name === wish) ?? {}
    return Object.keys({ ...told, ...more })
  }
  const json = orders.map(([wish, columns]) => ({
    wish,
    ...Object.fromEntries(columnsOf(wish).map((column, at) => [column, columns[at] ?? ''])),
  }))
  const reply = ({ messages }: Asked) => {
    const last = String(messages.at(-1)?.content)
    // What has waited for a yes goes on once this message comes, and asks about the one before.
    const isOfFormer = former !== null && last.includes(former.text) && !last.includes(now.text)
    const { text, orders, answer } = isOfFormer ? former : now
    const words = answer || 'All right.'
    const [, meant] = /\[You order: (\w+)/.exec(last) ?? []
    // All of it is done, unless only a part of the message is asked about.
    if (last.includes(`${text}.\n`) && last.includes('reply “no answer”')) return answer || 'no answer'
    // "Was it to save anything?"
    if (last.includes('[You want to answer')) return orders.length > 0 ? 'Yes.' : 'No.'
    if (meant) return orders.some(([wish]) => wish === meant) ? 'Yes.' : 'No.'
    // "How do I change the code?", beside what the app has done by its words alone
    const [rest = ''] = last.split('\n').slice(-1)
    const isOfRest = ([, columns]: (typeof orders)[number]) => areAlike(columns.join(' '), rest)
    const isAskedBeside = !last.includes(text) && text.includes(rest) && isQuestion(rest) && !orders.some(isOfRest)
    if (orders.length === 0 || isAskedBeside || /\[Done: |Answer in words now|Answer this alone/.test(last))
      return words
    // What isn't in the short menu is asked for first.
    const menu = messages.map(({ content }) => String(content)).join('\n')
    const isMissing = orders.some(([wish]) => !menu.includes(`\`\`\`${wish}\n`))
    const asksForMore = isMissing && menu.includes('```more') && !menu.includes('```more\nall')
    if (asksForMore) return '```more\nall\n```'
    return orders.map(([wish, columns]) => `\`\`\`${wish}\n${columns.join(' | ')}\n\`\`\``).join('\n')
  }
  around.models.when(isLearning, ({ question }) => {
    const known = [...question.matchAll(/^(\d+)\. (.*)$/gm)]
    const placesOf = (former: string) =>
      known.flatMap(([, place, text]) => (former && text!.includes(former) ? Number(place) : []))
    return { json: facts.map(({ former, ...fact }) => ({ ...fact, replaces: placesOf(former) })) }
  })
  around.models.when(isAnswering, reply)
  around.models.when(({ question }) => question.includes('as it reads now'), orders.at(-1)?.[1].at(-1) ?? '')
  around.models.when(
    ({ question }) => question.includes('Which of these does the user mean by'),
    ({ question }) => closestTo(question, wordsMeant(question, text, orders)),
  )
  // Whoever has read the answer alone has much the same name for it.
  const names = orders.map(([, columns]) =>
    columns.reduce((one, other) => (/\p{L}/u.test(other) && other.length > one.length ? other : one), ''),
  )
  around.models.when(isForTitles, names.join('\n'))
  around.models.when(isRouting, { json: { intent: orders.length > 0 ? 'unsure' : 'chat' } })
  around.models.when(isUnderstanding, { json: orders.length > 0 ? { orders: json } : { intent: 'chat' } })
}

/** "It" is what the model has in mind, and any other name is known by what the user has said of it: no list for Dad is meant by one for Mum. */
function wordsMeant(question: string, text: string, orders: Said['orders']): string {
  const [, name = ''] = /mean by “([^”]*)”/.exec(question) ?? []
  if (name === 'it') return orders.map(([, [first]]) => first).join(' ')
  const words: readonly string[] = name.toLowerCase().match(/[\p{L}\d]{4,}/gu) ?? []
  return words.filter((word) => text.toLowerCase().includes(word)).join(' ') || name
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: moment(begin), shouldAdvanceTime: true }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['at home', {}],
  ['with a key, which sorts each message first', { MODEL_KEY: 'key' }],
])('conversations end as they were meant, with a model %s', { timeout: 1_800_000 }, async (model, settings) => {
  await around.connect(settings)
  around.keepsRead = !protocol
  const wrong: string[] = []
  for (const conversation of conversations) {
    around.startAnew()
    // Of two letters called “brief.txt” nobody could tell whose number was kept.
    await fileStore20.clearAll()
    // Another page, which knows nothing of what the one before could undo.
    window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
    vi.setSystemTime(moment(begin))
    if (protocol) appendFileSync(protocol, `\n═══ ${conversation[0]}, ${model}\n`)
    const faults = await (protocol ? play(conversation) : around.agree(() => play(conversation)))
    if (faults.length > 0) {
      wrong.push(`${conversation[0]}\n    ${faults.join('\n    ')}`)
      // Of all rows, each that is wrong is to be seen at once, however few they are.
      if (isWhole) console.warn(wrong.at(-1))
    }
    await endQuestions(Number.POSITIVE_INFINITY)
    state.currentChatId = null
  }
  expect(wrong.length, wrong.join('\n')).toBeLessThanOrEqual(conversations.length / (isWhole ? 20 : 10))
})
