/*
 * Plays a long run of understandings through applyUnderstanding20, once for each of six languages,
 * and gathers what the user gets to see: labels on cards, answers, reply options and notices. No
 * line of it may hold a word from `english`. No model takes part in reading the messages, as the
 * understanding is handed over ready-made. The orders of one run share a chat and a state, so
 * their sequence matters: a goal is created before it is renamed, and an undo follows the order it
 * takes back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { resolveAsk74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { nowDoes } from '#models/abilities'
import { applyUnderstanding20 } from '#understand/carry-out'
import { podcastCreateEpisodeArgs117, podcastCreateSeriesArgs117 } from '#voice/podcast/write-episode'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'

let chat: Chat

beforeEach(() => {
  vi.spyOn(console, 'info').mockReturnValue()
  freshState()
  nowDoes('reminders')
  openPage()
  // Stands in for the real pass, so a turn that gets this far builds nothing.
  late.buildRunPass = async () => undefined
  chat = newChat()
  // The chat is entered under its id and made the current one, so that code which looks it up in
  // the state finds it too.
  state.chats = { [chat.id]: chat }
  state.currentChatId = chat.id
  reachLocalRelay({})
  // The podcast orders of the week name this series, so it is there beforehand. Names such as Zug
  // 9, Bus, Taxi and Kino are not among the words of `english`: an answer may repeat them without
  // failing the test.
  podcastCreateSeriesArgs117('Zug 9')
  podcastCreateEpisodeArgs117({ title: 'Bus', script: 'Bus 5' })
  // The library orders find this entry by its name, Taxi, and after the rename as Bus 9. Its ids
  // and addresses for hosting are null, so it starts out unpublished.
  state.jobShelf20 = [
    {
      ...{ id: 'taxi', name: 'Taxi', at: Date.now(), files: ['index.html'], zipName: 'taxi.zip', chatId: null },
      ...{ fileBodies: { 'index.html': '<h1>Taxi</h1>' }, binaryFiles116: null, pinned: false },
      ...{ workerUrl: null, nodeUrl: null, hostedId: null, nodeId: null, nodeBase75: null },
    },
  ]
})
// Globals replaced with vi.stubGlobal are put back, so one language leaves none of them to the
// next.
afterEach(() => vi.unstubAllGlobals())

/**
 * `as const` keeps the intent as its literal type where it would otherwise widen to string. The
 * helpers below do the same.
 */
const goal = (goal104: Understanding['goal104']) => ({ intent: 'goal_action', goal104 }) as const
const item = (tracked104: Understanding['tracked104']) => ({ intent: 'tracked_action', tracked104 }) as const
const note = (note105: Understanding['note105']) => ({ intent: 'note_action', note105 }) as const
const idea = (idea105: Understanding['idea105']) => ({ intent: 'idea_action', idea105 }) as const
const meeting = (meeting105: Understanding['meeting105']) => ({ intent: 'meeting_action', meeting105 }) as const
const planned = (reminderOrder: Understanding['reminderOrder']) =>
  ({ intent: 'schedule_action', reminderOrder }) as const
const feed = (feed104: Understanding['feed104']) => ({ intent: 'feed_action', feed104 }) as const
/**
 * Ordered twice in the week: first so that there is something to list, change, pause and remove,
 * then again after everything was cleared, with an undo right behind it.
 */
const reminder = {
  intent: 'schedule_reminder',
  schedule: { text: 'Zug 9', args: { time: '07:00', days: [5] } },
} as const
const connection = (connection105: Understanding['connection105']) =>
  ({ intent: 'connection_action', connection105 }) as const
/**
 * Fields that the wish leaves out are null: `{ action: 'list' }` becomes that action and six
 * nulls. A field given as an empty string stays one, so both ways of saying nothing are tried.
 */
const podcast = (wish: Partial<NonNullable<Understanding['podcast117']>>) => {
  const nothing = { action: null, series: null, title: null, topic: null, voice: null, episode: null, script: null }
  return { intent: 'podcast_action', podcast117: { ...nothing, ...wish } } as const
}
/**
 * These wishes keep the intent "chat" and carry their order in `own` instead.
 */
const library = (way: string, what = '', name = '') =>
  ({ intent: 'chat', own: { wish: 'library', found: { way, what, name } } }) as const
/**
 * The loop below looks for this intent to choose the text, so an undo is the one order not written
 * in the language under test.
 */
const undo = { intent: 'undo', takesBack: true } as const

/** What a model has made of the messages of a week. */
const week: readonly Partial<Understanding>[] = [
  goal({ action: 'create' }),
  goal({ action: 'create', goal: 'Zug 9' }),
  goal({ action: 'create', goal: 'Zug 9' }),
  goal({ action: 'rename', goal: 'Zug 9' }),
  goal({ action: 'extend', goal: 'Zug 9' }),
  undo,
  goal({ action: 'log_progress', goal: 'Zug 9' }),
  goal({ action: 'log_progress', goal: 'Zug 9', entry: '5 km' }),
  goal({ action: 'add_subgoal', goal: 'Zug 9', subgoal: 'Bus' }),
  goal({ action: 'add_subgoal', goal: 'Bus', subgoal: 'Taxi' }),
  goal({ action: 'complete', goal: 'Zug 9' }),
  goal({ action: 'read', goal: 'Zug 9' }),
  goal({ action: 'reopen', goal: 'Zug 9' }),
  goal({ action: 'read', goal: 'Kino' }),
  goal({ action: 'delete', goal: 'Zug 9' }),
  item({ action: 'create', item: 'Zug 9' }),
  item({ action: 'create', item: 'Zug 9' }),
  item({ action: 'blocked', item: 'Zug 9' }),
  item({ action: 'review' }),
  item({ action: 'reschedule', item: 'Zug 9' }),
  item({ action: 'reschedule', item: 'Zug 9', due: '2099-01-01' }),
  item({ action: 'list' }),
  item({ action: 'complete', item: 'Zug 9' }),
  item({ action: 'review' }),
  item({ action: 'reopen', item: 'Zug 9' }),
  item({ action: 'delete', item: 'Zug 9' }),
  note({ action: 'create', note: 'Zug 9', text: '5 km' }),
  note({ action: 'update', note: 'Zug 9' }),
  note({ action: 'rename', note: 'Zug 9' }),
  note({ action: 'move', note: 'Zug 9' }),
  note({ action: 'move', note: 'Zug 9', where: 'Bus' }),
  note({ action: 'trash', note: 'Zug 9' }),
  undo,
  idea({ action: 'list' }),
  idea({ action: 'create', text: 'Zug 9' }),
  idea({ action: 'list' }),
  idea({ action: 'feedback', feedback: 'like' }),
  idea({ action: 'delete' }),
  meeting({ action: 'list' }),
  meeting({ action: 'record', meeting: 'Zug 9', text: 'Bus' }),
  meeting({ action: 'list' }),
  { intent: 'chat', memory: { action: 'remember', what: 'Zug 9, Bus 5' } },
  { intent: 'chat', memory: { action: 'forget', what: 'Zug 9, Bus 5' } },
  planned({ wants: 'list' }),
  reminder,
  planned({ wants: 'list' }),
  planned({ wants: 'list', task: 'Zug 9' }),
  planned({ wants: 'change', task: 'Zug 9', when: '8:30' }),
  undo,
  planned({ wants: 'change', task: 'Zug 9', when: 'xyz' }),
  planned({ wants: 'pause', task: 'Zug 9' }),
  planned({ wants: 'resume', task: 'Zug 9' }),
  planned({ wants: 'remove', task: 'Kino' }),
  planned({ wants: 'remove', task: 'Zug 9' }),
  undo,
  planned({ wants: 'clear' }),
  reminder,
  undo,
  { intent: 'datetime' },
  { intent: 'datetime', datetime: { which: 'tomorrow' } },
  { intent: 'rename_assistant', rename: { name: 'Zug' } },
  feed({ action: 'show' }),
  feed({ action: 'brief' }),
  feed({ action: 'stop' }),
  feed({ action: 'start' }),
  { intent: 'photo_edit' },
  { intent: 'carbon_image' },
  { intent: 'qr_code' },
  { intent: 'password_gen' },
  meeting({ action: 'follow_up' }),
  meeting({ action: 'record', meeting: 'Zug 9', text: 'Attendees: Ida' }),
  meeting({ action: 'follow_up' }),
  { intent: 'show_plan' },
  { intent: 'describe_first' },
  { intent: 'describe_write' },
  { intent: 'build_authorization' },
  { intent: 'stop_project' },
  { intent: 'cancel_build' },
  { intent: 'file_edit' },
  { intent: 'terminal_approval' },
  { intent: 'terminal_command' },
  { intent: 'terminal_command', terminal: { command: 'sudo ls' } },
  { intent: 'terminal_command', terminal: { command: 'ls' } },
  podcast({ action: 'list' }),
  podcast({ action: 'publish' }),
  podcast({ action: 'create_series', series: '' }),
  podcast({ action: 'create_episode', series: 'Zug 9', title: 'Bus', script: '' }),
  podcast({ action: 'create_episode', series: 'Zug 9', title: 'Bus', script: 'Bus 5', voice: 'Kino' }),
  podcast({ action: 'play' }),
  podcast({ action: 'publish' }),
  podcast({ action: 'unpublish' }),
  podcast({ action: 'list' }),
  library('publish', 'Kino'),
  library('show'),
  library('publish', 'Taxi'),
  library('asks', 'Taxi'),
  library('pin', 'Taxi'),
  library('rename', 'Taxi', 'Bus 9'),
  library('unpublish', 'Bus 9'),
  library('open', 'Bus 9'),
  library('show'),
  library('take', 'Bus 9'),
  undo,
  { intent: 'browser_lifecycle', lifecycle: { action: 'close' } },
  { intent: 'browser_lifecycle', lifecycle: { action: 'open' } },
  connection({ action: 'list' }),
  connection({ action: 'status', service: 'Gmail' }),
  connection({ action: 'status', service: 'Kino' }),
  connection({ action: 'connect', service: 'GitHub' }),
  connection({ action: 'connect', service: 'Gmail' }),
  connection({ action: 'connect', service: 'Walmart' }),
  connection({ action: 'reading', service: 'GitHub', tier: 'deny' }),
  connection({ action: 'disconnect', service: 'GitHub' }),
  connection({ action: 'revoke_always', service: 'Gmail', recipient: 'ann@mail.example' }),
]

/** Words that no sentence of the other languages has. */
const english = /\b(?:the|you|your|saved|done|now|that|this|could|which|what|kept|removed|and|undo|with|nothing|yes)\b/i

// The first column only names the case. The second is what the user writes for each order except
// an undo, whatever the order is about, so the language has to be told from that sentence.
test.each([
  ['German', 'Mach das bitte für mich'],
  ['Spanish', 'Hazlo por favor para mi'],
  ['French', 'Fais-le pour moi'],
  ['Italian', 'Fallo per me, è per questo'],
  ['Portuguese', 'Faça isso para minha casa'],
  ['Chinese', '请帮我做这个'],
])('whoever writes %s hears no English, neither in the chat nor beside the way back', async (_, ordinary) => {
  // Gathered over the whole week and checked once at the end, so a failure lists all the English
  // lines together and not just the first.
  const heard: string[] = []
  // One turn is over before the next begins, since later orders work on what earlier ones have
  // made.
  for (const fields of week) {
    // That word tells no language: the messages before it do.
    const text = fields.intent === 'undo' ? 'Undo' : ordinary
    chat.messages.push({ role: 'user', content: text, ts: Date.now(), id20: `m${chat.messages.length}` })
    // Counted after the user's message went in, so the slice further down holds only what the turn
    // has added.
    const before = chat.messages.length
    const generation = genStart(chat.id)
    // The fields come last and win: a goal order replaces "chat" with "goal_action", while an
    // order without requirements keeps the empty list.
    const understanding = { intent: 'chat' as const, what_user_wants: text, requirements: [], ...fields }
    let isOver = false
    const context = { files: [], generation, background: false, fromUser: true }
    // Not awaited yet: a turn that asks for consent waits for an answer, which is given only
    // further down. `finally` marks the end of a failed turn as well, and its error then surfaces
    // at `await turn`.
    const turn = applyUnderstanding20(text, chat, { understanding }, context).finally(() => {
      isOver = true
    })
    // Looked up anew at each call, from the end of the chat, so that it finds the latest card
    // still open and none that was answered in an earlier turn.
    const asks = () => chat.messages.findLast(({ confirm74 }) => confirm74?.resolved === '')?.confirm74
    // Ends with whichever comes first: a card, or `true` once the turn is over without one. While
    // there is neither, `isOver` is false and the polling goes on, until waitUntil gives up and
    // throws.
    const card = await vi.waitUntil(() => asks() ?? isOver, { interval: 2 })
    if (typeof card === 'object') {
      // The labels are taken before the card is answered. One card is answered in a turn; an order
      // that asks twice would need a loop here.
      heard.push(...card.buttons.map(({ label }) => label))
      resolveAsk74(card.id, 'yes')
    }
    await turn
    genEnd81(generation)
    const answers = chat.messages.slice(before)
    // A turn that says nothing would pass the language check unnoticed, so each has to add a
    // message. The order is printed when it doesn't, as the loop alone wouldn't show which one it
    // was.
    expect(answers, JSON.stringify(fields)).not.toEqual([])
    for (const { content, options104 } of answers) {
      // Of the reply options only the labels count here, not the text that they send.
      heard.push(content, ...(options104?.options ?? []).map(({ label }) => label))
    }
    // Reads all notices on the page, so one that is still standing is heard again after the next
    // order. The Set below drops such repeats.
    heard.push(...Array.from(document.querySelectorAll('.notice'), ({ textContent }) => textContent))
  }
  // Comparing with an empty list makes the failure print the offending lines themselves. `english`
  // has no `g` flag and must stay so: with one, `test` would remember its position and could skip
  // a word in the next line.
  expect([...new Set(heard)].filter((line) => english.test(line))).toEqual([])
})
