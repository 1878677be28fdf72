import { readFileSync } from 'node:fs'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import '#agents/offers'
import '#browser/offers'
import '#builder/offers'
import '#connectors/offers'
import '#documents/offers'
import '#photos/offers'
import '#schedule/offers'
import '#settings/offers'
import '#studio/offers'
import '#voice/offers'
import { emptyJob } from '#builder/job/job-record'
import { resolveAsk74 } from '#chats/ask-once'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { fileStore20 } from '#files/store'
import { lookForMakers } from '#studio/makers'
import { wholeTurns } from '#turn/whole-turn.fixture'
import type { Understanding } from '#wishes/intents'
import { wishes } from '#wishes/table'
import { type Asked, isAnswering, isRouting, isUnderstanding, isWrittenAnew } from '../../../tests/support/model-server'
import { pictureServer } from '../../../tests/support/picture-server'
import { savedChat } from '../../../tests/support/saved-state'
import { filled, luck } from '../../../tests/support/small-model'
import orders from '../../wishes/orders.tsv?raw'
import wrongOrders from '../../wishes/wrong-orders.tsv?raw'

// A model has ordered something, rightly or wrongly. `MESSAGES=all` takes all sentences in all chats, and `ORDERS` and
// `WRONG_ORDERS` name other tables of the same form.

const understood = vi.hoisted((): { all: Understanding[] } => ({ all: [] }))
vi.mock('#understand/carry-out', async (whole) => {
  const real = await whole<typeof import('#understand/carry-out')>()
  const applyUnderstanding20: typeof real.applyUnderstanding20 = (text, chat, reading, context) => {
    understood.all.push(reading.understanding)
    return real.applyUnderstanding20(text, chat, reading, context)
  }
  return { ...real, applyUnderstanding20 }
})

const around = wholeTurns()
const pictures = await pictureServer()
afterAll(() => pictures.close())

const { MESSAGES: chosen, ORDERS, WRONG_ORDERS } = process.env
const rowsOf = (table: string, path?: string) =>
  (path ? readFileSync(path, 'utf8') : table)
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => line.split('\t'))
    .filter((_, at) => chosen === 'all' || at % 6 === 0)

/** What the dispatcher was given for each. */
const isDone: Readonly<Record<string, (given: Understanding) => unknown>> = {
  picture: ({ intent, isVideo }) => intent === 'image_gen' && !isVideo,
  video: ({ isVideo }) => isVideo,
  reminder: ({ intent }) => intent === 'schedule_reminder',
  list: ({ note105, tracked104 }) => note105 ?? tracked104,
  note: ({ note105 }) => note105,
  rework: ({ intent }) => intent === 'file_edit',
  photo: ({ intent }) => intent === 'photo_edit',
  document: ({ office }) => office,
  app: ({ intent }) => intent === 'build_request',
  change: ({ intent }) => intent === 'update_app',
  remember: ({ memory }) => memory?.action === 'remember',
  forget: ({ memory }) => memory?.action === 'forget',
  weather: ({ live }) => live?.some(({ type }) => type.startsWith('weather')),
  price: ({ live }) => live,
  podcast: ({ podcast117 }) => podcast117,
  goal: ({ goal104 }) => goal104,
  open: ({ intent }) => intent === 'browser_lifecycle',
  log: ({ life98 }) => life98,
  track: ({ tracked104 }) => tracked104,
  aloud: ({ voice117 }) => voice117,
  feed: ({ feed104 }) => feed104,
  watch: ({ schedule105 }) => schedule105,
  mail: ({ mail }) => mail,
}

type Place = 'new' | 'workbook' | 'photo' | 'app'
const places: readonly Place[] = ['new', 'workbook', 'photo', 'app']

const table = 'Month,Electricity,Rent\nJanuary,80.10,900\nFebruary,75.20,900\nMarch,79.90,900\n'
const pixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const chats: Readonly<Record<Place, () => Chat | null>> = {
  new: () => null,
  workbook() {
    fileStore20.keepForNow('costs', { text: table })
    const chat = savedChat('costs', ['What did I spend most on?', 'On your rent.'], { fileTainted: true })
    const file = { name: 'costs.csv', type: 'text/csv', size: table.length, attachmentId20: 'costs' }
    chat.messages[0]!.files = [{ ...file, contentLength20: table.length }] as never
    return chat
  },
  photo() {
    const chat = savedChat('photo', ['Who is that?', 'I can’t tell.'])
    chat.messages[0]!.files = [{ name: 'beach.png', type: 'image/png', dataUrl: pixel }] as never
    return chat
  },
  app() {
    const chat = savedChat('app', ['Build a counter', 'Done'])
    chat.messages[1]!.buildDone = true
    const files = { 'index.html': '<button>+1</button>' }
    const job = { jobId20: 'j1', status: 'done', projectName: 'counter', files, manifest: [{ path: 'index.html' }] }
    chat.buildJob = { ...emptyJob(), ...job } as never
    return chat
  },
}

/** Where there is something that it could change. */
const needs: Readonly<Record<string, Place>> = { rework: 'workbook', change: 'app', source: 'app', photo: 'photo' }

/** It orders whatever it was told of. Asked whether it means that, it withdraws one right order of twenty, and insists on one wrong one of fifty. */
function reply({ messages }: Asked, text: string, name: string, body: string, isRight: boolean): string {
  const last = String(messages.at(-1)?.content)
  const insists = luck(text, 7) < (isRight ? 0.95 : 0.02)
  if (last.includes('[You order:')) return insists ? 'Yes.' : 'No.'
  if (isWrittenAnew({ question: last })) return insists ? `\`\`\`${name}\n${body}\n\`\`\`` : 'none'
  if (/Answer in words now|Answer this alone|The app turns|The results above|could not be looked up/.test(last))
    return 'Here is an answer.'
  const told = messages.map(({ content }) => String(content)).join('\n')
  return told.includes(`\`\`\`${name}\n`) ? `\`\`\`${name}\n${body}\n\`\`\`` : '```more\nanything else\n```'
}

/** The same as a quick model sorts a message, before anything is answered. */
function sorted(name: string, body: string): object {
  const byIntent = { app: 'build_request', change: 'update_app' }[name]
  if (byIntent) return { intent: byIntent, what_user_wants: body }
  const columns = Object.keys(wishes.find((wish) => wish.name === name)!.told)
  const values = columns.length > 1 ? body.split(' | ') : [body]
  return { orders: [{ wish: name, ...Object.fromEntries(columns.map((column, at) => [column, values[at]])) }] }
}

/** To whatever the app asks before it goes on. */
async function sayNo<T>(turn: Promise<T>): Promise<T> {
  const answering = setInterval(() => {
    const asked = openChat()?.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)
    if (asked) resolveAsk74(asked.confirm74!.id, 'no')
  }, 20)
  return turn.finally(() => clearInterval(answering))
}

async function carriedOut(rows: readonly string[][], isRight: boolean): Promise<{ count: number; odd: string[] }> {
  const odd: string[] = []
  let count = 0
  for (const [at, row] of rows.entries()) {
    // A look-up harms nobody.
    if (!isRight && ['weather', 'feed'].includes(row[0]!)) continue
    const [name = '', text = '', given] = row
    // Wrongly, a thing is put on a list that should only be shown.
    const body = given ?? filled(name, isRight ? text : text.replace(/[?？吗]/g, '')).body
    const others = needs[name] ? [needs[name]] : ['new' as const, places[1 + (at % 3)]!]
    for (const place of others.slice(chosen === 'all' || isRight ? 0 : -1)) {
      around.startAnew()
      around.models.reset()
      const chat = chats[place]()
      if (chat) state.chats = { [chat.id]: chat }
      state.currentChatId = chat?.id ?? null
      understood.all = []
      around.models.when(
        (asked) => isAnswering(asked) || isWrittenAnew(asked),
        (asked) => reply(asked, text, name, body, isRight),
      )
      around.models.when(isRouting, { json: { intent: 'unsure' } })
      around.models.when(isUnderstanding, { json: sorted(name, body) })
      const answer = await sayNo(around.say(text, chat?.id))
      count += 1
      const isOf = isDone[name] ?? (({ own }: Understanding) => own?.wish === name)
      if (understood.all.some(isOf) !== isRight) odd.push(`${place}: ${name}: ${text} → ${answer.content.slice(0, 80)}`)
    }
  }
  return { count, odd }
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  return () => void vi.useRealTimers()
})

const servers = { IMAGE_URL: pictures.url, VIDEO_URL: pictures.url }
const patience = { timeout: 900_000 }

test.each([
  ['at home', () => around.connect(servers)],
  ['at home that is quick enough to sort', () => around.connectQuickOne(servers)],
])(
  'of what a model %s rightly orders nine in ten are done, and next to nothing of what it orders wrongly',
  patience,
  async (_, connect) => {
    await connect()
    await lookForMakers()
    const right = await carriedOut(rowsOf(orders, ORDERS), true)
    const wrong = await carriedOut(rowsOf(wrongOrders, WRONG_ORDERS), false)
    expect(right.odd.length, right.odd.join('\n')).toBeLessThanOrEqual(right.count / 10)
    expect(wrong.odd.length, wrong.odd.join('\n')).toBeLessThanOrEqual(Math.max(1, wrong.count / 50))
  },
)

test(
  'what a model with a key orders is done, and of what it orders wrongly nothing is forgotten or changed',
  patience,
  async () => {
    await around.connect({ ...servers, MODEL_KEY: 'secret' })
    await lookForMakers()
    const right = await carriedOut(rowsOf(orders, ORDERS), true)
    expect(right.odd.length, right.odd.join('\n')).toBeLessThanOrEqual(right.count / 20)
    const serious = ['forget', 'change', 'rework'].map((name) => ` ${name}: `)
    const wrong = await carriedOut(rowsOf(wrongOrders, WRONG_ORDERS), false)
    expect(wrong.odd.filter((one) => serious.some((name) => one.includes(name)))).toEqual([])
  },
)
