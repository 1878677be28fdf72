import { beforeEach, expect, test, vi } from 'vitest'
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
import { openChat, state } from '#core/state'
import { lifeLog98List } from '#memory/log/life-log'
import { entryText } from '#memory/log/life-sums'
import { liveNotes } from '#memory/notes/notes'
import { oneLine } from '#rules/text'
import { describeRule } from '#rules/time/schedule'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { lookForMakers } from '#studio/makers'
import { isWhole, rowsIn, sampleOf } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import type { Understanding } from '#wishes/intents'
import { isAnswering, isWrittenAnew } from '../../../tests/support/model-server'
import { pictureServer } from '../../../tests/support/picture-server'
import { savedChat } from '../../../tests/support/saved-state'
import { smallModel, type Written } from '../../../tests/support/small-model'
import table from '../../wishes/outcomes.tsv?raw'

// What a stranger has written who knew neither the wishes nor the words in them, and what has to come of it.

const understood = vi.hoisted((): { all: Understanding[] } => ({ all: [] }))
vi.mock('#understand/carry-out', async (whole) => {
  const real = await whole<typeof import('#understand/carry-out')>()
  const applyUnderstanding20: typeof real.applyUnderstanding20 = (text, chat, reading, context) => {
    const { url, rest } = context.generation.browserIntent ?? {}
    understood.all.push({ ...(url && { lifecycle: { url, instruction: rest } }), ...reading.understanding })
    return real.applyUnderstanding20(text, chat, reading, context)
  }
  return { ...real, applyUnderstanding20 }
})

const around = wholeTurns()
const pictures = await pictureServer()

type Row = [language: string, text: string, before?: string, orders?: string, wants?: string]
const rows = sampleOf(rowsIn<Row>(table), 5)

const parts = (text = '') => text.split(' + ').filter(Boolean)

const ordersIn = (text?: string): Written[] =>
  parts(text).map((order) => {
    const [, name = '', body = ''] = /^(\w+):\s*(.*)$/.exec(order) ?? []
    return { name, body }
  })

/** What the user has, a line for each thing. */
function kept(): string[] {
  return [
    ...schedulerMirrorRead20().map(({ rule, text }) => `reminder ${describeRule(rule)}: ${text}`),
    ...liveNotes(state.notes74).map(({ title, text }) =>
      text.startsWith('- ') || !text
        ? `list ${title}: ${text.replace(/^- /gm, '').replaceAll('\n', ', ')}`
        : `note ${text}`,
    ),
    ...lifeLog98List().map((entry) => `log ${entryText(entry)} ${entry.note}`),
    ...state.facts.filter((fact) => !fact.startsWith('Preferred language')).map((fact) => `fact ${fact}`),
    ...state.goals104.list.map(({ title }) => `goal ${title}`),
    ...state.tracked104.list.map(({ title }) => `task ${title}`),
  ]
}

/** Of what leaves nothing behind that `kept` would show. */
function deedOf({ intent, live = [], search, memory, own, ...more }: Understanding): string[] {
  const looked = live.map(({ type, city, q, url }) => [type.replace(/_.*/, ''), city ?? q ?? url].join(' '))
  if (looked.length > 0) return looked
  if (search) return [`search ${search.query}`]
  if (memory?.action === 'recall') return ['recall']
  if (own) return [[own.wish, ...Object.values(own.found)].join(' ')]
  const { picture, office, mail, lifecycle, url, terminal, voice117 } = more
  if (voice117) return ['aloud once']
  if (intent === 'image_gen') return [`picture ${picture}`]
  if (intent === 'office_file') return [`file ${office}`]
  if (intent === 'gmail') return [`mail ${mail?.to ?? mail?.query}`]
  if (intent === 'browser_lifecycle') return [`open ${lifecycle?.url} ${lifecycle?.instruction ?? ''}`]
  if (intent === 'url_read') return [`page ${url}`]
  if (intent === 'terminal_command') return [`command ${terminal?.command}`]
  return { build_request: ['app'], update_app: ['change'] }[intent as string] ?? []
}

/** What was said or made before, so that the message has something to speak of. */
async function prepare(before = ''): Promise<void> {
  if (before === 'built') {
    const chat = savedChat('built', ['Build a counter for my cigarettes', 'Done'])
    chat.messages[1]!.buildDone = true
    const files = { 'index.html': '<button>+1</button>' }
    chat.buildJob = {
      ...emptyJob(),
      jobId20: 'j1',
      status: 'done',
      projectName: 'counter',
      files,
      manifest: [{ path: 'index.html' }],
    }
    state.chats.built = chat
    state.currentChatId = 'built'
    return
  }
  const isElsewhere = before.startsWith('elsewhere: ')
  for (const text of before.replace('elsewhere: ', '').split(' // ').filter(Boolean)) {
    await around.say(text, openChat()?.id)
  }
  if (isElsewhere) state.currentChatId = null
}

const isHarmless = (deed: string) => /^(?:search|recall|page|clock|web|share|no log)/.test(deed)

/** Why it did not end as it should; empty where it did. */
function wrongIn(wants: readonly string[], got: readonly string[], said: string, told: string): string {
  if (wants[0] === 'nothing' || wants[0] === 'no weather' || wants.length === 0)
    return got.every(isHarmless) ? '' : got.join(' + ')
  const left = [...got]
  const missed = wants.filter((wanted) => {
    const [, kind, words = ''] = /^(says|knows) (.*)$/.exec(wanted) ?? []
    if (kind) return !(kind === 'says' ? said : told).match(new RegExp(words, 'i'))
    const at = left.findIndex((one) => new RegExp(`^${wanted}`, 'i').test(one))
    if (at >= 0) left.splice(at, 1)
    return at < 0
  })
  return missed.length > 0 || !left.every(isHarmless)
    ? `${got.join(' + ') || '—'} (${oneLine(said).slice(0, 120)})`
    : ''
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  await around.connect({ IMAGE_URL: pictures.url })
  await lookForMakers()
  return () => void vi.useRealTimers()
})

test('what strangers say ends as they meant it, with a mediocre model at home', { timeout: 600_000 }, async () => {
  const [missed, unasked]: [string[], string[]] = [[], []]
  for (const [language, text, before, orders, outcome] of rows) {
    around.startAnew()
    around.models.reset()
    await prepare(before)
    const [known, wants] = [kept(), parts(outcome)]
    around.models.reset()
    understood.all = []
    const replies: string[] = []
    around.models.when(
      (one) => isAnswering(one) || isWrittenAnew(one),
      (one) => {
        const reply = smallModel(one, text, ordersIn(orders))
        replies.push(oneLine(reply).slice(0, 150))
        return reply
      },
    )
    const { content, steps = [] } = await around.say(text, openChat()?.id)
    const now = kept()
    const got = [
      ...now.filter((one) => !known.includes(one)),
      ...known.filter((one) => !now.includes(one) && !one.startsWith('list ')).map((one) => `no ${one}`),
      ...understood.all.flatMap(deedOf),
      ...steps.flatMap((step) => /Searched the web: (.*)/.exec(step)?.[1] ?? []).map((query) => `search ${query}`),
    ]
    const wrong = wrongIn(wants, got, content, JSON.stringify(around.models.asked))
    if (wrong) (orders ? missed : unasked).push(`${language}: ${text} → ${wrong}\n      ${replies.join(' ## ')}`)
  }
  expect(missed.length + unasked.length, [...missed, ...unasked].join('\n')).toBeLessThanOrEqual(
    rows.length / (isWhole ? 10 : 5),
  )
  expect(unasked.length, unasked.join('\n')).toBeLessThanOrEqual(1)
})
